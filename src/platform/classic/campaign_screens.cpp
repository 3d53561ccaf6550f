/*
 * Leads the player through the campaign's pages, held as a stack of names with the current one on
 * top. frame() draws that page; a click, a key or the end of a film yields a list of commands,
 * which run() passes one by one to command(). That sets house and mission, changes the stack
 * through jump() and back(), or returns an action for the caller, and the first such action ends
 * the list. After a change of the top page enter() must run, since it starts the map or the score
 * from the beginning.
 */
#include "platform/classic/campaign_screens.h"

#include "formats/data/files.h"
#include "formats/data/names.h"
#include "formats/text/folders.h"
#include "platform/base/numbers.h"
#include "platform/classic/page_stack.h"
#include "platform/sound/movies.h"
#include "render/text/translate.h"

#include <SDL3/SDL_keyboard.h>
#include <SDL3/SDL_log.h>

#include <algorithm>
#include <exception>
#include <filesystem>
#include <format>
#include <utility>

namespace vyr::platform {

using formats::UilWidget;
using render::tr;
using Kind = CampaignAction::Kind;

namespace {

constexpr Colour kMissingPage = 0xffa0c8dc;
// A film that can't be played has its commands run at once, so pages could jump to each other for
// ever; this many nested jumps end it.
constexpr int kMostJumps = 32;

std::string upper(std::string_view text) {
    std::string result(text);
    for (char& c : result)
        if (c >= 'a' && c <= 'z') c = static_cast<char>(c - 32);
    return result;
}

std::string stemOf(const std::string& file) {
    return std::filesystem::path(file).stem().string();
}

// The last or the first button of a page that the test accepts; null: none.
const UilWidget* firstButton(const formats::UilPage& page, const auto& accepts) {
    for (const UilWidget& widget : page.widgets)
        if (widget.kind == "BUTTON" && accepts(widget)) return &widget;
    return nullptr;
}
const UilWidget* lastButton(const formats::UilPage& page, const auto& accepts) {
    const UilWidget* found = nullptr;
    for (const UilWidget& widget : page.widgets)
        if (widget.kind == "BUTTON" && accepts(widget)) found = &widget;
    return found;
}

// For pictures of the score page.
game::ScoreInput exampleScore(bool lost) {
    game::ScoreInput score;
    for (auto& side : score.sides) side.present = true;
    score.sides[0].unitsLost = 12, score.sides[0].buildingsLost = 2, score.sides[0].spice = 4200;
    score.sides[1].house = 1;
    score.sides[1].unitsLost = 31, score.sides[1].buildingsLost = 9, score.sides[1].spice = 1900;
    score.sides[2].house = 2;
    score.lost = lost;
    // Both are about the third mission: lost, it is still the one to come; won, the fourth is
    // next.
    score.mission = lost ? 3 : 4;
    return score;
}

} // namespace

CampaignScreens::CampaignScreens(SDL_Renderer* renderer, Ui& ui, Settings& settings)
    : renderer_(renderer), ui_(ui), settings_(settings), originalUi_(renderer) {}

// A name still being typed is saved, for which the renderer and its window must still exist.
CampaignScreens::~CampaignScreens() {
    if (enteringName_) endNameEntry();
}

void CampaignScreens::setData(const std::string& dataDir, const Catalog* catalog) {
    dataDir_ = dataDir;
    catalog_ = catalog;
    originalUi_.setData(dataDir, catalog ? &catalog->gameText : nullptr);
    // What was built from the old data goes: the dialog was given its folder and texts, and the
    // house page is a copy of its layout.
    dialog_.reset();
    dialogOpen_ = housePageBuilt_ = false;
    table_ = {};
    mapDirty_ = true;
    if (dataDir.empty()) return;
    const std::string folder = formats::findFileNoCase(dataDir, formats::names::kUiData);
    const std::string file =
        folder.empty() ? "" : formats::findFileNoCase(folder, formats::names::kCampaignTable);
    if (file.empty()) return;
    // A table that can't be read or parsed leaves table_ as it was reset above.
    try {
        table_ = game::CampaignTable::parse(formats::readFile(file));
    } catch (const std::exception& error) {
        SDL_Log("campaign.uib: %s", error.what());
    }
}

// --- Opening -----------------------------------------------------------------------------------------------

void CampaignScreens::setStack(std::vector<std::string> names) {
    // Comes first, because enter() may load the best scores anew and set newHighScore_ to -1, and
    // the name being typed would be lost.
    if (enteringName_) endNameEntry();
    moviePending_ = dialogOpen_ = false;
    kept_ = {};
    stack = std::move(names);
    enter();
}

void CampaignScreens::openHouseSelect() {
    setStack({"HOUSESELECTION"});
}

// setStack clears kept_, so the command's result is stored after it, and the next frame() returns
// it before drawing anything.
void CampaignScreens::openMission(const std::string& name) {
    setStack({"MAINMENU"});
    kept_ = run({"LoadMission " + name});
}

bool CampaignScreens::openByName(const std::string& name) {
    constexpr std::string_view kBriefing = "briefing-original";
    // Turns off the reading and writing of the best scores and the asking for a name.
    persistent = false;
    if (name == "campaign" || name == "house") {
        openHouseSelect();
    } else if (name == "house-confirm") {
        house = 0;
        setStack({"HOUSESELECTION", std::string("PLAY_") + upper(kHouseNames[0])});
    } else if (name.starts_with("campaign-map")) {
        openGlobe(name == "campaign-map-m" ? 1 : name == "campaign-map-i" ? 2 : 0, 3);
        finishGlobe();
        if (name == "campaign-map-save") openDialog("SAVE");
        if (name == "campaign-map-load") openDialog("LOAD");
    } else if (name.starts_with(kBriefing)) {
        house = 0;
        mission = 1;
        pendingMission_ = "v1v1";
        std::vector<std::string> pages{"MAINMENU", "GLOBE", "PRECAP"};
        // "briefing-original-" and a page's name put that page on top; the 1 is for the dash.
        if (name.size() > kBriefing.size() + 1) pages.push_back(name.substr(kBriefing.size() + 1));
        setStack(std::move(pages));
    } else if (name == "quit-campaign") {
        openGlobe(0, 3);
        finishGlobe();
        // Pushed by hand, as setStack would replace the whole stack. enter() looks at the top
        // alone, so the finished map beneath doesn't start its show again.
        stack.emplace_back("QUIT_CAMPAIGN");
        enter();
    } else if (name.starts_with("score")) {
        openScore(exampleScore(name == "score-lost"));
        if (name == "score-counting")
            for (int i = 0; i < 40; ++i) scoreCounter_.step(0);
        else
            scoreCounter_.finish();
    } else {
        return false;
    }
    return true;
}

// Follows a change of the top page or of the mission it shows. lastTicks_ of 0 tells drawGlobe to
// start its clock afresh.
void CampaignScreens::enter() {
    view_.release();
    cursor = 0;
    lastTicks_ = 0;
    if (stack.empty()) return;
    if (stack.back() == "GLOBE") enterGlobe();
    if (stack.back() == "SCORE_SINGLE") enterScore();
}

// --- Layouts -----------------------------------------------------------------------------------------------

std::string CampaignScreens::pageFile(const std::string& name) const {
    // The briefing's layout depends on house and mission: for mission 3 it is "L", the house's
    // initial and "3MIS".
    if (name != "PRECAP") return originalUi_.menuFile(name);
    return std::format("L{}{}MIS", formats::names::kHouseInitials[static_cast<std::size_t>(house)], mission);
}

const formats::UilPage* CampaignScreens::pageFor(const std::string& name) {
    const formats::UilPage* page = originalUi_.page(pageFile(name));
    if (!page || upper(name) != "HOUSESELECTION") return page;
    // The changed copy is built once for a set of data; setData clears the flag. drawPage knows
    // this page by its address.
    if (!std::exchange(housePageBuilt_, true)) buildHousePage(*page);
    return &housePage_;
}

// The button mirrors the one of the mercenaries, or takes the look of the page's other buttons.
void CampaignScreens::buildHousePage(const formats::UilPage& original) {
    housePage_ = original;
    const std::size_t fixed = UilWidget::fixedFields("BUTTON");
    // Fields are set by their number below, so a button with too few of them can't serve as a
    // model.
    const auto usable = [&](const char* name) {
        const UilWidget* widget = original.find(name);
        return widget && widget->fields.size() >= fixed ? widget : nullptr;
    };
    UilWidget button;
    if (const UilWidget* mercenaries = usable("RiseOfMercenaries")) {
        button = *mercenaries;
        const render::UiImage* picture = originalUi_.image(button.field(7));
        // Mirrored on the stage, which is 640 wide: a button at 100 with a width of 139 goes to
        // 640 - 100 - 139 = 401.
        button.x = 640 - button.x - (picture ? picture->width : button.width);
    } else if (const UilWidget* cancel = usable("cancel")) {
        button = *cancel;
        constexpr std::array kFields{"LightRed",       "VDarkRed",         "Red",     "DarkRed",
                                     "ButtonUpColour", "ButtonDownColour", "but1_up", "but1_dn"};
        std::ranges::copy(kFields, button.fields.begin() + 1);
        const render::UiImage* picture = originalUi_.image("but1_up");
        button.x = 61;
        button.y = 37;
        button.width = picture ? picture->width : 139;
        button.height = picture ? picture->height : 19;
    } else {
        return;
    }
    button.name = "emperor";
    // Commands follow the fixed fields, so cutting the list here removes those of the model and
    // leaves the new button with the one jump added below.
    button.fields.resize(fixed);
    button.fields[0] = "NoText";
    button.fields.emplace_back("JumpToMenu VYR_EMPEROR");
    housePage_.widgets.push_back(std::move(button));
}

// --- The way through the pages -----------------------------------------------------------------------------

// Names that lead out of these pages, or open a dialog over the map.
CampaignAction CampaignScreens::special(const std::string& wanted, bool& handled) {
    const std::string name = upper(wanted);
    // The tests below return early, so the flag is taken back at the end for names not known here.
    // SAVE away from the map counts as handled too, though nothing happens.
    handled = true;
    if (name == "MAINMENU") return {Kind::MainMenu};
    if (name == "CREDITS") return {Kind::Credits};
    if (name == "RISEOFMERCS") return {Kind::Mercenaries};
    if (name == "VYR_EMPEROR") return {Kind::Rodeded};
    const bool onMap = !stack.empty() && stack.back() == "GLOBE";
    // The dialog over the map belongs to the original look; in any other look, or away from the
    // map, the caller is asked for its own load page.
    if (name == "LOAD" && (settings_.graphics != Settings::kOriginalLook || !onMap)) return {Kind::LoadPage};
    if (name == "LOAD" || name == "SAVE") {
        if (onMap) openDialog(name);
        return {};
    }
    handled = false;
    return {};
}

CampaignAction CampaignScreens::jump(const std::string& name) {
    bool handled = false;
    CampaignAction action = special(name, handled);
    if (handled) return action;
    // Pushed even if its page can't be found: frame() then shows a message and waits for the way
    // back.
    stack.push_back(name);
    enter();
    const formats::UilPage* page = originalUi_.page(pageFile(name));
    if (!page) return {};
    const auto film = std::ranges::find(page->widgets, "MOVIE", &UilWidget::kind);
    if (film == page->widgets.end()) return {};
    Commands commands = film->commands();
    // While a film runs, its commands wait in afterMovie_ until frame() sees it end. Otherwise
    // they run at once and may come back here through run(), which jumps_ limits to 32 deep.
    if (movies && movies->play(film->name, house, false)) {
        afterMovie_ = std::move(commands);
        moviePending_ = true;
        return {};
    }
    if (jumps_ >= kMostJumps) {
        SDL_Log("Page %s: its films lead to each other without end", name.c_str());
        return {};
    }
    ++jumps_;
    action = run(commands);
    --jumps_;
    return action;
}

// The name uncovered may itself lead out, as MAINMENU beneath the map does; then its action is
// returned and enter() is left out.
CampaignAction CampaignScreens::back() {
    if (!stack.empty()) stack.pop_back();
    if (stack.empty()) return {Kind::MainMenu};
    bool handled = false;
    CampaignAction action = special(stack.back(), handled);
    if (!handled) enter();
    return action;
}

CampaignAction CampaignScreens::run(const Commands& list) {
    const Commands commands = list; // the page they came from may go away
    for (const std::string& text : commands) {
        const auto [word, argument] = splitCommand(text);
        // QuitMenu starts the battle if an earlier command has set startRequested_; without that
        // the word does nothing.
        if (word == "QuitMenu" && std::exchange(startRequested_, false)) return startPending();
        CampaignAction action = command(word, std::string(argument));
        if (action.kind != Kind::None) return action;
    }
    return {};
}

CampaignAction CampaignScreens::command(std::string_view word, const std::string& argument) {
    // Reads the number after a name: "gMissionNumber 5" gives 5. Text that isn't a number gives 0,
    // which the callers clamp into their range.
    const auto after = [&](std::string_view name, int& value) {
        if (!argument.starts_with(name)) return false;
        value = intFrom(argument.substr(name.size())).value_or(0);
        return true;
    };
    // A number beyond 1 to 9 changes nothing. enter() runs because the page on top may look
    // different for the new mission.
    const auto moveTo = [&](int other) {
        if (other < 1 || other > 9) return;
        mission = other;
        enter();
    };
    int value = 0;
    if (word == "BackMenu") return back();
    if (word == "JumpToMenu") return jump(argument);
    if (word == "BackMenuAndJumpTo") {
        if (!stack.empty()) stack.pop_back();
        return jump(argument);
    }
    if (word == "QuitAndJumpToMenu") {
        stack.clear();
        return jump(argument);
    }
    if (word == "PlaySample" && argument != "BUTTON") sounds.push_back({argument, false});
    if (word == "LoadMission") {
        // Remembered for startPending, which looks for the map when the pages that follow ask for
        // the battle.
        pendingMission_ = argument;
        if (!game::parseCampaignMap(argument, house, mission)) return {};
        return jump(std::format("MVE_{}{}", upper(kHouseNames[static_cast<std::size_t>(house)]), mission));
    }
    if (word == "NextMission") moveTo(mission + 1);
    if (word == "PreviousMission") moveTo(mission - 1);
    if (word == "SetValueS4To" && after("gSideId ", value)) house = std::clamp(value, 0, 2);
    if (word == "SetValueU1To" && after("gMissionNumber ", value)) mission = std::clamp(value, 1, 10);
    if (word == "SetValueECTo" && argument == "gGameState GameStateMainLoop") startRequested_ = true;
    return {};
}

// Looks among the house's missions for a map file whose name, without folder and ending, matches
// in capitals. If there is none, a notice says so; without a catalog or a chosen mission nothing
// happens.
CampaignAction CampaignScreens::startPending() {
    if (!catalog_ || pendingMission_.empty()) return {};
    const std::string name = upper(pendingMission_);
    const std::vector<MissionInfo>& missions = catalog_->campaignMissions[static_cast<std::size_t>(house)];
    for (const MissionInfo& entry : missions) {
        if (upper(stemOf(entry.mapFile)) != name) continue;
        CampaignAction action{Kind::Start};
        action.start.map = entry.mapFile;
        action.start.title = std::format("{} - {}", tr(kHouseNames[static_cast<std::size_t>(house)]),
                                         missionLabel(entry.label));
        action.start.house = house;
        action.start.difficulty = settings_.skirmishDifficulty;
        return action;
    }
    SDL_Log("Campaign mission %s not found in Missions/", pendingMission_.c_str());
    return {.kind = Kind::Notice,
            .text = render::trf("Mission %s cannot start: %s.MAP and its _%s.MIS were not found in the "
                                "Missions folder of the game data (%s).",
                                name.c_str(), name.c_str(), name.c_str(),
                                formats::missionsDir(dataDir_).c_str())};
}

// --- The frame ---------------------------------------------------------------------------------------------

CampaignAction CampaignScreens::frame(bool phone) {
    const bool smooth = phone || settings_.graphics != Settings::kOriginalLook;
    originalUi_.setSmooth(smooth);
    stage_ = UiStage::fit(renderer_, smooth);
    SDL_SetRenderDrawColor(renderer_, 0, 0, 0, 255);
    SDL_RenderClear(renderer_);
    cursor = 0;
    // An action kept from an earlier call goes first, before a page is drawn.
    if (CampaignAction action = std::exchange(kept_, {}); action.kind != Kind::None) return action;
    // A missing player counts as a film that has ended, so the pages can't hang on it.
    if (moviePending_ && (!movies || !movies->playing())) {
        moviePending_ = false;
        return run(std::exchange(afterMovie_, {}));
    }
    if (stack.empty()) return {Kind::MainMenu};

    const std::string name = stack.back();
    const formats::UilPage* page = pageFor(name);
    if (!page) {
        const std::string text = "Missing page " + pageFile(name) + ".uil (Esc: back)";
        UilView::text(ui_, stage_, text, 20, 20, kMissingPage);
        if (std::exchange(ui_.back, false) || ui_.tapped()) return back();
        return {};
    }
    // A question about the map stands over it.
    if (!page->widgets.empty() && page->widgets.front().kind != "BACKGROUND" && stack.size() >= 2 &&
        stack[stack.size() - 2] == "GLOBE")
        drawGlobeBelow();
    if (name == "GLOBE") return dialogOpen_ ? drawDialog(smooth) : drawGlobe(*page);
    if (name == "SCORE_SINGLE") return drawScore(*page);
    return drawPage(*page);
}

CampaignAction CampaignScreens::drawPage(const formats::UilPage& page) {
    UilOverrides changes;
    if (&page == &housePage_) changes.texts["emperor"] = tr("Rodeded");
    const std::string clicked = view_.draw(originalUi_, ui_, page, stage_, changes, nullptr);
    if (const UilWidget* widget = clicked.empty() ? nullptr : page.find(clicked))
        return run(widget->commands());
    // Confirming presses the first button that is named "yes" or has EnterActions among its
    // commands; without one nothing happens.
    if (std::exchange(ui_.activate, false)) {
        const UilWidget* button = firstButton(page, [](const UilWidget& widget) {
            return widget.name == "yes" || std::ranges::contains(widget.commands(), "EnterActions");
        });
        return button ? run(button->commands()) : CampaignAction{};
    }
    if (std::exchange(ui_.back, false)) {
        // Going back presses the last such button; without one the page is taken off the stack.
        const UilWidget* button = lastButton(
            page, [](const UilWidget& widget) { return widget.name == "cancel" || widget.name == "no"; });
        return button ? run(button->commands()) : back();
    }
    return {};
}

} // namespace vyr::platform
