// A paused game shows one page at a time: options, slots, the briefing or the main page. After the game a
// prompt leads back to the menu.
#include "platform/cheats/cheat_menu.h"
#include "platform/session/net_play.h"
#include "platform/session/session.h"
#include "platform/ui/modern_text.h"
#include "platform/ui/option_clips.h"
#include "render/text/translate.h"

#include <SDL3/SDL_timer.h>

#include <algorithm>
#include <array>
#include <cmath>

namespace vyr::platform {

using render::rgba;
using render::tr;

namespace {

constexpr Colour kOverlay = rgba(0, 0, 0, 150), kPanel = rgba(30, 20, 13, 214), kTitle = rgba(255, 214, 140),
                 kHint = rgba(176, 156, 124);
constexpr std::uint64_t kPromptDelay = 1500; // ms

} // namespace

// With no page chosen, drawPauseMenu falls through to the main page, or to the network game's
// menu.
void Session::closePausePages() {
    pause_.options = pause_.adjust = pause_.briefing = false;
    pause_.slots = SlotPage::None;
}

void Session::setPaused(bool on) {
    // Only the step from running to paused starts afresh; a second call with true leaves the open
    // page alone.
    if (on && !paused) {
        pause_.fresh = true;
        pausedView_ = viewCentre();
        closePausePages();
    }
    paused = on;
    if (!on) OptionClips::release();
    // From here on the steps run in both directions, when pausing and when going on.
    dropHeldInput();
    // The kept position is handed on once and forgotten, so a later change cannot use it again.
    if (const auto at = std::exchange(pointerOverMenu_, std::nullopt)) pointAt(*at);
    // Moved to now, so that a difference taken from it does not reach back before the change.
    lastFrameNs_ = SDL_GetTicksNS();
}

// A panel in the middle of the output.
SDL_FRect Session::pausePanel(Ui& ui, float width, float height) const {
    // Only the position is rounded to whole pixels; the size stays as asked. Callers place their
    // contents relative to the returned rectangle.
    const SDL_FRect rect{std::round((static_cast<float>(outputWidth) - width) / 2),
                         std::round((static_cast<float>(outputHeight) - height) / 2), width, height};
    ui.panel(rect, kPanel);
    return rect;
}

// The order of the checks decides which page wins: cheats, the classic pages, adjusting, options,
// slots, the briefing, and last the main page. A network game replaces only that last one and
// shares the others.
void Session::drawPauseMenu(Ui& ui) {
    const ModernText modern(ui, cheatsOpen_ || !classicPages());
    if (cheatsOpen_) return drawCheats(ui);
    if (classicPages()) return drawClassicPause(ui);
    // Used up by the first page drawn after pausing or after openLiveAdjust. Cheats and classic
    // pages return earlier and leave the flag set.
    if (std::exchange(pause_.fresh, false)) {
        ui.focus = 0;
        ui.focusHold = 2;
    }
    // The pages below read this scale to measure their texts, so it has to be set before they are
    // called.
    ui.labelScale = pageTextScale();
    ui.bodyScale = ui.labelScale;
    ui.minRowHeight = phoneLayout ? std::round(40 * density) : 0; // a finger's
    // Comes before the dark overlay, which would falsify the picture that is being tuned.
    if (pause_.options && pause_.adjust) return drawLiveAdjust(ui);
    ui.fill({0, 0, static_cast<float>(outputWidth), static_cast<float>(outputHeight)}, kOverlay);
    if (pause_.options)
        drawPauseOptions(ui);
    else if (pause_.slots != SlotPage::None)
        drawPauseSlots(ui);
    else if (pause_.briefing)
        drawPauseBriefing(ui);
    else if (netPlay_)
        netPlay_->drawMenu(ui);
    else
        drawPauseMain(ui);
}

void Session::drawPauseMain(Ui& ui) {
    // Taken before any row is drawn, so the back key goes on with the game whatever has the focus.
    if (std::exchange(ui.back, false)) return resume();
    // Restart, ToMenu and Quit must stay next to each other, as the range check in the loop below
    // picks them out by their order.
    enum Row { Resume, Options, Brief, Save, Load, Restart, ToMenu, Quit, Cheats };
    struct Entry {
        Row row;
        const char* label;
        bool enabled = true;
    };
    std::vector<Entry> rows{{Resume, "Resume"}, {Options, "Options"}};
    if (hasBriefing()) rows.push_back({Brief, "Mission briefing"});
    // Shown but disabled once the game has ended, during a replay, or without a folder for saves.
    rows.push_back({Save, "Save game", endState() == End::Running && !replayPlayer_ && !savesDir().empty()});
    for (const Entry& entry : {Entry{Load, "Load game"}, Entry{Restart, "Restart mission"},
                               Entry{ToMenu, "Quit to main menu"}, Entry{Quit, "Quit game"}})
        rows.push_back(entry);
    if (ruleCheats()) rows.push_back({Cheats, "Cheats", endState() == End::Running});

    const auto w = static_cast<float>(outputWidth), h = static_cast<float>(outputHeight);
    const float b = pageScale(), s = ui.labelScale, gap = 10 * b;
    const auto count = static_cast<float>(rows.size());
    // Two columns when one would press the rows below 32 units and the output is wide enough. At b
    // = 1, a height of 480 and nine rows, (480 - 150 - 80) / 9 is about 28, so they are split.
    const bool columns = 32 * b > (h - 150 * b - (count - 1) * gap) / count && w >= 560 * b;
    // Resume has a line to itself and the others go in pairs: nine rows make 4 + 1 = 5 lines, and
    // so do eight, with the last line half empty.
    const float lines = columns ? std::floor(count / 2) + 1 : count;
    const float width = columns ? std::min(w - 20, 620 * b) : 360 * b, header = columns ? 80 * b : 110 * b;
    const float rowHeight = std::min((h - header - 40 * b - (lines - 1) * gap) / lines, 44 * b);
    const SDL_FRect panel = pausePanel(ui, width, header + lines * rowHeight + (lines - 1) * gap + 24 * b);
    ui.text(tr("PAUSED"), panel.x + width / 2, panel.y + 18 * b, kTitle, s + 1, Align::Centre);
    ui.text(ui.ellipsize(title(), width - 30 * b, b), panel.x + width / 2,
            panel.y + 22 * b + ui.textHeight(s + 1) + 6 * b, kHint, b, Align::Centre);

    const auto place = [&](int i) {
        const float left = panel.x + 24 * b, top = panel.y + header, full = width - 48 * b;
        if (!columns || i == 0)
            return SDL_FRect{left, top + static_cast<float>(i) * (rowHeight + gap), full, rowHeight};
        const float half = (full - gap) / 2;
        const int k = i - 1;
        return SDL_FRect{left + static_cast<float>(k % 2) * (half + gap),
                         top + static_cast<float>(k / 2 + 1) * (rowHeight + gap), half, rowHeight};
    };
    // The page just opened starts with the focus on its first element.
    const auto open = [&] {
        ui.focus = 0;
        ui.focusHold = 2;
    };
    for (int i = 0; i < static_cast<int>(rows.size()); ++i) {
        const Entry& entry = rows[static_cast<std::size_t>(i)];
        const ButtonStyle style = entry.row == Resume   ? ButtonStyle::Emphasised
                                  : entry.row == Cheats ? ButtonStyle::Quiet
                                                        : ButtonStyle::Normal;
        const char* loses = entry.row >= Restart && entry.row <= Quit ? "game" : "";
        // The loop goes on after a press, so the rows that follow are still drawn in this frame.
        if (!ui.button(place(i), tr(entry.label), style, entry.enabled, 1, loses)) continue;
        switch (entry.row) {
        case Resume: resume(); break;
        case Options: pause_.options = true, open(); break;
        case Brief: openBriefing(), open(); break;
        case Save: openSlots(true), open(); break;
        case Load: openSlots(false), open(); break;
        case Restart: requestRestart(); break;
        case ToMenu: leave = Leave::ToMenu; break;
        case Quit: leave = Leave::Quit; break;
        case Cheats: openCheats(true); break;
        }
    }
}

// Pages by name, for pictures and tests.
void Session::showPausePage(const std::string& name) {
    constexpr float kEnd = 1'000'000; // scrolls to the end
    // Must come first: when it pauses a running game it closes all pages and would undo the choice
    // made below.
    setPaused(true);
    if (name.starts_with("pause-cheats")) {
        openCheats(!originalLook());
        // The name of the tab starts after "pause-cheats-", which has 13 characters. The cheats
        // are opened first because cheats_ is used here.
        if (name.size() > 13) cheats_->setTab(name.substr(13));
    } else if (classicPages()) {
        classicPage_ = name;
    } else if (name == "pause-adjust") {
        openLiveAdjust();
    } else if (name.starts_with("pause-options")) {
        // The rest after the 13 characters of "pause-options": "pause-options-rules" leaves
        // "-rules" and opens tab 2. Both "-end" and "-mid" show the graphics tab scrolled down; an
        // unknown rest gives tab 0.
        const std::string which = name.substr(std::min<std::size_t>(name.size(), 13));
        pause_.options = true;
        pause_.optionsTab = which == "-controls"                                         ? 1
                            : which == "-rules"                                          ? 2
                            : which == "-graphics" || which == "-end" || which == "-mid" ? 3
                                                                                         : 0;
        if (which == "-end") pause_.optionsScroll = kEnd;
        if (which == "-mid") pause_.optionsScroll = 280;
    } else if (name.starts_with("pause-briefing") && hasBriefing()) {
        openBriefing();
        // After openBriefing, which sets the scroll to 0.
        if (name == "pause-briefing-end") pause_.briefingScroll = kEnd;
    } else if (name == "pause-save" || name == "pause-load") {
        openSlots(name == "pause-save");
    }
}

void Session::drawEndPrompt(Ui& ui) {
    // While this holds, the time below is not started, so the full delay still follows the
    // waiting.
    if (netPlay_ && netPlay_->drawEndWaiting(ui)) return;
    const ModernText modern(ui);
    const std::uint64_t now = SDL_GetTicks();
    // 0 stands for not shown yet. If the first call comes at 10000 ms, keys are swallowed until
    // 11499 and the prompt appears at 11500.
    if (pause_.endShownAt == 0) pause_.endShownAt = now;
    if (now - pause_.endShownAt < kPromptDelay) { // keys and clicks of the last fight must not end the game
        ui.activate = ui.back = false;
        return;
    }
    if (classicPages() && !data->isMission && endState() == End::Lost) return drawReplayPrompt(ui);
    // Nor may what came before anybody could read the prompt.
    const bool seen = pause_.endPromptShown;
    // Set only once nothing is held down, and read above before it changes. So a button held since
    // the fight has to be let go first, and input counts from the next frame on.
    pause_.endPromptShown |= !ui.held;
    const float s = pageTextScale();
    const char* text = tr("Click or press Enter to return to the menu");
    const float w = ui.textWidth(text, s) + 40, h = ui.textHeight(s) + 18;
    const SDL_FRect panel{std::round(endPicture_.x + (endPicture_.w - w) / 2),
                          std::round(endPicture_.y + std::max(endPicture_.h + 9 * density, 123.0f)), w, h};
    ui.panel(panel, kPanel);
    // Swings between 0.3 and 1, once in about 1.9 seconds. The remainder keeps the number small
    // enough for a float to hold exactly, however long the program has been running.
    const float glow = 0.65f + 0.35f * std::sin(static_cast<float>(now % 1'000'000) / 300);
    ui.text(text, panel.x + w / 2, panel.y + 9, rgba(255, 226, 170, static_cast<int>(255 * glow)), s,
            Align::Centre);
    // A single | on purpose: with || a pressed Enter would leave the back flag set. Both are
    // cleared even when the prompt does not accept them yet.
    const bool key = std::exchange(ui.activate, false) | std::exchange(ui.back, false);
    if (seen && (key || ui.tapped())) leave = Leave::ToMenu;
}

} // namespace vyr::platform
