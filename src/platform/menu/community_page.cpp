// Community campaigns, mission by mission, and single maps.
#include "platform/base/safefs.h"
#include "platform/data/community_text.h"
#include "platform/menu/menu.h"

#include <algorithm>
#include <cmath>
#include <format>
#include <utility>

namespace vyr::platform {

using formats::CommunityCampaign;
using render::tr;
using render::trf;

// Runs the two menu pages for community content and keeps the campaign progress they show. One
// page lists campaigns or custom missions by tab. The other lists the steps of the campaign chosen
// there. Both draw and handle input in the same call, so a click takes effect through members such
// as communityCampaign_ and communityRow_, and through open(). Either way to a briefing leaves the
// chosen mission in the Custom entry of selected_ before openBriefing is called.
void Menu::loadCommunityProgress() {
    if (persistent_) {
        communityProgress_ = readCommunityProgress(communityProgressPath());
        return;
    }
    // Pictures show campaigns that have begun.
    communityProgress_ = {};
    // Without persistence the progress is made up: the first stem of each of the first two steps
    // counts as won. A campaign of five steps gets two wins, a campaign of one step gets one, and
    // those with a builtinFolder get none.
    for (const CommunityCampaign& campaign : catalog_.communityCampaigns) {
        if (!campaign.builtinFolder.empty()) continue;
        for (std::size_t i = 0; i < std::min<std::size_t>(campaign.steps.size(), 2); ++i)
            if (!campaign.steps[i].stems.empty())
                communityProgress_.markWon(campaign.id, campaign.steps[i].stems[0]);
    }
}

void Menu::saveCommunityProgress() {
    const std::string path = communityProgressPath();
    // Without persistence the progress in memory is the made-up one, so it must not reach the
    // file.
    if (!persistent_ || path.empty()) return;
    communityProgress_.add(readCommunityProgress(path)); // another program may have won since
    std::string error;
    // The callback captures error by reference, so the text that writeFileAtomic leaves there is
    // still at hand for the notice when save reports failure.
    const auto write = [&](const std::string& target, std::span<const std::uint8_t> bytes) {
        return writeFileAtomic(target, bytes, error);
    };
    if (!communityProgress_.save(path, write))
        showNotice(trf("The progress of your campaigns could not be saved: %s", error.c_str()));
}

// The lists are the first widgets of these pages, so that the keyboard begins there.
MenuResult Menu::pageCommunity() {
    backdrop(backPicture_, 0.4f);
    title(tr("Community campaigns & maps"), 24, 14, 43);
    const float s = stageScale_, t = bodyScale_;
    const bool campaigns = communityTab_ == 0;
    const SDL_FRect list = onStage(20, 70, 300, 286), panel = onStage(332, 70, 288, 286);
    const float x = panel.x + 14 * s, width = panel.w - 28 * s;

    std::vector<ListRow> rows;
    if (campaigns) {
        for (const CommunityCampaign& campaign : catalog_.communityCampaigns)
            rows.push_back(
                {campaign.title, std::format("{}/{}", communityWonSteps(campaign, communityProgress_),
                                             communityRequiredSteps(campaign))});
        // The inner max keeps the upper bound at 0 when there are no campaigns, since clamp needs
        // a range that isn't reversed. Index 5 in a list of three becomes 2; in an empty list it
        // becomes 0, which the valid test below then rejects.
        communityCampaign_ = std::clamp(communityCampaign_, 0, std::max<int>(std::ssize(rows) - 1, 0));
    } else {
        for (const MissionInfo& mission : catalog_.customMissions)
            rows.push_back({mission.title, mission.author.empty() ? mission.name : mission.author});
    }
    // Binds to the index that belongs to the open tab, so one list call serves both and each tab
    // keeps its own selection.
    int& selected = campaigns ? communityCampaign_ : selected_[std::to_underlying(List::Custom)];
    const bool activated = ui_.list(list, rows, selected, listScroll_) >= 0;
    // The custom index isn't clamped as the campaign index is, so it can point past a list that is
    // empty or has become shorter. Everything below that indexes the catalog depends on this test.
    const bool valid = selected >= 0 && selected < std::ssize(rows);

    for (int i = 0; i < 2; ++i) {
        const char* label = i == 0 ? tr("Campaigns") : tr("Maps & missions");
        if (!ui_.button(onStage(i == 0 ? 20 : 148, 44, 122, 20), label,
                        i == communityTab_ ? ButtonStyle::Emphasised : ButtonStyle::Quiet))
            continue;
        // The page has already read communityTab_ into campaigns, so the rest of this call still
        // draws the old tab and the new one appears on the next call. The scroll position is
        // shared by both tabs and has to start afresh.
        communityTab_ = i;
        listScroll_ = 0;
    }

    ui_.panel(panel, theme::kPanel);
    if (!valid) {
        const char* none =
            campaigns ? tr("No community campaigns found in data/Missions.") : tr("No missions found.");
        ui_.wrapped(none, {x, panel.y + 12 * s, width, 60 * s}, theme::kDim, t);
    } else if (campaigns) {
        // The rows were built one per campaign in catalog order, so a row index is also a catalog
        // index.
        const CommunityCampaign& campaign = catalog_.communityCampaigns[selected];
        houseLogo(campaign.side, panel.x + panel.w - 64 * s, panel.y + 12 * s);
        // The title box ends 78 units before the panel's right edge and the logo begins 64 units
        // before it, which leaves a gap of 14.
        const SDL_FRect top{x, panel.y + 12 * s, panel.w - 92 * s, 40 * s};
        ui_.wrapped(campaign.title, top, theme::kTitle,
                    ui_.fitScale(campaign.title, top, {2 * t, 1.5f * t, t}));
        float y = panel.y + 72 * s;
        ui_.text(communityProgressText(campaign, communityProgress_), x, y, theme::kAccent, t);
        y += ui_.textHeight(t) + 8 * t;
        std::string info;
        for (const std::string& line : communityCampaignInfo(catalog_, campaign)) info += line + "\n";
        ui_.wrapped(info, {x, y, width, panel.y + panel.h - 10 * s - y}, theme::kText, t);
    } else {
        const MissionInfo& mission = catalog_.customMissions[selected];
        missionDetails(panel, mission, mission.title,
                       mission.author.empty()
                           ? mission.mapFile
                           : mission.mapFile + "  -  " + trf("by %s", mission.author.c_str()),
                       theme::kDim, communityBriefingText(mission));
    }

    const bool back = ui_.button(onStage(20, 366, 96, 22), tr("Back"));
    // Campaigns get their difficulty row on their own page, so only single maps need it here.
    if (!campaigns) difficultyRow(onStage(150, 366, 300, 22));
    const bool next = ui_.button(onStage(476, 366, 144, 22), campaigns ? tr("Open campaign") : tr("Briefing"),
                                 ButtonStyle::Emphasised, valid);
    // The single | makes both sides run. With || a click on the button would skip the exchange and
    // leave ui_.back set for the next page to act on.
    if (back | std::exchange(ui_.back, false)) {
        open(communityFromHouses_ ? MenuPage::Campaign : MenuPage::Main);
    } else if (valid && (next || activated)) {
        if (!campaigns) {
            openBriefing(true, false);
        } else {
            // An index of -1 is out of range on purpose: the campaign page answers it by choosing
            // the suggested row and resetting its scroll.
            communityRow_ = -1;
            open(MenuPage::CommunityCampaign);
        }
    }
    return {};
}

MenuResult Menu::pageCommunityCampaign() {
    backdrop(backPicture_, 0.45f);
    // The index is kept between calls and this page doesn't clamp it, so it is checked before it
    // is used on the catalog.
    if (communityCampaign_ < 0 || communityCampaign_ >= std::ssize(catalog_.communityCampaigns)) {
        open(MenuPage::Community);
        return {};
    }
    const float t = bodyScale_;
    const CommunityCampaign& campaign = catalog_.communityCampaigns[communityCampaign_];
    title(campaign.title, 24, 10);
    std::string note = communityProgressText(campaign, communityProgress_);
    if (!campaign.author.empty()) note = trf("by %s", campaign.author.c_str()) + "   " + note;
    const SDL_FRect under = onStage(24, 46, 592, 14);
    ui_.text(ui_.ellipsize(note, under.w, t), under.x, under.y, theme::kDim, t);

    const std::vector<CommunityRow> rows = communityRows(catalog_, campaign, communityProgress_);
    // Catches both the -1 set on opening a campaign and an index left over from a longer list.
    if (communityRow_ < 0 || communityRow_ >= std::ssize(rows)) {
        communityRow_ = communitySuggestedRow(rows, campaign, communityProgress_);
        communityRowScroll_ = 0;
    }
    std::vector<ListRow> shown;
    for (const CommunityRow& row : rows) shown.push_back({row.label, row.detail, !row.locked});
    const bool activated =
        ui_.list(onStage(20, 64, 300, 292), shown, communityRow_, communityRowScroll_) >= 0;
    // The index can still be negative if no row was suggested, so row may be null and is tested
    // before each use. It points into rows, which lives until the end of this call.
    const CommunityRow* row = communityRow_ >= 0 ? &rows[communityRow_] : nullptr;

    const SDL_FRect panel = onStage(332, 64, 288, 292);
    ui_.panel(panel, theme::kPanel);
    if (row) {
        const MissionInfo& mission = catalog_.customMissions[row->mission];
        const std::string line = row->locked            ? tr("Locked - win the previous mission first")
                                 : !row->detail.empty() ? row->detail
                                                        : missionMapLabel(mission);
        missionDetails(panel, mission, mission.title, line, row->locked ? theme::kBad : theme::kAccent,
                       communityBriefingText(mission));
    }

    if (ui_.button(onStage(20, 366, 96, 22), tr("Back")) | std::exchange(ui_.back, false)) {
        communityTab_ = 0;
        // Campaigns with a builtinFolder go back to the Campaign page, the others to the community
        // list, where the tab set above shows the campaigns.
        open(campaign.builtinFolder.empty() ? MenuPage::Community : MenuPage::Campaign);
        return {};
    }
    difficultyRow(onStage(150, 366, 300, 22));
    // Both the button and the activation of a list row go through this test, so a locked mission
    // can't be opened by either.
    const bool playable = row && !row->locked;
    const bool next =
        ui_.button(onStage(476, 366, 144, 22), tr("Briefing"), ButtonStyle::Emphasised, playable);
    if (playable && (next || activated)) {
        // The step's mission is an index into customMissions. Storing it here also moves the
        // selection on the maps tab, which uses the same entry.
        selected_[std::to_underlying(List::Custom)] = row->mission;
        openBriefing(true, true);
    }
    return {};
}

} // namespace vyr::platform
