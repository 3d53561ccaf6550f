/*
 * Follows orders from the world that issues them to the world that carries them out. OrderStamper
 * takes pending orders out of a world and gives them a tick, player and sequence, OrderStream
 * holds them sorted and hands them out by tick, and encodeOrders and decodeOrders carry them as
 * bytes. The sort order must not depend on arrival, since it decides which order has the last word
 * in a tick.
 */
#include "game/saves/order_stream.h"

#include "game/support/flat_world.h"

#include <gtest/gtest.h>

using namespace testworld;

namespace {

// The sequence is put into x as well, so a stamp joined to the wrong order shows up in a
// comparison.
StampedOrder stamped(u32 tick, u8 side, u8 player, u32 sequence) {
    return {tick, side, player, sequence, {.side = side, .x = static_cast<i32>(sequence)}};
}

std::string errorOfDecoding(std::vector<u8> bytes) {
    try {
        decodeOrders(bytes);
        return "";
    } catch (const SaveError& error) {
        return error.what();
    }
}

} // namespace

TEST(OrderStream, EveryArrivalGivesOneSequence) {
    // Sorted by tick, then side, player and sequence: sequence 9 of side 1 comes before sequence 0
    // of side 2.
    const std::vector<StampedOrder> right{stamped(5, 0, 3, 1), stamped(5, 1, 0, 9),
                                          stamped(5, 2, 1, 0), stamped(5, 2, 1, 1),
                                          stamped(5, 2, 2, 0), stamped(UINT32_MAX, 0, 0, 0)};
    std::vector<StampedOrder> arrived = right;
    std::ranges::reverse(arrived);
    OrderStream batch, single;
    batch.add(arrived);
    for (const StampedOrder& order : arrived) single.add(order);
    EXPECT_EQ(batch.all(), right);
    EXPECT_EQ(single.all(), right);
    EXPECT_EQ(batch.ordersFor(5).size(), 5u);
    EXPECT_TRUE(batch.ordersFor(6).empty());
    // Orders of the named tick itself stay. Only dropping before 6 removes the five of tick 5.
    batch.dropBefore(5);
    EXPECT_EQ(batch.size(), 6u);
    batch.dropBefore(6);
    EXPECT_EQ(batch.size(), 1u);
}

TEST(OrderStream, StampsForTheTickAfterTheDelay) {
    Game game;
    game.run(10);
    OrderStamper stamper{.inputDelay = 3, .player = 2, .nextSequence = 7};
    const int tank = game.unit(1, Tank, 5, 5);
    game.world.orderMove(1, tank, 20, 5);
    game.world.orderStop(1, tank);
    const std::vector<StampedOrder> orders = stamper.collect(game.world);
    EXPECT_TRUE(game.world.pending.empty());
    ASSERT_EQ(orders.size(), 2u);
    // After 10 ticks and a delay of 3, the orders are due in tick 10 + 3 + 1 = 14. Sequences start
    // at 7, so the second order has 8.
    EXPECT_EQ(orders[1].tick, 14u);
    EXPECT_EQ(orders[1].sequence, 8u);
    EXPECT_EQ(orders[1].player, 2);

    // What is pending already comes before what the stream brings.
    OrderStream stream;
    stream.add(stamped(11, 1, 0, 0));
    stream.add({11, 1, 0, 1, {.type = OrderType::Move, .side = 1, .slot = tank, .x = 30, .y = 5}});
    game.world.orderMove(1, tank, 10, 5);
    stepWithStream(game.world, stream);
    // Both moves run in tick 11. The one from the stream comes last and replaces the destination
    // 10.
    EXPECT_EQ(game.at(1, tank).destX, 30);
}

TEST(OrderStream, OrdersTravelWhole) {
    SaveWriter out;
    writeOrder(out, {.slot = 3});
    EXPECT_EQ(out.buf.size(), 32u);
    const std::vector<StampedOrder> orders{
        stamped(1, 2, 3, 4),
        {7, 5, 1, 0, {OrderType::CheatReinforce, 5, -1, -2, INT32_MIN, 6, 0xffff, {1, 2, 255}}}};
    const std::vector<u8> bytes = encodeOrders(orders);
    EXPECT_EQ(decodeOrders(bytes), orders);
    EXPECT_EQ(encodeOrders({}), (std::vector<u8>{'O', 'R', 'D', 'R', 0, 0, 0, 0}));

    // The bytes start with 4 of magic and 4 of count, lowest byte first. An order takes 10 bytes
    // of stamp and 32 of its own if its list is empty.
    const auto damaged = [&](std::size_t at, u8 value) {
        std::vector<u8> changed = bytes;
        changed[at] = value;
        return errorOfDecoding(changed);
    };
    EXPECT_EQ(damaged(0, 'o'), "orders: bad magic");
    EXPECT_EQ(damaged(6, 2), "orders: bad count");
    // The count becomes 256 + 2 = 258, which passes the limit but runs out of bytes.
    EXPECT_EQ(damaged(5, 1), "save file truncated");
    // The stamp now says side 3 while the order inside still says 2.
    EXPECT_EQ(damaged(12, 3), "orders: bad side");
    // The highest byte of the first order's list count.
    EXPECT_EQ(damaged(8 + 10 + 31, 1), "save game: bad element count");
    EXPECT_EQ(errorOfDecoding({'O', 'R', 'D', 'R', 0, 0, 0, 0, 0}), "orders: trailing data");
}
