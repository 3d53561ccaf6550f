/*
 * Runs the pages that lie over a game: its menu, options, saving, loading, deleting, the briefing
 * and the questions between them. setup() supplies the texts and the mission's recap, one of the
 * opening methods sets the page stack, and frame() draws it and returns what the player asked for
 * in request_. The list pages share slots_, whose entries match the rows of the list filled last.
 * saveSlot_, saveTitle_ and deleteSlot_ carry a choice from a list to its question page and back,
 * so they are set before the jump to the question.
 */
#include "platform/classic/in_game_pages.h"

#include "formats/text/languages.h"

#include <SDL3/SDL_log.h>

#include <algorithm>
#include <limits>
#include <utility>

namespace vyr::platform {

namespace lang = formats::lang;
using Kind = InGameRequest::Kind;

namespace {

constexpr float kListBorder = 26; // what a recap's text leaves free of its list

// A file that exists but cannot be read counts too.
bool anySave(bool withAutosaves) {
    return std::ranges::any_of(listSaveSlots(withAutosaves), &SaveSlot::exists);
}

// For the log: save() has no error text when it stops before calling saveFunction.
std::string fileError(const std::string& error) {
    return error.empty() ? "no slot is chosen" : error;
}

} // namespace

// Clearing the name of the built menu makes page() build it again from the new data.
void InGamePages::setup(const std::string& dataDir, const formats::StringTable* texts, bool skirmishGame,
                        const std::string& recap, const std::string& briefing) {
    originalUi.setData(dataDir, texts);
    skirmish_ = skirmishGame;
    recapFile_ = recap;
    briefingText_ = briefing;
    forgetOptionsPage();
    menuPageName_.clear();
}

// --- Opening -----------------------------------------------------------------------------------------------

void InGamePages::openMenu() {
    setStack({menuName()});
}

void InGamePages::openReplayPrompt() {
    setStack({"REPLAY_MISSION"});
}

// The stack is emptied first, so that the dialog has no menu below it.
void InGamePages::openDialog(const std::string& name) {
    setStack({});
    jump(name);
}

// Opens a page together with those that going back from it should show. An unknown name returns
// false and leaves the stack as it was.
bool InGamePages::openByName(const std::string& name) {
    const std::string menu = menuName();
    const auto open = [&](const std::vector<std::string>& pages) {
        setStack(pages);
        return true;
    };
    if (name == "pause") return open({menu});
    if (name == "pause-options") return open({menu, "OPTIONS"});
    if (name == "pause-save") return open({menu, "SAVE"});
    if (name == "pause-abort") return open({menu, "CONFIRMABORT"});
    if (name == "pause-restart") return open({menu, "CONFIRMABORT", "REALLY_RESTART"});
    if (name == "pause-briefing") return open({menu, "RECAP"});
    if (name == "replay" || name == "pause-replay") return open({"REPLAY_MISSION"});
    if (name != "pause-load" && name != "pause-delete") return false;
    setStack({menu});
    jump(name == "pause-load" ? "LOAD" : "DELETEGAME");
    return true;
}

// The request is cleared before drawing, so each one is returned by a single frame.
InGameRequest InGamePages::frame(bool smooth) {
    request_ = {};
    originalUi.setSmooth(smooth);
    drawPages(UiStage::fit(renderer, smooth));
    return request_;
}

// --- Layouts -----------------------------------------------------------------------------------------------

std::string InGamePages::pageFile(const std::string& name) const {
    // The recap's layout belongs to the mission and was given to setup(); other names are resolved
    // by the base class.
    return name == "RECAP" ? recapFile_ : UilPageStack::pageFile(name);
}

// The menu gets a button for the cheats below its own, which move together.
const formats::UilPage* InGamePages::page(const std::string& name) {
    const formats::UilPage* original = UilPageStack::page(name);
    if (!settings.cheats || (name != "INGAME" && name != "INGAME_SKIRMISH")) return original;
    // menuPage_ holds one built menu at a time, and the name tells which. Building the other one
    // overwrites what an earlier pointer leads to.
    if (menuPageName_ == name) return &menuPage_;
    // The abort button is the pattern for the new one. A layout without it is used unchanged.
    const formats::UilWidget* abort = original ? original->find("abort") : nullptr;
    if (!abort) return original;

    formats::UilWidget cheats = *abort;
    cheats.name = "cheats";
    // Cuts off the commands behind the fixed fields, which would otherwise still abort the game.
    // VyrCheats is then added as the sole command.
    cheats.fields.resize(formats::UilWidget::fixedFields("BUTTON"));
    cheats.fields[0] = "NoText";
    cheats.fields[7] = "but4_up";
    cheats.fields[8] = "but4_dn";
    cheats.fields.emplace_back("VyrCheats");
    menuPage_ = *original;
    menuPageName_ = name;
    menuPage_.widgets.push_back(std::move(cheats));
    // The buttons are spaced evenly in the order of the layout, whatever their old height: 108,
    // 130, 152 in INGAME and 106, 127, 148 in the skirmish menu. The cheats button was added last
    // and so ends up lowest.
    int y = name == "INGAME" ? 108 : 106;
    for (formats::UilWidget& widget : menuPage_.widgets) {
        if (widget.kind != "BUTTON") continue;
        widget.y = y;
        y += name == "INGAME" ? 22 : 21;
    }
    return &menuPage_;
}

// True means that the name was dealt with here and has no page to open. Autosaves count for
// loading but not for deleting, as in the lists of the two pages: with nothing but autosaves, LOAD
// opens while DELETEGAME leads to NO_SAVED_GAMES.
bool InGamePages::special(const std::string& name) {
    if (name == "ABORT_MP_GAME" || name == "LOADMISSION") {
        request_.kind = Kind::MainMenu;
        return true;
    }
    if ((name != "LOAD" && name != "DELETEGAME") || anySave(name == "LOAD")) return false;
    jump("NO_SAVED_GAMES");
    return true;
}

// --- What the pages show -----------------------------------------------------------------------------------

void InGamePages::listSaves(UilList& list, bool withEmpty, bool withAutosaves) {
    // slots_ is filled in step with the rows, one entry for each, so that slotAt() can turn a row
    // into a slot. A skipped slot must be missing from both.
    slots_.clear();
    for (SaveSlot& slot : listSaveSlots(withAutosaves)) {
        if (!slot.exists && !withEmpty) continue;
        const std::string title = slotTitle(slot, true);
        list.rows.push_back(slot.exists ? title + "  " + slotDetail(slot) : title);
        // Dimmed is a file that exists but cannot be read; an empty slot is not dimmed.
        list.dimmed.push_back(slot.exists && !slot.readable);
        list.highlighted.push_back(slot.readable && !isCampaignMapSave(slot));
        slots_.push_back(std::move(slot));
    }
    // A list with empty slots leaves the choice to the caller. Otherwise the newest save is
    // selected, or the first row if there is none.
    if (!withEmpty) list.selected = newestSave(slots_);
    if (list.selected < 0 && !slots_.empty()) list.selected = 0;
}

// Relies on slots_ being in ascending order of slot numbers. A slot that is gone gives the next
// higher one, or the last row: with slots 0, 2 and 5 left, 3 selects slot 5, and so does 7.
void InGamePages::selectSlot(UilList& list, int slot) const {
    if (slot < 0 || slots_.empty()) return;
    const auto row = std::ranges::lower_bound(slots_, slot, {}, &SaveSlot::slot);
    list.selected = static_cast<int>(std::min(row, slots_.end() - 1) - slots_.begin());
}

void InGamePages::enter(const std::string& name, UilState& state) {
    const render::EnglishTexts texts = addedTexts();
    if (name == "SAVE") {
        UilList& list = state.lists["saveListBox"];
        listSaves(list, true, false);
        // The first free slot is offered, or the first row when all are taken.
        const auto empty = std::ranges::find(slots_, false, &SaveSlot::exists);
        list.selected = empty == slots_.end() ? 0 : static_cast<int>(empty - slots_.begin());
        // Taking the value resets it to -1, so a later fresh opening starts at a free slot again.
        if (const int asked = std::exchange(saveSlot_, -1); asked >= 0) { // back from a question
            selectSlot(list, asked);
            state.edits["saveEdit"] = lang::forBitmapFont(saveTitle_, lang::activeCodepage());
        }
        state.focus = "saveEdit";
    } else if (name == "DELETEGAME") {
        UilList& list = state.lists["deleteListBox"];
        listSaves(list, false, false);
        selectSlot(list, std::exchange(deleteSlot_, -1)); // the one that the question was about
    } else if (name == "LOAD") {
        listSaves(state.lists["loadListBox"], false, true);
    } else if (name == "OPTIONS") {
        enterOptions(state);
    } else if (name == "RECAP") {
        fillRecap(state);
    }
}

// Fills each list box of the layout with the texts its EnterText commands name, separated by an
// empty row. A key without a text shows the briefing given to setup() instead.
void InGamePages::fillRecap(UilState& state) {
    const formats::UilPage* layout = page("RECAP");
    if (!layout) return;
    for (const formats::UilWidget& widget : layout->widgets) {
        if (widget.kind != "LISTBOX") continue;
        UilList& list = state.lists[widget.name];
        list.selectable = false;
        for (const std::string& command : widget.commands()) {
            const auto [word, key] = splitCommand(command);
            if (word != "EnterText") continue;
            std::string text = originalUi.text(std::string(key));
            if (text.empty()) text = briefingText_;
            if (!list.rows.empty()) list.rows.emplace_back();
            // The border is taken off the width first: a list 300 wide wraps its text at 274.
            for (std::string& line : wrapLines(text, static_cast<float>(widget.width) - kListBorder))
                list.rows.push_back(std::move(line));
        }
    }
}

// Null without a selection. The pointer leads into slots_ and holds until listSaves() fills it
// again.
const SaveSlot* InGamePages::slotAt(const std::string& name, const std::string& list) {
    const int row = selectedRow(name, list, slots_.size());
    return row < 0 ? nullptr : &slots_[static_cast<std::size_t>(row)];
}

void InGamePages::overrides(const std::string& name, UilOverrides& changes) {
    const render::EnglishTexts texts = addedTexts();
    if (name == "OPTIONS") {
        changes.hidden.insert("Debug");
        optionsOverrides(changes);
        changes.disabled.insert("music");
    } else if (name == "SAVE") {
        if (!canSave) changes.disabled.insert("saveGame");
    } else if (name == "INGAME" || name == "INGAME_SKIRMISH") {
        if (!canSave) changes.disabled.insert("saveMission");
        // The button stays off both when the mission names no recap and when its layout cannot be
        // had.
        if (recapFile_.empty() || !page("RECAP")) changes.disabled.insert("briefing");
        changes.texts["cheats"] = render::tr("Cheats");
        if (!cheatsAllowed) changes.disabled.insert("cheats");
    } else if (name == "LOAD") {
        const SaveSlot* slot = slotAt(name, "loadListBox");
        if (!slot || !slot->readable) changes.disabled.insert("loadGame");
    }
}

// --- What the buttons do -----------------------------------------------------------------------------------

void InGamePages::command(const std::string& name, std::string_view word, const std::string& /*argument*/) {
    if (word == "UILoadGame") {
        const SaveSlot* slot = slotAt(name, "loadListBox");
        // Tested again although the button is disabled for such a slot, because widgetEvent()
        // comes here directly from an activated row.
        if (slot && slot->readable) request_ = {Kind::LoadSlot, slot->slot};
    } else if (word == "ParseEditBox") {
        parseTitle(name);
    } else if (word == "UISaveGame") {
        save();
    } else if (word == "JumpIfSelected") {
        const SaveSlot* slot = slotAt(name, "deleteListBox");
        if (!slot) return;
        // Kept for deleteChosen(), which runs from the question page, where this list is no longer
        // on top.
        deleteSlot_ = slot->slot;
        jump("CONFIRM_DELETE");
    } else if (word == "DeleteGame") {
        deleteChosen();
    } else if (word == "RestartGame") {
        request_.kind = Kind::Restart;
    } else if (word == "VyrCheats") {
        request_.kind = Kind::Cheats;
    } else if (word == "VyrCycleResolution") {
        cycleResolution();
    }
}

// Slot and title are stored before any question, since save() may be called later from the
// question's page. An empty title and an occupied slot each lead to their question; otherwise the
// game is saved at once.
void InGamePages::parseTitle(const std::string& name) {
    saveTitle_ = lang::toUtf8(states[name].edits["saveEdit"], lang::activeCodepage());
    const SaveSlot* slot = slotAt(name, "saveListBox");
    saveSlot_ = slot ? slot->slot : -1;
    if (saveTitle_.empty())
        jump("SAVE_DESC");
    else if (slot && listSaveSlots(false)[static_cast<std::size_t>(slot->slot)].exists) // now, by any window
        jump("CONFIRM_OVERWRITE");
    else
        save();
}

// On failure the pages stay open and saveSlot_ is kept, so that entering SAVE again brings back
// the slot and the title. On success the slot is forgotten, the stack is emptied and the game is
// asked to resume.
void InGamePages::save() {
    std::string error;
    if (saveSlot_ < 0 || !saveFunction || !saveFunction(saveSlot_, saveTitle_, error)) {
        SDL_Log("Save failed: %s", fileError(error).c_str());
        request_ = {.kind = Kind::Notice,
                    .text = std::string(render::tr("Save failed:")) + " " + render::tr(error.c_str())};
        return;
    }
    saveSlot_ = -1;
    request_.kind = Kind::Resume;
    stack.clear();
    navigated = true;
}

// deleteSlot_ is left set for the list page, which then selects the neighbour of the deleted slot.
// A failure is logged, and the question closes all the same.
void InGamePages::deleteChosen() {
    std::string error;
    if (deleteSlot_ >= 0 && !deleteSaveSlot(deleteSlot_, error)) SDL_Log("Delete failed: %s", error.c_str());
    back();                      // the question
    if (!anySave(false)) back(); // and the empty list
}

void InGamePages::widgetEvent(const std::string& name, const UilEvents& events, UilState& state) {
    if (name == "OPTIONS") applyOptions(events, state);
    if (name == "LOAD" && !events.rowActivated.empty()) command(name, "UILoadGame", "");
    if (name == "SAVE" && events.rowSelected == "saveListBox") { // saving over a game keeps its title
        const SaveSlot* slot = slotAt(name, "saveListBox");
        // An empty or unreadable slot leaves the title typed so far.
        if (slot && slot->readable)
            state.edits["saveEdit"] = lang::forBitmapFont(slot->meta.title, lang::activeCodepage());
    }
}

} // namespace vyr::platform
