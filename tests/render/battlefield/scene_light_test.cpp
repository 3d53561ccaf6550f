#include "render/battlefield/scene_light.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstdlib>

using namespace vyr::render;

// Every peer of a game sees the same hour at the same tick.
TEST(SceneLight, TheCycleFollowsTheTick) {
    setenv("VYR_CYCLE_SECONDS", "600", 1); // read once, here
    ASSERT_EQ(cycleLength(), 600);
    const auto at = [](int phase, std::uint32_t tick) {
        return sceneLight(TimeOfDay::Cycle, LightingStyle::Modern, syncedCycleSeconds(phase, tick, 0), false);
    };
    const SceneLight evening = at(1, 6600);
    EXPECT_TRUE(evening.shadowSunOverride);
    EXPECT_FLOAT_EQ(evening.shadowAzimuth, 12);
    EXPECT_NEAR(evening.shadowFade, 0.3055f, 0.0001f);
    EXPECT_FLOAT_EQ(at(3, 0).night, 1);
    EXPECT_FLOAT_EQ(at(1, 0).night, at(1, 12000).night); // a whole cycle later
}

TEST(SceneLight, PaintedShadowsBendOnlyUnderAnotherSun) {
    EXPECT_FALSE(spriteShadowWarp(sceneLight(TimeOfDay::Day, LightingStyle::Modern, 0, false), 135).on);
    EXPECT_FALSE(spriteShadowWarp(sceneLight(TimeOfDay::Dusk, LightingStyle::Classic, 0, false), 135).on);
    const ShadowWarp dusk =
        spriteShadowWarp(sceneLight(TimeOfDay::Dusk, LightingStyle::Modern, 0, false), 135);
    EXPECT_TRUE(dusk.on);
    EXPECT_GT(dusk.length, 1.5f); // a low sun throws long shadows
    EXPECT_NEAR(std::hypot(dusk.sunDir[0], dusk.sunDir[1]), 1, 0.001f);
    EXPECT_GT(dusk.sunDir[1], dusk.artDir[1]); // and they fall further down
}
