// The menu's pages for network games: hosting and joining, the lobby, replays, and how a game ended. They
// own the connection until the game starts.
#pragma once

#include "game/saves/mp_start.h"
#include "net/lan_discovery.h"
#include "net/region_directory.h"
#include "platform/menu/menu.h"
#include "platform/menu/net/game_choice.h"
#include "platform/menu/net/lobby_pages.h"
#include "platform/multiplayer/game_folders.h"
#include "platform/multiplayer/net_connect.h"
#include "platform/session/session.h"
#include "platform/ui/text_fields.h"

#include <array>
#include <memory>
#include <optional>
#include <string>
#include <vector>

namespace vyr::platform {

class NetPages {
public:
    explicit NetPages(Menu& menu)
        : menu_(menu), ui_(menu.ui_), settings_(menu.settings_), fields_(menu.window_), games_(menu) {}

    // --- net_pages.cpp -------------------------------------------------------------------------------------
    void poll(MenuResult& result); // once a frame, whatever page shows
    void pollDuringMovie();
    std::unique_ptr<NetConnect> take(); // when the game has started
    void dataChanged() { games_.dataChanged(); }
    void showReplays();
    void showGames(bool online); // for the original look, to which the page then leads back
    void showResult(const game::MpStart& start, bool won, const game::ScoreInput* score);
    bool openPreview(const std::string& name); // previews.cpp: a page with something on it

    MenuResult lobbyPage();

    // --- lan_page.cpp, result_page.cpp ---------------------------------------------------------------------
    MenuResult lanPage();
    MenuResult resultPage();

private:
    enum class Tab { Internet, Host, Join, Replays };
    enum Field { Name, Port, Address, Code, JoinPassword, HostPassword };

    // net_pages.cpp
    SDL_FRect at(float x, float y, float w, float h) const { return menu_.onStage(x, y, w, h); }
    void begin(std::unique_ptr<NetConnect> connection); // instead of the one before
    void drop();                                        // leaves it
    bool inLobby() const;
    LobbyPages& lobby();
    std::string playerName();

    // lan_page.cpp
    void hostTab();
    void joinTab();
    void replaysTab(MenuResult& result);
    bool hostSettings(net::LobbySettings& lobby, net::LobbyPlayer& me);
    void openHostedLobby();
    void host();
    void join();
    void leaveLan();

    // internet_page.cpp
    net::RegionDirectory& regions();
    void internetTab();
    bool roomList(const net::RegionDirectory& directory);
    void pasteRoomCode();
    void joinRoom(const std::string& homeRegion);
    bool hostRows(const net::RegionDirectory& directory, int region, bool joining);
    void hostRoom(const std::string& server);
    std::string farRegionHint(int region) const;

    // previews.cpp
    bool previewResult();
    bool previewLobby(const std::string& name);
    bool previewRoom();
    void awaitRegions();

    Menu& menu_;
    Ui& ui_;
    Settings& settings_;
    TextFields fields_;
    GameChoice games_;

    std::unique_ptr<NetConnect> connect_;
    std::unique_ptr<LobbyPages> lobby_;       // once its page is open; refers to the connection
    std::unique_ptr<NetConnect> previewPeer_; // who shares a preview's lobby
    std::unique_ptr<net::LanScanner> scanner_;
    std::string oldAddress_ = settings_.mpLastIp; // from the list, or joined when the program ran before
    Tab tab_ = Tab::Internet;
    bool fromOriginal_ = false;
    bool picksForRoom_ = false; // the Host tab chooses the map of an online room
    float listScroll_ = 0;
    std::string portText_;
    float lanScroll_ = 0;

    std::unique_ptr<net::RegionDirectory> directory_;
    std::string regionList_; // the setting that it was made from
    int roomFilter_ = 0;     // 0: all regions
    float roomScroll_ = 0;
    std::string hostPassword_, joinPassword_; // never stored

    std::optional<std::vector<ReplayEntry>> replays_;
    int replayRow_ = 0;
    float replayScroll_ = 0;
    std::string deleteAsked_; // the replay that a second press deletes

    struct Ended {
        game::MpStart start;
        bool won = false, scored = false;
        game::ScoreInput score;
    };
    std::optional<Ended> ended_;
};

} // namespace vyr::platform
