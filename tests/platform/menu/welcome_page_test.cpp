// The first page of a new player.
#include "menu_pages.h"
#include "platform/downloads/art_pack_downloader.h"

#include <gtest/gtest.h>

using namespace vyr;
using namespace vyr::platform;

class WelcomePages : public test::MenuPages {
public:
    // The downloader is one object for the whole program. Its address and the state faked by a
    // page would otherwise reach the next test.
    void TearDown() override {
        ArtPackDownloader::instance().urlOverride.clear();
        ArtPackDownloader::instance().previewState(ArtPackDownloader::State::Idle, {}, 0, "");
        test::MenuPages::TearDown();
    }
};

TEST_F(WelcomePages, TheFirstStartOpensItOnce) {
    frame();
    EXPECT_EQ(menu.page, MenuPage::Main);
    // The page needs two things: the question has not been asked yet, and the settings are kept.
    // The first alone opens nothing.
    settings.firstRunArtPackAsked = false;
    frame();
    EXPECT_EQ(menu.page, MenuPage::Main); // nothing is asked in a run that keeps no settings
    menu.setPersistent(true);
    settings.artPackUpdateCheck = false;
    frame();
    EXPECT_EQ(menu.page, MenuPage::Welcome);
    // Cleared so that the check below proves that the click itself marked the settings for saving.
    menu.dirty = false;
    click("Not now");
    EXPECT_TRUE(settings.firstRunArtPackAsked);
    EXPECT_TRUE(menu.dirty);
    frame();
    EXPECT_EQ(menu.page, MenuPage::Main);
}

// Without models a click on "3D" only notes a wish and leaves the preset alone; a second click
// takes the wish back. "Original" needs no download and applies at once.
TEST_F(WelcomePages, A3dLookWaitsForItsModels) {
    ASSERT_TRUE(menu.openByName("welcome"));
    const auto preset = settings.activePreset();
    click("3D");
    frame();
    EXPECT_TRUE(find("after the download"));
    EXPECT_TRUE(find("3D is switched on when the art pack is installed."));
    EXPECT_EQ(settings.activePreset(), preset);
    click("3D");
    frame();
    EXPECT_FALSE(find("after the download"));
    click("Original");
    EXPECT_EQ(settings.activePreset(), Settings::GraphicsPreset::Original);
}

// The wish outlives leaving the page and is fulfilled when the pack is there, but a look chosen by
// hand in the meantime wins.
TEST_F(WelcomePages, TheWishedLookComesWithItsModelsUnlessAnotherWasChosen) {
    for (const bool another : {false, true}) {
        menu.openByName("welcome");
        click("3D");
        menu.open(MenuPage::Graphics);
        if (another) click("Original");
        frame();
        // Takes the place of a finished download, so no files have to be fetched.
        menu.openByName("artpack-done");
        frame();
        EXPECT_EQ(settings.graphicsPreset,
                  another ? Settings::GraphicsPreset::Original : Settings::GraphicsPreset::ThreeD);
    }
}

// It could only fail.
TEST_F(WelcomePages, NoDownloadBeginsWhileNoAddressIsSet) {
    ArtPackDownloader& packs = ArtPackDownloader::instance();
    packs.urlOverride = "https://nowhere.invalid/packs.json";
    ASSERT_TRUE(menu.openByName("welcome-nomanifest"));
    click("Download (about 600 MB)");
    // The click must leave the downloader as it was: not busy and still idle.
    EXPECT_FALSE(packs.busy());
    EXPECT_EQ(packs.status().state, ArtPackDownloader::State::Idle);
}

TEST_F(WelcomePages, EveryStateSaysWhatGoesOn) {
    constexpr struct {
        const char *page, *text;
    } kStates[]{{"welcome-nomanifest", "Download (about 600 MB)"},
                {"welcome-downloading", "Cancel"},
                {"welcome-failed", "Retry (612 MB)"},
                {"welcome-installed", "Corvane art pack installed"},
                {"welcome-cutscenes-none", "none found"},
                {"welcome-cutscenes-some", "13 of 41 found"},
                {"welcome-cutscenes-all", "all 41 found"}};
    // The phone comes second because the forced layout stays on for the rest of the test. There
    // these texts are on the second step, hence the suffix.
    for (const bool phone : {false, true}) {
        if (phone) menu.forcePhoneUi(2);
        for (const auto& state : kStates) {
            ASSERT_TRUE(menu.openByName(std::string(state.page) + (phone ? "-step2" : ""))) << state.page;
            frame();
            EXPECT_TRUE(find(state.text)) << state.page << " " << phone;
        }
    }
    // Unknown states are refused, also behind a prefix that is known, so a typing error in the
    // table above cannot pass.
    EXPECT_FALSE(menu.openByName("welcome-nonsense"));
    EXPECT_FALSE(menu.openByName("welcome-cutscenes-nonsense"));
}

TEST_F(WelcomePages, ThePhoneAsksInTwoSteps) {
    menu.forcePhoneUi(2);
    menu.openByName("welcome");
    click("Next  >");
    frame();
    EXPECT_TRUE(find("2 / 2"));
    // Escape goes back a single step, and only from the first step does it leave for the main
    // page.
    key(SDL_SCANCODE_ESCAPE);
    frame();
    EXPECT_TRUE(find("1 / 2"));
    key(SDL_SCANCODE_ESCAPE);
    EXPECT_EQ(menu.page, MenuPage::Main);
}
