// The running game tests its own mouse and keyboard handling on a live mission, through the same events a
// player makes, and ends the program with the result. Switched on by VYR_INPUT_CHECK.
#include "platform/base/environment.h"
#include "platform/base/mouse_events.h"
#include "platform/session/session.h"
#include "render3d/core/renderer3d.h"

#include <SDL3/SDL_keyboard.h>
#include <SDL3/SDL_log.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <functional>
#include <numbers>
#include <span>

namespace vyr::platform {

using game::UnitState;

namespace {

// Puts a repair pad, a refinery and units on the map, then sends clicks and keys to
// Session::handleEvent and counts what does not come out as expected. Each call of
// Session::inputCheck runs frame() once, which works on the current phase until that phase names
// the next. Pose, Settle and Pixels repeat for each camera pose; Dock, Deploy and Hotkeys follow,
// and Result ends the process. The phases share the slots from setUp and the counters for waiting,
// which must be back at zero when the next phase needs them. An order is recognised by the growth
// of world->pending and mostly discarded at once; only dock lets it be carried out.
struct Pose { // of the 3D camera, in degrees
    float tilt, yaw;
    bool modern;
    const char* name;
};
constexpr std::array<Pose, 9> kPoses{{{66, 0, false, "tilt66 yaw0 Original"},
                                      {38, 0, false, "tilt38 yaw0 Original"},
                                      {22, 0, false, "tilt22 yaw0 Original"},
                                      {38, 40, false, "tilt38 yaw40 Original"},
                                      {38, 180, false, "tilt38 yaw180 Original"},
                                      {0, 0, false, "tilt0 (top-down) Original"},
                                      {38, 0, true, "tilt38 yaw0 Modern"},
                                      {22, 40, true, "tilt22 yaw40 Modern"},
                                      {0, 0, true, "tilt0 (top-down) Modern"}}};
// The entries are picked by position, so a change in the order of kPoses must keep an Original
// pose at 0 and a Modern one at 6.
constexpr std::array<Pose, 2> kFlatPoses{kPoses[0], kPoses[6]}; // one for each kind of controls

} // namespace

// Holds the whole progress of the check between frames. A slot or type of -1 means not found or
// not placed yet.
struct InputCheck {
    enum class Phase { SetUp, Pose, Settle, Pixels, Dock, Deploy, Hotkeys, Result, Off };

    Session* s = nullptr;
    Phase phase = Phase::SetUp;
    // Counts the frames of the current wait, in setUp, Settle and deploy alike, so whoever
    // finishes a wait sets it back before the next one starts.
    int frames = 0;
    std::size_t pose = 0;
    bool modern = false; // the controls under test; each phase runs with both
    // The step within dock, 0 to 7, and then within deploy, where 4 means done; dock resets it in
    // between.
    int stage = 0;
    int pad = -1, refinery = -1, tank = -1, harvester = -1; // slots
    int padType = -1, refineryType = -1, tankType = -1, harvesterType = -1;
    int watched = -1, waited = 0;
    std::array<int, 2> mcvs{-1, -1}; // with room around it, and without
    // Where the searches start if the side owns no building.
    SDL_Point base{20, 20};
    int failures = 0, checks = 0;

    const char* controls() const { return modern ? "Modern" : "Original"; }
    std::span<const Pose> poses() const {
        return s->in3d() ? std::span<const Pose>(kPoses) : std::span<const Pose>(kFlatPoses);
    }
    void setControls(bool on) {
        modern = on;
        s->settings_.controls = on;
    }

    // --- Places -------------------------------------------------------------------------------------------

