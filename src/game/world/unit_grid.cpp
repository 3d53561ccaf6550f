/*
 * Sorts the units of all sides into square blocks of the map and answers which of them may be near
 * a rectangle. build() fills the blocks, with coarser regions above them; add() and addBuilding()
 * note what is created afterwards. Queries widen their rectangle by the margin, rule out whole
 * regions first and then look at single blocks. The answers lean towards yes, since a missed unit
 * would change the game while a needless one merely costs time.
 */
#include "game/world/unit_grid.h"

#include <algorithm>

namespace vyr::game {

void UnitGrid::build(const std::array<Side, kSides>& sides, int width, int height, int fastestPixels) {
    // Returning here leaves `built` as it was, so ready() does not turn true on a grid that is
    // switched off.
    if (unused) return;
    // A carryall takes up its cargo, and infantry change their spot, within a cell.
    margin = 40 + 2 * fastestPixels;
    // A map 64 cells wide has 2048 pixels, which gives 16 blocks and one more for the edge: 17
    // columns, and 5 region columns.
    columns = std::max((width * 32 >> kBlockShift) + 1, 1);
    rows = std::max((height * 32 >> kBlockShift) + 1, 1);
    regionColumns = (columns >> kRegionShift) + 1;
    blocks.assign(static_cast<std::size_t>(columns * rows), {});
    regions.assign(static_cast<std::size_t>(regionColumns * ((rows >> kRegionShift) + 1)), {});
    added.clear();
    addedSides = addedBuildings = 0;
    listed.clear();

    // What flies outside the map counts for its border.
    const auto at = [this](int x, int y) {
        const int column = std::clamp(x >> kBlockShift, 0, columns - 1);
        const int row = std::clamp(y >> kBlockShift, 0, rows - 1);
        const int region = (row >> kRegionShift) * regionColumns + (column >> kRegionShift);
        return std::pair<Block&, Presence&>(blocks[row * columns + column], regions[region]);
    };
    // Listed first, then sorted into the blocks.
    u32 order = 0;
    for (const Side& side : sides) {
        const u8 sideBit = static_cast<u8>(1 << side.index);
        for (int slot = side.first(SlotKind::Unit); slot >= 0; slot = side.next(slot)) {
            const Unit& unit = side.units[static_cast<std::size_t>(slot)];
            const bool worm = unit.state >= UnitState::WormWandering && unit.state <= UnitState::WormSleeping;
            const bool flies =
                (unit.flags & (unit::Airborne | unit::Carried)) != 0 || unit.state == UnitState::Carried;
            auto [block, region] = at(pixelOf(unit.x), pixelOf(unit.y));
            // In this pass `end` is just a count of the block's units; the loop over the blocks
            // turns it into a position.
            ++block.end;
            // A worm sets the bits of all eight sides, so a search for any side stops at its
            // block.
            block.sides |= worm ? 0xff : sideBit;
            block.worm |= worm;
            region.units |= block.sides;
            listed.push_back({{order++, static_cast<u16>(slot), static_cast<u8>(side.index), flies,
                               static_cast<i16>(unit.cellX), static_cast<i16>(unit.cellY)},
                              static_cast<u32>(&block - blocks.data())});
        }
        for (const Building& building : liveBuildings(side)) {
            auto [block, region] = at(building.cellX * 32, building.cellY * 32);
            block.buildingSides |= sideBit;
            region.buildings |= sideBit;
        }
    }
    // A counting sort: counts of 2, 0 and 3 give the starts 0, 2 and 2, and filling moves the ends
    // to 2, 2 and 5. Units keep their listed sequence within a block.
    u32 next = 0;
    for (Block& block : blocks) {
        const u32 count = block.end;
        block.first = block.end = next;
        next += count;
    }
    entries.resize(listed.size());
    for (const Listed& unit : listed) entries[blocks[unit.block].end++] = unit.entry;
    built = true;
}

void UnitGrid::add(int side, int slot) {
    // Behind everything its side had, and in the order of creation.
    const u32 order = static_cast<u32>(entries.size() + added.size());
    added.push_back({order, static_cast<u16>(slot), static_cast<u8>(side), true, 0, 0});
    // The new unit's place is not recorded, so from now until the next build unitsNear() says yes
    // to any side.
    addedSides = 0xff;
}

bool UnitGrid::wasAdded(const Entry& entry) const {
    return std::ranges::any_of(
        added, [&](const Entry& late) { return late.side == entry.side && late.slot == entry.slot; });
}

// With a margin of 60, pixels 100 to 131 become 40 to 191, which is blocks 0 to 1. The clamp keeps
// places off the map on the border blocks, where build() put what flies there.
UnitGrid::Area UnitGrid::blocksNear(int left, int top, int right, int bottom) const {
    return {std::clamp((left - margin) >> kBlockShift, 0, columns - 1),
            std::clamp((top - margin) >> kBlockShift, 0, rows - 1),
            std::clamp((right + margin) >> kBlockShift, 0, columns - 1),
            std::clamp((bottom + margin) >> kBlockShift, 0, rows - 1)};
}

bool UnitGrid::near(u32 sides, const Area& area, u8 Presence::* kind, u8 Block::* exact) const {
    u32 about = 0;
    for (int row = area.top >> kRegionShift; row <= area.bottom >> kRegionShift; ++row) {
        const Presence* region = &regions[static_cast<std::size_t>(row * regionColumns)];
        for (int column = area.left >> kRegionShift; column <= area.right >> kRegionShift; ++column)
            about |= region[column].*kind;
    }
    if (!(about & sides)) return false;
    for (int row = area.top; row <= area.bottom; ++row) {
        const Block* block = &blocks[static_cast<std::size_t>(row * columns)];
        for (int column = area.left; column <= area.right; ++column)
            if (block[column].*exact & sides) return true;
    }
    return false;
}

bool UnitGrid::unitsNear(const std::array<Side, kSides>& owners, u32 sides, int left, int top, int right,
                         int bottom) const {
    if (addedSides & sides) return true;
    constexpr int kAhead = 64; // a unit may hold the cell after the next
    const Area area = blocksNear(left - kAhead, top - kAhead, right + kAhead, bottom + kAhead);
    if (!near(sides, area, &Presence::units, &Block::sides)) return false;
    // Cell 3 covers pixels 96 to 127 and so touches a range from 120 to 200. The cell being
    // entered counts as well as the present one.
    const auto within = [](int cell, int next, int first, int last) {
        return (cell * 32 + 31 >= first && cell * 32 <= last) ||
               (next * 32 + 31 >= first && next * 32 <= last);
    };
    for (int row = area.top; row <= area.bottom; ++row) {
        for (int column = area.left; column <= area.right; ++column) {
            const Block& block = blocks[static_cast<std::size_t>(row * columns + column)];
            if (!(block.sides & sides)) continue;
            if (block.worm) return true;
            for (u32 i = block.first; i < block.end; ++i) {
                const Entry& entry = entries[i];
                if (!(sides >> entry.side & 1)) continue;
                // The cells are read from the unit itself, not from the entry, because it may have
                // moved since the grid was built.
                const Unit& unit = owners[entry.side].units[entry.slot];
                if (within(unit.cellX, unit.nextCellX, left, right) &&
                    within(unit.cellY, unit.nextCellY, top, bottom))
                    return true;
            }
        }
    }
    return false;
}

bool UnitGrid::buildingsNear(u32 sides, int left, int top, int right, int bottom) const {
    // Buildings are entered by their top-left cell and reach three cells farther.
    return (addedBuildings & sides) || near(sides, blocksNear(left - 96, top - 96, right, bottom),
                                            &Presence::buildings, &Block::buildingSides);
}

} // namespace vyr::game
