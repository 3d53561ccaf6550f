#include "game/saves/world_state.h"
#include "game/support/flat_world.h"
#include "render/battlefield/motion.h"

#include <gtest/gtest.h>

#include <cmath>

using namespace vyr;
using namespace testworld;
using render::DrawnGuard;
using render::MotionGuard;
using render::MotionInterpolator;
using render::SmoothDrive;

namespace {

// Two sides that march into each other.
void startBattle(Game& game) {
    game.world.alliance[0][1] = game.world.alliance[1][0] = 1;
    for (int i = 0; i < 12; ++i) {
        static constexpr int kArmy[] = {Tank, Infantry, Launcher};
        const int a = game.unit(0, kArmy[i % 3], 8 + i, 10), b = game.unit(1, kArmy[i % 3], 8 + i, 40);
        game.world.orderMove(0, a, 30 - i, 38);
        game.world.orderMove(1, b, 10 + i, 12);
    }
}

} // namespace

TEST(Motion, LeavesTheSimulationAsItWas) {
    Game plain, smooth;
    startBattle(plain);
    startBattle(smooth);
    MotionInterpolator motion;
    SmoothDrive drive;
    int moved = 0;
    for (int tick = 0; tick < 600; ++tick) {
        plain.world.tick();
        motion.beforeTick(smooth.world);
        smooth.world.tick();
        for (const float alpha : {0.25f, 0.5f, 0.9f}) {
            drive.beginFrame(smooth.world.ticks + alpha, alpha, 1.0f / 180);
            const MotionGuard guard(motion, smooth.world, alpha, 1.0f / 180, &drive);
            for (const Unit& unit : liveUnits(smooth.world.sides[0]))
                moved += unit.x != plain.world.sides[0].units[unit.slot].x;
        }
        {
            const DrawnGuard outer(motion, smooth.world);
            const DrawnGuard inner(motion, smooth.world);
        }
        ASSERT_EQ(worldSyncHash(plain.world), worldSyncHash(smooth.world)) << "tick " << tick;
    }
    EXPECT_GT(moved, 1000);
}

TEST(Motion, DrawsBulletsHalfWayBetweenTwoTicks) {
    Game game;
    const int slot = game.world.addBullet(0, Cannon, 0, 0, 100, 100, 600, 100, kNoSlot, -1);
    ASSERT_GE(slot, 0);
    MotionInterpolator motion;
    game.run(3);
    motion.beforeTick(game.world);
    const Bullet& bullet = game.world.sides[0].bullets[slot];
    const i32 before = bullet.x;
    game.run(1);
    const i32 after = bullet.x;
    ASSERT_GT(after, before);
    {
        const MotionGuard guard(motion, game.world, 0.5f, -1, nullptr);
        EXPECT_EQ(bullet.x, before + (after - before) / 2);
    }
    EXPECT_EQ(bullet.x, after);
}

// A vehicle that drives right and then down takes the corner in a curve, and never strays far from its cells.
TEST(Motion, VehiclesTakeCornersInACurve) {
    Game game;
    const int slot = game.unit(0, Tank, 10, 10);
    // Rock that only lets it go round the corner
    game.ground(0);
    for (int i = 10; i <= 20; ++i) {
        game.world.cells[game.world.cellIndex(i, 10)].flags = kRock;
        game.world.cells[game.world.cellIndex(20, i)].flags = kRock;
    }
    game.world.orderMove(0, slot, 20, 20);
    MotionInterpolator motion;
    SmoothDrive drive;
    const Unit& unit = game.at(0, slot);
    float widest = 0, lastX = 0, lastY = 0, largestStep = 0, lastFacing = 0, largestTurn = 0;
    for (int tick = 0; tick < 500; ++tick) {
        motion.beforeTick(game.world);
        game.world.tick();
        for (int part = 0; part < 3; ++part) {
            const float alpha = static_cast<float>(part) / 3;
            const i32 simulatedX = unit.x, simulatedY = unit.y;
            drive.beginFrame(game.world.ticks + alpha, alpha, 1.0f / 60);
            const MotionGuard guard(motion, game.world, alpha, -1, &drive);
            const float x = static_cast<float>(unit.x) / 65536, y = static_cast<float>(unit.y) / 65536;
            const SmoothDrive::Out* out = drive.out(0, slot);
            ASSERT_TRUE(out);
            if (tick > 0) {
                largestStep = std::max(largestStep, std::hypot(x - lastX, y - lastY));
                largestTurn =
                    std::max(largestTurn, std::abs(std::remainder(out->facing - lastFacing, 32.0f)));
            }
            lastX = x;
            lastY = y;
            lastFacing = out->facing;
            const float offX = x - static_cast<float>(simulatedX) / 65536,
                        offY = y - static_cast<float>(simulatedY) / 65536;
            widest = std::max(widest, std::hypot(offX, offY));
        }
    }
    EXPECT_EQ(unit.cellX, 20);
    EXPECT_EQ(unit.cellY, 20);
    EXPECT_GT(widest, 2);         // it left the straight way
    EXPECT_LT(widest, 8 + 2);     // but not by more than 8 pixels, besides the tick's own step
    EXPECT_LT(largestStep, 2.5f); // without a jump
    EXPECT_LT(largestTurn, 3);    // and without snapping round
}

// It turns on the spot, wherever before a corner the order reaches it, and never flips round.
TEST(Motion, AVehicleThatIsCalledBackTurnsRound) {
    for (int calledBack = 25; calledBack < 100; ++calledBack) {
        Game game;
        const int slot = game.unit(0, Tank, 10, 10);
        game.world.orderMove(0, slot, 16, 12);
        MotionInterpolator motion;
        SmoothDrive drive;
        float largestTurn = 0, lastFacing = 0;
        for (int tick = 0; tick < calledBack + 50; ++tick) {
            if (tick == calledBack) game.world.orderMove(0, slot, 10, 10);
            motion.beforeTick(game.world);
            game.world.tick();
            for (const float alpha : {0.0f, 0.5f}) {
                drive.beginFrame(game.world.ticks + alpha, alpha, 1.0f / 40);
                const MotionGuard guard(motion, game.world, alpha, -1, &drive);
                const float facing = drive.out(0, slot)->facing;
                if (tick > 0)
                    largestTurn = std::max(largestTurn, std::abs(std::remainder(facing - lastFacing, 32.0f)));
                lastFacing = facing;
            }
        }
        EXPECT_LT(largestTurn, 4) << "called back in tick " << calledBack;
    }
}
