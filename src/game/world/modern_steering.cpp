// One tick of driving under the modern movement: heading, speed, the vehicles ahead, and what a vehicle does
// when it is held up. Everything is integer arithmetic.
#include "game/world/world.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <tuple>

namespace vyr::game {

namespace {

constexpr int kPixel = 1 << 16;
constexpr int kSharpTurn = 10920;         // about 60 degrees
constexpr i64 kClosest = 18 * kPixel;     // between the middles of two vehicles
constexpr i64 kClosestLong = 25 * kPixel; // if one of them has a long body
constexpr int kDetour = 16;               // ticks
constexpr i16 kReplanWait = 8;            // ticks at least between two routes to a moving target
constexpr int kMayBeOff = 8;              // of so many cells on the way, the target may be one off

// How many ticks a vehicle is held up before it ...
constexpr int kFirstTry = 6;          // does anything about it
constexpr int kPassWait = 16;         // tries to change places
constexpr int kShootWait = 30;        // shoots an enemy out of its way
constexpr int kLongWait = 72;         // puts up with a place close to its destination
constexpr int kLongestPullOver = 150; // drives on from where it made room, though the traffic has not passed

i64 isqrt(i64 value) {
    return squareRoot(static_cast<u64>(std::max<i64>(value, 0)));
}

bool isLong(const formats::UnitTemplate& traits) {
    return traits.kind == kind::Harvester || traits.kind == kind::Mcv;
}

bool isPullingOver(const Unit& u) {
    return u.modernFlags & modernflag::PullingOver;
}
// Whether it stands and does not mean to drive on.
bool hasParked(const Unit& u) {
    return u.modernSpeed == 0 && u.stepsLeft == 0;
}

void planAgain(Unit& u) {
    u.modernGoalX = -1;
}
void planRoundCrowd(Unit& u) {
    u.modernFlags |= modernflag::AvoidCrowd;
    planAgain(u);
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
    i64 toTarget = 0;             // its distance
    i64 toAnchor = 0;
    bool brakeToAnchor = false;
    bool brakeToWaypoint = false;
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
    if (u.modernWait != 0 && (((ticks ^ u.slot) & 7) == 0 || u.targetSlot != kNoSlot) &&
        !unitIsHiddenStealth(u) && u.state == UnitState::Moving && unitAutoTarget(u) &&
        (u.flags & unit::FreshOrder)) {
        u.stepsLeft = u.modernSpeed != 0;
        u.stepX = u.modernAnchorX;
        u.stepY = u.modernAnchorY;
        return modernLeave(u, true);
    }

    // Does the destination ask for a new route?
    const auto stopping = [&u] { return (u.modernFlags & modernflag::Stopping) != 0; };
    const bool newGoal = u.destX != u.modernGoalX || u.destY != u.modernGoalY;
    if (newGoal && (u.modernFlags & modernflag::AvoidCrowd)) {
        ++u.waitTimer; // one way after the other round a crowd ended before the next vehicle
        countDelay(u, kDetour);
    }
    if (newGoal) {
        // Whoever cannot reach a dock or a target asks anew each tick: it looks now and then.
        if ((seeksDock(u) || attacks(u)) && u.modernReplanTimer != 0 && u.modernRouteLen == 0 &&
            u.modernSpeed == 0 && u.cellX == u.modernGoalX && u.cellY == u.modernGoalY) {
            u.destX = u.cellX;
            u.destY = u.cellY;
            countDelay(u, 1);
            return modernStop(u, u.modernAnchorX, u.modernAnchorY, false);
        }
        if (!(attacks(u) && u.modernRouteLen != 0 && u.modernGoalX != -1 && u.modernReplanTimer != 0)) {
            u.modernReplanTimer = kReplanWait;
            u.modernFlags &= ~(modernflag::Stopping | modernflag::RouteCut | modernflag::PullingOver);
            if (attacksObject(u) && u.modernGoalX >= 0 &&
                cellsApart(u.destX, u.destY, u.modernGoalX, u.modernGoalY) > 2)
                countDelay(u, kDetour); // its place to fire from changes to and fro
            if (u.destX == u.cellX && u.destY == u.cellY) {
                u.modernGoalX = static_cast<i16>(u.destX);
                u.modernGoalY = static_cast<i16>(u.destY);
                u.modernAnchorX = u.x;
                u.modernAnchorY = u.y;
                u.modernRouteLen = u.modernRouteIndex = 0;
                if (u.modernSpeed == 0) return modernStop(u, u.x, u.y, false);
                u.modernFlags |= modernflag::Stopping;
            } else if (!modernPlan(u)) {
                u.modernSpeed = 0;
                return modernStop(u, u.modernAnchorX, u.modernAnchorY, false);
            }
        }
    } else if (u.modernSpeed == 0 && u.cellX == u.destX && u.cellY == u.destY &&
               (stopping() || (u.x == u.modernAnchorX && u.y == u.modernAnchorY))) {
        u.modernFlags &= ~modernflag::Stopping;
        return modernStop(u, u.modernAnchorX, u.modernAnchorY, false);
    }

    // Having pulled over, it waits until the traffic has passed.
    if ((u.modernFlags & modernflag::PullingOver) && u.modernRouteLen != 0 &&
        u.modernRouteIndex + 1 >= u.modernRouteLen && u.modernSpeed == 0 &&
        u.x == cellCentre(u.modernRouteX[u.modernRouteLen - 1]) &&
        u.y == cellCentre(u.modernRouteY[u.modernRouteLen - 1])) {
        ++u.modernWait;
        if (u.modernWait > 11 && (u.modernWait > 149 || !modernMovingVehicleNear(u))) {
            u.modernFlags &= ~(modernflag::RouteCut | modernflag::PullingOver);
            u.modernGoalX = -1;
            u.modernWait = 0;
        }
        return modernStop(u, u.modernAnchorX, u.modernAnchorY, true);
    }

    if (!stopping() && !modernCheckGoal(*this, u))
        return modernStop(u, u.modernAnchorX, u.modernAnchorY, false);

    ModernDrive d;
    if (!modernAim(*this, u, d)) {
        u.stepsLeft = u.modernSpeed != 0;
        return modernLeave(u, true);
    }
    modernChooseSpeed(*this, u, d);
    if (d.speed > 0) modernLookAhead(*this, u, d);
    if (d.speed > 0 || u.modernSpeed > 0) modernCheckLane(*this, u, d);
    if (u.modernSpeed < d.speed)
        u.modernSpeed = static_cast<int>(std::min<i64>(u.modernSpeed + d.accelerate, d.speed));
    else
        u.modernSpeed = static_cast<int>(std::max<i64>(u.modernSpeed - d.brake, d.speed));

    const bool arrived = modernAdvance(*this, u, d);
    // Who creeps along another one, or only ever sets out, is held up like one who stands.
    if (d.creeps) u.modernSpeed = 0;
    if (u.modernSpeed > d.accelerate)
        u.modernWait = 0;
    else if (!d.wantsStop && !arrived && d.turnLeft <= kSharpTurn && d.blocked())
        modernHeldUp(*this, u, d.blockX, d.blockY);
    if (u.halfSteps != 0) return modernLeave(u, true); // on its way past another one
    if (templateOf(u).hasTurret) rotateTurret(u, modernTurretFacing(*this, u));

    if (arrived || (u.modernSpeed == 0 && stopping())) {
        if (stopping()) {
            u.destX = u.cellX;
            u.destY = u.cellY;
            u.modernGoalX = static_cast<i16>(u.cellX);
            u.modernGoalY = static_cast<i16>(u.cellY);
        }
        u.modernFlags &= ~modernflag::Stopping;
        u.modernAnchorX = u.x;
        u.modernAnchorY = u.y;
        return modernStop(u, u.x, u.y, u.destX != u.cellX || u.destY != u.cellY);
    }
    u.stepX = u.modernAnchorX;
    u.stepY = u.modernAnchorY;
    const bool means = u.modernSpeed != 0 ||
                       (!d.wantsStop && (u.modernHeading != d.desired || (d.toTarget != 0 && !d.blocked())));
    u.stepsLeft = means;
    return modernLeave(u, true);
}

static void modernHousekeeping(World& world, Unit& u) {
    if (u.modernHeading < 0 || facingOf(u.modernHeading) != u.facing) u.modernHeading = u.facing << 11;
    if (u.x != u.modernLastX || u.y != u.modernLastY) {
        u.modernSpeed = 0;
        u.modernGoalX = -1;
    }
    const bool reserved = u.flags & unit::HoldsNextCell;
    if (reserved && (u.nextCellX != u.cellX || u.nextCellY != u.cellY)) {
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
    const int x = u.x >> 21;
    const int y = u.y >> 21;
    const bool there = !reserved || (x == u.nextCellX && y == u.nextCellY);
    if (there) u.flags &= ~unit::HoldsNextCell; // taken over in the middle of a step
    if (there && (x != u.cellX || y != u.cellY) && world.cellAt(x, y)) world.modernEnterCell(u, x, y);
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
            usable = world.canUnitUseSquare(u.destX, u.destY, u, static_cast<int>(u.side), 0);
    }
    if (usable) return true;
    if (world.modernPickFreeGoal(u)) return world.modernPlan(u);
    if (u.modernSpeed != 0) return true;
    u.modernRouteLen = u.modernRouteIndex = 0;
    u.destX = u.cellX;
    u.destY = u.cellY;
    u.modernGoalX = static_cast<i16>(u.cellX);
    u.modernGoalY = static_cast<i16>(u.cellY);
    return false;
}

// Chooses the point to drive at and turns toward it; false when the route's end asks for the next part.
static bool modernAim(World& world, Unit& u, ModernDrive& d) {
    const auto aim = [&d](int x, int y) {
        d.targetX = x;
        d.targetY = y;
    };
    const bool stopping = u.modernFlags & modernflag::Stopping;
    aim(u.modernAnchorX, u.modernAnchorY);
    d.brakeToAnchor = true;
    if (stopping) {
        d.wantsStop = true;
    } else {
        d.wantsStop = world.modernWantsStop(u);
        for (; u.modernRouteIndex < u.modernRouteLen; ++u.modernRouteIndex) {
            const int i = u.modernRouteIndex;
            const int x = cellCentre(u.modernRouteX[i]);
            const int y = cellCentre(u.modernRouteY[i]);
            const i64 distance = dist16(x - u.x, y - u.y);
            if (i + 1 == u.modernRouteLen) {
                if (!(u.modernFlags & modernflag::RouteCut)) break;
                d.brakeToAnchor = false;
                if (u.modernFlags & modernflag::PullingOver) {
                    d.brakeToWaypoint = true;
                } else if (distance < 0xa0000) {
                    ++u.modernRouteIndex;
                    u.modernGoalX = -1;
                    return false;
                }
                aim(x, y);
                break;
            }
            // Whether the corner can be cut is looked up every fourth tick: a pixel or two make no
            // difference.
            if (distance >= 0xa0000 && (distance >= 0x400000 || ((world.ticks ^ u.slot) & 3) != 0 ||
                                        !world.modernLineClear(u, u.x, u.y, cellCentre(u.modernRouteX[i + 1]),
                                                               cellCentre(u.modernRouteY[i + 1])))) {
                aim(x, y);
                d.brakeToAnchor = false;
                break;
            }
        }
    }
    d.toAnchor = dist16(u.modernAnchorX - u.x, u.modernAnchorY - u.y);
    d.toTarget = dist16(d.targetX - u.x, d.targetY - u.y);
    d.desired = d.toTarget >= 0x8000 && !stopping ? headingOf(i64{d.targetX} - u.x, i64{d.targetY} - u.y)
                                                  : u.modernHeading;
    const int most = 2048 / (world.templateOf(u).bodyTurnDelay + 1);
    const int turn = std::clamp<int>(static_cast<i16>(d.desired - u.modernHeading), -most, most);
    u.modernHeading = (u.modernHeading + turn) & 0xffff;
    d.turnLeft = std::abs(static_cast<i16>(d.desired - u.modernHeading));
    return true;
}

static void modernChooseSpeed(const World& world, const Unit& u, ModernDrive& d) {
    const auto& traits = world.templateOf(u);
    const i64 step = std::max(world.stepSpeed(u).first, 0x2000);
    const i64 major = std::max({std::abs(sinH(u.modernHeading)), std::abs(cosH(u.modernHeading)), 0xb505});
    d.top = (step << 16) / major;
    const i64 engine = std::max<i64>(traits.speed, 0x4000);
    const int slow = traits.kind == kind::Harvester || traits.kind == kind::Mcv ? 16
                     : traits.speedClass == speedclass::Tracks                  ? 6
                                                                                : 10;
    d.accelerate = std::max<i64>(engine / slow, 0x800);
    d.brake = std::max<i64>(engine / 5, 0x1000);
    if (d.wantsStop)
        d.speed = 0;
    else if (d.turnLeft <= 2730)
        d.speed = d.top;
    else if (d.turnLeft <= kSharpTurn)
        d.speed = (kSharpTurn - ((4 * d.turnLeft - kSharpTurn) & 0xffff) / 5) * d.top / kSharpTurn;
    else
        d.speed = traits.speedClass == speedclass::Tracks &&
                          (d.brakeToWaypoint ? d.toTarget : d.toAnchor) > 0x300000 && u.modernSpeed != 0
                      ? d.top / 3
                      : 0;
    const auto stopWithin = [&d](i64 distance) {
        d.speed = std::min(d.speed, std::max<i64>(isqrt(distance * 2 * d.brake), distance > 0 ? 4096 : 0));
    };
    if (d.brakeToAnchor) stopWithin(d.toAnchor);
    if (d.brakeToWaypoint) stopWithin(d.toTarget);
}

// Looks along the heading for cells whose occupants stand in the way.
static void modernLookAhead(World& world, Unit& u, ModernDrive& d) {
    const i64 fx = sinH(u.modernHeading);
    const i64 fy = -i64{cosH(u.modernHeading)};
    const i64 reach =
        std::min<i64>(i64{u.modernSpeed} * u.modernSpeed / (2 * d.brake), 30 * kPixel) + 12 * kPixel;
    int lastX = u.cellX;
    int lastY = u.cellY;
    for (i64 s = 6 * kPixel; s - 6 * kPixel <= reach; s += 6 * kPixel) {
        const int x = static_cast<int>(u.x + (fx * s >> 16)) >> 21;
        const int y = static_cast<int>(u.y + (fy * s >> 16)) >> 21;
        if ((x == u.cellX && y == u.cellY) || (x == lastX && y == lastY)) continue;
        lastX = x;
        lastY = y;
        const Cell* cell = world.cellAt(x, y);
        if (!cell) return;
        if (!(cell->flags & cell::Units) || world.canUnitUseSquare(x, y, u, static_cast<int>(u.side), 0))
            continue;
        const Unit* other = world.modernVehicleAt(x, y);
        if (other && other->modernSpeed > 0 && other->stepsLeft != 0 &&
            fx * sinH(other->modernHeading) - fy * cosH(other->modernHeading) > 0x8000ffff)
            continue; // it drives on ahead
        const i64 room = ((s - 14 * kPixel) / (2 * kPixel)) * (2 * kPixel);
        d.speed = std::min(d.speed, s <= 14 * kPixel ? 0 : isqrt(room * 2 * d.brake));
        d.block(x, y);
        const bool standing = !other || (other->modernSpeed == 0 && other->stepsLeft == 0);
        // Two who meet could go round the same house to meet again: after some detours one waits to pass.
        const bool meetsAgain = other && other->modernWait != 0 && u.waitTimer >= kFewDetours;
        if (standing && !meetsAgain && !(u.modernFlags & (modernflag::Stopping | modernflag::PullingOver)) &&
            u.modernReplanTimer == 0 && cellsApart(x, y, u.destX, u.destY) >= 2) {
            u.modernGoalX = -1;
            u.modernReplanTimer = 16;
        }
        return;
    }
}

// Keeps the distance to vehicles in the lane ahead, follows them, or plans to overtake.
static void modernCheckLane(World& world, Unit& u, ModernDrive& d) {
    const i64 sine = sinH(u.modernHeading);
    const i64 cosine = cosH(u.modernHeading);
    const int aheadX = static_cast<int>(u.x + (sine * 24 * kPixel >> 16)) >> 21;
    const int aheadY = static_cast<int>(u.y - (cosine * 24 * kPixel >> 16)) >> 21;
    const bool cellsFree = !d.blocked();
    for (int y = aheadY - 1; y <= aheadY + 1; ++y)
        for (int x = aheadX - 1; x <= aheadX + 1; ++x) {
            if (!world.openCells.taken.at(x, y) || (x == u.cellX && y == u.cellY)) continue;
            const Unit* other = world.modernVehicleAt(x, y);
            if (!other || other == &u) continue;
            d.near[d.nearCount++] = other;
            // Whoever has long been held up may be waiting for this very vehicle to drive on.
            if (cellsFree && other->modernSpeed == 0 && other->modernWait >= kLongWait) continue;
            const i64 rx = i64{other->x} - u.x;
            const i64 ry = i64{other->y} - u.y;
            const i64 forward = (rx * sine - ry * cosine) >> 16;
            const i64 across = std::abs(rx * cosine + ry * sine) >> 16;
            const int half = other->modernSpeed != 0 || other->stepsLeft != 0 ? 20 : 12;
            if (forward <= 10 * kPixel || forward >= 48 * kPixel || across >= half * kPixel) continue;
            bool follows = false;
            const i64 room =
                forward -
                (isLong(world.templateOf(u)) || isLong(world.templateOf(*other)) ? 31 : 26) * kPixel;
            i64 allowed = room <= 0 ? 0 : isqrt(room * 2 * d.brake);
            if (other->modernSpeed > 0 && other->stepsLeft != 0) {
                const i64 dot =
                    (sine * sinH(other->modernHeading) + cosine * cosH(other->modernHeading)) >> 16;
                follows = dot > 0;
                if (follows) allowed += dot * other->modernSpeed >> 16;
            }
            if (allowed >= d.speed) continue;
            if (allowed == 0) d.block(x, y);
            if (follows && 3 * i64{other->modernSpeed} < 2 * d.top && 4 * allowed < 3 * d.top &&
                !(u.modernFlags &
                  (modernflag::AvoidCrowd | modernflag::PullingOver | modernflag::Stopping)) &&
                u.modernReplanTimer == 0 && cellsApart(u.destX, u.destY, u.cellX, u.cellY) >= 4) {
                u.modernFlags |= modernflag::AvoidCrowd;
                u.modernGoalX = -1;
            }
            d.speed = allowed;
        }
}

// Moves the vehicle by its speed, sliding along what it cannot enter; true when it reached its anchor.
static bool modernAdvance(World& world, Unit& u, ModernDrive& d) {
    const bool stopping = u.modernFlags & modernflag::Stopping;
    const i64 speed = u.modernSpeed;
    int x = u.x + static_cast<int>(sinH(u.modernHeading) * speed >> 16);
    int y = u.y - static_cast<int>(cosH(u.modernHeading) * speed >> 16);
    bool arrived = false;
    if (speed > 0) {
        if (d.brakeToAnchor && !stopping && d.toAnchor <= speed && d.turnLeft <= 5459) {
            x = u.modernAnchorX;
            y = u.modernAnchorY;
            arrived = true;
        } else if (d.brakeToWaypoint && d.toTarget <= speed && d.turnLeft <= 5459) {
            x = d.targetX;
            y = d.targetY;
            u.modernSpeed = 0;
        }
    } else if (d.brakeToAnchor && !stopping && !d.wantsStop && d.toAnchor > 0 && d.toAnchor < 0x20000) {
        x = u.modernAnchorX;
        y = u.modernAnchorY;
        arrived = true;
    } else if (d.brakeToWaypoint && !d.wantsStop && d.toTarget > 0 && d.toTarget < 0x20000) {
        x = d.targetX;
        y = d.targetY;
    }
    if (x == u.x && y == u.y) {
        if (arrived) u.modernSpeed = 0;
        return arrived;
    }

    bool metUnit = false;
    int blockerX = 0, blockerY = 0;
    const bool leavesBuilding = !world.modernStaticPass(u.cellX, u.cellY, u);
    // No vehicle drives into another one, though both keep to their cells.
    const auto touches = [&](int px, int py) {
        for (std::size_t i = 0; i < d.nearCount; ++i) {
            const Unit& other = *d.near[i];
            const i64 dx = i64{px} - other.x, dy = i64{py} - other.y;
            const i64 wasX = i64{u.x} - other.x, wasY = i64{u.y} - other.y;
            const i64 away = dx * dx + dy * dy;
            const i64 least =
                isLong(world.templateOf(u)) || isLong(world.templateOf(other)) ? kClosestLong : kClosest;
            if (away >= least * least || away >= wasX * wasX + wasY * wasY || other.halfSteps != 0) continue;
            if (!metUnit) {
                metUnit = true;
                blockerX = other.cellX;
                blockerY = other.cellY;
            }
            return true;
        }
        return false;
    };
    const auto enters = [&](int px, int py) {
        const int cx = px >> 21;
        const int cy = py >> 21;
        if (touches(px, py)) return false;
        if (cx == u.cellX && cy == u.cellY) return true;
        if (px < 0 || py < 0 || !world.cellAt(cx, cy)) return false;
        if (!world.modernStaticPass(cx, cy, u)) {
            if (!leavesBuilding || u.modernRouteIndex >= u.modernRouteLen) return false;
            const int wx = u.modernRouteX[u.modernRouteIndex];
            const int wy = u.modernRouteY[u.modernRouteIndex];
            return cellsApart(wx, wy, u.cellX, u.cellY) <= 1 && cellsApart(cx, cy, u.cellX, u.cellY) <= 1 &&
                   cellsApart(cx, cy, wx, wy) <= 1 &&
                   (world.cells[static_cast<size_t>(cy * world.width + cx)].flags & cell::Building);
        }
        if (world.canUnitUseSquare(cx, cy, u, static_cast<int>(u.side), 0)) return true;
        if (!metUnit) {
            metUnit = true;
            blockerX = cx;
            blockerY = cy;
        }
        return false;
    };
    const auto take = [&](int px, int py) {
        u.x = px;
        u.y = py;
        const int cx = px >> 21;
        const int cy = py >> 21;
        if (cx == u.cellX && cy == u.cellY) return;
        world.modernEnterCell(u, cx, cy);
        if (!stopping) return;
        u.destX = cx;
        u.destY = cy;
        u.modernGoalX = static_cast<i16>(cx);
        u.modernGoalY = static_cast<i16>(cy);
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
            d.block(blockerX, blockerY);
            d.creeps = gain < speed / 8;
        } else if (horizontal != alongX && u.modernReplanTimer == 0) {
            u.modernGoalX = -1; // something was built across its way: do not creep along it
            u.modernReplanTimer = 16;
        }
        return false;
    }
    u.modernSpeed = 0;
    if (metUnit)
        d.block(blockerX, blockerY);
    else
        u.modernGoalX = -1; // only the ground is in the way: plan again
    return false;
}

static int modernTurretFacing(const World& world, const Unit& u) {
    int x = 0, y = 0;
    if (u.state == UnitState::AttackTile || u.state == UnitState::AttackingBlocker) {
        x = u.destX * 32 + 16;
        y = u.destY * 32 + 16;
    } else {
        const bool guards = u.state == UnitState::Guarding;
        if ((!guards && u.state != UnitState::AttackUnit && u.state != UnitState::AttackBuilding) ||
            u.targetSlot == kNoSlot || u.targetSide > 7)
            return facingOf(u.modernHeading);
        const Unit* target = u.state == UnitState::AttackBuilding
                                 ? nullptr
                                 : world.unit(static_cast<int>(u.targetSide), static_cast<int>(u.targetSlot));
        const Building* b =
            u.state == UnitState::AttackBuilding
                ? world.building(static_cast<int>(u.targetSide), static_cast<int>(u.targetSlot))
                : nullptr;
        if (target) {
            x = target->x >> 16;
            y = target->y >> 16;
        } else if (b) {
            world.closestBuildingTile(u.cellX, u.cellY, *b, x, y);
            x = x * 32 + 16;
            y = y * 32 + 16;
        } else {
            return facingOf(u.modernHeading);
        }
    }
    const int dx = x - (u.x >> 16);
    const int dy = y - (u.y >> 16);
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

bool World::modernPullOver(Unit& u, const Unit& other) {
    struct Point {
        i64 x, y;
    };
    // Where the other one wants to drive.
    std::array<Point, 18> way;
    size_t points = 0;
    way[points++] = {other.x >> 16, other.y >> 16};
    for (int i = other.modernRouteIndex; i < other.modernRouteLen; ++i)
        way[points++] = {other.modernRouteX[i] * 32 + 16, other.modernRouteY[i] * 32 + 16};
    if (points == 1) way[points++] = {u.x >> 16, u.y >> 16};
    if (points == 2) {
        const Point v{way[1].x - way[0].x, way[1].y - way[0].y};
        const i64 length = std::max<i64>({std::abs(v.x), std::abs(v.y), 1});
        way[points++] = {way[1].x + v.x * 64 / length, way[1].y + v.y * 64 / length};
    }
    const auto clearOfWay = [&](i64 px, i64 py) {
        for (size_t i = 0; i + 1 < points; ++i) {
            const Point a = way[i];
            const Point v{way[i + 1].x - a.x, way[i + 1].y - a.y};
            const i64 length = v.x * v.x + v.y * v.y;
            i64 along = (px - a.x) * v.x + (py - a.y) * v.y;
            along = std::clamp<i64>(along, 0, length);
            const i64 nx = length ? a.x + v.x * along / length : a.x;
            const i64 ny = length ? a.y + v.y * along / length : a.y;
            if ((px - nx) * (px - nx) + (py - ny) * (py - ny) < 784) return false;
        }
        return true;
    };

    constexpr int kWindow = 17;
    constexpr int kCentre = 144;
    std::array<i16, kWindow * kWindow> parent;
    std::array<u8, kWindow * kWindow> depth{};
    std::array<i16, kWindow * kWindow> queue;
    parent.fill(-1);
    parent[kCentre] = kCentre;
    size_t head = 0;
    size_t tail = 0;
    queue[tail++] = kCentre;
    const auto open = [&](int x, int y) {
        const Cell* cell = cellAt(x, y);
        return cell && modernStaticPass(x, y, u) && !(cell->flags & cell::Units);
    };
    while (head < tail) {
        const int from = queue[head++];
        if (depth[from] > 7) continue;
        const int wx = from % kWindow;
        const int wy = from / kWindow;
        for (int i = 0; i < 8; ++i) {
            const auto [dx, dy] = kNeighbours[i];
            const int nx = wx + dx;
            const int ny = wy + dy;
            if (nx < 0 || ny < 0 || nx >= kWindow || ny >= kWindow) continue;
            const int next = ny * kWindow + nx;
            const int x = u.cellX + nx - 8;
            const int y = u.cellY + ny - 8;
            if (parent[next] != -1 || !open(x, y)) continue;
            if (i >= 4 && !(open(x - dx, y) && open(x, y - dy))) continue;
            parent[next] = static_cast<i16>(from);
            depth[next] = static_cast<u8>(depth[from] + 1);
            if (!clearOfWay(x * 32 + 16, y * 32 + 16) || modernGoalTaken(x, y, u, false)) {
                queue[tail++] = static_cast<i16>(next);
                continue;
            }
            u.modernRouteLen = depth[next];
            u.modernRouteIndex = 0;
            for (int cell = next, step = depth[next]; cell != kCentre; cell = parent[cell]) {
                --step;
                u.modernRouteX[step] = static_cast<u8>(u.cellX + cell % kWindow - 8);
                u.modernRouteY[step] = static_cast<u8>(u.cellY + cell / kWindow - 8);
            }
            u.modernFlags = (u.modernFlags & 0xf0) | modernflag::RouteCut | modernflag::PullingOver;
            u.modernWait = 0;
            return true;
        }
    }
    return false;
}

} // namespace vyr::game
