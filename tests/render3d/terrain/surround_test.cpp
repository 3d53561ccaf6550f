/*
 * Checks the land laid around the map: that it joins the map's edge exactly, falls to a flat
 * plain, follows later changes of the ground and can be hit by rays. Each Coast goes through the
 * same chain: world cells, then a guide read from them, then the terrain shaped by that guide,
 * then the land built on the terrain. Later changes take the same way, from the world through the
 * terrain's update to the land's refresh, which is told by a box of vertices where to look.
 */
#include "render3d/terrain/surround.h"

#include "game/support/flat_world.h"
#include "render3d/terrain/coloured_tiles.h"
#include "render3d/terrain/terrain_guide.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <utility>

using namespace testworld;
using vyr::render3d::Surround;
using vyr::render3d::Terrain;
using vyr::render3d::Vec3;

namespace {

// Rock in the north-east, sand elsewhere.
struct Coast {
    Game game;
    Terrain terrain;
    Surround land;

    // The order is fixed, as each step reads the one before. With 16 cells the rock covers columns
    // 8 to 15 and rows 0 to 8, and the map is 16 * 32 = 512 units wide.
    explicit Coast(int size = 16) : game(size, size) {
        using vyr::test::ColouredTiles;
        static const ColouredTiles tiles;
        for (int y = 0; y < size; ++y)
            for (int x = 0; x < size; ++x) {
                Cell& each = *game.world.cellAt(x, y);
                const bool sand = x < size / 2 || y > size / 2;
                each.tile = static_cast<u16>(sand ? ColouredTiles::Sand : ColouredTiles::Rock);
                each.flags = sand ? vyr::test::kPlainSand : vyr::test::kPlainRock;
            }
        vyr::render3d::TerrainGuide guide;
        EXPECT_TRUE(guide.build(game.world, &tiles.atlas, {.reimagined = true}));
        terrain.reimagined = true;
        terrain.build(game.world, {}, true, &guide);
        land.build(terrain);
    }
};

} // namespace

// Every side of every triangle between the map and the plain is shared, so there is no gap and no overlap;
// the sides left over are the map's edge, on the terrain's own vertices, and the band's outer edge.
TEST(Surround, ClosesTheMapInWithoutAGap) {
    const Coast coast;
    const Surround& land = coast.land;
    ASSERT_FALSE(land.empty());
    std::map<std::pair<std::uint32_t, std::uint32_t>, int> sides;
    // The last 24 indices before skirtEnd, eight triangles, are left out. Adding to i instead of
    // subtracting from skirtEnd keeps the unsigned comparison from wrapping. Sorting the two ends
    // lets neighbours that run along a side in opposite directions count the same side.
    for (std::uint32_t i = 0; i + 24 < land.skirtEnd; i += 3)
        for (std::uint32_t k = 0; k < 3; ++k)
            ++sides[std::minmax(land.indices[i + k], land.indices[i + (k + 1) % 3])];
    int inner = 0, outer = 0;
    for (const auto& [side, count] : sides) {
        ASSERT_LE(count, 2);
        if (count == 2) continue;
        for (const std::uint32_t v : {side.first, side.second}) {
            const Vec3 at = land.vertices[v].pos;
            // The distance past the map's edge, the largest of the four sides; zero or less means
            // on the edge or within. At x = -640, z = 100 it is 640.
            const float beyond = std::max({-at.x, -at.z, at.x - 512, at.z - 512});
            if (beyond > 0) {
                ASSERT_EQ(beyond, Surround::kMargin);
                ++outer;
            } else {
                ASSERT_EQ(at.y, coast.terrain.height(at.x, at.z)) << at.x << ' ' << at.z;
                ++inner;
            }
        }
    }
    // Both ends of an open side are counted, hence the 2. Each of the four edges of the map has at
    // least 64 sides, one for every 8 units.
    EXPECT_GE(inner, 2 * 4 * 64); // more where the terrain is fine
    EXPECT_EQ(outer, 2 * 4 * (64 + 160));
}

