#include "render3d/core/gpu_objects.h"

#include <algorithm>

namespace vyr::render3d {

GpuTexture makeTexture(SDL_GPUDevice* device, SDL_GPUTextureFormat format, int width, int height,
                       SDL_GPUTextureUsageFlags usage, int levels, int layers, SDL_GPUSampleCount samples) {
    SDL_GPUTextureCreateInfo info{};
    info.type = layers > 0 ? SDL_GPU_TEXTURETYPE_2D_ARRAY : SDL_GPU_TEXTURETYPE_2D;
    info.format = format;
    info.usage = usage;
    info.width = static_cast<Uint32>(width);
    info.height = static_cast<Uint32>(height);
    info.layer_count_or_depth = static_cast<Uint32>(std::max(layers, 1));
    info.num_levels = static_cast<Uint32>(levels);
    info.sample_count = samples;
    return {device, SDL_CreateGPUTexture(device, &info)};
}

GpuBuffer makeBuffer(SDL_GPUDevice* device, SDL_GPUBufferUsageFlags usage, std::uint32_t bytes) {
    SDL_GPUBufferCreateInfo info{};
    info.usage = usage;
    info.size = bytes;
    return {device, SDL_CreateGPUBuffer(device, &info)};
}

} // namespace vyr::render3d
