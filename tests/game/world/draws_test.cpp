// Every peer draws the same random numbers for the same purpose. From seed 1 the generator gives 41, 18467,
// 6334, 26500, 19169; what comes of them here was worked out by hand.
#include "game/support/flat_world.h"

#include <gtest/gtest.h>

using namespace testworld;

TEST(Draws, PlaceACrate) {
    Game game;
    game.world.spawnRandomCrate();
    const Crate& crate = game.world.crates[0];
    EXPECT_EQ(crate.x, 41);
    EXPECT_EQ(crate.y, 18467 % 64);
    EXPECT_EQ(crate.type, CrateType::Money) << "6334 % 100 is below 50";
    EXPECT_EQ(crate.timer, 5000);
    EXPECT_EQ(game.world.draw(), 26500);
}

TEST(Draws, ScatterTheResourceOfABloom) {
    Game game;
    game.ground(kSandGround);
    game.world.spiceMound(20, 20, 1);
    // Two shots of five draws each; with radius 1 all aim at the cell itself.
    const Side& first = game.world.sides[1];
    const Bullet& shot = first.bullets[first.first(SlotKind::Bullet)];
    EXPECT_EQ(shot.delay, 18467 & 15);
    EXPECT_EQ(shot.targetX, 20 * 32 + (19169 & 31));
    EXPECT_EQ(shot.targetY, 20 * 32 + (26500 & 31));
    EXPECT_NE(game.world.sides[2].first(SlotKind::Bullet), -1);
    u32 seed = 1;
    for (int i = 0; i < 10; ++i) seed = seed * 214013 + 2531011;
    EXPECT_EQ(game.world.seed, seed);
}

TEST(Draws, SetThePricesOfTheMarket) {
    Game game;
    Side& side = game.world.sides[0];
    side.starportEnabled = 1;
    side.starportOffer[2] = Tank;
    game.world.updateStarport(side);
    EXPECT_EQ(side.starportPrice[Tank], 300 - 75 + 41);
    EXPECT_EQ(side.starportStock[Tank], 0) << "18467 & 0x64 is above 10";
    EXPECT_EQ(side.starportPriceTimer, 1500 / 8);
    EXPECT_EQ(game.world.draw(), 6334);
}

TEST(Draws, BareTheSandUnderTheLastHarvest) {
    Game game;
    Cell& cell = *game.world.cellAt(5, 5);
    cell.flags |= 1u << cell::SpiceShift;
    game.world.harvestCell(cell);
    EXPECT_EQ(cell.tile, 49) << "41 & 7 is 1";
    EXPECT_FALSE(cell.flags & cell::Spice);
}
