// Windowed or fullscreen. Fullscreen is the system's own, or a borderless window over the whole display.
// Main thread only.
#pragma once

#include <SDL3/SDL_video.h>

#include <string>

namespace vyr::platform::window_mode {

enum class Style { Desktop, Window };

// From the settings of these names; VYR_FULLSCREEN_STYLE, _GAP and _TOPMOST replace them.
Style resolveStyle(const std::string& text);
int resolveGap(const std::string& text);
bool resolveTopmost(const std::string& text);

void setStyle(Style style);
Style style();
void setGap(int rows); // left free below a borderless window, -1 to 8
int gap();
void setTopmost(bool on);
bool topmost();
const char* styleName(Style style);

// Every switch of the program goes through here.
void setFullscreen(SDL_Window* window, bool on);
bool isFullscreen(SDL_Window* window);
void onFocus(SDL_Window* window, bool gained);
void logWindowState(SDL_Window* window, const char* why);

} // namespace vyr::platform::window_mode
