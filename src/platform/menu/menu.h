// The main menu: one page at a time; each frame hands back what the player chose. Pages are laid out on a
// stage of 640 x 400 units that is fitted into the window.
//
// The functions are grouped by the file that defines them, the members by the pages that use them.
#pragma once

#include "formats/text/community.h"
#include "game/saves/save_file.h"
#include "platform/base/settings.h"
#include "platform/classic/page_state.h"
#include "platform/data/catalog.h"
#include "platform/data/game_data.h"
#include "platform/data/game_start.h"
#include "platform/data/save_slots.h"
#include "platform/menu/map_preview.h"
#include "platform/menu/movies_page.h"
#include "platform/options/picture_options.h"
#include "platform/ui/ui.h"
#include "render/battlefield/ui_images.h"

#include <array>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace vyr::game {
struct ScoreInput;
} // namespace vyr::game

namespace vyr::platform {

class CampaignScreens;
class DataFolderPage;
class DownloadPages;
class OriginalMenus;
class GraphicsPreviews;
class Imports;
class Movies;
class NetConnect;
class NetPages;
class WelcomePage;
struct OptionListLayout;

enum class MenuPage {
    Main,
    Campaign,
    Missions,
    Briefing,
    CustomMissions,
    Skirmish,
    Options,
    DataDir,
    Load,
    Original,
    Community,
    CommunityCampaign,
    Movies,
    Graphics,
    ArtPack,
    Updates,
    Welcome,
    Multiplayer,
    Lobby,
    MpResult,
    Difficulty,
};

struct MenuResult {
    enum class Action { None, StartGame, Quit, DataFolder, LoadSlot, NetGame, Replay };

    Action action = Action::None;
    GameStart start;
    int slot = -1;
    std::string dataDir;
    std::string replay;
};

// Texts of players, files and older games may come in the active code page; the pages draw UTF-8.
std::string uiUtf8(std::string_view text);
// The translated format with the value in place of its first "%s".
std::string trs(const char* format, std::string_view value);

// A local path as a link that the system can open.
std::string fileUrl(std::string_view path);
// Shows the folder of settings and saves in the system's file browser.
bool openUserDataFolder();

class Menu {
public:
    // ---------------------------------------------------------------- menu.cpp

    Menu(SDL_Window* window, SDL_Renderer* renderer, Ui& ui, Settings& settings);
    ~Menu();

    void setPersistent(bool on); // may read and write the user's files
    void setMovies(Movies* all);
    void setData(const std::string& dataDir);

    MenuResult frame();
    void takeNewArt(); // chooses an art pack that has just been installed; frame() does so, too
    void open(MenuPage page);
    void showNotice(const std::string& text);

    std::unique_ptr<NetConnect> takeNet();
    void pollNetDuringMovie();

    // ---------------------------------------------------------------- briefing_page.cpp

    std::string briefingOf(const std::string& mapFile) const; // of a mission in the lists; else empty
    std::string titleOf(const GameStart& start) const;        // as the menus start it; else empty

    // ---------------------------------------------------------------- page_names.cpp

    bool openByName(const std::string& name); // false: no such page
    bool openGraphics(std::string_view name); // what follows "graphics-"

    // ---------------------------------------------------------------- original_page.cpp

    bool takesNewTexts() const;

    // ---------------------------------------------------------------- return_from_game.cpp

    void returnFromGame(const GameStart& start, bool won, const game::ScoreInput* score);
    void keepWin(const GameStart& start); // in the progress of its campaigns
    std::string musicTrack() const;       // empty: none

    // ---------------------------------------------------------------- campaign_page.cpp

    std::vector<MenuSound> takeSounds();
    int cursorId() const;
    void setSpeechBusy(bool busy); // the campaign's map waits for it
    bool campaignOnGlobe() const;  // where the campaign can be saved
    bool saveCampaignMap(int slot, std::string& error);
    void openCampaignSave(const game::SaveMeta& meta);

    // ---------------------------------------------------------------- backdrop.cpp

    void forcePhoneUi(float pixelsPerPoint) { phoneDp_ = pixelsPerPoint; }

    MenuPage page = MenuPage::Main;
    std::uint64_t noticeStays = 300; // ms in which nothing closes a new notice
    std::string pageMessage;
    bool dirty = false; // a page changed settings
    std::vector<std::string> lookedIn;
    std::string gameDataRoot;
    GraphicsPreviews* previews = nullptr; // not owned

private:
    enum class List { House0, House1, House2, Custom, Skirmish }; // of selected_

    // ---------------------------------------------------------------- menu.cpp

    void loadPictures();
    bool openMadeUpImport(std::string_view name); // page_names.cpp
    MenuResult showPage();
    void drawNotice();

    // ---------------------------------------------------------------- backdrop.cpp

    bool phoneUi() const { return phoneDp_ > 0; }
    float dp() const; // pixels to a window point
    SDL_FRect safeArea() const;
    SDL_FPoint drawingSize() const;
    void fitStage(); // and the sizes of texts
    // Every page but those of the original look begins with it: fits the stage, clears and draws.
    void backdrop(const render::UiImage& picture, float dim);
    // In stage units. What stands below it begins at `next`: large letters rise to leave that free.
    void title(std::string_view text, float x, float y, float next = 400);
    // On a phone the stage is as wide as the window, which gives the larger texts their room.
    SDL_FRect onStage(float x, float y, float w, float h) const {
        return {stageLeft_ + x * stageWide_, stageY_ + y * stageScale_, w * stageWide_, h * stageScale_};
    }
    void keepTextsLow(float bodyHeight, float labelHeight); // on a phone: stage units

    // ---------------------------------------------------------------- main_page.cpp, load_page.cpp,
    // data_folder_page.cpp

