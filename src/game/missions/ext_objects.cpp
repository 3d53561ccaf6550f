// Units, buildings and shots that script events make, and what these become.
#include "game/missions/ext_runner.h"

#include <algorithm>

namespace vyr::game {

namespace {

// The place a unit is sent to, by the event's placement number 2 (north-west) to 9 (west).
constexpr int kPlacement[10][2] = {{0, 0}, {0, 0}, {-1, -1}, {0, -1}, {1, -1},
                                   {1, 0}, {1, 1}, {0, 1},   {-1, 1}, {-1, 0}};

// Turns the script's eight directions into the 32 facings of units and turrets: 2 becomes 8. The
// mask wraps other numbers, so 9 gives 4, the same as 1.
int facingOfScript(int direction) {
    return (direction * 4) & 31;
}

// A pixel in the event's cell number `corner`.
PathPoint pixelIn(const Operands& e, int corner, i64 dx, i64 dy) {
    // The sum is made in 64 bits, so a large cell number or offset cannot overflow before wrap
    // brings it back to a coordinate.
    return {wrap(i64{e.x[corner]} * 32 + dx), wrap(i64{e.y[corner]} * 32 + dy)};
}

} // namespace

// ---------------------------------------------------------------- New units and buildings

void ExtEventRunner::spawnUnits(const Operands& e) {
    const int side = e.side & 7, facing = facingOfScript(e.mode), tag = e.value;
    // The cap of 25 limits how many entries of the event's data are read as unit types, whatever
    // count the script gives.
    for (int i = 0; i < std::min(e.count, 25); ++i) {
        const int type = e.data[i];
        if (!isUnitType(type)) continue;
        // Set afresh for each unit, because the search for a free tile moves x and y. Worms skip
        // that search and start on the named cell itself.
        int x = e.x[0] & 255, y = e.y[0] & 255;
        if (world.unitTemplate(type).kind != kind::Worm) world.nearestFreeTile(x, y, 12);
        Unit* u = world.unit(side, world.addUnit(side, type, x, y, x, y, 0, 0));
        if (!u) continue;
        u->facing = u->turretFacing = u->turretWanted = facing;
        u->dropMark = static_cast<u8>(tag);
    }
}

void ExtEventRunner::addUnit(const Operands& e) {
    const int side = e.side & 7, type = e.type, x = e.x[0], y = e.y[0];
    const int placement = e.mode, direction = e.option, tag = e.value;
    const bool canHide = e.count & 1;
    Cell* cell = world.cellAt(x, y);
    const auto fits = [&] {
        if (!cell || !isUnitType(type)) return false;
        const auto& traits = world.unitTemplate(type);
        // A worm may share a cell with a vehicle; other types may not. Infantry is refused only
        // when every infantry bit of the cell is set, so a partly filled cell still takes one
        // more.
        return !((cell->flags & cell::Vehicle) && traits.kind != kind::Worm) &&
               !(traits.isInfantry && (cell->flags & cell::Infantry) == cell::Infantry);
    };
    int slot = -1;
    if (fits()) {
        const u32 owner = cell->flags & cell::Side;
        const bool borrowed = (cell->flags & cell::Building) && owner != static_cast<u32>(side);
        // On another side's building the cell is lent to the new unit's side while addUnit runs.
        // The owner must be put back straight afterwards, whether or not a unit was made; only the
        // side bits are replaced, so other flags set meanwhile stay.
        if (borrowed) cell->flags = (cell->flags & ~cell::Side) | static_cast<u32>(side);
        // Placement 1 sends the unit to a random neighbouring cell and 2 to 9 to a fixed one. With
        // other numbers its destination is its own cell.
        int toX = x, toY = y;
        if (placement == 1) {
            world.getRandomAdjacentTileExt(toX, toY);
        } else if (placement >= 2 && placement <= 9) {
            toX += kPlacement[placement][0];
            toY += kPlacement[placement][1];
        }
        slot = world.addUnit(side, type, x, y, toX & 255, toY & 255, 0, 0);
        if (borrowed) cell->flags = (cell->flags & ~cell::Side) | owner;
        if (Unit* u = world.unit(side, slot)) {
            // The script's direction counts only for placement 0.
            if (placement == 0) u->facing = u->turretFacing = u->turretWanted = facingOfScript(direction);
            if (canHide) u->flags |= unit::CanCloak;
            u->dropMark = static_cast<u8>(tag);
        }
    }
    // Also runs on failure, when the variable receives -1, so the script can tell that no unit was
    // made.
    setVariable(e.wideData(), slot);
}

void ExtEventRunner::addBuilding(const Operands& e) {
    const int side = e.side & 7, type = e.type, x = e.x[0], y = e.y[0];
    const int way = e.mode, direction = e.option, tag = e.value;
    const bool primary = e.count & 1;
    int slot = -1;
    if (isBuildingType(type) && world.onMap(x, y)) {
        // The way combines three choices: 1 and 4 lay concrete, 2 and 5 set complete, and 3 to 5
        // leave out the harvester. Way 4 thus gives concrete and no harvester.
        const bool onConcrete = way == 1 || way == 4, complete = way == 2 || way == 5;
        const bool noHarvester = way >= 3 && way <= 5;
        const int concrete = onConcrete ? concreteFor(side) : -1;
        // Concrete has to be laid before the building takes its cells. It follows the building's
        // own placement mask, and a result of -1 from concreteFor means none is laid.
        if (concrete != -1)
            world.addConcrete(side, concrete, x, y, world.buildingTemplate(type).placementMask);
        slot = world.addBuilding(side, type, x, y, complete, noHarvester, noHarvester);
        if (Building* b = world.building(side, slot)) {
            if (world.classOf(*b) == buildingclass::Turret) b->turretFacing = facingOfScript(direction);
            if (primary) world.setBuildingAsPrimary(side, slot);
            b->mapMark = static_cast<u8>(tag);
        }
    }
    setVariable(e.wideData(), slot);
}

// It was never built, and its fall shakes nothing.
void ExtEventRunner::addRuin(int side, int type, int x, int y) {
    if (!isBuildingType(type) || !world.onMap(x, y)) return;
    // Kept aside because destroying the building may change it; it is put back at the end.
    const i32 shake = world.shakeTicks;
    if (Building* b = world.building(side, world.addBuilding(side, type, x, y, false, true, true))) {
        Side& s = world.sides[side];
        world.destroyBuilding(*b, false);
        // Takes back what adding the building counted, so a ruin does not show up among the
        // buildings the side has made.
        --s.buildingCount;
        --s.buildingsMade[type];
        b->deathTimer = 1;
    }
    world.shakeTicks = shake;
}

void ExtEventRunner::addCrate(const Operands& e) {
    const int x = e.x[0], y = e.y[0], type = e.side, look = e.count, respawns = e.mode;
    // A value of 0 becomes the largest signed number of ticks, in practice a crate without a time
    // limit.
    const u32 ticks = e.value == 0 ? 0x7fffffff : static_cast<u32>(e.value);
    const Cell* cell = world.cellAt(x, y);
    if (cell && !(cell->flags & cell::Crate) && type >= 0 && type < static_cast<int>(CrateType::NoCrate))
        world.placeCrate(x, y, ticks, type, look, respawns);
}

// ---------------------------------------------------------------- What becomes something else

void ExtEventRunner::becomeType(Unit& u, int type) {
    const auto &before = world.templateOf(u), &next = world.unitTemplate(type);
    // The damage taken is kept, not the share of health. At 70 of 100, a type with 200 gives 170;
    // a type with 20 would give -10, which is raised to 1 so that the change does not kill.
    u.health = std::max(1, wrap(i64{next.maxHealth} + u.health - before.maxHealth));
    // Only flags that came with the old template are removed, so those the unit gained in play
    // survive unless the old template had them too.
    u.flags = (u.flags & ~before.flags) | next.flags;
    u.stepSpeed = static_cast<i32>(next.speed);
    u.type = static_cast<u32>(type);
}

void ExtEventRunner::becomeType(Side& s, Building& b, int type) {
    const auto &before = world.templateOf(b), &next = world.buildingTemplate(type);
    b.health = std::max(1, wrap(i64{next.maxHealth} + b.health - before.maxHealth));
    b.flags = (b.flags & ~before.flags) | next.flags;
    b.type = static_cast<u32>(type);
    // Buildings are also counted by group, so the count moves along with the type. The remainder
    // keeps the group inside the array.
    --s.groupCount[before.group % kBuildingTypes];
    ++s.groupCount[next.group % kBuildingTypes];
}

// It counts as what it is now.
void ExtEventRunner::recountType(Side& s, const Unit& u, u32 before) {
    const int was = world.unitTemplate(static_cast<int>(before)).kind, is = world.kindOf(u);
    // Each difference is 1, 0 or -1. The unit must already have its new type, since kindOf gives
    // the new kind and before supplies the old one.
    const int carryalls = (is == kind::Carryall) - (was == kind::Carryall);
    --s.unitsAlive[before];
    ++s.unitsAlive[u.type];
    s.harvesterCount += (is == kind::Harvester) - (was == kind::Harvester);
    // A delivery flyer is left out of carryallCount, but still counts in carryallsAlive below.
    if (!(u.flags & unit::DeliveryFlyer)) s.carryallCount += carryalls;
    s.carryallsAlive += carryalls;
}

void ExtEventRunner::airliftUnit(int side, int x, int y, bool ownDestination, int slot) {
    Unit* u = world.unit(side, slot);
    // Who flies himself would only keep a carryall from the others.
    if (!u || u->state == UnitState::AwaitingAirlift || kind::holdsNoCell(world.kindOf(*u))) return;
    if (ownDestination) {
        x = u->destX;
        y = u->destY;
    }
    if (!world.onMap(x, y) || (x == u->cellX && y == u->cellY)) return;
    Side& s = world.sides[static_cast<u32>(side)];
    // The queue place is found before anything on the unit changes, so a full queue leaves its
    // destination and movement alone.
    const int entry = world.pickupQueuePos(s, *u);
    if (entry == -1) return;
    u->destX = x;
    u->destY = y;
    // A unit between two cells has claimed the next one. The claim is released and the unit set
    // back to the centre of its present cell with no steps left, otherwise the cell would stay
    // taken after the unit is lifted away.
    if (u->flags & unit::HoldsNextCell) {
        world.leaveCell(*u, u->nextCellX, u->nextCellY, u->nextSpot);
        u->flags &= ~unit::HoldsNextCell;
        u->nextCellX = u->cellX;
        u->nextCellY = u->cellY;
        u->x = cellCentre(u->cellX);
        u->y = cellCentre(u->cellY);
        u->halfSteps = u->stepsLeft = 0;
    }
    // The unit starts waiting only if the queue accepted it.
    if (world.addToPickupQueue(s, *u, entry, 100)) world.unitAdjustState(*u, UnitState::AwaitingAirlift);
}

// ---------------------------------------------------------------- Fire

// The point that an event names in one of its cells: moved by X2, Y2 pixels, scattered by up to X3, Y3.
PathPoint ExtEventRunner::aimedAt(const Operands& e, int corner) {
    PathPoint at = pixelIn(e, corner, e.x[2], e.y[2]);
    randomSpread(at.x, at.y, e.x[3], e.y[3], e.mode != 0);
    return at;
}

void ExtEventRunner::randomSpread(int& x, int& y, int spreadX, int spreadY, bool polar) {
    const auto offset = [this](int spread) {
        const i64 r = world.draw();
        // With a spread of 10 the draw is reduced to 0 to 20 and shifted to -10 to 10: a draw of
        // 25 gives 4 - 10 = -6. The 64-bit spread keeps the doubling from overflowing.
        return static_cast<int>(r % (2 * i64{spread} + 1) - spread);
    };
    if (!polar) {
        if (spreadX != 0) x += offset(spreadX);
        if (spreadY != 0) y += offset(spreadY);
        return;
    }
    // One of 32 directions is shared by both axes, while each axis draws its own distance. A
    // spread of 0 is skipped, as it would divide by zero in the remainder.
    const int direction = world.draw() & 31;
    if (spreadX != 0) x += sinTableFlat(direction * 512 + world.draw() % spreadX) / 2048;
    if (spreadY != 0) y += cosTableFlat(direction * 512 + world.draw() % spreadY) / 2048;
}

void ExtEventRunner::strike(const Operands& e) {
    const int side = e.side & 7, weapon = e.type;
    // The point is drawn before the weapon is checked, so an unknown weapon still uses up the
    // random numbers.
    const PathPoint at = aimedAt(e, 0);
    if (!isWeapon(weapon) || !world.onMap(at.x >> 5, at.y >> 5)) return;
    world.damageTiles(at.x, at.y, 0, weapon, side, kNoSlot, false);
    const int explosion = world.weaponTemplate(weapon).hitExplosion;
    // With option 0 the strike does its damage without explosion or sound.
    if (e.option == 0 || explosion == -1) return;
    world.addExplosion(side, explosion, at.x, at.y);
    if (explosion < world.explosionCount())
        world.playSound(world.explosionTemplate(explosion).sound, e.x[0], e.y[0]);
}

void ExtEventRunner::addExplosion(const Operands& e) {
    const int side = e.side & 7, type = e.type, tag = e.value;
    const PathPoint at = aimedAt(e, 0);
    const bool known = type >= 0 && type < world.explosionCount();
    const int slot = known ? world.addExplosion(side, type, at.x, at.y) : -1;
    // The variable gets -1 if the type is unknown. The sound further down needs only a known type,
    // not a slot.
    setVariable(e.data[1], slot);
    if (slot >= 0) world.sides[side].explosions[slot].scriptTag = static_cast<u8>(tag);
    if (e.option != 0 && known) world.playSound(world.explosionTemplate(type).sound, e.x[0], e.y[0]);
}

void ExtEventRunner::fireAtPoint(const Operands& e) {
    if (!isWeapon(e.type)) return setVariable(e.data[1], -1);
    const PathPoint from = pixelIn(e, 0, 16, 16), to = aimedAt(e, 1);
    fire(e, e.type, from, to, kNoSlot, -1, e.data[1]);
}

void ExtEventRunner::fireAtObject(const Operands& e) {
    const int weapon = e.count;
    // The target's slot comes from a script variable, whose number is the low byte of mode.
    int targetSide = e.type & 7, targetSlot = script.variables[static_cast<u8>(e.mode)].value;
    if (!isWeapon(weapon) || targetSlot < 0 || targetSlot > kNoSlot) return setVariable(e.wideData(), -1);
    const PathPoint from = pixelIn(e, 0, e.x[1], e.y[1]);
    PathPoint to;
    if (const Building* building = world.building(targetSide, targetSlot)) {
        world.closestBuildingTile(from.x / 32, from.y / 32, *building, to.x, to.y);
        // Turns the nearest tile of the building into the pixel at its centre, tile 5 giving 176.
        // The shot then carries no target slot or side: it is aimed at a point, whereas a shot at
        // a unit keeps both.
        to = {to.x * 32 + 16, to.y * 32 + 16};
        targetSlot = kNoSlot;
        targetSide = -1;
    } else if (const Unit* unit = world.unit(targetSide, targetSlot)) {
        to = {pixelOf(unit->x), pixelOf(unit->y)};
    }
    fire(e, weapon, from, to, targetSlot, targetSide, e.wideData());
}

void ExtEventRunner::fire(const Operands& e, int weapon, PathPoint from, PathPoint to, int targetSlot,
                          int targetSide, int resultVariable) {
    const int side = e.side & 7, tag = e.value;
    const int slot =
        world.addBullet(side, weapon, 0, kNoSlot, from.x, from.y, to.x, to.y, targetSlot, targetSide);
    // The result is stored before the slot is tested, so the script also learns of a failure. The
    // tag is written only to a shot that exists, while the sound depends on option alone.
    setVariable(resultVariable, slot);
    if (slot >= 0) world.sides[side].bullets[slot].scriptTag = static_cast<u8>(tag);
    if (e.option != 0) world.playSound(world.weaponTemplate(weapon).sound, from.x / 32, from.y / 32);
}

} // namespace vyr::game
