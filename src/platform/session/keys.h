// The keys of a running game: one table, and lookups over it.
#pragma once

#include <SDL3/SDL_keycode.h>
#include <SDL3/SDL_scancode.h>

#include <cstdint>
#include <span>

namespace vyr::platform {

enum class KeyAction : std::int32_t {
    None,
    Stop,
    Deploy,
    AttackMove,
    Scatter,
    Guard,
    Retreat,
    RepairMode,
    SellMode,
    MakePrimary,
    CentreOnBase,
    SelectNextUnit,
    SelectAllOnScreen,
    CentreOnSelection,
    InGameMenu,
    TurnCameraLeft,
    TurnCameraRight,
    TiltCameraUp,
    TiltCameraDown,
    ResetCamera,
};

// What a key means depends on the mouse controls and on the view.
struct KeyContext {
    bool modern = false;
    bool view3d = false;
};

struct KeyBinding {
    enum class Controls : std::int32_t { Any, Original, Modern };
    enum class View : std::int32_t { Any, Flat, ThreeD };

    KeyAction action;
    SDL_Scancode scancode;
    bool shift;
    Controls controls;
    View view;
    bool flag; // nobody reads it yet
    const char* label;

    bool fits(KeyContext context) const;
};
std::span<const KeyBinding> keyBindings();

KeyAction resolveKey(SDL_Scancode scancode, SDL_Keymod modifiers, KeyContext context);
bool actionHeld(KeyAction action, std::span<const bool> keyboard, KeyContext context);
SDL_Scancode actionScancode(KeyAction action, KeyContext context); // unknown: no key

} // namespace vyr::platform
