// How fast frames should come.
#pragma once

#include <algorithm>

namespace vyr::platform {

struct FramePace {
    float fps = 0;        // 0: as fast as they can
    bool precise = false; // held exactly, else VSync does most of it

    bool operator==(const FramePace&) const = default;
};

// `limit`: frames per second, 0 none, below 0 the display's rate. `refreshRate` is 0 when unknown.
inline FramePace framePace(int limit, bool vsync, float refreshRate) {
    const float display = refreshRate > 0 ? refreshRate : 60;
    if (limit == 0) return {};
    if (limit > 0 && (!vsync || static_cast<float>(limit) < display - 1))
        return {static_cast<float>(limit), true};
    // Slightly above the display, so that waiting never costs a refresh.
    if (vsync) return {display * 1.02f, false};
    return {refreshRate > 0 ? refreshRate : 144, true};
}

// A window that nobody looks at closely needs fewer frames; `cap` 0: none.
inline FramePace capped(FramePace pace, float cap) {
    return cap > 0 && (pace.fps <= 0 || pace.fps > cap) ? FramePace{cap, false} : pace;
}

} // namespace vyr::platform
