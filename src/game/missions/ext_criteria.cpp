// What a filter's criteria ask of units, buildings and cells.
#include "game/missions/ext_runner.h"

#include <algorithm>

namespace vyr::game {

namespace {

// Works in 64 bits so that the product by 100 fits, and rounds down: 50 of 80 gives 62. A maximum
// of 0 gives 0 instead of a division by 0.
i64 percent(i64 health, i64 most) {
    return most == 0 ? 0 : health * 100 / most;
}

} // namespace

// Answers the categories that units have to themselves and passes the rest to commonCategory, with
// the tracked side and slot in the place of the attacker. Numbers above 40 hold for every unit,
// while those that neither method lists, such as 8 and 14, hold for none.
bool ExtEventRunner::unitCategory(const Unit& u, int side, int category) const {
    const auto& traits = world.templateOf(u);
    const bool infantry = traits.isInfantry != 0;
    const bool civil = kind::holdsNoCell(traits.kind);
    // This is null for a unit outside the map, and the two shroud categories then fail.
    const Cell* cell = world.cellAt(cellOf(u.x), cellOf(u.y));
    switch (category) {
    case 0: return infantry;
    case 1: return !infantry && !civil;
    case 2: return !infantry && !civil && traits.crushes == 0;
    case 3: return !infantry && !civil && traits.crushes != 0;
    case 4: return civil;
    case 5: return traits.primaryWeapon != -1;
    case 6: return traits.secondaryWeapon != -1;
    case 7: return traits.turretArt != -1;
    case 13: return chosen(u);
    case 15: return u.stepsLeft == 0;
    // The low four bits of the shroud byte are tested here, so a cell can pass although its upper
    // bits are set.
    case 16: return cell && (cell->shroudByte & 15) == 0;
    case 17: return cell && (cell->shroudByte & 15) != 1;
    case 18: return u.prone != 0;
    case 33: return (u.flags & unit::Deviated) && u.rightfulSide == world.playerSide();
    case 34:
    case 35:
    // The three categories stand for relations 0 to 2, so 35 asks for relation 1. The relation is
    // the one that the current side has to the rightful one.
    case 36: return (u.flags & unit::Deviated) && relationIs(side, u.rightfulSide, category - 34);
    case 37:
    case 38:
    case 39:
    case 40: return u.passLevel == category - 37;
    case 20:
    case 21:
        // Civil units fail here whatever their target slot holds. The others leave the switch, and
        // commonCategory looks at what the slot refers to.
        if (civil) return false;
        break;
    default: break;
    }
    if (category > 40) return true;
    return commonCategory(side, category, static_cast<int>(u.targetSide), static_cast<int>(u.targetSlot),
                          u.trackedSide, static_cast<int>(u.trackedSlot));
}

bool ExtEventRunner::buildingCategory(const Building& b, int side, int category) const {
    const auto& traits = world.templateOf(b);
    switch (category) {
    case 0: return traits.power > 0;
    case 1: return traits.power < 0;
    case 2: return traits.weaponsNeedPower != 0;
    case 3: return traits.shakes != 0;
    // These categories hold for every building; for units most of their numbers ask about state or
    // shroud.
    case 4:
    case 15:
    case 16:
    case 17:
    case 18: return true;
    case 5: return traits.primaryWeapon != -1;
    case 6: return traits.secondaryWeapon != -1;
    case 7: return traits.art != -1;
    case 8: return world.canSideUpgradeGroup(side, traits.group);
    case 13: return chosen(b);
    default: break;
    }
    // The categories shared with units end at 32, so the ones above, which ask something of units,
    // hold for every building.
    if (category > 32) return true;
    return commonCategory(side, category, b.targetSide, b.targetSlot, b.attackerSide,
                          static_cast<int>(b.attackerSlot));
}

// Looks the relation up from the point of view of side, as the table is indexed by it first. A
// side has no relation to itself, so that case fails for each relation. The other side is checked
// against 0 to 7 before it is an index, but side is not: callers must pass a valid one.
bool ExtEventRunner::relationIs(int side, int other, int relation) const {
    return other >= 0 && other <= 7 && other != side &&
           world.alliance[static_cast<u32>(side)][static_cast<u32>(other)] == relation;
}

// The categories that units and buildings share: whose they are, whom they aim at, who hit them last.
bool ExtEventRunner::commonCategory(int side, int category, int targetSide, int targetSlot, int attackerSide,
                                    int attackerSlot) const {
    // The side that goes with a target or an attacker means something only while the slot is not
    // kNoSlot, so each test that uses such a side asks for the slot first.
    const int player = world.playerSide();
    const bool target = targetSlot != kNoSlot;
    const bool attacker = attackerSlot != kNoSlot;
    switch (category) {
    case 9: return side == player;
    case 10:
    case 11:
    // Relations 0 to 2 of the owner to the player. The player's own objects fail all three, as
    // relationIs refuses equal sides; category 9 is the one for them.
    case 12: return relationIs(side, player, category - 10);
    case 19: return target;
    case 20:
    case 21:
        return target &&
               slotKind(targetSide, targetSlot) == (category == 20 ? SlotKind::Unit : SlotKind::Building);
    case 22: return target && targetSide == player;
    case 23:
    case 24:
    case 25: return target && relationIs(side, targetSide, category - 23);
    case 26: return attacker;
    case 27:
    case 28:
        return attacker &&
               slotKind(attackerSide, attackerSlot) == (category == 27 ? SlotKind::Unit : SlotKind::Building);
    case 29: return attacker && attackerSide == player;
    case 30:
    case 31:
    case 32: return attacker && relationIs(side, attackerSide, category - 30);
    default: return false;
    }
}

// Compares one property of the object in a slot, be it unit or building. The point px, py is where
// the asking object stands, in pixels, and matters for the distance of kind 6 alone.
bool ExtEventRunner::objectCheck(int side, int slot, int kind, int px, int py, bool atLeast,
                                 int value) const {
    const SlotKind found = slotKind(side, slot);
    // A target or attacker may be gone while its slot is still remembered. That answers false
    // here, which the callers turn into true for a negated criterion.
    if (found == SlotKind::Free || kind < 0 || kind > 6) return false;
    const auto weapons = [&](const auto& t) {
        // A weapon of -1 means none and is left out before the comparison, or else it would match
        // a value of -1. One fitting weapon of the two is enough.
        return (t.primaryWeapon != -1 && compared(t.primaryWeapon, value, atLeast)) ||
               (t.secondaryWeapon != -1 && compared(t.secondaryWeapon, value, atLeast));
    };
    const auto distance = [&](i64 dx, i64 dy) {
        // Compares squares, which spares the root and keeps the test in whole numbers: 30 across
        // and 40 down make 2500, exactly a distance of 50. It is done in 64 bits, as the square of
        // a large value does not fit in 32.
        const i64 limit = i64{value} * value;
        return atLeast ? dx * dx + dy * dy >= limit : dx * dx + dy * dy == limit;
    };
    if (found == SlotKind::Unit) {
        const Unit& u = *std::as_const(world).unit(side, slot);
        const auto& traits = world.templateOf(u);
        switch (kind) {
        case 0: return compared(u.type, value, atLeast);
        case 1: return compared(traits.group, value, atLeast);
        case 2: return unitCategory(u, side, value);
        case 3: return compared(u.dropMark, value, atLeast);
        case 4: return compared(traits.armour, value, atLeast);
        case 5: return weapons(traits);
        default: return distance(pixelOf(u.x) - px, pixelOf(u.y) - py);
        }
    }
    const Building& b = *std::as_const(world).building(side, slot);
    const auto& traits = world.templateOf(b);
    switch (kind) {
    case 0: return compared(b.type, value, atLeast);
    case 1: return compared(traits.group, value, atLeast);
    case 2: return buildingCategory(b, side, value);
    case 3: return compared(b.mapMark, value, atLeast);
    case 4: return compared(traits.armour, value, atLeast);
    case 5: return weapons(traits);
    // Measures to the middle of the building's top left cell. Its y lies below the picture, so the
    // height is taken off first: a building at 320, 256 that is 64 high counts as standing at 336,
    // 208.
    default: return distance(pixelOf(b.x) - px + 16, pixelOf(b.y) - py - traits.pixelHeight + 16);
    }
}

bool ExtEventRunner::tileCheck(int x, int y, int kind, bool atLeast, int value) const {
    const Cell* cell = world.cellAt(x, y);
    if (!cell) return false;
    const u32 flags = cell->flags;
    switch (kind) {
    case 0: return compared(x, value, atLeast);
    case 1: return compared(y, value, atLeast);
    // The mask keeps the shift within the 32 bits of the flags, where a larger one would be
    // undefined; 33 asks for bit 1.
    case 2: return (flags >> (value & 31) & 1) != 0;
    case 3: return compared(flags >> cell::TerrainShift, value, atLeast);
    case 4: return compared((flags & cell::Spice) >> cell::SpiceShift, value, atLeast);
    case 5: return compared((flags & cell::ConcreteSide) >> cell::ConcreteSideShift, value, atLeast);
    case 6: return compared(flags & cell::Side, value, atLeast);
    case 7: return compared((flags & cell::InfantrySide) >> cell::InfantrySideShift, value, atLeast);
    default: break;
    }
    int side = 0, slot = 0;
    if (kind >= 8 && kind <= 12) {
        if (!(flags & cell::Units) || !world.getUnitOnTile(x * 32, y * 32, side, slot, false)) return false;
        // The lookup before gives the side to start from. Its slot is dropped, so that the walk
        // does not begin at the unit just found.
        slot = kNoSlot;
        while (const Unit* u = world.getNextUnitOnTile(x, y, side, slot)) {
            const bool fits = kind == 8    ? compared(u->type, value, atLeast)
                              : kind == 9  ? compared(world.templateOf(*u).group, value, atLeast)
                              : kind == 10 ? compared(u->dropMark, value, atLeast)
                              : kind == 11 ? (u->flags >> (value & 31) & 1) != 0
                                           : compared(static_cast<u32>(u->state), value, atLeast);
            // One fitting unit is enough for the cell. Negated by the caller, the question becomes
            // whether no unit here fits, which is also true of an empty cell.
            if (fits) return true;
        }
        return false;
    }
    // The flag is tested before the building is looked up, so a cell without it answers false.
    // Kinds that are not listed end here too.
    if (kind < 13 || kind > 18 || !(flags & cell::Building)) return false;
    const Building* b = world.buildingAt(x, y, side, slot);
    if (!b) return false;
    switch (kind) {
    case 13: return compared(b->type, value, atLeast);
    case 14: return compared(world.templateOf(*b).group, value, atLeast);
    case 15: return compared(b->mapMark, value, atLeast);
    case 16: return (b->flags >> (value & 31) & 1) != 0;
    case 17: return compared(static_cast<u32>(b->state), value, atLeast);
    // Numbers the cells of a building in rows of four from its top left one: one to the right and
    // two down is 1 + 4 * 2 = 9.
    default: return compared((x - b->cellX) + 4 * (y - b->cellY), value, atLeast);
    }
}

// Decides one criterion of a unit. Negation is applied inside is and yes, after the comparison, so
// the conditions put in front of them with && are not negated: a unit without a target fails both
// a criterion about its target and the opposite of it.
bool ExtEventRunner::unitCriteria(Unit& u, int side, int kind, bool negate, bool atLeast, int value) {
    const auto& traits = world.templateOf(u);
    const int cx = cellOf(u.x);
    const int cy = cellOf(u.y);
    const i64 health = static_cast<i32>(traits.maxHealth);
    const auto is = [&](i64 measured) { return compared(measured, value, atLeast) != negate; };
    const auto yes = [&](bool result) { return result != negate; };
    // A position outside the map fails even when negated, because onMap stands outside yes.
    const auto onCell = [&](int x, int y, int check) {
        return world.onMap(x, y) && yes(tileCheck(x, y, check, atLeast, value));
    };
    // Units of a kind that holds no cell count as having no target, whatever their slot contains.
    const bool target = u.targetSlot != kNoSlot && !kind::holdsNoCell(traits.kind);
    const bool attacker = u.trackedSlot != kNoSlot;
    // A unit whose destination is its own cell is at rest. The criteria about destinations, 32 to
    // 36, then fail, negated or not.
    const bool travels = cx != u.destX || cy != u.destY;
    const auto object = [&](bool has, u32 objectSide, u32 slot, int check) {
        return has && yes(objectCheck(static_cast<int>(objectSide), static_cast<int>(slot), check,
                                      pixelOf(u.x), pixelOf(u.y), atLeast, value));
    };
    // These tables turn runs of criteria into the kinds of tileCheck and objectCheck. The numbers
    // leave gaps, so subtracting is not enough: 27 asks for tile kind 18 and skips 17. Target and
    // attacker differ in one place, 4 for armour against 5 for weapons.
    constexpr std::array<int, 7> kCellCheck{2, 3, 13, 14, 15, 16, 18};
    constexpr std::array<int, 6> kTargetCheck{0, 1, 2, 3, 4, 6};
    constexpr std::array<int, 6> kAttackerCheck{0, 1, 2, 3, 5, 6};
    if (kind >= 21 && kind <= 27) return onCell(cx, cy, kCellCheck[static_cast<u32>(kind - 21)]);
    if (kind >= 38 && kind <= 43)
        return object(target, u.targetSide, u.targetSlot, kTargetCheck[static_cast<u32>(kind - 38)]);
    if (kind >= 46 && kind <= 51)
        return object(attacker, u.trackedSide, u.trackedSlot, kAttackerCheck[static_cast<u32>(kind - 46)]);
    switch (kind) {
    case 1: return is(u.type);
    case 2: return is(traits.group);
    case 3: return is(traits.kind);
    case 4: return yes(unitCategory(u, side, value));
    case 5: return is(u.dropMark);
    case 6: return yes((traits.houseMask >> (value & 7) & 1) != 0);
    case 7: return is(traits.armour);
    case 8: return is(traits.speedClass);
    case 9: return is(traits.primaryWeapon);
    case 10: return is(traits.secondaryWeapon);
    case 11: return is(traits.sight);
    case 12: return is(static_cast<i32>(world.weaponRange(traits.primaryWeapon)));
    // Drops the low twelve bits, so the script compares whole units of 4096: a speed of 10240
    // measures 2.
    case 13: return is(static_cast<i32>(traits.speed) >> 12);
    case 14: return is(traits.reloadDelay);
    case 15: return is(health / 100);
    case 16: return is(u.health / 100);
    case 17: return is(percent(u.health, health));
    case 18: return yes((u.flags >> (value & 31) & 1) != 0);
    case 19: return is(static_cast<u32>(u.state));
    case 20: return is(u.group);
    case 28: return is(u.nextCellX);
    case 29: return is(u.nextCellY);
    case 30:
    // Gives tile kinds 2 and 3, a flag bit and the terrain, for the cell that the unit enters
    // next.
    case 31: return onCell(u.nextCellX, u.nextCellY, kind - 28);
    case 32: return travels && is(u.destX);
    case 33: return travels && is(u.destY);
    case 34:
    // Unlike onCell this has no test for the map: tileCheck answers false for a destination
    // outside it, and negation makes that true.
    case 35: return travels && yes(tileCheck(u.destX, u.destY, kind - 32, atLeast, value));
    case 36: {
        // The distance runs to the middle of the destination cell, so column 10 lies at pixel 336.
        // Like objectCheck it compares squares.
        const i64 dx = u.destX * 32 + 16 - pixelOf(u.x);
        const i64 dy = u.destY * 32 + 16 - pixelOf(u.y);
        const i64 limit = i64{value} * value;
        return travels && yes(atLeast ? dx * dx + dy * dy >= limit : dx * dx + dy * dy == limit);
    }
    case 37: return target && is(u.targetSide);
    // Reads the slot as a signed 16-bit number, so 0xFFFF equals -1. It does not ask for a target
    // first, and atLeast has no effect: the numbers have to be equal.
    case 44: return yes(value == static_cast<i16>(u.targetSlot));
    case 45: return attacker && is(u.trackedSide);
    case 52: return yes(value == static_cast<i16>(u.trackedSlot));
    case 53: return is(u.facing);
    case 54: return is(u.turretFacing);
    case 55: return is(u.animFrame);
    case 56: return is(u.cloakCounter);
    case 57: return is(u.sinceHit);
    case 58: return is(u.sinceFired);
    case 59: return is(u.stillTicks);
    case 60: return is(u.rightfulSide);
    case 61: return is(u.deviateLeft);
    case 62: return is(u.deathTicks);
    case 63: return is(u.reload);
    // Unlisted kinds, 0 among them, hold for each unit unless negated.
    default: return yes(true);
    }
}

// The counterpart of unitCriteria for buildings, with the same handling of negation but a
// numbering of its own: a kind above 20 seldom means the same in both.
bool ExtEventRunner::buildingCriteria(Building& b, int side, int kind, bool negate, bool atLeast, int value) {
    const auto& traits = world.templateOf(b);
    const i64 health = static_cast<i32>(traits.maxHealth);
    const auto is = [&](i64 measured) { return compared(measured, value, atLeast) != negate; };
    const auto yes = [&](bool result) { return result != negate; };
    const bool target = b.targetSlot != kNoSlot;
    const bool attacker = b.attackerSlot != kNoSlot;
    const auto object = [&](bool has, int objectSide, int slot, int check) {
        // Distances start from the middle of the top left cell, the same point to which
        // objectCheck measures when a building is the target.
        return has && yes(objectCheck(objectSide, slot, check, pixelOf(b.x) + 16,
                                      pixelOf(b.y) - traits.pixelHeight + 16, atLeast, value));
    };
    constexpr std::array<int, 6> kTargetCheck{0, 1, 2, 3, 4, 6};
    // The second and third entries are swapped against the table for units: kind 38 asks for the
    // category and 39 for the group.
    constexpr std::array<int, 6> kAttackerCheck{0, 2, 1, 3, 5, 6};
    if (kind >= 29 && kind <= 34)
        return object(target, b.targetSide, b.targetSlot, kTargetCheck[static_cast<u32>(kind - 29)]);
    if (kind >= 37 && kind <= 42)
        return object(attacker, b.attackerSide, static_cast<int>(b.attackerSlot),
                      kAttackerCheck[static_cast<u32>(kind - 37)]);
    switch (kind) {
    case 0: return yes(true);
    case 1: return is(b.type);
    case 2: return is(traits.group);
    case 3: return is(traits.buildingClass);
    case 4: return yes(buildingCategory(b, side, value));
    case 5: return is(b.mapMark);
    case 6: return yes((traits.houseMask >> (value & 7) & 1) != 0);
    case 7: return is(traits.armour);
    case 8: return is(traits.primaryWeapon);
    case 9: return is(traits.secondaryWeapon);
    case 10: return is(traits.sight);
    case 11: return is(std::max(0, traits.power));
    // Power is one signed number, split here into output and use. A power of -30 measures 0 for
    // kind 11 and 30 for this one. It is widened before the sign changes, as the lowest 32-bit
    // number has no positive counterpart.
    case 12: return is(std::max<i64>(0, -i64{traits.power}));
    case 13: return is(static_cast<i32>(world.weaponRange(traits.primaryWeapon)));
    case 14: return is(traits.reloadDelay);
    case 15: return is(health / 100);
    case 16: return is(b.health / 100);
    case 17: return is(percent(b.health, health));
    case 18: return yes((b.flags >> (value & 31) & 1) != 0);
    case 19: return is(static_cast<u32>(b.state));
    case 20:
        // The level belongs to the side and is kept by group, so all its buildings of a group
        // measure the same. Groups beyond the table measure 0.
        return is(traits.group < kBuildingTypes
                      ? world.sides[static_cast<u32>(side)].upgradeLevel[traits.group]
                      : 0);
    case 21:
    case 22:
    case 23: {
        int needed = 0, present = 0;
        // Fills in needed and present for the building's place on the map, whose top row is found
        // by taking the height off y and dividing by 32. With 3 of 4 present kind 23 measures 75,
        // and with none needed 0.
        world.buildingConcreteCount(static_cast<int>(b.type), cellOf(b.x),
                                    (pixelOf(b.y) - traits.pixelHeight) >> 5, needed, present);
        return is(kind == 21 ? needed : kind == 22 ? present : percent(present, needed));
    }
    case 24:
    case 25:
    case 26:
    case 27:
    // No building meets these kinds, so they hold when negated.
    case 50: return yes(false);
    case 28: return target && is(b.targetSide);
    case 35: return yes(value == static_cast<i16>(b.targetSlot));
    case 36: return attacker && is(b.attackerSide);
    case 43: return yes(value == static_cast<i16>(b.attackerSlot));
    case 44: return is(b.turretFacing);
    case 46: return is(b.sellCountdown);
    case 47: return is(b.animTick);
    case 48: return is(b.scriptByte);
    case 49: return is(b.sinceHit);
    case 51: return is(b.deathTimer);
    case 52: return is(b.templ7);
    case 53: return is(b.templ6);
    // An unlisted kind measures 0 here and is compared with the value, whereas for units it simply
    // holds.
    default: return is(0);
    }
}

// The position must lie on the map, since the cell is used without a test for null.
bool ExtEventRunner::tileCriteria(int x, int y, int kind, bool negate, bool atLeast, int value) {
    const Cell& cell = *world.cellAt(x, y);
    const int shroud = cell.shroudByte & 15;
    const auto is = [&](i64 measured) { return compared(measured, value, atLeast) != negate; };
    switch (kind) {
    case 0: return !negate;
    case 1: return is(cell.tile);
    // Splits the tile number into column and row of a sheet that is 20 tiles wide: tile 47 is
    // column 7 of row 2.
    case 2: return is(cell.tile % 20);
    case 3: return is(cell.tile / 20);
    case 4: {
        const std::size_t index = world.cellIndex(x, y);
        // Where no initial tile is on record, the present one stands in for it, so the cell counts
        // as unchanged.
        const u16 initial = index < script.initialTiles.size() ? script.initialTiles[index] : cell.tile;
        const std::array<bool, 9> answers{false,
                                          shroud == 1,
                                          shroud != 0,
                                          shroud != 1,
                                          shroud == 0,
                                          cell.tile != initial,
                                          (cell.flags & cell::Infantry) != 0,
                                          (cell.flags & cell::Units) != 0,
                                          (cell.flags & cell::Occupied) != 0};
        // The value picks one of the answers. Numbers outside 0 to 8 count as false, like answer
        // 0, and therefore hold when negated.
        return (value >= 0 && value < 9 && answers[static_cast<u32>(value)]) != negate;
    }
    case 5: return is(cell.mark);
    case 6: return is(cell.shroudByte);
    // The remaining kinds are those of tileCheck moved up by 7, so 7 compares x and 25 the place
    // within a building. What tileCheck does not know is false before negation.
    default: return tileCheck(x, y, kind - 7, atLeast, value) != negate;
    }
}

} // namespace vyr::game
