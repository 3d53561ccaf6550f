// The cheat panel in a running game: it pauses the game, and what it places is clicked onto the battlefield.
#include "platform/cheats/cheat_menu.h"
#include "platform/session/session.h"

#include <SDL3/SDL_keyboard.h>

#include <cmath>

namespace vyr::platform {

// The menu is built at the first opening and kept, but its links to the map's switches and the
// tick rate are renewed each time. fromPause is remembered for closeCheats.
void Session::openCheats(bool fromPause) {
    if (!cheats_) cheats_ = std::make_unique<CheatMenu>(data->templates, data->houseColours);
    cheats_->open(*world, side);
    cheats_->showMarkers = &map_->showMarkers;
    cheats_->shroudOn = &map_->shroudOn;
    cheats_->ticksPerSecond = ruleTicksPerSecond();
    cheatsOpen_ = true;
    cheatsFromPause_ = fromPause;
    setPaused(true);
}

void Session::drawCheats(Ui& ui) {
    switch (cheats_->frame(ui, *world, side, sprites_.get(), outputWidth, outputHeight)) {
    case CheatMenu::Result::Stays: return;
    case CheatMenu::Result::Closed: closeCheats(); return;
    case CheatMenu::Result::Place:
        // The panel hides and the game runs on during placing, even if the panel was opened from
        // the pause. A waiting building or tool is dropped, so it can't compete for the next
        // click.
        cheatsOpen_ = false;
        input.placing = -1;
        input.mode = PointerMode::None;
        return setPaused(false);
    }
}

// Opened from the pause, the game stays paused and the fresh mark makes the pause menu open anew;
// otherwise the game runs on.
void Session::closeCheats() {
    cheatsOpen_ = false;
    pause_.fresh = cheatsFromPause_;
    if (!cheatsFromPause_) setPaused(false);
}

bool Session::cheatPlacing() const {
    return cheats_ && cheats_->placing;
}

void Session::stopCheatPlacing() {
    if (cheats_) cheats_->placing = false;
}

// The key works while the panel is open too.
bool Session::cheatKey(const SDL_KeyboardEvent& event) {
    // Ctrl+Shift+C, without key repeats, and only where the rules allow cheats; anything else is
    // left to other handlers.
    if (event.scancode != SDL_SCANCODE_C || event.repeat || !(event.mod & SDL_KMOD_CTRL) ||
        !(event.mod & SDL_KMOD_SHIFT) || !ruleCheats())
        return false;
    if (cheatsOpen_)
        closeCheats();
    else if (endState() == End::Running)
        openCheats(paused);
    // The key counts as used even when the game has ended and no panel opened.
    return true;
}

// Uses cheats_ unchecked, so call it only while cheatPlacing() holds. The right button ends
// placing.
void Session::cheatPress(float screenX, float screenY, int button) {
    if (button == SDL_BUTTON_RIGHT) return stopCheatPlacing();
    if (button != SDL_BUTTON_LEFT) return;
    float worldX = 0, worldY = 0;
    screenToWorld(screenX, screenY, worldX, worldY, false);
    const bool keep = SDL_GetModState() & SDL_KMOD_SHIFT;
    // A place beyond the map is refused before the menu sees the click; both refusals give the
    // same speech.
    if (beyondMap(screenX, screenY) || !cheats_->click(*world, worldX, worldY, keep))
        vessenSpeech("CANTBUILD", true);
}

void Session::drawCheatPlacement(Ui& ui) {
    // cheatPlacing() also proves that cheats_ exists for the call below.
    if (!cheatPlacing() || !onBattlefield(input.x, input.y)) return;
    float worldX = 0, worldY = 0;
    screenToWorld(input.x, input.y, worldX, worldY, false);
    const auto screen = [&](int x, int y) {
        SDL_FPoint at{};
        worldToScreen(static_cast<float>(x), static_cast<float>(y), at.x, at.y);
        // Corners are rounded to whole pixels, so neighbouring cells that share a corner meet
        // without a gap.
        return SDL_FPoint{std::round(at.x), std::round(at.y)};
    };
    const auto paint = [&](int x, int y, bool free, render::Colour fill, render::Colour line) {
        paintPlacementCell(x, y, free, fill, line);
    };
    cheats_->drawPlacement(ui, *world, worldX, worldY, {screen, paint, viewWidth});
}

} // namespace vyr::platform
