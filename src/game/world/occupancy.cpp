// Who stands where, who may go where, how fast units step and how they turn.
#include "game/world/world.h"

#include <algorithm>
#include <cstdlib>

namespace vyr::game {

namespace {

// First and last frame of each infantry animation.
constexpr struct {
    // Both ends are inclusive. Rows are picked with animState & 15, so the table must keep all 16
    // of them.
    int first, last;
} kInfAnim[16] = {{0, 0},  {1, 6},   {7, 11},  {12, 12}, {13, 13}, {14, 16}, {17, 21}, {12, 12},
                  {7, 11}, {22, 33}, {22, 29}, {22, 29}, {22, 29}, {22, 29}, {22, 29}, {22, 29}};

bool standsOnCells(int kind) {
    return !kind::isAircraft(kind) && kind != kind::Worm;
}

// A frame already inside the new state's range is kept, so states that share frames flow into each
// other. Frame 3 carried into state 2 (7 to 11) becomes 7.
void clampFrame(Unit& u) {
    const auto& range = kInfAnim[u.animState & 15];
    if (u.animFrame < range.first || u.animFrame > range.last) u.animFrame = range.first;
}

bool firesAtTarget(const Unit& u) {
    return (u.animState == 2 || u.animState == 6) && u.targetSlot != kNoSlot;
}

// One step toward the wanted facing, the shorter way.
int turned(int facing, int wanted) {
    // Facings run from 0 to 31 in a circle. From 30 to 2 the gap is 28, so the step goes up to 31
    // and on through 0; from 5 to 2 it goes down to 4. Equal facings would still step, so callers
    // test for that first.
    const bool up = (wanted < facing) != (std::abs(wanted - facing) < 16);
    return (facing + (up ? 1 : -1)) & 31;
}

// A unit between two cells counts on both, but on the next one only while HoldsNextCell is set.
bool onCell(const Unit& u, int x, int y) {
    return (u.cellX == x && u.cellY == y) ||
           ((u.flags & unit::HoldsNextCell) && u.nextCellX == x && u.nextCellY == y);
}

} // namespace

int World::infantryAnimStart(int animState) {
    return kInfAnim[animState & 15].first;
}

void World::setInfantryState(Unit& u, int animState) {
    u.animState = animState;
    clampFrame(u);
}

// Walks a straight line of cells from the first point to the second. The starting cell itself is
// not tested, and units in the way don't matter, only ground and buildings. With both points equal
// there are no steps, hence no division, and the answer is true.
bool World::openGround(int x0, int y0, int x1, int y1, const Unit& u) const {
    const u32 passable = templateOf(u).isInfantry ? cell::InfantryPasses : cell::VehiclesPass;
    const auto open = [&](int x, int y) {
        const Cell* cell = cellAt(x, y);
        return cell && (cell->flags & passable) && !(cell->flags & cell::Building);
    };
    const int steps = std::max(std::abs(x1 - x0), std::abs(y1 - y0));
    int x = x0, y = y0;
    for (int i = 1; i <= steps; ++i) {
        // Division cuts toward the start: (0,0) to (3,1) visits (1,0), (2,0), (3,1), while the way
        // back visits (2,1), (1,1), (0,0). The two directions can therefore give different
        // answers.
        const int nextX = x0 + (x1 - x0) * i / steps, nextY = y0 + (y1 - y0) * i / steps;
        // On a diagonal step one of the two cells beside the corner must be open too, or the unit
        // would squeeze between two blocked cells. On a straight step one of them is the next cell
        // itself, so the test adds nothing.
        if (!open(nextX, nextY) || (!open(x, nextY) && !open(nextX, y))) return false;
        x = nextX;
        y = nextY;
    }
    return true;
}

// Returns true while there was still turning to do, even on the call that reaches the facing;
// rotateFlyerBody answers the other way round. A bodyTurnDelay of 2 means one step, then two calls
// of waiting.
bool World::rotateBody(Unit& u, int facing) {
    if (u.facing == facing) return false;
    const auto& traits = templateOf(u);
    // Turning breaks off the running animation, except for states above 13 and for a soldier
    // firing at a target.
    if (traits.isInfantry && u.animState <= 13 && !firesAtTarget(u)) setInfantryState(u, u.prone ? 4 : 0);
    if (u.bodyTurnWait != 0) {
        --u.bodyTurnWait;
    } else {
        u.facing = turned(u.facing, facing);
        u.bodyTurnWait = traits.bodyTurnDelay;
    }
    return true;
}

static void stepTurret(World& world, Unit& u) {
    // A locked turret copies the body at once, without any delay, and its wanted facing is left
    // alone.
    if (u.flags & unit::TurretLocked) {
        u.turretFacing = u.facing;
    } else if (u.turretFacing != u.turretWanted) {
        if (u.turretTurnWait != 0) {
            --u.turretTurnWait;
        } else {
            u.turretFacing = turned(u.turretFacing, u.turretWanted);
            u.turretTurnWait = world.templateOf(u).turretTurnDelay;
        }
    }
}

void World::rotateTurret(Unit& u, int facing) {
    if (!(u.flags & unit::TurretLocked)) u.turretWanted = facing;
    stepTurret(*this, u);
}

// Returns true only when the facing was already right on entry, so the call that makes the last
// step still returns false. An exact half turn always goes down, whereas turned() picks its
// direction by which number is larger.
bool World::rotateFlyerBody(Unit& u, int facing) {
    if (u.facing == facing) return true;
    if (u.bodyTurnWait != 0) {
        --u.bodyTurnWait;
        return false;
    }
    u.bodyTurnWait = templateOf(u).bodyTurnDelay;
    const int clockwise = (facing - u.facing) & 31;
    u.facing = (u.facing + (clockwise < 32 - clockwise ? 1 : -1)) & 31;
    return false;
}

// A new heading is drawn only once the last one is reached. A draw above 30 leaves the turret
// resting until a later call.
void World::idleTurretWander(Unit& u) {
    if (!templateOf(u).hasTurret) return;
    if (u.turretFacing == u.turretWanted)
        if (const int r = draw(); r <= 30) u.turretWanted = r;
    stepTurret(*this, u);
}

// Gives the speed on the unit's current cell together with the factor used. Concrete goes before
// the terrain table and counts even without one; off the map the factor stays 1.
std::pair<int, double> World::getSpeed(const Unit& u) const {
    const auto& traits = templateOf(u);
    double factor = 1.0;
    if (const Cell* cell = cellAt(u.cellX, u.cellY)) {
        if (cell->flags & cell::Concrete)
            factor = 1.1;
        else if (rules.terrainSpeeds)
            factor = static_cast<double>(rules.terrainSpeeds->factors[cell->flags >> cell::TerrainShift]
                                                                     [std::min<int>(traits.speedClass, 3)]);
    }
    return {toInt(traits.speed * factor), factor};
}

std::pair<int, double> World::stepSpeed(const Unit& u) const {
    const auto& traits = templateOf(u);
    auto [speed, factor] = getSpeed(u);
    // Soldiers leave here, so damage never slows them. State 5 is the prone form of state 1 and
    // moves at half speed.
    if (traits.isInfantry) {
        return {u.animState == 5 ? speed >> 1 : speed, factor};
    }
    // A badly damaged vehicle is a little faster than a damaged one; players know it so.
    const i64 health = u.health;
    // The lower limit must be tested first, since health under a third is also under a half. With
    // maxHealth 300, 99 gives 0.85, 100 to 149 give 0.66, and 150 keeps full speed. The factor
    // returned is then the one for damage, while the speed includes the ground's as well.
    if (3 * health < traits.maxHealth)
        factor = static_cast<double>(0.85f);
    else if (2 * health < traits.maxHealth)
        factor = static_cast<double>(0.66f);
    else
        return {speed, factor};
    return {toInt(speed * factor), factor};
}

// Decides whether a unit may enter a cell, with a mode that says which occupants it may ignore.
// Empty cells are settled early by ground alone, and that shortcut must agree with what the switch
// on mode would say. The exceptions for own vehicles and for targets come before that switch and
// hold in every mode.
bool World::canUnitUseSquare(int x, int y, const Unit& u, int side, int mode) const {
    const Cell* cell = cellAt(x, y);
    if (!cell) return false;
    const u32 flags = cell->flags;
    const auto& traits = templateOf(u);
    if (traits.kind == kind::Worm) return cell::holds(flags, cell::Sand, cell::Worm);
    // Nearly every cell a search looks at is empty.
    if (!(flags & (cell::Occupied | cell::Wall)))
        return (flags & (traits.isInfantry ? cell::InfantryPasses : cell::VehiclesPass)) &&
               mode >= passes::Nobody && mode <= passes::Enemies;
    const int owner = static_cast<int>(flags & cell::Side);
    const bool hostile = alliance[side & 7][owner] != 0;
    if (!traits.isInfantry && owner == side &&
        cell::holds(flags, cell::OwnVehiclesEnter | cell::Building, cell::Units))
        return true;

    // The cell of its own target is open to a unit.
    switch (u.state) {
    case UnitState::AttackUnit:
        // The target's cell opens only from two or more cells away; closer in, the ordinary rules
        // apply. A target that can't be found also falls through to them.
        if ((flags & cell::Units) && cellsApart(x, y, u.cellX, u.cellY) >= 2) {
            const Unit* target = unit(static_cast<int>(u.targetSide), static_cast<int>(u.targetSlot));
            if (target && unitOccupiesTile(*target, x, y)) return true;
        }
        break;
    case UnitState::AttackBuilding:
        if (flags & cell::Building) {
            const Building* target = building(static_cast<int>(u.targetSide), static_cast<int>(u.targetSlot));
            if (target && buildingOccupiesTile(*target, x, y)) return true;
        }
        break;
    case UnitState::MovingToRepairPad:
        // Occupied must equal Building exactly, so a pad with a unit on it is not opened here.
        if ((flags & cell::Occupied) == cell::Building && owner == side) {
            const Building* pad = building(side, static_cast<int>(u.padSlot));
            if (pad && buildingOccupiesTile(*pad, x, y)) return true;
        }
        break;
    default: break;
    }

    const bool infantry = traits.isInfantry;
    const u32 passable = infantry ? cell::InfantryPasses : cell::VehiclesPass;
    const u32 soldiers = flags & cell::Infantry;
    const auto movingOccupant = [&] {
        int otherSide = 0, otherSlot = 0;
        // The lookup wants pixels, hence the factor 32. Among several soldiers the one nearest the
        // cell's top left corner speaks for all of them, and cloaked units count.
        const Unit* other = getUnitOnTile(x * 32, y * 32, otherSide, otherSlot, false);
        return other && unitIsMoving(*other);
    };
    const bool crushable = traits.crushes && hostile && !(flags & cell::Vehicle) && soldiers;
    switch (mode) {
    case passes::Nobody:
        if ((flags & (passable | cell::Building | cell::Vehicle)) != passable) return false;
        if (!soldiers) return true;
        if (!infantry) return traits.crushes && hostile;
        // Soldiers share a cell only with their own side, and only until every Infantry bit is
        // set.
        return owner == side && soldiers != cell::Infantry;
    case passes::Moving:
        if ((flags & (passable | cell::Building)) != passable) return false;
        if (!(flags & cell::Occupied)) return true;
        if (infantry && owner == side && soldiers && soldiers != cell::Infantry) return true;
        // A hostile occupant is never waited for, even if it is moving: either it can be crushed
        // or the cell is closed.
        if (hostile) return !infantry && crushable;
        return movingOccupant();
    case passes::Friends:
        if ((flags & (passable | cell::Building)) != passable) return false;
        return !(flags & cell::Occupied) || !hostile || (!infantry && crushable);
    case passes::Enemies:
        if (!(flags & passable)) return false;
        // Here units no longer matter. A wall is open only if it is hostile, and buildings without
        // the wall flag stay closed.
        return flags & cell::Wall ? hostile : !(flags & cell::Building);
    default: return false;
    }
}

bool World::unitOccupiesTile(const Unit& u, int x, int y) const {
    return onCell(u, x, y) && standsOnCells(templateOf(u).kind) && !(u.flags & unit::OffMap);
}

bool World::buildingOccupiesTile(const Building& b, int x, int y) const {
    // The mask has four bits to a row. For a building at (10,20), cell (11,22) is bit 1 + 4 * 2 =
    // 9. The bounds must be tested first, or the shift could be negative.
    return x >= b.cellX && x <= b.rightCell && y >= b.cellY && y <= b.bottomCell &&
           (templateOf(b).occupiedMask >> ((x - b.cellX) + 4 * (y - b.cellY)) & 1);
}

bool World::unitIsMoving(const Unit& u) const {
    return u.stepsLeft != 0 || u.routeLen != 0 || u.state == UnitState::Moving;
}

bool World::unitIsHiddenStealth(const Unit& u) const {
    return (u.flags & unit::CanCloak) && ((u.flags & unit::Cloaked) || u.cloakTimer > 1);
}

bool World::unitCanTakeOrders(const Unit* u, bool airliftOk) const {
    return u && u->state != UnitState::LeavingBuilding && u->state != UnitState::Unused20 &&
           (airliftOk || u->state != UnitState::AwaitingAirlift) && !(u->flags & unit::OffMap);
}

// Takes pixels, not cells. Test the returned pointer rather than side: for a skipped cloaked
// vehicle side is already set, though slot stays -1 and the result is null.
const Unit* World::getUnitOnTile(int px, int py, int& side, int& slot, bool skipCloaked) const {
    const int x = px >> 5;
    const int y = py >> 5;
    slot = -1;
    side = 255;
    const Cell* cell = cellAt(x, y);
    if (!cell) return nullptr;
    const int owner = static_cast<int>(cell->flags & 7);
    const Side& s = sides[owner];
    const bool vehicle = cell->flags & cell::Vehicle;
    if (!vehicle && !(cell->flags & cell::Infantry)) return nullptr;

    // The first vehicle in the side's list, or the soldier nearest to the point.
    const Unit* found = nullptr;
    // Ties are settled by place in the side's list, so the grid and the plain list walk choose the
    // same unit whatever order the grid visits in.
    u32 foundOrder = 0;
    int best = 2048;
    const auto consider = [&](u32 order, int candidate) {
        const Unit& u = s.units[candidate];
        if (!onCell(u, x, y) || (u.flags & unit::OffMap)) return;
        const auto& traits = templateOf(u);
        if (vehicle) {
            if (traits.isInfantry || !standsOnCells(traits.kind) || (found && order > foundOrder)) return;
        } else {
            // A cloaked soldier is passed over so that another in the cell can be found. A cloaked
            // vehicle is still chosen, and then ends the search with null.
            if (!traits.isInfantry || (skipCloaked && (u.flags & unit::Cloaked))) return;
            // Positions carry 16 fractional bits; the shift leaves whole pixels to compare with
            // the point.
            const int away = std::abs((u.x >> 16) - px) + std::abs((u.y >> 16) - py);
            if (away > best || (away == best && !(found && order < foundOrder))) return;
            best = away;
        }
        found = &u;
        foundOrder = order;
    };
    if (unitGrid.ready()) {
        unitGrid.visitCell(owner, x, y, [&](u32 order, int candidate) {
            if (s.holds(candidate, SlotKind::Unit)) consider(order, candidate);
        });
    } else {
        u32 order = 0;
        for (const Unit& u : liveUnits(s)) consider(order++, static_cast<int>(u.slot));
    }
    if (!found) return nullptr;
    side = owner;
    if (vehicle && skipCloaked && (found->flags & unit::Cloaked)) return nullptr;
    slot = static_cast<int>(found->slot);
    return found;
}

Unit* World::getUnitOnTile(int px, int py, int& side, int& slot, bool skipCloaked) {
    // as_const selects the const overload; without it this function would call itself.
    return const_cast<Unit*>(std::as_const(*this).getUnitOnTile(px, py, side, slot, skipCloaked));
}

// Steps through a side's units on one cell, given in cells, not pixels. Start with slot at kNoSlot
// and pass it back unchanged for the next one. At the end the result is null and slot keeps its
// last value.
Unit* World::getNextUnitOnTile(int x, int y, int side, int& slot) {
    if (side < 0 || side > 7) return nullptr;
    Side& s = sides[side];
    if (slot != kNoSlot && (slot < 0 || slot >= static_cast<int>(s.links.size()))) return nullptr;
    const auto stands = [&](const Unit& u) {
        // Unlike onCell, this takes the next cell without asking for HoldsNextCell, and aircraft
        // are included.
        const bool here = (u.nextCellX == x && u.nextCellY == y) || (u.cellX == x && u.cellY == y);
        return here && templateOf(u).kind != kind::Worm && !(u.flags & unit::OffMap);
    };
    // The one before tells where in the side's list to go on.
    if (unitGrid.ready() && (slot == kNoSlot || stands(s.units[slot]))) {
        // The first pass finds the previous unit's order, the second the smallest order above it:
        // with 2, 5 and 9 on the cell, 5 leads to 9. Without a previous unit, -1 lets every order
        // through.
        i64 before = -1, nearest = INT64_MAX;
        int found = -1;
        if (slot != kNoSlot)
            unitGrid.visitCell(side, x, y, [&](u32 order, int candidate) {
                if (candidate == slot) before = order;
            });
        unitGrid.visitCell(side, x, y, [&](u32 order, int candidate) {
            if (order <= before || order >= nearest || !s.holds(candidate, SlotKind::Unit) ||
                !stands(s.units[candidate]))
                return;
            nearest = order;
            found = candidate;
        });
        if (found != -1) slot = found;
        return found == -1 ? nullptr : &s.units[found];
    }
    // Also used when the previous unit has left the cell, as the list still knows what follows it.
    for (int i = slot == kNoSlot ? s.first(SlotKind::Unit) : s.next(slot); i != -1; i = s.next(i)) {
        if (!stands(s.units[i])) continue;
        slot = i;
        return &s.units[i];
    }
    return nullptr;
}

void World::setInfantryAnim(Unit& u, int animState) {
    if (!templateOf(u).isInfantry) return;
    // State 0 must not cut short a shot at a target or a state above 13.
    if (animState == 0 && (u.animState > 13 || firesAtTarget(u))) return;
    // Prone soldiers use states 4 to 6 in place of 0 to 2.
    setInfantryState(u, animState + (animState <= 2 && u.prone ? 4 : 0));
}

void World::advanceInfantryAnim(Unit& u) {
    // The frame moves on at every third call.
    if (!templateOf(u).isInfantry || ++u.animTick < 3) return;
    u.animTick = 0;
    u.animFrame = (u.animFrame + 1) & 0xff;
    const auto& range = kInfAnim[u.animState & 15];
    if (u.animFrame >= range.first && u.animFrame <= range.last) return;
    // These states don't loop: they stay on their last frame, 33 for state 9 and 29 for the
    // others.
    if (u.animState >= 9 && u.animState <= 13) {
        u.animFrame = range.last;
        return;
    }
    // Reached only when an animation has run out. Right after a hit, one remainder in five sends
    // the soldier prone; otherwise the same state starts over.
    if (u.sinceHit == 0) {
        if (draw() % 5 == 0) {
            u.prone = 1;
            u.animState = 4;
        }
    } else if (u.sinceHit < 40 && u.prone) {
        u.animState = 4;
    } else {
        u.prone = 0;
        u.animState = 0;
        if (u.sinceHit == 255) {
            // A draw of 0 or 1 starts state 14 or 15, but only with a facing from 8 to 24. Outside
            // that it merely turns toward the nearer limit, say from 3 to 4, and the state has to
            // wait for another lucky draw.
            if (const int r = draw() % 400; r <= 1) {
                if (u.facing < 8)
                    rotateFlyerBody(u, 8);
                else if (u.facing > 24)
                    rotateFlyerBody(u, 24);
                else
                    u.animState = 14 + r;
            }
        }
    }
    // Must come after the state is settled, because the frame is taken from the new state's range.
    u.animFrame = kInfAnim[u.animState & 15].first;
}

} // namespace vyr::game
