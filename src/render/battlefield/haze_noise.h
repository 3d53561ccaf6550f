// The two noise pictures behind the sandstorm. They tile, and are made once, in the background.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <span>
#include <vector>

namespace vyr::render {

// Four bytes to a texel: height, its slope along x and along y (128 is level), and a second pattern.
struct HazeNoise {
    static constexpr int kCloudSize = 256, kWispSize = 512;
    static constexpr float kSlopeRange = 32; // height units to a picture's width

    std::vector<std::uint8_t> cloud; // soft masses; the pattern is large soft patches
    std::vector<std::uint8_t> wisp;  // fine dust; the pattern is single grains
};

void hazeNoisePrewarm();                      // begins, and returns at once
std::shared_ptr<const HazeNoise> hazeNoise(); // waits until it is there

// Half the size, each texel the mean of four.
std::vector<std::uint8_t> hazeNoiseHalf(std::span<const std::uint8_t> rgba, int size);

} // namespace vyr::render
