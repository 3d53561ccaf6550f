// Missions of the three houses, single ones, and those of the program's own campaign.
#include "platform/data/community_text.h"
#include "platform/menu/menu.h"

#include <SDL3/SDL_log.h>

#include <algorithm>
#include <cmath>
#include <utility>

namespace vyr::platform {

using render::tr;
using render::trf;

static constexpr std::string_view kOwnCampaign = "emperor"; // folder of the campaign with a tab of its own

// The list and the row must be chosen by the same test. House tabs 0 to 2 are also the first three
// values of List, so houseTab_ serves as index for both. The result points into the catalogue and
// holds only until setData() loads another; a row outside the list gives null.
const MissionInfo* Menu::selectedMission() const {
    const std::vector<MissionInfo>& list =
        briefingCustom_ ? catalog_.customMissions : catalog_.campaignMissions[houseTab_];
    const int row = selected_[briefingCustom_ ? std::to_underlying(List::Custom) : houseTab_];
    return row >= 0 && row < std::ssize(list) ? &list[row] : nullptr;
}

void Menu::openBriefing(bool custom, bool community) {
    // Both flags are set before the page opens, since briefingCustom_ decides which list
    // selectedMission() reads. The caller must have set the row of that list already.
    briefingCustom_ = custom;
    briefingCommunity_ = community;
    open(MenuPage::Briefing);
}

void Menu::houseLogo(int house, float x, float y) {
    // A house outside the array, or one whose logo has no texture, simply draws nothing.
    if (house < 0 || house >= std::ssize(houseLogos_)) return;
    if (SDL_Texture* logo = houseLogos_[house].texture.get())
        ui_.image(logo, {x, y, 52 * stageScale_, 55 * stageScale_});
}

// What a list says about its selected mission: the whole text is on the briefing page.
void Menu::missionDetails(const SDL_FRect& panel, const MissionInfo& mission, std::string_view heading,
                          std::string_view line, Colour lineColour, std::string_view briefing) {
    const float s = stageScale_, t = bodyScale_;
    const float x = panel.x + 14 * s, width = panel.w - 28 * s;
    houseLogo(mission.house, panel.x + panel.w - 64 * s, panel.y + 12 * s);
    // Starting 14 units in, the heading ends 78 units before the panel's right edge and the logo
    // begins 64 before it, which leaves a gap of 14.
    const SDL_FRect top{x, panel.y + 12 * s, panel.w - 92 * s, 40 * s};
    ui_.wrapped(heading, top, theme::kTitle, ui_.fitScale(heading, top, {2 * t, 1.5f * t, t}));
    ui_.text(ui_.ellipsize(line, width - 44 * s, t), x, panel.y + 56 * s, lineColour, t);

    SDL_FRect body{x, panel.y + 76 * s, width, panel.h - 86 * s};
    // Three sizes are offered for the briefing, from the label size down to the body size, so that
    // a short text can be larger than a long one.
    const float scale = ui_.fitScale(briefing, body, {ui_.labelScale, (ui_.labelScale + t) / 2, t});
    const float lineHeight = ui_.textHeight(scale) + 3 * scale;
    // Cuts the height down to full lines: 210 pixels with lines of 16 hold 13, so the body becomes
    // 208 high.
    body.h = std::floor(body.h / lineHeight) * lineHeight; // no half lines
    ui_.wrapped(briefing, body, theme::kText, scale);
}

int Menu::rodededCampaignIndex() const {
    const auto found = std::ranges::find(catalog_.communityCampaigns, kOwnCampaign,
                                         &formats::CommunityCampaign::builtinFolder);
    return found == catalog_.communityCampaigns.end()
               ? -1
               : static_cast<int>(found - catalog_.communityCampaigns.begin());
}

void Menu::openRodededCampaign() {
    const int campaign = rodededCampaignIndex();
    if (campaign >= 0) {
        communityCampaign_ = campaign;
        // No row is chosen yet, so the page picks one itself rather than keep the row of another
        // campaign.
        communityRow_ = -1;
        open(MenuPage::CommunityCampaign);
        return;
    }
    // Printing data() with %s works because kOwnCampaign views a whole string literal, which ends
    // in a zero byte. A view of part of a string would not do here.
    SDL_Log("Rodeded campaign: no missions (the campaigns/%s folder is not shipped with this build, or the "
            "game data lacks the original maps they run on)",
            kOwnCampaign.data());
    communityTab_ = 0;
    open(MenuPage::Community);
}

// Draws the house tabs, and a fourth one only if the program's own campaign is in the catalogue.
// Both pages call this after their list, so a click changes the list from the next frame on.
void Menu::missionTabs() {
    const int own = rodededCampaignIndex();
    const int count = own < 0 ? 3 : 4;
    // Four tabs start further left and stand closer to fit the same row: three end at 300 + 2 *
    // 108 + 100 = 616 units, four at 236 + 3 * 98 + 92 = 622.
    const float left = own < 0 ? 300.0f : 236.0f, step = own < 0 ? 108.0f : 98.0f;
    for (int i = 0; i < count; ++i) {
        // While the fourth tab is open houseTab_ keeps its value, so the house must not be
        // highlighted as well.
        const bool active = i == 3 ? rodededTab_ : !rodededTab_ && i == houseTab_;
        const char* label = i == 3 ? "Rodeded" : kHouseNames[i];
        if (!ui_.button(onStage(left + step * static_cast<float>(i), 18, step - (own < 0 ? 8.0f : 6.0f), 20),
                        tr(label), active ? ButtonStyle::Emphasised : ButtonStyle::Normal))
            continue;
        rodededTab_ = i == 3;
        if (rodededTab_) {
            communityCampaign_ = own;
            communityRow_ = -1;
        } else {
            houseTab_ = i;
        }
        // The lists of all tabs share one scroll position, and that of a long list could lie past
        // the end of a short one.
        listScroll_ = 0;
    }
}

// The list is the first widget of these pages, so that the keyboard begins there.
MenuResult Menu::pageMissions(bool custom) {
    if (custom) rodededTab_ = false;
    // The index is checked again because another data folder may lack the campaign while its tab
    // is still marked as open; the page then falls back to the houses.
    if (rodededTab_ && rodededCampaignIndex() >= 0) return pageMissionsRodeded();
    rodededTab_ = false;
    backdrop(custom ? backPicture_ : housePictures_[houseTab_], custom ? 0.35f : 0.55f);
    title(custom ? tr("Custom missions") : tr("Select mission"), 24, custom ? 10 : 16);
    if (custom) {
        const SDL_FRect note = onStage(24, 44, 592, 14);
        ui_.text(
            ui_.ellipsize(tr("Fenwright/community missions (extended event system: docs/extended-events.md)"),
                          note.w, bodyScale_),
            note.x, note.y, theme::kDim, bodyScale_);
    }

    const std::vector<MissionInfo>& missions =
        custom ? catalog_.customMissions : catalog_.campaignMissions[houseTab_];
    // A reference, so that the list widget writes the player's choice straight into selected_,
    // where selectedMission() reads it later.
    int& selected = selected_[custom ? std::to_underlying(List::Custom) : houseTab_];
    std::vector<ListRow> rows;
    for (const MissionInfo& mission : missions) {
        // A name such as "M1.MAP" becomes "M1". Without a dot rfind() gives npos, and substr()
        // then keeps the whole name.
        const std::string stem = mission.mapFile.substr(0, mission.mapFile.rfind('.'));
        if (custom)
            rows.push_back({mission.title, mission.author.empty() ? stem : mission.author});
        else
            rows.push_back({missionLabel(mission.label), stem});
    }
    const bool activated =
        ui_.list(onStage(20, 60, custom ? 300 : 220, 296), rows, selected, listScroll_) >= 0;
    // Checked after the list has run, as that can move the selection. With an empty list row 0
    // fails this test, so the panel shows a message and the button is disabled.
    const bool valid = selected >= 0 && selected < std::ssize(missions);
    if (!custom) missionTabs();

    const SDL_FRect panel = custom ? onStage(332, 60, 288, 296) : onStage(252, 60, 368, 296);
    ui_.panel(panel, theme::kPanel);
    if (valid) {
        const MissionInfo& mission = missions[selected];
        missionDetails(panel, mission, custom ? mission.title : missionLabel(mission.label),
                       mission.author.empty()
                           ? mission.mapFile
                           : trf("%s  -  by %s", mission.mapFile.c_str(), mission.author.c_str()),
                       theme::kDim, mission.briefing.empty() ? tr("(No briefing text.)") : mission.briefing);
    } else {
        ui_.text(tr("No missions found."), panel.x + 14 * stageScale_, panel.y + 14 * stageScale_,
                 theme::kDim, bodyScale_);
    }

    const bool back = ui_.button(onStage(20, 366, 96, 22), tr("Back"));
    difficultyRow(onStage(150, 366, 300, 22));
    const bool briefing =
        ui_.button(onStage(476, 366, 144, 22), tr("Briefing"), ButtonStyle::Emphasised, valid);
    // The single | clears ui_.back even when the button was clicked. Going back also wins over a
    // briefing chosen in the same frame.
    if (back | std::exchange(ui_.back, false))
        open(custom && campaignOnGlobe() ? MenuPage::Campaign : MenuPage::Main);
    else if (valid && (briefing || activated))
        openBriefing(custom, false);
    return {};
}

MenuResult Menu::pageMissionsRodeded() {
    backdrop(backPicture_, 0.5f);
    title(tr("Select mission"), 24, 16);
    // Looked up on each frame, since the index may have moved with a new catalogue. It is used
    // unchecked below: the caller must have made sure that the campaign exists, as pageMissions()
    // does.
    communityCampaign_ = rodededCampaignIndex();
    const formats::CommunityCampaign& campaign = catalog_.communityCampaigns[communityCampaign_];
    const std::vector<CommunityRow> rows = communityRows(catalog_, campaign, communityProgress_);
    // Covers both -1, meaning that no row is chosen yet, and a row left over from a longer list.
    if (communityRow_ < 0 || communityRow_ >= std::ssize(rows))
        communityRow_ = communitySuggestedRow(rows, campaign, communityProgress_);

    std::vector<ListRow> shown;
    // A locked mission is still listed, but its third field marks it as not available. A row
    // without a detail shows the name of its mission instead.
    for (const CommunityRow& row : rows)
        shown.push_back({missionLabel(row.label),
                         row.detail.empty() ? catalog_.customMissions[row.mission].name : row.detail,
                         !row.locked});
    const bool activated = ui_.list(onStage(20, 60, 220, 296), shown, communityRow_, listScroll_) >= 0;
    // Taken before missionTabs(), which sets communityRow_ to -1 when this tab is clicked again.
    // The pointer goes into rows, which lives until the end of this call.
    const CommunityRow* row = communityRow_ >= 0 ? &rows[communityRow_] : nullptr;
    missionTabs();

    const SDL_FRect panel = onStage(252, 60, 368, 296);
    ui_.panel(panel, theme::kPanel);
    if (row) {
        const MissionInfo& mission = catalog_.customMissions[row->mission];
        const std::string map = missionMapLabel(mission);
        missionDetails(panel, mission, mission.title,
                       mission.author.empty() ? map
                                              : trf("%s  -  by %s", map.c_str(), mission.author.c_str()),
                       theme::kDim, communityBriefingText(mission));
    }

    const bool back = ui_.button(onStage(20, 366, 96, 22), tr("Back"));
    difficultyRow(onStage(150, 366, 300, 22));
    // The details of a locked mission can be read here, but neither the button nor the list opens
    // its briefing.
    const bool playable = row && !row->locked;
    const bool briefing =
        ui_.button(onStage(476, 366, 144, 22), tr("Briefing"), ButtonStyle::Emphasised, playable);
    if (back | std::exchange(ui_.back, false)) {
        open(MenuPage::Main);
    } else if (playable && (briefing || activated)) {
        // The briefing page finds its mission through the row of the custom list, so the
        // campaign's row is translated first. If the third row here holds mission 17, the Custom
        // entry becomes 17 and selectedMission() returns customMissions[17].
        selected_[std::to_underlying(List::Custom)] = row->mission;
        openBriefing(true, true);
    }
    return {};
}

} // namespace vyr::platform
