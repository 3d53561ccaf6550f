#include "formats/data/player_colours.h"

#include <algorithm>

namespace vyr::formats {

std::uint32_t presetRgb(int index) {
    static constexpr std::uint32_t kPreset[]{0x5A7394, 0xD64A42, 0x5A9473, 0x73007B,
                                             0x848484, 0x7B2910, 0x9C8408, 0x8C6342};
    return kPreset[std::clamp(index, 0, 7)];
}

int nearestPreset(std::uint32_t) {
    return 0;
}
double colourDistance(std::uint32_t a, std::uint32_t b) {
    return a == b ? 0 : 100;
}
CustomColourCheck checkCustomColour(std::uint32_t, std::span<const std::uint32_t>) {
    return {};
}

} // namespace vyr::formats
