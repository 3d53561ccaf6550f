// Community campaigns and the player's progress in them, as the menu's pages show them. Texts are translated.
#pragma once

#include "platform/data/catalog.h"

#include <string>
#include <string_view>
#include <vector>

namespace vyr::platform {

struct CommunityRow {
    int step = 0;    // of the campaign
    int mission = 0; // of Catalog::customMissions
    std::string label;
    std::string detail; // the mission's state; may be empty
    bool locked = false;
    bool won = false;
    bool bonus = false;
};

std::vector<CommunityRow> communityRows(const Catalog& catalog, const formats::CommunityCampaign& campaign,
                                        const formats::CommunityProgress& progress);
// The row of the mission to play next; -1 without rows.
int communitySuggestedRow(const std::vector<CommunityRow>& rows, const formats::CommunityCampaign& campaign,
                          const formats::CommunityProgress& progress);
std::string communityProgressText(const formats::CommunityCampaign& campaign,
                                  const formats::CommunityProgress& progress);
std::vector<std::string> communityCampaignInfo(const Catalog& catalog,
                                               const formats::CommunityCampaign& campaign);

std::string communityBriefingText(const MissionInfo& mission); // with what newer missions add to it
std::string missionMapLabel(const MissionInfo& mission);

// The file of won missions, beside the settings; empty: there is no user folder.
std::string communityProgressPath();
// Marks a mission, named by the stem of its files, as won in every campaign that has it.
void recordCommunityWin(const Catalog& catalog, formats::CommunityProgress& progress, std::string_view stem);
// Empty when there is no file. One that cannot be read is renamed to *.unreadable, so that the next win does
// not write over it.
formats::CommunityProgress readCommunityProgress(const std::string& path);

} // namespace vyr::platform
