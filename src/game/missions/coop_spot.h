// The search for a place where a second player of a mission could have a base: free ground within reach of
// the first one's, and away from enemies.
#pragma once

#include "game/missions/coop.h"

#include <optional>

namespace vyr::game {

inline constexpr int kSmallestCoopBase = 36; // cells
inline constexpr int kFarthestCoopBase = 45; // cells from the player's base

// What there was on the map, for the player who wants to know why no place was good enough.
struct CoopRoom {
    bool enemiesNear = false;              // there is a place, but too close to enemies
    std::optional<int> nearestTooFar;      // cells from the player's base
    int mostRoom = 0, mostRoomForYard = 0; // cells
};

// Sets the plan's spot, if there is one. The preview gets 2 for the region around it, 1 for its plateau.
CoopRoom chooseCoopSpot(const World& world, const formats::MisFile& mission, CoopPlan& plan,
                        std::vector<u8>* preview);

} // namespace vyr::game
