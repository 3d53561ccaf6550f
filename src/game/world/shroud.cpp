// What each watched side has seen of the map.
#include "game/world/world.h"

#include <algorithm>
#include <array>

namespace vyr::game {

namespace {

// The low four bits hold the edge piece and the bits above them the variation, so 17 is variation
// 1 of piece 1, the piece for a cell with all its neighbours covered.
constexpr u8 kNeverSeen = 17;
// Square masks for the radii 0 to 7 stand one after another: 1 + 9 + 25 + 49 + 81 + 121 + 169 +
// 225 = 680.
constexpr size_t kRevealMaskBytes = 680;

// Half-widths of the rows of each reveal circle, top row first.
constexpr u8 kCircleHalfWidth[8][15] = {
    {0},
    {0, 1, 0},
    {1, 2, 2, 2, 1},
    {1, 2, 3, 3, 3, 2, 1},
    {1, 3, 3, 4, 4, 4, 3, 3, 1},
    {2, 3, 4, 5, 5, 5, 5, 5, 4, 3, 2},
    {2, 4, 5, 5, 6, 6, 6, 6, 6, 5, 5, 4, 2},
    {2, 4, 5, 6, 6, 7, 7, 7, 7, 7, 6, 6, 5, 4, 2},
};

// The edge piece of a covered cell by its covered neighbours (bits: up-left, up, up-right, left, right,
// down-left, down, down-right). 0 uncovers the cell: no edge can be drawn there.
constexpr u8 kShroudEdgeTiles[256] = {
    0,  0,  0,  0,  0,  0,  0,  0,  0,  0,  0,  13, 0,  0,  0,  13, //
    0,  0,  0,  0,  0,  0,  12, 12, 0,  0,  0,  13, 0,  0,  12, 3,  //
    0,  0,  0,  0,  0,  0,  0,  0,  0,  0,  0,  13, 0,  0,  0,  13, //
    0,  0,  0,  0,  0,  0,  12, 12, 0,  0,  0,  13, 0,  0,  12, 3,  //
    0,  0,  0,  0,  0,  0,  0,  0,  0,  0,  0,  13, 0,  0,  0,  13, //
    0,  0,  0,  0,  0,  0,  12, 12, 0,  0,  0,  13, 0,  0,  12, 3,  //
    0,  0,  0,  0,  0,  0,  0,  0,  11, 11, 11, 5,  11, 11, 11, 5,  //
    0,  0,  0,  0,  0,  0,  12, 12, 11, 11, 11, 5,  11, 11, 15, 2,  //
    0,  0,  0,  0,  0,  0,  0,  0,  0,  0,  0,  13, 0,  0,  0,  13, //
    0,  0,  0,  0,  0,  0,  12, 12, 0,  0,  0,  13, 0,  0,  12, 3,  //
    0,  0,  0,  0,  0,  0,  0,  0,  0,  0,  0,  13, 0,  0,  0,  13, //
    0,  0,  0,  0,  0,  0,  12, 12, 0,  0,  0,  13, 0,  0,  12, 3,  //
    0,  0,  0,  0,  0,  0,  0,  0,  0,  0,  0,  13, 0,  0,  0,  13, //
    10, 10, 10, 10, 10, 10, 6,  6,  10, 10, 10, 14, 10, 10, 6,  4,  //
    0,  0,  0,  0,  0,  0,  0,  0,  11, 11, 11, 5,  11, 11, 11, 5,  //
    10, 10, 10, 10, 10, 10, 6,  6,  8,  8,  8,  7,  8,  8,  9,  1,  //
};

// Where the mask of a radius begins in the file of reveal masks.
size_t maskStart(int radius) {
    // Closed form for the sum of the smaller squares. Radius 3 gives 3 * 5 * 7 / 3 = 35, which is
    // 1 + 9 + 25.
    if (radius <= 0) return 0;
    return static_cast<size_t>(radius * (2 * radius - 1) * (2 * radius + 1) / 3);
}

} // namespace

// Finds where a side's shroud bytes live: inside the cells for the side on show, in shroud[] for
// the others. An empty result means the side has no shroud of its own, and callers must test for
// it before they index.
ShroudRef World::shroudRef(int side) {
    side &= 7;
    if (viewShroudShown) {
        const int view = viewSide & 7;
        if (side == view) return {cells.data(), nullptr};
        // While swapViewShroud has the two exchanged, the local side's bytes lie in the array of
        // the viewed side, not in its own.
        if (side == (localSide & 7)) return {nullptr, shroud[view].data()};
    }
    if (side == (localSide & 7)) return {cells.data(), nullptr};
    // The size test keeps an array that was not set up for this map from being indexed by cell.
    if (mpRules == 1 && (humanMask >> side & 1) && shroud[side].size() == cells.size())
        return {nullptr, shroud[side].data()};
    return {nullptr, nullptr};
}

// Off the map, or for a side without a shroud, the answer is the covered value. The cast only gets
// past shroudRef not being const; nothing is written here.
u8 World::shroudOf(int side, int x, int y) const {
    if (x < 0 || y < 0 || x >= width || y >= height) return kNeverSeen;
    const ShroudRef ref = const_cast<World*>(this)->shroudRef(side);
    return ref ? ref[static_cast<size_t>(y * width + x)] : kNeverSeen;
}

// Gives the byte to AND onto a shroud byte: 0 uncovers, 255 leaves it as it is. The row and column
// must lie in 0 to 2v. With the built-in circles, radius 2 and row 0 have half-width 1, so columns
// 1 to 3 give 0 and columns 0 and 4 give 255.
u8 World::circleMask(int radius, int row, int col) const {
    const int v = std::clamp(radius, 0, 7);
    if (rules.revealMasks && rules.revealMasks->size() >= kRevealMaskBytes)
        return (*rules.revealMasks)[maskStart(v) + static_cast<size_t>(row * (2 * v + 1) + col)];
    const int half = kCircleHalfWidth[v][row];
    const int d = col - v;
    return d < -half || d > half ? 255 : 0;
}

// Clears the shroud in a circle and then redraws the edges around it. Radii above 7 act as 7, the
// largest circle there is.
void World::revealCircleOf(int side, int x, int y, int radius) {
    ShroudRef ref = shroudRef(side);
    if (!ref) return;
    const int v = std::clamp(radius, 0, 7);
    const bool masks = rules.revealMasks && rules.revealMasks->size() >= kRevealMaskBytes;
    // Rows off the map are cut away beforehand. With y = 1 and v = 3 the first row is 2, which
    // lands on map row 0.
    for (int row = std::max(v - y, 0); row <= std::min(2 * v, height - 1 - y + v); ++row) {
        // A mask row is a full 2v + 1 bytes wide and decides by its bytes, so the whole width is
        // walked; the built-in circle decides by its half-width.
        const int half = masks ? v : kCircleHalfWidth[v][row];
        const u8* mask =
            masks ? &(*rules.revealMasks)[maskStart(v) + static_cast<size_t>(row * (2 * v + 1))] : nullptr;
        for (int cx = std::max(x - half, 0); cx <= std::min(x + half, width - 1); ++cx)
            ref[(y - v + row) * width + cx] &= mask ? mask[cx - x + v] : 0;
    }
    // Edge pieces depend on the neighbours, so the ring just outside the circle is redone as well.
    // The upper bounds are exclusive, hence + 2 for one extra cell.
    updateShroudInRegionOf(side, std::max(x - v - 1, 0), std::max(y - v - 1, 0), x + v + 2, y + v + 2);
}

// Sides without a shroud fall out at once in revealCircleOf.
void World::revealCircle(int x, int y, int radius) {
    for (int side = 0; side < kSides; ++side) revealCircleOf(side, x, y, radius);
}

// Picks the edge piece again for each covered cell in the half-open region x0..x1, y0..y1.
// Uncovered cells are skipped, so this can uncover a cell but not cover one.
void World::updateShroudInRegionOf(int side, int x0, int y0, int x1, int y1) {
    ShroudRef ref = shroudRef(side);
    if (!ref) return;
    // The bounds use the low byte of the size while the index uses the full width. The two agree
    // as long as maps stay within kLargestMap.
    const int w = width & 0xff;
    const int h = height & 0xff;
    x0 = std::max(x0, 0);
    y0 = std::max(y0, 0);
    x1 = std::min(x1, w);
    y1 = std::min(y1, h);
    const auto covered = [&](int x, int y) {
        // Cells beyond the map count as covered, so no edge is drawn along the border of the map.
        return x < 0 || y < 0 || x >= w || y >= h || (ref[static_cast<size_t>(y * width + x)] & 15) != 0;
    };
    for (int y = y0; y < y1; ++y)
        for (int x = x0; x < x1; ++x) {
            u8& byte = ref[static_cast<size_t>(y * width + x)];
            if ((byte & 15) == 0) continue;
            const int neighbours = covered(x - 1, y - 1) | covered(x, y - 1) << 1 |
                                   covered(x + 1, y - 1) << 2 | covered(x - 1, y) << 3 |
                                   covered(x + 1, y) << 4 | covered(x - 1, y + 1) << 5 |
                                   covered(x, y + 1) << 6 | covered(x + 1, y + 1) << 7;
            // The result is written in place, so a cell that gets piece 0 already counts as
            // uncovered for the cells after it in this pass. A cell at (3, 3) with all neighbours
            // covered becomes 3 * 16 + 1 = 49.
            byte = static_cast<u8>(((x & 1) + 2 * (y & 1)) * 16 + kShroudEdgeTiles[neighbours]);
        }
}

void World::updateShroudInRegion(int x0, int y0, int x1, int y1) {
    updateShroudInRegionOf(localSide, x0, y0, x1, y1);
}

void World::revealBuildingType(int side, int type, int x, int y) {
    const auto& traits = buildingTemplate(type);
    // Dividing pixels by 64 gives half the size in cells of 32 pixels: a building 96 pixels wide
    // at x = 10 is centred on column 11.
    revealCircleOf(side, traits.pixelWidth / 64 + (x & 0xff), traits.pixelHeight / 64 + (y & 0xff),
                   traits.sight);
}

// Reveals for one viewer around an eighth of the unit slots, those with slot % 8 equal to slice.
// Eight calls with different slices cover them all.
void World::revealUnitsSliceOf(int viewer, int slice) {
    if (!shroudRef(viewer)) return;
    for (const Side& s : sides) {
        // Sides whose alliance entry towards the viewer is 0 lend it their sight; the entry is
        // read from their row, not from the viewer's.
        if (alliance[s.index][viewer & 7] != 0) continue;
        for (int slot = s.first(SlotKind::Unit); slot != -1; slot = s.next(slot)) {
            const Unit& u = s.units[slot];
            const int sight = templateOf(u).sight;
            if ((slot & 7) == slice && sight != 0 && !(u.flags & unit::Carried))
                revealCircleOf(viewer, u.nextCellX & 0xff, u.nextCellY & 0xff, sight);
        }
    }
}

// Advances the shared cursor once and uses the same slice for each viewer, so the work is spread
// over eight calls.
void World::revealUnitsSlice() {
    const int slice = ++revealCursor % 8;
    revealUnitsSliceOf(localSide, slice);
    if (mpRules != 1) return;
    for (int side = 0; side < 8; ++side)
        if (side != localSide && (humanMask >> side & 1)) revealUnitsSliceOf(side, slice);
}

// Brings a side's view up to date in one go. Each of the eight passes moves the cursor by one, so
// all slices are covered and the rotation ends where it began.
void World::revealTilesSeenByBuildingsAndUnits(int side) {
    for (int pass = 0; pass < 8; ++pass) {
        if (side == localSide && !mpRules)
            revealUnitsSlice();
        else
            revealUnitsSliceOf(side, ++revealCursor % 8);
    }
    const Side& s = sides[side & 7];
    // Only the side's own buildings are walked here, while the unit passes above include allied
    // units.
    for (int slot = s.first(SlotKind::Building); slot != -1; slot = s.next(slot)) {
        const Building& b = s.buildings[slot];
        const auto& traits = templateOf(b);
        const int x = static_cast<i16>(b.x >> 16) / 32 & 0xff;
        // The upper half of the position holds whole pixels, and b.y marks the lower edge. With y
        // at 320 and a height of 64 the top row is 256 / 32 = 8, and the circle is centred on row
        // 9.
        const int y = (static_cast<i16>(b.y >> 16) - traits.pixelHeight) / 32 & 0xff;
        revealCircleOf(side, x + traits.pixelWidth / 64, y + traits.pixelHeight / 64, traits.sight);
    }
}

void World::revealMap() {
    for (int side = 0; side < kSides; ++side) revealMap(side);
}

void World::revealMap(int side) {
    if (ShroudRef ref = shroudRef(side))
        for (size_t i = 0; i < cells.size(); ++i) ref[i] = 0;
}

// Covers seen cells again. The value 1 is the full piece with variation 0; the variation returns
// when updateShroudInRegionOf next passes over the cell.
void World::shroudMap(int side) {
    if (ShroudRef ref = shroudRef(side))
        for (size_t i = 0; i < cells.size(); ++i) ref[i] = 1;
}

// Exchanges the bytes in the cells with those of the viewed side, so that code reading the cells
// sees that side's shroud. A second call undoes the first, provided viewSide has not changed in
// between, because shroudRef and the swap both rely on it.
void World::swapViewShroud() {
    const int view = (viewSide < 0 ? localSide : viewSide) & 7;
    if (view == (localSide & 7) || mpRules != 1 || cells.empty() || shroud[view].size() != cells.size())
        return;
    for (size_t i = 0; i < cells.size(); ++i) std::swap(cells[i].shroudByte, shroud[view][i]);
    viewShroudShown = !viewShroudShown;
}

} // namespace vyr::game
