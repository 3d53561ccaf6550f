// Saved games.
#include "platform/menu/menu.h"

#include <utility>

namespace vyr::platform {

using render::tr;

void Menu::openSlots() {
    saveSlots_ = listSaveSlots(true);
    selectedSlot_ = 0;
    slotScroll_ = 0;
    std::uint64_t newest = 0;
    for (const SaveSlot& slot : saveSlots_) {
        if (!slot.readable || slot.meta.savedAt <= newest) continue;
        newest = slot.meta.savedAt;
        selectedSlot_ = slot.slot;
    }
}

MenuResult Menu::pageLoad() {
    backdrop(backPicture_, 0.45f);
    title(tr("Load game"), 24, 16);
    if (ui_.button(onStage(20, 366, 96, 22), tr("Back")) | std::exchange(ui_.back, false))
        open(MenuPage::Main);
    return {};
}

} // namespace vyr::platform
