// Several players' games in lockstep over a bad network inside the test, on worlds with real units.
#pragma once

#include "game/saves/world_state.h"
#include "game/support/flat_world.h"
#include "net/fake_network.h"
#include "net/session.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <memory>
#include <string>
#include <utility>
#include <vector>

namespace vyr::test {

using namespace net;

// Gives each player a world and a NetSession of his own and joins them over one FakeNetwork.
// begin() builds worlds that are alike and has to come before run(); changes to record or rate
// belong before it, since the sessions get their settings there. run() then plays frames on all
// machines until they reach a tick. Afterwards a test compares the worlds by hash() and looks
// through the collected events.
class Lockstep : public testing::Test {
protected:
    struct Peer {
        std::unique_ptr<testworld::Game> game;
        std::unique_ptr<NetSession> session;
        double due = 0;   // ticks
        u64 loadedMs = 0; // before, the program does nothing else
        // A larger frameMs makes a slow machine. drawnMs is the time of its last frame.
        u64 frameMs = 16, drawnMs = 0;
        std::vector<NetEvent> events;
    };

    void SetUp() override {
        record.inputDelay = 4;
        record.syncInterval = 50;
        record.autoDelay = false;
    }

    void begin(int humans) {
        // Sessions work on machines of the old network, so they have to go before it is replaced.
        peers.clear();
        record.players.clear();
        for (int i = 0; i < humans; ++i) {
            game::MpPlayer player;
            player.name = "P" + std::to_string(i);
            player.side = i;
            record.players.push_back(player);
        }
        network = std::make_unique<FakeNetwork>(humans);
        for (int i = 0; i < humans; ++i) {
            Peer& peer = peers.emplace_back();
            peer.game = std::make_unique<testworld::Game>(64, 64, 0, testworld::data(), true);
            // Each world gets the units of all sides in the same order and places. Unit 5 of side
            // 1 stands at x = 4 + 2 + 14 = 20, y = 4 + 2 = 6.
            for (int side = 0; side < humans; ++side)
                for (int unit = 0; unit < 12; ++unit)
                    slots[side][unit] = peer.game->unit(side, testworld::Tank, 4 + unit % 4 * 2 + side * 14,
                                                        4 + unit / 4 * 2);
            peer.game->world.setHumanSides(static_cast<u8>(record.humanMask()), true);
            NetConfig config{.start = record, .localPlayer = i, .host = i == 0};
            config.ticksPerSecond = rate;
            // Machine i plays player i, so both numbers of a link are the same.
            for (int other = 0; other < humans; ++other)
                if (other != i) config.links.push_back({.peer = other, .player = other});
            peer.session = std::make_unique<NetSession>((*network)[i], config, network->now);
        }
    }

    // `play` gives each machine's orders. Stops when all that still run reached the tick.
    template<class Play> bool run(u32 tick, const Play& play, u64 longestMs = 120'000) {
        // Gives up and returns false when longestMs have passed and somebody still lags behind.
        for (const u64 end = network->now + longestMs; network->now < end; network->now += 16) {
            bool all = true;
            for (int i = 0; i < std::ssize(peers); ++i) {
                Peer& peer = peers[i];
                if (network->now < peer.loadedMs) {
                    all = false;
                    continue;
                }
                NetSession& session = *peer.session;
                game::World& world = peer.game->world;
                if (network->now < peer.drawnMs + peer.frameMs) {
                    all &= world.ticks >= tick || session.state != NetSession::Running;
                    continue;
                }
                // A frame counts for at most frameMs, so time spent loading is not made up in a
                // rush. With frameMs at 100, frames come every 112 ms, the next multiple of 16,
                // and count as 100.
                const u64 passed =
                    std::min(network->now - std::exchange(peer.drawnMs, network->now), peer.frameMs);
                // The order matters: poll() takes in what has arrived, play() gives orders,
                // collect() picks them up, and flush() comes after the steps. Collecting before
                // play() would hold orders back by a frame.
                session.poll(network->now);
                play(i, world);
                session.collect(world);
                peer.due += static_cast<double>(passed) / 1000 * rate * session.paceFactor(network->now);
                // 16 ms at 25 ticks a second are 0.4 of a tick, so most frames step no world. No
                // world goes beyond tick, which lets the hashes be compared.
                for (int ticks = 0; peer.due >= 1 && ticks < 10 && world.ticks < tick; ++ticks) {
                    if (!session.canTick(world)) {
                        // While others are awaited the debt stays at 1.5 ticks. Otherwise a wait
                        // of 5 s would leave 125 ticks to run off at once.
                        peer.due = std::min(peer.due, 1.5);
                        break;
                    }
                    session.step(world);
                    peer.due -= 1;
                }
                session.flush(network->now);
                std::ranges::move(session.takeEvents(), std::back_inserter(peer.events));
                all &= world.ticks >= tick || session.state != NetSession::Running;
            }
            // A session that has ended counts as finished even short of the tick, so true alone
            // does not prove that all got there.
            if (all) return true;
        }
        return false;
    }
    bool run(u32 tick) {
        return run(tick, [](int, game::World&) {});
    }

    // Everybody moves his units about.
    static void wander(int player, game::World& world) {
        const int tick = static_cast<int>(world.ticks);
        if ((tick + 7 * player) % 20 != 0) return;
        // Orders depend only on the tick and the player. Player 1 acts at ticks 13 and 33; at 33
        // his unit 1 is sent to x = 231 % 60 + 2 = 53, y = 99 % 50 + 10 = 59. Several frames may
        // show the same tick, and the order is then repeated.
        world.orderMove(player, slots[player][tick / 20 % 12], tick * 7 % 60 + 2, tick * 3 % 50 + 10);
    }

    u64 hash(int peer) { return game::worldSyncHash(peers[peer].game->world); }
    bool happened(int peer, NetEvent::Kind kind) {
        return std::ranges::contains(peers[peer].events, kind, &NetEvent::kind);
    }
    // In one game, undisturbed by one of them.
    void expectOthersPlayOn(u32 tick, int hostile, int humans) {
        // The first player who is not the hostile one is the measure for the other worlds.
        const int first = hostile == 0 ? 1 : 0;
        for (int i = first; i < humans; ++i) {
            if (i == hostile) continue;
            EXPECT_EQ(peers[i].session->state, NetSession::Running) << i << peers[i].session->endReason;
            EXPECT_EQ(peers[i].game->world.ticks, tick) << i;
            EXPECT_EQ(hash(i), hash(first)) << i;
            for (const NetEvent& event : peers[i].events)
                EXPECT_FALSE(event.player != hostile &&
                             (event.kind == NetEvent::Left || event.kind == NetEvent::Dropped))
                    << i << " on " << event.player;
        }
    }
    const game::Unit& unit(int peer, int side, int number) {
        return peers[peer].game->at(side, slots[side][number]);
    }

    // Static so that wander() can reach it without a fixture. Four rows allow begin() at most four
    // players.
    static inline int slots[4][12]; // the same on all machines
    u32 rate = 25;                  // ticks a second
    game::MpStart record;
    std::unique_ptr<FakeNetwork> network;
    std::vector<Peer> peers;
};

} // namespace vyr::test
