/*
 * Follows the particles of CinematicFx through their life: add fills, thins and recycles the pool,
 * update ages and moves what is in it, and buildInstances puts it in order for drawing. Tests of
 * the pool alone use a bare CinematicFx, the others a fixture with a world, effects and terrain
 * around it. In the fixture, tick advances the game's clock before a frame and step does not,
 * because update tells a running game from a halted one by the world's ticks. Events written into
 * effects.events take the place of a battle.
 */
#include "game/support/flat_world.h"
#include "render/effects/plain_tiles.h"
#include "render3d/effects/cinematic_fx.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace vyr::render3d {
namespace {

using Fx = CinematicFx;
using Event = Fx::Effects::FxEvent;

bool nowhere(float, float) {
    return false;
}

TEST(Particles, FollowOneGenerator) {
    Fx fx;
    // The generator starts from a fixed state, so a fresh Fx repeats these numbers.
    for (const float expected : {0.143406f, 0.603343f, 0.881648f}) EXPECT_NEAR(fx.rnd(), expected, 1e-6f);
}

TEST(Particles, AFullPoolReplacesWhatEndsSoonest) {
    Fx fx;
    fx.exempt = true;
    // The load stays 1 up to 3850 particles, 55 % of the 7000 in a full pool, and then falls in a
    // line towards 0 at 7000, but not below 0.1. 5425 is halfway and gives 0.5; 6700 would give
    // 0.095 and is held at 0.1.
    struct {
        std::size_t held;
        float load;
    } const cases[] = {{0, 1}, {3850, 1}, {5425, 0.5f}, {6700, 0.1f}, {7000, 0.1f}};
    Fx::Part part;
    // The cases rise in held, so one pool can be filled further from case to case.
    for (const auto& [held, load] : cases) {
        while (fx.parts.size() < held) fx.add(part);
        EXPECT_NEAR(fx.load(), load, 0.001f) << held;
    }
    // With equal lives, the older particle has the least time left and gives up its place. Ids go
    // on counting through this: 7000 particles came before, numbered from 0.
    fx.parts[700].age = 0.5f;
    const Fx::Part* newest = fx.add(part);
    EXPECT_EQ(newest, &fx.parts[700]);
    EXPECT_EQ(newest->id, 7000u);
    EXPECT_EQ(fx.parts.size(), 7000u);
}

TEST(Particles, ABusyBattleThinsSmokeButNotFire) {
    // Only the first case is thinned. The second differs from it by its glow, the third by being
    // exempt, and either is enough to keep every particle.
    struct {
        int level;
        float emit;
        bool exempt;
        float kept, cutoff, opacity;
    } const cases[] = {{Fx::Effects::Clean, 0, false, 0.615f, 1, 0.72f},
                       {Fx::Effects::Clean, 3, false, 1, 1, 1},
                       {Fx::Effects::Clean, 0, true, 1, 0, 1},
                       {Fx::Effects::Balanced, 0, false, 1, 3, 1},
                       {Fx::Effects::Cinematic, 0, false, 1, 0, 1}};
    for (const auto& [level, emit, exempt, kept, cutoff, opacity] : cases) {
        Fx fx;
        fx.intensity = level;
        fx.exempt = exempt;
        for (int i = 0; i < 2000; ++i) {
            Fx::Part part;
            part.life = 5;
            part.emit.x = emit;
            fx.add(part);
        }
        // Chance decides which particles stay, about 1230 of 2000 in the first case; the tolerance
        // is 60 of them.
        EXPECT_NEAR(static_cast<float>(fx.parts.size()) / 2000, kept, 0.03f) << level;
        EXPECT_FLOAT_EQ(fx.parts.front().cutoff, cutoff) << level;
        EXPECT_FLOAT_EQ(fx.parts.front().opacity, opacity) << level;
    }
}

TEST(Particles, AScorchGrowsInsteadOfLyingTwice) {
    Fx fx;
    const Terrain flat;
    fx.scorchMark(flat, 100, 100, 40, 1, true, -1);
    // Ten pixels from the first mark this one is merged into it. It asks for 60, but 40 * 1.25 =
    // 50 is the limit.
    fx.scorchMark(flat, 110, 100, 60, 1, true, -1);
    ASSERT_EQ(fx.parts.size(), 1u);
    EXPECT_FLOAT_EQ(fx.parts[0].size1, 50); // by a quarter at most
    // Forty pixels away, it gets a particle of its own.
    fx.scorchMark(flat, 140, 100, 60, 1, true, -1);
    EXPECT_EQ(fx.parts.size(), 2u);
}

struct ParticleUpdate : testing::Test {
    void step(float seconds) { fx.update(effects, game.world, terrain, seconds, nowhere); }
    void tick(float seconds) {
        ++game.world.ticks;
        step(seconds);
    }

