// Hashes of the world, compared between the players; and what is kept when they differ.
#include "game/saves/world_state.h"
#include "game/world/world.h"
#include "net/session.h"

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <format>
#include <fstream>

namespace vyr::net {

namespace {

// Three snapshots taken four hashes apart reach 8 to 11 hashes back. A whole world is far bigger
// than its hash, so fewer of them are kept.
constexpr std::size_t kHashesKept = 16, kSnapshotsKept = 3;
constexpr u32 kSnapshotEvery = 4;                 // hashes
constexpr std::ptrdiff_t kOrdersReported = 65536; // as many as a list of orders may hold

} // namespace

// 0 stands for a tick that is not held, so whoever must tell that from a real hash asks hashes_
// itself, as compare does.
u64 NetSession::hashAt(u32 tick) const {
    const auto found = hashes_.find(tick);
    return found == hashes_.end() ? 0 : found->second;
}

void NetSession::recordHash(const game::World& world) {
    const u32 interval = std::max(start.syncInterval, 1u);
    u64 hash = 0;
    // The choice rests on the tick and the common interval alone, so all machines take the same
    // branch at the same tick. With an interval of 20, tick 160 gives 8 % 4 = 0 and a snapshot,
    // tick 180 gives 1 and only a hash.
    if (currentTick / interval % kSnapshotEvery == 0) {
        game::SaveWriter snapshot;
        scratch_.buf.clear();
        writeSyncAndSnapshot(world, scratch_, snapshot);
        snapshots_.emplace_back(currentTick, std::move(snapshot.buf));
        if (snapshots_.size() > kSnapshotsKept) snapshots_.pop_front();
        hash = game::fnv1a64(scratch_.buf);
    } else {
        hash = worldSyncHash(world, scratch_);
    }
    hashes_[currentTick] = hash;
    if (hashes_.size() > kHashesKept) hashes_.erase(hashes_.begin());
    checkpoints_.push_back({currentTick, hash});
    lastHashedTick_ = currentTick;
    for (LinkState& link : links) {
        // A peer that is ahead sent its hash for this tick before there was one here to hold
        // against it. compare parked it, and now it is taken out and judged.
        if (const auto early = link.pendingHashes.extract(currentTick))
            compare(link, currentTick, early.mapped());
        // What was parked for earlier ticks can no longer be matched; later ticks stay for the
        // hashes to come.
        link.pendingHashes.erase(link.pendingHashes.begin(), link.pendingHashes.lower_bound(currentTick));
    }
    dirty_ = true;
}

// Gets hashes straight from a packet or, once this machine has caught up, from recordHash. It only
// marks the link as odd and leaves the session's state alone.
void NetSession::compare(LinkState& link, u32 tick, u64 hash) {
    if (tick <= firstTick()) return;
    const u64 own = hashAt(tick);
    if (!hashes_.contains(tick)) {
        // Only a tick still ahead of the last hash is worth parking, and furthestTick() bounds how
        // many a peer can make this machine hold.
        if (tick > lastHashedTick_ && tick <= furthestTick()) link.pendingHashes[tick] = hash;
        return;
    }
    // Packets repeat their hashes, newest first. Once 400 was compared, 380 and 360 behind it are
    // skipped, and no check counts twice.
    if (tick <= link.lastCompared) return;
    link.lastCompared = tick;
    if (own == hash) {
        ++checksPassed;
        link.oddTick = 0; // only a packet was damaged
        return;
    }
    // The first odd tick stays until a later match clears it, so the detail names where the
    // trouble began.
    if (link.oddTick != 0) return;
    link.oddTick = tick;
    link.oddDetail = cut(std::format("tick {}: {} has {:016x}, {} has {:016x}", tick, playerName(localPlayer),
                                     own, playerName(link.player), hash),
                         159);
}

// Only the first difference counts: all later ones follow from it.
void NetSession::enterDesync(u32 tick, const std::string& detail) {
    if (desyncTick != 0 || state == Finished) return;
    desyncTick = tick;
    state = Desynced;
    dirty_ = true;
    if (links.size() > 1) local().leftAt = local().knownTick; // the others may go on
    report.tick = tick;
    report.detail = detail;
    report.start = encodeStart(start);
    // Keeps the end of a long history: of 70000 orders the first 4464 are left out.
    const std::ptrdiff_t from = std::max<std::ptrdiff_t>(std::ssize(history) - kOrdersReported, 0);
    report.orders = game::encodeOrders(std::span(history).subspan(static_cast<std::size_t>(from)));
    report.localHash = hashAt(tick);
    // Snapshots run from old to new, so the last one copied is the newest not after the tick. With
    // 240, 320 and 400 held, a desync at 380 reports the world of 320.
    for (const auto& [at, world] : snapshots_) {
        if (at > tick) continue;
        report.worldTick = at;
        report.world = world;
    }
    events.push_back({.kind = NetEvent::Desync, .text = detail});
}

// Returns the folder it wrote, or an empty string when the folder or one of the files failed.
std::string writeDesyncReport(const DesyncReport& report, const std::string& folder) {
    namespace fs = std::filesystem;
    const fs::path path = fs::path(folder) / std::format("desync-{}-p{}", report.tick, report.player);
    std::error_code error;
    fs::create_directories(path, error);
    if (error) return "";
    const auto write = [&](const char* name, const auto& bytes) {
        std::ofstream out(path / name, std::ios::binary | std::ios::trunc);
        out.write(reinterpret_cast<const char*>(bytes.data()), std::ssize(bytes));
        // Closed before the check, because a full disk may only show when the buffer is flushed.
        out.close();
        return out.good();
    };
    const bool written = write("world.bin", report.world) && write("orders.bin", report.orders) &&
                         write("start.bin", report.start);
    const std::string info =
        std::format("Corvane multiplayer desync report\ntick: {}\ndetail: {}\nlocal player: {}\n"
                    "local sync hash at that tick: {:016x}\n"
                    "world.bin: saveWorldState at tick {} (diff with the other player's)\n"
                    "orders.bin: encodeOrders of every order executed so far; start.bin: encodeStart\n",
                    report.tick, report.detail, report.player, report.localHash, report.worldTick);
    // The text is written even if a binary file failed: it stands first in the condition.
    return write("info.txt", info) && written ? path.string() : "";
}

// The record of a game that goes on from a save made now.
game::MpStart NetSession::resumeStart() const {
    // Sides, names and rules come from the old start; tick, delay, used pauses and departures are
    // those of now.
    game::MpStart resumed = start;
    resumed.startTick = currentTick;
    resumed.inputDelay = static_cast<i32>(inputDelay);
    resumed.savedGame = 0;
    for (std::size_t i = 0; i < players.size(); ++i) {
        resumed.players[i].pausesUsed = players[i].pausesUsed;
        // A later farewell may not be known everywhere yet.
        resumed.players[i].left = resumed.players[i].human && players[i].leftAt < currentTick;
    }
    return resumed;
}

game::Replay NetSession::replay() const {
    game::Replay replay;
    replay.start = start;
    replay.orders = history;
    replay.records = records;
    // recordHash adds to this list without trimming it, unlike hashes_, so a replay can be checked
    // along its whole length.
    replay.checkpoints = checkpoints_;
    replay.endTick = currentTick;
    replay.player = static_cast<u32>(localPlayer);
    return replay;
}

} // namespace vyr::net
