#include "render3d/effects/cinematic_fx.h"

namespace vyr::render3d {

CinematicFx::~CinematicFx() = default;

void CinematicFx::seeThrough(const Frame&) {}

void CinematicFx::lights(std::vector<Light>& out) const {
    out = lifeLights;
}

void CinematicFx::buildInstances(const Frame&, const Effects&, const Terrain&, const Hidden&) {}

std::unique_ptr<CinematicFx> CinematicFx::create(SDL_GPUDevice*, SDL_GPUTextureFormat, SDL_GPUTextureFormat,
                                                 SDL_GPUSampleCount) {
    return nullptr;
}

void CinematicFx::prepare(SDL_GPUCommandBuffer*, const Frame&, const Effects&, const Terrain&,
                          const Hidden&) {}

bool CinematicFx::ensureHalf(int, int, SDL_GPUTextureFormat) {
    return false;
}

bool CinematicFx::draw(SDL_GPURenderPass*, SDL_GPUCommandBuffer*, const Frame&) {
    return false;
}

bool CinematicFx::drawHalf(SDL_GPURenderPass*, SDL_GPUCommandBuffer*, const Frame&) {
    return false;
}

void CinematicFx::composite(SDL_GPUCommandBuffer*, SDL_GPUTexture*, int, int) {}

} // namespace vyr::render3d
