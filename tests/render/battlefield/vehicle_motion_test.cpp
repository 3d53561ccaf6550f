#include "render/battlefield/battle_scene.h"
#include "render/battlefield/motion.h"

#include <gtest/gtest.h>

#include <cmath>

using namespace vyr;
using namespace testworld;

TEST(VehicleMotion, ShotsThrowTheBodyBackAndItComesToRest) {
    Game game;
    const int tank = game.unit(0, Tank, 10, 10), soldier = game.unit(0, Infantry, 12, 10);
    render::VehicleMotion motion(data().templates);
    const auto run = [&](int frames) {
        for (int i = 0; i < frames; ++i) motion.update(game.world, 1.0f / 60, nullptr, false);
    };
    run(10);
    ASSERT_TRUE(motion.pose(0, tank));
    EXPECT_FALSE(motion.pose(0, soldier));
    EXPECT_FALSE(motion.pose(0, 5000));
    EXPECT_EQ(motion.pose(0, tank)->turretKick, 0);

    game.world.ticks = 1;
    ShotEvent shot;
    shot.tick = 1;
    shot.sourceSlot = tank;
    shot.fromX = 336;
    shot.fromY = shot.toY = 336;
    shot.toX = 500;
    game.world.shots.push_back(shot);
    run(2);
    const render::VehicleMotion::Pose hit = *motion.pose(0, tank);
    EXPECT_FLOAT_EQ(hit.kickX, 1);
    EXPECT_GT(hit.turretKick, hit.bodyKick);
    EXPECT_GT(hit.bodyKick, 0);
    run(240);
    EXPECT_NEAR(motion.pose(0, tank)->turretKick, 0, 0.01f);
    EXPECT_NEAR(motion.pose(0, tank)->pitch, 0, 0.001f);
}

TEST(MuzzleTips, LieAtTheEndOfTheBarrel) {
    const test::BattleArt& art = test::battleArt();
    const render::MuzzleTips tips(art.sprites, art.rules.templates);
    Unit unit;
    unit.type = Tank;
    float x = 0, y = 0, z = 0;
    ASSERT_TRUE(tips.tip(unit, 8, x, y, z)); // to the right
    EXPECT_NEAR(x, 14, 1);
    EXPECT_NEAR(y - z, 0, 1);
    ASSERT_TRUE(tips.tip(unit, 0, x, y, z)); // up, foreshortened
    EXPECT_NEAR(x, 0, 1);
    EXPECT_NEAR(y - z, -14 * 0.8f, 1.5f);
    ASSERT_TRUE(tips.tip(unit, 8.4f, x, y, z)); // between two pictures the tip turns on
    EXPECT_GT(y - z, 0.5f);
}
