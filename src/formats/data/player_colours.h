// The colours of the sides: eight presets, and colours that players choose, which must be easy to see and to
// tell apart. Colours are 0xRRGGBB.
#pragma once

#include <array>
#include <cstdint>
#include <span>

namespace vyr::formats {

struct Lab {
    double L = 0, a = 0, b = 0;
};

struct CustomColourCheck {
    std::int32_t verdict = 0; // 0 usable, 1 too dark, 2 too light, 3 too grey, 4 too close to a taken colour
    std::int32_t conflict = -1;   // which taken colour
    std::uint32_t suggestion = 0; // the nearest usable colour; 0 for none
};

// The colour of a side in a game: a preset's index, or one that a player chose with the preset nearest to it;
// below 0 when nobody chose any.
constexpr bool isCustomColour(std::int32_t colour) {
    return colour >= 0 && colour & 0x10000000;
}
constexpr std::int32_t customColourOf(std::int32_t preset, std::uint32_t rgb) {
    return 0x10000000 | (preset & 7) << 24 | static_cast<std::int32_t>(rgb & 0xffffff);
}
constexpr std::int32_t presetIn(std::int32_t colour) {
    return isCustomColour(colour) ? colour >> 24 & 7 : colour;
}

std::uint32_t presetRgb(std::int32_t index);
std::int32_t nearestPreset(std::uint32_t rgb);
CustomColourCheck checkCustomColour(std::uint32_t rgb, std::span<const std::uint32_t> taken);
std::int32_t colourExtreme(std::uint32_t rgb); // verdicts 0 to 3
// 16 shades from dark to light, the eighth the colour itself; red in the lowest byte, alpha in the highest.
std::array<std::uint32_t, 16> makeColourRamp(std::uint32_t rgb);

// How much two colours differ to the eye (CIEDE2000).
double colourDistance(std::uint32_t a, std::uint32_t b);
double deltaE2000(const Lab& a, const Lab& b);
Lab rgbToLab(std::uint32_t rgb);

std::uint32_t hsvToRgb(float hue, float saturation, float value); // hue in degrees, the others 0 to 1
void rgbToHsv(std::uint32_t rgb, float& hue, float& saturation, float& value); // a grey keeps the hue given

} // namespace vyr::formats
