// What the pipelines of the designed ground have in common.
#pragma once

#include "render3d/core/gpu.h"
#include "render3d/core/shaders.h"

#include <array>

namespace vyr::render3d {

// Tells the GPU how the vertices of the ground and the rocks lie in memory, and builds pipelines
// from a pair of shaders. The strides and offsets repeat the layout of the C++ structs, so a
// change to a struct has to be made here too. The input states only point at the arrays, which
// live as long as the program.
inline constexpr std::array<SDL_GPUVertexBufferDescription, 1> kGroundBuffers{
    {{0, 28, SDL_GPU_VERTEXINPUTRATE_VERTEX, 0}}}; // TerrainVertex
inline constexpr std::array<SDL_GPUVertexAttribute, 3> kGroundAttributes{{
    {0, 0, SDL_GPU_VERTEXELEMENTFORMAT_FLOAT3, 0},
    {1, 0, SDL_GPU_VERTEXELEMENTFORMAT_FLOAT3, 12},
    {2, 0, SDL_GPU_VERTEXELEMENTFORMAT_FLOAT, 24},
}};
inline const SDL_GPUVertexInputState kGroundInput{kGroundBuffers.data(), kGroundBuffers.size(),
                                                  kGroundAttributes.data(), kGroundAttributes.size()};

inline constexpr std::array<SDL_GPUVertexBufferDescription, 2> kRockBuffers{
    {{0, 32, SDL_GPU_VERTEXINPUTRATE_VERTEX, 0}, {1, 48, SDL_GPU_VERTEXINPUTRATE_INSTANCE, 0}}}; // RockInst
// Slot 1 cuts the 48 bytes of a RockInst into three groups of four floats: position with yaw,
// scale with layer, then sun, groundY, topY and brightness.
inline constexpr std::array<SDL_GPUVertexAttribute, 6> kRockAttributes{{
    {0, 0, SDL_GPU_VERTEXELEMENTFORMAT_FLOAT3, 0},
    {1, 0, SDL_GPU_VERTEXELEMENTFORMAT_FLOAT3, 12},
    {2, 0, SDL_GPU_VERTEXELEMENTFORMAT_FLOAT2, 24},
    {3, 1, SDL_GPU_VERTEXELEMENTFORMAT_FLOAT4, 0},
    {4, 1, SDL_GPU_VERTEXELEMENTFORMAT_FLOAT4, 16},
    {5, 1, SDL_GPU_VERTEXELEMENTFORMAT_FLOAT4, 32},
}};
inline const SDL_GPUVertexInputState kRockInput{kRockBuffers.data(), kRockBuffers.size(),
                                                kRockAttributes.data(), kRockAttributes.size()};

// Empty on failure.
inline GpuPipeline makePipeline(SDL_GPUDevice* device, SDL_GPUGraphicsPipelineCreateInfo info,
                                ShaderId vertex, ShaderId fragment, const char* name) {
    // Both handles have to stay until createPipeline is done, as info holds only their bare
    // pointers.
    const GpuShaderHandle v = createShader(device, vertex), f = createShader(device, fragment);
    if (!v || !f) return {};
    info.vertex_shader = v.get();
    info.fragment_shader = f.get();
    return {device, createPipeline(device, info, name)};
}

} // namespace vyr::render3d
