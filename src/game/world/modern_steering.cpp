// One tick of driving under the modern movement: heading, speed, the vehicles ahead, and what a vehicle does
// when it is held up. Everything is integer arithmetic.
#include "game/world/world.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <span>
#include <tuple>

namespace vyr::game {

namespace {

constexpr int kPixel = 1 << 16;
constexpr int kDegree = 182;              // of a heading
constexpr int kSharpTurn = 60 * kDegree;  // for a sharper one it stands
constexpr i64 kClosest = 18 * kPixel;     // between the middles of two vehicles
constexpr i64 kClosestLong = 25 * kPixel; // if one of them has a long body
constexpr i64 kReached = 10 * kPixel;     // from a waypoint
constexpr i16 kReplanWait = 8;            // ticks at least between two routes to a moving target
constexpr i16 kObstacleWait = 16;         // and between two that lead round something in its way
constexpr int kMayBeOff = 8;              // of so many cells on the way, the target may be one off
constexpr int kDetour = 16;               // ticks lost that a new way counts for
// How many ticks a vehicle is held up before it ...
constexpr int kFirstTry = 6;          // does anything about it
constexpr int kPassWait = 16;         // tries to change places
constexpr int kShootWait = 30;        // shoots an enemy out of its way
constexpr int kLongWait = 72;         // puts up with a place close to its destination
constexpr int kLongestPullOver = 150; // drives on from where it made room, though the traffic has not passed

bool isLong(const World& world, const Unit& u) {
    const int kind = world.templateOf(u).kind;
    return kind == kind::Harvester || kind == kind::Mcv;
}

bool isStopping(const Unit& u) {
    return u.modernFlags & modernflag::Stopping;
}
bool isPullingOver(const Unit& u) {
    return u.modernFlags & modernflag::PullingOver;
}
// Whether it stands and does not mean to drive on.
bool hasParked(const Unit& u) {
    return u.modernSpeed == 0 && u.stepsLeft == 0;
}
bool drivesOn(const Unit& u) {
    return u.modernSpeed > 0 && u.stepsLeft != 0;
}

// Whether it stands where it meant to.
bool hasArrived(const Unit& u) {
    const bool there = isStopping(u) || (u.x == u.modernAnchorX && u.y == u.modernAnchorY);
    return there && u.modernSpeed == 0 && u.cellX == u.destX && u.cellY == u.destY;
}
// Whether it stands where it went to make room for another one.
bool hasPulledOver(const Unit& u) {
    const int last = u.modernRouteLen - 1;
    return isPullingOver(u) && u.modernSpeed == 0 && last >= 0 && u.modernRouteIndex >= last &&
           u.x == cellCentre(u.modernRouteX[last]) && u.y == cellCentre(u.modernRouteY[last]);
}

// How far two vehicles head the same way: 65536 if they do, 0 across, and less if they face each other.
i64 sameWay(const Unit& a, const Unit& b) {
    return (i64{sinH(a.modernHeading)} * sinH(b.modernHeading) +
            i64{cosH(a.modernHeading)} * cosH(b.modernHeading)) >>
           16;
}

bool mayReplan(const Unit& u) {
    return u.modernReplanTimer == 0 && !isStopping(u) && !isPullingOver(u);
}
void planAgain(Unit& u) {
    u.modernGoalX = -1;
}
void planRoundCrowd(Unit& u) {
    u.modernFlags |= modernflag::AvoidCrowd;
    planAgain(u);
}
void stayHere(Unit& u) {
    u.destX = u.cellX;
    u.destY = u.cellY;
    u.modernGoalX = static_cast<i16>(u.cellX);
    u.modernGoalY = static_cast<i16>(u.cellY);
}

// The speed from which the brakes stop a vehicle within a distance.
i64 speedToStopWithin(i64 distance, i64 brake) {
    return distance > 0 ? squareRoot(static_cast<u64>(distance * 2 * brake)) : 0;
}

// Sets the destination to where the unit should attack its target from.
void followTarget(const World& world, Unit& u) {
    const int goalX = u.modernGoalX, goalY = u.modernGoalY;
    const int left = cellsApart(u.cellX, u.cellY, goalX, goalY);
    const bool underWay = u.modernRouteLen != 0 && goalX != -1 && left != 0;
    const auto goOn = [&] {
        u.destX = goalX;
        u.destY = goalY;
    };
    if (underWay && u.modernReplanTimer > 1) return goOn(); // it plans anew when that time is over

    const int side = static_cast<int>(u.targetSide), slot = static_cast<int>(u.targetSlot);
    int x = -1, y = -1;
    if (u.state == UnitState::AttackBuilding) {
        const Building* target = world.building(side, slot);
        if (target && target->state != UnitState::Dead)
            world.closestBuildingTile(u.cellX, u.cellY, *target, x, y);
    } else {
        const Unit* target = world.unit(side, slot);
        if (target && target->state != UnitState::Dead &&
            world.cellAt(target->nextCellX, target->nextCellY)) {
            x = target->nextCellX;
            y = target->nextCellY;
        }
    }
    if (x < 0) return;
    world.modernAttackApproach(u, x, y, x, y);
    // From far away, the way to somewhere near will do.
    if (underWay && kMayBeOff * cellsApart(x, y, goalX, goalY) <= left) {
        u.modernReplanTimer = kReplanWait + 1;
        return goOn();
    }
    u.destX = x;
    u.destY = y;
}

// What one call of moveUnitModern works out on its way.
struct ModernDrive {
    int targetX = 0, targetY = 0; // the point aimed at
    bool aimsAtAnchor = false;
    bool stopsAtTarget = false;     // else it drives on there
    i64 toTarget = 0, toAnchor = 0; // distances
    bool wantsStop = false;
    bool creeps = false; // along another one, as good as standing
    int desired = 0;     // heading
    int turnLeft = 0;
    i64 top = 0, accelerate = 0, brake = 0;
    i64 speed = 0;                   // the speed to reach
    int blockX = -1, blockY = -1;    // the first cell found to hold the vehicle up
    std::array<const Unit*, 9> near; // the vehicles around the way ahead
    std::size_t nearCount = 0;
    bool blocked() const { return blockX >= 0; }
    void block(int x, int y) {
        if (blocked()) return;
        blockX = x;
        blockY = y;
    }
};

} // namespace

static void modernHousekeeping(World& world, Unit& u);
static bool modernPlanAnew(World& world, Unit& u);
static void modernLetTrafficPass(const World& world, Unit& u);
static bool modernCheckGoal(World& world, Unit& u);
static bool modernAim(World& world, Unit& u, ModernDrive& d);
static void modernChooseSpeed(const World& world, const Unit& u, ModernDrive& d);
static void modernLookAhead(World& world, Unit& u, ModernDrive& d);
static void modernCheckLane(World& world, Unit& u, ModernDrive& d);
static bool modernAdvance(World& world, Unit& u, ModernDrive& d);
static void modernHeldUp(World& world, Unit& u, int x, int y);
static int modernTurretFacing(const World& world, const Unit& u);
static void getPastResting(World& world, Unit& u, int x, int y);
static bool settleWhoYields(World& world, Unit& u, const Unit& other);
static void planElsewhere(const World& world, Unit& u);

bool World::modernCanYield(const Unit& u) {
    switch (u.state) {
    case UnitState::Idle:
    case UnitState::Guarding:
    case UnitState::Moving:
    case UnitState::MovingAway:
    case UnitState::MovingToHarvest:
    case UnitState::MovingToRefinery: return true;
    default: return false;
    }
}

// Every way out of moveUnitModern leaves the unit like this.
bool World::modernLeave(Unit& u, bool result) {
    u.facing = facingOf(u.modernHeading);
    u.modernLastX = u.x;
    u.modernLastY = u.y;
    return result;
}

bool World::modernStop(Unit& u, int x, int y, bool result) {
    if (!result) u.modernWait = 0; // parked, and no longer held up by anybody
    u.modernSpeed = 0;             // others wait for who still drives
    u.halfSteps = u.stepsLeft = 0;
    u.stepX = x;
    u.stepY = y;
    return modernLeave(u, result);
}

bool World::moveUnitModern(Unit& u) {
    if (u.halfSteps != 0) return modernCross(u);
    if (pressesOn(u)) return modernPressOn(u);
    if (((ticks ^ u.slot) & 15) == 0) countDelay(u, 1); // for those who drive in circles
    modernHousekeeping(*this, u);
    // Whoever is held up on his way shoots at what is in range.
    if (u.modernWait != 0 && u.state == UnitState::Moving &&
        (((ticks ^ u.slot) & 7) == 0 || u.targetSlot != kNoSlot) && !unitIsHiddenStealth(u))
        unitAutoTarget(u);

    // Where to? Perhaps it has arrived, or gives up.
    const auto park = [&u] { return modernStop(u, u.modernAnchorX, u.modernAnchorY, false); };
    if (u.destX != u.modernGoalX || u.destY != u.modernGoalY) {
        if (!modernPlanAnew(*this, u)) return park();
    } else if (hasArrived(u)) {
        u.modernFlags &= ~modernflag::Stopping;
        return park();
    }
    if (hasPulledOver(u)) {
        modernLetTrafficPass(*this, u);
        return modernStop(u, u.modernAnchorX, u.modernAnchorY, true);
    }
    if (!isStopping(u) && !modernCheckGoal(*this, u)) return park();

    // Which way, and how fast?
    ModernDrive d;
    if (!modernAim(*this, u, d)) { // the next part of its route is planned first
        u.stepsLeft = u.modernSpeed != 0;
        return modernLeave(u, true);
    }
    modernChooseSpeed(*this, u, d);
    if (d.speed > 0) modernLookAhead(*this, u, d);
    if (d.speed > 0 || u.modernSpeed > 0) modernCheckLane(*this, u, d);
    const i64 slowest = u.modernSpeed - d.brake, fastest = u.modernSpeed + d.accelerate;
    u.modernSpeed = static_cast<int>(std::clamp(d.speed, slowest, fastest));

    const bool arrived = modernAdvance(*this, u, d);
    // Who creeps along another one, or only ever sets out, is held up like one who stands.
    if (d.creeps) u.modernSpeed = 0;
    if (u.modernSpeed > d.accelerate)
        u.modernWait = 0;
    else if (d.blocked() && !d.wantsStop && !arrived && d.turnLeft <= kSharpTurn)
        modernHeldUp(*this, u, d.blockX, d.blockY);
    if (u.halfSteps != 0) return modernLeave(u, true); // on its way past another one
    if (templateOf(u).hasTurret) rotateTurret(u, modernTurretFacing(*this, u));

    if (arrived || (isStopping(u) && u.modernSpeed == 0)) {
        if (isStopping(u)) stayHere(u);
        u.modernFlags &= ~modernflag::Stopping;
        u.modernAnchorX = u.x;
        u.modernAnchorY = u.y;
        return modernStop(u, u.x, u.y, u.destX != u.cellX || u.destY != u.cellY);
    }
    // To others it has parked unless it drives, or means to.
    const bool turns = u.modernHeading != d.desired;
    const bool setsOut = d.toTarget != 0 && !d.blocked();
    u.stepsLeft = u.modernSpeed != 0 || (!d.wantsStop && (turns || setsOut));
    u.stepX = u.modernAnchorX;
    u.stepY = u.modernAnchorY;
    return modernLeave(u, true);
}

// Takes up what has happened to the vehicle since its last tick.
static void modernHousekeeping(World& world, Unit& u) {
    const bool wasTurned = u.modernHeading < 0 || facingOf(u.modernHeading) != u.facing;
    const bool wasMoved = u.x != u.modernLastX || u.y != u.modernLastY;
    const bool isInStep = u.flags & unit::HoldsNextCell; // taken over in the middle of it
    if (wasTurned) u.modernHeading = u.facing << 11;
    if (wasMoved) {
        u.modernSpeed = 0;
        planAgain(u);
    }
    if (isInStep && (u.nextCellX != u.cellX || u.nextCellY != u.cellY)) {
        u.destX = u.nextCellX;
        u.destY = u.nextCellY;
    }
    if (u.flags & unit::FreshOrder) {
        u.flags &= ~(unit::ReplanAfterTurn | unit::FreshOrder);
        u.modernFlags &= ~modernflag::AvoidCrowd;
        u.modernWait = 0;
    }
    if (attacksObject(u) && u.targetSlot != kNoSlot && u.targetSide <= 7) followTarget(world, u);
    u.flags &= ~unit::Turning;
    if (u.modernReplanTimer != 0) --u.modernReplanTimer;

    const int x = cellOf(u.x), y = cellOf(u.y);
    if (isInStep && (x != u.nextCellX || y != u.nextCellY)) return;
    u.flags &= ~unit::HoldsNextCell;
    if ((x != u.cellX || y != u.cellY) && world.cellAt(x, y)) world.modernEnterCell(u, x, y);
}

// Plans the way to a new destination, or a new way to the old one; false when the vehicle parks instead.
static bool modernPlanAnew(World& world, Unit& u) {
    if (u.modernFlags & modernflag::AvoidCrowd) {
        ++detours(u); // one way after the other round a crowd ended before the next vehicle
        World::countDelay(u, kDetour);
    }
    const bool justPlanned = u.modernReplanTimer != 0, hasRoute = u.modernRouteLen != 0;
    if (justPlanned && hasRoute && attacks(u) && u.modernGoalX != -1) return true; // its route will do
    // Whoever cannot reach a dock or a target asks anew each tick: it looks now and then.
    if (justPlanned && !hasRoute && (attacks(u) || seeksDock(u)) && u.modernSpeed == 0 &&
        u.cellX == u.modernGoalX && u.cellY == u.modernGoalY) {
        u.destX = u.cellX;
        u.destY = u.cellY;
        World::countDelay(u, 1);
        return false;
    }

    u.modernReplanTimer = kReplanWait;
    u.modernFlags &= ~(modernflag::Stopping | modernflag::RouteCut | modernflag::PullingOver);
    if (attacksObject(u) && u.modernGoalX >= 0 &&
        cellsApart(u.destX, u.destY, u.modernGoalX, u.modernGoalY) > 2)
        World::countDelay(u, kDetour); // its place to fire from changes to and fro
    if (u.destX != u.cellX || u.destY != u.cellY) return world.modernPlan(u);

    stayHere(u);
    u.modernAnchorX = u.x;
    u.modernAnchorY = u.y;
    u.modernRouteLen = u.modernRouteIndex = 0;
    if (u.modernSpeed == 0) return false;
    u.modernFlags |= modernflag::Stopping;
    return true;
}

// Having made room, it waits until the traffic has passed, and then plans on.
static void modernLetTrafficPass(const World& world, Unit& u) {
    ++u.modernWait;
    if (u.modernWait < 12 || (u.modernWait < kLongestPullOver && world.modernMovingVehicleNear(u))) return;
    u.modernFlags &= ~(modernflag::RouteCut | modernflag::PullingOver);
    u.modernWait = 0;
    planAgain(u);
}

// A destination close ahead that others hold is replaced by a free one; false when the unit gives up here.
static bool modernCheckGoal(World& world, Unit& u) {
    if (u.state != UnitState::Guarding && u.state != UnitState::Moving && u.state != UnitState::MovingAway &&
        u.state != UnitState::MovingToHarvest)
        return true;
    const int distance = cellsApart(u.destX, u.destY, u.cellX, u.cellY);
    if (distance == 0 || distance > 2 || !world.openGround(u.cellX, u.cellY, u.destX, u.destY, u))
        return true;
    bool usable = world.modernStaticPass(u.destX, u.destY, u);
    if (usable) {
        const Unit* other = world.modernVehicleAt(u.destX, u.destY);
        if (other && other != &u)
            usable = other->stepsLeft != 0;
        else if (world.cellAt(u.destX, u.destY)->flags & cell::Units)
            usable = world.canUnitUseSquare(u.destX, u.destY, u, static_cast<int>(u.side), passes::Nobody);
    }
    if (usable) return true;
    if (world.modernPickFreeGoal(u)) return world.modernPlan(u);
    if (u.modernSpeed != 0) return true;
    u.modernRouteLen = u.modernRouteIndex = 0;
    stayHere(u);
    return false;
}

// Goes on to the waypoint to drive at: past those that are reached, and round corners that can be cut.
static void passWaypoints(const World& world, Unit& u) {
    while (u.modernRouteIndex + 1 < u.modernRouteLen) {
        const int i = u.modernRouteIndex;
        const i64 away = dist16(cellCentre(u.modernRouteX[i]) - u.x, cellCentre(u.modernRouteY[i]) - u.y);
        // Whether the corner can be cut is looked up every fourth tick: a pixel or two make no difference.
        const bool looks = away < 64 * kPixel && ((world.ticks ^ u.slot) & 3) == 0;
        if (away >= kReached &&
            !(looks && world.modernLineClear(u, u.x, u.y, cellCentre(u.modernRouteX[i + 1]),
                                             cellCentre(u.modernRouteY[i + 1]))))
            return;
        ++u.modernRouteIndex;
    }
}

// Chooses the point to drive at and turns toward it; false when the route's end asks for the next part.
static bool modernAim(World& world, Unit& u, ModernDrive& d) {
    const bool stopping = isStopping(u);
    d.wantsStop = stopping || world.modernWantsStop(u);
    if (!stopping) passWaypoints(world, u);
    const int waypointsLeft = stopping ? 0 : u.modernRouteLen - u.modernRouteIndex;
    const bool atLast = waypointsLeft == 1, leadsToAnchor = !(u.modernFlags & modernflag::RouteCut);
    d.aimsAtAnchor = waypointsLeft <= 0 || (atLast && leadsToAnchor);
    d.stopsAtTarget = d.aimsAtAnchor || (atLast && isPullingOver(u));
    d.targetX = d.aimsAtAnchor ? u.modernAnchorX : cellCentre(u.modernRouteX[u.modernRouteIndex]);
    d.targetY = d.aimsAtAnchor ? u.modernAnchorY : cellCentre(u.modernRouteY[u.modernRouteIndex]);
    d.toAnchor = dist16(u.modernAnchorX - u.x, u.modernAnchorY - u.y);
    d.toTarget = dist16(d.targetX - u.x, d.targetY - u.y);
    if (atLast && !d.stopsAtTarget && d.toTarget < kReached) {
        ++u.modernRouteIndex;
        planAgain(u);
        return false;
    }

    d.desired = d.toTarget >= kPixel / 2 && !stopping ? headingOf(i64{d.targetX} - u.x, i64{d.targetY} - u.y)
                                                      : u.modernHeading;
    const int most = 2048 / (world.templateOf(u).bodyTurnDelay + 1);
    const int turn = std::clamp<int>(static_cast<i16>(d.desired - u.modernHeading), -most, most);
    u.modernHeading = (u.modernHeading + turn) & 0xffff;
    d.turnLeft = std::abs(static_cast<i16>(d.desired - u.modernHeading));
    return true;
}

static void modernChooseSpeed(const World& world, const Unit& u, ModernDrive& d) {
    const auto& traits = world.templateOf(u);
    const bool hasTracks = traits.speedClass == speedclass::Tracks;
    const i64 step = std::max(world.stepSpeed(u).first, 0x2000);
    const i64 major = std::max({std::abs(sinH(u.modernHeading)), std::abs(cosH(u.modernHeading)), 0xb505});
    d.top = (step << 16) / major; // diagonally it covers as many cells as straight on
    const i64 engine = std::max<i64>(traits.speed, 0x4000);
    d.accelerate = std::max<i64>(engine / (isLong(world, u) ? 16 : hasTracks ? 6 : 10), 0x800);
    d.brake = std::max<i64>(engine / 5, 0x1000);

    const i64 wayLeft = d.stopsAtTarget ? d.toTarget : d.toAnchor;
    if (d.wantsStop)
        d.speed = 0;
    else if (d.turnLeft <= 15 * kDegree)
        d.speed = d.top;
    else if (d.turnLeft <= kSharpTurn) // from there down to 2/5
        d.speed = (kSharpTurn - (4 * d.turnLeft - kSharpTurn) / 5) * d.top / kSharpTurn;
    else // tracks turn while they drive, if there is room
        d.speed = hasTracks && u.modernSpeed != 0 && wayLeft > 48 * kPixel ? d.top / 3 : 0;
    if (d.stopsAtTarget) {
        const i64 least = d.toTarget > 0 ? 0x1000 : 0; // or it would never get there
        d.speed = std::min(d.speed, std::max(speedToStopWithin(d.toTarget, d.brake), least));
    }
}

// Looks along the heading for cells whose occupants stand in the way.
static void modernLookAhead(World& world, Unit& u, ModernDrive& d) {
    constexpr i64 kStep = 6 * kPixel;
    const i64 fx = sinH(u.modernHeading);
    const i64 fy = -i64{cosH(u.modernHeading)};
    const i64 brakesWithin = i64{u.modernSpeed} * u.modernSpeed / (2 * d.brake);
    const i64 reach = std::min<i64>(brakesWithin, 30 * kPixel) + 18 * kPixel;
    int lastX = u.cellX;
    int lastY = u.cellY;
    for (i64 away = kStep; away <= reach; away += kStep) {
        const int x = cellOf(static_cast<int>(u.x + (fx * away >> 16)));
        const int y = cellOf(static_cast<int>(u.y + (fy * away >> 16)));
        if ((x == u.cellX && y == u.cellY) || (x == lastX && y == lastY)) continue;
        lastX = x;
        lastY = y;
        const Cell* cell = world.cellAt(x, y);
        if (!cell) return;
        if (!(cell->flags & cell::Units) ||
            world.canUnitUseSquare(x, y, u, static_cast<int>(u.side), passes::Nobody))
            continue;
        const Unit* other = world.modernVehicleAt(x, y);
        if (other && drivesOn(*other) && sameWay(u, *other) > kPixel / 2) continue; // within 60 degrees
        d.speed = std::min(d.speed, speedToStopWithin(away - 14 * kPixel, d.brake));
        d.block(x, y);

        // Two who meet could go round the same house to meet again: after some detours one waits to pass.
        const bool meetsAgain = other && other->modernWait != 0 && detours(u) >= kFewDetours;
        const bool willStay = !other || hasParked(*other);
        if (willStay && !meetsAgain && mayReplan(u) && cellsApart(x, y, u.destX, u.destY) >= 2) {
            planAgain(u);
            u.modernReplanTimer = kObstacleWait;
        }
        return;
    }
}

// Keeps the distance to vehicles in the lane ahead, follows them, or plans to overtake.
static void modernCheckLane(World& world, Unit& u, ModernDrive& d) {
    const i64 sine = sinH(u.modernHeading);
    const i64 cosine = cosH(u.modernHeading);
    const int aheadX = cellOf(static_cast<int>(u.x + (sine * 24 * kPixel >> 16)));
    const int aheadY = cellOf(static_cast<int>(u.y - (cosine * 24 * kPixel >> 16)));
    const bool cellsFree = !d.blocked();
    for (int y = aheadY - 1; y <= aheadY + 1; ++y)
        for (int x = aheadX - 1; x <= aheadX + 1; ++x) {
            if (!world.openCells.taken.at(x, y) || (x == u.cellX && y == u.cellY)) continue;
            const Unit* other = world.modernVehicleAt(x, y);
            if (!other || other == &u) continue;
            d.near[d.nearCount++] = other;
            // Whoever has long been held up may be waiting for this very vehicle to drive on.
            if (cellsFree && other->modernSpeed == 0 && other->modernWait >= kLongWait) continue;
            const i64 dx = i64{other->x} - u.x, dy = i64{other->y} - u.y;
            const i64 forward = (dx * sine - dy * cosine) >> 16;
            const i64 across = std::abs(dx * cosine + dy * sine) >> 16;
            const int lane = hasParked(*other) ? 12 : 20;
            if (forward <= 10 * kPixel || forward >= 48 * kPixel || across >= lane * kPixel) continue;

            const i64 along = drivesOn(*other) ? sameWay(u, *other) : 0;
            const bool follows = along > 0;
            // Closer than a cell and a tick's way, it would run into the other one's cell and stop dead.
            const int gap = along > kPixel / 2 ? 38 : isLong(world, u) || isLong(world, *other) ? 31 : 26;
            i64 allowed = speedToStopWithin(forward - gap * kPixel, d.brake);
            if (follows) allowed += along * other->modernSpeed >> 16;
            if (allowed >= d.speed) continue;
            if (allowed == 0) d.block(x, y);
            const bool isSlow = 3 * i64{other->modernSpeed} < 2 * d.top && 4 * allowed < 3 * d.top;
            const bool mayOvertake = mayReplan(u) && !(u.modernFlags & modernflag::AvoidCrowd) &&
                                     cellsApart(u.destX, u.destY, u.cellX, u.cellY) >= 4;
            if (follows && isSlow && mayOvertake) planRoundCrowd(u);
            d.speed = allowed;
        }
}

// The vehicle ahead that it would drive into at a place, though both keep to their cells.
static const Unit* touchedAt(const World& world, const Unit& u, const ModernDrive& d, int x, int y) {
    for (std::size_t i = 0; i < d.nearCount; ++i) {
        const Unit& other = *d.near[i];
        const i64 dx = i64{x} - other.x, dy = i64{y} - other.y;
        const i64 wasX = i64{u.x} - other.x, wasY = i64{u.y} - other.y;
        const i64 away = dx * dx + dy * dy;
        const i64 least = isLong(world, u) || isLong(world, other) ? kClosestLong : kClosest;
        const bool comesNearer = away < wasX * wasX + wasY * wasY;
        if (away < least * least && comesNearer && other.halfSteps == 0) return &other;
    }
    return nullptr;
}

// Out of a building that does not let it in, it may drive across the corners beside its next waypoint.
static bool leavesBuildingBy(const World& world, const Unit& u, int x, int y) {
    if (world.modernStaticPass(u.cellX, u.cellY, u) || u.modernRouteIndex >= u.modernRouteLen) return false;
    const int nextX = u.modernRouteX[u.modernRouteIndex], nextY = u.modernRouteY[u.modernRouteIndex];
    return cellsApart(nextX, nextY, u.cellX, u.cellY) <= 1 && cellsApart(x, y, u.cellX, u.cellY) <= 1 &&
           cellsApart(x, y, nextX, nextY) <= 1 && (world.cellAt(x, y)->flags & cell::Building);
}

// Moves the vehicle by its speed, sliding along what it cannot enter; true when it reached its anchor.
static bool modernAdvance(World& world, Unit& u, ModernDrive& d) {
    const i64 speed = u.modernSpeed;
    int x = u.x + static_cast<int>(sinH(u.modernHeading) * speed >> 16);
    int y = u.y - static_cast<int>(cosH(u.modernHeading) * speed >> 16);
    const bool isClose = speed > 0 ? d.toTarget <= speed && d.turnLeft < 30 * kDegree
                                   : d.toTarget > 0 && d.toTarget < 2 * kPixel && !d.wantsStop;
    const bool endsHere = isClose && d.stopsAtTarget && !isStopping(u);
    const bool arrived = endsHere && d.aimsAtAnchor;
    if (endsHere) {
        x = d.targetX;
        y = d.targetY;
        if (!arrived) u.modernSpeed = 0;
    }
    if (x == u.x && y == u.y) {
        if (arrived) u.modernSpeed = 0;
        return arrived;
    }

    bool metUnit = false;
    const auto enters = [&](int px, int py) {
        const int cx = cellOf(px), cy = cellOf(py);
        if (const Unit* other = touchedAt(world, u, d, px, py)) {
            metUnit = true;
            d.block(other->cellX, other->cellY);
            return false;
        }
        if (cx == u.cellX && cy == u.cellY) return true;
        if (!world.cellAt(cx, cy)) return false;
        if (!world.modernStaticPass(cx, cy, u)) return leavesBuildingBy(world, u, cx, cy);
        if (world.canUnitUseSquare(cx, cy, u, static_cast<int>(u.side), passes::Nobody)) return true;
        metUnit = true;
        d.block(cx, cy);
        return false;
    };
    const auto take = [&](int px, int py) {
        u.x = px;
        u.y = py;
        const int cx = cellOf(px), cy = cellOf(py);
        if (cx == u.cellX && cy == u.cellY) return;
        world.modernEnterCell(u, cx, cy);
        if (isStopping(u)) stayHere(u);
    };
    if (enters(x, y)) {
        take(x, y);
        if (arrived) u.modernSpeed = 0;
        return arrived;
    }
    const int dx = x - u.x;
    const int dy = y - u.y;
    const bool alongX = std::abs(dx) >= std::abs(dy);
    for (bool horizontal : {alongX, !alongX}) {
        const int gain = std::abs(horizontal ? dx : dy);
        if (gain == 0) continue;
        const int px = horizontal ? x : u.x;
        const int py = horizontal ? u.y : y;
        if (!enters(px, py)) continue;
        take(px, py);
        u.modernSpeed -= u.modernSpeed / 4;
        if (metUnit) {
            d.creeps = gain < speed / 8;
        } else if (horizontal != alongX && u.modernReplanTimer == 0) {
            planAgain(u); // something was built across its way: do not creep along it
            u.modernReplanTimer = kObstacleWait;
        }
        return false;
    }
    u.modernSpeed = 0;
    if (!metUnit) planAgain(u); // only the ground is in the way
    return false;
}

// The facing of the turret: toward what the vehicle fights, else straight ahead.
static int modernTurretFacing(const World& world, const Unit& u) {
    const int side = static_cast<int>(u.targetSide), slot = static_cast<int>(u.targetSlot);
    const bool firesAtCell = u.state == UnitState::AttackTile || u.state == UnitState::AttackingBlocker;
    const bool firesAtUnit = u.state == UnitState::AttackUnit || u.state == UnitState::Guarding;
    const Unit* unit = firesAtUnit ? world.unit(side, slot) : nullptr;
    const Building* building = u.state == UnitState::AttackBuilding ? world.building(side, slot) : nullptr;
    if (!firesAtCell && !unit && !building) return facingOf(u.modernHeading);

    int cellX = u.destX, cellY = u.destY;
    if (building) world.closestBuildingTile(u.cellX, u.cellY, *building, cellX, cellY);
    const int dx = pixelOf(unit ? unit->x : cellCentre(cellX)) - pixelOf(u.x);
    const int dy = pixelOf(unit ? unit->y : cellCentre(cellY)) - pixelOf(u.y);
    return dx == 0 && dy == 0 ? 0 : (((headingOf(dx, dy) >> 4) + 64) >> 7) & 31;
}

// ---------------------------------------------------------------- Held up

// Whether it is time for what a vehicle does every so many ticks of its wait, from the `first` one on.
static bool isDue(int waited, int interval, int first = 0) {
    return waited >= first && (waited - first) % interval == 0;
}

// One more tick in which the vehicle stands because of whoever is on cell x, y.
static void modernHeldUp(World& world, Unit& u, int x, int y) {
    const int waited = ++u.modernWait;
    World::countDelay(u, 1);
    const Unit* vehicle = world.modernVehicleAt(x, y);
    int side = 0, slot = 0;
    const Unit* other = vehicle ? vehicle : world.getUnitOnTile(x * 32, y * 32, side, slot, false);
    const u32 owner = vehicle ? vehicle->side : world.cellAt(x, y)->flags & cell::Side;
    const bool isFriend = world.alliance[u.side][owner] == 0, isEnemy = world.alliance[u.side][owner] == 1;

    if (travels(u)) {
        if (isDue(waited, 8, kPassWait) && world.changePlaces(u, x, y)) return;
        // Whoever fires from the edge of his cell leaves no way past it. Attackers wait behind him.
        if (waited == kPassWait && isFriend && vehicle && attacks(*vehicle) && hasParked(*vehicle))
            World::modernToMiddle(world.sides[vehicle->side].units[vehicle->slot]);
        if (waited == kShootWait && isEnemy && world.templateOf(u).primaryWeapon != -1)
            return world.attackBlocker(u, x, y);
    }
    if (!isEnemy) {
        const bool rests = other && other->stepsLeft == 0 &&
                           (other->state == UnitState::Idle || other->state == UnitState::Guarding);
        // Whoever makes room disturbs nobody's rest for it, or two of them would ask each other for ever.
        if (rests && u.state != UnitState::MovingAway) getPastResting(world, u, x, y);
        if (vehicle && !isPullingOver(u) && settleWhoYields(world, u, *vehicle)) return;
    }
    planElsewhere(world, u);
}

// Gets past somebody who rests on cell x, y: by a way round him, unless he is beside its destination. If that
// does not help, he is asked to make room.
static void getPastResting(World& world, Unit& u, int x, int y) {
    constexpr int kNoWayRound = 12, kAskAgain = 40;
    const int waited = u.modernWait;
    bool asks = false;
    if (cellsApart(x, y, u.destX, u.destY) <= 1)
        asks = waited == kFirstTry || isDue(waited, kAskAgain);
    else if (u.modernFlags & modernflag::AvoidCrowd) // it has found a way round
        asks = isDue(waited, kAskAgain, 2 * kAskAgain);
    else if (waited == kFirstTry)
        planRoundCrowd(u);
    else
        asks = waited == kNoWayRound || isDue(waited, kAskAgain, kAskAgain);
    if (asks) world.askUnitsOnTileToMoveAway(&u, x, y);
}

// Whether a vehicle is held up and has another one right ahead, within 60 degrees.
static bool waitsBefore(const Unit& u, const Unit& other) {
    if (u.modernSpeed != 0 || u.modernWait == 0) return false;
    const i64 dx = i64{other.x} - u.x, dy = i64{other.y} - u.y;
    const i64 forward = (dx * sinH(u.modernHeading) - dy * cosH(u.modernHeading)) >> 16;
    return 2 * forward > dist16(dx, dy);
}

// Of two vehicles that face each other one pulls over. False when the vehicle has to help itself otherwise.
static bool settleWhoYields(World& world, Unit& u, const Unit& other) {
    constexpr int kOthersTurn = 96;
    const int waited = u.modernWait;
    if (isPullingOver(other)) return waited < kLongestPullOver;
    if (!waitsBefore(other, u)) return false;
    const auto rank = [](const Unit& each) { // who comes from a dock is let out
        return std::tuple(each.state == UnitState::MovingToRefinery, each.side, each.slot);
    };
    const bool canYield = World::modernCanYield(u);
    if (canYield && (!World::modernCanYield(other) || rank(u) > rank(other)))
        return isDue(waited, 12, kFirstTry) && world.modernPullOver(u, other);
    // If the other one finds no room, this one looks for it.
    const bool helps = canYield && isDue(waited, kOthersTurn / 2, kOthersTurn / 2);
    return (helps && world.modernPullOver(u, other)) || waited < kOthersTurn;
}

// Now and then it plans a way round everybody. Close to its destination it stays where it is in the end.
static void planElsewhere(const World& world, Unit& u) {
    if (!isDue(u.modernWait, 24)) return;
    if (u.modernWait >= kLongWait && u.state != UnitState::MovingToHarvest &&
        cellsApart(u.destX, u.destY, u.cellX, u.cellY) <= 2 &&
        world.openGround(u.cellX, u.cellY, u.destX, u.destY, u)) {
        u.destX = u.cellX;
        u.destY = u.cellY;
    } else {
        planRoundCrowd(u);
    }
}

bool World::modernMovingVehicleNear(const Unit& u) const {
    for (int y = u.cellY - 1; y <= u.cellY + 1; ++y)
        for (int x = u.cellX - 1; x <= u.cellX + 1; ++x) {
            const Unit* other = modernVehicleAt(x, y);
            if (other && other != &u && other->modernSpeed > 0) return true;
        }
    return false;
}

// Whether a pixel keeps clear of a way, which leads straight from point to point.
static bool isClearOf(std::span<const PathPoint> way, int x, int y) {
    constexpr i64 kClear = 28;
    for (std::size_t i = 0; i + 1 < way.size(); ++i) {
        const auto [fromX, fromY] = way[i];
        const i64 dx = way[i + 1].x - fromX, dy = way[i + 1].y - fromY;
        const i64 whole = std::max<i64>(dx * dx + dy * dy, 1);
        const i64 along = std::clamp<i64>((x - fromX) * dx + (y - fromY) * dy, 0, whole);
        const i64 awayX = x - (fromX + dx * along / whole), awayY = y - (fromY + dy * along / whole);
        if (awayX * awayX + awayY * awayY < kClear * kClear) return false;
    }
    return true;
}

// Looks for the nearest free cell beside the other one's way, and sets out for it.
bool World::modernPullOver(Unit& u, const Unit& other) {
    // Where the other one wants to drive; if that is not far, then straight on from there.
    std::array<PathPoint, 18> way; // in pixels
    std::size_t points = 0;
    way[points++] = {pixelOf(other.x), pixelOf(other.y)};
    for (int i = other.modernRouteIndex; i < other.modernRouteLen; ++i)
        way[points++] = {pixelOf(cellCentre(other.modernRouteX[i])),
                         pixelOf(cellCentre(other.modernRouteY[i]))};
    if (points == 1) way[points++] = {pixelOf(u.x), pixelOf(u.y)};
    if (points == 2) {
        const int dx = way[1].x - way[0].x, dy = way[1].y - way[0].y;
        const int length = std::max({std::abs(dx), std::abs(dy), 1});
        way[points++] = {way[1].x + dx * 64 / length, way[1].y + dy * 64 / length};
    }

    constexpr int kMostSteps = 8;
    constexpr int kWindow = 2 * kMostSteps + 1; // the cells looked at, with the vehicle's own in the middle
    constexpr int kMiddle = kMostSteps * kWindow + kMostSteps;
    std::array<i16, kWindow * kWindow> parent;
    std::array<u8, kWindow * kWindow> depth{};
    std::array<i16, kWindow * kWindow> queue;
    parent.fill(-1);
    parent[kMiddle] = kMiddle;
    std::size_t head = 0;
    std::size_t tail = 0;
    queue[tail++] = kMiddle;
    const auto cellX = [&u](int place) { return u.cellX + place % kWindow - kMostSteps; };
    const auto cellY = [&u](int place) { return u.cellY + place / kWindow - kMostSteps; };
    const auto open = [&](int x, int y) {
        const Cell* cell = cellAt(x, y);
        return cell && modernStaticPass(x, y, u) && !(cell->flags & cell::Units);
    };
    while (head < tail) {
        const int from = queue[head++];
        if (depth[from] == kMostSteps) continue;
        for (int i = 0; i < 8; ++i) {
            const auto [dx, dy] = kNeighbours[i];
            // Within its steps, nothing leads out of the window.
            const int next = from + dy * kWindow + dx;
            const int x = cellX(next), y = cellY(next);
            if (parent[next] != -1 || !open(x, y)) continue;
            const bool isDiagonal = dx && dy;
            if (isDiagonal && !(open(x - dx, y) && open(x, y - dy))) continue;
            parent[next] = static_cast<i16>(from);
            depth[next] = static_cast<u8>(depth[from] + 1);
            if (!isClearOf({way.data(), points}, x * 32 + 16, y * 32 + 16) ||
                modernGoalTaken(x, y, u, false)) {
                queue[tail++] = static_cast<i16>(next);
                continue;
            }
            u.modernRouteLen = depth[next];
            u.modernRouteIndex = 0;
            for (int place = next, step = depth[next]; place != kMiddle; place = parent[place]) {
                --step;
                u.modernRouteX[step] = static_cast<u8>(cellX(place));
                u.modernRouteY[step] = static_cast<u8>(cellY(place));
            }
            u.modernFlags &= ~(modernflag::Stopping | modernflag::AvoidCrowd);
            u.modernFlags |= modernflag::RouteCut | modernflag::PullingOver;
            u.modernWait = 0;
            return true;
        }
    }
    return false;
}

} // namespace vyr::game
