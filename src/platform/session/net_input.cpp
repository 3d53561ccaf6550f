// What the player does for the others: chat, votes, pings on the map.
#include "net/clock.h"
#include "platform/session/net_play.h"
#include "platform/session/session.h"
#include "platform/ui/text_fields.h"

#include <SDL3/SDL_keyboard.h>

#include <algorithm>

namespace vyr::platform {

static constexpr std::size_t kLongestLine = 100; // bytes
// With one of these held, Enter opens no chat and Space does not pause. Shift is not among them
// and changes nothing.
static constexpr SDL_Keymod kCommandKeys = SDL_KMOD_CTRL | SDL_KMOD_ALT | SDL_KMOD_GUI;

void NetPlay::closeChat() {
    // Does nothing when the chat is already closed, so text input that something else has started
    // is not stopped. An unsent line is lost.
    if (!chatOpen_) return;
    chatOpen_ = false;
    chatText_.clear();
    SDL_StopTextInput(SDL_GetRenderWindow(game_.renderer_));
}

bool NetPlay::chatEvent(const SDL_Event& event) {
    const bool down = event.type == SDL_EVENT_KEY_DOWN;
    const bool enter = down && (event.key.key == SDLK_RETURN || event.key.key == SDLK_KP_ENTER);
    if (!chatOpen_) {
        // The key that closed the chat may still be held. Its repeats are swallowed here, or a
        // long press on Escape would go on to act on the game. The next other press forgets the
        // key.
        if (down && event.key.repeat && event.key.key == closedChat_) return true;
        closedChat_ = down ? 0 : closedChat_;
        // At the end of the game Enter leads back to the menu.
        if (!enter || event.key.repeat || (event.key.mod & kCommandKeys) || game_.paused ||
            game_.endState() != Session::End::Running || session_.state != net::NetSession::Running)
            return false;
        chatOpen_ = true;
        SDL_StartTextInput(SDL_GetRenderWindow(game_.renderer_));
        return true;
    }
    if (event.type == SDL_EVENT_TEXT_INPUT) {
        // The length is tested before the text is added, and each piece goes in whole, so no
        // character is cut in half; a line can therefore end slightly above the limit.
        if (chatText_.size() < kLongestLine) chatText_ += event.text.text;
        return true;
    }
    // Enter on an empty line only closes the chat. The sender's own line is shown from here, with
    // the same name the session knows.
    if (enter && !chatText_.empty()) {
        session_.sendChat(chatText_);
        notify(session_.playerName(session_.localPlayer) + ": " + chatText_, 12);
    }
    if (enter || (down && event.key.key == SDLK_ESCAPE)) {
        closeChat();
        closedChat_ = event.key.key;
    } else if (down && event.key.key == SDLK_BACKSPACE) {
        eraseLastCharacter(chatText_);
    }
    return down || event.type == SDL_EVENT_KEY_UP; // no game key acts while typing
}

bool NetPlay::overlayEvent(const SDL_Event& event) {
    const bool down = event.type == SDL_EVENT_KEY_DOWN;
    if (event.type == SDL_EVENT_KEY_UP && event.key.key == SDLK_TAB) showBoard_ = false; // also while typing
    if (chatEvent(event)) return true;
    if ((down || event.type == SDL_EVENT_KEY_UP) && event.key.key == SDLK_TAB) {
        showBoard_ = down;
        return true;
    }
    const bool press = event.type == SDL_EVENT_MOUSE_BUTTON_DOWN;
    if ((!press && event.type != SDL_EVENT_MOUSE_BUTTON_UP) || event.button.button != SDL_BUTTON_LEFT)
        return false;
    // A release belongs to whoever took the press. The mark is read and cleared together, so the
    // game gets the release of each press that was not taken here.
    if (!press) return std::exchange(tookPress_, false);
    // Must come before click, which compares the time of this event with the moment from which the
    // buttons count.
    game_.input.came(event);
    return tookPress_ = click(event.button);
}

bool NetPlay::gameEvent(const SDL_Event& event) {
    const bool down = event.type == SDL_EVENT_KEY_DOWN;
    const bool pauseKey = down && (event.key.key == SDLK_SPACE || event.key.key == SDLK_PAUSE);
    if (pauseKey && !event.key.repeat && !(event.key.mod & kCommandKeys)) {
        togglePause();
        return true;
    }
    // In a hard pause, presses of mouse and keys end here. Escape and the release of keys still
    // pass on to the game.
    if (!pausedHard()) return false;
    // A release still ends what was held, but nothing new begins.
    if (event.type == SDL_EVENT_MOUSE_BUTTON_UP) game_.dropHeldInput();
    return event.type == SDL_EVENT_MOUSE_BUTTON_DOWN || event.type == SDL_EVENT_MOUSE_BUTTON_UP ||
           (down && event.key.key != SDLK_ESCAPE);
}

void NetPlay::press(const Button& button) {
    switch (button.action) {
    case Button::Drop: session_.drop(button.player); break;
    case Button::Resume: session_.requestResume(); break;
    case Button::Accept: session_.votePause(true); break;
    case Button::Decline: session_.votePause(false); break;
    }
}

bool NetPlay::onButton(float x, float y) const {
    const SDL_FPoint at{x, y};
    return std::ranges::any_of(buttons_,
                               [&](const Button& button) { return SDL_PointInRectFloat(&at, &button.rect); });
}

bool NetPlay::click(const SDL_MouseButtonEvent& event) {
    const SDL_FPoint at{event.x, event.y};
    const auto hit = std::ranges::find_if(
        buttons_, [&](const Button& button) { return SDL_PointInRectFloat(&at, &button.rect); });
    // The panel comes by itself: a press that is already on its way means what lies below.
    if (hit != buttons_.end() && game_.input.eventNs >= buttonsFrom_) {
        press(*hit);
        return true;
    }
    // A ping needs Alt or AltGr with nothing selected, so the same click stays free for orders.
    // Buildings are looked through as well, since the first test covers units only.
    bool anySelected = game_.anyUnitSelected();
    for (const game::Building& building : liveBuildings(game_.ownSide()))
        anySelected |= building.selected != 0;
    if (game_.paused || game_.classicOn() || !(SDL_GetModState() & (SDL_KMOD_ALT | SDL_KMOD_MODE)) ||
        anySelected || !game_.onBattlefield(event.x, event.y))
        return false;
    Ping ping{.x = 0, .y = 0, .player = session_.localPlayer, .at = net::clockMs()};
    game_.screenToWorld(event.x, event.y, ping.x, ping.y, false);
    // The others get whole units, cut off after the point, while the ping kept here for the
    // player's own view holds the exact place.
    session_.sendPing(static_cast<int>(ping.x), static_cast<int>(ping.y));
    pings_.push_back(ping);
    return true;
}

} // namespace vyr::platform
