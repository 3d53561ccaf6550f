/*
 * Calls the update methods of single bullets and explosions directly, one call for each tick, and
 * counts the calls until one returns false, which marks the end of the object.
 */
#include "game/support/flat_world.h"

#include <gtest/gtest.h>

using namespace testworld;

TEST(Bullets, FlyStraightAndArriveOnTheTickAfterTheirLast) {
    Game game;
    // 120 pixels at 12 a tick.
    const int slot = game.world.addBullet(0, Cannon, 3, kNoSlot, 100, 100, 220, 100, kNoSlot, -1);
    ASSERT_GE(slot, 0);
    Bullet& bullet = game.world.sides[0].bullets[slot];
    EXPECT_EQ(bullet.ticksLeft, 10);
    EXPECT_EQ(bullet.frame, 4) << "the fifth of sixteen directions, east";
    EXPECT_EQ(game.world.shots.size(), 1u);
    // The 3 given to addBullet is a delay: three updates leave x at 100, ten more of 12 pixels
    // reach 220, and the fourteenth returns false and leaves an explosion.
    for (int i = 0; i < 3; ++i) EXPECT_TRUE(game.world.updateBullet(bullet));
    EXPECT_EQ(bullet.x, 100 << 16);
    for (int i = 0; i < 10; ++i) EXPECT_TRUE(game.world.updateBullet(bullet));
    EXPECT_EQ(bullet.x, 220 << 16);
    EXPECT_FALSE(game.world.updateBullet(bullet));
    EXPECT_GE(game.world.sides[0].first(SlotKind::Explosion), 0);

    EXPECT_EQ(game.world.addBullet(0, Cannon, 0, kNoSlot, 50, 50, 50, 50, kNoSlot, -1), -1) << "no distance";
    EXPECT_EQ(game.world.addBullet(0, 64, 0, kNoSlot, 50, 50, 90, 50, kNoSlot, -1), -1);
}

TEST(Bullets, HomingOnesTurnAfterTheirTarget) {
    Game game;
    Unit& tank = game.at(1, game.unit(1, Tank, 12, 5));
    const int slot =
        game.world.addBullet(0, Homing, 0, kNoSlot, 176, 176, 400, 176, static_cast<int>(tank.slot), 1);
    // Positions are 16.16 fixed point, so the target jumps 96 pixels down after the shot, and only
    // a bullet that changes course can follow it.
    tank.y += 96 << 16;
    Bullet& bullet = game.world.sides[0].bullets[slot];
    int ticks = 0;
    while (game.world.updateBullet(bullet) && ++ticks < 500) {
    }
    EXPECT_LT(ticks, 100);
    EXPECT_LT(tank.health, 360) << "hit within a few pixels";
}

TEST(Explosions, LastThreeTicksAFrame) {
    Game game;
    const int slot = game.world.addExplosion(0, SmallBlast, 50, 50, 0, 0, 0, 0, 0);
    Explosion& explosion = game.world.sides[0].explosions[slot];
    // Starts at 1 to count the last update, the one that returns false; 21 return true before it.
    int ticks = 1;
    while (game.world.updateExplosion(explosion)) ++ticks;
    EXPECT_EQ(ticks, 1 + 7 * 3);
    EXPECT_EQ(game.world.addExplosion(0, 255, 50, 50, 0, 0, 0, 0, 0), -1);
}
