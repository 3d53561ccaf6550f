/*
 * Draws one triangle over a whole colour target, without vertex buffers or a depth target.
 * fullscreenPipeline pairs the caller's fragment shader with the shared vertex shader, and
 * fullscreenPass records a complete render pass with such a pipeline. The target must have the
 * format the pipeline was made for, and no other pass may be open on the command buffer, since one
 * is begun and ended here.
 */
#include "render3d/haze/fullscreen.h"

#include "render3d/core/gpu.h"

#include <cmath>

namespace vyr::render3d {

GpuPipeline fullscreenPipeline(SDL_GPUDevice* device, ShaderId fragment, SDL_GPUTextureFormat format,
                               bool over, const char* name) {
    const GpuShaderHandle vertexShader = createShader(device, ShaderId::FullscreenVertex),
                          fragmentShader = createShader(device, fragment);
    if (!vertexShader || !fragmentShader) return {};
    SDL_GPUColorTargetDescription target{};
    target.format = format;
    target.blend_state.enable_blend = over;
    // The colour arrives multiplied by its alpha, so it is added as it stands: 0.3 with alpha 0.5
    // over 0.8 gives 0.3 + 0.8 * 0.5 = 0.7.
    target.blend_state.src_color_blendfactor = SDL_GPU_BLENDFACTOR_ONE;
    target.blend_state.dst_color_blendfactor = SDL_GPU_BLENDFACTOR_ONE_MINUS_SRC_ALPHA;
    target.blend_state.src_alpha_blendfactor = SDL_GPU_BLENDFACTOR_ZERO;
    target.blend_state.dst_alpha_blendfactor = SDL_GPU_BLENDFACTOR_ONE;
    target.blend_state.color_blend_op = target.blend_state.alpha_blend_op = SDL_GPU_BLENDOP_ADD;
    SDL_GPUGraphicsPipelineCreateInfo info{};
    info.primitive_type = SDL_GPU_PRIMITIVETYPE_TRIANGLELIST;
    info.vertex_shader = vertexShader.get();
    info.fragment_shader = fragmentShader.get();
    info.target_info.color_target_descriptions = &target;
    info.target_info.num_color_targets = 1;
    return {device, createPipeline(device, info, name)};
}

bool fullscreenPass(SDL_GPUCommandBuffer* commands, const FullscreenTarget& target,
                    const GpuPipeline& pipeline, std::initializer_list<std::span<const std::byte>> uniforms,
                    std::span<const SDL_GPUTextureSamplerBinding> textures) {
    SDL_GPUColorTargetInfo colour{};
    colour.texture = target.texture;
    colour.clear_color = target.clear;
    colour.load_op = target.load;
    colour.store_op = SDL_GPU_STOREOP_STORE;
    SDL_GPURenderPass* pass = SDL_BeginGPURenderPass(commands, &colour, 1, nullptr);
    if (!pass) return false;
    const SDL_GPUViewport viewport{0, 0, target.width, target.height, 0, 1};
    // A part of 0 means the whole side: 0 of 640 gives 640, 200 of 640 gives 200. The viewport
    // keeps the full size, so a smaller part crops the picture and does not squeeze it.
    const auto drawn = [](float part, float all) {
        return static_cast<int>(std::lround(part > 0 ? part : all));
    };
    const SDL_Rect scissor{0, 0, drawn(target.drawnWidth, target.width),
                           drawn(target.drawnHeight, target.height)};
    SDL_SetGPUViewport(pass, &viewport);
    SDL_SetGPUScissor(pass, &scissor);
    SDL_BindGPUGraphicsPipeline(pass, pipeline.get());
    Uint32 slot = 0;
    for (const std::span<const std::byte> block : uniforms)
        SDL_PushGPUFragmentUniformData(commands, slot++, block.data(), static_cast<Uint32>(block.size()));
    SDL_BindGPUFragmentSamplers(pass, 0, textures.data(), static_cast<Uint32>(textures.size()));
    SDL_DrawGPUPrimitives(pass, 3, 1, 0, 0);
    SDL_EndGPURenderPass(pass);
    return true;
}

} // namespace vyr::render3d
