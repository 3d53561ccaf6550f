/*
 * Runs the program's self-tests on the sample data, and a save round trip under harder conditions
 * than they use. The first two tests load a start and expect the self-test to return 0. The third
 * hands saveRoundTrip a function that makes the world and one that gives it orders at each step;
 * the latter also notes how large the pool and the list of attack-moves became.
 */
#include "platform/selftest/selftest.h"

#include "game/computer/scripted_players.h"
#include "game/saves/round_trip.h"
#include "platform/multiplayer/start_records.h"

#include <gtest/gtest.h>

using namespace vyr::platform;

namespace {

GameStart startOf(const char* map) {
    GameStart start;
    start.map = map;
    return start;
}

GameData load(const GameStart& start) {
    return loadGameData(CORVANE_SAMPLE_DIR "/data", start);
}

} // namespace

// What --simtest does: a difference between a game and its reloaded or drawn copy shows here first.
TEST(SimTest, PassesOnMissions) {
    for (const char* map : {"V1V1.MAP", "M4V1.MAP"}) EXPECT_EQ(runSimTest(load(startOf(map))), 0) << map;
}

TEST(MpSelfTest, PassesWithTwoPlayers) {
    GameStart start = startOf("4PLAY1.MAP");
    start.skirmish = start.crates = true;
    start.mp = hotSeatStart(start, {0, 1}, Settings(), 12345, {});
    EXPECT_EQ(runMpSelfTest(load(start)), 0);
}

// All rules of network games at once: modern movement and computer players, attack-moves, pools that have
// grown.
TEST(RoundTrip, HoldsUnderEveryRule) {
    GameStart request = startOf("4PLAY1.MAP");
    request.skirmish = true;
    request.opponents = 2;
    vyr::game::MpStart start = hotSeatStart(request, {0, 1}, Settings(), 5, {});
    start.rules = 0x3ff;
    const GameData data = load(gameStartOf(start));
    std::size_t slots = 0, attackMoves = 0;
    const auto step = [&](vyr::game::World& world, std::uint32_t number) {
        // Fills side 0 beyond its usual pool before anything else happens. The units stand in rows
        // of 40: number 1099, the last, comes to column 19 of row 27.
        if (number == 0) {
            for (int i = 0; i < 1100; ++i) world.addUnit(0, 0, i % 40, i / 40, i % 40, i / 40, 0, 0);
        }
        for (const int side : {0, 1}) mpScriptedOrders(world, side, number);
        // The peaks are kept, because attack-moves may be over again by the last step.
        slots = std::max(slots, world.sides[0].links.size());
        attackMoves = std::max(attackMoves, world.attackMoves.size());
        if (number % 100 == 7) {
            for (const auto& unit : liveUnits(world.sides[1]))
                world.append({.type = vyr::game::OrderType::AttackMove,
                              .side = 1,
                              .slot = static_cast<int>(unit.slot),
                              .x = 20,
                              .y = 20});
        }
    };
    const auto result =
        vyr::game::saveRoundTrip([&] { return makeMpWorld(data, start); }, 1200, 800, step, 100);
    EXPECT_TRUE(result.ok) << result.message;
    // Without these two checks the round trip could pass although no pool had grown and no
    // attack-move had been under way.
    EXPECT_EQ(slots, 2000u);
    EXPECT_GT(attackMoves, 0u);
}
