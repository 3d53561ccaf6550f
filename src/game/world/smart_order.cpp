/*
 * Turns a click on the map into orders for whatever the side has selected. smartOrder looks for a
 * unit under the pointer, then a building, then falls back to the ground, and returns the kind of
 * order it settled on so that the caller can react. The helpers above it filter the selection by
 * unit traits: one family collects the slots that receive an order, the other only answers yes or
 * no. armReply records which unit type answers by voice.
 */
#include "game/world/world.h"

namespace vyr::game {
namespace {

// The slots of the side's selected, living units that pass the test, at most `limit` of them.
template<class Test> std::vector<int> selectedUnits(const World& world, int side, Test test) {
    // Units come in creation order, so when groupOrderLimit is smaller than the selection the
    // oldest ones get the order. A limit of 0 or less means no limit.
    std::vector<int> slots;
    if (side < 0 || side >= kSides) return slots;
    const std::size_t limit =
        world.groupOrderLimit > 0 ? static_cast<std::size_t>(world.groupOrderLimit) : SIZE_MAX;
    for (const Unit& unit : liveUnits(world.sides[side])) {
        if (!unit.selected || unit.state == UnitState::Dead || !test(world.templateOf(unit))) continue;
        slots.push_back(static_cast<int>(unit.slot));
        if (slots.size() == limit) break;
    }
    return slots;
}

// Stops at the first match. The group limit does not apply, so a selected unit past the limit
// still counts.
template<class Test> bool anySelected(const World& world, int side, Test test) {
    if (side < 0 || side >= kSides) return false;
    for (const Unit& unit : liveUnits(world.sides[side])) {
        if (unit.selected && test(world.templateOf(unit))) return true;
    }
    return false;
}

constexpr auto kAny = [](const formats::UnitTemplate&) { return true; };
constexpr auto kArmed = [](const formats::UnitTemplate& traits) { return traits.primaryWeapon != -1; };

// Phrased as no selected unit being of another kind, so it is also true for an empty selection.
// Callers have to rule that out first, as smartOrder does.
bool everySelectedIs(const World& world, int side, int kind) {
    return !anySelected(world, side,
                        [kind](const formats::UnitTemplate& traits) { return traits.kind != kind; });
}

// The selected turret buildings that can take an attack order.
template<class Give> void forSelectedTurrets(World& world, int side, Give give) {
    // The side must already be checked, since it is used as an index here. The limit is counted
    // apart from the one for units, and INT32_MAX stands for none.
    int left = world.groupOrderLimit > 0 ? world.groupOrderLimit : INT32_MAX;
    for (const Building& building : liveBuildings(world.sides[side])) {
        if (!building.selected || building.state == UnitState::Dead || world.templateOf(building).art == -1)
            continue;
        give(static_cast<int>(building.slot));
        if (--left == 0) return;
    }
}

} // namespace

// Has no trait test, so unarmed units are included. This is the group for moves.
std::vector<int> World::orderGroup(int side) const {
    return selectedUnits(*this, side, kAny);
}
static std::vector<int> orderGroupArmed(const World& world, int side) {
    return selectedUnits(world, side, kArmed);
}

// Leaves out kinds that have no part in an assault. Capturers and saboteurs join only against
// another side's building. The weapon is not tested.
static std::vector<int> orderGroupAgainstBuilding(const World& world, int side, int targetSide) {
    return selectedUnits(world, side, [=](const formats::UnitTemplate& traits) {
        if (traits.kind == kind::Harvester || traits.kind == kind::Mcv || traits.kind == kind::Thumper)
            return false;
        return side != targetSide || (traits.kind != kind::Capturer && traits.kind != kind::Saboteur);
    });
}

// One crusher in the selection is enough for a yes.
static bool selectionCanCrush(const World& world, int side) {
    return anySelected(world, side, [](const formats::UnitTemplate& traits) { return traits.crushes != 0; });
}
static bool selectionArmed(const World& world, int side) {
    return anySelected(world, side, kArmed);
}

// The voice that answers is that of the selected type with the highest priority.
void World::armReply(int side) {
    replyType = -1;
    for (const Unit& unit : liveUnits(sides[side])) {
        if (!unit.selected) continue;
        // With >= a tie goes to the later unit: priorities 3, 5, 5 let the third one answer.
        if (replyType < 0 || templateOf(unit).ackPriority >= unitTemplate(replyType).ackPriority) {
            replyType = static_cast<i32>(unit.type);
        }
    }
    // Set even when nothing is selected, in which case replyType stays -1.
    replyPending = 1;
}

// px and py are map pixels and cells are 32 pixels wide, so px = 70 falls in column 2. Clicks off
// the map and unknown sides give None before a cell is read.
SmartOrder World::smartOrder(int side, int px, int py, bool forceAttack, bool forceMove) {
    const int x = px >> 5, y = py >> 5;
    if (px < 0 || py < 0 || !onMap(x, y) || side < 0 || side >= kSides) return SmartOrder::None;
    const u32 flags = cells[cellIndex(x, y)].flags;
    const bool selected = anySelected(*this, side, kAny);

    int targetSide = 0, targetSlot = kNoSlot;
    // True only if the cell's flags report units and name a side other than the one that clicks.
    const bool foreign = flags & cell::Units && static_cast<int>(flags & cell::Side) != side;
    Unit* target = getUnitOnTile(px, py, targetSide, targetSlot, foreign);
    // A unit off the map or a hostile cloaked one is treated as absent, so the click falls through
    // to the building or ground beneath and does not give the unit away. Cloaked units of sides
    // that are not hostile stay clickable.
    if (target &&
        (target->flags & unit::OffMap || (target->flags & unit::Cloaked && hostile(side, targetSide)))) {
        target = nullptr;
    }

    if (target) {
        // Pointing at a unit that is not hostile gives no order, with forceMove too; only
        // forceAttack gets past this.
        if (!forceAttack && (targetSide == side || !hostile(side, targetSide))) return SmartOrder::Friendly;
        if (selected) {
            target->flash = 7;
            armReply(side);
            // A forced move onto foreign infantry runs it over. One crusher is enough, but the
            // whole group is sent, and the cell must let vehicles pass.
            if (forceMove && targetSide != side && templateOf(*target).isInfantry &&
                selectionCanCrush(*this, side) && flags & cell::VehiclesPass) {
                for (const int slot : orderGroup(side)) orderMove(side, slot, x, y);
                return SmartOrder::Move;
            }
            // Unarmed units in the selection keep doing what they did.
            for (const int slot : orderGroupArmed(*this, side))
                orderAttackUnit(side, slot, targetSide, targetSlot);
            return SmartOrder::AttackUnit;
        }
        // Reached only with no unit selected. The range is tested for this one turret, yet the
        // order goes to all selected turrets up to the limit.
        const Building* turret = selectedBarrelBuilding(side);
        if (!turret || !canBuildingAttackTile(*turret, x, y, false)) return SmartOrder::None;
        target->flash = 7;
        forSelectedTurrets(*this, side,
                           [&](int slot) { orderBuildingAttackUnit(side, slot, targetSide, targetSlot); });
        return SmartOrder::TurretAttackUnit;
    }

    if (Building* building = buildingAt(x, y, targetSide, targetSlot)) {
        const bool own = targetSide == side;
        // The entry is tried only without a force key. If it fails, the next test answers
        // Friendly.
        if (own && !forceAttack && !forceMove && orderEnterBuilding(side, targetSlot))
            return SmartOrder::Enter;
        if (!forceAttack && (own || !hostile(side, targetSide))) return SmartOrder::Friendly;
        // Turrets come before units here, the reverse of the branch for a target unit, and they do
        // not arm a voice reply.
        if (const Building* turret = selectedBarrelBuilding(side)) {
            int nearX = 0, nearY = 0;
            if (!isBuildingInRange(*turret, *building, nearX, nearY)) return SmartOrder::None;
            building->flash = 7;
            forSelectedTurrets(*this, side, [&](int slot) {
                orderBuildingAttackBuilding(side, slot, targetSide, targetSlot);
            });
            return SmartOrder::TurretAttackBuilding;
        }
        // An own building gets here only under forceAttack, and then at least one selected unit
        // must be armed.
        if (!selected || (own && !selectionArmed(*this, side))) return SmartOrder::None;
        // Refused only if the group consists of saboteurs alone; a mixed group still goes on to
        // attack. The test for capturers works the same way.
        if (everySelectedIs(*this, side, kind::Saboteur) && !(building->flags & building::MayBeSabotaged)) {
            return SmartOrder::None;
        }
        if (everySelectedIs(*this, side, kind::Capturer) && !(building->flags & building::MayBeCaptured)) {
            return SmartOrder::None;
        }
        building->flash = 7;
        for (const int slot : orderGroupAgainstBuilding(*this, side, targetSide)) {
            orderAttackBuilding(side, slot, targetSide, targetSlot);
        }
        armReply(side);
        return SmartOrder::AttackBuilding;
    }

    // Neither unit nor building was hit, so the order is for the ground itself. Firing at it needs
    // a weapon, and only armed units get the order.
    if (forceAttack) {
        if (!selectionArmed(*this, side)) return SmartOrder::None;
        for (const int slot : orderGroupArmed(*this, side)) orderAttackTile(side, slot, x, y);
        armReply(side);
        return SmartOrder::AttackTile;
    }
    if (!selected) return SmartOrder::None;
    for (const int slot : orderGroup(side)) orderMove(side, slot, x, y);
    armReply(side);
    return SmartOrder::Move;
}

} // namespace vyr::game
