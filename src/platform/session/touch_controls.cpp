/*
 * Turns finger events into what the game already understands: mouse events, or direct calls on the
 * session for panning, zooming and commands. The first finger down picks a gesture, usually
 * Pending, which becomes a drag through movement, a held action through time, or a tap when it
 * lifts. A second finger can turn it into a pinch and a third into a multi-finger tap. When a
 * gesture is over, remaining fingers are ignored until the last one lifts. Event time drives the
 * tap and hold limits, and update has to run regularly so that a resting finger is noticed.
 */
#include "platform/session/touch_controls.h"

#include "platform/base/mouse_events.h"
#include "platform/base/render_scale.h"
#include "render/text/translate.h"

#include <SDL3/SDL_keyboard.h>
#include <SDL3/SDL_mouse.h>
#include <SDL3/SDL_timer.h>
#include <SDL3/SDL_video.h>

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

namespace vyr::platform {

namespace {

// Distances in window points, times in milliseconds.
constexpr float kDragStart = 12, kMoved = 30, kScrollStep = 36, kSamePlace = 40;
// kHold turns a resting finger into a held action, while kQuickTap limits a tap of several fingers
// from the first touch to the last lift.
constexpr std::uint64_t kHold = 450, kDoubleTap = 350, kQuickTap = 500, kNotice = 1200;
constexpr float kShortestBox = 5; // pixels
// Far outside the picture. It serves both as the place of a hidden pointer and as "no spot chosen"
// in placeTapPos, where no tap can come near it.
constexpr float kAway = -10000;
// This and kPeekButton repeat kGroups and kPeek from the enum in touch_buttons.cpp, which is local
// to that file. Renumbering the kinds there means changing both here.
constexpr int kFirstGroup = 11; // kind of the first group's button
constexpr int kPeekButton = 5;

float length(float dx, float dy) {
    return std::hypot(dx, dy);
}

// When the event came that is handled now, however late.
std::uint64_t msOf(const Session& session) {
    return session.input.eventNs / 1'000'000;
}

} // namespace

// The pointer holds only until the list of fingers changes; handleEvent copies the finger before
// it erases it.
TouchControls::Finger* TouchControls::find(SDL_FingerID id) {
    const auto found = std::ranges::find(fingers, id, &Finger::id);
    return found == fingers.end() ? nullptr : &*found;
}

// There is no session at hand here, so whatever the game must be told is left in flags,
// pointerTaken and peekReleasePending, that the next update works off.
void TouchControls::reset() {
    fingers.clear();
    popup.clear();
    gesture = Gesture::Idle;
    pressed = -1;
    maxFingers = 0;
    moved = false;
    pointerTaken = true;
    mouseRelease();
}

void TouchControls::mouseRelease() {
    // Clearing peekHeld at the same moment means that one press leads to one release, even if this
    // is called again.
    if (std::exchange(peekHeld, false)) peekReleasePending = true;
}

void TouchControls::releasePeek(Session& session) {
    // Does nothing unless the peek is held, so endGesture can call it for every button.
    if (std::exchange(peekHeld, false)) session.classicPeekPress(false);
}

// --- Mouse events for the game -----------------------------------------------------------------------------

void TouchControls::send(Session& session, Ui& ui, SDL_Event event) {
    event.common.timestamp = session.input.eventNs; // when the finger did it
    session.handleEvent(event);
    // The interface hears just the movements from here; buttons and the wheel go to the session
    // alone.
    if (event.type == SDL_EVENT_MOUSE_MOTION) ui.handleEvent(event);
}

void TouchControls::motion(Session& session, Ui& ui, float x, float y) {
    send(session, ui, mouseMoveEvent(x, y));
}

void TouchControls::button(Session& session, Ui& ui, float x, float y, int which, bool down) {
    send(session, ui, mouseButtonEvent(down, x, y, static_cast<Uint8>(which)));
}

// The move comes first so that the pointer is already in place when the button goes down.
// SDL_SetModState replaces the whole modifier state, which is why the earlier one is saved and put
// back; otherwise Shift would seem held after a "Build x10".
void TouchControls::click(Session& session, Ui& ui, float x, float y, int which, SDL_Keymod modifiers) {
    const SDL_Keymod before = SDL_GetModState();
    if (modifiers != SDL_KMOD_NONE) SDL_SetModState(modifiers);
    motion(session, ui, x, y);
    button(session, ui, x, y, which, true);
    button(session, ui, x, y, which, false);
    if (modifiers != SDL_KMOD_NONE) SDL_SetModState(before);
}

void TouchControls::hideMouse(Session& session, Ui& ui) {
    motion(session, ui, kAway, kAway);
}

// A building that waits on the map to be put down stays there while other things are pressed.
void TouchControls::leavePointer(Session& session, Ui& ui) {
    const SDL_FPoint at = placeTapPos;
    // The spot survives only while a building is being placed and the spot still lies on the
    // battlefield. Otherwise it becomes kAway, and the motion below then hides the pointer.
    if (!session.touchPlacing() || session.touchZone(at.x, at.y) != Session::TouchZone::Battlefield)
        placeTapPos = {kAway, kAway};
    if (session.paused) // the menu's rows would light up; it comes back with the game
        hideMouse(session, ui);
    else
        motion(session, ui, placeTapPos.x, placeTapPos.y);
}

// The mouse's way to the same buttons and menu. True means that the press was used here and must
// not reach the game as well.
bool TouchControls::mousePress(float x, float y, Session& session, Ui& ui) {
    // An open menu takes the next press wherever it lands: on an entry it runs it, elsewhere it
    // just closes the menu.
    if (gesture == Gesture::Popup && fingers.empty()) {
        const SDL_FPoint at{x, y};
        const auto item = std::ranges::find_if(
            popup, [&](const PopupItem& each) { return SDL_PointInRectFloat(&at, &each.rect); });
        if (item != popup.end()) runPopup(item->action, session, ui);
        popup.clear();
        gesture = Gesture::Idle;
        return true;
    }
    const int hit = buttonAt(x, y);
    if (hit < 0) return false;
    const int kind = buttons[static_cast<std::size_t>(hit)].kind;
    if (kind == kPeekButton) {
        // Stays on until mouseRelease, after which the next update tells the session.
        peekHeld = true;
        session.classicPeekPress(true);
    } else {
        pressButton(kind, session);
    }
    return true;
}

// --- Finger events -----------------------------------------------------------------------------------------

bool TouchControls::handleEvent(const SDL_Event& event, Session& session, Ui& ui, SDL_Window* window) {
    const bool down = event.type == SDL_EVENT_FINGER_DOWN,
               motionEvent = event.type == SDL_EVENT_FINGER_MOTION,
               cancelled = event.type == SDL_EVENT_FINGER_CANCELED;
    if (!down && !motionEvent && !cancelled && event.type != SDL_EVENT_FINGER_UP) return false;
    fingersSeen = true;
    session.touchInput = true;
    // Comes before anything that asks msOf, which reads its time from session.input.
    session.input.came(event);
    int w = 0, h = 0;
    SDL_GetWindowSizeInPixels(window, &w, &h);
    // SDL gives finger positions as fractions of the window. They become pixels and then drawing
    // coordinates: 0.5 of 2000 pixels at a scale of 0.75 is 750.
    const float scale = renderScaleFactor(), x = event.tfinger.x * static_cast<float>(w) * scale,
                y = event.tfinger.y * static_cast<float>(h) * scale;
    // Brings the touch areas up to date before the finger is tested against them.
    layoutButtons(session, ui);
    if (down) {
        session.touchActivity();
        fingers.push_back({event.tfinger.fingerID, x, y, x, y, msOf(session)});
        fingerDown(fingers.back(), session, ui);
        return true;
    }
    Finger* known = find(event.tfinger.fingerID);
    // A finger that went down before reset cleared the list is still swallowed, but starts
    // nothing.
    if (!known) return true;
    // In a slow picture a finger may rest and move on before anybody looked.
    if (!cancelled && (gesture == Gesture::Pending || gesture == Gesture::Button)) checkHeld(session, ui);
    known->x = x;
    known->y = y;
    // Never taken back during the touch, so a finger that wanders off and returns still spoils a
    // tap of several fingers.
    if (length(x - known->x0, y - known->y0) > kMoved * pixelRatio) moved = true;
    // Both the copy and first have to be taken before the erase below, which leaves known
    // dangling.
    const Finger finger = *known;
    const bool first = known == &fingers.front();
    if (motionEvent) {
        // The first finger leads; others count just in a pinch, where either one changes distance
        // and angle.
        if (first || gesture == Gesture::Pinch) fingerMoved(finger, session, ui);
        return true;
    }
    // Erased before fingerUp, which takes an empty list to mean that the last finger has lifted.
    std::erase_if(fingers, [&](const Finger& other) { return other.id == finger.id; });
    fingerUp(finger, first, cancelled, session, ui);
    return true;
}

void TouchControls::fingerDown(const Finger& finger, Session& session, Ui& ui) {
    if (fingers.size() > 1) {
        maxFingers = std::max(maxFingers, static_cast<int>(fingers.size()));
        // Gestures that a second finger may still take over. Buttons, boxes, scrolling and the
        // menu carry on undisturbed by it.
        const bool free =
            gesture == Gesture::Pending || gesture == Gesture::Pan || gesture == Gesture::Pointer;
        // A fourth finger ends here as well, since the gesture is MultiTap by then, but it has
        // already been counted in maxFingers.
        if (!free && gesture != Gesture::Pinch) return;
        if (gesture == Gesture::Pointer) endPointer(fingers[0], session, ui);
        if (fingers.size() > 2) {
            session.touchPanEnd(false);
            gesture = Gesture::MultiTap;
        } else if (free) {
            startPinch();
        }
        return;
    }
    // The finger takes over: what the mouse still holds must not follow it about.
    const bool armed = session.input.attackMove;
    session.dropHeldInput();
    session.input.attackMove = armed;
    moved = false;
    maxFingers = 1;
    gestureStartMs = finger.downMs;
    const SDL_FPoint at{finger.x, finger.y};
    if (gesture == Gesture::Popup) {
        popupSel = -1;
        for (std::size_t i = 0; i < popup.size(); ++i)
            if (SDL_PointInRectFloat(&at, &popup[i].rect)) popupSel = static_cast<int>(i);
        // The entry is run when the finger lifts, and only if it is still on it; see endGesture.
        if (popupSel >= 0) return;
        popup.clear();
        hideMouse(session, ui);
        // The touch that closes the menu does nothing else, so it cannot give an order on the map
        // by accident.
        gesture = Gesture::Ignore;
        return;
    }
    // The first finger in a mouse's game brings the buttons, and does not mean them.
    pressed = rowShown ? buttonAt(finger.x, finger.y) : -1;
    if (pressed >= 0) {
        gesture = Gesture::Button;
        longFired = false;
        if (buttons[static_cast<std::size_t>(pressed)].kind == kPeekButton) {
            peekHeld = true;
            session.classicPeekPress(true);
        }
        return;
    }
    gesture = Gesture::Pending;
    const Session::TouchZone zone = session.touchZone(finger.x, finger.y);
    // Remembered to be compared when the finger lifts, as a panel may open or close under it
    // meanwhile.
    onOverlay = zone == Session::TouchZone::Overlay;
    if (zone == Session::TouchZone::Battlefield) { // holds a view that still moves: the tap would go astray
        session.smoother.dragBegin();
        session.smoother.gliding = false;
    }
    panLast = at;
    scrollAcc = 0;
}

void TouchControls::fingerMoved(const Finger& finger, Session& session, Ui& ui) {
    // Measured from where the finger went down: 12 points, which is 24 pixels at a ratio of 2.
    const bool drags = length(finger.x - finger.x0, finger.y - finger.y0) >= kDragStart * pixelRatio;
    switch (gesture) {
    case Gesture::Pending:
        if (drags) startDrag(finger, session, ui);
        break;
    case Gesture::Pan:
        session.touchPan(finger.x - panLast.x, finger.y - panLast.y);
        panLast = {finger.x, finger.y};
        break;
    case Gesture::Pointer:
        // A building to place goes along, and nothing is sold or hit where the finger rested first.
        if (session.touchPlacing() || session.input.mode != Session::PointerMode::None) {
            motion(session, ui, finger.x, finger.y);
            break;
        }
        if (!drags) break;
        // The button goes down at the spot where the finger first rested, then the fall-through
        // moves the pointer to the finger. As the gesture is now DragBox, later moves do not press
        // again.
        gesture = Gesture::DragBox;
        motion(session, ui, finger.x0, finger.y0);
        button(session, ui, finger.x0, finger.y0, SDL_BUTTON_LEFT, true);
        [[fallthrough]];
    case Gesture::DragBox:
    case Gesture::RadarDrag: motion(session, ui, finger.x, finger.y); break;
    case Gesture::Scroll: scrollBy(finger, session, ui); break;
    case Gesture::Pinch:
        if (fingers.size() >= 2) pinch(session);
        break;
    case Gesture::Button:
        // Sliding off gives up the press for good: with pressed at -1, coming back does not
        // restore it. A held peek goes on until the finger lifts.
        if (buttonAt(finger.x, finger.y) != pressed) pressed = -1;
        break;
    default: break;
    }
}

// What a drag does depends on where it began.
void TouchControls::startDrag(const Finger& finger, Session& session, Ui& ui) {
    const float dx = finger.x - finger.x0, dy = finger.y - finger.y0;
    const bool sideways = std::abs(dx) > std::abs(dy);
    // The zone is that of the starting point, so a drag keeps its meaning when it crosses into
    // another zone.
    switch (session.touchZone(finger.x0, finger.y0)) {
    case Session::TouchZone::Battlefield:
        gesture = Gesture::Pan;
        // Passes on the whole way since the touch, so the distance needed to recognise the drag is
        // not lost.
        session.touchPan(dx, dy);
        break;
    case Session::TouchZone::Radar:
        gesture = Gesture::RadarDrag;
        motion(session, ui, finger.x0, finger.y0);
        button(session, ui, finger.x0, finger.y0, SDL_BUTTON_LEFT, true);
        motion(session, ui, finger.x, finger.y);
        break;
    case Session::TouchZone::Interface:
        // On a tablet every drag over the interface scrolls; on the phone a mostly sideways one is
        // a swipe, judged when it ends.
        gesture = session.phoneLayout && sideways ? Gesture::Swipe : Gesture::Scroll;
        scrollAcc = dy;
        break;
    case Session::TouchZone::PhoneElement: gesture = sideways ? Gesture::Swipe : Gesture::Ignore; break;
    case Session::TouchZone::Overlay: gesture = Gesture::Ignore; break;
    }
    panLast = {finger.x, finger.y};
}

void TouchControls::scrollBy(const Finger& finger, Session& session, Ui& ui) {
    scrollAcc += finger.y - panLast.y;
    panLast.y = finger.y;
    const float step = kScrollStep * pixelRatio;
    // Sends one wheel step per 36 points and keeps the rest for the next move. At a ratio of 1 a
    // sum of 80 gives two steps and leaves 8; -80 gives two the other way and leaves -8.
    while (std::abs(scrollAcc) >= step) {
        const float direction = scrollAcc > 0 ? 1.0f : -1.0f;
        scrollAcc -= direction * step;
        SDL_Event event{};
        event.type = SDL_EVENT_MOUSE_WHEEL;
        event.wheel.y = direction;
        // The wheel turns where the drag began, so the same list keeps scrolling after the finger
        // has left it.
        event.wheel.mouse_x = finger.x0;
        event.wheel.mouse_y = finger.y0;
        send(session, ui, event);
    }
}

void TouchControls::startPinch() {
    const Finger &a = fingers[0], &b = fingers[1];
    gesture = Gesture::Pinch;
    // At least 1, because pinch divides by it on the next move.
    pinchDist = std::max(length(b.x - a.x, b.y - a.y), 1.0f);
    pinchAngle = std::atan2(b.y - a.y, b.x - a.x);
    pinchMid = {(a.x + b.x) / 2, (a.y + b.y) / 2};
}

void TouchControls::pinch(Session& session) {
    const float dist = pinchDist, angle = pinchAngle;
    const SDL_FPoint mid = pinchMid;
    // Measures the fingers afresh after the old values are saved, so each move passes on just the
    // change since the last. A distance from 200 to 210 zooms by 1.05.
    startPinch();
    session.touchPan(pinchMid.x - mid.x, pinchMid.y - mid.y);
    if (const float ratio = pinchDist / dist; std::abs(ratio - 1) > 0.002f)
        session.touchZoom(ratio, pinchMid.x, pinchMid.y);
    constexpr float kHalfTurn = std::numbers::pi_v<float>;
    float turn = pinchAngle - angle;
    // The angle jumps by a full turn at half a turn: from 3.1 to -3.1 the difference is -6.2,
    // which becomes about 0.08. Without this the view would spin nearly all the way round.
    if (turn > kHalfTurn) turn -= 2 * kHalfTurn;
    if (turn < -kHalfTurn) turn += 2 * kHalfTurn;
    session.touchRotate(turn);
}

void TouchControls::fingerUp(const Finger& finger, bool first, bool cancelled, Session& session, Ui& ui) {
    if (gesture == Gesture::MultiTap) {
        // Decided when the last finger lifts, in whatever order they go.
        if (!fingers.empty()) return;
        gesture = Gesture::Idle;
        endMultiTap(cancelled, session);
        return;
    }
    // A pinch ends with either of its fingers, other gestures with the first one. Ignore then
    // keeps a finger left behind from starting something new.
    if (first || gesture == Gesture::Pinch) {
        endGesture(finger, cancelled, session, ui);
        // The lift after the hold that opened the menu comes through here, too, and leaves the
        // gesture at Popup.
        if (gesture == Gesture::Popup && !popup.empty()) return; // it waits for the next touch
        gesture = Gesture::Ignore;
    }
    if (fingers.empty()) gesture = Gesture::Idle;
}

void TouchControls::endMultiTap(bool cancelled, Session& session) {
    // The time runs from the first finger down to the last one up, and exactly 500 ms still
    // counts.
    if (cancelled || moved || msOf(session) - gestureStartMs > kQuickTap) return;
    if (maxFingers == 4) settings.perfOverlay = !settings.perfOverlay;
    if (maxFingers == 3) session.touchCommand(Session::TouchCommand::Deselect);
}

void TouchControls::endGesture(const Finger& finger, bool cancelled, Session& session, Ui& ui) {
    const float dx = finger.x - finger.x0, dy = finger.y - finger.y0;
    switch (gesture) {
    case Gesture::Pending:
        // What came up under a resting finger is not meant, nor what lay below a panel that has gone.
        if (onOverlay != (session.touchZone(finger.x0, finger.y0) == Session::TouchZone::Overlay)) break;
        // The tap lands where the finger went down, since it may slip a little before it lifts.
        if (!cancelled) tap(session, ui, finger.x0, finger.y0, msOf(session));
        break;
    case Gesture::Pan: session.touchPanEnd(!cancelled); break;
    case Gesture::Pointer: endPointer(finger, session, ui); break;
    case Gesture::DragBox: {
        const auto end = [](float from, float by) {
            // A drag straight along one axis would leave a box without width or height, so each
            // side is stretched to 5 pixels in its own direction: -3 becomes -5, and 0 becomes 5.
            return std::abs(by) < kShortestBox ? from + (by < 0 ? -kShortestBox : kShortestBox) : from + by;
        };
        const float x = end(finger.x0, dx), y = end(finger.y0, dy);
        motion(session, ui, x, y);
        // Sent for a cancelled touch as well, because the button that went down must come up
        // again. The radar drag below does the same.
        button(session, ui, x, y, SDL_BUTTON_LEFT, false);
        hideMouse(session, ui);
        break;
    }
    case Gesture::RadarDrag:
        button(session, ui, finger.x, finger.y, SDL_BUTTON_LEFT, false);
        hideMouse(session, ui);
        break;
    case Gesture::Swipe:
        if (!cancelled) session.touchSwipe(finger.x0, finger.y0, dx, dy);
        break;
    case Gesture::Pinch: session.touchPanEnd(false); break;
    case Gesture::Button:
        // Done before and regardless of the checks below, or a cancelled touch or one that slid
        // off would leave the peek on.
        releasePeek(session);
        // longFired keeps a finger that has just set a group from also calling it up on lifting.
        if (!cancelled && !longFired && pressed >= 0)
            pressButton(buttons[static_cast<std::size_t>(pressed)].kind, session);
        pressed = -1;
        break;
    case Gesture::Popup:
        if (!cancelled && popupSel >= 0 && popupSel < static_cast<int>(popup.size())) {
            const PopupItem item = popup[static_cast<std::size_t>(popupSel)];
            const SDL_FPoint at{finger.x, finger.y};
            // Lifting beside the chosen entry runs nothing and leaves the menu open for another
            // try.
            if (SDL_PointInRectFloat(&at, &item.rect)) {
                runPopup(item.action, session, ui);
                session.input.press = {at, session.input.eventNs}; // a second tap means the menu, too
                popup.clear();
                hideMouse(session, ui);
            }
        }
        popupSel = -1;
        break;
    default: break;
    }
}

// A building that is being placed stays in view, and a tap there puts it down.
void TouchControls::endPointer(const Finger& finger, Session& session, Ui& ui) {
    if (session.touchPlacing())
        placeTapPos = {finger.x, finger.y};
    else
        hideMouse(session, ui);
}

// --- Taps --------------------------------------------------------------------------------------------------

void TouchControls::tap(Session& session, Ui& ui, float x, float y, std::uint64_t nowMs) {
    const bool field = session.touchZone(x, y) == Session::TouchZone::Battlefield;
    const auto near = [&](SDL_FPoint spot, float points) {
        return length(x - spot.x, y - spot.y) <= points * pixelRatio;
    };
    // The first tap shows the building there, a second one puts it down where it stands, though no finger
    // meets the same spot twice.
    if (field && session.touchPlacing()) {
        if (near(placeTapPos, kSamePlace) && session.touchConfirms(placeTapPos, {x, y})) {
            // Forgotten before the click, which goes to the spot where the building was shown
            // rather than to the second touch.
            const SDL_FPoint shown = std::exchange(placeTapPos, {kAway, kAway});
            click(session, ui, shown.x, shown.y, SDL_BUTTON_LEFT);
            // Else what opens there, such as the phone's build list, would take the pointer for the player's.
            if (!session.touchPlacing()) hideMouse(session, ui);
        } else {
            motion(session, ui, x, y);
            placeTapPos = {x, y};
        }
        return;
    }
    if (!session.touchPlacing()) placeTapPos = {kAway, kAway};
    const bool again = nowMs - lastTapMs <= kDoubleTap && near(lastTapPos, kSameSpot);
    // Zero after a double tap, so a third quick one starts afresh: of taps at 1000, 1200 and 1400
    // ms only the second counts as a repeat.
    lastTapMs = again ? 0 : nowMs;
    lastTapPos = {x, y};
    float fieldX = x, fieldY = y;
    // Tried in turn on the battlefield: a double tap selects the visible units of that type, then
    // touchTapNothing may use the tap up, and only if neither does is it sent as a click. The
    // position is converted in copies, as the click needs x and y unchanged.
    const bool done = field && ((again && session.toBattlefield(fieldX, fieldY) &&
                                 session.selectVisibleUnitsOfTypeAt(fieldX, fieldY, false)) ||
                                session.touchTapNothing(x, y));
    if (!done) click(session, ui, x, y, SDL_BUTTON_LEFT);
    leavePointer(session, ui);
}

// --- Held fingers ------------------------------------------------------------------------------------------

void TouchControls::update(Session& session, Ui& ui, std::uint64_t now) {
    // Set first, because checkHeld measures the hold against it through msOf. now is in
    // nanoseconds.
    session.input.eventNs = now;
    if (std::exchange(peekReleasePending, false)) session.classicPeekPress(false);
    if (std::exchange(pointerTaken, false) && session.touchInput) leavePointer(session, ui); // by a menu
    checkHeld(session, ui);
}

// Called from update and also from handleEvent before a movement or lift is applied, so a hold
// that is already long enough counts even when no picture came in between. It works on the
// position where the finger went down.
void TouchControls::checkHeld(Session& session, Ui& ui) {
    if (fingers.size() != 1 || msOf(session) < fingers[0].downMs + kHold) return;
    const Finger finger = fingers[0];
    if (gesture == Gesture::Button && pressed >= 0 && !longFired) {
        const int group = buttons[static_cast<std::size_t>(pressed)].kind - kFirstGroup + 1;
        // Kind 11 gives group 1 and kind 6 gives -4. The other buttons have no held action and
        // still fire on lifting, since longFired stays false.
        if (group < 1) return;
        // Set even when nothing is selected, so that the lift does not call the group up either.
        longFired = true;
        if (!session.anyUnitSelected()) return; // a finger that rested here must not empty the group
        session.controlGroup(group, true, false);
        notice = render::trf("Group %d set", group);
        // SDL_GetTicks rather than msOf, because draw compares against the same clock.
        noticeUntilMs = SDL_GetTicks() + kNotice;
    } else if (gesture == Gesture::Pending) {
        const Session::TouchZone zone = session.touchZone(finger.x0, finger.y0);
        const bool plain = zone == Session::TouchZone::Overlay ||
                           (zone == Session::TouchZone::Interface &&
                            session.touchIcon(finger.x0, finger.y0) == Session::TouchIcon::None);
        // The gesture remains Pending, so the lift still becomes a tap.
        if (plain) return; // pressed when it lifts, however late
        const int type =
            zone == Session::TouchZone::PhoneElement ? session.touchQuickType(finger.x0, finger.y0) : -1;
        // An icon of the interface opens the menu with type -1, beside the finger; an element of
        // the phone's bar needs a quick type and gets it below.
        if (zone == Session::TouchZone::Interface || type >= 0) {
            gesture = Gesture::Popup;
            openPopup(session, ui, finger.x0, finger.y0, type);
        } else if (zone == Session::TouchZone::PhoneElement) {
            // Nothing to offer here, and the lift will not count as a tap.
            gesture = Gesture::Ignore;
        } else {
            // On the battlefield the pointer now rests under the finger; moving on drags a box, or
            // carries along a building to be placed.
            gesture = Gesture::Pointer;
            motion(session, ui, finger.x0, finger.y0);
        }
    }
}

} // namespace vyr::platform
