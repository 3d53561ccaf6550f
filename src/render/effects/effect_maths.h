// Small sums that the effects share.
#pragma once

#include "render/battlefield/noise.h"
#include "render/colour.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <numbers>

namespace vyr::render::fx {

inline constexpr float kPi = std::numbers::pi_v<float>, kTurn = 2 * kPi;

using render::clamp01;

// The same number always gives the same fraction, 0 to 1.
inline float hash01(std::uint32_t value) {
    return static_cast<float>(lowbias32(value) & 0xffff) / 65535;
}

inline int channel(float value) {
    return std::clamp(static_cast<int>(value), 0, 255);
}
inline Colour colourOf(float red, float green, float blue, float alpha = 255) {
    return rgba(channel(red), channel(green), channel(blue), channel(alpha));
}
inline Colour faded(Colour colour, float alpha = 0) {
    return withAlpha(colour, channel(alpha));
}
// Brighter or darker, as opaque as before.
inline Colour times(Colour colour, float factor) {
    return colourOf(redOf(colour) * factor, greenOf(colour) * factor, blueOf(colour) * factor,
                    alphaOf(colour));
}
// Part of the way to another colour; the opacity stays.
inline Colour towards(Colour from, Colour to, float share) {
    const auto mix = [&](std::uint8_t a, std::uint8_t b) {
        return static_cast<float>(a) + share * (static_cast<float>(b) - static_cast<float>(a)) + 0.5f;
    };
    return colourOf(mix(redOf(from), redOf(to)), mix(greenOf(from), greenOf(to)),
                    mix(blueOf(from), blueOf(to)), alphaOf(from));
}

// A landscape of soft hills, 0 to 1.
inline float valueNoise(float x, float y, std::uint32_t seed) {
    const float left = std::floor(x), top = std::floor(y);
    const auto corner = [&](int dx, int dy) {
        const auto i = static_cast<std::uint32_t>(static_cast<int>(left) + dx),
                   j = static_cast<std::uint32_t>(static_cast<int>(top) + dy);
        return hash01(i * 73856093u ^ j * 19349663u ^ seed);
    };
    const float sx = smoothstep(x - left);
    return std::lerp(std::lerp(corner(0, 0), corner(1, 0), sx), std::lerp(corner(0, 1), corner(1, 1), sx),
                     smoothstep(y - top));
}

// Closer to a goal, by the same share of the way in the same time.
inline void approach(float& value, float goal, float rate, float dt) {
    value += (1 - std::exp(-rate * dt)) * (goal - value);
}

inline float wrapAngle(float angle) { // to half a turn either way
    return std::remainder(angle, kTurn);
}

} // namespace vyr::render::fx
