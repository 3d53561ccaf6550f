// The 640 x 400 stage that the original look's pages are laid out on, placed in the render output.
#pragma once

#include <SDL3/SDL_render.h>

namespace vyr::platform {

struct UiStage {
    float x = 0; // top-left corner in output pixels, always whole
    float y = 0;
    float scale = 1; // output pixels per stage pixel

    // As large as fits, in whole steps unless `smooth`.
    static UiStage fit(SDL_Renderer* renderer, bool smooth = false);
};

} // namespace vyr::platform
