// Dust around new buildings.
#include "render3d/effects/cinematic_fx.h"

namespace vyr::render3d {

void CinematicFx::dropIn(const Terrain&, float, float, float, float, render::Colour, bool) {}

void CinematicFx::placementRings(const game::World&, const Terrain&, const Hidden&) {}

void CinematicFx::placementRing(const game::World&, const Terrain&, float, float, float, float, bool) {}

} // namespace vyr::render3d
