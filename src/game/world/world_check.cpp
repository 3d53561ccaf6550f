/*
 * Audits the bookkeeping of a world without changing it and returns one message per fault, so an
 * empty result means that nothing was found. The slot pool of each side is walked first, then the
 * marks on the map cells are compared with what live units and buildings account for, and last the
 * open cells are matched against the cells themselves. All steps append to one shared list, and a
 * long list after a side's pool check ends the run early.
 */
#include "game/world/world_check.h"

#include <format>

namespace vyr::game {
namespace {

// Tested only after a whole side is done, so the result can hold more messages than this.
constexpr std::size_t kMostFaults = 20;

// Every slot must turn up exactly once, either in one of the four kind lists or on the free stack.
void checkPools(const Side& side, std::vector<std::string>& faults) {
    std::vector<u8> seen(side.links.size());
    const auto take = [&](int slot, const char* where) {
        // The cast to unsigned turns -1 into 4294967295, so a single comparison rejects negative
        // slots as well as those past the end.
        if (static_cast<std::size_t>(static_cast<u32>(slot)) >= seen.size()) {
            faults.push_back(
                std::format("side {}: slot {} in {} is outside the pool", side.index, slot, where));
            return false;
        }
        // This also ends the walk of a looped list, since the first slot met again is refused.
        if (seen[slot]++) {
            faults.push_back(std::format("side {}: slot {} in {} is held twice", side.index, slot, where));
            return false;
        }
        return true;
    };
    for (int kind = 1; kind <= 4; ++kind) {
        int previous = -1;
        for (int slot = side.head[kind]; slot != -1; slot = side.links[slot].next) {
            // A bad slot makes the rest of the chain unusable, so the side is given up here,
            // before untouched slots could be reported as lost.
            if (!take(slot, "a list")) return;
            if (side.links[slot].prev != previous || static_cast<int>(side.links[slot].kind) != kind) {
                faults.push_back(std::format("side {}: the link of slot {} is wrong", side.index, slot));
            }
            previous = slot;
        }
        if (side.tail[kind] != previous)
            faults.push_back(std::format("side {}: wrong tail of list {}", side.index, kind));
    }
    for (const int slot : side.freeSlots) {
        if (take(slot, "the free stack") && side.links[slot].kind != SlotKind::Free) {
            faults.push_back(std::format("side {}: free slot {} has a kind", side.index, slot));
        }
    }
    for (std::size_t slot = 0; slot < seen.size(); ++slot) {
        if (!seen[slot]) faults.push_back(std::format("side {}: slot {} is lost", side.index, slot));
    }
}

void checkMarks(const World& world, std::vector<std::string>& faults) {
    constexpr u32 kMarks = cell::Occupied;
    std::vector<u32> held(world.cells.size()); // marks that something accounts for
    const auto hold = [&](int x, int y, u32 mark) {
        if (world.onMap(x, y)) held[world.cellIndex(x, y)] |= mark;
    };
    for (const Side& side : world.sides) {
        for (const Unit& unit : liveUnits(side)) {
            const formats::UnitTemplate& traits = world.templateOf(unit);
            if (kind::holdsNoCell(traits.kind)) continue;
            // Infantry mark one bit per spot, so spot 2 gives 0x20 << 2 = 0x80, while a vehicle
            // marks the cell as a whole.
            const u32 here = traits.isInfantry ? 0x20u << unit.spot : cell::Vehicle;
            const u32 next = traits.isInfantry ? 0x20u << unit.nextSpot : cell::Vehicle;
            hold(unit.cellX, unit.cellY, here);
            if (unit.flags & unit::HoldsNextCell) hold(unit.nextCellX, unit.nextCellY, next);

            if ((unit.flags & unit::HoldsNextCell) && !(unit.flags & unit::OffMap) &&
                cellsApart(unit.cellX, unit.cellY, unit.nextCellX, unit.nextCellY) > 1)
                faults.push_back(std::format("side {}: unit {} leaps from {}, {} to {}, {}", side.index,
                                             unit.slot, unit.cellX, unit.cellY, unit.nextCellX,
                                             unit.nextCellY));
            // The missing mark is only a fault for a vehicle with no steps left that is neither
            // dead nor off the map.
            const bool atRest =
                !unit.stepsLeft && unit.state != UnitState::Dead && !(unit.flags & unit::OffMap);
            const Cell* cell = world.cellAt(unit.cellX, unit.cellY);
            if (atRest && !traits.isInfantry && (!cell || !(cell->flags & cell::Vehicle))) {
                faults.push_back(std::format("side {}: vehicle {} (type {}, state {}) at {}, {} has no mark",
                                             side.index, unit.slot, unit.type, static_cast<int>(unit.state),
                                             unit.cellX, unit.cellY));
            }
        }
        for (const Building& building : liveBuildings(side)) {
            const u32 footprint = world.templateOf(building).occupiedMask;
            for (int bit = 0; bit < 16; ++bit) {
                // The mask is four cells wide, row by row: bit 6 lands at column 2, row 1 from the
                // building's cell.
                if (footprint >> bit & 1)
                    hold(building.cellX + bit % 4, building.cellY + bit / 4, cell::Building);
            }
        }
    }
    for (int y = 0; y < world.height; ++y) {
        for (int x = 0; x < world.width; ++x) {
            const std::size_t i = world.cellIndex(x, y);
            // Finds only marks without an owner; an owner without its mark goes unnoticed here.
            if (const u32 stray = world.cells[i].flags & kMarks & ~held[i]) {
                faults.push_back(
                    std::format("cell {}, {} keeps the mark {:#x} of something gone", x, y, stray));
            }
        }
    }
}

} // namespace

std::vector<std::string> findFaults(const World& world) {
    std::vector<std::string> faults;
    for (const Side& side : world.sides) {
        checkPools(side, faults);
        if (faults.size() > kMostFaults) return faults;
    }
    checkMarks(world, faults);
    if (!world.openCells.matches(world.cells, world.width, world.height))
        faults.push_back("a cell changed without word to the open cells");
    return faults;
}

} // namespace vyr::game
