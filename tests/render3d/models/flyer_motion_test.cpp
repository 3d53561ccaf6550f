/*
 * Drives FlyerMotion with made-up flight paths in steps of 0.02 s and checks the lean, pitch and
 * bob it gives back. The motion learns speed only from the positions passed to step, while pose
 * takes a time of its own for the hovering sway.
 */
#include "render3d/models/flyer_motion.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

using vyr::render3d::FlyerMotion;

namespace {

// Flies a circle for some seconds.
FlyerMotion circled(float speed, float turnRate, float altitude, bool heavy, float seconds) {
    FlyerMotion motion;
    FlyerMotion::Input at{.altitude = altitude, .heavy = heavy};
    for (float t = 0; t < seconds; t += 0.02f) {
        // Yaw 0 heads towards negative y, and a growing yaw turns towards positive x.
        at.x += 0.02f * speed * std::sin(at.yaw);
        at.y -= 0.02f * speed * std::cos(at.yaw);
        at.yaw += 0.02f * turnRate;
        motion.step(at, 0.02f);
    }
    return motion;
}

} // namespace

TEST(FlyerMotion, LeansIntoItsTurns) {
    struct Case {
        float speed, turnRate, altitude;
        bool heavy;
        float bank;
    };
    // Five times the turn rate gives far less than five times 0.13, and less still for a heavy
    // flyer. At altitude 10 the same turn gives no lean.
    for (const Case& c :
         {Case{80, 1, 60, false, 0.13f}, Case{80, -1, 60, false, -0.13f}, Case{80, 5, 60, true, 0.21f},
          Case{80, 5, 60, false, 0.4f}, Case{80, 0, 60, false, 0}, Case{80, 1, 10, false, 0}})
        EXPECT_NEAR(circled(c.speed, c.turnRate, c.altitude, c.heavy, 3).pose(0).bank, c.bank, 0.005f)
            << c.turnRate << " at " << c.altitude;
}

TEST(FlyerMotion, BrakesNoseUpAndHovers) {
    FlyerMotion motion;
    FlyerMotion::Input at{.altitude = 60};
    float speed = 120, highest = 0;
    for (int i = 0; i < 100; ++i) {
        // From 120 the speed reaches 0 after 30 steps, or 0.6 s.
        speed = std::max(speed - 4, 0.0f);
        at.x += 0.02f * speed;
        motion.step(at, 0.02f);
        highest = std::max(highest, motion.pose(0).pitch);
    }
    EXPECT_GT(highest, 0.03f);
    // Six seconds at rest let the braking die away before the hover is measured.
    for (int i = 0; i < 300; ++i) motion.step(at, 0.02f);
    float up = 0;
    for (int i = 0; i < 100; ++i) {
        const FlyerMotion::Pose pose = motion.pose(0.1 * i);
        up = std::max(up, pose.bob);
        EXPECT_LE(std::abs(pose.bank), 0.046f);
    }
    EXPECT_NEAR(up, 1.3f, 0.05f);
    // Taken as flight, this would be a speed of 5000.
    at.x += 100; // put elsewhere: no speed comes of it
    motion.step(at, 0.02f);
    EXPECT_EQ(motion.pose(0).bank, 0);
}
