// The storm's noise on the GPU, with all its smaller levels.
#pragma once

#include <SDL3/SDL_gpu.h>

#include <array>
#include <cstdint>
#include <vector>

namespace vyr::render {

class HazeTextures {
public:
    explicit HazeTextures(SDL_GPUDevice* device); // waits for the noise
    ~HazeTextures();
    HazeTextures(const HazeTextures&) = delete;
    HazeTextures& operator=(const HazeTextures&) = delete;

    bool ok() const { return bindings[0].texture && bindings[1].texture && bindings[0].sampler; }

    std::array<SDL_GPUTextureSamplerBinding, 2> bindings{}; // cloud, wisp

private:
    SDL_GPUTexture* create(std::vector<std::uint8_t> pixels, int size);

    SDL_GPUDevice* device_;
};

} // namespace vyr::render
