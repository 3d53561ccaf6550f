/*
 * Calls the emitters of the battle effects one by one and counts, by mode, the particles they
 * leave. Each emitter adds to the same list, so tests that go through a table of cases empty it
 * before each case. Some of what shapes a blast is passed as arguments, some is read from fields
 * that have to be set before the call. Positions are checked as well, with x and z along the
 * ground and y as the height.
 */
#include "render3d/effects/cinematic_fx.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <ostream>

using namespace vyr;
using render::WeaponClass;
using render3d::CinematicFx;
using Mode = CinematicFx::Mode;

namespace {

struct Emitters : testing::Test {
    Emitters() { fx.exempt = true; } // nothing is thinned
    int count(Mode mode) const {
        return static_cast<int>(std::ranges::count(fx.parts, mode, &CinematicFx::Part::mode));
    }

    CinematicFx fx;
    // Never built, so the effects find level ground at height 0.
    render3d::Terrain flat;
};

TEST_F(Emitters, ABlastIsMadeOfLayersThatFollowItsSize) {
    struct Case {
        float size;
        bool sand, grounded, primary, onUnit, ofWreck;
        int puffs, sparks, debris, rings, scorches;
    };
    // The sums list the layers of smoke one by one. Sand adds the last number, 3 at size 1 and 6
    // at size 8. A wreck lacks the layer of 3, and a blast in the air those of 13 and 4. The ring
    // needs a large blast on the ground; the scorch needs the ground too, a primary blast and more
    // than size 0.1.
    constexpr Case kCases[] = {
        {0.1f, false, true, true, false, false, 1 + 5 + 6 + 2, 12, 4, 0, 0},
        {1, false, true, true, false, false, 1 + 7 + 8 + 3, 16, 6, 0, 1},
        {1, true, true, true, false, false, 1 + 7 + 8 + 3 + 3, 16, 6, 0, 1},
        {1, false, true, true, false, true, 1 + 7 + 8, 16, 6, 0, 1},
        {1, false, true, true, true, false, 1 + 7 + 8 + 3, 16, 6, 0, 1},
        {8, true, true, true, false, false, 2 + 12 + 13 + 4 + 6, 30, 11, 1, 1},
        {8, true, true, false, false, false, 2 + 12 + 13 + 4 + 6, 30, 11, 1, 0},
        {8, true, false, true, false, false, 2 + 12 + 6, 30, 11, 0, 0},
    };
    for (const Case& c : kCases) {
        // Names the row of the table when a check fails.
        SCOPED_TRACE(&c - kCases);
        fx.parts.clear();
        fx.glows.clear();
        // explosion reads these two from the object, so they are set for each case, or one row
        // would leak into the next.
        fx.onUnit = c.onUnit;
        fx.hulkBlast = c.ofWreck;
        fx.explosion(flat, 500, 500, 0, c.size, c.sand, c.grounded, c.primary);
        EXPECT_EQ(count(Mode::Flash), 1);
        EXPECT_EQ(count(Mode::Puff), c.puffs);
        EXPECT_EQ(count(Mode::Spark), c.sparks);
        EXPECT_EQ(count(Mode::Debris), c.debris);
        EXPECT_EQ(count(Mode::Ring), c.rings);
        EXPECT_EQ(count(Mode::Scorch), c.scorches);
        EXPECT_EQ(fx.glows.size(), 1u);
        for (const CinematicFx::Part& part : fx.parts) {
            EXPECT_LT(std::hypot(part.pos.x - 500, part.pos.z - 500), 130);
            EXPECT_GE(part.pos.y, 0);
            EXPECT_GT(part.life, 0);
        }
    }
}

TEST_F(Emitters, SmokeRisesBesideAVehicleThatWasHit) {
    fx.onUnit = true;
    fx.explosion(flat, 500, 500, 0, 4, false, true, true);
    for (const CinematicFx::Part& part : fx.parts) {
        // A negative age is a delay: a puff of age -0.4 appears 0.4 seconds after the blast. Those
        // with a shorter delay belong to the other layers and are passed over.
        if (part.mode != Mode::Puff || part.age > -0.35f) continue; // the column comes last
        EXPECT_GT(part.pos.x, 500 + 0.3f * CinematicFx::fireballRadius(4));
        EXPECT_FLOAT_EQ(part.pos.y, 18);
    }
}

TEST_F(Emitters, HitsThrowSparksOrEarth) {
    struct Case {
        bool shell, sand, hard;
        int flashes, puffs, sparks, debris, rings, scorches;
    };
    // Hard ground gives flashes and sparks, soft ground puffs and debris; an impact on soft ground
    // that is not sand gives a few sparks too. Only the shell on soft ground leaves a ring and a
    // scorch.
    constexpr Case kCases[] = {
        {false, false, true, 1, 0, 9, 0, 0, 0},
        {false, false, false, 0, 6, 4, 4, 0, 0},
        {false, true, false, 0, 6, 0, 4, 0, 0},
        {true, true, true, 2, 6, 9 + 13, 0, 0, 0},
        {true, true, false, 1, 18 + 9 + 5, 0, 22 + 11, 1, 1},
    };
    for (const Case& c : kCases) {
        SCOPED_TRACE(&c - kCases);
        fx.parts.clear();
        (fx.*(c.shell ? &CinematicFx::artillery : &CinematicFx::impact))(flat, 500, 500, 0, 1, c.sand,
                                                                         c.hard);
        EXPECT_EQ(count(Mode::Flash), c.flashes);
        EXPECT_EQ(count(Mode::Puff), c.puffs);
        EXPECT_EQ(count(Mode::Spark), c.sparks);
        EXPECT_EQ(count(Mode::Debris), c.debris);
        EXPECT_EQ(count(Mode::Ring), c.rings);
        EXPECT_EQ(count(Mode::Scorch), c.scorches);
    }
}

TEST_F(Emitters, FiresThatLieCloseBurnAsOne) {
    fx.addBurner(100, 100, 4, 1, 20);
    // Three quarters burnt down, to show that a new fire close by prolongs the old one.
    fx.burners[0].age = 15;
    fx.addBurner(130, 130, 4, 2, 20);
    ASSERT_EQ(fx.burners.size(), 1u);
    // The stronger of 1 and 2, not their sum. At age 15 a life of 27 leaves 12 more seconds.
    EXPECT_FLOAT_EQ(fx.burners[0].strength, 2);
    EXPECT_FLOAT_EQ(fx.burners[0].life, 27);
    fx.addBurner(140, 140, 4, 1, 20); // 40 away on both axes, so further than 48
    // The distance is 56.6 from 100, 100 but just 14 from 130, 130, so the joined fire has kept
    // its first place.
    EXPECT_EQ(fx.burners.size(), 2u);
    fx.intensity = render::Effects::Cinematic;
    // Fires join at a shorter distance in this setting. 119, 119 is 26.9 from the first fire and
    // stays apart, while 120, 100 is 20 from it and joins, so one is added and not two.
    fx.addBurner(119, 119, 4, 1, 20);
    fx.addBurner(120, 100, 4, 1, 20);
    EXPECT_EQ(fx.burners.size(), 3u);
    // 50 apart is too far to join, so each would be a new one, and the limit has to stop them.
    for (int i = 0; i < 100; ++i) fx.addBurner(1000 + 50 * static_cast<float>(i), 0, 4, 1, 20);
    EXPECT_EQ(fx.burners.size(), CinematicFx::kMostBurners);
}

TEST_F(Emitters, AMuzzleFlashPointsAlongTheBarrel) {
    struct Case {
        WeaponClass kind;
        int smoke;
        float size, way; // of the smoke
    };
    // Way is 1 where the smoke goes forward with the shot and -1 for the rocket, whose smoke goes
    // out behind.
    constexpr Case kCases[] = {{WeaponClass::SmallArms, 0, 13, 0},
                               {WeaponClass::Cannon, 2, 26, 1},
                               {WeaponClass::Rocket, 2, 20, -1},
                               {WeaponClass::Artillery, 3, 34, 1}};
    for (const Case& c : kCases) {
        SCOPED_TRACE(static_cast<int>(c.kind));
        fx.parts.clear();
        fx.muzzle(flat, 100, 100, 8, 0, 3, c.kind);
        // The flash comes first in the list and the smoke after it, which the indices below rely
        // on.
        ASSERT_EQ(static_cast<int>(fx.parts.size()), 1 + c.smoke);
        const CinematicFx::Part& flash = fx.parts[0];
        EXPECT_EQ(flash.dir, (formats::Vec3{0, 0, 1}));
        // The middle of the flash lies ahead of the muzzle by 0.18 of its size: 4.68 for the
        // cannon's 26.
        EXPECT_FLOAT_EQ(flash.pos.z, 100 + 0.18f * c.size);
        EXPECT_FLOAT_EQ(flash.pos.y, 8);
        for (const CinematicFx::Part& part : std::span(fx.parts).subspan(1)) {
            EXPECT_FLOAT_EQ(part.pos.z, 100 + 4 * c.way);
            // Times way, so that one check serves both directions: -12 * -1 is 12 for the rocket.
            EXPECT_GT(part.vel.z * c.way, 11);
        }
    }
    fx.parts.clear();
    fx.muzzle(flat, 100, 100, 8, 0, 1, WeaponClass::Sonic);
    EXPECT_TRUE(fx.parts.empty());
}

TEST_F(Emitters, ATracerEndsAtItsTarget) {
    fx.tracer(flat, 100, 100, 8, 104, 100, 6);
    EXPECT_TRUE(fx.parts.empty()); // too short to be seen
    fx.tracer(flat, 100, 100, 8, 400, 100, 6);
    ASSERT_EQ(fx.parts.size(), 1u);
    const CinematicFx::Part& part = fx.parts[0];
    // Where it is when its life runs out: the speed and the life must together cover just the way
    // to the target.
    const formats::Vec3 end = part.pos + part.vel * part.life;
    EXPECT_NEAR(end.x, 400, 0.01f);
    EXPECT_NEAR(end.y, 8, 0.01f);
    // Streak is a time, so the length drawn is the speed times it: 30 pixels.
    EXPECT_FLOAT_EQ(length(part.vel) * part.streak, 30);
    EXPECT_TRUE(part.stuck);
}

} // namespace
