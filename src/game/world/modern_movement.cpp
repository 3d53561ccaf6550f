// The modern movement of vehicles: who uses it, what a cell costs, and the route planner. The steering that
// drives along the routes is in modern_steering.cpp.
#include "game/world/world.h"

#include <algorithm>
#include <cstdlib>

namespace vyr::game {

namespace {

constexpr int kMostWaypoints = 16;
// In a crowd a long route minds only the vehicles within so many cells: the others will have driven on before
// it gets there, and whoever has not is met with a new plan.
constexpr int kCrowdSight = 8;
constexpr int kParked = 100;
constexpr int kWaitsInDoor = 127; // for whoever stands before it, perhaps for this very vehicle
constexpr int kStuck = 48;        // ticks held up after which a wholly new route is due
constexpr int kLongSearch = 3000; // cells looked at after which it is worth knowing whether there is a way

// The straight ones of kNeighbours beside each diagonal, a bit each.
constexpr u32 kBeside[4] = {0b0011, 0b0110, 0b1100, 0b1001};

// The neighbours to look at after a step in each direction, a bit each. The others were reached as cheaply
// from the cell before; the straight ones among them are known to be open wherever that matters.
constexpr u32 kOnward[8] = {0b10011011, 0b00110111, 0b01101110, 0b11001101,
                            0b10110011, 0b01110110, 0b11101100, 0b11011001};

// One axis of a straight line that is looked at in equal steps. After i of them the point lies at
// start + (end - start) * i / steps, rounded toward the start.
struct LineAxis {
    i64 start, length, steps;
    bool forward;

