// Decides how two people can play a mission together, and where the second one could have a base.
#include "formats/data/mis_file.h"
#include "game/missions/coop.h"
#include "game/missions/script_codes.h"
#include "game/world/world.h"

#include <algorithm>
#include <cstdlib>

namespace vyr::game {

namespace {

constexpr int kFar = 0x100000; // an unreached cell of a distance grid
constexpr int kSmallestBase = 36;
constexpr int kFarthestBase = 45;
constexpr int kStep4[4][2] = {{1, 0}, {-1, 0}, {0, 1}, {0, -1}};

struct Grid {
    int w, h;
    std::vector<int> at;
    Grid(int width, int height, int value)
        : w(width), h(height), at(static_cast<std::size_t>(width * height), value) {}
    bool has(int x, int y) const { return x >= 0 && y >= 0 && x < w && y < h; }
    int& operator()(int x, int y) { return at[static_cast<std::size_t>(y * w + x)]; }
    int operator()(int x, int y) const { return at[static_cast<std::size_t>(y * w + x)]; }
};

using Cells = std::vector<PathPoint>;

void buildingCells(const World& world, const Building& b, Cells& out) {
    const u32 mask = world.templateOf(b).placementMask;
    for (int bit = 0; bit < 16; ++bit)
        if (mask >> bit & 1) out.push_back({b.cellX + bit % 4, b.cellY + bit / 4});
}

// King's moves to the nearest of the cells.
Grid distanceTo(int w, int h, const Cells& cells) {
    Grid d(w, h, kFar);
    Cells queue;
    for (PathPoint p : cells)
        if (d.has(p.x, p.y) && d(p.x, p.y) == kFar) {
            d(p.x, p.y) = 0;
            queue.push_back(p);
        }
    for (std::size_t i = 0; i < queue.size(); ++i) {
        const PathPoint p = queue[i];
        for (int y = p.y - 1; y <= p.y + 1; ++y)
            for (int x = p.x - 1; x <= p.x + 1; ++x)
                if (d.has(x, y) && d(x, y) == kFar) {
                    d(x, y) = d(p.x, p.y) + 1;
                    queue.push_back({x, y});
                }
    }
    return d;
}

// Connected regions of cells: a label for each cell (-1 outside) and the size of each region.
struct Regions {
    Grid label;
    std::vector<int> size;

    template<class F> Regions(int w, int h, F belongs) : label(w, h, -1) {
        Cells queue;
        for (int y = 0; y < h; ++y)
            for (int x = 0; x < w; ++x) {
                if (label(x, y) != -1 || !belongs(x, y)) continue;
                const int region = static_cast<int>(size.size());
                queue.assign(1, {x, y});
                label(x, y) = region;
                for (std::size_t i = 0; i < queue.size(); ++i)
                    for (const auto& step : kStep4) {
                        const int nx = queue[i].x + step[0];
                        const int ny = queue[i].y + step[1];
                        if (!label.has(nx, ny) || label(nx, ny) != -1 || !belongs(nx, ny)) continue;
                        label(nx, ny) = region;
                        queue.push_back({nx, ny});
                    }
                size.push_back(static_cast<int>(queue.size()));
            }
    }
    // Marks the regions that touch the squares of radius r around the points.
    std::vector<bool> touched(const Cells& points, int r) const {
        std::vector<bool> result(size.size());
        for (PathPoint p : points)
            for (int y = p.y - r; y <= p.y + r; ++y)
                for (int x = p.x - r; x <= p.x + r; ++x)
                    if (label.has(x, y) && label(x, y) != -1)
                        result[static_cast<std::size_t>(label(x, y))] = true;
        return result;
    }
};

// Both tables of a mission file in one form: the extended one when it has one, else the classic one.
struct Script {
    const std::vector<std::array<u8, 72>>& events;
    const std::vector<std::array<u8, 28>>& conditions;
    bool extended;
};

Script scriptOf(const formats::MisFile& mission) {
    return mission.hasExtension ? Script{mission.extEvents, mission.extConditions, true}
                                : Script{mission.events, mission.conditions, false};
}

bool wonByHarvesting(const Script& script) {
    std::vector<bool> spice(script.conditions.size());
    for (std::size_t i = 0; i < spice.size(); ++i) {
        const int kind = script.conditions[i][conditionrecord::Kind];
        spice[i] =
            kind == conditionkind::Credits || (script.extended && kind == conditionkind::SpiceHarvested);
    }
    const auto depends = [&](const std::array<u8, 72>& event) {
        for (std::size_t i = 0; i < std::min<std::size_t>(event[eventrecord::ConditionCount], 12); ++i) {
            const u8 listed = event[eventrecord::Conditions + i];
            if (listed < spice.size() && spice[listed] && !event[eventrecord::Negate + i]) return true;
        }
        return false;
    };
    for (int pass = 0; pass < 2; ++pass)
        for (const auto& event : script.events) {
            const u8 set = event[eventrecord::Side]; // this kind names a condition there
            if (event[eventrecord::Kind] == eventkind::SetCondition && set < spice.size() && depends(event))
                spice[set] = true;
        }
    return std::ranges::any_of(script.events, [&](const auto& event) {
        return event[eventrecord::Kind] == eventkind::Win && depends(event);
    });
}

struct Analysis {
    const World& world;
    const formats::MisFile& mission;
    int w = world.width;
    int h = world.height;
    int own = world.localSide & 7;

