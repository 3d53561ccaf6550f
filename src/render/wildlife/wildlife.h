// Small animals of the desert, and their drawing in the 2D view.
#pragma once

#include "render/battlefield/camera.h"

#include <SDL3/SDL_render.h>

#include <array>

namespace vyr::game {
class World;
} // namespace vyr::game

namespace vyr::render {

class Wildlife {};

class WildlifeSprites {
public:
    enum class Pass { Ground, Air };

    explicit WildlifeSprites(SDL_Renderer* renderer);
    void draw(const Wildlife& wildlife, const game::World& world, const Camera& camera, int w, int h,
              Pass pass, const std::array<float, 3>& sunDirection, float light);

private:
    SDL_Renderer* renderer_;
};

} // namespace vyr::render