    LineAxis(int first, int last, i64 count)
        : start(first), length(std::abs(i64{last} - first)), steps(count), forward(last >= first) {}
    int pixelAfter(i64 i) const {
        const i64 away = length * i / steps;
        return static_cast<int>((forward ? start + away : start - away) >> 16);
    }
    // How many steps lead to a pixel or beyond it; one more than there are if none does.
    i64 stepsTo(i64 pixel) const {
        const i64 away = forward ? (pixel << 16) - start : start - ((pixel + 1) << 16) + 1;
        if (away <= 0) return 0;
        return away > length ? steps + 1 : (away * steps + length - 1) / length;
    }
};

bool drives(const formats::UnitTemplate& traits) {
    return !traits.isInfantry && !kind::holdsNoCell(traits.kind) && traits.kind != kind::Wanderer;
}

} // namespace

static bool modernBuildingPass(const World& world, int x, int y, const Unit& u);
static int modernSearch(World& world, Unit& u, bool& retry, bool nearby);
static int modernCellCost(const World& world, int x, int y, const Unit& u, bool isGoal, bool isStart,
                          bool avoidCrowd, int sight);
static bool modernStoreRoute(World& world, Unit& u, int reached);

bool World::isModernVehicle(const Unit& u) const {
    return modernMovement == 1 && drives(templateOf(u)) && !(u.flags & (unit::Airborne | unit::Missile));
}

void World::clearModernSteering(Unit& u) {
    u.modernSpeed = 0;
    u.modernWait = 0;
    u.modernReplanTimer = 0;
    u.modernFlags = 0;
}

void World::modernIndexVehicles() {
    modernVehicleIndex.assign(cells.size(), 0);
    if (modernMovement != 1) return;
    openCells.prepare(cells, width, height);
    int vehicles = 0;
    for (const Side& s : sides)
        for (int slot = s.first(SlotKind::Unit); slot != -1; slot = s.next(slot)) {
            const Unit& u = s.units[slot];
            if (!drives(templateOf(u)) || (u.flags & (unit::OffMap | unit::Missile)) ||
                u.state == UnitState::Dead || !cellAt(u.cellX, u.cellY))
                continue;
            modernVehicleIndex[static_cast<size_t>(u.cellY * width + u.cellX)] = (s.index << 16 | slot) + 1;
            ++vehicles;
        }
    modernCrowded = vehicles > modernCrowd;
}

// How many cells away the unit's route minds other vehicles.
static int modernSight(const World& world, const Unit& u) {
    const bool far = cellsApart(u.destX, u.destY, u.cellX, u.cellY) > 2 * kCrowdSight;
    return world.modernCrowded && far ? kCrowdSight : kLargestMap;
}

const Unit* World::modernVehicleAt(int x, int y) const {
    if (!cellAt(x, y) || modernVehicleIndex.size() != cells.size()) return nullptr;
    const u32 entry = static_cast<u32>(modernVehicleIndex[static_cast<size_t>(y * width + x)] - 1);
    if (entry > 0x7ffff) return nullptr;
    const Side& s = sides[entry >> 16];
    const size_t slot = entry & 0xffff;
    if (slot >= s.units.size()) return nullptr;
    const Unit& u = s.units[slot];
    const bool here =
        u.inUse && u.state != UnitState::Dead && !(u.flags & unit::OffMap) && u.cellX == x && u.cellY == y;
    return here ? &u : nullptr;
}

bool World::modernStaticPass(int x, int y, const Unit& u) const {
    const Cell* cell = cellAt(x, y);
    if (!cell) return false;
    if (cell->flags & cell::Building) return modernBuildingPass(*this, x, y, u);
    return cell->flags & cell::VehiclesPass;
}

// A cell of a building lets in its own side's vehicles, and those that mean to attack it or to be repaired
// there.
static bool modernBuildingPass(const World& world, int x, int y, const Unit& u) {
    const u32 flags = world.cells[world.cellIndex(x, y)].flags;
    const bool own = (flags & 7) == u.side;
    if ((flags & cell::OwnVehiclesEnter) && own) return true;
    if (u.state == UnitState::AttackTile || u.state == UnitState::AttackingBlocker)
        return x == u.destX && y == u.destY;
    if (u.state == UnitState::AttackBuilding) {
        const Building* b = world.building(static_cast<int>(u.targetSide), static_cast<int>(u.targetSlot));
        return b && world.buildingOccupiesTile(*b, x, y);
    }
    if (u.state == UnitState::MovingToRepairPad && own) {
        const Building* b = world.building(static_cast<int>(u.side), static_cast<int>(u.padSlot));
        return b && world.buildingOccupiesTile(*b, x, y);
    }
    return false;
}

int World::modernUnitCellCost(int x, int y, const Unit& u) const {
    const Cell* cell = cellAt(x, y);
    if (!(cell->flags & cell::Vehicle))
        return canUnitUseSquare(x, y, u, static_cast<int>(u.side), passes::Nobody) ? 6 : 60;
    const Unit* other = modernVehicleAt(x, y);
    if (other && other->state == UnitState::LeavingBuilding && other->stepsLeft == 0) return kWaitsInDoor;
    return other && (other->modernSpeed > 0 || other->stepsLeft != 0) ? 16 : kParked;
}

// Whether the vehicle may enter the cell while it drives along a straight line.
static bool modernLineEnters(const World& world, int x, int y, const Unit& u, int sight) {
    const Cell* cell = world.cellAt(x, y);
    if (!cell) return false;
    if (!(cell->flags & (cell::Building | cell::Units))) return cell->flags & cell::VehiclesPass;
    if (!world.modernStaticPass(x, y, u)) return false;
    if (!(cell->flags & cell::Units) || (x == u.cellX && y == u.cellY)) return true;
    const int away = cellsApart(x, y, u.cellX, u.cellY);
    if (away > sight) return true;
    if ((u.modernFlags & modernflag::AvoidCrowd) && away <= 4) return false;
    return (x == u.destX && y == u.destY) || world.modernUnitCellCost(x, y, u) < 60;
}

// Looks every 6 pixels at the cells below a square of 20 pixels around the line, row by row.
bool World::modernLineClear(const Unit& u, int x0, int y0, int x1, int y1) const {
    if (!onMap(x0 >> 21, y0 >> 21) || !onMap(x1 >> 21, y1 >> 21)) return false;
    const i64 steps = (std::max(std::abs(i64{x1} - x0), std::abs(i64{y1} - y0)) >> 16) / 6 + 1;
    const int sight = modernSight(*this, u);
    const LineAxis across(x0, x1, steps), down(y0, y1, steps);
    const int lastRow = ((std::max(y0, y1) >> 16) + 10) >> 5;
    for (int y = ((std::min(y0, y1) >> 16) - 10) >> 5; y <= lastRow; ++y) {
        // The square touches the row while its middle is within these pixels.
        const int top = 32 * y - 10, bottom = 32 * y + 41;
        const i64 enters = down.stepsTo(down.forward ? top : bottom);
        const i64 leaves = down.stepsTo(down.forward ? bottom + 1 : top - 1);
        const auto [left, right] = std::minmax({across.pixelAfter(enters), across.pixelAfter(leaves - 1)});
        const int last = (right + 10) >> 5;
        for (int x = (left - 10) >> 5; x <= last; ++x) {
            const int eighth = std::min(x + 7, last); // open ground is passed eight cells at a time
            if (openCells.vehicles.all(x, eighth, y))
                x = eighth;
            else if (!modernLineEnters(*this, x, y, u, sight))
                return false;
        }
    }
    return true;
}

// In a crowd, a vehicle that is held up on its way only looks for a way back onto its route. False when there
// is none nearby.
static bool modernRejoinRoute(World& world, Unit& u) {
    if (((world.ticks >> 6) + u.slot) % 8 == 0)
        return false; // now and then it plans anew, lest it goes in circles
    const int last = u.modernRouteLen - 1;
    const bool moved = u.x != u.modernLastX || u.y != u.modernLastY; // by somebody else: the route is void
    if (modernSight(world, u) != kCrowdSight || moved || u.modernWait >= kStuck ||
        u.modernRouteIndex > last || u.modernRouteX[last] != u.destX || u.modernRouteY[last] != u.destY)
        return false;
    int next = u.modernRouteIndex;
    const auto away = [&] {
        return cellsApart(u.modernRouteX[next], u.modernRouteY[next], u.cellX, u.cellY);
    };
    while (next < last && away() <= kCrowdSight) ++next;
    const int nextX = u.modernRouteX[next], nextY = u.modernRouteY[next], distance = away();
    int joinX = nextX, joinY = nextY;
    if (distance <= 2 * kCrowdSight) {
        ++next;
    } else {
        // A long straight part is joined early, where the rest of it is free.
        const int dx = nextX - u.cellX, dy = nextY - u.cellY;
        const auto free = [&](int aside) {
            joinX = u.cellX + dx * kCrowdSight / distance + (std::abs(dx) < std::abs(dy) ? aside : 0);
            joinY = u.cellY + dy * kCrowdSight / distance + (std::abs(dx) < std::abs(dy) ? 0 : aside);
            return world.modernStaticPass(joinX, joinY, u) &&
                   world.modernLineClear(u, cellCentre(joinX), cellCentre(joinY), cellCentre(nextX),
                                         cellCentre(nextY));
        };
        if (!free(0) && !free(1) && !free(-1) && !free(2) && !free(-2)) return false;
    }
    if (!world.modernStaticPass(joinX, joinY, u)) return false;

    const Unit before = u;
    const int goal = joinY * world.width + joinX;
    u.destX = joinX;
    u.destY = joinY;
    bool retry = false;
    bool reached = modernSearch(world, u, retry, true) == goal;
    if (retry && (u.modernFlags & modernflag::AvoidCrowd)) {
        u.modernFlags &= ~modernflag::AvoidCrowd;
        retry = false;
        reached = modernSearch(world, u, retry, true) == goal;
    }
    if (retry || !reached || !modernStoreRoute(world, u, goal)) {
        u = before;
        return false;
    }
    u.destX = before.destX;
    u.destY = before.destY;
    for (; next < before.modernRouteLen; ++next) {
        if (u.modernRouteLen == kMostWaypoints) {
            u.modernFlags |= modernflag::RouteCut;
            break;
        }
        u.modernRouteX[u.modernRouteLen] = before.modernRouteX[next];
        u.modernRouteY[u.modernRouteLen] = before.modernRouteY[next];
        ++u.modernRouteLen;
    }
    u.modernGoalX = static_cast<i16>(u.destX);
    u.modernGoalY = static_cast<i16>(u.destY);
    u.modernAnchorX = cellCentre(u.destX);
    u.modernAnchorY = cellCentre(u.destY);
    return true;
}

bool World::modernPlan(Unit& u) {
    if (modernRejoinRoute(*this, u)) return true;
    for (;;) {
        bool retry = false;
        const int goal = modernSearch(*this, u, retry, false);
        if (!retry) return modernStoreRoute(*this, u, goal);
        u.modernFlags &= ~modernflag::AvoidCrowd; // no way around the crowd: plan through it
    }
}

// Two vehicles for which this is the same may enter the same cells: see modernBuildingPass.
static u64 rightsOfWay(const Unit& u) {
    const auto rights = [&u](u32 what, u32 which) { return u64{which} << 32 | what << 4 | (u.side + 1); };
    switch (u.state) {
    case UnitState::AttackTile:
    case UnitState::AttackingBlocker: return rights(1, static_cast<u32>(u.destY << 16 | u.destX));
    case UnitState::AttackBuilding: return rights(2, u.targetSide << 16 | u.targetSlot);
    case UnitState::MovingToRepairPad: return rights(3, u.padSlot);
    default: return rights(0, 0);
    }
}

static bool knowsReach(const World& world, const Unit& u) {
    return world.withinReachOf == rightsOfWay(u) && world.withinReach.at(u.cellX, u.cellY);
}

// Notes which cells there is a way to, whoever stands in it: for the vehicle and for the others of its group.
static void findReach(World& world, const Unit& u) {
    CellBits& open = world.pathFinder.open;
    open = world.openCells.vehicles;
    world.openCells.taken.eachSet([&](int x, int y) {
        if (world.modernStaticPass(x, y, u)) open.set(x, y, true);
    });
    CellBits& reach = world.withinReach;
    reach.resize(world.width, world.height);
    reach.set(u.cellX, u.cellY, true);
    if (!open.at(u.cellX, u.cellY)) // out of a building at its corners, too
        for (const auto& [dx, dy] : kNeighbours)
            if (open.at(u.cellX + dx, u.cellY + dy)) reach.set(u.cellX + dx, u.cellY + dy, true);
    reach.spread(open);
    world.withinReachOf = rightsOfWay(u);
}

// Whoever is sent where he cannot get goes to the nearest cell that he can reach, once that is known.
static void keepWithinReach(const World& world, const Unit& u, int& goalX, int& goalY) {
    const CellBits& reach = world.withinReach;
    if (!knowsReach(world, u) || reach.at(goalX, goalY)) return;
    const int x0 = goalX, y0 = goalY;
    std::pair nearest{INT32_MAX, 0}; // to the goal, and of these to the vehicle
    for (int ring = 1; kStraight * ring <= nearest.first; ++ring)
        for (int y = y0 - ring; y <= y0 + ring; ++y)
            for (int x = x0 - ring; x <= x0 + ring; x += std::abs(y - y0) == ring ? 1 : 2 * ring) {
                if (!reach.at(x, y)) continue;
                const std::pair cost{leastCost(x, y, x0, y0), leastCost(x, y, u.cellX, u.cellY)};
                if (cost >= nearest) continue;
                nearest = cost;
                goalX = x;
                goalY = y;
            }
}

// Best-first search to the unit's destination; gives the best cell reached. `retry` asks for another search
// without keeping clear of the crowd.
static int modernSearch(World& world, Unit& u, bool& retry, bool nearby) {
    world.nextSearch();
    const bool avoidCrowd = u.modernFlags & modernflag::AvoidCrowd;
    const int startX = u.cellX;
    const int startY = u.cellY;
    int goalX = std::clamp(u.destX, 0, world.width - 1);
    int goalY = std::clamp(u.destY, 0, world.height - 1);
    keepWithinReach(world, u, goalX, goalY);
    const int start = startY * world.width + startX;
    const int goal = goalY * world.width + goalX;
    const int h0 = leastCost(startX, startY, goalX, goalY);
    int achievable = 0;
    if (start != goal && !world.modernStaticPass(goalX, goalY, u)) {
        if (avoidCrowd) {
            retry = true;
            return start;
        }
        achievable = std::min(h0, 30);
        for (int y = std::max(goalY - 2, 0); y <= std::min(goalY + 2, world.height - 1); ++y)
            for (int x = std::max(goalX - 2, 0); x <= std::min(goalX + 2, world.width - 1); ++x)
                if (world.modernStaticPass(x, y, u))
                    achievable = std::min(achievable, leastCost(x, y, goalX, goalY));
    }

    const int sight = modernSight(world, u);
    world.routeOpen.start(h0);
    const auto visit = [&](int x, int y, int cell) -> World::RouteCell& {
        World::RouteCell& info = world.routeCells[static_cast<size_t>(cell)];
        if (info.stamp != world.routeStamp) {
            const int enter =
                world.openCells.vehicles.all(x, x, y)
                    ? 0
                    : modernCellCost(world, x, y, u, cell == goal, cell == start, avoidCrowd, sight);
            info = {
                .cost = INT32_MAX, .stamp = world.routeStamp, .enter = static_cast<i8>(enter), .from = -1};
        }
        return info;
    };
    visit(startX, startY, start).cost = 0;
    world.routeOpen.push({h0, h0, static_cast<u8>(startX), static_cast<u8>(startY)});
    int best = start;
    int bestH = h0;
    int bestCost = 0;
    const bool startClosed = !world.modernStaticPass(startX, startY, u);
    int looked = 0;
    for (RouteQueue::Entry entry; world.routeOpen.pop(entry);) {
        const auto [f, h, x, y] = entry;
        const int cell = y * world.width + x;
        if ((avoidCrowd || nearby) && f > h0 + 200) {
            retry = true;
            return best;
        }
        if (++looked == kLongSearch && !avoidCrowd && !nearby && !knowsReach(world, u)) {
            // Perhaps there is no way: how near it can get tells when to stop.
            findReach(world, u);
            int nearestX = goalX, nearestY = goalY;
            keepWithinReach(world, u, nearestX, nearestY);
            achievable = leastCost(nearestX, nearestY, goalX, goalY);
        }
        const int cost = world.routeCells[static_cast<size_t>(cell)].cost;
        if (cost + h != f) continue;
        if (h < bestH || (h == bestH && cost < bestCost)) {
            best = cell;
            bestH = h;
            bestCost = cost;
        }
        if (cell == goal) return cell;
        if (achievable != 0 && bestH == achievable && f >= bestH + bestCost) return best;

        const int from = world.routeCells[static_cast<size_t>(cell)].from;
        const bool leavesBuilding = startClosed && from >= 0 &&
                                    cell - kNeighbours[from].dy * world.width - kNeighbours[from].dx == start;
        const u32 onward = from < 0 || leavesBuilding ? 0xff : kOnward[from];
        u32 passable = ~onward;
        for (int i = 0; i < 8; ++i) {
            if (!(onward >> i & 1)) continue;
            const int nx = x + kNeighbours[i].dx;
            const int ny = y + kNeighbours[i].dy;
            if (!world.onMap(nx, ny)) continue;
            const int next = ny * world.width + nx;
            World::RouteCell& info = visit(nx, ny, next);
            if (info.enter < 0) continue;
            passable |= 1u << i;
            const int newCost = cost + info.enter + (i < 4 ? kStraight : kDiagonal);
            if (info.cost <= newCost) continue;
            if (i >= 4 && (kBeside[i - 4] & ~passable) && !(cell == start && startClosed)) continue;
            info.cost = newCost;
            info.from = static_cast<i8>(i);
            const int left = leastCost(nx, ny, goalX, goalY);
            world.routeOpen.push({newCost + left, left, static_cast<u8>(nx), static_cast<u8>(ny)});
        }
    }
    retry = avoidCrowd;
    if (!retry && !nearby && !knowsReach(world, u)) findReach(world, u);
    return best;
}

static int modernCellCost(const World& world, int x, int y, const Unit& u, bool isGoal, bool isStart,
                          bool avoidCrowd, int sight) {
    const u32 flags = world.cells[static_cast<size_t>(y * world.width + x)].flags;
    if (!(flags & (cell::Building | cell::Units))) return flags & cell::VehiclesPass ? 0 : -1;
    if (!world.modernStaticPass(x, y, u)) return -1;
    if (!(flags & cell::Units) || isGoal) return 0;
    const int away = cellsApart(x, y, u.cellX, u.cellY);
    if (away > sight) return 0;
    if (avoidCrowd && !isStart && away <= 4) return -1;
    const int cost = world.modernUnitCellCost(x, y, u);
    if (cost == kWaitsInDoor) return -1;
    // Having met one parked vehicle after the other, it looks for a way round all of them.
    return avoidCrowd && !isStart && cost == kParked && detours(u) >= kFewDetours ? -1 : cost;
}

// Turns the way back from the cell reached into at most 16 waypoints with free straight lines between them.
static bool modernStoreRoute(World& world, Unit& u, int reached) {
    const int reachedX = reached % world.width;
    const int reachedY = reached / world.width;
    u.modernRouteLen = u.modernRouteIndex = 0;
    u.modernFlags &= ~(modernflag::RouteCut | modernflag::PullingOver);
    u.destX = reachedX;
    u.destY = reachedY;
    u.modernGoalX = static_cast<i16>(reachedX);
    u.modernGoalY = static_cast<i16>(reachedY);
    u.modernAnchorX = cellCentre(reachedX);
    u.modernAnchorY = cellCentre(reachedY);
    const int start = u.cellY * world.width + u.cellX;
    if (reached == start) return false;

    auto& path = world.routePath;
    path.clear();
    for (int cell = reached; cell != start;) {
        path.push_back(cell);
        const int from = world.routeCells[static_cast<size_t>(cell)].from;
        if (from < 0) break;
        cell -= kNeighbours[from].dy * world.width + kNeighbours[from].dx;
    }
    std::ranges::reverse(path);
    const int k = static_cast<int>(path.size());
    int baseX = u.x;
    int baseY = u.y;
    const auto clearTo = [&](int i) {
        return world.modernLineClear(u, baseX, baseY, cellCentre(path[i] % world.width),
                                     cellCentre(path[i] / world.width));
    };
    for (int i = 0; i < k;) {
        int lo = i;
        int hi = k;
        for (int p = i + 1, gap = 2; p < k; p += gap, gap *= 2) {
            if (!clearTo(p)) {
                hi = p;
                break;
            }
            lo = p;
        }
        while (hi - lo >= 2) {
            const int middle = (lo + hi) / 2;
            (clearTo(middle) ? lo : hi) = middle;
        }
        if (u.modernRouteLen == kMostWaypoints) {
            u.modernFlags |= modernflag::RouteCut;
            break;
        }
        const int x = path[lo] % world.width;
        const int y = path[lo] / world.width;
        u.modernRouteX[u.modernRouteLen] = static_cast<u8>(x);
        u.modernRouteY[u.modernRouteLen] = static_cast<u8>(y);
        ++u.modernRouteLen;
        baseX = cellCentre(x);
        baseY = cellCentre(y);
        i = lo + 1;
    }
    return true;
}

// Whether another vehicle of the side is on its way to the cell.
bool World::modernGoalTaken(int x, int y, const Unit& u, bool onlyMoving) const {
    const Side& s = sides[u.side];
    for (int slot = s.first(SlotKind::Unit); slot != -1; slot = s.next(slot)) {
        const Unit& other = s.units[slot];
        if (&other != &u && other.destX == x && other.destY == y && isModernVehicle(other) &&
            (!onlyMoving || other.stepsLeft != 0))
            return true;
    }
    return false;
}

bool World::modernPickFreeGoal(Unit& u) {
    const int destX = u.destX;
    const int destY = u.destY;
    for (int ring = 1; ring <= 4; ++ring) {
        i64 nearest = INT64_MAX;
        for (int y = destY - ring; y <= destY + ring; ++y)
            for (int x = destX - ring; x <= destX + ring; ++x) {
                // A guard beside its post stays there; it would else go round it for ever.
                const bool own = u.state == UnitState::Guarding && x == u.cellX && y == u.cellY;
                if (cellsApart(x, y, destX, destY) != ring || !modernStaticPass(x, y, u) ||
                    (!own && (cells[static_cast<size_t>(y * width + x)].flags & cell::Occupied)) ||
                    modernGoalTaken(x, y, u, true) || !openGround(destX, destY, x, y, u))
                    continue;
                const i64 dx = (cellCentre(x) - u.x) >> 8;
                const i64 dy = (cellCentre(y) - u.y) >> 8;
                if (dx * dx + dy * dy >= nearest) continue;
                nearest = dx * dx + dy * dy;
                u.destX = x;
                u.destY = y;
            }
        if (nearest != INT64_MAX) return true;
    }
    return false;
}

bool World::modernAttackApproach(const Unit& u, int tx, int ty, int& outX, int& outY) const {
    const int weapon = templateOf(u).primaryWeapon;
    if (weapon == -1) return false;
    const u32 range = weaponRange(weapon);
    const i64 r = std::max<i64>(range / 32, 2);
    if (cellsApart(u.cellX, u.cellY, tx, ty) <= r + 2) return false;
    const Side& s = sides[u.side];
    i64 n = 0, rank = 0, sumX = 0, sumY = 0;
    for (int slot = s.first(SlotKind::Unit); slot != -1; slot = s.next(slot)) {
        const Unit& other = s.units[slot];
        if (other.state != u.state || other.targetSide != u.targetSide || other.targetSlot != u.targetSlot ||
            !isModernVehicle(other))
            continue;
        if (&other == &u) rank = n;
        ++n;
        sumX += other.x >> 16;
        sumY += other.y >> 16;
    }
    if (n < 2) return false;
    const i64 targetX = tx * 32 + 16;
    const i64 targetY = ty * 32 + 16;
    const i64 fromX = sumX / n - targetX;
    const i64 fromY = sumY / n - targetY;
    if (std::abs(fromX) + std::abs(fromY) < 32) return false;
    // The members stand 48 pixels apart on an arc around the target, on the side they come from.
    const i64 step = range >= 500704 ? 1 : std::min<i64>(3145728000 / (r * 201056), 8192);
    const i64 offset = std::clamp<i64>((2 * rank - n + 1) * step / 2, -16384, 16384);
    const int heading = static_cast<int>((headingOf(fromX, fromY) + offset) & 0xffff);
    const i64 radius = 32 * r - 24;
    const int px = static_cast<int>(targetX + (sinH(heading) * radius >> 16));
    const int py = static_cast<int>(targetY - (cosH(heading) * radius >> 16));
    const int cx = px >> 5;
    const int cy = py >> 5;
    for (int ring = 0; ring <= 2; ++ring)
        for (int y = cy - ring; y <= cy + ring; ++y)
            for (int x = cx - ring; x <= cx + ring; ++x) {
                if (cellsApart(x, y, cx, cy) != ring || !modernStaticPass(x, y, u)) continue;
                const Unit* other = modernVehicleAt(x, y);
                if (other && other != &u && other->modernSpeed == 0) continue;
                outX = x;
                outY = y;
                return true;
            }
    return false;
}

bool World::modernWantsStop(const Unit& u) const {
    if (u.state == UnitState::AttackTile || u.state == UnitState::AttackingBlocker)
        return (u.cellX != u.destX || u.cellY != u.destY) && canUnitAttackTile(u, u.destX, u.destY, false);
    const bool guards = u.state == UnitState::Guarding;
    if (!guards && u.state != UnitState::AttackUnit && u.state != UnitState::AttackBuilding) return false;
    if (u.targetSlot == kNoSlot || u.targetSide > 7) return false;
    if (guards || u.state == UnitState::AttackUnit) {
        const Unit* target = unit(static_cast<int>(u.targetSide), static_cast<int>(u.targetSlot));
        if (target)
            return target->state != UnitState::Dead &&
                   canUnitAttackTile(u, target->cellX, target->cellY, false);
    }
    if (guards || u.state == UnitState::AttackBuilding) {
        const Building* target = building(static_cast<int>(u.targetSide), static_cast<int>(u.targetSlot));
        if (!target || target->state == UnitState::Dead) return false;
        int x = 0, y = 0;
        closestBuildingTile(u.cellX, u.cellY, *target, x, y);
        return canUnitAttackTile(u, x, y, false);
    }
    return false;
}

void World::modernEnterCell(Unit& u, int x, int y) {
    const bool indexed = modernVehicleIndex.size() == cells.size();
    if (const Unit* other = modernVehicleAt(u.cellX, u.cellY); !other || other == &u) {
        leaveCell(u, u.cellX, u.cellY, u.spot);
        if (indexed && cellAt(u.cellX, u.cellY))
            modernVehicleIndex[static_cast<size_t>(u.cellY * width + u.cellX)] = 0;
    }
    Cell& cell = cells[static_cast<size_t>(y * width + x)];
    cell.flags = (cell.flags & ~7u) | u.side | cell::Vehicle;
    cellChanged(cell);
    u.cellX = u.nextCellX = x;
    u.cellY = u.nextCellY = y;
    u.stillTicks = 0;
    if (indexed)
        modernVehicleIndex[static_cast<size_t>(y * width + x)] = static_cast<int>(u.side << 16 | u.slot) + 1;
    if ((cell.flags & cell::Crate) && pickupCrate(u)) u.modernGoalX = -1;
}

bool World::modernNearCellCentre(const Unit& u) const {
    return std::abs(u.x - cellCentre(u.cellX)) <= 8 << 16 && std::abs(u.y - cellCentre(u.cellY)) <= 8 << 16;
}

} // namespace vyr::game
