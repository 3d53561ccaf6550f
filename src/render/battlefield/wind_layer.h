// Dust in the air and sand drifting over the ground.
#pragma once

#include "render/battlefield/camera.h"

#include <SDL3/SDL_render.h>

namespace vyr::game {
class World;
} // namespace vyr::game

namespace vyr::render {

class WindLayer {
public:
    explicit WindLayer(SDL_Renderer* renderer);

    void update(double seconds, float night);
    void drawHaze(const Camera& camera, int w, int h);
    void drawDrift(const game::World& world, const Camera& camera, int w, int h);

private:
    SDL_Renderer* renderer_;
};

} // namespace vyr::render
