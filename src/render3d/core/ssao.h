// Ambient occlusion from the picture's depth, at half its size: corners and the ground at the foot of things
// get less light from the sky.
#pragma once

#include "render3d/core/gpu_objects.h"

#include <string_view>

namespace vyr::render3d {

class Ssao {
public:
    // The numbers that VYR_SSAO sets, in its order. World pixels.
    struct Tuning {
        float radius = 14, strength = 4.5f, angleBias = 0.16f;
        float onSky = 1; // share of it that lit surfaces take
        float reach = 48;
        float onSun = 0.6f; // the same for the sun's light on models
        float creaseRadius = 5, creaseStrength = 3, creaseReach = 10; // radius 0: no creases

        static Tuning from(std::string_view text);
    };
    struct Params {
        float tanHalfFovX = 1, tanHalfFovY = 1, nearPlane = 1, farPlane = 2;
        float halfWidth = 1, halfHeight = 1; // of the picture, half its pixels
        Tuning tuning;
    };

    explicit Ssao(SDL_GPUDevice* device) : device_(device) {}

    // Targets for a picture of this size; false, and from then on always, when the device cannot.
    bool ensure(int width, int height, SDL_GPUTextureFormat depthFormat);
    // From what was drawn into depth(), through the upper left part that the picture takes.
    void compute(SDL_GPUCommandBuffer* commands, const Params& params);

    SDL_GPUTexture* depth() const { return depth_.get(); }
    SDL_GPUTextureSamplerBinding result() const { return {blurred_.get(), linear_.get()}; }
    int width() const { return width_; } // of the targets
    int height() const { return height_; }

private:
    bool makePipelines();
    void release();

    SDL_GPUDevice* device_;
    GpuTexture depth_, raw_, blurred_;
    GpuPipeline occlusion_, blur_;
    GpuSampler point_, linear_;
    SDL_GPUTextureFormat depthFormat_ = SDL_GPU_TEXTUREFORMAT_INVALID,
                         format_ = SDL_GPU_TEXTUREFORMAT_R8G8_UNORM;
    int width_ = 0, height_ = 0;
    bool failed_ = false;
};

} // namespace vyr::render3d
