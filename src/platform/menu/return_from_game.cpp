// After a game the menu shows the page from which the player goes on.
#include "platform/menu/menu.h"

namespace vyr::platform {

void Menu::returnFromGame(const GameStart&, bool, const game::ScoreInput*) {
    open(MenuPage::Main);
}

std::string Menu::musicTrack() const {
    return page == MenuPage::Main ? "options" : "";
}

} // namespace vyr::platform
