// Every order in one row: when it is sound, who may give it, whether it shows, and what carries it out.
#include "game/world/world.h"

#include <algorithm>
#include <iterator>

namespace vyr::game {
namespace {

// Starts a state in place of all the unit had to do: once the change is granted, resumeState is
// cleared, so an order put aside does not come back after this one. A refusal leaves the waiting
// order where it is.
bool enter(World& world, Unit& unit, UnitState state) {
    if (!world.unitAdjustState(unit, state)) return false;
    unit.resumeState = UnitState::None;
    return true;
}

// Whether the unit is about this order already, or has it put aside for a moment. Told again and again, one
// that is held up would else begin its wait anew each time.
bool isAbout(const Unit& unit, UnitState state, const Order& order) {
    const bool now = unit.state == state && unit.resumeState == UnitState::None;
    // MovingAway is missing here, so a unit that is making way for others takes even the same
    // order afresh.
    const bool later = unit.resumeState == state &&
                       (unit.state == UnitState::Moving || unit.state == UnitState::AttackingBlocker);
    if (!now && !later) return false;
    // sentX and sentY hold the cell that was asked for and stay through an interruption; destX and
    // destY need not.
    if (state == UnitState::Moving) return unit.sentX == order.x && unit.sentY == order.y;
    // While the attack waits, putOrderAside has its tile in aside; destX and destY may then serve
    // the move that came between.
    if (state == UnitState::AttackTile)
        return now ? unit.destX == order.x && unit.destY == order.y
                   : unit.aside.x == order.x && unit.aside.y == order.y;
    const u32 side = now ? unit.targetSide : unit.aside.targetSide;
    const u32 slot = now ? unit.targetSlot : unit.aside.targetSlot;
    return side == static_cast<u32>(order.targetSide) && slot == static_cast<u32>(order.targetSlot);
}

// The target is written only once the state is granted. Were it written first, a refused order
// would turn the unit's present attack on the new target.
void enterAgainst(World& world, Unit& unit, UnitState state, const Order& order) {
    if (isAbout(unit, state, order) || !enter(world, unit, state)) return;
    unit.targetSide = static_cast<u32>(order.targetSide);
    unit.targetSlot = static_cast<u32>(order.targetSlot);
}

bool isArmed(const World& world, const Unit& unit) {
    return world.templateOf(unit).primaryWeapon != -1;
}

// While a unit is in one of these states neither "stop" nor "scatter" reaches it.
bool cannotBeInterrupted(const Unit& unit) {
    switch (unit.state) {
    case UnitState::LeavingBuilding:
    case UnitState::MovingAway:
    case UnitState::Carried:
    case UnitState::Unused20:
    case UnitState::Infiltrating:
    case UnitState::Repairing:
    case UnitState::LeavingRepairPad: return true;
    default: return false;
    }
}

void move(World& world, Unit& unit, const Order& order) {
    // The lookup has no check of its own: the row for Move names a cell, so isSound has found it
    // on the map before.
    const bool ontoSpice = world.cells[world.cellIndex(order.x, order.y)].flags & cell::Spice;
    if (world.kindOf(unit) == kind::Harvester && ontoSpice) {
        // For a harvester, a move onto spice becomes an order to harvest there. sentX and sentY
        // stay -1, as unitAdjustState sets them for a state that is no journey, and no formation
        // entry is made.
        if (!enter(world, unit, UnitState::MovingToHarvest)) return;
        unit.orderCellX = unit.destX = order.x;
        unit.orderCellY = unit.destY = order.y;
        return;
    }
    if (isAbout(unit, UnitState::Moving, order) || !enter(world, unit, UnitState::Moving)) return;
    world.sendInFormation(unit, order.x, order.y);
}

void stop(World& world, Unit& unit, const Order&) {
    // A flyer that stopped beyond the edge of the map would never come back.
    if (cannotBeInterrupted(unit) || unit.flags & unit::Airborne) return;
    // A stop is a move to the unit's own next cell. Asking for Idle instead would make
    // unitAdjustState take up an order put aside, and the unit would set off again.
    world.unitAdjustState(unit, UnitState::Moving);
    unit.resumeState = UnitState::None;
    World::sendTo(unit, unit.nextCellX, unit.nextCellY);
}

void attackUnit(World& world, Unit& unit, const Order& order) {
    const Unit* target = world.unit(order.targetSide, order.targetSlot);
    if (target && !(target->flags & unit::OffMap) && isArmed(world, unit) && target != &unit)
        enterAgainst(world, unit, UnitState::AttackUnit, order);
}

// No test for a weapon, unlike attackUnit: capturers and saboteurs go at buildings without one.
// unitAdjustState turns away the other unarmed kinds.
void attackBuilding(World& world, Unit& unit, const Order& order) {
    if (world.building(order.targetSide, order.targetSlot))
        enterAgainst(world, unit, UnitState::AttackBuilding, order);
}

void attackTile(World& world, Unit& unit, const Order& order) {
    if (!isArmed(world, unit) || isAbout(unit, UnitState::AttackTile, order) ||
        !enter(world, unit, UnitState::AttackTile))
        return;
    unit.destX = order.x;
    unit.destY = order.y;
}

void dock(World& world, Unit& unit, const Order& order) {
    if (world.kindOf(unit) == kind::Harvester && enter(world, unit, UnitState::MovingToRefinery))
        unit.homeSlot = static_cast<u32>(order.targetSlot) & 0xffff;
}

void deploy(World& world, Unit& unit, const Order&) {
    switch (world.kindOf(unit)) {
    // The saboteur stays in its state and keeps its order; only the flag and the charge change. A
    // second deploy finds the flag set and does nothing.
    case kind::Saboteur:
        if (unit.flags & unit::CanCloak) return;
        unit.flags |= unit::CanCloak;
        unit.cloakCounter = std::max(unit.cloakCounter, u8{1}); // without charge it would never end
        world.playNamed("S_STEALTHUP", 0, unit.nextCellX, unit.nextCellY);
        return;
    case kind::Mcv: enter(world, unit, UnitState::Deploying); return;
    case kind::SelfDestructing:
        // The counter that is the saboteur's cloak charge takes the delay of the explosion here,
        // and only once the state is granted.
        if (enter(world, unit, UnitState::Selfdestruct))
            unit.cloakCounter = world.vars().devastatorexplodedelay;
        return;
    case kind::Thumper: enter(world, unit, UnitState::Thumper); return;
    default: return;
    }
}

void guard(World& world, Unit& unit, const Order&) {
    if (!enter(world, unit, UnitState::Guarding)) return;
    // Guarding counts as part of a journey, so unitAdjustState has left the old goal in sentX and
    // sentY; it is cleared by hand.
    unit.sentX = unit.sentY = -1; // this place is its own
    unit.orderCellX = unit.destX = unit.nextCellX;
    unit.orderCellY = unit.destY = unit.nextCellY;
    unit.targetSlot = kNoSlot;
}

void retreat(World& world, Unit& unit, const Order& order) {
    const int refineries = world.special(Special::RefineryGroup) % kBuildingTypes;
    // A harvester goes home while its side has a refinery, and homeSlot stays as it was, unlike in
    // dock. Without a refinery it makes for the cell like the rest.
    if (world.kindOf(unit) == kind::Harvester && world.sideOf(unit).groupCount[refineries] > 0)
        enter(world, unit, UnitState::MovingToRefinery);
    else if (enter(world, unit, UnitState::Moving))
        world.sendInFormation(unit, order.x, order.y);
}

void repair(World& world, Unit& unit, const Order& order) {
    // A carryall would set a worm down like a vehicle.
    if (world.templateOf(unit).isInfantry || world.kindOf(unit) == kind::Worm) return;
    if (enter(world, unit, UnitState::MovingToRepairPad))
        unit.padSlot = static_cast<u32>(order.targetSlot) & 0xffff;
}

// Looks for a cell beside the unit in three steps: up to eight random directions, then a search
// for a free neighbour, and last one that friends may hold. The first two give a plain move, the
// last a MovingAway.
void scatter(World& world, Unit& unit, const Order& order) {
    if (cannotBeInterrupted(unit)) return;
    const int fromX = unit.cellX & 0xff, fromY = unit.cellY & 0xff;
    int x = fromX, y = fromY;
    bool found = false;
    for (int tries = 0; tries < 8 && !found; ++tries) {
        world.draw();
        // Each try starts again from the unit's own cell, or the steps would add up and lead away
        // from it.
        x = fromX;
        y = fromY;
        // Takes bits 16 to 18 of the seed, times four: a seed of 0x50000 gives 20. That makes
        // eight directions, the multiples of 4 from 0 to 28.
        stepInDirection(x, y, static_cast<int>(world.seed >> 14 & 0x1c));
        found = world.canUnitUseSquare(x, y, unit, order.side, passes::Nobody);
    }
    if (found || world.findFreeAdjacentSquare(fromX, fromY, unit, order.side, x, y, passes::Nobody)) {
        // resumeState is not cleared, so an order that was already put aside is still taken up
        // after this move.
        if (!world.unitAdjustState(unit, UnitState::Moving)) return;
    } else {
        if (!world.findFreeAdjacentSquare(fromX, fromY, unit, order.side, x, y, passes::Friends)) return;
        if (!world.unitAdjustState(unit, UnitState::MovingAway)) return;
        // unitAdjustState has just put the unit's old order aside. These two lines replace it with
        // the move to the cell found, so the old order is dropped.
        unit.resumeState = UnitState::Moving;
        unit.aside = {.x = static_cast<i16>(x & 0xff), .y = static_cast<i16>(y & 0xff)};
    }
    World::sendTo(unit, x & 0xff, y & 0xff);
}

// The same order starts and ends a repair, so two in a row cancel out.
void toggleRepair(World& world, const Order& order) {
    if (Building* target = world.building(order.side, order.slot)) target->flags ^= building::Repairing;
}

// Steps that take parts of an order instead of the whole.
template<auto step> void forObject(World& world, const Order& order) {
    (world.*step)(order.side, order.slot);
}
template<auto step> void whole(World& world, const Order& order) {
    (world.*step)(order);
}
void place(World& world, const Order& order) {
    world.placeBuilding(order.side, order.targetSlot, order.x, order.y);
}
void launch(World& world, const Order& order) {
    world.specialWeapon(order.side, order.targetSlot, order.x, order.y);
}
void setRally(World& world, const Order& order) {
    world.setRallyPoint(order.side, order.slot, order.x, order.y);
}

// Orders of production.
template<auto step> const char* forSide(const World& world, Production& own, const Order&) {
    // The steps get the world as const and change the Production they are handed. That lets
    // productionAhead run them on a copy.
    return (world.*step)(own);
}
template<auto step> const char* forType(const World& world, Production& own, const Order& order) {
    return (world.*step)(own, order.x);
}
const char* queue(const World& world, Production& own, const Order& order) {
    return world.autoAdd(own, order.x, order.y);
}

using enum OrderType;
constexpr auto cheat = whole<&World::processCheatOrder>;
// processOrder tries produce, then execute, and calls byUnit without a test, so a row needs one of
// the three. A row's place in the table is the number of its type.
constexpr OrderRow kRows[] = {
    // What selected units are told to do.
    {.type = Move, .names = OrderNames::Cell, .showsOnMap = true, .byUnit = move},
    {.type = Stop, .showsOnMap = true, .byUnit = stop},
    {.type = AttackUnit, .showsOnMap = true, .byUnit = attackUnit},
    {.type = AttackBuilding, .showsOnMap = true, .byUnit = attackBuilding},
    {.type = AttackTile, .names = OrderNames::Cell, .showsOnMap = true, .byUnit = attackTile},
    {.type = DockAtRefinery, .showsOnMap = true, .byUnit = dock},
    // Buildings and production.
    {.type = SetPrimary, .execute = forObject<&World::setBuildingAsPrimary>},
    {.type = RepairBuilding, .execute = toggleRepair},
    {.type = SellBuilding, .execute = forObject<&World::sellBuilding>},
    {.type = BuildBuilding, .names = OrderNames::BuildingType, .produce = forType<&World::buildingPick>},
    {.type = CancelBuilding, .names = OrderNames::BuildingType, .produce = forType<&World::buildingCancel>},
    {.type = PlaceBuilding, .names = OrderNames::BuildingAtCell, .execute = place},
    {.type = BuildUnit, .names = OrderNames::UnitType, .produce = forType<&World::unitPick>},
    {.type = CancelUnit, .names = OrderNames::UnitType, .produce = forType<&World::unitCancel>},
    {.type = Upgrade, .names = OrderNames::BuildingType, .produce = forType<&World::upgradePick>},
    {.type = CancelUpgrade, .names = OrderNames::BuildingType, .produce = forType<&World::upgradeCancel>},
    // Units again.
    {.type = Deploy, .showsOnMap = true, .byUnit = deploy},
    {.type = Guard, .showsOnMap = true, .byUnit = guard},
    {.type = Retreat, .names = OrderNames::Cell, .showsOnMap = true, .byUnit = retreat},
    {.type = RepairUnit, .showsOnMap = true, .byUnit = repair},
    {.type = SpecialWeapon, .execute = launch},
    // The starport.
    {.type = StarportPick, .names = OrderNames::UnitType, .produce = forType<&World::starportPick>},
    {.type = StarportUnpick, .names = OrderNames::UnitType, .produce = forType<&World::starportUnpick>},
    {.type = StarportPurchase, .produce = forSide<&World::starportPurchase>},
    {.type = StarportCancel, .produce = forSide<&World::starportCancel>},
    {.type = Scatter, .byUnit = scatter},
    // Queues that refill themselves.
    {.type = AutoAdd, .names = OrderNames::UnitType, .rule = mprule::AutoQueue, .produce = queue},
    {.type = AutoInfinite,
     .names = OrderNames::UnitType,
     .rule = mprule::AutoQueue,
     .produce = forType<&World::autoInfinite>},
    {.type = AutoRemove,
     .names = OrderNames::UnitType,
     .rule = mprule::AutoQueue,
     .produce = forType<&World::autoRemove>},
    {.type = CheatSetCredits, .cheat = true, .execute = cheat},
    {.type = CheatAddCredits, .cheat = true, .execute = cheat},
    {.type = CheatTechLevel, .cheat = true, .execute = cheat},
    {.type = CheatBuildingOverride, .cheat = true, .execute = cheat},
    {.type = CheatUnitOverride, .cheat = true, .execute = cheat},
    {.type = CheatResetOverrides, .cheat = true, .execute = cheat},
    {.type = CheatDeliver, .cheat = true, .execute = cheat},
    {.type = CheatRevealMap, .cheat = true, .execute = cheat},
    {.type = CheatInstantBuild, .cheat = true, .execute = cheat},
    {.type = CheatSpawnUnit, .cheat = true, .execute = cheat},
    {.type = CheatSpawnBuilding, .cheat = true, .execute = cheat},
    {.type = CheatReinforce, .cheat = true, .execute = cheat},
    {.type = CheatCancelReinforcement, .cheat = true, .execute = cheat},
    {.type = SetRallyPoint, .rule = mprule::RallyPoints, .execute = setRally},
    {.type = BuildingAttackUnit, .execute = whole<&World::processBuildingAttackOrder>},
    {.type = BuildingAttackBuilding, .execute = whole<&World::processBuildingAttackOrder>},
    {.type = AttackMove,
     .names = OrderNames::Cell,
     .rule = mprule::AttackMove,
     .computerRule = mprule::ModernAi,
     .showsOnMap = true,
     .execute = whole<&World::processAttackMoveOrder>},
};
// A number that no order has, from a damaged file or another program: it changes nothing, but counts as
// cheating.
constexpr OrderRow kUnknown{.type = CheatSetCredits, .execute = cheat};

// rowOf uses the number as an index, so a swapped or missing row would carry out the wrong order.
// A swap fails the loop, a row missing at the end fails the count.
consteval bool inOrder() {
    for (std::size_t i = 0; i < std::size(kRows); ++i)
        if (static_cast<std::size_t>(kRows[i].type) != i) return false;
    return std::size(kRows) == static_cast<std::size_t>(End);
}
static_assert(inOrder(), "one row for each order, by its number");

} // namespace

// A negative number turns into a huge one in the cast, so the single comparison covers both ends
// of the table.
const OrderRow& rowOf(OrderType type) {
    const auto number = static_cast<std::size_t>(type);
    return number < std::size(kRows) ? kRows[number] : kUnknown;
}

} // namespace vyr::game
