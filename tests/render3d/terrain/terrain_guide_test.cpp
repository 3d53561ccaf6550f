/*
 * Checks the guide that reads the tiles' pictures and the cells' flags, decides where rock and
 * sand lie, and gives heights and loose stones to the ground. Most tests change some cells of a
 * Coast, build its guide and ask it at single points, in units of 32 to a cell. The later ones
 * hand the guide to a Terrain and compare the ground with one built otherwise. A guide must be
 * built before it is asked or handed on, and again when a cell's tile or flags are to count.
 */
#include "render3d/terrain/terrain_guide.h"

#include "coloured_tiles.h"
#include "game/support/flat_world.h"
#include "render3d/terrain/surround.h"
#include "render3d/terrain/terrain.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

using namespace testworld;
using vyr::render3d::steepened;
using vyr::render3d::Terrain;
using vyr::render3d::TerrainGuide;
using vyr::test::ColouredTiles;
using vyr::test::kPlainRock;
using vyr::test::kPlainSand;

namespace {

// Sand on the left, rock on the right.
struct Coast {
    ColouredTiles tiles;
    Game game;
    TerrainGuide guide;

    // The shore is the first column of rock: 0 makes the whole map rock, and a shore equal to the
    // size makes it all sand.
    explicit Coast(int size = 16, int shore = 8) : game(size, size) {
        for (int y = 0; y < size; ++y)
            for (int x = 0; x < size; ++x) put(x, y, x < shore ? ColouredTiles::Sand : ColouredTiles::Rock);
    }
    // Picture and flags are set together so that they agree. Tiles other than plain sand and rock
    // get no flags, which makes their cells blocked.
    void put(int x, int y, ColouredTiles::Tile tile) {
        Cell& each = *game.world.cellAt(x, y);
        each.tile = static_cast<u16>(tile);
        each.flags = tile == ColouredTiles::Sand ? kPlainSand : tile == ColouredTiles::Rock ? kPlainRock : 0;
    }
    bool build(TerrainGuide::Params params = {}) { return guide.build(game.world, &tiles.atlas, params); }
};

constexpr TerrainGuide::Params kReimagined{.reimagined = true};

} // namespace

TEST(TerrainGuide, TellsRockFromSandInTheTilesPictures) {
    Coast coast;
    coast.put(7, 5, ColouredTiles::Mixed); // its sand touches rock, not sand: only the flood can tell
    coast.put(8, 5, ColouredTiles::Sand);
    ASSERT_TRUE(coast.build());
    EXPECT_EQ(coast.guide.texelsPerCell, 32);
    EXPECT_EQ(coast.guide.texWidth, 512);
    // Cells are stored row by row, so column 7 of row 5 is 5 * 16 + 7 = 87.
    EXPECT_EQ(coast.guide.blockedCells[5 * 16 + 7], 1);
    struct {
        float x, y, rock;
    } const points[]{
        {100, 100, 0},
        {400, 100, 1},
        {7 * 32 + 24, 5 * 32 + 16, 0},
        {7 * 32 + 13, 5 * 32 + 8, 1},
        {7 * 32 + 7, 5 * 32 + 16, 1}, // a pale patch in the rock
    };
    for (const auto& [x, y, rock] : points) EXPECT_EQ(coast.guide.rockAt(x, y), rock) << x << ' ' << y;
    EXPECT_EQ(coast.guide.heightAt(100, 100), 0);
    EXPECT_NEAR(coast.guide.heightAt(400, 250), 0.1333f, 0.01f);
}

TEST(TerrainGuide, ABuildingsYardStaysRock) {
    Coast coast;
    for (const int tile : {611, 613, 618, 633, 638}) {
        // Flags and picture contradict each other on purpose: the flags say rock that cannot be
        // built on, the picture shows sand. The rock has to win.
        Cell& yard = *coast.game.world.cellAt(12, 5);
        yard.flags = kPlainRock & ~vyr::game::cell::Buildable;
        yard.tile = static_cast<u16>(tile); // beyond these tiles: drawn as the first, which is sand
        ASSERT_TRUE(coast.build());
        EXPECT_EQ(coast.guide.rockAt(12 * 32 + 16, 5 * 32 + 16), 1) << tile;
    }
}

