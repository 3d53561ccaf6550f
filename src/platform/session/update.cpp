// What happens between the frame's events and its drawing: the view scrolls, time passes.
#include "platform/base/environment.h"
#include "platform/session/net_play.h"
#include "platform/session/session.h"
#include "render/frame_probe.h"

#include <SDL3/SDL_keyboard.h>
#include <SDL3/SDL_log.h>
#include <SDL3/SDL_mouse.h>
#include <SDL3/SDL_video.h>

#include <algorithm>
#include <cmath>

namespace vyr::platform {

namespace {

constexpr float kStormBand = 96; // world pixels that the view may show beyond the map
// After a stall, a measured frame counts as a quarter of a second at most, so the view does not
// leap.
constexpr double kLongestFrame = 0.25;
constexpr float kTremble = 6; // window points that a resting hand may move the mouse

struct ScreenEdges {
    bool left = false, right = false, top = false, bottom = false;
};

// Which edges the mouse presses against; none while the window does not have the player's attention.
ScreenEdges screenEdges(SDL_Window* window, bool fullscreen) {
    // In a window the mouse must be over it as well; in fullscreen the keyboard focus is enough,
    // as the place is then read from the whole desktop.
    const SDL_WindowFlags needed = SDL_WINDOW_INPUT_FOCUS | (fullscreen ? 0 : SDL_WINDOW_MOUSE_FOCUS);
    if (!window || (SDL_GetWindowFlags(window) & needed) != needed) return {};
    int w = 0, h = 0;
    SDL_GetWindowSize(window, &w, &h);
    float x = 0, y = 0;
    const auto at = [&](float left, float top, float right, float bottom) {
        return ScreenEdges{x < left, x >= right, y < top, y >= bottom};
    };
    const auto width = static_cast<float>(w), height = static_cast<float>(h);
    if (!fullscreen) {
        SDL_GetMouseState(&x, &y);
        if (x < 0 || y < 0 || x >= width || y >= height) return {};
        return at(3, 3, width - 3, height - 3);
    }
    SDL_GetGlobalMouseState(&x, &y);
    SDL_Rect area{0, 0, w, h};
    // Edges are those of the safe area, if the system reports one. With a safe area that begins 30
    // points down, a mouse at 31 becomes 1 and presses the top edge, and one at 10 becomes -20 and
    // does so too.
    if (SDL_Rect safe{}; SDL_GetWindowSafeArea(window, &safe) && safe.w > 0 && safe.h > 0) area = safe;
    int left = 0, top = 0;
    SDL_GetWindowPosition(window, &left, &top);
    x -= static_cast<float>(left + area.x);
    y -= static_cast<float>(top + area.y);
    return at(2, 2, static_cast<float>(area.w - 2), static_cast<float>(area.h - 2));
}

} // namespace

// Settings and layout come first because the moves below use them. A pause still lets sound, the
// camera's bounds and a network game go on; a tactical pause also lets the view move and holds
// back just the passing of time.
void Session::update() {
    if (restartRequested) restart();
    syncGraphics();
    layout();
    disarmAttackMove();
    // Under multiplayer rules the player's own settings must not reach the world.
    if (!world->mpRules) {
        world->rallyEnabled = settings_.rallyPoints;
        world->groupOrderLimit = settings_.orderLimit ? 0 : 64;
    }
    const double seconds = frameSeconds();
    if (audible()) sound.update(soundOut_, sfxVolume());
    if (paused) {
        keepCameraInBounds();                    // another window or look may show more
        if (netPlay_) netPlay_->update(seconds); // the others do not wait
        return;
    }

    scrollView(seconds);
    if (in3d()) turnCamera3d(seconds);
    applyCameraMove(seconds);
    applyDemoClicks(seconds);
    // The moves above may overshoot the map, so the bounds are applied after the last of them.
    keepCameraInBounds();
    if (tacticalPause) {
        // When a tactical pause is no longer available it is cleared, and time passes again within
        // this same frame.
        if (tacticalPauseAvailable()) return;
        tacticalPause = false;
    }
    if (netPlay_)
        netPlay_->update(seconds);
    else
        stepSimulation(seconds);
}

double Session::frameSeconds() {
    // The last time is renewed even when a fixed frame length is used, so going back to measured
    // time does not begin with one long frame.
    const std::uint64_t now = SDL_GetTicksNS(), before = std::exchange(lastFrameNs_, now);
    const double seconds = fixedFrameSeconds > 0
                               ? fixedFrameSeconds
                               : std::min(static_cast<double>(now - before) / 1e9, kLongestFrame);
    if (render::FrameProbe::get().enabled)
        render::FrameProbe::add("dt", static_cast<std::uint64_t>(seconds * 1e9) + 1);
    return seconds;
}

void Session::disarmAttackMove() {
    if (input.attackMove && (paused || !ruleAttackMove() || !anyUnitSelected())) input.attackMove = false;
}

void Session::scrollView(double seconds) {
    SDL_Window* window = renderer_ ? SDL_GetRenderWindow(renderer_) : nullptr;
    const bool* keys = SDL_GetKeyboardState(nullptr);
    // A mouse that has not moved yet may lie anywhere, and one that drags the view gets to the edges with it;
    // neither must push the view.
    float mouseX = 0, mouseY = 0;
    SDL_GetGlobalMouseState(&mouseX, &mouseY);
    // While the view is dragged the starting place follows the mouse, so afterwards the mouse must
    // move more than kTremble again before the edges count. Once set, mouseMoved_ stays set until
    // the next drag.
    if (!mouseAtStart_ || input.dragsView()) {
        mouseAtStart_ = SDL_FPoint{mouseX, mouseY};
        mouseMoved_ = false;
    }
    mouseMoved_ |= std::hypot(mouseX - mouseAtStart_->x, mouseY - mouseAtStart_->y) > kTremble;
    const ScreenEdges edges = config_.interactive && mouseMoved_ && !touchInput
                                  ? screenEdges(window, settings_.fullscreen)
                                  : ScreenEdges{};
    applyDemoInput(seconds);
    // The demo's bits are 1 left, 2 right, 4 up and 8 down. They work without an interactive
    // session, where keys and edges are ignored.
    const auto held = [&](SDL_Scancode key, int demoBit, bool edge) {
        return (config_.interactive && keys[key]) || (demoScroll_ & demoBit) || edge;
    };
    const bool left = held(SDL_SCANCODE_LEFT, 1, edges.left),
               right = held(SDL_SCANCODE_RIGHT, 2, edges.right);
    const bool up = held(SDL_SCANCODE_UP, 4, edges.top), down = held(SDL_SCANCODE_DOWN, 8, edges.bottom);
    scrolling_.dx = right ? 1 : left ? -1 : 0;
    scrolling_.dy = down ? 1 : up ? -1 : 0;

    // World pixels per second. Dividing by the zoom keeps the pace on the screen the same: rate 8
    // at density 1 and zoom 2 gives 240 world pixels, which are 480 on the screen.
    const float speed =
        static_cast<float>(settings_.scrollRate) * 60 * (classicOn() ? 1 : density / camera.zoom);
    // Opposite directions cancel out: left and right together give 0.
    const float dx = static_cast<float>(right - left) * speed, dy = static_cast<float>(down - up) * speed;
    if (settings_.smoothCamera) {
        // The smoother takes a speed and the time, while panView() below takes a distance already
        // multiplied by the time.
        applyCameraSmoothing(static_cast<float>(seconds), dx, dy);
    } else {
        // Drops speed left over from smoothing, which would otherwise still be there when the
        // setting is turned on again.
        smoother.reset();
        panView(dx * static_cast<float>(seconds), dy * static_cast<float>(seconds), true);
    }
}

// The sandstorm over unexplored ground goes on beyond the map, and the view a little way into it.
bool Session::cameraBeyond() const {
    // Read once, at the first call; later changes of the environment have no effect.
    static const bool off = switchValue("VYR_SANDSTORM_OFF") != nullptr;
    return !originalLook() && !look3d_.renderer && settings_.shroudLook == 1 && !off && map_->shroudOn &&
           map_->softShroudOn;
}

Session::Bounds Session::cameraBounds(int mapCells, int viewPixels, float covered) const {
    // How far the view's left or top side can go before the far side shows: 64 cells are 2048
    // pixels, less a view of 800 at zoom 1, which leaves 1248. It is negative when the map is
    // smaller than the view.
    const float room = static_cast<float>(mapCells) * 32 - static_cast<float>(viewPixels) / camera.zoom;
    // Without the storm a small map stays at 0, and the covered part of the view is added: 100
    // covered pixels at zoom 1 turn 1248 into 1348.
    if (!cameraBeyond()) return {0, std::max(room + covered / camera.zoom, 0.0f)};
    // A room of 1248 gives -96 to 1344. A map of 640 in a view of 800 gives -160 to 0, so it may
    // lie anywhere as long as it is wholly in view.
    return room > 0 ? Bounds{-kStormBand, room + kStormBand} : Bounds{room, 0};
}

// The map's last rows can be moved up from under the touch buttons.
Session::Bounds Session::cameraBoundsY() const {
    return cameraBounds(world->height, fieldHeight, touchRowShare * static_cast<float>(fieldHeight));
}

void Session::keepCameraInBounds() {
    if (in3d()) {
        const render::Camera& kept = peek_.kept;
        // If the flat view had to push the camera and nothing has moved it since, the 3D view gets
        // back the place it had before the push.
        if (std::exchange(peek_.pushed, false) && camera.x == kept.x && camera.y == kept.y &&
            camera.zoom == kept.zoom)
            camera = peek_.before;
        return keepCamera3dInBounds();
    }
    const render::Camera before = camera;
    const auto keep = [](float& at, const Bounds& bounds, float& velocity) {
        // The lower bound is applied last, so it wins should the two ever cross.
        const float kept = std::max(std::min(at, bounds.high), bounds.low);
        // A camera stopped by a bound loses its speed, or smoothing would go on pressing against
        // the edge.
        if (std::exchange(at, kept) != kept) velocity = 0;
    };
    const Bounds x = cameraBoundsX(), y = cameraBoundsY();
    keep(camera.x, x, smoother.velocityX.rate);
    keep(camera.y, y, smoother.velocityY.rate);
    // Only the first push is remembered; a later one must not replace the 3D view's own place with
    // one that was already corrected.
    if (look3d_.renderer && !peek_.pushed && (camera.x != before.x || camera.y != before.y)) {
        peek_.pushed = true;
        peek_.before = before;
        peek_.kept = camera;
    }
    // Without scrolling along an axis, the low edge is the one tested.
    scrolling_.atEdgeX = scrolling_.dx > 0 ? camera.x >= x.high : camera.x <= x.low;
    scrolling_.atEdgeY = scrolling_.dy > 0 ? camera.y >= y.high : camera.y <= y.low;
}

} // namespace vyr::platform
