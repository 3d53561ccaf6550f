// Shots that land.
#include "render3d/effects/cinematic_fx.h"

namespace vyr::render3d {

void CinematicFx::impact(const Terrain&, float, float, float, float, bool, bool) {}

void CinematicFx::artillery(const Terrain&, float, float, float, float, bool, bool) {}

} // namespace vyr::render3d
