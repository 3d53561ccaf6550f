// Saving the running game into a slot, and choosing one to load.
#include "platform/session/session.h"
#include "render/text/translate.h"

#include <algorithm>
#include <cmath>

namespace vyr::platform {

using render::rgba;
using render::tr;
using render::trf;

namespace {

// The first slot without a save is taken at once, so age matters only when all are full.
// Unreadable saves are passed over and never suggested; if nothing else is there, the result is
// -1.
int slotToSaveIn(std::span<const SaveSlot> slots) {
    const SaveSlot* best = nullptr;
    for (const SaveSlot& slot : slots) {
        if (!slot.exists) return slot.slot;
        if (slot.readable && (!best || savedBefore(slot, *best))) best = &slot;
    }
    return best ? best->slot : -1;
}

} // namespace

void Session::showPauseSlots(bool save) {
    setPaused(true);
    openSlots(save);
}

// Saving begins on a free slot, else on the oldest save; loading on the newest.
void Session::openSlots(bool save) {
    pause_.slots = save ? SlotPage::Save : SlotPage::Load;
    pause_.options = false;
    pause_.slotMessage.clear();
    pause_.slotScroll = 0;
    slotList_ = listSaveSlots(!save);
    // A search that gives -1 ends on row 0. slotToSaveIn returns a slot number that serves here as
    // a row, so slot n has to stand at row n of slotList_.
    pause_.slotRow = std::max(save ? slotToSaveIn(slotList_) : newestSave(slotList_), 0);
}

void Session::slotAction(int row) {
    // The row is not checked here and must lie within slotList_; drawPauseSlots passes only a row
    // it has found valid. The number is copied out because the list is replaced below.
    const int slot = slotList_[static_cast<std::size_t>(row)].slot;
    std::string error;
    if (pause_.slots == SlotPage::Load) {
        if (!leaveForSlot(slot, error)) pause_.slotMessage = tr(error.c_str());
        return;
    }
    // Another window may have saved there since the page was opened: nobody has seen that save yet.
    const bool wasFree = !slotList_[static_cast<std::size_t>(row)].exists;
    slotList_ = listSaveSlots(false);
    // Nothing is written in this case. The refreshed list now shows the other save, so a second
    // press finds wasFree false and goes through as an overwrite.
    if (wasFree && slotList_[static_cast<std::size_t>(row)].exists) return pause_.slotMessage.clear();
    if (saveToSlot(slot, error, "", false)) {
        slotList_ = listSaveSlots(false);
        // Slots count from 0 here and from 1 for the player: slot 0 reads as slot 1.
        pause_.slotMessage = trf("Saved to slot %d", slot + 1);
    } else {
        pause_.slotMessage = std::string(tr("Save failed:")) + " " + tr(error.c_str());
        notice = pause_.slotMessage; // the page has no room for all of it
    }
}

void Session::drawPauseSlots(Ui& ui) {
    const bool save = pause_.slots == SlotPage::Save;
    const auto w = static_cast<float>(outputWidth), h = static_cast<float>(outputHeight);
    const float b = pageScale(), s = ui.labelScale, line = ui.textHeight(s);
    // Ten rows high unless the window is too low. Off the phone, with b and s at 1 and a text line
    // of 14, pitch is 24 and the list 248; a window 400 high leaves it 400 - 140 - 80 = 180.
    const float width = std::min(w - 20, 620 * b), pitch = std::round(line + 10 * s),
                head = (phoneLayout ? 50 : 80) * b,
                listHeight = std::min(h - 140 * b - head, 10 * pitch + 8 * b);
    const SDL_FRect panel = pausePanel(ui, width, head + listHeight + line + 96 * b);
    const float middle = panel.x + width / 2;
    ui.text(tr(save ? "SAVE GAME" : "LOAD GAME"), middle, panel.y + 18 * b, rgba(255, 214, 140), s + 1,
            Align::Centre);

    std::vector<ListRow> rows;
    for (const SaveSlot& slot : slotList_) {
        std::string detail = slotDetail(slot);
        if (slot.exists && !slot.readable)
            detail = tr(slot.error.contains("version") ? "incompatible version" : "unreadable");
        rows.push_back({slotTitle(slot, true), detail, save || slot.readable});
    }
    const bool read = ui.hasStood(panel, "slots"), byKey = read && ui.activate;
    const int activated = ui.list({panel.x + 20 * b, panel.y + head, width - 40 * b, listHeight}, rows,
                                  pause_.slotRow, pause_.slotScroll);
    // Checked after the list has run, since that call is handed slotRow. An empty slotList_ has no
    // valid row, which leaves selected null and the button disabled.
    const bool valid = pause_.slotRow >= 0 && pause_.slotRow < static_cast<int>(slotList_.size());
    const SaveSlot* selected = valid ? &slotList_[static_cast<std::size_t>(pause_.slotRow)] : nullptr;

    const bool overwrites = save && selected && selected->exists;
    // A hurried double click or second key comes before anybody has read that a game is lost.
    const bool chosen = activated >= 0 && (overwrites ? byKey : save || read);

    const float messageY = panel.y + head + listHeight + 12 * b;
    if (!pause_.slotMessage.empty())
        ui.text(ui.ellipsize(pause_.slotMessage, width - 40 * b, s), middle, messageY, rgba(240, 180, 84), s,
                Align::Centre);
    else if (overwrites)
        ui.text(tr("This overwrites the selected save"), middle, messageY, rgba(176, 156, 124), s,
                Align::Centre);

    const float buttonsY = messageY + line + 16 * b;
    const bool back = ui.button({panel.x + 20 * b, buttonsY, 180 * b, 40 * b}, tr("Back"));
    const bool enabled = selected && (save || selected->readable);
    const char* label = !save ? "Load" : overwrites ? "Overwrite" : "Save";
    const bool act = ui.button({panel.x + width - 200 * b, buttonsY, 180 * b, 40 * b}, tr(label),
                               ButtonStyle::Emphasised, enabled, 1, save && !overwrites ? "" : "game");
    // The flag is cleared as it is read, so one back press does not also act on the page behind.
    if (back || std::exchange(ui.back, false)) {
        pause_.slots = SlotPage::None;
        ui.focus = (save ? 2 : 3) + hasBriefing();
        ui.focusHold = 2;
    } else if (enabled && (act || chosen)) {
        // Kept last because slotAction may replace slotList_, after which selected points to a row
        // that is gone.
        slotAction(pause_.slotRow);
    }
}

} // namespace vyr::platform
