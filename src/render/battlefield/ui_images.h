// Pictures of the menus as textures.
#pragma once

#include "render/drawing.h"

#include <SDL3/SDL_render.h>

#include <string>

namespace vyr::render {

struct UiImage {
    TexturePtr texture; // null when nothing could be read
    int width = 0, height = 0;
};

// A picture by its name in a folder, whatever the case of its letters; TGA, BMP or PNG. With `colourKey`
// magenta is transparent.
UiImage loadUiImage(SDL_Renderer* renderer, const std::string& folder, const std::string& name, bool smooth,
                    bool colourKey);

} // namespace vyr::render
