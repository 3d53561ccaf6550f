/*
 * Works out the pointer from the selection, the keys held and what lies under the position,
 * without changing the world. pickCursor() first settles the cases that need no cell, then builds
 * a Picker, which gathers the cell, its building and a summary of the selection once. Special
 * modes answer next; otherwise the path splits by whether units are selected. With units, a
 * visible unit under the pointer comes before a building, and a building before the bare ground.
 * scrollCursor() is independent of this and only replaces a finished answer.
 */
#include "render/battlefield/cursor_choice.h"

#include "game/world/world.h"

#include <algorithm>
#include <array>

namespace vyr::render {

namespace {

using game::Building;
using game::Unit;
using game::World;
namespace cell = game::cell;
namespace kind = game::kind;
namespace buildingclass = game::buildingclass;

// What is selected on the asking side.
struct Selection {
    bool any = false, armed = false, infantry = false, vehicles = false, crushers = false;
    // onlyHarvesters is narrowed by each selected unit and stays true when there is none, so it
    // means something only together with any.
    bool saboteurs = false, capturers = false, onlyHarvesters = true;

    Selection(const World& world, int side) {
        for (const Unit& unit : liveUnits(world.sides[static_cast<std::size_t>(side)])) {
            if (!unit.selected) continue;
            const auto& traits = world.templateOf(unit);
            any = true;
            armed |= traits.primaryWeapon != -1;
            (traits.isInfantry ? infantry : vehicles) = true;
            crushers |= traits.crushes != 0;
            saboteurs |= traits.kind == kind::Saboteur;
            capturers |= traits.kind == kind::Capturer;
            onlyHarvesters &= traits.kind == kind::Harvester;
        }
    }
};

struct Picker {
    const World& world;
    const CursorQuery& q;
    int x, y; // cell
    const game::Cell& ground;
    Selection selected;
    // These must stay declared before building: members are initialised in order of declaration,
    // and the buildingAt() call that sets building also fills in both.
    int owner = 0, slot = 0; // of the building
    const Building* building;

    // The cell must be on the map, because the result of cellAt() is dereferenced at once;
    // pickCursor() checks that first.
    Picker(const World& w, const CursorQuery& query)
        : world(w), q(query), x(query.worldX >> 5), y(query.worldY >> 5), ground(*w.cellAt(x, y)),
          selected(w, query.side), building(w.buildingAt(x, y, owner, slot)) {}

    bool own() const { return owner == q.side; }

    Cursor repair() const {
        if (building) {
            const auto& traits = world.templateOf(*building);
            return own() && building->health < static_cast<int>(traits.maxHealth) && traits.burns()
                       ? Cursor::Repair
                       : Cursor::NoRepair;
        }
        // Reached only when the cell has no building. A unit qualifies if it is the side's own,
        // damaged and no infantry, and the side owns a repair pad.
        int side = 0, unitSlot = 0;
        const Unit* unit = world.getUnitOnTile(x * 32, y * 32, side, unitSlot, false);
        if (!unit || side != q.side || !world.ownsBuildingOfClass(side, buildingclass::RepairPad))
            return Cursor::NoRepair;
        const auto& traits = world.templateOf(*unit);
        return unit->health < static_cast<int>(traits.maxHealth) && !traits.isInfantry ? Cursor::Repair
                                                                                       : Cursor::NoRepair;
    }

    // A wall or turret in the cell's corner answers to a click only when it is a turret.
    Cursor selectable(Cursor otherwise) const {
        if (!(ground.flags & cell::Wall)) return Cursor::Select;
        return building && world.classOf(*building) == buildingclass::Turret ? Cursor::Select : otherwise;
    }

    // A click on a unit that is already selected can deploy it, so kinds that deploy show whether
    // they can do so here. Shift skips that and keeps to selecting.
    Cursor overOwnSelected(const Unit& unit) const {
        if (q.shift) return Cursor::Select;
        switch (world.kindOf(unit)) {
        case kind::Saboteur:
        case kind::Mcv:
        case kind::SelfDestructing:
        case kind::Thumper:
            return world.canDeploy(q.side, static_cast<int>(unit.slot)) ? Cursor::Deploy : Cursor::NoDeploy;
        default: return q.modern ? Cursor::Select : Cursor::Arrow;
        }
    }

    // The target does not count as its own attacker: a single armed unit forced to fire at itself
    // gets NoMove, while a second armed one in the selection makes it Attack.
    Cursor attackUnit(const Unit& target) const {
        for (const Unit& unit : liveUnits(world.sides[static_cast<std::size_t>(q.side)]))
            if (unit.selected && &unit != &target && world.templateOf(unit).primaryWeapon != -1)
                return Cursor::Attack;
        return Cursor::NoMove;
    }

