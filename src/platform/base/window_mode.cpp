/*
 * Switches the window between windowed and fullscreen, either through SDL or by stretching a
 * borderless window over the display. setFullscreen() picks the way from the style; coverDisplay()
 * notes the window's place and uncoverDisplay() puts it back. The module's variables hold the
 * settings and whether the borderless form is on, so they describe a single window. The style, gap
 * and topmost setters only store a value, which is used at the next switch or change of focus.
 */
#include "platform/base/window_mode.h"

#include "platform/base/environment.h"

#include <SDL3/SDL_log.h>

#include <algorithm>
#include <string_view>

namespace vyr::platform::window_mode {

namespace {

Style gStyle = Style::Desktop;
int gGap = 0;
bool gTopmost = false;
bool gEmulated = false; // a borderless window covers the display
// Filled by coverDisplay(). A width or height of 0 means that nothing was saved, and the size and
// place are then left alone.
SDL_Rect gSaved{};      // the window before that
bool gSavedMaximized = false;

void coverDisplay(SDL_Window* window) {
    // Leaves SDL's fullscreen first, so that the place noted below is meant to be the window's and
    // not the display's.
    if (SDL_GetWindowFlags(window) & SDL_WINDOW_FULLSCREEN) SDL_SetWindowFullscreen(window, false);
    gSavedMaximized = SDL_GetWindowFlags(window) & SDL_WINDOW_MAXIMIZED;
    // A maximised window would report its maximised size. It is restored, and SDL_SyncWindow waits
    // for that because the system may act on requests later; the flag lets uncoverDisplay()
    // maximise it again.
    if (gSavedMaximized) {
        SDL_RestoreWindow(window);
        SDL_SyncWindow(window);
    }
    SDL_GetWindowPosition(window, &gSaved.x, &gSaved.y);
    SDL_GetWindowSize(window, &gSaved.w, &gSaved.h);

    // Wayland lets no program place its windows.
    const char* driver = SDL_GetCurrentVideoDriver();
    const bool placeable = !driver || std::string_view(driver) != "wayland";
    SDL_Rect display{};
    // The tests run in this order so that no bounds are asked for on Wayland. An empty size counts
    // as a failure too.
    if (!placeable || !SDL_GetDisplayBounds(SDL_GetDisplayForWindow(window), &display) || display.w <= 0 ||
        display.h <= 0) {
        SDL_Log("Window: display bounds unavailable (%s) - SDL fullscreen instead",
                placeable ? SDL_GetError() : "wayland");
        // gEmulated stays false on this path, so isFullscreen() goes by SDL's flag and
        // setFullscreen() leaves through SDL.
        SDL_SetWindowFullscreen(window, true);
        return;
    }
    SDL_SetWindowResizable(window, false);
    SDL_SetWindowBordered(window, false);
    SDL_SetWindowPosition(window, display.x, display.y);
    // On a display 1080 high, a gap of 2 gives a window of 1078 and a gap of -1 one of 1081, a row
    // beyond the edge. The gap is dropped if the display is not more than 64 rows higher than it.
    SDL_SetWindowSize(window, display.w, display.h - (display.h > gGap + 64 ? gGap : 0));
    SDL_SyncWindow(window);
    gEmulated = true;
    // Without a gap the window isn't put on top; onFocus() keeps to the same rule.
    if (gTopmost && gGap != 0) SDL_SetWindowAlwaysOnTop(window, true);
}

void uncoverDisplay(SDL_Window* window) {
    if (gTopmost) SDL_SetWindowAlwaysOnTop(window, false);
    SDL_SetWindowBordered(window, true);
    SDL_SetWindowResizable(window, true);
    // The size is set before maximising, so that a later restore finds the old window. A window
    // that was not maximised gets its position once more after the sync.
    if (gSaved.w > 0 && gSaved.h > 0) {
        SDL_SetWindowSize(window, gSaved.w, gSaved.h);
        SDL_SetWindowPosition(window, gSaved.x, gSaved.y);
    }
    SDL_SyncWindow(window);
    if (gSavedMaximized)
        SDL_MaximizeWindow(window);
    else if (gSaved.w > 0 && gSaved.h > 0)
        SDL_SetWindowPosition(window, gSaved.x, gSaved.y); // its new border may have pushed it away
    SDL_SyncWindow(window);
    gEmulated = false;
}

} // namespace

Style resolveStyle(const std::string& text) {
    return environmentOr("VYR_FULLSCREEN_STYLE", text) == "window" ? Style::Window : Style::Desktop;
}

// Only the exact texts "-1", "1" and "2" count; another one, such as "3", gives 0, although
// setGap() takes up to 8.
int resolveGap(const std::string& text) {
    const std::string value = environmentOr("VYR_FULLSCREEN_GAP", text);
    return value == "-1" ? -1 : value == "1" ? 1 : value == "2" ? 2 : 0;
}

bool resolveTopmost(const std::string& text) {
    const std::string value = environmentOr("VYR_FULLSCREEN_TOPMOST", text);
    return value == "on" || value == "1";
}

void setStyle(Style style) {
    gStyle = style;
}
Style style() {
    return gStyle;
}
void setGap(int rows) {
    gGap = std::clamp(rows, -1, 8);
}
int gap() {
    return gGap;
}
void setTopmost(bool on) {
    gTopmost = on;
}
bool topmost() {
    return gTopmost;
}

const char* styleName(Style style) {
    return style == Style::Window ? "window (borderless, display-sized)" : "desktop (SDL fullscreen)";
}

bool isFullscreen(SDL_Window* window) {
    // The borderless window doesn't carry SDL's fullscreen flag, so gEmulated has to answer for
    // it.
    return gEmulated || (window && (SDL_GetWindowFlags(window) & SDL_WINDOW_FULLSCREEN));
}

void setFullscreen(SDL_Window* window, bool on) {
    if (!window) return;
    // Leaving goes through SDL when the borderless form is not on, also in Window style, because
    // coverDisplay() may have fallen back to SDL's fullscreen. Asking again for a borderless
    // window that is already on skips coverDisplay(), which would save the covering size as the
    // window's own.
    if (gStyle == Style::Desktop || (!on && !gEmulated))
        SDL_SetWindowFullscreen(window, on);
    else if (on && !gEmulated)
        coverDisplay(window);
    else if (!on)
        uncoverDisplay(window);
    // Some window managers take the keyboard away when a border comes or goes.
    if (gStyle == Style::Window) SDL_RaiseWindow(window);
    logWindowState(window, on ? "fullscreen requested" : "windowed requested");
}

// The window stays on top only while it has the focus, so that it does not lie over the program
// the user has switched to.
void onFocus(SDL_Window* window, bool gained) {
    if (!window || !gTopmost || !gEmulated || gGap == 0) return;
    SDL_SetWindowAlwaysOnTop(window, gained);
    SDL_Log("Window: always-on-top %s (fullscreenTopmost, focus %s)", gained ? "on" : "off",
            gained ? "gained" : "lost");
}

void logWindowState(SDL_Window* window, const char* why) {
    if (!window) return;
    // Zeroed because the results of the calls below are not tested; a failed one can then log
    // zeros.
    SDL_Rect place{}, display{};
    int pixelW = 0, pixelH = 0;
    SDL_GetWindowPosition(window, &place.x, &place.y);
    SDL_GetWindowSize(window, &place.w, &place.h);
    SDL_GetWindowSizeInPixels(window, &pixelW, &pixelH);
    const SDL_DisplayID id = SDL_GetDisplayForWindow(window);
    SDL_GetDisplayBounds(id, &display);
    const SDL_WindowFlags flags = SDL_GetWindowFlags(window);
    // Gives an empty text for a flag that is not set, so each %s has an argument.
    const auto word = [&](SDL_WindowFlags flag, const char* text) { return flags & flag ? text : ""; };
    SDL_Log("Window (%s): %dx%d points at %d,%d, %dx%d pixels, display %d bounds %dx%d at %d,%d scale %.2f, "
            "flags:%s%s%s%s%s, fullscreen mode: %s, style %s%s, fullscreenGap %d",
            why, place.w, place.h, place.x, place.y, pixelW, pixelH, static_cast<int>(id), display.w,
            display.h, display.x, display.y, SDL_GetWindowDisplayScale(window),
            word(SDL_WINDOW_FULLSCREEN, " fullscreen"), word(SDL_WINDOW_BORDERLESS, " borderless"),
            word(SDL_WINDOW_MAXIMIZED, " maximized"), word(SDL_WINDOW_HIGH_PIXEL_DENSITY, " hidpi"),
            word(SDL_WINDOW_HIDDEN, " hidden"),
            SDL_GetWindowFullscreenMode(window) ? "exclusive display mode" : "desktop (none set)",
            styleName(gStyle), gEmulated ? ", emulated on" : "", gGap);
}

} // namespace vyr::platform::window_mode
