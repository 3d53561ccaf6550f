/*
 * Checks the ground as a mesh of heights: its shape between sand and rock, ray hits, level pads
 * under buildings, and its rise and fall with the resource. The tests change the world first and
 * then tell the terrain, by refreshSpice for the resource and updateFoundations for buildings,
 * whose results say whether anything changed. Whatever moves is noted in the undrawn box, which
 * the one who draws reads and then empties.
 */
#include "render3d/terrain/terrain.h"

#include "game/support/flat_world.h"

#include <gtest/gtest.h>

#include <cmath>

using namespace testworld;
using vyr::render3d::Terrain;
using vyr::render3d::Vec3;

namespace {

// Sand on the left, rock on the right, with nothing standing on it.
struct Shore {
    Game game{32, 32};
    Terrain terrain;

    // Columns 0 to 13 become sand and the rest stays as the game made it, so the foot of the slope
    // is near x = 14 * 32 = 448. There is no guide here.
    Shore() {
        for (int y = 0; y < 32; ++y)
            for (int x = 0; x < 14; ++x) game.world.cellAt(x, y)->flags = cell::Sand;
        terrain.build(game.world, {}, false, nullptr);
    }
};

} // namespace

TEST(Terrain, RisesFromSandToRock) {
    const Shore shore;
    const Terrain& terrain = shore.terrain;
    // Two steps to a cell and one closing vertex: 32 * 2 + 1, so vertices are 16 units apart.
    EXPECT_EQ(terrain.vertsX, 65);
    EXPECT_EQ(terrain.indices.size(), 6u * 64 * 64);
    EXPECT_NEAR(terrain.height(100, 500), 0, 0.01f);
    EXPECT_NEAR(terrain.height(900, 500), 22, 0.01f);
    // Outside the map, which ends at 1024, the height is 0.
    EXPECT_EQ(terrain.height(-1, 500), 0);
    EXPECT_EQ(terrain.height(2000, 500), 0);
    EXPECT_NEAR(terrain.markFade(900, 500, 22), 1, 0.001f);
}

TEST(Terrain, IsHitByARayWhereItLies) {
    const Shore shore;
    Vec3 hit;
    EXPECT_FALSE(shore.terrain.raycast({500, 100, 500}, {1, 0.1f, 0}, hit));
    // The ray falls one unit for each unit it goes along z. From 300 it meets the rock at 22 after
    // 278 units, at z = 578. The direction need not have length 1.
    ASSERT_TRUE(shore.terrain.raycast({900, 300, 300}, {0, -1, 1}, hit));
    EXPECT_NEAR(hit.y, 22, 0.1f);
    EXPECT_NEAR(hit.z, 300 + 300 - 22, 0.2f);
}

// A building stands on level ground, wherever it is put; when it has gone the ground stays.
TEST(Terrain, IsLevelUnderBuildings) {
    Shore shore;
    Terrain& terrain = shore.terrain;
    const int slot = shore.game.building(0, Factory, 14, 10); // at the foot of the slope
    EXPECT_TRUE(terrain.updateFoundations(shore.game.world, 0.02f));
    const float pad = terrain.foundationAt(14, 10, -1);
    // The points lie just inside the pad of three by two cells, x from 448 to 544 and y from 320
    // to 384.
    for (const float x : {449.0f, 500.0f, 543.0f})
        for (const float y : {321.0f, 383.0f}) EXPECT_NEAR(terrain.height(x, y), pad, 0.01f) << x << ' ' << y;
    EXPECT_FALSE(terrain.updateFoundations(shore.game.world, 0.02f));
    // Nothing steeper than the ground was, plus a little.
    for (float x = 448 - 200; x < 700; x += 16)
        EXPECT_LT(std::abs(terrain.height(x + 16, 350) - terrain.height(x, 350)), 16) << x;

    shore.game.world.destroyBuilding(shore.game.buildingAt(0, slot), false);
    shore.game.run(40);
    terrain.updateFoundations(shore.game.world, 0.02f);
    EXPECT_NEAR(terrain.height(500, 350), pad, 0.01f);
}

