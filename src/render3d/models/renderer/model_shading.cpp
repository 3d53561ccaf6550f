/*
 * Supplies the fixed parts of drawing with the model shaders: the vertex layout, the frame-wide
 * fragment numbers and two blend states. A pipeline starts from modelPipelineInfo and gets its
 * shaders and targets from the caller, while the uniforms built here are completed for each model
 * before they are pushed.
 */
#include "render3d/models/renderer/model_shading.h"

#include "render3d/core/gpu_objects.h"
#include "render3d/core/view3d.h"

namespace vyr::render3d {

namespace {

// Offsets must follow ModelVertex: the mesh fills bytes 0 to 79, apart starts at 80 and time at
// 96, which ends the vertex at 100.
constexpr std::array<SDL_GPUVertexAttribute, 10> kAttributes{{
    {0, 0, SDL_GPU_VERTEXELEMENTFORMAT_FLOAT3, 0},
    {1, 0, SDL_GPU_VERTEXELEMENTFORMAT_FLOAT3, 12},
    {2, 0, SDL_GPU_VERTEXELEMENTFORMAT_FLOAT2, 24},
    {3, 0, SDL_GPU_VERTEXELEMENTFORMAT_FLOAT4, 32},
    {4, 0, SDL_GPU_VERTEXELEMENTFORMAT_FLOAT4, 48},
    {5, 0, SDL_GPU_VERTEXELEMENTFORMAT_FLOAT2, 64},
    {6, 0, SDL_GPU_VERTEXELEMENTFORMAT_UBYTE4_NORM, 72},
    {7, 0, SDL_GPU_VERTEXELEMENTFORMAT_UBYTE4_NORM, 76},
    {8, 0, SDL_GPU_VERTEXELEMENTFORMAT_FLOAT4, 80},
    {9, 0, SDL_GPU_VERTEXELEMENTFORMAT_UBYTE4_NORM, 96},
}};
constexpr SDL_GPUVertexBufferDescription kVertices{0, sizeof(ModelVertex), SDL_GPU_VERTEXINPUTRATE_VERTEX, 0};

} // namespace

// light[2] scales level ground in full sun to 1: ambient 0.4, diffuse 0.8 and sun.y 0.75 sum to
// 1.0, so the factor is 1. The last places of sunDir, light and map are overwritten for each
// model.
ModelFragmentUniforms::ModelFragmentUniforms(const ModelFrame& frame)
    : sunDir{frame.sun.x, frame.sun.y, frame.sun.z, 1},
      light{frame.ambient, frame.diffuse, 1 / (frame.diffuse * frame.sun.y + frame.ambient), 0},
      fogColor{frame.fogColor[0], frame.fogColor[1], frame.fogColor[2], frame.fogStart},
      fog{frame.eye.x, frame.eye.y, frame.eye.z, frame.fogEnd},
      map{32 * static_cast<float>(frame.view->terrain.mapWidth),
          32 * static_cast<float>(frame.view->terrain.mapHeight), 0, 0},
      lightVP(frame.lightVP), shadow(frame.shadow) {}

SDL_GPUGraphicsPipelineCreateInfo modelPipelineInfo(SDL_GPUTextureFormat depth) {
    SDL_GPUGraphicsPipelineCreateInfo info = solidPipelineInfo(depth);
    // The info holds pointers, so the layout tables must outlive it; they are constants at
    // namespace scope.
    info.vertex_input_state = {&kVertices, 1, kAttributes.data(), kAttributes.size()};
    return info;
}

SDL_GPUColorTargetBlendState alphaBlend() {
    SDL_GPUColorTargetBlendState blend{};
    blend.enable_blend = true;
    blend.src_color_blendfactor = SDL_GPU_BLENDFACTOR_SRC_ALPHA;
    blend.dst_color_blendfactor = SDL_GPU_BLENDFACTOR_ONE_MINUS_SRC_ALPHA;
    blend.src_alpha_blendfactor = SDL_GPU_BLENDFACTOR_ZERO;
    blend.dst_alpha_blendfactor = SDL_GPU_BLENDFACTOR_ONE;
    return blend;
}

SDL_GPUColorTargetBlendState colourOnly() {
    SDL_GPUColorTargetBlendState blend{};
    blend.enable_color_write_mask = true;
    blend.color_write_mask = SDL_GPU_COLORCOMPONENT_R | SDL_GPU_COLORCOMPONENT_G | SDL_GPU_COLORCOMPONENT_B;
    return blend;
}

} // namespace vyr::render3d
