#include "game/world/cell_bits.h"

#include <cstring>

namespace vyr::game {

// Takes 64 cells at a time, to and fro over the map. Rows follow each other in memory, and the border between
// them is never open.
void CellBits::spread(const CellBits& open) {
    const auto load = [](const u8* from) {
        u64 word;
        std::memcpy(&word, from, sizeof word);
        return std::endian::native == std::endian::big ? std::byteswap(word) : word;
    };
    bool changed = true;
    const auto settle = [&](std::size_t at) {
        u64 way = load(&open.bytes[at]);
        if (way == 0) return;
        u8* here = &bytes[at];
        const u64 before = load(here);
        u64 set = before | (way & (load(here - rowBytes) | load(here + rowBytes) | here[-1] >> 7 |
                                   static_cast<u64>(here[sizeof before]) << 63));
        set |= way & (way ^ (way + (set & way))); // an addition carries each set bit to the end of its run
        for (int step = 1; step < 64; step *= 2) {
            set |= way & set >> step;
            way &= way >> step;
        }
        if (set == before) return;
        changed = true;
        if constexpr (std::endian::native == std::endian::big) set = std::byteswap(set);
        std::memcpy(here, &set, sizeof set);
    };
    const std::size_t words = (static_cast<std::size_t>(rowBytes) * static_cast<u32>(height) + 7) / 8;
    while (changed) {
        changed = false;
        for (std::size_t i = 0; i < words; ++i) settle(rowBytes + 8 * i);
        for (std::size_t i = words; i-- > 0;) settle(rowBytes + 8 * i);
    }
}

} // namespace vyr::game
