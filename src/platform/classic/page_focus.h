// Takes the keyboard to everything on a page that the pointer can reach: Tab and the arrows go from widget to
// widget, Enter clicks, left and right move a bar. Where a page has a list, up and down belong to the list.
#pragma once

#include "platform/classic/original_ui.h"
#include "platform/classic/page_state.h"
#include "platform/ui/stage.h"
#include "platform/ui/ui.h"

#include <string>

namespace vyr::platform {

class PageFocus {
public:
    // Before a page is drawn. A key that acts on the widget becomes a click there, for this drawing.
    void begin(OriginalUi& original, Ui& ui, const formats::UilPage& page, const UiStage& stage,
               const UilOverrides& changes);
    // After it: gives the pointer back and marks the widget.
    void end(Ui& ui);
    void clear() { name_.clear(); } // whenever another page is shown

private:
    void click(Ui& ui, float x, float y);

    std::string name_; // of the widget; empty: none, as long as the pointer is used
    SDL_FRect rect_{}; // pixels
    bool clicking_ = false;
    float pointerX_ = 0, pointerY_ = 0;
};

} // namespace vyr::platform