    MenuResult pageMain();
    MenuResult pageLoad();
    void openSlots(); // reads them and chooses the newest
    MenuResult pageDataFolder();
    bool watchesDownloads() const;
    void dataSources(DataFolderPage& column);
    void dataExtras(DataFolderPage& column);

    // ---------------------------------------------------------------- original_page.cpp

    bool originalLook() const;
    bool openOriginal(MenuPage wanted); // false: the original look has no such page, or is not in use
    void followLook();
    MenuResult pageOriginal();

    // ---------------------------------------------------------------- campaign_page.cpp

    MenuResult pageCampaign();
    void returnToCampaign(int house, int mission, bool won, const game::ScoreInput* score);

    // ---------------------------------------------------------------- missions_page.cpp, briefing_page.cpp

    MenuResult pageMissions(bool custom);
    MenuResult pageMissionsRodeded();
    void missionTabs();
    int rodededCampaignIndex() const; // or -1
    void openRodededCampaign();
    const MissionInfo* selectedMission() const; // may be null
    void missionDetails(const SDL_FRect& panel, const MissionInfo& mission, std::string_view heading,
                        std::string_view line, Colour lineColour, std::string_view briefing);
    void houseLogo(int house, float x, float y); // pixels; none for a house that cannot be played
    void openBriefing(bool custom, bool community);
    MenuResult pageBriefing();
    MenuResult pageDifficulty();
    void difficultyRow(const SDL_FRect& rect);
    std::pair<const MissionInfo*, int> missionOf(const std::string& mapFile) const;
    GameStart startFor(const MissionInfo& mission, int list, int index) const;
    void refreshPlayAs(const MissionInfo& mission);

    // ---------------------------------------------------------------- community_page.cpp

    MenuResult pageCommunity();
    MenuResult pageCommunityCampaign();
    void loadCommunityProgress();
    void saveCommunityProgress();

    // ---------------------------------------------------------------- skirmish_page.cpp

    MenuResult pageSkirmish();
    void skirmishRows(int mostOpponents, const std::function<SDL_FRect(int)>& row);
    void refreshPreview();

    // ---------------------------------------------------------------- options_page.cpp, graphics_page.cpp

    MenuResult pageOptions();
    SDL_FRect onOptions(float x, float y, float w, float h) const; // page units
    SDL_FRect optionsPanel() const;
    SDL_FRect optionsFrame(const char* words); // title and panel
    bool optionsBack();
    int optionsTabs(int current); // the tab that is current now
    void soundRows(const std::function<SDL_FRect(int)>& row);
    float folderRows(float y); // pixels
    MenuResult pageGraphics();
    float presetCard(const OptionListLayout& layout, float top, int active);

    // -------------------------------------------------------------------------------------------------------

    SDL_Window* window_;
    SDL_Renderer* renderer_;
    Ui& ui_;
    Settings& settings_;
    Movies* movies_ = nullptr; // not owned
    bool persistent_ = true;
    std::string dataDir_; // empty: none
    Catalog catalog_;
    std::string notice_; // shown over the page until it is dismissed; empty: none
    std::uint64_t noticeShownAt_ = 0;

    // The stage of the last backdrop
    float stageX_ = 0, stageY_ = 0, stageScale_ = 1; // pixels
    float stageLeft_ = 0, stageWide_ = 1;            // what onStage uses sideways
    float bodyScale_ = 1;
    float phoneDp_ = 0; // 0: no phone's layout
    render::UiImage titlePicture_, multiplayerPicture_, backPicture_;
    std::array<render::UiImage, 3> housePictures_, houseLogos_;

    // Lists
    std::array<int, 5> selected_{}; // row of each List
    float listScroll_ = 0;
    float skirmishScroll_ = 0, dataScroll_ = 0, dataHeight_ = 0; // on phones, pixels

    // Missions and their briefing
    int houseTab_ = 0;
    bool rodededTab_ = false;
    bool briefingCustom_ = false, briefingCommunity_ = false;
    float briefingScroll_ = 0;
    std::vector<PlayAsOption> playAs_;
    std::string playAsMission_; // that they belong to
    int playAsIndex_ = 0;

    // Community campaigns
    int communityTab_ = 0;             // 0 campaigns, 1 maps and missions
    bool communityFromHouses_ = false; // "Back" leads there again
    int communityCampaign_ = 0;        // of the catalogue
    int communityRow_ = -1;            // -1: the page chooses
    float communityRowScroll_ = 0;
    formats::CommunityProgress communityProgress_;

    // Skirmish
    MapPreview preview_;
    int previewMap_ = -1; // row that the preview was made for
    int skirmishUnits_ = 3;

    // Load
    std::vector<SaveSlot> saveSlots_;
    bool loadFromCampaign_ = false; // and back to it
    int selectedSlot_ = 0;
    float slotScroll_ = 0;

    // Options and graphics
    int optionsTab_ = 0;
    float optionsScroll_ = 0, optionsHeight_ = 0; // stage units
    int shownPreset_ = 1;
    float graphicsScroll_ = 0, graphicsHeight_ = 0;
    PictureOption shownOption_ = PictureOption::None; // for pictures of the page: as if it were pointed at

    MoviesPage moviesPage_;
    std::unique_ptr<NetPages> net_; // menu/net/: the pages for network games
    std::unique_ptr<Imports> imports_;
    std::unique_ptr<DownloadPages> downloads_; // menu/downloads/: art packs and newer releases
    std::unique_ptr<WelcomePage> welcome_;
    std::unique_ptr<OriginalMenus> original_;
    std::unique_ptr<CampaignScreens> campaign_;
    friend class NetPages;
    friend class LobbyPages;
    friend class GameChoice;
    friend class DownloadPages;
    friend class Imports;
    friend class WelcomePage;
};

} // namespace vyr::platform
