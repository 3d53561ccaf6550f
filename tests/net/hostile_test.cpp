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
    int players = 4;
    u32 tick = 0, desyncTick = 0;
    std::vector<u32> known = std::vector<u32>(4), leftAt = std::vector<u32>(4, NetSession::kNever),
                     chat = std::vector<u32>(4), marks = std::vector<u32>(4);
    std::vector<std::pair<u32, u64>> hashes{};
    struct From {
        int player;
        u32 tick;
        std::vector<game::Order> orders{};
    };
    std::vector<From> batches{};
    std::vector<std::tuple<int, u32, std::string>> lines{};

    std::vector<u8> bytes(int sender) const {
        game::SaveWriter out = header(MsgType::Tick);
        out.u8(static_cast<u8>(sender));
        out.u8(static_cast<u8>(players));
        for (const u32 value : {1u, 0u}) out.u32(value);
        out.u16(0);
        out.u32(tick);
        out.u16(65535);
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
            out.u8(0);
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
Lie inventLie(u32 tick, std::mt19937& random) {
    Lie lie{.tick = tick};
    const u32 odd[]{0, 1, tick - 1, tick, tick + 5, tick + 50, tick + 5000, 0xfffffffe};
    const auto any = [&] { return odd[random() % std::size(odd)]; };
    const int victim = static_cast<int>(random() % 3);
    game::Order order{.type = game::OrderType::Move, .side = victim, .slot = 0, .x = 60, .y = 60};
    switch (random() % 9) {
    case 0: lie.leftAt[victim] = any(); break;
    case 1: lie.leftAt = {any(), any(), any(), NetSession::kNever}; break;
    case 2: lie.marks = {any(), any(), any(), any()}; break;
    case 3: lie.desyncTick = any(); break;
    case 4:
        for (u32 i = 0; i < 200; ++i) lie.hashes.emplace_back(tick / 50 * 50 + 50 * i, random());
        break;
    case 5:
        for (u32 i = 0; i < 30; ++i) lie.batches.push_back({victim, tick + i, {order}});
        break;
    case 6:
        order.payload.resize(60'000);
        lie.batches.push_back({victim, tick + 3, {order}});
        break;
    case 7:
        for (u32 i = 1; i < 100; ++i) lie.batches.push_back({3, any() + i * 1000});
        break;
    case 8: lie.lines = {{static_cast<int>(random() % 4), 1 + random() % 3, std::string(60'000, 'x')}}; break;
    }
    return lie;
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
    begin(4);
    network->delay = 30;
    std::mt19937 random(7);
    ASSERT_TRUE(run(1500, [&](int player, game::World& world) {
        wander(player, world);
        if (player != 3) return;
        const std::vector<u8> lie = inventLie(world.ticks, random).bytes(3);
        for (int i = 0; i < 3; ++i) (*network)[3].send(i, lie);
    }));
    for (int i = 0; i < 3; ++i) {
        EXPECT_EQ(peers[i].session->state, NetSession::Running) << peers[i].session->endReason;
        EXPECT_EQ(hash(i), hash(0));
        EXPECT_TRUE(std::ranges::none_of(peers[i].events, [](const NetEvent& event) {
            return event.player != 3 && (event.kind == NetEvent::Left || event.kind == NetEvent::Dropped);
        }));
    }
    for (int i = 0; i < 2; ++i) { // any player may end the pause that is on, but not all that will come
        EXPECT_TRUE(peers[0].session->requestPause());
        run(peers[0].game->world.ticks + 100, wander, 2000);
    }
    EXPECT_TRUE(peers[1].session->paused);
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
