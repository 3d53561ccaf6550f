// A running game on the sample data, driven by events and frames of a fixed length.
#pragma once

#include "platform/base/mouse_events.h"
#include "platform/session/session.h"
#include "render/drawn_items.h"
#include "support/temp_dir.h"
#include "support/test_screen.h"

#include <gtest/gtest.h>

#include <memory>
#include <stdexcept>
#include <string_view>
#include <vector>

namespace vyr::test {

using namespace platform;

// The session gets its time from fixedFrameSeconds, so a test does not depend on how fast the
// machine draws. A test has to call start first; until then session is null, and the helpers that
// draw or click have nothing to work on.
class RunningGame : public testing::Test {
protected:
    // Saves go to a temporary directory. A patience of 0 lets a page accept a click at once.
    explicit RunningGame(int width = 1280, int height = 800) : screen(width, height) {
        setSavesDirOverride((dir / "saves").string());
        ui.patience = 0;
        settings.graphics = Settings::kEnhancedLook; // with the modern panels
    }
    ~RunningGame() override { setSavesDirOverride(""); }

    void start(const GameStart& wanted) {
        SessionConfig config;
        config.interactive = true;
        start(wanted, config);
    }
    void start(const GameStart& wanted, const SessionConfig& config) {
        // On a second start the new session is complete before the old one is destroyed, and
        // references into the old world end with it.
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
    // Counts ticks of the world, not updates, so the game must be running or the loop does not
    // end.
    void ticks(int count) {
        for (const game::u32 end = session->world->ticks + static_cast<game::u32>(count);
             session->world->ticks < end;)
            session->update();
    }

    // Draws a frame and tells what is on it.
    std::vector<render::DrawnItem> look() {
        std::vector<render::DrawnItem> drawn;
        render::gDrawnItems = &drawn;
        frames(1);
        // The list is local to this call; later frames must not write to it.
        render::gDrawnItems = nullptr;
        return drawn;
    }

    // Presses and releases on a widget of a pause page, in frames of their own.
    void clickPage(std::string_view text) {
        for (const render::DrawnItem& item : look()) {
            // A heading may bear the same words as the button, so plain text is passed over.
            if (item.text != text || std::string_view(item.kind) == "text") continue;
            return clickPage(item.rect.x + item.rect.w / 2, item.rect.y + item.rect.h / 2);
        }
        ADD_FAILURE() << "nothing to click says " << text;
    }
    void clickPage(float x, float y) {
        for (const bool down : {true, false}) {
            ui.handleEvent(mouseButtonEvent(down, x, y));
            frames(1);
        }
    }
    void click(SDL_FPoint at, Uint8 button) {
        for (const bool down : {true, false})
            session->handleEvent(mouseButtonEvent(down, at.x, at.y, button));
    }
    SDL_FPoint onScreen(int worldX, int worldY) const {
        // With the camera at 60 and a zoom of 2, world pixel 100 lands at 80.
        return {(static_cast<float>(worldX) - session->camera.x) * session->camera.zoom,
                (static_cast<float>(worldY) - session->camera.y) * session->camera.zoom};
    }
    // The first vehicle of side 0 whose kind is 0; the reference is good only as long as this
    // session's world.
    game::Unit& tank() const {
        for (game::Unit& unit : liveUnits(session->world->sides[0]))
            if (!session->world->templateOf(unit).isInfantry && session->world->kindOf(unit) == 0)
                return unit;
        throw std::runtime_error("no tank");
    }

    TempDir dir;
    TestScreen screen;
    Ui ui{screen.renderer};
    Settings settings;
    // Declared last, so it is destroyed before the screen and the settings that it was built with.
    std::unique_ptr<Session> session;
};

} // namespace vyr::test
