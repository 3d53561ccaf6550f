// Missions of the three houses, and single ones.
#include "platform/menu/menu.h"

#include <utility>

namespace vyr::platform {

using render::tr;

MenuResult Menu::pageMissions(bool) {
    backdrop(backPicture_, 0.45f);
    title(tr("Select mission"), 24, 16);
    if (ui_.button(onStage(20, 366, 96, 22), tr("Back")) | std::exchange(ui_.back, false))
        open(MenuPage::Main);
    return {};
}

MenuResult Menu::pageMissionsEmperor() {
    backdrop(backPicture_, 0.45f);
    title(tr("Select mission"), 24, 16);
    if (ui_.button(onStage(20, 366, 96, 22), tr("Back")) | std::exchange(ui_.back, false))
        open(MenuPage::Main);
    return {};
}

void Menu::missionTabs() {}
int Menu::emperorCampaignIndex() const {
    return -1;
}
void Menu::openEmperorCampaign() {}
const MissionInfo* Menu::selectedMission() const {
    return nullptr;
}

} // namespace vyr::platform
