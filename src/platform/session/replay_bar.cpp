// Watching a recorded game: the keys and buttons that run it, and the bar that tells where it is.
#include "platform/session/session.h"
#include "render/drawn_items.h"
#include "render/hud/phone_hud.h"
#include "render/text/translate.h"

#include <SDL3/SDL_keyboard.h>

#include <algorithm>
#include <cmath>
#include <format>
#include <utility>

namespace vyr::platform {

using render::rgba;
using render::tr;
using render::trf;

namespace {

// replayView_.speed is an index into this table, not a factor, and the faster and slower keys move
// it by one entry.
constexpr double kSpeeds[]{0, 0.25, 0.5, 1, 2, 4, 8}; // 0: paused
constexpr int kFastest = static_cast<int>(std::size(kSpeeds)) - 1;

std::string clockTime(std::uint32_t ticks, int ticksPerSecond) {
    // A rate of 0 counts as 1 to avoid dividing by zero. At 16 ticks a second, 2000 ticks are 125
    // seconds and read 2:05; minutes run on past 60.
    const std::uint32_t seconds = ticks / static_cast<std::uint32_t>(std::max(ticksPerSecond, 1));
    return std::format("{}:{:02}", seconds / 60, seconds % 60);
}

} // namespace

double Session::replaySpeedFactor() const {
    return kSpeeds[std::clamp(replayView_.speed, 0, kFastest)];
}

bool Session::handleReplayEvent(const SDL_Event& event) {
    // A button acts as its key. A click beside the buttons yields SDLK_UNKNOWN, which replayKey
    // refuses, so the event is left to others.
    if (event.type == SDL_EVENT_MOUSE_BUTTON_DOWN && event.button.button == SDL_BUTTON_LEFT)
        return replayKey(replayButtonAt(event.button.x, event.button.y));
    // A key held down counts once, or Space would flicker between pause and play.
    if (event.type != SDL_EVENT_KEY_DOWN || event.key.repeat) return false;
    // Plus or minus may be on a digit's key, as the French minus is: the event then names the digit.
    return replayKey(event.key.key) ||
           replayKey(SDL_GetKeyFromScancode(event.key.scancode, event.key.mod, false));
}

SDL_Keycode Session::replayButtonAt(float x, float y) const {
    const SDL_FPoint at{x, y};
    // These are the places from the last drawReplayBar, so a click is matched with what was on the
    // screen.
    for (const ReplayView::Button& button : replayView_.buttons)
        if (SDL_PointInRectFloat(&at, &button.rect)) return button.key;
    return SDLK_UNKNOWN;
}

bool Session::replayKey(SDL_Keycode key) {
    int& speed = replayView_.speed;
    switch (key) {
    case SDLK_ESCAPE: leave = Leave::ToMenu; break;
    case SDLK_SPACE:
    case SDLK_PAUSE:
        // Pausing stores the index and sets it to 0 in one step; the next press puts it back, so a
        // game at index 5 goes on at 5.
        if (speed != 0)
            replayView_.speedBeforePause = std::exchange(speed, 0);
        else
            speed = replayView_.speedBeforePause;
        break;
    case SDLK_PLUS:
    case SDLK_EQUALS:
    case SDLK_RIGHTBRACKET:
    // From a pause this leads to index 1, a quarter of the normal speed.
    case SDLK_KP_PLUS: speed = std::min(speed + 1, kFastest); break;
    case SDLK_MINUS:
    case SDLK_LEFTBRACKET:
    // Never goes down to 0, which is left to the pause key. While paused it therefore sets the
    // game going at index 1.
    case SDLK_KP_MINUS: speed = std::max(speed - 1, 1); break;
    case SDLK_F9: cycleViewSide(); break;
    case SDLK_R:
        replayView_.wholeMap = !replayView_.wholeMap;
        // With config_.reveal set the shroud stays off in both positions.
        map_->shroudOn = !replayView_.wholeMap && !config_.reveal;
        break;
    default: return false;
    }
    return true;
}

void Session::drawReplayBar(Ui& ui) {
    const game::MpStart& start = config_.replay->start;
    const std::uint32_t now = world->ticks, end = replayPlayer_->endTick;
    std::string viewed = "?";
    // Runs backwards without stopping, so among players who share the side the first one's name
    // remains. With no match it stays a question mark.
    for (int i = start.humanCount() - 1; i >= 0; --i)
        if (start.sideOf(i) == side) viewed = start.players[static_cast<std::size_t>(i)].name;

    const int rate = ruleTicksPerSecond();
    const bool runs = replayView_.speed > 0, ended = now >= end;
    const std::string speed = runs ? trf("speed x%g", replaySpeedFactor()) : tr("paused");
    const bool same = replayPlayer_->mismatches == 0; // else the program or the map has changed since
    std::string title = (same ? std::string(tr("REPLAY")) + "  " + config_.replay->title
                              : tr("This is no longer the recorded game")) +
                        "   " + clockTime(now, rate) + " / " + clockTime(end, rate) + "   " + speed + "   " +
                        trf("View: %s", viewed.c_str());
    if (replayView_.wholeMap) title += std::string("   ") + tr("whole map");

    const bool fingers = touchInput || phoneLayout || settings_.touchLayout == 2;
    std::string note;
    Colour noteColour = rgba(176, 156, 124);
    if (ended) {
        // Equal needs both: no mismatch on the way and a matching final state. That last
        // comparison is the one added to checks in the text.
        const bool equal = same && replayPlayer_->endMatches(*world);
        note = equal ? trf("Replay finished: it reproduces the recorded game (%d checks, final hash matches)",
                           static_cast<int>(replayPlayer_->checks) + 1)
                     : trf("Replay finished: it differs from the recorded game (first at tick %u)",
                           replayPlayer_->firstMismatch);
        noteColour = equal ? rgba(140, 220, 120) : rgba(240, 110, 90);
    } else if (!fingers) {
        note = tr("Space pause   - / + speed   F9 whose view   R reveal the map   Esc back to the menu");
    }
    std::vector<std::pair<const char*, SDL_Keycode>> keys;
    // Speed and pause buttons go once the recording has ended; changing the view stays possible.
    if (fingers && !ended)
        keys = {{"-", SDLK_MINUS}, {tr(runs ? "Pause" : "Resume"), SDLK_SPACE}, {"+", SDLK_PLUS}};
    if (fingers) keys.insert(keys.end(), {{tr("Other view"), SDLK_F9}, {tr("Whole map"), SDLK_R}});

    constexpr Colour kAmber = rgba(240, 180, 84);
    // Switched on for this bar only and put back in the last line, so a return in between would
    // leave it on for whatever is drawn next.
    const bool modern = std::exchange(ui.modernText, true);
    const auto w = static_cast<float>(outputWidth);
    const float b = pageScale(), pad = 8 * b, row = 6 * b + ui.textHeight(b),
                s = fingers ? std::max(b, pageTextScale()) : b, finger = std::round(44 * density);
    const auto keyWidth = [&](const char* label) {
        // Short labels still get a button 1.3 fingers wide: at density 2 a finger is 88 pixels and
        // the least width 114.4.
        return std::max(ui.textWidth(label, s) + 3 * pad, 1.3f * finger);
    };
    // Starts at minus one gap because the loop adds a gap after each button: three of 100 with
    // gaps of 8 make -8 + 3 * 108 = 316.
    float keysWidth = -pad;
    for (const auto& [label, key] : keys) keysWidth += keyWidth(label) + pad;
    // As wide as the widest of title, note and button row, but never wider than the window less
    // its margins; text that does not fit is shortened below.
    const float width =
        std::min(std::max({ui.textWidth(title, b), ui.textWidth(note, b), keysWidth}) + 2 * pad, w - 24 * b);
    const float top = std::max(0.07f * static_cast<float>(outputHeight),
                               phoneLayout ? phoneHud_->bar.h + pad : 0); // below the phone's bar
    const float lines = note.empty() ? 1 : 2;
    const SDL_FRect bar{std::round((w - width) / 2), std::round(top), width,
                        lines * row + (keys.empty() ? 0 : finger + pad) + 2 * pad};
    ui.panel(bar, rgba(30, 20, 13, 214));
    ui.outline(bar, kAmber);
    const float inner = width - 2 * pad, middle = bar.x + width / 2;
    ui.text(ui.ellipsize(title, inner, b), middle, bar.y + pad,
            same ? rgba(255, 214, 140) : rgba(240, 110, 90), b, Align::Centre);
    ui.text(ui.ellipsize(note, inner, b), middle, bar.y + pad + row, noteColour, b, Align::Centre);
    // An empty recording has end 0, so the divisor is at least 1. The bar is capped at full length
    // further on, for a game that runs past its end.
    const float played = static_cast<float>(now) / static_cast<float>(std::max(end, 1u));
    ui.fill({bar.x + pad, bar.y + bar.h - 4 * b, inner * std::min(played, 1.0f), 2 * b}, kAmber);

    // Rebuilt with each drawing, because labels, number and places of the buttons change with the
    // state. What is pushed here is what replayButtonAt searches.
    replayView_.buttons.clear();
    float x = std::round(middle - keysWidth / 2);
    for (const auto& [label, key] : keys) {
        // The width has to come from the same keyWidth as the sum above, or the row would no
        // longer be centred.
        const SDL_FRect place{x, bar.y + pad + lines * row, keyWidth(label), finger};
        const bool lit = key == SDLK_R && replayView_.wholeMap;
        ui.fill(place, rgba(24, 16, 10, 150));
        ui.outline(place, lit ? kAmber : rgba(150, 102, 52, 180), std::max(density, 1.0f));
        ui.text(label, x + place.w / 2, place.y + (finger - ui.textHeight(s)) / 2, rgba(238, 224, 196), s,
                Align::Centre);
        render::recordDrawn("replay", label, place);
        replayView_.buttons.push_back({place, key});
        x += place.w + pad;
    }
    ui.modernText = modern;
}

} // namespace vyr::platform
