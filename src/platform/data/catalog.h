// What can be played with one data folder: campaign missions, single missions, community campaigns and
// skirmish maps. Texts are UTF-8.
#pragma once

#include "formats/data/names.h"
#include "formats/data/string_table.h"
#include "formats/text/community.h"

#include <array>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace vyr::platform {

// The playable houses.
inline constexpr std::array kHouseNames{formats::names::kHouses[0], formats::names::kHouses[1],
                                        formats::names::kHouses[2]};

inline constexpr const char* kMapList = "MultiplayerMaps.ini"; // the skirmish maps, beside them

struct MissionInfo {
    std::string mapFile; // a game is started with it
    std::string title;
    std::string originalTitle; // not translated: it names the mission's place in a community campaign
    std::string label;         // short, for lists
    std::string author;
    std::string briefing;
    std::int32_t side = 0;   // 0 to 7, the player's
    std::int32_t house = -1; // 0 to 2, or -1: none of the playable ones
    std::int32_t number = 0;
    std::string name; // stem of the mission's files; two missions with one name are the same
    std::string campaignFolder;
    std::string modsFolder;
    std::string intelId;
    std::vector<std::string> intel; // pages
    bool hasExtension = false;      // the mission file has the section of newer missions
    std::int32_t extensionCount = 0;
    std::string builtinCampaign; // folder name of the program's own campaign it belongs to
    std::string mapName;         // of such a mission
};

struct SkirmishMap {
    std::string name; // the menus and the lobby remember a map by it
    std::string title;
    std::string mapFile;
    std::int32_t players = 0;
};

struct Catalog {
    std::array<std::vector<MissionInfo>, 3> campaignMissions; // by house
    std::vector<MissionInfo> customMissions;                  // community campaigns count in this list
    std::vector<SkirmishMap> skirmishMaps;
    std::vector<formats::CommunityCampaign> communityCampaigns;
    formats::StringTable gameText; // in the active code page

    static Catalog load(const std::string& dataDir);
};

// A skirmish map as the pages for network games list it.
struct MpMap {
    std::string mapFile;
    std::string name;
    std::string title;
    std::string detail; // what the title has in parentheses
    std::string group;  // translated heading
    std::int32_t players = 2;
    bool community = false;
};
MpMap mpMapOf(const SkirmishMap& map);

// A briefing or text of the older game, in UTF-8, as it is shown.
std::string cleanText(std::string_view text);
std::string labelFromTitle(const std::string& title);
std::string missionLabel(const std::string& label); // "Mission 3" in the player's language
// Titles in the order people expect: by words without regard to case, by numbers as numbers.
bool naturalLess(std::string_view a, std::string_view b);

} // namespace vyr::platform
