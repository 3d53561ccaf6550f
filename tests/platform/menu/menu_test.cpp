// The way back from a game, notices, and saved games.
#include "menu_pages.h"
#include "platform/data/save_slots.h"
#include "support/temp_dir.h"

#include <gtest/gtest.h>

#include <fstream>
#include <utility>

using namespace vyr;
using namespace vyr::platform;

namespace {

// Each test plays the part of the program around the menu: it takes the start the page returns,
// reports how that game ended and looks at the start offered next.
class MainMenu : public test::MenuPages {
protected:
    // Ends a game that was started on the page and returns what the page starts next.
    GameStart after(const GameStart& game, bool won) {
        menu.returnFromGame(game, won, nullptr);
        // A return to one of these lists only selects a mission, so its briefing has to be opened
        // before there is a "Start mission" to click.
        if (menu.page == MenuPage::Missions || menu.page == MenuPage::Community ||
            menu.page == MenuPage::CommunityCampaign)
            click("Briefing");
        return click("Start mission").start;
    }
};

} // namespace

TEST_F(MainMenu, AWonMissionLeadsToTheNextAndALostOneStays) {
    menu.openByName("missions-m");
    click("Mission 2b");
    click("Briefing");
    GameStart game = click("Start mission").start;
    ASSERT_EQ(game.map, "M2V2.MAP");

    EXPECT_EQ(after(game, false).map, "M2V2.MAP");
    // A win with playAs 3 leaves M2V2.MAP on offer just as the loss did, while the same win with
    // the game's own side goes on to M3V1.MAP.
    GameStart other = game;
    other.playAs = 3;
    EXPECT_EQ(after(other, true).map, "M2V2.MAP");
    EXPECT_EQ(after(game, true).map, "M3V1.MAP");
    // With index 0 the win leads to a map of the second mission. Either version would do, so only
    // "M2" is compared.
    game.originIndex = 0; // the other version of the second mission comes no more than once
    EXPECT_EQ(after(game, true).map.substr(0, 2), "M2");
    // An index far past the end of the list must still give a mission, here one of the ninth.
    game.originIndex = 1000;
    EXPECT_EQ(after(game, true).map.substr(0, 2), "M9");

    menu.openByName("community-maps");
    click("Briefing");
    game = click("Start mission").start;
    game.originIndex = 1000; // saved when there were more
    EXPECT_EQ(after(game, false).map, game.map);

    // With no origin to go by, the skirmish flag alone decides between the skirmish page and the
    // main page.
    game = {};
    game.skirmish = true;
    menu.returnFromGame(game, false, nullptr);
    EXPECT_EQ(menu.page, MenuPage::Skirmish);
    menu.returnFromGame({}, true, nullptr); // a map of the command line
    EXPECT_EQ(menu.page, MenuPage::Main);
}

TEST_F(MainMenu, AWonCampaignMissionOpensTheNext) {
    menu.openByName("community");
    click("Saltline - Velantis");
    click("Open campaign");
    click("Velantis Mission 1");
    click("Briefing");
    const GameStart game = click("Start mission").start;
    // This return records the win. The loss of the same mission reported below must not take it
    // back, so the same next map is offered again.
    const std::string next = after(game, true).map;
    EXPECT_NE(next, game.map);
    EXPECT_EQ(after(game, false).map, next); // once won it stays won
}

TEST_F(MainMenu, APhoneShowsAllButtonsBelowTheTitle) {
    menu.forcePhoneUi(2);
    menu.openByName("main");
    frame();
    for (const char* label : {"Campaign", "Multiplayer", "Quit"}) {
        const SDL_FRect at = find(label)->rect;
        // The page is 800 high, so 0.3f * 800 keeps the top 240 for the title. A button of height
        // 104 must therefore start between 240 and 696.
        EXPECT_GE(at.y, 0.3f * 800) << label;
        EXPECT_LE(at.y + at.h, 800) << label;
        EXPECT_EQ(at.h, 104) << label;
    }
}

