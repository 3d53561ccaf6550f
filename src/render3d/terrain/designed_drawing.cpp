// The designed ground on the GPU.
#include "render3d/terrain/designed_terrain.h"

namespace vyr::render3d {

void DesignedTerrain::cullRocks(const Mat4&, const Mat4*) {}
void DesignedTerrain::prepare(SDL_GPUCommandBuffer*) {}

int DesignedTerrain::draw(SDL_GPURenderPass*, SDL_GPUCommandBuffer*, SDL_GPUBuffer*, SDL_GPUBuffer*,
                          std::uint32_t, const Frame&, std::uint32_t, const RockSet*) {
    return 0;
}

int DesignedTerrain::drawShadow(SDL_GPURenderPass*, SDL_GPUCommandBuffer*, const Mat4&, SDL_GPUTextureFormat,
                                const RockSet*, bool) {
    return 0;
}

float DesignedTerrain::surroundFog2(const Frame&) {
    return 0;
}

} // namespace vyr::render3d
