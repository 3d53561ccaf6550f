// The lobby of one network game, as its player sees it: seats, rules, chat, and the pages that take their
// place for a while. Lives as long as the player is in that lobby, so nothing of it reaches the next one.
#pragma once

#include "net/lobby_state.h"
#include "platform/menu/colour_picker.h"
#include "platform/menu/net/game_choice.h"
#include "platform/multiplayer/game_folders.h"
#include "platform/multiplayer/net_connect.h"
#include "platform/ui/text_fields.h"
#include "platform/ui/ui.h"

#include <cstdint>
#include <string>
#include <vector>

namespace vyr::platform {

class Menu;
struct Settings;

inline constexpr const char* kMultiplayerModes[]{"Versus", "Co-op skirmish", "Co-op mission"};

class LobbyPages {
public:
    LobbyPages(Menu& menu, TextFields& fields, GameChoice& games, NetConnect& connect);

    void draw();
    bool filmPlays() const { return moviePlays_; } // the lobby's own, for all

    bool left = false; // the player wants to go
    // What the player looks at instead of the seats.
    enum class Aside { None, Briefing, Colour, Maps, Missions } aside = Aside::None;
    ColourPicker colours;
    float rulesScroll = 0;

private:
    struct View { // of one frame
        net::LobbyState state;
        int me = -1;
        std::vector<int> seats;
        bool hosts = false;
        float scale = 1;
    };

    // lobby_page.cpp
    SDL_FRect at(float x, float y, float w, float h) const;
    enum class Page { Seats, Film, SharedBriefing, Briefing, Colour, Choice };
    Page wantedPage(const View& view);
    std::string header(const View& view) const;
    std::string roomLine(const net::LobbyState& state) const;
    void copyLinkButton(const SDL_FRect& rect);
    void offerOwnColour(const View& view);
    void seatTable(const View& view);
    void seatRow(const View& view, int row);
    bool cell(const View& view, float x, float y, float w, const std::string& text, bool clickable,
              Colour colour);
    bool houseCell(const View& view, int index, float y, net::LobbyPlayer& row);
    void colourSwatch(const SDL_FRect& rect, const net::LobbyPlayer& row);
    void chooseColour(const net::LobbyPlayer& row);
    void nextPosition(const View& view, int index, net::LobbyPlayer& row) const;
    void store(int index, const net::LobbyPlayer& row);
    void chat(const View& view);
    void bottomBar(const View& view);
    void startGame(const net::LobbyState& state);

    // lobby_files.cpp
    void progressBar(const SDL_FRect& rect, float fraction, Colour done = theme::kAccent);
    void filesCell(const View& view, int index, float y);
    void filesPanel(const View& view);

    // lobby_rules.cpp
    void rulesPanel(const View& view);
    float savedGameRow(float y);
    std::string gameTitle(const net::LobbySettings& settings);
    std::string missionTitle(const net::LobbySettings& settings);
    void missionPanel(const net::LobbySettings& settings, float rowTop, float scale);
    float coopRows(const View& view, net::LobbySettings& settings, float y, bool editable, bool& changed);

    // lobby_phases.cpp
    void briefingPage(const net::LobbyState& state, bool shared);
    void moviePage(const net::LobbyState& state);
    void colourPage();
    void pickerPage();
    std::string missionMovie(const std::string& mission, int& house) const;
    void markOwnRow(bool net::LobbyPlayer::* mark);

    Menu& menu_;
    Ui& ui_;
    Settings& settings_;
    TextFields& fields_;
    GameChoice& games_;
    NetConnect* const connect_;

    std::string chatLine_;
    bool colourOffered_ = false;    // a joined player's own
    int seatsShown_ = 0;            // rows of the table in the last frame
    int seatsEnd_ = 0;              // the first widget after their buttons
    bool computersOffered_ = false; // the button after those
    Page page_ = Page::Seats;       // of this frame
    bool pageOpened_ = false;       // in this frame
    float rulesHeight_ = 0;         // of all rows, in stage units; 0 until they have been drawn
    std::vector<MpSaveEntry> saves_;
    std::uint64_t savesReadAt_ = 0;
    int pickerRow_ = 0;
    float pickerScroll_ = 0;
    float briefingScroll_ = 0;
    bool movieTried_ = false, moviePlays_ = false;
};

// How a player's colour is shown beside his name: an own one (0xRRGGBB) as it is, a preset one brighter than
// units wear it, and like its name.
Colour swatchColour(std::uint32_t rgb, int preset);

} // namespace vyr::platform
