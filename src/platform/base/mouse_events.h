// Mouse events of those who play without a mouse: fingers, scripted runs, checks and demonstrations.
#pragma once

#include <SDL3/SDL_events.h>

namespace vyr::platform {

inline SDL_Event mouseMoveEvent(float x, float y, float dx = 0, float dy = 0) {
    SDL_Event event{};
    event.type = SDL_EVENT_MOUSE_MOTION;
    event.motion.x = x;
    event.motion.y = y;
    event.motion.xrel = dx;
    event.motion.yrel = dy;
    return event;
}

inline SDL_Event mouseButtonEvent(bool down, float x, float y, Uint8 button = SDL_BUTTON_LEFT,
                                  Uint8 clicks = 1) {
    SDL_Event event{};
    event.type = down ? SDL_EVENT_MOUSE_BUTTON_DOWN : SDL_EVENT_MOUSE_BUTTON_UP;
    event.button.button = button;
    event.button.down = down;
    event.button.clicks = clicks;
    event.button.x = x;
    event.button.y = y;
    return event;
}

} // namespace vyr::platform
