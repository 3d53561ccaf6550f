// Mission files may come from another player: whatever an extended script says, the game runs on, and runs
// alike on every machine.
#include "game/computer/skirmish.h"
#include "game/saves/world_state.h"

#include <gtest/gtest.h>

#include <random>

using namespace testworld;

namespace {

using vyr::formats::MisFile;

// Fills a mission with random extended records that depend on the seed alone. Seeds divisible by 4
// leave every byte as drawn; for the others some bytes are then forced into narrow ranges, so that
// more of the script takes effect.
class RandomScript {
public:
    explicit RandomScript(unsigned seed) : random(seed), noise(seed % 4 == 0) {}

    MisFile write(MisFile mission) {
        mission.hasExtension = true;
        // An empty list is among the cases: there are 0 to 39 conditions here and 0 to 119 events
        // below.
        mission.extConditions.resize(pick(40));
        for (auto& condition : mission.extConditions) {
            fill(condition);
            if (noise) continue;
            condition[25] = byte(pick(42));
            if (pick(2)) condition[14] = condition[15] = 0;
        }
        mission.extEvents.resize(pick(120));
        for (auto& event : mission.extEvents) {
            fill(event);
            if (noise) continue;
            event[12] = byte(pick(3)); // conditions
            for (int i = 0; i < 3; ++i) event[static_cast<std::size_t>(19 + i)] = byte(pick(40));
            event[13] = byte(kind());
            event[46] = byte(pick(4) ? 1 : pick(64)); // most run once
            if (pick(3)) event[31] = event[32] = 0;
            if (pick(2)) { // a filter that matches something
                std::fill(event.begin() + 48, event.end(), 0);
                event[15] = byte(pick(9));
            }
        }
        return mission;
    }

private:
    static u8 byte(int value) { return static_cast<u8>(value); }
    // The argument must be above 0. A remainder of minstd_rand is the same with every standard
    // library, which the standard's distributions do not promise.
    int pick(int below) { return static_cast<int>(random() % static_cast<unsigned>(below)); }
    // Half of the draws fall in 0 to 138; an eighth each goes to 120 itself, to 233 to 255, to the
    // whole byte range and to 50 to 69.
    int kind() {
        switch (pick(8)) {
        case 0: return 120; // variables, so that operands take any value
        case 1: return 233 + pick(23);
        case 2: return pick(256);
        case 3: return 50 + pick(20); // objects change
        default: return pick(139);
        }
    }
    template<class Record> void fill(Record& record) {
        for (u8& value : record) value = byte(pick(3) ? pick(64) : pick(256));
    }

    // minstd_rand turns a seed of 0 into 1, so seeds 0 and 1 draw the same numbers, and only noise
    // sets their scripts apart.
    std::minstd_rand random;
    bool noise; // nothing but random bytes
};

u64 playMission(unsigned seed, int ticks) {
    const SampleRules& data = SampleRules::get();
    // Read once for all runs. The script is written into a copy of the mission, so nothing of it
    // reaches the next run.
    static const auto map = vyr::formats::loadMap(kSampleData + "Missions/I2V1.MAP");
    static const auto mission = vyr::formats::loadMis(kSampleData + "Missions/_I2V1.MIS");
    // This holds only the addresses of tables in data, which have to outlive the world.
    const Rules rules{.templates = &data.templates,
                      .terrainSpeeds = &data.speeds,
                      .warheads = &data.armour,
                      .gameRules = &data.vars};
    World world(map, RandomScript(seed).write(mission), data.attributes, data.codes, rules, 0, -1, 1);
    // Odd seeds play with modern movement, so scripts of pure noise, whose seeds are divisible by
    // 4, always play without it.
    world.modernMovement = seed & 1;
    for (int tick = 0; tick < ticks; ++tick) {
        world.tick();
        world.messages.clear();
    }
    return worldStateHash(world);
}

void playMissions(unsigned first, unsigned count, int ticks) {
    for (unsigned seed = first; seed < first + count; ++seed) {
        SCOPED_TRACE(seed);
        // The same seed is played twice. The hashes differ if anything else, such as uninitialised
        // memory, has a part in the result; a crash shows by itself.
        EXPECT_EQ(playMission(seed, ticks), playMission(seed, ticks));
    }
}

} // namespace

TEST(RandomScripts, NeverStopTheGame) {
    playMissions(0, 20, 100);
}

TEST(SlowRandomScripts, NeverStopTheGame) {
    playMissions(100, 100, 500);
}

// For a build with sanitisers: --gtest_also_run_disabled_tests --gtest_filter='*TwoThousand*'
class DISABLED_TwoThousandScripts : public testing::TestWithParam<unsigned> {};

// Parameter 3, for instance, plays seeds 1300 to 1399; the 20 parameters together cover 1000 to
// 2999.
TEST_P(DISABLED_TwoThousandScripts, NeverStopTheGame) {
    playMissions(1000 + 100 * GetParam(), 100, 500);
}
INSTANTIATE_TEST_SUITE_P(Random, DISABLED_TwoThousandScripts, testing::Range(0u, 20u));
