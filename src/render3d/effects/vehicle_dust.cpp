// The dust behind vehicles.
#include "render3d/effects/cinematic_fx.h"

namespace vyr::render3d {

float CinematicFx::groundDustK() const {
    return 0;
}

bool CinematicFx::groundVehicleAt(const game::World&, float, float) {
    return false;
}

void CinematicFx::vehicleDust(const Effects&, const game::World&, const Terrain&, float, const Hidden&) {}

void CinematicFx::trailDust(const Terrain&, float, float, float, float, float, float, float, bool,
                            const DustTint&) {}

} // namespace vyr::render3d
