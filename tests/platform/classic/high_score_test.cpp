#include "classic_page.h"
#include "platform/classic/campaign_screens.h"
#include "support/temp_dir.h"

#include <gmock/gmock.h>

#include <cstdlib>

using namespace vyr;
using namespace vyr::platform;

namespace {

class HighScorePage : public test::ClassicPage {
protected:
    HighScorePage() { setenv("VYR_PREF_DIR", folder.path().c_str(), 1); }
    ~HighScorePage() override { unsetenv("VYR_PREF_DIR"); }

    void frame(CampaignScreens& screens) {
        ui.beginFrame();
        screens.frame();
        ui.endFrame();
    }
    std::string file() { return test::readText(folder / "highscores.txt"); }

    const test::TempDir folder;
    Settings settings;
};

} // namespace

TEST_F(HighScorePage, KeepsTheNameThatIsTyped) {
    test::writeText(folder / "highscores.txt", "no score\n900 6 1 4 Two Words\n");
    game::ScoreInput nothing; // counted at once
    nothing.mission = 2;
    CampaignScreens screens(screen.renderer, ui, settings);
    screens.setData(std::string(CORVANE_SAMPLE_DIR) + "/data", nullptr);
    screens.openScore(nothing);
    frame(screens);
    type("Ann Lee");
    key(SDLK_SPACE); // comes with the blank
    frame(screens);
    EXPECT_TRUE(screens.scorePage());
    key(SDLK_RETURN); // ends the name, then leaves the page
    frame(screens);
    EXPECT_TRUE(screens.scorePage());
    EXPECT_EQ(file(), "900 6 1 4 Two Words\n0 0 0 1 Ann Lee\n");
    key(SDLK_RETURN);
    frame(screens);
    EXPECT_TRUE(screens.onGlobe());

    // Whoever goes on while it counts sees his place first.
    game::ScoreInput much = nothing;
    much.sides[0] = {.present = true, .spice = 9000, .unitsKilled = 20, .buildingsKilled = 9};
    screens.openScore(much);
    frame(screens);
    key(SDLK_RETURN);
    frame(screens);
    EXPECT_TRUE(screens.scorePage());
    type("Quick");
    key(SDLK_RETURN);
    frame(screens);
    EXPECT_THAT(file(), testing::HasSubstr("Quick"));
    key(SDLK_RETURN);
    frame(screens);
    EXPECT_TRUE(screens.onGlobe());

    // The same battle, loaded after it was won, has its place already.
    const std::string before = file();
    much.again = true;
    much.sides[0].spice = 8000; // it went on for a moment
    screens.openScore(much);
    frame(screens);
    key(SDLK_RETURN);
    frame(screens);
    EXPECT_TRUE(screens.onGlobe());
    EXPECT_EQ(file(), before);

    // Whoever quits while he types keeps his place too.
    {
        CampaignScreens others(screen.renderer, ui, settings);
        others.setData(std::string(CORVANE_SAMPLE_DIR) + "/data", nullptr);
        others.openScore(nothing);
        frame(others);
        type("A name of twenty let");
        frame(others);
    }
    EXPECT_TRUE(file().ends_with("0 0 0 1 A name of twent\n")) << file();
}
