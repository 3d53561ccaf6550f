// Smooth noise over the map, the same on every machine.
#pragma once

#include "render/battlefield/noise.h"

#include <cmath>
#include <cstdint>

namespace vyr::render3d {

using render::clamp01;
using render::smoothstep;

// Reaches 1 at from + length. A negative length turns the slope round: from 10 with length -4, the
// value 8 is halfway. length must not be 0.
inline float share(float value, float from, float length) { // of the way behind `from`: soft, 0 to 1
    return smoothstep(clamp01((value - from) / length));
}
inline std::uint8_t toByte(float share) {
    // The half rounds to the nearest: 0.5 gives 128, and 1 gives 255.5, cut to 255.
    return static_cast<std::uint8_t>(clamp01(share) * 255 + 0.5f);
}

// 0 to 1 for any number; alike for no two neighbours.
constexpr float hash01(std::uint32_t v) {
    v = (v ^ v >> 13) * 0x5BD1E995u;
    // Both parts fit into 24 bits, so the quotient cannot pass 1 and the float holds the number
    // exactly.
    return static_cast<float>((v & 0xFFFFFF) ^ (v >> 15)) / 16777215;
}
constexpr std::uint32_t cellSeed(int cx, int cy) {
    return static_cast<std::uint32_t>(cx) * 0x8DA6B343u ^ static_cast<std::uint32_t>(cy) * 0xD8163841u;
}

inline float valueNoise(float a, float b, std::uint32_t seed = 0) {
    constexpr std::uint32_t kA = 0x8DA6B343, kB = 0xD8163841;
    const float ia = std::floor(a), ib = std::floor(b);
    const float sa = smoothstep(a - ia), sb = smoothstep(b - ib);
    // Negative floats go through a signed integer, as converting them straight to unsigned is
    // undefined. Adding kA or kB then steps to the next corner, so neighbouring squares share
    // corner values and no seam shows.
    const std::uint32_t ha = static_cast<std::uint32_t>(static_cast<std::int32_t>(ia)) * kA,
                        hb = static_cast<std::uint32_t>(static_cast<std::int32_t>(ib)) * kB;
    const auto corner = [&](std::uint32_t key) { return hash01(key ^ seed); };
    const float top = (1 - sa) * corner(ha ^ hb) + sa * corner((ha + kA) ^ hb);
    const float bottom = (1 - sa) * corner(ha ^ (hb + kB)) + sa * corner((ha + kA) ^ (hb + kB));
    return (1 - sb) * top + sb * bottom;
}

// One to three octaves of it, 0 to 1.
inline float fbm(float a, float b, float scale, int octaves) {
    float frequency = 1 / scale, weight = 0.5f, sum = 0, total = 0, shiftA = 0, shiftB = 0;
    // Any other number of octaves, 0 included, means three.
    const int count = octaves == 1 || octaves == 2 ? octaves : 3;
    for (int i = 0; i < count; ++i) {
        sum += weight * valueNoise(a * frequency + shiftA, b * frequency + shiftB);
        total += weight;
        frequency *= 2.03f;
        weight /= 2;
        shiftA += 17.3f;
        shiftB -= 9.1f;
    }
    // Three octaves weigh 0.875 together; dividing by that restores the full range.
    return sum / total;
}

} // namespace vyr::render3d