    test::TestScreen screen{64, 64};
    testworld::Game game{64, 64};
    render::Effects effects{screen.renderer, testworld::data().templates};
    Terrain terrain;
    Fx fx;
};

TEST_F(ParticleUpdate, StandsStillWithTheGame) {
    fx.exempt = true;
    fx.add({.life = 100});
    tick(0.35f);
    // A single frame counts for 0.1 s at most, however long it took.
    EXPECT_FLOAT_EQ(fx.parts[0].age, 0.1f);
    // These steps last 0.5 s, but only the first 0.2 s without a tick are counted, which takes the
    // age from 0.1 to 0.3.
    for (int i = 0; i < 10; ++i) step(0.05f); // a slow machine waits for its ticks, a paused game stands
    EXPECT_NEAR(fx.parts[0].age, 0.3f, 0.001f);
    EXPECT_EQ(fx.frameDt, 0);
    // The time spent standing is not made up: the age goes on from 0.3 by this frame alone.
    tick(0.05f);
    EXPECT_NEAR(fx.parts[0].age, 0.35f, 0.001f);
}

TEST_F(ParticleUpdate, DebrisBouncesOnce) {
    fx.add({.pos = {100, 1.5f, 100},
            .vel = {40, -25, 0},
            .life = 100,
            .trailStep = 0,
            .mode = Fx::Mode::Debris});
    // The bounce turns 25 down into 7 up, a factor of 0.28, and keeps 0.35 of the speed along the
    // ground, 14 of 40.
    tick(0.05f);
    EXPECT_FLOAT_EQ(fx.parts[0].vel.y, 7);
    EXPECT_FLOAT_EQ(fx.parts[0].vel.x, 14);
    // The second landing is harder, yet it brings the piece to rest.
    fx.parts[0].vel.y = -40;
    tick(0.1f);
    EXPECT_EQ(fx.parts[0].vel, Vec3{});
}

TEST_F(ParticleUpdate, RocketsLeaveEvenTrails) {
    effects.events = {{.kind = Event::Kind::Projectile,
                       .x = 100,
                       .y = 100,
                       .height = 10,
                       .weaponClass = render::WeaponClass::Rocket,
                       .id = 7}};
    const auto fly = [&](float x) {
        effects.events[0].x = x;
        fx.parts.clear();
        tick(0.05f);
        return std::ranges::count(fx.parts, Fx::Mode::Puff, &Fx::Part::mode);
    };
    // The first sight of this id only sets where the trail begins.
    EXPECT_EQ(fly(100), 0);
    // One puff every 4 px: 50 px give 12 and leave 2, which the next 2 px complete.
    EXPECT_EQ(fly(150), 12);
    EXPECT_EQ(fly(152), 1); // two pixels were left
    // 68 px within a frame of 0.05 s count as a jump, not as flight.
    EXPECT_EQ(fly(220), 0); // it cannot have flown that far
}

TEST_F(ParticleUpdate, AFallenBuildingBurnsAndExplodesOn) {
    effects.events = {{.kind = Event::Kind::Wreck, .x = 320, .y = 320, .size = 1}};
    tick(0.01f);
    // Otherwise the next tick would report the same wreck again.
    effects.events.clear();
    ASSERT_EQ(fx.burners.size(), 1u);
    EXPECT_FLOAT_EQ(fx.burners[0].strength, 2.2f);
    EXPECT_EQ(fx.delayedBlasts.size(), 6u);
    // 0.1 s is the longest frame that counts in full, so this is 2 s, enough for all six blasts to
    // go off.
    for (int i = 0; i < 20; ++i) tick(0.1f);
    EXPECT_TRUE(fx.delayedBlasts.empty());
    EXPECT_GT(fx.parts.size(), 5u); // smoke
}

TEST_F(ParticleUpdate, InstancesComeInOrderAndFadeOverUnits) {
    fx.exempt = true;
    fx.intensity = Fx::Effects::Clean;
    fx.add({.pos = {100, 20, 300}, .age = 0.3f, .dust = 1});               // near
    fx.add({.pos = {100, 20, 100}, .age = 0.3f});                          // far
    fx.add({.pos = {100, 20, 100}, .age = -1});                            // not yet born
    fx.add({.pos = {100, 0, 100}, .age = 0.3f, .mode = Fx::Mode::Scorch}); // first of all
    fx.add({.pos = {100, 20, 100}, .age = 0.3f, .mode = Fx::Mode::Spark}); // before the smoke
    Fx::Frame frame;
    // The camera looks along -z from 600, so the smoke at z 100 is farther away than that at 300
    // and must be drawn before it for blending.
    frame.eye = {100, 100, 600};
    frame.right = {1, 0, 0};
    frame.up = {0, 1, 0};
    frame.forward = {0, 0, -1};
    frame.sunDir = {0, 1, 0};
    fx.buildInstances(frame, effects, terrain, nowhere);
    std::vector<int> kinds;
    for (const Fx::Inst& inst : fx.instances) kinds.push_back(static_cast<int>(inst.emit[3]));
    EXPECT_EQ(kinds, (std::vector{4, 6, 1, 0, 0}));
    EXPECT_EQ(fx.sceneCount, 3u);
    EXPECT_FLOAT_EQ(fx.instances[3].posSize[2], 100);

    // Set by hand, since no update runs here to measure the frame.
    fx.frameDt = 0.1f;
    // Seen from the eye, the pin lies 10 px behind the smoke at z 100, which therefore has to thin
    // out. The 50 frames of 0.1 s give hide time to settle at 0.88.
    fx.pins = {{{100, 20, 90}, 18, true}};
    for (int i = 0; i < 50; ++i) fx.seeThrough(frame);
    EXPECT_NEAR(fx.parts[1].hide, 0.88f, 0.001f);
    fx.pins.clear();
    // Smoke comes back quickly: one frame takes hide from 0.88 to below 0.5.
    fx.seeThrough(frame);
    EXPECT_LT(fx.parts[1].hide, 0.5f);
}

} // namespace
} // namespace vyr::render3d
