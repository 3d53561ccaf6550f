// A recorded game: how it started, every order given, and hashes to check a playback against.
#pragma once

#include "game/saves/mp_start.h"
#include "game/saves/mp_world.h"
#include "game/saves/order_stream.h"
#include "game/saves/world_state.h"

#include <span>
#include <string>
#include <vector>

namespace vyr::game {

class World;

struct ReplayCheckpoint {
    u32 tick = 0;
    u64 hash = 0;

    bool operator==(const ReplayCheckpoint&) const = default;
};

struct Replay {
    MpStart start;
    std::vector<u8> resumeWorld; // of a game that went on from a save; else empty
    u32 resumeVersion = 0;
    std::vector<StampedOrder> orders;
    std::vector<MpRecord> records;             // by tick, like the next
    std::vector<ReplayCheckpoint> checkpoints; // sync hashes
    u32 endTick = 0;
    u64 endHash = 0; // 0: not recorded
    std::string title;
    u64 writtenAt = 0; // seconds since 1970
    u32 player = 0;    // who recorded it

    bool operator==(const Replay&) const = default;
};

std::vector<u8> encodeReplay(const Replay& replay);
Replay decodeReplay(std::span<const u8> file); // throws SaveError

// Plays a replay on a world prepared from its start, one tick a step. The replay must outlive the player.
struct ReplayPlayer {
    const Replay* replay;
    OrderStream stream;
    u64 nextRecord = 0;
    u64 nextCheckpoint = 0;
    u32 endTick = 0;
    u32 checks = 0;
    u32 mismatches = 0;
    u32 firstMismatch = 0; // tick

    explicit ReplayPlayer(const Replay& toPlay);
    void step(World& world);
    bool endMatches(const World& world) const;
};

struct ReplayVerdict {
    bool ok = false;
    u32 checks = 0;
    u32 mismatches = 0;
    u32 ticks = 0;
    u32 firstMismatch = 0;
    u64 hash = 0;
};

// Plays it whole on a world prepared from its start.
ReplayVerdict verifyReplay(World& world, const Replay& replay);

} // namespace vyr::game
