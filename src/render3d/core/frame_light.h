// The light of one frame, as every lit shader reads it.
#pragma once

#include <array>

namespace vyr::render3d {

using Float4 = std::array<float, 4>;

// lighting.glsl says what each number means.
struct PointLights {
    Float4 info{0, 1, 1, 0};
    Float4 sunColor{1, 1, 1, 0}, ambColor{1, 1, 1, 0}, spriteTint{1, 1, 1, 0};
    Float4 grid{}, grid2{};
    Float4 haze{};
    Float4 grade{}, dustColor{};
    Float4 ssao{};
    Float4 edge{};
    Float4 drift{}, driftColor{}, drift2{};
    Float4 storm{};
};
static_assert(sizeof(PointLights) == 240);

} // namespace vyr::render3d
