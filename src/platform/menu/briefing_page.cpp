// What a mission is about, how hard it shall be, and its start.
#include "formats/text/text_tools.h"
#include "platform/data/community_text.h"
#include "platform/menu/menu.h"
#include "platform/sound/movies.h"

#include <algorithm>
#include <utility>

namespace vyr::platform {

using render::tr;
using render::trf;

static constexpr Colour kRowBack = 0x6e000000; // keeps rows readable on a picture
static constexpr std::array kDifficulties{"Easy", "Normal", "Hard"};

// Numbers below the count of house names are a house's list and get the title "house - mission";
// higher ones keep the mission's own title. The difficulty is copied now, so a later change of the
// setting does not reach this start.
GameStart Menu::startFor(const MissionInfo& mission, int list, int index) const {
    GameStart start;
    start.map = mission.mapFile;
    start.title = list < std::ssize(kHouseNames)
                      ? std::string(tr(kHouseNames[list])) + " - " + missionLabel(mission.label)
                      : mission.title;
    start.origin = list;
    start.originIndex = index;
    start.briefing = mission.briefing;
    start.difficulty = settings_.skirmishDifficulty;
    return start;
}

// With the number of its list.
std::pair<const MissionInfo*, int> Menu::missionOf(const std::string& mapFile) const {
    // Custom missions are searched first: when a campaign mission has the same file name, the
    // custom one is found.
    for (const int list : {std::to_underlying(List::Custom), 0, 1, 2}) {
        const std::vector<MissionInfo>& missions =
            list < 3 ? catalog_.campaignMissions[list] : catalog_.customMissions;
        const auto found = std::ranges::find_if(missions, [&](const MissionInfo& mission) {
            return formats::sameNoCase(mission.mapFile, mapFile);
        });
        // The pointer leads into the catalogue's own list and holds only as long as that list is
        // not changed.
        if (found != missions.end()) return {&*found, list};
    }
    // A null pointer with list 0. As 0 is also a real list, callers must look at the pointer.
    return {};
}

std::string Menu::briefingOf(const std::string& mapFile) const {
    const MissionInfo* mission = missionOf(mapFile).first;
    return mission ? mission->briefing : "";
}

std::string Menu::titleOf(const GameStart& start) const {
    if (!start.skirmish) {
        const auto [mission, list] = missionOf(start.map);
        // The index 0 is a filler, since nothing but the title is taken from this start.
        return mission ? startFor(*mission, list, 0).title : "";
    }
    const auto map = std::ranges::find_if(catalog_.skirmishMaps, [&](const SkirmishMap& each) {
        return formats::sameNoCase(each.mapFile, start.map);
    });
    return map == catalog_.skirmishMaps.end() ? "" : tr("Skirmish") + (" - " + mpMapOf(*map).title);
}

// Called on each frame of the briefing, so the options are read again only when the mission's file
// changes. The choice goes back to 0 then, because an index kept from a longer list could lie past
// the end of the new one.
void Menu::refreshPlayAs(const MissionInfo& mission) {
    if (playAsMission_ == mission.mapFile) return;
    playAsMission_ = mission.mapFile;
    playAsIndex_ = 0;
    playAs_ = playAsOptions(dataDir_, mission.mapFile);
}

void Menu::difficultyRow(const SDL_FRect& rect) {
    // A copy is clamped, so a value out of range is shown as the nearest level while the setting
    // stays as it is until the player chooses.
    int value = std::clamp(settings_.skirmishDifficulty, 0, 2);
    std::vector<std::string> names;
    for (const char* name : kDifficulties) names.emplace_back(tr(name));
    ui_.fill(rect, kRowBack);
    if (!ui_.choice(rect, tr("Difficulty"), value, names)) return;
    settings_.skirmishDifficulty = value;
    dirty = true;
}

static std::vector<std::string> sideLabels(const std::vector<PlayAsOption>& options) {
    std::vector<std::string> labels;
    for (const PlayAsOption& option : options) {
        std::string label = tr(houseName(option.house));
        // The side's number is added only where a house occurs more than once: two options of one
        // house with sides 2 and 5 become "(side 2)" and "(side 5)", a lone one keeps the bare
        // name.
        if (std::ranges::count(options, option.house, &PlayAsOption::house) > 1)
            label = trf("%s (side %d)", label.c_str(), option.side);
        if (option.own) label = trf("%s - mission side", label.c_str());
        labels.push_back(std::move(label));
    }
    return labels;
}

// Draws the briefing and handles its input in the same pass. The header is laid out first, because
// its height decides how much room the text gets; the result stays empty until the mission is
// started.
MenuResult Menu::pageBriefing() {
    const MissionInfo* mission = selectedMission();
    backdrop(briefingCustom_ ? backPicture_ : housePictures_[houseTab_], 0.6f);
    MenuPage from = briefingCustom_ ? MenuPage::Community : MenuPage::Missions;
    // Community missions opened from that tab go back to the missions page, the others to their
    // campaign's page.
    if (briefingCommunity_) from = rodededTab_ ? MenuPage::Missions : MenuPage::CommunityCampaign;
    // Without a selected mission there is nothing to draw, and all below uses the pointer
    // unchecked.
    if (!mission) {
        open(from);
        return {};
    }

    const float s = stageScale_, t = bodyScale_, heading = ui_.labelScale + 1;
    const SDL_FRect panel = onStage(40, 16, 560, 302);
    // The 64 units leave a column for the house's logo; `width` is what remains for the header's
    // lines.
    const float margin = 16 * s, x = panel.x + margin + 64 * s, width = panel.x + panel.w - x - margin;
    ui_.panel(panel, 0xe1070a0e);
    houseLogo(mission->house, panel.x + margin, panel.y + margin);
    float y = panel.y + margin;
    ui_.text(tr("MISSION BRIEFING"), x, y, theme::kAccent, t);
    y += ui_.textHeight(t) + 4 * t;
    const std::string name =
        briefingCustom_ ? mission->title
                        : std::string(tr(kHouseNames[houseTab_])) + " - " + missionLabel(mission->label);
    ui_.text(ui_.ellipsize(name, width, heading), x, y, theme::kTitle, heading);
    y += ui_.textHeight(heading) + 6 * t;
    const std::string map = missionMapLabel(*mission);
    ui_.text(ui_.ellipsize(
                 mission->author.empty() ? map : trf("%s  -  by %s", map.c_str(), mission->author.c_str()),
                 width, t),
             x, y, theme::kDim, t);

    // The header takes at least 70 stage units, 140 pixels at scale 2, and more when the lines of
    // text beside the logo reach lower.
    const float head = std::max(70 * s, y + ui_.textHeight(t) + 12 * s - panel.y - margin);
    const SDL_FRect text{panel.x + margin, panel.y + margin + head, panel.w - 2 * margin,
                         panel.h - 2 * margin - head};
    ui_.fill({text.x, text.y - 8 * s, text.w, 1}, 0xb4346696);
    const std::string briefing = briefingCommunity_          ? communityBriefingText(*mission)
                                 : mission->briefing.empty() ? tr("(No briefing text.)")
                                                             : mission->briefing;
    // Three sizes are offered from large to small: label scale 3 and body scale 2 give 3, 2.5 and
    // 2.
    const float scale = ui_.fitScale(briefing, text, {ui_.labelScale, (ui_.labelScale + t) / 2, t});
    // Taking the wheel's value leaves 0 behind, so widgets drawn later in this frame do not scroll
    // as well. One unit moves three lines.
    if (ui_.hovered(text)) briefingScroll_ -= std::exchange(ui_.wheel, 0.0f) * 3 * ui_.textHeight(scale);
    briefingScroll_ -= ui_.touchScroll(text);
    // A page is 0.8 of the box, so a fifth of the text stays in view for the reader to find the
    // place.
    briefingScroll_ += static_cast<float>(ui_.page) * text.h * 0.8f;
    // This pass is for the height alone. The scroll has to be clamped with it before the text is
    // drawn below, or a jump past the end would show for a frame.
    const float height = ui_.wrapped(briefing, text, theme::kText, scale, 0, false).height;
    const float overflow = std::max(height - text.h, 0.0f);
    briefingScroll_ = std::clamp(briefingScroll_, 0.0f, overflow);
    ui_.wrapped(briefing, text, theme::kText, scale, briefingScroll_);
    if (overflow > 0)
        ui_.text(tr("(scroll for more)"), text.x + text.w,
                 panel.y + panel.h - margin / 2 - ui_.textHeight(t) / 2, theme::kDim, t, Align::Right);

    // The page opens with the keyboard on the second widget: Enter starts the mission.
    const bool back = ui_.button(onStage(40, 362, 110, 24), tr("Back"));
    const bool begin = ui_.button(onStage(460, 362, 140, 24), tr("Start mission"), ButtonStyle::Emphasised);
    difficultyRow(onStage(40, 326, 270, 24));
    refreshPlayAs(*mission);
    // With one option there is nothing to choose, and the row is left out.
    if (playAs_.size() > 1) {
        const SDL_FRect row = onStage(330, 326, 270, 24);
        ui_.fill(row, kRowBack);
        ui_.choice(row, tr("Play as"), playAsIndex_, sideLabels(playAs_));
    }

    MenuResult result;
    if (begin) {
        const int custom = std::to_underlying(List::Custom);
        const int list = briefingCustom_ ? custom : houseTab_;
        result.action = MenuResult::Action::StartGame;
        // A community mission is marked with origin 4, while its index still comes from the list
        // it was picked in.
        result.start = startFor(*mission, briefingCommunity_ ? 4 : list, selected_[list]);
        // Origin 4 does not tell which community campaign it was, so the id goes along.
        if (briefingCommunity_) result.start.communityId = catalog_.communityCampaigns[communityCampaign_].id;
        // Entry 0 leaves playAs at its default.
        if (playAsIndex_ > 0) result.start.playAs = playAs_[playAsIndex_].side;
    } else if (back | std::exchange(ui_.back, false)) {
        // The single | in the condition also clears ui_.back when the button was pressed; with ||
        // it would stay set for the next page.
        open(from);
    }
    return result;
}

// Shown before the campaign, but it sets the same difficulty that the briefing's row shows and
// that startFor() hands to a mission.
MenuResult Menu::pageDifficulty() {
    static constexpr std::array kEffects{
        "Your units and buildings cost 25% less and are built 25% faster. Enemy reinforcements arrive "
        "halved.",
        "The original balance.",
        "Your units and buildings cost 25% more and are built 25% slower.",
    };
    backdrop(backPicture_, 0.5f);
    title(tr("Difficulty"), 24, 16);
    // A reference, so the clamp corrects the setting itself: 7 becomes 2. One of the three buttons
    // is thereby sure to be emphasised.
    int& level = settings_.skirmishDifficulty;
    level = std::clamp(level, 0, 2);
    // Counted from 0 in the order of drawing: the levels are 0 to 2, Back is 3 and Continue 4. A
    // button added before Continue changes this number.
    if (ui_.focusHold > 0) ui_.focus = 4; // just opened: Enter goes on with the level that is set
    for (int i = 0; i < 3; ++i) {
        // Rows start at 70, 154 and 238. The text begins 36 below its button and is 36 high, which
        // leaves 12 free before the next row.
        const float y = 70 + 84 * static_cast<float>(i);
        if (ui_.button(onStage(170, y, 300, 30), tr(kDifficulties[i]),
                       i == level ? ButtonStyle::Emphasised : ButtonStyle::Normal)) {
            level = i;
            dirty = true;
        }
        const SDL_FRect text = onStage(150, y + 36, 340, 36);
        ui_.wrapped(tr(kEffects[i]), text, theme::kDim,
                    ui_.fitScale(tr(kEffects[i]), text,
                                 {(ui_.labelScale + bodyScale_) / 2, bodyScale_, 0.8f * bodyScale_}));
    }
    const bool back = ui_.button(onStage(20, 366, 96, 22), tr("Back"));
    if (ui_.button(onStage(476, 366, 144, 22), tr("Continue"), ButtonStyle::Emphasised)) {
        // Set even when no level was pressed, so going on counts as a choice of the level shown.
        dirty = true;
        open(MenuPage::Campaign);
        if (movies_) movies_->play("mve_intro2", 0, false);
    } else if (back | std::exchange(ui_.back, false)) {
        open(MenuPage::Main);
    }
    return {};
}

} // namespace vyr::platform
