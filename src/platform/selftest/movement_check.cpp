/*
 * Checks that a vehicle and an infantry unit can each walk to a distant cell. For each kind it
 * takes the first suitable unit, searches outwards for the farthest cell it can reach, orders it
 * there and runs ticks until it stands still on that cell. The search uses the world as it is
 * before the order, so units that move later can still get in the way. Vehicles must also stop
 * near the centre of the cell.
 */
#include "platform/selftest/mission_world.h"

#include <SDL3/SDL_log.h>

#include <algorithm>
#include <cstdlib>
#include <deque>

namespace vyr::platform {
namespace {

using game::Unit;
using game::World;

constexpr int kNeighbours[8][2] = {{-1, -1}, {0, -1}, {1, -1}, {-1, 0}, {1, 0}, {-1, 1}, {0, 1}, {1, 1}};

struct Cell {
    int x = 0, y = 0;
};

// The pointer leads into the world's own storage, so callers copy what they need before they run
// ticks.
const Unit* findGroundUnit(const World& world, bool infantry) {
    constexpr int kDecoration = 15; // drawn over the ground like an aircraft
    for (const game::Side& side : world.sides) {
        for (const Unit& unit : liveUnits(side)) {
            const int kind = world.kindOf(unit);
            if ((world.templateOf(unit).isInfantry != 0) != infantry || game::kind::holdsNoCell(kind) ||
                kind == kDecoration || unit.flags & game::unit::Airborne) {
                continue;
            }
            return &unit;
        }
    }
    return nullptr;
}

// The farthest cell, at most 12 away, that the unit can walk to in 40 steps.
Cell farthestReachable(const World& world, const Unit& unit) {
    // -1 marks a cell not reached yet. Cells are visited in order of steps, so the first number
    // written is the smallest.
    std::vector<int> distance(world.cells.size(), -1);
    std::deque<Cell> open{{unit.cellX, unit.cellY}};
    distance[world.cellIndex(unit.cellX, unit.cellY)] = 0;
    Cell best = open.front();
    int farthest = 0;
    while (!open.empty()) {
        const Cell at = open.front();
        open.pop_front();
        const int away = game::cellsApart(at.x, at.y, unit.cellX, unit.cellY);
        // Only a strictly larger distance replaces best, so the first of several equally far cells
        // stays. A cell 13 or more away is no goal, but the route may lead through it. A unit that
        // is shut in keeps its own cell.
        if (away > farthest && away < 13) {
            farthest = away;
            best = at;
        }
        const int steps = distance[world.cellIndex(at.x, at.y)];
        // Cells at step 40 can still become the goal but are not searched further.
        if (steps > 39) continue;
        for (const auto& [dx, dy] : kNeighbours) {
            const Cell next{at.x + dx, at.y + dy};
            // Must come before cellIndex, which is used to index distance.
            if (!world.onMap(next.x, next.y)) continue;
            int& known = distance[world.cellIndex(next.x, next.y)];
            if (known >= 0 || !world.canUnitUseSquare(next.x, next.y, unit, static_cast<int>(unit.side),
                                                      game::passes::Nobody))
                continue;
            known = steps + 1;
            open.push_back(next);
        }
    }
    return best;
}

bool nearCellCentre(const Unit& unit, Cell cell) {
    const auto speed = static_cast<std::uint32_t>(unit.stepSpeed);
    // One and a half steps plus a pixel, with whole pixels in the upper 16 bits of the speed. A
    // step of 2.5 pixels is 0x28000 and gives 2 + 1 + 1 = 4, so in column 3, with its centre at
    // 112, 108 to 116 will do.
    const int tolerance = static_cast<int>((speed >> 16) + (speed >> 17) + 1);
    return std::abs(game::pixelOf(unit.x) - (cell.x * 32 + 16)) <= tolerance &&
           std::abs(game::pixelOf(unit.y) - (cell.y * 32 + 16)) <= tolerance;
}

bool movesThere(World& world, const Unit& chosen, bool infantry) {
    // Copied now because the unit may be gone after a tick; from here on it is looked up by slot.
    const int side = static_cast<int>(chosen.side), slot = static_cast<int>(chosen.slot);
    const Cell from{chosen.cellX, chosen.cellY};
    const Cell to = farthestReachable(world, chosen);
    const std::string name(world.templates().unitName(static_cast<int>(chosen.type)));

    world.orderMove(side, slot, to.x, to.y);
    int arrived = -1;
    for (int tick = 1; tick <= 3000 && arrived < 0; ++tick) {
        world.tick();
        const Unit* unit = world.unit(side, slot);
        // The first two ticks do not count, so that a unit which has not set off yet is not taken
        // for one that has arrived. A lost unit never matches, and the loop runs to its end.
        if (tick > 2 && unit && !unit->stepsLeft && unit->cellX == to.x && unit->cellY == to.y &&
            unit->state != game::UnitState::Moving) {
            arrived = tick;
        }
    }
    const Unit* unit = world.unit(side, slot);
    const bool centred = unit && (infantry || nearCellCentre(*unit, to));
    SDL_Log("simtest: %s %s (side %d #%d) %d,%d -> %d,%d: %s after %d ticks, pos px (%d,%d)%s",
            infantry ? "infantry" : "vehicle", name.c_str(), side, slot, from.x, from.y, to.x, to.y,
            arrived >= 0 ? "arrived" : "DID NOT ARRIVE", arrived, unit ? game::pixelOf(unit->x) : -1,
            unit ? game::pixelOf(unit->y) : -1, centred ? "" : " (not near the tile centre)");
    return arrived >= 0 && centred;
}

} // namespace

bool movesAndArrives(const GameData& data, int& failures) {
    const std::unique_ptr<World> world = makeMissionWorld(data, 0);
    bool any = false;
    // Both runs share one world: the infantry unit is looked for after the vehicle has finished,
    // in whatever state the game is by then.
    for (const bool infantry : {false, true}) {
        const Unit* unit = findGroundUnit(*world, infantry);
        if (!unit) continue;
        any = true;
        // Adds to the caller's count and does not reset it.
        if (!movesThere(*world, *unit, infantry)) ++failures;
    }
    if (!any) SDL_Log("simtest: no ground unit on this map");
    return any;
}

} // namespace vyr::platform
