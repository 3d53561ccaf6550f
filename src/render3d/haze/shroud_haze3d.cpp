/*
 * Lays the flat storm over a finished scene in one fullscreen pass, and keeps the depth textures
 * that the scene can be given for it. ready makes the pipeline, samplers and noise on first use,
 * and the puffs rely on the same samplers. Failures are remembered, so callers get false or null
 * at once and can fall back to the black shroud.
 */
#include "render3d/haze/shroud_haze3d.h"

#include "render3d/haze/fullscreen.h"
#include "render3d/haze/haze_uniforms.h"

#include <SDL3/SDL_error.h>
#include <SDL3/SDL_log.h>

#include <algorithm>

namespace vyr::render3d {

bool ShroudHaze3D::ready(SDL_GPUTextureFormat targetFormat) {
    if (failed_) return false;
    if (flat_ && flatFormat_ == targetFormat) return true;
    flat_ = fullscreenPipeline(device_, ShaderId::HazeFragment, targetFormat, true, "sandstorm shroud");
    flatFormat_ = targetFormat;
    if (!linear_) {
        SDL_GPUSamplerCreateInfo info{};
        info.address_mode_u = info.address_mode_v = info.address_mode_w =
            SDL_GPU_SAMPLERADDRESSMODE_CLAMP_TO_EDGE;
        // Zeroed filters mean nearest in SDL, so this sampler must be made before the next line
        // switches the shared description to linear.
        point_ = {device_, SDL_CreateGPUSampler(device_, &info)};
        info.min_filter = info.mag_filter = SDL_GPU_FILTER_LINEAR;
        linear_ = {device_, SDL_CreateGPUSampler(device_, &info)};
    }
    if (!noise_) noise_ = std::make_unique<render::HazeTextures>(device_);
    if (flat_ && point_ && linear_ && noise_->ok()) return true;
    SDL_Log("3D: sandstorm shroud not available (%s) - black shroud", SDL_GetError());
    // This ends the puffs as well, since readyPuffs asks ready first.
    failed_ = true;
    return false;
}

SDL_GPUTexture* ShroudHaze3D::ensure(Depth& depth, int width, int height, SDL_GPUTextureFormat format) {
    if (depth.texture && width == depth.width && height == depth.height && format == depth.format)
        return depth.texture.get();
    constexpr auto kUsage = SDL_GPU_TEXTUREUSAGE_SAMPLER | SDL_GPU_TEXTUREUSAGE_DEPTH_STENCIL_TARGET;
    // The old texture is let go before the new one is made. Where the format is not supported the
    // texture stays empty, so a later call does not take the noted size for a match.
    depth = {{}, format, width, height};
    if (SDL_GPUTextureSupportsFormat(device_, format, SDL_GPU_TEXTURETYPE_2D, kUsage))
        depth.texture = makeTexture(device_, format, width, height, kUsage);
    return depth.texture.get();
}

SDL_GPUTexture* ShroudHaze3D::ensureDepth(int width, int height, SDL_GPUTextureFormat format) {
    if (depthFailed_) return nullptr;
    // Halves are rounded up so that an odd edge is still covered: 1921 gives 961, and a size of 0
    // gives 1.
    SDL_GPUTexture* texture =
        ensure(halfDepth_, std::max((width + 1) / 2, 1), std::max((height + 1) / 2, 1), format);
    if (texture) return texture;
    SDL_Log("3D: sandstorm shroud depth not available (%s) - black shroud", SDL_GetError());
    depthFailed_ = true;
    return nullptr;
}

// Unlike ensureDepth it sets no flag: null leaves the flat storm usable, and the next call tries
// again.
SDL_GPUTexture* ShroudHaze3D::ensureFullDepth(int width, int height, SDL_GPUTextureFormat format) {
    return ensure(fullDepth_, std::max(width, 1), std::max(height, 1), format);
}

bool ShroudHaze3D::draw(SDL_GPUCommandBuffer* commands, SDL_GPUTexture* target,
                        SDL_GPUTextureFormat targetFormat, SDL_GPUTexture* depth, SDL_GPUTexture* mask,
                        SDL_GPUTexture* eased, const render::HazeLook& look, const View& view) {
    if (!target || !depth || !mask || !ready(targetFormat)) return false;
    const Haze3U uniforms(view);
    // Without an eased mask the plain one fills its slot too, as the shader needs all five bound.
    const std::array<SDL_GPUTextureSamplerBinding, 5> textures{{{depth, point_.get()},
                                                                noise_->bindings[0],
                                                                noise_->bindings[1],
                                                                {mask, linear_.get()},
                                                                {eased ? eased : mask, linear_.get()}}};
    return fullscreenPass(commands, {target, view.width, view.height}, flat_,
                          {bytesOfBlock(look), bytesOfBlock(uniforms)}, textures);
}

} // namespace vyr::render3d
