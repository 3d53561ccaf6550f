/*
 * Issues orders for a side on a fixed timetable and keeps nothing between calls: what is chosen
 * depends on the tick and on what the world reports at that moment. The three entry points at the
 * end compare the tick with their own periods and pass a counter made from it to the helpers,
 * which use it as an offset or a list index. mpScriptedOrders adds an opening phase and then
 * passes the tick on to scriptedOrders.
 */
#include "game/computer/scripted_players.h"

#include "game/world/world.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

namespace vyr::game {
namespace {

// Construction vehicles, carryalls, worms and frigates have kinds of their own, so nudge never
// pulls away a vehicle that deployOrShift is moving.
bool isGroundUnit(const World& world, const Unit& unit) {
    return !(unit.flags & unit::OffMap) && world.kindOf(unit) == kind::Ordinary;
}

// Lists are walked by an ever-growing number.
template<class List> const auto& pick(const List& list, u32 number) {
    return list[number % list.size()];
}

// Every third or every second ground unit goes somewhere near.
void nudge(World& world, int side, u32 every, u32 first, u32 span, u32 dx, u32 dy) {
    // Counts ground units alone, because the test before it stops the expression early. With every
    // 3 and first 0, the 1st, 4th and 7th ground units move.
    u32 count = 0;
    for (const Unit& unit : liveUnits(world.sides[side])) {
        if (!isGroundUnit(world, unit) || count++ % every != first) continue;
        // The offset runs from -reach to reach for an odd span. With span 7, dx 10, dy 6 and slot
        // 3 the unit goes 13 % 7 - 3 = 3 cells in x and 9 % 7 - 3 = -1 in y. Adding the slot sends
        // neighbouring units different ways, and the clamp keeps the goal on the map.
        const int reach = static_cast<int>(span / 2);
        const int x = unit.cellX + static_cast<int>((dx + unit.slot) % span) - reach;
        const int y = unit.cellY + static_cast<int>((dy + unit.slot) % span) - reach;
        world.orderMove(side, static_cast<int>(unit.slot), std::clamp(x, 0, world.width - 1),
                        std::clamp(y, 0, world.height - 1));
    }
}

// One unit attacks at a time: the first armed ground unit in the list. Buildings are not
// considered as targets.
void attackNearest(World& world, int side) {
    const Unit* attacker = nullptr;
    for (const Unit& unit : liveUnits(world.sides[side])) {
        if (!isGroundUnit(world, unit) || world.templateOf(unit).primaryWeapon < 0) continue;
        attacker = &unit;
        break;
    }
    if (!attacker) return;
    const Unit* target = nullptr;
    int nearest = INT32_MAX;
    for (int enemy = 0; enemy < kSides; ++enemy) {
        if (!world.hostile(side, enemy)) continue;
        for (const Unit& unit : liveUnits(world.sides[enemy])) {
            const int kind = world.kindOf(unit);
            if (unit.flags & unit::OffMap || kind == kind::Carryall || kind == kind::Worm ||
                kind == kind::Frigate)
                continue;
            const int distance =
                std::abs(unit.cellX - attacker->cellX) + std::abs(unit.cellY - attacker->cellY);
            // On equal distance the earlier find stays, so the lower side number wins, then the
            // order of the list.
            if (distance >= nearest) continue;
            nearest = distance;
            target = &unit;
        }
    }
    if (target)
        world.orderAttackUnit(side, static_cast<int>(attacker->slot), static_cast<int>(target->side),
                              static_cast<int>(target->slot));
}

void produceUnit(World& world, int side, u32 number) {
    const std::vector<BuildOption> units = world.buildableUnits(side);
    if (units.empty()) return;
    // With five entries, the numbers 2, 6 and 10 pick entries 2, 1 and 0. If the queue for that
    // type is busy, nothing else is tried until the next call.
    const int type = pick(units, number).type;
    if (!world.unitQueueFor(side, type).active) world.orderBuildUnit(side, type);
}

// In rings around the side's buildings.
bool placeNearBase(World& world, int side, int type) {
    // The ring is the outer loop, so every building's near cells are tried before anything farther
    // out. False means that the side has no building or that no cell within nine steps was
    // accepted.
    for (int ring = 0; ring <= 9; ++ring) {
        for (const Building& building : liveBuildings(world.sides[side])) {
            for (int dy = -ring; dy <= ring; ++dy) {
                for (int dx = -ring; dx <= ring; ++dx) {
                    // Inner cells were tried in earlier rings. Ring 2 walks 25 cells and keeps the
                    // 16 on its edge.
                    if (std::max(std::abs(dx), std::abs(dy)) != ring) continue;
                    const int x = building.cellX + dx, y = building.cellY + dy;
                    if (world.canPlaceBuilding(side, type, x, y, nullptr) &&
                        world.orderPlaceBuilding(side, type, x, y)) {
                        return true;
                    }
                }
            }
        }
    }
    return false;
}

void produceBuilding(World& world, int side, u32 number) {
    const QueueState queue = world.buildingQueue(side);
    // A finished building that fits nowhere is cancelled, or it would hold the queue for good. A
    // new one is started at the next call at the earliest.
    if (queue.active) {
        if (queue.ready && !placeNearBase(world, side, queue.type))
            world.orderCancelBuilding(side, queue.type);
        return;
    }
    const std::vector<BuildOption> buildings = world.buildableBuildings(side);
    if (!buildings.empty()) world.orderBuildBuilding(side, pick(buildings, number).type);
}

void buyAtStarport(World& world, int side) {
    if (!world.starportOpen(side) || world.starportBusy(side)) return;
    // Only accepted picks count towards the three, and without one no purchase is ordered.
    int picked = 0;
    for (const StarportOption& option : world.starportUnits(side)) {
        if (picked == 3) break;
        if (option.type >= 0 && option.canPick && world.orderStarportPick(side, option.type)) ++picked;
    }
    if (picked > 0) world.orderStarportPurchase(side);
}

// Over the first ticks the construction vehicle tries every cell around it until it can deploy.
void deployOrShift(World& world, int side, u32 tick) {
    // dx changes every 20 ticks and dy every 60, so nine offsets take 180 ticks. Tick 100 gives dx
    // 5 % 3 - 1 = 1 and dy 1 % 3 - 1 = 0.
    const int dx = static_cast<int>(tick / 20 % 3) - 1, dy = static_cast<int>(tick / 60 % 3) - 1;
    for (const Unit& unit : liveUnits(world.sides[side])) {
        // A vehicle still on its way is left alone, so a new order does not cut its move short.
        if (world.kindOf(unit) != kind::Mcv || unit.state != UnitState::Idle) continue;
        const int slot = static_cast<int>(unit.slot);
        if (world.canDeployMcv(side, slot))
            world.orderDeploy(side, slot);
        else
            world.orderMove(side, slot, std::clamp(unit.cellX + dx, 1, std::max(1, world.width - 2)),
                            std::clamp(unit.cellY + dy, 1, std::max(1, world.height - 2)));
    }
}

} // namespace

void scriptedOrders(World& world, int side, u32 tick) {
    if (tick % 50 != 0) return;
    // One period can trigger several branches: period 6 both nudges and produces. An attack never
    // shares a period with a nudge, since a remainder of 1 by six is also 1 by three.
    const u32 period = tick / 50;
    if (period % 3 == 0) nudge(world, side, 3, 0, 9, period, 7 * period);
    if (period % 6 == 1) attackNearest(world, side);
    if (period % 4 == 2) {
        produceUnit(world, side, period);
        produceBuilding(world, side, period);
    }
    if (period % 8 == 5) buyAtStarport(world, side);
}

void mpScriptedOrders(World& world, int side, u32 tick) {
    if (tick <= 399 && tick % 20 == 0) deployOrShift(world, side, tick);
    if (tick < 100) return;
    // This falls 50 ticks after produceBuilding has had its turn, at ticks 100, 300 and so on, and
    // so can refill a queue which that call emptied by placing or cancelling.
    if (tick % 200 == 150 && !world.buildingQueue(side).active) {
        // The first entry is never chosen.
        const std::vector<BuildOption> buildings = world.buildableBuildings(side);
        // Two entries are needed, as the divisor is the size less one. At tick 550 with four
        // entries the index is 1 + 2 % 3 = 3.
        if (buildings.size() >= 2)
            world.orderBuildBuilding(side, buildings[1 + tick / 200 % (buildings.size() - 1)].type);
    }
    scriptedOrders(world, side, tick);
}

void coopPartnerOrders(World& world, int side, u32 tick) {
    // Acts at ticks 25, 100, 175 and so on, with counts 0, 1, 2. The nudge takes every second
    // ground unit starting with the second, so a lone unit stays where it is.
    if (tick % 75 != 25) return;
    const u32 count = tick / 75;
    nudge(world, side, 2, 1, 7, 5 * count, 3 * count);
    produceUnit(world, side, 3 * count);
}

} // namespace vyr::game
