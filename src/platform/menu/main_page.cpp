// The main page: the way to everything.
#include "platform/menu/menu.h"

#include <utility>

namespace vyr::platform {

using render::tr;

MenuResult Menu::pageMain() {
    struct Entry {
        const char* label;
        MenuPage opens;
    };
    static constexpr Entry kEntries[]{
        {"Campaign", MenuPage::Difficulty}, {"Select mission", MenuPage::Missions},
        {"Skirmish", MenuPage::Skirmish},   {"Community", MenuPage::Community},
        {"Load game", MenuPage::Load},      {"Options", MenuPage::Options},
        {"Movies", MenuPage::Movies},
    };
    backdrop(titlePicture_, 0);
    MenuResult result;
    float y = 169;
    for (const Entry& entry : kEntries) {
        if (ui_.button(onStage(240, y, 158, 14.5f), tr(entry.label))) open(entry.opens);
        y += 16.25f;
    }
    if (ui_.button(onStage(240, y, 158, 14.5f), tr("Quit")) | std::exchange(ui_.back, false))
        result.action = MenuResult::Action::Quit;
    return result;
}

} // namespace vyr::platform
