// The shaders built into the program, as SPIR-V.
#pragma once

#include "render3d/core/gpu_objects.h"

#include <cstdint>

namespace vyr::render3d {

enum class ShaderId : std::uint8_t {
    TerrainVertex,
    TerrainFragment,
    DesignedFragment,
    FaithfulFragment,
    RockVertex,
    RockFragment,
    SpriteVertex,
    SpriteFragment,
    DepthFragment,
    ClutterVertex,
    ClutterFragment,
    FullscreenVertex,
    SsaoFragment,
    SsaoBlurFragment,
    ModelVertex,
    ModelShadowVertex,
    ModelFragment,
    ModelPbrFragment,
    ModelShadowFragment,
    HazeFragment,
    HazeEaseFragment,
    HazePuffVertex,
    HazePuffFragment,
    HazePuffDepthFragment,
    HazePuffOverFragment,
    HazeDustMapFragment,
    HazeMarchFragment,
    HazeResolveFragment,
    HazeVolumeOverFragment,
    ParticleVertex,
    ParticleFragment,
    ParticleHalfFragment,
};

bool deviceHasShaders(SDL_GPUDevice* device);
// Empty, and the reason logged, when the device refuses it.
GpuShaderHandle createShader(SDL_GPUDevice* device, ShaderId id);

} // namespace vyr::render3d
