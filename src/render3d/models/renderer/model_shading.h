// What whoever draws with the model shaders hands to them: vertices, blocks of numbers, and how a pipeline of
// theirs begins.
#pragma once

#include "formats/data/model3d.h"
#include "render3d/core/model_hook.h"

#include <array>
#include <cstdint>

namespace vyr::render3d {

struct ModelVertex {
    formats::MeshVertex mesh;
    // Of an assembled building's part, or of a vehicle's running gear.
    std::array<float, 4> apart{};
    std::array<std::uint8_t, 4> time{};
};
static_assert(sizeof(ModelVertex) == 100);

struct ModelVertexUniforms { // model_vertex.glsl says what they mean
    Mat4 viewProj{}, model{};
    Float4 sun{}, plane{}, skin{}, drive{};
};
static_assert(sizeof(ModelVertexUniforms) == 192);

struct ModelFragmentUniforms { // model_surface.glsl
    Float4 house{}, sunDir{}, light{}, fogColor{}, fog{}, map{};
    Mat4 lightVP{};
    Float4 shadow{}, walk{}, walkMode{}, ground{}, dust{}, consoleAmbient{};

    ModelFragmentUniforms() = default;
    explicit ModelFragmentUniforms(const ModelFrame& frame); // all that holds for the whole frame
};
static_assert(sizeof(ModelFragmentUniforms) == 256);

// Tests and writes depth.
SDL_GPUGraphicsPipelineCreateInfo modelPipelineInfo(SDL_GPUTextureFormat depth);
// Mixes by the source's alpha; the target keeps its own.
SDL_GPUColorTargetBlendState alphaBlend();
// Leaves the target's alpha as it is.
SDL_GPUColorTargetBlendState colourOnly();

} // namespace vyr::render3d