// Whoever draws the ground copies what changed, and has all of it.
TEST(Terrain, TellsWhatChanged) {
    Shore shore;
    Terrain& terrain = shore.terrain;
    auto& world = shore.game.world;
    std::vector<vyr::render3d::TerrainVertex> drawn(terrain.vertices.size());
    const auto draw = [&] {
        for (int y = terrain.undrawn.y0; y <= terrain.undrawn.y1; ++y) {
            const auto part = terrain.undrawnPart(y);
            // The part is a view into the terrain's own vertices, so its distance from their start
            // is also the place in the copy.
            std::ranges::copy(part, drawn.begin() + (part.data() - terrain.vertices.data()));
        }
        terrain.undrawn = {};
    };
    // After a build everything is still to be drawn; without this first copy the untouched
    // vertices would differ at the end.
    draw();
    for (const int y : {2, 27}) shore.game.building(0, Factory, 14, y); // far apart: one after the other
    for (int x = 4; x < 8; ++x) world.cellAt(x, 15)->flags |= 7u << cell::SpiceShift;
    terrain.refreshSpice(world);
    // One building is dealt with in each update, and drawing after each one shows that every box
    // is complete in itself.
    for (int frame = 0; frame < 2; ++frame) {
        EXPECT_TRUE(terrain.updateFoundations(world, 0.02f));
        draw();
    }
    EXPECT_FALSE(terrain.updateFoundations(world, 0.02f));
    // An upper bound is enough: it may lie above the highest point but never below it.
    EXPECT_GE(terrain.topHeight, std::ranges::max(terrain.heights));
    for (const int y : {2, 27})
        EXPECT_NEAR(terrain.height(500, 32 * y + 30), terrain.foundationAt(14, y, -1), 0.01f);
    for (std::size_t i = 0; i < drawn.size(); ++i) {
        ASSERT_EQ(drawn[i].pos.y, terrain.vertices[i].pos.y) << i;
        // Light is compared too, so the box must also cover vertices whose height stayed the same
        // while their sun changed.
        ASSERT_EQ(drawn[i].sun, terrain.vertices[i].sun) << i;
    }
}

// A mission that is played again has the ground it had.
TEST(Terrain, BeginsAgainAsItWas) {
    Shore shore;
    auto& world = shore.game.world;
    const std::vector<float> before = shore.terrain.heights;
    // Taken before anything changes. A new world made in the same way must give the same key.
    const std::uint64_t key = vyr::render3d::groundKey(world);
    for (int x = 4; x < 8; ++x) world.cellAt(x, 8)->flags |= 7u << cell::SpiceShift;
    shore.terrain.refreshSpice(world);
    for (const int x : {14, 20}) shore.game.building(0, Factory, x, 10);
    shore.terrain.updateFoundations(world, 0.02f);

    const Shore again;
    EXPECT_EQ(key, vyr::render3d::groundKey(again.game.world));
    shore.terrain.beginAgain(again.game.world);
    for (std::size_t i = 0; i < before.size(); ++i) ASSERT_NEAR(shore.terrain.heights[i], before[i], 0.001f);
}

TEST(Terrain, SinksWhereTheResourceIsTaken) {
    Shore shore;
    for (int x = 4; x < 8; ++x) shore.game.world.cellAt(x, 8)->flags |= 7u << cell::SpiceShift;
    EXPECT_TRUE(shore.terrain.refreshSpice(shore.game.world));
    // A point in the middle of the field, on the line between cells 5 and 6. The ground moves
    // within refreshSpice itself here.
    EXPECT_NEAR(shore.terrain.height(6 * 32, 8 * 32 + 16), 4.2f, 0.1f);
    // Nothing has changed since the last call, so there is nothing to report.
    EXPECT_FALSE(shore.terrain.refreshSpice(shore.game.world));
    for (int x = 4; x < 8; ++x) shore.game.world.cellAt(x, 8)->flags &= ~cell::Spice;
    EXPECT_TRUE(shore.terrain.refreshSpice(shore.game.world));
    EXPECT_NEAR(shore.terrain.height(6 * 32, 8 * 32 + 16), 0, 0.1f);
}
