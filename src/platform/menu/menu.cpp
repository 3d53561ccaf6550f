// The page that shows, what it shares with the others, and the notice over it.
#include "platform/menu/menu.h"

#include "formats/data/files.h"
#include "formats/text/languages.h"
#include "platform/classic/campaign_screens.h"
#include "platform/classic/original_menus.h"
#include "platform/data/game_text.h"
#include "platform/menu/downloads/download_pages.h"
#include "platform/menu/imports.h"
#include "platform/menu/net/net_pages.h"
#include "platform/menu/welcome_page.h"
#include "platform/ui/option_clips.h"

#include <SDL3/SDL_log.h>
#include <SDL3/SDL_timer.h>

#include <algorithm>
#include <cmath>
#include <exception>
#include <utility>

namespace vyr::platform {

using render::tr;

namespace {

// What the pages learn of pointer and keys in one frame.
struct InputOfFrame {
    // The defaults mean no input at all, with the pointer far outside any page. frame() hands
    // exactly this state to a page that lies under a notice.
    float mouseX = -1e6f, mouseY = -1e6f, wheel = 0, touchPending = 0;
    bool moved = false, pressed = false, released = false, held = false, activate = false, back = false;
    std::int32_t navX = 0, navY = 0, tab = 0, page = 0;

    InputOfFrame() = default;
    explicit InputOfFrame(const Ui& ui)
        : mouseX(ui.mouseX), mouseY(ui.mouseY), wheel(ui.wheel), touchPending(ui.touchPending),
          moved(ui.moved), pressed(ui.pressed), released(ui.released), held(ui.held), activate(ui.activate),
          back(ui.back), navX(ui.navX), navY(ui.navY), tab(ui.tab), page(ui.page) {}
    // Has to write back the same fields that the constructor copies. One missing here would stay
    // blanked after a covered page; one missing in both would reach the page through the notice.
    void restore(Ui& ui) const {
        ui.mouseX = mouseX, ui.mouseY = mouseY, ui.wheel = wheel, ui.touchPending = touchPending;
        ui.moved = moved, ui.pressed = pressed, ui.released = released, ui.held = held;
        ui.activate = activate, ui.back = back;
        ui.navX = navX, ui.navY = navY, ui.tab = tab, ui.page = page;
    }
};

} // namespace

// The window, the renderer, the Ui and the settings are only referred to, so they must outlive the
// menu. Members are made in the order of their declaration: the pages that get *this here must not
// use, in their constructors, a member declared after them.
Menu::Menu(SDL_Window* window, SDL_Renderer* renderer, Ui& ui, Settings& settings)
    : window_(window), renderer_(renderer), ui_(ui), settings_(settings), preview_(renderer),
      net_(std::make_unique<NetPages>(*this)), imports_(std::make_unique<Imports>(*this)),
      downloads_(std::make_unique<DownloadPages>(*this)), welcome_(std::make_unique<WelcomePage>(*this)),
      original_(std::make_unique<OriginalMenus>(renderer, ui, settings)),
      campaign_(std::make_unique<CampaignScreens>(renderer, ui, settings)) {}
// Defined here, where the headers of the page classes are included, because unique_ptr needs the
// complete types to destroy them.
Menu::~Menu() {
    OptionClips::release();
}

void Menu::setPersistent(bool on) {
    persistent_ = campaign_->persistent = on;
}

void Menu::setMovies(Movies* all) {
    movies_ = original_->movies = campaign_->movies = all;
}

std::string uiUtf8(std::string_view text) {
    // Text that is already valid UTF-8 passes unchanged, and only the rest is converted from the
    // active code page. Text of a code page whose bytes happen to form valid UTF-8 is therefore
    // taken as UTF-8.
    if (formats::lang::isUtf8(text)) return std::string(text);
    return formats::lang::toUtf8(text, formats::lang::activeCodepage());
}

std::string trs(const char* format, std::string_view value) {
    std::string text = tr(format);
    const std::size_t place = text.find("%s");
    // A translation that lost its "%s" still shows the value, after a space at the end.
    if (place == std::string::npos) return text + " " + uiUtf8(value);
    return text.replace(place, 2, uiUtf8(value));
}

void Menu::setData(const std::string& dataDir) {
    // Has to compare before dataDir_ is overwritten. Loading the same folder again keeps the
    // selected rows, except that of the skirmish map, which is looked up anew below.
    if (dataDir != dataDir_) selected_ = {}; // rows of the other folder's lists
    dataDir_ = dataDir;
    previewMap_ = -1;
    playAsMission_.clear(); // its sides belonged to the other folder
    // Without a folder the old catalogue and pictures stay as they are; frame() then keeps the
    // menu on the data folder page.
    if (dataDir.empty()) return;
    loadPictures();
    // The menu has to stay usable with a damaged file, or nobody could choose another folder.
    try {
        catalog_ = Catalog::load(dataDir);
    } catch (const std::exception& error) {
        SDL_Log("Missions and maps of %s: %s", dataDir.c_str(), error.what());
        catalog_ = {};
        showNotice(trs("Missions and maps cannot be listed: %s", error.what()));
    }
    // Has to follow the catalogue and precede original_->setData(), which is handed both.
    loadCommunityProgress();
    net_->dataChanged();
    original_->setData(dataDir, catalog_, communityProgress_);
    // The campaign gets the address of the catalogue, which stays the same because a later load
    // assigns into the same member.
    campaign_->setData(dataDir, &catalog_);

    int& map = selected_[static_cast<std::size_t>(List::Skirmish)];
    // The map is remembered by name, since its row can differ between folders. Row 0 stands if the
    // name is not found; if several maps share it, the last one wins.
    map = 0;
    for (std::size_t i = 0; i < catalog_.skirmishMaps.size(); ++i)
        if (catalog_.skirmishMaps[i].name == settings_.skirmishMap) map = static_cast<int>(i);
}

void Menu::loadPictures() {
    const std::string folder = formats::dataSubdir(dataDir_, "UI_GFX");
    const std::string& translated = uiGfxOverlayDir();
    // Only the title comes from the overlay folder, and only if that holds a Title.tga; the other
    // pictures are always taken from the game data.
    const bool ownTitle = !translated.empty() && !formats::findFileNoCase(translated, "Title.tga").empty();
    const auto load = [&](const std::string& from, const char* name) {
        return render::loadUiImage(renderer_, from, name, true, false);
    };
    titlePicture_ = load(ownTitle ? translated : folder, "Title.tga");
    multiplayerPicture_ = load(folder, "MULTIUI.TGA");
    backPicture_ = load(folder, "back.tga");
    static constexpr std::array kHousePictures{"VACCT.TGA", "MACCT.TGA", "IACCT.TGA"};
    static constexpr std::array kHouseLogos{"VLLOGO.BMP", "MKLOGO.BMP", "IVLOGO.BMP"};
    // Both arrays go by house number, so their orders must agree: house 1 gets MACCT.TGA and
    // MKLOGO.BMP.
    for (std::size_t house = 0; house < kHouseLogos.size(); ++house) {
        housePictures_[house] = load(folder, kHousePictures[house]);
        houseLogos_[house] = load(folder, kHouseLogos[house]);
    }
}

void Menu::open(MenuPage wanted) {
    if (wanted != MenuPage::Load) pageMessage.clear(); // says there why a saved game did not load
    loadFromCampaign_ = false;
    if (wanted == MenuPage::Main || wanted == MenuPage::Campaign) communityFromHouses_ = false;
    OptionClips::release();
    // If the original look takes the page, nothing below runs: focus, scroll positions and slots
    // stay untouched. What has to happen for either look stands above this line.
    if (openOriginal(wanted)) return;
    page = wanted;
    downloads_->pageOpened(page);
    if (page == MenuPage::Campaign) campaign_->openHouseSelect();
    if (page != MenuPage::Missions && page != MenuPage::Briefing) rodededTab_ = false;
    ui_.focus = page == MenuPage::Briefing ? 1 : 0;
    ui_.focusHold = 2;
    listScroll_ = briefingScroll_ = 0;
    if (page == MenuPage::Load) openSlots();
    // A preset beyond Enhanced puts the focus on Enhanced, the highest value allowed here.
    if (page == MenuPage::Welcome) // on the look in use
        ui_.focus = static_cast<int>(std::min(settings_.activePreset(), Settings::GraphicsPreset::Enhanced));
    if (page == MenuPage::Graphics) {
        ui_.focus = 3;
        shownPreset_ = static_cast<int>(settings_.activePreset());
        graphicsScroll_ = 0;
    }
}

void Menu::showNotice(const std::string& text) {
    SDL_Log("Notice: %s", text.c_str());
    // A new notice replaces one that still shows, and the time in which it cannot be closed starts
    // again.
    notice_ = text;
    noticeShownAt_ = SDL_GetTicks();
}

std::unique_ptr<NetConnect> Menu::takeNet() {
    return net_->take();
}

void Menu::pollNetDuringMovie() {
    net_->pollDuringMovie();
}

void Menu::takeNewArt() {
    downloads_->poll();
    welcome_->fulfilWish();
}

MenuResult Menu::frame() {
    // Set on each frame, so that no call of open() can lead away from the data folder page while
    // no folder is known.
    if (dataDir_.empty()) page = MenuPage::DataDir;
    followLook();
    takeNewArt();
    welcome_->poll();
    ui_.beginFrame();
    // The older game's pages are set in its own typeface, the campaign's as long as the battlefield has its
    // look.
    const bool original = page == MenuPage::Original || (page == MenuPage::Campaign && originalLook());
    // The former value is kept and put back at the end of the frame, so that the caller finds its
    // own setting again.
    const bool modern = std::exchange(ui_.modernText, !original);
    if (original) {
        fitStage(); // for notices
        if (!pageMessage.empty()) showNotice(std::exchange(pageMessage, {}));
    }
    // A page under a notice sees no input.
    const InputOfFrame input(ui_);
    // Asked before the page runs. A notice that the page raises in this frame is drawn at once,
    // although the page has still seen the input; the delay in drawNotice() keeps that same click
    // from closing it.
    const bool covered = !notice_.empty();
    if (covered) InputOfFrame().restore(ui_);
    MenuResult result = showPage();
    net_->poll(result);
    // The notice is drawn after this, so its button and keys get the real input that was kept from
    // the page.
    if (covered) input.restore(ui_);
    ui_.modernText = true;
    drawNotice();
    ui_.endFrame();
    ui_.modernText = modern;
    return result;
}

MenuResult Menu::showPage() {
    // Pages that return nothing themselves yield an empty result, which means no action. A page
    // without a case of its own falls to the main page.
    switch (page) {
    case MenuPage::Original: return pageOriginal();
    case MenuPage::Campaign: return pageCampaign();
    case MenuPage::Missions: return pageMissions(false);
    case MenuPage::CustomMissions: return pageMissions(true);
    case MenuPage::Briefing: return pageBriefing();
    case MenuPage::Difficulty: return pageDifficulty();
    case MenuPage::Skirmish: return pageSkirmish();
    case MenuPage::Options: return pageOptions();
    case MenuPage::Graphics: return pageGraphics();
    case MenuPage::DataDir: return pageDataFolder();
    case MenuPage::Load: return pageLoad();
    case MenuPage::Community: return pageCommunity();
    case MenuPage::CommunityCampaign: return pageCommunityCampaign();
    case MenuPage::Multiplayer: return net_->lanPage();
    case MenuPage::Lobby: return net_->lobbyPage();
    case MenuPage::MpResult: return net_->resultPage();
    case MenuPage::ArtPack: downloads_->artPackPage(); return {};
    case MenuPage::Updates: downloads_->updatesPage(); return {};
    case MenuPage::Welcome: return welcome_->frame();
    case MenuPage::Movies:
        backdrop(backPicture_, 0.45f);
        if (!moviesPage_.frame(ui_, movies_)) open(MenuPage::Main);
        return {};
    default: return pageMain();
    }
}

void Menu::drawNotice() {
    if (notice_.empty()) return;
    const auto [w, h] = drawingSize();
    const float u = std::max(ui_.labelScale, 1.0f), scale = std::max(ui_.labelScale, bodyScale_);
    // The panel is 560 units wide but leaves 32 pixels of the window free: at u = 1.5 in a window
    // 800 wide, 840 is cut to 768, and 21 of margin on each side leave 726 for the text.
    const float width = std::min(560 * u, w - 32), margin = 14 * u, buttonHeight = 24 * u;
    const float textWidth = width - 2 * margin;
    // Measures the wrapped text in an area too high to limit it, because the panel behind it needs
    // the height before the text is drawn.
    const float textHeight =
        ui_.wrapped(notice_, {0, 0, textWidth, 10000}, theme::kText, scale, 0, false).height;
    const float height = margin + textHeight + margin + buttonHeight + margin;
    const float x = std::round((w - width) / 2), y = std::round((h - height) / 2);
    ui_.fill({0, 0, w, h}, 0x78000000);
    ui_.panel({x, y, width, height}, theme::kPanel);
    ui_.outline({x, y, width, height}, theme::kBad);
    ui_.wrapped(notice_, {x + margin, y + margin, textWidth, textHeight + 4}, theme::kText, scale);

    const int focus = ui_.focus; // the page keeps its own
    const bool clicked =
        ui_.button({x + (width - 120 * u) / 2, y + height - margin - buttonHeight, 120 * u, buttonHeight},
                   tr("OK"), ButtonStyle::Emphasised);
    ui_.focus = focus;
    // A click or key meant for the page must not close what has just appeared over it.
    const bool early = SDL_GetTicks() - noticeShownAt_ < noticeStays;
    // The single | makes both exchanges run. With || a set activate would leave back uncleared,
    // and one key press could count twice. Both are used up even while it is too early to close.
    const bool key = std::exchange(ui_.activate, false) | std::exchange(ui_.back, false);
    if ((clicked || key) && !early) notice_.clear();
    ui_.navX = ui_.navY = ui_.tab = 0;
}

} // namespace vyr::platform
