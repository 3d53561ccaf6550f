// What the pages have in common, and those that need little.
#include "platform/classic/original_menus.h"

#include "formats/data/files.h"
#include "formats/data/names.h"
#include "formats/text/text_tools.h"
#include "game/missions/score.h"
#include "platform/classic/program_pages.h"
#include "platform/data/catalog.h"
#include "platform/downloads/version.h"
#include "render/text/translate.h"

#include <SDL3/SDL_timer.h>

#include <algorithm>
#include <filesystem>
#include <system_error>

namespace vyr::platform {

using formats::UilPage;

namespace {

// The music files of the data folder, without their ending.
std::vector<std::string> findTracks(const std::string& dataDir) {
    std::vector<std::string> tracks;
    std::error_code error;
    // With an error code a missing or unreadable folder does not throw: the loop is skipped and
    // the list stays empty. A failure further on ends the loop and keeps the tracks found so far.
    std::filesystem::directory_iterator file(formats::dataSubdir(dataDir, formats::names::kMusic), error);
    for (; !error && file != std::filesystem::directory_iterator(); file.increment(error))
        if (formats::lowerCase(file->path().extension().string()) == ".aud")
            tracks.push_back(formats::lowerCase(file->path().stem().string()));
    // The order in which a directory is read is unspecified; sorting keeps the rows of the music
    // page stable.
    std::ranges::sort(tracks);
    return tracks;
}

// A page by its name, with those below it.
struct PageName {
    std::string_view name;
    // From the bottom up: the last one is shown, the others are where the way back leads.
    std::vector<std::string> stack;
};
const std::vector<PageName>& pageNames() {
    using namespace pages;
    // Built on the first call and kept. Two names may share a stack, as "options" and "settings"
    // do.
    static const std::vector<PageName> names{
        {"main", {kMain}},
        {"difficulty", {kMain, kDifficulty}},
        {"select-mission", {kMain, kMissions}},
        {"mptype", {kMain, kOpponents}},
        {"skirmish", {kMain, kOpponents, kSkirmish}},
        {"options", {kMain, kSettings}},
        {"settings", {kMain, kSettings}},
        {"game-options", {kMain, kSettings, kOptions}},
        {"language", {kMain, kSettings, kLanguage}},
        {"sound", {kMain, kSettings, kOptions, kMusic}},
        {"no-saves", {kMain, kNoSaves}},
        {"credits", {kMain, kCredits}},
    };
    return names;
}

// A battle to show the score of.
game::ScoreInput sampleScore() {
    // Fixed figures, so that openByName can show the score page without a battle having been
    // played.
    game::ScoreInput score;
    score.sides[0] = {true, 0, 14, 3, 6200, 41, 11, 0};
    score.sides[1] = {true, 1, 37, 8, 2600, 9, 2, 1};
    score.sides[2] = {true, 2, 22, 5, 3100, 23, 3, 2};
    score.side = 1;
    return score;
}

} // namespace

void OriginalMenus::setData(const std::string& dataDir, const Catalog& catalog,
                            const formats::CommunityProgress& progress) {
    dataDir_ = dataDir;
    // Only the addresses of catalogue and progress are kept, so both must outlive these pages or
    // be replaced by another call.
    catalog_ = &catalog;
    progress_ = &progress;
    originalUi.setData(dataDir, &catalog.gameText);
    forgetOptionsPage();
    // These pages were made with the layouts of the previous folder and are made anew when next
    // asked for.
    built_.clear();
    // An empty name matches no mission's map file, so playAsOverrides searches for the sides
    // again.
    playAsMission_.clear(); // its sides belonged to the other folder
    customMissionRow_ = 0;
    musicTracks_ = findTracks(dataDir);
    findCredits();
}

bool OriginalMenus::hasMainPage() {
    return page(pages::kMain) != nullptr;
}

OriginalMenuAction OriginalMenus::frame(bool phone) {
    // Cleared before the pages run, since their handlers write the choice here. A choice is thus
    // reported in one frame only.
    action_ = {};
    originalUi.setSmooth(phone);
    SDL_SetRenderDrawColor(renderer, 0, 0, 0, 255);
    SDL_RenderClear(renderer);
    // Covers the first frame, when nothing has been opened yet.
    if (stack.empty()) setStack({pages::kMain});
    drawPages(UiStage::fit(renderer, phone));
    if (action_.kind != Kind::None) stopTextInput(); // what was chosen may be a game
    return std::move(action_);
}

std::string OriginalMenus::musicTrack() const {
    using namespace pages;
    // A request from the music page outranks the page's own music. "-" stands for silence and
    // becomes an empty name, whereas an empty request falls through to the choice by page.
    if (!musicRequest_.empty()) return musicRequest_ == "-" ? "" : musicRequest_;
    const std::string top = stack.empty() ? "" : stack.back();
    if (top == kScore) return "score";
    // These pages share one track, so moving between them does not ask for another. A page not
    // named here has no music of its own.
    for (const char* name : {kMain, kDifficulty, kOpponents, kSettings, kOptions, kMusic, kLoad, kNoSaves})
        if (top == name) return "options";
    return "";
}

bool OriginalMenus::openByName(std::string_view name) {
    // The fixed stacks come first, and the name must match exactly, including case. The names
    // below need a page that is set up by a function of its own.
    const auto known = std::ranges::find(pageNames(), name, &PageName::name);
    if (known != pageNames().end()) {
        setStack(known->stack);
        // Must follow setStack, as entering the credits sets the scroll position back to 0.
        if (name == "credits") creditsScroll_ = 450; // in full flow
        return true;
    }
    if (name == "load") {
        setStack({pages::kMain});
        jump(pages::kLoad);
    } else if (name == "skirmish-score") {
        openScore(sampleScore());
    } else if (name == "custom-missions" || name == "original-community-maps") {
        openCommunity(1, 0);
    } else if (name == "original-community") {
        openCommunity(0, 0);
    } else if (name == "original-community-campaign") {
        // With arc counts 3, 0, 2, 0 this ends at campaign 2; if none has arcs it stays 0. The row
        // -1 below asks for the mission to play next.
        int campaign = 0; // the last that has arcs
        for (int i = 0; i < std::ssize(catalog_->communityCampaigns); ++i)
            if (catalog_->communityCampaigns[static_cast<std::size_t>(i)].arcs > 0) campaign = i;
        openCommunityCampaign(campaign, -1);
    } else {
        return false;
    }
    return true;
}

const UilPage* OriginalMenus::page(const std::string& name) {
    if (const auto known = built_.find(name); known != built_.end()) return &known->second;
    // The callback asks the base class directly, so a page of the program is built from the
    // layouts found there and the search cannot come back into this function.
    auto made = programPage(name, [this](const std::string& from) { return UilPageStack::page(from); });
    // A std::map does not move its elements when others are added, so pointers handed out earlier
    // stay valid until setData clears it. A name the program has no page for goes to the base
    // class and is not stored here.
    return made ? &(built_[name] = std::move(*made)) : UilPageStack::page(name);
}

// Catches names that do not simply open a page: some end the menu with an action, others lead to a
// different page. True means the name has been dealt with, false that it is an ordinary page.
bool OriginalMenus::special(const std::string& name) {
    if (name == pages::kLoad) {
        // One existing save is enough to let the load page open as usual; otherwise the page that
        // says there are none takes its place.
        if (std::ranges::any_of(listSaveSlots(true), &SaveSlot::exists)) return false;
        jump(pages::kNoSaves);
    } else if (name == pages::kHouses) {
        action_.kind = Kind::Campaign;
    } else if (name == pages::kNetwork || name == pages::kInternet) {
        action_.kind = Kind::Network;
        // The comparison gives 1 for the internet and 0 for the local network.
        action_.index = name == pages::kInternet;
    } else if (name == pages::kDataFolder) {
        action_.kind = Kind::DataFolder;
    } else if (name == pages::kArtPack) {
        action_.kind = Kind::ArtPack;
    } else if (name == "LOBBY_SCREEN") {
        // This name and the next are led to the pages used here in their place.
        jump(pages::kSkirmish);
    } else if (name == "09L_Page_4") {
        jump(pages::kMissions);
    } else {
        return false;
    }
    return true;
}

void OriginalMenus::enter(const std::string& name, UilState& state) {
    using namespace pages;
    const render::EnglishTexts texts = addedTexts();
    if (name == kMain) {
        // Back on the main page, a track or silence chosen on the music page no longer counts, and
        // musicTrack goes by the page again.
        musicRequest_.clear();
    } else if (name == kHouses) {
        action_.kind = Kind::Campaign; // the way back from a campaign that was chosen there
    } else if (name.starts_with(kDifficulty)) {
        // Tested by its beginning, so every page whose name starts this way shows the choices;
        // widgetEvent tests it likewise.
        showChoices(state);
    } else if (name == kSkirmish) {
        enterSkirmish(state);
    } else if (name == kSettings) {
        enterSettings(state);
    } else if (name == kOptions) {
        enterOptions(state);
    } else if (name == kMusic) {
        UilList& list = state.lists["musicList"];
        list.rows = musicTracks_;
        const auto playing = std::ranges::find(musicTracks_, musicRequest_);
        // Neither an empty request nor "-" is normally found among the tracks, so the first row is
        // selected then.
        list.selected = playing == musicTracks_.end() ? 0 : static_cast<int>(playing - musicTracks_.begin());
    } else if (name == kLoad) {
        enterSaves(state);
    } else if (name == kCredits) {
        creditsScroll_ = 0;
        creditsTick_ = 0;
    } else if (name == kLanguage) {
        enterLanguages(state);
    } else if (name == kCustomMissions) {
        enterCustomMissions(state);
    } else if (name == kCommunity || name == kCommunityCampaign) {
        enterCommunity(name, state);
    }
}

void OriginalMenus::overrides(const std::string& name, UilOverrides& changes) {
    using namespace pages;
    if (name == kSettings) labelPictureButtons(changes);
    const render::EnglishTexts texts = addedTexts();
    if (name == kMain) {
        changes.hidden.insert("startNewGame");
    } else if (name == kOpponents) {
        changes.disabled.insert("serialModem");
    } else if (name == kSkirmish) {
        skirmishOverrides(changes);
    } else if (name == kSettings) {
        settingsOverrides(changes);
    } else if (name == kOptions) {
        changes.hidden.insert("Debug");
        optionsOverrides(changes);
    } else if (name == kMusic) {
        if (musicTracks_.empty()) changes.disabled.insert("play");
    } else if (name == kMissions) {
        missionsOverrides(changes);
    } else if (name == kLoad) {
        const int row = selectedRow(kLoad, "loadListBox", saveSlots_.size());
        // An unreadable save can be selected but not loaded. loadSelected tests the same again,
        // because a second click on its row does not go through this button.
        if (row < 0 || !saveSlots_[static_cast<std::size_t>(row)].readable)
            changes.disabled.insert("loadGame");
    } else if (name == kLanguage) {
        languageOverrides(changes);
    } else if (name == kCustomMissions) {
        customMissionOverrides(changes);
    } else if (name == kCommunity || name == kCommunityCampaign) {
        communityOverrides(name, changes);
    }
}

// Carries out the command words of the pages' buttons, those of the old layouts and the program's
// own, which start with Vyr. A word not listed here does nothing.
void OriginalMenus::command(const std::string&, std::string_view word, const std::string& argument) {
    const render::EnglishTexts texts = addedTexts();
    if (word == "SetValueECTo") {
        // The word sets a value in general; only this exact argument means leaving the program.
        if (argument == "gGameState GameStateQuit") action_.kind = Kind::Quit;
    } else if (word == "StartGame") {
        startSkirmish();
    } else if (word == "UILoadGame") {
        loadSelected();
    } else if (word == "LoadMission") {
        action_.kind = Kind::CampaignMission;
        // The mission is passed on by name; the custom and community ones go by their index
        // instead.
        action_.mission = argument;
    } else if (word == "PlayCDTrack") {
        const int row = selectedRow(pages::kMusic, "musicList", musicTracks_.size());
        // Only noted here: musicTrack reports it from now on, also on other pages, until the main
        // page is entered.
        if (row >= 0) musicRequest_ = musicTracks_[static_cast<std::size_t>(row)];
    } else if (word == "StopCDTrack") {
        musicRequest_ = "-";
    } else if (word == "VyrCycleGraphics") {
        cycleGraphics();
    } else if (word == "VyrCycleResolution") {
        cycleResolution();
    } else if (word == "VyrApplyLanguage") {
        applyLanguageRow();
    } else if (word == "VyrToggleRuText") {
        cycleRussianText();
    } else if (word == "VyrCyclePlayAs") {
        // Goes round: with three sides the index runs 0, 1, 2 and back to 0. The test for empty
        // also prevents a division by zero.
        if (!playAs_.empty()) playAsIndex_ = (playAsIndex_ + 1) % static_cast<int>(playAs_.size());
    } else if (word == "VyrStartCustomMission") {
        startCustomMission();
    } else if (word == "VyrCommunityTab") {
        // Any argument other than "1" means the first tab.
        showCommunityTab(argument == "1" ? 1 : 0);
    } else if (word == "VyrCommunityGo") {
        openCommunityRow();
    } else if (word == "VyrCommunityStart") {
        startCommunityMission();
    }
}

void OriginalMenus::widgetEvent(const std::string& page, const UilEvents& events, UilState& state) {
    using namespace pages;
    const render::EnglishTexts texts = addedTexts();
    // A second click on a row does what the button below the list does.
    const bool chosen = !events.rowActivated.empty();
    if (page.starts_with(kDifficulty) || page == kSkirmish) {
        skirmishEvent(events, state);
    } else if (page == kSettings) {
        settingsEvent(events, state);
    } else if (page == kOptions) {
        applyOptions(events, state);
    } else if (page == kLoad) {
        if (chosen) loadSelected();
    } else if (page == kLanguage) {
        // The event names the list it came from, so only a new row in this list renews the
        // description.
        if (events.rowSelected == "langList") describeLanguage(state);
        if (chosen) applyLanguageRow();
    } else if (page == kCustomMissions) {
        if (events.rowSelected == "missionList") describeCustomMission(state);
        if (chosen) startCustomMission();
    } else if (page == kCommunity) {
        // Described before the row is opened, as one frame's events can hold both the selection
        // and the second click.
        if (events.rowSelected == "mainList") describeCommunity(page, state);
        if (chosen) openCommunityRow();
    } else if (page == kCommunityCampaign) {
        if (events.rowSelected == "mainList") describeCommunity(page, state);
        if (chosen) startCommunityMission();
    }
}

void OriginalMenus::drawExtra(const std::string& page, const UiStage& stage, bool top) {
    if (page == pages::kCredits) {
        drawCredits(stage, top);
    } else if (page == pages::kScore) {
        drawScore(stage);
    } else if (page == pages::kMain) {
        const float height = ui.textHeight(1);
        // Right-aligned at 635. Text of 15 units or more ends at 384; smaller text is moved down
        // by half of what it lacks, so a height of 11 starts at 384 - 11 + 2 = 375.
        UilView::text(ui, stage, std::string("Corvane v") + appVersion(), 635,
                      384 - height + std::max(0.0f, (15 - height) / 2), originalUi.colour("Black"),
                      Align::Right);
    }
}

std::string OriginalMenus::escapeButton(const std::string& page) {
    // Escape on the main page acts as its exit button.
    if (page == pages::kMain) return "exit";
    return page == pages::kCredits ? "" : UilPageStack::escapeButton(page); // any key ends the credits
}

void OriginalMenus::stackEmpty() {
    // There is nothing below the main page, so going back from the last page ends there again.
    setStack({pages::kMain});
}

void OriginalMenus::enterSaves(UilState& state) {
    saveSlots_ = listSaveSlots(true);
    // Removed before anything is counted, so that rows and saveSlots_ share their indices; the
    // newest save is looked up in the shortened list for the same reason.
    std::erase_if(saveSlots_, [](const SaveSlot& slot) { return !slot.exists; });
    UilList& list = state.lists["loadListBox"];
    // If no newest save is found, the first row is selected, and -1 remains only for an empty
    // list.
    list.selected = std::max(newestSave(saveSlots_), saveSlots_.empty() ? -1 : 0);
    for (const SaveSlot& slot : saveSlots_) {
        list.rows.push_back(slotTitle(slot, true) + "  " + slotDetail(slot));
        // Unreadable saves stay in the list but dimmed, and are never highlighted. Each pass adds
        // one entry to all three lists, which keeps them aligned.
        list.dimmed.push_back(!slot.readable);
        list.highlighted.push_back(slot.readable && !isCampaignMapSave(slot));
    }
}

void OriginalMenus::loadSelected() {
    const int row = selectedRow(pages::kLoad, "loadListBox", saveSlots_.size());
    if (row < 0 || !saveSlots_[static_cast<std::size_t>(row)].readable) return;
    action_.kind = Kind::LoadSlot;
    // The slot's own number, not the row: if only slots 0, 3 and 5 hold saves, row 1 loads slot 3.
    action_.index = saveSlots_[static_cast<std::size_t>(row)].slot;
}

} // namespace vyr::platform
