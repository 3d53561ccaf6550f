/*
 * Finds missions, maps and campaign folders on disk from names whose case and code page may differ
 * from the disk's. The look-ups rest on findInFolder, which checks the name, tries its possible
 * UTF-8 spellings and takes the first that exists; findFileInFolder also asks for a regular file.
 * The functions built on these mainly settle which folder is searched first, so the order of their
 * calls decides which of two files of one name is used.
 */
#include "formats/text/folders.h"

#include "formats/data/files.h"
#include "formats/data/names.h"
#include "formats/text/languages.h"
#include "formats/text/text_tools.h"

#include <algorithm>
#include <filesystem>
#include <system_error>

namespace vyr::formats {

namespace fs = std::filesystem;

// Names from data files: both slashes part them, and they must not lead out of the folder.
bool isSafeName(std::string_view name) {
    // A path handed to the system as a C string ends at the first zero byte, so the disk would see
    // another name than the one checked here.
    if (name.empty() || name.front() == '/' || name.contains('\0')) return false;
    while (!name.empty()) {
        const std::size_t end = std::min(name.find_first_of("/\\"), name.size());
        // Only a whole element counts: "maps\..\x" is refused at its second element, while "a..b"
        // passes.
        if (name.substr(0, end) == "..") return false;
        name.remove_prefix(std::min(end + 1, name.size()));
    }
    return true;
}

// The name as written comes first, then its reading as Windows-1252 and as Windows-1251. The byte
// 0xC4 gives "Ä" and "Д" as further names; a plain ASCII name comes back unchanged from recode and
// stays the only entry.
std::vector<std::string> diskNames(std::string_view name) {
    std::vector<std::string> names{std::string(name)};
    for (const std::int32_t codepage : {lang::kWestern, lang::kCyrillic})
        if (std::string utf8 = lang::recode(name, codepage, lang::kUtf8); utf8 != name)
            names.push_back(std::move(utf8));
    return names;
}

std::string findInFolder(const std::string& folder, const std::string& name) {
    std::string path;
    if (isSafeName(name))
        for (const std::string& onDisk : diskNames(name))
            if (path.empty()) path = findFileNoCase(folder, onDisk);
    return path;
}

std::string findFileInFolder(const std::string& folder, const std::string& name) {
    std::string path = findInFolder(folder, name);
    std::error_code error;
    // A folder of that name counts as not found, and so does an entry whose kind cannot be read,
    // since is_regular_file then gives false.
    if (!path.empty() && !fs::is_regular_file(path, error)) path.clear();
    return path;
}

std::string parentFolder(const std::string& folder) {
    fs::path path(folder);
    // "/games/x/" has no file name, and its parent_path is just "/games/x". Without this step the
    // function would return the folder itself instead of "/games".
    if (!path.has_filename()) path = path.parent_path();
    return path.parent_path().string();
}

FolderIndex indexFolder(const std::string& folder) {
    FolderIndex index;
    std::error_code error;
    // With the error code nothing is thrown for a folder that cannot be opened: the index stays
    // empty. An error on the way ends the loop and keeps what was read so far.
    for (fs::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error)) {
        const std::string name = entry->path().filename().string();
        const auto [known, added] = index.emplace(lowerCase(name), name);
        // Two entries may differ in case alone. The smaller one by bytes wins, "MAP.ini" before
        // "map.ini", so the result does not hang on the order in which the disk lists them.
        if (!added) known->second = std::min(known->second, name);
    }
    return index;
}

std::string missionsDir(const std::string& dataDir) {
    // The folder may lie inside the data folder or beside it; inside wins.
    for (const std::string& place : {dataDir, parentFolder(dataDir)})
        if (const std::string found = findInFolder(place, names::kMissions); isFolder(found)) return found;
    return dataDir + "/" + names::kMissions;
}

std::string findDataMap(const std::string& dataDir, const std::string& name) {
    if (dataDir.empty() || name.empty()) return {};
    const std::string path = findFileInFolder(dataSubdir(dataDir, names::kMaps), name);
    return path.empty() ? findFileInFolder(missionsDir(dataDir), name) : path;
}

