/*
 * Takes orders from the moment they are given to the change they make. The giving functions queue
 * an order; processOrder checks it later against the world as it then is and hands it, by its row
 * in the table, to production, to a step of the world or to one unit. Steps for units ask
 * unitAdjustState for a new state, which it may refuse. A unit has room for one order put aside:
 * putOrderAside fills it, and a change to Idle takes it up again, so resumeState and aside have to
 * be kept together.
 */
#include "game/world/world.h"

#include <algorithm>

namespace vyr::game {
namespace {

bool oneOf(UnitState state, std::initializer_list<UnitState> states) {
    return std::ranges::find(states, state) != states.end();
}

// In these states a unit is still on its way to where it was sent, or there.
bool isOnJourney(UnitState state) {
    return oneOf(state, {UnitState::Idle, UnitState::Guarding, UnitState::Moving, UnitState::MovingAway,
                         UnitState::AttackingBlocker});
}

bool inRange(int value, int count) {
    return value >= 0 && value < count;
}

// When the unit or building in a slot came into being, counted from 1; 0: the slot has neither.
int birthOf(const World& world, int side, int slot) {
    if (const Unit* unit = world.unit(side, slot)) return static_cast<int>(unit->creationTick) + 1;
    const Building* building = world.building(side, slot);
    return building ? building->creationTick + 1 : 0;
}

// Between players an order may be on its way for so long that another has its target's slot: it tells the
// target's birth, too. Saves of local games, whose orders may wait in them, do not keep that of units.
Order attackOrder(const World& world, OrderType type, int side, int slot, int targetSide, int targetSlot) {
    return {.type = type,
            .side = side,
            .slot = slot,
            .x = world.mpRules ? birthOf(world, targetSide, targetSlot) : 0,
            .targetSide = targetSide,
            .targetSlot = targetSlot};
}

bool findsItsTarget(const World& world, const Order& order) {
    switch (order.type) {
    case OrderType::AttackUnit:
    case OrderType::AttackBuilding:
    case OrderType::BuildingAttackUnit:
    case OrderType::BuildingAttackBuilding:
        // Zero means that no birth was told, and the order passes. A target made at tick 99 is
        // told as 100; if its slot holds one made at tick 250 by now, 251 does not match and the
        // order is dropped.
        return order.x == 0 || order.x == birthOf(world, order.targetSide, order.targetSlot);
    default: return true;
    }
}

// Orders come from other players, saved games and scripts: what they name may not exist.
bool isSound(const World& world, const Order& order, OrderNames names) {
    // The side is checked for every order, since produce uses it as an index right away; slots are
    // checked when unit or building looks them up.
    if (!inRange(order.side, kSides)) return false;
    switch (names) {
    // Births are compared in this case alone, so the row of an attack order has to name Nothing.
    case OrderNames::Nothing: return findsItsTarget(world, order);
    case OrderNames::Cell: return world.onMap(order.x, order.y);
    case OrderNames::UnitType: return inRange(order.x, kUnitTypes);
    case OrderNames::BuildingType: return inRange(order.x, kBuildingTypes);
    case OrderNames::BuildingAtCell:
        return world.onMap(order.x, order.y) && inRange(order.targetSlot, kBuildingTypes);
    }
    return false;
}

} // namespace

Unit* World::unit(int side, int slot) {
    return inRange(side, kSides) && sides[side].holds(slot, SlotKind::Unit) ? &sides[side].units[slot]
                                                                            : nullptr;
}
const Unit* World::unit(int side, int slot) const {
    return const_cast<World*>(this)->unit(side, slot);
}

Building* World::building(int side, int slot) {
    return inRange(side, kSides) && sides[side].holds(slot, SlotKind::Building) ? &sides[side].buildings[slot]
                                                                                : nullptr;
}
const Building* World::building(int side, int slot) const {
    return const_cast<World*>(this)->building(side, slot);
}

Unit* World::unitAt(int px, int py, int& side, int& slot) {
    return getUnitOnTile(px, py, side, slot, false);
}

Building* World::buildingAt(int x, int y, int& side, int& slot) {
    // Stays so on each miss; side is written only on a hit.
    slot = kNoSlot;
    const Cell* cell = cellAt(x, y);
    if (!cell || !(cell->flags & cell::Building)) return nullptr;
    const int owner = static_cast<int>(cell->flags & cell::Side);
    const auto covers = [&](const Building& candidate) {
        return classOf(candidate) != buildingclass::Concrete && buildingOccupiesTile(candidate, x, y);
    };
    // The cell nearly always names the building itself.
    Building* found = cell->buildingSide == owner ? building(owner, cell->buildingSlot) : nullptr;
    // When the cell names no such building, or one of another side, the owner's buildings are
    // searched and the first that covers the tile is taken. Concrete never counts.
    if (!found || !covers(*found)) {
        found = nullptr;
        for (Building& candidate : liveBuildings(sides[owner])) {
            if (!covers(candidate)) continue;
            found = &candidate;
            break;
        }
    }
    if (!found) return nullptr;
    side = owner;
    slot = static_cast<int>(found->slot);
    return found;
}

const Building* World::buildingAt(int x, int y, int& side, int& slot) const {
    return const_cast<World*>(this)->buildingAt(x, y, side, slot);
}

const Building* World::selectedBarrelBuilding(int side) const {
    if (!inRange(side, kSides)) return nullptr;
    for (const Building& candidate : liveBuildings(sides[side])) {
        if (candidate.selected && templateOf(candidate).art != -1) return &candidate;
    }
    return nullptr;
}

void World::discardPendingOrders() {
    pending.clear();
}

int World::unitHeading(const Unit& unit) const {
    // The fine heading counts only while it falls into the same one of the 32 facings; otherwise
    // the facing itself is scaled up. 32 steps of 2048 make 65536 a full turn, so facing 8 gives
    // 16384.
    if (unit.modernHeading >= 0 && isModernVehicle(unit) &&
        facingOf(unit.modernHeading) == (unit.facing & 31)) {
        return unit.modernHeading;
    }
    return unit.facing << 11;
}

// ---------------------------------------------------------------------------------------------------
// Giving orders

bool World::orderMove(int side, int slot, int x, int y) {
    return onMap(x, y) && append({.type = OrderType::Move, .side = side, .slot = slot, .x = x, .y = y});
}

bool World::orderStop(int side, int slot) {
    return append({.type = OrderType::Stop, .side = side, .slot = slot});
}

bool World::orderAttackUnit(int side, int slot, int targetSide, int targetSlot) {
    return append(attackOrder(*this, OrderType::AttackUnit, side, slot, targetSide, targetSlot));
}

bool World::orderAttackBuilding(int side, int slot, int targetSide, int targetSlot) {
    return append(attackOrder(*this, OrderType::AttackBuilding, side, slot, targetSide, targetSlot));
}

bool World::orderAttackTile(int side, int slot, int x, int y) {
    return onMap(x, y) && append({.type = OrderType::AttackTile, .side = side, .slot = slot, .x = x, .y = y});
}

bool World::orderBuildingAttackUnit(int side, int building, int targetSide, int targetSlot) {
    return append(attackOrder(*this, OrderType::BuildingAttackUnit, side, building, targetSide, targetSlot));
}

bool World::orderBuildingAttackBuilding(int side, int building, int targetSide, int targetSlot) {
    return append(
        attackOrder(*this, OrderType::BuildingAttackBuilding, side, building, targetSide, targetSlot));
}

// ---------------------------------------------------------------------------------------------------
// Carrying them out

void World::processOrder(const Order& order) {
    const OrderRow& row = rowOf(order.type);
    if (!isSound(*this, order, row.names) || !orderAllowed(order)) return;
    if (row.produce) return produce(order);
    if (row.execute) return row.execute(*this, order);

    Unit* told = unit(order.side, order.slot);
    if (!told) return;
    if (skirmish && kindOf(*told) == kind::Worm) return; // of the eighth player's side, but not his to lead
    // The attack move ends even if the unit then refuses the order.
    if (!attackMoves.empty()) cancelAttackMove(order.side, order.slot);
    const bool inside = oneOf(told->state, {UnitState::LeavingBuilding, UnitState::EnteringRefinery,
                                            UnitState::UnloadingSpice, UnitState::LeavingRefinery});
    // Scatter is not kept for later but runs into its refusal: it gives up on LeavingBuilding
    // itself, and unitAdjustState turns it down in the three refinery states.
    if (inside && order.type != OrderType::Scatter) return orderWhenOut(*told, order);
    // Who waits for an airlift already is on its way to be repaired.
    if (order.type == OrderType::Stop || unitCanTakeOrders(told, order.type != OrderType::RepairUnit))
        row.byUnit(*this, *told, order);
}

// Whoever still comes out of a factory, or unloads, takes up its order as soon as it is out.
void World::orderWhenOut(Unit& told, const Order& order) {
    // The unit plays idle while the order runs, so that unitAdjustState does not refuse it for
    // being inside; the outcome is put aside and the old state and goal come back. A tank on its
    // way out to 10, 12 and told to go to 40, 7 keeps 10, 12 as its goal and gets 40, 7 in aside,
    // with resumeState at Moving.
    const UnitState now = told.state;
    const int x = told.destX, y = told.destY;
    // The newer order replaces the one that waited, and a stop asks for no more than this.
    told.resumeState = UnitState::None;
    if (order.type == OrderType::Stop) return;
    told.state = UnitState::Idle;
    // Runs processOrder a second time, which does not end up here again, since Idle is not one of
    // the inside states.
    processOrder(order);
    if (told.state != UnitState::Idle) putOrderAside(told);
    told.state = now;
    told.destX = x;
    told.destY = y;
}

void World::produce(const Order& order) {
    Production& own = sides[order.side];
    // Asked before the step, which may empty the slot; the factory is put to rest only if the type
    // was in work and no longer is.
    const bool inWork = own.slotOf(order.x);
    advise(order.side, rowOf(order.type).produce(*this, own, order));
    if (inWork && !own.slotOf(order.x)) restFactory(order.x, order.side);
}

Production World::productionAhead(int side) const {
    // Works on a copy, so the side's real production stays as it is. The pending orders run in the
    // order of the queue with the same tests as in processOrder, for a later one may depend on an
    // earlier.
    Production own = sides[side];
    for (const Order& order : pending) {
        if (order.side != side || order.slot != kNoSlot) continue; // many are for units
        const OrderRow& row = rowOf(order.type);
        if (row.produce && isSound(*this, order, row.names) && orderAllowed(order))
            row.produce(*this, own, order);
        // What is ready leaves its slot when it is used.
        ProductionSlot& built = own.buildingSlot;
        if (order.type == OrderType::PlaceBuilding && built.type == order.targetSlot &&
            built.progress == kProgressDone)
            built = {};
        // Empties every ready slot of the kind, as specialWeapon does with one launch.
        if (order.type == OrderType::SpecialWeapon)
            for (ProductionSlot& slot : own.unitSlots)
                if (slot.type >= 0 && slot.progress == kProgressDone &&
                    unitTemplate(slot.type).kind == order.targetSlot)
                    slot = {};
    }
    return own;
}

void World::processBuildingAttackOrder(const Order& order) {
    Building* shooter = building(order.side, order.slot);
    if (!shooter || templateOf(*shooter).art == -1 || shooter->state == UnitState::Dead) return;
    if (order.type == OrderType::BuildingAttackUnit) {
        const Unit* target = unit(order.targetSide, order.targetSlot);
        if (!target || target->flags & unit::OffMap) return;
        shooter->state = UnitState::AttackUnit;
    } else {
        const Building* target = building(order.targetSide, order.targetSlot);
        if (!target || target == shooter) return;
        shooter->state = UnitState::AttackBuilding;
    }
    shooter->targetSide = order.targetSide;
    shooter->targetSlot = order.targetSlot;
}

void World::specialWeapon(int side, int weaponKind, int x, int y) {
    const bool saboteur = weaponKind == kind::Saboteur;
    const bool soldiers = saboteur || weaponKind == kind::StealthInfantry;
    const int soldier = special(saboteur ? Special::SaboteurType : Special::StealthInfantryType);
    // Soldiers need a valid type before a door can be sought for them; bombers and missiles do not
    // use it, so a bad one must not hold them back.
    if (cells.empty() || (soldiers && !inRange(soldier, kUnitTypes))) return;
    const int count = weaponKind == kind::StealthInfantry ? vars().numberofdalvis
                      : weaponKind == kind::Bomber        ? kBombers
                                                          : 1;
    // Soldiers whose door is taken stay ready, and so does everything while the side has no room for all.
    int exitX = 0, exitY = 0, toX = 0, toY = 0;
    const bool leaves = sides[side].hasRoom(poolsGrow == 1, static_cast<std::size_t>(std::max(count, 1))) &&
                        (!soldiers || findUnitExitBuilding(soldier, side, exitX, exitY, toX, toY, true));
    bool ready = false;
    for (ProductionSlot& slot : sides[side].unitSlots) {
        if (!inRange(slot.type, kUnitTypes) || slot.progress != kProgressDone) continue;
        if (unitTemplate(slot.type).kind != weaponKind) continue;
        // One launch uses up every ready slot of the kind, but only if it takes place;
        // orderPending is cleared either way.
        if (leaves) slot.type = -1;
        slot.orderPending = 0;
        ready = true;
    }
    // Nothing ready, nothing launched: this is where an order for a weapon the side has not built
    // ends.
    if (!ready) return;
    if (!leaves) {
        if (soldiers) clearExit(soldier, side);
        return;
    }
    // The row names no cell, so isSound has not looked at x and y; they are brought onto the map
    // here.
    x = std::clamp(x, 0, width - 1);
    y = std::clamp(y, 0, height - 1);

    switch (weaponKind) {
    case kind::Bomber: {
        int homeX = 0, homeY = 0;
        homeViewPosition(side, homeX, homeY);
        // The view position comes in pixels, 32 to a cell: 320 becomes cell 10.
        launchOrnithopters(side, homeX / 32, homeY / 32, x & 0xff, y & 0xff);
        return;
    }
    case kind::Missile: {
        // A spread of 3 gives a span of 6, so draws of 0 to 5 shift the target by 3 down to -2.
        // Without spread the span is 1, which avoids a division by zero and gives a shift of 0.
        const int spread = vars().zazivuvuraccuracy, span = spread ? 2 * spread : 1;
        // Two statements, because the order in which arguments are evaluated is not fixed: x must
        // take the first draw everywhere.
        const int offX = spread - draw() % span;
        const int offY = spread - draw() % span;
        launchZazivUvur(side, std::clamp(x + offX, 0, width - 1), std::clamp(y + offY, 0, height - 1));
        return;
    }
    case kind::StealthInfantry:
    case kind::Saboteur:
        for (int i = count; i > 0; --i) addUnit(side, soldier, exitX, exitY, toX, toY, 0, 0);
        return;
    default: return;
    }
}

// Where the unit goes; if others hold the place, it comes to rest near by.
void World::sendTo(Unit& unit, int x, int y) {
    unit.destX = x;
    unit.destY = y;
    unit.sentX = static_cast<i16>(x);
    unit.sentY = static_cast<i16>(y);
}

// The same for whoever may be one of a group.
void World::sendInFormation(Unit& unit, int x, int y) {
    sendTo(unit, x, y);
    // One entry for each side and cell: ten vehicles sent to the same place together add one.
    const FormationEntry sent{static_cast<int>(unit.side), x, y};
    if (isModernVehicle(unit) && !std::ranges::contains(formationEntries, sent))
        formationEntries.push_back(sent);
}

// An order is put aside while the unit does something else for a moment, and taken up by whoever is told to
// be idle then. What interrupts it meanwhile leaves the order where it is.
void World::putOrderAside(Unit& unit) {
    const bool interrupted =
        oneOf(unit.state, {UnitState::Moving, UnitState::MovingAway, UnitState::AttackingBlocker});
    // The unit is on an interruption already, and the order behind it must not be replaced by the
    // interruption itself.
    if (interrupted && unit.resumeState > UnitState::None) return;
    unit.resumeState = unit.state == UnitState::AwaitingAirlift ? UnitState::Idle : unit.state;
    unit.aside = {.targetSlot = static_cast<u16>(unit.targetSlot),
                  .targetSide = static_cast<u8>(unit.targetSide)};
    // Only for these states is destX kept as the goal of the order. For others x keeps its
    // default, and takeUpOrder copies a cell only if x is not negative.
    if (!oneOf(unit.state, {UnitState::Moving, UnitState::AttackTile, UnitState::MovingToHarvest})) return;
    unit.aside.x = static_cast<i16>(unit.destX);
    unit.aside.y = static_cast<i16>(unit.destY);
}

static void takeUpOrder(Unit& unit) {
    const Errand& aside = unit.aside;
    // Comes first because attacksObject and isOnJourney below go by the new state.
    unit.state = unit.resumeState == UnitState::AwaitingAirlift ? UnitState::Idle : unit.resumeState;
    unit.resumeState = UnitState::None;
    if (attacksObject(unit)) {
        unit.targetSide = aside.targetSide;
        unit.targetSlot = aside.targetSlot;
    }
    if (aside.x >= 0) {
        unit.destX = aside.x;
        unit.destY = aside.y;
    }
    if (unit.state == UnitState::Guarding) { // its post is here now
        unit.orderCellX = unit.nextCellX;
        unit.orderCellY = unit.nextCellY;
    }
    if (!isOnJourney(unit.state)) unit.sentX = unit.sentY = -1;
    unit.aside = {};
}

// Works in three stages: what the kind and weapon allow, then the clearing of the route, then what
// the present state allows. A refusal in the first changes nothing; one in the last comes after
// route, timers and flags were reset. True does not promise the state asked for, since Idle may
// take up a waiting order.
bool World::unitAdjustState(Unit& unit, UnitState state) {
    const formats::UnitTemplate& traits = templateOf(unit);
    // Depends on the order of the enumerators, so a state added in the middle of a range falls
    // under its rules.
    const auto within = [&](UnitState first, UnitState last) { return state >= first && state <= last; };

    switch (traits.kind) {
    case kind::Harvester:
    case kind::Capturer:
    case kind::Saboteur:
    case kind::Worm:
    case kind::Mcv:
    case kind::SelfDestructing:
    case kind::Exploding:
    case kind::StealthInfantry:
    case kind::Spare13:
    case kind::Thumper:
    case kind::Spare16: break;
    case kind::Carryall:
    case kind::Frigate:
    case kind::Bomber:
    case kind::Missile:
        if (within(UnitState::Guarding, UnitState::Thumper) &&
            !oneOf(state, {UnitState::Moving, UnitState::Dead, UnitState::Unused20, UnitState::FlyingDown,
                           UnitState::FlyingUp})) {
            return false;
        }
        break;
    default:
        if (within(UnitState::MovingToHarvest, UnitState::LeavingRefinery) ||
            within(UnitState::FlyingDown, UnitState::Infiltrating) ||
            within(UnitState::WormWandering, UnitState::Thumper)) {
            return false;
        }
    }
    if (traits.primaryWeapon == -1) {
        if (oneOf(state, {UnitState::Guarding, UnitState::AttackUnit, UnitState::AttackTile,
                          UnitState::AttackingBlocker})) {
            return false;
        }
        if (state == UnitState::AttackBuilding && traits.kind != kind::Capturer &&
            traits.kind != kind::Saboteur) {
            return false;
        }
    }

    unit.routeLen = unit.waitTimer = 0;
    unit.pathLen = unit.heldUp = 0;
    unit.waiting = 0;
    if (state != UnitState::AttackingBlocker) unit.passLevel = passes::Nobody;
    unit.flags = (unit.flags & ~unit::ReplanAfterTurn) | unit::FreshOrder;
    if (!isOnJourney(state)) unit.sentX = unit.sentY = -1;

    const UnitState now = unit.state;
    // The same state again counts as success, but its route is gone by now; isAbout in the order
    // table spares repeated orders from this.
    if (state == now) return true;
    if (now == UnitState::Dead) return false;
    // Through this function, these three end only in death.
    if (oneOf(now, {UnitState::Infiltrating, UnitState::Deploying, UnitState::Selfdestruct}) &&
        state != UnitState::Dead) {
        return false;
    }
    if (state == UnitState::MovingAway) {
        if (oneOf(now, {UnitState::MovingToHarvest, UnitState::EnteringRefinery, UnitState::UnloadingSpice,
                        UnitState::LeavingRefinery, UnitState::Repairing, UnitState::LeavingRepairPad})) {
            return false;
        }
        // Before the change, since putOrderAside reads the state that is being left.
        putOrderAside(unit);
        unit.state = UnitState::MovingAway;
        return true;
    }
    switch (now) {
    case UnitState::LeavingRefinery:
        // Death comes at any time, the way back to the spice or to Idle only once animFrame is 0.
        if (state != UnitState::Dead &&
            !(oneOf(state, {UnitState::MovingToHarvest, UnitState::Idle}) && unit.animFrame == 0))
            return false;
        break;
    case UnitState::UnloadingSpice:
        if (!oneOf(state, {UnitState::LeavingRefinery, UnitState::Dead})) return false;
        break;
    case UnitState::EnteringRefinery:
        if (!oneOf(state, {UnitState::UnloadingSpice, UnitState::LeavingRefinery, UnitState::Dead}))
            return false;
        break;
    default: break;
    }
    // This is how an order kept by orderWhenOut or behind a MovingAway starts at last.
    if (state == UnitState::Idle && unit.resumeState != UnitState::None) {
        takeUpOrder(unit);
        return true;
    }
    if (state == UnitState::Dead) unit.selected = false;
    unit.state = state;
    return true;
}

} // namespace vyr::game
