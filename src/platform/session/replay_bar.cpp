// Watching a recorded game: the keys that run it, and the bar that tells where it is.
#include "platform/session/session.h"
#include "render/text/translate.h"

#include <algorithm>
#include <cmath>
#include <format>
#include <utility>

namespace vyr::platform {

using render::rgba;
using render::tr;
using render::trf;

namespace {

constexpr double kSpeeds[]{0, 0.25, 0.5, 1, 2, 4, 8}; // 0: paused
constexpr int kFastest = static_cast<int>(std::size(kSpeeds)) - 1;

std::string clockTime(std::uint32_t ticks, int ticksPerSecond) {
    const std::uint32_t seconds = ticks / static_cast<std::uint32_t>(std::max(ticksPerSecond, 1));
    return std::format("{}:{:02}", seconds / 60, seconds % 60);
}

} // namespace

double Session::replaySpeedFactor() const {
    return kSpeeds[std::clamp(replayView_.speed, 0, kFastest)];
}

bool Session::handleReplayEvent(const SDL_Event& event) {
    if (event.type != SDL_EVENT_KEY_DOWN || event.key.repeat) return false;
    int& speed = replayView_.speed;
    switch (event.key.key) {
    case SDLK_ESCAPE: leave = Leave::ToMenu; break;
    case SDLK_SPACE:
    case SDLK_PAUSE:
        if (speed != 0)
            replayView_.speedBeforePause = std::exchange(speed, 0);
        else
            speed = replayView_.speedBeforePause;
        break;
    case SDLK_PLUS:
    case SDLK_EQUALS:
    case SDLK_RIGHTBRACKET:
    case SDLK_KP_PLUS: speed = std::min(speed + 1, kFastest); break;
    case SDLK_MINUS:
    case SDLK_LEFTBRACKET:
    case SDLK_KP_MINUS: speed = std::max(speed - 1, 1); break;
    case SDLK_F9: cycleViewSide(); break;
    case SDLK_R:
        replayView_.wholeMap = !replayView_.wholeMap;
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
    for (int i = start.humanCount() - 1; i >= 0; --i)
        if (start.sideOf(i) == side) viewed = start.players[static_cast<std::size_t>(i)].name;

    const int rate = ruleTicksPerSecond();
    const std::string speed = replayView_.speed > 0 ? trf("speed x%g", replaySpeedFactor()) : tr("paused");
    std::string title = std::string(tr("REPLAY")) + "  " + config_.replay->title + "   " +
                        clockTime(now, rate) + " / " + clockTime(end, rate) + "   " + speed + "   " +
                        trf("View: %s", viewed.c_str());
    if (replayView_.wholeMap) title += std::string("   ") + tr("whole map");

    std::string note =
        tr("Space pause   - / + speed   F9 whose view   R reveal the map   Esc back to the menu");
    Colour noteColour = rgba(176, 156, 124);
    if (now >= end) {
        const bool equal = replayPlayer_->mismatches == 0 && replayPlayer_->endMatches(*world);
        note = equal ? trf("Replay finished: it reproduces the recorded game (%d checks, final hash matches)",
                           static_cast<int>(replayPlayer_->checks) + 1)
                     : trf("Replay finished: it differs from the recorded game (first at tick %u)",
                           replayPlayer_->firstMismatch);
        noteColour = equal ? rgba(140, 220, 120) : rgba(240, 110, 90);
    }

    constexpr Colour kAmber = rgba(240, 180, 84);
    const bool modern = std::exchange(ui.modernText, true);
    const auto w = static_cast<float>(outputWidth);
    const float b = std::max(1.0f, Ui::bodyScaleFor(outputWidth, outputHeight)), pad = 8 * b,
                row = 6 * b + ui.textHeight(b),
                width =
                    std::min(std::max(ui.textWidth(title, b), ui.textWidth(note, b)) + 2 * pad, w - 24 * b);
    const SDL_FRect bar{std::round((w - width) / 2), std::round(0.07f * static_cast<float>(outputHeight)),
                        width, 2 * row + 2 * pad};
    ui.panel(bar, rgba(30, 20, 13, 214));
    ui.outline(bar, kAmber);
    const float inner = width - 2 * pad, middle = bar.x + width / 2;
    ui.text(ui.ellipsize(title, inner, b), middle, bar.y + pad, rgba(255, 214, 140), b, Align::Centre);
    ui.text(ui.ellipsize(note, inner, b), middle, bar.y + pad + row, noteColour, b, Align::Centre);
    const float played = static_cast<float>(now) / static_cast<float>(std::max(end, 1u));
    ui.fill({bar.x + pad, bar.y + bar.h - 4 * b, inner * std::min(played, 1.0f), 2 * b}, kAmber);
    ui.modernText = modern;
}

} // namespace vyr::platform
