#include "render3d/effects/cinematic_fx.h"

namespace vyr::render3d {

void CinematicFx::update(const Effects&, const game::World&, const Terrain&, float, const Hidden&) {}

void CinematicFx::reset() {}

} // namespace vyr::render3d
