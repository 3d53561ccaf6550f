/*
 * Clicks through the film page at fixed points of a 640 by 400 screen. Every click is a press and
 * a release with a frame for each, since the page handles input while it is drawn. The play button
 * does nothing until the films have their data, and the button on the left makes frame() return
 * false, which ends the page.
 */
#include "platform/menu/movies_page.h"

#include "platform/base/mouse_events.h"
#include "platform/sound/movies.h"
#include "support/test_screen.h"

#include <gtest/gtest.h>

using namespace vyr;
using namespace vyr::platform;

TEST(MoviesPage, PlaysTheSelectedFilmAndLeaves) {
    test::TestScreen screen(640, 400);
    Ui ui(screen.renderer);
    ui.patience = 0;
    Settings settings;
    settings.cutscenes = false; // whoever asks for a film gets it
    Movies movies(screen.renderer, settings);
    MoviesPage page;
    bool stays = true;
    const auto click = [&](float x, float y) {
        for (const bool down : {true, false}) {
            ui.handleEvent(mouseButtonEvent(down, x, y));
            ui.beginFrame();
            // The call stands before "&&", so the page is drawn even when stays is already false,
            // and a false is never lost.
            stays = page.frame(ui, &movies) && stays;
            ui.endFrame();
        }
    };
    constexpr float kPlayX = 548, kButtonY = 377;
    click(kPlayX, kButtonY);
    EXPECT_FALSE(movies.playing()); // there is no film yet
    movies.setData(std::string(CORVANE_SAMPLE_DIR) + "/data");
    click(kPlayX, kButtonY);
    EXPECT_TRUE(movies.playing());
    EXPECT_TRUE(stays);
    click(60, kButtonY);
    EXPECT_FALSE(stays);

    Ui other(screen.renderer);
    other.beginFrame();
    // The page must also be drawn without a film player, and that alone does not end it.
    EXPECT_TRUE(page.frame(other, nullptr));
    other.endFrame();
}
