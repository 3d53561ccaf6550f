// Where the modern army gathers, which way it marches and who stands where.
#include "game/computer/modern_army.h"

#include <algorithm>
#include <array>

namespace vyr::game {

namespace {

// Ground that vehicles may cross and that no building or wall blocks.
bool isOpen(const World& world, int x, int y) {
    // Cells outside the map count as closed, so callers may ask about neighbours at the edge.
    // Units on a cell do not matter.
    const Cell* cell = world.cellAt(x, y);
    return cell && (cell->flags & (cell::VehiclesPass | cell::Wall | cell::Building)) == cell::VehiclesPass;
}

// The first cell that passes the test, ring after ring around a cell.
template<class Test>
bool ringScan(const World& world, int x, int y, int radius, PathPoint& found, Test test) {
    const auto tries = [&](int cellX, int cellY) {
        // The map check comes before the test, so tests may index per-cell arrays without one of
        // their own.
        if (!world.onMap(cellX, cellY) || !test(cellX, cellY)) return false;
        found = {cellX, cellY};
        return true;
    };
    for (int r = 0; r <= radius; ++r) {
        for (int dy = -r; dy <= r; ++dy) {
            // The top and bottom rows of a ring are walked in full, the rows between only at both
            // ends: in ring 2, row 0 tries dx -2 and 2. The centre needs a step of 1, as 2 * 0
            // would never end the loop.
            const int step = std::abs(dy) == r || r == 0 ? 1 : 2 * r;
            for (int dx = -r; dx <= r; dx += step) {
                if (tries(x + dx, y + dy)) return true;
            }
        }
    }
    return false;
}

int clampTo(int value, int size) {
    return std::clamp(value, 0, size - 1);
}

// How far a unit or building shoots, in pixels.
template<class Template> u32 reachOf(const World& world, const Template& traits) {
    return std::max(world.weaponRange(traits.primaryWeapon), world.weaponRange(traits.secondaryWeapon));
}

// Turns an offset into one of eight directions by dropping the weaker axis when it is less than
// half the other: 3 along and 8 across gives 0, 4 along and 8 across gives 1.
int signOrZero(int along, int across) {
    return 2 * std::abs(along) < std::abs(across) ? 0 : (along > 0) - (along < 0);
}

// Sixteen directions around a circle, 22.5 degrees apart, in thousandths; placeStage() multiplies
// by the distance and divides by 1000.
constexpr std::array<PathPoint, 16> kDirections{{{1000, 0},
                                                 {924, 383},
                                                 {707, 707},
                                                 {383, 924},
                                                 {0, 1000},
                                                 {-383, 924},
                                                 {-707, 707},
                                                 {-924, 383},
                                                 {-1000, 0},
                                                 {-924, -383},
                                                 {-707, -707},
                                                 {-383, -924},
                                                 {0, -1000},
                                                 {383, -924},
                                                 {707, -707},
                                                 {924, -383}}};
constexpr i32 kUnreached = INT32_MAX;

} // namespace

// The open cells that can be reached from a cell, by index; within `limit` cells of it unless that is
// negative.
std::vector<u8> ModernAiController::flood(int x, int y, int limit) const {
    std::vector<u8> reached(world.cells.size());
    if (!isOpen(world, x, y)) return reached;
    const int left = limit < 0 ? 0 : std::max(x - limit, 0), top = limit < 0 ? 0 : std::max(y - limit, 0);
    const int right = limit < 0 ? world.width - 1 : std::min(x + limit, world.width - 1);
    const int bottom = limit < 0 ? world.height - 1 : std::min(y + limit, world.height - 1);
    struct Spot {
        i16 x, y;
    };
    std::vector<Spot> queue;
    // Room for each cell in the square. Cells are marked as they enter, so none is queued twice
    // and the queue does not outgrow this.
    queue.reserve(static_cast<std::size_t>((right - left + 1) * (bottom - top + 1)));
    const auto enter = [&](int cx, int cy) {
        u8& mark = reached[world.cellIndex(cx, cy)];
        if (mark || !isOpen(world, cx, cy)) return;
        mark = 1;
        queue.push_back({static_cast<i16>(cx), static_cast<i16>(cy)});
    };
    enter(x, y);
    for (std::size_t i = 0; i < queue.size(); ++i) {
        const Spot at = queue[i];
        for (int cy = std::max(at.y - 1, top); cy <= std::min(at.y + 1, bottom); ++cy) {
            for (int cx = std::max(at.x - 1, left); cx <= std::min(at.x + 1, right); ++cx) enter(cx, cy);
        }
    }
    return reached;
}

// What a cell costs an army because it is tight.
int ModernAiController::narrowCost(int x, int y) const {
    for (int dy = -1; dy <= 1; ++dy) {
        for (int dx = -1; dx <= 1; ++dx) {
            if ((dx || dy) && !isOpen(world, x + dx, y + dy)) return 40;
        }
    }
    for (int i = -2; i <= 2; ++i) {
        if (!isOpen(world, x + i, y - 2) || !isOpen(world, x + i, y + 2) || !isOpen(world, x - 2, y + i) ||
            !isOpen(world, x + 2, y + i))
            return 12;
    }
    return 0;
}

// The cheapest way from cell to cell, the start included; it ends as near to the goal as can be reached.
std::vector<PathPoint> ModernAiController::route(int fromX, int fromY, int toX, int toY) const {
    const auto open = [this](int x, int y) { return isOpen(world, x, y); };
    PathPoint start;
    // Moves a blocked start to open ground within 8 cells. If there is none, the goal alone is
    // returned, which march() takes as arrival.
    if (!ringScan(world, clampTo(fromX, world.width), clampTo(fromY, world.height), 8, start, open))
        return {{toX, toY}};

    struct Visit {
        i32 cost = kUnreached;
        i32 previous = -1;
        i32 narrow = -1; // not yet known
    };
    std::vector<Visit> visits(world.cells.size());
    // A step costs 10 to 54, so that many lists of cells, by cost, are always enough.
    std::array<std::vector<i32>, 64> waiting;
    const i32 startIndex = static_cast<i32>(world.cellIndex(start.x, start.y));
    visits[static_cast<u32>(startIndex)].cost = 0;
    waiting[0].push_back(startIndex);

    i32 best = startIndex;
    i64 nearest = INT64_MAX;
    std::size_t left = 1;
    // Visits cells in order of cost, until the goal is reached or no cell waits.
    for (i32 cost = 0; left != 0 && nearest != 0; ++cost) {
        // The dearest step, 14 + 40, is below 64, so a list holds one cost at a time and never
        // grows while it is walked: from cost 100 in list 36, new entries go to costs 110 to 154,
        // and none of these lands in 36.
        std::vector<i32>& cells = waiting[static_cast<u32>(cost) % 64];
        // Sorted by index, so that ties between routes do not depend on the order in which cells
        // were found.
        std::ranges::sort(cells);
        left -= cells.size();
        for (const i32 index : cells) {
            // A cell that became cheaper later also stands in an earlier entry's list; the entry
            // whose cost no longer fits is stale and skipped.
            if (visits[static_cast<u32>(index)].cost != cost) continue;
            const int x = index % world.width, y = index / world.width;
            const i64 away = distance2(x, y, toX, toY);
            // Keeps the reached cell nearest to the goal, which ends the path if the goal is cut
            // off. The lower index wins a tie.
            if (away < nearest || (away == nearest && index < best)) {
                nearest = away;
                best = index;
            }
            if (away == 0) break;
            for (int dy = -1; dy <= 1; ++dy) {
                for (int dx = -1; dx <= 1; ++dx) {
                    if ((!dx && !dy) || !isOpen(world, x + dx, y + dy)) continue;
                    const i32 nextIndex = index + dy * world.width + dx;
                    Visit& next = visits[static_cast<u32>(nextIndex)];
                    const i32 step = dx && dy ? 14 : 10;
                    // Skips neighbours that could not improve even at no extra cost, before the
                    // costly narrowCost(), which is worked out once per cell and kept.
                    if (next.cost <= cost + step) continue;
                    if (next.narrow < 0) next.narrow = narrowCost(x + dx, y + dy);
                    const i32 total = cost + step + next.narrow;
                    if (total >= next.cost) continue;
                    next.cost = total;
                    next.previous = index;
                    waiting[static_cast<u32>(total) % 64].push_back(nextIndex);
                    ++left;
                }
            }
        }
        cells.clear();
    }

    std::vector<PathPoint> path;
    // Follows the links back from the end; the start has -1 as its previous cell and so ends the
    // loop.
    for (i32 index = best; index >= 0; index = visits[static_cast<u32>(index)].previous)
        path.push_back({index % world.width, index / world.width});
    std::ranges::reverse(path);
    return path;
}

// A place for each unit, in their order: rows that face a point, foot soldiers first, long guns last.
std::vector<PathPoint> ModernAiController::formation(const std::vector<Unit*>& units, int x, int y, int faceX,
                                                     int faceY) const {
    std::vector<PathPoint> places(units.size());
    if (units.empty()) return places;
    int dirX = signOrZero(faceX - x, faceY - y);
    const int dirY = signOrZero(faceY - y, faceX - x);
    // With the face point on the place itself there is no direction, so the rows face along x.
    if (!dirX && !dirY) dirX = 1;

    std::array<std::vector<std::size_t>, 4> classes;
    for (std::size_t i = 0; i < units.size(); ++i) {
        const formats::UnitTemplate& traits = world.templateOf(*units[i]);
        // Foot soldiers come first whatever their range, then vehicles under 180 health, then
        // sturdier ones, and last those that reach 192 pixels, or six cells, and more.
        const std::size_t heavy = traits.maxHealth < 180 ? 1 : 2;
        classes[traits.isInfantry ? 0 : reachOf(world, traits) > 191 ? 3 : heavy].push_back(i);
    }
    const int root = static_cast<int>(squareRoot(units.size()));
    // About as wide as deep: 50 units give a root of 7 and rows of 9. One to three units get a
    // width of 4, and 12 is the most.
    const int width = root <= 1 ? 4 : std::min(root, 10) + 2;
    int rows = 0;
    // Each class starts a row of its own, so its count is rounded up: 10 units in rows of 9 take
    // two.
    for (const auto& members : classes) rows += (static_cast<int>(members.size()) + width - 1) / width;
    const int half = (rows - 1) / 2;

    const int middleX = clampTo(x, world.width), middleY = clampTo(y, world.height);
    PathPoint anchor{middleX, middleY};
    ringScan(world, middleX, middleY, 12, anchor, [this](int cx, int cy) { return isOpen(world, cx, cy); });
    // Only ground joined to the anchor within 16 cells is handed out, so nobody is sent behind a
    // cliff or wall. A cell is cleared once it is taken.
    std::vector<u8> free = flood(anchor.x, anchor.y, 16);
    // From where the side is about to build it sends everybody away again.
    if (readField(block, mind::siteActive) != 0) {
        const int right = std::min(readField(block, mind::noGoX2), world.width - 1);
        const int bottom = std::min(readField(block, mind::noGoY2), world.height - 1);
        for (int cy = std::max(readField(block, mind::noGoY1), 0); cy <= bottom; ++cy)
            for (int cx = std::max(readField(block, mind::noGoX1), 0); cx <= right; ++cx)
                free[world.cellIndex(cx, cy)] = 0;
    }

    int row = 0;
    std::vector<PathPoint> slots;
    for (auto& members : classes) {
        slots.clear();
        for (std::size_t first = 0; first < members.size(); first += static_cast<std::size_t>(width), ++row) {
            const int count = std::min(static_cast<int>(members.size() - first), width);
            for (int j = 0; j < count; ++j) {
                // Centres the row on the point: four units stand at -1, 0, 1 and 2.
                const int aside = j - (count - 1) / 2;
                // Rows step back from the front along the facing, and units spread at right angles
                // to it. Facing (1, 0), row 0 is `half` cells ahead in x and the offset aside goes
                // into y.
                const int atX = clampTo(x + (half - row) * dirX - aside * dirY, world.width);
                const int atY = clampTo(y + (half - row) * dirY + aside * dirX, world.height);
                // When no free cell lies within 8 cells the anchor serves instead, and several
                // units may then share it.
                PathPoint slot = anchor;
                if (ringScan(world, atX, atY, 8, slot,
                             [&](int cx, int cy) { return free[world.cellIndex(cx, cy)] != 0; }))
                    free[world.cellIndex(slot.x, slot.y)] = 0;
                slots.push_back(slot);
            }
        }
        // Who is on its way to a place keeps it: were it given another one at each step, it might never
        // arrive.
        std::erase_if(members, [&](std::size_t i) {
            const auto slot = std::ranges::find(slots, PathPoint{units[i]->sentX, units[i]->sentY});
            if (slot == slots.end()) return false;
            places[i] = *slot;
            slots.erase(slot);
            return true;
        });
        // Each of the others goes to the nearest unit that has none yet.
        for (const PathPoint slot : slots) {
            // One slot was made per member and both lists shrink together, so members cannot be
            // empty here.
            const auto nearest = std::ranges::min_element(members, {}, [&](std::size_t i) {
                return distance2(units[i]->cellX, units[i]->cellY, slot.x, slot.y);
            });
            places[*nearest] = slot;
            members.erase(nearest);
        }
    }
    return places;
}

// Chooses the point before the enemy's base from which to attack, out of reach of its guns, and the one
// before the own base where the army gathers.
void ModernAiController::placeStage() {
    PathPoint home{state.targetX, state.targetY};
    // Without buildings or units to average, home is the army's centre, and without an army it
    // stays at the target.
    if (!sideCentre(side, home.x, home.y) && !army.empty()) home = centre();

    struct Gun {
        int x, y;
        i64 radius;
    };
    std::vector<Gun> guns;
    i64 farthest = 0, ownFarthest = 0;
    for (int i = 0; i < kSides; ++i) {
        if (i != side && !world.hostile(side, i)) continue;
        for (const Building& building : liveBuildings(std::as_const(world.sides[static_cast<u32>(i)]))) {
            if (building.state == UnitState::Dead) continue;
            const formats::BuildingTemplate& traits = world.templateOf(building);
            const int x = (building.cellX + building.rightCell) / 2,
                      y = (building.cellY + building.bottomCell) / 2;
            const bool wall = traits.buildingClass == buildingclass::Wall;
            if (i == side) {
                if (!wall) ownFarthest = std::max(ownFarthest, distance2(x, y, home.x, home.y));
                continue;
            }
            // The range in cells plus a margin of 3: a reach of 191 pixels gives 5 + 3, so 8
            // cells. Guns of all hostile sides count, not just the target's.
            if (traits.primaryWeapon != -1) guns.push_back({x, y, (reachOf(world, traits) >> 5) + 3});
            if (i == state.targetSide && !wall)
                farthest = std::max(farthest, distance2(x, y, state.targetX, state.targetY));
        }
    }

    PathPoint start{clampTo(home.x, world.width), clampTo(home.y, world.height)};
    // Stays empty when no open ground lies within 24 cells of home. Any open cell is then usable;
    // otherwise only cells that can be reached from home.
    std::vector<u8> reached;
    if (ringScan(world, start.x, start.y, 24, start, [this](int x, int y) { return isOpen(world, x, y); }))
        reached = flood(start.x, start.y, -1);
    const auto usable = [&](int x, int y) {
        return reached.empty() ? isOpen(world, x, y) : reached[world.cellIndex(x, y)] != 0;
    };

    const i64 force = strength();
    // Distance to the target's centre, beyond its farthest building: a squared distance of 144
    // gives 12 + 6, so 18, and 10 is the least. The rings add 0, 4 and 8.
    const int nearest = std::max(static_cast<int>(squareRoot(static_cast<u64>(farthest))), 4) + 6;
    PathPoint stage;
    i64 bestScore = INT64_MAX;
    for (int ring = 0; ring < 3; ++ring) {
        for (const PathPoint direction : kDirections) {
            const int distance = nearest + 4 * ring;
            const int x = state.targetX + distance * direction.x / 1000,
                      y = state.targetY + distance * direction.y / 1000;
            PathPoint cell;
            if (!world.onMap(x, y) || !ringScan(world, x, y, 3, cell, usable) ||
                std::ranges::any_of(guns, [&](const Gun& gun) {
                    return distance2(cell.x, cell.y, gun.x, gun.y) <= gun.radius * gun.radius;
                }))
                continue;
            const i64 threat = threatAt(cell.x, cell.y, 9);
            // Enemies worth more than 0.6 of the army near a place rule it out; avoidStageThreat()
            // uses the same limit to leave one.
            if (10 * threat > 6 * force) continue;
            // Prefers places near home and stretches the squared distance by the threat: a threat
            // of half the army's strength makes 100 count as 300. strength() is at least 1, so the
            // division holds.
            const i64 score = distance2(cell.x, cell.y, home.x, home.y) * (force + 4 * threat) / force;
            if (score >= bestScore) continue;
            bestScore = score;
            stage = cell;
        }
    }

    const bool found = bestScore != INT64_MAX;
    const PathPoint towards = found ? stage : PathPoint{state.targetX, state.targetY};
    const int dx = towards.x - home.x, dy = towards.y - home.y;
    const int away =
        static_cast<int>(squareRoot(static_cast<u64>(distance2(towards.x, towards.y, home.x, home.y))));
    const int baseRadius = static_cast<int>(squareRoot(static_cast<u64>(ownFarthest)));
    // Gathers just outside the own base, but at most halfway to the stage: a base radius of 10
    // gives 14, cut to 10 when the stage is 20 cells away.
    const int outside = std::min(away / 2, baseRadius >= 3 ? baseRadius + 4 : 6);
    PathPoint rally = start;
    // The search spans the whole map, so the rally point falls back to start only if no cell is
    // usable. When home and stage coincide there is no direction to divide by, and the search
    // begins at home.
    ringScan(world, clampTo(home.x + (away ? dx * outside / away : 0), world.width),
             clampTo(home.y + (away ? dy * outside / away : 0), world.height),
             std::max(world.width, world.height), rally, usable);
    // Equal stage and rally points are how hasStage() knows that no place was found.
    if (!found) stage = rally;
    if (stage != PathPoint{state.stageX, state.stageY}) state.stagePlacedAt = world.ticks;
    state.stageX = stage.x;
    state.stageY = stage.y;
    state.rallyX = rally.x;
    state.rallyY = rally.y;
}

// Looks for another staging point when enemies gather at it. True when it has moved.
bool ModernAiController::avoidStageThreat(u32 tick) {
    // A stage is kept for at least 200 ticks, so the army does not swing between two places.
    if (tick - state.stagePlacedAt < 200) return false;
    const PathPoint before{state.stageX, state.stageY};
    // Without a stage the search is repeated even when no enemy is near.
    if (hasStage() && 10 * threatAt(before.x, before.y, 9) <= 6 * strength()) return false;
    placeStage();
    // Set even if the same place comes out again, which spaces out the searches.
    state.stagePlacedAt = tick;
    return before != PathPoint{state.stageX, state.stageY};
}

} // namespace vyr::game
