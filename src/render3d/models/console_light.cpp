/*
 * Picks the house colour and the ambient light for a model from its side's colour slot. Slots 0 to
 * 6 use the tables and the model's own tints, slots above 7 derive the light from the given
 * colour, and the rest keep the defaults.
 */
#include "render3d/models/console_light.h"

#include <algorithm>

namespace vyr::render3d {

namespace {

using Row = std::array<int, 3>; // of 4096
constexpr std::array<Row, 7> kBuildings{{{1200, 800, 2300},
                                         {1610, 600, 600},
                                         {2000, 1700, 750},
                                         {1600, 600, 1200},
                                         {1720, 890, 560},
                                         {1930, 1600, 280},
                                         {1000, 1000, 1000}}};
// Each number is 1.6 times its counterpart for buildings, as in 1200 and 1920. The division for
// slots above 7 keeps the same ratio.
constexpr std::array<Row, 7> kUnits{{{1920, 1280, 3680},
                                     {2576, 960, 960},
                                     {3200, 2720, 1200},
                                     {2560, 960, 1920},
                                     {2752, 1424, 896},
                                     {3088, 2560, 448},
                                     {1600, 1600, 1600}}};
constexpr int kDarker = 2000; // damaged buildings

} // namespace

ConsoleLight consoleLight(const formats::Model3D& model, int colour, std::array<float, 3> house,
                          bool building, bool damaged) {
    ConsoleLight light{house, {0.125f, 0.125f, 0.125f}};
    // Units don't darken with damage.
    damaged = damaged && building;
    if (colour >= 0 && colour < 7) {
        const auto row = static_cast<std::size_t>(colour);
        // Slots past the model's last tint share that one.
        const formats::Vec3 tint = model.houseTints[std::min<std::size_t>(row, model.houseTints.size() - 1)];
        light.house = {tint.x, tint.y, tint.z};
        for (std::size_t i = 0; i < 3; ++i) {
            const int level = (building ? kBuildings : kUnits)[row][i];
            // Two fifths is the floor: 1200 gives 480, not -800, and so about 0.117.
            light.ambient[i] =
                static_cast<float>(damaged ? std::max(level - kDarker, 2 * level / 5) : level) / 4096;
        }
    } else if (colour > 7) { // a colour that the console did not have
        for (std::size_t i = 0; i < 3; ++i) {
            // A full channel gives 0.9, or 0.5625 on a building and 0.225 once damaged.
            const float level = (house[i] * 0.7f + 0.2f) / (building ? 1.6f : 1);
            light.ambient[i] =
                damaged ? std::max(level - static_cast<float>(kDarker) / 4096, level * 0.4f) : level;
        }
    }
    return light;
}

} // namespace vyr::render3d
