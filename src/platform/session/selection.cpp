// Which units and buildings are selected. The marks stand in the world's own records but are no part of what
// its ticks decide, so they are written here directly. Units are hit where the player sees them, which is
// between two ticks.
#include "platform/session/session.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <utility>

namespace vyr::platform {

namespace {

// A box narrower or lower than this is a click, so a line of 200 by 2 is one as well.
constexpr float kClickSize = 4;    // screen pixels
// Added on every side of a click, which makes a point into a square of 24.
constexpr float kClickMargin = 12; // world pixels, like the next
constexpr float kHalfCell = 16;
// Caps the reach of a second click on infantry. At density 1 and zoom 2 it is 20 / 2 = 10 world
// pixels; at zoom 1 it would be 20, and the half cell of 16 is used instead.
constexpr float kFingertip = 20; // window points

constexpr std::uint32_t kAway = game::unit::Airborne | game::unit::Carried; // in the air or under a carryall

// Takes the corners in any order, so a box may be drawn towards any side; width and height are
// never negative.
SDL_FRect spanning(float x0, float y0, float x1, float y1) {
    return {std::min(x0, x1), std::min(y0, y1), std::abs(x1 - x0), std::abs(y1 - y0)};
}

// Holds the units where they are drawn, in looks that draw them between the ticks.
struct DrawnScope {
    // Empty in the other looks. It lasts as long as the scope, which must therefore be opened
    // before the first position is read.
    std::optional<render::DrawnGuard> guard;
    DrawnScope(bool smooth, render::MotionInterpolator& motion, game::World& world) {
        if (smooth) guard.emplace(motion, world);
    }
};

} // namespace

// Goes through all sides and not just the player's, because selectAt can mark something foreign.
void Session::deselectAll() {
    for (game::Side& owner : world->sides) {
        for (game::Unit& unit : owner.units) unit.selected = false;
        for (game::Building& building : owner.buildings) building.selected = false;
    }
}

bool Session::anyUnitSelected() const {
    for (const game::Unit& unit : liveUnits(ownSide()))
        if (unit.selected) return true;
    return false;
}

// A construction vehicle always does: without room it says so.
bool Session::takesDeployOrder(const game::Unit& unit) const {
    return world->kindOf(unit) == game::kind::Mcv || world->canDeploy(side, static_cast<int>(unit.slot));
}

// A click on what is selected deploys it. Quick ones mean to select, though, and must not blow it up.
bool Session::clickDeploys(const game::Unit& unit) {
    constexpr std::uint64_t kHurried = 400'000'000;
    // Notes the time of this click whatever the answer is, so ask once for each click. After a
    // click at 1.0 s one at 1.3 s is hurried, one at 1.5 s is not. Haste only holds back the units
    // that destroy themselves; others deploy on a quick click as well.
    const bool hurried = input.eventNs < std::exchange(input.unitClickNs, input.eventNs) + kHurried;
    return unit.selected && takesDeployOrder(unit) &&
           !(hurried && world->kindOf(unit) == game::kind::SelfDestructing);
}

void Session::clickedOn(const game::Unit& unit) {
    // Kept for unitClickedAgain, which compares the second click with this place and with where
    // the unit is by then.
    input.clickedUnit = {static_cast<int>(unit.slot), input.leftWorldX, input.leftWorldY};
}

void Session::selectOnly(game::Unit& unit) {
    deselectAll();
    unit.selected = true;
    unitResponse(false);
}

// The corners are in screen pixels. A box marks all of the player's units in it. A click marks the
// first one in the order of the slots, and if there is none, selectAt looks for something else.
void Session::selectInRect(float x0, float y0, float x1, float y1, bool add) {
    const DrawnScope drawn(smoothsMotion(), motion_, *world);
    const SDL_FRect box = spanning(x0, y0, x1, y1);
    const bool click = box.w < kClickSize || box.h < kClickSize;
    if (in3d() && !click) {
        if (!add) deselectAll();
        for (game::Unit& unit : liveUnits(ownSide()))
            if (unitInBox3d(unit, box)) unit.selected = true;
        return;
    }
    // From the screen to the world: at zoom 2 with the camera at 1000, screen x 200 is 1100.
    SDL_FRect area{box.x / camera.zoom + camera.x, box.y / camera.zoom + camera.y, box.w / camera.zoom,
                   box.h / camera.zoom};
    SDL_FPoint at{area.x + area.w / 2, area.y + area.h / 2};
    if (click) {
        if (in3d()) {
            // In 3D the place on the screen does not give the place in the world by division, so
            // the point is picked and the area is made anew around it.
            pick3d(box.x + box.w / 2, box.y + box.h / 2, at.x, at.y, true);
            area = {at.x, at.y, 0, 0};
        } else if (infantryScaleDrawn() > 1) {
            // Infantry drawn larger than it is can be clicked beside its real place, so the point
            // is moved before the margin is added.
            snapToDrawnInfantry(at.x, at.y);
            area = {at.x, at.y, 0, 0};
        }
        area = {area.x - kClickMargin, area.y - kClickMargin, area.w + 2 * kClickMargin,
                area.h + 2 * kClickMargin};
    }
    if (!add) deselectAll();
    for (game::Unit& unit : ownSide().units) {
        if (!unit.inUse) continue;
        const SDL_FPoint place = placeOf(unit);
        if (!SDL_PointInRectFloat(&place, &area)) continue;
        unit.selected = true;
        // One unit is enough for a click, even if several stand within the margin.
        if (click) return clickedOn(unit);
    }
    if (click) selectAt(at.x, at.y, add);
}

// A click that found no unit of the player's: a building, or something foreign to look at.
void Session::selectAt(float worldX, float worldY, bool add) {
    // The player's own building comes first, even when a foreign unit is at this place.
    const int px = static_cast<int>(worldX), py = static_cast<int>(worldY);
    int owner = 0, slot = 0;
    game::Building* building = world->buildingAt(px / 32, py / 32, owner, slot);
    if (building && owner == side) {
        building->selected = true;
        return;
    }
    // Foreign things are never added to a selection, and a click on unexplored ground tells
    // nothing about what is there.
    if (add || unexplored(px / 32, py / 32)) return;
    int unitSide = 0, unitSlot = 0;
    game::Unit* unit = world->unitAt(px, py, unitSide, unitSlot);
    // A cloaked unit is passed over only if its side is hostile to the player. A building at the
    // same place is then selected instead, as if no unit were there.
    const bool hidden = unit && (unit->flags & game::unit::OffMap ||
                                 (unit->flags & game::unit::Cloaked && world->hostile(side, unitSide)));
    if (unit && !hidden)
        unit->selected = true;
    else if (building)
        building->selected = true;
}

// Gathers the units before it changes anything: false means that the box was empty and the old
// selection still stands. Unlike selectInRect it has no case for clicks, leaves out units in the
// air, and does not count those exactly on the border.
bool Session::originalBoxSelect(float x0, float y0, float x1, float y1, bool add) {
    const DrawnScope drawn(smoothsMotion(), motion_, *world);
    const SDL_FRect box = spanning(x0, y0, x1, y1);
    const int left = static_cast<int>(box.x / camera.zoom + camera.x),
              top = static_cast<int>(box.y / camera.zoom + camera.y),
              right = static_cast<int>((box.x + box.w) / camera.zoom + camera.x),
              bottom = static_cast<int>((box.y + box.h) / camera.zoom + camera.y);
    std::vector<game::Unit*> inside;
    for (game::Unit& unit : liveUnits(ownSide())) {
        // Only one without steps left is kept out; while it has steps to go, it can be selected.
        const bool leaving = unit.state == game::UnitState::LeavingBuilding && unit.stepsLeft == 0;
        if (unit.state == game::UnitState::Dead || leaving || unit.flags & kAway) continue;
        const int x = game::pixelOf(unit.x), y = game::pixelOf(unit.y);
        if (in3d() ? unitInBox3d(unit, box) : x > left && x < right && y > top && y < bottom)
            inside.push_back(&unit);
    }
    if (inside.empty()) return false;
    if (!add) deselectAll();
    for (game::Unit* unit : inside) unit->selected = true;
    return true;
}

// Goes round in the order of the slots: with A, B and C, C follows on B and A on C. If several are
// selected, the one after the first of them is taken. A selected unit that is skipped here does
// not count, so the round may begin again at the first.
void Session::selectNextUnit() {
    game::Unit *first = nullptr, *next = nullptr;
    bool passed = false;
    for (game::Unit& unit : liveUnits(ownSide())) {
        if (unit.state == game::UnitState::LeavingBuilding || unit.state == game::UnitState::Dead ||
            unit.flags & kAway)
            continue;
        if (!first) first = &unit;
        if (passed) {
            next = &unit;
            break;
        }
        // The next unit that is not skipped ends the loop, so this is not overwritten once it is
        // true.
        passed = unit.selected;
    }
    deselectAll();
    if (!next) next = first;
    if (!next) return;
    next->selected = true;
    centreOnSelection();
}

// Two clicks on one unit, which may have driven on: the second one meets it, or the place of the first.
game::Unit* Session::unitClickedAgain(float screenX, float screenY) {
    // The remembered click is used up whether or not it fits, so a further one needs a new first
    // click.
    const Input::ClickedUnit last = std::exchange(input.clickedUnit, {});
    game::Unit* unit = world->unit(side, last.slot);
    if (!unit || unit->flags & game::unit::OffMap) return nullptr;
    // Soldiers share a cell, but seen from near each has a place of its own.
    const float reach = world->templateOf(*unit).isInfantry
                            ? std::min(kHalfCell, kFingertip * density / camera.zoom)
                            : kHalfCell;
    // Compares each axis by itself, so the reach is a square around the place.
    const auto near = [&](float x, float y, bool pick) {
        float worldX = 0, worldY = 0;
        screenToWorld(screenX, screenY, worldX, worldY, pick);
        return std::abs(worldX - x) <= reach && std::abs(worldY - y) <= reach;
    };
    const auto [x, y] = placeOf(*unit);
    return near(last.x, last.y, false) || near(x, y, true) ? unit : nullptr;
}

// Everything that speaks against it is asked first, since unitClickedAgain uses up the remembered
// click. On false the selection is unchanged.
bool Session::selectVisibleUnitsOfTypeAt(float screenX, float screenY, bool add) {
    if (over() || input.mode != PointerMode::None || input.placing >= 0 || cheatPlacing() ||
        !onBattlefield(screenX, screenY))
        return false;
    game::Unit* clicked = unitClickedAgain(screenX, screenY);
    if (!clicked) return false;
    // The next click soon after this one then counts as hurried in clickDeploys.
    input.unitClickNs = input.eventNs;
    if (!add) deselectAll();
    // Marked by itself, as the loop below leaves out units in the air and may find this one
    // outside the view.
    clicked->selected = true;

    const DrawnScope drawn(smoothsMotion(), motion_, *world);
    const SDL_FRect view{camera.x, camera.y, static_cast<float>(fieldWidth) / camera.zoom,
                         static_cast<float>(fieldHeight) / camera.zoom};
    for (game::Unit& unit : liveUnits(ownSide())) {
        if (unit.type != clicked->type || unit.flags & kAway) continue;
        const SDL_FPoint place = placeOf(unit);
        const SDL_FRect field{0, 0, static_cast<float>(fieldWidth), static_cast<float>(fieldHeight)};
        // With `add` all units of the type are taken, wherever they are. Otherwise they must be in
        // view: in 3D that is tested in screen pixels against the whole field, else in world
        // pixels.
        if (add || (in3d() ? unitInBox3d(unit, field) : SDL_PointInRectFloat(&place, &view)))
            unit.selected = true;
    }
    unitResponse(false);
    return true;
}

// --- Moving the view to what matters -----------------------------------------------------------------------

void Session::centreOnSelection() {
    // The mean place of the selected units. Buildings count only if no unit is selected, so a
    // mixed selection leads to the units.
    double x = 0, y = 0;
    int count = 0;
    for (const game::Unit& unit : liveUnits(ownSide())) {
        if (!unit.selected) continue;
        x += game::pixelOf(unit.x);
        y += game::pixelOf(unit.y);
        ++count;
    }
    if (count == 0) {
        for (const game::Building& building : liveBuildings(ownSide())) {
            if (!building.selected) continue;
            const auto& traits = world->templateOf(building);
            // The middle of the building: at cell 10 with a width of 64 it is 320 + 32 = 352.
            x += building.cellX * 32 + traits.pixelWidth / 2;
            y += building.cellY * 32 + traits.pixelHeight / 2;
            ++count;
        }
    }
    // With nothing selected the view stays, and nothing is divided by zero.
    if (count > 0) glideViewOn(static_cast<float>(x / count), static_cast<float>(y / count));
}

// Tries the primary construction yard, then the first building, then a construction vehicle. If
// there is none of these, the view stays.
void Session::centreOnBase() {
    const game::Side& own = ownSide();
    const int yard = own.primary[game::primary::ConstructionYard];
    const game::Building* base = world->building(side, yard);
    if (!base && own.first(game::SlotKind::Building) >= 0)
        base = &own.buildings[static_cast<std::size_t>(own.first(game::SlotKind::Building))];
    if (base) {
        const auto& traits = world->templateOf(*base);
        return glideViewOn(static_cast<float>(base->cellX * 32 + traits.pixelWidth / 2),
                           static_cast<float>(base->cellY * 32 + traits.pixelHeight / 2));
    }
    for (game::Unit& unit : liveUnits(ownSide())) {
        if (world->kindOf(unit) != game::kind::Mcv) continue;
        // Only the vehicle is selected as well; going to a building leaves the selection alone.
        deselectAll();
        unit.selected = true;
        const auto [x, y] = placeOf(unit);
        return glideViewOn(x, y);
    }
}

} // namespace vyr::platform
