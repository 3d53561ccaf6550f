// After a game the menu shows the page from which the player goes on.
#include "formats/text/text_tools.h"
#include "platform/classic/campaign_screens.h"
#include "platform/classic/original_menus.h"
#include "platform/data/community_text.h"
#include "platform/menu/menu.h"
#include "platform/menu/net/net_pages.h"

#include <SDL3/SDL_stdinc.h>

#include <algorithm>
#include <filesystem>

namespace vyr::platform {

// The first mission after the given one that is no other version of it.
static int nextMission(const std::vector<MissionInfo>& missions, int row) {
    // A row outside the list is given back unchanged; the caller clamps it.
    if (row < 0 || row >= std::ssize(missions)) return row;
    const int number = missions[static_cast<std::size_t>(row)].number;
    // Versions of one mission share its number. With the numbers 3, 3, 4 a win in row 0 leads to
    // row 2. After the last mission the row stays.
    for (int next = row + 1; next < std::ssize(missions); ++next)
        if (missions[static_cast<std::size_t>(next)].number != number) return next;
    return row;
}

// The campaign's index, or -1. The id decides where it is known; otherwise the first campaign with
// a step that names the map is taken, upper and lower case being the same.
static int campaignOf(const Catalog& catalog, const std::string& id, const std::string& stem) {
    const auto& campaigns = catalog.communityCampaigns;
    const auto hasMission = [&](const formats::CommunityCampaign& campaign) {
        return std::ranges::any_of(campaign.steps, [&](const formats::CommunityStep& step) {
            return std::ranges::any_of(step.stems, [&](const std::string& other) {
                return SDL_strcasecmp(other.c_str(), stem.c_str()) == 0;
            });
        });
    };
    auto found = std::ranges::find(campaigns, id, &formats::CommunityCampaign::id);
    if (found == campaigns.end()) found = std::ranges::find_if(campaigns, hasMission);
    return found == campaigns.end() ? -1 : static_cast<int>(found - campaigns.begin());
}

// pageOriginal passes the same two numbers to startFor, so they must not drift apart. The houses
// are 0 to 2.
static constexpr int kCustom = 3, kCommunity = 4; // of GameStart::origin; below them the houses

// Notes a won custom or community mission and saves the progress. Only a win with the mission's
// own side counts, which playAs below 0 stands for. Whether the game was won is for the caller to
// check. The map is known by its name without folder and ending.
void Menu::keepWin(const GameStart& start) {
    if ((start.origin != kCustom && start.origin != kCommunity) || start.playAs >= 0) return;
    recordCommunityWin(catalog_, communityProgress_, std::filesystem::path(start.map).stem().string());
    saveCommunityProgress();
}

// Chooses the page by the kind of game, special kinds first: a replay, a network game and a
// skirmish are settled before origin is looked at, so that it is read only for missions.
void Menu::returnFromGame(const GameStart& start, bool won, const game::ScoreInput* score) {
    if (start.replay) return net_->showReplays();
    if (start.mp && start.mp->dataHash != 0) return net_->showResult(*start.mp, won, score);
    // The score page belongs to the original look and needs a score; without either the player
    // comes back to the skirmish page.
    if (start.skirmish && score && originalLook()) {
        page = MenuPage::Original;
        return original_->openScore(*score);
    }
    if (start.skirmish) return open(MenuPage::Skirmish);
    int ofHouse = 0, mission = 0;
    // A campaign game has no origin, so house and mission are read from the map's name. If that
    // fails, the code below ends at the main menu.
    if (start.origin < 0 && start.playAs < 0 && game::parseCampaignMap(start.map, ofHouse, mission)) {
        // The campaign goes on as hard as it was, whatever was played between saving and loading.
        settings_.skirmishDifficulty = std::clamp(start.difficulty, 0, 2);
        return returnToCampaign(ofHouse, mission, won, score);
    }
    if (start.origin >= 0 && start.origin < kCustom) {
        houseTab_ = start.origin;
        const auto house = static_cast<std::size_t>(houseTab_);
        const std::vector<MissionInfo>& missions = catalog_.campaignMissions[house];
        const bool advances = won && start.playAs < 0; // the campaign's own side won
        // A loss, or a win with another side, keeps the row so that the mission can be tried
        // again.
        const int row = advances ? nextMission(missions, start.originIndex) : start.originIndex;
        // An empty list gives 0 here, since the upper limit is never below it.
        selected_[house] = std::clamp(row, 0, std::max(static_cast<int>(missions.size()) - 1, 0));
        return open(MenuPage::Missions);
    }
    if (start.origin != kCustom && start.origin != kCommunity) return open(MenuPage::Main);

    if (won) keepWin(start);
    if (start.origin == kCustom) {
        communityTab_ = 1;
        const std::vector<MissionInfo>& missions = catalog_.customMissions;
        const auto played = std::ranges::find_if(missions, [&](const MissionInfo& each) {
            return formats::sameNoCase(each.mapFile, start.map); // its row may have changed since a save
        });
        selected_[static_cast<std::size_t>(List::Custom)] =
            played == missions.end() ? 0 : static_cast<int>(played - missions.begin());
        return open(MenuPage::Community);
    }
    const std::string stem = std::filesystem::path(start.map).stem().string();
    // If no campaign fits, the one last chosen stays.
    if (const int campaign = campaignOf(catalog_, start.communityId, stem); campaign >= 0)
        communityCampaign_ = campaign;
    communityRow_ = -1; // the next mission
    open(MenuPage::CommunityCampaign);
}

std::string Menu::musicTrack() const {
    // The campaign has a track of its own only while it shows the score; the original look decides
    // for itself.
    if (page == MenuPage::Campaign) return campaign_->scorePage() ? "score" : "";
    if (page == MenuPage::Original) return original_->musicTrack();
    return page == MenuPage::Main ? "options" : "";
}

} // namespace vyr::platform
