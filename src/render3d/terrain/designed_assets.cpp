// The pack of the designed ground, and what it needs on the GPU.
#include "render3d/terrain/designed_terrain.h"

namespace vyr::render3d {

DesignedTerrain::DesignedTerrain(SDL_GPUDevice* device) : device_(device) {}
DesignedTerrain::~DesignedTerrain() = default;

std::filesystem::path DesignedTerrain::assetsDir() {
    return {};
}

std::unique_ptr<DesignedTerrain> DesignedTerrain::create(SDL_GPUDevice*, SDL_GPUTextureFormat,
                                                         SDL_GPUTextureFormat, SDL_GPUSampleCount, int) {
    return nullptr;
}

bool DesignedTerrain::ensureFaithPipeline() {
    return false;
}

} // namespace vyr::render3d
