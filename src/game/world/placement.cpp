// Placing buildings and concrete, deploying the base vehicle, primary buildings, selling.
#include "game/world/world.h"

#include <algorithm>

namespace vyr::game {

namespace {

// Calls f(row, column) for each cell that a 4 x 4 mask marks.
template<class F> void forMask(u32 mask, F f) {
    // Bits run row by row from the top left, four to a row: bit 6 is row 1, column 2. Bits above
    // 15 are ignored.
    for (int bit = 0; bit < 16; ++bit)
        if (mask >> bit & 1) f(bit / 4, bit % 4);
}

// Concrete is not in this set, so slabs under a footprint do not block it.
constexpr u32 kStanding = cell::Vehicle | cell::Building | cell::Infantry;

} // namespace

// Whether a cell of the block lies within two cells of the side's buildings or concrete.
static bool isNearBase(const World& world, int side, int x, int y) {
    // The search block is five by five, clipped to the map. Row 0 takes part only if buildTopRow
    // is set.
    for (int cy = std::max(y - 2, world.buildTopRow ? 0 : 1); cy <= std::min(y + 2, world.height - 1); ++cy)
        for (int cx = std::max(x - 2, 0); cx <= std::min(x + 2, world.width - 1); ++cx) {
            // A building's owner sits in the lowest three bits, that of concrete in bits 17 to 19.
            // They are compared separately, because the owner bits of one say nothing about the
            // other.
            const u32 flags = world.cells[cy * world.width + cx].flags;
            if ((flags & cell::Building) && (flags & 7) == static_cast<u32>(side)) return true;
            if ((flags & cell::Concrete) && (flags >> 17 & 7) == static_cast<u32>(side)) return true;
        }
    return false;
}

// Works in two passes over the mask: the first settles whether the block lies on the map and near
// the base, the second judges each cell. The answer is cleared beforehand, so an early refusal
// leaves it all false.
bool World::canPlaceBuilding(int side, int type, int x, int y, PlacementCells* answer) const {
    PlacementCells own;
    PlacementCells& free = answer ? *answer : own;
    free.fill(false);
    if (type < 0 || type >= kBuildingTypes || x < 0) return false;
    // A row above the map is moved down to the first usable one instead of being refused, unlike a
    // negative x. With buildTopRow off, y = -3 is judged as row 1.
    if (y <= 0) y = buildTopRow ? 0 : 1;
    const auto& traits = buildingTemplate(type);
    const bool concrete = traits.buildingClass == buildingclass::Concrete;
    const u32 mask = concrete ? traits.occupiedMask : traits.placementMask;

    bool outside = false;
    bool near = false;
    // One cell near the base is enough for the whole block, but a single cell beyond the right or
    // bottom edge rules it out.
    forMask(mask, [&](int row, int column) {
        if (x + column >= width || y + row >= height)
            outside = true;
        else
            near = near || isNearBase(*this, side, x + column, y + row);
    });
    // This must come before the second pass, which indexes the cells without a bounds check.
    if (outside || !near) return false;

    bool all = true;
    bool any = false;
    forMask(mask, [&](int row, int column) {
        const u32 flags = cells[(y + row) * width + x + column].flags;
        const bool good = cell::isFreeToBuildOn(flags) && (y + row > 0 || buildTopRow) &&
                          !(concrete && (flags & cell::Concrete));
        free[row * 4 + column] = good;
        all = all && good;
        any = any || good;
    });
    // A slab may be laid in part: if three of its four cells already have concrete, the fourth
    // still makes it valid. A building needs all of its cells.
    return concrete ? any : all;
}

// A narrower test than canPlaceBuilding: map edges and standing objects only, not nearness to the
// base or the kind of ground. Coordinates are cut to a byte first, so -1 becomes 255.
bool World::footprintFree(int type, int x, int y) const {
    x &= 0xff;
    y &= 0xff;
    bool free = true;
    forMask(buildingTemplate(type).placementMask, [&](int row, int column) {
        if (x + column >= width || y + row >= height ||
            (cells[(y + row) * width + x + column].flags & kStanding))
            free = false;
    });
    return free;
}

// Carries out a placement order. The pending mark is dropped whatever the outcome, and the slot
// must hold exactly this type, finished.
void World::placeBuilding(int side, int type, int x, int y) {
    ProductionSlot& slot = sides[side].buildingSlot;
    slot.orderPending = 0;
    // A second order for the same building, or one that a cancel overtook, must not make another one.
    if (slot.type != type || slot.progress != kProgressDone) return;
    const auto& traits = buildingTemplate(type);
    if (traits.buildingClass == buildingclass::Concrete) {
        slot = {};
        addConcrete(side, type, x, y, traits.occupiedMask);
        playNamedFor(side, "S_BUILDCONC", 0, x, y);
        return;
    }
    // Leaving here keeps the finished building in its slot, so it can be placed later or
    // elsewhere.
    if (!footprintFree(type, x, y)) return;
    // The slot is emptied first: a new building refreshes the lists, which refund what stands in it.
    const ProductionSlot paid = slot;
    slot = {};
    // If no building could be added, the saved slot goes back with its progress and payments, and
    // the side loses nothing.
    if (addBuilding(side, type, x, y, false, false, false) == -1) {
        slot = paid;
        return;
    }
    playNamedFor(side, "S_BUILDUP", 0, x, y);
}

bool World::canDeploy(int side, int unitSlot) const {
    const Unit* u = unit(side, unitSlot);
    if (!u) return false;
    switch (templateOf(*u).kind) {
    case kind::Saboteur: return u->cloakCounter >= 160;
    case kind::Mcv: return canDeployMcv(side, unitSlot);
    case kind::SelfDestructing: return true;
    case kind::Thumper: {
        // A thumper is judged by the cell in nextCellX and nextCellY, which must exist and be
        // sand.
        const Cell* cell = cellAt(u->nextCellX, u->nextCellY);
        return cell && (cell->flags & cell::Sand);
    }
    default: return false;
    }
}

bool World::canDeployMcv(int side, int unitSlot) const {
    const Unit* u = unit(side, unitSlot);
    if (!u) return false;
    for (int y = u->cellY - 1; y <= u->cellY + 1; ++y)
        for (int x = u->cellX - 1; x <= u->cellX + 1; ++x) {
            // The vehicle's own cell is passed over, since the vehicle itself stands there. The
            // eight cells around it decide.
            if (x == u->cellX && y == u->cellY) continue;
            // Row 0 is refused here whatever buildTopRow says, so a vehicle in row 1 cannot
            // deploy.
            if (x < 0 || x >= width || y < 1 || y >= height) return false;
            if (!cell::holds(cells[y * width + x].flags, cell::Buildable, cell::Occupied)) return false;
        }
    return true;
}

// Runs in stages over repeated calls: finish the step under way, turn the body, then change into a
// yard. Each stage returns early until it is done.
void World::updateDeploying(Unit& u) {
    if (u.stepsLeft) {
        const bool modern = isModernVehicle(u);
        u.destX = modern ? u.cellX : u.orderCellX;
        u.destY = modern ? u.cellY : u.orderCellY;
        moveUnit(u);
        return;
    }
    if (rotateBody(u, 29)) return;
    const int side = static_cast<int>(u.side);
    const int houseBit = 1 << (sides[side].house & 31);
    int yard = -1;
    // Takes the first construction yard in type order whose house mask includes the side's house.
    // If there is none, yard stays -1 and the vehicle goes idle.
    for (int i = 0; i < buildingTypeCount() && yard == -1; ++i)
        if ((buildingTemplate(i).houseMask & houseBit) &&
            buildingTemplate(i).buildingClass == buildingclass::ConstructionYard)
            yard = i;
    // The surroundings are tested again at the last moment, because cells may have filled while
    // the vehicle moved and turned.
    if (yard == -1 || !canDeployMcv(side, static_cast<int>(u.slot))) {
        u.state = UnitState::Idle;
        return;
    }
    Cell& standing = cells[u.cellY * width + u.cellX];
    // The vehicle's mark is lifted before the yard is added on top of it. The failure branch below
    // has to put it back.
    standing.flags &= ~cell::Vehicle;
    cellChanged(standing);
    // The yard's corner lies one cell up and left of the vehicle: from (10, 12) it is placed at
    // (9, 11).
    const int slot = addBuilding(side, yard, u.cellX - 1, u.cellY - 1, false, false, false);
    if (slot == -1) {
        // No room in the pool: the vehicle stays what it is.
        standing.flags |= cell::Vehicle;
        cellChanged(standing);
        u.state = UnitState::Idle;
        return;
    }
    playNamedFor(side, "S_BUILDUP", 0, u.cellX, u.cellY);
    // The yard inherits the share of health, not the amount: a vehicle at 300 of 400 turns a yard
    // maximum of 2000 into 1500. The lower bound of 1 prevents a division by zero.
    const float health =
        static_cast<float>(u.health) / static_cast<float>(std::max<int>(templateOf(u).maxHealth, 1));
    sides[side].buildings[slot].health = toInt(static_cast<float>(buildingTemplate(yard).maxHealth) * health);
    u.flags |= unit::Hidden | unit::Gone;
    unitAdjustState(u, UnitState::Dead);
}

void World::setBuildingAsPrimary(int side, int buildingSlot) {
    Building* b = building(side, buildingSlot);
    if (!b) return;
    const int buildingClass = templateOf(*b).buildingClass;
    const int index = buildingclass::primaryIndex(buildingClass);
    if (index == -1) return;
    Side& s = sides[side];
    if (s.primary[index] != kNoSlot) {
        // The stored slot is taken modulo the pool size, which keeps the index inside the array.
        Building& previous = s.buildings[static_cast<size_t>(s.primary[index]) % s.buildings.size()];
        previous.flags &= ~building::Primary;
        // Yards and factories other than SpareFactory also stop showing production when they lose
        // the role. Other classes lose only the primary mark.
        if (buildingClass == buildingclass::ConstructionYard ||
            (buildingclass::isFactory(buildingClass) && buildingClass != buildingclass::SpareFactory))
            previous.flags &= ~building::Producing;
    }
    s.primary[index] = buildingSlot;
    b->flags |= building::Primary;
}

// Only marks the building for sale and does not remove it. One that is already selling, being
// infiltrated or dead is left alone, so a repeated order cannot restart the countdown.
void World::sellBuilding(int side, int buildingSlot) {
    Building* b = building(side, buildingSlot);
    if (!b || (b->flags & (building::InfiltratorEntering | building::Selling)) || b->state == UnitState::Dead)
        return;
    const int frames = templates().buildUpFrames(static_cast<int>(b->type));
    if (frames > 0) {
        b->flags |= building::Selling;
        // Three ticks of countdown per build-up frame, less one: 10 frames give 29. The byte can
        // hold the result for up to 85 frames.
        b->sellCountdown = static_cast<u8>(frames * 3 - 1);
        b->phaseTick = static_cast<i32>(ticks);
        b->selected = false;
    } else {
        b->flags |= building::SoldAtOnce;
    }
    if (templateOf(*b).buildingClass != buildingclass::Wall) vessen(side, "SELL", false, 0, 0);
}

// Always yields a position, from the first source that has one: the buildings, the first unit not
// airborne, the middle of the base box. True is returned only when it came from buildings.
bool World::findBestBasePosition(int side, int& x, int& y) const {
    const Side& s = sides[side & 7];
    if (s.first(SlotKind::Building) != -1) {
        const int reference = (s.primary[primary::ConstructionYard] & 0xffff) != kNoSlot
                                  ? s.primary[primary::ConstructionYard]
                                  : s.first(SlotKind::Building);
        const Building& yard = s.buildings[static_cast<size_t>(reference) % s.buildings.size()];
        // The upper 16 bits of a position are whole pixels, and a cell is 32 pixels wide: pixel
        // 320 lies in cell 10.
        const auto cellOf = [](int position) { return (position >> 16) / 32 & 0xff; };
        const int yardX = cellOf(yard.x);
        const int yardY = cellOf(yard.y);
        int count = 0, sumX = 0, sumY = 0;
        for (int slot = s.first(SlotKind::Building); slot != -1; slot = s.next(slot)) {
            const int bx = cellOf(s.buildings[slot].x);
            const int by = cellOf(s.buildings[slot].y);
            // Only buildings less than ten cells from the reference count, so outposts do not pull
            // the average away. An offset of (7, 7) gives 98 and counts, (6, 8) gives 100 and does
            // not.
            if ((bx - yardX) * (bx - yardX) + (by - yardY) * (by - yardY) >= 100) continue;
            ++count;
            sumX += bx;
            sumY += by;
        }
        // With no building in range the reference cell itself is used, which also avoids dividing
        // by zero.
        x = std::min(count ? sumX / count : yardX, width - 1);
        y = std::min(count ? sumY / count : yardY, height - 1);
        return true;
    }
    for (int slot = s.first(SlotKind::Unit); slot != -1; slot = s.next(slot)) {
        const Unit& u = s.units[slot];
        if (u.flags & unit::Airborne) continue;
        x = std::min(u.cellX, width - 1) & 0xff;
        y = std::min(u.cellY, height - 1) & 0xff;
        return false;
    }
    const auto& box = s.baseBox;
    x = (box[0] + (box[2] - box[0]) / 2) & 0xff;
    y = (box[1] + (box[3] - box[1]) / 2) & 0xff;
    return false;
}

} // namespace vyr::game
