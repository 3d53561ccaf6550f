// A flyer whose pack shows it with its wings up, level and down beats them smoothly.
#pragma once

#include "formats/data/model3d.h"

#include <cstdint>
#include <vector>

namespace vyr::render3d {

inline constexpr int kWingBeats = 16; // poses to one beat

// `rows`: the poses with the wings up, level and down. Appends the poses of one beat to the model's mesh
// poses, then the wings alone at both ends of it, and says where each begins. Changes nothing when the poses
// don't go together.
void buildWingBeat(formats::Model3D& model, const std::vector<std::int32_t>& rows, std::int32_t& wingBeat,
                   std::int32_t& wingBlur);

} // namespace vyr::render3d
