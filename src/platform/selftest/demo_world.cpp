/*
 * Looks up types by name, tests ground, and puts buildings and units into a running world, giving
 * way to a nearby cell when the wished-for one does not fit. The two adders and demoMove share one
 * search, nearest, and differ in the test they hand it: a new object needs unoccupied ground,
 * while a move goal only has to be free of buildings and walls. An unknown name gives type -1,
 * which the adders answer with -1 before any search.
 */
#include "platform/selftest/demo_world.h"

#include "game/world/world.h"

#include <SDL3/SDL_log.h>

#include <algorithm>
#include <cstdlib>
#include <optional>
#include <string>
#include <utility>

namespace vyr::platform {

using game::World;
namespace cell = game::cell;

namespace {

constexpr int kReach = 4; // cells

// The wished-for cell or the nearest that fits, ring by ring.
template<class Fits> std::optional<std::pair<int, int>> nearest(int x, int y, const Fits& fits) {
    // Ring r holds the cells whose larger offset is exactly r, so ring 1 tests 8 cells and skips
    // the centre, which ring 0 has tried. Within a ring the top row comes first, left to right,
    // and that settles which of several equally near cells wins.
    for (int r = 0; r <= kReach; ++r)
        for (int dy = -r; dy <= r; ++dy)
            for (int dx = -r; dx <= r; ++dx)
                if (std::max(std::abs(dx), std::abs(dy)) == r && fits(x + dx, y + dy))
                    return std::pair{x + dx, y + dy};
    return std::nullopt;
}

// A cell off the map has no ground and fails. The type is checked before its template is read. The
// caller picks the flags in blocked; any one of them rules the cell out.
bool unitPasses(const World& world, int type, int x, int y, game::u32 blocked) {
    const game::Cell* ground = world.cellAt(x, y);
    if (!ground || type < 0 || type >= world.unitTypeCount() || ground->flags & blocked) return false;
    return ground->flags & (world.unitTemplate(type).isInfantry ? cell::InfantryPasses : cell::VehiclesPass);
}

} // namespace

int demoBuildingType(const World& world, std::string_view name) {
    for (int i = 0; i < world.buildingTypeCount(); ++i)
        if (world.templates().buildingName(i) == name) return i;
    return -1;
}

int demoUnitType(const World& world, std::string_view name) {
    for (int i = 0; i < world.unitTypeCount(); ++i)
        if (world.templates().unitName(i) == name) return i;
    return -1;
}

// With no hostile side it falls back to the next one, wrapping round, so the last side gets side
// 0.
int demoEnemyOf(const World& world, int side) {
    for (int other = 0; other < game::kSides; ++other)
        if (other != side && world.hostile(side, other)) return other;
    return (side + 1) % game::kSides;
}

// Free buildable ground under every cell of the footprint; the map's first row takes no building.
bool demoBuildingFits(const World& world, int type, int x, int y) {
    // One comparison tests all four flags: Buildable must be set and the other three clear.
    constexpr game::u32 kWanted = cell::Buildable,
                        kTested = kWanted | cell::Crate | cell::Wall | cell::Occupied;
    if (type < 0 || type >= world.buildingTypeCount()) return false;
    // The mask is a grid of 4 by 4 cells, four bits to a row, with bit 0 at x,y. Bit 6 is column 6
    // % 4 = 2 and row 6 / 4 = 1, so it tests x + 2, y + 1. Cells whose bit is clear may hold
    // anything.
    for (int bit = 0; bit < 16; ++bit) {
        if (!(world.buildingTemplate(type).placementMask >> bit & 1)) continue;
        const game::Cell* ground = world.cellAt(x + bit % 4, y + bit / 4);
        if (!ground || y + bit / 4 < 1 || (ground->flags & kTested) != kWanted) return false;
    }
    return true;
}

bool demoUnitFits(const World& world, int type, int x, int y) {
    return unitPasses(world, type, x, y, cell::Occupied | cell::Wall);
}

int demoAddBuilding(World& world, int side, int type, int x, int y, bool initial, bool noFreeHarvester,
                    bool keepYardStill) {
    // Stops an unknown type before its name is looked up.
    if (type < 0 || type >= world.buildingTypeCount()) return -1;
    const std::string name = std::string(world.templates().buildingName(type));
    const auto place =
        nearest(x, y, [&](int atX, int atY) { return demoBuildingFits(world, type, atX, atY); });
    if (!place) {
        SDL_Log("demo: WARNING %s at %d,%d is not on free buildable ground, none within 4 tiles: skipped",
                name.c_str(), x, y);
        return -1;
    }
    if (*place != std::pair{x, y})
        SDL_Log("demo: WARNING %s at %d,%d is not on free buildable ground: moved to %d,%d", name.c_str(), x,
                y, place->first, place->second);
    return world.addBuilding(side, type, place->first, place->second, initial, noFreeHarvester,
                             keepYardStill);
}

int demoAddUnit(World& world, int side, int type, int x, int y) {
    if (type < 0 || type >= world.unitTypeCount()) return -1;
    const std::string name = std::string(world.templates().unitName(type));
    const auto place = nearest(x, y, [&](int atX, int atY) { return demoUnitFits(world, type, atX, atY); });
    if (!place) {
        SDL_Log("demo: WARNING %s at %d,%d cannot stand there, no free cell within 4 tiles: skipped",
                name.c_str(), x, y);
        return -1;
    }
    const auto [atX, atY] = *place;
    if (*place != std::pair{x, y})
        SDL_Log("demo: WARNING %s at %d,%d cannot stand there: moved to %d,%d", name.c_str(), x, y, atX, atY);
    return world.addUnit(side, type, atX, atY, atX, atY, 0, 0);
}

// A goal may be held by other units, which will have moved on, but not by a building.
void demoMove(World& world, int side, int unit, int x, int y) {
    // A negative slot is never looked up, and a slot without a unit ends the call without a log
    // line.
    const game::Unit* mover = unit < 0 ? nullptr : world.unit(side, unit);
    if (!mover) return;
    // The mover's own type decides which ground is open, so the same wish can end at different
    // cells for infantry and vehicles.
    const auto goal = nearest(x, y, [&](int atX, int atY) {
        return unitPasses(world, static_cast<int>(mover->type), atX, atY, cell::Building | cell::Wall);
    });
    if (goal)
        world.orderMove(side, unit, goal->first, goal->second);
    else
        SDL_Log("demo: WARNING move goal %d,%d is not open ground: order dropped", x, y);
}

} // namespace vyr::platform