    Cursor overUnit(const Unit& unit) const {
        const int side = static_cast<int>(unit.side);
        const bool mine = side == q.side, hostile = world.hostile(q.side, side);
        const bool infantry = world.templateOf(unit).isInfantry;
        // Alt alone asks to move onto the unit. Modern controls allow it for whatever is not
        // hostile, the others only for own unselected infantry and without shift.
        if (q.alt && !q.ctrl) {
            if (q.modern && (mine || !hostile)) return Cursor::Move;
            if (!q.modern && mine && !q.shift && !unit.selected && infantry) return Cursor::Move;
        }
        // Unless an attack is forced, units that are not hostile are settled here, so what follows
        // deals with hostile or forced targets.
        if (!q.ctrl && !(q.alt && q.modern)) {
            if (mine && unit.selected) return overOwnSelected(unit);
            if (!hostile) return Cursor::Select;
        }
        // With alt, foreign infantry is run over where vehicles can pass and a crusher is
        // selected; otherwise armed units attack it.
        if (q.alt && !mine && infantry) {
            if (selected.crushers && ground.flags & cell::VehiclesPass) return Cursor::Move;
            return selected.armed ? Cursor::Attack : Cursor::NoMove;
        }
        return attackUnit(unit);
    }

    Cursor overBuilding() const {
        if (own() && !q.ctrl && !(q.alt && q.modern)) {
            const int type = world.classOf(*building);
            if (type == buildingclass::RepairPad && selected.vehicles) return Cursor::Enter;
            if (type == buildingclass::Refinery && selected.onlyHarvesters) return Cursor::Enter;
        }
        // Ctrl brings own and friendly buildings in here too, hence the repeated own() tests
        // below. The order decides for mixed selections: with a tank and a saboteur selected, the
        // weapon wins and the pointer is Attack.
        if (q.ctrl || (!own() && world.hostile(q.side, owner))) {
            if (selected.armed) return Cursor::Attack;
            if (selected.saboteurs)
                return !own() && building->flags & game::building::MayBeSabotaged ? Cursor::Sabotage
                                                                                  : Cursor::NoMove;
            return selected.capturers && !own() && building->flags & game::building::MayBeCaptured
                       ? Cursor::Enter
                       : Cursor::NoMove;
        }
        return selectable(Cursor::NoMove);
    }

    Cursor overGround() const {
        if (q.ctrl && selected.armed) return Cursor::Attack;
        const bool vehicles = ground.flags & cell::VehiclesPass,
                   infantry = ground.flags & cell::InfantryPasses;
        // Ground open to both vehicles and infantry takes any selection, and spice shows Attack to
        // a pure harvester selection. Ground open to infantry alone needs at least one infantry
        // unit among those selected, even if vehicles are selected as well.
        if (vehicles && infantry)
            return ground.flags & cell::Spice && selected.onlyHarvesters ? Cursor::Attack : Cursor::Move;
        return infantry && selected.infantry ? Cursor::InfantryMove : Cursor::NoMove;
    }

    Cursor withUnits() const {
        const bool foreign =
            ground.flags & cell::Units && static_cast<int>(ground.flags & cell::Side) != q.side;
        int side = 0, unitSlot = 0;
        const Unit* unit = world.getUnitOnTile(q.worldX, q.worldY, side, unitSlot, foreign);
        // A unit off the map or a cloaked hostile one is passed over in favour of the building or
        // ground beneath, so the pointer does not give it away.
        const bool counts = unit && !(unit->flags & game::unit::OffMap) &&
                            !(unit->flags & game::unit::Cloaked && world.hostile(q.side, side));
        if (counts) return overUnit(*unit);
        return building ? overBuilding() : overGround();
    }

    // There must be at least two buildings in the group, since a single one leaves no choice. The
    // range test on the group comes before groupCount is indexed with it.
    bool canBecomePrimary() const {
        const auto& traits = world.templateOf(*building);
        return game::buildingclass::mayBeMadePrimary(traits.buildingClass) &&
               traits.group < game::kBuildingTypes &&
               world.sides[static_cast<std::size_t>(q.side)].groupCount[traits.group] >= 2 &&
               !(building->flags & game::building::Primary);
    }

    // Only units that the player does not see stand there.
    bool looksEmpty() const {
        if (building || !(ground.flags & cell::Units) ||
            static_cast<int>(ground.flags & cell::Side) == q.side)
            return false;
        int side = 0, unitSlot = 0;
        return !world.getUnitOnTile(x * 32, y * 32, side, unitSlot, true);
    }

