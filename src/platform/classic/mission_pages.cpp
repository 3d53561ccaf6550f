// Single missions: those of the campaigns, custom ones, and the side to play them as.
#include "formats/data/names.h"
#include "formats/text/text_tools.h"
#include "platform/classic/original_menus.h"
#include "platform/classic/program_pages.h"
#include "platform/data/catalog.h"
#include "platform/data/community_text.h"

#include <algorithm>

namespace vyr::platform {

using render::tr;
using render::trf;

// The file stem of each campaign mission is compared with the name, ignoring case, so a command
// may spell the mission differently from its file.
static bool hasCampaignMission(const Catalog& catalog, std::string_view name) {
    return std::ranges::any_of(catalog.campaignMissions, [&](const std::vector<MissionInfo>& missions) {
        return std::ranges::any_of(missions, [&](const MissionInfo& mission) {
            return formats::sameNoCase(formats::fileStem(mission.mapFile), name);
        });
    });
}

void OriginalMenus::missionsOverrides(UilOverrides& changes) {
    // The community page stands in for these.
    changes.hidden.insert("Survival");
    for (const char* button : formats::names::kHouseMissions) changes.hidden.insert(button);
    changes.texts["customMissions"] = tr("Community");
    if (catalog_->customMissions.empty()) changes.disabled.insert("customMissions");

    // The overrides above hold even without a layout; only the check of the page's own buttons
    // needs one.
    const formats::UilPage* layout = page(pages::kMissions);
    if (!layout) return;
    for (const formats::UilWidget& widget : layout->widgets) {
        if (widget.kind != "BUTTON") continue;
        for (const std::string& line : widget.commands()) {
            const auto [word, mission] = splitCommand(line);
            // A button may carry several commands. One LoadMission that names a mission absent
            // from the catalogue is enough to disable it.
            if (word == "LoadMission" && !hasCampaignMission(*catalog_, mission))
                changes.disabled.insert(widget.name);
        }
    }
}

void OriginalMenus::addLines(UilList& list, const std::string& text, float width, bool dimmed) const {
    // One text can become several rows. Rows and dimmed flags are added in pairs, since a flag
    // belongs to the row with the same index.
    for (std::string& line : wrapLines(text, width)) {
        list.rows.push_back(std::move(line));
        list.dimmed.push_back(dimmed);
    }
}

void OriginalMenus::describeMission(UilList& info, const MissionInfo& mission, const std::string& map,
                                    const std::string& state, const std::string& briefing) const {
    constexpr float kWidth = 266;
    addLines(info, mission.title.empty() ? mission.mapFile : mission.title, kWidth);
    // With author "Ann" and map "dawn.ini" this row reads "by Ann  (dawn.ini)"; without an author
    // it is just the map.
    addLines(info, mission.author.empty() ? map : trf("by %s", mission.author.c_str()) + "  (" + map + ")",
             kWidth, true);
    if (!state.empty()) addLines(info, state, kWidth, true);
    addLines(info, "", kWidth);
    addLines(info, briefing, kWidth);
}

void OriginalMenus::selectRow(UilList& list, int row) {
    // The upper bound is kept at 0 or more, as std::clamp needs a range that is not reversed. With
    // 20 rows, row 25 becomes 19; an empty list gets 0 here and is set to -1 below.
    list.selected = std::clamp(row, 0, std::max(static_cast<int>(list.rows.size()), 1) - 1);
    if (list.rows.empty()) list.selected = -1;
    // Up to eight rows stay visible above the selected one: row 19 puts row 11 at the top, row 5
    // leaves the list at its start.
    list.top = std::max(list.selected - 8, 0);
}

// --- Custom missions ---------------------------------------------------------------------------------------

void OriginalMenus::openCustomMissions(int row) {
    // Stored before the stack is set, because enterCustomMissions selects this row when the page
    // is entered.
    customMissionRow_ = row;
    setStack({pages::kMain, pages::kMissions, pages::kCustomMissions});
}

void OriginalMenus::enterCustomMissions(UilState& state) {
    UilList& list = state.lists["missionList"];
    // Rows follow the catalogue's order without gaps, so a row number is also the mission's index.
    // describeCustomMission and startCustomMission depend on that.
    for (const MissionInfo& mission : catalog_->customMissions)
        list.rows.push_back(mission.title.empty() ? mission.mapFile : mission.title);
    selectRow(list, customMissionRow_);
    describeCustomMission(state);
}

void OriginalMenus::describeCustomMission(UilState& state) const {
    // The list is replaced as a whole, or the text of the mission selected before would stay above
    // the new one.
    UilList& info = state.lists["briefList"] = {};
    info.selectable = false;
    const int row = state.lists["missionList"].selected;
    // Without a valid selection the description stays empty.
    if (row < 0 || row >= std::ssize(catalog_->customMissions)) return;
    const MissionInfo& mission = catalog_->customMissions[static_cast<std::size_t>(row)];
    describeMission(info, mission, mission.mapFile, {},
                    mission.briefing.empty() ? tr("(No briefing text.)") : mission.briefing);
}

void OriginalMenus::customMissionOverrides(UilOverrides& changes) {
    const std::size_t count = catalog_->customMissions.size();
    changes.texts["title"] = tr("CUSTOM MISSIONS") + (" (" + std::to_string(count) + ")");
    changes.texts["start"] = render::trOf("Button", "Start");
    // The same test as in startCustomMission, which repeats it because a second click on a row
    // gets there without the button.
    if (selectedRow(pages::kCustomMissions, "missionList", count) < 0) changes.disabled.insert("start");
    playAsOverrides(pages::kCustomMissions, changes);
}

void OriginalMenus::startCustomMission() {
    const int row = selectedRow(pages::kCustomMissions, "missionList", catalog_->customMissions.size());
    if (row < 0) return;
    // Kept so that the page selects this mission again when it is next entered.
    customMissionRow_ = row;
    startMission(Kind::CustomMission, row);
}

// Fills the action that frame returns. The chosen side is passed on only if the choices were made
// for this very mission; otherwise, and for choice 0, playAs keeps its -1.
void OriginalMenus::startMission(Kind kind, int mission) {
    action_.kind = kind;
    action_.index = mission;
    // The first choice is the mission's own side.
    if (playAsIndex_ > 0 &&
        playAsMission_ == catalog_->customMissions[static_cast<std::size_t>(mission)].mapFile)
        action_.playAs = playAs_[static_cast<std::size_t>(playAsIndex_)].side;
}

// --- The side to play as -----------------------------------------------------------------------------------

void OriginalMenus::playAsOverrides(const std::string& page, UilOverrides& changes) {
    const MissionInfo* mission = playAsMission(page);
    // The choices are kept until a mission with another map file is selected; then the choice goes
    // back to the first.
    if (mission && mission->mapFile != playAsMission_) { // the search reads the mission's files
        playAsMission_ = mission->mapFile;
        playAsIndex_ = 0;
        playAs_ = playAsOptions(dataDir_, mission->mapFile);
    }
    // With fewer than two sides there is nothing to choose, so the button disappears.
    if (!mission || playAs_.size() < 2) {
        changes.hidden.insert("playAs");
        return;
    }
    const PlayAsOption& option = playAs_[static_cast<std::size_t>(playAsIndex_)];
    std::string label = tr("As: ") + std::string(tr(houseName(option.house)));
    // The side's number is added only where the house alone is ambiguous: if sides 1 and 4 share a
    // house, their labels end in 1 and 4, while a house with one side has no number.
    if (std::ranges::count(playAs_, option.house, &PlayAsOption::house) > 1)
        label += " " + std::to_string(option.side);
    changes.texts["playAs"] = label;
}

const MissionInfo* OriginalMenus::playAsMission(const std::string& page) {
    const auto& missions = catalog_->customMissions;
    int index = -1;
    if (page == pages::kCustomMissions) {
        index = selectedRow(page, "missionList", missions.size());
    } else if (page == pages::kCommunity) {
        // The rows of the other tab are campaigns, not missions, so there the index stays -1.
        if (communityTab_ == 1) index = selectedRow(page, "mainList", missions.size());
    } else {
        // What remains is the page of an opened campaign. Its rows are not in catalogue order, so
        // each carries the index of its mission; a locked row counts as no selection.
        const std::vector<CommunityRow> rows = campaignRows();
        const int row = selectedRow(page, "mainList", rows.size());
        if (row >= 0 && !rows[static_cast<std::size_t>(row)].locked)
            index = rows[static_cast<std::size_t>(row)].mission;
    }
    // Points into the catalogue's own list, so it must not be kept beyond a change of that list.
    return index < 0 ? nullptr : &missions[static_cast<std::size_t>(index)];
}

} // namespace vyr::platform
