/*
 * Runs whole battles tick by tick and checks the state of the world on the way. One test calls
 * findFaults after each step; two more step a pair of worlds side by side and compare their sync
 * hashes, which works only while both get the same number of steps. The last one fights nothing
 * and adds up the memory of a new world.
 */
#include "game/support/battle.h"

#include "game/saves/world_state.h"
#include "game/world/world_check.h"

#include <gtest/gtest.h>

using namespace testworld;

TEST(Battle, LeavesNoStrayMarksAndLosesNoSlots) {
    constexpr int kNever = 100000;
    // Modern rules run twice, with modernCrowd at 100000 and at 0, to cover both ends of that
    // limit.
    for (const auto& [modern, crowd] : {std::pair{false, kNever}, {true, kNever}, {true, 0}}) {
        Battle battle(40, 64, modern);
        battle.game.world.modernCrowd = crowd;
        for (int tick = 0; tick < 1500; ++tick) {
            battle.step();
            const auto faults = findFaults(battle.game.world);
            ASSERT_TRUE(faults.empty())
                << "tick " << tick << (modern ? " (modern): " : ": ") << faults.front();
        }
        int losses = 0;
        for (const Side& side : battle.game.world.sides) losses += side.unitsLost;
        EXPECT_GT(losses, 100) << "not much of a battle";
    }
}

TEST(Battle, IsTheSameEveryTime) {
    Battle first(30, 64, true), second(30, 64, true);
    for (int tick = 0; tick < 1000; ++tick) {
        first.step();
        second.step();
        // Both worlds have stepped by now; only the hash is left out on nine ticks of ten, so the
        // tick reported may be up to nine after the one that went wrong.
        if (tick % 10) continue;
        ASSERT_EQ(worldSyncHash(first.game.world), worldSyncHash(second.game.world)) << "tick " << tick;
    }
}

// The grid of units only saves time.
TEST(Battle, IsTheSameWithoutTheUnitGrid) {
    for (const bool modern : {false, true}) {
        Battle with(60, 64, modern), without(60, 64, modern);
        without.game.world.unitGrid.unused = true;
        for (int tick = 0; tick < 1000; ++tick) {
            with.step();
            without.step();
            if (tick % 10) continue;
            ASSERT_EQ(worldSyncHash(with.game.world), worldSyncHash(without.game.world))
                << "tick " << tick << ", modern " << modern;
        }
    }
}

TEST(World, AFullOneStaysSmall) {
    Data data;
    Rules rules = data.rules();
    rules.poolsMayGrow = 1;
    std::size_t bytes = sizeof(World);
    const World world(128, 128, rules, 0);
    for (const Side& side : world.sides) {
        // Capacity, not size: reserved room costs memory even while the pools are empty.
        bytes += side.units.capacity() * sizeof(Unit) + side.buildings.capacity() * sizeof(Building) +
                 side.bullets.capacity() * sizeof(Bullet) + side.explosions.capacity() * sizeof(Explosion) +
                 side.links.capacity() * sizeof(ObjectLink) + side.freeSlots.capacity() * sizeof(int);
    }
    bytes += world.cells.capacity() * sizeof(vyr::game::Cell);
    EXPECT_LT(bytes, 64u << 20);
}
