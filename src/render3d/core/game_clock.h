// The time that passes for what moves along with the game: none while it is paused.
#pragma once

#include <algorithm>
#include <cstdint>

namespace vyr::render3d {

struct GameClock {
    std::uint32_t tick = 0; // of the last frame
    float stall = 0;        // seconds since it began

    // How long the frame is.
    float advance(std::uint32_t ticks, float seconds) {
        constexpr float kPatience = 0.2f; // a slow machine also waits for its ticks
        seconds = std::clamp(seconds, 0.0f, 0.1f);
        stall = ticks == tick ? stall + seconds : 0;
        tick = ticks;
        return stall > kPatience ? 0 : seconds;
    }
};

} // namespace vyr::render3d
