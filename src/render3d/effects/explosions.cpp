// Blasts, and the fires they leave.
#include "render3d/effects/cinematic_fx.h"

namespace vyr::render3d {

void CinematicFx::explosion(const Terrain&, float, float, float, float, bool, bool, bool) {}

void CinematicFx::addBurner(float, float, float, float, float) {}

} // namespace vyr::render3d
