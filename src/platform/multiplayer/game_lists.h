// The maps and missions that several players can choose from.
#pragma once

#include "platform/data/catalog.h"

#include <string>
#include <vector>

namespace vyr::platform {

struct MpMission {
    std::string name; // the mission's file
    std::string label;
    std::string folder; // the community campaign it belongs to
    std::string group;  // translated heading
};

// The older game's maps first. Everything with room for two counts, missions too.
std::vector<MpMap> mpMapList(const Catalog& catalog, const std::string& dataDir);
std::vector<MpMission> mpMissionList(const Catalog& catalog);

} // namespace vyr::platform
