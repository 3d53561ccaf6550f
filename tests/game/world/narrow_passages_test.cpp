// Sixty units cross a map with narrow passages by one order: all arrive, none stops short while there is room
// nearer to the goal, and no vehicle is ever inside another.
#include "game/support/flat_world.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>

using namespace testworld;

namespace {

constexpr int kMap = 96, kFarEnough = 9;

enum class Layout {
    Walls,    // with a gap of one or two cells in each
    BothWays, // the same, and half of the units come from the other side
    Soldiers, // the same, and every third unit is on foot
    Pocket,   // the goal lies between walls with two doors and holds but half of the units
    Hallway,  // the goal lies inside a long way of one cell, and half of the units come from each end
};

struct Journey {
    Game game{kMap, kMap};
    World& world = game.world;
    struct Traveller {
        int slot, goalX, goalY;
    };
    std::vector<Traveller> travellers;
    std::minstd_rand random;

    int pick(int below) { return static_cast<int>(random() % static_cast<unsigned>(below)); }
    bool open(int x, int y) const {
        const Cell* cell = world.cellAt(x, y);
        return cell && (cell->flags & cell::VehiclesPass);
    }
    void fill(int x0, int y0, int x1, int y1, u32 flags) {
        for (int y = y0; y <= y1; ++y)
            for (int x = x0; x <= x1; ++x) world.cellAt(x, y)->flags = flags;
    }

    Journey(Layout layout, unsigned seed, bool modern, bool crowd) : random(seed) {
        world.modernMovement = modern;
        if (crowd) world.modernCrowd = 0;
        const bool pocket = layout == Layout::Pocket, hallway = layout == Layout::Hallway;
        const int goalY = 20 + pick(56);
        if (pocket) {
            fill(43, goalY - 5, 53, goalY + 5, 0);
            fill(44, goalY - 4, 52, goalY + 4, kRock);
            for (const int x : {43, 53}) world.cellAt(x, goalY - 3 + pick(7))->flags = kRock;
        }
        if (hallway) {
            fill(30, 0, 65, kMap - 1, 0);
            fill(30, goalY, 65, goalY, kRock);
        }
        for (int wall = 30; wall <= 66 && !pocket && !hallway; wall += 12) {
            const int gap = 20 + pick(56), width = 1 + pick(2);
            fill(wall, 0, wall, kMap - 1, 0);
            fill(wall, gap, wall, gap + width - 1, kRock);
        }
        constexpr int kVehicles[]{Tank, Launcher, Harvester, Deviator, Mcv};
        for (int i = 0; i < 60; ++i) {
            const bool back = i % 2 && (pocket || hallway || layout == Layout::BothWays);
            const bool walks = i % 3 == 0 && layout == Layout::Soldiers;
            const int x = 4 + 2 * (i % 10), y = 30 + 2 * (i / 10);
            const int slot = game.unit(0, walks ? Trooper : kVehicles[pick(5)], back ? kMap - 1 - x : x, y);
            travellers.push_back({slot, pocket || hallway ? 48 : back ? 15 : 80, goalY});
            world.orderMove(0, slot, travellers.back().goalX, goalY);
        }
    }

    const Unit& at(int slot) const { return world.sides[0].units[slot]; }

    // How many steps each cell is from the goal; -1 where there is no way.
    std::vector<int> stepsFrom(int goalX, int goalY) const {
        std::vector<int> steps(world.cells.size(), -1);
        std::vector<std::size_t> queue{world.cellIndex(goalX, goalY)};
        steps[queue[0]] = 0;
        for (std::size_t head = 0; head < queue.size(); ++head) {
            const int x = static_cast<int>(queue[head]) % kMap, y = static_cast<int>(queue[head]) / kMap;
            for (int dy = -1; dy <= 1; ++dy)
                for (int dx = -1; dx <= 1; ++dx) {
                    // The classic movement squeezes between two walls that touch at a corner.
                    if (!open(x + dx, y + dy) ||
                        (world.modernMovement && (!open(x + dx, y) || !open(x, y + dy))))
                        continue;
                    int& next = steps[world.cellIndex(x + dx, y + dy)];
                    if (next != -1) continue;
                    next = steps[queue[head]] + 1;
                    queue.push_back(world.cellIndex(x + dx, y + dy));
                }
        }
        return steps;
    }
    bool allIdle() const {
        return std::ranges::all_of(travellers, [&](const Traveller& traveller) {
            return at(traveller.slot).state == UnitState::Idle;
        });
    }
    int stoppedShort() const {
        int count = 0;
        for (const auto [slot, goalX, goalY] : travellers) {
            const std::vector<int> steps = stepsFrom(goalX, goalY);
            int nearestFree = kMap * kMap;
            for (std::size_t i = 0; i < steps.size(); ++i)
                if (steps[i] >= 0 && !(world.cells[i].flags & cell::Units))
                    nearestFree = std::min(nearestFree, steps[i]);
            const int own = steps[world.cellIndex(at(slot).cellX, at(slot).cellY)];
            count += own < 0 || (own > kFarEnough && own > nearestFree + 2);
        }
        return count;
    }
    bool oneInEachCell() const {
        std::vector<bool> taken(world.cells.size());
        for (const Traveller& traveller : travellers) {
            const Unit& u = at(traveller.slot);
            if (world.templateOf(u).isInfantry) continue;
            const std::size_t cell = world.cellIndex(u.cellX, u.cellY);
            if (taken[cell]) return false;
            taken[cell] = true;
        }
        return true;
    }
    // Parked vehicles, in pixels between their middles.
    double closest() const {
        double least = kMap * 32;
        for (std::size_t i = 0; i < travellers.size(); ++i)
            for (std::size_t j = 0; j < i; ++j) {
                const Unit &a = at(travellers[i].slot), &b = at(travellers[j].slot);
                if (world.templateOf(a).isInfantry || world.templateOf(b).isInfantry) continue;
                least = std::min(least, std::hypot((a.x - b.x) / 65536.0, (a.y - b.y) / 65536.0));
            }
        return least;
    }
};

struct Movement {
    bool modern, crowd;
};

} // namespace

class SlowNarrowPassages : public testing::TestWithParam<std::tuple<Movement, Layout>> {};

TEST_P(SlowNarrowPassages, LetEveryoneThrough) {
    const auto [movement, layout] = GetParam();
    for (unsigned seed = 1; seed <= (layout == Layout::Pocket ? 8 : 4); ++seed) {
        SCOPED_TRACE(seed);
        Journey journey(layout, seed, movement.modern, movement.crowd);
        for (int tick = 1; tick <= 25000 && (tick % 100 != 0 || !journey.allIdle()); ++tick) {
            journey.game.run(1);
            ASSERT_TRUE(journey.oneInEachCell()) << tick;
        }
        EXPECT_TRUE(journey.allIdle());
        EXPECT_EQ(journey.stoppedShort(), 0);
        EXPECT_GT(journey.closest(), 20.0);
    }
}

INSTANTIATE_TEST_SUITE_P(, SlowNarrowPassages,
                         testing::Combine(testing::Values(Movement{false, false}, Movement{true, false},
                                                          Movement{true, true}),
                                          testing::Values(Layout::Walls, Layout::BothWays, Layout::Soldiers,
                                                          Layout::Pocket, Layout::Hallway)));