// The maps folder is asked first, and there only for the name with "_" before it; in the missions
// folder the plain name goes before the one with "_". missionFileOf in the lobby code asks in
// another order.
std::string findDataMission(const std::string& dataDir, const std::string& name) {
    const std::string stem = fileStem(name), missions = missionsDir(dataDir);
    std::string path = findFileInFolder(dataSubdir(dataDir, names::kMaps), "_" + stem + ".MIS");
    if (path.empty()) path = findFileInFolder(missions, stem + ".MIS");
    return path.empty() ? findFileInFolder(missions, "_" + stem + ".MIS") : path;
}

std::string customCampaignDir(const std::string& dataDir, const std::string& campaign) {
    if (dataDir.empty() || campaign.empty()) return {};
    // Custom campaigns lie beside the data folder, not in it, hence the parent.
    return findInFolder(findInFolder(parentFolder(dataDir), names::kCustomCampaigns), campaign);
}

std::string missionModsDataDir(const std::string& dataDir, const MissionIni& mission) {
    if (mission.modsFolder.empty()) return {};
    const std::string campaign = customCampaignDir(dataDir, mission.campaignFolder);
    return findInFolder(findInFolder(campaign, mission.modsFolder), "data");
}

std::string findOverlayFile(const std::string& primary, const std::string& fallback,
                            const std::string& subfolder, const std::string& name) {
    // The choice is made for each file by itself: a primary folder that has the sub-folder but
    // lacks the file still leaves it to the fallback.
    for (const std::string& base : {primary, fallback}) {
        if (base.empty()) continue;
        const std::string folder = subfolder.empty() ? base : findInFolder(base, subfolder);
        if (std::string path = findFileInFolder(folder, name); !path.empty()) return path;
    }
    return {};
}

std::array<std::string, 8> loadPlayersFile(const std::string& path) {
    const IniFile ini = readIni(path);
    std::array<std::string, 8> sides;
    std::string all;
    for (std::size_t side = 0; side < sides.size(); side++) {
        sides[side] = iniGet(ini, "Player" + std::to_string(side), "name");
        // The blank keeps the last byte of one name from forming a UTF-8 sequence with the first
        // byte of the next.
        all += sides[side] + ' ';
    }
    // One short name says little about its encoding, so the eight are judged together and share
    // the result.
    const std::int32_t codepage = lang::detectCodepage(all);
    for (std::string& name : sides) name = lang::sourceToUtf8(name, codepage);
    return sides;
}

std::int32_t originalCampaignHouse(std::string_view stem) {
    // Four characters: a house initial, a digit, a V and a digit, with letters in either case. The
    // place of the initial in kHouseInitials is the house number.
    if (stem.size() != 4 || !isDigit(stem[1]) || upperChar(stem[2]) != 'V' || !isDigit(stem[3])) return -1;
    const std::size_t house = names::kHouseInitials.find(upperChar(stem[0]));
    return house == names::kHouseInitials.npos ? -1 : static_cast<std::int32_t>(house);
}

BuiltinMission findBuiltinMission(const std::string& dataDir, const std::vector<std::string>& folders,
                                  const std::string& stem) {
    BuiltinMission mission;
    if (stem.empty()) return mission;
    for (const std::string& folder : folders) {
        mission.iniPath = findFileInFolder(folder, stem + ".ini");
        // The .ini decides whether a folder has the mission. The first folder with one ends the
        // search, even when the .MIS or the map is missing there.
        if (mission.iniPath.empty()) continue;
        mission.folder = folder;
        mission.misPath = findFileInFolder(folder, stem + ".MIS");
        mission.baseMap = iniGet(readIni(mission.iniPath), "Basic", "BaseMap");
        if (endsWithNoCase(mission.baseMap, ".map")) mission.baseMap.resize(mission.baseMap.size() - 4);
        mission.mapPath = findFileInFolder(folder, stem + ".MAP");
        mission.mapInFolder = !mission.mapPath.empty();
        // A map beside the .ini goes before the game's own. The base map is looked up by bare name
        // only; one with a slash in it is not searched for.
        if (!mission.mapInFolder && mission.baseMap.find_first_of("/\\") == std::string::npos)
            mission.mapPath = findDataMap(dataDir, mission.baseMap + ".MAP");
        break;
    }
    return mission;
}

} // namespace vyr::formats