    // The first cell that fits, in square rings around the base.
    bool search(int from, int to, const std::function<bool(int, int)>& fits, SDL_Point& found) const {
        // Each radius walks the full square, and the distance test leaves only its rim. Cells may
        // lie off the map, as base 20 with radius 23 starts at -3, so fits must check the borders
        // itself. When nothing fits, found is left as it was.
        for (int r = from; r <= to; ++r)
            for (int y = base.y - r; y <= base.y + r; ++y)
                for (int x = base.x - r; x <= base.x + r; ++x)
                    if (game::cellsApart(x, y, base.x, base.y) == r && fits(x, y)) {
                        found = {x, y};
                        return true;
                    }
        return false;
    }
    bool freeBlock(int x, int y, int size) const {
        // Keeps two cells away from the map's edge, and must come before cellAt, whose result is
        // used unchecked below. On a map 64 wide a block of 5 may start at x 2 to 57.
        if (x < 2 || y < 2 || x + size > s->world->width - 2 || y + size > s->world->height - 2) return false;
        for (int j = y; j < y + size; ++j)
            for (int i = x; i < x + size; ++i)
                if (!game::cell::isFreeForVehicles(s->world->cellAt(i, j)->flags) || s->unexplored(i, j))
                    return false;
        return true;
    }
    int addUnit(int type, int x, int y) const { return s->world->addUnit(s->side, type, x, y, x, y, 0, 0); }
    // Leaves a third of full health but never zero: 200 becomes 66, and 2 becomes 1.
    void hurt(int slot) const {
        game::Unit& unit = *s->world->unit(s->side, slot);
        unit.health = std::max(static_cast<int>(s->world->templateOf(unit).maxHealth) / 3, 1);
    }

    // --- Input, at places of the battlefield --------------------------------------------------------------

    void move(float x, float y) const {
        const SDL_FPoint at = s->toScreen(x, y);
        s->handleEvent(mouseMoveEvent(at.x, at.y));
    }
    bool press(float x, float y, Uint8 button) const { // true: an order came of it
        // The events are handled within the call, so a longer list afterwards means this click
        // gave an order. The press and the release both count, since the order may come with
        // either.
        const std::size_t before = s->world->pending.size();
        const SDL_FPoint at = s->toScreen(x, y);
        for (const bool down : {true, false}) s->handleEvent(mouseButtonEvent(down, at.x, at.y, button));
        return s->world->pending.size() > before;
    }
    // Modern controls give orders with the right button, Original ones with the left.
    bool orderClick(float x, float y) const {
        return press(x, y, modern ? SDL_BUTTON_RIGHT : SDL_BUTTON_LEFT);
    }
    // Sets the flag directly instead of clicking, so that a fault in selecting cannot spoil a test
    // of orders. If the slot holds no unit, nothing stays selected.
    void selectUnit(int slot) const {
        s->deselectAll();
        if (game::Unit* unit = s->world->unit(s->side, slot)) unit->selected = true;
    }
    render::Cursor cursor(float x, float y) const {
        const SDL_FPoint at = s->toScreen(x, y);
        return s->cursorAt(at.x, at.y).cursor;
    }
    // Where a point above the ground is seen; false: nowhere.
    bool toField(int worldX, int worldY, float height, SDL_FPoint& at) const {
        // The height matters only to the 3D view; the flat map places the point by x and y alone.
        const auto x = static_cast<float>(worldX), y = static_cast<float>(worldY);
        if (s->in3d()) return s->look3d_.renderer->view.worldToScreen(x, y, height, at.x, at.y);
        return s->worldToScreen(x, y, at.x, at.y);
    }

    // Units of any side count, and the owner is dropped: callers only need to know that somebody
    // stands there. slot becomes -1 when nobody does.
    bool unitAt(float worldX, float worldY, int& slot) const {
        int owner = 0, found = 0;
        const bool any = s->world->unitAt(static_cast<int>(worldX), static_cast<int>(worldY), owner, found);
        slot = any ? found : -1;
        return any;
    }
    // From where the 3D camera stands, another building than this one hides the middle of the cell.
    bool behindBuilding(int slot, int cellX, int cellY) const;

    // --- Phases -------------------------------------------------------------------------------------------

