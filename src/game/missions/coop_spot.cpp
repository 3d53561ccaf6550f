/*
 * Finds the place on a mission's map where a second player can found a base. The constructor of
 * SpotSearch first turns the world into grids of distances, reachable ground, enemy routes and
 * resource sums, in an order where later grids build on earlier ones. choose then scans the cells,
 * drops those that are too cramped, too far or too dangerous, scores the rest and writes the best
 * into the plan. CoopRoom notes along the way what stood in the way, for the case that nothing
 * fits. chooseCoopSpot runs the whole and can also return a map of the chosen region.
 */
#include "game/missions/coop_spot.h"

#include "formats/data/mis_file.h"
#include "game/world/world.h"

#include <algorithm>
#include <array>
#include <cstdlib>

namespace vyr::game {

namespace {

// Larger than every distance limit below, so where there are no enemies or other sides the tests
// for keeping away from them pass.
constexpr int kFar = 0x100000; // an unreached cell of a distance grid
constexpr int kStep4[4][2] = {{1, 0}, {-1, 0}, {0, 1}, {0, -1}};

// Distances are king's moves.
constexpr int kFromEnemyBuildings = 12, kFromEnemyUnits = 10, kFromOthers = 7;
constexpr int kFarthestSpot = 54; // from the player's base; its region begins nearer
constexpr int kEnemyNear = 16, kEnemyOnPlateauNear = 24, kEnemyNearSmallPlace = 20;
constexpr int kEnemiesSight = 6;
constexpr int kLargeShared = 160, kLargeSeparate = 100; // cells

using Cells = std::vector<PathPoint>;

// A number for each cell.
struct Grid {
    // Cells lie row by row. The call operators do not check bounds, so a coordinate that may lie
    // outside must go through has() first.
    int w = 0, h = 0;
    std::vector<int> at;

    Grid() = default;
    Grid(int width, int height, int value)
        : w(width), h(height), at(static_cast<std::size_t>(width * height), value) {}
    bool has(int x, int y) const { return x >= 0 && y >= 0 && x < w && y < h; }
    int& operator()(int x, int y) { return at[static_cast<std::size_t>(y * w + x)]; }
    int operator()(int x, int y) const { return at[static_cast<std::size_t>(y * w + x)]; }
};

// Connected regions of cells: a label for each cell (-1 outside) and the size of each region.
struct Regions {
    Grid label;
    std::vector<int> size;

    Regions() = default;
    template<class Belongs> Regions(int w, int h, Belongs belongs);
    // Which of them come so near to one of the points.
    std::vector<bool> touched(const Cells& points, int radius) const;
};

class SpotSearch {
public:
    SpotSearch(const World& theWorld, const formats::MisFile& mission);

    void choose(CoopPlan& plan);                 // sets its spot, if there is one
    std::vector<u8> preview(int x, int y) const; // the region around a spot (2), and its plateau (1)

    CoopRoom room;

private:
    // TooMuch rules a spot out; Some leaves it eligible, but behind every spot that choose counts
    // as good.
    enum class Danger { None, Some, TooMuch };
    struct Spot {
        PathPoint at;
        int room = 0;            // free cells around it
        int regionSize = 0;      // all that hang together with it
        bool besideBase = false; // on the same plateau
        int distance = 0;        // from the base, of the spot or of its region

        CoopSpot kind() const;
    };

    void findNeighbours();
    void findFreeGround();
    void findEnemiesWays();
    void sumSpice();
    Grid reachableFrom(const Grid* enemies) const; // not close by these
    u32 flags(int x, int y) const { return world.cells[world.cellIndex(x, y)].flags; }
    int spiceNear(int x, int y) const;
    int roomAround(int x, int y) const;
    bool fitsYard(int x, int y) const;
    Danger dangerOf(const Spot& spot) const;
    int scoreOf(const Spot& spot) const;

