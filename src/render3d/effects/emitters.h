// What those who spawn particles share.
#pragma once

#include "formats/data/vectors.h"

#include <cmath>

namespace vyr::render3d::fx {

using formats::Vec3;

inline constexpr float kTurn = 6.283f;

// Of length 1; the azimuth runs from x towards z, the elevation upwards.
inline Vec3 direction(float azimuth, float elevation) {
    const float flat = std::cos(elevation);
    return {std::cos(azimuth) * flat, std::sin(elevation), std::sin(azimuth) * flat};
}

// Once for every whole one that is due.
template<class Emit> void emitDue(float& due, float more, const Emit& emit) {
    for (due += more; due >= 1; due -= 1) emit();
}

// Dust as it thins out.
constexpr Vec3 paler(Vec3 colour) {
    return colour + (Vec3{1, 1, 1} - colour) * 0.12f;
}

} // namespace vyr::render3d::fx
