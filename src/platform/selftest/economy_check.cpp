/*
 * Plays a loaded mission without a player to see whether its economy and its production work. Both
 * checks make a world of their own, give orders as the sidebar would, and run ticks until the
 * result shows or patience runs out. checkEconomy makes sure there is a refinery, then lets the
 * harvesters work and watches them through Harvest. checkProduction adds money and builds two
 * buildings and a unit. Building goes through buildAndPlace, which works for world.localSide and
 * advances the world, so figures to compare must be read before it. Both return 0 for success and
 * 1 for failure.
 */
#include "platform/selftest/mission_world.h"

#include <SDL3/SDL_log.h>

#include <algorithm>
#include <cstdlib>
#include <string>

namespace vyr::platform {
namespace {

using game::BuildOption;
using game::Unit;
using game::UnitState;
using game::World;

constexpr int kPatience = 20000; // ticks
constexpr int kPower = game::buildingclass::Plain, kFactoryClass = game::buildingclass::HighTechFactory;

// The next cell around the side's buildings that takes the building.
bool findPlace(const World& world, int side, int type, int& x, int& y) {
    // The ring is the outer loop, so every building is tried at distance 1 before any at distance
    // 2. Distance is measured from the cell stored in the building, and ring 0 is that cell
    // itself.
    for (int ring = 0; ring <= 13; ++ring) {
        for (const game::Building& building : liveBuildings(world.sides[static_cast<std::size_t>(side)])) {
            for (int dy = -ring; dy <= ring; ++dy) {
                for (int dx = -ring; dx <= ring; ++dx) {
                    // Keeps only the edge of the square, as the inside belonged to smaller rings.
                    // Ring 2 walks 25 cells and tries 16.
                    if (std::max(std::abs(dx), std::abs(dy)) != ring) continue;
                    x = building.cellX + dx;
                    y = building.cellY + dy;
                    if (world.canPlaceBuilding(side, type, x, y, nullptr)) return true;
                }
            }
        }
    }
    return false;
}

// The ticks it took, or -1.
int buildAndPlace(World& world, int type, int& x, int& y) {
    const int side = world.localSide;
    if (!world.orderBuildBuilding(side, type)) return -1;
    // Starts at 1 to count the tick that follows the placement. A building ready after 10 ticks
    // gives 11.
    int ticks = 1;
    while (!world.buildingQueue(side).ready) {
        // Gives up once 20000 ticks have passed without a finished building. The order itself is
        // left as it is.
        if (ticks > kPatience) return -1;
        world.tick();
        ++ticks;
    }
    if (world.sides[static_cast<std::size_t>(side)].first(game::SlotKind::Building) < 0) return -1;
    if (!findPlace(world, side, type, x, y)) {
        SDL_Log("simtest: no valid placement for building type %d near the base", type);
        return -1;
    }
    if (!world.orderPlaceBuilding(side, type, x, y)) return -1;
    // One more tick after the order, so that callers compare the world as it stands after the
    // placement.
    world.tick();
    return ticks;
}

std::string buildingName(const World& world, int type) {
    return std::string(world.templates().buildingName(type));
}

// Counts live units only, by adding the comparison as 0 or 1.
int unitsOfType(const World& world, int side, int type) {
    int count = 0;
    for (const Unit& unit : liveUnits(world.sides[static_cast<std::size_t>(side)]))
        count += unit.type == static_cast<std::uint32_t>(type);
    return count;
}

// Builds the last building of the class that the sidebar offers and adds the ticks.
bool buildLast(World& world, int buildingClass, int& ticks) {
    int type = -1, x = 0, y = 0;
    for (const BuildOption& option : world.buildableBuildings(world.localSide)) {
        const auto& traits = world.buildingTemplate(option.type);
        // The Plain class alone does not say enough for kPower: the type must also have a negative
        // power value. Other classes are taken whatever their power.
        if (traits.buildingClass == buildingClass && (buildingClass != kPower || traits.power < 0))
            type = option.type;
    }
    const int took = type < 0 ? -1 : buildAndPlace(world, type, x, y);
    if (took < 0) {
        SDL_Log("simtest: economy: could not build behaviour %d", buildingClass);
        return false;
    }
    ticks += took;
    SDL_Log("simtest: economy: built %s at %d,%d after %d ticks, credits %d",
            buildingName(world, type).c_str(), x, y, ticks, world.credits(world.localSide));
    return true;
}

// What the side's harvesters and carryalls did.
struct Harvest {
    // The state of each slot at the last look, Free where no live unit was found. Comparing it
    // with the present state turns lasting states into single events.
    std::vector<UnitState> states;
    int carryalls = 0;
    int trips = 0;
    int firstTrip = -1;

