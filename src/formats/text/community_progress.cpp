/*
 * Keeps which missions of which community campaign are won, and works out from that which steps
 * are won, open or next. Loading and saving go through one ini form, with a section per campaign
 * id, and names are folded to lower case on the way in and on look-up so that both meet. The step
 * functions keep no state: they set a campaign's step list against a progress, and a step counts
 * as won once one of its stems is won.
 */
#include "formats/text/community.h"
#include "formats/text/ini_file.h"
#include "formats/text/text_tools.h"

#include <algorithm>
#include <filesystem>
#include <system_error>

namespace vyr::formats {

namespace {

// An empty campaign has no step in range, not even 0, and the -1 that communityNextStep gives for
// it is refused here.
bool inRange(const CommunityCampaign& campaign, std::int32_t step) {
    return step >= 0 && step < std::ssize(campaign.steps);
}

// One won stem is enough; a step without stems can never be won.
bool anyWon(const CommunityCampaign& campaign, const CommunityStep& step, const CommunityProgress& progress) {
    return std::ranges::any_of(step.stems,
                               [&](const std::string& stem) { return progress.isWon(campaign.id, stem); });
}

} // namespace

CommunityProgress CommunityProgress::load(const std::string& path) {
    CommunityProgress progress;
    for (const auto& [id, pairs] : readIni(path)) {
        if (id.empty()) continue;
        for (const auto& [key, value] : pairs) {
            // The value is taken whole, commas included. The key may come several times in a
            // section, since the pairs keep repeats.
            if (sameNoCase(key, "wonstem") && !value.empty()) progress.markWon(id, value);
            if (!sameNoCase(key, "won")) continue;
            std::string_view rest = value;
            while (!rest.empty()) {
                // find gives npos at the last name, and min turns that into the end of the text.
                // With "a, b" the first round takes "a" and leaves " b", the second takes "b" and
                // leaves nothing.
                const std::size_t comma = std::min(rest.find(','), rest.size());
                const std::string_view stem = trim(rest.substr(0, comma));
                if (!stem.empty()) progress.markWon(id, stem);
                rest.remove_prefix(std::min(comma + 1, rest.size()));
            }
        }
    }
    return progress;
}

bool CommunityProgress::save(const std::string& path, const FileWriter& write) const {
    if (path.empty()) return false;
    std::string text = "; vyr-mac: community campaign progress (won missions per campaign)\n";
    for (const auto& [id, stems] : won_) {
        if (stems.empty()) continue;
        std::string list, own; // a name with a comma in it has a line of its own
        // The stems "a", "b" and "c,d" give the line "won=a,b" and below it "wonstem=c,d"; load
        // would split the last one if it stood in the list.
        for (const std::string& stem : stems) {
            if (stem.contains(','))
                own += "wonstem=" + stem + "\n";
            else
                list += (list.empty() ? "won=" : ",") + stem;
        }
        if (!list.empty()) list += '\n';
        text += "\n[" + id + "]\n" + list + own;
    }
    // The error is not looked at: a bare file name has no parent to make, and the result of write
    // is what the caller gets.
    std::error_code ignored;
    std::filesystem::create_directories(std::filesystem::path(path).parent_path(), ignored);
    return write(path, {reinterpret_cast<const std::uint8_t*>(text.data()), text.size()});
}

bool CommunityProgress::isWon(std::string_view campaignId, std::string_view stem) const {
    const auto campaign = won_.find(lowerCase(campaignId));
    return campaign != won_.end() && campaign->second.contains(lowerCase(trim(stem)));
}

// The file keeps no blanks around a name.
void CommunityProgress::markWon(std::string_view campaignId, std::string_view stem) {
    won_[lowerCase(campaignId)].insert(lowerCase(trim(stem)));
}

// A union: wins are added and none is taken away. The other side's names were already folded by
// markWon, so they go in as they are.
void CommunityProgress::add(const CommunityProgress& other) {
    for (const auto& [campaign, stems] : other.won_) won_[campaign].insert(stems.begin(), stems.end());
}

bool communityStepWon(const CommunityCampaign& campaign, std::int32_t step,
                      const CommunityProgress& progress) {
    return inRange(campaign, step) && anyWon(campaign, campaign.steps[step], progress);
}

bool communityStepUnlocked(const CommunityCampaign& campaign, std::int32_t step,
                           const CommunityProgress& progress) {
    if (!inRange(campaign, step)) return false;
    if (campaign.allMissionsOpen) return true;
    // Only the nearest required step before this one counts. With 0 required, 1 optional and 2
    // required, both 1 and 2 open once 0 is won.
    for (std::int32_t before = step - 1; before >= 0; before--)
        if (!campaign.steps[before].optional) return anyWon(campaign, campaign.steps[before], progress);
    return true;
}

// Optional wins are left out, so the number never exceeds communityRequiredSteps.
std::int32_t communityWonSteps(const CommunityCampaign& campaign, const CommunityProgress& progress) {
    return static_cast<std::int32_t>(std::ranges::count_if(campaign.steps, [&](const CommunityStep& step) {
        return !step.optional && anyWon(campaign, step, progress);
    }));
}

std::int32_t communityRequiredSteps(const CommunityCampaign& campaign) {
    return static_cast<std::int32_t>(std::ranges::count(campaign.steps, false, &CommunityStep::optional));
}

// The first required step that is open and not yet won. When there is none it falls back to the
// last step, optional or not, which is -1 for an empty campaign.
std::int32_t communityNextStep(const CommunityCampaign& campaign, const CommunityProgress& progress) {
    const auto steps = static_cast<std::int32_t>(campaign.steps.size());
    for (std::int32_t step = 0; step < steps; step++)
        if (!campaign.steps[step].optional && communityStepUnlocked(campaign, step, progress) &&
            !communityStepWon(campaign, step, progress))
            return step;
    return steps - 1;
}

} // namespace vyr::formats
