// The sample campaign played out by orders alone: a good player wins each mission, and each can be lost.
#include "commander.h"
#include "platform/data/game_data.h"

#include <gtest/gtest.h>

#include <format>

namespace vyr::platform {
namespace {

enum Outcome { kRunning, kWon, kLost };
enum class Play { Well, NotAtAll, Badly };

struct Result {
    int outcome;
    game::u32 tick;
};

Result playOut(const std::string& map, Play how) {
    constexpr game::u32 kHour = 60 * 60 * 20;
    GameStart start;
    start.map = map;
    const GameData data = loadGameData(CORVANE_SAMPLE_DIR "/data", start);
    game::World world(data.map, data.mission, data.tileAtr, data.tileData, rulesOf(data), data.side,
                      start.playAs, start.difficulty);
    Commander commander(world);
    while (world.ticks < kHour && world.gameEndState() == kRunning) {
        if (how == Play::Well) commander.play();
        if (how == Play::Badly) squander(world);
        world.tick();
        world.messages.clear();
    }
    return {world.gameEndState(), world.ticks};
}

} // namespace

// One mission of each kind: won by force, by money, by holding out, and by one building's fall.
TEST(SlowCampaign, IsWonAndLostByOrders) {
    for (const char* map : {"V3V2.MAP", "M2V2.MAP", "I5V1.MAP", "V9V1.MAP"}) {
        EXPECT_EQ(playOut(map, Play::Well).outcome, kWon) << map;
        EXPECT_EQ(playOut(map, Play::Badly).outcome, kLost) << map;
    }
}

// All 54 missions, a line for each; run it after changes to the missions or to how computer players fight:
// --gtest_also_run_disabled_tests --gtest_filter='*WholeCampaign*'
class DISABLED_WholeCampaign : public testing::TestWithParam<int> {};

TEST_P(DISABLED_WholeCampaign, IsWonAndLostByPlay) {
    const int number = GetParam();
    const std::string map = std::format("{}{}V{}.MAP", "VMI"[number / 2 % 3], number / 6 + 1, number % 2 + 1);
    const Result well = playOut(map, Play::Well), idle = playOut(map, Play::NotAtAll),
                 badly = playOut(map, Play::Badly);
    constexpr const char* kWords[] = {"runs on", "won", "lost"};
    std::printf("%s  well: %s at %u  idle: %s at %u  badly: %s at %u\n", map.c_str(), kWords[well.outcome],
                well.tick, kWords[idle.outcome], idle.tick, kWords[badly.outcome], badly.tick);
    EXPECT_EQ(well.outcome, kWon);
    EXPECT_EQ(idle.outcome, kLost);
}
INSTANTIATE_TEST_SUITE_P(Sample, DISABLED_WholeCampaign, testing::Range(0, 54));

} // namespace vyr::platform
