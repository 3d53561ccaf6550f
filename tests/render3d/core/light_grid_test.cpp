/*
 * Builds grids of lights and reads them back by hand from the one array of 32-bit words that holds
 * the lights, the table of cells and the lists of light numbers.
 */
#include "render3d/core/light_grid.h"

#include <gtest/gtest.h>

#include <bit>

using namespace vyr::render3d;

namespace {

GridLight lightAt(float x, float z, float radius) {
    GridLight light;
    light.pos = {x, 5, z};
    light.radius = light.binRadius = radius;
    light.binX = x;
    light.binZ = z;
    return light;
}

// The lights listed in the cell of a point, read as the shaders do.
std::vector<std::uint32_t> lightsAt(const LightGrid& grid, float x, float z) {
    const int column = static_cast<int>((x - grid.originX) / grid.cellSize),
              row = static_cast<int>((z - grid.originZ) / grid.cellSize);
    // The starts count groups of four words, hence the factor 4. The low 8 bits of an entry are
    // the number of lights, the rest is where its list begins: 0x502 means two lights from place 5
    // on.
    const std::uint32_t entry =
        grid.data[4 * grid.tableStart + static_cast<std::uint32_t>(row * grid.across + column)];
    const auto first = grid.data.begin() + 4 * grid.indexStart + (entry >> 8);
    return {first, first + (entry & 255)};
}

} // namespace

TEST(LightGrid, ListsEveryLightThatReachesACell) {
    const std::vector lights{lightAt(100, 100, 50), lightAt(400, 300, 90), lightAt(130, 100, 60)};
    LightGrid grid;
    grid.build(lights, 40, 32);
    EXPECT_EQ(lightsAt(grid, 110, 100), (std::vector<std::uint32_t>{0, 2}));
    EXPECT_EQ(lightsAt(grid, 400, 300), std::vector<std::uint32_t>{1});
    EXPECT_TRUE(lightsAt(grid, 250, 200).empty());
    EXPECT_EQ(std::bit_cast<float>(grid.data[12]), 400);
}

TEST(LightGrid, KeepsToItsLimits) {
    LightGrid grid;
    grid.build({}, 40, 32);
    EXPECT_TRUE(grid.data.empty());
    // One light more than the 40 a cell may list, all in one place, so some must be dropped.
    grid.build(std::vector(41, lightAt(50, 50, 10)), 40, 32);
    EXPECT_EQ(grid.maxInCell, 40);
    EXPECT_GT(grid.dropped, 0);
    grid.build(std::vector{lightAt(100, 100, 100), lightAt(9900, 400, 100)}, 40, 32);
    EXPECT_EQ(grid.across, 128);
    // The lights reach from 0 to 10000 along x. With 128 cells across at most, the cells grow from
    // 32 to 10000 / 128 = 78.125.
    EXPECT_FLOAT_EQ(grid.cellSize, 78.125f);
    grid.build(std::vector(2000, lightAt(0, 0, 1e6f)), 255, 32);
    EXPECT_EQ(grid.count, 768);
    EXPECT_LE(grid.data.size() * 4, LightGrid::kMostBytes);
}