TEST(TerrainGuide, NeedsPlainSandOfItsOwnColour) {
    Coast rock(16, 0), alike;
    EXPECT_FALSE(rock.build());
    // With one colour for every tile, rock and sand can no longer be told apart. A failed build
    // leaves the guide inactive, and it then answers with height 0.
    std::ranges::fill(alike.tiles.atlas.pixels, 0xff6496c8);
    EXPECT_FALSE(alike.build());
    EXPECT_FALSE(alike.guide.active);
    EXPECT_EQ(alike.guide.heightAt(400, 100), 0);
    EXPECT_FALSE(alike.guide.build(alike.game.world, nullptr, {}));
}

TEST(TerrainGuide, LaysStonesWhereRockCrumblesIntoSand) {
    Coast coast;
    for (int x = 2; x < 5; ++x) coast.put(x, 4, ColouredTiles::Crumbs);
    ASSERT_TRUE(coast.build());
    // A copy, because the second build fills the guide's own list anew. The same map must give the
    // same stones in the same order.
    const auto stones = coast.guide.stones;
    // The three cells span x from 64 to 160 and z from 128 to 160, and hold at least three stones
    // each on average.
    EXPECT_GE(stones.size(), 9u);
    for (const auto& stone : stones) {
        EXPECT_TRUE(stone.x >= 64 && stone.x < 160 && stone.z >= 128 && stone.z < 160) << stone.x;
        EXPECT_TRUE(stone.size >= 6 && stone.size <= 15) << stone.size;
    }
    ASSERT_TRUE(coast.build());
    EXPECT_TRUE(
        std::ranges::equal(stones, coast.guide.stones, {}, &TerrainGuide::Stone::x, &TerrainGuide::Stone::x));
}

// High rock rises from the sand at every side, however the map is cut into bands, and no steeper than it may.
TEST(TerrainGuide, RaisesWideRockWithoutSteps) {
    Coast coast(48, 4);
    for (int y = 8; y < 20; ++y)
        for (int x = 12; x < 30; ++x) coast.put(x, y, ColouredTiles::Dark);
    ASSERT_TRUE(coast.build(kReimagined));
    float highest = 0;
    for (float y = 1; y < 48 * 32; ++y)
        for (float x = 1000; x < 48 * 32; x += 37) {
            // The slope is measured after steepened, at the scale of 30, since the steepening
            // itself adds to it.
            const auto at = [&](float row) { return 30 * steepened(coast.guide.heightAt(x, row)); };
            highest = std::max(highest, at(y));
            EXPECT_LT(std::abs(at(y) - at(y - 1)), 0.75f) << x << ' ' << y; // bytes are coarse
        }
    // A guide that raised nothing would pass the slope check as well.
    EXPECT_GT(highest, 20);
}

// The 2D view's ground is lit by loose rock alone; all closed rock is as high as its foot.
TEST(TerrainGuide, HasHeightsOfItsOwnForTheFlatView) {
    Coast coast;
    for (int y = 2; y < 6; ++y)
        for (int x = 2; x < 6; ++x) coast.put(x, y, ColouredTiles::Dark);
    ASSERT_TRUE(coast.build({20, 5, 10, 16, true, false}));
    // 16 texels for each of 16 cells make a picture 256 wide.
    EXPECT_EQ(coast.guide.texelsPerCell, 16);
    EXPECT_EQ(coast.guide.bakeHeight.size(), 256u * 256);
    EXPECT_EQ(coast.guide.heightAt(20, 20), 0);
    EXPECT_NEAR(coast.guide.heightAt(420, 250), 0.1333f, 0.005f);
    const float x = 3 * 32 + 16, y = 3 * 32 + 16; // 12 pixels from sand, with 20 to rise from the south
    // About 0.353 here. Once bakeHeight is empty, heightAt answers from the other heights, and the
    // same point is at about 0.653.
    EXPECT_NEAR(coast.guide.heightAt(x, y), 0.6f * 0.3667f + 0.1333f, 0.02f);
    coast.guide.bakeHeight.clear(); // what the ground itself follows
    EXPECT_NEAR(coast.guide.heightAt(x, y), 0.6f * 0.8667f + 0.1333f, 0.03f);
}

