#include "platform/selftest/selftest.h"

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
