// The original look has pages of its own: this file decides which, and does what they ask for.
#include "platform/classic/campaign_screens.h"
#include "platform/classic/original_menus.h"
#include "platform/classic/program_pages.h"
#include "platform/menu/downloads/download_pages.h"
#include "platform/menu/imports.h"
#include "platform/menu/menu.h"
#include "platform/menu/net/net_pages.h"

#include <algorithm>
#include <array>
#include <utility>

namespace vyr::platform {

// The setting alone is not enough: there must be a data folder and a main page to show. Otherwise
// the menu keeps to its own pages even though the setting stays.
bool Menu::originalLook() const {
    return settings_.graphics == Settings::kOriginalLook && !dataDir_.empty() && original_->hasMainPage();
}

// Tries to show a page in the original look. False means that nothing was changed and the menu's
// own page is to be used, either because the look is off or because it has no such page.
bool Menu::openOriginal(MenuPage wanted) {
    if (!originalLook()) return false;
    const int custom = selected_[std::to_underlying(List::Custom)];
    switch (wanted) {
    case MenuPage::Main: original_->openByName("main"); break;
    case MenuPage::Skirmish: original_->openByName("skirmish"); break;
    case MenuPage::Options: original_->openByName("settings"); break;
    case MenuPage::Load: original_->openByName("load"); break;
    case MenuPage::CustomMissions: original_->openCustomMissions(custom); break;
    // The second tab lists single maps, so the index passed is that of the custom mission; on the
    // other tab it is that of the campaign.
    case MenuPage::Community:
        original_->openCommunity(communityTab_, communityTab_ == 1 ? custom : communityCampaign_,
                                 communityFromHouses_);
        break;
    case MenuPage::CommunityCampaign: original_->openCommunityCampaign(communityCampaign_, -1); break;
    default: return false;
    }
    // Set only after original_ has been told which page to show, since pageOriginal runs whatever
    // original_ has open.
    page = MenuPage::Original;
    return true;
}

// The player may change the look on any page that leads to it, and goes on where he was.
void Menu::followLook() {
    // Only these are opened again when the look is turned on. On other pages, such as the graphics
    // page, the player stays where he is.
    constexpr std::array kShared{MenuPage::Main, MenuPage::Skirmish, MenuPage::Options, MenuPage::Load};
    if (originalLook()) {
        if (std::ranges::contains(kShared, page)) open(page);
        return;
    }
    if (page != MenuPage::Original) return;
    // A copy, with an empty text for an empty stack. That matches none of the names below and so
    // leads to the main page.
    const std::string top = original_->stack.empty() ? "" : original_->stack.back();
    if (top == pages::kCredits || top == pages::kScore) return; // every look has them
    // Pages that the original look splits up lead back to one here: its options and music to the
    // options, its opponents to the skirmish.
    if (top == pages::kSettings || top == pages::kOptions || top == pages::kMusic)
        open(MenuPage::Options);
    else if (top == pages::kSkirmish || top == pages::kOpponents)
        open(MenuPage::Skirmish);
    else
        open(top == pages::kLoad ? MenuPage::Load : MenuPage::Main);
}

// New voices may arrive on any page. A campaign, a lobby or a half-chosen battle would be lost: there it
// waits.
bool Menu::takesNewTexts() const {
    // Pages on which nothing is under way that new texts could disturb.
    constexpr std::array kPages{MenuPage::Main,    MenuPage::Options, MenuPage::Graphics,
                                MenuPage::Welcome, MenuPage::DataDir, MenuPage::ArtPack};
    if (page != MenuPage::Original) return std::ranges::contains(kPages, page);
    // The original look counts as one page to the menu, so its own stack has to be asked: only its
    // main page, its settings or an empty stack will do.
    return original_->stack.empty() || original_->stack.back() == pages::kMain ||
           original_->stack.back() == pages::kSettings;
}

// Runs one frame of the original look and carries out the one action it returns. Some actions only
// turn to another page; those that start or load a game or quit are handed to the caller in the
// result.
MenuResult Menu::pageOriginal() {
    using Kind = OriginalMenuAction::Kind;
    MenuResult result;
    const auto start = [&](GameStart game) {
        result.action = MenuResult::Action::StartGame;
        result.start = std::move(game);
    };
    const OriginalMenuAction action = original_->frame(phoneUi());
    switch (action.kind) {
    case Kind::None: break;
    case Kind::Quit: result.action = MenuResult::Action::Quit; break;
    case Kind::Campaign: open(MenuPage::Campaign); break;
    case Kind::CampaignMission:
        // The page is set directly, because openMission chooses what the campaign shows;
        // openByName does the same for the campaign's other pages.
        page = MenuPage::Campaign;
        campaign_->openMission(action.mission);
        break;
    case Kind::Skirmish: start(action.start); break;
    case Kind::LoadSlot:
        result.action = MenuResult::Action::LoadSlot;
        result.slot = action.index;
        break;
    case Kind::CustomMission:
    case Kind::CommunityMission: {
        const bool community = action.kind == Kind::CommunityMission;
        // The choice is stored in the custom list too, so the menu's own pages point at the same
        // mission if the look changes.
        selected_[std::to_underlying(List::Custom)] = action.index;
        // 4 and 3 are the origins that returnFromGame knows as kCommunity and kCustom. They decide
        // which page follows the game, so both places must agree.
        GameStart game = startFor(catalog_.customMissions[action.index], community ? 4 : 3, action.index);
        game.playAs = action.playAs;
        if (community) {
            communityCampaign_ = action.campaign;
            // By this id returnFromGame finds the campaign again, which an index could not promise
            // once the catalog has changed.
            game.communityId = catalog_.communityCampaigns[action.campaign].id;
        }
        start(std::move(game));
        break;
    }
    case Kind::Network: net_->showGames(action.index == 1); break;
    case Kind::DataFolder: open(MenuPage::DataDir); break;
    case Kind::Graphics: open(MenuPage::Graphics); break;
    case Kind::ArtPack: downloads_->openArtPacks(MenuPage::Options); break;
    }
    imports_->takeFolder(result); // a dialog may still be open from the data folder's page
    return result;
}

} // namespace vyr::platform
