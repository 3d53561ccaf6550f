// Missions as the community makes them: loose ones, campaigns made of their titles, one described by arc
// files with files of its own, and one that ships beside the program.
#pragma once

#include <filesystem>

namespace sampledata {

// They are played on the battlefields of the campaign, which must be in place.
void writeCommunityMissions(const std::filesystem::path& root);

} // namespace sampledata
