// Headings, facings and the fixed-point trigonometry of the simulation. Headings are 16-bit angles,
// 0 north and clockwise; facings are the same circle in 32 steps.
#pragma once

#include "game/world/types.h"

#include <algorithm>
#include <cstdlib>

namespace vyr::game {

// The 16-bit heading of a vector (x to the right, y down), a multiple of 16; 0 for no vector.
int headingOf(i64 dx, i64 dy);
// The facing 0..31 nearest to a heading.
constexpr int facingOf(int heading) {
    return ((heading + 1024) >> 11) & 31;
}

// Sine and cosine of a heading, scaled by 65536.
int sinH(int heading);
int cosH(int heading);

// The 16.16 offset of r/32 pixels along facing f: index f * 512 + r; 0 for an index outside 0..16383.
int sinTableFlat(int index);
int cosTableFlat(int index);

// floor(sqrt(a * a + b * b))
i64 dist16(i64 a, i64 b);
// floor(sqrt(value))
u32 squareRoot(u64 value);

// Steps from one cell to another, also across corners.
inline int cellsApart(int x0, int y0, int x1, int y1) {
    return std::max(std::abs(x0 - x1), std::abs(y0 - y1));
}
// The square of the straight distance.
constexpr i64 distance2(int x0, int y0, int x1, int y1) {
    return i64{x0 - x1} * (x0 - x1) + i64{y0 - y1} * (y0 - y1);
}

// The steps to a cell's neighbours: north, east, south, west, then the diagonals clockwise from north-east.
struct CellStep {
    int dx, dy;
};
inline constexpr CellStep kNeighbours[8] = {{0, -1}, {1, 0}, {0, 1},  {-1, 0},
                                            {1, -1}, {1, 1}, {-1, 1}, {-1, -1}};

// Moves a cell one step along a facing 0, 4, 8 .. 28; any other facing leaves it.
void stepInDirection(int& x, int& y, int facing);

} // namespace vyr::game
