// Missions played by the balance probe, as from the command line.
#include "platform/selftest/selftest.h"

#include <gtest/gtest.h>

using namespace vyr::platform;

namespace {

// Loads the map's data anew on each call and returns what the run printed. A nonzero result fails
// the test, but the text still comes back.
std::string probe(const char* map, const ProbeOptions& options) {
    GameStart start;
    start.map = map;
    const GameData data = loadGameData(CORVANE_SAMPLE_DIR "/data", start);
    testing::internal::CaptureStdout();
    EXPECT_EQ(runBalanceProbe(data, options), 0);
    return testing::internal::GetCapturedStdout();
}

// Counts without overlap, as the search goes on behind each hit. The part must not be empty, or
// the search would stay where it is.
int countOf(const std::string& text, std::string_view part) {
    int count = 0;
    for (std::size_t at = 0; (at = text.find(part, at)) != std::string::npos; at += part.size()) ++count;
    return count;
}

} // namespace

TEST(BalanceProbe, BuildsABaseTheSameWayEachTime) {
    const ProbeOptions options{.ticks = 5000, .pilot = 4, .seed = 7, .strikeSide = 7};
    const std::string report = probe("V2V1.MAP", options);
    EXPECT_EQ(report, probe("V2V1.MAP", options));
    EXPECT_EQ(countOf(report, " | -\n"), 6) << report; // rows of a mission without a clock
    EXPECT_EQ(countOf(report, "placed 0 buildings"), 0) << report;
    EXPECT_EQ(countOf(report, "ordered 0 units"), 0) << report;
}

TEST(BalanceProbe, TheComputerWinsWhatAnIdlePlayerLoses) {
    for (const char* map : {"V2V1.MAP", "I7V1.MAP"}) {
        const auto wins = [map](int seed) { // nineteen games of twenty
            return countOf(probe(map, {.ticks = 60000, .pilot = 1, .seed = seed}), "result: won") == 1;
        };
        // One win in three is enough, and || stops at the first. At nineteen wins in twenty, three
        // misses in a row come about once in 8000 times.
        EXPECT_TRUE(wins(1) || wins(2) || wins(3)) << map;
        EXPECT_EQ(countOf(probe(map, {.ticks = 60000}), "result: lost"), 1) << map;
    }
}
