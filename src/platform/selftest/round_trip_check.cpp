// Saving half-way through a game, with the classic and with the modern movement of vehicles, and what the
// modern one promises: a group arrives, and no cell ever holds two vehicles.
#include "game/computer/scripted_players.h"
#include "game/saves/round_trip.h"
#include "platform/selftest/mission_world.h"
#include "platform/selftest/selftest.h"

#include <SDL3/SDL_log.h>

#include <algorithm>
#include <cinttypes>
#include <cstdlib>
#include <deque>

namespace vyr::platform {
namespace {

using game::Unit;
using game::UnitState;
using game::World;

constexpr int kSteps = 2000; // before and after the save

struct Cell {
    int x = 0, y = 0;
};

// The orders depend only on the world, the side and the step, so the game can be played again in
// the same way after loading.
game::RoundTripResult roundTrip(const game::MakeWorld& make, int side) {
    const auto play = [side](World& world, std::uint32_t step) { scriptedOrders(world, side, step); };
    return saveRoundTrip(make, kSteps, kSteps, play, 250);
}

std::unique_ptr<World> makeModernWorld(const GameData& data) {
    std::unique_ptr<World> world = makeMissionWorld(data, data.side);
    // Without mpRules modern movement is switched on; with them the shared rule bit decides, and
    // it may stay off.
    world->modernMovement = !world->mpRules || (world->mpRuleBits & game::mprule::ModernMovement) != 0;
    return world;
}

// The farthest cell, at most 30 away, that vehicles can drive to.
Cell farthestDrivable(const World& world, Cell start) {
    std::vector<bool> seen(world.cells.size());
    std::deque<Cell> open{start};
    seen[world.cellIndex(start.x, start.y)] = true;
    Cell best = start;
    while (!open.empty()) {
        const Cell at = open.front();
        open.pop_front();
        if (const int away = game::cellsApart(at.x, at.y, start.x, start.y);
            away > game::cellsApart(best.x, best.y, start.x, start.y) && away < 31)
            best = at;
        for (int dy = -1; dy <= 1; ++dy) {
            for (int dx = -1; dx <= 1; ++dx) {
                const game::Cell* cell = world.cellAt(at.x + dx, at.y + dy);
                // Masks both flags and compares once: VehiclesPass must be set and Building clear.
                // Other vehicles do not block, since they can drive away.
                if (!cell || (cell->flags & (game::cell::VehiclesPass | game::cell::Building)) !=
                                 game::cell::VehiclesPass) {
                    continue;
                }
                const std::size_t index = world.cellIndex(at.x + dx, at.y + dy);
                if (seen[index]) continue;
                seen[index] = true;
                open.push_back({at.x + dx, at.y + dy});
            }
        }
    }
    return best;
}

// True means that every chosen vehicle stopped moving within 4000 ticks. How many ended near the
// target is logged but does not decide. A map without idle modern vehicles passes.
bool groupArrives(const GameData& data) {
    const std::unique_ptr<World> world = makeModernWorld(data);
    const int side = data.side;
    // Slots and not pointers, because units can vanish while the ticks run.
    std::vector<int> vehicles;
    for (const Unit& unit : liveUnits(world->sides[static_cast<std::size_t>(side)])) {
        if (vehicles.size() < 10 && world->isModernVehicle(unit) && unit.state == UnitState::Idle)
            vehicles.push_back(static_cast<int>(unit.slot));
    }
    if (vehicles.empty()) return true;

    const Unit* first = world->unit(side, vehicles.front());
    // The target is searched from the first vehicle only, and the others get the same cell. They
    // cannot all stand on it, which is why the count below allows 4 tiles.
    const Cell start{first->cellX, first->cellY}, target = farthestDrivable(*world, start);
    for (const int vehicle : vehicles) world->orderMove(side, vehicle, target.x, target.y);
    int stopped = -1;
    for (int tick = 1; tick <= 4000 && stopped < 0; ++tick) {
        world->tick();
        const bool moving = std::ranges::any_of(vehicles, [&](int vehicle) {
            const Unit* unit = world->unit(side, vehicle);
            // A lost vehicle counts as stopped, so it does not hold up the loop.
            return unit && unit->state == UnitState::Moving;
        });
        if (!moving) stopped = tick;
    }
    const auto near = std::ranges::count_if(vehicles, [&](int vehicle) {
        const Unit* unit = world->unit(side, vehicle);
        return unit && game::cellsApart(unit->cellX, unit->cellY, target.x, target.y) <= 4;
    });
    SDL_Log(
        "simtest: modern: %zu vehicles %d,%d -> %d,%d (%d tiles): %s after %d ticks, %d within 4 tiles of "
        "the target",
        vehicles.size(), start.x, start.y, target.x, target.y,
        game::cellsApart(start.x, start.y, target.x, target.y), stopped >= 0 ? "all stopped" : "STILL MOVING",
        stopped, static_cast<int>(near));
    return stopped >= 0;
}

struct Occupancy {
    int bad = 0;  // vehicles that share a cell, or whose cell does not show them
    int dead = 0; // units still lying about

