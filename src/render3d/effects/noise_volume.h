// The noise that gives smoke, dust and scorches their shape: a cube of 64 texels a side that repeats in all
// directions.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

namespace vyr::render3d {

constexpr int kNoiseSide = 64;

// Red: the density. The rest: its slope along x, y and z, 128 for none.
using NoiseTexel = std::array<std::uint8_t, 4>;

// Texel x of row y of layer z at (z * 64 + y) * 64 + x. Takes a noticeable part of a second.
std::vector<NoiseTexel> noiseVolume();

} // namespace vyr::render3d
