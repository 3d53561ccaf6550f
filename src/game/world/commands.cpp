// The orders that players and computer players give to factories, buildings and selections. Each tests
// whether the order makes sense now and only then appends it; the tick executes it.
#include "game/world/world.h"

#include <algorithm>

namespace vyr::game {

// The result is true in every case, so a call can stand last in an && chain: the order is queued
// only once the tests before it have held, and the chain's value tells the caller whether that
// happened.
bool World::append(Order order) {
    pending.push_back(std::move(order));
    return true;
}

// A building on hold in the slot is enough to let the order through; the list of buildable types
// is consulted only when nothing is held. The side is masked for the lookup, while the order
// carries it as given.
bool World::orderBuildBuilding(int side, int type) {
    const Side& s = sides[side & 7];
    const bool held = s.buildingSlot.type != -1 && s.buildingSlot.onHold;
    return (held || std::ranges::contains(s.buildableBuildings, type)) &&
           append({.type = OrderType::BuildBuilding, .side = side, .x = type});
}

// Type -1 stands for an empty production slot, so without the sign test a cancel for -1 would
// match an idle queue.
bool World::orderCancelBuilding(int side, int type) {
    return type >= 0 && buildingQueue(side).type == type &&
           append({.type = OrderType::CancelBuilding, .side = side, .x = type});
}

bool World::orderBuildUnit(int side, int type) {
    return std::ranges::contains(sides[side & 7].buildableUnits, type) &&
           append({.type = OrderType::BuildUnit, .side = side, .x = type});
}

bool World::orderCancelUnit(int side, int type) {
    return canBeQueued(type) && append({.type = OrderType::CancelUnit, .side = side, .x = type});
}

// Upgrades are ordered by building group but cancelled by building type. Both travel in the
// order's x, so the order type decides how x is to be read.
bool World::orderUpgrade(int side, int group) {
    return canSideUpgradeGroup(side & 7, group) &&
           append({.type = OrderType::Upgrade, .side = side, .x = group});
}

// Only the range of the type is tested; whether such an upgrade is under way is not looked at
// here.
bool World::orderCancelUpgrade(int side, int type) {
    return type >= 0 && type < kBuildingTypes &&
           append({.type = OrderType::CancelUpgrade, .side = side, .x = type});
}

// The slot must hold exactly this type and be finished, so a building in progress or a stale
// request for another type is refused. The cell takes up x and y, which is why the type travels in
// targetSlot.
bool World::orderPlaceBuilding(int side, int type, int x, int y) {
    const ProductionSlot& slot = sides[side & 7].buildingSlot;
    if (slot.type == -1 || slot.type != type || slot.progress != kProgressDone ||
        !canPlaceBuilding(side, type, x, y, nullptr))
        return false;
    // Row 0 becomes row 1 unless buildTopRow is set; rows from 1 on stay as they are.
    y = std::max(y, buildTopRow ? 0 : 1);
    return append({.type = OrderType::PlaceBuilding, .side = side, .x = x, .y = y, .targetSlot = type});
}

// Counts of zero or less are refused and large ones are cut, so 150 is ordered as 99.
bool World::orderAutoAdd(int side, int type, int count) {
    return count > 0 && canBeQueued(type) && std::ranges::contains(sides[side & 7].buildableUnits, type) &&
           append({.type = OrderType::AutoAdd, .side = side, .x = type, .y = std::min(count, 99)});
}

bool World::orderAutoInfinite(int side, int type) {
    return canBeQueued(type) && append({.type = OrderType::AutoInfinite, .side = side, .x = type});
}

// Unlike orderAutoAdd, this does not ask for the type to be buildable, so a type that has dropped
// out of the list can still be taken off.
bool World::orderAutoRemove(int side, int type) {
    return canBeQueued(type) && append({.type = OrderType::AutoRemove, .side = side, .x = type});
}

bool World::orderSpecialWeapon(int side, int kind, int x, int y) {
    if (side < 0 || side > 7) return false;
    // The weapon is ready when one of the side's unit slots holds a finished item of this kind.
    // The type is tested first because an empty slot has no template to look up.
    const bool ready = std::ranges::any_of(sides[side].unitSlots, [&](const ProductionSlot& slot) {
        return slot.type >= 0 && slot.progress == kProgressDone && unitTemplate(slot.type).kind == kind;
    });
    return ready && append({.type = OrderType::SpecialWeapon,
                            .side = side,
                            .x = x & 0xffff,
                            .y = y & 0xffff,
                            .targetSide = side,
                            .targetSlot = kind});
}

bool World::orderSetPrimary(int side, int buildingSlot) {
    const Building* b = building(side, buildingSlot);
    if (!b || (b->flags & building::Primary)) return false;
    const auto& traits = templateOf(*b);
    // Groups from 100 up are turned away before they can index groupCount. With a single building
    // in the group there is nothing to choose between, so at least two are needed.
    if (traits.group >= 100 || sides[side].groupCount[traits.group] < 2) return false;
    return buildingclass::mayBeMadePrimary(traits.buildingClass) &&
           append({.type = OrderType::SetPrimary, .side = side, .slot = buildingSlot});
}

// The building must already be selected, so the click that selects it does not also make it
// primary. buildingAt fills in owner and slot, and these are what the order uses.
bool World::orderPrimaryClick(int side, int x, int y) {
    int owner = 0;
    int slot = 0;
    const Building* b = buildingAt(x, y, owner, slot);
    return b && owner == (side & 7) && b->selected && orderSetPrimary(owner, slot);
}

bool World::orderRepairBuilding(int side, int buildingSlot) {
    const Building* b = building(side, buildingSlot);
    if (!b) return false;
    const auto& traits = templateOf(*b);
    // The health test is skipped for a building that is already under repair, so the order still
    // goes through for it at full health. An idle building at 400 of 400 is refused, one at 399 is
    // accepted.
    if (!traits.burns() ||
        (!(b->flags & building::Repairing) && b->health >= static_cast<int>(traits.maxHealth)))
        return false;
    return append({.type = OrderType::RepairBuilding, .side = side, .slot = buildingSlot});
}

// The flags are read as they stand now. Queueing the order does not set Selling, so the test stops
// a second sale only after the flag has been set elsewhere.
bool World::orderSellBuilding(int side, int buildingSlot) {
    const Building* b = building(side, buildingSlot);
    return b && !(b->flags & (building::BuildingUp | building::Selling)) &&
           append({.type = OrderType::SellBuilding, .side = side, .slot = buildingSlot});
}

bool World::orderDeploy(int side, int unitSlot) {
    const Unit* u = unit(side, unitSlot);
    if (!u) return false;
    // Only this kind is tested for being able to deploy, and its refusal is announced to the
    // player. Other units are queued without a test.
    if (templateOf(*u).kind == kind::Mcv && !canDeployMcv(side, unitSlot)) {
        uiVessen(side, "CANTDEPLOY", true);
        return false;
    }
    return append({.type = OrderType::Deploy, .side = side, .slot = unitSlot});
}

// A pad of -1, as orderRepairModeUnit passes it, goes out as 65535 because of the mask.
bool World::orderRepairUnit(int side, int unitSlot, int pad) {
    const Unit* u = unit(side, unitSlot);
    return u && u->state != UnitState::Dead && !templateOf(*u).isInfantry &&
           append({.type = OrderType::RepairUnit,
                   .side = side,
                   .slot = unitSlot,
                   .targetSide = side,
                   .targetSlot = pad & 0xffff});
}

// The unit's kind is not tested here; orderEnterBuilding checks the whole selection before it
// calls this.
bool World::orderDockAtRefinery(int side, int unitSlot, int buildingSlot) {
    const Building* b = building(side, buildingSlot);
    return b && templateOf(*b).buildingClass == buildingclass::Refinery && unit(side, unitSlot) &&
           append({.type = OrderType::DockAtRefinery,
                   .side = side,
                   .slot = unitSlot,
                   .targetSide = side,
                   .targetSlot = buildingSlot});
}

bool World::orderGuardSelected(int side) {
    if (side < 0 || side > 7) return false;
    const Side& s = sides[side];
    int ordered = 0;
    for (int slot = s.first(SlotKind::Unit); slot != -1; slot = s.next(slot)) {
        const Unit& u = s.units[slot];
        if (!u.selected || u.state == UnitState::Dead || templateOf(u).primaryWeapon == -1) continue;
        append({.type = OrderType::Guard, .side = side, .slot = slot});
        // Only units that got an order count towards the limit, so unarmed ones in the selection
        // use up none of it. A limit of 0 is never met and so sets no bound.
        if (++ordered == groupOrderLimit) break;
    }
    return ordered > 0;
}

bool World::orderScatterSelected(int side) {
    const std::vector<int> group = orderGroup(side);
    for (int slot : group) append({.type = OrderType::Scatter, .side = side, .slot = slot});
    return !group.empty();
}

bool World::orderRetreatSelected(int side) {
    if (side < 0 || side > 7) return false;
    int x = 0;
    int y = 0;
    // The base position is sought before any unit is ordered, so without one the whole selection
    // stays as it is. All units are sent to the same cell.
    if (!findBestBasePosition(side, x, y)) return false;
    const std::vector<int> group = orderGroup(side);
    for (int slot : group) append({.type = OrderType::Retreat, .side = side, .slot = slot, .x = x, .y = y});
    return !group.empty();
}

bool World::orderSetPrimarySelected(int side) {
    if (side < 0 || side > 7) return false;
    const Side& s = sides[side];
    bool ordered = false;
    int seen = 0;
    // The bound of 64 counts selected buildings, including those that orderSetPrimary turns down.
    for (int slot = s.first(SlotKind::Building); slot != -1 && seen < 64; slot = s.next(slot)) {
        if (!s.buildings[slot].selected) continue;
        ++seen;
        ordered |= orderSetPrimary(side, slot);
    }
    return ordered;
}

bool World::orderEnterBuilding(int side, int buildingSlot) {
    Building* b = building(side, buildingSlot);
    if (!b) return false;
    const Side& s = sides[side];
    // harvesters stays true only if every selected unit is one, while a single non-infantry unit
    // sets vehicles. Two harvesters and a soldier are therefore refused by a refinery, but a
    // repair pad takes the two harvesters. As harvesters starts out true, an empty selection has
    // to be turned away separately.
    bool selected = false, harvesters = true, vehicles = false;
    for (int slot = s.first(SlotKind::Unit); slot != -1; slot = s.next(slot)) {
        if (!s.units[slot].selected) continue;
        const auto& traits = templateOf(s.units[slot]);
        selected = true;
        harvesters &= traits.kind == kind::Harvester;
        vehicles |= !traits.isInfantry;
    }
    if (!selected) return false;

    const int buildingClass = templateOf(*b).buildingClass;
    int ordered = 0;
    if (buildingClass == buildingclass::Refinery && harvesters) {
        for (int slot : orderGroup(side)) ordered += orderDockAtRefinery(side, slot, buildingSlot);
    } else if (buildingClass == buildingclass::RepairPad && vehicles) {
        for (int slot = s.first(SlotKind::Unit); slot != -1; slot = s.next(slot)) {
            // Infantry in a mixed selection is refused by orderRepairUnit and does not count
            // towards the limit.
            if (!s.units[slot].selected || !orderRepairUnit(side, slot, buildingSlot)) continue;
            if (++ordered == groupOrderLimit) break;
        }
    }
    // The building flashes and the units answer only if at least one order was really queued.
    if (!ordered) return false;
    b->flash = 7;
    armReply(side);
    return true;
}

// Gives the type of the unit sent for repair, or -1 if none was. orderRepairUnit stands last in
// the condition because it queues the order, which must not happen before the other tests have
// passed.
int World::orderRepairModeUnit(int side, int x, int y) {
    if (side < 0 || side > 7) return -1;
    int owner = 0;
    int slot = 0;
    Unit* u = getUnitOnTile(x, y, owner, slot, false);
    if (!u || owner != side || templateOf(*u).isInfantry ||
        !ownsBuildingOfClass(side, buildingclass::RepairPad) ||
        u->health >= static_cast<int>(templateOf(*u).maxHealth) || !orderRepairUnit(side, slot, -1))
        return -1;
    u->flash = 7;
    return static_cast<int>(u->type);
}

} // namespace vyr::game