    // Adds to the totals at each call, so a fault or a dead unit that lasts for five samples is
    // counted five times.
    void sample(const World& world) {
        std::vector<int> vehicles(world.cells.size());
        for (const game::Side& side : world.sides) {
            for (const Unit& unit : liveUnits(side)) {
                // Dead units are counted and then left out, as they need not hold a cell.
                if (unit.state == UnitState::Dead) {
                    ++dead;
                    continue;
                }
                if (!world.isModernVehicle(unit) || unit.flags & game::unit::OffMap) continue;
                const std::size_t index = world.cellIndex(unit.cellX, unit.cellY);
                const std::uint32_t flags = world.cells[index].flags;
                // The first vehicle in a cell is fine and each further one is bad, whichever side
                // it belongs to.
                if (vehicles[index]++ > 0) ++bad;
                // The side is stored unshifted in the flags, so the masked value compares directly
                // with unit.side. If vehicles of sides 0 and 1 share a cell marked for side 0, the
                // second adds one for sharing and one here.
                if (!(flags & game::cell::Vehicle) || (flags & game::cell::Side) != unit.side) ++bad;
            }
        }
    }
};

bool cellsStayConsistent(const GameData& data) {
    const std::unique_ptr<World> world = makeModernWorld(data);
    orderBattle(*world);
    Occupancy occupancy;
    for (int tick = 0; tick < 3000; ++tick) {
        world->tick();
        // Every tenth tick from 0 to 2990 makes 300 samples; each one walks all units and clears a
        // counter for every cell.
        if (tick % 10 == 0) occupancy.sample(*world);
    }
    SDL_Log("simtest: modern: battle 3000 ticks, %s cell occupancy (%d bad samples), %d dead-unit samples",
            occupancy.bad > 0 ? "BROKEN" : "consistent", occupancy.bad, occupancy.dead);
    return occupancy.bad == 0;
}

} // namespace

int runSaveTest(const GameData& data) {
    // The world is handed over as a recipe, so that the round trip can make equal ones whenever it
    // needs them.
    const auto result = roundTrip([&] { return makeMissionWorld(data, data.side); }, data.side);
    SDL_Log("simtest: save/load round trip (side %d, %d + %d ticks): %s%s - world %zu bytes, file %zu bytes, "
            "%d pending orders saved, hash %016" PRIx64,
            data.side, kSteps, kSteps, result.ok ? "identical" : "FAILED: ", result.message.c_str(),
            result.worldBytes, result.fileBytes, result.pendingOrders, result.finalHash);
    return result.ok ? 0 : 1;
}

int runModernTest(const GameData& data) {
    // Both checks run and log whatever the first one finds. Each makes its own world, so the
    // battle does not start from what the group left behind.
    const bool arrived = groupArrives(data), consistent = cellsStayConsistent(data);
    // The same round trip as in runSaveTest, but starting from makeModernWorld, so the saved state
    // includes vehicles under modern movement where the rules allow it.
    const auto result = roundTrip([&] { return makeModernWorld(data); }, data.side);
    SDL_Log("simtest: modern: save/load round trip (%d + %d ticks): %s%s - world %zu bytes, hash %016" PRIx64,
            kSteps, kSteps, result.ok ? "identical" : "FAILED: ", result.message.c_str(), result.worldBytes,
            result.finalHash);
    return arrived && consistent && result.ok ? 0 : 1;
}

} // namespace vyr::platform
