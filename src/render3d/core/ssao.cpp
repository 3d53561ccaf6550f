/*
 * Works out ambient occlusion at half the picture's size in two full-screen passes: the first
 * reads depth and writes raw occlusion, the second blurs that with the depth at hand. ensure() has
 * to succeed and the caller has to draw into depth() before compute() runs; result() then hands
 * out the blurred texture. Pipelines and samplers outlive a change of size, the three targets do
 * not. A failure is remembered in failed_ and ends all further attempts.
 */
#include "render3d/core/ssao.h"

#include "render3d/core/frame_light.h"
#include "render3d/core/gpu.h"
#include "render3d/core/shaders.h"

#include <SDL3/SDL_error.h>
#include <SDL3/SDL_log.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdio>
#include <span>
#include <string>

namespace vyr::render3d {

Ssao::Tuning Ssao::Tuning::from(std::string_view text) {
    Tuning t;
    // sscanf stops at the first number it cannot read, so "20,3" sets radius and strength and
    // leaves the other seven at their defaults. The copy is there because a string_view need not
    // end in a zero.
    std::sscanf(std::string(text).c_str(), "%f,%f,%f,%f,%f,%f,%f,%f,%f", &t.radius, &t.strength, &t.angleBias,
                &t.onSky, &t.reach, &t.onSun, &t.creaseRadius, &t.creaseStrength, &t.creaseReach);
    return t;
}

void Ssao::release() {
    depth_.reset();
    raw_.reset();
    blurred_.reset();
    width_ = height_ = 0;
}

bool Ssao::makePipelines() {
    if (occlusion_ && blur_) return true;
    constexpr auto kUsage = SDL_GPU_TEXTUREUSAGE_SAMPLER | SDL_GPU_TEXTUREUSAGE_COLOR_TARGET;
    // The fallback is written to format_ itself, because the pipelines here and the colour
    // textures in ensure() must agree on one format.
    if (!SDL_GPUTextureSupportsFormat(device_, format_, SDL_GPU_TEXTURETYPE_2D, kUsage))
        format_ = SDL_GPU_TEXTUREFORMAT_R8G8B8A8_UNORM;
    const GpuShaderHandle vertex = createShader(device_, ShaderId::FullscreenVertex),
                          occlusion = createShader(device_, ShaderId::SsaoFragment),
                          blur = createShader(device_, ShaderId::SsaoBlurFragment);
    if (!vertex || !occlusion || !blur) return false;
    SDL_GPUColorTargetDescription target{};
    target.format = format_;
    SDL_GPUGraphicsPipelineCreateInfo info{};
    info.primitive_type = SDL_GPU_PRIMITIVETYPE_TRIANGLELIST;
    info.vertex_shader = vertex.get();
    info.target_info.color_target_descriptions = &target;
    info.target_info.num_color_targets = 1;
    info.fragment_shader = occlusion.get();
    occlusion_ = {device_, createPipeline(device_, info, "ssao aoPipe")};
    info.fragment_shader = blur.get();
    blur_ = {device_, createPipeline(device_, info, "ssao blurPipe")};

    SDL_GPUSamplerCreateInfo sampler{};
    sampler.address_mode_u = sampler.address_mode_v = sampler.address_mode_w =
        SDL_GPU_SAMPLERADDRESSMODE_CLAMP_TO_EDGE;
    // The zeroed description means nearest filtering, which both passes read with. The linear
    // sampler made next is for result(), where the half-size texture is stretched.
    point_ = {device_, SDL_CreateGPUSampler(device_, &sampler)};
    sampler.min_filter = sampler.mag_filter = SDL_GPU_FILTER_LINEAR;
    linear_ = {device_, SDL_CreateGPUSampler(device_, &sampler)};
    return occlusion_ && blur_ && point_ && linear_;
}

bool Ssao::ensure(int width, int height, SDL_GPUTextureFormat depthFormat) {
    if (failed_) return false;
    // Rounded up so that an odd last column or row is covered: 1279 gives 640. Never below 1,
    // since a texture cannot have a side of 0.
    const int w = std::max((width + 1) / 2, 1), h = std::max((height + 1) / 2, 1);
    if (depth_ && w == width_ && h == height_ && depthFormat == depthFormat_) return true;
    release();
    constexpr auto kDepth = SDL_GPU_TEXTUREUSAGE_SAMPLER | SDL_GPU_TEXTUREUSAGE_DEPTH_STENCIL_TARGET;
    constexpr auto kColour = SDL_GPU_TEXTUREUSAGE_SAMPLER | SDL_GPU_TEXTUREUSAGE_COLOR_TARGET;
    // makePipelines() comes before the textures because it may change format_.
    if (SDL_GPUTextureSupportsFormat(device_, depthFormat, SDL_GPU_TEXTURETYPE_2D, kDepth) &&
        makePipelines()) {
        depth_ = makeTexture(device_, depthFormat, w, h, kDepth);
        raw_ = makeTexture(device_, format_, w, h, kColour);
        blurred_ = makeTexture(device_, format_, w, h, kColour);
    }
    // Counts 12 bytes a pixel whatever the formats: 960x540 gives 5.9 MB and is logged, 640x360
    // gives 2.6 MB and is not.
    const double megabytes = static_cast<double>(w) * h * 12 / (1 << 20);
    if (depth_ && raw_ && blurred_) {
        if (megabytes >= 4) SDL_Log("Target ambient occlusion %dx%d (%.1f MB)", w, h, megabytes);
        width_ = w;
        height_ = h;
        depthFormat_ = depthFormat;
        return true;
    }
    // Copied at once, because later SDL calls may replace the text that SDL_GetError() points to.
    const std::string reason = SDL_GetError();
    SDL_Log("Target ambient occlusion %dx%d (%.1f MB) FAILED: %s", w, h, megabytes, reason.c_str());
    SDL_Log("3D: ambient occlusion not available (%s) - drawn without it", reason.c_str());
    release();
    failed_ = true;
    return false;
}

void Ssao::compute(SDL_GPUCommandBuffer* commands, const Params& params) {
    if (!depth_) return;
    const Tuning& t = params.tuning;
    const std::array<Float4, 4> uniforms{
        {{params.tanHalfFovX, params.tanHalfFovY, params.nearPlane, params.farPlane},
         {1 / static_cast<float>(width_), 1 / static_cast<float>(height_), params.halfWidth,
          params.halfHeight},
         {t.radius, t.strength, t.angleBias, t.reach},
         {t.creaseRadius, t.creaseStrength, t.creaseReach, 0}}};
    const auto pass = [&](const GpuTexture& to, const GpuPipeline& pipeline,
                          std::span<const SDL_GPUTextureSamplerBinding> textures) {
        SDL_GPUColorTargetInfo target{};
        target.texture = to.get();
        // The clear covers the whole target, so what lies outside the viewport stays 1.
        target.clear_color = {1, 1, 1, 1};
        target.load_op = SDL_GPU_LOADOP_CLEAR;
        target.store_op = SDL_GPU_STOREOP_STORE;
        SDL_GPURenderPass* drawing = SDL_BeginGPURenderPass(commands, &target, 1, nullptr);
        if (!drawing) return false;
        // The picture may fill just the upper left part of the targets, so viewport and scissor
        // both follow params and not width_ and height_.
        const SDL_GPUViewport viewport{0, 0, params.halfWidth, params.halfHeight, 0, 1};
        const SDL_Rect scissor{0, 0, static_cast<int>(std::lround(params.halfWidth)),
                               static_cast<int>(std::lround(params.halfHeight))};
        SDL_SetGPUViewport(drawing, &viewport);
        SDL_SetGPUScissor(drawing, &scissor);
        SDL_BindGPUGraphicsPipeline(drawing, pipeline.get());
        SDL_PushGPUFragmentUniformData(commands, 0, uniforms.data(), sizeof uniforms);
        SDL_BindGPUFragmentSamplers(drawing, 0, textures.data(), static_cast<Uint32>(textures.size()));
        SDL_DrawGPUPrimitives(drawing, 3, 1, 0, 0);
        SDL_EndGPURenderPass(drawing);
        return true;
    };
    // The occlusion pass gets the depth alone, since raw_ is its target and cannot be sampled
    // meanwhile. The blur reads both, and is skipped when the first pass could not begin.
    const std::array<SDL_GPUTextureSamplerBinding, 2> inputs{
        {{raw_.get(), point_.get()}, {depth_.get(), point_.get()}}};
    if (pass(raw_, occlusion_, std::span(inputs).last(1))) pass(blurred_, blur_, inputs);
}

} // namespace vyr::render3d
