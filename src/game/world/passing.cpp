// How two vehicles of one side get past each other where there is no room: held up face to face, they
// exchange their cells at once and then drive across. So two columns can meet in a narrow passage, and at no
// time do two vehicles hold one cell.
#include "game/world/world.h"

#include <algorithm>
#include <cstdlib>

namespace vyr::game {

namespace {

constexpr int kPassTicks = 24;         // a pass under the modern movement
constexpr int kAside = 14 * (1 << 16); // how far each keeps to its right meanwhile

bool travels(const Unit& u) {
    return u.state == UnitState::Moving || u.state == UnitState::MovingToHarvest ||
           u.state == UnitState::MovingToRefinery || u.state == UnitState::MovingToRepairPad ||
           u.state == UnitState::MovingAway;
}

int apart(int x0, int y0, int x1, int y1) {
    return std::max(std::abs(x0 - x1), std::abs(y0 - y1));
}

} // namespace

// Whether both stand in cells that hold nothing but them.
bool World::mayExchangeCells(const Unit& a, const Unit& b) const {
    const auto alone = [this](const Unit& u) {
        const Cell* cell = cellAt(u.cellX, u.cellY);
        return cell && (cell->flags & cell::Occupied) == cell::Vehicle && u.nextCellX == u.cellX &&
               u.nextCellY == u.cellY;
    };
    return a.side == b.side && alone(a) && alone(b) && apart(a.cellX, a.cellY, b.cellX, b.cellY) == 1;
}

void World::exchangeCells(Unit& a, Unit& b) {
    std::swap(a.cellX, b.cellX);
    std::swap(a.cellY, b.cellY);
    for (Unit* u : {&a, &b}) {
        u->nextCellX = u->cellX;
        u->nextCellY = u->cellY;
    }
}

// The unit waits before a cell of its route. Whoever stands there changes places with it when its own route
// gets no longer by that.
bool World::passWaitingVehicle(Unit& u) {
    const int x = u.routeX[u.routeLen - 1];
    const int y = u.routeY[u.routeLen - 1];
    int side = 0, slot = 0;
    Unit* other = getUnitOnTile(x * 32, y * 32, side, slot, false);
    if (!other || !travels(u) || !travels(*other) || other->stepsLeft != 0 || !other->waiting ||
        other->routeLen == 0 || !mayExchangeCells(u, *other))
        return false;
    const int wantedX = other->routeX[other->routeLen - 1];
    const int wantedY = other->routeY[other->routeLen - 1];
    const int left = apart(wantedX, wantedY, u.cellX, u.cellY);
    if (left > 1) return false;

    exchangeCells(u, *other);
    for (Unit* passing : {&u, other}) {
        passing->stepX = cellCentre(passing->cellX);
        passing->stepY = cellCentre(passing->cellY);
        passing->stepSpeed = std::max(stepSpeed(*passing).first, 1);
        passing->stepsLeft = static_cast<u8>(stepTicks(*passing, passing->stepSpeed));
        passing->halfSteps = 0; // the cell is its own already
        if (passing == other && left == 1) continue;
        --passing->routeLen;
        if (passing->pathLen) --passing->pathLen;
        passing->waiting = 0;
        passing->waitTimer = 0;
        if (passing->passLevel != 1) passing->passLevel = 0;
    }
    return true;
}

// The same under the modern movement, for a vehicle held up by another one.
bool World::modernPass(Unit& u, Unit& other, int targetX, int targetY) {
    if (other.modernSpeed != 0 || other.modernWait == 0 || other.halfSteps != 0 || !travels(u) ||
        !travels(other) || !mayExchangeCells(u, other))
        return false;
    const i64 rx = i64{other.x} - u.x;
    const i64 ry = i64{other.y} - u.y;
    const i64 distance = std::max<i64>(dist16(rx, ry), 1);
    // How much nearer each gets to where it is driving, in 1/256 of the way across.
    const auto gain = [&](i64 wayX, i64 wayY, i64 acrossX, i64 acrossY) {
        const i64 way = std::max<i64>(dist16(wayX, wayY), 1);
        return ((wayX * acrossX + wayY * acrossY) / way) * 256 / distance;
    };
    const bool routed = other.modernRouteIndex < other.modernRouteLen;
    const int otherX = routed ? cellCentre(other.modernRouteX[other.modernRouteIndex]) : other.modernAnchorX;
    const int otherY = routed ? cellCentre(other.modernRouteY[other.modernRouteIndex]) : other.modernAnchorY;
    const i64 own = gain(i64{targetX} - u.x, i64{targetY} - u.y, rx, ry);
    const i64 others = gain(i64{otherX} - other.x, i64{otherY} - other.y, -rx, -ry);
    if (own < 128 || others < -64 || own + others < 128) return false;

    u.stepX = other.x;
    u.stepY = other.y;
    other.stepX = u.x;
    other.stepY = u.y;
    exchangeCells(u, other);
    for (Unit* passing : {&u, &other}) {
        passing->halfSteps = kPassTicks;
        passing->stepsLeft = 1;
        passing->modernWait = 0;
        passing->modernFlags &= ~(modernflag::AvoidCrowd | modernflag::PullingOver);
        modernVehicleIndex[cellIndex(passing->cellX, passing->cellY)] =
            static_cast<int>(passing->side << 16 | passing->slot) + 1;
    }
    return true;
}

// A tick of the way across; halfSteps counts those that are left.
bool World::modernCross(Unit& u) {
    const i64 rx = i64{u.stepX} - u.x;
    const i64 ry = i64{u.stepY} - u.y;
    const int left = u.halfSteps--;
    i64 x = rx / left;
    i64 y = ry / left;
    if (left > kPassTicks / 2) {
        const i64 distance = std::max<i64>(dist16(rx, ry), 1);
        x -= ry * kAside / (kPassTicks / 2) / distance;
        y += rx * kAside / (kPassTicks / 2) / distance;
    }
    u.x += static_cast<int>(x);
    u.y += static_cast<int>(y);
    if (left == 1) u.modernGoalX = -1;
    return modernLeave(u, true);
}

} // namespace vyr::game
