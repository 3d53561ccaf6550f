/*
 * Checks the short-lived things a world reports for eye and ear: sounds, shots, particles and the
 * shaking ground. They are added directly, then ticks or updates run to show how long each one
 * lasts and what takes its place.
 */
#include "game/support/flat_world.h"

#include <gtest/gtest.h>

using namespace testworld;

TEST(Events, AdvisorLinesGoOnlyToSidesThatArePlayed) {
    Game game(8, 8, 1);
    game.world.vessen(3, "UNITLOST", true, 300, 1);
    EXPECT_TRUE(game.world.sounds.empty());
    game.world.mpRules = 1;
    // 0x08 is bit 3, so side 3 now counts as played.
    game.world.humanMask = 0x08;
    game.world.vessen(3, "UNITLOST", true, 300, 1);
    ASSERT_EQ(game.world.sounds.size(), 1u);
    EXPECT_EQ(game.world.sounds[0].side, 3);
    EXPECT_EQ(game.world.sounds[0].advisor, 1);
    EXPECT_EQ(game.world.sounds[0].cellX, -1);
}

TEST(Events, SpeechBetweenTicksIsHeardWithTheNext) {
    Game game;
    game.world.uiVessen(0, "PORTORDER", false);
    game.world.playSound(5, 1, 1);
    game.world.tick();
    ASSERT_GE(game.world.sounds.size(), 1u);
    EXPECT_STREQ(game.world.sounds[0].name, "PORTORDER");
    game.world.tick();
    EXPECT_TRUE(game.world.sounds.empty());
}

TEST(Events, ShotsStayVisibleForAWhile) {
    Game game;
    game.world.ticks = 99;
    // The shot begins at tick 100 + 10 = 110, is still kept at 126 and is gone at 127.
    game.world.shots.push_back({.tick = 100, .delay = 10});
    game.run(27); // tick 126
    EXPECT_EQ(game.world.shots.size(), 1u);
    game.run(1);
    EXPECT_TRUE(game.world.shots.empty());
}

TEST(Events, ParticlesLiveMoveAndMakeRoom) {
    Game game;
    for (int i = 0; i < kParticles; ++i) game.world.addParticle(0, 0, 1, 0, i == 7 ? 1 : 5, 9, 3, 4);
    // The pool is full, so this one is dropped. Number 7 lives for one tick, and the next particle
    // added after that takes its place.
    game.world.addParticle(50, 0, 0, 0, 9, 9, 0, 0);
    EXPECT_EQ(game.world.particleCount, kParticles);
    game.run(2);
    EXPECT_EQ(game.world.particleCount, kParticles - 1);
    EXPECT_EQ(game.world.particles[0].x, 2.0f);
    game.world.addParticle(50, 0, 0, 0, 9, 9, 0, 0);
    EXPECT_EQ(game.world.particles[7].x, 50.0f);
}

TEST(Events, TheGroundShakesAndComesToRest) {
    Game game;
    game.world.shakeTicks = 10;
    const vyr::game::u32 seed = game.world.seed;
    for (int i = 0; i < 9; ++i) {
        game.world.updateScreenShake();
        EXPECT_LE(std::abs(game.world.shakeOffset), 2);
    }
    const vyr::game::u32 shaken = game.world.seed;
    EXPECT_NE(shaken, seed);
    // The tenth update ends the shaking without a draw; one draw more or less would shift the
    // random numbers of everything that follows.
    game.world.updateScreenShake();
    EXPECT_EQ(game.world.shakeOffset, 0);
    EXPECT_EQ(game.world.seed, shaken);
}
