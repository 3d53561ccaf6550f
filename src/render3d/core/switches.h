// Switches that several files of the 3D look ask for.
#pragma once

#include "switches/switches.h"

namespace vyr::render3d {

// Models move evenly from one picture of the older game to the next.
inline bool smoothAnimation() {
    static const bool on = !switchText("VYR_MODERN_ANIM").starts_with('0');
    return on;
}
// Shows the ground and the buildings alone.
inline bool hidesUnits() {
    static const bool hidden = isOn("VYR_HIDE_UNITS");
    return hidden;
}

} // namespace vyr::render3d