    u32 flags(int x, int y) const { return world.cellAt(x, y)->flags; }
    int relation(int a, int b) const { return mission.alliance[static_cast<u32>(a)][static_cast<u32>(b)]; }
    bool allied(int side) const { return relation(own, side) == 0 && relation(side, own) == 0; }
    bool hostile(int side) const { return relation(own, side) == 1 || relation(side, own) == 1; }
    bool counts(const Unit& u) const { return world.kindOf(u) != kind::Worm; }
    const Side& side(int i) const { return world.sides[static_cast<u32>(i)]; }

    void chooseSpot(CoopPlan& plan, std::vector<u8>* preview, int& areaAny, int& areaFull, int& tooFar,
                    bool& rejected) const;
    Grid reachFrom(const Cells& seeds, const Cells& units, const Grid* enemyDistance) const;
};

Grid Analysis::reachFrom(const Cells& buildings, const Cells& units, const Grid* enemyDistance) const {
    Grid reach(w, h, -1);
    Cells queue;
    const auto visit = [&](int x, int y, int value) {
        if (!reach.has(x, y) || reach(x, y) != -1 ||
            !cell::holds(flags(x, y), cell::VehiclesPass, cell::Wall | cell::Building))
            return;
        if (enemyDistance && (*enemyDistance)(x, y) < 6) return;
        reach(x, y) = value;
        queue.push_back({x, y});
    };
    for (PathPoint p : buildings)
        for (int y = p.y - 1; y <= p.y + 1; ++y)
            for (int x = p.x - 1; x <= p.x + 1; ++x) visit(x, y, 0);
    for (PathPoint p : units) visit(p.x, p.y, 0);
    for (std::size_t i = 0; i < queue.size(); ++i) {
        const PathPoint p = queue[i];
        for (const auto& step : kStep4) visit(p.x + step[0], p.y + step[1], reach(p.x, p.y) + 1);
    }
    return reach;
}

void Analysis::chooseSpot(CoopPlan& plan, std::vector<u8>* preview, int& areaAny, int& areaFull, int& tooFar,
                          bool& rejected) const {
    Cells ownBuildings, ownUnits, ownMcvs, enemyBuildings, enemyUnits, otherBuildings;
    for (const Building& b : liveBuildings(side(own))) buildingCells(world, b, ownBuildings);
    for (const Unit& u : liveUnits(side(own))) {
        if (!counts(u)) continue;
        ownUnits.push_back({u.cellX, u.cellY});
        if (world.kindOf(u) == kind::Mcv) ownMcvs.push_back({u.cellX, u.cellY});
    }
    for (int i = 0; i < kSides; ++i) {
        if (i == own) continue;
        for (const Building& b : liveBuildings(side(i)))
            buildingCells(world, b, hostile(i) ? enemyBuildings : otherBuildings);
        for (const Unit& u : liveUnits(side(i)))
            if (hostile(i) && counts(u)) enemyUnits.push_back({u.cellX, u.cellY});
    }
    const Cells& base = !ownBuildings.empty() ? ownBuildings : !ownMcvs.empty() ? ownMcvs : ownUnits;
    const Grid dEnemyB = distanceTo(w, h, enemyBuildings);
    const Grid dEnemyU = distanceTo(w, h, enemyUnits);
    const Grid dBase = distanceTo(w, h, base);
    const Grid dOther = distanceTo(w, h, otherBuildings);
    const Grid reach = reachFrom(ownBuildings, ownUnits, nullptr);
    const Grid safeReach = reachFrom(ownBuildings, ownUnits, &dEnemyB);

    const auto candidate = [&](int x, int y) {
        return y != 0 && cell::isFreeToBuildOn(flags(x, y)) &&
               !(flags(x, y) & (cell::Wall | cell::Concrete)) && reach(x, y) >= 0 && dEnemyB(x, y) >= 12 &&
               dEnemyU(x, y) >= 10 && dBase(x, y) >= 7 && dOther(x, y) >= 7;
    };
    Grid free(w, h, 0);
    Cells taken;
    for (int y = 0; y < h; ++y)
        for (int x = 0; x < w; ++x) {
            free(x, y) = candidate(x, y);
            if (!free(x, y)) taken.push_back({x, y});
        }
    const Grid clearance = distanceTo(w, h, taken);
    const Regions plateaus(w, h, [&](int x, int y) { return (flags(x, y) & cell::Buildable) != 0; });
    const Regions safe(w, h, [&](int x, int y) { return free(x, y) != 0; });
    const std::vector<bool> basePlateau = plateaus.touched(base, 2);
    const std::vector<bool> enemyPlateau = plateaus.touched(enemyBuildings, 1);
    std::vector<int> baseDistance(safe.size.size(), kFar);
    for (int y = 0; y < h; ++y)
        for (int x = 0; x < w; ++x)
            if (free(x, y)) {
                int& d = baseDistance[static_cast<std::size_t>(safe.label(x, y))];
                d = std::min(d, dBase(x, y));
            }

    Grid sums(w + 1, h + 1, 0);
    for (int y = 0; y < h; ++y)
        for (int x = 0; x < w; ++x)
            sums(x + 1, y + 1) =
                sums(x, y + 1) + sums(x + 1, y) - sums(x, y) + ((flags(x, y) & cell::Spice) != 0);
    const auto spiceNear = [&](int x, int y) {
        const int x0 = std::max(x - 15, 0), x1 = std::min(x + 16, w);
        const int y0 = std::max(y - 15, 0), y1 = std::min(y + 16, h);
        return sums(x1, y1) - sums(x0, y1) - sums(x1, y0) + sums(x0, y0);
    };

    // The ways on which enemies will come.
    Grid corridor(w, h, 0);
    for (int i = 0; i < kSides; ++i) {
        if (i == own || !hostile(i)) continue;
        Cells buildings;
        for (const Building& b : liveBuildings(side(i))) buildingCells(world, b, buildings);
        PathPoint at{-1, -1};
        for (PathPoint p : buildings)
            for (int y = p.y - 1; y <= p.y + 1; ++y)
                for (int x = p.x - 1; x <= p.x + 1; ++x)
                    if (reach.has(x, y) && reach(x, y) >= 0 &&
                        (at.x == -1 || reach(x, y) < reach(at.x, at.y)))
                        at = {x, y};
        for (int steps = 0; at.x != -1 && steps <= w * h; ++steps) {
            for (int y = std::max(at.y - 3, 0); y <= std::min(at.y + 3, h - 1); ++y)
                for (int x = std::max(at.x - 3, 0); x <= std::min(at.x + 3, w - 1); ++x) corridor(x, y) = 1;
            const int value = reach(at.x, at.y);
            if (value == 0) break;
            PathPoint next{-1, -1};
            for (const auto& step : kStep4) {
                const int x = at.x + step[0];
                const int y = at.y + step[1];
                if (next.x == -1 && reach.has(x, y) && reach(x, y) == value - 1) next = {x, y};
            }
            at = next;
        }
    }

    // Candidates connected to a cell inside the 9 x 9 window around it.
    std::array<bool, 81> seen;
    Cells queue;
    const auto windowArea = [&](int x, int y) {
        seen.fill(false);
        queue.assign(1, {x, y});
        seen[40] = true;
        for (std::size_t i = 0; i < queue.size(); ++i)
            for (const auto& step : kStep4) {
                const int nx = queue[i].x + step[0];
                const int ny = queue[i].y + step[1];
                if (std::abs(nx - x) > 4 || std::abs(ny - y) > 4 || !free.has(nx, ny) || !free(nx, ny))
                    continue;
                bool& known = seen[static_cast<std::size_t>((ny - y + 4) * 9 + nx - x + 4)];
                if (known) continue;
                known = true;
                queue.push_back({nx, ny});
            }
        return static_cast<int>(queue.size());
    };

    int bestRank = 99;
    int bestScore = 0;
    for (int y = 2; y <= h - 2 && h >= 4 && w >= 3; ++y)
        for (int x = 1; x <= w - 2; ++x) {
            if (!free(x, y)) continue;
            bool complete = true;
            for (int cy = y - 1; cy <= y + 1; ++cy)
                for (int cx = x - 1; cx <= x + 1; ++cx)
                    complete = complete && free.has(cx, cy) && free(cx, cy);
            const int n = windowArea(x, y);
            areaAny = std::max(areaAny, n);
            if (!complete) continue;
            areaFull = std::max(areaFull, n);
            if (n < kSmallestBase) continue;

            const std::size_t plateau = static_cast<std::size_t>(plateaus.label(x, y));
            const std::size_t region = static_cast<std::size_t>(safe.label(x, y));
            const bool same = basePlateau[plateau];
            const int d = same ? dBase(x, y) : baseDistance[region];
            if (d > kFarthestBase) {
                tooFar = std::min(tooFar, d);
                continue;
            }
            if (dBase(x, y) > 54) continue;
            const int size = safe.size[region];
            const CoopSpot kind = same ? (size >= 160 ? CoopSpot::SharedBig : CoopSpot::Shared)
                                       : (size < 100 ? CoopSpot::SmallSeparate : CoopSpot::Separate);
            const int enemy = dEnemyB(x, y);
            bool isSafe = false;
            bool reject = false;
            if (enemy < 16 || safeReach(x, y) < 0 || corridor(x, y)) {
                reject = !same;
            } else if (enemyPlateau[plateau]) {
                isSafe = enemy >= 24;
                reject = !same && !isSafe;
            } else {
                reject = kind == CoopSpot::SmallSeparate && enemy < 20;
                isSafe = !reject;
            }
            if (reject) {
                rejected = true;
                continue;
            }
            const int nearBase = dBase(x, y);
            const int room = std::min({clearance(x, y), x + 1, y, w - x, h - y});
            const int spice = spiceNear(x, y);
            int score = std::min(enemy, 32);
            score += same ? (nearBase < 14 ? 0 : std::min(nearBase, 24) - 14) : -((nearBase - d) / 3);
            score += (n - kSmallestBase) / 3 + std::min(size, 250) / 5 - std::max(d, 32);
            if (d < 14) score += 3 * (d - 14);
            score += 2 * std::min(room, 6) + std::min(spice, 60) / 3;
            score += safeReach(x, y) >= 0 ? 20 - std::max(safeReach(x, y) - 2 * nearBase, 0) / 2 : -20;
            if (corridor(x, y)) score -= 15;
            const int rank = size >= (same ? 160 : 100) && isSafe ? 0 : 1;
            if (rank > bestRank || (rank == bestRank && score <= bestScore)) continue;
            bestRank = rank;
            bestScore = score;
            plan.spawnX = x;
            plan.spawnY = y;
            plan.spawnArea = n;
            plan.spawnDistance = nearBase;
            plan.spawnType = kind;
            plan.plateauArea = size;
            plan.enemyDistance = std::min(enemy, 99);
            plan.spiceNear = spice;
            plan.score = score;
        }
    if (!preview || plan.spawnX < 0) return;
    preview->assign(static_cast<std::size_t>(w * h), 0);
    const int region = safe.label(plan.spawnX, plan.spawnY);
    const int plateau = plateaus.label(plan.spawnX, plan.spawnY);
    for (std::size_t i = 0; i < preview->size(); ++i)
        (*preview)[i] = safe.label.at[i] == region ? 2 : plateaus.label.at[i] == plateau ? 1 : 0;
}

} // namespace

CoopMode bestCoopMode(const CoopPlan& plan) {
    return plan.ownBaseOffered ? CoopMode::OwnBase : plan.mode;
}

CoopReasonWords coopReasonWords(CoopReason reason) {
    switch (reason) {
    case CoopReason::NoAlly: return {"No allied side in this mission"};
    case CoopReason::SpiceGoal:
        return {"This mission's goal is to harvest spice; a second base would make it trivial"};
    case CoopReason::NoBase: return {"The player starts without a base"};
    case CoopReason::AllSidesUsed: return {"All eight sides are used by this mission"};
    case CoopReason::NoSpace:
        return {"Not enough free buildable space on this map for a second base (largest safe area %d cells, "
                "needs %d)",
                kSmallestBase};
    case CoopReason::NotOffered: return {"Not offered for this mission"};
    case CoopReason::TooFar:
        return {"The only free buildable space is too far from the player's base (%d cells away, at most %d)",
                kFarthestBase};
    case CoopReason::TooCloseToEnemy:
        return {"The free buildable space within reach is too close to the enemy"};
    default: return {""};
    }
}

CoopPlan analyseCoopMission(const World& world, const formats::MisFile& mission, std::vector<u8>* grid) {
    const Analysis a{world, mission};
    const Script script = scriptOf(mission);
    CoopPlan plan;
    plan.missionSide = world.localSide;
    plan.missionHouse = mission.house[static_cast<u32>(a.own)];
    plan.techLevel = std::clamp(a.side(a.own).techLevel, 0, 9);
    plan.credits = mission.credits[static_cast<u32>(a.own)];

    std::array<int, kSides> objects{};
    u32 used = 1u << a.own;
    bool hasBase = false;
    for (int i = 0; i < kSides; ++i) {
        const bool own = i == a.own;
        for (const Unit& u : liveUnits(a.side(i))) {
            used |= 1u << i;
            objects[static_cast<u32>(i)] += a.counts(u);
            hasBase |= own && world.kindOf(u) == kind::Mcv;
        }
        for (const Building& b : liveBuildings(a.side(i))) {
            used |= 1u << i;
            ++objects[static_cast<u32>(i)];
            hasBase |= own && world.classOf(b) == buildingclass::ConstructionYard;
        }
    }
    constexpr int kNoPlayer = 7; // a house without a player
    for (int i = 0; i < kSides && plan.allySide == -1; ++i) {
        if (i == a.own || mission.house[static_cast<u32>(i)] == kNoPlayer ||
            objects[static_cast<u32>(i)] < 2 || !a.allied(i))
            continue;
        plan.allySide = i;
        plan.allyHouse = mission.house[static_cast<u32>(i)];
        plan.mode = CoopMode::Ally;
    }
    if (plan.allySide == -1) plan.allyReason = CoopReason::NoAlly;

    for (const auto& event : script.events)
        if (event[eventrecord::Kind] != eventkind::SetCondition && event[eventrecord::Side] < kSides)
            used |= 1u << event[eventrecord::Side];
    for (const auto& c : script.conditions) {
        const int kind = c[conditionrecord::Kind], side = c[conditionrecord::Side];
        const bool ofSide = kind <= conditionkind::UnitExists ||
                            (kind >= conditionkind::Casualties && kind <= conditionkind::UnitsDestroyed);
        if (ofSide && side < kSides) used |= 1u << side;
    }
    for (int i = kSides - 1; i >= 0; --i)
        if (!(used >> i & 1)) plan.partnerSide = i;
    for (int i = 0; i < kSides; ++i) {
        const int house = mission.house[static_cast<u32>(i)];
        if (!(used >> i & 1) || house == kNoPlayer) continue;
        const i32 colour = world.sideColours[static_cast<u32>(i)];
        const int preset = colour < 0 ? house : colour & 0x10000000 ? colour >> 24 & 7 : colour;
        if (preset < 8) plan.usedColours = static_cast<u8>(plan.usedColours | 1 << preset);
    }

    int areaAny = 0, areaFull = 0, tooFar = kFar;
    bool rejected = false;
    a.chooseSpot(plan, grid, areaAny, areaFull, tooFar, rejected);
    const auto refuse = [&plan](CoopReason reason, int value = 0) {
        plan.ownBaseReason = reason;
        plan.reasonValue = value;
    };
    if (wonByHarvesting(script))
        refuse(CoopReason::SpiceGoal);
    else if (!hasBase)
        refuse(CoopReason::NoBase);
    else if (plan.partnerSide == -1)
        refuse(CoopReason::AllSidesUsed);
    else if (plan.spawnX < 0 && rejected)
        refuse(CoopReason::TooCloseToEnemy);
    else if (plan.spawnX < 0 && tooFar < kFar)
        refuse(CoopReason::TooFar, tooFar);
    else if (plan.spawnX < 0)
        refuse(CoopReason::NoSpace, areaFull > 0 ? areaFull : std::min(areaAny, kSmallestBase - 1));
    else
        plan.ownBaseOffered = true;
    return plan;
}

} // namespace vyr::game
