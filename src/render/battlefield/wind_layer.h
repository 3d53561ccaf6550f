// Dust in the air and sand drifting over the ground.
#pragma once

#include "render/battlefield/camera.h"
#include "render/drawing.h"

#include <SDL3/SDL_render.h>

#include <vector>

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
    bool makeTextures();
    void buildMasks(const game::World& world);

    SDL_Renderer* renderer_;
    TexturePtr dust_, ribbons_, grains_;
    bool failed_ = false;
    double clock_ = 0; // seconds
    float activity_ = 0, night_ = 0;

    std::vector<float> cornerMask_; // by cell corner of the map
    int maskWidth_ = 0, maskHeight_ = 0, maskCountdown_ = 0;

    // Scratch, kept for its capacity.
    std::vector<float> gusts_, alpha_;
    std::vector<int> vertexOf_, corners_, indices_;
    std::vector<SDL_Vertex> vertices_;
};

} // namespace vyr::render
