/*
 * Tells whether a lobby's folder already holds a map or mission, and finds the mission file that
 * belongs to a community map. The folder is searched with the same look-ups as an installation, by
 * first turning its root into a data folder and a campaigns folder.
 */
#include "formats/text/lobby_files.h"

#include "formats/data/files.h"
#include "formats/data/names.h"
#include "formats/text/folders.h"
#include "formats/text/text_tools.h"

#include <filesystem>
#include <system_error>

namespace vyr::formats {

namespace {

// The missions folder comes before the maps folder here, the reverse of findDataMission.
std::string missionFileOf(const std::string& dataDir, const std::string& map) {
    const std::string missions = missionsDir(dataDir), stem = fileStem(map);
    std::string path = findFileInFolder(missions, stem + ".MIS");
    if (path.empty()) path = findFileInFolder(missions, "_" + stem + ".MIS");
    if (path.empty()) path = findFileInFolder(dataSubdir(dataDir, names::kMaps), "_" + stem + ".MIS");
    return path;
}

} // namespace

std::string overlayDataDir(const std::string& root) {
    // An empty root must stay empty: with "/data" added it would name a folder at the top of the
    // disk.
    return root.empty() ? root : root + "/data";
}
std::string overlayCampaignsDir(const std::string& root) {
    return root.empty() ? root : root + "/campaigns";
}

bool overlayHasMap(const std::string& root, const std::string& map) {
    std::error_code error;
    return !root.empty() && std::filesystem::is_directory(root, error) &&
           !findDataMap(overlayDataDir(root), map).empty();
}

bool overlayHasMission(const std::string& root, const std::string& mission) {
    std::error_code error;
    if (root.empty() || mission.empty() || !std::filesystem::is_directory(root, error)) return false;
    const std::string ini = fileStem(mission) + ".ini", data = overlayDataDir(root);
    // One hit is enough: an .ini among the campaigns, a map, a .MIS file or an .ini among the
    // missions.
    return !findFileInFolder(overlayCampaignsDir(root), ini).empty() || overlayHasMap(root, mission) ||
           !missionFileOf(data, mission).empty() || !findFileInFolder(missionsDir(data), ini).empty();
}

std::string communityMapMis(const std::string& dataDir, const std::string& map) {
    const bool amongMaps = !findFileInFolder(dataSubdir(dataDir, names::kMaps), map).empty();
    // A map among the game's own gives an empty result even if a .MIS of its name exists, so this
    // test has to come before missionFileOf.
    if (amongMaps || findFileInFolder(missionsDir(dataDir), map).empty()) return {};
    return missionFileOf(dataDir, map);
}

} // namespace vyr::formats
