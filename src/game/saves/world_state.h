// A world as bytes, and the hashes that prove two worlds equal.
//
// The shared form leaves out what may differ between the peers of one game: selections, flashes, voices and
// messages. It can be loaded like the whole form.
#pragma once

#include "game/saves/serializer.h"
#include "game/world/types.h"

#include <span>
#include <vector>

namespace vyr::game {

class World;

// Versions of the format, by what each brought. The last is the one that is written.
namespace saveversion {
inline constexpr u32 Oldest = 6;
inline constexpr u32 CampaignMaps = 7;
inline constexpr u32 GrowingPools = 8;
inline constexpr u32 AttackMoves = 9;
inline constexpr u32 ModernMovement = 10;
inline constexpr u32 Multiplayer = 11;
inline constexpr u32 CreationTicks = 12;
inline constexpr u32 Rules = 13;
inline constexpr u32 ModernAi = 15;
inline constexpr u32 ArmyWaypoints = 16;
inline constexpr u32 OrdersPutAside = 17;
} // namespace saveversion

inline constexpr u32 kSaveVersion = saveversion::OrdersPutAside;
inline constexpr u32 kOldestSaveVersion = saveversion::Oldest;

std::vector<u8> saveWorldState(const World& world);
// The same, or the shared form, after what is there already.
void appendWorldState(const World& world, SaveWriter& out, bool shared = false);
// Into a world built for the same map. Throws SaveError; the world is then half-read and of no use.
void loadWorldState(World& world, std::span<const u8> bytes, u32 version);

u64 worldStateHash(const World& world);                     // over all that a save holds
u64 worldSyncHash(const World& world);                      // over the shared form
u64 worldSyncHash(const World& world, SaveWriter& scratch); // leaves the shared form in `scratch`
// Both forms in one pass.
void writeSyncAndSnapshot(const World& world, SaveWriter& sync, SaveWriter& snapshot);

} // namespace vyr::game
