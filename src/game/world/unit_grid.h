// Where units and buildings are, in blocks of four by four cells, so that a blast or a search need not look
// at all of them. Built anew at the start of each tick's object updates and valid until their end; it is no
// part of the state. Units created meanwhile are kept beside the blocks. A unit may have moved since the grid
// was built, so what is near a place is answered with a margin, and callers test the units they get.
#pragma once

#include "game/world/angles.h"
#include "game/world/side.h"

#include <array>
#include <vector>

namespace vyr::game {

class UnitGrid {
public:
    void build(const std::array<Side, kSides>& sides, int width, int height, int fastestPixels);
    void clear() { built = false; }
    void add(int side, int slot);
    void addBuilding(int side) { addedBuildings |= 1u << side; }
    bool ready() const { return built; }
    bool unused = false; // tests play the same game without the grid: nothing may change

    // Whether any of the sides (a bit each) has a unit on a cell in the rectangle of pixels. A worm nearby
    // counts for every side.
    bool unitsNear(const std::array<Side, kSides>& owners, u32 sides, int left, int top, int right,
                   int bottom) const;
    bool buildingsNear(u32 sides, int left, int top, int right, int bottom) const;

    // Calls visit(order, side, slot) for every unit near the rectangle, in no particular sequence;
    // `order` rises from side to side and along each side's list.
    template<class Visit> void visit(int left, int top, int right, int bottom, Visit visit) const {
        const Area area = blocksNear(left, top, right, bottom);
        for (int row = area.top; row <= area.bottom; ++row) {
            for (int column = area.left; column <= area.right; ++column) {
                const Block& block = blocks[static_cast<std::size_t>(row * columns + column)];
                for (u32 i = block.first; i < block.end; ++i) {
                    const Entry& entry = entries[i];
                    if (added.empty() || !wasAdded(entry)) visit(entry.order, entry.side, entry.slot);
                }
            }
        }
        for (const Entry& entry : added) visit(entry.order, entry.side, entry.slot);
    }

    // The same for the units of one side that may hold a cell.
    template<class Visit> void visitCell(int side, int x, int y, Visit visit) const {
        const Area area = blocksNear(x * 32, y * 32, x * 32 + 31, y * 32 + 31);
        for (int row = area.top; row <= area.bottom; ++row) {
            for (int column = area.left; column <= area.right; ++column) {
                const Block& block = blocks[static_cast<std::size_t>(row * columns + column)];
                if (!(block.sides >> side & 1)) continue;
                for (u32 i = block.first; i < block.end; ++i) {
                    const Entry& entry = entries[i];
                    // On the ground nobody gets farther in a tick than into the next cell, holding the one
                    // after.
                    const bool near = cellsApart(entry.x, entry.y, x, y) <= 2;
                    if (entry.side == side && (near || entry.flies) && (added.empty() || !wasAdded(entry)))
                        visit(entry.order, entry.slot);
                }
            }
        }
        for (const Entry& entry : added) {
            if (entry.side == side) visit(entry.order, entry.slot);
        }
    }

private:
    struct Entry {
        u32 order;
        u16 slot;
        u8 side;
        bool flies; // or is carried
        i16 x, y;   // its cell
    };
    struct Listed {
        Entry entry;
        u32 block;
    };
    struct Block {
        u32 first = 0, end = 0;
        u8 sides = 0, buildingSides = 0;
        bool worm = false;
    };
    struct Area {
        int left, top, right, bottom;
    };
    struct Presence {
        u8 units = 0, buildings = 0; // sides, a bit each
    };
    static constexpr int kBlockShift = 7;  // of pixels
    static constexpr int kRegionShift = 2; // of blocks

    bool near(u32 sides, const Area& area, u8 Presence::* kind, u8 Block::* exact) const;

    Area blocksNear(int left, int top, int right, int bottom) const;
    bool wasAdded(const Entry& entry) const; // the slot was freed and holds another unit now

    bool built = false;
    int columns = 0, rows = 0;
    int margin = 0;
    int regionColumns = 0;
    std::vector<Block> blocks;
    std::vector<Presence> regions; // the same for four by four blocks, to rule out whole areas at once
    std::vector<Entry> entries;
    std::vector<Entry> added;
    std::vector<Listed> listed; // scratch of build()
    u32 addedSides = 0, addedBuildings = 0;
};

} // namespace vyr::game
