// What finished clicks on the battlefield and on the minimap order. Two schemes: in the modern controls the
// left button selects and the right one orders; in the original ones the left button does both.
#include "platform/base/environment.h"
#include "platform/session/net_play.h"
#include "platform/session/rally.h"
#include "platform/session/session.h"

#include <SDL3/SDL_keyboard.h>
#include <SDL3/SDL_log.h>

#include <array>
#include <cmath>
#include <utility>

namespace vyr::platform {

using game::SmartOrder;

namespace {

// Turns clicks into orders to the world, changes of the selection, voices and markers. The modern
// scheme enters by modernLeftRelease() and modernRightClick(), the original one by
// originalLeftRelease(), which hands the click on to the handler for a unit, a building or the
// ground. Both schemes and the minimap share the armed attack-move in input.attackMove, which a
// click uses up. World pixels become cells by a shift of 5, since a cell is 32 pixels wide. Cells
// under the shroud are sorted out before smartOrder() is asked about a plain click, so that an
// answer cannot betray what is hidden there.
constexpr std::uint32_t kNotClickable = game::unit::OffMap;

void logOrder(const char* source, SmartOrder order, int worldX, int worldY) {
    // Read once, at the first order. The log is on if the first character is something other than
    // 0: "1" gives position 0, while "01" gives 1 and "0" gives no position.
    static const bool on = environment("VYR_PICK_LOG").find_first_not_of('0') == 0;
    // Indexed by the value of the order, so the names must keep the sequence of the enum and grow
    // with it.
    constexpr std::array kNames{"None",       "Move",     "AttackUnit",       "AttackBuilding",
                                "AttackTile", "Friendly", "TurretAttackUnit", "TurretAttackBuilding",
                                "Enter"};
    if (on)
        SDL_Log("order (%s): %s at cell (%d,%d)", source, kNames[static_cast<std::size_t>(order)],
                worldX >> 5, worldY >> 5);
}

bool ctrlHeld() {
    return SDL_GetModState() & SDL_KMOD_CTRL;
}
bool altHeld() {
    return SDL_GetModState() & SDL_KMOD_ALT;
}
bool shiftHeld() {
    return SDL_GetModState() & SDL_KMOD_SHIFT;
}

} // namespace

// Hidden under the shroud, as far as the player can tell.
bool Session::unexplored(int cellX, int cellY) const {
    // A negative viewSide means that no other side is being watched, and the local side decides.
    const int viewer = world->viewSide >= 0 ? world->viewSide : world->localSide;
    // Only the low four bits are compared, and only their value 1 counts as hidden; the higher
    // bits do not matter here.
    return map_->shroudOn && (world->shroudOf(viewer, cellX, cellY) & 15) == 1;
}

void Session::moveSelected(int cellX, int cellY) {
    for (const int slot : world->orderGroup(side)) world->orderMove(side, slot, cellX, cellY);
}

// What the player cannot see cannot be attacked: there everything is ground.
SmartOrder Session::order(int worldX, int worldY, bool attack, bool move) {
    // None means that nothing was ordered. Under the shroud the move is given right here, and the
    // result only tells the caller which marker and voice belong to it.
    const int x = worldX >> 5, y = worldY >> 5;
    if (!world->onMap(x, y)) return SmartOrder::None;
    if (!unexplored(x, y)) return world->smartOrder(side, worldX, worldY, attack, move);
    if (!anyUnitSelected()) return SmartOrder::None;
    moveSelected(x, y);
    return SmartOrder::Move;
}

// Marks where an order leads; orders at units and buildings let these flash instead.
void Session::feedback(SmartOrder kind, float worldX, float worldY) {
    if (kind != SmartOrder::Move && kind != SmartOrder::AttackTile) return;
    if (map_->originalLook)
        feedback_.addPuff(static_cast<int>(worldX), static_cast<int>(worldY));
    else
        feedback_.addMove(worldX, worldY, kind == SmartOrder::AttackTile);
}

// --- Attack-move -------------------------------------------------------------------------------------------

bool Session::attackMoveHeld() const {
    int count = 0;
    const bool* keys = SDL_GetKeyboardState(&count);
    const SDL_Scancode key = actionScancode(KeyAction::AttackMove, keyContext());
    // While a line is being typed in a multiplayer game the key is just a letter. Scancode 0 is
    // SDL's unknown key, and count is the length of the array, so both ends are tested before the
    // lookup. Ctrl, Alt and the GUI key turn the press into another shortcut.
    return config_.interactive && !(netPlay_ && netPlay_->typing()) && key > 0 &&
           static_cast<int>(key) < count && keys[key] &&
           !(SDL_GetModState() & (SDL_KMOD_CTRL | SDL_KMOD_ALT | SDL_KMOD_GUI));
}

// Armed either by the flag, which lasts for one click, or by the key for as long as it is held. A
// building in hand or another pointer mode goes first.
bool Session::attackMoveActive() const {
    return ruleAttackMove() && !touchInput && input.mode == PointerMode::None && input.placing < 0 &&
           (input.attackMove || attackMoveHeld());
}

// False means that nothing was ordered, so that the caller can go on with the click in its
// ordinary meaning. The flag is used up in either case.
bool Session::attackMoveClick(float worldX, float worldY) {
    input.attackMove = false;
    const int px = static_cast<int>(worldX), py = static_cast<int>(worldY), x = px >> 5, y = py >> 5;
    if (!world->onMap(x, y) || !anyUnitSelected()) return false;
    if (!unexplored(x, y)) {
        int owner = 0, slot = 0;
        const game::Unit* unit = world->unitAt(px, py, owner, slot);
        // A cloaked enemy is passed over as if nothing stood there: the click goes on to the
        // building test and then to the ground.
        bool target = unit && owner != side && world->hostile(side, owner) &&
                      !(unit->flags & (kNotClickable | game::unit::Cloaked));
        if (!target)
            target = world->buildingAt(x, y, owner, slot) && owner != side && world->hostile(side, owner);
        if (target) {
            // An enemy in sight gets a direct attack instead of an attack-move. If the selected
            // units have no order for it, the result is None and they attack-move to its cell
            // after all.
            const SmartOrder kind = world->smartOrder(side, px, py, false, false);
            logOrder("attack-move click", kind, px, py);
            if (kind == SmartOrder::AttackUnit || kind == SmartOrder::AttackBuilding) unitResponse(true);
            if (kind != SmartOrder::None) return true;
        }
    }
    // Zero means that no unit of the group took the order, so there is neither marker nor voice.
    if (world->orderGroupAttackMove(side, x, y) == 0) return false;
    if (map_->originalLook)
        feedback_.addPuff(px, py);
    else
        feedback_.addAttackMove(worldX, worldY);
    unitResponse(true);
    return true;
}

// --- Modern controls ---------------------------------------------------------------------------------------

void Session::modernLeftRelease(const SDL_MouseButtonEvent& event, bool box) {
    // Asked once, at the start: attackMoveClick() clears the flag, yet the test for deploying
    // below must still know that this click was meant as an attack-move.
    const bool attack = attackMoveActive();
    // If the double click finds no units to select by type, it goes on as a single one.
    if (!box && event.clicks == 2 && !attack && !ctrlHeld() && !altHeld() &&
        selectVisibleUnitsOfTypeAt(event.x, event.y, shiftHeld()))
        return;
    input.clickedUnit = {};
    if (!box) {
        float worldX = 0, worldY = 0;
        screenToWorld(event.x, event.y, worldX, worldY, true);
        if (attack && attackMoveClick(worldX, worldY)) return;
        if (!attack && !shiftHeld()) {
            // A second click on what is selected already: a unit deploys, a factory becomes the primary one.
            const int px = static_cast<int>(worldX), py = static_cast<int>(worldY);
            int owner = 0, slot = 0;
            // With Ctrl the unit is not even looked up, so the click cannot deploy it.
            const game::Unit* unit = ctrlHeld() ? nullptr : world->unitAt(px, py, owner, slot);
            if (unit && owner == side && !(unit->flags & kNotClickable) && clickDeploys(*unit)) {
                world->orderDeploy(side, slot);
                return clickedOn(*unit);
            }
            // Only while no unit is selected. If the order is refused, the click goes on and
            // selects.
            if (!anyUnitSelected() && world->orderPrimaryClick(side, px >> 5, py >> 5))
                return vessenSpeech("PRIMARY", false);
        }
    }
    input.attackMove = false;
    // A plain click ends here too, as a tiny rectangle between press and release; Shift is passed
    // on in both cases.
    selectInRect(input.leftX, input.leftY, event.x, event.y, shiftHeld());
    unitResponse(false);
}

void Session::modernRightClick(float screenX, float screenY) {
    float worldX = 0, worldY = 0;
    screenToWorld(screenX, screenY, worldX, worldY, true);
    // Only the held key makes a right click an attack-move. The flag set for one click waits for
    // the left button, and a right click just cancels it.
    const bool attack = ruleAttackMove() && attackMoveHeld();
    input.attackMove = false;
    if (attack && input.mode == PointerMode::None && attackMoveClick(worldX, worldY)) return;
    const int px = static_cast<int>(worldX), py = static_cast<int>(worldY);
    // Rally points come before orders, so a click that sets one does not move the units as well.
    if (settings_.rallyPoints && rallyClick(*world, side, px, py)) return uiSound("BUTTON");

    SmartOrder kind = order(px, py, ctrlHeld(), altHeld());
    logOrder("right click", kind, px, py);
    // On something friendly the selected units simply walk to its cell, and from here on the click
    // counts as a move.
    if (kind == SmartOrder::Friendly) {
        if (!anyUnitSelected()) return;
        moveSelected(px >> 5, py >> 5);
        kind = SmartOrder::Move;
    }
    // Orders that concern only turrets get neither a marker nor a voice.
    if (kind == SmartOrder::None || kind == SmartOrder::TurretAttackUnit ||
        kind == SmartOrder::TurretAttackBuilding)
        return;
    feedback(kind, worldX, worldY);
    unitResponse(true);
}

// --- Original controls -------------------------------------------------------------------------------------

void Session::originalLeftRelease(const SDL_MouseButtonEvent& event, bool box) {
    input.clickedUnit = {};
    if (!box) {
        // The rally test comes first because it decides how the place is read: a rally point takes
        // the ground under the pointer, while the other clicks let screenToWorld() look for a
        // unit.
        const bool rally = altHeld() && settings_.rallyPoints, attack = attackMoveActive();
        float worldX = 0, worldY = 0;
        screenToWorld(event.x, event.y, worldX, worldY, !rally);
        if (rally && rallyClick(*world, side, static_cast<int>(worldX), static_cast<int>(worldY)))
            return uiSound("BUTTON");
        if (attack && attackMoveClick(worldX, worldY)) return;
    } else { // without a unit in it a frame is no order
        if (originalBoxSelect(input.leftX, input.leftY, event.x, event.y, shiftHeld())) unitResponse(false);
        return;
    }
    originalLeftClick(event.x, event.y);
}

// Gives the order and lets the units answer, but only for moves and attacks. Friendly, Enter and
// the turret orders stay silent, and the caller decides what follows from them.
SmartOrder Session::leftOrder(int px, int py) {
    const SmartOrder kind = world->smartOrder(side, px, py, ctrlHeld(), altHeld());
    logOrder("left click", kind, px, py);
    if (kind == SmartOrder::Move || kind == SmartOrder::AttackUnit || kind == SmartOrder::AttackBuilding ||
        kind == SmartOrder::AttackTile)
        unitResponse(true);
    return kind;
}

// Looks for what was met in a fixed sequence: shroud, unit, building, ground. The first match
// takes the whole click, so a unit standing before a building keeps the click from it.
void Session::originalLeftClick(float screenX, float screenY) {
    float worldX = 0, worldY = 0;
    screenToWorld(screenX, screenY, worldX, worldY, true);
    const int px = static_cast<int>(worldX), py = static_cast<int>(worldY), x = px >> 5, y = py >> 5;
    if (!world->onMap(x, y)) return;
    // Whatever is hidden here, the outcome is the same move, so the click gives nothing away.
    if (unexplored(x, y)) {
        if (!anyUnitSelected()) return;
        moveSelected(x, y);
        unitResponse(true);
        return feedback(SmartOrder::Move, worldX, worldY);
    }
    int owner = 0, slot = 0;
    game::Unit* unit = world->unitAt(px, py, owner, slot);
    if (unit && !(unit->flags & kNotClickable)) return originalUnitClick(*unit, px, py);
    if (game::Building* building = world->buildingAt(x, y, owner, slot))
        return originalBuildingClick(*building, px, py);
    feedback(leftOrder(px, py), worldX, worldY);
}

void Session::originalUnitClick(game::Unit& unit, int px, int py) {
    const int owner = static_cast<int>(unit.side), slot = static_cast<int>(unit.slot);
    const bool selected = anyUnitSelected();
    // Ctrl makes even an own unit a target instead of something to select.
    if (owner != side || ctrlHeld()) {
        const bool hidden = unit.flags & game::unit::Cloaked && world->hostile(side, owner);
        const SmartOrder kind = leftOrder(px, py);
        // A foreign unit is selected for a look if it is friendly, or if no order came of the
        // click and nothing was selected. A cloaked enemy is left out, since selecting it would
        // reveal it.
        if (kind != SmartOrder::Friendly && (kind != SmartOrder::None || selected || hidden)) return;
        deselectAll();
        unit.selected = true;
        return;
    }
    clickedOn(unit);
    // Shift adds the unit or takes it away again and never deploys it.
    if (shiftHeld()) {
        unit.selected = !unit.selected;
        return unitResponse(false);
    }
    if (clickDeploys(unit)) {
        world->orderDeploy(side, slot);
    } else if (altHeld() && selected && !unit.selected && world->templateOf(unit).isInfantry) {
        // With Alt the selected units walk to the cell of own infantry that is not among them,
        // where a click without Alt would select it.
        moveSelected(px >> 5, py >> 5);
        unitResponse(true);
        feedback(SmartOrder::Move, static_cast<float>(px), static_cast<float>(py));
    } else {
        selectOnly(unit);
    }
}

void Session::originalBuildingClick(game::Building& building, int px, int py) {
    constexpr std::uint32_t kRisingOrSinking = game::building::BuildingUp | game::building::Selling;
    const int owner = static_cast<int>(building.side);
    const auto select = [&] {
        // Tested before deselectAll(), so a building that cannot be selected leaves the present
        // selection alone.
        if (!world->templateOf(building).burns() || building.flags & kRisingOrSinking) return;
        deselectAll();
        building.selected = true;
    };
    if (owner == side && !ctrlHeld()) {
        // Each step is tried only if the one before did not apply: selected units enter, then an
        // unselected building is selected, then a selected one becomes the primary one. Making a
        // factory primary therefore takes two clicks.
        if (world->orderEnterBuilding(side, static_cast<int>(building.slot))) return unitResponse(true);
        if (!building.selected) return select();
        if (world->orderPrimaryClick(side, px >> 5, py >> 5)) vessenSpeech("PRIMARY", false);
        return;
    }
    // Settled before the order is given. Without an order the building is selected only if no unit
    // is selected or the selection is a barrel building; otherwise the units stay selected.
    const bool canSelect = !anyUnitSelected() || world->selectedBarrelBuilding(side);
    const SmartOrder kind = leftOrder(px, py);
    if (kind == SmartOrder::Friendly || (kind == SmartOrder::None && canSelect)) select();
}

// --- Placing, repairing, selling, aiming -------------------------------------------------------------------

void Session::placementPress(float screenX, float screenY, int button) {
    if (button == SDL_BUTTON_RIGHT) return cancelPlacement();
    if (button != SDL_BUTTON_LEFT) return;
    const SDL_Point cell = placementTile(screenX, screenY);
    // The place is checked before the order, and the order may still refuse. After a failure the
    // building stays in hand, so the player can try another cell.
    if (!beyondMap(screenX, screenY) &&
        world->canPlaceBuilding(side, input.placing, cell.x, cell.y, nullptr) &&
        world->orderPlaceBuilding(side, input.placing, cell.x, cell.y))
        return cancelPlacement();
    vessenSpeech("CANTBUILD", true);
}

void Session::pointerModeClick(float screenX, float screenY) {
    float worldX = 0, worldY = 0;
    screenToWorld(screenX, screenY, worldX, worldY, true);
    const int px = static_cast<int>(worldX), py = static_cast<int>(worldY), x = px >> 5, y = py >> 5;
    if (!world->onMap(x, y)) return;
    // A weapon is aimed once, and the mode ends whatever comes of the order. Repairing and selling
    // stay on for further clicks.
    if (input.mode == PointerMode::AirStrike || input.mode == PointerMode::Weapon) {
        world->orderSpecialWeapon(side, input.weapon, x, y);
        input.mode = PointerMode::None;
        return;
    }
    int owner = 0, slot = 0;
    if (world->buildingAt(x, y, owner, slot)) {
        // A foreign building uses up the click without effect; a unit in front of it is not looked
        // for.
        if (owner != side) return;
        if (input.mode == PointerMode::Sell)
            world->orderSellBuilding(side, slot);
        else
            world->orderRepairBuilding(side, slot);
    } else if (input.mode == PointerMode::Repair) {
        // A negative type means that no unit was sent for repair, and nobody answers.
        if (const int type = world->orderRepairModeUnit(side, px, py); type >= 0) unitVoice(type, true);
    }
}

// --- The minimap -------------------------------------------------------------------------------------------

bool Session::radarOn() const {
    return replayView_.wholeMap || world->radarActive(side);
}

// With 2 the minimap always moves the view, with 0 it does so except in the original look. Any
// other value leaves it to the radar, which minimapPoint() asks as well.
bool Session::minimapNavigate() const {
    return settings_.minimapWithoutRadar == 2 || (settings_.minimapWithoutRadar == 0 && !originalLook());
}

// The world position may be used only after a true result; a place on the frame around the map
// fails in the last test.
bool Session::minimapPoint(float screenX, float screenY, float& worldX, float& worldY) const {
    const SDL_FPoint at{screenX, screenY};
    return (minimapNavigate() || radarOn()) && SDL_PointInRectFloat(&at, &minimapRect) &&
           minimap_->screenToWorld(screenX, screenY, worldX, worldY);
}

bool Session::centreFromMinimap(float screenX, float screenY) {
    float worldX = 0, worldY = 0;
    if (!minimapPoint(screenX, screenY, worldX, worldY)) return false;
    glideViewOn(worldX, worldY);
    return true;
}

bool Session::minimapOrder(float worldX, float worldY, bool right) {
    const int x = static_cast<int>(worldX) >> 5, y = static_cast<int>(worldY) >> 5;
    if (!anyUnitSelected() || !world->onMap(x, y)) return false;
    // The minimap is too coarse for single pixels, so orders go to the centre of the cell: world x
    // 70 is cell 2, and 2 * 32 + 16 gives 80.
    const int px = x * 32 + 16, py = y * 32 + 16;
    const auto atX = static_cast<float>(px), atY = static_cast<float>(py);
    if (attackMoveActive()) {
        input.attackMove = false;
        if (world->orderGroupAttackMove(side, x, y) == 0) return false;
        if (!map_->originalLook) feedback_.addAttackMove(atX, atY);
        unitResponse(true);
        return true;
    }
    // A left click keeps this value and so becomes a plain move, without a question to
    // smartOrder(). Only the right button can attack from the minimap, apart from an attack-move.
    SmartOrder kind = SmartOrder::Friendly;
    if (right) kind = order(px, py, ctrlHeld(), altHeld());
    if (kind == SmartOrder::Friendly) {
        moveSelected(x, y);
        kind = SmartOrder::Move;
    }
    const bool ordered = kind == SmartOrder::Move || kind == SmartOrder::AttackTile ||
                         kind == SmartOrder::AttackUnit || kind == SmartOrder::AttackBuilding;
    if (!ordered) return false;
    if (!map_->originalLook) feedback(kind, atX, atY);
    unitResponse(true);
    return true;
}

void Session::minimapPress(float worldX, float worldY, int button) {
    if (button == SDL_BUTTON_LEFT) {
        // Orders need the radar even where the map may be used for moving the view. A press that
        // falls in this branch is used up, even if no order comes of it.
        if (radarOn() && anyUnitSelected() && (!modernControls() || attackMoveActive())) {
            minimapOrder(worldX, worldY, false);
            return;
        }
        glideViewOn(worldX, worldY);
        // From now on mouseMotion() lets the view follow the pointer until the left button is
        // released.
        input.minimapDrag = true;
    } else if (button == SDL_BUTTON_RIGHT) {
        if (!modernControls())
            deselectAll();
        else if (radarOn())
            minimapOrder(worldX, worldY, true);
    }
}

} // namespace vyr::platform