    Cursor withoutUnits() const {
        if (!(ground.flags & cell::Occupied) || looksEmpty()) return Cursor::Arrow;
        const int holder = static_cast<int>(ground.flags & cell::Side);
        // A selected turret comes before other selected buildings: the pointer then shows whether
        // it can reach the target. Friendly targets are offered for selection instead, unless ctrl
        // forces the attack.
        if (const Building* turret = world.selectedBarrelBuilding(q.side)) {
            if (!q.ctrl && !world.hostile(q.side, holder)) return selectable(Cursor::Arrow);
            if (!building)
                return world.canBuildingAttackTile(*turret, x, y, false) ? Cursor::Attack : Cursor::Arrow;
            if (own() && building->selected) return Cursor::Arrow;
            int nearX = 0, nearY = 0;
            return world.isBuildingInRange(*turret, *building, nearX, nearY) ? Cursor::Attack : Cursor::Arrow;
        }
        const bool anyBuilding = std::ranges::any_of(
            world.sides[static_cast<std::size_t>(q.side)].buildings,
            [](const Building& candidate) { return candidate.inUse && candidate.selected; });
        if (anyBuilding) {
            if (!building) return Cursor::Select;
            if (own() && building->selected) return canBecomePrimary() ? Cursor::Deploy : Cursor::Arrow;
            return selectable(Cursor::Arrow);
        }
        return selectable(Cursor::Arrow);
    }
};

} // namespace

Cursor pickCursor(const World& world, const CursorQuery& q) {
    if (q.side < 0 || q.side >= game::kSides) return Cursor::Arrow;
    const bool anySelected = Selection(world, q.side).any;
    // Answered before the map is consulted, so that attack-move also shows over the radar. A
    // special pointer mode takes precedence over it.
    if (q.attackMove && q.mode == PointerMode::None && anySelected && (q.overMap || q.onRadar))
        return Cursor::Attack;
    if (!q.overMap) return q.onRadar && anySelected ? Cursor::RadarMove : Cursor::Arrow;
    // The shift by 5 divides by 32 and rounds down: 70 gives cell 2, and -1 gives cell -1, which
    // is off the map, where a division would give 0.
    if (!world.onMap(q.worldX >> 5, q.worldY >> 5)) return Cursor::Arrow;

    const Picker picker(world, q);
    switch (q.mode) {
    case PointerMode::Placement: return Cursor::Arrow;
    case PointerMode::AirStrike: return Cursor::AirStrike;
    case PointerMode::Weapon: return Cursor::DeathHand;
    case PointerMode::Sell: return picker.building && picker.own() ? Cursor::Sell : Cursor::NoSell;
    case PointerMode::Repair: return picker.repair();
    case PointerMode::None: break;
    }
    if (q.shroud && (world.shroudOf(q.side, picker.x, picker.y) & 15) == 1)
        return anySelected ? Cursor::Move : Cursor::Arrow;
    return anySelected ? picker.withUnits() : picker.withoutUnits();
}

// The vertical direction is laid down first and then combined with the horizontal one. If just one
// of two directions is blocked, the arrow shows the free one: with dx 1 and dy -1, a blocked top
// gives ScrollE and a blocked right side ScrollN. Only when both are blocked does it become
// NoScrollNE.
Cursor scrollCursor(Cursor cursor, int dx, int dy, bool blockedX, bool blockedY) {
    if (dy < 0) cursor = blockedY ? Cursor::NoScrollN : Cursor::ScrollN;
    if (dy > 0) cursor = blockedY ? Cursor::NoScrollS : Cursor::ScrollS;
    if (dx == 0) return cursor;
    const bool east = dx > 0;
    if (!blockedX) {
        if (cursor == Cursor::ScrollN) return east ? Cursor::ScrollNE : Cursor::ScrollNW;
        if (cursor == Cursor::ScrollS) return east ? Cursor::ScrollSE : Cursor::ScrollSW;
        return east ? Cursor::ScrollE : Cursor::ScrollW;
    }
    if (cursor == Cursor::ScrollN || cursor == Cursor::ScrollS) return cursor;
    if (cursor == Cursor::NoScrollN) return east ? Cursor::NoScrollNE : Cursor::NoScrollNW;
    if (cursor == Cursor::NoScrollS) return east ? Cursor::NoScrollSE : Cursor::NoScrollSW;
    return east ? Cursor::NoScrollE : Cursor::NoScrollW;
}

} // namespace vyr::render
