// One-line text entry for pages: one field at a time has the keyboard.
#pragma once

#include "platform/ui/ui.h"

#include <SDL3/SDL_video.h>

#include <string>
#include <string_view>

namespace vyr::platform {

class TextFields {
public:
    explicit TextFields(SDL_Window* window) : window_(window) {} // may be null

    // At the top of a page: Enter and Escape go to the field that is being edited.
    void beginPage(Ui& ui);
    enum Look { Labelled, Placeholder, Masked };
    // True when Enter was pressed in it. Ids are the page's own, from 0.
    bool field(Ui& ui, const SDL_FRect& rect, std::string_view label, std::string& value, int id,
               std::size_t longest, Look look = Labelled);
    void stop();
    bool editing(int id) const { return focus_ == id; }

private:
    void edit(Ui& ui, std::string& value, std::size_t longest);

    SDL_Window* window_;
    int focus_ = -1;
    bool submit_ = false;
};

} // namespace vyr::platform
