// Where missions, maps and campaigns lie. Every look-up returns a path, or an empty text for "not found".
//
// Names come from downloaded missions and from other players: one that could leave its folder (absolute, or
// with a ".." element) finds nothing. Paths are joined as they are written, never normalised, so that two
// look-ups of one file give the same text.
#pragma once

#include "formats/text/mission_ini.h"

#include <array>
#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <vector>

namespace vyr::formats {

struct BuiltinMission {
    std::string iniPath;
    std::string misPath;      // empty: missing
    std::string mapPath;      // likewise
    std::string folder;       // empty: no such mission
    std::string baseMap;      // the map the .ini names, without its extension
    bool mapInFolder = false; // the mission brings its own map
};

bool isSafeName(std::string_view name);
// What a text in any code page may mean by a name: disks have theirs in UTF-8.
std::vector<std::string> diskNames(std::string_view name);
// An entry of the folder, or a regular file in it; case does not matter, sub-paths are allowed.
std::string findInFolder(const std::string& folder, const std::string& name);
std::string findFileInFolder(const std::string& folder, const std::string& name);
std::string parentFolder(const std::string& folder); // with or without a separator at its end

// What lies in a folder, by lower-cased name: for many look-ups without asking the disk again.
using FolderIndex = std::map<std::string, std::string>;
FolderIndex indexFolder(const std::string& folder);

std::string missionsDir(const std::string& dataDir); // never empty; the folder may not exist
std::string findDataMap(const std::string& dataDir, const std::string& name);
std::string findDataMission(const std::string& dataDir, const std::string& name); // its .MIS file
std::string customCampaignDir(const std::string& dataDir, const std::string& campaign);
std::string missionModsDataDir(const std::string& dataDir, const MissionIni& mission);
// The file in `primary`, else in `fallback`; an empty sub-folder means the folder itself.
std::string findOverlayFile(const std::string& primary, const std::string& fallback,
                            const std::string& subfolder, const std::string& name);
std::array<std::string, 8> loadPlayersFile(const std::string& path); // UTF-8

// The house 0 to 2 whose campaign has a mission of this name, or -1.
std::int32_t originalCampaignHouse(std::string_view stem);
BuiltinMission findBuiltinMission(const std::string& dataDir, const std::vector<std::string>& folders,
                                  const std::string& stem);

} // namespace vyr::formats
