// The integer mixer behind everything that looks random in the picture. It has no state: the same place,
// object and time look the same in every frame and on every machine.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>

namespace vyr::render {

constexpr float clamp01(float t) {
    return std::clamp(t, 0.0f, 1.0f);
}
// 0 to 1 with soft ends.
constexpr float smoothstep(float t) {
    t = clamp01(t);
    return t * t * (3 - 2 * t);
}

// 0 to 1, fast at first.
constexpr float easeOut(float t) {
    return 1 - (1 - t) * (1 - t);
}
// What lies behind the point: where in its rhythm something is.
inline double fraction(double value) {
    return value - std::floor(value);
}
inline float fraction(float value) {
    return value - std::floor(value);
}

constexpr std::uint32_t lowbias32(std::uint32_t x) {
    x ^= x >> 16;
    x *= 0x7FEB352Du;
    x ^= x >> 15;
    x *= 0x846CA68Bu;
    return x ^ x >> 16;
}

// Where in its rhythm a lamp begins, 0 to 1, by a number of its owner: no two blink together.
constexpr float lampPhase(std::uint32_t owner) {
    owner ^= owner >> 15;
    owner *= 0x2C1B3C6Du;
    return static_cast<float>((owner ^ owner >> 12) & 0xffff) / 65536;
}

} // namespace vyr::render
