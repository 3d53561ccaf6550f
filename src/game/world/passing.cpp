// How units of one side get past each other where there is no room: held up face to face, two vehicles, or a
// vehicle and the soldiers of a cell, exchange their cells at once and then cross. So two columns can meet in
// a narrow passage, and at no time do two vehicles hold one cell.
#include "game/world/world.h"

#include <algorithm>
#include <array>
#include <cstdlib>

namespace vyr::game {

namespace {

constexpr int kCrossingTicks = 24; // under the modern movement
constexpr int kSameWayWait = 96;
constexpr int kAside = 14 * (1 << 16); // how far each keeps to its right meanwhile

bool travels(const Unit& u) {
    return u.state == UnitState::Moving || u.state == UnitState::MovingAway ||
           u.state == UnitState::MovingToHarvest || u.state == UnitState::MovingToRefinery ||
           u.state == UnitState::MovingToRepairPad;
}

int apart(int x0, int y0, int x1, int y1) {
    return std::max(std::abs(x0 - x1), std::abs(y0 - y1));
}

// Whether a unit waits before a step of its route that is no farther from the other one's cell.
bool givesWay(const Unit& u, const Unit& other) {
    return travels(u) && u.stepsLeft == 0 && u.routeLen != 0 &&
           apart(u.routeX[u.routeLen - 1], u.routeY[u.routeLen - 1], other.cellX, other.cellY) <= 1;
}

void moveTo(Unit& u, int x, int y) {
    u.cellX = u.nextCellX = x;
    u.cellY = u.nextCellY = y;
}

} // namespace

// Whether the unit is a vehicle at rest with a cell to itself.
bool World::standsAlone(const Unit& u) const {
    const Cell* cell = cellAt(u.cellX, u.cellY);
    return cell && (cell->flags & cell::Occupied) == cell::Vehicle && u.nextCellX == u.cellX &&
           u.nextCellY == u.cellY && !templateOf(u).isInfantry;
}

// Lets a unit cross to the cell that has just become its own, and takes up its route from there.
void World::startCrossing(Unit& u) {
    reserveCell(u, false);
    if (isModernVehicle(u)) {
        u.halfSteps = kCrossingTicks;
        u.stepsLeft = 1;
        u.modernWait = 0;
        u.modernFlags &= ~(modernflag::AvoidCrowd | modernflag::PullingOver);
        modernVehicleIndex[cellIndex(u.cellX, u.cellY)] = static_cast<int>(u.side << 16 | u.slot) + 1;
        return;
    }
    u.stepSpeed = std::max(stepSpeed(u).first, 1);
    u.stepsLeft = static_cast<u8>(stepTicks(u, u.stepSpeed));
    u.halfSteps = 0;
    if (u.routeLen == 0 || u.routeX[u.routeLen - 1] != u.cellX || u.routeY[u.routeLen - 1] != u.cellY) return;
    --u.routeLen;
    if (u.pathLen) --u.pathLen;
    u.waiting = 0;
    u.waitTimer = 0;
    if (u.passLevel != 1) u.passLevel = 0;
}

void World::exchangeVehicles(Unit& a, Unit& b) {
    const int x = a.cellX, y = a.cellY;
    moveTo(a, b.cellX, b.cellY);
    moveTo(b, x, y);
    startCrossing(a);
    startCrossing(b);
}

// The vehicle waits before a cell of its route. Whoever stands there changes places with it when that makes
// nobody's route longer.
bool World::passWhoeverWaits(Unit& u) {
    if (!travels(u) || !standsAlone(u)) return false;
    const int x = u.routeX[u.routeLen - 1];
    const int y = u.routeY[u.routeLen - 1];
    if (cellAt(x, y)->flags & cell::Infantry) return passSoldiers(u, x, y);
    int side = 0, slot = 0;
    Unit* other = getUnitOnTile(x * 32, y * 32, side, slot, false);
    if (!other || other->side != u.side || !other->waiting || !givesWay(*other, u) || !standsAlone(*other) ||
        apart(x, y, u.cellX, u.cellY) != 1)
        return false;
    exchangeVehicles(u, *other);
    return true;
}

bool World::passSoldiers(Unit& vehicle, int x, int y) {
    Cell* from = cellAt(vehicle.cellX, vehicle.cellY);
    Cell* to = cellAt(x, y);
    const u32 spots = to ? to->flags & cell::Infantry : 0;
    if (!spots || (to->flags & cell::Occupied) != spots || (to->flags & cell::Side) != vehicle.side ||
        !(to->flags & cell::VehiclesPass) || !travels(vehicle) || !standsAlone(vehicle) ||
        !(from->flags & cell::InfantryPasses) || apart(vehicle.cellX, vehicle.cellY, x, y) != 1)
        return false;
    std::array<Unit*, 5> soldiers;
    std::size_t count = 0;
    u32 found = 0;
    int slot = kNoSlot;
    while (Unit* u = getNextUnitOnTile(x, y, static_cast<int>(vehicle.side), slot)) {
        if (count == soldiers.size() || u->cellX != x || u->cellY != y || !givesWay(*u, vehicle))
            return false;
        soldiers[count++] = u;
        found |= 0x20u << u->spot;
    }
    if (found != spots) return false;

    for (std::size_t i = 0; i < count; ++i) {
        moveTo(*soldiers[i], vehicle.cellX, vehicle.cellY);
        startCrossing(*soldiers[i]);
    }
    from->flags = (from->flags & ~(cell::Vehicle | 7u << 25)) | spots | vehicle.side << 25;
    to->flags = (to->flags & ~spots) | cell::Vehicle;
    cellChanged(*from);
    cellChanged(*to);
    if (isModernVehicle(vehicle)) modernVehicleIndex[cellIndex(vehicle.cellX, vehicle.cellY)] = 0;
    moveTo(vehicle, x, y);
    startCrossing(vehicle);
    return true;
}

// Under the modern movement, for a vehicle held up on its way to a point: changes places with the neighbour
// by which both together get nearest to where they are driving.
bool World::modernPass(Unit& u, int targetX, int targetY) {
    if (!travels(u) || !standsAlone(u)) return false;
    // How much nearer a step brings a vehicle to a point, in 1/256 of a cell.
    const auto gain = [](const Unit& from, int x, int y, int dx, int dy) {
        const i64 wayX = i64{x} - cellCentre(from.cellX);
        const i64 wayY = i64{y} - cellCentre(from.cellY);
        return (wayX * dx + wayY * dy) * 256 / std::max<i64>(dist16(wayX, wayY) * (dx && dy ? 3 : 2) / 2, 1);
    };
    Unit* partner = nullptr;
    i64 most = 127;
    for (int dy = -1; dy <= 1; ++dy)
        for (int dx = -1; dx <= 1; ++dx) {
            const Unit* found = modernVehicleAt(u.cellX + dx, u.cellY + dy);
            if (!found || found == &u || found->side != u.side || found->modernSpeed != 0 ||
                found->modernWait == 0 || found->halfSteps != 0 || !travels(*found) || !standsAlone(*found))
                continue;
            // Those with the same way wait for their turn, unless they are in each other's way for long.
            const int sameWay = (u.destX - u.cellX) * (found->destX - found->cellX) +
                                (u.destY - u.cellY) * (found->destY - found->cellY);
            if (sameWay > 0 && u.modernWait < kSameWayWait) continue;
            const i64 own = gain(u, targetX, targetY, dx, dy);
            Unit& other = sides[found->side].units[found->slot];
            const bool routed = other.modernRouteIndex < other.modernRouteLen;
            const int i = other.modernRouteIndex;
            const i64 others =
                gain(other, routed ? cellCentre(other.modernRouteX[i]) : other.modernAnchorX,
                     routed ? cellCentre(other.modernRouteY[i]) : other.modernAnchorY, -dx, -dy);
            if (own < 64 || others < -64 || own + others <= most) continue;
            most = own + others;
            partner = &other;
        }
    if (!partner) return false;
    exchangeVehicles(u, *partner);
    return true;
}

// A tick of a modern vehicle's way across; halfSteps counts those that are left.
bool World::modernCross(Unit& u) {
    const i64 rx = i64{u.stepX} - u.x;
    const i64 ry = i64{u.stepY} - u.y;
    const int left = u.halfSteps--;
    i64 x = rx / left;
    i64 y = ry / left;
    if (left > kCrossingTicks / 2) {
        const i64 distance = std::max<i64>(dist16(rx, ry), 1);
        x -= ry * kAside / (kCrossingTicks / 2) / distance;
        y += rx * kAside / (kCrossingTicks / 2) / distance;
    }
    u.x += static_cast<int>(x);
    u.y += static_cast<int>(y);
    if (left == 1) u.modernGoalX = -1;
    return modernLeave(u, true);
}

} // namespace vyr::game
