// Vehicles ordered to one cell together get places of their own around it, in their present shape or in
// ranks.
#include "game/world/world.h"

#include <algorithm>
#include <array>
#include <cstdlib>

namespace vyr::game {

namespace {

struct Pixel {
    i64 x, y;
};

struct Place {
    std::array<i64, 4> key; // score, target x, target y, member
    i64 x() const { return key[1]; }
    i64 y() const { return key[2]; }
    size_t member() const { return static_cast<size_t>(key[3]); }
};

constexpr int kMostRings = 8;

// The free cells around a destination for a group to choose from, by the steps that it has to them: on open
// ground ring by ring, and later behind a wall. Around a destination that lets nobody in, the count begins
// with the cells nearest to it.
std::vector<PathPoint> freeCellsAround(const World& world, int destX, int destY,
                                       const std::vector<Unit*>& group) {
    bool seen[2 * kMostRings + 1][2 * kMostRings + 1] = {};
    std::vector<PathPoint> free, reached, next;
    const auto open = [&](int x, int y) { return world.modernStaticPass(x, y, *group[0]); };
    const auto enter = [&](int x, int y) {
        if (cellsApart(x, y, destX, destY) > kMostRings || !open(x, y)) return;
        bool& known = seen[y - destY + kMostRings][x - destX + kMostRings];
        if (!known) next.push_back({x, y});
        known = true;
    };
    int steps = -1;
    while (next.empty() && steps < kMostRings) {
        ++steps;
        for (int y = destY - steps; y <= destY + steps; ++y)
            for (int x = destX - steps; x <= destX + steps; ++x)
                if (cellsApart(x, y, destX, destY) == steps) enter(x, y);
    }
    for (; steps <= kMostRings && free.size() < 2 * group.size(); ++steps) {
        reached.swap(next);
        next.clear();
        std::ranges::sort(reached, {}, [](PathPoint cell) { return std::pair(cell.y, cell.x); });
        for (const auto [x, y] : reached) {
            if (!(world.cells[world.cellIndex(x, y)].flags & cell::Occupied) ||
                std::ranges::any_of(group, [&](const Unit* u) { return u->cellX == x && u->cellY == y; }))
                free.push_back({x, y});
            for (const auto [dx, dy] : kNeighbours)
                if (open(x + dx, y) && open(x, y + dy)) enter(x + dx, y + dy);
        }
    }
    return free;
}

} // namespace

static void placeFormation(World& world, const std::vector<Unit*>& group, int destX, int destY);

// Whether somebody has to drive onto the very cell: to take a crate, or to run over soldiers.
static bool isAfterSomething(const World& world, const Unit& u, int destX, int destY) {
    const u32 flags = world.cells[world.cellIndex(destX, destY)].flags;
    return (flags & cell::Crate) ||
           (flags & cell::Infantry && world.hostile(static_cast<int>(u.side), static_cast<int>(flags & 7)));
}

// All who are on their way to one cell, also those who were sent earlier: in a network game the orders to a
// large group come in several ticks, and after a fight each goes on when it has won its own.
void World::applyModernFormations() {
    std::vector<Unit*> group;
    const auto gather = [&](int side, int x, int y) {
        group.clear();
        for (Unit& u : liveUnits(sides[side]))
            if (u.state == UnitState::Moving && u.sentX == x && u.sentY == y && isModernVehicle(u))
                group.push_back(&u);
    };
    for (auto [side, x, y] : formationEntries) {
        gather(side, x, y);
        if (!group.empty() && !modernStaticPass(x, y, *group[0])) {
            // Sent to a wall, all gather on the side where the first one ends.
            findShortestWay(*group[0]);
            x = group[0]->sentX;
            y = group[0]->sentY;
            for (Unit* u : group) sendTo(*u, x, y);
            group[0]->routeLen = 0;
            gather(side, x, y);
        }
        if (group.size() < 2) continue;
        placeFormation(*this, group, x, y);
        if (!isAfterSomething(*this, *group[0], x, y)) continue;
        Unit& nearest = **std::ranges::min_element(group, {}, [&](const Unit* u) {
            return dist16(i64{u->x} - cellCentre(x), i64{u->y} - cellCentre(y));
        });
        nearest.destX = x;
        nearest.destY = y;
    }
    formationEntries.clear();
}

static void placeFormation(World& world, const std::vector<Unit*>& group, int destX, int destY) {
    const auto n = static_cast<i64>(group.size());
    const auto pixel = [](const Unit& u) { return Pixel{u.x >> 16, u.y >> 16}; };
    Pixel centre{0, 0};
    for (const Unit* u : group) {
        centre.x += pixel(*u).x;
        centre.y += pixel(*u).y;
    }
    centre.x /= n;
    centre.y /= n;
    i64 perRow = 1;
    while (perRow * perRow < n) ++perRow;
    const i64 block = 32 * perRow;
    i64 extent = 1;
    for (const Unit* u : group)
        extent = std::max({extent, std::abs(pixel(*u).x - centre.x), std::abs(pixel(*u).y - centre.y)});

    const Pixel goal{destX * 32 + 16, destY * 32 + 16};

    const std::vector<PathPoint> cellsFree = freeCellsAround(world, destX, destY, group);
    if (cellsFree.empty()) return;

    std::vector<Place> places;
    for (size_t i = 0; i < group.size(); ++i) {
        Pixel o{pixel(*group[i]).x - centre.x, pixel(*group[i]).y - centre.y};
        if (extent > block) o = {o.x * block / extent, o.y * block / extent};
        places.push_back({{o.x * o.x + o.y * o.y, goal.x + o.x, goal.y + o.y, static_cast<i64>(i)}});
    }
    if (std::abs(goal.x - centre.x) + std::abs(goal.y - centre.y) >= 64) {
        const int heading = headingOf((goal.x - centre.x) * 65536, (goal.y - centre.y) * 65536);
        const i64 s = sinH(heading);
        const i64 q = -i64{cosH(heading)};
        std::vector<std::array<i64, 3>> column; // along the way, across it, member
        i64 minAlong = INT64_MAX, maxAlong = INT64_MIN, minAcross = INT64_MAX, maxAcross = INT64_MIN;
        for (size_t i = 0; i < group.size(); ++i) {
            const Pixel o{pixel(*group[i]).x - centre.x, pixel(*group[i]).y - centre.y};
            const i64 along = (o.x * s + o.y * q) >> 16;
            const i64 across = (o.y * s - o.x * q) >> 16;
            minAlong = std::min(minAlong, along);
            maxAlong = std::max(maxAlong, along);
            minAcross = std::min(minAcross, across);
            maxAcross = std::max(maxAcross, across);
            column.push_back({along, across, static_cast<i64>(i)});
        }
        const i64 wide = maxAcross - minAcross;
        if (maxAlong - minAlong > wide + (wide >> 1) + 32) {
            // Strung out along its way: the first of the column form the first rank.
            std::ranges::sort(column, [](const auto& a, const auto& b) {
                return a[0] != b[0] ? a[0] > b[0] : a[2] < b[2];
            });
            places.clear();
            for (size_t row = 0; row * static_cast<size_t>(perRow) < column.size(); ++row) {
                const auto begin = column.begin() + static_cast<ptrdiff_t>(row) * perRow;
                const auto end = column.end() - begin > perRow ? begin + perRow : column.end();
                std::sort(begin, end, [](const auto& a, const auto& b) {
                    return a[1] != b[1] ? a[1] < b[1] : a[2] < b[2];
                });
                const i64 m = end - begin;
                for (i64 c = 0; c < m; ++c) {
                    const i64 a = -32 * static_cast<i64>(row);
                    const i64 b = 16 - 16 * m + 32 * c;
                    places.push_back({{static_cast<i64>(places.size()), ((a * s - b * q) >> 16) + goal.x,
                                       ((a * q + b * s) >> 16) + goal.y, begin[c][2]}});
                }
            }
        }
    }
    std::ranges::sort(places, {}, &Place::key);

    std::vector<bool> claimed(cellsFree.size());
    for (const Place& place : places) {
        size_t best = cellsFree.size();
        i64 nearest = INT64_MAX;
        for (size_t i = 0; i < cellsFree.size(); ++i) {
            if (claimed[i]) continue;
            const i64 dx = (cellsFree[i].x * 32 + 16) - place.x();
            const i64 dy = (cellsFree[i].y * 32 + 16) - place.y();
            if (dx * dx + dy * dy >= nearest) continue;
            nearest = dx * dx + dy * dy;
            best = i;
        }
        if (best == cellsFree.size()) return;
        claimed[best] = true;
        group[place.member()]->destX = cellsFree[best].x;
        group[place.member()]->destY = cellsFree[best].y;
    }
}

} // namespace vyr::game
