// How friends change places, and how a unit that has long been held up presses on. The rules for a crowd
// stand at the head of ground_movement.cpp. Two who change places swap their cells at once and then cross, so
// that no two vehicles ever hold one cell.
#include "game/world/world.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <tuple>

namespace vyr::game {

namespace {

constexpr int kCrossingTicks = 24; // of an exchange under the modern movement
constexpr int kWayShift = 5;       // its direction, one of kNeighbours, lies in the top bits of modernFlags
constexpr int kAside = 14 * (1 << 16);         // how far each keeps to its right meanwhile
constexpr int kAsideAtCorner = 10 * (1 << 16); // where others may be parked on both sides
constexpr int kHardBy = 24 * (1 << 16);
constexpr int kLeaves = 20 * (1 << 16);
constexpr int kPatience = 250; // ticks held up after which a unit presses on
constexpr int kMostPatience = 4 * kPatience;
constexpr int kWeary = 3000;     // ticks held up after which it parks wherever it gets
constexpr int kWorthIt = 2;      // cells
constexpr int kPastParked = 30;  // three steps
constexpr int kPastDocked = 120; // who unloads changes places with nobody
constexpr i8 kWall = 127;        // marks an enemy's wall,
constexpr int kBreakIn = 4000;   // which costs as much as a detour of 400 steps
constexpr int kSqueeze = 400;  // between two corners: for whoever steers freely only if there is no other way
constexpr int kNearEnough = 8; // steps from where a unit was sent
constexpr int kSameErrand = 2; // cells between two goals
constexpr int kStands = 56;    // pixels it could have driven meanwhile: an attacker no longer gets on
constexpr int kLookAround = 60; // six steps
constexpr int kLargestBuilding = 4;
constexpr std::size_t kLargestPocket = 2000; // cells

bool isParked(const Unit& u) {
    return u.state == UnitState::Idle || u.state == UnitState::Guarding;
}

// Whether two units were sent to the same place: then one cell near it is as good for them as another.
bool sentTogether(const Unit& a, const Unit& b) {
    return a.sentX >= 0 && b.sentX >= 0 && cellsApart(a.sentX, a.sentY, b.sentX, b.sentY) <= kSameErrand;
}

i64 asideFor(i64 dx, i64 dy) {
    return 2 * std::min(std::abs(dx), std::abs(dy)) > std::max(std::abs(dx), std::abs(dy)) ? kAsideAtCorner
                                                                                           : kAside;
}

void moveTo(Unit& u, int x, int y) {
    u.cellX = u.nextCellX = x;
    u.cellY = u.nextCellY = y;
}

} // namespace

static void findPlaceNearGoal(World& world, Unit& u, int nearEnough);
static bool handOver(World& world, Unit& u, int x, int y);
static bool groundPass(const World& world, int x, int y, const Unit& u);

// ---------------------------------------------------------------- Changing places

// Whether the unit stands still on one cell.
static bool isAtRest(const World& world, const Unit& u) {
    if (u.flags & unit::HoldsNextCell) return false;
    return world.isModernVehicle(u) ? u.modernSpeed == 0 && u.halfSteps == 0 : u.stepsLeft == 0;
}

// Whether two units never fight each other: friends, and enemies who cannot shoot.
static bool arePeaceful(const World& world, const Unit& a, const Unit& b) {
    return (world.alliance[a.side][b.side] == 0 && world.alliance[b.side][a.side] == 0) ||
           (world.templateOf(a).primaryWeapon == -1 && world.templateOf(b).primaryWeapon == -1);
}

// Whether a full harvester beside its dock is the next one there: of all who could drive onto it, who has
// waited longest.
static bool isNextAtDock(const World& world, const Unit& u) {
    for (const auto [dx, dy] : kNeighbours) {
        const int x = u.destX + dx, y = u.destY + dy;
        int side = 0, slot = 0;
        const Unit* other = world.getUnitOnTile(x * 32, y * 32, side, slot, false);
        if (other && other->side == u.side && other->state == UnitState::MovingToRefinery &&
            other->destX == u.destX && other->destY == u.destY && other->heldUp > u.heldUp &&
            other->routeLen == 1 && world.pressesOn(*other) &&
            !(world.cells[world.cellIndex(x, y)].flags & cell::Building))
            return false;
    }
    return true;
}

// Whether a full harvester leaves the free dock beside it to one that has waited longer.
bool World::yieldsDock(const Unit& u) const {
    const Cell* dock = cellAt(u.destX, u.destY);
    return dock && cellsApart(u.cellX, u.cellY, u.destX, u.destY) == 1 && isAtRest(*this, u) &&
           !(dock->flags & cell::Units) && !isNextAtDock(*this, u);
}

// Whether an empty harvester stands on the dock that a full one drives to.
static bool isOnDockOf(const Unit& empty, const Unit& full) {
    return empty.state == UnitState::MovingToHarvest && full.state == UnitState::MovingToRefinery &&
           full.destX == empty.cellX && full.destY == empty.cellY;
}

static PathPoint nextWaypoint(const World& world, const Unit& u) {
    const bool steers = world.isModernVehicle(u) && !world.pressesOn(u);
    if (steers && u.modernRouteIndex < u.modernRouteLen)
        return {u.modernRouteX[u.modernRouteIndex], u.modernRouteY[u.modernRouteIndex]};
    if (!steers && u.routeLen != 0) return {u.routeX[u.routeLen - 1], u.routeY[u.routeLen - 1]};
    return {u.destX, u.destY};
}

// Whether a step leads a vehicle that steers freely from a cell toward a place. Round a corner there may be
// none, however near the place is.
static bool leadsOn(const World& world, const Unit& u, PathPoint from, PathPoint to) {
    const int left = cellsApart(from.x, from.y, to.x, to.y);
    return std::ranges::any_of(kNeighbours, [&](const CellStep& way) {
        const int x = from.x + way.dx, y = from.y + way.dy;
        return cellsApart(x, y, to.x, to.y) < left && groundPass(world, x, y, u) &&
               groundPass(world, x, from.y, u) && groundPass(world, from.x, y, u);
    });
}

// Whether the unit minds a change to a cell that is as far from its next waypoint as its own.
static bool mindsChange(const World& world, const Unit& u, const Unit& asker, PathPoint instead,
                        PathPoint waypoint) {
    const bool presses = world.pressesOn(u);
    // Round a corner it would only lose its turn, and want it back at once. Two who press on would take it
    // from each other for ever.
    if (world.isModernVehicle(u) && (presses || !world.pressesOn(asker)) &&
        !leadsOn(world, u, instead, waypoint))
        return true;
    if (!presses) return false;
    if (sentTogether(u, asker) || (u.destX == asker.destX && u.destY == asker.destY)) return true;
    // Who is about to drive on would have to begin to turn anew.
    return cellsApart(u.cellX, u.cellY, waypoint.x, waypoint.y) == 1 &&
           world.canUnitUseSquare(waypoint.x, waypoint.y, u, static_cast<int>(u.side), passes::Nobody);
}

// Units may wait for each other in a ring: now and then the one that has waited longest gets past. Were it at
// any time, two columns could push each other to and fro for ever.
static bool breaksRing(const World& world, const Unit& asker, const Unit& u) {
    return world.ticks % 512 < 64 && asker.heldUp >= kMostPatience &&
           std::tuple(asker.heldUp, asker.side, asker.slot) > std::tuple(u.heldUp, u.side, u.slot);
}

// Whether the unit lets another one have its cell and goes to a neighbouring one instead.
static bool letsPass(const World& world, const Unit& u, const Unit& asker, PathPoint instead) {
    if (!isAtRest(world, u) || !arePeaceful(world, u, asker)) return false;
    if (u.state == UnitState::MovingAway) return true;
    if (isParked(u) || attacks(u) || u.state == UnitState::AttackingBlocker) return world.pressesOn(asker);
    if (!travels(u)) return false;
    if (isOnDockOf(u, asker)) return isNextAtDock(world, asker);
    if (isOnDockOf(asker, u)) return isNextAtDock(world, u);

    const PathPoint waypoint = nextWaypoint(world, u);
    const int left = cellsApart(u.cellX, u.cellY, waypoint.x, waypoint.y);
    const int leftThen = cellsApart(instead.x, instead.y, waypoint.x, waypoint.y);
    if (leftThen < left) return true;
    if (leftThen == left && !mindsChange(world, u, asker, instead, waypoint)) return true;
    return breaksRing(world, asker, u);
}

// Sends a parked unit on its way. A guard takes up its order again where it arrives.
static bool setOut(World& world, Unit& u) {
    if (u.state == UnitState::Guarding) World::putOrderAside(u);
    return world.unitAdjustState(u, UnitState::Moving);
}

// Lets a unit cross to the cell that has just become its own, and takes up its route from there.
static void startCrossing(World& world, Unit& u) {
    world.reserveCell(u, false);
    if (world.isModernVehicle(u)) {
        u.halfSteps = kCrossingTicks;
        u.stepsLeft = 1;
        u.modernWait = 0;
        u.modernFlags &= ~(modernflag::AvoidCrowd | modernflag::PullingOver);
        const PathPoint way{u.cellX - (u.x >> 21), u.cellY - (u.y >> 21)};
        for (int i = 0; i < 8; ++i)
            if (kNeighbours[i].dx == way.x && kNeighbours[i].dy == way.y)
                u.modernFlags =
                    static_cast<u8>((u.modernFlags & 0xf) | modernflag::KeepsRight | i << kWayShift);
        world.modernVehicleIndex[world.cellIndex(u.cellX, u.cellY)] =
            static_cast<int>(u.side << 16 | u.slot) + 1;
    } else {
        if (!world.templateOf(u).isInfantry) {
            // By way of a point to its right; endStep takes it from there to the middle of the cell.
            const int dx = (u.stepX - u.x) / 2, dy = (u.stepY - u.y) / 2;
            const i64 half = std::max<i64>(dist16(dx, dy), 1);
            const i64 aside = asideFor(dx, dy);
            u.stepX = u.x + dx - static_cast<int>(dy * aside / half);
            u.stepY = u.y + dy + static_cast<int>(dx * aside / half);
        }
        world.startStep(u);
        u.halfSteps = 0;
    }
    if (u.routeLen == 0) return;
    if (u.routeX[u.routeLen - 1] != u.cellX || u.routeY[u.routeLen - 1] != u.cellY) {
        u.routeLen = 0; // it may now begin farther away than a step leads
        return;
    }
    --u.routeLen;
    if (u.pathLen) --u.pathLen;
    u.waiting = 0;
    u.waitTimer = 0;
    if (u.passLevel != passes::Moving) u.passLevel = passes::Nobody;
}

// A vehicle that has made way for another one in the middle of its step goes on to the cell's middle.
void World::endStep(Unit& u) {
    const int x = cellCentre(u.cellX), y = cellCentre(u.cellY);
    if (templateOf(u).isInfantry || (u.stepX == x && u.stepY == y)) return;
    u.stepX = x;
    u.stepY = y;
    u.stepsLeft = static_cast<u8>(stepTicks(u, u.stepSpeed));
}

// A vehicle that has stopped at the edge of its cell, hard by another one, drives to the cell's middle first.
// Whoever has parked there like that before does the same.
bool World::makesRoom(Unit& u) {
    if (!isModernVehicle(u)) return false;
    bool hardBy = false;
    for (const auto [dx, dy] : kNeighbours) {
        const Unit* near = modernVehicleAt(u.cellX + dx, u.cellY + dy);
        if (!near || dist16(i64{near->x} - u.x, i64{near->y} - u.y) >= kHardBy) continue;
        hardBy = true;
        Unit& other = sides[near->side].units[near->slot];
        if (other.side != u.side ||
            (other.state != UnitState::Idle && other.state != UnitState::MovingAway) ||
            (other.x == cellCentre(other.cellX) && other.y == cellCentre(other.cellY)) ||
            !unitAdjustState(other, UnitState::Moving))
            continue;
        other.destX = other.cellX;
        other.destY = other.cellY;
    }
    return hardBy && modernToMiddle(u);
}

// Sends a vehicle that stands still to the middle of its cell; false when it is there.
bool World::modernToMiddle(Unit& u) {
    const int x = cellCentre(u.cellX), y = cellCentre(u.cellY);
    if (u.x == x && u.y == y) return false;
    u.stepX = x;
    u.stepY = y;
    u.halfSteps = kCrossingTicks;
    u.stepsLeft = 1;
    return true;
}

// All who stand in the unit's cell change places with all who stand in a neighbouring one, if nobody minds.
bool World::changePlaces(Unit& asker, int x, int y) {
    constexpr u32 kMarks = cell::Side | cell::Vehicle | cell::Infantry | cell::InfantrySide;
    Cell* both[2] = {cellAt(asker.cellX, asker.cellY), cellAt(x, y)};
    const PathPoint places[2] = {{asker.cellX, asker.cellY}, {x, y}};
    if (!both[0] || !both[1] || cellsApart(asker.cellX, asker.cellY, x, y) != 1 || !isAtRest(*this, asker))
        return false;
    // Nobody is left in a door, so only those who drive on may meet there. On a repair pad others may have
    // parked.
    const bool ontoPad = asker.state == UnitState::MovingToRepairPad && groundPass(*this, x, y, asker);
    const bool inDoor = (both[0]->flags | (ontoPad ? 0 : both[1]->flags)) & cell::Building;
    const auto drivesOn = [this](const Unit& u, PathPoint place) {
        return travels(u) && groundPass(*this, place.x, place.y, u);
    };
    std::array<Unit*, 10> units;
    std::size_t count = 0, first = 0;
    for (int i = 0; i < 2; ++i) {
        const u32 flags = both[i]->flags;
        const u32 soldiers = flags & cell::Infantry;
        const bool vehicle = flags & cell::Vehicle;
        if (vehicle == (soldiers != 0)) return false;
        if (!(both[1 - i]->flags & (vehicle ? cell::VehiclesPass : cell::InfantryPasses))) return false;
        u32 found = 0;
        int slot = kNoSlot;
        while (Unit* u = getNextUnitOnTile(places[i].x, places[i].y, static_cast<int>(flags & 7), slot)) {
            const bool here = u->cellX == places[i].x && u->cellY == places[i].y;
            if (kind::isAircraft(templateOf(*u).kind) || (!here && !(u->flags & unit::HoldsNextCell)))
                continue;
            if (inDoor && !drivesOn(*u, places[1 - i])) return false;
            if (!here || count == units.size() || (u != &asker && !letsPass(*this, *u, asker, places[1 - i])))
                return false;
            units[count++] = u;
            found |= templateOf(*u).isInfantry ? 0x20u << u->spot : cell::Vehicle;
        }
        if (found != (flags & cell::Units)) return false;
        if (i == 0) first = count;
    }

    const u32 marks[2] = {both[0]->flags & kMarks, both[1]->flags & kMarks};
    for (Cell* cell : both) cell->flags &= ~kMarks;
    for (std::size_t i = 0; i < count; ++i) {
        const int from = i < first ? 0 : 1;
        Unit& u = *units[i];
        moveTo(u, places[1 - from].x, places[1 - from].y);
        startCrossing(*this, u);
        // Whoever had parked there goes back when the other one is through, unless both were sent to the same
        // place: then one cell near it is as good as the other.
        const bool together = sentTogether(u, asker);
        if ((u.state == UnitState::Idle || (u.state == UnitState::Guarding && together)) &&
            setOut(*this, u)) {
            const bool goesBack = !together && !ontoPad;
            u.destX = goesBack ? places[from].x : u.cellX;
            u.destY = goesBack ? places[from].y : u.cellY;
            if (!goesBack) u.heldUp = asker.heldUp; // or the two might take turns for ever
        }
    }
    // Vehicles cross at the pace of the slower one, lest the other arrives before its place is left.
    int pace = INT32_MAX;
    for (std::size_t i = 0; i < count; ++i)
        if (!templateOf(*units[i]).isInfantry) pace = std::min(pace, units[i]->stepSpeed);
    for (std::size_t i = 0; i < count; ++i) {
        Unit& u = *units[i];
        if (templateOf(u).isInfantry || isModernVehicle(u)) continue;
        u.stepSpeed = pace;
        u.stepsLeft = static_cast<u8>(stepTicks(u, u.stepSpeed));
    }
    for (int i = 0; i < 2; ++i) {
        both[i]->flags |= marks[1 - i];
        cellChanged(*both[i]);
    }
    return true;
}

// The unit waits before a cell of its route: whoever stands there changes places with it if he lets it pass.
bool World::passWhoeverWaits(Unit& u) {
    return travels(u) && changePlaces(u, u.routeX[u.routeLen - 1], u.routeY[u.routeLen - 1]);
}

// The same for one who comes the other way. True, too, while he still has to finish his step: he is worth
// waiting for.
bool World::passOncoming(Unit& u) {
    if (passWhoeverWaits(u)) return true;
    const int x = u.routeX[u.routeLen - 1], y = u.routeY[u.routeLen - 1];
    int side = 0, slot = 0;
    const Unit* other = getUnitOnTile(x * 32, y * 32, side, slot, false);
    return other && other->stepsLeft != 0 && other->routeLen != 0 && travels(*other) && travels(u) &&
           alliance[u.side][side] == 0 && other->routeX[other->routeLen - 1] == u.cellX &&
           other->routeY[other->routeLen - 1] == u.cellY;
}

// A tick of a modern vehicle's way across; halfSteps counts those that are left. Who meets another one moves
// to its right first, then past it and back.
bool World::modernCross(Unit& u) {
    i64 x = u.stepX, y = u.stepY;
    int left = u.halfSteps--;
    const bool last = left == 1;
    if ((u.modernFlags & modernflag::KeepsRight) && left > kCrossingTicks / 4) {
        const auto [dx, dy] = kNeighbours[u.modernFlags >> kWayShift];
        const int aside = dx && dy ? kAsideAtCorner * 7 / 10 : kAside;
        x -= dy * aside;
        y += dx * aside;
        if (left > kCrossingTicks * 3 / 4) {
            x -= i64{dx} << 21;
            y -= i64{dy} << 21;
            left -= kCrossingTicks * 3 / 4;
        } else {
            left -= kCrossingTicks / 4;
        }
    }
    u.x += static_cast<int>((x - u.x) / left);
    u.y += static_cast<int>((y - u.y) / left);
    if (last) {
        u.modernGoalX = -1;
        u.modernFlags &= (1 << kWayShift) - 1 - modernflag::KeepsRight;
    }
    return modernLeave(u, true);
}

// ---------------------------------------------------------------- Pressing on

// Whoever begins to press on by these lost ticks drops its route.
void World::countDelay(Unit& u, int ticksLost) {
    if (u.heldUp < kPatience && u.heldUp + ticksLost >= kPatience && travels(u)) {
        u.routeLen = 0;
    }
    u.heldUp = static_cast<u16>(std::min(u.heldUp + ticksLost, 0xffff));
}

void World::pressOnFromHere(Unit& u) {
    countDelay(u, std::max(kPatience - u.heldUp, 0));
}

// A unit about to park far from where it was sent, or in a building, drives on if there is room nearer by.
bool World::closesUp(Unit& u) {
    if (u.sentX < 0 || u.heldUp >= kWeary) return false; // there has been enough coming and going
    if (u.cellX == u.sentX && u.cellY == u.sentY && !unitTileOccupiedByBuilding(u)) return false;
    findPlaceNearGoal(*this, u, kNearEnough);
    if (u.destX == u.cellX && u.destY == u.cellY) return false;
    pressOnFromHere(u);
    u.routeLen = 0;
    return true;
}

// Whether the unit has been held up for so long that it takes the shortest way, whoever stands there.
bool World::pressesOn(const Unit& u) const {
    return u.heldUp >= (u.modernSpeed ? kMostPatience : kPatience) && travels(u) &&
           templateOf(u).kind != kind::Worm;
}

// Whether an enemy's wall or turret, and not the ground, bars a cell to the unit.
static bool isEnemyWall(const World& world, int x, int y, const Unit& u) {
    const u32 flags = world.cellAt(x, y) ? world.cells[world.cellIndex(x, y)].flags : 0;
    return (flags & cell::Wall) && world.alliance[u.side][flags & cell::Side] == 1 &&
           (flags & (world.templateOf(u).isInfantry ? cell::InfantryPasses : cell::VehiclesPass));
}

// An armed unit shoots what an enemy has put in its way and then goes on.
void World::attackBlocker(Unit& u, int x, int y) {
    if (templateOf(u).primaryWeapon == -1) return;
    putOrderAside(u);
    u.destX = x;
    u.destY = y;
    unitAdjustState(u, UnitState::AttackingBlocker);
}

// An idle unit forgets where it was sent as soon as all who were sent there have arrived. Until then it may
// be asked to close up.
void World::forgetJourney(Unit& u) {
    if (u.sentX < 0 || ((u.slot ^ ticks) & 63) != 0) return;
    for (const Unit& other : liveUnits(sides[u.side]))
        if (other.state == UnitState::Moving && sentTogether(other, u)) return;
    u.sentX = u.sentY = -1;
}

// Whether the ground of a cell lets the unit in, whoever stands there.
static bool groundPass(const World& world, int x, int y, const Unit& u) {
    if (!world.templateOf(u).isInfantry) return world.modernStaticPass(x, y, u);
    const Cell* cell = world.cellAt(x, y);
    return cell && (cell->flags & (cell::InfantryPasses | cell::Building)) == cell::InfantryPasses;
}

u16 World::nextSearch() {
    if (routeCells.size() != cells.size() || ++routeStamp == 0) {
        routeCells.assign(cells.size(), {});
        routeStamp = 1;
    }
    return routeStamp;
}

// The cells that a search for a place goes through; each of these finds more than the one before.
enum Ways { Open, BetweenCorners, ThroughWalls };
static Ways usualWays(const World& world, const Unit& u) {
    return world.isModernVehicle(u) ? Open : BetweenCorners;
}

// The place nearest to a point that suits the unit and that nobody holds or is about to take; its own cell if
// that suits it and is no more than so many steps away or none is clearly nearer. So everybody in a crowd
// heads for a place of his own, and those in front go on to the farther ones. False when there is none.
template<class Suits>
static bool findPlace(World& world, const Unit& u, PathPoint near, int nearEnough, Ways ways, Suits suits,
                      PathPoint& place) {
    const u16 stamp = world.nextSearch();
    constexpr int kClaimed = -1;
    for (const Unit& other : liveUnits(world.sides[u.side]))
        if (&other != &u && other.state == UnitState::Moving && world.pressesOn(other) &&
            world.onMap(other.destX, other.destY))
            world.routeCells[world.cellIndex(other.destX, other.destY)] = {.cost = kClaimed, .stamp = stamp};
    auto& queue = world.routePath;
    queue.clear();
    const auto enter = [&](int x, int y, int steps) {
        if (!groundPass(world, x, y, u) && !(ways == ThroughWalls && isEnemyWall(world, x, y, u))) return;
        const int cell = y * world.width + x;
        World::RouteCell& info = world.routeCells[cell];
        const bool seen = info.stamp == stamp && info.cost != kClaimed;
        if (seen) return;
        info = {.cost = steps, .stamp = stamp, .enter = static_cast<i8>(info.stamp == stamp)};
        queue.push_back(cell);
    };
    enter(near.x, near.y, 0);
    const auto free = [&](int x, int y) {
        if (world.routeCells[world.cellIndex(x, y)].enter ||
            (world.cells[world.cellIndex(x, y)].flags & cell::Building))
            return false;
        if (!(world.cells[world.cellIndex(x, y)].flags & cell::Units)) return true;
        int side = 0, slot = 0;
        const Unit* other = world.getUnitOnTile(x * 32, y * 32, side, slot, false);
        return other && travels(*other) && (other->destX != x || other->destY != y);
    };
    int best = -1;
    for (std::size_t head = 0; head < queue.size(); ++head) {
        const int cell = queue[head], steps = world.routeCells[cell].cost;
        const int x = cell % world.width, y = cell / world.width;
        if (best >= 0 && steps > std::max(world.routeCells[best].cost + kWorthIt, nearEnough)) break;
        if (suits(x, y)) {
            if (x == u.cellX && y == u.cellY && !(world.cells[cell].flags & cell::Building)) {
                best = cell;
                break;
            }
            if (best < 0 && free(x, y)) best = cell;
        }
        for (const auto [dx, dy] : kNeighbours)
            if (!dx || !dy || ways != Open ||
                (groundPass(world, x + dx, y, u) && groundPass(world, x, y + dy, u)))
                enter(x + dx, y + dy, steps + 1);
    }
    if (best >= 0) place = {best % world.width, best / world.width};
    return best >= 0;
}

// The place nearest to where the unit was sent becomes its destination; a harvester wants one to load at.
static void findPlaceNearGoal(World& world, Unit& u, int nearEnough) {
    const bool harvests = u.state == UnitState::MovingToHarvest;
    if (!harvests && !groundPass(world, u.sentX, u.sentY, u)) {
        // Sent to a wall: where the way there ends is where the crowd gathers.
        u.destX = u.sentX;
        u.destY = u.sentY;
        world.findShortestWay(u);
        u.routeLen = 0;
    }
    const PathPoint goal = harvests ? PathPoint{u.destX, u.destY} : PathPoint{u.sentX, u.sentY};
    const auto suits = [&](int x, int y) {
        return !harvests || (world.cells[world.cellIndex(x, y)].flags & cell::Spice);
    };
    PathPoint place{u.cellX, u.cellY};
    findPlace(world, u, goal, nearEnough, usualWays(world, u), suits, place);
    u.destX = place.x;
    u.destY = place.y;
}

static PathPoint targetCell(const World& world, const Unit& u) {
    const int side = static_cast<int>(u.targetSide), slot = static_cast<int>(u.targetSlot);
    if (u.state == UnitState::AttackUnit)
        if (const Unit* target = world.unit(side, slot)) return {target->cellX, target->cellY};
    if (u.state == UnitState::AttackBuilding)
        if (const Building* target = world.building(side, slot))
            return {cellOf(target->x), cellOf(target->y)};
    return {u.destX, u.destY};
}

// Whether no way at all leads to where the attacker could fire from. Pockets are mostly small: seen from the
// inside, that shows at once, and nobody needs to search the whole map. A large one is not looked through.
template<class FiresFrom> static bool isInPocket(World& world, const Unit& u, FiresFrom firesFrom) {
    const u16 stamp = world.nextSearch();
    auto& queue = world.routePath;
    queue.clear();
    const auto enter = [&](int x, int y) {
        if (!groundPass(world, x, y, u) && !isEnemyWall(world, x, y, u)) return;
        World::RouteCell& info = world.routeCells[world.cellIndex(x, y)];
        if (info.stamp != stamp) queue.push_back(y * world.width + x);
        info.stamp = stamp;
    };
    const auto [x0, y0] = targetCell(world, u);
    bool fires = true;
    for (int ring = 0; ring < kLargestMap && (fires || ring <= kLargestBuilding); ++ring) {
        if (queue.size() > kLargestPocket) return false;
        fires = false;
        for (int y = y0 - ring; y <= y0 + ring; ++y)
            for (int x = x0 - ring; x <= x0 + ring; x += std::abs(y - y0) == ring ? 1 : 2 * ring)
                if (firesFrom(x, y)) {
                    fires = true;
                    enter(x, y);
                }
    }
    for (std::size_t head = 0; head < queue.size(); ++head) {
        const int x = queue[head] % world.width, y = queue[head] / world.width;
        if (queue.size() > kLargestPocket || (x == u.cellX && y == u.cellY)) return false;
        for (const auto [dx, dy] : kNeighbours) enter(x + dx, y + dy);
    }
    return true;
}

// An attacker whom others have long kept from firing drives to the nearest place from which it can, like
// whoever was sent there, and then takes up its attack again.
bool World::seekFiringPlace(Unit& u) {
    if (((u.slot ^ ticks) & 31) != 0) return false;
    if (modernWantsStop(u)) u.heldUp = 0;
    // A chase is no jam: whoever still gets on is more patient.
    const bool getsOn = i64{u.stillTicks} * 8 * stepSpeed(u).first < i64{kStands} << 16;
    if (u.heldUp < (getsOn ? kWeary : kPatience) || templateOf(u).primaryWeapon == -1 ||
        (u.flags & unit::HoldsNextCell) || (u.stepsLeft != 0 && !isModernVehicle(u)))
        return false;
    Unit scout = u;
    const auto firesFrom = [&](int x, int y) {
        scout.cellX = x;
        scout.cellY = y;
        return modernWantsStop(scout);
    };
    const PathPoint here{u.cellX, u.cellY};
    PathPoint place;
    int ways = isInPocket(*this, u, firesFrom) ? ThroughWalls + 1 : usualWays(*this, u);
    while (ways <= ThroughWalls && !findPlace(*this, u, here, 0, static_cast<Ways>(ways), firesFrom, place))
        ++ways;
    if (ways > ThroughWalls) {
        u.heldUp = 0; // there is none: it need not look again soon
        return false;
    }
    putOrderAside(u);
    unitAdjustState(u, UnitState::Moving);
    sendTo(u, place.x, place.y);
    u.modernSpeed = 0; // who still rolls would look for a way of its own first
    pressOnFromHere(u);
    return true;
}

// Stores the first steps of the shortest way over the ground to the unit's destination, or to the cell
// nearest to it that can be reached; false when it stands there.
bool World::findShortestWay(Unit& u) {
    const u16 stamp = nextSearch();
    const bool breaksIn = templateOf(u).primaryWeapon != -1;
    const auto left = [&u](int x, int y) { return leastCost(x, y, u.destX, u.destY); };
    const bool steers = isModernVehicle(u);
    const int start = u.cellY * width + u.cellX;
    // What the parked one on a cell counts for; -1 where the ground is closed.
    const auto enter = [&](int x, int y) -> int {
        if (!groundPass(*this, x, y, u)) return breaksIn && isEnemyWall(*this, x, y, u) ? kWall : -1;
        if (!(cells[cellIndex(x, y)].flags & cell::Units)) return 0;
        int side = 0, slot = 0;
        const Unit* other = getUnitOnTile(x * 32, y * 32, side, slot, false);
        if (!other) return 0;
        if (other->state >= UnitState::EnteringRefinery && other->state <= UnitState::LeavingRefinery)
            return kPastDocked;
        return !travels(*other) || other->heldUp >= kPatience ? kPastParked : 0;
    };
    // Sent to a wall, it need not go round it to get a little nearer: once it is near it only looks around,
    // and not even that when no open cell is nearer.
    int enough = 0, nearest = 0, limit = INT32_MAX;
    if (!groundPass(*this, u.destX, u.destY, u)) {
        enough = nearest = INT32_MAX;
        for (int ring = 0; ring < kLargestMap && 10 * (ring + kWorthIt) < enough; ++ring)
            for (int y = u.destY - ring; y <= u.destY + ring; ++y)
                for (int x = u.destX - ring; x <= u.destX + ring;
                     x += std::abs(y - u.destY) == ring ? 1 : 2 * ring) {
                    if (groundPass(*this, x, y, u)) enough = std::min(enough, left(x, y) + 10 * kWorthIt);
                    if (enter(x, y) >= 0) nearest = std::min(nearest, left(x, y));
                }
    }
    int best = start, bestLeft = left(u.cellX, u.cellY);
    routeOpen.start(bestLeft);
    routeCells[start] = {.cost = 0, .stamp = stamp, .enter = 0, .from = -1};
    routeOpen.push({bestLeft, bestLeft, static_cast<u8>(u.cellX), static_cast<u8>(u.cellY)});
    for (RouteQueue::Entry entry; bestLeft > nearest && routeOpen.pop(entry) && entry.estimate <= limit;) {
        const int x = entry.x, y = entry.y, cost = routeCells[y * width + x].cost;
        if (cost + entry.left != entry.estimate) continue;
        if (entry.left < bestLeft) {
            best = y * width + x;
            bestLeft = entry.left;
        }
        if (bestLeft <= enough) limit = std::min(limit, entry.estimate + kLookAround);
        for (int i = 0; i < 8; ++i) {
            const auto [dx, dy] = kNeighbours[i];
            const int nx = x + dx, ny = y + dy;
            if (!onMap(nx, ny)) continue;
            World::RouteCell& info = routeCells[ny * width + nx];
            if (info.stamp != stamp)
                info = {
                    .cost = INT32_MAX, .stamp = stamp, .enter = static_cast<i8>(enter(nx, ny)), .from = -1};
            int newCost =
                cost + (info.enter == kWall ? kBreakIn : info.enter) + (i < 4 ? kStraight : kDiagonal);
            if (info.enter < 0 || info.cost <= newCost) continue;
            if (i >= 4 && steers && !(groundPass(*this, nx, y, u) && groundPass(*this, x, ny, u))) {
                newCost += kSqueeze;
                if (info.cost <= newCost) continue;
            }
            info.cost = newCost;
            info.from = static_cast<i8>(i);
            const int rest = left(nx, ny);
            routeOpen.push({newCost + rest, rest, static_cast<u8>(nx), static_cast<u8>(ny)});
        }
    }
    u.routeLen = 0;
    u.pathLen = 0;
    if (bestLeft != 0 && !seeksDock(u)) { // the rest is closed: the nearest cell within reach has to do
        u.destX = best % width;
        u.destY = best / width;
        if (u.state == UnitState::Moving) sendTo(u, u.destX, u.destY);
    }
    if (best == start) return false;
    auto& path = routePath;
    path.clear();
    for (int cell = best; cell != start;) {
        path.push_back(cell);
        const auto [dx, dy] = kNeighbours[routeCells[cell].from];
        cell -= dy * width + dx;
    }
    u.pathLen = static_cast<u16>(path.size());
    const int steps = static_cast<int>(std::min(path.size(), u.routeX.size()));
    for (int i = 0; i < steps; ++i) {
        const int cell = path[path.size() - steps + i];
        u.routeX[i] = static_cast<u8>(cell % width);
        u.routeY[i] = static_cast<u8>(cell / width);
    }
    u.routeLen = steps;
    return true;
}

// A harvester that cannot get to the resource it was after goes to the nearest that it can reach.
static bool findWayOn(World& world, Unit& u) {
    const bool found = world.findShortestWay(u);
    if (u.state != UnitState::MovingToHarvest ||
        (world.cells[world.cellIndex(u.destX, u.destY)].flags & cell::Spice))
        return found;
    findPlaceNearGoal(world, u, 0);
    return world.findShortestWay(u);
}

// The next cell of a unit at rest that presses on; false when it stays for now. It may have changed places
// instead, or given up its destination.
bool World::pressOn(Unit& u, int& x, int& y) {
    const bool turn = ((u.slot ^ ticks) & 7) == 0;
    if (u.sentX < 0 && u.state == UnitState::Moving) sendTo(u, u.destX, u.destY);
    if (u.routeLen == 0 || turn) {
        int side = 0, slot = 0;
        const Unit* there = getUnitOnTile(u.destX * 32, u.destY * 32, side, slot, false);
        const bool taken = there && there != &u && !travels(*there) &&
                           !canUnitUseSquare(u.destX, u.destY, u, static_cast<int>(u.side), passes::Nobody);
        const bool closed = (cells[cellIndex(u.destX, u.destY)].flags & cell::Building) ||
                            !groundPass(*this, u.destX, u.destY, u);
        if ((u.state == UnitState::Moving || u.state == UnitState::MovingToHarvest) && (taken || closed)) {
            if (!turn) return false;
            findPlaceNearGoal(*this, u, 0);
            u.routeLen = 0;
        }
        if (u.destX == u.cellX && u.destY == u.cellY) return false;
    }
    if (u.routeLen == 0 && u.pathLen == 0 && !turn) return false; // there was no way just now
    if (u.routeLen == 0 && !findWayOn(*this, u)) {
        if (u.state == UnitState::Moving) {
            u.destX = u.cellX;
            u.destY = u.cellY;
        }
        return false;
    }
    x = u.routeX[u.routeLen - 1];
    y = u.routeY[u.routeLen - 1];
    if (cellsApart(x, y, u.cellX, u.cellY) != 1 || !groundPass(*this, x, y, u)) {
        u.routeLen = 0;
        if (isEnemyWall(*this, x, y, u)) attackBlocker(u, x, y);
        return false;
    }
    if (canUnitUseSquare(x, y, u, static_cast<int>(u.side), passes::Nobody)) {
        --u.routeLen;
        if (u.pathLen) --u.pathLen;
        return true;
    }
    if (!turn) return false;
    if (alliance[u.side][cellAt(x, y)->flags & 7] != 0) {
        // An enemy in the way is met as always; on the dock he is waited for.
        const bool onDock = seeksDock(u) && x == u.destX && y == u.destY;
        if (!changePlaces(u, x, y) && !onDock) u.heldUp = 0;
    } else if (!handOver(*this, u, x, y)) {
        const bool door = (cellAt(x, y)->flags | cellAt(u.cellX, u.cellY)->flags) & cell::Building;
        if (changePlaces(u, x, y)) return false;
        if (door) askUnitsOnTileToMoveAway(&u, x, y); // nobody rests in a building or is kept in its door
        if (((u.slot ^ ticks) & 127) == 0) u.routeLen = 0; // perhaps there is a way round by now
    }
    return false;
}

// A friend in the way who was sent to the same place and has less far to go, or comes the other way, takes
// over the unit's destination and leaves it its own. So a column closes up from the front, and nobody has to
// get past anybody.
static bool handOver(World& world, Unit& u, int x, int y) {
    int side = 0, slot = 0;
    Unit* other = world.getUnitOnTile(x * 32, y * 32, side, slot, false);
    if (!other || other->side != u.side || !isAtRest(world, *other) || !sentTogether(*other, u) ||
        !groundPass(world, u.destX, u.destY, *other) || (u.destX == x && u.destY == y))
        return false;
    int ownX = x, ownY = y;
    if (isParked(*other)) {
        if (!setOut(world, *other)) return false;
        other->heldUp = u.heldUp;
    } else {
        if (other->state != UnitState::Moving || !world.pressesOn(*other) || other->routeLen == 0)
            return false;
        const int next = other->routeLen - 1;
        const bool comesTowards = other->routeX[next] == u.cellX && other->routeY[next] == u.cellY;
        if (!comesTowards && other->pathLen + 1 >= u.pathLen) return false;
        ownX = other->destX;
        ownY = other->destY;
    }
    other->destX = u.destX;
    other->destY = u.destY;
    other->routeX = u.routeX;
    other->routeY = u.routeY;
    other->routeLen = u.routeLen - 1;
    other->pathLen = static_cast<u16>(std::max(u.pathLen - 1, 0));
    u.destX = ownX;
    u.destY = ownY;
    u.routeLen = 0;
    return true;
}

// Whether nobody who drives past is still in the way of a vehicle's next step. Cells are free as soon as the
// next one is entered, however slow the vehicle.
static bool modernHasLeft(const World& world, const Unit& u, int x, int y) {
    const int middleX = (cellCentre(x) + u.x) / 2, middleY = (cellCentre(y) + u.y) / 2;
    for (int cy = std::min(y, u.cellY) - 1; cy <= std::max(y, u.cellY) + 1; ++cy)
        for (int cx = std::min(x, u.cellX) - 1; cx <= std::max(x, u.cellX) + 1; ++cx) {
            const Unit* other = world.openCells.taken.at(cx, cy) ? world.modernVehicleAt(cx, cy) : nullptr;
            if (!other || other == &u || (other->halfSteps == 0 && other->modernSpeed == 0)) continue;
            if (dist16(i64{other->x} - cellCentre(x), i64{other->y} - cellCentre(y)) < kLeaves ||
                dist16(i64{other->x} - middleX, i64{other->y} - middleY) < kLeaves / 2)
                return false;
        }
    return true;
}

// Pressing on under the modern movement: a tick of standing, turning toward the next cell or setting out.
bool World::modernPressOn(Unit& u) {
    const int x0 = cellCentre(u.cellX), y0 = cellCentre(u.cellY);
    u.modernHeading =
        u.facing == facingOf(u.modernHeading) && u.modernHeading >= 0 ? u.modernHeading : u.facing << 11;
    u.flags &= ~(unit::ReplanAfterTurn | unit::FreshOrder);
    u.modernSpeed = 0;
    u.stepsLeft = 1;
    countDelay(u, 1);
    int x = u.cellX, y = u.cellY;
    const bool arrived = x == u.destX && y == u.destY;
    if (arrived && u.x == x0 && u.y == y0) {
        if (u.state != UnitState::Moving) u.heldUp = 0;
        u.modernGoalX = static_cast<i16>(x);
        u.modernGoalY = static_cast<i16>(y);
        u.modernAnchorX = x0;
        u.modernAnchorY = y0;
        u.modernRouteLen = u.modernRouteIndex = 0;
        clearModernSteering(u);
        return modernStop(u, x0, y0, false);
    }
    if (!arrived && !pressOn(u, x, y)) {
        // Whoever waits shoots at what is in range, as it would anywhere else.
        if (u.state == UnitState::Moving && (((ticks ^ u.slot) & 7) == 0 || u.targetSlot != kNoSlot) &&
            !unitIsHiddenStealth(u))
            unitAutoTarget(u);
        return modernLeave(u, true);
    }
    const int wanted = headingOf(i64{cellCentre(x)} - u.x, i64{cellCentre(y)} - u.y);
    const int most = 2048 / (templateOf(u).bodyTurnDelay + 1);
    const int turn = static_cast<i16>(wanted - u.modernHeading);
    u.modernHeading = (u.modernHeading + std::clamp(turn, -most, most)) & 0xffff;
    if (!arrived && std::abs(turn) > 5460) {
        ++u.routeLen; // the step is still to be made
        ++u.pathLen;
        return modernLeave(u, true);
    }
    if (!arrived && !modernHasLeft(*this, u, x, y)) {
        ++u.routeLen;
        ++u.pathLen;
        return modernLeave(u, true);
    }
    if (!arrived) modernEnterCell(u, x, y);
    reserveCell(u, false);
    int speed = stepSpeed(u).first;
    u.halfSteps = static_cast<u8>(stepTicks(u, speed));
    return modernLeave(u, true);
}

} // namespace vyr::game
