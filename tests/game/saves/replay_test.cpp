/*
 * Records a scripted game of two sides, then plays it again from an equal start and compares world
 * hashes on the way. record drives the world through an OrderStamper, an OrderStream and
 * runMpTick, and keeps the orders, records and checkpoints that verifyReplay needs. The second
 * half damages an encoded replay byte by byte to see which check answers. Playback depends on
 * twoTeams building the same world at each call.
 */
#include "game/saves/replay.h"

#include "game/computer/scripted_players.h"
#include "game/support/flat_world.h"

#include <gtest/gtest.h>

using namespace testworld;

namespace {

constexpr int kTicks = 600;

std::unique_ptr<World> twoTeams() {
    Game game;
    for (int side = 0; side < 2; ++side) {
        for (int i = 0; i < 5; ++i) game.unit(side, Tank, 10 + i * 2, 10 + side * 20);
        game.world.alliance[side][1 - side] = 1;
    }
    game.world.setHumanSides(3, true);
    game.world.orderMove(0, 999, 40, 40); // left over from before the game
    return std::make_unique<World>(std::move(game.world));
}

Replay record() {
    Replay replay;
    replay.start.players.resize(2);
    replay.title = "A game";
    replay.writtenAt = 0x100000002;
    replay.player = 1;
    replay.records = {{.tick = 300, .player = 1, .kind = 3, .side = 1}};
    const std::unique_ptr<World> world = twoTeams();
    // An order given before tick t + 1 is stamped t + 3, so those of the last two rounds are
    // recorded but fall after the end.
    OrderStamper stamper{.inputDelay = 2};
    OrderStream stream;
    for (u32 tick = 0; tick < kTicks; ++tick) {
        scriptedOrders(*world, 0, tick);
        scriptedOrders(*world, 1, tick);
        // Collecting has to come before the tick: it empties the world's pending list, so the
        // orders reach the world through the stream, at their stamped tick, as they do in
        // playback.
        stream.add(stamper.collect(*world));
        // The tick about to run is tick + 1, so the record of tick 300 is handed over once, in the
        // round where tick is 299.
        const bool given = tick + 1 == replay.records[0].tick;
        runMpTick(*world, std::span(replay.records).first(given ? 1 : 0), stream.ordersFor(tick + 1));
        if (world->ticks % 100 == 0) replay.checkpoints.push_back({world->ticks, worldSyncHash(*world)});
    }
    replay.orders = stream.all();
    replay.endTick = world->ticks;
    replay.endHash = worldSyncHash(*world);
    return replay;
}

std::string errorOfDecoding(std::span<const u8> file) {
    try {
        decodeReplay(file);
        return "";
    } catch (const SaveError& error) {
        return error.what();
    }
}

// With the right checksum, so that the change itself is met.
std::vector<u8> changed(std::vector<u8> file, std::size_t at, u8 value) {
    file[at] = value;
    // The last 8 bytes hold the sum of everything before them, lowest byte first.
    const u64 sum = fnv1a64(std::span(file).first(file.size() - 8));
    for (std::size_t i = 0; i < 8; ++i) file[file.size() - 8 + i] = static_cast<u8>(sum >> 8 * i);
    return file;
}

} // namespace

TEST(Replay, PlaysTheRecordedGame) {
    const Replay replay = decodeReplay(encodeReplay(record()));
    // Verifying plays on the world it is given, so each call needs a new one.
    const ReplayVerdict same = verifyReplay(*twoTeams(), replay);
    EXPECT_TRUE(same.ok);
    // 600 ticks with a checkpoint at each hundredth give 6.
    EXPECT_EQ(same.checks, 6u);
    EXPECT_EQ(same.ticks, static_cast<u32>(kTicks));
    EXPECT_EQ(same.hash, replay.endHash);

    // A unit more makes another game, from the first check on.
    const std::unique_ptr<World> other = twoTeams();
    other->addUnit(0, Tank, 50, 50, 50, 50, 0, 0);
    const ReplayVerdict different = verifyReplay(*other, replay);
    EXPECT_FALSE(different.ok);
    EXPECT_EQ(different.mismatches, 6u);
    EXPECT_EQ(different.firstMismatch, 100u);

    Replay open = replay;
    // Invented hashes, so both checks must fail, the first at tick 5. With endHash at 0 the end is
    // not compared, which is why the replay passes once the checkpoints are gone.
    open.checkpoints = {{5, 1}, {9, 1}};
    open.endHash = 0;
    const ReplayVerdict wrongChecks = verifyReplay(*twoTeams(), open);
    EXPECT_FALSE(wrongChecks.ok);
    EXPECT_EQ(wrongChecks.mismatches, 2u);
    EXPECT_EQ(wrongChecks.firstMismatch, 5u);
    open.checkpoints.clear();
    EXPECT_TRUE(verifyReplay(*twoTeams(), open).ok);
}

TEST(Replay, TravelsWholeAndRefusesDamage) {
    Replay replay;
    replay.start.players.resize(1);
    replay.resumeWorld = {1, 2, 3};
    replay.resumeVersion = 16;
    replay.orders = {{3, 1, 0, 0, {.side = 1}}};
    replay.records = {{4, 1, 2, 3, 0}};
    replay.checkpoints = {{5, 6}};
    const std::vector<u8> file = encodeReplay(replay);
    EXPECT_EQ(decodeReplay(file), replay);

    const std::span<const u8> bytes(file);
    EXPECT_EQ(errorOfDecoding(bytes.first(7)), "not a Corvane replay");
    EXPECT_EQ(errorOfDecoding(bytes.first(8)), "replay truncated");
    EXPECT_EQ(errorOfDecoding(bytes.first(bytes.size() - 1)), "replay checksum mismatch");
    // The sum is tested before the content, so a flipped bit gives the same answer wherever it
    // lies after the first 8 bytes.
    for (std::size_t at = 8; at < file.size(); at += 7) {
        std::vector<u8> flipped = file;
        flipped[at] ^= 1;
        EXPECT_EQ(errorOfDecoding(flipped), "replay checksum mismatch");
    }
    // Counted back from the end: 8 for the checksum, 12 for the checkpoint, 16 that begin with the
    // hash count, 11 for the record count and one record of 7, 42 for the order and 4 for its
    // count. A change in the format moves these offsets.
    const std::size_t end = file.size(), orders = end - 8 - 12 - 16 - 11 - 42 - 4;
    EXPECT_EQ(errorOfDecoding(changed(file, 8, 2)), "replay of another version");
    EXPECT_EQ(errorOfDecoding(changed(file, orders + 3, 5)), "replay: bad order count");
    // This makes the count 4 * 65536 + 1, low enough for the limit but more than the file holds.
    // The line before sets the highest byte and fails at the limit itself.
    EXPECT_EQ(errorOfDecoding(changed(file, orders + 2, 4)), "save file truncated");
    // Past the count and the 4 bytes of the tick lies the stamp's side, which now differs from
    // side 1 in the order.
    EXPECT_EQ(errorOfDecoding(changed(file, orders + 8, 2)), "replay: bad order side");
    const std::size_t records = orders + 4 + 42, checkpoints = records + 4 + 7;
    EXPECT_EQ(errorOfDecoding(changed(file, records + 3, 1)), "replay: bad record count");
    EXPECT_EQ(errorOfDecoding(changed(file, checkpoints + 3, 2)), "replay: bad hash count");
}