    // Held by reference: the world must outlive the search and stay unchanged while it runs, as
    // flags are read from it again later.
    const World& world;
    const int w, h, own;
    std::array<bool, kSides> hostile{};
    Cells ownBuildings, ownUnits, enemyBuildings, enemyUnits, otherBuildings;
    Cells base; // the player's: what he builds from, else his units
    Grid fromEnemyBuildings, fromBase, clearance;
    Grid reach, safeReach; // steps from the player's base; the second keep away from enemies
    // The first two hold 0 or 1. The third is one column and one row larger than the map, see
    // sumSpice.
    Grid free, onEnemiesWay, spice;
    Regions regions, plateaus; // of free ground, and of all that can be built on
    std::vector<bool> basePlateau, enemyPlateau;
    // For each region of free ground, the distance of its cell nearest to the base.
    std::vector<int> regionFromBase;
};

// The mask describes a 4 x 4 block, row by row from the building's cell: bit 6 is two cells right
// and one down.
void addCells(const World& world, const Building& b, Cells& out) {
    const u32 mask = world.templateOf(b).placementMask;
    for (int bit = 0; bit < 16; ++bit)
        if (mask >> bit & 1) out.push_back({b.cellX + bit % 4, b.cellY + bit / 4});
}

// King's moves to the nearest of the cells.
Grid distanceTo(int w, int h, const Cells& cells) {
    // A breadth-first search from all the given cells at once, so the first value a cell receives
    // is its smallest. Duplicates and points off the map are skipped; with no cells the whole grid
    // stays at kFar.
    Grid d(w, h, kFar);
    Cells queue;
    for (const PathPoint p : cells)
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

// Flood fill over the four direct neighbours, so areas that touch only at a corner remain
// separate. A cell is labelled when it is queued, which keeps it from being queued twice and makes
// the final queue length the size of the region.
template<class Belongs> Regions::Regions(int w, int h, Belongs belongs) : label(w, h, -1) {
    Cells queue;
    for (int y = 0; y < h; ++y)
        for (int x = 0; x < w; ++x) {
            if (label(x, y) != -1 || !belongs(x, y)) continue;
            const int region = static_cast<int>(size.size());
            queue.assign(1, {x, y});
            label(x, y) = region;
            for (std::size_t i = 0; i < queue.size(); ++i)
                for (const auto& [dx, dy] : kStep4) {
                    const int nx = queue[i].x + dx, ny = queue[i].y + dy;
                    if (!label.has(nx, ny) || label(nx, ny) != -1 || !belongs(nx, ny)) continue;
                    label(nx, ny) = region;
                    queue.push_back({nx, ny});
                }
            size.push_back(static_cast<int>(queue.size()));
        }
}

// Tests a square around each point: radius 2 covers 5 x 5 cells. Cells without a label are passed
// over, since -1 is no index.
std::vector<bool> Regions::touched(const Cells& points, int radius) const {
    std::vector<bool> result(size.size());
    for (const PathPoint p : points)
        for (int y = p.y - radius; y <= p.y + radius; ++y)
            for (int x = p.x - radius; x <= p.x + radius; ++x)
                if (label.has(x, y) && label(x, y) != -1) result[label(x, y)] = true;
    return result;
}

// The order of these calls matters: safeReach needs the distances from enemy buildings, free
// ground needs reach and all distances from buildings, and the enemies' ways follow reach.
SpotSearch::SpotSearch(const World& theWorld, const formats::MisFile& mission)
    : world(theWorld), w(world.width), h(world.height), own(world.localSide & 7) {
    // One direction is enough: a side counts as hostile if either of the two has 1 for the other
    // in the mission's table.
    for (int i = 0; i < kSides; ++i)
        hostile[i] = i != own && (mission.alliance[own][i] == 1 || mission.alliance[i][own] == 1);
    findNeighbours();
    fromEnemyBuildings = distanceTo(w, h, enemyBuildings);
    fromBase = distanceTo(w, h, base);
    reach = reachableFrom(nullptr);
    safeReach = reachableFrom(&fromEnemyBuildings);
    findFreeGround();
    findEnemiesWays();
    sumSpice();
}

// Sorts buildings by own, hostile and other sides, and collects own and hostile units. Worms are
// left out, so they neither block ground nor serve as a base.
void SpotSearch::findNeighbours() {
    Cells builders;
    for (int i = 0; i < kSides; ++i) {
        const Side& side = world.sides[i];
        for (const Building& b : liveBuildings(side))
            addCells(world, b, i == own ? ownBuildings : hostile[i] ? enemyBuildings : otherBuildings);
        for (const Unit& u : liveUnits(side)) {
            if (world.kindOf(u) == kind::Worm) continue;
            const PathPoint at{u.cellX, u.cellY};
            if (hostile[i]) enemyUnits.push_back(at);
            if (i == own) ownUnits.push_back(at);
            if (i == own && world.kindOf(u) == kind::Mcv) builders.push_back(at);
        }
    }
    // Falls back from buildings to MCVs and then to whatever units there are, because a mission
    // may start without a base.
    base = !ownBuildings.empty() ? ownBuildings : !builders.empty() ? builders : ownUnits;
}

// How many steps a vehicle of the player's drives to each cell; -1: it does not get there.
Grid SpotSearch::reachableFrom(const Grid* enemies) const {
    // Breadth-first over the four direct neighbours, so each cell gets its shortest count. Given a
    // distance grid, it also refuses cells less than kEnemiesSight from enemy buildings, starting
    // cells included.
    Grid steps(w, h, -1);
    Cells queue;
    const auto visit = [&](int x, int y, int count) {
        if (!steps.has(x, y) || steps(x, y) != -1 ||
            !cell::holds(flags(x, y), cell::VehiclesPass, cell::Wall | cell::Building) ||
            (enemies && (*enemies)(x, y) < kEnemiesSight))
            return;
        steps(x, y) = count;
        queue.push_back({x, y});
    };
    // Building cells cannot be driven on themselves, so the way starts at 0 on the passable cells
    // around them.
    for (const PathPoint p : ownBuildings)
        for (int y = p.y - 1; y <= p.y + 1; ++y)
            for (int x = p.x - 1; x <= p.x + 1; ++x) visit(x, y, 0);
    for (const PathPoint p : ownUnits) visit(p.x, p.y, 0);
    for (std::size_t i = 0; i < queue.size(); ++i) {
        const PathPoint p = queue[i];
        for (const auto& [dx, dy] : kStep4) visit(p.x + dx, p.y + dy, steps(p.x, p.y) + 1);
    }
    return steps;
}

// Ground that a second player could build on, and how it hangs together.
void SpotSearch::findFreeGround() {
    // These two grids are needed for this one test and are not kept.
    const Grid fromEnemyUnits = distanceTo(w, h, enemyUnits), fromOthers = distanceTo(w, h, otherBuildings);
    free = Grid(w, h, 0);
    Cells taken;
    for (int y = 0; y < h; ++y)
        for (int x = 0; x < w; ++x) {
            // Every condition must hold: ground that can be built on, reachable for the player,
            // and far enough from everyone. Distances equal to the limit pass. Row 0 is excluded
            // altogether.
            free(x, y) = y != 0 && cell::isFreeToBuildOn(flags(x, y)) &&
                         !(flags(x, y) & (cell::Wall | cell::Concrete)) && reach(x, y) >= 0 &&
                         fromEnemyBuildings(x, y) >= kFromEnemyBuildings &&
                         fromEnemyUnits(x, y) >= kFromEnemyUnits && fromBase(x, y) >= kFromOthers &&
                         fromOthers(x, y) >= kFromOthers;
            if (!free(x, y)) taken.push_back({x, y});
        }
    // Distance to the nearest cell that is not free. Apart from row 0 the map's edges do not count
    // as taken, so scoreOf adds them itself.
    clearance = distanceTo(w, h, taken);
    regions = Regions(w, h, [&](int x, int y) { return free(x, y) != 0; });
    plateaus = Regions(w, h, [&](int x, int y) { return (flags(x, y) & cell::Buildable) != 0; });
    // The base may stand a little off its plateau, so cells up to two away count; for enemies it
    // is one.
    basePlateau = plateaus.touched(base, 2);
    enemyPlateau = plateaus.touched(enemyBuildings, 1);
    regionFromBase.assign(regions.size.size(), kFar);
    for (int y = 0; y < h; ++y)
        for (int x = 0; x < w; ++x)
            if (free(x, y)) {
                int& nearest = regionFromBase[regions.label(x, y)];
                nearest = std::min(nearest, fromBase(x, y));
            }
}

// The ways on which enemies will come: from each enemy's base back along the steps to the player's.
void SpotSearch::findEnemiesWays() {
    constexpr int kWidth = 3; // on both sides
    onEnemiesWay = Grid(w, h, 0);
    for (int i = 0; i < kSides; ++i) {
        if (!hostile[i]) continue;
        Cells buildings;
        for (const Building& b : liveBuildings(world.sides[i])) addCells(world, b, buildings);
        // Picks the reachable cell beside the enemy's buildings with the fewest steps to the
        // player. If there is none, x stays -1 and this enemy marks no way.
        PathPoint at{-1, -1};
        for (const PathPoint p : buildings)
            for (int y = p.y - 1; y <= p.y + 1; ++y)
                for (int x = p.x - 1; x <= p.x + 1; ++x)
                    if (reach.has(x, y) && reach(x, y) >= 0 &&
                        (at.x == -1 || reach(x, y) < reach(at.x, at.y)))
                        at = {x, y};
        while (at.x != -1) {
            for (int y = std::max(at.y - kWidth, 0); y <= std::min(at.y + kWidth, h - 1); ++y)
                for (int x = std::max(at.x - kWidth, 0); x <= std::min(at.x + kWidth, w - 1); ++x)
                    onEnemiesWay(x, y) = 1;
            const int left = reach(at.x, at.y);
            PathPoint next{-1, -1};
            for (const auto& [dx, dy] : kStep4) {
                const int x = at.x + dx, y = at.y + dy;
                // Each step goes to a neighbour with a count one lower, so the walk ends at 0.
                // Without the test for left > 0, the last cell would go on to unreached ground,
                // whose -1 equals 0 - 1.
                if (left > 0 && next.x == -1 && reach.has(x, y) && reach(x, y) == left - 1) next = {x, y};
            }
            at = next;
        }
    }
}

// Cells with the resource above and left of each cell: four of these sums count those of a rectangle.
void SpotSearch::sumSpice() {
    // The extra first row and column stay 0, so sums at the map's edge need no special case.
    spice = Grid(w + 1, h + 1, 0);
    for (int y = 0; y < h; ++y)
        for (int x = 0; x < w; ++x)
            spice(x + 1, y + 1) =
                spice(x, y + 1) + spice(x + 1, y) - spice(x, y) + ((flags(x, y) & cell::Spice) != 0);
}

int SpotSearch::spiceNear(int x, int y) const {
    // A window of 31 x 31 cells, cut off at the map's edge. The upper bounds are exclusive: x = 40
    // covers columns 25 to 55, x = 5 covers 0 to 20.
    const int x0 = std::max(x - 15, 0), x1 = std::min(x + 16, w);
    const int y0 = std::max(y - 15, 0), y1 = std::min(y + 16, h);
    return spice(x1, y1) - spice(x0, y1) - spice(x1, y0) + spice(x0, y0);
}

// The free cells that hang together with this one, in a window of 9 x 9 around it.
int SpotSearch::roomAround(int x, int y) const {
    // The result is therefore at most 81, and 0 if the cell itself is not free.
    constexpr int kHalf = 4, kWindow = 2 * kHalf + 1;
    std::array<bool, kWindow * kWindow> seen{};
    std::array<PathPoint, kWindow * kWindow> found;
    int count = 0;
    const auto visit = [&](int cx, int cy) {
        if (std::abs(cx - x) > kHalf || std::abs(cy - y) > kHalf || !free.has(cx, cy) || !free(cx, cy))
            return;
        // The test above keeps this index within the array: a cell two right and one up gives 3 *
        // 9 + 6 = 33.
        bool& known = seen[(cy - y + kHalf) * kWindow + cx - x + kHalf];
        if (!known) found[count++] = {cx, cy};
        known = true;
    };
    visit(x, y);
    for (int i = 0; i < count; ++i)
        for (const auto& [dx, dy] : kStep4) visit(found[i].x + dx, found[i].y + dy);
    return count;
}

// Whether the construction yard itself has room there.
bool SpotSearch::fitsYard(int x, int y) const {
    // The yard is tested as 3 x 3 cells with the spot in the middle.
    for (int cy = y - 1; cy <= y + 1; ++cy)
        for (int cx = x - 1; cx <= x + 1; ++cx)
            if (!free.has(cx, cy) || !free(cx, cy)) return false;
    return true;
}

// Beside the player's own base one may stand where enemies come by, elsewhere not.
SpotSearch::Danger SpotSearch::dangerOf(const Spot& spot) const {
    const auto [x, y] = spot.at;
    const int enemy = fromEnemyBuildings(x, y);
    const Danger near = spot.besideBase ? Danger::Some : Danger::TooMuch;
    // Free ground begins at 12 cells from enemy buildings, so distances 12 to 15 remain possible
    // beside the base and nowhere else.
    if (enemy < kEnemyNear || safeReach(x, y) < 0 || onEnemiesWay(x, y)) return near;
    // Sharing ground with an enemy is tolerated from 24 cells on; this returns before the stricter
    // rule for small places. The label serves as an index, so the spot must be on buildable
    // ground.
    if (enemyPlateau[plateaus.label(x, y)]) return enemy >= kEnemyOnPlateauNear ? Danger::None : near;
    return spot.kind() == CoopSpot::SmallSeparate && enemy < kEnemyNearSmallPlace ? Danger::TooMuch
                                                                                  : Danger::None;
}

CoopSpot SpotSearch::Spot::kind() const {
    if (besideBase) return regionSize >= kLargeShared ? CoopSpot::SharedBig : CoopSpot::Shared;
    return regionSize < kLargeSeparate ? CoopSpot::SmallSeparate : CoopSpot::Separate;
}

// Adds up points for distance from enemies, room, spice and a safe way to the player, less those
// for a remote or cramped place. Most terms are capped so that one great advantage cannot outweigh
// everything else.
int SpotSearch::scoreOf(const Spot& spot) const {
    const auto [x, y] = spot.at;
    const int nearBase = fromBase(x, y), away = spot.distance, safeSteps = safeReach(x, y);
    // The distance to the nearest obstacle or map edge. For the top it is y and not y + 1, because
    // row 0 is no free ground.
    const int edge = std::min({clearance(x, y), x + 1, y, w - x, h - y});
    int score = std::min(fromEnemyBuildings(x, y), 32);
    // Beside the base up to 10 points for keeping 14 to 24 cells away. Elsewhere a spot loses
    // points the deeper it lies in its region: 30 cells from the base in a region beginning at 21
    // costs 3.
    score += spot.besideBase ? std::clamp(nearBase, 14, 24) - 14 : -((nearBase - away) / 3);
    score += (spot.room - kSmallestCoopBase) / 3 + std::min(spot.regionSize, 250) / 5 - std::max(away, 32);
    if (away < 14) score += 3 * (away - 14);
    score += 2 * std::min(edge, 6) + std::min(spiceNear(x, y), 60) / 3;
    // Twice the straight distance is accepted as a normal drive; half of the excess is deducted.
    // At distance 20, 60 safe steps give 20 - 20 / 2 = 10 points.
    score += safeSteps >= 0 ? 20 - std::max(safeSteps - 2 * nearBase, 0) / 2 : -20;
    return onEnemiesWay(x, y) ? score - 15 : score;
}

// Expects a plan with a negative spawnX, which stands for no spot yet; if nothing fits, it stays
// so.
void SpotSearch::choose(CoopPlan& plan) {
    bool bestIsGood = false;
    for (int y = 2; y <= h - 2 && w >= 3; ++y)
        for (int x = 1; x <= w - 2; ++x) {
            if (!free(x, y)) continue;
            Spot spot{.at = {x, y}, .room = roomAround(x, y)};
            // Noted before the filters below, so that a refusal can say how much room there was.
            room.mostRoom = std::max(room.mostRoom, spot.room);
            if (!fitsYard(x, y)) continue;
            room.mostRoomForYard = std::max(room.mostRoomForYard, spot.room);
            if (spot.room < kSmallestCoopBase) continue;

            const int region = regions.label(x, y);
            spot.regionSize = regions.size[region];
            spot.besideBase = basePlateau[plateaus.label(x, y)];
            // Separate ground is judged by where its region begins, so a spot deep inside a near
            // region is not too far by this limit; kFarthestSpot bounds its own distance.
            spot.distance = spot.besideBase ? fromBase(x, y) : regionFromBase[region];
            if (spot.distance > kFarthestCoopBase) {
                room.nearestTooFar = std::min(room.nearestTooFar.value_or(spot.distance), spot.distance);
                continue;
            }
            if (fromBase(x, y) > kFarthestSpot) continue;
            const Danger danger = dangerOf(spot);
            if (danger == Danger::TooMuch) {
                room.enemiesNear = true;
                continue;
            }
            const bool isGood = danger == Danger::None &&
                                spot.regionSize >= (spot.besideBase ? kLargeShared : kLargeSeparate);
            const int score = scoreOf(spot);
            const bool first = plan.spawnX < 0;
            // A good spot beats one that is not, whatever the scores. Between equals the score
            // must be higher, so on a tie the first in scan order, top to bottom, stays.
            if (!first && (isGood != bestIsGood ? bestIsGood : score <= plan.score)) continue;
            bestIsGood = isGood;
            plan.spawnX = x;
            plan.spawnY = y;
            plan.spawnArea = spot.room;
            plan.spawnDistance = fromBase(x, y);
            plan.spawnType = spot.kind();
            plan.plateauArea = spot.regionSize;
            // The cap also turns kFar into 99 when there are no enemy buildings.
            plan.enemyDistance = std::min(fromEnemyBuildings(x, y), 99);
            plan.spiceNear = spiceNear(x, y);
            plan.score = score;
        }
}

std::vector<u8> SpotSearch::preview(int x, int y) const {
    std::vector<u8> cells(static_cast<std::size_t>(w * h));
    // The cell must be a free one, as choose delivers it. A label of -1 would match everything
    // outside the regions.
    const int region = regions.label(x, y), plateau = plateaus.label(x, y);
    for (std::size_t i = 0; i < cells.size(); ++i)
        cells[i] = regions.label.at[i] == region ? 2 : plateaus.label.at[i] == plateau ? 1 : 0;
    return cells;
}

} // namespace

CoopRoom chooseCoopSpot(const World& world, const formats::MisFile& mission, CoopPlan& plan,
                        std::vector<u8>* preview) {
    SpotSearch search(world, mission);
    search.choose(plan);
    // Without a spot the caller's preview is left as it was.
    if (preview && plan.spawnX >= 0) *preview = search.preview(plan.spawnX, plan.spawnY);
    return search.room;
}

} // namespace vyr::game
