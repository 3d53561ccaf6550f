// The view of a frame as haze3d.glsl reads it.
#pragma once

#include "render3d/haze/shroud_haze3d.h"

#include <algorithm>

namespace vyr::render3d {

constexpr float kStormBeyond = 256; // the storm has height this far around the map, world pixels
constexpr int kDustMapSize = 1024, kHeightsSize = kDustMapSize / 2; // texels

// Of the square that the maps of dust and heights cover.
inline float stormExtent(const ShroudHaze3D::View& view) {
    return std::max(std::max(view.mapWidth, view.mapHeight) + 2 * kStormBeyond, 4.0f * kDustMapSize);
}

struct Haze3U {
    Float4 eye, forward, right, up, view, tex, edge, extra;

    explicit Haze3U(const ShroudHaze3D::View& v)
        : eye{v.eye.x, v.eye.y, v.eye.z, v.hazePlaneY},
          forward{v.forward.x, v.forward.y, v.forward.z, v.tanHalfFovX},
          right{v.right.x, v.right.y, v.right.z, v.tanHalfFovY}, up{v.up.x, v.up.y, v.up.z, v.nearPlane},
          view{v.width, v.height, v.farPlane, v.depthScale},
          tex{1 / v.depthSize[0], 1 / v.depthSize[1], v.voidDarkness, v.edgeFade ? 1.0f : 0}, edge(v.edge),
          extra{v.smokeFalloff, v.edgeWiden, 0, 0} {}
};
static_assert(sizeof(Haze3U) == 128);

} // namespace vyr::render3d
