// Replays of games on the sample data, checked by the program as a player would have it done.
#include "game/computer/scripted_players.h"
#include "platform/app/app.h"
#include "platform/multiplayer/start_records.h"
#include "support/temp_dir.h"

#include <gtest/gtest.h>

#include <ctime>

using namespace vyr;
using namespace vyr::platform;

namespace {

const std::string kData = CORVANE_SAMPLE_DIR "/data";

game::MpStart twoPeople(const char* map, int opponents) {
    GameStart request;
    request.map = map;
    request.skirmish = true;
    request.opponents = opponents;
    return hotSeatStart(request, {0, 1}, Settings(), 77, {});
}

// Recorded as a peer of a network game would.
game::Replay playAndRecord(const game::MpStart& start, int ticks) {
    game::Replay replay;
    replay.start = start;
    const GameData data = loadGameData(kData, gameStartOf(replay.start));
    const std::unique_ptr<game::World> world = makeMpWorld(data, replay.start);
    game::OrderStamper stamper{.inputDelay = replay.start.inputDelay};
    game::OrderStream stream;
    for (int tick = 0; tick < ticks; ++tick) {
        for (const int side : {start.sideOf(0), start.sideOf(1)})
            mpScriptedOrders(*world, side, world->ticks);
        // Each order goes two ways: a copy into the replay, then the order itself into the stream
        // that the world is stepped with. The copy has to come first, as the move leaves nothing
        // to rely on.
        for (game::StampedOrder& order : stamper.collect(*world)) {
            replay.orders.push_back(order);
            stream.add(std::move(order));
        }
        stepWithStream(*world, stream);
        // Keeps the stream from growing with the length of the game; the replay has its own
        // copies.
        stream.dropBefore(world->ticks + 1);
        if (world->ticks % replay.start.syncInterval == 0)
            replay.checkpoints.push_back({world->ticks, worldSyncHash(*world)});
    }
    replay.endTick = world->ticks;
    replay.endHash = worldSyncHash(*world);
    return replay;
}

// Writes the bytes to a temporary file and runs the program on it, as from the command line. The
// directory lives until the run is over. The result is the exit code: 0 for a game that comes out
// the same, 1 for a file that is refused, 2 for a game that comes out differently.
int verify(const std::vector<std::uint8_t>& file) {
    const test::TempDir dir;
    const std::string path = (dir / "game.vyrrep").string();
    test::writeText(path, {file.begin(), file.end()});
    const char* arguments[] = {"corvane",  "--data",     kData.c_str(),
                               "--replay", path.c_str(), "--replay-verify"};
    return App(parseArgs(static_cast<int>(std::size(arguments)), arguments)).run();
}

} // namespace

TEST(ReplayVerify, TellsDamageFromAnotherGame) {
    game::Replay replay = playAndRecord(twoPeople("4PLAY1.MAP", 2), 1500);
    std::vector<std::uint8_t> file = encodeReplay(replay);
    EXPECT_EQ(verify(file), 0);
    file[file.size() / 2] ^= 1;
    EXPECT_EQ(verify(file), 1);
    // Encoded anew the file is whole, but the game now begins with 100 credits more and no longer
    // leads to the recorded hashes.
    replay.start.credits += 100;
    EXPECT_EQ(verify(encodeReplay(replay)), 2);
    // The credits are still changed here, so 1 instead of 2 shows that the map's name alone gets
    // the file refused.
    replay.start.map = "../maps/4PLAY1.MAP";
    EXPECT_EQ(verify(encodeReplay(replay)), 1);
}

// The second player of a mission gets a base that the mission itself does not have.
TEST(ReplayVerify, PlaysAMissionForTwo) {
    game::MpStart start = twoPeople("", 0);
    start.mission = "V4V1.MAP";
    start.missionSide = 0;
    start.players[1].side = 3;
    start.coopMode = 2;
    start.partnerSpawnX = start.partnerSpawnY = 30;
    const game::Replay replay = playAndRecord(start, 1500);
    EXPECT_GT(replay.orders.size(), 0u);
    EXPECT_EQ(verify(encodeReplay(replay)), 0);
}

// To check a game takes about as long as to play it.
TEST(SlowReplayVerify, ALongGameTakesSeconds) {
    // std::clock counts processor time, so waiting for other programs does not disturb the
    // comparison. If playing took 4 seconds, checking must stay below 12.
    const std::clock_t start = std::clock();
    const game::Replay replay = playAndRecord(twoPeople("4PLAY1.MAP", 2), 30000);
    const std::clock_t played = std::clock();
    EXPECT_EQ(verify(encodeReplay(replay)), 0);
    EXPECT_LT(std::clock() - played, 3 * (played - start));
}
