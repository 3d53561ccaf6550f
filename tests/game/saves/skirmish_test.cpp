/*
 * Plays the same computer skirmish in three worlds, with the older and the modern movement, and
 * compares state hashes, so that anything random, or left out of a save, shows as a difference.
 */
#include "game/computer/skirmish.h"
#include "game/saves/world_state.h"

#include <gtest/gtest.h>

using namespace testworld;

// Somebody who does nothing against three computer players, played twice and once more with a save half-way.
TEST(SlowSkirmish, IsTheSameGameAgainAndAfterLoading) {
    for (const bool modern : {false, true}) {
        const auto start = [&] {
            auto world =
                computerSkirmish({.map = "4PLAY1.MAP", .sides = 4, .seed = 5, .modernMovement = modern});
            world->ai[0][1] = 0;
            return world;
        };
        const auto first = start(), second = start();
        auto loaded = start();
        const auto step = [](World& world) {
            world.tick();
            // Messages count in worldStateHash, so they must not pile up.
            world.messages.clear();
        };
        for (int tick = 1; tick <= 20000; ++tick) {
            step(*first);
            step(*second);
            if (tick >= 10000) step(*loaded);
            // The third world has stood at its start until now. It takes over the state after tick
            // 9999 and makes tick 10000 itself.
            if (tick == 9999) loadWorldState(*loaded, saveWorldState(*first), kSaveVersion);
            if (tick % 50 && tick != 10000) continue;
            const u64 hash = worldStateHash(*first);
            ASSERT_EQ(worldStateHash(*second), hash) << tick;
            if (tick >= 10000) {
                ASSERT_EQ(worldStateHash(*loaded), hash) << tick;
            }
        }
    }
}
