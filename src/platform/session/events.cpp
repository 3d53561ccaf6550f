// Every event of a running game: which layer gets it, and what the mouse does.
#include "platform/session/net_play.h"
#include "platform/session/session.h"
#include "platform/session/touch_controls.h"
#include "render/hud/phone_hud.h"

#include <SDL3/SDL_keyboard.h>
#include <SDL3/SDL_log.h>
#include <SDL3/SDL_mouse.h>
#include <SDL3/SDL_timer.h>
#include <SDL3/SDL_video.h>

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <sstream>

namespace vyr::platform {

namespace {

// Passes each event down a chain of layers until one of them uses it: overlay, cheat keys, classic
// view key, pause, multiplayer, replay, tactical pause, and at last the handlers for mouse and
// keys. In the classic look an event goes through handleClassicEvent() before that last step.
// Every press is noted in input.press before a layer can take it, and meet() adds what lay under
// the pointer. The release goes back to that note, so that a quick click on a moving unit still
// hits it, and then calls the click handler of the chosen controls.
constexpr float kDragStart = 6; // window points
constexpr float kBoxSize = 4;   // screen pixels, on both axes
constexpr float kCoastSpeed = 6000;
constexpr std::uint64_t kDoubleClickNs = 400'000'000;
constexpr std::uint64_t kClickNs = 300'000'000; // a button held for longer may draw a box by scrolling

double seconds(std::uint64_t ns) {
    return static_cast<double>(ns) / 1e9;
}

} // namespace

bool Session::overlayEvent(const SDL_Event& event) {
    return leave == Leave::Stay && netPlay_ && netPlay_->overlayEvent(event);
}

void Session::handleEvent(const SDL_Event& event) {
    input.came(event);
    const bool press = event.type == SDL_EVENT_MOUSE_BUTTON_DOWN;
    // The press before this one is kept for meansPanelAbove(). The new one is noted even if a
    // layer takes the event, as the next press must be compared with it too.
    const Input::Press before = input.press;
    if (press) {
        const bool onField = !paused && touchZone(event.button.x, event.button.y) == TouchZone::Battlefield;
        input.press = {{event.button.x, event.button.y}, input.eventNs, onField};
    }
    if (leave != Leave::Stay || overlayEvent(event)) return;
    if (event.type == SDL_EVENT_KEY_DOWN && cheatKey(event.key)) return;
    const bool key = event.type == SDL_EVENT_KEY_DOWN || event.type == SDL_EVENT_KEY_UP;
    // Comes before the test for the pause, so that releasing the key in the menu still ends the
    // hold. In a multiplayer game Tab goes on to the later layers.
    if (key && event.key.key == SDLK_TAB && !netGame && classicPeekKey(event.key)) return;
    if (paused) {
        // The menu gets no event from here, only the place of the pointer.
        if (event.type == SDL_EVENT_MOUSE_MOTION) pointerOverMenu_ = {event.motion.x, event.motion.y};
        return;
    }
    syncGraphics();
    layout();
    if (press && meansPanelAbove(before)) return;
    if (netPlay_ && netPlay_->gameEvent(event)) return;
    if (replayPlayer_ && handleReplayEvent(event)) return;
    // Repeats are left out, or a held key would switch the pause on and off in turn.
    const bool freePress = event.type == SDL_EVENT_KEY_DOWN && !event.key.repeat &&
                           !(event.key.mod & (SDL_KMOD_CTRL | SDL_KMOD_ALT | SDL_KMOD_GUI));
    // A tactical pause that is already on can be ended even when a new one would not be available.
    if (freePress && (event.key.key == SDLK_PAUSE || event.key.key == SDLK_SPACE) &&
        (tacticalPause || tacticalPauseAvailable()))
        return toggleTacticalPause();

    if (classicOn()) {
        // The classic layer works on a copy, and what it does not use is routed on as that copy,
        // with its changes.
        SDL_Event converted = event;
        if (!handleClassicEvent(converted)) routeEvent(converted);
    } else {
        routeEvent(event);
    }
}

// picturePointer_ counts from the top of the whole picture; input.y counts from the top of the
// battlefield, which starts fieldTop_ lower in the classic look.
void Session::pointAt(SDL_FPoint place) {
    picturePointer_ = toPicture(place.x, place.y);
    input.x = picturePointer_.x;
    input.y = picturePointer_.y - (classicOn() ? static_cast<float>(fieldTop_) : 0);
}

void Session::routeEvent(const SDL_Event& event) {
    switch (event.type) {
    case SDL_EVENT_MOUSE_MOTION: mouseMotion(event.motion); break;
    case SDL_EVENT_MOUSE_BUTTON_DOWN: mousePress(event.button); break;
    case SDL_EVENT_MOUSE_BUTTON_UP: mouseRelease(event.button); break;
    case SDL_EVENT_MOUSE_WHEEL: mouseWheel(event.wheel); break;
    // All phases of a pinch are reported to scrollDevice_, which judges by them and by the wheel
    // what device is in use; only an update zooms.
    case SDL_EVENT_PINCH_BEGIN:
    case SDL_EVENT_PINCH_END: scrollDevice_.pinch(seconds(input.eventNs)); break;
    case SDL_EVENT_PINCH_UPDATE:
        scrollDevice_.pinch(seconds(input.eventNs));
        pinchZoom(event.pinch.scale);
        break;
    case SDL_EVENT_KEY_DOWN: keyPress(event.key); break;
    default: break;
    }
}

// Lets go of everything that is held without the effects of a release: no click is carried out and
// the view does not coast. A flag that stayed set would keep dragging the view with no button
// down.
void Session::dropHeldInput() {
    input.rightHeld = input.leftHeld = input.minimapDrag = input.rotating = false;
    input.attackMove = touchPanning_ = false;
    panel_->pressed = render::CommandPanel::NoButton;
    sidebar_->release();
}

void Session::dragView(float dx, float dy) {
    panView(dx, dy);
    smoother.dragSample(dx, dy, seconds(input.eventNs));
}

void Session::endViewDrag() {
    // The samples from dragView() are in world units, so this speed is divided by the zoom as
    // well: at zoom 2 the 6000 becomes 3000.
    if (settings_.smoothCamera) smoother.dragRelease(seconds(input.eventNs), kCoastSpeed / camera.zoom);
}

void Session::mouseMotion(const SDL_MouseMotionEvent& event) {
    input.x = event.x;
    input.y = event.y;
    if (!input.rightHeld && !input.minimapDrag && !input.rotating && !over())
        markOutside(event.x, event.y, false);
    if (input.minimapDrag && !classicOn()) { // also from beyond its edge
        // Clamped to the last pixel inside, since a place beyond the map would not be found: a map
        // from 100 with a width of 50 ends at 149.
        const SDL_FRect map = minimap_->placement(minimapRect);
        centreFromMinimap(std::clamp(event.x, map.x, map.x + map.w - 1),
                          std::clamp(event.y, map.y, map.y + map.h - 1));
    }
    if (input.rotating && in3d()) {
        look3d_.yaw += event.xrel * 0.006f;
        setTilt(look3d_.tilt - event.yrel * 0.005f);
    }
    if (!input.rightHeld) return;
    const float threshold = kDragStart * std::max(density, 1.0f);
    // Stays set until the next right press, even if the pointer comes back. mouseRelease() reads
    // it to tell a drag from a click.
    if (std::abs(event.x - input.rightX) > threshold || std::abs(event.y - input.rightY) > threshold)
        input.rightDragged = true;
    // The view moves against the hand, in world units: 10 pixels to the right at zoom 2 give dx =
    // -5.
    const float dx = -event.xrel / camera.zoom, dy = -event.yrel / camera.zoom;
    // The view follows from the first pixel, but only a real drag leaves samples for coasting.
    if (input.rightDragged)
        dragView(dx, dy);
    else
        panView(dx, dy);
}

void Session::mousePress(const SDL_MouseButtonEvent& event) {
    input.x = event.x;
    input.y = event.y;
    const bool left = event.button == SDL_BUTTON_LEFT, right = event.button == SDL_BUTTON_RIGHT;
    const bool onField = event.x < static_cast<float>(fieldWidth);
    if (event.button == SDL_BUTTON_MIDDLE && in3d() && onField) { // also after the end
        input.rotating = true;
        return;
    }
    if (over()) return;
    markOutside(event.x, event.y, true);
    const bool worksOnBuildings = input.mode == PointerMode::Repair || input.mode == PointerMode::Sell;
    // The right button only ends the mode here; it neither drags nor orders until it is pressed
    // again.
    if (right && worksOnBuildings) {
        input.mode = PointerMode::None;
        return;
    }
    if (!classicOn()) phone.lastTouchNs = SDL_GetTicksNS();
    // From here the sequence of the tests decides who owns the press: panels, repairing and
    // selling, weapons, cheats, a building in hand, and only then selecting and dragging.
    if (!classicOn() && panelPress(event)) return;
    if (worksOnBuildings && left && input.placing < 0) return pointerModeClick(event.x, event.y);
    if ((input.mode == PointerMode::AirStrike || input.mode == PointerMode::Weapon) && onField) {
        if (left) return pointerModeClick(event.x, event.y);
        // Any button but the left one puts the weapon away without firing it.
        input.mode = PointerMode::None;
        return;
    }
    if (cheatPlacing() && onField) return cheatPress(event.x, event.y, event.button);
    if (input.placing >= 0 && onField) return placementPress(event.x, event.y, event.button);
    // Must come before the anchor of the box is set, which copies the world position that is found
    // here.
    meet(event);
    if (right) {
        input.rightHeld = true;
        input.rightDragged = false;
        input.rightX = event.x;
        input.rightY = event.y;
        smoother.dragBegin();
        // A glide still under way would work against the hand.
        smoother.gliding = false;
        // With the setting on, the selection survives the press, and mouseRelease() drops it only
        // if the button was not used for dragging.
        if (!modernControls() && !settings_.rightDragKeepsSelection) deselectAll();
    } else if (left) {
        input.leftHeld = true;
        input.leftX = event.x;
        input.leftY = event.y;
        // The anchor is kept in world coordinates as well, because the view may move before the
        // button is released.
        input.leftWorldX = input.press.world.x;
        input.leftWorldY = input.press.world.y;
    }
}

// Whether it is the second press of a double click whose first one has closed the page or panel that it met.
// It sends nobody there, and sells no building that came to light.
bool Session::meansPanelAbove(const Input::Press& before) const {
    // The first press was off the battlefield and this one is on it, less than 0.4 seconds later
    // and at nearly the same spot. Asking touchZone() again about the first place shows that what
    // covered it has gone.
    const Input::Press& now = input.press;
    return now.onField && !before.onField && now.ns < before.ns + kDoubleClickNs &&
           std::hypot(now.at.x - before.at.x, now.at.y - before.at.y) < kSameSpot * density &&
           touchZone(before.at.x, before.at.y) == TouchZone::Battlefield; // there now
}

// The panels beside and over the battlefield; false: the press goes on to it.
bool Session::panelPress(const SDL_MouseButtonEvent& event) {
    float worldX = 0, worldY = 0;
    if (phoneLayout && phoneMouseDown(event.x, event.y, event.button)) return true;
    // The phone layout has no command panel to ask, so the press goes straight on to the minimap
    // and the build list.
    const auto command = phoneLayout ? render::CommandPanel::Command::None
                                     : panel_->mouseDown(event.x, event.y, event.button, *world, side);
    if (command != render::CommandPanel::Command::None)
        panelCommand(command);
    else if (minimapPoint(event.x, event.y, worldX, worldY))
        minimapPress(worldX, worldY, event.button);
    else if (sidebarLive(event.x, event.y))
        sidebarAction(sidebar_->click(event.x, event.y, event.button, *world, side));
    else
        return overUi(event.x, event.y);
    return true;
}

void Session::meet(const SDL_MouseButtonEvent& event) {
    Input::Press& press = input.press;
    press.button = event.button;
    // The place is read twice: first the bare ground under the pointer, which is kept, then with a
    // search for a unit, of which only the unit is kept. If none is met, side and slot stay as
    // handleEvent() has just set them up.
    screenToWorld(event.x, event.y, press.world.x, press.world.y, false);
    float x = 0, y = 0;
    if (const game::Unit* unit = screenToWorld(event.x, event.y, x, y, true)) {
        press.side = static_cast<int>(unit->side);
        press.slot = static_cast<int>(unit->slot);
        press.unit = placeOf(*unit);
    }
}

// A quick click means what it met, though that or the view has moved on under the pointer, or the hand has
// slipped.
void Session::meanWhatWasPressed(SDL_MouseButtonEvent& release) {
    const Input::Press& press = input.press;
    const SDL_FPoint now = toScreen(release.x, release.y);
    const float slip = kBoxSize * std::max(density, 1.0f);
    // The release stays as it is if another button was pressed last, if 0.3 seconds have passed,
    // or if the hand has moved 4 pixels or more on either axis, scaled by the density.
    if (release.button != press.button || input.eventNs >= press.ns + kClickNs ||
        std::abs(now.x - press.at.x) >= slip || std::abs(now.y - press.at.y) >= slip)
        return;
    // How far the unit that was met has moved since the press: from x 100 to x 106 gives dx = 6.
    // Without a unit both stay 0, and the click means the ground that was pressed.
    float dx = 0, dy = 0;
    if (const game::Unit* unit = world->unit(press.side, press.slot)) {
        const SDL_FPoint place = placeOf(*unit);
        dx = place.x - press.unit.x;
        dy = place.y - press.unit.y;
        if (std::hypot(dx, dy) >= 32) dx = dy = 0; // it was taken away, or is another one
    }
    if (release.button == SDL_BUTTON_LEFT) { // or it would draw a box
        // The anchor moves along with the release, so the two stay together and the click stays a
        // click.
        input.leftWorldX += dx;
        input.leftWorldY += dy;
    }
    // Written back into the event, so everything after this sees the corrected place.
    worldToScreen(press.world.x + dx, press.world.y + dy, release.x, release.y);
}

// Takes the event by value, because its place is clamped and corrected on the way.
void Session::mouseRelease(SDL_MouseButtonEvent event) {
    panel_->pressed = render::CommandPanel::NoButton;
    sidebar_->release();
    if (input.dragsView()) mouseAtStart_.reset(); // it has moved on since the last frame
    const bool running = !over();
    if (event.button == SDL_BUTTON_MIDDLE) input.rotating = false;
    // The flag is cleared on every path through here, and a release whose press went to a panel or
    // a pointer mode does nothing.
    if (event.button == SDL_BUTTON_RIGHT && std::exchange(input.rightHeld, false)) {
        if (input.rightDragged) {
            // A drag ends by coasting and never gives an order.
            endViewDrag();
            return;
        }
        if (!running || !onBattlefield(event.x, event.y)) return;
        meanWhatWasPressed(event);
        // Asked after the correction, which may have moved the place across the edge of the map.
        if (beyondMap(event.x, event.y)) return;
        if (modernControls())
            modernRightClick(event.x, event.y);
        else if (settings_.rightDragKeepsSelection)
            deselectAll();
    }
    if (event.button != SDL_BUTTON_LEFT) return;
    input.minimapDrag = false;
    if (!std::exchange(input.leftHeld, false) || !running) return;
    // Nobody is chosen under the panels or outside the window. A box that began at the edge still is one.
    event.x = std::clamp(event.x, -kBoxSize, static_cast<float>(viewWidth) + kBoxSize);
    event.y = std::clamp(event.y, -kBoxSize, static_cast<float>(fieldHeight) + kBoxSize);
    // The sequence matters: the release and the world anchor are corrected first, then the anchor
    // on the screen is refreshed, and only then is the box measured.
    meanWhatWasPressed(event);
    refreshBoxAnchor();
    // Both sides must reach 4 pixels: a stroke of 50 by 3 is still a click.
    const bool box =
        std::abs(event.x - input.leftX) >= kBoxSize && std::abs(event.y - input.leftY) >= kBoxSize;
    if (!box && beyondMap(event.x, event.y)) return;
    if (modernControls())
        modernLeftRelease(event, box);
    else
        originalLeftRelease(event, box);
}

// --- The wheel ---------------------------------------------------------------------------------------------

void Session::mouseWheel(const SDL_MouseWheelEvent& event) {
    const float x = event.mouse_x, y = event.mouse_y;
    if (sidebarLive(x, y)) return sidebar_->scroll(x, y, event.y);
    if (overUi(x, y)) return;
    const bool tilts = in3d() && event.y != 0 && SDL_GetModState() & SDL_KMOD_CTRL;
    // Asked even if the event turns out to be a tilt, so that the judgement about the device does
    // not miss it.
    const bool trackpad = isTrackpad(event);
    if (tilts) return setTilt(look3d_.tilt - event.y * 0.06f);
    if (trackpad && !input.rightHeld) {
        smoother.gliding = false;
        return panByScroll(event);
    }
    // Scrolling with the right button held zooms instead of panning. It counts as a drag, so that
    // releasing the button gives no order.
    if (trackpad) input.rightDragged = true;
    if (event.y == 0) return;
    // The exponent makes equal ways up and down cancel out: 5 gives about 1.35 and -5 about 0.74.
    // The clamp limits one event to about 1.82. A mouse wheel takes one fixed step per event,
    // however large its value.
    smoothZoom(trackpad      ? std::exp(0.06f * std::clamp(event.y, -10.0f, 10.0f))
               : event.y > 0 ? 1.1f
                             : 1 / 1.1f,
               x, y);
}

bool Session::isTrackpad(const SDL_MouseWheelEvent& event) {
    // A setting of 1 means a trackpad and any other value but 0 a mouse; only 0 leaves it to the
    // judgement below.
    if (settings_.scrollDevice != 0) return settings_.scrollDevice == 1;
    const bool before = scrollDevice_.trackpad,
               trackpad = scrollDevice_.wheel(event.x, event.y, seconds(input.eventNs));
    if (trackpad != before)
        SDL_LogDebug(SDL_LOG_CATEGORY_INPUT, "scroll device: %s", trackpad ? "trackpad" : "mouse");
    return trackpad;
}

void Session::panByScroll(const SDL_MouseWheelEvent& event) {
    // In world units, so that the speed on the screen is the same at every zoom: with density 1, a
    // rate of 20 and zoom 2 a step is 10 * 20 / 20 / 2 = 5.
    const float step = 10 * density * static_cast<float>(settings_.scrollRate) / 20 / camera.zoom;
    panView(event.x * step, -event.y * step, true);
}

// --- The panels --------------------------------------------------------------------------------------------

void Session::togglePointerMode(PointerMode mode) {
    // The same command again switches its mode off. A building in hand is put away either way, so
    // that a click has one meaning only.
    input.mode = input.mode == mode ? PointerMode::None : mode;
    cancelPlacement();
}

void Session::panelCommand(render::CommandPanel::Command command) {
    using enum render::CommandPanel::Command;
    switch (command) {
    case None: break;
    case OpenMenu: setPaused(true); break;
    case ToggleRepair: togglePointerMode(PointerMode::Repair); break;
    case ToggleSell: togglePointerMode(PointerMode::Sell); break;
    case Guard: doHotkey(KeyAction::Guard); break;
    case Retreat: doHotkey(KeyAction::Retreat); break;
    case ShowUpgrades: sidebar_->openSection(render::Sidebar::Upgrades); break;
    case ShowStarport: sidebar_->openSection(render::Sidebar::Starport); break;
    }
}

// In the phone layout the build list is in the drawer.
bool Session::sidebarLive(float screenX, float screenY) const {
    return (!phoneLayout || phoneHud_->inDrawer(screenX, screenY)) && sidebar_->contains(screenX, screenY);
}

void Session::sidebarAction(const render::Sidebar::Click& click) {
    using enum render::Sidebar::Action;
    makeRoomFor(click.action);
    switch (click.action) {
    case None: break;
    case BuildBuilding: world->orderBuildBuilding(side, click.id); break;
    case CancelBuilding:
        world->orderCancelBuilding(side, click.id);
        // The building in hand may be the one just cancelled, so it is put away too.
        cancelPlacement();
        break;
    case PlaceBuilding:
        // Nothing is ordered yet; placementPress() gives the order once a cell is clicked.
        input.placing = click.id;
        input.mode = PointerMode::None;
        break;
    case UnitLeft: unitIconClick(click.id, false); break;
    case UnitRight: unitIconClick(click.id, true); break;
    // Goes off at once without being aimed, so the cell is a fixed (0, 0). AimWeapon waits for
    // pointerModeClick() instead.
    case LaunchWeapon: world->orderSpecialWeapon(side, click.id, 0, 0); break;
    case AimWeapon:
        aimWeapon(click.id);
        cancelPlacement();
        break;
    case StarportPick: world->orderStarportPick(side, click.id); break;
    case StarportUnpick: world->orderStarportUnpick(side, click.id); break;
    case StarportPurchase: world->orderStarportPurchase(side); break;
    case StarportCancel: world->orderStarportCancel(side); break;
    case Upgrade: world->orderUpgrade(side, click.id); break;
    case CancelUpgrade: world->orderCancelUpgrade(side, click.id); break;
    }
}

void Session::aimWeapon(int kind) {
    input.mode = kind == game::kind::Bomber ? PointerMode::AirStrike : PointerMode::Weapon;
    input.weapon = kind;
}

// With the extended queue the right button switches endless production of the unit on and off, and with Ctrl
// it takes one away.
void Session::unitIconClick(int type, bool right) {
    const SDL_Keymod held = SDL_GetModState();
    const bool queue = ruleExtendedQueue();
    if (right) {
        // If the queue is off or refuses, the right button cancels in the ordinary way. The GUI
        // key does the same as Ctrl.
        if (queue && (held & (SDL_KMOD_CTRL | SDL_KMOD_GUI) ? world->orderAutoRemove(side, type)
                                                            : world->orderAutoInfinite(side, type)))
            return;
        world->orderCancelUnit(side, type);
        return;
    }
    // Shift asks for ten at once, but only with the extended queue; without it a click is one
    // unit.
    const int count = queue && held & SDL_KMOD_SHIFT ? 10 : 1;
    const bool ordered =
        (queue && world->orderAutoAdd(side, type, count)) || world->orderBuildUnit(side, type);
    if (!ordered && !queue) return;
    quickCounts_[type] += count;
    saveQuickBuild();
}

// Pinned types, and how often the player built what: "type:count" pairs.
void Session::loadQuickBuild() {
    // Empty pieces between commas are skipped.
    std::istringstream pins(settings_.quickBuildPins);
    for (std::string pin; std::getline(pins, pin, ',');)
        if (!pin.empty()) quickPins.push_back(std::atoi(pin.c_str()));
    std::istringstream counts(settings_.quickBuildCounts);
    // For "12:30,7:4" type 12 gets 30 and type 7 gets 4. atoi stops at the colon, so the type need
    // not be cut out; a piece without a colon is ignored.
    for (std::string item; std::getline(counts, item, ',');)
        if (const std::size_t colon = item.find(':'); colon != std::string::npos)
            quickCounts_[std::atoi(item.c_str())] = std::atoi(item.c_str() + colon + 1);
}

// Writes both texts anew in the form that loadQuickBuild() reads, so a change to the separators
// must be made in both.
void Session::saveQuickBuild() {
    std::string text;
    for (const auto& [type, count] : quickCounts_)
        text += (text.empty() ? "" : ",") + std::to_string(type) + ":" + std::to_string(count);
    settings_.quickBuildCounts = text;
    settings_.quickBuildPins.clear();
    for (const int pin : quickPins)
        settings_.quickBuildPins += (settings_.quickBuildPins.empty() ? "" : ",") + std::to_string(pin);
}

} // namespace vyr::platform
