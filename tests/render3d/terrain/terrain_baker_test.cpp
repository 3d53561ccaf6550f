/*
 * Checks how finely the ground is painted into pictures and that painting a small part again gives
 * the same result as painting everything. The first two tests only ask for numbers: the resolution
 * for a map's size, and the extra level for a close view. The last one runs a baker on a real
 * renderer, and its pictures depend on their order, since each update starts from what was painted
 * before.
 */
#include "render3d/terrain/terrain_baker.h"

#include "game/support/flat_world.h"
#include "render3d/terrain/coloured_tiles.h"
#include "support/pixels.h"

#include <gtest/gtest.h>

#include <cstdlib>

using vyr::render3d::TerrainBaker;

TEST(TerrainBaker, PaintsLargeMapsLessFinely) {
    for (const auto& [chunks, pixels] : {std::pair{4, 128}, {16, 96}, {64, 48}, {256, 32}, {0, 128}})
        EXPECT_EQ(TerrainBaker::pixelsPerCell(chunks), pixels) << chunks;
}

TEST(TerrainBaker, PaintsNearViewsAgain) {
    const struct {
        // At zoom 1 a cell is 32 pixels wide on screen. Zoom 3.3 shows it 105.6 wide, for which 96
        // painted pixels still do, so the answer is -1; 3.4 shows it 108.8 wide and gets level 2.
        float zoom;
        int pixels, level;
    } kCases[] = {{3.3f, 96, -1}, {3.4f, 96, 2}, {2, 48, 0}, {4, 48, 2}, {10, 48, 4}, {1, 128, -1}};
    for (const auto& each : kCases)
        EXPECT_EQ(TerrainBaker::detailLevel(each.zoom, each.pixels), each.level) << each.zoom;
}

// A place that is painted again has the shadows of its surroundings.
TEST(TerrainBaker, SmallChangesLeaveNoBorder) {
    setenv("VYR_BAKE_PPC", "32", 1);
    TerrainBaker::hasTime = true;
    vyr::test::TestScreen screen(512, 512, vyr::test::TestScreen::Gpu);
    const vyr::test::ColouredTiles tiles;
    testworld::Game game{16, 16};
    for (int y = 0; y < 16; ++y)
        for (int x = 0; x < 16; ++x) {
            // A block of 8 by 8 rock cells in the sand, with cliffs on every fifth diagonal to
            // cast shadows. Cell (6, 6), changed below, is no cliff, as 12 % 5 is 2.
            const bool rock = x >= 4 && x < 12 && y >= 4 && y < 12, cliff = rock && (x + y) % 5 == 0;
            vyr::game::Cell& cell = *game.world.cellAt(x, y);
            cell.flags = cliff ? 0 : rock ? vyr::test::kPlainRock : vyr::test::kPlainSand;
            cell.tile = rock ? vyr::test::ColouredTiles::Rock : vyr::test::ColouredTiles::Sand;
        }
    const auto baker = TerrainBaker::create(screen.renderer);
    ASSERT_TRUE(baker);
    const auto picture = [&] {
        EXPECT_TRUE(baker->update(game.world, tiles.atlas));
        EXPECT_TRUE(baker->drawTerrain(screen.renderer, {0, 0, 1}, 512, 512));
        return vyr::test::pixelsOf(screen);
    };
    const auto before = picture();
    game.world.cellAt(6, 6)->flags |= vyr::game::cell::Concrete;
    SDL_Delay(300); // it looks for changes now and then
    const auto after = picture();
    for (const float saturation : {0.0f, 1.0f}) { // another light paints all of it
        // The loop has to end on the saturation the first pictures had, or the two results could
        // not be compared.
        baker->light.saturation = saturation;
        picture();
    }
    const auto wanted = picture();
    EXPECT_NE(after, before);
    int differ = 0;
    // Red, green and blue are compared one by one, as int so that a negative difference does not
    // wrap. Fewer than 50 of 786432 values may be off by more than 6.
    for (std::size_t i = 0; i < after.size(); ++i)
        for (const int shift : {0, 8, 16})
            differ += std::abs(static_cast<int>(after[i] >> shift & 255) -
                               static_cast<int>(wanted[i] >> shift & 255)) > 6;
    EXPECT_LT(differ, 50);
}
