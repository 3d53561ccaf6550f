// Input from the environment in place of a player: for demonstrations, pictures and tests. The events pass
// through handleEvent like real ones. Times are seconds of running game.
#include "platform/base/environment.h"
#include "platform/base/mouse_events.h"
#include "platform/session/session.h"

#include <SDL3/SDL_keyboard.h>
#include <SDL3/SDL_log.h>
#include <SDL3/SDL_mouse.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdio>
#include <cstring>
#include <numbers>

namespace vyr::platform {

namespace {

// One entry of VYR_DEMO_INPUT. What v holds depends on the kind: Wheel has steps, x and y; Keys
// has its length in seconds; Drag has the start, the end and the length; Minimap has x and y. So
// "12:drag:100:200:300:200:0.5" holds the right button from second 12 to 12.5 while the pointer
// goes 200 to the right.
struct DemoItem {
    enum Kind { Wheel, Keys, Drag, Minimap } kind;
    double time;
    std::array<float, 5> v{};
    int scroll = 0; // 1 left, 2 right, 4 up, 8 down
};

// One entry of VYR_DEMO_CLICKS. The keys count for this click alone and are taken back after it.
struct DemoClick {
    double time;
    Uint8 button, count;
    float x, y;
    SDL_Keymod keys;
    bool attackMove;
};

// A value that goes from one number to another while e goes from 0 to 1. It is on only if all its
// numbers could be read, so a half-written entry moves nothing.
struct Track {
    bool on = false;
    float from = 0, to = 0;
    float at(float e) const { return std::lerp(from, to, e); }
};
// One movement of the view, started once after the delay. The switch of y is not used: x.on stands
// for both, as their numbers come together.
struct CameraMove {
    bool on = false;
    double duration = 10, delay = 0;
    Track zoom, x, y, yaw, tilt; // the last two in degrees
};

// Calls `read` for each entry of a list separated by semicolons.
template<class Read> void forEntries(const std::string& script, Read read) {
    // Without a further semicolon `end` is the size of the script and `at` goes one past it, which
    // ends the loop. The text given to `read` lives only during the call and must not be kept.
    // Empty entries are passed on too; the readers drop them, as they find no time in them.
    for (std::size_t at = 0; at < script.size();) {
        const std::size_t end = std::min(script.find(';', at), script.size());
        read(script.substr(at, end - at).c_str());
        at = end + 1;
    }
}

std::vector<DemoItem> readItems() {
    std::vector<DemoItem> items;
    forEntries(environment("VYR_DEMO_INPUT"), [&](const char* entry) {
        DemoItem item{};
        char kind[16] = "", rest[128] = "", words[64] = "";
        // The widths are one less than the buffers, to leave room for the closing zero. A missing
        // rest is let through here and fails in the scan of its kind; an unknown kind leaves
        // `valid` false.
        if (std::sscanf(entry, "%lf:%15[^:]:%127s", &item.time, kind, rest) < 2) return;
        auto& v = item.v;
        bool valid = false;
        if (!std::strcmp(kind, "wheel")) {
            item.kind = DemoItem::Wheel;
            valid = std::sscanf(rest, "%f:%f:%f", &v[0], &v[1], &v[2]) == 3;
        } else if (!std::strcmp(kind, "keys")) {
            item.kind = DemoItem::Keys;
            valid = std::sscanf(rest, "%63[^:]:%f", words, &v[0]) == 2;
            constexpr std::array kWords{"left", "right", "up", "down"};
            // The place in kWords is the bit of `scroll`: "left+up" gives 1 | 4 = 5. The words may
            // be joined in any way and order.
            for (std::size_t i = 0; i < kWords.size(); ++i)
                if (std::strstr(words, kWords[i])) item.scroll |= 1 << i;
        } else if (!std::strcmp(kind, "drag")) {
            item.kind = DemoItem::Drag;
            valid = std::sscanf(rest, "%f:%f:%f:%f:%f", &v[0], &v[1], &v[2], &v[3], &v[4]) == 5;
        } else if (!std::strcmp(kind, "minimap")) {
            item.kind = DemoItem::Minimap;
            valid = std::sscanf(rest, "%f:%f", &v[0], &v[1]) == 2;
        }
        if (valid) items.push_back(item);
    });
    if (!environment("VYR_DEMO_INPUT").empty()) SDL_Log("VYR_DEMO_INPUT: %zu items", items.size());
    return items;
}

std::vector<DemoClick> readClicks() {
    std::vector<DemoClick> clicks;
    forEntries(environment("VYR_DEMO_CLICKS"), [&](const char* entry) {
        DemoClick click{};
        char button = 0, word[32] = "";
        // The last word is optional, so four fields are enough.
        if (std::sscanf(entry, "%lf:%c:%f:%f:%31s", &click.time, &button, &click.x, &click.y, word) < 4)
            return;
        // Looks anywhere in the word, so that "shift+dbl" means a double click with shift held.
        const auto has = [&](const char* text) { return std::strstr(word, text) != nullptr; };
        click.button = button == 'R' ? SDL_BUTTON_RIGHT : SDL_BUTTON_LEFT;
        click.count = has("dbl") ? 2 : 1;
        click.attackMove = has("amove");
        click.keys =
            static_cast<SDL_Keymod>((has("shift") ? SDL_KMOD_LSHIFT : 0) |
                                    (has("ctrl") ? SDL_KMOD_LCTRL : 0) | (has("alt") ? SDL_KMOD_LALT : 0));
        clicks.push_back(click);
    });
    if (!environment("VYR_DEMO_CLICKS").empty()) SDL_Log("VYR_DEMO_CLICKS: %zu clicks", clicks.size());
    return clicks;
}

CameraMove readMove() {
    CameraMove move;
    const std::string script = environment("VYR_CAMERA_MOVE");
    // Any text switches the move on, but without a complete track it changes neither angle nor
    // zoom.
    move.on = !script.empty();
    if (move.on) SDL_Log("VYR_CAMERA_MOVE: %s", script.c_str());
    for (std::size_t at = 0; at < script.size();) {
        const std::size_t end = std::min(script.find(',', at), script.size());
        const std::string pair = script.substr(at, end - at);
        at = end + 1;
        const std::size_t equals = pair.find('=');
        if (equals == std::string::npos) continue;
        const std::string key = pair.substr(0, equals);
        const char* value = pair.c_str() + equals + 1;
        // Never zero, as applyCameraMove divides by it. Text that is no number reads as 0 and
        // becomes 0.01 too.
        if (key == "secs") move.duration = std::max(std::atof(value), 0.01);
        if (key == "wait") move.delay = std::max(std::atof(value), 0.0);
        if (key == "zoom") move.zoom.on = std::sscanf(value, "%f:%f", &move.zoom.from, &move.zoom.to) == 2;
        if (key == "yaw") move.yaw.on = std::sscanf(value, "%f:%f", &move.yaw.from, &move.yaw.to) == 2;
        if (key == "tilt") move.tilt.on = std::sscanf(value, "%f:%f", &move.tilt.from, &move.tilt.to) == 2;
        // In cells, both starts before both ends: "at=10:20:30:40" leads from cell (10, 20) to
        // (30, 40).
        if (key == "at")
            move.x.on =
                std::sscanf(value, "%f:%f:%f:%f", &move.x.from, &move.y.from, &move.x.to, &move.y.to) == 4;
    }
    return move;
}

} // namespace

// Logs the camera first, then sends what falls into this frame. A frame covers its beginning but
// not its end, so neighbouring frames neither miss an item nor start it twice.
void Session::applyDemoInput(double seconds) {
    static const std::string log = environment("VYR_CAMERA_LOG");
    // The time is zero only at the beginning, so a file that could not be opened is not tried
    // again in every frame.
    if (!cameraLog_ && cameraLogTime_ == 0 && !log.empty()) {
        cameraLog_.reset(std::fopen(log.c_str(), "w"));
        if (cameraLog_) std::fputs("t,dt,x,y,zoom,yaw,tilt\n", cameraLog_.get());
    }
    if (cameraLog_) {
        std::fprintf(cameraLog_.get(), "%.4f,%.4f,%.3f,%.3f,%.4f,%.4f,%.4f\n", cameraLogTime_, seconds,
                     static_cast<double>(camera.x), static_cast<double>(camera.y),
                     static_cast<double>(camera.zoom / density), static_cast<double>(look3d_.yaw),
                     static_cast<double>(look3d_.tilt));
        // Written out at once, so that the rows survive a program that is ended from outside.
        std::fflush(cameraLog_.get());
    }
    cameraLogTime_ += seconds;

    static const std::vector<DemoItem> items = readItems();
    if (items.empty()) return;
    const double before = demoClock_, now = demoClock_ += seconds;
    // Built anew in each frame from the Keys items that are running; with none left the scrolling
    // stops.
    demoScroll_ = 0;
    for (const DemoItem& item : items) {
        const auto& v = item.v;
        const bool starts = before <= item.time && item.time < now;
        switch (item.kind) {
        case DemoItem::Wheel:
            // One event for each step, as a wheel sends them: -3 gives three events of -1. Less
            // than half a step still counts as one.
            for (int i = std::max(static_cast<int>(std::lround(std::abs(v[0]))), 1); starts && i > 0; --i) {
                SDL_Event event{};
                event.type = SDL_EVENT_MOUSE_WHEEL;
                event.wheel.y = v[0] > 0 ? 1 : -1;
                event.wheel.mouse_x = v[1];
                event.wheel.mouse_y = v[2];
                handleEvent(event);
            }
            break;
        case DemoItem::Keys:
            // It is enough that the frame and the hold overlap, so a hold shorter than a frame is
            // not lost. Items at the same time add up.
            if (item.time < now && before < item.time + static_cast<double>(v[0])) demoScroll_ |= item.scroll;
            break;
        case DemoItem::Drag: {
            const auto duration = static_cast<double>(v[4]);
            if (item.time >= now || before >= item.time + duration) break;
            const auto at = [&](double time) {
                const auto t = static_cast<float>(std::clamp((time - item.time) / duration, 0.0, 1.0));
                return SDL_FPoint{std::lerp(v[0], v[2], t), std::lerp(v[1], v[3], t)};
            };
            if (starts) handleEvent(mouseButtonEvent(true, v[0], v[1], SDL_BUTTON_RIGHT));
            // The movement begins no earlier than the drag does. For a drag of one second from x
            // 100 to 300 that starts at 2.0, the frame from 2.4 to 2.5 goes from 180 to 200 and
            // reports 20.
            const SDL_FPoint to = at(now), from = at(std::max(before, item.time));
            handleEvent(mouseMoveEvent(to.x, to.y, to.x - from.x, to.y - from.y));
            // Only one frame reaches the end, since the next is turned away above; the button is
            // therefore released once. A short drag can be pressed, moved and released in a single
            // frame.
            if (now >= item.time + duration)
                handleEvent(mouseButtonEvent(false, to.x, to.y, SDL_BUTTON_RIGHT));
            break;
        }
        case DemoItem::Minimap:
            if (!starts) break;
            handleEvent(mouseButtonEvent(true, v[0], v[1]));
            handleEvent(mouseButtonEvent(false, v[0], v[1]));
            break;
        }
    }
}

void Session::applyDemoClicks(double seconds) {
    static const std::vector<DemoClick> clicks = readClicks();
    if (clicks.empty()) return;
    const double before = std::exchange(clickClock_, clickClock_ + seconds);
    for (const DemoClick& click : clicks) {
        if (click.time < before || click.time >= clickClock_) continue;
        // Mouse button events carry no modifier keys, so SDL's own state is changed around them
        // and then put back for the real keyboard.
        const SDL_Keymod keys = SDL_GetModState();
        SDL_SetModState(click.keys);
        handleEvent(mouseMoveEvent(click.x, click.y));
        // After the movement and before the press, which has to find this mode. A double click is
        // one press and release with a count of 2.
        if (click.attackMove && ruleAttackMove()) input.attackMove = true;
        handleEvent(mouseButtonEvent(true, click.x, click.y, click.button, click.count));
        handleEvent(mouseButtonEvent(false, click.x, click.y, click.button, click.count));
        SDL_SetModState(keys);
    }
}

// Places the view by the clock and not by steps, so the path is the same at any frame rate.
void Session::applyCameraMove(double seconds) {
    static const CameraMove move = readMove();
    if (!move.on) return;
    cameraClock_ += seconds;
    if (cameraClock_ < move.delay) return;
    // Stays at 1 after the end, so the view is held there from then on.
    const auto s = static_cast<float>(std::clamp((cameraClock_ - move.delay) / move.duration, 0.0, 1.0));
    // Starts and stops gently: a quarter of the time gives 0.16 of the way, half of it gives 0.5.
    const float e = s * s * (3 - 2 * s);
    constexpr float kDegree = std::numbers::pi_v<float> / 180;
    if (move.yaw.on) look3d_.yaw = move.yaw.at(e) * kDegree;
    if (move.tilt.on) {
        look3d_.tilt = std::clamp(move.tilt.at(e), 0.0f, 66.0f) * kDegree;
        look3d_.manualTilt = true;
    }
    const float w = static_cast<float>(fieldWidth) / 2, h = static_cast<float>(fieldHeight) / 2;
    // The middle of the view, taken before the zoom changes. Without "at" it stays where it is,
    // and the zoom goes around it.
    float x = camera.x + w / camera.zoom, y = camera.y + h / camera.zoom;
    if (move.x.on) {
        x = move.x.at(e) * 32;
        y = move.y.at(e) * 32;
    }
    if (move.zoom.on && !classicOn()) camera.zoom = move.zoom.at(e) * density;
    // Back from the middle to the corner, with the new zoom: for a middle of 1000 and w of 400 the
    // corner is 600 at zoom 1 and 800 at zoom 2.
    camera.x = x - w / camera.zoom;
    camera.y = y - h / camera.zoom;
}

} // namespace vyr::platform
