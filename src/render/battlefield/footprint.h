// The cells of a building's 4 x 4 block that a mask names: bit 4 * row + column.
#pragma once

#include <algorithm>
#include <cstdint>

namespace vyr::render {

// The smallest block that holds them all; the corner cell alone when there are none.
struct CellBox {
    int column0 = 0, row0 = 0, column1 = 0, row1 = 0;
};

constexpr CellBox cellBox(std::uint32_t mask) {
    CellBox box{3, 3, 0, 0};
    for (int i = 0; i < 16; ++i) {
        if (!(mask >> i & 1)) continue;
        box.column0 = std::min(box.column0, i % 4);
        box.column1 = std::max(box.column1, i % 4);
        box.row0 = std::min(box.row0, i / 4);
        box.row1 = std::max(box.row1, i / 4);
    }
    return (mask & 0xffff) != 0 ? box : CellBox{};
}

} // namespace vyr::render
