// The menu's pages for network games: hosting and joining, the lobby, replays, and how a game ended. They
// own the connection until the game starts.
#pragma once

#include "game/saves/mp_start.h"
#include "net/lan_discovery.h"
#include "net/region_directory.h"
#include "platform/menu/colour_picker.h"
#include "platform/menu/menu.h"
#include "platform/multiplayer/game_folders.h"
#include "platform/multiplayer/game_lists.h"
#include "platform/multiplayer/net_connect.h"
#include "platform/session/session.h"
#include "platform/ui/text_fields.h"

#include <array>
#include <memory>
#include <optional>
#include <string>
#include <vector>

namespace vyr::platform {

inline constexpr const char* kMultiplayerModes[]{"Versus", "Co-op skirmish", "Co-op mission"};
std::string coopModeLabel(const net::LobbySettings& settings, int mode); // 0 to 2

class NetPages {
public:
    explicit NetPages(Menu& menu)
        : menu_(menu), ui_(menu.ui_), settings_(menu.settings_), fields_(menu.window_) {}

    // --- net_pages.cpp -------------------------------------------------------------------------------------
    void poll(MenuResult& result); // once a frame, whatever page shows
    void pollDuringMovie();
    std::unique_ptr<NetConnect> take(); // when the game has started
    void dataChanged();                 // other maps, missions, or another language
    void showReplays();
    void showGames(bool online); // for the original look, to which the page then leads back
    void showResult(const game::MpStart& start, bool won, const game::ScoreInput* score);
    bool openPreview(const std::string& name); // previews.cpp: a page with something on it

    // --- lan_page.cpp, lobby_page.cpp, result_page.cpp -----------------------------------------------------
    MenuResult lanPage();
    MenuResult lobbyPage();
    MenuResult resultPage();

private:
    enum class Tab { Internet, Host, Join, Replays };
    enum class Picker { None, Maps, Missions };
    enum Field { Name, Port, Address, Chat, Code, JoinPassword, HostPassword };
    struct Entry { // of a list with headings
        std::string label, detail, group;
    };
    struct Choice { // of a list; -1: not made yet
        int map = -1, mission = -1;
    };

    // net_pages.cpp
    SDL_FRect at(float x, float y, float w, float h) const { return menu_.onStage(x, y, w, h); }
    void drop(); // the connection
    const std::vector<MpMap>& maps();
    const std::vector<MpMission>& missions();
    bool groupedList(const SDL_FRect& rect, const std::vector<Entry>& entries, int& selected, float& scroll);
    std::vector<Entry> entries(bool missions);
    void preview(const std::string& name, const SDL_FRect& frame);
    void mapInto(net::LobbySettings& settings, int index);
    bool missionInto(net::LobbySettings& settings, int index); // false: it cannot be played together
    std::string choiceSummary(bool mission, int index);
    std::string playerName();

    // lan_page.cpp
    void hostTab();
    void joinTab();
    void replaysTab(MenuResult& result);
    int& chosen(bool mission); // in the list of maps or missions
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
    std::string lobbyRoomLine(const net::LobbyState& state) const;
    void copyLinkButton(const SDL_FRect& rect);

    // lobby_page.cpp
    struct LobbyView { // of one frame
        net::LobbyState state;
        int me = -1;
        std::vector<int> seats;
        bool hosts = false;
        float scale = 1;
    };
    bool phasePage(const LobbyView& view); // true: another page took the frame
    void seatTable(const LobbyView& view);
    void seatRow(const LobbyView& view, int row);
    bool cell(const LobbyView& view, float x, float y, float w, const std::string& text, bool clickable,
              Colour colour);
    bool houseCell(const LobbyView& view, int index, float y, net::LobbyPlayer& row);
    void nextPosition(const LobbyView& view, int index, net::LobbyPlayer& row) const;
    void store(int index, const net::LobbyPlayer& row);
    void progressBar(const SDL_FRect& rect, float fraction);
    void filesCell(const LobbyView& view, int index, float y);
    void filesPanel(const LobbyView& view);
    void chat(const LobbyView& view);
    void bottomBar(const LobbyView& view);
    std::string blockerText(const net::LobbyState& state) const;
    void startGame(const net::LobbyState& state);
    void leaveLobby();

    // lobby_rules.cpp
    void rulesPanel(const LobbyView& view);
    float savedGameRow(float y);
    float coopRows(const LobbyView& view, net::LobbySettings& settings, float y, bool editable,
                   bool& changed);

    // lobby_phases.cpp
    void briefingPage(const net::LobbyState& state, bool shared);
    void moviePage(const net::LobbyState& state);
    void colourPage();
    void pickerPage();
    std::string missionMovie(const std::string& mission, int& house) const;
    void markOwnRow(bool net::LobbyPlayer::* mark);

    // previews.cpp
    bool previewResult();
    bool previewLobby(const std::string& name);
    bool previewRoom();
    void awaitRegions();

    Menu& menu_;
    Ui& ui_;
    Settings& settings_;
    TextFields fields_;

    std::unique_ptr<NetConnect> connect_;
    std::unique_ptr<NetConnect> previewPeer_; // who shares a preview's lobby
    std::unique_ptr<net::LanScanner> scanner_;
    Tab tab_ = Tab::Internet;
    bool fromOriginal_ = false;
    bool picksForRoom_ = false; // the Host tab chooses the map of an online room
    Choice choice_;
    float listScroll_ = 0;
    std::string portText_;
    int lanRow_ = 0;
    float lanScroll_ = 0;

    std::unique_ptr<net::RegionDirectory> directory_;
    std::string regionList_; // the setting that it was made from
    int roomFilter_ = 0;     // 0: all regions
    int roomRow_ = 0;
    float roomScroll_ = 0;
    std::string hostPassword_, joinPassword_; // never stored

    std::vector<MpMap> maps_;
    std::vector<MpMission> missions_;
    bool listed_ = false;
    std::string previewed_;

    std::optional<std::vector<ReplayEntry>> replays_;
    int replayRow_ = 0;
    float replayScroll_ = 0;
    std::string deleteAsked_; // the replay that a second press deletes

    std::string chatLine_;
    float rulesScroll_ = 0, rulesHeight_ = 0;
    std::vector<MpSaveEntry> saves_;
    std::uint64_t savesReadAt_ = 0;
    Picker picker_ = Picker::None;
    int pickerRow_ = 0;
    float pickerScroll_ = 0;
    bool readsBriefing_ = false;
    float briefingScroll_ = 0;
    bool choosesColour_ = false;
    ColourPicker colours_;
    bool movieTried_ = false, moviePlays_ = false;

    struct Ended {
        game::MpStart start;
        bool won = false, scored = false;
        game::ScoreInput score;
    };
    std::optional<Ended> ended_;
};

} // namespace vyr::platform
