// Sixty vehicles cross a map of walls with narrow gaps: all arrive by one order, and none is ever inside
// another. The same when half of them come from the other side.
#include "game/support/flat_world.h"

#include <gtest/gtest.h>

#include <random>

using namespace testworld;

namespace {

constexpr int kVehicles = 60, kMap = 96;

struct Journey {
    Game game{kMap, kMap};
    struct Traveller {
        int slot, goalX;
    };
    std::vector<Traveller> travellers;
    int goalY;

    Journey(unsigned seed, bool modern, bool crowd, bool bothWays) {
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
        for (int i = 0; i < kVehicles; ++i) {
            const bool back = bothWays && i % 2;
            const int x = 4 + 2 * (i % 10), y = 30 + 2 * (i / 10);
            const int slot = game.unit(0, kTypes[pick(5)], back ? kMap - 1 - x : x, y);
            travellers.push_back({slot, back ? 15 : 80});
            game.world.orderMove(0, slot, travellers.back().goalX, goalY);
        }
    }

    const Unit& at(int slot) const { return game.world.sides[0].units[slot]; }
    int missing() const {
        return static_cast<int>(std::ranges::count_if(travellers, [&](const Traveller& traveller) {
            const Unit& u = at(traveller.slot);
            return u.state != UnitState::Idle ||
                   std::max(std::abs(u.cellX - traveller.goalX), std::abs(u.cellY - goalY)) > 8;
        }));
    }
    bool oneInEachCell() const {
        std::vector<bool> taken(game.world.cells.size());
        for (const Traveller& traveller : travellers) {
            const Unit& u = at(traveller.slot);
            const std::size_t cell = game.world.cellIndex(u.cellX, u.cellY);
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
    for (unsigned seed = 1; seed <= 12; ++seed) {
        SCOPED_TRACE(seed);
        Journey journey(seed, modern, crowd, seed % 3 == 0);
        int missing = kVehicles;
        for (int tick = 1; tick <= 25000 && missing; ++tick) {
            journey.game.run(1);
            ASSERT_TRUE(journey.oneInEachCell()) << tick;
            if (tick % 500 == 0) missing = journey.missing();
        }
        EXPECT_EQ(missing, 0);
    }
}

INSTANTIATE_TEST_SUITE_P(, SlowNarrowPassages,
                         testing::Values(Movement{false, false}, Movement{true, false},
                                         Movement{true, true}));