TEST(Surround, GoesOnFromTheMapAndEndsFlat) {
    const Coast coast;
    const Surround& land = coast.land;
    EXPECT_NEAR(land.height(400, -1), coast.terrain.height(400, 0), 1); // the rock goes on
    EXPECT_EQ(land.rockAt(coast.terrain, 400, -1), 1);
    EXPECT_EQ(land.rockAt(coast.terrain, 40, -1), 0);
    // The land has no height of its own within the map, nor far out on the plain.
    for (const Vec3 at : {Vec3{256, 0, 256}, {-2000, 0, 0}}) EXPECT_EQ(land.height(at.x, at.z), 0);
    EXPECT_EQ(land.height(-640, 100), 0);
    // At 100 units from the edge the land may be at most 42 higher than the edge itself.
    for (float x = -639; x < 0; x += 7) // nothing rises like a wall
        EXPECT_LE(land.height(x, 300), coast.terrain.height(0, 300) - 0.42f * x + 0.01f);
}

TEST(Surround, IsTheSameForTheSameMapAndNeedsRoom) {
    const Coast one, two;
    EXPECT_EQ(one.land.farTexel, two.land.farTexel);
    // Seven cells are too few for any land, and the other calls must cope with the empty result.
    Coast small(7);
    EXPECT_TRUE(small.land.empty());
    Vec3 hit;
    EXPECT_FALSE(small.land.raycast({-100, 100, 0}, {0, -1, 0}, hit));
    EXPECT_FALSE(small.land.refresh(small.terrain, small.terrain.undrawn));
}

TEST(Surround, FollowsAPadAtTheMapsEdge) {
    Coast coast;
    const Terrain::VertexBox whole = coast.terrain.undrawn;
    EXPECT_FALSE(coast.land.refresh(coast.terrain, whole));
    // Emptied so that the box afterwards holds only what the new pad changes. If that box were too
    // small, the second refresh, over the whole map, would still find something to do.
    coast.terrain.undrawn = {};
    coast.game.building(0, Factory, 8, 0); // at the foot of the slope
    ASSERT_TRUE(coast.terrain.updateFoundations(coast.game.world, 10));
    EXPECT_TRUE(coast.land.refresh(coast.terrain, coast.terrain.undrawn));
    EXPECT_FALSE(coast.land.refresh(coast.terrain, whole)) << "some of it was left behind";
    for (const auto& vertex : coast.land.vertices)
        if (vertex.pos.z == 0 && vertex.pos.x >= 0 && vertex.pos.x <= 512) {
            // Compared exactly, because the smallest difference along the shared edge would show
            // as a crack.
            ASSERT_EQ(vertex.pos.y, coast.terrain.height(vertex.pos.x, 0));
        }
}

// The land beyond was joined to the map's outermost triangles, so these stay when others become finer.
TEST(Surround, StaysJoinedToFinerGround) {
    Coast coast;
    Terrain& terrain = coast.terrain;
    terrain.blockFine.front() = 1; // when it was joined
    for (int x = 2; x < 7; ++x)
        for (const int y : {10, 11}) coast.game.world.cellAt(x, y)->flags |= 7u << cell::SpiceShift;
    terrain.refreshSpice(coast.game.world);
    ASSERT_TRUE(terrain.updateFoundations(coast.game.world, 0.02f));
    // Refining is spread over several calls; the limit turns an endless wait into a failure.
    for (int frames = 0; !terrain.refine(); ++frames) ASSERT_LT(frames, 20);
    EXPECT_EQ(terrain.blockFine.front(), 1);
}

TEST(Surround, IsHitByARayWhereItLies) {
    const Coast coast;
    Vec3 hit;
    EXPECT_FALSE(coast.land.raycast({-100, 100, 0}, {1, 0, 0}, hit));
    // The direction has length 1. From 400 up it takes 500 units to fall to height 0, which moves
    // z from -500 to -200, so the rays land north of the map, two of them beyond its western
    // corner.
    for (const float x : {-300.0f, -90.0f, 400.0f}) {
        ASSERT_TRUE(coast.land.raycast({x, 400, -500}, {0, -0.8f, 0.6f}, hit));
        EXPECT_NEAR(hit.y, coast.land.height(hit.x, hit.z), 0.1f) << x;
    }
}
