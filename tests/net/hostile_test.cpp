// Connections that fail one by one, and a player whose program says whatever suits him.
#include "lockstep.h"

#include <cstring>
#include <functional>
#include <random>

using namespace vyr;
using namespace vyr::net;
using test::Lockstep;

namespace {

// A packet of the game with whatever its sender wants in it.
struct Lie {
    explicit Lie(int humans, u32 at)
        : tick(at), known(humans), leftAt(humans, NetSession::kNever), chat(humans), marks(humans) {}

    u32 tick, desyncTick = 0, rtt = 65535;
    std::vector<u32> known, leftAt, chat, marks;
    std::vector<std::pair<u32, u64>> hashes{};
    struct From {
        int player;
        u32 tick;
        std::vector<game::Order> orders{};
        std::vector<NetControl> controls{};
    };
    std::vector<From> batches{};
    std::vector<std::tuple<int, u32, std::string>> lines{};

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
            out.u8(static_cast<u8>(batch.controls.size()));
            for (const NetControl& control : batch.controls) {
                out.u8(control.kind);
                out.u8(control.value);
            }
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
    const u32 odd[]{0, 1, tick - 1, tick, tick + 5, tick + 50, tick + 5000, 0xfffffffe};
    const auto any = [&] { return odd[random() % std::size(odd)]; };
    const int victim = (liar + 1 + static_cast<int>(random() % (humans - 1))) % humans;
    game::Order order{.type = game::OrderType::Move, .side = victim, .slot = 0, .x = 60, .y = 60};
    switch (random() % 14) {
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
        for (u32 i = 0; i < 200; ++i) lie.hashes.emplace_back(tick / 50 * 50 + 50 * i, random());
        break;
    case 5: // another's orders
        for (u32 i = 0; i < 30; ++i) lie.batches.push_back({victim, tick + i, {order}});
        break;
    case 6: // his own, not the same to all
        order.side = liar;
        order.x = static_cast<int>(random() % 60);
        if (humans > 2) lie.batches.push_back({liar, tick + static_cast<u32>(random() % 9), {order}});
        break;
    case 7:
        order.payload.resize(60'000);
        lie.batches.push_back({victim, tick + 3, {order}});
        break;
    case 8:
        for (u32 i = 1; i < 100; ++i) lie.batches.push_back({liar, any() + i * 1000});
        break;
    case 9:
        for (u32 i = 1; i < 100; ++i)
            lie.lines.emplace_back(random() % humans, 1 + random() % 300, std::string(600, 'x'));
        break;
    case 10: lie.rtt = 60'000; break;
    case 11: { // what the others hold of each other
        game::SaveWriter out = header(MsgType::OrderReport);
        out.u8(static_cast<u8>(liar));
        out.u8(static_cast<u8>(humans));
        for (int i = 0; i < humans; ++i) {
            out.u32(any());
            out.u32(random() % 2 ? tick / 8 * 8 : any());
            out.u64(random());
        }
        return std::move(out.buf);
    }
    case 13: {
        NetControl control{.kind = static_cast<u8>(1 + random() % 8), .value = static_cast<u8>(random() % 8)};
        if (control.kind == NetControl::InputDelay) control.value = random() % 2 ? 1 : 60;
        lie.batches.push_back({liar, tick + 1 + static_cast<u32>(random() % 9), {}, {control, control}});
        break;
    }
    case 12: {
        std::vector<u8> noise = lie.bytes(liar);
        for (int i = 0; i < 5; ++i) noise[5 + random() % (noise.size() - 5)] = static_cast<u8>(random());
        return noise;
    }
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
    ASSERT_TRUE(run(700, wander, 30'000)); // 24 seconds
    EXPECT_TRUE(peers[0].session->requestPause());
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
        if (player == 0 && std::exchange(last, world.ticks) != world.ticks) {
            if (since != 0 && world.ticks > 20) longest = std::max(longest, network->now - since);
            since = network->now;
        }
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

// No two players get the same orders from him, nor any that he stands by.
TEST_F(Lockstep, WhoSendsDamagedPacketsHarmsHimselfAlone) {
    rate = 60;
    record.inputDelay = 6;
    for (const auto& [humans, liar] : {std::pair(3, 0), {3, 2}, {4, 0}, {4, 1}}) {
        SCOPED_TRACE(testing::Message() << humans << " players, liar " << liar);
        begin(humans);
        network->delay = 60;
        network->lost = 5;
        std::mt19937 random(3);
        network->tamper = [&, liar = liar](int from, int, std::vector<u8>& datagram) {
            for (int i = 0; from == liar && i < 4; ++i)
                datagram[random() % datagram.size()] = static_cast<u8>(random());
        };
        run(600, [&, liar = liar](int player, game::World& world) {
            if (player != liar) return wander(player, world);
            if (world.ticks % 20 != 0 || !world.pending.empty()) return;
            for (const int slot : slots[liar]) world.orderMove(liar, slot, 30 + slot % 8, 30);
        });
        expectOthersPlayOn(600, liar, humans);
    }
}

// He reports of orders at ticks that nobody has reached yet: the others must not wait for them.
TEST_F(Lockstep, WhoReportsOfOrdersToComeThrowsNobodyOut) {
    rate = 60;
    record.inputDelay = 6;
    for (const unsigned seed : {1u, 2u, 3u}) {
        begin(3);
        network->delay = 60;
        network->lost = 5;
        std::mt19937 random(seed);
        const std::vector<u8> report = header(MsgType::OrderReport).buf;
        network->tamper = [&](int from, int, std::vector<u8>& datagram) {
            if (from != 1 || !std::ranges::starts_with(datagram, report)) return;
            const u32 now = peers[0].game->world.ticks;
            const u32 ticks[]{1, now, now + 60, now + 5000, 0xfffffffe};
            for (std::size_t i = 0; i < 3; ++i) {
                const u32 tick = ticks[random() % std::size(ticks)] / 8 * 8;
                std::memcpy(&datagram[report.size() + 2 + 16 * i + 4], &tick, 4);
            }
        };
        run(900, wander);
        expectOthersPlayOn(900, 1, 3);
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

// Two of his programs play, from some moment on with other orders, and each player knows but one of them.
TEST_F(Lockstep, WhoTellsEachSomethingElseHarmsHimselfAlone) {
    struct Case {
        int humans, liar;
        std::vector<int> deceived;
        std::pair<int, int> cut{}; // soon no longer connected
    };
    for (const Case& each : std::vector<Case>{{3, 2, {1}},
                                              {3, 0, {2}},
                                              {3, 1, {0}},
                                              {4, 3, {1}},
                                              {4, 0, {1, 3}},
                                              {4, 1, {0}},
                                              {4, 0, {1}, {1, 2}},
                                              {4, 3, {0}, {0, 1}}}) {
        SCOPED_TRACE(testing::Message() << each.humans << " players, liar " << each.liar);
        begin(each.humans, each.liar, each.deceived);
        network->delay = 30;
        u32 played[5]{};
        run(1000, [&](int machine, game::World& world) {
            const int player = machine < each.humans ? machine : each.liar;
            if (world.ticks == 600 && each.cut.second != 0) network->cut(each.cut.first, each.cut.second);
            if (std::exchange(played[machine], world.ticks) == world.ticks) return;
            if (machine == player || world.ticks < 700)
                wander(player, world);
            else if (world.ticks % 30 == 0)
                world.orderMove(player, slots[player][world.ticks / 30 % 12], 9, 50);
        });
        expectOthersPlayOn(1000, each.liar, each.humans);
    }
}

// Right about what each holds himself, wrong about what others hold.
TEST_F(Lockstep, WhoMisreportsTheOthersHarmsHimselfAlone) {
    for (const int humans : {3, 4})
        for (const int liar : {0, 1, humans - 1}) {
            SCOPED_TRACE(testing::Message() << humans << " players, liar " << liar);
            begin(humans);
            network->delay = 30;
            network->tamper = [&](int from, int to, std::vector<u8>& datagram) {
                constexpr std::size_t kHead = 7, kRow = 16, kDigest = 8;
                if (from != liar || datagram[4] != static_cast<u8>(MsgType::OrderReport)) return;
                for (int i = 0; i < humans; ++i)
                    if (i != to && i != liar) datagram[kHead + kRow * i + kDigest] ^= 0x55;
            };
            const u64 before = network->now;
            run(1000, wander);
            expectOthersPlayOn(1000, liar, humans);
            EXPECT_LT(network->now - before, 45'000u); // 40 seconds of play
        }
}

// The delay of all follows slow connections, not what one says of his.
TEST_F(Lockstep, WhoSeemsToBeFarAwayDelaysNobody) {
    record.autoDelay = true;
    rate = 60;
    begin(3);
    network->delay = 40;
    network->tamper = [](int from, int, std::vector<u8>& datagram) {
        constexpr std::size_t kEcho = 11, kRoundTrip = 21;
        if (from != 2 || datagram[4] != static_cast<u8>(MsgType::Tick)) return;
        datagram[kEcho + 1] -= 4; // a second ago
        std::fill_n(datagram.begin() + kRoundTrip, 4, u8{0x70});
    };
    ASSERT_TRUE(run(900, wander));
    EXPECT_LE(peers[0].session->inputDelay, 8u);
    expectOthersPlayOn(900, 2, 3);

    network->tamper = nullptr;
    network->slower[{1, 2}] = 160;
    ASSERT_TRUE(run(1500, wander));
    EXPECT_GT(peers[0].session->inputDelay, 12u);
}

TEST_F(Lockstep, OneAloneCannotSayThatAPlayerWhoIsThereHasLeft) {
    begin(3);
    network->delay = 30;
    ASSERT_TRUE(run(200, wander));
    NetSession::Player& gone = peers[0].session->players[2];
    gone.leftAt = gone.knownTick;
    run(600, wander);
    expectOthersPlayOn(600, 0, 3);
}

// What a player of three sends before he has played a tick.
static void withoutOrders(std::vector<u8>& datagram) {
    if (datagram.size() < 5 || datagram[4] != static_cast<u8>(MsgType::Tick)) return;
    const std::size_t hashes = 25 + 16 * 3 + 4, orders = hashes + 1 + 12 * datagram[hashes];
    datagram.resize(orders + 3);
    std::fill(datagram.begin() + static_cast<std::ptrdiff_t>(orders), datagram.end(), u8{0});
}

// Whether he says nothing whole, falls silent again and again, or keeps his orders from all or from one.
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
             {"silent at times",
              [](u64 now, int, std::vector<u8>& datagram) {
                  if (now % 2000 < 900) datagram.clear();
              },
              21'000},
             {"no orders", [](u64, int, std::vector<u8>& datagram) { withoutOrders(datagram); }, 17'000},
             {"none for one",
              [](u64, int to, std::vector<u8>& datagram) {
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
            EXPECT_LT(network->now - before, 60'000 + each.mostMs);
        }
}
