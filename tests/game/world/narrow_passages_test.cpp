// Sixty vehicles cross a map of walls with narrow gaps: all arrive, and none is ever inside another.
#include "game/support/flat_world.h"

#include <gtest/gtest.h>

#include <random>

using namespace testworld;

namespace {

constexpr int kVehicles = 60, kMap = 96, kGoalX = 80;

struct Journey {
    Game game{kMap, kMap};
    std::vector<int> vehicles;
    int goalY;

    Journey(unsigned seed, bool modern, bool crowd) {
        std::minstd_rand random(seed);
        const auto pick = [&](int below) {
            return static_cast<int>(random() % static_cast<unsigned>(below));
        };
        game.world.modernMovement = modern;
        if (crowd) game.world.modernCrowd = 0;
        for (int wall = 30; wall <= 66; wall += 12) {
            const int gap = 20 + pick(56), width = 1 + pick(2);
            for (int y = 0; y < kMap; ++y)
                if (y < gap || y >= gap + width) game.world.cellAt(wall, y)->flags = 0;
        }
        goalY = 20 + pick(56);
        constexpr int kTypes[]{Tank, Launcher, Harvester, Deviator, Mcv};
        for (int i = 0; i < kVehicles; ++i)
            vehicles.push_back(game.unit(0, kTypes[pick(5)], 4 + 2 * (i % 10), 30 + 2 * (i / 10)));
    }

    const Unit& at(int slot) const { return game.world.sides[0].units[slot]; }
    bool arrived(int slot) const {
        return at(slot).state == UnitState::Idle &&
               std::max(std::abs(at(slot).cellX - kGoalX), std::abs(at(slot).cellY - goalY)) <= 8;
    }
    // Sends those that stand somewhere else; how many vehicles have not arrived.
    int send() {
        int missing = 0;
        for (const int slot : vehicles) {
            if (arrived(slot)) continue;
            ++missing;
            if (at(slot).state == UnitState::Idle) game.world.orderMove(0, slot, kGoalX, goalY);
        }
        return missing;
    }
    bool oneInEachCell() const {
        std::vector<bool> taken(game.world.cells.size());
        for (const int slot : vehicles) {
            const std::size_t cell = game.world.cellIndex(at(slot).cellX, at(slot).cellY);
            if (taken[cell]) return false;
            taken[cell] = true;
        }
        return true;
    }
};

} // namespace

struct Movement {
    bool modern, crowd;
};
class SlowNarrowPassages : public testing::TestWithParam<Movement> {};

TEST_P(SlowNarrowPassages, LetEveryoneThrough) {
    const auto [modern, crowd] = GetParam();
    for (unsigned seed = 1; seed <= 8; ++seed) {
        SCOPED_TRACE(seed);
        Journey journey(seed, modern, crowd);
        for (const int slot : journey.vehicles) journey.game.world.orderMove(0, slot, kGoalX, journey.goalY);
        // The classic movement gives up after a long wait in a crowd; its players send such vehicles again.
        int missing = kVehicles;
        for (int tick = 1; tick <= 20000 && missing; ++tick) {
            journey.game.run(1);
            ASSERT_TRUE(journey.oneInEachCell()) << tick;
            if (tick % 1000 == 0)
                missing = modern ? static_cast<int>(std::ranges::count_if(
                                       journey.vehicles, [&](int slot) { return !journey.arrived(slot); }))
                                 : journey.send();
        }
        EXPECT_EQ(missing, 0);
    }
}

INSTANTIATE_TEST_SUITE_P(, SlowNarrowPassages,
                         testing::Values(Movement{false, false}, Movement{true, false},
                                         Movement{true, true}));
