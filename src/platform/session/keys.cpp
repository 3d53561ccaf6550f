/*
 * Turns key presses into orders, camera moves and pointer modes, with a table that ties a scancode
 * and Shift state to an action under given controls and view. keyPress takes an event through a
 * fixed chain: Escape ending attack-move, the F9 side switch, attack-move, Escape as Back,
 * doHotkey, and last the control groups. A step that handles the press returns, so what comes
 * later sees only what was left over. The table lookups keep no state; what has to last between
 * presses, such as the armed attack-move and the last group, sits in the session's input.
 */
#include "platform/session/keys.h"

#include "platform/session/session.h"

#include <SDL3/SDL_keyboard.h>
#include <SDL3/SDL_timer.h>

#include <algorithm>

namespace vyr::platform {

namespace {

using Controls = KeyBinding::Controls;
using View = KeyBinding::View;

// The order matters: lookups take the first or the best match.
constexpr KeyBinding kBindings[] = {
    {KeyAction::Stop, SDL_SCANCODE_S, false, Controls::Any, View::Any, true, "Stop"},
    {KeyAction::Deploy, SDL_SCANCODE_D, false, Controls::Any, View::Any, false,
     "Deploy (MCV, Devastator, thumper, saboteur)"},
    {KeyAction::AttackMove, SDL_SCANCODE_A, false, Controls::Any, View::Any, false, "Attack-move"},
    {KeyAction::Scatter, SDL_SCANCODE_X, false, Controls::Any, View::Any, true, "Scatter"},
    {KeyAction::Guard, SDL_SCANCODE_G, false, Controls::Any, View::Any, true, "Guard"},
    {KeyAction::Retreat, SDL_SCANCODE_R, false, Controls::Any, View::Any, true, "Retreat"},
    {KeyAction::RepairMode, SDL_SCANCODE_T, false, Controls::Any, View::Any, true, "Repair mode"},
    {KeyAction::SellMode, SDL_SCANCODE_Y, false, Controls::Any, View::Any, true, "Sell mode"},
    {KeyAction::MakePrimary, SDL_SCANCODE_P, false, Controls::Original, View::Any, true,
     "Make the selected building primary"},
    {KeyAction::MakePrimary, SDL_SCANCODE_P, true, Controls::Modern, View::Any, false,
     "Make the selected building primary"},
    {KeyAction::InGameMenu, SDL_SCANCODE_P, false, Controls::Modern, View::Any, false, "In-game menu"},
    {KeyAction::CentreOnBase, SDL_SCANCODE_H, false, Controls::Any, View::Any, true, "Centre on the base"},
    {KeyAction::SelectNextUnit, SDL_SCANCODE_N, false, Controls::Any, View::Any, true,
     "Select the next unit"},
    {KeyAction::SelectAllOnScreen, SDL_SCANCODE_E, false, Controls::Original, View::Any, true,
     "Select all units on screen"},
    {KeyAction::SelectAllOnScreen, SDL_SCANCODE_E, false, Controls::Modern, View::Flat, true,
     "Select all units on screen"},
    {KeyAction::CentreOnSelection, SDL_SCANCODE_HOME, false, Controls::Original, View::Any, true,
     "Centre on the selection"},
    {KeyAction::CentreOnSelection, SDL_SCANCODE_HOME, false, Controls::Modern, View::Flat, true,
     "Centre on the selection"},
    {KeyAction::TurnCameraLeft, SDL_SCANCODE_Q, false, Controls::Modern, View::ThreeD, false,
     "Turn the camera left"},
    {KeyAction::TurnCameraRight, SDL_SCANCODE_E, false, Controls::Modern, View::ThreeD, false,
     "Turn the camera right"},
    {KeyAction::TurnCameraLeft, SDL_SCANCODE_COMMA, false, Controls::Any, View::ThreeD, false,
     "Turn the camera left"},
    {KeyAction::TurnCameraRight, SDL_SCANCODE_PERIOD, false, Controls::Any, View::ThreeD, false,
     "Turn the camera right"},
    {KeyAction::TiltCameraUp, SDL_SCANCODE_PAGEUP, false, Controls::Any, View::ThreeD, false,
     "Tilt the camera up"},
    {KeyAction::TiltCameraDown, SDL_SCANCODE_PAGEDOWN, false, Controls::Any, View::ThreeD, false,
     "Tilt the camera down"},
    {KeyAction::ResetCamera, SDL_SCANCODE_HOME, false, Controls::Modern, View::ThreeD, false,
     "Reset the camera (north up, default tilt)"},
    {KeyAction::ResetCamera, SDL_SCANCODE_END, false, Controls::Any, View::ThreeD, false,
     "Reset the camera (north up, default tilt)"},
};

// With one of these held the table gives no action, so Ctrl or GUI with a digit is left for
// groupKey to assign a group.
constexpr SDL_Keymod kCommandKeys = SDL_KMOD_CTRL | SDL_KMOD_ALT | SDL_KMOD_GUI;
// 0.4 seconds; a gap of exactly this length is already too long.
constexpr std::uint64_t kDoublePressNs = 400'000'000;

} // namespace

// The span points at a constant table with static lifetime, so callers may keep it.
std::span<const KeyBinding> keyBindings() {
    return kBindings;
}

// Any passes at once; otherwise the row must agree with the context. In the 3D view with original
// controls, a Modern row fails on the first half and a Flat row on the second.
bool KeyBinding::fits(KeyContext context) const {
    return (controls == Controls::Any || (controls == Controls::Modern) == context.modern) &&
           (view == View::Any || (view == View::ThreeD) == context.view3d);
}

// With Shift a binding without it answers only when none with it fits.
KeyAction resolveKey(SDL_Scancode scancode, SDL_Keymod modifiers, KeyContext context) {
    if (modifiers & kCommandKeys) return KeyAction::None;
    const bool shift = modifiers & SDL_KMOD_SHIFT;
    KeyAction answer = KeyAction::None;
    for (const KeyBinding& binding : kBindings) {
        if (binding.scancode != scancode || !binding.fits(context)) continue;
        // An exact Shift match ends the search. With modern controls plain P passes over the Shift
        // row and gives InGameMenu, while Shift+P stops at MakePrimary.
        if (binding.shift == shift) return binding.action;
        // Remembers the first plain row but goes on looking, since a row with Shift may still
        // follow. A row that needs Shift is no fallback for a plain press.
        if (!binding.shift && answer == KeyAction::None) answer = binding.action;
    }
    return answer;
}

// Looks at the keyboard state and not at an event, and leaves Shift and the other modifiers out.
// An action with two fitting rows is held when either key is down, as Q or comma for
// TurnCameraLeft with modern controls in 3D.
bool actionHeld(KeyAction action, std::span<const bool> keyboard, KeyContext context) {
    return std::ranges::any_of(kBindings, [&](const KeyBinding& binding) {
        return binding.action == action && binding.fits(context) && binding.scancode < keyboard.size() &&
               keyboard[binding.scancode];
    });
}

// The first fitting row wins: in 3D ResetCamera gives Home with modern controls and End with
// original ones. In the flat view no row fits and the answer is SDL_SCANCODE_UNKNOWN.
SDL_Scancode actionScancode(KeyAction action, KeyContext context) {
    const auto* found = std::ranges::find_if(kBindings, [&](const KeyBinding& binding) {
        return binding.action == action && binding.fits(context);
    });
    return found == std::end(kBindings) ? SDL_SCANCODE_UNKNOWN : found->scancode;
}

// --- In the running game -----------------------------------------------------------------------------------

KeyContext Session::keyContext() const {
    return {.modern = modernControls(), .view3d = in3d()};
}

void Session::keyPress(const SDL_KeyboardEvent& event) {
    // Escape first drops an armed attack-move and does nothing else; with none armed it goes on to
    // Back below.
    if (event.key == SDLK_ESCAPE && std::exchange(input.attackMove, false)) return;
    if (event.scancode == SDL_SCANCODE_F9 && !event.repeat && data->start.mp && !netGame)
        return cycleViewSide();

    const KeyAction action = resolveKey(event.scancode, SDL_GetModState(), keyContext());
    if (action == KeyAction::AttackMove && !event.repeat && ruleAttackMove()) {
        // A second press disarms. Arming needs a selection, no building being placed and no repair
        // or sell mode, so that the pointer has one meaning at a time.
        input.attackMove =
            !input.attackMove && anyUnitSelected() && input.placing < 0 && input.mode == PointerMode::None;
        return;
    }
    if (event.key == SDLK_ESCAPE) return touchCommand(TouchCommand::Back);
    // Stop is the one hotkey that answers to key repeat. Repeats of the others fall through to
    // groupKey, which ignores what is not a digit.
    if ((!event.repeat || action == KeyAction::Stop) && doHotkey(action)) return;
    groupKey(event);
}

// True means the key is used up, even if the game is over and nothing was done; false lets
// keyPress go on to the groups.
bool Session::doHotkey(KeyAction action) {
    const bool running = !over();
    switch (action) {
    case KeyAction::Stop:
        for (const int slot : world->orderGroup(side)) world->orderStop(side, slot);
        return true;
    case KeyAction::Deploy:
        for (const game::Unit& unit : liveUnits(ownSide())) {
            if (unit.selected && takesDeployOrder(unit))
                world->orderDeploy(side, static_cast<int>(unit.slot));
        }
        return true;
    case KeyAction::Scatter:
        if (running) world->orderScatterSelected(side);
        return true;
    case KeyAction::Guard:
        if (running && world->orderGuardSelected(side)) vessenSpeech("GUARDING", false);
        return true;
    case KeyAction::Retreat:
        if (running && world->orderRetreatSelected(side)) vessenSpeech("RETREAT", false);
        return true;
    case KeyAction::RepairMode:
    case KeyAction::SellMode:
        if (!running) return true;
        // A mode and a placement exclude each other, so choosing one cancels the other. Pressing
        // the same key again sets the mode anew and does not leave it.
        input.mode = action == KeyAction::SellMode ? PointerMode::Sell : PointerMode::Repair;
        cancelPlacement();
        return true;
    case KeyAction::MakePrimary:
        if (running) world->orderSetPrimarySelected(side);
        return true;
    case KeyAction::CentreOnBase: centreOnBase(); return true;
    case KeyAction::SelectNextUnit:
        if (running) selectNextUnit();
        return true;
    case KeyAction::SelectAllOnScreen:
        // The selection box spans the whole battlefield, and the units respond only if the call
        // reports success.
        if (running &&
            originalBoxSelect(0, 0, static_cast<float>(fieldWidth), static_cast<float>(fieldHeight), false))
            unitResponse(false);
        return true;
    case KeyAction::CentreOnSelection: centreOnSelection(); return true;
    case KeyAction::ResetCamera:
        if (!in3d()) return false;
        resetCamera3d();
        return true;
    case KeyAction::InGameMenu:
        if (running) setPaused(true);
        return true;
    default: return false;
    }
}

// --- Control groups ----------------------------------------------------------------------------------------

void Session::controlGroup(int group, bool assign, bool add) {
    // Assigning wins over adding and leaves the selection alone. A plain recall clears the
    // selection first.
    if (assign) return groups.assign(*world, side, group);
    if (!add) deselectAll();
    groups.select(*world, side, group, add);
}

// A second press soon after the first brings the group into view.
void Session::groupPressed(int group, bool assign) {
    // Both exchanges store this press before the test, so the next one is measured from here. An
    // assignment stores -1 and cannot be the first half of a double press.
    const std::uint64_t now = input.eventNs, before = std::exchange(input.lastGroupNs, now);
    const int last = std::exchange(input.lastGroup, assign ? -1 : group);
    if (assign || !settings_.smoothCamera || group != last || now - before >= kDoublePressNs) return;
    // Forgets the group so that a third press starts a new pair: with presses at 0, 300 and 500 ms
    // the second centres and the third does not.
    input.lastGroup = -1;
    if (anyUnitSelected()) centreOnSelection();
}

// The digits, 0 for the tenth group.
void Session::groupKey(const SDL_KeyboardEvent& event) {
    int group = 0;
    if (event.key >= SDLK_0 && event.key <= SDLK_9)
        group = event.key == SDLK_0 ? 10 : static_cast<int>(event.key - SDLK_0);
    else if (event.mod & SDL_KMOD_SHIFT && event.scancode >= SDL_SCANCODE_1 &&
             event.scancode <= SDL_SCANCODE_0)
        group = static_cast<int>(event.scancode) - SDL_SCANCODE_1 + 1;
    else
        return;

    const bool assign = event.mod & (SDL_KMOD_CTRL | SDL_KMOD_GUI);
    // Where adding is not on, Shift with a digit recalls the group like a plain press.
    const bool add = !assign && event.mod & SDL_KMOD_SHIFT && modernControls() && settings_.shiftAddsGroup;
    // Must come before groupPressed, which centres on what is selected by then. A held key repeats
    // the recall but does not count as a double press.
    controlGroup(group, assign, add);
    if (!event.repeat) groupPressed(group, assign);
}

} // namespace vyr::platform
