// Community campaigns, and single maps.
#include "platform/menu/menu.h"

#include <utility>

namespace vyr::platform {

using render::tr;

MenuResult Menu::pageCommunity() {
    backdrop(backPicture_, 0.45f);
    title(tr("Community campaigns & maps"), 24, 16);
    if (ui_.button(onStage(20, 366, 96, 22), tr("Back")) | std::exchange(ui_.back, false))
        open(MenuPage::Main);
    return {};
}

MenuResult Menu::pageCommunityCampaign() {
    backdrop(backPicture_, 0.45f);
    title(tr("Community campaigns & maps"), 24, 16);
    if (ui_.button(onStage(20, 366, 96, 22), tr("Back")) | std::exchange(ui_.back, false))
        open(MenuPage::Community);
    return {};
}

void Menu::loadCommunityProgress() {}
void Menu::saveCommunityProgress() {}

} // namespace vyr::platform
