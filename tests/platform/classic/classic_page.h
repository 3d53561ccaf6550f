// Pages of the original look made by hand, on a stage of one pixel to a unit, with letters of 8 x 8 pixels.
#pragma once

#include "platform/base/mouse_events.h"
#include "platform/classic/page_view.h"
#include "support/test_screen.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

namespace vyr::test {

// Makes a widget with its fields laid out in two parts. The fixed fields are padded with empty
// strings, or cut, to the count that fixedFields gives for the kind, and the commands follow, so
// they begin at the right place however few fields a test names.
inline formats::UilWidget widget(std::string kind, std::string name, SDL_Rect rect,
                                 std::vector<std::string> fields = {},
                                 const std::vector<std::string>& commands = {}) {
    fields.resize(formats::UilWidget::fixedFields(kind));
    fields.insert(fields.end(), commands.begin(), commands.end());
    return {std::move(kind), "", std::move(name), rect.x, rect.y, rect.w, rect.h, std::move(fields)};
}

class ClassicPage : public testing::Test {
protected:
    // With no patience a key counts on a page that has just opened. A test that wants early keys
    // ignored raises it for a moment.
    ClassicPage() { ui.patience = 0; }

    void point(float x, float y) { ui.handleEvent(platform::mouseMoveEvent(x, y)); }
    void button(bool down, float x, float y) { ui.handleEvent(platform::mouseButtonEvent(down, x, y)); }
    void key(SDL_Keycode code, bool repeat = false) {
        SDL_Event event{};
        event.type = SDL_EVENT_KEY_DOWN;
        event.key.key = code;
        event.key.repeat = repeat;
        ui.handleEvent(event);
    }
    void type(const char* text) {
        SDL_Event event{};
        event.type = SDL_EVENT_TEXT_INPUT;
        event.text.text = text;
        ui.handleEvent(event);
    }

    // Must stand before ui, which takes the renderer from it while the members are built.
    TestScreen screen{640, 400};
    platform::Ui ui{screen.renderer};
};

} // namespace vyr::test
