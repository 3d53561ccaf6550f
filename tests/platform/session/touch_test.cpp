// A game played with fingers alone, in the tablet's layout and in the phone's.
#include "game/saves/order_stream.h"
#include "platform/selftest/demo_world.h"
#include "platform/session/running_game.h"
#include "platform/session/touch_controls.h"

#include <SDL3/SDL_timer.h>

#include <algorithm>
#include <cmath>

using namespace vyr;
using namespace vyr::platform;
using test::RunningGame;

namespace {

// Feeds made-up finger events to the touch controls of a running game and checks what becomes of
// the selection, the camera, the orders and the buildings. play() comes first in each test, since
// the other helpers work on the session it starts. Events carry the time of a clock that moves
// only when a helper calls wait(), so double taps and long holds come out the same at any speed.
// Where to press is mostly read from the last picture: draw() records the items drawn and find()
// looks a button up among them.
class Fingers : public RunningGame {
protected:
    // The driver hint has to be set before SDL_Init, which picks the video driver. With the
    // offscreen driver and a hidden window the tests need no display.
    Fingers() {
        SDL_SetHint(SDL_HINT_VIDEO_DRIVER, "offscreen");
        SDL_Init(SDL_INIT_VIDEO);
        window.reset(SDL_CreateWindow("fingers", kWidth, kHeight, SDL_WINDOW_HIDDEN));
    }
    // Members are destroyed only after this body has run, so the window is let go by hand here.
    // Otherwise it would be destroyed after its video subsystem had shut down.
    ~Fingers() override {
        window.reset();
        SDL_QuitSubSystem(SDL_INIT_VIDEO);
    }
    // 1 is the phone's layout and 2 the tablet's. The closing draw matters: the tests read the
    // layout, the radar's rectangle and the button places right after this call.
    void play(int touchLayout) {
        settings.touchLayout = touchLayout;
        GameStart wanted = skirmish();
        start(wanted);
        session->world->revealMap();
        draw();
    }
    // Takes window pixels, but SDL reports fingers as fractions of the window, so x 640 of 1280 is
    // sent as 0.5. Each event sent this way must also be accepted by the controls, or the test
    // fails.
    void finger(SDL_EventType type, SDL_FPoint at, int id = 1) {
        SDL_Event event{};
        event.type = type;
        event.common.timestamp = clock;
        event.tfinger.fingerID = static_cast<SDL_FingerID>(id);
        event.tfinger.x = at.x / kWidth;
        event.tfinger.y = at.y / kHeight;
        EXPECT_TRUE(controls.handleEvent(event, *session, ui, window.get()));
    }
    // The clock counts nanoseconds: 500 ms adds 500,000,000. Nobody is told of the new time until
    // the next event or hold().
    void wait(std::uint64_t ms) { clock += ms * 1'000'000; }
    // Together with the 100 ms in tapAgain() this puts 600 ms before the finger, too long for the
    // second half of a double tap. Use tapAgain() alone where the two taps should belong together.
    void tap(SDL_FPoint at) {
        wait(500);
        tapAgain(at);
    }
    void tapAgain(SDL_FPoint at) { // at once
        wait(100);
        finger(SDL_EVENT_FINGER_DOWN, at);
        finger(SDL_EVENT_FINGER_UP, at);
    }
    // On a pause page a finger is the system's second mouse.
    void press(SDL_FPoint at) {
        // A frame is drawn after each half, so the page sees one frame with the button down and
        // one with it up, and the page that opens is already drawn for the next find().
        for (const bool down : {true, false}) {
            SDL_Event event = mouseButtonEvent(down, at.x, at.y);
            event.button.which = SDL_TOUCH_MOUSEID;
            ui.handleEvent(event);
            draw();
        }
    }
    // Moves in four equal steps, so from x 600 to 500 it passes 575, 550 and 525. A rest before
    // the first step changes the meaning: without it the view is dragged, with it a box is drawn
    // or a building taken along.
    void drag(SDL_FPoint from, SDL_FPoint to, std::uint64_t holdMs = 0) {
        finger(SDL_EVENT_FINGER_DOWN, from);
        if (holdMs) hold(holdMs);
        for (int i = 1; i <= 4; ++i) {
            const float part = static_cast<float>(i) / 4;
            finger(SDL_EVENT_FINGER_MOTION,
                   {from.x + part * (to.x - from.x), from.y + part * (to.y - from.y)});
        }
        finger(SDL_EVENT_FINGER_UP, to);
    }
    // Without the update the controls would learn of the passing time only from the next event,
    // and a menu that opens under a resting finger would not appear.
    void hold(std::uint64_t ms) {
        wait(ms);
        controls.update(*session, ui, clock);
    }
    // Also runs one update of the session, so drawing can move the view. The recorder is a global
    // pointer to our own list; it is cleared afterwards so that nothing drawn later writes into
    // it.
    void draw() {
        drawn.clear();
        render::gDrawnItems = &drawn;
        session->update();
        ui.beginFrame();
        session->render(ui);
        controls.draw(*session, ui);
        ui.endFrame();
        render::gDrawnItems = nullptr;
    }
    // The middle of what was drawn with that text.
    SDL_FPoint find(std::string_view text, std::string_view kind = {}) {
        // Refills the list, so iterators and pointers into it from before are invalid after any
        // find().
        draw();
        // The first match in drawing order wins. With no kind given, everything but plain "text"
        // counts, so a label does not hide the button of the same name.
        for (const render::DrawnItem& item : drawn)
            if (item.text == text &&
                (kind.empty() ? std::string_view(item.kind) != "text" : kind == item.kind))
                return {item.rect.x + item.rect.w / 2, item.rect.y + item.rect.h / 2};
        // This does not stop the test, which goes on with a point outside the window. A find()
        // whose result is ignored is therefore still a check that the item is there.
        ADD_FAILURE() << "nothing says " << text;
        return {-1, -1};
    }
    // Holds only for the present camera and position. Ask again after the view or the unit has
    // moved.
    SDL_FPoint placeOf(const game::Unit& unit) const {
        return onScreen(game::pixelOf(unit.x), game::pixelOf(unit.y));
    }
    bool nothingHeld() const {
        return !session->input.leftHeld && !session->input.rightHeld && !session->input.minimapDrag;
    }

