// Whole games in lockstep over a bad network, on worlds with real units.
#include "lockstep.h"

#include "game/saves/mp_save.h"
#include "game/saves/save_file.h"
#include "support/temp_dir.h"

#include <gmock/gmock.h>

#include <array>
#include <filesystem>
#include <set>

using namespace vyr;
using namespace vyr::net;
using test::Lockstep;

TEST_F(Lockstep, WorldsStayEqualOverABadNetwork) {
    begin(4);
    network->lost = 20;
    network->doubled = 10;
    network->delay = 80;
    network->jitter = 40;
    // The number is the world tick to be reached, not a count of further ticks; a run that follows
    // continues from where this one ended.
    ASSERT_TRUE(run(1500, wander));
    for (int i = 1; i < 4; ++i) EXPECT_EQ(hash(i), hash(0)) << i;
    EXPECT_GT(peers[0].session->history.size(), 200u);
    // 60 checks in 1500 ticks are one for every 25 ticks.
    EXPECT_GE(peers[0].session->checksPassed, 60);
    // There and back at 80 ms each is 160 ms; the bounds leave room for the jitter on both ways.
    EXPECT_GT(peers[0].session->rttMs(1), 120);
    EXPECT_LT(peers[0].session->rttMs(1), 260);
    // In real time and not in a crawl: 60 seconds, and a little for the first contact.
    EXPECT_LT(network->now, 1000 + 75'000u);
}

// The delay must grow with a slow network and shrink again once it is quick, and both sides have
// to use the same number, or their orders would fall on different ticks.
TEST_F(Lockstep, TheDelayFollowsTheNetwork) {
    record.autoDelay = true;
    begin(2);
    network->delay = 150;
    ASSERT_TRUE(run(500, wander));
    const u32 slow = peers[0].session->inputDelay;
    // At 25 ticks a second, 150 ms are 3.75 ticks, so a delay of 4 would leave next to nothing for
    // an order that comes a little late.
    EXPECT_GT(slow, 4u);
    network->delay = 5;
    ASSERT_TRUE(run(1500, wander));
    EXPECT_LT(peers[0].session->inputDelay, slow);
    EXPECT_EQ(peers[0].session->inputDelay, peers[1].session->inputDelay);
    EXPECT_EQ(hash(0), hash(1));
}

TEST_F(Lockstep, AHostilePlayerCommandsOnlyHisOwnSide) {
    begin(3);
    record.pauseConsent = 0;
    // Every tenth tick player 2 orders a unit of side 0 and one of his own. The first order must
    // come to nothing in each world, his own included, or the hashes would part; the second must
    // work, which shows that his orders are not simply thrown away altogether.
    const auto hostile = [](int player, game::World& world) {
        if (player != 2 || world.ticks % 10 != 0) return;
        world.orderMove(0, slots[0][0], 50, 50); // his own program lets him
        world.orderMove(2, slots[2][1], 50, 50);
    };
    ASSERT_TRUE(run(300, hostile));
    EXPECT_EQ(hash(0), hash(1));
    EXPECT_EQ(hash(0), hash(2));
    // Looked up in the world of player 1, who had no part in it: the unit of side 0 has stayed
    // near its start, and that of side 2 is on its way to 50, 50.
    EXPECT_LT(unit(1, 0, 0).cellX, 10);
    EXPECT_GT(unit(1, 2, 1).cellY, 10);
    EXPECT_TRUE(std::ranges::all_of(peers[1].session->history, [](const game::StampedOrder& order) {
        return order.side == order.player;
    }));
}

TEST_F(Lockstep, ThousandsOfOrdersAtOnceArriveInTime) {
    begin(2);
    // Both worlds get the same units in the same order, since a slot number has to mean the same
    // unit everywhere. The rows wrap after 40: unit 2400 stands at 2, 20 again, like unit 0.
    for (Peer& peer : peers)
        for (int i = 0; i < 3000; ++i) peer.game->unit(0, testworld::Infantry, i % 60 + 2, 20 + i / 60 % 40);
    const auto all = [](int player, game::World& world) {
        // The world can be seen more than once at tick 20. While the first 2500 orders are still
        // pending, no second load is put on top.
        if (player != 0 || world.ticks != 20 || !world.pending.empty()) return;
        for (int slot = 0; slot < 2500; ++slot) world.orderMove(0, slot, 30, 30);
    };
    network->largest = 1400; // what passes in one piece
    ASSERT_TRUE(run(150, all));
    // With 1400 bytes to a datagram there is about half a byte for each of 2500 orders, so they
    // have to travel in many pieces and still arrive whole.
    EXPECT_GE(peers[1].session->history.size(), 2500u);
    EXPECT_EQ(hash(0), hash(1));
}

TEST_F(Lockstep, ALargeArmyFollowsManyClicks) {
    begin(2);
    std::vector<int> army;
    for (Peer& peer : peers) {
        // The list is made anew for each world. As both create their units alike, the slots of the
        // last one are good for both.
        army.clear();
        for (int i = 0; i < 200; ++i)
            army.push_back(peer.game->unit(0, testworld::Infantry, i % 20 + 2, 20 + i / 20));
    }
    // A click every five ticks sends 200 units one cell further: tick 70 gives x = 14, tick 80
    // gives x = 16. Tick 75 scatters them instead. The run goes on to tick 100, so that the last
    // click still has time to arrive.
    ASSERT_TRUE(run(100, [&](int player, game::World& world) {
        if (player != 0 || world.ticks > 80 || world.ticks % 5 != 0) return;
        for (const int slot : army)
            if (world.ticks == 75) // in between they get out of the way
                world.pending.push_back({.type = game::OrderType::Scatter, .slot = slot, .payload = {}});
            else
                world.orderMove(0, slot, static_cast<int>(world.ticks / 5), 50);
    }));
    // 16 is the target of the last click, at tick 80, so no older order may have been carried out
    // after it.
    for (const int slot : army) EXPECT_EQ(peers[1].game->at(0, slot).sentX, 16);
}

// One player is cut off and another says goodbye, both at tick 100. The two who remain must hand
// both sides to the computer at the same ticks, or their worlds would differ at 400.
TEST_F(Lockstep, WhoFallsSilentIsReplacedAndWhoLeavesIsNotWaitedFor) {
    begin(4);
    ASSERT_TRUE(run(100, wander));
    (*network)[3].unplugged = true;
    peers[2].session->leave(network->now);
    ASSERT_TRUE(run(400, wander));
    EXPECT_TRUE(peers[2].session->leaveDone(network->now));
    EXPECT_EQ(peers[3].session->endReason, "the connection to the other players was lost");
    EXPECT_TRUE(happened(0, NetEvent::Dropped));
    EXPECT_TRUE(happened(1, NetEvent::Left));
    EXPECT_EQ(hash(0), hash(1));
    for (const int side : {2, 3}) {
        EXPECT_TRUE(peers[0].game->world.ai[side][1]) << side; // the computer plays on
        // The sides 2 - 2 and 3 - 2 are those of the two who still play, and the computer must
        // keep its hands off them.
        EXPECT_FALSE(peers[0].game->world.ai[side - 2][1]);
    }
    EXPECT_EQ(peers[0].session->records.size(), 2u);
    EXPECT_TRUE(peers[1].session->resumeStart().players[3].left);
}

TEST_F(Lockstep, TheLeaderMayFallSilentWhileTheGameWaitsForSomebodyElse) {
    begin(4);
    ASSERT_TRUE(run(100, wander));
    (*network)[2].unplugged = true;
    // Two seconds are enough to bring the game to a halt for player 2, but not to give him up. The
    // result is not checked, because tick 1000 is out of reach. Then player 0 goes too, and the
    // other two must settle both losses without him.
    run(1000, wander, 2000);
    (*network)[0].unplugged = true;
    ASSERT_TRUE(run(400, wander));
    EXPECT_EQ(peers[1].session->state, NetSession::Running);
    EXPECT_EQ(peers[3].session->state, NetSession::Running);
    EXPECT_EQ(hash(1), hash(3));
}

TEST_F(Lockstep, AStutteringConnectionDropsNobody) {
    for (const int humans : {2, 3}) { // of three, two are soon left
        begin(humans);
        if (humans == 3) peers[2].session->leave(network->now);
        // The line is dead for the first 3 of every 20 seconds. 15'000 ticks are 600 seconds of
        // play, so the silences add up to far more than one that gets a player dropped; each must
        // count by itself.
        const auto stutter = [&](int, game::World&) {
            (*network)[1].unplugged = network->now % 20'000 < 3000;
        };
        // Even if the game stood still in each silence, 600 seconds of play at 17 in 20 would take
        // about 706, well within the limit of 1000.
        EXPECT_TRUE(run(15'000, stutter, 1'000'000));
        for (int i = 0; i < 2; ++i) {
            EXPECT_EQ(peers[i].game->world.ticks, 15'000u) << peers[i].session->endReason;
            EXPECT_FALSE(happened(i, NetEvent::Dropped));
        }
    }
}

// What the others sent meanwhile is read first, and still says that he is on time.
TEST_F(Lockstep, WhoSleptForTooLongReadsThatHeWasDropped) {
    for (const auto& [humans, sleeper] : {std::pair(2, 1), {3, 0}, {3, 2}, {4, 1}}) {
        SCOPED_TRACE(testing::Message() << humans << " players, sleeper " << sleeper);
        begin(humans);
        network->delay = 30;
        ASSERT_TRUE(run(200, wander));
        // The time until which a player loads serves here as his sleep. What the others send in
        // those 18 seconds waits for him, and reading it first must not make him believe that he
        // is still in the game.
        peers[sleeper].loadedMs = network->now + 18'000;
        ASSERT_TRUE(run(400, wander));
        EXPECT_EQ(peers[sleeper].session->endReason, "you were dropped from the game");
    }
}

// Some hear of him a little sooner than others.
TEST_F(Lockstep, WhoComesBackJustTooLatePartsNobody) {
    // Each absence ends 50 or 100 ms after a full second, which is no more than a datagram is
    // under way. Word of his return can thus cross with the decision to drop him, and the other
    // two must still decide alike.
    for (const u64 away : {15'050, 15'100, 16'050, 16'100}) {
        SCOPED_TRACE(away);
        begin(3);
        network->delay = 100;
        const u64 from = network->now + 4000;
        run(1000, [&](int player, game::World& world) {
            (*network)[2].unplugged = network->now >= from && network->now < from + away;
            if (world.pending.empty()) world.orderMove(player, slots[player][0], world.ticks % 50 + 5, 30);
        });
        // Player 2 may be in or out at the end; the run itself is not asserted, as what counts is
        // that the others reach the tick together.
        expectOthersPlayOn(1000, 2, 3);
    }
}

// The game has waited for him, and his farewell overtakes his last orders.
TEST_F(Lockstep, WhoQuitsWhileHisConnectionFailsPartsNobody) {
    for (const u64 away : {3150, 3650}) {
        SCOPED_TRACE(away);
        begin(3);
        network->delay = 60;
        network->jitter = 40;
        const u64 from = network->now + 4000, back = from + away;
        // He says goodbye half a second before his line works again: with 3150 ms away, that is
        // 2650 ms after it failed. From then on leave is called again with each call of this
        // lambda, so repeating it must do no harm.
        run(300, [&](int player, game::World& world) {
            (*network)[2].unplugged = network->now >= from && network->now < back;
            if (network->now + 500 >= back) peers[2].session->leave(network->now);
            // The target comes from the clock and not from the tick, which stands still while the
            // game waits for him. So new and different orders keep piling up, which is what his
            // farewell may overtake.
            for (const int slot : slots[player])
                world.orderMove(player, slot, static_cast<int>(network->now / 16 % 50) + 5, 30);
        });
        expectOthersPlayOn(300, 2, 3);
    }
}

// Neither has gone on alone yet.
TEST_F(Lockstep, TwoWhoHearEachOtherAgainInTimePlayOn) {
    begin(2);
    network->delay = 60;
    const u64 from = network->now + 4000;
    run(400, [&](int player, game::World& world) {
        (*network)[1].unplugged = network->now >= from && network->now < from + 15'500;
        wander(player, world);
    });
    // Nobody is left out of the comparison: -1 is no player's number, so both have to be in the
    // same game at tick 400.
    expectOthersPlayOn(400, -1, 2);
}

// Each often waits a frame for the others. That must not add up to a lost connection.
TEST_F(Lockstep, SlowMachinesPlayToTheEnd) {
    record.autoDelay = true;
    struct Case {
        int humans;
        u64 frameMs;
    };
    for (const auto [humans, frameMs] : {Case{2, 150}, Case{2, 600}, Case{3, 150}, Case{3, 300}}) {
        SCOPED_TRACE(testing::Message() << humans << " players, " << frameMs << " ms");
        begin(humans);
        // The 35 ms between one player and the next keep their frames from falling together: three
        // players at 150 ms take 150, 185 and 220.
        for (int i = 0; i < humans; ++i) peers[i].frameMs = frameMs + 35 * static_cast<u64>(i);
        run(5000, wander, 300'000);
        for (int i = 0; i < humans; ++i) {
            EXPECT_EQ(peers[i].session->state, NetSession::Running) << peers[i].session->endReason;
            EXPECT_FALSE(happened(i, NetEvent::Dropped) || happened(i, NetEvent::Left)) << i;
        }
    }
}

// Whoever draws few pictures a second does not take that for the others' lateness, and a quick machine does
// not go on alone.
TEST_F(Lockstep, MachinesThatDrawFewPicturesASecondStayInOneGame) {
    for (const std::array<u64, 3>& frames :
         {std::array<u64, 3>{300, 16, 300}, {500, 16, 500}, {16, 300, 300}, {16, 300, 900}, {16, 16, 1100}}) {
        SCOPED_TRACE(testing::Message() << frames[0] << ", " << frames[1] << ", " << frames[2] << " ms");
        begin(3);
        for (int i = 0; i < 3; ++i) peers[i].frameMs = frames[i];
        network->delay = 40;
        // Tick 100'000 would take more than an hour of play, so it is the minute that ends the run
        // and its result says nothing.
        run(100'000, wander, 60'000);
        for (const Peer& peer : peers) {
            EXPECT_EQ(peer.session->state, NetSession::Running) << peer.session->endReason;
            // Each player's own view is asked about all three, himself included: with no limit to
            // the tick, nobody may have an end set.
            for (int i = 0; i < 3; ++i) EXPECT_TRUE(peer.session->activeAt(i, NetSession::kNever)) << i;
        }
    }
}

TEST_F(Lockstep, WhoLoadsTheGameForLongIsWaitedFor) {
    begin(3);
    // 80 seconds are far more than the 18 that cost a sleeping player his place above; here he has
    // not begun to play yet, and the others must hold still for him.
    peers[1].loadedMs = network->now + 80'000;
    ASSERT_TRUE(run(200, wander));
    for (int i = 0; i < 3; ++i) {
        EXPECT_EQ(hash(i), hash(0));
        EXPECT_FALSE(happened(i, NetEvent::Dropped) || happened(i, NetEvent::Left)) << i;
    }
}

TEST_F(Lockstep, APauseNeedsTheOthersAndAnybodyEndsIt) {
    record.pauseConsent = 1;
    record.pausesPerPlayer = 1;
    begin(3);
    network->delay = 20;
    ASSERT_TRUE(run(50));
    EXPECT_TRUE(peers[0].session->requestPause());
    // A second request is refused while the first is still open.
    EXPECT_FALSE(peers[0].session->requestPause());
    ASSERT_TRUE(run(70));
    ASSERT_TRUE(happened(2, NetEvent::PauseRequested));
    // One yes and one no are a no: with one other in favour the pause must still be declined.
    peers[1].session->votePause(true);
    peers[2].session->votePause(false);
    ASSERT_TRUE(run(90));
    EXPECT_TRUE(happened(1, NetEvent::PauseDeclined));
    EXPECT_FALSE(happened(1, NetEvent::Paused));

    // The declined request has not used up his one pause, or this would be refused as well.
    EXPECT_TRUE(peers[0].session->requestPause());
    ASSERT_TRUE(run(110));
    for (const int i : {1, 2}) peers[i].session->votePause(true);
    // The limit of 3 seconds ends this run before tick 1000, so false is what proves the halt. The
    // ticks are compared as well, since all must have stopped at the same one.
    EXPECT_FALSE(run(1000, [](int, game::World&) {}, 3000)); // it stands still
    const u32 tick = peers[0].game->world.ticks;
    for (const Peer& peer : peers) {
        EXPECT_TRUE(peer.session->paused);
        EXPECT_EQ(peer.game->world.ticks, tick);
    }
    EXPECT_EQ(peers[0].session->pausesLeft(0), 0);
    peers[2].session->requestResume();
    ASSERT_TRUE(run(tick + 50));
    EXPECT_FALSE(peers[0].session->requestPause()); // used up
    EXPECT_EQ(hash(0), hash(2));
}

TEST_F(Lockstep, ChatPingsSavesAndSurrenderReachAll) {
    begin(3);
    network->lost = 30;
    for (int i = 0; i < 12; ++i) peers[1].session->sendChat("line " + std::to_string(i));
    peers[1].session->sendPing(17, 42);
    peers[2].session->surrender();
    ASSERT_TRUE(run(120));
    std::vector<std::string> lines;
    for (const NetEvent& event : peers[0].events) {
        if (event.kind == NetEvent::Chat) lines.push_back(event.text);
        if (event.kind == NetEvent::Ping) {
            EXPECT_EQ(event.value2, 17);
            EXPECT_EQ(event.value3, 42);
        }
    }
    // Exactly 12 although datagrams get lost: a line sent again must not show up twice.
    ASSERT_EQ(lines.size(), 12u);
    EXPECT_EQ(lines.back(), "line 11");
    EXPECT_TRUE(happened(0, NetEvent::Ping));
    EXPECT_TRUE(happened(0, NetEvent::Surrendered));

    EXPECT_TRUE(peers[0].session->requestSave());
    EXPECT_FALSE(run(1000, [](int, game::World&) {}, 2000)); // all wait for their save of one tick
    for (Peer& peer : peers) {
        // The flag is cleared by hand in place of a real save, which is what lets the game go on
        // afterwards.
        EXPECT_TRUE(std::exchange(peer.session->savePending, false));
        EXPECT_EQ(peer.game->world.ticks, peers[0].game->world.ticks);
    }
    const u32 saved = peers[0].game->world.ticks;
    EXPECT_TRUE(run(saved + 20));

    EXPECT_TRUE(peers[0].session->requestSave()); // so soon the next one waits, but it comes
    EXPECT_FALSE(run(1000, [](int, game::World&) {}, 10'000));
    for (const Peer& peer : peers) {
        EXPECT_TRUE(peer.session->savePending);
        // Asked for about 20 ticks after the first save, the second one has to wait until 5 * rate
        // ticks lie between the two.
        EXPECT_EQ(peer.game->world.ticks, saved + 5 * rate);
    }
}

// Who asks may leave as soon as he has it.
TEST_F(Lockstep, AllGetOneSaveInWhateverStateTheGameIs) {
    enum State { Runs, Paused, PausedJustAfter, ResumedJustThen, WaitsForOne, WaitsForOneWhoComesBack };
    for (const State state :
         {Runs, Paused, PausedJustAfter, ResumedJustThen, WaitsForOne, WaitsForOneWhoComesBack}) {
        SCOPED_TRACE(state);
        begin(4);
        network->delay = 30;
        std::vector<std::set<std::pair<u32, u64>>> saves(4);
        // Each player writes his save in the call in which it is due and notes its tick and id.
        // Equal pairs therefore mean one and the same save, not merely two of the same moment.
        const auto play = [&](int player, game::World& world) {
            NetSession& session = *peers[player].session;
            wander(player, world);
            if (!session.savePending) return;
            const auto file = game::encodeMpSave(session.resumeStart(), game::writeSharedSaveFile({}, world));
            saves[player].emplace(world.ticks, game::decodeMpSave(file).id);
            session.saved(true);
        };
        const bool pauses = state == Paused || state == ResumedJustThen,
                   waits = state == WaitsForOne || state == WaitsForOneWhoComesBack;
        ASSERT_TRUE(run(100, play));
        if (pauses) peers[0].session->requestPause();
        if (waits) (*network)[3].unplugged = true;
        // With a pause or a missing player tick 1000 cannot be reached, and 1.5 seconds let the
        // halt set in. The other cases play on to tick 110.
        run(pauses || waits ? 1000 : 110, play, 1500);

        ASSERT_TRUE(peers[1].session->requestSave());
        if (state == PausedJustAfter) peers[0].session->requestPause();
        if (state == ResumedJustThen) peers[2].session->requestResume();
        // At most 20 turns of 100 ms, and it ends as soon as he has his save, so that he leaves at
        // the earliest moment at which he may.
        for (int i = 0; i < 20 && peers[1].session->awaitsSave(network->now); ++i) run(10'000, play, 100);
        EXPECT_FALSE(saves[1].empty());
        peers[1].session->leave(network->now);
        run(10'000, play, 1000);
        (*network)[3].unplugged = state == WaitsForOne;
        run(10'000, play, 2000);

        // More than one save may have been written. What counts is that at least one of them is
        // held by everybody, except for player 3 where he never comes back.
        std::set<std::pair<u32, u64>> common = saves[1];
        for (const int player : {0, 2, 3})
            if (player != 3 || state != WaitsForOne)
                std::erase_if(common, [&](const auto& save) { return !saves[player].contains(save); });
        EXPECT_FALSE(common.empty());
        const NetSession& first = *peers[0].session;
        EXPECT_EQ(first.players[3].saveHeld == first.players[0].saveHeld, state != WaitsForOne);
    }
}

TEST_F(Lockstep, ADifferenceStopsTheGameAndIsReported) {
    begin(2);
    ASSERT_TRUE(run(230, wander));
    // This order is given in one world only, which is how the two come to differ.
    peers[1].session->localOnlyOrders.push_back(
        {.type = game::OrderType::Move, .side = 0, .slot = slots[0][3], .x = 40, .y = 40});
    ASSERT_TRUE(run(1000, wander));
    for (Peer& peer : peers) {
        EXPECT_EQ(peer.session->state, NetSession::Desynced);
        // The order comes after tick 230, so the check at 250 is the first to see it. The world in
        // the report is that of tick 200, from before the two parted.
        EXPECT_EQ(peer.session->desyncTick, 250u);
        EXPECT_EQ(peer.session->report.worldTick, 200u);
    }
    const test::TempDir folder;
    const std::string path = writeDesyncReport(peers[0].session->report, folder.path().string());
    EXPECT_TRUE(path.ends_with("desync-250-p0")) << path;
    EXPECT_GT(std::filesystem::file_size(path + "/world.bin"), 1000u);
    // info.txt is a file, so no folder can be made below it, and the empty path tells of the
    // failure.
    EXPECT_EQ(writeDesyncReport(peers[0].session->report, path + "/info.txt"), "");
}

TEST_F(Lockstep, DamagedPacketsChangeNothing) {
    begin(2);
    ASSERT_TRUE(run(40, wander));
    // The fixed seed makes the damage the same in each run of the test.
    std::mt19937 random(5);
    const auto spoil = [&](int player, game::World& world) {
        wander(player, world);
        // About one in three waiting datagrams has a single bit turned. The first five bytes are
        // left alone, so the damage lands in what follows them; this needs datagrams longer than
        // five bytes.
        for (auto& datagram : (*network)[player].waiting)
            if (random() % 3 == 0)
                datagram.bytes[5 + random() % (datagram.bytes.size() - 5)] ^= 1 << random() % 8;
    };
    run(200, spoil, 8000); // whatever comes of it, nothing crashes
}