// A slider comes up under the pointer.
TEST_F(MainMenu, ADoubleClickOnOptionsChangesNone) {
    menu.openByName("main");
    frame();
    const SDL_FRect button = find("Options")->rect;
    // The point is worked out once, because "Options" is gone from the page after the first press
    // and later presses must hit the same spot.
    const SDL_FPoint at{button.x + button.w / 2, button.y + button.h / 2};
    const auto speedAfter = [&](std::uint64_t patience) {
        ui.patience = patience;
        press(at.x, at.y);
        frame();
        return settings.gameSpeed;
    };
    const int before = settings.gameSpeed;
    // The first press opens the options. The second comes within the 60'000 ms of patience and
    // must leave the slider under it alone; with patience 0 the third one moves it.
    EXPECT_EQ(speedAfter(60'000), before);
    EXPECT_EQ(speedAfter(60'000), before);
    EXPECT_NE(speedAfter(0), before);

    // Its label tells the ticks a second. That it changes with the speed holds up no further press.
    ui.patience = 100;
    // Waits until the patience since the last press has run out, so that the first press of the
    // loop counts. The presses in the loop follow each other without a wait.
    SDL_Delay(ui.patience);
    int last = settings.gameSpeed;
    // The places alternate between right and left, so that each press has a new value to set.
    for (const float x : {at.x + 250, at.x + 100, at.x + 250}) {
        press(x, at.y);
        // std::exchange hands back the speed before this press and stores the new one, so each
        // press is compared with the one before it.
        EXPECT_NE(std::exchange(last, settings.gameSpeed), settings.gameSpeed);
    }
}

TEST_F(MainMenu, ANoticeKeepsInputFromThePageUntilItIsClosed) {
    menu.open(MenuPage::Main);
    frame();
    // While this time runs the notice cannot be closed either: Escape, "OK" and the click on
    // "Skirmish" all have no effect.
    menu.noticeStays = 1'000'000;
    menu.showNotice("Something went wrong.");
    EXPECT_EQ(key(SDL_SCANCODE_ESCAPE).action, MenuResult::Action::None); // meant for the page
    click("OK");
    click("Skirmish");
    frame();
    EXPECT_TRUE(find("Something went wrong."));
    EXPECT_EQ(menu.page, MenuPage::Main);

    // With no time left the first Escape closes the notice and does nothing else. Only the second
    // one reaches the page and quits.
    menu.noticeStays = 0;
    EXPECT_EQ(key(SDL_SCANCODE_ESCAPE).action, MenuResult::Action::None);
    frame();
    EXPECT_FALSE(find("Something went wrong."));
    EXPECT_EQ(key(SDL_SCANCODE_ESCAPE).action, MenuResult::Action::Quit);
}

TEST_F(MainMenu, TheNewestSaveIsChosenAndADamagedOneSaysWhy) {
    const test::TempDir folder;
    setSavesDirOverride(folder.path().string());
    std::string error;
    // ASSERT_TRUE returns from the function it stands in, so this lambda must return void, and a
    // failure leaves the lambda but not the test.
    const auto save = [&](int slot, const char* title, std::uint64_t time) {
        game::SaveMeta meta;
        meta.title = title;
        meta.territoryMission = 4;
        meta.house = 2;
        meta.difficulty = 5; // none has that
        meta.savedAt = time;
        ASSERT_TRUE(writeSaveSlot(slot, game::writeCampaignSaveFile(meta), error)) << error;
    };
    save(2, "Older", 1000);
    // Slots 7 and 5 share the latest time, 3000. The choice must then fall on slot 5, although
    // slot 7 was written first.
    save(7, "In the same second", 3000);
    save(5, "Newest", 3000);
    // The temporary stream is closed at the end of the statement, so the text is in the file
    // before the page reads it.
    std::ofstream(slotPath(1)) << "no saved game";

    menu.open(MenuPage::Load);
    menu.pageMessage = "The last one did not load.";
    frame();
    for (const char* text : {"Newest", "Territory map before mission 4", "House: Ilvar", "Difficulty: Hard",
                             "The last one did not load."})
        EXPECT_TRUE(find(text)) << text;
    const MenuResult chosen = click("Load");
    EXPECT_EQ(chosen.action, MenuResult::Action::LoadSlot);
    EXPECT_EQ(chosen.slot, 5);

    menu.open(MenuPage::Load);
    // The selection starts on slot 5, and the four steps lead up to the damaged slot 1. Neither
    // Enter nor "Load" may start it.
    for (int i = 0; i < 4; ++i) key(SDL_SCANCODE_UP);
    frame();
    EXPECT_TRUE(find("This save cannot be loaded:"));
    EXPECT_EQ(key(SDL_SCANCODE_RETURN).action, MenuResult::Action::None);
    EXPECT_EQ(click("Load").action, MenuResult::Action::None);
    key(SDL_SCANCODE_ESCAPE);
    EXPECT_EQ(menu.page, MenuPage::Main);
    EXPECT_TRUE(menu.pageMessage.empty());
    // The override is not part of the fixture and would otherwise still name the deleted folder in
    // later tests.
    setSavesDirOverride("");
}
