/*
 * Tests that a game goes on the same after saving and loading, and that two copies fed the same
 * orders in a different sequence stay equal. The worlds are handed over as functions, so the
 * helpers can build equal starts for themselves, and scripted players supply the orders. Both
 * helpers answer with a result whose message tells what went wrong.
 */
#include "game/saves/round_trip.h"

#include "game/computer/scripted_players.h"
#include "game/support/flat_world.h"

#include <gtest/gtest.h>

using namespace testworld;

namespace {

std::unique_ptr<World> twoSides() {
    Game game;
    for (int side = 0; side < 2; ++side) {
        game.world.sides[side].credits = 20000;
        game.world.sides[side].techLevel = 9;
        game.building(side, Yard, 10 + side * 30, 10);
        game.building(side, Refinery, 10 + side * 30, 16);
        game.building(side, Factory, 10 + side * 30, 22);
        for (int i = 0; i < 6; ++i) game.unit(side, i % 2 ? Tank : Launcher, 18 + side * 16 + i, 18);
        game.world.alliance[side][1 - side] = 1;
    }
    return std::make_unique<World>(std::move(game.world));
}

} // namespace

TEST(RoundTrip, GoesOnAlikeAfterLoading) {
    const auto play = [](World& world, u32 step) {
        scriptedOrders(world, 0, step);
        scriptedOrders(world, 1, step);
    };
    // Saving is tried at the very start and in the middle of a running game.
    for (const int before : {0, 600}) {
        const RoundTripResult result = saveRoundTrip(twoSides, before, 600, play, 50);
        EXPECT_TRUE(result.ok) << result.message;
        // Orders must still be waiting at the save, or the test would prove nothing about keeping
        // them.
        EXPECT_GT(result.pendingOrders, 0);
    }
}

// Saved in the very tick in which a new vehicle is sent after another one.
TEST(RoundTrip, KeepsWhoIsSentToARallyPoint) {
    const auto two = [] {
        Game game;
        game.world.modernMovement = game.world.rallyEnabled = 1;
        // The first tank is already under way after this one tick. The second is only entered in
        // rallies, for the same spot, and gets its single tick before the save.
        game.world.orderMove(0, game.unit(0, Tank, 10, 10), 40, 40);
        game.run(1);
        game.world.rallies.push_back({0, game.unit(0, Tank, 14, 12), 1, 40, 40});
        return std::make_unique<World>(std::move(game.world));
    };
    const RoundTripResult result = saveRoundTrip(two, 1, 400, [](World&, u32) {}, 10);
    EXPECT_TRUE(result.ok) << result.message;
}

TEST(Lockstep, OrdersInAnySequenceGiveOneGame) {
    const auto orders = [](World& world, int side, int, u32 step) { scriptedOrders(world, side, step); };
    const LockstepResult same = runLockstepPair(twoSides, {0, 1}, 800, 3, 100, orders, 0);
    EXPECT_TRUE(same.ok) << same.message;
    // 800 ticks with a hash every 100 give 8 checks.
    EXPECT_EQ(same.hashChecks, 8);
    EXPECT_GT(same.orders, 10);

    // The last argument makes the copies differ at tick 234. Hashes are compared only at hundreds,
    // so it is noticed at 300.
    const LockstepResult slipped = runLockstepPair(twoSides, {0, 1}, 800, 3, 100, orders, 234);
    EXPECT_EQ(slipped.message, "desync at tick 300");
}