    void buildSomething(int layout);

    static constexpr int kWidth = 1280, kHeight = 800;
    struct WindowCloser {
        void operator()(SDL_Window* opened) const { SDL_DestroyWindow(opened); }
    };
    std::unique_ptr<SDL_Window, WindowCloser> window;
    TouchControls controls{settings};
    std::uint64_t clock = SDL_GetTicksNS(); // of the fingers, which are as quick on a slow machine
    std::vector<render::DrawnItem> drawn;
};

TEST_F(Fingers, MoveTheViewAndTheUnitsInBothLayouts) {
    // Each round starts a new game, so nothing selected or moved in the tablet's round carries
    // over to the phone's.
    for (const int layout : {2, 1}) {
        play(layout);
        EXPECT_EQ(session->phoneLayout, layout == 1);
        game::Unit& unit = tank();
        session->centreViewOn(static_cast<float>(game::pixelOf(unit.x)),
                              static_cast<float>(game::pixelOf(unit.y)));
        session->smoother.reset();
        tap(placeOf(unit));
        EXPECT_TRUE(unit.selected);
        const SDL_FPoint at = placeOf(unit);
        // Three cells up: a cell is 32 map pixels, and the zoom turns the 96 into screen pixels.
        // 30 ticks are too few to get there, so Stop still has something to stop.
        tap({at.x, at.y - 96 * session->camera.zoom});
        ticks(30);
        EXPECT_NE(unit.cellY, unit.destY);
        tap(find("Stop", "touch"));
        ticks(40);
        EXPECT_EQ(unit.cellY, unit.destY);
        tap(find("", "touch")); // the cross
        EXPECT_FALSE(session->anyUnitSelected());
        // 0 is a building type like any other and -1 means none, which is why other checks ask for
        // >= 0. The same cross that dropped the selection must now drop the building.
        session->input.placing = 0;
        tap(find("", "touch"));
        EXPECT_EQ(session->input.placing, -1);

        // Twice on one spot: all of its kind.
        const int other =
            demoAddUnit(*session->world, 0, static_cast<int>(unit.type), unit.cellX + 1, unit.cellY);
        ASSERT_GE(other, 0);
        // Quick enough for a double tap, but on another unit: it has to count as a plain tap that
        // selects just the second one.
        tap(placeOf(unit));
        tapAgain(placeOf(*session->world->unit(0, other))); // a quick second thought
        EXPECT_FALSE(unit.selected);
        EXPECT_TRUE(session->world->unit(0, other)->selected);
        tap(placeOf(unit));
        tapAgain(placeOf(unit));
        EXPECT_TRUE(unit.selected);
        EXPECT_TRUE(session->world->unit(0, other)->selected);

        // Also when it has driven on, but not after a tap on the ground beside it.
        const SDL_FPoint spot = placeOf(unit);
        tap(spot);
        // The second tap lands where the unit was, so it must go by what the first tap found and
        // not by what is under the finger now. The unit is put back afterwards because later steps
        // use its place.
        unit.x += 25 << 16;
        tapAgain(spot);
        unit.x -= 25 << 16;
        EXPECT_TRUE(session->world->unit(0, other)->selected);
        tap({spot.x, spot.y + 20 * session->camera.zoom});
        tapAgain(spot);
        EXPECT_FALSE(session->world->unit(0, other)->selected);

        // Twice on the ground: they go there, and stay selected.
        const SDL_FPoint ground{placeOf(unit).x + 40, placeOf(unit).y + 70};
        tap(ground);
        tapAgain(ground);
        EXPECT_TRUE(unit.selected);

        const float before = session->camera.x;
        // The map follows the finger: pulling it 100 pixels to the left shows more of the right
        // side, so the camera's x grows.
        drag({600, 400}, {500, 400});
        EXPECT_GT(session->camera.x, before);

        const float zoom = session->camera.zoom;
        // The distance between the fingers goes from 200 to 300 pixels while the first one rests,
        // which has to zoom in.
        finger(SDL_EVENT_FINGER_DOWN, {400, 400}, 1);
        finger(SDL_EVENT_FINGER_DOWN, {600, 400}, 2);
        finger(SDL_EVENT_FINGER_MOTION, {700, 400}, 2);
        finger(SDL_EVENT_FINGER_UP, {700, 400}, 2);
        finger(SDL_EVENT_FINGER_UP, {400, 400}, 1);
        EXPECT_GT(session->camera.zoom, zoom);

        session->smoother.reset();
        // Clears the selection from the steps before, so that only the box can have selected the
        // unit. The box reaches 60 pixels to each side of it.
        session->deselectAll();
        session->centreViewOn(static_cast<float>(game::pixelOf(unit.x)),
                              static_cast<float>(game::pixelOf(unit.y)));
        session->smoother.reset();
        const SDL_FPoint middle = placeOf(unit);
        drag({middle.x - 60, middle.y - 60}, {middle.x + 60, middle.y + 60}, 460);
        EXPECT_TRUE(unit.selected);
        EXPECT_TRUE(nothingHeld());

        // A held group button stores the group, unless nothing is selected; a tap recalls it.
        const SDL_FPoint group = find("1", "touch");
        // The first round stores the unit and then deselects it. The second holds the button with
        // nothing selected and must leave the group alone, or the tap below would recall nothing.
        for (int i = 0; i < 2; ++i) {
            finger(SDL_EVENT_FINGER_DOWN, group);
            // Here only the time stamp of the lifted finger tells how long it was down; in the
            // other layout an update notices it during the hold.
            if (layout == 1) // a slow picture: nobody looks while it is held
                wait(460);
            else
                hold(460);
            finger(SDL_EVENT_FINGER_UP, group);
            session->deselectAll();
        }
        tap(group);
        EXPECT_TRUE(unit.selected);
        // All three fingers are down before the first is lifted. Together they deselect, and must
        // leave no button or box held behind.
        for (const int id : {1, 2, 3})
            finger(SDL_EVENT_FINGER_DOWN, {300 + 60.0f * static_cast<float>(id), 300}, id);
        for (const int id : {1, 2, 3})
            finger(SDL_EVENT_FINGER_UP, {300 + 60.0f * static_cast<float>(id), 300}, id);
        EXPECT_FALSE(session->anyUnitSelected());
        EXPECT_TRUE(nothingHeld());
    }
}

// Plays from the base vehicle to a finished building. It is a function of its own so that a failed
// ASSERT leaves only this one, and the caller still goes on to the next layout.
void Fingers::buildSomething(int layout) {
    const bool phone = layout == 1;
    play(layout);
    if (phone) {
        EXPECT_FALSE(session->phone.drawerOpen);
        const SDL_FPoint tab = find("tab", "phone");
        drag(tab, {tab.x - 60, tab.y});
        EXPECT_TRUE(session->phone.drawerOpen);
    }
    // Units make a yard of the base vehicle.
    for (game::Unit& unit : liveUnits(session->world->sides[0]))
        if (session->world->kindOf(unit) == game::kind::Mcv)
            session->world->orderDeploy(0, static_cast<int>(unit.slot));
    ticks(300);
    draw();
    const auto list = session->world->buildableBuildings(0);
    ASSERT_GT(list.size(), 1u);
    // Read anew at each call, because the slot changes as the game ticks. -1 means that nothing is
    // being built.
    const auto building = [&] { return session->world->sides[0].buildingSlot.type; };
    if (!phone) tap(find("Buildings", "tab"));
    draw();
    // Searched by kind, as any building will do. Its middle is copied at once, since the next draw
    // refills the list that the iterator points into.
    const auto first = std::ranges::find(drawn, std::string_view("slot"), [](const render::DrawnItem& item) {
        return std::string_view(item.kind);
    });
    ASSERT_NE(first, drawn.end());
    const SDL_FPoint icon{first->rect.x + first->rect.w / 2, first->rect.y + first->rect.h / 2};
    finger(SDL_EVENT_FINGER_DOWN, icon);
    hold(460);
    finger(SDL_EVENT_FINGER_UP, icon);
    find("Hold / Cancel", "popup"); // buildings have no queue, whatever units have
    if (const SDL_FPoint build = find("Build", "popup"); phone) {
        tap(build);
    } else { // the player may go on with the mouse
        // mousePress() tells whether it took the press. Build closes the menu, so the next press
        // on the icon is no longer taken here and is left to the game.
        EXPECT_TRUE(controls.mousePress(build.x, build.y, *session, ui));
        EXPECT_FALSE(controls.mousePress(icon.x, icon.y, *session, ui)) << "the menu is gone";
    }
    ticks(1);
    ASSERT_NE(building(), -1);
    while (session->world->sides[0].buildingSlot.progress < game::kProgressDone) ticks(20);
    draw();
    tap(icon);
    ASSERT_GE(session->input.placing, 0);
    EXPECT_FALSE(phone && session->phone.drawerOpen) << "it makes room";
    // Cells lie row after row: in a map 64 wide, x 3 and y 2 is cell 131. x must not be negative,
    // or the index would land in the row above, hence the checks for x > 0 by the callers.
    const auto covered = [&](int x, int y) {
        const auto cell = static_cast<std::size_t>(y * session->world->width + x);
        return (session->world->cells[cell].flags & (game::cell::Building | game::cell::Concrete)) != 0;
    };
    int shownX = 0, shownY = 0;
    bool taken = false; // beside it
    // Both loops also end once the building is placed, so only the first usable spot is tried. If
    // there is none, placing stays set and the check after the loops fails.
    for (int y = 0; y < session->world->height && session->input.placing >= 0; ++y)
        for (int x = 0; x < session->world->width && session->input.placing >= 0; ++x) {
            if (!session->world->canPlaceBuilding(0, session->input.placing, x, y, nullptr)) continue;
            session->centreViewOn(static_cast<float>(x * 32), static_cast<float>(y * 32));
            session->smoother.reset();
            const SDL_FPoint at = onScreen(x * 32 + 16, y * 32 + 16);
            // A tap there would press whatever covers the map instead of the cell.
            if (session->touchZone(at.x, at.y) != Session::TouchZone::Battlefield) continue;
            if (phone) // shows it there
                tap(at);
            else // also by a finger that rests and then takes it along
                drag({at.x - 100, at.y}, at, 460);
            // The first touch only shows the building. It takes a second one to place it.
            EXPECT_GE(session->input.placing, 0);
            EXPECT_EQ(session->input.x, at.x);
            tap(phone ? find("minimap", "phone") : find("Buildings", "tab"));
            EXPECT_EQ(session->input.x, at.x) << "it stays there while something else is pressed";
            shownX = x, shownY = y;
            // Noted before placing, to find out later whether the building went one cell too far
            // to the left.
            taken = x > 0 && covered(x - 1, y);
            // The middle of a cell is 16 map pixels from its edge, so 20 to the left is 4 pixels
            // inside the neighbour. The tap must still confirm the place shown, not the cell under
            // the finger.
            tap({at.x - 20 * session->camera.zoom, at.y}); // over the edge of the cell
        }
    EXPECT_LT(session->input.placing, 0);
    EXPECT_LT(session->input.x, 0) << "no hint of the build list, which may open there";
    ticks(5);
    EXPECT_TRUE(covered(shownX, shownY)) << "it stands where it was shown";
    EXPECT_EQ(shownX > 0 && covered(shownX - 1, shownY), taken);
    draw();
    EXPECT_EQ(session->phone.drawerOpen, phone) << "it comes back";
}

// The drawer closes with the first one.
TEST_F(Fingers, SellNothingWithASecondTapOnSell) {
    play(1);
    game::World& world = *session->world;
    session->phone.drawerOpen = true;
    const SDL_FPoint sell = find("sell", "phone");
    float x = 0, y = 0;
    // Puts a building of the player's own right beneath the button, so that a tap reaching the map
    // once the drawer has closed would sell it.
    session->screenToWorld(sell.x, sell.y, x, y, true);
    constexpr int kWindTrap = 6;
    world.addBuilding(0, kWindTrap, static_cast<int>(x) / 32, static_cast<int>(y) / 32, true, true, false);
    // The first collect throws away orders given earlier, so the count is of this tap alone. With
    // the 100 ms of tapAgain() the taps come 600, 200 and 600 ms after the one before: choose
    // sell, be ignored as a double, sell.
    const auto ordersOfATap = [&](std::uint64_t later) {
        game::OrderStamper().collect(world);
        wait(later);
        tapAgain(sell);
        return game::OrderStamper().collect(world).size();
    };
    EXPECT_EQ(ordersOfATap(500), 0u);
    ASSERT_FALSE(session->phone.drawerOpen);
    EXPECT_EQ(ordersOfATap(100), 0u);
    EXPECT_EQ(ordersOfATap(500), 1u);
}

TEST_F(Fingers, HoldAViewThatStillMoves) {
    settings.smoothCamera = true;
    play(2);
    session->centreViewOn(1000, 1000);
    session->smoother.velocityX.rate = 1500; // flicked
    const float before = session->camera.x;
    session->update();
    const float after = session->camera.x;
    EXPECT_GT(after, before);
    // The finger stays down during the update. The view has to stop at the touch itself, before
    // any movement or release.
    finger(SDL_EVENT_FINGER_DOWN, {600, 400});
    session->update();
    EXPECT_EQ(session->camera.x, after);
    finger(SDL_EVENT_FINGER_UP, {600, 400});
}

// They come with the first finger when a game began with the mouse.
TEST_F(Fingers, PressNoButtonThatWasNotThereYet) {
    play(2);
    const SDL_FPoint menu = find("Menu", "touch");
    // These controls have never drawn, while the place of the button comes from the fixture's own,
    // which have. A tap on that place must not pause the game.
    TouchControls unseen(settings);
    for (const SDL_EventType type : {SDL_EVENT_FINGER_DOWN, SDL_EVENT_FINGER_UP}) {
        SDL_Event event{};
        event.type = type;
        event.tfinger.fingerID = 1;
        event.tfinger.x = menu.x / kWidth;
        event.tfinger.y = menu.y / kHeight;
        unseen.handleEvent(event, *session, ui, window.get());
    }
    EXPECT_FALSE(session->paused);
}

TEST_F(Fingers, BringTheLastRowsAboveTheButtonsInTheOriginalLook) {
    settings.graphics = Settings::kOriginalLook;
    play(2);
    const float top = find("Menu", "touch").y - 20;
    // Twelve pulls of 400 pixels are meant to reach the lower end of the map from wherever the
    // game began.
    for (int i = 0; i < 12; ++i) {
        drag({400, 560}, {400, 160});
        draw();
    }
    const SDL_FRect field = session->touchBattlefield();
    const auto rows = static_cast<float>(session->world->height * 32);
    // Turns the lower edge of the map into a screen position. With 2048 rows of pixels, the camera
    // at 1648 and a field showing 400 of them on 800 screen pixels, the edge lies 400 * 2 = 800
    // below the top of the field.
    EXPECT_LE(field.y + (rows - session->camera.y) * field.h / static_cast<float>(session->fieldHeight), top);
}

// What cannot stand where it is shown follows a finger that points to the next cell.
TEST_F(Fingers, MoveABuildingThatFindsNoRoom) {
    play(2);
    game::World& world = *session->world;
    for (game::Unit& unit : liveUnits(world.sides[0]))
        if (world.kindOf(unit) == game::kind::Mcv) world.orderDeploy(0, static_cast<int>(unit.slot));
    ticks(300);
    const int type = world.buildableBuildings(0).at(1).type;
    // Marks the building as finished straight away, instead of building it tick by tick.
    world.sides[0].buildingSlot = {.type = type, .progress = game::kProgressDone};
    session->input.placing = type;
    const auto free = [&](int x, int y) { return world.canPlaceBuilding(0, type, x, y, nullptr); };
    for (int y = 0; y < world.height; ++y)
        for (int x = 1; x < world.width; ++x) {
            // Wanted is a free cell whose left neighbour is not free. x starts at 1 so that there
            // is such a neighbour.
            if (free(x - 1, y) || !free(x, y)) continue;
            session->centreViewOn(static_cast<float>(x * 32), static_cast<float>(y * 32));
            session->smoother.reset();
            // The two points are 16 map pixels apart, 8 on each side of the edge. That near, a
            // second tap would confirm a building that can stand; this one cannot, so it moves
            // over and needs a third tap.
            const SDL_FPoint beside = onScreen(x * 32 - 8, y * 32 + 16),
                             at = onScreen(x * 32 + 8, y * 32 + 16);
            if (session->touchZone(at.x, at.y) != Session::TouchZone::Battlefield) continue;
            tap(beside);
            tap(at);
            EXPECT_EQ(session->input.x, at.x) << "it is shown there";
            EXPECT_EQ(session->input.placing, type);
            tap(at);
            EXPECT_LT(session->input.placing, 0);
            return;
        }
    FAIL() << "no such place";
}

TEST_F(Fingers, BuildABaseInBothLayouts) {
    for (const int layout : {2, 1}) buildSomething(layout);
}

// Everything else a game needs: the radar, the menu of an icon, saving, loading, and the last enemy.
TEST_F(Fingers, WinAGameInBothLayouts) {
    for (const int layout : {2, 1}) {
        play(layout);
        game::World& world = *session->world;
        const SDL_FRect radar = session->minimapRect;
        const SDL_FPoint middle{radar.x + radar.w / 2, radar.y + radar.h / 2};
        drag(middle, {radar.x + 0.8f * radar.w, radar.y + 0.8f * radar.h});
        const float atRight = session->camera.x;
        drag(middle, {radar.x + 0.2f * radar.w, radar.y + 0.2f * radar.h});
        EXPECT_LT(session->camera.x, atRight);

        game::Unit& own = tank();
        const int last = demoAddUnit(world, 1, static_cast<int>(own.type), own.cellX + 3, own.cellY);
        ASSERT_GE(last, 0);
        // With the rest of that side's units gone, shooting the one just added decides the game.
        // Its single point of health keeps the fight within the 400 ticks below.
        for (game::Unit& unit : liveUnits(world.sides[1]))
            if (static_cast<int>(unit.slot) != last) world.destroyUnit(unit);
        game::Unit& enemy = *world.unit(1, last);
        enemy.health = 1;

        tap(find(layout == 1 ? "menu" : "Options"));
        ASSERT_TRUE(session->paused);
        draw();
        press(find("Save game"));
        press(find("Save"));
        press(find("Back"));
        press(find("Load game"));
        press(find("Load"));
        // Load leaves only a request in the session. The test takes it back and plays on in the
        // same game, so the references to the world and both units stay valid.
        EXPECT_EQ(session->leave, Session::Leave::LoadSlot);
        session->leave = Session::Leave::Stay;
        session->setPaused(false);
        draw();

        // The drags on the radar took the view elsewhere, and both units have to be on the screen
        // to be tapped.
        session->centreViewOn(static_cast<float>(game::pixelOf(own.x)),
                              static_cast<float>(game::pixelOf(own.y)));
        session->smoother.reset();
        tap(placeOf(own));
        ASSERT_TRUE(own.selected);
        tap(placeOf(enemy));
        ticks(400);
        EXPECT_EQ(session->endState(), Session::End::Won);
        EXPECT_TRUE(nothingHeld());
    }
}

// A finger that comes while the mouse still holds something, and a mouse while a finger does.
TEST_F(Fingers, AndAMouseAtTheSameTimeGiveEachOrderOnce) {
    settings.controls = 1;
    play(2);
    game::Unit& unit = tank();
    session->centreViewOn(static_cast<float>(game::pixelOf(unit.x)),
                          static_cast<float>(game::pixelOf(unit.y)));
    session->smoother.reset();
    const SDL_FPoint place = placeOf(unit), ground{place.x, place.y - 96 * session->camera.zoom},
                     other{place.x + 60, place.y - 60};
    const SDL_FRect radar = session->minimapRect;
    // Goes to the session directly, past the touch controls. A press ends touch input, while a
    // release leaves it as it is.
    const auto mouse = [&](bool down, SDL_FPoint at, Uint8 which) {
        session->touchInput = session->touchInput && !down;
        session->handleEvent(mouseButtonEvent(down, at.x, at.y, which));
    };
    // Collecting also empties the list, so each call counts what was ordered since the last one.
    const auto orders = [&] { return game::OrderStamper().collect(*session->world).size(); };
    struct Held {
        Uint8 button;
        SDL_FPoint at;
    };
    // The mouse holds a box, then the right button, then the radar, while a finger gives an order.
    // Moving and letting go of the mouse afterwards must neither order, nor select, nor move the
    // view.
    for (const Held& held : {Held{SDL_BUTTON_LEFT, other}, Held{SDL_BUTTON_RIGHT, other},
                             Held{SDL_BUTTON_LEFT, {radar.x + radar.w / 2, radar.y + radar.h / 2}}}) {
        session->deselectAll();
        unit.selected = true;
        orders();
        mouse(true, held.at, held.button);
        // Taken after the press, because a press on the radar may itself move the view.
        const SDL_FPoint view{session->camera.x, session->camera.y};
        tap(ground);
        EXPECT_EQ(orders(), 1u);
        session->handleEvent(mouseMoveEvent(held.at.x + 40, held.at.y + 40, 40, 40));
        mouse(false, {held.at.x + 40, held.at.y + 40}, held.button);
        EXPECT_EQ(orders(), 0u);
        EXPECT_TRUE(unit.selected);
        EXPECT_EQ(session->camera.x, view.x);
        EXPECT_EQ(session->camera.y, view.y);
        EXPECT_TRUE(nothingHeld());
        session->centreViewOn(static_cast<float>(game::pixelOf(unit.x)),
                              static_cast<float>(game::pixelOf(unit.y)));
        session->smoother.reset();
    }

    // The other way round: a right click while the finger draws its box gives the one order, and
    // lifting the finger then adds none and keeps the selection.
    finger(SDL_EVENT_FINGER_DOWN, other); // a box around the unit
    hold(460);
    finger(SDL_EVENT_FINGER_MOTION, {place.x - 40, place.y + 40});
    EXPECT_FALSE(nothingHeld());
    mouse(true, ground, SDL_BUTTON_RIGHT);
    mouse(false, ground, SDL_BUTTON_RIGHT);
    EXPECT_EQ(orders(), 1u);
    finger(SDL_EVENT_FINGER_UP, {place.x - 40, place.y + 40});
    EXPECT_EQ(orders(), 0u);
    EXPECT_TRUE(unit.selected);
    EXPECT_TRUE(nothingHeld());
}

TEST_F(Fingers, AMouseWorksTheButtonsToo) {
    play(2);
    const SDL_FPoint menu = find("Menu", "touch");
    // Beside the buttons the press is not taken, which leaves it to the game.
    EXPECT_FALSE(controls.mousePress(menu.x, menu.y - 200, *session, ui));
    EXPECT_FALSE(session->paused);
    EXPECT_TRUE(controls.mousePress(menu.x, menu.y, *session, ui));
    EXPECT_TRUE(session->paused);
}

TEST_F(Fingers, PinsAndSettingsChangeThePhonesBarAtOnce) {
    settings.phoneUiSize = 0;
    play(1);
    const float small = find("menu", "phone").y;
    settings.phoneUiSize = 2;
    EXPECT_GT(find("menu", "phone").y, small);
    const float edge = find("menu", "phone").x;
    // The first of the four numbers is the left side, so the button moves right by exactly 44
    // pixels.
    settings.safeInsets = "44,0,0,0";
    draw();
    EXPECT_EQ(find("menu", "phone").x, edge + 44);
    settings.touchLayout = 0;
    draw();
    EXPECT_FALSE(session->phoneLayout);
    settings.touchLayout = 1;
    draw();
    session->touchTogglePin(7);
    // Pins keep the order in which they were set, 7 before 3, and a second call with the same
    // number takes its pin away.
    session->touchTogglePin(3);
    EXPECT_EQ(settings.quickBuildPins, "7,3");
    session->touchTogglePin(7);
    EXPECT_EQ(settings.quickBuildPins, "3");
    tap(find("menu", "phone"));
    EXPECT_TRUE(session->paused);
}

// Who steps through the layouts presses the same place again.
TEST_F(Fingers, AnotherLayoutLeavesItsRowWhereItWas) {
    play(0);
    session->showPausePage("pause-options-graphics");
    // If the row is missing the rectangle is empty, so its y of 0 fails the check below instead of
    // matching by chance.
    const auto row = [&] {
        draw();
        const auto found = std::ranges::find(drawn, "Touch UI", &render::DrawnItem::text);
        return found == drawn.end() ? SDL_FRect{} : found->rect;
    };
    const SDL_FRect before = row();
    EXPECT_GT(before.y, 0);
    settings.touchLayout = 1;
    // row() draws once more, so the comparison is made with the frame after the one in which the
    // layout changes.
    draw(); // the press itself falls into this frame
    EXPECT_EQ(row().y, before.y);
}

TEST_F(Fingers, ALongMessageStaysBesideTheOpenDrawer) {
    play(1);
    session->phone.drawerOpen = true;
    std::string text = "first";
    while (text.size() < 200) text += " and then";
    session->messages.push_back({text + " last", session->world->ticks + 1000});
    draw();
    const auto tab = std::ranges::find(drawn, "tab", &render::DrawnItem::text);
    ASSERT_NE(tab, drawn.end());
    int lines = 0;
    for (const render::DrawnItem& item : drawn) {
        // Picks out the pieces of the message, each of which must end left of the drawer's tab.
        // More than one of them shows that the text was wrapped and not cut off.
        if (!item.text.contains("and then")) continue;
        ++lines;
        EXPECT_LE(item.rect.x + item.rect.w, tab->rect.x) << item.text;
    }
    EXPECT_GT(lines, 1);
}

} // namespace
