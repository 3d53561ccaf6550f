// The noise that shapes smoke: a cube of soft lumps in three sizes that tiles on all sides.
#pragma once

#include <cstdint>
#include <vector>

namespace vyr::render3d {

constexpr int kSmokeVolumeSize = 64;

std::vector<std::uint8_t> smokeVolume();

} // namespace vyr::render3d
