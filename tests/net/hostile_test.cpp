// Connections that fail one by one, and a player whose program says whatever suits him.
#include "lockstep.h"

#include <functional>
#include <random>

using namespace vyr;
using namespace vyr::net;
using test::Lockstep;

namespace {

// A packet of the game with whatever its sender wants in it.
struct Lie {
    // Starts as a plain packet: the four tables get one entry per player, and `leftAt` says that
    // nobody has left. A test then changes just what it wants to lie about.
    explicit Lie(int humans, u32 at)
        : tick(at), known(humans), leftAt(humans, NetSession::kNever), chat(humans), marks(humans) {}

    u32 tick, desyncTick = 0, rtt = 65535;
    std::vector<u32> known, leftAt, chat, marks;
    std::vector<std::pair<u32, u64>> hashes{};
    struct From {
        int player;
        u32 tick;
        std::vector<game::Order> orders{};
    };
    std::vector<From> batches{};
    std::vector<std::tuple<int, u32, std::string>> lines{};

    // Writes the fields in the order the other end reads them, so none may move. The player count
    // is taken from `known` and written once for the four tables, which must therefore keep one
    // length.
    std::vector<u8> bytes(int sender) const {
        game::SaveWriter out = header(MsgType::Tick);
        out.u8(static_cast<u8>(sender));
        out.u8(static_cast<u8>(known.size()));
        for (const u32 value : {1u, 0u}) out.u32(value);
        out.u16(0);
        out.u32(tick);
        out.u16(static_cast<u16>(rtt));
        out.u16(0);
        for (const std::vector<u32>* table : {&known, &leftAt, &chat, &marks})
            for (const u32 value : *table) out.u32(value);
        out.u32(desyncTick);
        out.u8(static_cast<u8>(hashes.size()));
        for (const auto& [at, hash] : hashes) {
            out.u32(at);
            out.u64(hash);
        }
        out.u16(static_cast<u16>(batches.size()));
        for (const From& batch : batches) {
            out.u8(static_cast<u8>(batch.player));
            out.u32(batch.tick);
            out.u16(static_cast<u16>(batch.orders.size()));
            for (const game::Order& order : batch.orders) {
                out.u32(0);
                out.u8(static_cast<u8>(order.side));
                writeOrder(out, order);
            }
            out.u8(0); // controls
        }
        out.u8(static_cast<u8>(lines.size()));
        for (const auto& [author, number, text] : lines) {
            out.u8(static_cast<u8>(author));
            out.u32(number);
            out.str(text);
        }
        return std::move(out.buf);
    }
};

// One of many, at random.
std::vector<u8> inventLie(int liar, int humans, u32 tick, std::mt19937& random) {
    Lie lie(humans, tick);
    // Ticks around the present and at the ends of the range. At tick 0 `tick - 1` wraps round to
    // the largest u32, which is just another odd value.
    const u32 odd[]{0, 1, tick - 1, tick, tick + 5, tick + 50, tick + 5000, 0xfffffffe};
    const auto any = [&] { return odd[random() % std::size(odd)]; };
    // Somebody other than the liar: with three players and liar 1 the draw of 0 or 1 gives player
    // 2 or 0. It needs at least two players, or the remainder would be taken by zero.
    const int victim = (liar + 1 + static_cast<int>(random() % (humans - 1))) % humans;
    game::Order order{.type = game::OrderType::Move, .side = victim, .slot = 0, .x = 60, .y = 60};
    switch (random() % 9) {
    case 0: lie.leftAt[victim] = any(); break;
    case 1:
        for (int i = 0; i < humans; ++i)
            if (i != liar) lie.leftAt[i] = any();
        break;
    case 2:
        for (u32& mark : lie.marks) mark = any();
        break;
    case 3:
        for (u32& known : lie.known) known = any();
        break;
    case 4: // nobody can tell in a game of two
        if (humans == 2) break;
        lie.desyncTick = any();
        // Hashes fall on multiples of 50, beginning with the last one reached: from tick 130 they
        // are for 100, 150, 200 and so on, with random values.
        for (u32 i = 0; i < 200; ++i) lie.hashes.emplace_back(tick / 50 * 50 + 50 * i, random());
        break;
    case 5: // another's orders
        for (u32 i = 0; i < 30; ++i) lie.batches.push_back({victim, tick + i, {order}});
        break;
    case 6:
        order.payload.resize(60'000);
        lie.batches.push_back({victim, tick + 3, {order}});
        break;
    case 7:
        for (u32 i = 1; i < 100; ++i)
            lie.lines.emplace_back(random() % humans, 1 + random() % 300, std::string(600, 'x'));
        break;
    case 8: lie.rtt = 60'000; break;
    }
    return lie.bytes(liar);
}

} // namespace

TEST_F(Lockstep, AConnectionMayBreakWhileAThirdPlayerReachesBoth) {
    record.autoDelay = true;
    begin(3);
    network->delay = 40;
    ASSERT_TRUE(run(100, wander));
    network->cut(0, 1);
    // Players 0 and 1 can hear each other only through player 2 now, and the game must still reach
    // tick 700.
    ASSERT_TRUE(run(700, wander, 30'000)); // 24 seconds
    EXPECT_TRUE(peers[0].session->requestPause());
    // Reaching tick 2000 has to fail, since the pause holds. Player 1 then lifts it, and his
    // request can get to player 0 only by way of player 2.
    EXPECT_FALSE(run(2000, wander, 20'000));
    peers[1].session->requestResume(); // nobody went missing meanwhile
    ASSERT_TRUE(run(800, wander));
    network->cut(0, 1, false);
    ASSERT_TRUE(run(900, wander));
    for (int i = 0; i < 3; ++i) {
        EXPECT_EQ(hash(i), hash(0));
        EXPECT_FALSE(happened(i, NetEvent::Dropped) || happened(i, NetEvent::Left)) << i;
    }
}

TEST_F(Lockstep, AConnectionMayBreakInOneDirection) {
    record.autoDelay = true;
    rate = 60;
    begin(3);
    network->delay = 40;
    ASSERT_TRUE(run(200, wander));
    for (const auto& [from, to] : {std::pair(0, 1), {1, 0}, {1, 2}}) {
        network->cutOneWay(from, to);
        EXPECT_TRUE(run(peers[0].game->world.ticks + 1000, wander, 20'000)) << from << " to " << to;
        network->cutOneWay(from, to, false);
        ASSERT_TRUE(run(peers[0].game->world.ticks + 100, wander));
    }
    for (int i = 0; i < 3; ++i) {
        EXPECT_EQ(hash(i), hash(0));
        EXPECT_FALSE(happened(i, NetEvent::Dropped) || happened(i, NetEvent::Left)) << i;
    }
}

TEST_F(Lockstep, OrdersToALargeGroupStopNobody) {
    begin(3);
    network->delay = 50;
    for (Peer& peer : peers)
        for (int i = 0; i < 64; ++i) peer.game->unit(2, testworld::Infantry, 4 + i % 8, 30 + i / 8);
    u64 since = 0, longest = 0;
    u32 last = 0;
    ASSERT_TRUE(run(500, [&](int player, game::World& world) {
        // `exchange` hands back the tick seen last, so the body runs once for each new tick of
        // player 0 and measures the time since the one before. Ticks up to 20 do not count.
        if (player == 0 && std::exchange(last, world.ticks) != world.ticks) {
            if (since != 0 && world.ticks > 20) longest = std::max(longest, network->now - since);
            since = network->now;
        }
        // The callback may come several times within a tick; the check on `pending` keeps the 64
        // orders for slots 12 to 75 from being given again.
        if (player == 2 && world.ticks % 50 == 0 && world.pending.empty())
            for (int slot = 12; slot < 76; ++slot) world.orderMove(2, slot, 30, 40);
    }));
    EXPECT_LT(longest, 100u);
    EXPECT_EQ(hash(0), hash(2));
}

TEST_F(Lockstep, WhoeverLiesHarmsHimselfAlone) {
    for (const auto& [humans, liar] : {std::pair(3, 0), {3, 1}, {3, 2}, {4, 0}, {4, 2}}) {
        SCOPED_TRACE(testing::Message() << humans << " players, liar " << liar);
        begin(humans);
        network->delay = 30;
        network->lost = 5;
        std::mt19937 random(7);
        // An honest player, whose tick keeps the lies close to the present even if the liar's own
        // game has stopped.
        const int witness = liar == 0 ? 1 : 0;
        const u64 before = network->now;
        run(600, [&](int player, game::World& world) {
            wander(player, world);
            peers[player].session->savePending = false;
            if (player != liar) return peers[player].session->requestResume();
            for (int i = 0; i < humans; ++i)
                if (i != liar)
                    (*network)[liar].send(i,
                                          inventLie(liar, humans, peers[witness].game->world.ticks, random));
        });
        expectOthersPlayOn(600, liar, humans);
        EXPECT_LT(network->now - before, 30'000u); // 24 seconds of play
    }
}

TEST_F(Lockstep, ADamagedPacketDoesNotEndAGameOfTwo) {
    begin(2);
    run(200, [&](int player, game::World& world) {
        wander(player, world);
        Lie damaged(2, world.ticks);
        damaged.desyncTick = world.ticks % 2 ? 4'060'094'208 : 51;
        if (player == 1) (*network)[1].send(0, damaged.bytes(1));
    });
    expectOthersPlayOn(200, 1, 2);
}

TEST_F(Lockstep, WhoThrowsOutTheOnlyOtherPlayerLeavesHimTheGame) {
    for (const int liar : {0, 1}) {
        begin(2);
        run(200, [&](int player, game::World& world) {
            Lie lie(2, world.ticks);
            lie.leftAt[1 - liar] = world.ticks;
            if (player == liar) (*network)[liar].send(1 - liar, lie.bytes(liar));
        });
        expectOthersPlayOn(200, liar, 2);
        EXPECT_TRUE(happened(1 - liar, NetEvent::Left));
    }
}

TEST_F(Lockstep, WhoseWorldDiffersFromTheOthersDropsOutAlone) {
    begin(3);
    network->delay = 30;
    ASSERT_TRUE(run(130, wander));
    // Carried out in this player's world alone, so his state parts from the others' after tick
    // 130. The first comparison after that is at 150, which the report must name.
    peers[2].session->localOnlyOrders.push_back(
        {.type = game::OrderType::Move, .side = 0, .slot = slots[0][3], .x = 40, .y = 40});
    ASSERT_TRUE(run(400, wander));
    EXPECT_EQ(peers[2].session->state, NetSession::Desynced);
    EXPECT_EQ(peers[2].session->report.tick, 150u);
    for (int i = 0; i < 2; ++i) {
        EXPECT_EQ(peers[i].session->state, NetSession::Running);
        EXPECT_TRUE(peers[i].game->world.aiActive(2));
        EXPECT_EQ(hash(i), hash(0));
    }
}

// The delay of all follows slow connections, not what one says of his.
TEST_F(Lockstep, WhoSeemsToBeFarAwayDelaysNobody) {
    record.autoDelay = true;
    rate = 60;
    begin(3);
    network->delay = 40;
    network->tamper = [](int from, int, std::vector<u8>& datagram) {
        // Offsets into the packet as `Lie::bytes` writes it: 5 bytes of header, sender and count,
        // then two 32-bit values of which the second begins at 11. A 16-bit value and the tick
        // follow, so the round trip begins at 21.
        constexpr std::size_t kEcho = 11, kRoundTrip = 21;
        if (from != 2 || datagram[4] != static_cast<u8>(MsgType::Tick)) return;
        // One less in the second byte takes off 256 ms, so 4 make 1024.
        datagram[kEcho + 1] -= 4; // a second ago
        std::fill_n(datagram.begin() + kRoundTrip, 4, u8{0x70});
    };
    ASSERT_TRUE(run(900, wander));
    EXPECT_LE(peers[0].session->inputDelay, 8u);
    expectOthersPlayOn(900, 2, 3);

    network->tamper = nullptr;
    // The line between 1 and 2 is slow in earnest now, 40 + 160 = 200 ms each way, and this time
    // the delay has to grow.
    network->slower[{1, 2}] = 160;
    ASSERT_TRUE(run(1500, wander));
    EXPECT_GT(peers[0].session->inputDelay, 12u);
}

TEST_F(Lockstep, OneAloneCannotSayThatAPlayerWhoIsThereHasLeft) {
    begin(3);
    network->delay = 30;
    ASSERT_TRUE(run(200, wander));
    NetSession::Player& gone = peers[0].session->players[2];
    // Set in player 0's own session, so that he tells the others something that nobody else can
    // confirm.
    gone.leftAt = gone.knownTick;
    run(600, wander);
    expectOthersPlayOn(600, 0, 3);
}

// What a player of three sends before he has played a tick.
static void withoutOrders(std::vector<u8>& datagram) {
    if (datagram.size() < 5 || datagram[4] != static_cast<u8>(MsgType::Tick)) return;
    // 25 bytes come before the four tables of three 32-bit values and the desync tick, so the
    // number of hashes is at 25 + 48 + 4 = 77. Each hash takes 12 bytes: with two of them the
    // orders begin at 78 + 24 = 102.
    const std::size_t hashes = 25 + 16 * 3 + 4, orders = hashes + 1 + 12 * datagram[hashes];
    // What is left is a 16-bit count of batches and an 8-bit count of lines, both zero.
    datagram.resize(orders + 3);
    std::fill(datagram.begin() + static_cast<std::ptrdiff_t>(orders), datagram.end(), u8{0});
}

// Whether he says nothing whole, or keeps his orders from all or from one.
TEST_F(Lockstep, WhoHoldsUpTheGameIsSoonLeftBehind) {
    record.autoDelay = true;
    rate = 60;
    struct Case {
        const char* name;
        std::function<void(u64 now, int to, std::vector<u8>& datagram)> tamper;
        u64 mostMs; // that the others lose
    };
    for (const Case& each : std::vector<Case>{
             {"damaged", [](u64, int, std::vector<u8>& datagram) { datagram.resize(datagram.size() / 2); },
              17'000},
             {"no orders", [](u64, int, std::vector<u8>& datagram) { withoutOrders(datagram); }, 17'000},
             {"none for one",
              [](u64, int to, std::vector<u8>& datagram) {
                  // The other honest player still gets the orders, and the time that may be lost
                  // is 5000 ms here instead of 17,000.
                  if (to == 1) withoutOrders(datagram);
              },
              5000}})
        for (const int liar : {0, 2}) {
            SCOPED_TRACE(testing::Message() << each.name << ", liar " << liar);
            begin(3);
            network->delay = 40;
            network->tamper = [&](int from, int to, std::vector<u8>& datagram) {
                if (from == liar) each.tamper(network->now, to, datagram);
            };
            const u64 before = network->now;
            run(3600, [&](int player, game::World& world) {
                if (player != liar) wander(player, world);
            });
            expectOthersPlayOn(3600, liar, 3);
            // 3600 ticks at 60 a second are 60,000 ms, so the whole must take less than 77,000 ms,
            // or 65,000 in the last case.
            EXPECT_LT(network->now - before, 60'000 + each.mostMs);
        }
}
