// A tile set of one grey tile.
#pragma once

#include "formats/data/r16_file.h"
#include "render/sprites/tile_atlas.h"
#include "support/test_screen.h"

namespace vyr::test {

inline const formats::R16File& plainTiles() {
    static const formats::R16File tiles = [] {
        formats::R16Frame grey;
        grey.type = 1;
        grey.width = grey.height = 32;
        grey.bits = 16;
        // Two bytes a pixel, 32 * 32 * 2 = 2048 in all, both 0x42, so every pixel reads 0x4242 in
        // either byte order.
        grey.pixels.assign(32 * 32 * 2, 0x42);
        formats::R16File file;
        file.frames.push_back(grey);
        return file;
    }();
    return tiles;
}

} // namespace vyr::test
