// Wrecks that explode, burn and fall from the sky.
#include "render3d/effects/cinematic_fx.h"

namespace vyr::render3d {

void CinematicFx::burnWrecks(const Terrain&, float, float, const Hidden&) {}

void CinematicFx::wreckBlast(const Terrain&, const Wrecks::Hulk&, float, bool) {}

void CinematicFx::wreckDebris(Vec3, int, Vec3, int, int) {}

void CinematicFx::crashTrail(Wrecks::Hulk&, float, float) {}

void CinematicFx::crashImpact(const Terrain&, const Wrecks::Hulk&) {}

} // namespace vyr::render3d
