// The colours of indexed pictures: ramps of 16 shades, dark to light, and helpers for RGB555.
#pragma once

#include <algorithm>
#include <cstdint>

namespace sampledata {

// Each value is the palette index of the ramp's darkest shade. They lie 16 apart, so adding 0 to
// 15 stays within a ramp.
enum Ramp : std::uint8_t {
    kHullRamp = 16,
    kDarkRamp = 32,
    kLampRamp = 48,
    kFireRamp = 64,
    kSmokeRamp = 80,
    kDustRamp = 96,
    kSpiceRamp = 112,
    kGreenRamp = 128,
    kBlueRamp = 144,
    kStoneRamp = 160,
    kRedRamp = 176,
    kSteelRamp = 192,
    kCopperRamp = 208,
    kClothRamp = 224,
    kHouseRamp = 240,
};
inline constexpr std::uint8_t kShadowIndex = 1, kSlotIndex = 2;

// A light of 0.5 gives shade 8. Light of 1 would give 16, the next ramp, so the result is held at
// 15.
constexpr std::uint8_t shadeOf(Ramp ramp, double light) {
    return static_cast<std::uint8_t>(ramp + std::clamp(static_cast<int>(light * 16), 0, 15));
}

// Rounds to the nearest of 32 steps, so 0.5 becomes 16; red takes the highest bits.
constexpr std::uint16_t rgb(double red, double green, double blue) {
    const auto five = [](double value) {
        return static_cast<unsigned>(std::clamp(value, 0.0, 1.0) * 31 + 0.5);
    };
    return static_cast<std::uint16_t>(five(red) << 10 | five(green) << 5 | five(blue));
}

} // namespace sampledata
