// A battle against computer players.
#include "platform/menu/menu.h"

#include <utility>

namespace vyr::platform {

using render::tr;

MenuResult Menu::pageSkirmish() {
    backdrop(backPicture_, 0.45f);
    title(tr("Skirmish"), 24, 16);
    if (ui_.button(onStage(20, 366, 96, 22), tr("Back")) | std::exchange(ui_.back, false))
        open(MenuPage::Main);
    MenuResult result;
    if (ui_.button(onStage(470, 366, 144, 22), tr("Start"), ButtonStyle::Emphasised)) {
        result.action = MenuResult::Action::StartGame;
        result.start.map = settings_.skirmishMap + ".MAP";
        result.start.skirmish = true;
    }
    return result;
}

void Menu::refreshPreview() {}

} // namespace vyr::platform
