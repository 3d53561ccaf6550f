// A ground that takes the place of the tiles.
#pragma once

#include "render/battlefield/camera.h"

#include <SDL3/SDL_render.h>

namespace vyr::render {

class TerrainLayer {
public:
    virtual ~TerrainLayer() = default;
    // Draws the ground of a w x h view. False when it had nothing to draw: the tiles are drawn then.
    virtual bool drawTerrain(SDL_Renderer* renderer, const Camera& camera, int w, int h) = 0;
    // The texture that holds a cell's ground and the cell's place in it; null when there is none.
    virtual SDL_Texture* cellSource(int cellX, int cellY, SDL_FRect& source) const = 0;
};

} // namespace vyr::render
