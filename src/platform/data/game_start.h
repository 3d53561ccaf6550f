// The request to start one game: filled by the menus, the command line and the network pages.
#pragma once

#include "game/saves/mp_start.h"

#include <cstdint>
#include <optional>
#include <string>

namespace vyr::platform {

struct GameStart {
    std::string map;     // file name; its stem also names the mission
    std::string tileset; // file name that replaces the mission's own
    bool skirmish = false;
    std::int32_t house = 0; // this and the next eight: of a skirmish
    std::int32_t opponents = 1;
    std::int32_t techLevel = 7;
    std::int32_t credits = 5000;
    std::int32_t units = 10;
    std::int32_t worms = 1;      // 0 off to 3 high
    std::int32_t difficulty = 1; // 0 easy, 1 normal, 2 hard
    bool crates = false;
    std::int32_t colour = 0;
    std::string title; // shown while loading and in saves; empty: the map
    // The page the menu returns to: 3 a community campaign (its row in originIndex), 4 the community mission
    // communityId; any other value an ordinary page.
    std::int32_t origin = -1;
    std::int32_t originIndex = -1;
    std::string briefing;
    std::string communityId;
    std::int32_t playAs = -1;       // side 0 to 7; else the mission's own
    std::int32_t unitMovement = -1; // rules of this game: 1 on, 0 off, -1 as in the settings
    std::int32_t starportRetry = -1;
    std::int32_t buildTopRow = -1;
    std::int32_t modernAi = -1;
    std::optional<game::MpStart> mp; // network and hot-seat games, replays
    std::string mpSave;              // the save that mp resumes
    std::string lobbyDownload;       // folder with the map and mission files that the lobby fetched
    bool replay = false;
};

} // namespace vyr::platform
