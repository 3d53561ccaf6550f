// The eight preset side colours, and how much two colours differ to the eye.
#pragma once

#include <cstdint>
#include <span>

namespace vyr::formats {

struct CustomColourCheck {
    std::int32_t verdict = 0; // 0 usable, 1 too dark, 2 too light, 3 too grey, 4 too close to a taken colour
    std::int32_t conflict = -1;
    std::uint32_t suggestion = 0;
};

std::uint32_t presetRgb(int index);
int nearestPreset(std::uint32_t rgb);
double colourDistance(std::uint32_t a, std::uint32_t b);
CustomColourCheck checkCustomColour(std::uint32_t rgb, std::span<const std::uint32_t> taken);

} // namespace vyr::formats
