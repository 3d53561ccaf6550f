// Fingers on a running game: taps, drags and pinches become clicks, moves of the view and a few commands of
// their own, and a row of buttons stands in for the keyboard.
//
// Each frame while a game runs: handleEvent() for every finger event, update(), and draw() after the game's
// frame. reset() whenever something else has the screen. All places are in screen pixels, `s` is pixelRatio.
// touch_controls.cpp knows the gestures, touch_buttons.cpp the buttons and the popup menu.
#pragma once

#include "platform/base/settings.h"
#include "platform/session/session.h"

#include <SDL3/SDL_events.h>
#include <SDL3/SDL_rect.h>
#include <SDL3/SDL_timer.h>

#include <cstdint>
#include <string>
#include <vector>

namespace vyr::platform {

inline constexpr float kSameSpot = 36; // window points that two taps of a finger on one spot lie apart

class TouchControls {
public:
    explicit TouchControls(Settings& userSettings) : settings(userSettings) {}

    // A mouse works the buttons and an open menu too: true when the press was for them.
    bool mousePress(float x, float y, Session& session, Ui& ui);
    void mouseRelease();
    bool handleEvent(const SDL_Event& event, Session& session, Ui& ui, SDL_Window* window);
    void update(Session& session, Ui& ui, std::uint64_t now = SDL_GetTicksNS());
    void draw(Session& session, Ui& ui);
    void reset();

    bool fingersSeen = false;

    struct Btn {
        SDL_FRect rect{}; // drawn
        std::string label;
        int kind = 0;
        SDL_FRect hit{}; // takes presses
    };
    struct PopupItem {
        SDL_FRect rect{};
        std::string label;
        int action = 0;
    };

private:
    enum class Gesture {
        Idle,
        Pending, // one finger down, not yet moved or held
        Pan,
        Pointer, // held: the pointer shows under the finger
        DragBox,
        RadarDrag,
        Scroll,
        Swipe,
        Pinch,
        MultiTap, // three fingers or more
        Button,
        Popup,
        Ignore, // until all fingers are lifted
    };
    struct Finger {
        SDL_FingerID id = 0;
        float x0 = 0, y0 = 0; // where it went down
        float x = 0, y = 0;
        std::uint64_t downMs = 0;
    };

    // touch_controls.cpp
    Finger* find(SDL_FingerID id);
    void fingerDown(const Finger& finger, Session& session, Ui& ui);
    void fingerMoved(const Finger& finger, Session& session, Ui& ui);
    void startDrag(const Finger& finger, Session& session, Ui& ui);
    void scrollBy(const Finger& finger, Session& session, Ui& ui);
    void startPinch();
    void pinch(Session& session);
    void fingerUp(const Finger& finger, bool first, bool cancelled, Session& session, Ui& ui);
    void endGesture(const Finger& finger, bool cancelled, Session& session, Ui& ui);
    void endMultiTap(bool cancelled, Session& session);
    void tap(Session& session, Ui& ui, float x, float y, std::uint64_t nowMs);
    void send(Session& session, Ui& ui, SDL_Event event);
    void motion(Session& session, Ui& ui, float x, float y);
    void button(Session& session, Ui& ui, float x, float y, int which, bool down);
    void click(Session& session, Ui& ui, float x, float y, int which, SDL_Keymod modifiers = SDL_KMOD_NONE);
    void hideMouse(Session& session, Ui& ui);
    void leavePointer(Session& session, Ui& ui);
    void checkHeld(Session& session, Ui& ui);
    void endPointer(const Finger& finger, Session& session, Ui& ui);
    void releasePeek(Session& session);

    // touch_buttons.cpp
    void layoutButtons(Session& session, Ui& ui);
    void layoutPhoneRow(Session& session, float screenHeight);
    void layoutTabletRow(Session& session, float windowSide);
    int buttonAt(float x, float y) const;
    void pressButton(int kind, Session& session);
    void openPopup(Session& session, Ui& ui, float x, float y, int type);
    void runPopup(int action, Session& session, Ui& ui);
    void drawPhoneRow(Session& session);
    void drawTabletRow(Session& session, Ui& ui);
    bool isLit(int kind, const Session& session) const;

    Settings& settings;
    Gesture gesture = Gesture::Idle;
    std::vector<Finger> fingers; // in the order of touching
    SDL_FPoint panLast{};
    float pinchDist = 1, pinchAngle = 0;
    SDL_FPoint pinchMid{};
    float scrollAcc = 0; // not yet turned into steps of the wheel
    std::uint64_t lastTapMs = 0;
    SDL_FPoint lastTapPos{-10000, -10000};
    SDL_FPoint placeTapPos{-10000, -10000};
    bool pointerTaken = false; // a page lay over the game
    bool onOverlay = false;    // the finger came down on a button over the game
    int maxFingers = 0;        // of this gesture, like the next two
    bool moved = false;
    std::uint64_t gestureStartMs = 0;
    std::vector<Btn> buttons;
    bool rowShown = false; // they have been on the screen
    float buttonSize = 48;
    float pixelRatio = 1; // pixels to a window point
    int pressed = -1;
    bool peekHeld = false, peekReleasePending = false;
    bool longFired = false; // the button's other action has run
    std::vector<PopupItem> popup;
    SDL_FPoint popupAnchor{};
    int popupSel = -1;
    std::string notice;
    std::uint64_t noticeUntilMs = 0;
};

} // namespace vyr::platform
