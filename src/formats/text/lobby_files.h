// Maps and missions that a lobby fetched from the host: a folder laid out like an installation, with "data"
// and "campaigns" in it.
#pragma once

#include <string>

namespace vyr::formats {

std::string overlayDataDir(const std::string& root); // empty for an empty root, like the next one
std::string overlayCampaignsDir(const std::string& root);
bool overlayHasMap(const std::string& root, const std::string& map);
bool overlayHasMission(const std::string& root, const std::string& mission);

// The mission file of a map that lies in the Missions folder instead of among the game's maps, or empty.
std::string communityMapMis(const std::string& dataDir, const std::string& map);

} // namespace vyr::formats
