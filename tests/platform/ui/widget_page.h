// A page with every widget of the toolkit, laid out as the menus do it.
#pragma once

#include "platform/ui/ui.h"

namespace vyr::test {

struct WidgetPage {
    bool on = true, off = false;
    float volume = 0.5f;
    int speed = 75, house = 1, mission = 1, tab = 0;
    float missionsOffset = 0, optionsOffset = 0;

    void draw(platform::Ui& ui, int w, int h);
};

} // namespace vyr::test
