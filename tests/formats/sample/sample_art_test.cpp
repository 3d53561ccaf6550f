// The sample game's pictures as the game reads them.
#include "formats/data/r16_file.h"
#include "sampledata/sprite_archive.h"
#include "sampledata/terrain.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <string>

namespace vyr::formats {
namespace {

const std::string kData = std::string(CORVANE_SAMPLE_DIR) + "/data/";

// Adds up the three five-bit channels of a little-endian 16-bit pixel, which gives 0 for black and
// 93 for white. The offset counts two bytes a pixel, so it suits only frames stored that way, and
// x and y must lie inside the tile.
int brightness(const R16Frame& tile, int x, int y) {
    const auto at = static_cast<std::size_t>(2 * (y * tile.width + x));
    const int colour = tile.pixels[at] | tile.pixels[at + 1] << 8;
    return (colour >> 10 & 31) + (colour >> 5 & 31) + (colour & 31);
}

// Across the borders of cells the picture changes no more than it does inside them.
TEST(SampleArt, GroundJoinsWithoutSeams) {
    for (const char* set : {"BLOXBASE.R16", "BLOXTREE.R16", "BLOXWAST.R16"}) {
        const R16File tiles = loadR16(kData + set);
        constexpr int kSide = 64;
        sampledata::Terrain land(kSide, kSide, 3);
        land.shape([](double x, double y) { return 3.4 * sampledata::noise(x * 0.15, y * 0.15, 8); });
        const std::vector<std::uint8_t> map = land.mapFile();
        const auto tile = [&](int x, int y) -> const R16Frame& {
            // The map has four bytes in front and then four for each cell, row by row; the first
            // two of a cell are its frame number, low byte first.
            const auto at = static_cast<std::size_t>(4 + 4 * (y * kSide + x));
            return tiles.frames[static_cast<std::size_t>(map[at] | map[at + 1] << 8)];
        };
        double inside = 0, across = 0;
        // The last row and column are left out as starting cells because they have no neighbour
        // below or to the right.
        for (int y = 0; y + 1 < kSide; ++y) {
            for (int x = 0; x + 1 < kSide; ++x) {
                for (int i = 0; i < 32; ++i) {
                    // Columns and rows 7|8 and 23|24 lie well away from the borders of a 32-pixel
                    // tile. That makes four differences for each i; the two across the borders are
                    // doubled below to match, so the plain sums can be compared.
                    for (const int column : {7, 23})
                        inside += std::abs(brightness(tile(x, y), column, i) -
                                           brightness(tile(x, y), column + 1, i)) +
                                  std::abs(brightness(tile(x, y), i, column) -
                                           brightness(tile(x, y), i, column + 1));
                    across +=
                        2 * (std::abs(brightness(tile(x, y), 31, i) - brightness(tile(x + 1, y), 0, i)) +
                             std::abs(brightness(tile(x, y), i, 31) - brightness(tile(x, y + 1), i, 0)));
                }
            }
        }
        // Borders may differ by up to a tenth more than the inside. Ground of a single flat colour
        // fails too, as zero is not less than zero.
        EXPECT_LT(across, 1.1 * inside) << set;
    }
}

// Whatever a side owns shows its colour, whichever way it looks.
TEST(SampleArt, SidesCanBeToldApart) {
    const R16File sprites = loadR16(kData + "DATA.R16");
    // The requested sprites follow the fixed frames in the order of the requests, so number has to
    // advance for every frame, including those skipped below.
    std::size_t number = sampledata::fixedFrames().size();
    for (const sampledata::ArtRequest& request : sampledata::spriteRequests()) {
        const bool unit = request.kind == sampledata::ArtKind::Unit,
                   building = request.kind == sampledata::ArtKind::Building && request.key != "CONCRETE" &&
                              !request.key.ends_with("GUN_TURRET"); // their guns show it
        // Infantry is checked only in its first 22 frames for each facing, other units in all
        // their frames.
        const int steps =
            request.facings == sampledata::kInfantryFacings ? 22 * request.facings : request.frames;
        for (int i = 0; i < request.frames; ++i, ++number) {
            ASSERT_LT(number, sprites.frames.size());
            // Leaves out whatever is neither unit nor building, infantry frames past steps, and
            // the first frame of each building.
            if ((!unit || i >= steps) && (!building || i == 0)) continue;
            const std::vector<std::uint8_t>& pixels = sprites.frames[number].pixels;
            // Palette indices from 240 up count as the side's colours; 0 and 1 do not count as
            // part of the picture.
            const auto own = std::ranges::count_if(pixels, [](std::uint8_t pixel) { return pixel >= 240; });
            const auto all = std::ranges::count_if(pixels, [](std::uint8_t pixel) { return pixel > 1; });
            const int share = request.key == "SABOTEUR" ? 0 : unit ? 12 : 3; // he wears no colours
            // The share is a percentage, multiplied out to avoid rounding: a unit of 500 pixels
            // needs 60 in its side's colours. An empty picture would pass here with 0 >= 0, which
            // is why the next check asks for more than eight pixels.
            EXPECT_GE(100 * own, share * all) << request.key << " " << i;
            EXPECT_GT(all, 8) << request.key << " " << i;
        }
    }
}

} // namespace
} // namespace vyr::formats