    // Must run after every tick, or short states and their changes are missed. The first look
    // finds all slots Free, so carryalls that were there from the start are counted too.
    void look(const World& world, const game::Side& side, int tick) {
        std::vector<UnitState> now(side.units.size(), UnitState::Free);
        // The side may have gained slots since the last look. They count as Free before, so the
        // lookup by slot stays in range.
        states.resize(now.size(), UnitState::Free);
        for (const Unit& unit : liveUnits(side)) {
            const UnitState before = states[unit.slot];
            if (world.kindOf(unit) == game::kind::Carryall && before == UnitState::Free) ++carryalls;
            // Counts the change into unloading, not the ticks spent in it. Moving, unloading,
            // unloading, moving, unloading makes two trips.
            if (unit.state == UnitState::UnloadingSpice && before != UnitState::UnloadingSpice) {
                if (trips++ == 0) firstTrip = tick;
            }
            now[unit.slot] = unit.state;
        }
        states = std::move(now);
    }
};

void logEconomy(const World& world, int side, int tick, const Harvest& harvest) {
    const game::SideEconomy economy = world.economy(side);
    int harvesters = 0, blobs = 0;
    for (const Unit& unit : liveUnits(world.sides[static_cast<std::size_t>(side)])) {
        if (world.kindOf(unit) != game::kind::Harvester) continue;
        ++harvesters;
        blobs += unit.cloakCounter; // a harvester's load
    }
    SDL_Log("simtest: economy: tick %5d credits %5d (cash %5d spice %4d/%4d) power %u%% harvesters %d "
            "(carrying %d blobs), unload trips %d, spice harvested %d",
            tick, economy.credits, economy.cash, economy.spice, economy.storage,
            static_cast<unsigned>(economy.powerPercent), harvesters, blobs, harvest.trips,
            world.sides[static_cast<std::size_t>(side)].spiceHarvested);
}

// Unlike buildLast it takes the first option of the class and does not look at its power. A class
// that is not on offer passes, since there is nothing to test.
bool buildsBuilding(World& world, int buildingClass) {
    const int me = world.localSide;
    const game::Side& side = world.sides[static_cast<std::size_t>(me)];
    const std::vector<BuildOption> options = world.buildableBuildings(me);
    const auto option = std::ranges::find(options, buildingClass, [&](const BuildOption& o) {
        return static_cast<int>(world.buildingTemplate(o.type).buildingClass);
    });
    if (option == options.end()) return true;
    const int before = side.buildingCount, credits = world.credits(me);
    int x = 0, y = 0;
    const int ticks = buildAndPlace(world, option->type, x, y);
    SDL_Log(
        "simtest: production: %s ready+placed after %d ticks at %d,%d, buildings %d -> %d, credits %d -> %d "
        "(cost %u)",
        buildingName(world, option->type).c_str(), ticks, x, y, before, side.buildingCount, credits,
        world.credits(me), static_cast<unsigned>(world.buildingCost(option->type, 0, me)));
    // side refers to the live world, so its count is the present one. It must have grown by
    // exactly one; a building lost or gained in the meantime fails the check as well.
    return side.buildingCount == before + 1 && ticks > 0;
}

bool buildsUnit(World& world) {
    const int me = world.localSide;
    const std::vector<BuildOption> options = world.buildableUnits(me);
    if (options.empty()) {
        SDL_Log("simtest: production: no unit on the sidebar");
        return true;
    }
    const int type = options.front().type, before = unitsOfType(world, me, type), credits = world.credits(me);
    // The answer is not looked at: a refused order shows up as a unit that does not appear within
    // kPatience ticks.
    world.orderBuildUnit(me, type);
    int ticks = 0;
    // Any change of the count ends the wait. If a unit of the type was lost instead, the count is
    // lower and the check below reports failure.
    while (ticks < kPatience && unitsOfType(world, me, type) == before) {
        world.tick();
        ++ticks;
    }
    const bool built = unitsOfType(world, me, type) > before;
    SDL_Log("simtest: production: %s %s after %d ticks, credits %d -> %d (cost %u)",
            std::string(world.templates().unitName(type)).c_str(), built ? "left the factory" : "NOT BUILT",
            ticks, credits, world.credits(me), static_cast<unsigned>(world.unitCost(type, me)));
    return built;
}

} // namespace

int checkEconomy(const GameData& data) {
    const std::unique_ptr<World> owner = makeMissionWorld(data, data.side);
    World& world = *owner;
    const int me = data.side;
    const game::Side& side = world.sides[static_cast<std::size_t>(me)];
    const game::SideEconomy start = world.economy(me);
    SDL_Log("simtest: economy: start credits %d (cash %d spice %d), storage %d", start.credits, start.cash,
            start.spice, start.storage);

    int buildTicks = 0;
    // Skipped when the side already owns a refinery. Otherwise power comes first, and if that
    // fails the refinery is not tried.
    if (!world.ownsBuildingOfClass(me, game::buildingclass::Refinery) &&
        !(buildLast(world, kPower, buildTicks) &&
          buildLast(world, game::buildingclass::Refinery, buildTicks))) {
        return 1;
    }

    Harvest harvest;
    // Read after the building phase, which has run ticks of its own, so that only spice from the
    // watched ticks counts.
    const int harvestedBefore = side.spiceHarvested;
    int lowest = INT32_MAX;
    for (int tick = 1; tick <= 9000; ++tick) {
        world.tick();
        harvest.look(world, side, tick);
        lowest = std::min(lowest, world.credits(me));
        // Adds the building time so that the log counts from the start of the mission. After 500
        // ticks of building, tick 1000 is logged as 1500; the first trip in the summary is counted
        // without them.
        if (tick % 1000 == 0) logEconomy(world, me, tick + buildTicks, harvest);
    }
    const int harvested = side.spiceHarvested - harvestedBefore, credits = world.credits(me);
    SDL_Log(
        "simtest: economy: %d carryall(s) seen, %d unload trips (first after %d ticks), %d spice harvested, "
        "credits %d -> %d",
        harvest.carryalls, harvest.trips, harvest.firstTrip, harvested, lowest, credits);
    // Money must have come in after the low point: with credits of 1000, then 400, then 700 at the
    // end, 700 > 400 passes. A side that ends with no storage is excused from this, but not from
    // the trips and the harvest.
    return harvest.trips > 0 && harvested > 0 && (credits > lowest || side.storage == 0) ? 0 : 1;
}

int checkProduction(const GameData& data) {
    const std::unique_ptr<World> owner = makeMissionWorld(data, data.side);
    World& world = *owner;
    // Enough money that the orders below do not depend on what the mission starts with.
    world.sides[static_cast<std::size_t>(data.side)].credits += 20000;
    world.tick();
    SDL_Log("simtest: production: %zu buildings and %zu units on the sidebar, credits %d",
            world.buildableBuildings(data.side).size(), world.buildableUnits(data.side).size(),
            world.credits(data.side));
    bool good = buildsBuilding(world, kPower);
    // &= and not &&, so the later steps still run and log after a failure.
    good &= buildsBuilding(world, kFactoryClass);
    good &= buildsUnit(world);
    return good ? 0 : 1;
}

} // namespace vyr::platform
