// What the places of all small things on the ground are made from: numbers that depend on a cell alone, and
// how a piece sits on the ground under it.
#pragma once

#include "render3d/scenery/ground_clutter.h"
#include "render3d/terrain/value_noise.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>

namespace vyr::render3d {

// The random numbers of one sample in a cell.
struct Chance {
    std::uint32_t sample = 0, seed = 0;

    float operator()(std::uint32_t key) const { return hash01((sample + key) ^ seed); }
};

inline constexpr float kTurn = 6.2831853f;
inline constexpr std::array<std::array<float, 2>, 8> kWays{{{1, 0},
                                                            {0.70710678f, 0.70710678f},
                                                            {0, 1},
                                                            {-0.70710678f, 0.70710678f},
                                                            {-1, 0},
                                                            {-0.70710678f, -0.70710678f},
                                                            {0, -1},
                                                            {0.70710678f, -0.70710678f}}};

struct Lie { // of the ground around a point
    float slope = 0, rise = 0, rugged = 0;
};
template<class Height> Lie lieOf(const Height& height, float x, float z) {
    Lie lie;
    lie.slope =
        std::hypot((height(x + 3, z) - height(x - 3, z)) / 6, (height(x, z + 3) - height(x, z - 3)) / 6);
    if (lie.slope > 1.3f) return lie; // nothing lies here
    const float here = height(x, z);
    for (const float away : {18.0f, 36.0f})
        for (const auto& way : kWays)
            lie.rise = std::max(lie.rise, height(x + away * way[0], z + away * way[1]) - here);
    const float flat = lie.slope < 0.45f ? 1 : 1 - std::min(1.0f, (lie.slope - 0.45f) / 0.85f);
    lie.rugged = flat * std::min(1.0f, lie.rise / 36);
    return lie;
}

// The share of the ground's slope that a piece of each class leans by.
constexpr float conformOf(GroundClutter::Class kind) {
    constexpr std::array<float, GroundClutter::kClasses> kConform{1,    1,     1,    0.5f, 0.5f,
                                                                  0.8f, 0.25f, 0.9f, 0.8f};
    return kConform[static_cast<std::size_t>(kind)];
}

struct Seat {
    float slopeX = 0, slopeZ = 0, sink = 0;
};
// A piece leans with the ground by the share `conform`, and sinks until no part of its foot hangs in the air.
template<class Height>
Seat seatOf(const Height& height, float x, float z, float size, float tall, float conform, float leastSink) {
    Seat seat;
    const float probe = std::max(0.25f * size, 2.0f), here = height(x, z), rim = 0.85f * 0.5f * size;
    const auto slope = [&](float higher, float lower) {
        return std::clamp(conform * (higher - lower) / (2 * probe), -1.2f, 1.2f);
    };
    seat.slopeX = slope(height(x + probe, z), height(x - probe, z));
    seat.slopeZ = slope(height(x, z + probe), height(x, z - probe));
    float gap = 0;
    for (const auto& way : kWays) {
        const float dx = rim * way[0], dz = rim * way[1];
        gap = std::max(gap, here + seat.slopeX * dx + seat.slopeZ * dz - height(x + dx, z + dz));
    }
    seat.sink = std::min(std::max(0.75f * tall, leastSink), gap + leastSink);
    return seat;
}

} // namespace vyr::render3d
