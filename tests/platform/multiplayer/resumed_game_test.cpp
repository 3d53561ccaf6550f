// A saved game of several players is taken up again in a lobby that was opened for another one.
#include "game/saves/save_file.h"
#include "net/lobby_rules.h"
#include "platform/data/save_slots.h"
#include "platform/multiplayer/game_folders.h"
#include "platform/multiplayer/net_connect.h"
#include "platform/multiplayer/start_records.h"
#include "support/port.h"
#include "support/temp_dir.h"

#include <gtest/gtest.h>

#include <chrono>
#include <thread>

using namespace vyr;
using namespace vyr::platform;

// Three players save the same game, each in a folder of their own: Osprey has seat 0, and two
// players named Player have seats 1 and 2. The host then loads the save of seat 2, so a name alone
// cannot tell which seat a joiner gets.
TEST(ResumedGame, AllWhoPlayedItFindTheirOwnSeats) {
    const test::TempDir dir;
    game::MpStart played;
    played.map = "4PLAY1.MAP";
    for (const char* name : {"Osprey", "Player", "Player"}) played.players.push_back({.name = name});
    const GameStart start = gameStartOf(played);
    const GameData data = loadGameData(CORVANE_SAMPLE_DIR "/data", start);
    const auto world = makeMpWorld(data, played);
    played.startTick = 1;
    std::string error, save; // of the last player
    // The override is not bound to a player, so at() has to run right before a player saves or
    // polls.
    const auto at = [&](int player) { setSavesDirOverride((dir.path() / std::to_string(player)).string()); };
    for (int player = 0; player < 3; ++player) {
        at(player);
        save = writeMpSave(played, saveMetaOf(start, player), *world, error);
        ASSERT_NE(save, "") << error;
    }

    const std::uint16_t port = test::ownPort();
    const auto host = NetConnect::host({}, {.name = "Player"}, port, 1, error); // on a map for two
    ASSERT_TRUE(host) << error;
    ASSERT_TRUE(host->hostLoad(save, error)) << error;
    std::uint64_t now = 1000;
    std::vector<std::unique_ptr<NetConnect>> joiners;
    for (const char* name : {"Osprey", "Player"})
        joiners.push_back(NetConnect::join("127.0.0.1:" + std::to_string(port), name, 1, now, error));
    const auto seated = [&] {
        const net::LobbyState& lobby = host->lobby();
        const std::vector<int> seats = net::lobbySeats(lobby);
        if (seats.size() != 3) return false;
        // The joiners may arrive in either order. With Osprey in row 1, row 2 must hold seat 1;
        // with Osprey in row 2, 3 - 2 gives row 1 for the other.
        const int osprey = lobby.rows[1].name == "Osprey" ? 1 : 2;
        return seats[0] == 2 && seats[osprey] == 0 && seats[3 - osprey] == 1;
    };
    // The wait ends once the seats are right, or after 20,000 rounds, which move now on by
    // 200,000.
    for (int i = 0; i < 20'000 && !seated(); ++i, now += 10) {
        host->poll(now);
        for (int player = 0; player < 2; ++player) {
            at(player);
            joiners[player]->poll(now);
        }
        std::this_thread::sleep_for(std::chrono::milliseconds(2));
    }
    EXPECT_TRUE(seated()) << host->statusLines().back();
    setSavesDirOverride("");
}
