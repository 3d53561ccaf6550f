// What guns show when they fire.
#include "render3d/effects/cinematic_fx.h"

namespace vyr::render3d {

void CinematicFx::muzzle(const Terrain&, float, float, float, float, float, render::WeaponClass) {}

void CinematicFx::tracer(const Terrain&, float, float, float, float, float, float) {}

} // namespace vyr::render3d
