// The main menu: one page at a time; each frame hands back what the player chose.
#pragma once

#include "game/saves/save_file.h"
#include "platform/app/settings.h"
#include "platform/data/game_start.h"
#include "platform/menu/movies_page.h"
#include "platform/ui/ui.h"

#include <memory>
#include <string>
#include <vector>

namespace vyr::game {
struct ScoreInput;
} // namespace vyr::game

namespace vyr::platform {

class GraphicsPreviews;
class Movies;
class NetConnect;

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

struct MenuSound {
    std::string name;
    bool speech = false;
};

class Menu {
public:
    Menu(SDL_Window* window, SDL_Renderer* renderer, Ui& ui, Settings& settings);
    ~Menu();

    void forcePhoneUi(float /*scale*/, const std::array<float, 4>& /*insets*/) {}
    void setPersistent(bool) {} // may read and write the user's files
    void setMovies(Movies* all) { movies_ = all; }
    void setData(const std::string& dataDir);

    MenuResult frame();
    void open(MenuPage page);
    bool openByName(const std::string& name); // false: no such page
    void showNotice(const std::string& text);
    void returnFromGame(const GameStart&, bool /*won*/, const game::ScoreInput*) { open(MenuPage::Main); }

    bool campaignOnGlobe() const { return false; }
    bool saveCampaignMap(int /*slot*/, std::string& /*error*/) { return false; }
    void openCampaignSave(const game::SaveMeta&) {}

    std::unique_ptr<NetConnect> takeNet();
    void pollNetDuringMovie() {}

    std::string musicTrack() const { return {}; } // empty: none
    int cursorId() const { return 0; }
    std::vector<MenuSound> takeSounds() { return {}; }
    void setSpeechBusy(bool) {}

    MenuPage page = MenuPage::Main;
    std::string pageMessage;
    bool dirty = false; // a page changed settings
    std::vector<std::string> lookedIn;
    std::string gameDataRoot;
    GraphicsPreviews* previews = nullptr; // not owned

private:
    SDL_Renderer* renderer_;
    Ui& ui_;
    Settings& settings_;
    std::string dataDir_;
    std::string notice_;
    Movies* movies_ = nullptr; // not owned
    MoviesPage moviesPage_;
    bool skirmishOffered_ = false;
};

} // namespace vyr::platform
