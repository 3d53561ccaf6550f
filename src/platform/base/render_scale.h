// The part of the full resolution that is drawn, 1 for all of it. Everyone who measures the output or places
// the pointer needs it. Main thread only.
#pragma once

namespace vyr::platform {

inline float& renderScaleFactor() {
    static float factor = 1;
    return factor;
}

} // namespace vyr::platform
