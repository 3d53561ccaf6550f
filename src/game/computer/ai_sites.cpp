// Where a computer player may build, and where it would like to.
#include "game/computer/ai_controller.h"

#include <algorithm>
#include <bit>
#include <optional>

namespace vyr::game {

namespace {

constexpr int kNearby = 2; // cells
constexpr u8 kBuildingHere = 1, kConcreteHere = 2;
constexpr std::size_t kPlenty = 40; // places for a factory
constexpr std::ptrdiff_t kFew = 8;

// Calls f(column, row) for the marked cells of a 4 x 4 block, until it answers false.
template<class F> bool everyCell(u32 mask, F f) {
    for (int bit = 0; bit < 16; ++bit) {
        if (mask >> bit & 1 && !f(bit % 4, bit / 4)) return false;
    }
    return true;
}

// Walks left, down, right, up in growing legs: calls f(x, y) until it answers true.
template<class F> bool spiral(int x, int y, int lastLeg, F f) {
    constexpr std::array kDx{-1, 0, 1, 0}, kDy{0, 1, 0, -1}, kGrowth{0, 1, 0, 1};
    int leg = 1, left = 1;
    std::size_t direction = 0;
    while (leg < lastLeg) {
        x += kDx[direction];
        y += kDy[direction];
        if (--left == 0) {
            leg += kGrowth[direction];
            left = leg;
            direction = (direction + 1) % 4;
        }
        if (f(x, y)) return true;
    }
    return false;
}

} // namespace

// What of this side a cell holds.
void AiController::ownership(int x, int y, u8& mask) const {
    if (y < 1) return;
    const Cell* cell = world.cellAt(x, y);
    if (!cell) return;
    const u32 owner = static_cast<u32>(side);
    if (cell->flags & cell::Building && (cell->flags & cell::Side) == owner) mask |= kBuildingHere;
    if (cell->flags & cell::Concrete &&
        (cell->flags & cell::ConcreteSide) >> cell::ConcreteSideShift == owner)
        mask |= kConcreteHere;
}

// Whether the cells around hold something of this side, and how many of them are free of buildings.
bool AiController::ownThingsNear(int x, int y, bool concreteCounts, int& open) const {
    bool near = false;
    for (int cy = std::max(y - kNearby, 0); cy <= std::min(y + kNearby, world.height - 1); ++cy) {
        for (int cx = std::max(x - kNearby, 0); cx <= std::min(x + kNearby, world.width - 1); ++cx) {
            u8 held = 0;
            ownership(cx, cy, held);
            near |= (held & (concreteCounts ? kBuildingHere | kConcreteHere : kBuildingHere)) != 0;
            open += !(world.cells[world.cellIndex(cx, cy)].flags & cell::Building);
        }
    }
    return near;
}

int AiController::canAIPlaceBuilding(int type, int x, int y, bool unitsMayLeave) const {
    if (type < 0 || type >= kBuildingTypes) return 0;
    x &= 0xff;
    y &= 0xff;
    const u32 mask = templates.building(type).placementMask;
    const u32 taken = cell::Crate | (unitsMayLeave ? cell::Building : cell::Occupied);
    if (!everyCell(mask, [&](int column, int row) {
            const Cell* cell = world.cellAt(x + column, y + row);
            return cell && x + column > 0 && y + row > 0 && cell::holds(cell->flags, cell::Buildable, taken);
        }))
        return 0;
    int open = 0;
    bool near = isPlanned(type, x, y);
    everyCell(mask, [&](int column, int row) {
        near |= ownThingsNear(x + column, y + row, false, open);
        return true;
    });
    return near ? open + 1 : 0;
}

// Missions put turrets farther out than a side may build. They may stand there again.
bool AiController::isPlanned(int type, int x, int y) const {
    const int count = std::min<int>(get(mind::basePlanCount), kMostPlanned);
    for (int i = 0; i < count; ++i) {
        const PlannedBuilding planned = get(mind::basePlan, i);
        if (planned.type == type && planned.x == x && planned.y == y) return true;
    }
    return false;
}

bool AiController::canAIPlaceConcrete(int type, int x, int y) const {
    if (type < 0 || type >= kBuildingTypes) return false;
    bool near = false, useful = false;
    everyCell(templates.building(type).occupiedMask, [&](int column, int row) {
        const int cx = (x & 0xff) + column, cy = (y & 0xff) + row;
        const Cell* cell = world.cellAt(cx, cy);
        int open = 0;
        if (cell) near |= ownThingsNear(cx, cy, true, open);
        if (cell && cy > 0 && (cell->flags & (cell::Concrete | cell::Buildable)) == cell::Buildable)
            useful = true;
        return true;
    });
    return near && useful;
}

bool AiController::concreteAlready(int x, int y) const {
    x &= 0xff;
    y &= 0xff;
    if (x >= world.width - 2 || y >= world.height - 2) return false;
    return everyCell(0x33, [&](int column, int row) {
        return (world.cells[world.cellIndex(x + column, y + row)].flags & cell::Concrete) != 0;
    });
}

bool AiController::noFriendlyUnits(int type, int x, int y) const {
    if (type < 0 || type >= kBuildingTypes) return true;
    return everyCell(templates.building(type).occupiedMask, [&](int column, int row) {
        const Cell* cell = world.cellAt((x & 0xff) + column, (y & 0xff) + row);
        return !cell || !(cell->flags & cell::Buildable) || !(cell->flags & cell::Occupied) ||
               (cell->flags & cell::Side) != static_cast<u32>(side);
    });
}

bool AiController::findAlternativePlace(int& x, int& y) const {
    const int left = std::max(x, 1) - 1, right = std::min(world.width - 1, x + 2);
    const int top = std::max(y, 1) - 1, bottom = std::min(world.height - 1, y + 2);
    bool found = false;
    for (int cy = top; cy < bottom; ++cy) {
        for (int cx = left; cx < right; ++cx) {
            if (!cell::isFreeForVehicles(world.cells[world.cellIndex(cx, cy)].flags)) continue;
            x = cx;
            y = cy;
            found = true;
        }
    }
    return found;
}

// Where a lost building of the type stood, or close by. Its own units leave a site once it is chosen.
bool AiController::findNewPosition(int& x, int& y, int type) const {
    if (own.first(SlotKind::Building) == -1) return false;
    const int count = std::min<int>(get(mind::basePlanCount), kMostPlanned);
    const auto lost = [&](const PlannedBuilding& planned) {
        return !planned.present && planned.type == type;
    };
    bool found = false;
    int nearX = 0, nearY = 0;
    for (int i = 0; i < count; ++i) {
        const PlannedBuilding planned = get(mind::basePlan, i);
        if (!lost(planned)) continue;
        nearX = planned.x;
        nearY = planned.y;
        if (!canAIPlaceBuilding(type, nearX, nearY, true)) continue;
        x = nearX;
        y = nearY;
        found = true;
    }
    if (found) return true;
    for (int i = 0; i < count; ++i) {
        if (!lost(get(mind::basePlan, i))) continue;
        findAlternativePlace(nearX, nearY);
        if (!canAIPlaceBuilding(type, nearX, nearY)) continue;
        x = nearX;
        y = nearY;
        found = true;
    }
    return found;
}

// Whether vehicles could still get everywhere around a new building: the free ground in and next to its
// block must stay in one piece. Without this, bases wall in their own docks and factory gates.
static bool groundStaysWhole(const World& world, u32 block, u32 solidMask, int x, int y) {
    constexpr int kSize = 6; // the block and one cell around it
    int columns = 0, rows = 0;
    everyCell(block, [&](int column, int row) {
        columns = std::max(columns, column + 1);
        rows = std::max(rows, row + 1);
        return true;
    });
    u64 free = 0;
    for (int row = 0; row < rows + 2; ++row) {
        for (int column = 0; column < columns + 2; ++column) {
            const Cell* cell = world.cellAt(x + column - 1, y + row - 1);
            const bool inBlock = row > 0 && row <= rows && column > 0 && column <= columns;
            const bool solid = inBlock && solidMask >> (4 * (row - 1) + column - 1) & 1;
            if (cell && !solid && (cell->flags & (cell::VehiclesPass | cell::Building)) == cell::VehiclesPass)
                free |= u64{1} << (kSize * row + column);
        }
    }
    constexpr u64 kFirstColumn = 0x41041041, kLastColumn = kFirstColumn << (kSize - 1);
    u64 reached = free & (~free + 1);
    for (u64 before = 0; reached != before;) {
        before = reached;
        reached |= (reached << kSize | reached >> kSize | (reached & ~kLastColumn) << 1 |
                    (reached & ~kFirstColumn) >> 1) &
                   free;
    }
    return reached == free;
}

bool AiController::leavesWay(int type, int x, int y) const {
    const formats::BuildingTemplate& traits = templates.building(type);
    return groundStaysWhole(world, traits.placementMask | traits.occupiedMask, traits.occupiedMask, x, y);
}

// The places for the largest factory that the side still lacks; none when there is no such place any more.
std::vector<PathPoint> AiController::placesForFactory(int besideType, int left, int top, int width,
                                                      int height, int& factory) const {
    std::vector<std::pair<int, int>> lacking; // size, type
    for (int group = 0; group < kBuildingTypes; ++group) {
        if (get(mind::buildingTargets, group) == 0 || owned(group) != 0) continue;
        const int type = world.sideVersionOfBuilding(side, group, false);
        if (type < 0 || type == besideType || templates.building(type).techLevel > own.techLevel) continue;
        const formats::BuildingTemplate& traits = templates.building(type);
        if (buildingclass::primaryIndex(traits.buildingClass) > 0)
            lacking.emplace_back(-std::popcount(traits.placementMask), type);
    }
    std::ranges::sort(lacking);
    std::vector<PathPoint> places;
    for (const auto& [size, type] : lacking) {
        for (int y = top; y < top + height; ++y) {
            for (int x = left; x < left + width; ++x)
                if (canAIPlaceBuilding(type, x, y, true) && leavesWay(type, x, y)) places.push_back({x, y});
        }
        factory = type;
        if (!places.empty()) break;
    }
    return places;
}

// The roomiest of some places tried around the base. On tight ground, the one that leaves most places for the
// factory to come: a second building of a kind must leave a few, and nothing takes the last one once the
// factory can be built.
bool AiController::findRandomPosition(int& x, int& y, int type, int tries) {
    if (own.first(SlotKind::Building) == -1) return false;
    const auto& box = own.baseBox;
    const int left = std::max(box[0] - 4, 0), top = std::max(box[1] - 4, 0);
    const int width = std::min(world.width - 1, box[2] + 2) - left;
    const int height = std::min(world.height - 1, box[3] + 2) - top;

    const bool spare = owned(templates.building(type).group) != 0; // the side has one already
    const bool crowded = get(mind::siteFailures) > 4; // a site is cleared of the side's own units
    int factory = -1;
    std::vector<PathPoint> kept;
    bool looked = false;
    const auto placesLeft = [&](int cx, int cy) {
        const u32 mask = templates.building(type).placementMask;
        return std::ranges::count_if(kept, [&](const PathPoint& place) {
            return everyCell(templates.building(factory).placementMask, [&](int column, int row) {
                const int dx = place.x + column - cx, dy = place.y + row - cy;
                return dx < 0 || dy < 0 || dx > 3 || dy > 3 || !(mask >> (4 * dy + dx) & 1);
            });
        });
    };
    std::ptrdiff_t mostLeft = 0, needed = 0;
    int best = 0;
    const auto consider = [&](int cx, int cy) {
        const int score = canAIPlaceBuilding(type, cx, cy, crowded);
        if (score == 0 || !leavesWay(type, cx, cy)) return;
        if (!looked) {
            looked = true;
            kept = placesForFactory(type, left, top, width, height, factory);
            if (kept.size() > kPlenty) kept.clear();
            needed = spare ? kFew : std::ranges::contains(own.buildableBuildings, factory) ? 1 : 0;
        }
        const std::ptrdiff_t leaves = placesLeft(cx, cy);
        if (!kept.empty() && leaves < needed) return;
        if (std::pair(leaves, score) <= std::pair(mostLeft, best)) return;
        mostLeft = leaves;
        best = score;
        x = cx;
        y = cy;
    };
    for (int i = 0; i < tries; ++i) {
        const int a = world.draw(), b = world.draw();
        consider(left + (width > 0 ? a % width : 0), top + (height > 0 ? b % height : 0));
    }
    if (!kept.empty()) {
        for (int cy = top; cy < top + height; ++cy)
            for (int cx = left; cx < left + width; ++cx) consider(cx, cy);
    }
    return best > 0;
}

void AiController::findBestBasePosition(int& x, int& y) const {
    world.findBestBasePosition(side, x, y);
}

// Sends one idle unit out of the area; `spared` may stay.
bool AiController::kickUnitsOutOfArea(int x1, int y1, int x2, int y2, const Unit* spared) {
    const auto inside = [&](int x, int y, int margin) {
        return x >= (x1 & 0xff) - margin && x <= (x2 & 0xff) + margin && y >= (y1 & 0xff) - margin &&
               y <= (y2 & 0xff) + margin;
    };
    for (Unit& unit : liveUnits(own)) {
        const int cellX = cellOf(unit.x), cellY = cellOf(unit.y);
        if (&unit == spared || !inside(cellX, cellY, 0) || !world.unitCanTakeOrders(&unit, false) ||
            (unit.state != UnitState::Idle && unit.state != UnitState::Guarding))
            continue;
        int x = cellX, y = cellY;
        spiral(cellX, cellY, 18, [&](int cx, int cy) {
            const Cell* cell = world.cellAt(cx, cy);
            if (!cell || inside(cx, cy, 1) || !cell::isFreePassable(cell->flags)) return false;
            x = cx;
            y = cy;
            return true;
        });
        selectOnly(unit);
        moveOrder(x, y);
        return true;
    }
    return false;
}

// The nearest place where a base vehicle could unfold, a few cells around; if possible, one where the yard
// shuts nobody in.
bool AiController::findMcvPlace(int& x, int& y) const {
    constexpr u32 kYard = 0x777; // three by three cells
    const int fromX = x, fromY = y;
    const auto find = [&](bool leavesWay) {
        return spiral(fromX, fromY, 14, [&](int cx, int cy) {
            if (!canIDeployMcvHere(cx, cy) ||
                (leavesWay && !groundStaysWhole(world, kYard, kYard, cx - 1, cy - 1)))
                return false;
            x = cx;
            y = cy;
            return true;
        });
    };
    return find(true) || find(false);
}

} // namespace vyr::game
