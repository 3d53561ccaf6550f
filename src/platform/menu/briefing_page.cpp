// What a mission is about, how hard it shall be, and its start.
#include "platform/menu/menu.h"

#include <utility>

namespace vyr::platform {

using render::tr;

MenuResult Menu::pageBriefing() {
    backdrop(backPicture_, 0.45f);
    title(tr("Mission briefing"), 24, 16);
    if (ui_.button(onStage(20, 366, 96, 22), tr("Back")) | std::exchange(ui_.back, false))
        open(MenuPage::Missions);
    return {};
}

MenuResult Menu::pageDifficulty() {
    backdrop(backPicture_, 0.45f);
    title(tr("Difficulty"), 24, 16);
    if (ui_.button(onStage(20, 366, 96, 22), tr("Back")) | std::exchange(ui_.back, false))
        open(MenuPage::Main);
    return {};
}

void Menu::difficultyRow(const SDL_FRect&) {}
GameStart Menu::startFor(const MissionInfo&, int, int) const {
    return {};
}
void Menu::refreshPlayAs(const MissionInfo&) {}

} // namespace vyr::platform
