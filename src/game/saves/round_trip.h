// The proofs that a game stays the same whatever it goes through: saved and loaded half-way, or played by two
// peers that only exchange orders.
#pragma once

#include "game/world/types.h"

#include <array>
#include <cstddef>
#include <functional>
#include <memory>
#include <string>

namespace vyr::game {

class World;

using MakeWorld = std::function<std::unique_ptr<World>()>; // every call the same world

struct RoundTripResult {
    bool ok = false;
    std::string message; // the first problem
    std::size_t worldBytes = 0;
    std::size_t fileBytes = 0;
    u64 finalHash = 0;
    int divergedAtStep = -1;
    int pendingOrders = 0; // when it was saved
};

// Plays a world, saves it, loads it into a second one and plays both on. `step` may append orders; it gets
// the number of the step. The two are compared every `hashEvery` ticks and at the end.
RoundTripResult saveRoundTrip(const MakeWorld& make, int stepsBefore, int stepsAfter,
                              const std::function<void(World&, u32)>& step, int hashEvery);

struct LockstepResult {
    bool ok = false;
    std::string message;
    int ticks = 0;
    int hashChecks = 0;
    int orders = 0;
    u64 hash = 0;
    int desyncTick = -1;
};

// Appends the orders that a peer gives in one step.
using PeerOrders = std::function<void(World&, int side, int player, u32 step)>;

// Two worlds that get each other's orders in different sequences. A desyncTick above 0 slips one order into
// the second alone, at that step.
LockstepResult runLockstepPair(const MakeWorld& make, std::array<int, 2> sides, int ticks, u32 inputDelay,
                               int hashEvery, const PeerOrders& orders, int desyncTick);

} // namespace vyr::game
