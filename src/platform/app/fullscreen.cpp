// The fullscreen setting follows every switch: by the program, by a shortcut or by the desktop.
#include "platform/app/app.h"
#include "platform/base/window_mode.h"

namespace vyr::platform {

void App::setFullscreen(bool on) {
    // Stored before the switch, so the window event that follows finds the setting equal and does
    // not save a second time.
    settings.fullscreen = on;
    window_mode::setFullscreen(window, on);
    persistSettings();
}

bool App::handleFullscreenShortcut(const SDL_Event& event) {
    if (event.type == SDL_EVENT_WINDOW_ENTER_FULLSCREEN || event.type == SDL_EVENT_WINDOW_LEAVE_FULLSCREEN) {
        systemFullscreenSeen = true;
        const bool entered = event.type == SDL_EVENT_WINDOW_ENTER_FULLSCREEN;
        if (settings.fullscreen != entered) {
            settings.fullscreen = entered;
            persistSettings();
        }
        // False, because the event is only observed here and still goes on to inputEvent.
        return false;
    }
    if (event.type != SDL_EVENT_KEY_DOWN && event.type != SDL_EVENT_KEY_UP) return false;

    const SDL_Keycode key = event.key.key;
    // The other modifiers must be up: Ctrl+Alt+Enter is left to the game or the menu.
    const bool shift = event.key.mod & SDL_KMOD_SHIFT, ctrl = event.key.mod & SDL_KMOD_CTRL;
    const bool alt = event.key.mod & SDL_KMOD_ALT, command = event.key.mod & SDL_KMOD_GUI;
    const bool altEnter = (key == SDLK_RETURN || key == SDLK_KP_ENTER) && alt && !shift && !ctrl && !command;
    const bool ctrlCommandF = key == SDLK_F && ctrl && command && !shift && !alt;
    if (!altEnter && !ctrlCommandF) return false;

    // Repeats and the release are swallowed, too, but only the first press switches.
    if (event.type == SDL_EVENT_KEY_DOWN && !event.key.repeat) {
        if (altEnter) setFullscreen(!settings.fullscreen);
        // Some desktops switch by themselves on this one: wait for their event.
        if (ctrlCommandF) fullscreenShortcutPending = true;
    }
    return true;
}

void App::finishFullscreenShortcut() {
    // Runs after the events of a pass. If the desktop's own switch was among them, a second one
    // would undo it; if not, the program switches itself. Both flags last for one pass.
    if (fullscreenShortcutPending && !systemFullscreenSeen) setFullscreen(!settings.fullscreen);
    fullscreenShortcutPending = systemFullscreenSeen = false;
}

} // namespace vyr::platform