    void stop(const char* why) {
        SDL_Log("INPUT_CHECK: %s", why);
        phase = Phase::Off;
    }
    void setUp();
    void pixels(int building, int buildingType, int unit, const char* name);
    void choose(int building, const char* name);
    void dock();
    void deploy();
    void hotkeys();
    [[noreturn]] void result();
    void frame();
};

void InputCheck::setUp() {
    // Lets 60 frames go by, and in 3D also waits for the renderer to have drawn, since the later
    // steps depend on its view. The count comes first in the test and so goes on during that wait.
    if (++frames < 60 || (s->in3d() && !s->look3d_.renderer->drawn())) return;
    game::World& world = *s->world;
    const auto building = [&](int wanted) {
        for (int i = 0; i < world.buildingTypeCount(); ++i)
            if (world.buildingTemplate(i).buildingClass == wanted) return i;
        return -1;
    };
    padType = building(game::buildingclass::RepairPad);
    refineryType = building(game::buildingclass::Refinery);
    // Going from the last type to the first lets the lowest matching index win, for the tank and
    // the harvester alike.
    for (int i = world.unitTypeCount() - 1; i >= 0; --i) {
        const auto& traits = world.unitTemplate(i);
        if (traits.kind == game::kind::Harvester) harvesterType = i;
        if (!traits.isInfantry && traits.builtAt != 255 && world.templates().unitName(i).contains("TANK"))
            tankType = i;
    }
    if (padType < 0 || refineryType < 0 || tankType < 0 || harvesterType < 0) {
        SDL_Log("INPUT_CHECK: no templates (%d %d %d %d)", padType, refineryType, tankType, harvesterType);
        phase = Phase::Off;
        return;
    }
    // Searching around an existing building keeps the test near the player's own ground.
    if (const int first = s->ownSide().first(game::SlotKind::Building); first >= 0) {
        const game::Building& home = s->ownSide().buildings[static_cast<std::size_t>(first)];
        base = {home.cellX, home.cellY};
    }
    SDL_Point at{};
    const auto block = [this](int size) {
        return [this, size](int x, int y) { return freeBlock(x, y, size); };
    };
    // Each search starts again from the base, so a thing is put on the map before the next place
    // is sought; otherwise the same ground could be found twice. The block asked for is where the
    // building gets its upper left cell.
    if (!search(4, 23, block(5), at)) return stop("no spot for the pad");
    pad = world.addBuilding(s->side, padType, at.x, at.y, true, true, false);
    const SDL_Point padAt = at;
    if (!search(4, 23, block(6), at)) return stop("no spot for the refinery");
    refinery = world.addBuilding(s->side, refineryType, at.x, at.y, true, true, false);
    const SDL_Point refineryAt = at;
    if (!search(3, 23, block(2), at)) return stop("no spot for the tank");
    tank = addUnit(tankType, at.x, at.y);
    if (!search(3, 23, block(2), at)) return stop("no spot for the harvester");
    harvester = addUnit(harvesterType, at.x, at.y);
    if (tank < 0 || harvester < 0) return stop("cannot add a unit");
    hurt(tank);
    SDL_Log("INPUT_CHECK: %s controls=%s pad=%d at (%d,%d) refinery=%d at (%d,%d) tank=%d harv=%d",
            s->in3d() ? "3D" : "2D", "-", pad, padAt.x, padAt.y, refinery, refineryAt.x, refineryAt.y, tank,
            harvester);
    // The world can stand still from now on, so that nobody drives into a click or dies meanwhile.
    s->settings_.tacticalPause = true;
    // ruleTacticalPause reads this bit in a game with mpRules and the setting otherwise, so both
    // are set and the pause is allowed in either.
    world.mpRuleBits |= game::mprule::TacticalPause;
    phase = Phase::Pose;
}

bool InputCheck::behindBuilding(int slot, int cellX, int cellY) const {
    if (!s->in3d()) return false;
    const render3d::View3D& view = s->look3d_.renderer->view;
    if (!view.models()) return false;
    // The ray starts on the ground at the middle of the cell, 32 pixels to a cell: cell 10 gives
    // 336. The map's y is the z of the 3D world, whose y points up.
    const float x = static_cast<float>(cellX * 32 + 16), y = static_cast<float>(cellY * 32 + 16);
    const render3d::Vec3 from{x, view.terrain.height(x, y), y},
        way = formats::normalised(view.camera.eye - from);
    // Walks towards the eye in steps of 4 pixels and stops short of 400. The cell is hidden once a
    // point lies over another building and below its roof. With a model 60 high and a ray rising
    // 0.5 a pixel, the point at 80 is 40 up and hidden, the one at 160 is 80 up and free, on level
    // ground.
    for (float t = 0; t < 400; t += 4) {
        const render3d::Vec3 at = from + way * t;
        int owner = 0, found = 0;
        const game::Building* other =
            s->world->buildingAt(static_cast<int>(at.x) / 32, static_cast<int>(at.z) / 32, owner, found);
        if (other && (owner != s->side || found != slot) &&
            at.y < view.terrain.height(at.x, at.z) +
                       view.hook->buildingModelHeight(static_cast<int>(other->type)))
            return true;
    }
    return false;
}

// Every few pixels of a building, and the middle of each of its cells, must take the unit in, and the pointer
// must say so.
void InputCheck::pixels(int slot, int type, int unit, const char* name) {
    game::World& world = *s->world;
    const game::Building& target = *world.building(s->side, slot);
    const auto& traits = world.buildingTemplate(type);
    // The footprint in cells, at least one each way: 96 by 64 pixels make 3 by 2.
    const int w = std::max(traits.pixelWidth / 32, 1), h = std::max(traits.pixelHeight / 32, 1);
    // Asks the world who stands on the cell, because the rectangle of the footprint may hold cells
    // that the building does not occupy.
    const auto isTarget = [&](int cellX, int cellY) {
        int owner = 0, found = 0;
        return world.buildingAt(cellX, cellY, owner, found) && owner == s->side && found == slot;
    };
    // Selects the unit anew each time, since the click before may have changed the selection. The
    // cursor is read before the click, while the unit is still waiting for an order. Success needs
    // both an order and the unit still selected, and the order is discarded so that the next click
    // starts from the same world.
    const auto tryClick = [&](float x, float y, bool& enters) {
        selectUnit(unit);
        move(x, y);
        enters = cursor(x, y) == render::Cursor::Enter;
        const bool ordered = orderClick(x, y) && world.unit(s->side, unit)->selected;
        world.discardPendingOrders();
        return ordered;
    };

    // The box on screen around the building, from its ground corners and the same corners 90
    // higher. The bits of corner choose right, lower and raised, so 5 is the upper right one,
    // raised. If no corner can be seen, from stays beyond to and the loops below do not run.
    SDL_FPoint from{1e9f, 1e9f}, to{-1e9f, -1e9f};
    for (int corner = 0; corner < 8; ++corner) {
        SDL_FPoint at{};
        if (!toField((target.cellX + (corner & 1 ? w : 0)) * 32, (target.cellY + (corner & 2 ? h : 0)) * 32,
                     corner & 4 ? 90 : 0, at))
            continue;
        from = {std::min(from.x, at.x), std::min(from.y, at.y)};
        to = {std::max(to.x, at.x), std::max(to.y, at.y)};
    }
    // About 40 rows, but never closer than 3 pixels: a box 200 high is sampled every 5, one 60
    // high every 3 instead of 1.5.
    const float step = std::max((to.y - from.y) / 40, 3.0f);
    int resolving = 0, issued = 0, missed = 0, enter = 0, other = 0, failed = 0;
    std::string map;
    for (float y = from.y; y < to.y; y += step) {
        map += "    ";
        for (float x = from.x; x < to.x; x += step) {
            float worldX = 0, worldY = 0;
            s->screenToWorld(x, y, worldX, worldY, true);
            if (!s->onBattlefield(x, y)) {
                // In the map a blank lies outside the battlefield and a dot is other ground or a
                // unit. For clicks, X gave no order, E gave one under the Enter cursor, and e gave
                // one under another cursor.
                map += ' ';
            } else if (int there = -1;
                       !isTarget(static_cast<int>(worldX) / 32, static_cast<int>(worldY) / 32) ||
                       unitAt(worldX, worldY, there)) { // who drives over it is clicked, too
                map += '.';
            } else {
                bool enters = false;
                const bool ordered = tryClick(x, y, enters);
                ++resolving;
                // Order and cursor are counted apart, so one pixel can add two failures.
                ++(ordered ? issued : missed);
                ++(enters ? enter : other);
                map += !ordered ? 'X' : enters ? 'E' : 'e';
            }
        }
        map += '\n';
    }
    for (int cellY = target.cellY; cellY < target.cellY + h; ++cellY) {
        for (int cellX = target.cellX; cellX < target.cellX + w; ++cellX) {
            SDL_FPoint at{};
            bool enters = false;
            // The click comes last in the condition, so it is made only at a middle that belongs
            // to the building and lies on the battlefield. A click that works needs no report and
            // goes on to the next cell.
            if (!isTarget(cellX, cellY) || !toField(cellX * 32 + 16, cellY * 32 + 16, 0, at) ||
                !s->onBattlefield(at.x, at.y) || tryClick(at.x, at.y, enters))
                continue;
            float worldX = 0, worldY = 0;
            s->screenToWorld(at.x, at.y, worldX, worldY, true);
            int there = -1;
            const bool occupied = unitAt(worldX, worldY, there);
            SDL_Log("INPUT_CHECK   cell (%d,%d) centre at screen (%.0f,%.0f) resolved to world (%.0f,%.0f) = "
                    "cell (%d,%d), unit there %d",
                    cellX, cellY, static_cast<double>(at.x), static_cast<double>(at.y),
                    static_cast<double>(worldX), static_cast<double>(worldY), static_cast<int>(worldX) / 32,
                    static_cast<int>(worldY) / 32, there);
            // The miss is logged either way, but it counts as a failure only when no unit stands
            // at that place and no other building hides the cell.
            failed += !occupied && !behindBuilding(slot, cellX, cellY);
        }
    }
    const int bad = missed + other + failed;
    SDL_Log("INPUT_CHECK [%s] %s: pixels resolving to it %d, orders issued %d, not issued %d, "
            "cursor Enter %d (other %d), cell-centre clicks failed %d%s",
            poses()[pose].name, name, resolving, issued, missed, enter, other, failed,
            bad > 0 ? "  <-- FAIL" : "");
    // Only the sampled pixels are added; the clicks on cell middles show up in failures alone.
    checks += resolving;
    failures += bad;
    if (!environment("VYR_INPUT_CHECK_MAP").empty()) SDL_Log("%s\n%s", name, map.c_str());
}

// A click on a building that takes nobody in selects it, whatever the controls.
void InputCheck::choose(int slot, const char* name) {
    game::Building& building = *s->world->building(s->side, slot);
    const auto& traits = s->world->templateOf(building);
    // The upper half is never hidden by what stands in front, and no vehicle waits there.
    SDL_FPoint at{};
    // With Original controls the left button gives orders too, so a unit still selected could turn
    // this click into one.
    s->deselectAll();
    // Aims at half the width and 16 pixels down, the middle of the top row of cells. A building
    // that cannot be clicked there is passed over and counts neither as a check nor as a failure.
    if (!toField(building.cellX * 32 + traits.pixelWidth / 2, building.cellY * 32 + 16, 0, at) ||
        !s->onBattlefield(at.x, at.y) || behindBuilding(slot, building.cellX, building.cellY))
        return;
    press(at.x, at.y, SDL_BUTTON_LEFT);
    SDL_Log("INPUT_CHECK [%s] %s: a click selects it %d%s", poses()[pose].name, name, building.selected,
            building.selected ? "" : "  <-- FAIL");
    failures += !building.selected;
    ++checks;
    s->world->discardPendingOrders();
    s->deselectAll();
}

// A hurt tank must reach the pad, and a harvester its refinery.
void InputCheck::dock() {
    game::World& world = *s->world;
    // frame() has just set the pause for this frame; it is lifted here because the units must
    // really drive.
    s->tacticalPause = false;
    // Eight stages: 0 to 3 with Original controls, 4 to 7 with Modern ones. In each half two are
    // for the pad and two for the refinery; the even one clicks and the odd one waits. Stage 6,
    // for example, clicks the refinery with Modern controls.
    setControls(stage >= 4);
    const bool atPad = stage % 4 < 2;
    const int slot = atPad ? pad : refinery;
    const game::Building& building = *world.building(s->side, slot);
    const auto& traits = world.templateOf(building);
    if (stage % 2 == 0) {
        // A fresh unit for each case, eight cells below the building's first row, so that it has a
        // way to go.
        watched = addUnit(atPad ? tankType : harvesterType, building.cellX, building.cellY + 8);
        if (watched < 0) return stop("cannot add a unit");
        hurt(watched);
        SDL_FPoint at{};
        toField(building.cellX * 32 + traits.pixelWidth / 2,
                building.cellY * 32 + traits.pixelHeight / 2 - 16, 12, at);
        selectUnit(watched);
        move(at.x, at.y);
        // This order stays in the list, unlike those of pixels, since the next stage watches it
        // being carried out.
        const bool ordered = orderClick(at.x, at.y);
        SDL_Log("INPUT_CHECK dock [%s %s] click at (%.0f,%.0f): order issued %d", controls(),
                atPad ? "pad" : "refinery", static_cast<double>(at.x), static_cast<double>(at.y), ordered);
        failures += !ordered;
        waited = 0;
        ++stage;
        return;
    }
    const game::Unit* unit = world.unit(s->side, watched);
    // A unit that is gone counts as dead, which is no arrival, and so runs into the time limit.
    const UnitState state = unit ? unit->state : UnitState::Dead;
    // Being on the way is enough: for the pad one of three states, for the harvester this refinery
    // as its home and any state but idle.
    const bool arrives = atPad ? state == UnitState::AwaitingAirlift ||
                                     state == UnitState::MovingToRepairPad || state == UnitState::Repairing
                               : unit && static_cast<int>(unit->homeSlot) == slot && state != UnitState::Idle;
    // Tries again each frame until the unit complies or 3000 frames have passed; then the stage
    // ends either way and a failure is counted.
    if (!arrives && ++waited < 3000) return;
    SDL_Log("INPUT_CHECK dock [%s %s]: %s (state %d, after %d frames)", controls(),
            atPad ? "pad" : "refinery", arrives ? "OK" : "FAIL", static_cast<int>(state), waited);
    failures += !arrives;
    if (++stage < 8) return;
    s->deselectAll();
    stage = 0;
    phase = Phase::Deploy;
}

void InputCheck::deploy() {
    game::World& world = *s->world;
    // Runs on the first call, as long as no MCV with room is known; later calls go straight to the
    // clicks.
    if (mcvs[0] < 0) {
        int type = -1;
        for (int i = world.unitTypeCount() - 1; i >= 0; --i)
            if (world.unitTemplate(i).kind == game::kind::Mcv) type = i;
        if (type < 0) {
            SDL_Log("INPUT_CHECK deploy: no MCV template");
            phase = Phase::Hotkeys;
            return;
        }
        const auto open = [&](int x, int y) {
            const game::Cell* cell = world.cellAt(x, y);
            return cell && game::cell::isFreeForVehicles(cell->flags) && cell->flags & game::cell::Buildable;
        };
        SDL_Point at{};
        // The condition places the vehicles itself while the search walks outwards, and holds only
        // when both kinds are found. That is why neither the result of search nor at is used: one
        // kind alone is still worth testing.
        search(
            3, 25,
            [&](int x, int y) {
                if (x < 2 || y < 2 || x >= world.width - 2 || y >= world.height - 2 || !freeBlock(x, y, 1))
                    return false;
                // A first guess from the map: six cells from the edge and all nine cells around
                // open for building. It saves placing a vehicle where that kind is already found.
                bool roomy = x >= 6 && y >= 6 && x < world.width - 6 && y < world.height - 6;
                for (int dy = -1; dy <= 1; ++dy)
                    for (int dx = -1; dx <= 1; ++dx) roomy = roomy && open(x + dx, y + dy);
                if (mcvs[roomy ? 0 : 1] >= 0) return false;
                const int slot = addUnit(type, x, y);
                int& found = mcvs[world.canDeployMcv(s->side, slot) ? 0 : 1];
                if (slot >= 0 && found < 0) found = slot;
                return mcvs[0] >= 0 && mcvs[1] >= 0;
            },
            at);
        SDL_Log("INPUT_CHECK deploy: MCV with room %d, without room %d", mcvs[0], mcvs[1]);
        if (mcvs[0] < 0) {
            SDL_Log("INPUT_CHECK deploy: no spot for an MCV");
            ++failures;
            phase = Phase::Hotkeys;
            return;
        }
    }
    // Stages 0 and 1 take the MCV with room, 2 and 3 the blocked one, each with Original and then
    // Modern controls.
    const bool room = stage < 2;
    const int slot = mcvs[room ? 0 : 1];
    if (slot < 0 || stage == 4) {
        if (slot < 0) SDL_Log("INPUT_CHECK deploy: no blocked MCV spot, blocked case skipped");
        phase = Phase::Hotkeys;
        return;
    }
    setControls(stage % 2 == 1);
    const game::Unit& mcv = *world.unit(s->side, slot);
    s->centreViewOn(static_cast<float>(game::pixelOf(mcv.x)), static_cast<float>(game::pixelOf(mcv.y)));
    // The view is centred again on each of these 25 frames, so that it has come to rest before the
    // place on screen is worked out.
    if (++frames < 25) return;
    frames = 0;
    SDL_FPoint at{};
    toField(game::pixelOf(mcv.x), game::pixelOf(mcv.y), 8, at);
    selectUnit(slot);
    move(at.x, at.y);
    const render::Cursor shape = cursor(at.x, at.y);
    const bool can = world.canDeployMcv(s->side, slot);
    // The cursor is held against what the world says now, not against the case the vehicle was
    // placed for.
    const bool shown = shape == (can ? render::Cursor::Deploy : render::Cursor::NoDeploy);
    const bool ordered = press(at.x, at.y, SDL_BUTTON_LEFT);
    world.discardPendingOrders();
    // With room a click must give an order, and blocked it must give none.
    const bool right = ordered == room;
    SDL_Log("INPUT_CHECK deploy [%s, %s]: cursor %s, click order issued %d%s", controls(),
            room ? "with room" : "blocked", shown ? "ok" : "WRONG", right,
            shown && right ? "" : "  <-- FAIL");
    failures += !(shown && right);
    ++checks;
    ++stage;
}

void InputCheck::hotkeys() {
    game::World& world = *s->world;
    // Sends only the key going down. The key code is taken from the scancode under the current
    // keyboard layout without modifiers, so that both fields of the event agree. Orders are
    // discarded, so one key's order does not reach the next test.
    const auto key = [&](SDL_Scancode code) { // true: an order came of it
        const std::size_t before = world.pending.size();
        SDL_Event event{};
        event.type = SDL_EVENT_KEY_DOWN;
        event.key.scancode = code;
        event.key.key = SDL_GetKeyFromScancode(code, SDL_KMOD_NONE, false);
        event.key.down = true;
        s->handleEvent(event);
        const bool ordered = world.pending.size() > before;
        world.discardPendingOrders();
        return ordered;
    };
    const auto report = [&](const char* text, bool ok) {
        SDL_Log("INPUT_CHECK hotkey [%s] %s: %s", controls(), text, ok ? "ok" : "FAIL");
        failures += !ok;
        ++checks;
    };
    const auto selected = [&] {
        int count = 0;
        for (const game::Unit& unit : liveUnits(s->ownSide())) count += unit.selected;
        return count;
    };
    // Pushes the camera 600 pixels aside first, so that a view already in place still has
    // somewhere to go. A glide that has only begun counts as well, because the camera itself may
    // not have moved yet.
    const auto movesView = [&](SDL_Scancode code) {
        s->smoother.reset();
        s->camera.x += 600;
        const float before = s->camera.x;
        key(code);
        return s->camera.x != before || s->smoother.gliding;
    };
    for (const bool modernNow : {false, true}) {
        setControls(modernNow);
        selectUnit(tank);
        report("G guard", key(SDL_SCANCODE_G));
        report("R retreat", key(SDL_SCANCODE_R));
        report("X scatter", key(SDL_SCANCODE_X));
        report("S stop", key(SDL_SCANCODE_S));
        s->input.mode = Session::PointerMode::None;
        key(SDL_SCANCODE_T);
        report("T repair mode", s->input.mode == Session::PointerMode::Repair);
        key(SDL_SCANCODE_Y);
        report("Y sell mode", s->input.mode == Session::PointerMode::Sell);
        // Leaves the sell mode, or the following keys and clicks would meet a pointer that still
        // sells.
        s->input.mode = Session::PointerMode::None;
        s->deselectAll();
        key(SDL_SCANCODE_N);
        report("N selects exactly one unit", selected() == 1);
        s->deselectAll();
        report("H centres on the base", movesView(SDL_SCANCODE_H));
        s->deselectAll();
        const game::Unit& unit = *world.unit(s->side, tank);
        // E takes the units on screen, so at least the tank has to be there.
        s->centreViewOn(static_cast<float>(game::pixelOf(unit.x)), static_cast<float>(game::pixelOf(unit.y)));
        key(SDL_SCANCODE_E);
        const bool turns = modernNow && s->in3d(); // the same keys move the camera there
        if (turns)
            report("E leaves the selection (turns the camera)", selected() == 0);
        else
            report("E selects the units on screen", selected() > 0);
        // The test of E has changed the selection, and Home needs a unit to centre on.
        selectUnit(tank);
        const bool moved = movesView(SDL_SCANCODE_HOME);
        if (turns)
            report("Home resets the camera (no pan)", !moved);
        else
            report("Home centres on the selection", moved);
        s->deselectAll();
    }
    phase = Phase::Result;
}

void InputCheck::result() {
    SDL_Log("INPUT_CHECK RESULT: %s (%d pixel clicks on the buildings, %d failures)",
            failures == 0 ? "PASS" : "FAIL", checks, failures);
    // _Exit runs no destructors or exit handlers and need not flush the streams, so the log is
    // written out first. The exit code is 0 for a pass and 1 for a failure.
    std::fflush(nullptr);
    std::_Exit(failures == 0 ? 0 : 1);
}

void InputCheck::frame() {
    // Set anew each frame, as dock lifts it and a key or click under test might too.
    if (phase != Phase::SetUp && phase != Phase::Off) s->tacticalPause = true; // the world stands still
    switch (phase) {
    case Phase::SetUp: setUp(); break;
    case Phase::Pose: {
        constexpr float kDegree = std::numbers::pi_v<float> / 180;
        const Pose& wanted = poses()[pose];
        setControls(wanted.modern);
        s->look3d_.yaw = wanted.yaw * kDegree;
        s->look3d_.tilt = wanted.tilt * kDegree;
        const game::Building &a = *s->world->building(s->side, pad),
                             &b = *s->world->building(s->side, refinery);
        // Half way between the two first cells, plus a cell and a half for the size of the
        // buildings: cells 10 and 20 give 30 * 16 + 48 = 528 pixels.
        s->centreViewOn(static_cast<float>((a.cellX + b.cellX) * 16 + 48),
                        static_cast<float>((a.cellY + b.cellY) * 16 + 48));
        frames = 0;
        phase = Phase::Settle;
        break;
    }
    case Phase::Settle:
        // Gives the camera 25 frames to reach the pose, since the clicks are worked out from the
        // view as it stands.
        if (++frames < 25) break;
        phase = Phase::Pixels;
        [[fallthrough]];
    case Phase::Pixels:
        pixels(pad, padType, tank, "repair pad");
        pixels(refinery, refineryType, harvester, "refinery");
        choose(pad, "repair pad");
        choose(refinery, "refinery");
        s->deselectAll();
        frames = 0;
        // After the last pose the index equals the count, so the later phases must not read
        // poses()[pose].
        phase = ++pose < poses().size() ? Phase::Pose : Phase::Dock;
        break;
    case Phase::Dock: dock(); break;
    case Phase::Deploy: deploy(); break;
    case Phase::Hotkeys: hotkeys(); break;
    // Needs no break, since result() does not return.
    case Phase::Result: result();
    case Phase::Off: break;
    }
}

void Session::inputCheck() {
    // One object for the whole process: it carries the progress from call to call, and only the
    // session is handed over anew.
    static InputCheck check;
    check.s = this;
    config_.interactive = false; // the real mouse and keyboard stay out of it
    check.frame();
}

} // namespace vyr::platform
