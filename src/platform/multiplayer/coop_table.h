// How the missions of the game data can be played together: one mission for the lobby, or all of them as the
// co-op table.
#pragma once

#include "game/missions/coop.h"
#include "net/lobby_state.h"

#include <string>

namespace vyr::platform {

struct CoopMissionInfo {
    bool ok = false; // the mission can be played together
    std::int32_t missionSide = -1;
    std::int32_t missionHouse = 0;
    std::int32_t allySide = -1;
    std::int32_t allyHouse = 0;
    game::CoopPlan plan{.missionSide = -1};
    std::string error; // why it is not ok
};

// What the lobby offers of it; the best way to play is chosen.
void coopInto(net::LobbySettings& settings, const CoopMissionInfo& info);
CoopMissionInfo coopMissionInfo(const std::string& dataDir, const std::string& mission);
// The INI text. With a folder for reviews, a picture of each mission and its chosen spot is written there.
std::string coopTable(const std::string& dataDir, const std::string& reviewDir);

} // namespace vyr::platform
