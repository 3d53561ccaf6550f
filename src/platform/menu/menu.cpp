// The page that shows, what it shares with the others, and the notice over it.
#include "platform/menu/menu.h"

#include "formats/data/files.h"
#include "platform/multiplayer/net_connect.h"

#include <SDL3/SDL_log.h>
#include <SDL3/SDL_timer.h>

#include <algorithm>
#include <utility>

namespace vyr::platform {

Menu::Menu(SDL_Window* window, SDL_Renderer* renderer, Ui& ui, Settings& settings)
    : window_(window), renderer_(renderer), ui_(ui), settings_(settings), preview_(renderer) {}
Menu::~Menu() = default;

void Menu::setData(const std::string& dataDir) {
    dataDir_ = dataDir;
    previewMap_ = -1;
    if (dataDir.empty()) return;
    catalog_ = Catalog::load(dataDir);
    loadCommunityProgress();
}

void Menu::open(MenuPage wanted) {
    page = wanted;
    if (wanted != MenuPage::Missions && wanted != MenuPage::Briefing) emperorTab_ = false;
    ui_.focus = wanted == MenuPage::Briefing ? 1 : 0;
    ui_.focusHold = 2;
    listScroll_ = briefingScroll_ = 0;
    if (wanted != MenuPage::Load) pageMessage.clear();
}

void Menu::showNotice(const std::string& text) {
    SDL_Log("Notice: %s", text.c_str());
    notice_ = text;
    noticeShownAt_ = SDL_GetTicks();
}

std::unique_ptr<NetConnect> Menu::takeNet() {
    return nullptr;
}

MenuResult Menu::frame() {
    if (dataDir_.empty()) page = MenuPage::DataDir;
    ui_.beginFrame();
    const bool modern = std::exchange(ui_.modernText, true);
    MenuResult result;
    switch (page) {
    case MenuPage::Missions: result = pageMissions(false); break;
    case MenuPage::CustomMissions: result = pageMissions(true); break;
    case MenuPage::Briefing: result = pageBriefing(); break;
    case MenuPage::Difficulty: result = pageDifficulty(); break;
    case MenuPage::Skirmish: result = pageSkirmish(); break;
    case MenuPage::Options: result = pageOptions(); break;
    case MenuPage::Graphics: result = pageGraphics(); break;
    case MenuPage::DataDir: result = pageDataFolder(); break;
    case MenuPage::Load: result = pageLoad(); break;
    case MenuPage::Community: result = pageCommunity(); break;
    case MenuPage::CommunityCampaign: result = pageCommunityCampaign(); break;
    case MenuPage::Movies:
        backdrop(backPicture_, 0.45f);
        if (!moviesPage_.frame(ui_, movies_)) open(MenuPage::Main);
        break;
    default: result = pageMain(); break;
    }
    drawNotice();
    ui_.endFrame();
    ui_.modernText = modern;
    return result;
}

void Menu::drawNotice() {
    if (notice_.empty()) return;
    ui_.text(notice_, stageX_ + 20 * stageScale_, stageY_ + 20 * stageScale_, theme::kBad, bodyScale_);
    if (ui_.back || ui_.activate) notice_.clear();
}

} // namespace vyr::platform
