// Passes that fill a whole picture with one triangle.
#pragma once

#include "render3d/core/gpu_objects.h"
#include "render3d/core/shaders.h"

#include <cstddef>
#include <initializer_list>
#include <span>

namespace vyr::render3d {

// `over`: laid over what the picture holds, its colour already multiplied by its alpha; the picture's own
// alpha stays. Empty when the device refuses it.
GpuPipeline fullscreenPipeline(SDL_GPUDevice* device, ShaderId fragment, SDL_GPUTextureFormat format,
                               bool over, const char* name);

struct FullscreenTarget {
    SDL_GPUTexture* texture = nullptr;
    float width = 1, height = 1; // of the picture, pixels
    SDL_GPULoadOp load = SDL_GPU_LOADOP_LOAD;
    SDL_FColor clear{};
    float drawnWidth = 0, drawnHeight = 0; // only this corner of it; 0: all
};

// `uniforms` are the shader's blocks in order. False when the pass cannot begin.
bool fullscreenPass(SDL_GPUCommandBuffer* commands, const FullscreenTarget& target,
                    const GpuPipeline& pipeline, std::initializer_list<std::span<const std::byte>> uniforms,
                    std::span<const SDL_GPUTextureSamplerBinding> textures);

template<class T> std::span<const std::byte> bytesOfBlock(const T& block) {
    return std::as_bytes(std::span(&block, 1));
}

} // namespace vyr::render3d
