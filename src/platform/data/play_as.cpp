/*
 * Lists the sides of a custom mission that the player can take over. findOptions locates the map,
 * the mission file and the tile data, works out the mission's own side, and adds other sides that
 * have objects on the map. playAsOptions wraps it so that a broken file leads to a log line and an
 * empty list.
 */
#include "formats/data/files.h"
#include "formats/data/names.h"
#include "formats/text/folders.h"
#include "formats/text/text_tools.h"
#include "platform/data/data_folder.h"
#include "platform/data/game_data.h"

#include <SDL3/SDL_log.h>

#include <algorithm>
#include <exception>

namespace vyr::platform {

using formats::findFileInFolder;

// Built-in missions give no options, nor does a mission whose map, mission file or tile data
// cannot be found.
static std::vector<PlayAsOption> findOptions(const std::string& dataDir, const std::string& map) {
    constexpr int sandwormHouse = 7;
    const std::string maps = formats::dataSubdir(dataDir, formats::names::kMaps);
    const std::string missions = formats::missionsDir(dataDir);
    const std::string stem = formats::fileStem(map);
    if (!formats::findBuiltinMission(dataDir, builtinMissionDirs(), stem).folder.empty()) return {};

    std::string mapPath = findFileInFolder(maps, map);
    if (mapPath.empty()) mapPath = findFileInFolder(missions, map);
    // The maps folder goes first. For a map "x.map" the mission file is sought as "_x.MIS" there,
    // then as "x.MIS" and "_x.MIS" in the missions folder.
    std::string misPath = findFileInFolder(maps, "_" + stem + ".MIS");
    if (misPath.empty()) misPath = findFileInFolder(missions, stem + ".MIS");
    if (misPath.empty()) misPath = findFileInFolder(missions, "_" + stem + ".MIS");
    const std::string tileData =
        formats::findOverlayFile({}, dataDir, formats::names::kRules, formats::names::kTileData);
    if (mapPath.empty() || misPath.empty() || tileData.empty()) return {};

    const formats::MissionIni ini = formats::loadMissionIni(findFileInFolder(missions, stem + ".ini"));
    // The mask keeps the side within the eight array entries: 9 becomes 1. Without a usable ini
    // the house of the original campaign is taken, and a negative answer becomes side 0.
    const std::int32_t ownSide =
        ini.loaded && ini.sideId >= 0 ? ini.sideId & 7 : std::max(formats::originalCampaignHouse(stem), 0);
    const formats::MisFile mission = formats::loadMis(misPath);
    const auto objects = game::sideObjectCounts(formats::loadMap(mapPath), formats::loadTileData(tileData));

    // The own side comes first and is listed even with no objects. The others need at least one
    // object and must not be the sandworms' house.
    std::vector<PlayAsOption> options{{ownSide, mission.house[ownSide], objects[ownSide], true}};
    for (std::int32_t side = 0; side < 8; side++)
        if (side != ownSide && objects[side] != 0 && mission.house[side] != sandwormHouse)
            options.push_back({side, mission.house[side], objects[side], false});
    return options;
}

std::vector<PlayAsOption> playAsOptions(const std::string& dataDir, const std::string& map) {
    try {
        return findOptions(dataDir, map);
    } catch (const std::exception& error) {
        SDL_Log("Play as: %s: %s", map.c_str(), error.what());
        return {};
    }
}

} // namespace vyr::platform
