// A running game on the sample data, driven by events and frames of a fixed length.
#include "platform/session/session.h"

#include "platform/multiplayer/start_records.h"

#include "support/temp_dir.h"
#include "support/test_screen.h"

#include <gtest/gtest.h>

#include <limits>

using namespace vyr;
using namespace vyr::platform;

namespace {

class RunningGame : public testing::Test {
protected:
    RunningGame() { setSavesDirOverride((dir / "saves").string()); }
    ~RunningGame() override { setSavesDirOverride(""); }

    void start(const GameStart& wanted) {
        SessionConfig config;
        config.interactive = true;
        session = std::make_unique<Session>(
            screen.renderer, std::make_unique<GameData>(loadGameData(CORVANE_SAMPLE_DIR "/data", wanted)),
            settings, nullptr, nullptr, config);
        session->fixedFrameSeconds = 1.0 / 30;
        frames(2);
    }
    static GameStart skirmish() {
        GameStart wanted;
        wanted.map = "2PLAY1.MAP";
        wanted.skirmish = true;
        return wanted;
    }
    void frames(int count) {
        for (int i = 0; i < count; ++i) {
            session->update();
            ui.beginFrame();
            session->render(ui);
            ui.endFrame();
        }
    }
    void ticks(int count) {
        for (const game::u32 end = session->world->ticks + static_cast<game::u32>(count);
             session->world->ticks < end;)
            session->update();
    }

    void click(SDL_FPoint at, Uint8 button) {
        for (const bool down : {true, false}) {
            SDL_Event event{};
            event.type = down ? SDL_EVENT_MOUSE_BUTTON_DOWN : SDL_EVENT_MOUSE_BUTTON_UP;
            event.button.button = button;
            event.button.down = down;
            event.button.clicks = 1;
            event.button.x = at.x;
            event.button.y = at.y;
            session->handleEvent(event);
        }
    }
    SDL_FPoint onScreen(int worldX, int worldY) const {
        return {(static_cast<float>(worldX) - session->camera.x) * session->camera.zoom,
                (static_cast<float>(worldY) - session->camera.y) * session->camera.zoom};
    }
    game::Unit& tank() const {
        for (game::Unit& unit : liveUnits(session->world->sides[0]))
            if (!session->world->templateOf(unit).isInfantry && session->world->kindOf(unit) == 0)
                return unit;
        throw std::runtime_error("no tank");
    }

    test::TempDir dir;
    test::TestScreen screen{1280, 800};
    Ui ui{screen.renderer};
    Settings settings;
    std::unique_ptr<Session> session;
};

TEST_F(RunningGame, ClicksSelectAndOrderInBothSchemes) {
    for (const int modern : {0, 1}) {
        settings.controls = modern;
        start(skirmish());
        game::Unit& unit = tank();
        const int x = game::cellOf(unit.x), y = game::cellOf(unit.y);
        click(onScreen(game::pixelOf(unit.x), game::pixelOf(unit.y)), SDL_BUTTON_LEFT);
        EXPECT_TRUE(unit.selected);
        EXPECT_TRUE(session->world->pending.empty());
        click(onScreen(x * 32 + 16, (y - 3) * 32 + 16), modern ? SDL_BUTTON_RIGHT : SDL_BUTTON_LEFT);
        EXPECT_EQ(session->world->pending.size(), 1u);
        ticks(200);
        EXPECT_EQ(game::cellOf(unit.x), x);
        EXPECT_EQ(game::cellOf(unit.y), y - 3);
    }
}

TEST_F(RunningGame, ARestartPlaysTheSameGame) {
    start(skirmish());
    const auto hashAt100 = [&] {
        ticks(100 - static_cast<int>(session->world->ticks));
        return game::worldStateHash(*session->world);
    };
    const std::uint64_t first = hashAt100();
    ticks(50);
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
    meta.zoom = std::numeric_limits<float>::infinity();
    meta.cameraX = std::numeric_limits<float>::quiet_NaN();
    session->applySave(meta, world);
    EXPECT_EQ(session->camera.zoom, before.zoom);
    EXPECT_EQ(session->camera.x, before.x);
    meta.zoom = 50;
    session->applySave(meta, world);
    EXPECT_EQ(session->camera.zoom, render::kMaxZoom);
}

// Drawing shows one side's shroud in the cells for a while; a save made in between must not keep it.
TEST_F(RunningGame, SavingFromThePauseMenuKeepsEverySidesShroud) {
    GameStart wanted = skirmish();
    wanted.mp = hotSeatStart(wanted, {0, 1}, settings, 1, {});
    start(wanted);
    session->cycleViewSide();
    ticks(60);
    const std::uint64_t before = game::worldStateHash(*session->world);
    session->showPausePage("pause-save");
    frames(2);
    ui.activate = true;
    std::string error;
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
    session->applySave(meta, world);
    EXPECT_EQ(game::worldStateHash(*session->world), before);
}

TEST(Keys, DependOnControlsAndView) {
    constexpr KeyContext original{}, modern{.modern = true}, modern3d{.modern = true, .view3d = true};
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
