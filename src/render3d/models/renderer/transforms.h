// The transforms that place a model. A model looks north, along its own -z; facings run clockwise.
#pragma once

#include "formats/data/vectors.h"

#include <cmath>
#include <numbers>

namespace vyr::render3d {

using formats::Mat4;
using formats::Vec3;

inline constexpr float kFacing = 2 * std::numbers::pi_v<float> / 32; // one of 32 steps, in radians

constexpr Mat4 moved(Vec3 by) {
    return {{1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, by.x, by.y, by.z, 1}};
}
constexpr Mat4 scaled(float by) {
    return {{by, 0, 0, 0, 0, by, 0, 0, 0, 0, by, 0, 0, 0, 0, 1}};
}
inline Mat4 yawed(float a) {
    const float c = std::cos(a), s = std::sin(a);
    return {{c, 0, s, 0, 0, 1, 0, 0, -s, 0, c, 0, 0, 0, 0, 1}};
}
inline Mat4 pitched(float a) {
    const float c = std::cos(a), s = std::sin(a);
    return {{1, 0, 0, 0, 0, c, s, 0, 0, -s, c, 0, 0, 0, 0, 1}};
}
inline Mat4 rolled(float a) {
    const float c = std::cos(a), s = std::sin(a);
    return {{c, -s, 0, 0, s, c, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1}};
}
// `axis` has length 1.
inline Mat4 turnedAbout(Vec3 axis, float a) {
    const float c = std::cos(a), s = std::sin(a), t = 1 - c;
    const auto [x, y, z] = axis;
    return {{c + t * x * x, t * x * y + s * z, t * x * z - s * y, 0, t * x * y - s * z, c + t * y * y,
             t * y * z + s * x, 0, t * x * z + s * y, t * y * z - s * x, c + t * z * z, 0, 0, 0, 0, 1}};
}

} // namespace vyr::render3d
