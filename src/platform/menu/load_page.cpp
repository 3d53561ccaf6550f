// Saved games.
#include "platform/menu/menu.h"

#include <algorithm>
#include <array>
#include <utility>

namespace vyr::platform {

using render::tr;
using render::trf;

// The saves are read once here, and pageLoad() draws from this list in every frame. If there is no
// newest save the first row is selected.
void Menu::openSlots() {
    saveSlots_ = listSaveSlots(true);
    selectedSlot_ = std::max(newestSave(saveSlots_), 0);
    slotScroll_ = 0;
}

// The lines of the panel beside the list. A save of the campaign map has no running mission, so it
// shows the territory map's state in place of map and game time.
static std::vector<std::string> detailLines(const SaveSlot& slot) {
    static constexpr std::array kDifficulties{"Easy", "Normal", "Hard"};
    const game::SaveMeta& meta = slot.meta;
    std::vector<std::string> lines;
    if (isCampaignMapSave(slot)) {
        // House and difficulty come from the file and are clamped to 0 to 2, because they index
        // tables of names.
        lines = {tr("Campaign map"), trf("Territory map before mission %d", meta.territoryMission),
                 trs("House: %s", tr(kHouseNames[std::clamp(meta.house, 0, 2)])),
                 trs("Difficulty: %s", tr(kDifficulties[std::clamp(meta.difficulty, 0, 2)]))};
    } else {
        // The game runs 25 ticks a second, so 1500 make a minute and 90000 an hour. 100000 ticks
        // give 1 hour, 66 % 60 = 6 minutes and 4000 % 60 = 40 seconds, shown as 1:06:40.
        lines = {
            !meta.isMap                 ? tr("Campaign mission")
            : meta.computerPlayers == 1 ? tr("Skirmish - 1 computer player")
                                        : trf("Skirmish - %d computer players", meta.computerPlayers),
            trs("Map: %s", meta.mission),
            trf("Game time: %u:%02u:%02u", meta.tick / 90000, meta.tick / 1500 % 60, meta.tick / 25 % 60)};
    }
    lines.push_back(trs("Saved: %s", slotDetail(slot)));
    return lines;
}

MenuResult Menu::pageLoad() {
    backdrop(backPicture_, 0.45f);
    title(tr("Load game"), 24, 16);
    std::vector<ListRow> rows;
    for (const SaveSlot& slot : saveSlots_) {
        std::string detail = slotDetail(slot);
        if (slot.readable) detail = slotKindLabel(slot, true) + "  " + detail;
        rows.push_back({slotTitle(slot, true), std::move(detail), slot.readable});
    }
    const int before = selectedSlot_;
    // The list may change selectedSlot_, so the slot is looked up only after it. An answer of 0 or
    // more means that a row was chosen outright, which loads it below like the button.
    const bool rowChosen = ui_.list(onStage(20, 60, 360, 296), rows, selectedSlot_, slotScroll_) >= 0;
    if (selectedSlot_ != before) pageMessage.clear(); // it was about the other
    // Null when the selection lies outside the list, for example with no rows at all. The panel
    // then shows the text for an empty slot.
    const SaveSlot* slot = selectedSlot_ >= 0 && selectedSlot_ < std::ssize(saveSlots_)
                               ? &saveSlots_[static_cast<std::size_t>(selectedSlot_)]
                               : nullptr;

    const SDL_FRect panel = onStage(392, 60, 228, 296);
    ui_.panel(panel, theme::kPanel);
    const float s = stageScale_, t = bodyScale_;
    const float x = panel.x + 12 * s, width = panel.w - 24 * s, bottom = panel.y + panel.h;
    float y = panel.y + 12 * s;
    // Cuts the text to one line of the panel and moves y on, so a long title cannot run out of the
    // panel or into the next line.
    const auto line = [&](std::string_view text, Colour colour, float scale, float gap) {
        ui_.text(ui_.ellipsize(text, width, scale), x, y, colour, scale);
        y += ui_.textHeight(scale) + gap;
    };
    if (slot && slot->readable) {
        // A save without a title of its own goes by its mission's name.
        const std::string& name = slot->meta.title.empty() ? slot->meta.mission : slot->meta.title;
        line(uiUtf8(name), theme::kTitle, t + 1, 10 * t);
        for (const std::string& text : detailLines(*slot)) line(text, theme::kText, t, 5 * t);
    } else if (slot && slot->exists) {
        // The file is there but could not be read, so its error takes the place of the details.
        line(tr("This save cannot be loaded:"), theme::kBad, t, 6 * t);
        ui_.wrapped(slot->error, {x, y, width, bottom - y - 10 * s}, theme::kDim, t);
    } else {
        line(tr(savesDir().empty() ? "No folder for save games." : "Empty slot."), theme::kDim, t, 6 * t);
        ui_.wrapped(tr("Save a running game from its Esc menu, or the campaign from the territory map."),
                    {x, y, width, 60 * s}, theme::kDim, t);
    }
    // Why the last one did not load
    if (!pageMessage.empty()) ui_.wrapped(pageMessage, {x, bottom - 60 * s, width, 50 * s}, theme::kBad, t);

    if (ui_.button(onStage(20, 366, 96, 22), tr("Back")) || std::exchange(ui_.back, false)) {
        // The flag is used up here, so the next visit from the main page leads back there again.
        // The way back to the campaign sets page without open() and so clears the message itself.
        if (!std::exchange(loadFromCampaign_, false)) {
            open(MenuPage::Main);
        } else { // where it was left
            page = MenuPage::Campaign;
            pageMessage.clear();
        }
        return {};
    }
    MenuResult result;
    const bool readable = slot && slot->readable;
    // A chosen row needs the same check as the button, as slot may be null or unreadable.
    if (ui_.button(onStage(476, 366, 144, 22), tr("Load"), ButtonStyle::Emphasised, readable) ||
        (rowChosen && readable)) {
        result.action = MenuResult::Action::LoadSlot;
        // The number of the save itself, which need not be its row in the list.
        result.slot = slot->slot;
    }
    return result;
}

} // namespace vyr::platform
