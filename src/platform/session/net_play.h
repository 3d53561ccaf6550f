// The other players of a running network game: ticks in step with them, what they do and say, pauses, and
// the menu of a game that goes on while it is open.
#pragma once

#include "net/session.h"
#include "platform/multiplayer/game_folders.h"
#include "platform/ui/ui.h"

#include <SDL3/SDL_events.h>

#include <cstdint>
#include <memory>
#include <string>
#include <utility>
#include <vector>

namespace vyr::platform {

struct NetGame;
class Session;

class NetPlay {
public:
    NetPlay(Session& game, std::shared_ptr<NetGame> net);
    ~NetPlay(); // writes the replay

    // --- net_play.cpp --------------------------------------------------------------------------------------
    void update(double seconds); // once a frame, also under the menu
    bool pausedHard() const;     // no orders until the game goes on
    void togglePause();
    ResumedWorld resumed;

    // --- net_input.cpp -------------------------------------------------------------------------------------
    // Both return true when the event was theirs. The overlay's comes before everything else, also before the
    // toolkit's, and so works under the open menu and after the end of the own game. Chat, the list of
    // players, the panel's buttons, pings.
    bool overlayEvent(const SDL_Event& event);
    bool gameEvent(const SDL_Event& event); // the pause key, and no orders during a pause
    bool typing() const { return chatOpen_; }
    bool onButton(float x, float y) const; // of the panel

    // --- net_overlay.cpp -----------------------------------------------------------------------------------
    void draw(Ui& ui);
    void drawMarkers(Ui& ui); // in the battlefield
    void drawMenu(Ui& ui);
    // Instead of the prompt at the end, while a partner still watches the film. False: no longer.
    bool drawEndWaiting(Ui& ui);

private:
    struct Notice {
        std::string text;
        std::uint64_t until;
    };
    struct Ping {
        float x, y; // world pixels
        int player;
        std::uint64_t at;
    };
    struct Marker { // on a unit that an ally just ordered
        int side, unit, player;
        std::uint64_t until;
    };
    struct Button {
        enum Action { Drop, Resume, Accept, Decline };
        SDL_FRect rect;
        Action action;
        int player;
        bool does(const Button& other) const { return action == other.action && player == other.player; }
    };
    struct Panel {
        std::string title, body;
        std::vector<std::pair<std::string, Button>> buttons;
    };
    enum class EndPhase { Playing, Film, Waiting, Done };

    // net_play.cpp
    void step(double seconds);
    void takeEvents();
    void takeEvent(const net::NetEvent& event);
    void notify(std::string text, int seconds);
    std::string leaverText(const net::NetEvent& event) const;
    void stopped(const net::NetEvent& event);
    void save(int asker);
    void saveFailed(const std::string& why);
    void tellWhoLacksSave();
    void testHooks();
    void markOrders();
    void updateEndFilm();
    void writeReplay();

    // net_input.cpp
    bool chatEvent(const SDL_Event& event);
    bool click(const SDL_MouseButtonEvent& event);
    void press(const Button& button);
    void closeChat();

    // net_overlay.cpp
    Panel panel(std::uint64_t now) const;
    void drawPanel(Ui& ui, const Panel& panel);
    void drawNotices(Ui& ui);
    void drawBoard(Ui& ui);
    void drawName(Ui& ui, int player, float x, float y, float alpha);

    Session& game_;
    std::shared_ptr<NetGame> net_;
    net::NetSession& session_;
    std::vector<Notice> notices_;
    std::vector<Ping> pings_;
    std::vector<Marker> markers_;
    std::vector<Button> buttons_;   // drawn in the last frame
    std::uint64_t buttonsFrom_ = 0; // nobody has seen them before, in nanoseconds
    std::string stopText_;          // why the game stands still for good
    EndPhase endPhase_ = EndPhase::Playing;
    std::uint64_t endPhaseSince_ = 0;
    std::uint64_t surrenderAskedAt_ = 0; // 0: not
    std::uint64_t savedMs_ = 0; // until the others had time to say that they have the save; 0: they had
    bool showBoard_ = false;
    bool tookPress_ = false; // of the left button; its release is the overlay's too
    bool chatOpen_ = false;
    SDL_Keycode closedChat_ = 0; // the key that did, as long as it repeats
    std::string chatText_;
};

} // namespace vyr::platform
