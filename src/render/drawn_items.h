// What was drawn, in words and places. Tests and the program's own checks point gDrawnItems at a list and
// read it after a frame, instead of comparing pixels. Null, as always in play, records nothing.
#pragma once

#include <SDL3/SDL_rect.h>

#include <string>
#include <string_view>
#include <vector>

namespace vyr::render {

struct DrawnItem {
    const char* kind; // "text" (one line), "paragraph", "help", or the widget: "button", "toggle", "row", ...
    std::string text; // a line as drawn; otherwise the whole text or label, also where it is shown shortened
    SDL_FRect rect;   // in render coordinates
};

inline std::vector<DrawnItem>* gDrawnItems = nullptr;

inline void recordDrawn(const char* kind, std::string_view text, const SDL_FRect& rect) {
    if (gDrawnItems) gDrawnItems->push_back({kind, std::string(text), rect});
}

} // namespace vyr::render
