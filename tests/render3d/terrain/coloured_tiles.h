// Ground tiles made by hand: plain sand, plain rock, and some of both.
#pragma once

#include "formats/data/r16_file.h"
#include "game/world/world.h"
#include "render/sprites/tile_atlas.h"
#include "support/test_screen.h"

#include <cstddef>

namespace vyr::test {

constexpr std::uint32_t kPlainSand = 0x16000, kPlainRock = 0xE000; // flags of such cells

class ColouredTiles {
    TestScreen screen_{8, 8};

public:
    enum Tile { Sand, Rock, Mixed, Crumbs, Dark, Tiles };

    render::TileAtlas atlas{screen_.renderer, grey()};

    ColouredTiles() {
        fill(Sand, 0, 32, kSand);
        fill(Rock, 0, 32, kRock);
        // Rock on the left, sand on the right, and a pale patch in the rock.
        fill(Mixed, 0, 16, kRock);
        fill(Mixed, 16, 32, kSand);
        for (int y = 12; y < 20; ++y)
            for (int x = 4; x < 10; ++x) pixel(Mixed, x, y) = kSand;
        // Rock in the sand: with a few dark specks, and all dark.
        for (const Tile tile : {Crumbs, Dark}) {
            fill(tile, 0, 32, kSand);
            for (int y = 4; y < 28; ++y)
                for (int x = 4; x < 28; ++x)
                    pixel(tile, x, y) = tile == Dark || (x % 8 < 2 && y % 8 < 2) ? kDark : kRock;
        }
    }

private:
    static constexpr render::Colour kSand = 0xff6496c8, kRock = 0xff325a96, kDark = 0xff0a1e32;

    static formats::R16File grey() {
        formats::R16Frame frame;
        frame.type = 1;
        frame.width = frame.height = 32;
        frame.bits = 16;
        frame.pixels.assign(32 * 32 * 2, 0x42);
        formats::R16File file;
        file.frames.assign(Tiles, frame);
        return file;
    }
    render::Colour& pixel(Tile tile, int x, int y) {
        return atlas.pixels[static_cast<std::size_t>(1024 * tile + 32 * y + x)];
    }
    void fill(Tile tile, int from, int to, render::Colour colour) {
        for (int y = 0; y < 32; ++y)
            for (int x = from; x < to; ++x) pixel(tile, x, y) = colour;
    }
};

} // namespace vyr::test
