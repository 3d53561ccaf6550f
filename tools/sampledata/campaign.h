// The campaigns of the three houses: nine steps, two battlefields for each.
#pragma once

#include <filesystem>
#include <string>

namespace sampledata {

void writeCampaign(const std::filesystem::path& missionsFolder);

// Of the texts: what is said before a mission, and what the player is told in it.
std::string briefingOf(int house, int step);
std::string hintOf(int house, int step);
inline constexpr int kCampaignSteps = 9;
int enemyOf(int house, int step);

} // namespace sampledata
