// Community campaigns with the player's progress, and every mission that is not part of the game's own.
#include "formats/text/languages.h"
#include "platform/classic/original_menus.h"
#include "platform/classic/program_pages.h"
#include "platform/data/catalog.h"
#include "platform/data/community_text.h"

#include <algorithm>
#include <format>

namespace vyr::platform {

using formats::CommunityCampaign;
using render::tr;

// The values also index communityRows_, which keeps a selected row for each tab.
static constexpr int kCampaigns = 0, kMissions = 1; // tabs

// The two leading spaces set the count off from the title it is appended to, as in "Title
// (3/12)".
static std::string wonOfAll(const CommunityCampaign& campaign, const formats::CommunityProgress& progress) {
    return std::format("  ({}/{})", communityWonSteps(campaign, progress), communityRequiredSteps(campaign));
}

// A tab above 0 opens the maps, 0 or less the campaigns. Tab and row are stored before the stack
// is set, because enterCommunity() takes its list and its selection from them.
void OriginalMenus::openCommunity(int tab, int row, bool fromHouses) {
    communityTab_ = tab > 0 ? kMissions : kCampaigns;
    communityRows_[static_cast<std::size_t>(communityTab_)] = row;
    setStack({pages::kMain, fromHouses ? pages::kHouses : pages::kMissions, pages::kCommunity});
}

// A negative campaign becomes 0. A row outside the campaign's list, such as -1, makes
// enterCommunity() choose the suggested one. The campaign is also stored as the row of the
// campaigns tab, so that the list behind this page has it selected.
void OriginalMenus::openCommunityCampaign(int campaign, int row) {
    campaign_ = std::max(campaign, 0);
    campaignRow_ = row;
    communityTab_ = kCampaigns;
    communityRows_[kCampaigns] = campaign_;
    // The program's own campaigns are found where the houses are chosen.
    const auto& campaigns = catalog_->communityCampaigns;
    // The range is tested before the element is read. An index past the end takes the other way,
    // and openedCampaign() then gives null, which leaves the page without rows.
    if (campaign_ < std::ssize(campaigns) &&
        !campaigns[static_cast<std::size_t>(campaign_)].builtinFolder.empty())
        setStack({pages::kMain, pages::kHouses, pages::kCommunityCampaign});
    else
        setStack({pages::kMain, pages::kMissions, pages::kCommunity, pages::kCommunityCampaign});
}

// Null when campaign_ lies past the end of the catalog's list. There is no test for a negative
// value here; openCommunityCampaign() and openCommunityRow() store none. The pointer leads into
// the catalog and must not outlive a change of its list.
const CommunityCampaign* OriginalMenus::openedCampaign() const {
    const auto& campaigns = catalog_->communityCampaigns;
    return campaign_ < std::ssize(campaigns) ? &campaigns[static_cast<std::size_t>(campaign_)] : nullptr;
}

// Built anew at each call from the catalog and the progress, and empty without a campaign. The
// order is that of the rows in mainList, so a selected row can be used as an index into the
// result.
std::vector<CommunityRow> OriginalMenus::campaignRows() const {
    const CommunityCampaign* campaign = openedCampaign();
    return campaign ? communityRows(*catalog_, *campaign, *progress_) : std::vector<CommunityRow>();
}

// Fills mainList afresh for the campaign page or for the open tab of the community page, selects
// the remembered row and then has it described. No row may be left out or moved here, since the
// other methods use the row number as an index.
void OriginalMenus::enterCommunity(const std::string& page, UilState& state) {
    UilList& list = state.lists["mainList"] = {};
    if (page == pages::kCommunityCampaign) {
        const std::vector<CommunityRow> rows = campaignRows();
        for (const CommunityRow& row : rows) {
            list.rows.push_back(row.detail.empty() ? row.label : row.label + "  - " + row.detail);
            list.dimmed.push_back(row.locked);
        }
        // With five rows, 0 to 4 are kept, while -1 from openCommunityRow() or a 7 left from a
        // longer campaign gives way to the suggested row.
        if (const CommunityCampaign* campaign = openedCampaign();
            campaign && (campaignRow_ < 0 || campaignRow_ >= std::ssize(rows)))
            campaignRow_ = communitySuggestedRow(rows, *campaign, *progress_);
        selectRow(list, campaignRow_);
    } else {
        if (communityTab_ == kCampaigns)
            for (const CommunityCampaign& campaign : catalog_->communityCampaigns)
                list.rows.push_back(campaign.title + wonOfAll(campaign, *progress_));
        else
            for (const MissionInfo& mission : catalog_->customMissions)
                list.rows.push_back(mission.title.empty() ? mission.mapFile : mission.title);
        selectRow(list, communityRows_[static_cast<std::size_t>(communityTab_)]);
    }
    // Comes after the selection, which it reads from mainList.
    describeCommunity(page, state);
}

// Rebuilds infoList from the row selected in mainList. Without a selection the list is left empty.
void OriginalMenus::describeCommunity(const std::string& page, UilState& state) {
    UilList& info = state.lists["infoList"] = {};
    info.selectable = false;
    const int selected = state.lists["mainList"].selected;
    if (selected < 0) return;
    const auto row = static_cast<std::size_t>(selected);
    // Takes an index into customMissions, which is what a campaign's row carries in its mission
    // field and what a row of the maps tab is by itself.
    const auto describe = [&](int index, const std::string& detail) {
        const MissionInfo& mission = catalog_->customMissions[static_cast<std::size_t>(index)];
        describeMission(info, mission, missionMapLabel(mission), detail, communityBriefingText(mission));
    };
    if (page == pages::kCommunityCampaign) {
        // A copy, because the vector that campaignRows() returns is gone after this statement.
        const CommunityRow chosen = campaignRows()[row];
        describe(chosen.mission,
                 chosen.locked ? tr("Locked - win the previous mission first") : chosen.detail);
    } else if (communityTab_ == kMissions) {
        describe(selected, {});
    } else {
        const CommunityCampaign& campaign = catalog_->communityCampaigns[row];
        addLines(info, campaign.title, 266);
        addLines(info, communityProgressText(campaign, *progress_), 266, true);
        addLines(info, "", 266);
        for (const std::string& line : communityCampaignInfo(*catalog_, campaign)) addLines(info, line, 266);
    }
}

// Sets labels and disables the start button under the same conditions in which openCommunityRow()
// and startCommunityMission() return without doing anything.
void OriginalMenus::communityOverrides(const std::string& page, UilOverrides& changes) {
    playAsOverrides(page, changes);
    changes.texts["start"] = render::trOf("Button", "Start");
    if (page == pages::kCommunityCampaign) {
        const CommunityCampaign* campaign = openedCampaign();
        if (campaign)
            changes.texts["title"] =
                formats::lang::upper(
                    formats::lang::forBitmapFont(campaign->title, formats::lang::activeCodepage()),
                    formats::lang::activeCodepage()) +
                wonOfAll(*campaign, *progress_);
        const std::vector<CommunityRow> rows = campaignRows();
        const int row = selectedRow(page, "mainList", rows.size());
        // The first test keeps a missing selection from being used as an index.
        if (row < 0 || rows[static_cast<std::size_t>(row)].locked) changes.disabled.insert("start");
        return;
    }
    const bool campaigns = communityTab_ == kCampaigns;
    // The open tab is marked by brackets in its label, as in "[ Maps ]".
    const auto tab = [&](const char* widget, const char* label, bool open) {
        changes.texts[widget] = open ? std::string("[ ") + tr(label) + " ]" : tr(label);
    };
    changes.texts["title"] = tr("COMMUNITY CAMPAIGNS & MAPS");
    tab("tabCampaigns", "Campaigns", campaigns);
    tab("tabMaps", "Maps & Missions", !campaigns);
    // Replaces the "Start" set above, since a row of this tab leads to the campaign's page and not
    // into a mission.
    if (campaigns) changes.texts["start"] = tr("Open");
    if (selectedRow(page, "mainList",
                    campaigns ? catalog_->communityCampaigns.size() : catalog_->customMissions.size()) < 0)
        changes.disabled.insert("start");
}

// The row of the tab being left is saved before communityTab_ changes, otherwise it would land in
// the other tab's place. The page is then refilled where it is, without a change of the stack:
// leaving the campaigns at row 3 and coming back selects row 3 again.
void OriginalMenus::showCommunityTab(int tab) {
    UilState& state = states[pages::kCommunity];
    communityRows_[static_cast<std::size_t>(communityTab_)] = state.lists["mainList"].selected;
    communityTab_ = tab;
    enterCommunity(pages::kCommunity, state);
}

// A map starts at once, a campaign opens its page. The row is remembered first in both cases.
void OriginalMenus::openCommunityRow() {
    const bool campaigns = communityTab_ == kCampaigns;
    const int row =
        selectedRow(pages::kCommunity, "mainList",
                    campaigns ? catalog_->communityCampaigns.size() : catalog_->customMissions.size());
    if (row < 0) return;
    communityRows_[static_cast<std::size_t>(communityTab_)] = row;
    if (!campaigns) {
        startMission(Kind::CustomMission, row);
        return;
    }
    campaign_ = row;
    // No row is chosen yet, so enterCommunity() selects the suggested mission. It has to be set
    // before the jump.
    campaignRow_ = -1;
    jump(pages::kCommunityCampaign);
}

// A locked row is refused here as well as by the disabled button. The mission passed on is the
// row's index into customMissions, not the row number; the campaign goes along in action_.
void OriginalMenus::startCommunityMission() {
    const std::vector<CommunityRow> rows = campaignRows();
    const int row = selectedRow(pages::kCommunityCampaign, "mainList", rows.size());
    if (row < 0 || rows[static_cast<std::size_t>(row)].locked) return;
    campaignRow_ = row;
    action_.campaign = campaign_;
    startMission(Kind::CommunityMission, rows[static_cast<std::size_t>(row)].mission);
}

} // namespace vyr::platform
