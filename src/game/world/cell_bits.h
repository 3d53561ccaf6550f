// One bit for each cell of a map, and for a border around it, so that the neighbours of any cell of the map
// can be asked for at once.
#pragma once

#include "game/world/types.h"

#include <bit>
#include <vector>

namespace vyr::game {

class CellBits {
public:
    void resize(int mapWidth, int mapHeight) {
        width = mapWidth;
        height = mapHeight;
        rowBytes = static_cast<u32>(width + 2) / 8 + 2; // a row may be read one byte beyond its last cell
        bytes.assign(static_cast<std::size_t>(rowBytes) * static_cast<u32>(height + 2) + sizeof(u64), 0);
    }
    bool onMap(int x, int y) const {
        return static_cast<u32>(x) < static_cast<u32>(width) &&
               static_cast<u32>(y) < static_cast<u32>(height);
    }
    // False outside the map.
    bool at(int x, int y) const { return onMap(x, y) && bytes[byteOf(x, y)] >> ((x + 1) & 7) & 1; }
    // Whether all of a few cells of a row are set; they may lie on the border around the map.
    bool all(int first, int last, int y) const {
        const u8* from = &bytes[byteOf(first, y)];
        const u32 mask = (2u << (last - first)) - 1;
        return ((from[0] | from[1] << 8) >> ((first + 1) & 7) & mask) == mask;
    }
    void set(int x, int y, bool value) {
        if (!onMap(x, y)) return;
        const u32 bit = 1u << ((x + 1) & 7);
        u8& byte = bytes[byteOf(x, y)];
        byte = static_cast<u8>(value ? byte | bit : byte & ~bit);
    }
    // The neighbours of a cell of the map: north is the lowest bit, the others follow clockwise.
    u32 around(int x, int y) const {
        static constexpr u8 kAbove[8] = {0x00, 0x80, 0x01, 0x81, 0x02, 0x82, 0x03, 0x83};
        static constexpr u8 kBeside[8] = {0x00, 0x40, 0x00, 0x40, 0x04, 0x44, 0x04, 0x44};
        static constexpr u8 kBelow[8] = {0x00, 0x20, 0x10, 0x30, 0x08, 0x28, 0x18, 0x38};
        const u8* row = &bytes[static_cast<std::size_t>(y) * rowBytes + static_cast<u32>(x) / 8];
        const auto three = [x](const u8* from) { return (from[0] | from[1] << 8) >> (x & 7) & 7; };
        return kAbove[three(row)] | kBeside[three(row + rowBytes)] | kBelow[three(row + 2 * rowBytes)];
    }
    template<class Visit> void eachSet(const Visit& visit) const {
        const u8* byte = bytes.data();
        for (int y = -1; y <= height; ++y)
            for (u32 i = 0; i < rowBytes; ++i, ++byte)
                for (u32 left = *byte; left != 0; left &= left - 1)
                    visit(static_cast<int>(i * 8) + std::countr_zero(left) - 1, y);
    }
    // Sets all cells to which straight steps over `open` cells lead from a set one.
    void spread(const CellBits& open);
    bool operator==(const CellBits&) const = default;

private:
    std::size_t byteOf(int x, int y) const {
        return static_cast<std::size_t>(y + 1) * rowBytes + static_cast<u32>(x + 1) / 8;
    }

    int width = 0, height = 0;
    u32 rowBytes = 0;
    std::vector<u8> bytes;
};

} // namespace vyr::game
