/*
 * Turns a parsed map into flat arrays that can be drawn without a world: a ground tile and a spice
 * level for each cell, and one list of placed objects. buildScenario walks the cells twice, first
 * to settle the spice, then to choose tiles and decode each special value into a building, a unit
 * or a marker. sideObjectCounts decodes the same values on its own and only adds up units and
 * buildings by side. Nothing is kept between calls.
 */
#include "game/world/scenario.h"

#include "formats/data/map_file.h"
#include "formats/data/mis_file.h"
#include "formats/data/rules_tables.h"
#include "formats/data/templates.h"
#include "game/world/map_codes.h"
#include "game/world/spice_tiles.h"

#include <algorithm>

namespace vyr::game {
namespace {

// Sorts special values into the marker kinds 2 to 6 of MapObject. A value without a case of its
// own ends as 6, so none is refused.
int markerKind(int special) {
    switch (special) {
    case 6:
    case 7:
    case 9:
    case 10:
    case 12:
    case 13:
    case 16: return 5;
    case 20: return 2;
    case 23: return 3;
    default: return special >= 41 && special <= 46 ? 4 : 6;
    }
}

// Builds the bit set that thinSpiceTile takes. Thick spice counts as a neighbour just as thin
// spice does.
int thinSpiceAround(const Scenario& scenario, int x, int y) {
    int neighbours = 0, bit = 0;
    for (int dy = -1; dy <= 1; ++dy) {
        for (int dx = -1; dx <= 1; ++dx) {
            // The centre is skipped before bit advances, so left is bit 3, right is bit 4 and the
            // set fits in eight bits.
            if (dx == 0 && dy == 0) continue;
            // Beyond the map the nearest cell inside stands in. At x = 0 the left neighbour is the
            // cell itself, so spice seems to run on past the edge.
            const int nx = std::clamp(x + dx, 0, scenario.width - 1),
                      ny = std::clamp(y + dy, 0, scenario.height - 1);
            if (scenario.spice[static_cast<std::size_t>(ny) * scenario.width + nx]) neighbours |= 1 << bit;
            ++bit;
        }
    }
    return neighbours;
}

} // namespace

// The map must hold width * height cells, row by row, because the arrays are sized by the cell
// count but indexed by y * width + x.
Scenario buildScenario(const formats::MapFile& map, const formats::MisFile& mission,
                       const formats::Templates& templates, const TileData& tileData) {
    Scenario scenario;
    scenario.width = map.width;
    scenario.height = map.height;
    scenario.tiles.resize(map.cells.size());
    scenario.spice.resize(map.cells.size());
    // The spice of the whole map has to be known before a tile is chosen, since thinSpiceAround
    // also reads cells to the right and below.
    for (std::size_t i = 0; i < map.cells.size(); ++i) {
        const auto [tile, special] = map.cells[i];
        if (special == mapcode::ThinSpice || special == mapcode::ThickSpice) {
            scenario.spice[i] = static_cast<u8>(special);
        } else {
            // Ground tiles from 0x2000 to 0x2fff and 0x4000 to 0x4fff count as thin spice: 0x2345
            // gives 1, while 0x3345 has bit 0x1000 set and gives 0.
            scenario.spice[i] = tile >= 0x2000 && tile <= 0x5fff && !(tile & 0x1000);
        }
    }

    const int unitCount = templates.unitCount();
    const int buildingCount = templates.buildingCount();
    // A side number past the last side gets house 0, and its object is still listed.
    const auto houseOf = [&](int side) { return side < kSides ? mission.house[side] : 0; };
    std::vector<MapObject> buildings, units, markers;
    for (int y = 0; y < map.height; ++y) {
        for (int x = 0; x < map.width; ++x) {
            const std::size_t i = static_cast<std::size_t>(y) * map.width + x;
            const auto [tile, special] = map.cells[i];
            u16 shown = tile;
            if (scenario.spice[i] == 2) {
                shown = thickSpiceTile(x, y);
            } else if (scenario.spice[i] == 1) {
                shown = thinSpiceTile(static_cast<u8>(thinSpiceAround(scenario, x, y)));
            } else if (tile & 0x1000) {
                // The stored tile is replaced by 0, 1 or 2 in diagonal bands: x = 4, y = 3 gives 7
                // % 3 = 1.
                shown = static_cast<u16>((x + y) % 3);
            }
            scenario.tiles[i] = shown & 0xfff;

            // 0xffff has all its bits set and would pass the crate test below, so it must be
            // dropped here.
            if (special <= mapcode::ThickSpice || special == 0xffff) continue;
            MapObject object{.x = x, .y = y, .raw = special};
            const auto marker = [&](int value) {
                object.kind = markerKind(value);
                object.zero = -1;
                markers.push_back(object);
            };
            // The order of these tests matters: the crate bit first, then the packed ranges from
            // the highest down, and last the plain numbers that index tileData.
            if (special & mapcode::PackedCrate) {
                marker(special & 0x7fff);
            } else if (special >= mapcode::PackedUnit) {
                object.kind = 1;
                object.side = mapcode::unitSide(special);
                object.house = houseOf(object.side);
                // A type the templates do not have keeps its place in the list, with templ -1.
                object.templ = mapcode::unitType(special) < unitCount ? mapcode::unitType(special) : -1;
                units.push_back(object);
            } else if (special >= mapcode::PackedBuilding) {
                object.side = mapcode::buildingSide(special);
                object.house = houseOf(object.side);
                object.templ =
                    mapcode::buildingType(special) < buildingCount ? mapcode::buildingType(special) : -1;
                buildings.push_back(object);
            } else if (special < tileData.size()) {
                const formats::TileDataEntry& entry = tileData[special];
                object.side = entry.side;
                object.house = houseOf(entry.side);
                // The house is the second index into lookup, so one out of range must lead to
                // templ -1 and not to a read.
                const bool hasHouse = object.house < kSides;
                if (entry.flags == 0) {
                    object.kind = 1;
                    object.templ = entry.object < kUnitTypes && hasHouse
                                       ? templates.lookup[entry.object][object.house]
                                       : -1;
                    units.push_back(object);
                } else if (entry.flags == 1) {
                    marker(special);
                } else if (entry.flags == mapcode::BuildingFlag) {
                    // The building rows of lookup follow the kUnitTypes unit rows. The kind stays
                    // at its default of 0, which means building.
                    object.templ = entry.object < kBuildingTypes && hasHouse
                                       ? templates.lookup[kUnitTypes + entry.object][object.house]
                                       : -1;
                    buildings.push_back(object);
                }
            }
        }
    }
    // The cells were read row by row, so each list is already in the order it is drawn in.
    for (const auto* list : {&buildings, &units, &markers}) {
        scenario.objects.insert(scenario.objects.end(), list->begin(), list->end());
    }
    return scenario;
}

// Follows the same decoding order as buildScenario but needs neither mission nor templates, so
// objects whose type has no template are counted too.
std::array<int, kSides> sideObjectCounts(const formats::MapFile& map, const TileData& tileData) {
    std::array<int, kSides> counts{};
    for (const formats::MapCell& cell : map.cells) {
        const int special = cell.special;
        if (special <= mapcode::ThickSpice || special & mapcode::PackedCrate) continue;
        if (special >= mapcode::PackedUnit) {
            ++counts[mapcode::unitSide(special)];
        } else if (special >= mapcode::PackedBuilding) {
            ++counts[mapcode::buildingSide(special)];
        } else if (special < static_cast<int>(tileData.size())) {
            const formats::TileDataEntry& entry = tileData[special];
            // An entry whose side is out of range is left out here, although buildScenario would
            // list it.
            if (!(entry.flags & mapcode::MarkerFlags) && entry.side < kSides) ++counts[entry.side];
        }
    }
    return counts;
}

} // namespace vyr::game
