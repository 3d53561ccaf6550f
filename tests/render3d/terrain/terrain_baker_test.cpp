#include "render3d/terrain/terrain_baker.h"

#include <gtest/gtest.h>

using vyr::render3d::TerrainBaker;

TEST(TerrainBaker, PaintsLargeMapsLessFinely) {
    for (const auto& [chunks, pixels] : {std::pair{4, 128}, {16, 96}, {64, 48}, {256, 32}, {0, 128}})
        EXPECT_EQ(TerrainBaker::pixelsPerCell(chunks), pixels) << chunks;
}

TEST(TerrainBaker, PaintsNearViewsAgain) {
    const struct {
        float zoom;
        int pixels, level;
    } kCases[] = {{3.3f, 96, -1}, {3.4f, 96, 2}, {2, 48, 0}, {4, 48, 2}, {10, 48, 4}, {1, 128, -1}};
    for (const auto& each : kCases)
        EXPECT_EQ(TerrainBaker::detailLevel(each.zoom, each.pixels), each.level) << each.zoom;
}
