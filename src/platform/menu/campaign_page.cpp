// The campaign's own pages as a page of the menu.
#include "formats/text/text_tools.h"
#include "platform/classic/campaign_screens.h"
#include "platform/classic/original_menus.h"
#include "platform/classic/program_pages.h"
#include "platform/menu/menu.h"
#include "platform/sound/movies.h"

#include <algorithm>
#include <cctype>
#include <iterator>
#include <utility>

namespace vyr::platform {

// Draws one frame of the campaign's screens and turns the action that comes back into a change of
// page or a result for the caller. Actions that stay within the menu return an empty result.
MenuResult Menu::pageCampaign() {
    using Kind = CampaignAction::Kind;
    MenuResult result;
    CampaignAction action = campaign_->frame(phoneUi());
    switch (action.kind) {
    case Kind::None: break;
    case Kind::MainMenu: open(MenuPage::Main); break;
    case Kind::Credits:
        // The main page lies under the credits in the stack, so there is a page to return to.
        original_->setStack({pages::kMain, pages::kCredits});
        page = MenuPage::Original;
        break;
    case Kind::LoadPage:
        open(MenuPage::Load);
        loadFromCampaign_ = true;
        break;
    case Kind::LoadSlot:
        result.action = MenuResult::Action::LoadSlot;
        result.slot = action.slot;
        break;
    case Kind::Mercenaries:
        communityTab_ = 1;
        communityFromHouses_ = true;
        open(MenuPage::Community);
        break;
    case Kind::Start:
        result.action = MenuResult::Action::StartGame;
        result.start = std::move(action.start);
        break;
    case Kind::Rodeded: openRodededCampaign(); break;
    case Kind::Notice: showNotice(action.text); break;
    }
    return result;
}

// After a mission: its score when it was played to the end, then the map with the next one.
void Menu::returnToCampaign(int house, int mission, bool won, const game::ScoreInput* score) {
    page = MenuPage::Campaign;
    pageMessage.clear();
    // Without a score the map opens at once, and no movie is played from here.
    if (!score) return campaign_->openGlobe(house, mission);
    game::ScoreInput input = *score;
    input.house = house;
    // The score carries the mission to play next: winning 3 gives 4, losing it gives 3 again.
    input.mission = mission + (won ? 1 : 0);
    campaign_->openScore(input);
    // The score screen is already open at this point, so a menu without movies loses nothing but
    // the film.
    if (!movies_) return;
    if (!won) {
        movies_->play("mve_lost", house, false);
    } else if (mission >= 9) {
        const std::string name = formats::lowerCase(kHouseNames[static_cast<std::size_t>(house)]);
        movies_->play("mve_" + name + "_wins", house, false);
    }
}

void Menu::openCampaignSave(const game::SaveMeta& meta) {
    page = MenuPage::Campaign;
    pageMessage.clear();
    campaign_->openSaved(meta);
}

bool Menu::campaignOnGlobe() const {
    return campaign_->onGlobe();
}
bool Menu::saveCampaignMap(int slot, std::string& error) {
    return campaign_->saveToSlot(slot, "", error);
}
int Menu::cursorId() const {
    // Other pages get 0, whatever cursor the campaign last asked for.
    return page == MenuPage::Campaign ? campaign_->cursor : 0;
}
void Menu::setSpeechBusy(bool busy) {
    campaign_->speechBusy = busy;
}
std::vector<MenuSound> Menu::takeSounds() {
    // The exchange empties the campaign's queue, so a sound is handed out once. The campaign's
    // sounds come before those of the original menus.
    std::vector<MenuSound> sounds = std::exchange(campaign_->sounds, {});
    std::ranges::move(original_->sounds, std::back_inserter(sounds));
    // Moving out the elements leaves the emptied ones in the vector; without this they would be
    // handed out next time.
    original_->sounds.clear();
    return sounds;
}

} // namespace vyr::platform
