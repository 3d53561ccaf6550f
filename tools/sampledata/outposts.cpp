/*
 * Puts a yard, buildings and units round a place for each of two sides, by writing their map codes
 * into the terrain. A piece whose cell is not free is left out on its own, and places must hold at
 * least two entries.
 */
#include "sampledata/outposts.h"

#include "sampledata/rules_files.h"

#include <algorithm>
#include <string_view>

namespace sampledata {

void placeOutposts(Terrain& terrain, std::span<const std::pair<double, double>> places) {
    constexpr std::string_view kYard = "CONSTRUCTION_YARD";
    constexpr struct {
        std::string_view group;
        int x, y;
    } kPieces[] = {{kYard, -1, -1},      {"WIND_TRAP", 3, -1}, {"REFINERY", -5, -1}, {"BARRACKS", 3, 2},
                   {"HARVESTER", -3, 3}, {"TRIKE", 0, 4},      {"LIGHT_INF", -1, 5}, {"COMBAT_TANK", 0, 2}};
    for (int side = 0; side < 2; ++side) {
        const auto [placeX, placeY] = places[static_cast<std::size_t>(side)];
        // The margin of 6 keeps the furthest offset, 5 cells, on the map, which must measure at
        // least 13 cells each way.
        const int x = std::clamp(static_cast<int>(placeX), 6, terrain.width - 7),
                  y = std::clamp(static_cast<int>(placeY), 6, terrain.height - 7);
        const bool sand = terrain.isPlain(x, y, Ground::Sand); // nothing can be built there
        for (const auto& piece : kPieces)
            if (terrain.isFree(x + piece.x, y + piece.y) && !(sand && piece.group == kYard))
                terrain.special(x + piece.x, y + piece.y) =
                    static_cast<std::uint16_t>(mapCode(piece.group, side));
    }
}

} // namespace sampledata
