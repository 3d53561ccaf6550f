// Draws the sandstorm where the soft shroud is dark.
#pragma once

#include "render/battlefield/haze_look.h"

#include <SDL3/SDL_rect.h>
#include <SDL3/SDL_render.h>

namespace vyr::render {

class ShroudHaze2D {
public:
    explicit ShroudHaze2D(SDL_Renderer* renderer);

    // `mask` covers `map` on the screen. False when nothing was drawn: the plain shroud is needed then.
    bool draw(SDL_Texture* mask, const SDL_FRect& map, const SDL_FRect& view, const HazeLook& look);

private:
    SDL_Renderer* renderer_;
};

} // namespace vyr::render
