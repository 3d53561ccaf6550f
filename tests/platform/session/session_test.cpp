/*
 * Plays short games through the session's own events and frames and checks what is selected, what
 * the world received and what the screen shows. A fixture test starts a game, turns a world
 * position into a screen point and sends mouse events there; a resulting order waits in the
 * pending list until a tick takes it up. Settings belong to the fixture and may change before a
 * start or between frames. Setting controls to 0 or 1 chooses whether the left or the right button
 * gives orders.
 */
#include "platform/multiplayer/start_records.h"
#include "platform/session/running_game.h"
#include "render/sprites/art_pack.h"
#include "support/png.h"

#include <format>
#include <limits>
#include <set>
#include <utility>

using namespace vyr;
using namespace vyr::platform;
using test::RunningGame;

namespace {

TEST_F(RunningGame, ClicksSelectAndOrderInBothSchemes) {
    for (const int modern : {0, 1}) {
        settings.controls = modern;
        start(skirmish());
        game::Unit& unit = tank();
        const int x = game::cellOf(unit.x), y = game::cellOf(unit.y);
        click(onScreen(game::pixelOf(unit.x), game::pixelOf(unit.y)), SDL_BUTTON_LEFT);
        EXPECT_TRUE(unit.selected);
        EXPECT_TRUE(session->world->pending.empty());
        if (!modern) { // a frame around nothing is no order
            const SDL_FPoint from = onScreen(x * 32 + 4, (y - 3) * 32 + 4);
            session->handleEvent(mouseButtonEvent(true, from.x, from.y));
            // Ten pixels on both axes make this a box; as a click it would order a move, since the
            // left button does both in this scheme.
            session->handleEvent(mouseButtonEvent(false, from.x + 10, from.y + 10));
            EXPECT_TRUE(unit.selected);
            EXPECT_TRUE(session->world->pending.empty());
        }
        // The middle of the cell three rows up: cell 5 spans 160 to 191 and is met at 176.
        click(onScreen(x * 32 + 16, (y - 3) * 32 + 16), modern ? SDL_BUTTON_RIGHT : SDL_BUTTON_LEFT);
        EXPECT_EQ(session->world->pending.size(), 1u);
        ticks(200);
        EXPECT_EQ(game::cellOf(unit.x), x);
        EXPECT_EQ(game::cellOf(unit.y), y - 3);
    }
}

// A unit holds one cell, but its body reaches over the edge while it moves.
TEST_F(RunningGame, AMovingUnitAnswersOnItsWholeBody) {
    // Then a unit is drawn where its position says and not between two ticks.
    settings.smoothMotion = false;
    for (const int modern : {0, 1})
        for (const bool soldier : {false, true}) {
            settings.controls = modern;
            start(skirmish());
            game::World& world = *session->world;
            game::Unit& unit = tank();
            // An enemy is set three cells below the tank, once a soldier of type 0 and once a
            // vehicle of the tank's own type.
            const int type = soldier ? 0 : static_cast<int>(unit.type), x = unit.cellX, y = unit.cellY + 3;
            game::Unit& target = *world.unit(1, world.addUnit(1, type, x, y, x, y, 0, 0));
            const auto clickBeside = [&](game::Unit& met, Uint8 button) {
                // Moves the unit's middle 2 pixels past its 32 pixel cell; positions keep whole
                // pixels above the low 16 bits. The click lands 6 further, in the neighbouring
                // cell, so asking who holds that cell would miss the unit.
                met.x = (met.cellX * 32 + 34) << 16;
                click(onScreen(game::pixelOf(met.x) + 6, game::pixelOf(met.y)), button);
            };
            clickBeside(unit, SDL_BUTTON_LEFT);
            EXPECT_TRUE(unit.selected) << modern;
            clickBeside(target, modern ? SDL_BUTTON_RIGHT : SDL_BUTTON_LEFT);
            ASSERT_EQ(world.pending.size(), 1u) << modern;
            EXPECT_EQ(world.pending[0].type, game::OrderType::AttackUnit) << modern << soldier;
        }
}

// A hand that slips sideways while it clicks still means the unit there.
TEST_F(RunningGame, ADragAlongOneAxisIsAClick) {
    settings.controls = 1;
    start(skirmish());
    game::Unit& unit = tank();
    const SDL_FPoint at = onScreen(game::pixelOf(unit.x), game::pixelOf(unit.y) + 6);
    // Twelve pixels across and one down: a box needs length on both axes, like the ten by ten one
    // that the first test draws.
    session->handleEvent(mouseButtonEvent(true, at.x - 6, at.y));
    session->handleEvent(mouseButtonEvent(false, at.x + 6, at.y + 1));
    EXPECT_TRUE(unit.selected);
}

// Nobody sees who stands there.
TEST_F(RunningGame, ABoxThatEndsOnThePanelsChoosesNobodyUnderThem) {
    for (const int modern : {0, 1}) {
        settings.controls = modern;
        start(skirmish());
        game::Unit& unit = tank();
        // Puts the tank 40 pixels beyond the field's right edge, under the panels. At zoom 1 the
        // box runs from 40 pixels before the edge to 80 behind it and would enclose the tank if it
        // were not cut off there.
        session->camera.x = static_cast<float>(game::pixelOf(unit.x) - session->fieldWidth - 40);
        const SDL_FPoint at = onScreen(game::pixelOf(unit.x), game::pixelOf(unit.y));
        session->handleEvent(mouseButtonEvent(true, at.x - 80, at.y - 40));
        session->handleEvent(mouseButtonEvent(false, at.x + 40, at.y + 40));
        EXPECT_FALSE(unit.selected) << modern;
    }
}

// A flicked view goes on for a moment, and so does one that keys scroll; and a hand slips.
TEST_F(RunningGame, AQuickClickMeansWhatItMet) {
    SessionConfig config;
    // Two pixels for a point, so the slip of 6 pixels below is 3 points.
    config.pixelsPerPoint = 2;
    for (const int modern : {0, 1}) {
        settings.controls = modern;
        start(skirmish(), config);
        game::Unit& unit = tank();
        const auto clickInPassing = [&](SDL_FPoint at, Uint8 button) {
            session->handleEvent(mouseButtonEvent(true, at.x, at.y, button));
            // The view moves between press and release, so a click judged at the release would
            // mean another place on the map.
            session->panView(-40, -30);
            session->handleEvent(mouseButtonEvent(false, at.x + 6, at.y + 6, button));
        };
        clickInPassing(onScreen(game::pixelOf(unit.x) - 4, game::pixelOf(unit.y) - 4), SDL_BUTTON_LEFT);
        EXPECT_TRUE(unit.selected);
        const int x = game::cellOf(unit.x), y = game::cellOf(unit.y) - 3;
        clickInPassing(onScreen(x * 32 + 16, y * 32 + 16), modern ? SDL_BUTTON_RIGHT : SDL_BUTTON_LEFT);
        ticks(200);
        EXPECT_EQ(game::cellOf(unit.x), x);
        EXPECT_EQ(game::cellOf(unit.y), y);
    }
}

// The fastest vehicles leave the pointer behind while the button is held.
TEST_F(RunningGame, AQuickClickFollowsTheUnitThatItMet) {
    settings.smoothMotion = false;
    for (const int modern : {0, 1}) {
        settings.controls = modern;
        start(skirmish());
        game::World& world = *session->world;
        game::Unit& unit = tank();
        unit.selected = true;
        const int type = static_cast<int>(unit.type), x = unit.cellX, y = unit.cellY + 3;
        game::Unit& target = *world.unit(1, world.addUnit(1, type, x, y, x, y, 0, 0));
        target.x = (x * 32 + 48) << 16; // far over the edge of the cell that it holds
        const SDL_FPoint at = onScreen(x * 32 + 56, game::pixelOf(target.y));
        const Uint8 button = modern ? SDL_BUTTON_RIGHT : SDL_BUTTON_LEFT;
        session->handleEvent(mouseButtonEvent(true, at.x, at.y, button));
        // Now 36 pixels to the left of the pointer and 8 lower, so nobody is there at the release;
        // the unit met by the press has to count.
        target.x = (x * 32 + 20) << 16;
        target.y += 8 << 16;
        session->handleEvent(mouseButtonEvent(false, at.x, at.y, button));
        ASSERT_EQ(world.pending.size(), 1u) << modern;
        EXPECT_EQ(world.pending[0].type, game::OrderType::AttackUnit) << modern;
    }
}

TEST_F(RunningGame, AClickShowsInTheNextFrameAndReachesTheWorldWithTheNextTick) {
    settings.graphics = Settings::kEnhancedLook;
    settings.shroudLook = 0;
    settings.dustHaze = settings.sandDrift = false;
    settings.controls = 1;
    start(skirmish());
    game::Unit& unit = tank();
    const int x = game::pixelOf(unit.x), y = game::pixelOf(unit.y);
    const auto pictureAt = [&](int worldX, int worldY) { // of the next frame
        frames(1);
        const SDL_FPoint at = onScreen(worldX, worldY);
        const SDL_Rect area{static_cast<int>(at.x) - 24, static_cast<int>(at.y) - 24, 48, 48};
        SDL_Surface* seen = SDL_RenderReadPixels(screen.renderer, &area);
        const std::string pixels(static_cast<const char*>(seen->pixels),
                                 static_cast<std::size_t>(seen->pitch) * static_cast<std::size_t>(seen->h));
        SDL_DestroySurface(seen);
        return std::hash<std::string>()(pixels);
    };
    session->fixedFrameSeconds = 1e-9; // nothing moves by itself
    frames(20);
    const std::size_t before = pictureAt(x, y), ground = pictureAt(x, y - 96);
    // Two frames without a click are alike, so a difference further down is caused by the click.
    EXPECT_EQ(pictureAt(x, y), before);
    click(onScreen(x, y), SDL_BUTTON_LEFT);
    EXPECT_NE(pictureAt(x, y), before);
    // No tick has run yet, so the mark on the ground cannot wait for the world to take the order.
    click(onScreen(x, y - 96), SDL_BUTTON_RIGHT);
    EXPECT_NE(pictureAt(x, y - 96), ground);

    session->fixedFrameSeconds = 1.0 / 30;
    ticks(1);
    // The order has arrived: 96 pixels are three cells, and the target row follows from the
    // clicked pixel.
    EXPECT_EQ(unit.destY, (y - 96) / 32);
}

TEST_F(RunningGame, TabShowsTheOlderGamesPicture) {
    settings.shroudLook = 0;
    settings.dustHaze = settings.sandDrift = false;
    start(skirmish());
    const auto tab = [&](bool down) {
        SDL_Event event{};
        event.type = down ? SDL_EVENT_KEY_DOWN : SDL_EVENT_KEY_UP;
        event.key.key = SDLK_TAB;
        event.key.scancode = SDL_SCANCODE_TAB;
        event.key.down = down;
        session->handleEvent(event);
        frames(1);
        return session->classicPeek();
    };
    // Setting 0 ignores the key, 1 shows the picture while it is held, 2 switches with each press
    // and ignores the release.
    const struct {
        int setting;
        bool pressed, released, pressedAgain;
    } cases[] = {{0, false, false, false}, {1, true, false, true}, {2, true, true, false}};
    for (const auto& c : cases) {
        settings.classicView = c.setting;
        EXPECT_EQ(tab(true), c.pressed) << c.setting;
        EXPECT_EQ(tab(false), c.released) << c.setting;
        EXPECT_EQ(tab(true), c.pressedAgain) << c.setting;
        // After this release the picture is off in all three cases, so the next one starts from
        // the normal view.
        tab(false);
    }
}

TEST_F(RunningGame, AnotherLookOrWindowShowsTheSamePlace) {
    start(skirmish());
    const auto middle = [&] {
        SDL_FPoint at{};
        session->screenToWorld(static_cast<float>(session->fieldWidth) / 2,
                               static_cast<float>(session->fieldHeight) / 2, at.x, at.y, false);
        return at;
    };
    session->centreViewOn(800, 700);
    frames(1);
    const SDL_FPoint before = middle();
    for (const int look : {Settings::kOriginalLook, Settings::kEnhancedLook}) {
        settings.graphics = look;
        frames(2);
        EXPECT_NEAR(middle().x, before.x, 2) << look;
        EXPECT_NEAR(middle().y, before.y, 2) << look;
        const render::TexturePtr smaller(render::createTargetTexture(screen.renderer, 900, 500, "window"));
        // A smaller render target takes the place of a smaller window. It is unset before the
        // texture goes out of scope at the end of the round.
        SDL_SetRenderTarget(screen.renderer, smaller.get());
        frames(1);
        EXPECT_NEAR(middle().x, before.x, 2) << look;
        EXPECT_NEAR(middle().y, before.y, 2) << look;
        SDL_SetRenderTarget(screen.renderer, nullptr);
    }
    session->setPaused(true); // then, too, a larger window shows nothing beyond the map
    // Far left of the map. Drawing has to pull the view back although the game is paused; a margin
    // of less than 200 stays allowed.
    session->camera.x = -2000;
    frames(1);
    EXPECT_GT(session->camera.x, -200);
}

// The pack that the settings name is downloaded during the game, and later replaced.
TEST_F(RunningGame, AnArtPackThatArrivesIsSeenAtOnce) {
    render::ArtPack::setExclusiveDir((dir / "packs").string());
    settings.artPack = "mine";
    settings.terrain2d = 1;
    start(skirmish());
    std::set<int> tiles;
    // The low 12 bits give the tile number, by which the pack's picture is named.
    for (const formats::MapCell& cell : session->data->map.cells) tiles.insert(cell.tile & 0xfff);
    constexpr render::Colour kRed = 0xff0000ff, kBlue = 0xffff0000;
    for (const render::Colour ground : {kRed, kBlue}) {
        test::writeText(dir / "packs/mine/pack.ini", "scale=2\nkind=redesign\n");
        for (const int tile : tiles)
            test::writePng(dir / std::format("packs/mine/BLOXBGBS/{}.png", tile), 1, 1, {ground});
        // Makes the next frames look at the files again, which matters in the second round, when
        // the red pack is already in use.
        render::ArtPack::invalidate();
        frames(2);
        EXPECT_EQ(screen.count(kRed) > 10000, ground == kRed);
    }
    // The directory is set for the whole program, so later tests would find it too.
    render::ArtPack::setExclusiveDir("");
}

TEST_F(RunningGame, ARestartPlaysTheSameGame) {
    start(skirmish());
    const auto hashAt100 = [&] {
        // Runs up to tick 100 counted from the start of the game, since the restarted one may have
        // a few ticks behind it already.
        ticks(100 - static_cast<int>(session->world->ticks));
        return game::worldStateHash(*session->world);
    };
    const std::uint64_t first = hashAt100();
    ticks(50);
    // Merely asked for here; the update that follows carries it out and may itself add ticks, so
    // the test allows up to 19.
    session->requestRestart();
    session->update();
    EXPECT_LT(session->world->ticks, 20u);
    EXPECT_EQ(hashAt100(), first);
}

TEST_F(RunningGame, ADamagedViewInASaveIsIgnored) {
    start(skirmish());
    std::string error;
    ASSERT_TRUE(session->saveToSlot(0, error, "", true)) << error;
    const std::vector<std::uint8_t> file = readSaveSlot(0, error);
    std::span<const std::uint8_t> world;
    game::SaveMeta meta = game::readSaveFile(file, world);
    const render::Camera before = session->camera;
    // Infinity and NaN leave the camera as it was, while the finite but too large zoom of 50
    // further down is cut to the largest one.
    meta.zoom = std::numeric_limits<float>::infinity();
    meta.cameraX = std::numeric_limits<float>::quiet_NaN();
    session->applySave(meta, world);
    EXPECT_EQ(session->camera.zoom, before.zoom);
    EXPECT_EQ(session->camera.x, before.x);
    meta.zoom = 50;
    session->applySave(meta, world);
    EXPECT_EQ(session->camera.zoom, render::kMaxZoom);
}

TEST_F(RunningGame, AMissionMayHandThePlayerAnotherSide) {
    start(skirmish());
    tank().selected = true;
    session->input.mode = render::PointerMode::Sell;
    // The session notices the change with the next tick. Selection and tool belonged to the old
    // side and are dropped.
    session->world->localSide = 1;
    ticks(1);
    EXPECT_EQ(session->side, 1);
    EXPECT_FALSE(tank().selected);
    EXPECT_EQ(session->input.mode, render::PointerMode::None);
    frames(2);
    session->restart();
    EXPECT_EQ(session->side, 0);
}

// A menu in its place would stand where the next click was meant for the field.
TEST_F(RunningGame, EscapePutsAToolAwayBeforeItPauses) {
    start(skirmish());
    SDL_Event escape{};
    escape.type = SDL_EVENT_KEY_DOWN;
    escape.key.key = SDLK_ESCAPE;
    escape.key.scancode = SDL_SCANCODE_ESCAPE;
    escape.key.down = true;
    // The first Escape is used up by the tool; the second finds none and pauses.
    session->input.mode = render::PointerMode::Repair;
    session->handleEvent(escape);
    EXPECT_EQ(session->input.mode, render::PointerMode::None);
    EXPECT_FALSE(session->paused);
    session->handleEvent(escape);
    EXPECT_TRUE(session->paused);
}

// The menu may come up under the pointer.
TEST_F(RunningGame, NoHurriedClickInTheMenuEndsTheGame) {
    start(skirmish());
    ticks(30);
    // So long that clicks on entries that end the game do not count yet.
    ui.patience = 3'600'000;
    session->setPaused(true);
    for (const char* end : {"Restart mission", "Quit to main menu", "Quit game"}) clickPage(end);
    EXPECT_EQ(session->leave, Session::Leave::Stay);
    EXPECT_GE(session->world->ticks, 30u);
    for (const char* harmless : {"Load game", "Back", "Save game", "Back", "Resume"}) clickPage(harmless);
    EXPECT_FALSE(session->paused);
    session->setPaused(true);
    ui.patience = 0;
    clickPage("Quit game");
    EXPECT_EQ(session->leave, Session::Leave::Quit);
}

// A click on a selected tank that can blow itself up does just that.
TEST_F(RunningGame, TwoQuickClicksSelectATankAndBlowNoneUp) {
    for (const int modern : {0, 1}) {
        settings.controls = modern;
        start(skirmish());
        game::World& world = *session->world;
        game::Unit& unit = tank();
        while (world.kindOf(unit) != game::kind::SelfDestructing) ++unit.type;
        // Sends one click with the given time and click number and gives back how many orders it
        // caused. They are taken out of pending, so one call does not count those of another.
        const auto orders = [&](std::uint64_t ms, Uint8 clicks) {
            const SDL_FPoint at = onScreen(game::pixelOf(unit.x), game::pixelOf(unit.y));
            for (const bool down : {true, false}) {
                SDL_Event event = mouseButtonEvent(down, at.x, at.y, SDL_BUTTON_LEFT, clicks);
                // SDL counts event times in nanoseconds.
                event.common.timestamp = ms * 1'000'000;
                session->handleEvent(event);
            }
            return std::exchange(world.pending, {}).size();
        };
        EXPECT_EQ(orders(1000, 1), 0u);
        // Quick follow-up clicks on the tank, now selected, must not count as the order to blow
        // up; a single click a second later does.
        EXPECT_EQ(orders(1200, 2), 0u);
        EXPECT_EQ(orders(1400, 3), 0u);
        EXPECT_TRUE(unit.selected);
        EXPECT_EQ(orders(2400, 1), 1u);
    }
}

TEST_F(RunningGame, AnOrderCountsRightAfterAToolIsPutAway) {
    settings.controls = 1;
    for (const int look : {Settings::kEnhancedLook, Settings::kOriginalLook}) {
        settings.graphics = look;
        start(skirmish());
        const int x = game::pixelOf(tank().x), y = game::pixelOf(tank().y);
        tank().selected = true;
        session->centreViewOn(static_cast<float>(x), static_cast<float>(y));
        // Beside the tank, so that the click means the ground. toScreen turns the field point into
        // the window point that an event carries, which may differ between the looks.
        const SDL_FPoint field = onScreen(x + 70, y + 60), at = session->toScreen(field.x, field.y);
        session->input.mode = Session::PointerMode::Sell;
        // This click is spent on the tool; the next, at the same place and with no pause, must not
        // be taken for a part of it.
        click(at, SDL_BUTTON_RIGHT);
        EXPECT_TRUE(session->world->pending.empty());
        click(at, SDL_BUTTON_RIGHT);
        EXPECT_EQ(session->world->pending.size(), 1u) << look;
    }
}

TEST_F(RunningGame, AnOrderBesideAPanelCountsRightAfterAPressOnIt) {
    settings.controls = 1;
    start(skirmish());
    tank().selected = true;
    session->centreViewOn(1000, 1000);
    const float edge = static_cast<float>(session->fieldWidth);
    // Two pixels into the panels, then ten before the edge: the order lies 12 pixels from the
    // press and follows at once, yet has to count.
    click({edge + 2, 400}, SDL_BUTTON_LEFT);
    EXPECT_TRUE(session->world->pending.empty());
    click({edge - 10, 400}, SDL_BUTTON_RIGHT);
    EXPECT_EQ(session->world->pending.size(), 1u);
}

// Soldiers stand so close that a click may select the next one; two clicks on one spot still mean all of
// them.
TEST_F(RunningGame, ADoubleClickOnAnySoldierOfAGroupSelectsAllOfThemHoweverNearTheView) {
    settings.controls = 1;
    start(skirmish());
    game::World& world = *session->world;
    int soldier = 0;
    while (!world.unitTemplate(soldier).isInfantry) ++soldier;
    const int x = game::cellOf(tank().x), y = game::cellOf(tank().y) - 4;
    std::vector<game::Unit*> group;
    for (int i = 0; i < 5; ++i) group.push_back(world.unit(0, world.addUnit(0, soldier, x, y, x, y, 16, 16)));
    session->camera.zoom = 4;
    session->centreViewOn(static_cast<float>(x * 32), static_cast<float>(y * 32));
    for (const game::Unit* clicked : group) {
        const SDL_FPoint at = onScreen(game::pixelOf(clicked->x), game::pixelOf(clicked->y));
        // A whole double click: press and release as the first click, then both again as the
        // second.
        for (const Uint8 clicks : {1, 2})
            for (const bool down : {true, false})
                session->handleEvent(mouseButtonEvent(down, at.x, at.y, SDL_BUTTON_LEFT, clicks));
        EXPECT_EQ(std::ranges::count(group, true, &game::Unit::selected), 5);
    }
}

// Drawing shows one side's shroud in the cells for a while; a save made in between must not keep it.
TEST_F(RunningGame, SavingFromThePauseMenuKeepsEverySidesShroud) {
    GameStart wanted = skirmish();
    wanted.mp = hotSeatStart(wanted, {0, 1}, settings, 1, {});
    start(wanted);
    // Now another side's shroud is the one that drawing needs.
    session->cycleViewSide();
    ticks(60);
    const std::uint64_t before = game::worldStateHash(*session->world);
    session->showPausePage("pause-save");
    frames(2);
    ui.activate = true;
    std::string error;
    // Tries the first four places of the focus in turn until a file is in slot 0, and gives up
    // after 30 frames. The session is drawn without an update, so no tick changes the hash.
    for (int i = 0; i < 30 && readSaveSlot(0, error).empty(); ++i) {
        ui.focus = i % 4;
        ui.activate = true;
        ui.beginFrame();
        session->render(ui);
        ui.endFrame();
    }
    const std::vector<std::uint8_t> file = readSaveSlot(0, error);
    ASSERT_FALSE(file.empty()) << error;
    std::span<const std::uint8_t> world;
    const game::SaveMeta meta = game::readSaveFile(file, world);
    // What came from the file goes back into the same session; a shroud swapped for drawing and
    // saved that way would change the hash.
    session->applySave(meta, world);
    EXPECT_EQ(game::worldStateHash(*session->world), before);
}

TEST(Keys, DependOnControlsAndView) {
    constexpr KeyContext original{}, modern{.modern = true}, modern3d{.modern = true, .view3d = true};
    // P opens the menu in the modern scheme and needs Shift for its older meaning; E and Home
    // change once more in the 3D view, where they steer the camera.
    const struct {
        SDL_Scancode key;
        SDL_Keymod held;
        KeyContext context;
        KeyAction action;
    } cases[] = {
        {SDL_SCANCODE_P, SDL_KMOD_NONE, original, KeyAction::MakePrimary},
        {SDL_SCANCODE_P, SDL_KMOD_NONE, modern, KeyAction::InGameMenu},
        {SDL_SCANCODE_P, SDL_KMOD_LSHIFT, modern, KeyAction::MakePrimary},
        {SDL_SCANCODE_S, SDL_KMOD_RSHIFT, modern, KeyAction::Stop},
        {SDL_SCANCODE_S, SDL_KMOD_LCTRL, modern, KeyAction::None},
        {SDL_SCANCODE_E, SDL_KMOD_NONE, modern, KeyAction::SelectAllOnScreen},
        {SDL_SCANCODE_E, SDL_KMOD_NONE, modern3d, KeyAction::TurnCameraRight},
        {SDL_SCANCODE_HOME, SDL_KMOD_NONE, modern, KeyAction::CentreOnSelection},
        {SDL_SCANCODE_HOME, SDL_KMOD_NONE, modern3d, KeyAction::ResetCamera},
        {SDL_SCANCODE_END, SDL_KMOD_NONE, modern, KeyAction::None},
    };
    for (const auto& c : cases)
        EXPECT_EQ(resolveKey(c.key, c.held, c.context), c.action) << SDL_GetScancodeName(c.key) << c.held;
}

} // namespace

TEST_F(RunningGame, TheScoreListsThoseWhoPlayed) {
    GameStart wanted = skirmish();
    wanted.opponents = 2;
    wanted.worms = 3;
    start(wanted);
    int present = 0;
    // The player and two opponents make three; the worms must not count as a side that played.
    for (const auto& side : session->scoreInput().sides) present += side.present;
    EXPECT_EQ(present, 3);
}
