// Smoke, lights and sparks of standing buildings.
#include "render3d/effects/cinematic_fx.h"

namespace vyr::render3d {

void CinematicFx::buildingLife(const Terrain&, const LifeSource*, int, float) {}

void CinematicFx::lifeSignature(const Terrain&, const LifeSource&, float) {}

} // namespace vyr::render3d
