// Community campaigns: loose missions brought into order, by the arc files of a campaign folder or by the
// convention their titles follow ("Iron Coast - Landfall - Velantis Mission 3").
#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <set>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace vyr::formats {

struct CommunityMissionRef {
    std::string stem;  // of the mission's files; names it in arc files and in the progress file
    std::string title; // UTF-8
    std::string author;
    std::int32_t side = 0;
    std::string campaignFolder;
    std::string builtinFolder; // the program's own campaign it comes from
};

struct MissionNameParts {
    bool valid = false;
    std::string campaign;
    std::string title;
    std::string house; // as in kHouseWords
    std::int32_t number = 0;
    std::int32_t part = 0;
    std::int32_t option = 0; // variant a = 1, b = 2, ...
    bool bonus = false;
};
MissionNameParts parseCommunityMissionName(std::string_view title);

struct CommunityStep {
    std::vector<std::int32_t> missions; // places in the list the campaigns were built from; alternatives
    std::vector<std::string> stems;     // of the same missions
    bool optional = false;
    std::int32_t arc = 0; // 0: the campaign has no arcs
    std::string title;
};

struct CommunityCampaign {
    std::string id; // its section in the progress file
    std::string title;
    std::string name; // without the house
    std::string house;
    std::string author;
    std::string folder;
    std::int32_t side = -1;
    std::int32_t arcs = 0;
    std::string builtinFolder;
    bool allMissionsOpen = false;
    std::vector<CommunityStep> steps;

    std::int32_t missionCount() const; // with every alternative
};

// The program's own campaigns first, each group by name. The faults name what an arc file has and the
// missions lack.
std::vector<CommunityCampaign> buildCommunityCampaigns(const std::vector<CommunityMissionRef>& missions,
                                                       const std::string& dataDir,
                                                       std::vector<std::string>* faults = nullptr);

// --- Progress: community_progress.cpp ----------------------------------------------------------------------

// Puts a whole file in place or leaves the old one as it was.
using FileWriter = std::function<bool(const std::string& path, std::span<const std::uint8_t> bytes)>;

class CommunityProgress {
public:
    static CommunityProgress load(const std::string& path); // empty when there is no file
    bool save(const std::string& path, const FileWriter& write) const;

    bool isWon(std::string_view campaignId, std::string_view stem) const;
    void markWon(std::string_view campaignId, std::string_view stem);
    void add(const CommunityProgress& other);

private:
    std::map<std::string, std::set<std::string>> won_; // lower-cased stems by lower-cased campaign id
};

bool communityStepWon(const CommunityCampaign& campaign, std::int32_t step,
                      const CommunityProgress& progress);
bool communityStepUnlocked(const CommunityCampaign& campaign, std::int32_t step,
                           const CommunityProgress& progress);
std::int32_t communityWonSteps(const CommunityCampaign& campaign, const CommunityProgress& progress);
std::int32_t communityRequiredSteps(const CommunityCampaign& campaign);
std::int32_t communityNextStep(const CommunityCampaign& campaign, const CommunityProgress& progress); // or -1

} // namespace vyr::formats
