/*
 * Gathers SDL events into the input of one frame and settles which widget it belongs to.
 * handleEvent takes an event or puts it off; beginFrame readies drag and fling; the page's widgets
 * then claim presses, clicks and Enter through interact and its helpers; endFrame moves the focus,
 * clears the input and replays what was put off. Focus and presses are remembered by widget
 * number, so they hold across frames only while a page keeps its order. Touches arrive as mouse
 * events marked with SDL's touch id.
 */
#include "platform/ui/ui.h"

#include "platform/base/output_size.h"
#include "render/drawn_items.h"
#include "render/hud/ui_skin.h"
#include "render/text/fonts.h"
#include "switches/switches.h"

#include <SDL3/SDL_keyboard.h>
#include <SDL3/SDL_mouse.h>
#include <SDL3/SDL_timer.h>
#include <SDL3/SDL_touch.h>

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <utility>

namespace vyr::platform {

Ui::Ui(SDL_Renderer* target)
    : renderer(target), fontRegular(render::builtInFont(target, "play_regular")),
      fontBold(render::builtInFont(target, "play_bold")) {
    // Screenshots of hover help need a pointer that stands still.
    const char* hover = switchValue("VYR_TEST_HOVER");
    SDL_FPoint point;
    if (hover && std::sscanf(hover, "%f,%f", &point.x, &point.y) == 2) testPointer_ = point;
}

static float scaleFor(int w, int h, float share) {
    // At 1920 x 1080 the fit is 2.7. A share of 0.8 makes 8.64 quarters, rounded up to 9, so 2.25;
    // a share of 0.5 makes 5.4, so 1.5.
    const float fit = std::min(static_cast<float>(w) / 640.0f, static_cast<float>(h) / 400.0f);
    // The small amount keeps an exact quarter from rounding up.
    return std::max(std::ceil(fit * share * 4 - 0.001f) / 4, 1.0f);
}

float Ui::labelScaleFor(int w, int h) {
    return scaleFor(w, h, 0.8f);
}
float Ui::bodyScaleFor(int w, int h) {
    return scaleFor(w, h, 0.5f);
}

// When it happened, however late the frame comes to it.
static std::uint64_t timeOf(const SDL_Event& event) {
    return event.common.timestamp != 0 ? event.common.timestamp : SDL_GetTicksNS();
}

constexpr std::uint64_t kDoubleClickMs = 400; // from press to press on a list

// A frame holds one place of the pointer. So what would move it away from a press or a release, or bring
// another one, belongs to the next frame: clicks of a long frame meet what was under the pointer then.
bool Ui::mustWait(const SDL_Event& event) const {
    const auto elsewhere = [&](float x, float y) { return x != mouseX || y != mouseY; };
    switch (event.type) {
    case SDL_EVENT_MOUSE_MOTION:
        // Once one mouse event waits, later moves and buttons wait too, or they would overtake it.
        // Keys, text and the wheel are not held back.
        return !waiting_.empty() || ((pressed || released) && elsewhere(event.motion.x, event.motion.y));
    case SDL_EVENT_MOUSE_BUTTON_DOWN: return !waiting_.empty() || pressed || released;
    case SDL_EVENT_MOUSE_BUTTON_UP:
        return !waiting_.empty() || released || (pressed && elsewhere(event.button.x, event.button.y));
    default: return false;
    }
}

void Ui::handleEvent(const SDL_Event& event) {
    if (mustWait(event))
        waiting_.push_back(event);
    else
        takeEvent(event);
}

void Ui::takeEvent(const SDL_Event& event) {
    switch (event.type) {
    case SDL_EVENT_KEY_DOWN: keyPressed(event.key); break;
    case SDL_EVENT_TEXT_INPUT: textInput += event.text.text; break;
    case SDL_EVENT_MOUSE_MOTION:
        mouseX = event.motion.x;
        mouseY = event.motion.y;
        moved = true;
        byFinger = event.motion.which == SDL_TOUCH_MOUSEID;
        if (touchDown && event.motion.which == SDL_TOUCH_MOUSEID) touchMoved(timeOf(event));
        break;
    case SDL_EVENT_MOUSE_BUTTON_DOWN: {
        if (event.button.button != SDL_BUTTON_LEFT) break;
        mouseX = event.button.x;
        mouseY = event.button.y;
        const std::uint64_t ms = timeOf(event) / 1'000'000;
        const std::uint64_t since = ms - std::exchange(lastClickMs, ms);
        // A press that comes too late for a double click must not pair with the row of the one
        // before.
        if (since >= kDoubleClickMs) lastClickRow = -1;
        pressedBefore_ = since < patience ? pressedOn_ : SDL_FRect{};
        pressedOn_ = {};
        byFinger = touchPress = touchDown = event.button.which == SDL_TOUCH_MOUSEID;
        // The panel and the help areas are those of the last frame, as this frame's widgets have
        // not run yet. A finger on the panel makes no press at all.
        touchOnHelp = byFinger && render::covers(helpPanel, mouseX, mouseY);
        touchAsks = byFinger && std::ranges::any_of(lastHelpAreas, [this](const SDL_FRect& area) {
                        return render::covers(area, mouseX, mouseY);
                    });
        pressed = held = !touchOnHelp;
        touchMode = 0;
        touchScrolled = false;
        // A new press stops a list that is still gliding.
        inertia = 0;
        if (touchDown) {
            touchStartX = mouseX;
            touchStartY = mouseY;
            // Zero marks that no scrolling move has been timed yet; touchMoved and startFling both
            // test for it.
            touchLastNs = 0;
        }
        break;
    }
    case SDL_EVENT_MOUSE_BUTTON_UP:
        if (event.button.button != SDL_BUTTON_LEFT) break;
        mouseX = event.button.x;
        mouseY = event.button.y;
        released = true;
        held = false;
        if (touchDown && touchMode == 1) {
            touchScrolled = true;
            startFling(timeOf(event));
        }
        touchDown = false;
        break;
    case SDL_EVENT_MOUSE_WHEEL: wheel += event.wheel.y; break;
    default: break;
    }
}

void Ui::keyPressed(const SDL_KeyboardEvent& event) {
    keyDown = true;
    switch (event.key) {
    case SDLK_BACKSPACE: {
        ++backspaces;
        SDL_Window* window = SDL_GetKeyboardFocus();
        // While text is being entered, Backspace only counts for the field and does not leave the
        // page.
        if (!window || !SDL_TextInputActive(window)) back = true;
        break;
    }
    case SDLK_TAB: tab += event.mod & SDL_KMOD_SHIFT ? -1 : 1; break;
    case SDLK_RETURN:
    case SDLK_SPACE:
    case SDLK_KP_ENTER: activate |= !event.repeat; break; // who holds it answers no question that it opens
    case SDLK_ESCAPE: back = true; break;
    case SDLK_PAGEUP: --page; break;
    case SDLK_PAGEDOWN: ++page; break;
    case SDLK_RIGHT: ++navX; break;
    case SDLK_LEFT: --navX; break;
    case SDLK_DOWN: ++navY; break;
    case SDLK_UP: --navY; break;
    default: break;
    }
}

// A touch first moves a little without meaning anything; then it either scrolls or goes sideways for good.
void Ui::touchMoved(std::uint64_t now) {
    if (touchMode == 0) {
        // At two pixels per point the slop is 20 pixels. A finger 24 down and 10 across scrolls,
        // 10 down and 24 across goes sideways, and equal distances scroll.
        const float slop = 10 * pixelsPerPoint(SDL_GetRenderWindow(renderer)); // thresholds are in points
        const float dx = std::abs(mouseX - touchStartX);
        const float dy = std::abs(mouseY - touchStartY);
        if (dy > slop && dy >= dx) {
            touchMode = 1;
            pressedId = dragId = -1; // it no longer clicks or drags anything
            scrollBarDrag = false;
            // Scrolling starts from here, so the way through the slop does not make the content
            // jump.
            touchLastY = mouseY;
            touchVelocity = 0;
        } else if (dx > slop) {
            touchMode = 2;
        }
    }
    if (touchMode != 1) return;
    const float distance = mouseY - touchLastY;
    const double seconds = static_cast<double>(now - touchLastNs) / 1e9;
    // Nearly simultaneous events would give absurd speeds and are left out. The rest are smoothed:
    // at 1000 pixels per second, a move of 12 pixels in 8 ms (1500) makes 1200.
    if (touchLastNs != 0 && seconds > 0.0005)
        touchVelocity = 0.6f * touchVelocity + 0.4f * static_cast<float>(distance / seconds);
    touchAccum += distance;
    touchLastY = mouseY;
    touchLastNs = now;
}

void Ui::startFling(std::uint64_t now) {
    const float density = pixelsPerPoint(SDL_GetRenderWindow(renderer));
    // A finger that lay still for 100 ms before it was lifted, or that moved slowly, leaves the
    // content where it is.
    const bool rested = touchLastNs == 0 || now - touchLastNs >= 100'000'000;
    inertia = rested || std::abs(touchVelocity) <= 150 * density
                  ? 0
                  : std::clamp(touchVelocity, -4000 * density, 4000 * density);
}

void Ui::beginFrame() {
    if (inScroll) closeScroll(); // left open by a page that threw
    widgetCount = 0;
    hotId = -1;
    if (render::gDrawnItems) render::gDrawnItems->clear();
    if (testPointer_) {
        mouseX = testPointer_->x;
        mouseY = testPointer_->y;
    }
    SDL_SetRenderDrawBlendMode(renderer, SDL_BLENDMODE_BLEND);

    const std::uint64_t now = SDL_GetTicksNS();
    // The cap of a tenth of a second keeps a fling from leaping after a long frame.
    const float seconds =
        lastFrameNs == 0 ? 0
                         : std::min(static_cast<float>(static_cast<double>(now - lastFrameNs) / 1e9), 0.1f);
    lastFrameNs = now;
    touchPending = touchAccum;
    touchAccum = 0;
    if (inertia != 0 && !touchDown) {
        touchPending += inertia * seconds;
        // The decay goes by time, not by frames: about 3 percent of the speed is left after a
        // second. Below 30 pixels per second it ends.
        inertia *= std::exp(-3.5f * seconds);
        if (std::abs(inertia) < 30) inertia = 0;
    }

    // The count of the last frame has to serve, since this frame's widgets have not been numbered
    // yet.
    if (lastWidgetCount > 0 && focusHold == 0) focus = std::clamp(focus, 0, lastWidgetCount - 1);
}

void Ui::endFrame() {
    lastHelpAreas = std::exchange(helpAreas, {});
    helpPanel = {};
    if (!tip.empty()) drawHelpPanel();

    // What is not asked about in a frame drops out here, and its time starts afresh when it
    // returns.
    stoodBefore_ = std::exchange(standing_, {});
    if (focusHold > 0) --focusHold;
    focusMoved = false;
    const std::int32_t step = navY + navX + tab;
    if (widgetCount > 0 && step != 0) {
        // The second modulo is for steps backwards: with five widgets, focus 0 and step -1 give
        // -1, then 4.
        focus = ((focus + step) % widgetCount + widgetCount) % widgetCount;
        focusMoved = true;
    }
    if (!held) scrollBarDrag = false;
    lastWidgetCount = widgetCount;
    // Only now have all widgets of the frame had the chance to match the release with pressedId.
    if (released) {
        pressedId = dragId = -1;
        touchScrolled = false;
        if (!touchDown) touchPress = false;
    }

    touchPending = wheel = 0;
    moved = pressed = released = false;
    navY = navX = tab = page = 0;
    activate = back = keyDown = false;
    textInput.clear();
    backspaces = 0;
    // This comes after the reset, which would wipe the replayed input. Events may wait again: of
    // two quick clicks in one place, the second is taken for the next frame, and a third waits for
    // the one after.
    for (const SDL_Event& event : std::exchange(waiting_, {})) handleEvent(event);
}

// Widgets scrolled out of the view cannot be hovered.
bool Ui::inOpenView(float x, float y) const {
    return !inScroll || render::covers(scrollView, x, y);
}

bool Ui::hovered(const SDL_FRect& rect) const {
    return render::covers(rect, mouseX, mouseY) && inOpenView(mouseX, mouseY);
}

bool Ui::hasStood(const SDL_FRect& place, std::string_view what) {
    const std::uint64_t now = SDL_GetTicks();
    const auto before = std::ranges::find_if(stoodBefore_, [&](const Standing& each) {
        return each.what == what && SDL_RectsEqualFloat(&each.place, &place);
    });
    // The time carries over from frame to frame while place and text stay exactly the same.
    const std::uint64_t since = before == stoodBefore_.end() ? now : before->since;
    standing_.push_back({place, std::string(what), since});
    // A click is judged by when its press came, not its release. With patience 400, something
    // there since 1000 ignores a press at 1300 even if it is released at 1500.
    return patience == 0 || (pressed || released ? lastClickMs : now) >= since + patience;
}

bool Ui::touchStartedIn(const SDL_FRect& rect) const {
    return render::covers(rect, touchStartX, touchStartY) && inOpenView(touchStartX, touchStartY);
}

bool Ui::pressAndRelease(std::int32_t id, bool over) {
    if (!over) return false;
    // Only a moving pointer takes the focus, so one at rest does not undo the arrow keys.
    if (moved) focus = id;
    if (pressed) {
        pressedId = focus = id;
        // A press on any widget between two clicks on a list row breaks the double click.
        lastClickRow = -1;
    }
    return released && pressedId == id;
}

bool Ui::takesPress(const SDL_FRect& rect, bool button) {
    if (!pressed || !hovered(rect)) return false;
    // The first widget to ask is noted as what the press met; later ones in the frame only get the
    // outcome. Clearing `pressed` takes the press from them too.
    if (pressedOn_.w == 0) {
        pressedOn_ = rect;
        const bool same = rect.x == pressedBefore_.x && rect.y == pressedBefore_.y; // it may have grown
        pressed = button || same || !render::covers(pressedBefore_, mouseX, mouseY);
    }
    return pressed;
}

void Ui::noteFocus(std::int32_t id, const SDL_FRect& rect) {
    if (!inScroll || id != focus) return;
    focusRect = rect;
    focusInView = true;
}

Ui::Interaction Ui::interact(const SDL_FRect& rect, bool button) {
    Interaction it;
    it.id = nextId();
    noteFocus(it.id, rect);
    it.over = hovered(rect);
    // This may clear `pressed`, so it comes before pressAndRelease, which would otherwise remember
    // this widget as pressed. The focus is read last because that call may move it here.
    takesPress(rect, button);
    it.clicked = pressAndRelease(it.id, it.over);
    it.focused = focus == it.id;
    return it;
}

bool Ui::asksForHelp() const {
    // The finger must go down and come up in the same area; sliding onto a mark asks nothing.
    return byFinger && touchAsks && !touchOnHelp &&
           std::ranges::any_of(lastHelpAreas,
                               [&](const SDL_FRect& area) { return hovered(area) && touchStartedIn(area); });
}

Ui::Interaction Ui::interactRow(const SDL_FRect& row) {
    Interaction it = interact(row, false);
    // Only the click is withheld: the row has still taken its number and the focus.
    it.clicked = it.clicked && !asksForHelp();
    return it;
}

bool Ui::takeActivate(const Interaction& it) {
    // The focus is tested first, so other widgets leave `activate` for the one that has it.
    return it.focused && std::exchange(activate, false);
}

} // namespace vyr::platform
