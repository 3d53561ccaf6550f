// The sample campaign played out by orders alone: a good player wins each mission, and who gives none loses.
#include "commander.h"
#include "platform/data/game_data.h"

#include <gtest/gtest.h>

#include <array>
#include <format>

namespace vyr::platform {
namespace {

enum Outcome { kRunning, kWon, kLost };
enum class Play { Well, NotAtAll, Badly };

struct Result {
    int outcome;
    game::u32 tick;
};

constexpr game::u32 kMinute = 60 * 20;

Result playOut(const std::string& map, Play how, int difficulty = 1) {
    GameStart start;
    start.map = map;
    start.difficulty = difficulty;
    const GameData data = loadGameData(CORVANE_SAMPLE_DIR "/data", start);
    game::World world(data.map, data.mission, data.tileAtr, data.tileData, rulesOf(data), data.side,
                      start.playAs, start.difficulty);
    Commander commander(world);
    while (world.ticks < 60 * kMinute && world.gameEndState() == kRunning) {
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

// The smallest camps hardly send anybody; raids from the air see to it that nobody sits them out.
TEST(SlowCampaign, IsLostByWhoeverDoesNothing) {
    for (const char* map : {"V1V1.MAP", "I2V2.MAP"}) {
        const Result idle = playOut(map, Play::NotAtAll);
        EXPECT_EQ(idle.outcome, kLost) << map;
        EXPECT_LT(idle.tick, 40 * kMinute) << map;
    }
}

// All 54 missions on each difficulty, a line for each; run it after changes to the missions or to how
// computer players fight:
// --gtest_also_run_disabled_tests --gtest_filter='*WholeCampaign*'
class DISABLED_WholeCampaign : public testing::TestWithParam<int> {};

TEST_P(DISABLED_WholeCampaign, IsWonAndLostByPlay) {
    const int number = GetParam();
    const std::string map = std::format("{}{}V{}.MAP", "VMI"[number / 2 % 3], number / 6 + 1, number % 2 + 1);
    for (int difficulty = 0; difficulty < 3; ++difficulty) {
        const Result well = playOut(map, Play::Well, difficulty),
                     idle = playOut(map, Play::NotAtAll, difficulty),
                     badly = playOut(map, Play::Badly, difficulty);
        constexpr const char* kWords[] = {"runs on", "won", "lost"};
        std::printf("%s %s  well: %s at %u  idle: %s at %u  badly: %s at %u\n", map.c_str(),
                    std::array{"easy  ", "normal", "hard  "}[static_cast<std::size_t>(difficulty)],
                    kWords[well.outcome], well.tick, kWords[idle.outcome], idle.tick, kWords[badly.outcome],
                    badly.tick);
        EXPECT_EQ(well.outcome, kWon);
        EXPECT_EQ(idle.outcome, kLost);
        EXPECT_TRUE(difficulty == 0 || idle.tick < 40 * kMinute);
    }
}
INSTANTIATE_TEST_SUITE_P(Sample, DISABLED_WholeCampaign, testing::Range(0, 54));

} // namespace vyr::platform
