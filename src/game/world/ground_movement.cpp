// Soldiers go from cell to cell, and so do vehicles under the classic movement: that is in this file. Modern
// vehicles steer freely: modern_steering.cpp. Both begin in moveUnit. How a crowd moves:
//  1. Whoever is blocked takes a way round if it is not much longer; if it is, he waits and looks again.
//  2. Two who stand change places if he who is in the way comes nearer to his own next waypoint.
//  3. Where there is no way, parked friends are asked to step aside. They take up their order again.
//  4. Who has lost 250 ticks presses on: he takes the shortest way, whoever stands there. Now parked and
//     fighting friends change places with him, too. An attacker seeks another place to fire from.
//  5. If his goal is taken by then, he goes to the nearest free place that is as good, if one is nearer.
//  6. A friend ahead who was sent to the same goal drives on in his stead, and he takes that one's place.
//  7. Armed units shoot enemies whom they can't get past, and a wall if the way round it is very long.
//  8. Of two modern vehicles that face each other one pulls over. At a dock the longest wait comes first.
// Rules 1 and 3 are in followRoute. Modern vehicles have them in modernHeldUp, with the first half of 8. The
// others are in passing.cpp.
#include "game/world/world.h"

#include <algorithm>
#include <cstdlib>

namespace vyr::game {

namespace {

constexpr int kDeadEnd = 32;    // ticks that a route which ends on the way counts for
constexpr int kMuchLonger = 10; // steps by which a way round is too long
constexpr int kNearGoal = 2;    // cells
constexpr int kLongStand = 32;  // of eight ticks each

// The five places of soldiers inside a cell, in pixels.
constexpr PathPoint kSpotOffset[5] = {{16, 21}, {23, 14}, {23, 26}, {7, 26}, {7, 14}};

// The facing (0, 4, ... 28) from a cell toward another; integer arithmetic, so that all machines agree.
int octant(int dx, int dy) {
    const int a = std::abs(dx);
    const int b = std::abs(dy);
    const int t = (std::min(a, b) << 15) / std::max(a, b);
    const int t2 = static_cast<int>(static_cast<u32>(t * t) >> 15);
    const int t3 = static_cast<int>(static_cast<u32>(t2 * t) >> 15);
    const int t4 = t3 * t >> 15;
    const int t5 = t4 * t >> 15;
    const int q =
        (t * 10429 >> 15) + (t2 * 109 >> 15) + (t4 * 2246 >> 15) - (t5 * 300 >> 15) - (t3 * 4290 >> 15);
    const int angle = (b >= a ? q : 16384 - q) >> 4;
    int theta = 0;
    if (dx > 0)
        theta = dy < 0 ? angle : 2047 - angle;
    else
        theta = dy >= 0 ? angle + 2048 : -1 - angle;
    return ((theta + 64) >> 7) & 0x1c;
}

// The place a soldier takes in the next cell: its own if free, else the first free one of 4, 3, 2, 1, else 0.
int chooseSpot(u32 flags, int own) {
    if (!(flags & cell::infantrySpot(own))) return own;
    for (int spot = 4; spot > 0; --spot)
        if (!(flags & cell::infantrySpot(spot))) return spot;
    return 0;
}

void advanceAxis(int& position, int target, int speed, int half) {
    if ((position >> 16) < ((target - half) >> 16))
        position += speed;
    else if (static_cast<u32>((target + half) >> 16) < static_cast<u32>(position >> 16))
        position -= speed;
}

// The limits of stepTicks for a whole cell, for units that move by their template's speed.
constexpr int kSlowest = (32 << 16) / 256 + 1;
constexpr int kFastest = 16 << 16;

// The facing toward a cell; the present one for the unit's own cell.
int octantTo(const Unit& u, int x, int y) {
    return u.cellX == x && u.cellY == y ? u.facing : octant(x - u.cellX, y - u.cellY);
}

// Ticks until a blocked unit plans again. Those who are blocked together do so one after the other.
int shortWait(const Unit& u) {
    return 8 + static_cast<int>(u.slot % 8);
}
int usualWait(const Unit& u) {
    return 80 + static_cast<int>(u.slot % 16);
}
int longWait(const Unit& u) {
    return 800 + static_cast<int>(u.slot % 64);
}

void setNextCell(Unit& u, int x, int y) {
    u.nextCellX = x;
    u.nextCellY = y;
}

void stopHere(Unit& u) {
    u.routeLen = 0;
    u.passLevel = passes::Nobody;
    u.destX = u.cellX;
    u.destY = u.cellY;
}

// Whoever has an order to move gets as near to its goal as it can before it stops.
void giveUp(Unit& u) {
    if (u.state == UnitState::Moving)
        World::pressOnFromHere(u);
    else
        stopHere(u);
}

} // namespace

// Ticks for a cell step. A step must take 2 to 255 of them, or the unit would be stuck between the cells.
int World::stepTicks(const Unit& u, int& speed) {
    const auto distance = std::max(std::abs(u.stepX - u.x), std::abs(u.stepY - u.y));
    speed = std::clamp(speed, distance / 256 + 1, std::max(distance / 2, 1));
    return std::clamp(distance / speed, 2, 255);
}

void World::startStep(Unit& u) {
    u.stepSpeed = std::max(stepSpeed(u).first, 1);
    u.stepsLeft = static_cast<u8>(stepTicks(u, u.stepSpeed));
    u.halfSteps = u.stepsLeft >> 1;
}

// Sets the point in its next cell that a unit makes for; soldiers choose a place there. With `mark`, the cell
// becomes the unit's.
void World::reserveCell(Unit& u, bool mark) {
    const auto& traits = templateOf(u);
    Cell* cell = cellAt(u.nextCellX, u.nextCellY);
    if (traits.isInfantry) {
        const int spot = chooseSpot(cell->flags, u.spot);
        u.nextSpot = spot;
        u.stepX = static_cast<int>(static_cast<u32>(u.nextCellX) << 21) + (kSpotOffset[spot].x << 16);
        u.stepY = static_cast<int>(static_cast<u32>(u.nextCellY) << 21) + (kSpotOffset[spot].y << 16);
    } else {
        u.stepX = cellCentre(u.nextCellX);
        u.stepY = cellCentre(u.nextCellY);
    }
    if (!mark) return;
    u.flags |= unit::HoldsNextCell;
    if (traits.isInfantry)
        cell->flags = (cell->flags & ~(cell::InfantrySide | cell::Side)) | u.side |
                      cell::infantrySpot(u.nextSpot) | u.side << cell::InfantrySideShift;
    else if (traits.kind == kind::Worm)
        cell->flags |= cell::Worm;
    else
        cell->flags = (cell->flags & ~cell::Side) | u.side | cell::Vehicle;
    cellChanged(*cell);
}

// Takes the unit's mark off a cell. Soldiers over whom a vehicle has driven have the cell back.
void World::leaveCell(const Unit& u, int x, int y, int spot) {
    Cell* cell = cellAt(x, y);
    if (!cell) return;
    const auto& traits = templateOf(u);
    if (traits.isInfantry) {
        cell->flags &= ~cell::infantrySpot(spot);
    } else if (traits.kind == kind::Worm) {
        cell->flags &= ~cell::Worm;
    } else {
        cell->flags &= ~cell::Vehicle;
        if (cell->flags & cell::Infantry)
            cell->flags =
                (cell->flags & ~cell::Side) | (cell->flags & cell::InfantrySide) >> cell::InfantrySideShift;
    }
    cellChanged(*cell);
}

void World::leaveCells(const Unit& u) {
    leaveCell(u, u.cellX, u.cellY, u.spot);
    if (u.flags & unit::HoldsNextCell) leaveCell(u, u.nextCellX, u.nextCellY, u.nextSpot);
}

// Halfway through a step the old cell is left and the next one becomes the unit's own.
static void enterNextCell(World& world, Unit& u, bool clearOld) {
    u.halfSteps = 0;
    if (clearOld) {
        world.leaveCell(u, u.cellX, u.cellY, u.spot);
        u.spot = u.nextSpot;
    }
    u.cellX = u.nextCellX;
    u.cellY = u.nextCellY;
    u.stillTicks = 0;
    u.flags &= ~unit::HoldsNextCell;
}

// Whether the unit may enter a cell past those whom the level lets it pass.
static bool canEnter(const World& world, const Unit& u, int x, int y, int level = passes::Nobody) {
    return world.canUnitUseSquare(x, y, u, static_cast<int>(u.side), level);
}

// Whether another vehicle is just driving across the corner that a vehicle's diagonal step leads over.
static bool isCrossed(const World& world, const Unit& u) {
    if (u.nextCellX == u.cellX || u.nextCellY == u.cellY || world.templateOf(u).isInfantry) return false;
    const u32 beside = world.cells[world.cellIndex(u.nextCellX, u.cellY)].flags &
                       world.cells[world.cellIndex(u.cellX, u.nextCellY)].flags;
    if (!(beside & cell::Vehicle)) return false;
    int side = 0, slot = 0;
    const Unit* other = world.getUnitOnTile(u.nextCellX * 32, u.cellY * 32, side, slot, false);
    return other && (other->flags & unit::HoldsNextCell) &&
           world.unitOccupiesTile(*other, u.cellX, u.nextCellY);
}

bool World::moveUnit(Unit& u) {
    // Scripts, saves and docks at the edge may name any cell.
    if (u.cellX != u.destX || u.cellY != u.destY) {
        if (!onMap(u.cellX, u.cellY)) return true;
        u.destX = std::clamp(u.destX, 0, width - 1);
        u.destY = std::clamp(u.destY, 0, height - 1);
    }
    if (isModernVehicle(u)) return moveUnitModern(u);
    const auto& traits = templateOf(u);
    const bool worm = traits.kind == kind::Worm;
    const auto stand = [&u](int passLevel) {
        u.passLevel = passLevel;
        u.stepsLeft = 0;
        u.routeLen = 0;
        u.nextCellX = u.cellX;
        u.nextCellY = u.cellY;
        return true;
    };
    const auto turnNeeded = [&u](int wanted) {
        const int diff = (u.facing - wanted) & 31;
        if (diff == 0) u.flags &= ~unit::Turning;
        return (diff >= 7 && diff <= 24) || (u.flags & unit::Turning) != 0;
    };

    if (((ticks ^ u.slot) & 15) == 0) countDelay(u, 1); // for those who go in circles
    if (u.stepsLeft == 0) {
        if (u.cellX == u.destX && u.cellY == u.destY) return false;
        if (u.waitTimer != 0 && u.nextCellX == u.cellX && u.nextCellY == u.cellY &&
            (((u.slot ^ ticks) & 7) == 0 || u.targetSlot != kNoSlot) && !unitIsHiddenStealth(u) &&
            u.state != UnitState::AttackingBlocker && !worm)
            unitAutoTarget(u);
        if (u.nextCellX == u.cellX && u.nextCellY == u.cellY) {
            getNextSquare(u);
            const Cell* next = cellAt(u.nextCellX, u.nextCellY);
            if (next && (next->flags & cell::Crate) && !worm && pickupCrate(u)) {
                u.routeLen = 0;
                getNextSquare(u);
            } else if (u.state == UnitState::Dead) {
                return true;
            }
            if (u.nextCellX == u.cellX && u.nextCellY == u.cellY) {
                countDelay(u, 1);
                return true;
            }
            u.flags &= ~unit::HoldsNextCell;
        }
        if (!turnNeeded(octantTo(u, u.nextCellX, u.nextCellY))) {
            const bool free = canEnter(*this, u, u.nextCellX, u.nextCellY);
            if (u.flags & unit::ReplanAfterTurn) {
                u.flags &= ~unit::ReplanAfterTurn;
                int level = passes::Nobody;
                for (int i = 0; i < u.routeLen && level == passes::Nobody; ++i)
                    if (!canEnter(*this, u, u.routeX[i], u.routeY[i])) level = passes::Moving;
                return stand(level);
            }
            if (!free) return stand(passes::Moving);
            if (isCrossed(*this, u)) return true;
            reserveCell(u, true);
            startStep(u);
        }
    }

    const int wanted = octantTo(u, u.nextCellX, u.nextCellY);
    const bool mustTurn = turnNeeded(wanted);
    if (mustTurn) {
        u.flags |= unit::Turning;
        if (u.flags & unit::FreshOrder) u.flags = (u.flags & ~unit::FreshOrder) | unit::ReplanAfterTurn;
    }
    rotateBody(u, wanted);
    if (traits.hasTurret && (u.cellX != u.destX || u.cellY != u.destY))
        rotateTurret(u, octantTo(u, u.destX, u.destY));
    if (mustTurn) return true;

    u.flags &= ~(unit::ReplanAfterTurn | unit::FreshOrder);
    if (traits.isInfantry) setInfantryState(u, u.prone ? 5 : 1);
    advanceAxis(u.x, u.stepX, u.stepSpeed, u.stepSpeed >> 1);
    advanceAxis(u.y, u.stepY, u.stepSpeed, u.stepSpeed >> 1);
    --u.stepsLeft;
    if (u.stepsLeft < u.halfSteps) enterNextCell(*this, u, true);
    if (u.stepsLeft == 0) endStep(u);
    return true;
}

// Tells the path finder which cells the unit may enter, and which canUnitUseSquare has to decide.
static void prepareSearch(World& world, const Unit& u, int level) {
    world.openCells.prepare(world.cells, world.width, world.height);
    const auto& traits = world.templateOf(u);
    CellBits& doubtful = world.pathFinder.doubtful;
    if (traits.kind == kind::Worm || level > passes::Enemies) {
        world.pathFinder.open.resize(world.width, world.height);
        doubtful.resize(world.width, world.height);
        for (int y = 0; y < world.height; ++y)
            for (int x = 0; x < world.width; ++x) doubtful.set(x, y, true);
        return;
    }
    world.pathFinder.open = traits.isInfantry ? world.openCells.infantry : world.openCells.vehicles;
    doubtful = level == passes::Nobody ? world.openCells.shared : world.openCells.taken;
    // The cells of its own target may be open to it.
    if (u.state == UnitState::AttackUnit) {
        if (const Unit* target = world.unit(static_cast<int>(u.targetSide), static_cast<int>(u.targetSlot))) {
            doubtful.set(target->cellX, target->cellY, true);
            doubtful.set(target->nextCellX, target->nextCellY, true);
        }
    } else if (u.state == UnitState::AttackBuilding || u.state == UnitState::MovingToRepairPad) {
        const bool attacks = u.state == UnitState::AttackBuilding;
        const Building* target = world.building(static_cast<int>(attacks ? u.targetSide : u.side),
                                                static_cast<int>(attacks ? u.targetSlot : u.padSlot));
        if (!target) return;
        for (int y = target->cellY; y <= target->bottomCell; ++y)
            for (int x = target->cellX; x <= target->rightCell; ++x) doubtful.set(x, y, true);
    }
}

// ---------------------------------------------------------------- The next cell

static void followRoute(World& world, Unit& u);
static void goRound(World& world, Unit& u);
static void lookAgain(World& world, Unit& u);
static void clearWay(World& world, Unit& u, int x, int y);
static void planRoute(World& world, Unit& u);

// The way to the unit's destination past those whom the level lets it pass. It lasts until the next search.
static PathFinder::Result findWay(World& world, const Unit& u, int level) {
    prepareSearch(world, u, level);
    const auto passable = [&](int x, int y) { return canEnter(world, u, x, y, level); };
    const auto free = [&](int x, int y) { return canEnter(world, u, x, y); };
    PathFinder::Result way = world.pathFinder.findPath(u.cellX, u.cellY, u.destX, u.destY, passable);
    PathFinder::smoothPath(u.cellX, u.cellY, way.points, way.count, free);
    return way;
}

// Keeps as many steps of a way as the unit can remember.
void World::storeRoute(Unit& u, const PathPoint* steps, int count) {
    u.pathLen = static_cast<u16>(count + 1);
    u.routeLen = std::min(count, static_cast<int>(u.routeX.size()));
    for (int i = 0; i < u.routeLen; ++i) {
        u.routeX[u.routeLen - 1 - i] = static_cast<u8>(steps[i].x);
        u.routeY[u.routeLen - 1 - i] = static_cast<u8>(steps[i].y);
    }
}

// Chooses the next cell of a unit that stands at a cell's centre; its own cell means that it must wait.
void World::getNextSquare(Unit& u) {
    if (pressesOn(u)) {
        int x = u.cellX, y = u.cellY;
        if (!pressOn(u, x, y)) return;
        setNextCell(u, x, y);
        u.waitTimer = 0;
        return;
    }
    setNextCell(u, u.cellX, u.cellY);
    if (u.waitTimer != 0) --u.waitTimer;
    const int left = cellsApart(u.cellX, u.cellY, u.destX, u.destY);
    const bool nearEnough = left <= kNearGoal && u.state == UnitState::Moving &&
                            u.passLevel >= passes::Friends &&
                            openGround(u.cellX, u.cellY, u.destX, u.destY, u);
    if (left == 0 || nearEnough)
        stopHere(u);
    else if (u.routeLen > 0)
        followRoute(*this, u);
    else if (u.waitTimer == 0)
        planRoute(*this, u);
}

// Takes the next step of the route if its cell is free. If not, the unit changes places with whoever stands
// there, goes round him or waits.
static void followRoute(World& world, Unit& u) {
    const int x = u.routeX[u.routeLen - 1], y = u.routeY[u.routeLen - 1];
    if (canEnter(world, u, x, y)) {
        setNextCell(u, x, y);
        --u.routeLen;
        if (u.pathLen) --u.pathLen;
        if (u.waiting && u.passLevel != passes::Moving) u.passLevel = passes::Nobody;
        u.waiting = 0;
        u.waitTimer = 0;
        return;
    }
    if (u.waiting && ((u.slot ^ world.ticks) & 7) == 0 && world.passWhoeverWaits(u)) return;
    if (!canEnter(world, u, x, y, u.passLevel)) return goRound(world, u);

    if (u.waitTimer == 0 && u.state != UnitState::AttackingBlocker) lookAgain(world, u);
    if (u.passLevel >= passes::Friends) clearWay(world, u, x, y);
    if (u.waitTimer == 0) u.waitTimer = usualWait(u);
    u.waiting = 1;
}

// A way round is taken if it is not much longer. Its last cell is planned anew when the unit gets there.
static bool takeWayRound(World& world, Unit& u, const PathFinder::Result& way) {
    if (way.status != PathStatus::Complete || way.count >= u.pathLen + kMuchLonger) return false;
    u.passLevel = passes::Nobody;
    world.storeRoute(u, way.points, way.count - 1);
    return true;
}

// Before somebody whom it may not pass, the unit takes a way round. If that is much longer, it waits from now
// on for those who move; if there is none, it plans anew.
static void goRound(World& world, Unit& u) {
    if (u.passLevel != passes::Nobody) {
        u.routeLen = 0;
        return;
    }
    const PathFinder::Result way = findWay(world, u, passes::Nobody);
    if (way.status != PathStatus::Complete) {
        u.routeLen = 0;
        return;
    }
    // Two who meet would go round each other to the same side, again and again.
    if (way.count > u.pathLen + 1 && world.passOncoming(u)) return;
    if (!takeWayRound(world, u, way)) u.passLevel = passes::Moving;
}

// A unit that has waited looks for a way round again. While there is none, it may pass more and more of those
// in its way, and at last it gives up.
static void lookAgain(World& world, Unit& u) {
    const PathFinder::Result way = findWay(world, u, passes::Nobody);
    if (takeWayRound(world, u, way)) return;
    if (way.status == PathStatus::Complete) {
        if (!u.waiting)
            u.routeLen = 0;
        else if (u.pathLen >= kMuchLonger)
            u.pathLen -= kMuchLonger; // next time only a shorter one will do
        return;
    }
    if (!u.waiting)
        u.waitTimer = longWait(u);
    else if (u.passLevel < passes::Friends)
        ++u.passLevel;
    else if (u.state == UnitState::MovingToRefinery)
        u.passLevel = passes::Nobody;
    else
        giveUp(u);
}

// Friends in the way are asked to step aside, and enemies are shot at.
static void clearWay(World& world, Unit& u, int x, int y) {
    const Cell* cell = world.cellAt(x, y);
    if (!cell || !(cell->flags & cell::Occupied)) return;
    if (world.alliance[u.side][cell->flags & cell::Side] == 1)
        world.attackBlocker(u, x, y);
    else
        world.askUnitsOnTileToMoveAway(&u, x, y);
}

// Plans the way anew. While there is none, the unit may pass more and more of those in its way, and at last
// it gives up.
static void planRoute(World& world, Unit& u) {
    const PathFinder::Result way = findWay(world, u, u.passLevel);
    if (way.count == 0) {
        const bool armed = world.templateOf(u).primaryWeapon != -1;
        u.pathLen = 0;
        if (u.passLevel < (armed ? passes::Enemies : passes::Friends)) {
            ++u.passLevel;
            u.waitTimer = shortWait(u);
        } else {
            giveUp(u);
            u.waitTimer = usualWait(u);
        }
        return;
    }
    if (way.status != PathStatus::Complete) World::countDelay(u, kDeadEnd);
    const PathPoint first = way.points[0];
    if (canEnter(world, u, first.x, first.y)) {
        setNextCell(u, first.x, first.y);
        world.storeRoute(u, way.points + 1, way.count - 1);
    } else {
        world.storeRoute(u, way.points, way.count);
    }
}

// ---------------------------------------------------------------- Making way

void World::askUnitsOnTileToMoveAway(const Unit* asker, int x, int y) {
    int side = 0, slot = 0;
    if (!getUnitOnTile(x * 32, y * 32, side, slot, false) || side > 7) return;
    slot = kNoSlot;
    while (Unit* u = getNextUnitOnTile(x, y, side, slot)) {
        // Asked anew each tick, it would forget each time that it is held up.
        if (u->state == UnitState::MovingAway && isModernVehicle(*u)) continue;
        // On its way to a field it never steps aside: the question would only make it begin its wait anew.
        if (u->state == UnitState::MovingToHarvest) continue;
        // Whoever comes out of a building goes before those who want to drive through its door.
        const bool comesOut = !asker || asker->state == UnitState::LeavingBuilding;
        const bool drivesOn = u->state == UnitState::Moving && !(comesOut && pressesOn(*u));
        // An attacker on his way drives on, too, as long as he gets anywhere: asked again and again, he would
        // forget each time how long he has been held up.
        const bool drivesUp = !comesOut && attacks(*u) && !modernWantsStop(*u) && u->stillTicks < kLongStand;
        if (u != asker && !drivesOn && !drivesUp && u->state != UnitState::LeavingBuilding &&
            u->state != UnitState::AwaitingAirlift && u->state != UnitState::Unused20)
            unitAdjustState(*u, UnitState::MovingAway);
    }
}

// Nobody steps aside into the door of a building, unless it comes from inside. Who gets nowhere tries the
// other sides in turn.
bool World::findFreeAdjacentSquare(int x, int y, const Unit& u, int side, int& outX, int& outY,
                                   int mode) const {
    constexpr int kTurns[8] = {0, 4, -4, 8, -8, 12, -12, 16};
    const int first = u.state == UnitState::MovingAway ? u.modernWait / 24 : 0;
    for (int i = 0; i < 8; ++i) {
        outX = x;
        outY = y;
        stepInDirection(outX, outY, (u.facing + kTurns[(first + i) % 8]) & 0x1c);
        if (!canUnitUseSquare(outX, outY, u, side, mode)) continue;
        // A vehicle that steers freely does not fit through between two corners.
        if (outX != x && outY != y && isModernVehicle(u) && modernStaticPass(x, y, u) &&
            !(modernStaticPass(outX, y, u) && modernStaticPass(x, outY, u)))
            continue;
        const bool door = cells[cellIndex(outX, outY)].flags & cell::Building;
        if (!door || unitTileOccupiedByBuilding(u)) return true;
    }
    return false;
}

void World::crushCheck(Unit& soldier) {
    const Cell* cell = cellAt(soldier.cellX, soldier.cellY);
    if (!cell) return;
    const int side = static_cast<int>(cell->flags & 7);
    const Side& s = sides[side];
    for (int slot = s.first(SlotKind::Unit); slot != -1; slot = s.next(slot)) {
        const Unit& u = s.units[slot];
        if (u.cellX == soldier.cellX && u.cellY == soldier.cellY &&
            std::abs((u.x >> 16) - (soldier.x >> 16)) <= 15 &&
            std::abs((u.y >> 16) - (soldier.y >> 16)) <= 15)
            crushInfantry(soldier, side, slot);
    }
}

void World::crushInfantry(Unit& u, int crusherSide, int crusherSlot) {
    if (u.state == UnitState::Dead || (u.flags & unit::OffMap)) return;
    u.trackedSide = static_cast<u8>(crusherSide);
    u.trackedSlot = static_cast<u32>(crusherSlot);
    ++sides[u.side].unitsLost;
    ++sides[u.side].unitsLostByType[u.type];
    ++sides[crusherSide].unitsKilled;
    if (templateOf(u).isInfantry) setInfantryState(u, 13);
    destroyUnit(u);
    playNamed("S_CRUSHMAN", 0, u.cellX, u.cellY);
    u.flags |= unit::Gone;
    leaveCells(u);
}

bool World::moveUnitSimple(Unit& u, bool clearOld, bool markNew) {
    const auto& traits = templateOf(u);
    if (((ticks ^ u.slot) & 15) == 0) countDelay(u, 1); // for those who go in circles
    u.modernSpeed = 0;                                  // it may have rolled onto a repair pad
    if (u.stepsLeft == 0) {
        if (u.cellX == u.destX && u.cellY == u.destY) return false;
        if (u.state != UnitState::Infiltrating && !canEnter(*this, u, u.destX, u.destY)) return true;
        int x = u.cellX;
        int y = u.cellY;
        stepInDirection(x, y, octantTo(u, u.destX, u.destY));
        const Cell* cell = cellAt(x, y);
        if (!cell) return true;
        // The way may lead over a cell that somebody holds, as when two vehicles share a repair pad.
        const bool full = traits.isInfantry && (cell->flags & cell::Infantry) == cell::Infantry;
        if (markNew && (full || cell->flags & cell::Vehicle)) {
            askUnitsOnTileToMoveAway(&u, x, y);
            return true;
        }
        u.nextCellX = x;
        u.nextCellY = y;
        reserveCell(u, markNew);
        int speed = traits.isInfantry ? u.stepSpeed : static_cast<int>(traits.speed);
        u.stepsLeft = static_cast<u8>(stepTicks(u, speed));
        u.halfSteps = u.stepsLeft >> 1;
    }
    const int wanted = octantTo(u, u.nextCellX, u.nextCellY);
    if (u.facing != wanted) {
        rotateBody(u, wanted);
        if (traits.hasTurret) rotateTurret(u, wanted);
        return true;
    }
    setInfantryAnim(u, 1);
    const int speed = std::clamp(static_cast<int>(traits.speed), kSlowest, kFastest);
    advanceAxis(u.x, u.stepX, speed, speed / 2);
    advanceAxis(u.y, u.stepY, speed, speed / 2);
    if (traits.hasTurret) rotateTurret(u, u.facing);
    --u.stepsLeft;
    if (u.stepsLeft < u.halfSteps) enterNextCell(*this, u, clearOld);
    return true;
}

} // namespace vyr::game
