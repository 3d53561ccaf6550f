// What fingers ask of the running game. All places are in screen pixels.
#include "platform/session/net_play.h"
#include "platform/session/session.h"
#include "render/hud/classic_sidebar.h"
#include "render/hud/phone_hud.h"

#include <SDL3/SDL_timer.h>

#include <algorithm>
#include <cmath>

namespace vyr::platform {

namespace {

// Multiplied by density before use: at a density of 2 a finger must travel 48 pixels.
constexpr float kSwipe = 24; // window points

} // namespace

// --- Places ------------------------------------------------------------------------------------------------

SDL_FRect Session::touchBattlefield() const {
    const SDL_FPoint from = toScreen(0, 0),
                     to = toScreen(static_cast<float>(fieldWidth), static_cast<float>(fieldHeight));
    // Built from two converted corners, so it follows the scale and offset that toScreen applies.
    return {from.x, from.y, to.x - from.x, to.y - from.y};
}

// The point becomes one of the battlefield; false: it is none.
bool Session::toBattlefield(float& x, float& y) const {
    // Outside the classic view the point is only tested and keeps its value. In the classic view
    // it is changed to picture coordinates below the top bar, and only when the answer is true.
    if (!classicOn()) return onBattlefield(x, y);
    const SDL_FPoint at = toPicture(x, y);
    if (!classic_->inBattlefield(at.x, at.y)) return false;
    x = at.x;
    y = at.y - static_cast<float>(fieldTop_);
    return true;
}

Session::TouchZone Session::touchZone(float x, float y) const {
    using enum TouchZone;
    // Asked first, because these buttons win over whatever lies beneath them.
    if (replayButtonAt(x, y) != SDLK_UNKNOWN || (netPlay_ && netPlay_->onButton(x, y))) return Overlay;
    if (classicOn()) {
        // Works on copies, because toBattlefield overwrites its arguments and the radar test below
        // needs the screen point.
        float fieldX = x, fieldY = y;
        if (toBattlefield(fieldX, fieldY)) return Battlefield;
        const SDL_FPoint at = toPicture(x, y);
        int worldX = 0, worldY = 0;
        return classic_->radarToWorld(at.x, at.y, *world, side, worldX, worldY) ? Radar : Interface;
    }
    const SDL_FPoint at{x, y};
    // A width of 0 means there is no minimap to hit.
    if (minimapRect.w > 0 && SDL_PointInRectFloat(&at, &minimapRect)) return Radar;
    if (phoneLayout) {
        // An element inside the drawer counts as the element; the bare drawer round it is
        // interface, so a touch there does not reach the battlefield.
        const bool onHud = phoneHud_->contains(x, y);
        if (phoneHud_->inDrawer(x, y) && !onHud) return Interface;
        return onHud ? PhoneElement : Battlefield;
    }
    return overUi(x, y) || x >= static_cast<float>(fieldWidth) ? Interface : Battlefield;
}

Session::TouchIcon Session::touchIcon(float x, float y) const {
    using enum TouchIcon;
    // Only unit icons can be Queued, and only under the extended queue rule; buildings and other
    // icons stay Single.
    const TouchIcon unit = ruleExtendedQueue() ? Queued : Single;
    if (classicOn()) {
        const SDL_FPoint at = toPicture(x, y);
        const render::ClassicAction::Kind undo = classic_->listPress(at.x, at.y, true, *world, side).kind;
        if (undo == render::ClassicAction::None) return None;
        return undo == render::ClassicAction::UnitRight ? unit : Single;
    }
    if (!sidebarLive(x, y)) return unit;
    const render::Sidebar::Item* item = sidebar_->itemAt(x, y);
    if (!item) return None;
    return item->kind == render::Sidebar::Kind::Unit ? unit : Single;
}

bool Session::touchPlacing() const {
    return input.placing >= 0 || cheatPlacing();
}

// A tap close to the building that is shown means it, unless it cannot stand there and the finger points to
// another cell.
bool Session::touchConfirms(SDL_FPoint shown, SDL_FPoint tapped) const {
    // The points are passed by value, so converting them here leaves the caller's untouched. With
    // no two battlefield cells to compare, the tap counts as a confirmation.
    if (cheatPlacing() || !toBattlefield(shown.x, shown.y) || !toBattlefield(tapped.x, tapped.y)) return true;
    // Cells are compared, not pixels, so a slightly shifted tap still confirms. The answer is
    // false only when the cells differ and the building cannot stand where it is shown.
    const SDL_Point from = placementTile(shown.x, shown.y), to = placementTile(tapped.x, tapped.y);
    return (from.x == to.x && from.y == to.y) ||
           world->canPlaceBuilding(side, input.placing, from.x, from.y, nullptr);
}

// --- The view ----------------------------------------------------------------------------------------------

void Session::touchPan(float dx, float dy) {
    if (classicOn()) {
        // The view moves against the finger, so that the ground stays under it: at a scale of 2,
        // 10 pixels to the right move the view 5 to the left. The test avoids dividing by zero.
        if (pictureScale_ > 0) panView(-dx / pictureScale_, -dy / pictureScale_);
        return;
    }
    // The first movement opens the drag and stops any glide; the following ones find the flag set
    // and only move the view.
    if (!std::exchange(touchPanning_, true)) {
        smoother.dragBegin();
        smoother.gliding = false;
    }
    dragView(-dx / camera.zoom, -dy / camera.zoom);
}

void Session::touchPanEnd(bool release) {
    // Does nothing if no drag was begun, as in the classic view. Without release the flag is
    // cleared but endViewDrag is not called.
    if (std::exchange(touchPanning_, false) && release) endViewDrag();
}

void Session::touchZoom(float factor, float x, float y) {
    // Written as a negation so that NaN is refused along with zero and negative factors.
    if (!(factor > 0) || classicOn()) return;
    smoother.zooming = false;
    zoomAround(factor, x, y);
}

void Session::touchRotate(float angle) {
    if (in3d() && !classicPeek()) look3d_.yaw -= angle;
}

// --- Taps and commands -------------------------------------------------------------------------------------

// A tap on bare ground lets go of a building. True: there was nothing else for the tap to do.
bool Session::touchTapNothing(float x, float y) {
    // Each of these cases gives the tap another meaning, so the caller must go on handling it.
    if (over() || input.mode != PointerMode::None || touchPlacing() || anyUnitSelected() ||
        !toBattlefield(x, y))
        return false;
    float worldX = 0, worldY = 0;
    screenToWorld(x, y, worldX, worldY, true);
    // Rounding down before the shift keeps -0.5 at -1, which is off the map; a plain cast would
    // make it cell 0. A shift by 5 divides by 32, so pixel 70 lies in cell 2.
    const int px = static_cast<int>(std::floor(worldX)), py = static_cast<int>(std::floor(worldY));
    int owner = 0, slot = 0;
    // Off the map neither lookup is made, and the tap counts as one on bare ground.
    if (world->onMap(px >> 5, py >> 5) && (world->getUnitOnTile(px, py, owner, slot, false) ||
                                           world->buildingAt(px >> 5, py >> 5, owner, slot)))
        return false;
    deselectAll();
    input.clickedUnit = {};
    return true;
}

void Session::touchCommand(TouchCommand command) {
    // Once the session is to be left, commands are ignored.
    if (leave != Leave::Stay) return;
    const bool running = !over();
    switch (command) {
    case TouchCommand::Stop: doHotkey(KeyAction::Stop); break;
    case TouchCommand::Deploy: doHotkey(KeyAction::Deploy); break;
    case TouchCommand::Guard: doHotkey(KeyAction::Guard); break;
    case TouchCommand::Back:
        // Undoes one thing per press, the innermost first; the game is paused only when nothing is
        // left to undo.
        if (cheatPlacing())
            stopCheatPlacing();
        else if (input.placing >= 0)
            cancelPlacement();
        else if (input.mode != PointerMode::None)
            input.mode = PointerMode::None;
        else if (running)
            setPaused(true);
        break;
    case TouchCommand::Deselect:
        // Unlike Back, this drops mode, placement and selection together, and only while the game
        // is running.
        if (!running) break;
        input.mode = PointerMode::None;
        cancelPlacement();
        deselectAll();
        break;
    case TouchCommand::TacticalPause: toggleTacticalPause(); break;
    }
}

void Session::touchActivity() {
    phone.lastTouchNs = SDL_GetTicksNS();
    phone.hudIdle = false;
}

bool Session::touchGroupUsed(int group) const {
    return groups.used(*world, side, group);
}

// --- The phone's icons and drawer --------------------------------------------------------------------------

int Session::touchQuickType(float x, float y) const {
    return phoneLayout && !phone.hudCollapsed ? phoneHud_->quickTypeAt(x, y) : -1;
}

bool Session::touchQuickPinned(int type) const {
    return std::ranges::contains(quickPins, type);
}

void Session::touchTogglePin(int type) {
    if (type < 0) return;
    // erase returns how many it removed: 0 means the type was not pinned, so it is added at the
    // end. That makes one call serve both ways.
    if (std::erase(quickPins, type) == 0) quickPins.push_back(type);
    phone.pinsChanged = true;
    saveQuickBuild();
}

// A finger's way sideways opens and closes the drawer.
bool Session::touchSwipe(float x0, float y0, float dx, float dy) {
    // Needs a movement at least as wide as it is high and long enough, so vertical scrolling is
    // left to others.
    if (!phoneLayout || phone.hudCollapsed || std::abs(dy) > std::abs(dx) || std::abs(dx) < kSwipe * density)
        return false;
    // Where the finger started decides: opening needs a swipe to the left from the tab, closing
    // one to the right from the tab or from inside the drawer.
    const bool onTab = phoneHud_->onDrawerTab(x0, y0);
    const bool opens = dx < 0 && !phone.drawerOpen && onTab;
    const bool closes = dx > 0 && phone.drawerOpen && (onTab || phoneHud_->inDrawer(x0, y0));
    if (!opens && !closes) return false;
    // One of the two holds here, so false for opens means the drawer closes.
    phone.drawerOpen = opens;
    // The player's own swipe replaces any earlier note to open the drawer again.
    phone.reopenDrawer = false;
    return true;
}

} // namespace vyr::platform
