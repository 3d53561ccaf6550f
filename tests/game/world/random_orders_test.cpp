/*
 * Floods a populated world with random orders and checks after each tick that it is still
 * consistent. Orders makes them from a seed, giveOrders queues a batch, runs one tick and asks
 * findFaults for anything broken. The seed fixes the whole stream, so the seed and tick in a
 * failure message are enough to repeat it.
 */
#include "game/support/flat_world.h"

#include "game/world/world_check.h"

#include <gtest/gtest.h>

#include <ctime>
#include <random>

using namespace testworld;

namespace {

// Orders whose every field is random: often wild, often just plausible enough to be carried out.
class Orders {
public:
    explicit Orders(unsigned seed) : random(seed) {}

    Order next() {
        Order order;
        order.type = static_cast<OrderType>(number(static_cast<unsigned>(OrderType::End)));
        order.side = number(8);
        order.slot = number(1000);
        order.x = number(100);
        order.y = number(64);
        order.targetSide = number(8);
        order.targetSlot = number(1000);
        // The count of 0 to 3 bytes is drawn for all orders, but only CheatReinforce gets them.
        for (unsigned i = random() % 4; i > 0 && order.type == OrderType::CheatReinforce; --i) {
            order.payload.push_back(static_cast<u8>(random()));
        }
        return order;
    }

private:
    // Of 16 draws, one on average gives any int at all, one gives -1, and the other 14 stay from 0
    // to usual - 1.
    int number(unsigned usual) {
        const unsigned value = random();
        switch (value % 16) {
        case 0: return static_cast<int>(random());
        case 1: return -1;
        default: return static_cast<int>(random() % usual);
        }
    }
    std::mt19937 random;
};

// A failed ASSERT leaves only this function, so the caller still goes on to its next seed.
void giveOrders(int count, int perTick, unsigned seed, bool multiplayer) {
    Game game(64, 64, 0);
    for (int side = 0; side < kSides; ++side) {
        for (int type = 0; type < UnitTypes; ++type) game.unit(side, type, 3 + type * 3, 4 + side * 7);
        for (int type = 0; type < BuildingTypes; ++type)
            game.building(side, type, 2 + type * 4, 6 + side * 7);
        game.world.sides[side].credits = 100000;
    }
    if (multiplayer) {
        game.world.setHumanSides(3, true);
        game.world.setMpRules(0x3ff);
    }
    Orders orders(seed);
    // The count rises by whole batches: 20000 orders at 40 a tick make 500 ticks.
    for (int given = 0; given < count;) {
        for (int i = 0; i < perTick; ++i, ++given) game.world.pending.push_back(orders.next());
        const std::clock_t start = std::clock(); // of this process alone
        game.world.tick();
        game.world.messages.clear();
        ASSERT_LT(std::clock() - start, CLOCKS_PER_SEC);
        // Looking after each tick, not just at the end, names the first tick that left a fault
        // behind.
        const auto faults = findFaults(game.world);
        ASSERT_TRUE(faults.empty()) << "seed " << seed << ", tick " << game.world.ticks << ": "
                                    << faults.front();
    }
}

} // namespace

TEST(RandomOrders, DoNoHarm) {
    giveOrders(20000, 40, 1, false);
    giveOrders(20000, 40, 2, true);
}

TEST(SlowRandomOrders, AMillionDoNoHarm) {
    // Ten seeds of 100000 orders each; the odd ones play by the multiplayer rules.
    for (unsigned seed = 10; seed < 20; ++seed) giveOrders(100000, 50, seed, seed % 2);
}
