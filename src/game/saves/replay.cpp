/*
 * Writes a recorded game to bytes, reads it back and plays it on a world while comparing sync
 * hashes. The fields have no tags, so encodeReplay and decodeReplay must keep the same order and
 * change together. ReplayPlayer goes through records and checkpoints with two positions that only
 * move forward, which is why both lists must be sorted by tick. verifyReplay drives it up to the
 * end tick and sums up the outcome.
 */
#include "game/saves/replay.h"

#include "game/world/world.h"

#include <algorithm>
#include <array>

namespace vyr::game {
namespace {

constexpr std::array<u8, 8> kReplayMagic{'V', 'Y', 'R', 'R', 'E', 'P', 'L', 'Y'};
constexpr u32 kVersion = 1;
constexpr u32 kMostOrders = 0x4000000;
constexpr u32 kMostRecords = 0x100000;
constexpr u32 kMostCheckpoints = 0x1000000;

// With the length in front, the reader can cut the block out and hand it on without knowing its
// contents.
void writeBlock(SaveWriter& out, std::span<const u8> bytes) {
    out.u32(static_cast<u32>(bytes.size()));
    out.bytes(bytes.data(), bytes.size());
}

u32 readCount(SaveReader& in, u32 most, const char* tooMany) {
    const u32 count = in.u32();
    if (count > most) throw SaveError(tooMany);
    return count;
}

} // namespace

std::vector<u8> encodeReplay(const Replay& replay) {
    SaveWriter out;
    out.bytes(kReplayMagic.data(), kReplayMagic.size());
    out.u32(kVersion);
    out.str(replay.title);
    out.u64(replay.writtenAt);
    out.u32(replay.player);
    writeBlock(out, encodeStart(replay.start));
    out.u32(replay.resumeVersion);
    writeBlock(out, replay.resumeWorld);
    out.u32(static_cast<u32>(replay.orders.size()));
    for (const StampedOrder& order : replay.orders) writeStampedOrder(out, order);
    out.u32(static_cast<u32>(replay.records.size()));
    // The spare byte is left out and comes back as 0.
    for (const MpRecord& record : replay.records) {
        out.u32(record.tick);
        out.u8(record.player);
        out.u8(record.kind);
        out.u8(record.side);
    }
    out.u32(static_cast<u32>(replay.checkpoints.size()));
    for (const ReplayCheckpoint& checkpoint : replay.checkpoints) {
        out.u32(checkpoint.tick);
        out.u64(checkpoint.hash);
    }
    out.u32(replay.endTick);
    out.u64(replay.endHash);
    // Computed before its own eight bytes are appended, so it covers all that stands before them,
    // the magic included.
    out.u64(fnv1a64(out.buf));
    return std::move(out.buf);
}

Replay decodeReplay(std::span<const u8> file) {
    // The size is tested first because first() may not ask for more bytes than there are.
    if (file.size() < kReplayMagic.size() ||
        !std::ranges::equal(file.first(kReplayMagic.size()), kReplayMagic))
        throw SaveError("not a Corvane replay");
    // With fewer than 16 bytes, the part before the checksum would be shorter than the magic that
    // is cut off it below.
    if (file.size() < kReplayMagic.size() + 8) throw SaveError("replay truncated");
    const std::span<const u8> checked = file.first(file.size() - 8);
    // Tested before any field is parsed, so a damaged file is reported as such and not as some odd
    // count.
    if (SaveReader(file.last(8)).u64() != fnv1a64(checked)) throw SaveError("replay checksum mismatch");

    SaveReader in(checked.subspan(kReplayMagic.size()));
    if (in.u32() != kVersion) throw SaveError("replay of another version");
    // Lists grow as they are read: a wrong count takes no more memory than the file can back.
    Replay replay;
    replay.title = in.str();
    replay.writtenAt = in.u64();
    replay.player = in.u32();
    // The inner call reads the length and the outer one takes that many bytes, so decodeStart sees
    // its own block only.
    replay.start = decodeStart(in.take(in.u32()));
    replay.resumeVersion = in.u32();
    const std::span<const u8> world = in.take(in.u32());
    replay.resumeWorld.assign(world.begin(), world.end());
    for (u32 left = readCount(in, kMostOrders, "replay: bad order count"); left > 0; --left)
        replay.orders.push_back(readStampedOrder(in, "replay: bad order side"));
    for (u32 left = readCount(in, kMostRecords, "replay: bad record count"); left > 0; --left) {
        MpRecord& record = replay.records.emplace_back();
        record.tick = in.u32();
        record.player = in.u8();
        record.kind = in.u8();
        record.side = in.u8();
    }
    for (u32 left = readCount(in, kMostCheckpoints, "replay: bad hash count"); left > 0; --left) {
        ReplayCheckpoint& checkpoint = replay.checkpoints.emplace_back();
        checkpoint.tick = in.u32();
        checkpoint.hash = in.u64();
    }
    replay.endTick = in.u32();
    replay.endHash = in.u64();
    if (in.left() > 0) throw SaveError("replay: trailing data");
    return replay;
}

// Records and checkpoints are read through the pointer, but orders are copied into the stream,
// which throws them away as they are played.
ReplayPlayer::ReplayPlayer(const Replay& toPlay) : replay(&toPlay), endTick(toPlay.endTick) {
    stream.add(toPlay.orders);
}

void ReplayPlayer::step(World& world) {
    const u32 tick = world.ticks + 1;
    // Records at 5, 9 and 9 with the world at tick 8: the first loop passes over 5, the second
    // takes both nines, and the span handed on has two entries. Records older than the step are
    // skipped without being applied, as when the world starts at a later tick.
    const std::vector<MpRecord>& records = replay->records;
    while (nextRecord < records.size() && records[nextRecord].tick < tick) ++nextRecord;
    const u64 first = nextRecord;
    while (nextRecord < records.size() && records[nextRecord].tick == tick) ++nextRecord;
    runMpTick(world, std::span(records).subspan(first, nextRecord - first), stream.ordersFor(tick));
    // The orders of this tick are done with, so the stream shrinks as the game goes on.
    stream.dropBefore(tick + 1);

    const std::vector<ReplayCheckpoint>& checkpoints = replay->checkpoints;
    for (; nextCheckpoint < checkpoints.size() && checkpoints[nextCheckpoint].tick <= tick;
         ++nextCheckpoint) {
        // The state of an earlier tick is gone, so its hash can't be compared and doesn't count as
        // a check.
        if (checkpoints[nextCheckpoint].tick < tick) continue;
        ++checks;
        if (worldSyncHash(world) == checkpoints[nextCheckpoint].hash) continue;
        // The count is tested before it grows: only the first mismatch sets the tick, later ones
        // just add up.
        if (mismatches++ == 0) firstMismatch = tick;
    }
}

bool ReplayPlayer::endMatches(const World& world) const {
    return replay->endHash == 0 || (world.ticks == endTick && worldSyncHash(world) == replay->endHash);
}

ReplayVerdict verifyReplay(World& world, const Replay& replay) {
    // Orders that were already waiting when the game began were recorded with the tick they were executed at.
    world.discardPendingOrders();
    // A world already at the end tick or past it is not stepped at all; with an end hash recorded,
    // one past it fails.
    ReplayPlayer player(replay);
    while (world.ticks < replay.endTick) player.step(world);
    const u64 hash = worldSyncHash(world);
    // Without checkpoints and end hash there is nothing to contradict the playback, and the result
    // is ok with 0 checks.
    return {.ok = player.mismatches == 0 &&
                  (replay.endHash == 0 || (world.ticks == replay.endTick && hash == replay.endHash)),
            .checks = player.checks,
            .mismatches = player.mismatches,
            .ticks = world.ticks,
            .firstMismatch = player.firstMismatch,
            .hash = hash};
}

} // namespace vyr::game