TEST(TerrainGuide, ShapesTheSculptedGround) {
    // The resource level of the cells and the height the guide should add for it. Level 1 adds
    // nothing.
    for (const auto& [level, height] : {std::pair{7u, 7.55f}, {2u, 1.77f}, {1u, 0.0f}}) {
        Coast coast(16, 16);
        for (int y = 2; y < 14; ++y)
            for (int x = 0; x < 16; ++x) coast.game.world.cellAt(x, y)->flags |= level << cell::SpiceShift;
        ASSERT_TRUE(coast.build(kReimagined));
        Terrain terrain;
        terrain.reimagined = true;
        terrain.build(coast.game.world, {}, true, nullptr);
        // The same world is built without the guide first, so that the difference holds only the
        // guide's share and not what the terrain raises by itself.
        const float bare = terrain.height(256, 256);
        terrain.build(coast.game.world, {}, true, &coast.guide);
        EXPECT_NEAR(terrain.height(256, 256) - bare, height, 0.02f) << level;
    }
    Coast small(8, 8);
    ASSERT_TRUE(small.build(kReimagined));
    Terrain terrain;
    terrain.reimagined = true;
    terrain.build(small.game.world, {}, true, &small.guide);
    // Exact sizes, so that a change in how the meshes are cut shows up. 12288 indices are 4096
    // triangles, and beyond skirtEnd the land has 215832 - 215064 = 768 more, or 256 triangles.
    EXPECT_EQ(terrain.indices.size(), 12288u);
    vyr::render3d::Surround land;
    land.build(terrain);
    EXPECT_EQ(land.vertices.size(), 36424u);
    EXPECT_EQ(land.skirtEnd, 215064u);
    EXPECT_EQ(land.indexCount, 215832u);
}

// It blooms in two places. The ground follows one after the other, and ends as if it had been built so.
TEST(TerrainGuide, GroundFollowsTheResourceOnePlaceAFrame) {
    Coast coast(32, 16);
    vyr::game::World& world = coast.game.world;
    ASSERT_TRUE(coast.build(kReimagined));
    Terrain terrain, built;
    terrain.reimagined = built.reimagined = true;
    terrain.build(world, {}, true, &coast.guide);
    const std::vector<float> bare = terrain.heights;
    // Both places lie in the sand, far enough apart to be handled separately: each takes one
    // update, and the third update finds nothing left.
    for (const int y : {4, 5, 26, 27})
        for (int x = 2; x < 7; ++x) world.cellAt(x, y)->flags |= 7u << cell::SpiceShift;
    terrain.refreshSpice(world);
    for (const bool changes : {true, true, false})
        EXPECT_EQ(terrain.updateFoundations(world, 0.02f), changes);
    // Moving the ground and refining its triangles are separate steps; the indices match the fresh
    // build only when refine has reported that it is done.
    for (int frames = 0; !terrain.refine(); ++frames) ASSERT_LT(frames, 20);
    EXPECT_FALSE(terrain.refine());

    // Built in one go from the world as it is now, with the same guide. The comparison is exact,
    // so the gradual way must not leave rounding behind.
    built.build(world, {}, true, &coast.guide);
    // Guards against both terrains having ignored the resource.
    EXPECT_NE(terrain.heights, bare);
    EXPECT_EQ(terrain.heights, built.heights);
    EXPECT_EQ(terrain.indices, built.indices);
    for (std::size_t i = 0; i < built.vertices.size(); ++i)
        ASSERT_EQ(terrain.vertices[i].sun, built.vertices[i].sun) << i;
}
