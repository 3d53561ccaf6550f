/*
 * Hands buildings and units over to another side, and settles what happens when an infiltrating
 * unit arrives at its target. updateInfiltrating waits until moveUnitSimple returns false, then
 * either calls captureBuilding or destroys the target; captureBuilding in turn passes harvesters
 * that were unloading there to changeUnitOwner. A handover makes a new record in the winner's
 * pool, overwrites it with the old one, restores its own slot and side, and marks the old record
 * dead. Pointers and slot numbers that refer to the old record therefore do not follow the object.
 */
#include "game/world/world.h"

#include <algorithm>

namespace vyr::game {
namespace {

// Takes a vehicle's mark off a cell; infantry under it keep the cell for their side.
void clearVehicle(Cell* cell) {
    if (!cell) return;
    if (cell->flags & cell::Infantry) {
        // Vehicle and infantry share the side bits, so the infantry's side, kept in a field of its
        // own, is moved down into them when the vehicle goes.
        const u32 infantrySide = (cell->flags & cell::InfantrySide) >> cell::InfantrySideShift;
        cell->flags = (cell->flags & ~(cell::Side | cell::Vehicle)) | infantrySide;
    } else {
        cell->flags &= ~cell::Vehicle;
    }
}

void markVehicle(Cell* cell, int side) {
    if (cell) cell->flags = (cell->flags & ~cell::Side) | static_cast<u32>(side) | cell::Vehicle;
}

} // namespace

// Returns the unit's new record, or null when nothing was handed over. Infantry does not change
// sides: it leaves its cells and dies, and the caller gets null for it as well.
Unit* World::changeUnitOwner(int from, int to, int slot, bool keepState) {
    Side& loser = sides[from & 7];
    // Going through u32 turns a negative slot into a large positive number, so the remainder is a
    // valid index: in a pool of 1000, -1 becomes 295.
    slot = static_cast<int>(static_cast<std::size_t>(static_cast<u32>(slot)) % loser.units.size());
    Unit& old = loser.units[slot];
    if (!loser.holds(slot, SlotKind::Unit) || old.flags & unit::Gone) return nullptr;
    if (old.flags & unit::DeliveryFlyer || !endAirlift(old)) return nullptr;
    to &= 7;
    constexpr u32 kRetired = unit::Hidden | unit::Gone;
    Cell* standing = cellAt(old.cellX, old.cellY);
    Cell* next = old.flags & unit::HoldsNextCell ? cellAt(old.nextCellX, old.nextCellY) : nullptr;

    if (templateOf(old).isInfantry) {
        leaveCells(old);
        old.flags |= kRetired;
        unitAdjustState(old, UnitState::Dead);
        return nullptr;
    }

    const int created = addUnit(to, static_cast<int>(old.type), old.cellX & 0xff, old.cellY & 0xff,
                                old.cellX & 0xff, old.cellY & 0xff, 0, 0);
    if (created < 0) return nullptr;
    if (kind::holdsNoCell(kindOf(old))) standing = next = nullptr; // the marks are of those below
    // Has to be read before clearVehicle wipes the flag; it decides below whether the cell is
    // marked again for the new side.
    const bool held = standing && standing->flags & cell::Vehicle;
    clearVehicle(standing);
    clearVehicle(next);

    Unit& unit = sides[to].units[created];
    // The copy overwrites the whole record, so the creation tick given by addUnit is saved first.
    // For the same reason inUse, slot and side are set again after the copy.
    const u32 creationTick = unit.creationTick;
    unit = old;
    unit.inUse = 1;
    unit.slot = static_cast<u32>(created);
    unit.side = static_cast<u32>(to);
    unit.creationTick = creationTick;
    unit.selected = false;
    unit.trackedSide = 0xff;
    unit.trackedSlot = kNoSlot;
    unit.sinceHit = 0xff;
    unit.targetSide = 0xff;
    unit.targetSlot = kNoSlot;
    unit.resumeState = UnitState::Idle;
    sendTo(unit, unit.nextCellX, unit.nextCellY);
    unit.group = 0xff;
    // captureBuilding asks to keep the state so that a harvester goes on unloading under its new
    // owner.
    if (!keepState && unit.state != UnitState::FlyingUp) unitAdjustState(unit, UnitState::Moving);
    if (next) markVehicle(next, to);
    if (held) markVehicle(standing, to);
    if (standing) cellChanged(*standing);
    if (next) cellChanged(*next);
    unit.flags |= unit::QuietHarvester;

    // Unlike the infantry above, the old record does not leave its cells here: they now belong to
    // the copy.
    old.flags |= kRetired;
    old.state = UnitState::Dead;
    return &unit;
}

bool World::captureBuilding(int from, int to, int slot) {
    from &= 7;
    to &= 7;
    Side &loser = sides[from], &winner = sides[to];
    slot = static_cast<int>(static_cast<std::size_t>(static_cast<u32>(slot)) % loser.buildings.size());
    Building* old = building(from, slot);
    if (!old || old->flags & (building::Selling | building::SoldAtOnce)) return false;
    // Room is checked before the building is taken off the map, so a full pool leaves it standing
    // with its owner.
    if (!winner.present || !winner.hasRoom(poolsGrow == 1)) {
        messages.push_back({kPoolFullMessage, ticks});
        return false;
    }

    const int type = static_cast<int>(old->type);
    // The stored y lies pixelHeight below the top row, so the height is taken off before dividing
    // by 32: pixel 224 with a height of 64 gives row 5.
    const int x = cellOf(old->x), y = (pixelOf(old->y) - templateOf(*old).pixelHeight) / 32;
    removeBuildingFromMap(*old);
    const int created = addBuilding(to, type, x, y, false, true, true);
    if (created < 0) return false;
    Building& taken = winner.buildings[created];
    taken = *old;
    taken.inUse = 1;
    taken.slot = static_cast<u32>(created);
    taken.side = static_cast<u32>(to);
    taken.attackerSide = 0xff;
    taken.attackerSlot = kNoSlot;
    // The selection follows the building. Everything is deselected first, including the flag just
    // copied, and then the new record alone is selected.
    if (old->selected) {
        for (Side& side : sides) {
            for (Unit& unit : liveUnits(side)) unit.selected = false;
            for (Building& building : liveBuildings(side)) building.selected = false;
        }
        taken.selected = true;
    }

    old->deathTimer = 1;
    old->state = UnitState::Dead;
    old->flags |= building::StaysWhenDestroyed | building::Hidden;

    updateStorage();
    const int buildingClass = classOf(taken);
    if ((buildingClass == buildingclass::Refinery || buildingClass == buildingclass::Silo) &&
        loser.storage > 0) {
        // The stored spice goes along, but never more than there is.
        const i64 share = static_cast<i64>(loser.spice) * 2000 / loser.storage;
        // With 3000 spice and a storage of 4000 the share is 1500; with a storage of 1000 it would
        // be 6000 and is cut to 3000. The inner max keeps the upper bound from dropping below 0,
        // which clamp does not allow.
        const int loot = static_cast<int>(std::clamp<i64>(share, 0, std::max(loser.spice, 0)));
        if (loot > 0 && loser.spend(loot)) winner.spiceDrip += loot;
    }

    // The flag came along from the loser's record and says nothing about the winner; it is set
    // again below only if the winner's own list names this slot.
    if (taken.flags & building::Primary) taken.flags &= ~(building::Primary | building::Producing);
    taken.flags &= ~(building::Repairing | building::InfiltratorEntering);
    taken.flags |= building::Captured;
    // Without another of its class it is the winner's primary one.
    if (const int index = buildingclass::primaryIndex(buildingClass);
        index >= 0 && winner.primary[static_cast<u32>(index)] == created)
        taken.flags |= building::Primary;

    for (Unit& unit : liveUnits(loser)) {
        if (kindOf(unit) != kind::Harvester || unit.state != UnitState::UnloadingSpice ||
            (unit.homeSlot & 0xffff) != static_cast<u32>(slot)) {
            continue;
        }
        ++loser.unitsLost;
        ++loser.unitsLostByType[unit.type];
        Unit* harvester = changeUnitOwner(from, to, static_cast<int>(unit.slot), true);
        // homeSlot still holds a slot number of the loser's pool, which would mean a different
        // building in the winner's.
        if (harvester) harvester->homeSlot = static_cast<u32>(created);
    }
    if (taken.state != UnitState::Dead) taken.state = UnitState::Idle;
    return true;
}

void World::updateInfiltrating(Unit& unit) {
    if (moveUnitSimple(unit, false, false)) return;
    const int side = static_cast<int>(unit.side), victim = static_cast<int>(unit.targetSide & 0xff);
    const int targetSlot = static_cast<int>(unit.targetSlot);
    Building* target = targetSlot == kNoSlot ? nullptr : building(victim, targetSlot);
    if (target && !(target->flags & (building::Selling | building::SoldAtOnce))) {
        const auto turnHostile = [&] {
            if (alliance[victim][side] == 2) breakAlliance(victim, side);
        };
        if (kindOf(unit) == kind::Capturer) {
            // Returning here skips the end of the method, so the unit is not used up and tries
            // again at the next call. The message comes only on ticks divisible by 64.
            if (!sides[side].hasRoom(poolsGrow == 1)) { // he waits inside until there is
                if ((ticks & 63) == 0) messages.push_back({kPoolFullMessage, ticks});
                return;
            }
            if (captureBuilding(victim, side, targetSlot)) {
                ++sides[victim].buildingsLost;
                ++sides[side].buildingsKilled;
                ++sides[side].buildingCount;
                turnHostile();
                vessen(side, "CAPTURE", false, 0, 0);
                if (victim != side) vessen(victim, "BUILDINGLOST", false, 0, 0);
            }
        } else {
            ++sides[victim].buildingsLost;
            ++sides[side].buildingsKilled;
            turnHostile();
            destroyBuilding(*target, false);
            vessen(victim, "BUILDINGLOST", false, 0, 0);
        }
    }
    // Also reached when the target is gone or being sold: the unit is used up all the same.
    unit.flags |= unit::Hidden;
    setInfantryAnim(unit, 0);
    ++sides[side].unitsLost;
    ++sides[side].unitsLostByType[unit.type];
    destroyUnit(unit);
}

bool World::deviatedOwnerAlive(const Unit& unit) const {
    return unit.flags & unit::Deviated && unit.rightfulSide < kSides &&
           (hasBuildings[unit.rightfulSide] || hasUnits[unit.rightfulSide]);
}

void World::breakAlliance(int a, int b) {
    alliance[a & 7][b & 7] = alliance[b & 7][a & 7] = 1;
}

} // namespace vyr::game
