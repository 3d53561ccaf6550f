// A recorded game: how it started and every order given.
#pragma once

#include "game/saves/mp_start.h"

#include <stdexcept>
#include <string>
#include <vector>

namespace vyr::game {

class World;

struct Replay {
    MpStart start;
    std::vector<u8> resumeWorld; // of a game that went on from a save; else empty
    u32 resumeVersion = 0;
    std::vector<u8> orders; // to become the stamped orders
    u64 endHash = 0;        // 0: not recorded
    std::string title;
    u32 player = 0; // who recorded it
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
inline ReplayVerdict verifyReplay(World&, const Replay&) {
    throw std::runtime_error("replays cannot be played yet");
}

} // namespace vyr::game
