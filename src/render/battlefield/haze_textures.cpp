/*
 * Puts the two baked noise pictures on the GPU, each with its full chain of smaller levels, and
 * pairs both with one sampler. The constructor waits for the bake, then uploads the pictures one
 * after the other through create. A failed step leaves a null texture or sampler instead of
 * throwing, so users must ask ok() before they bind anything. The device is only borrowed and has
 * to outlive the object.
 */
#include "render/battlefield/haze_textures.h"

#include "render/battlefield/haze_noise.h"

#include <SDL3/SDL_error.h>
#include <SDL3/SDL_log.h>
#include <SDL3/SDL_timer.h>

#include <cstring>

namespace vyr::render {

HazeTextures::HazeTextures(SDL_GPUDevice* device) : device_(device) {
    const std::uint64_t start = SDL_GetTicksNS();
    const auto noise = hazeNoise();
    SDL_GPUSamplerCreateInfo info{};
    info.min_filter = info.mag_filter = SDL_GPU_FILTER_LINEAR;
    info.mipmap_mode = SDL_GPU_SAMPLERMIPMAPMODE_LINEAR;
    // The pictures tile, so repeating them shows no seam.
    info.address_mode_u = info.address_mode_v = info.address_mode_w = SDL_GPU_SAMPLERADDRESSMODE_REPEAT;
    // Higher than any level number, so the whole chain can be used; left at zero it would hold
    // sampling to the largest level.
    info.max_lod = 1000;
    bindings[0].sampler = bindings[1].sampler = SDL_CreateGPUSampler(device, &info);
    bindings[0].texture = create(noise->cloud, HazeNoise::kCloudSize);
    bindings[1].texture = create(noise->wisp, HazeNoise::kWispSize);
    if (ok())
        SDL_Log("Sandstorm shroud: noise textures %d + %d px, in %.0f ms", HazeNoise::kCloudSize,
                HazeNoise::kWispSize, static_cast<double>(SDL_GetTicksNS() - start) / 1e6);
    else
        SDL_Log("Sandstorm shroud: noise textures not available (%s)", SDL_GetError());
}

HazeTextures::~HazeTextures() {
    for (const SDL_GPUTextureSamplerBinding& binding : bindings)
        if (binding.texture) SDL_ReleaseGPUTexture(device_, binding.texture);
    // Both bindings hold the same sampler, so it is released once.
    if (bindings[0].sampler) SDL_ReleaseGPUSampler(device_, bindings[0].sampler);
}

SDL_GPUTexture* HazeTextures::create(std::vector<std::uint8_t> pixels, int size) {
    struct Level {
        Uint32 size, offset;
    };
    std::vector<Level> levels;
    std::vector<std::uint8_t> all;
    // All levels lie in one block, largest first: 256 gives nine levels, the second starting at
    // byte 262144. Each level is stored before it is halved for the next.
    for (int s = size; s >= 1; s /= 2) {
        levels.push_back({static_cast<Uint32>(s), static_cast<Uint32>(all.size())});
        all.insert(all.end(), pixels.begin(), pixels.end());
        pixels = hazeNoiseHalf(pixels, s);
    }
    SDL_GPUTextureCreateInfo info{};
    info.type = SDL_GPU_TEXTURETYPE_2D;
    info.format = SDL_GPU_TEXTUREFORMAT_R8G8B8A8_UNORM;
    info.usage = SDL_GPU_TEXTUREUSAGE_SAMPLER;
    info.width = info.height = static_cast<Uint32>(size);
    info.layer_count_or_depth = 1;
    info.num_levels = static_cast<Uint32>(levels.size());
    SDL_GPUTexture* texture = SDL_CreateGPUTexture(device_, &info);
    const SDL_GPUTransferBufferCreateInfo bufferInfo{SDL_GPU_TRANSFERBUFFERUSAGE_UPLOAD,
                                                     static_cast<Uint32>(all.size()), 0};
    SDL_GPUTransferBuffer* buffer = SDL_CreateGPUTransferBuffer(device_, &bufferInfo);
    // Each step needs the one before it, so any failure leads to `commands` being null and
    // `uploaded` staying false.
    void* mapped = texture && buffer ? SDL_MapGPUTransferBuffer(device_, buffer, false) : nullptr;
    SDL_GPUCommandBuffer* commands = mapped ? SDL_AcquireGPUCommandBuffer(device_) : nullptr;
    if (mapped) {
        std::memcpy(mapped, all.data(), all.size());
        SDL_UnmapGPUTransferBuffer(device_, buffer);
    }
    bool uploaded = false;
    if (commands) {
        SDL_GPUCopyPass* pass = SDL_BeginGPUCopyPass(commands);
        for (std::size_t i = 0; i < levels.size(); ++i) {
            const SDL_GPUTextureTransferInfo from{buffer, levels[i].offset, levels[i].size, levels[i].size};
            SDL_GPUTextureRegion to{};
            to.texture = texture;
            to.mip_level = static_cast<Uint32>(i);
            to.w = to.h = levels[i].size;
            to.d = 1;
            SDL_UploadToGPUTexture(pass, &from, &to, false);
        }
        SDL_EndGPUCopyPass(pass);
        uploaded = SDL_SubmitGPUCommandBuffer(commands);
    }
    // Allowed straight after submitting: SDL keeps the buffer until the GPU has finished with it.
    if (buffer) SDL_ReleaseGPUTransferBuffer(device_, buffer);
    if (uploaded) return texture;
    // A texture that was never filled is given back, and the null tells ok() of the failure.
    if (texture) SDL_ReleaseGPUTexture(device_, texture);
    return nullptr;
}

} // namespace vyr::render
