// The menu in the original look: played by clicks on the sample game's pages.
#include "menu_pages.h"
#include "platform/data/game_text.h"
#include "platform/data/language.h"
#include "platform/data/save_slots.h"
#include "platform/session/session.h"
#include "support/temp_dir.h"

#include <gmock/gmock.h>

#include <fstream>
#include <set>
#include <thread>

using namespace vyr;
using namespace vyr::platform;
using Action = MenuResult::Action;

namespace {

class OriginalLook : public test::MenuPages {
protected:
    // The folder for saves and the look are set before the main page opens, so that the page
    // already comes up with both.
    void SetUp() override {
        MenuPages::SetUp();
        setSavesDirOverride(saves.path().string());
        settings.graphics = Settings::kOriginalLook;
        menu.open(MenuPage::Main);
    }
    // The override holds for the whole program, so it is taken back here, while the temporary
    // folder still exists: members are destroyed only after TearDown.
    void TearDown() override {
        setSavesDirOverride("");
        MenuPages::TearDown();
    }

    // Names the buttons that can be reached now, known by their height of 38. A panel drawn later
    // covers the page below it, so whatever was collected before the panel is dropped.
    std::vector<std::string> buttons() {
        frame();
        std::vector<std::string> names;
        for (const render::DrawnItem& item : drawn) {
            if (item.kind != std::string_view("widget")) continue;
            if (item.text == "frame" || item.text == "widepanel") names.clear(); // a dialog over another page
            if (item.rect.h == 38) names.push_back(item.text);
        }
        return names;
    }
    // Goes through the real slot writer, so the menu reads a proper file. A failed assertion here
    // leaves only this helper, not the test that called it.
    void save(int slot, const char* title, std::uint64_t time) {
        game::SaveMeta meta;
        meta.title = title;
        meta.savedAt = time;
        std::string error;
        ASSERT_TRUE(writeSaveSlot(slot, game::writeCampaignSaveFile(meta), error)) << error;
    }
    // Draws a frame first, so the texts are those of the present state and not of the one before
    // the last click.
    std::vector<std::string> texts() {
        frame();
        std::vector<std::string> all;
        for (const render::DrawnItem& item : drawn)
            if (item.kind == std::string_view("text")) all.push_back(item.text);
        return all;
    }

    const test::TempDir saves;
};

} // namespace

// Clicks each button of each page and expects some effect: an action, other texts or other music.
// The buttons that may do nothing are listed by page and name.
TEST_F(OriginalLook, EveryButtonLeadsSomewhere) {
    // Gives the load page a game to work with.
    save(0, "A game", 1);
    const std::set<std::string> off{"mptype internet", "mptype serialModem",
                                    "original-community tabCampaigns", "original-community-maps tabMaps"};
    for (const std::string page :
         {"main", "difficulty", "mptype", "skirmish", "settings", "game-options", "sound", "language", "load",
          "select-mission", "original-community", "original-community-maps", "original-community-campaign",
          "custom", "credits", "skirmish-score"}) {
        ASSERT_TRUE(menu.openByName(page)) << page;
        for (const std::string& name : buttons()) {
            // The click before may have changed the settings and left the page, so both are put
            // back for each button.
            settings = {};
            menu.openByName(page);
            const std::vector<std::string> before = texts();
            const std::string music = menu.musicTrack();
            const MenuResult result = click(name);
            const std::vector<std::string> after = texts();
            EXPECT_TRUE(result.action != Action::None || after != before || menu.musicTrack() != music ||
                        off.contains(page + " " + name))
                << page << ", " << name;
            // A placeholder page would count as a change of text above, so it has to be ruled out
            // separately.
            for (const std::string& text : after)
                EXPECT_FALSE(text.starts_with("Missing page")) << page << ", " << name << ": " << text;
        }
    }
}

TEST_F(OriginalLook, TheCampaignLeadsFromOneMissionToTheNext) {
    click("campaign");
    click("hardCheck");
    click("continue");
    click("Morvaskar");
    click("yes");
    EXPECT_TRUE(menu.campaignOnGlobe());
    // Feels its way over the map in steps of 20, doubled to screen coordinates, until the cursor
    // changes from 0. The frame after each move is needed, because the cursor is read after
    // drawing.
    const auto chooseLand = [&] { // the first that can be attacked
        for (int y = 70; y < 330; y += 20) {
            for (int x = 5; x < 640; x += 20) {
                const float atX = static_cast<float>(x) * 2, atY = static_cast<float>(y) * 2;
                ui.handleEvent(mouseMoveEvent(atX, atY));
                frame();
                if (menu.cursorId() == 0) continue;
                press(atX, atY);
                return;
            }
        }
        // Reports the failure but lets the test go on without a land chosen.
        ADD_FAILURE() << "no land to attack";
    };
    chooseLand();
    const GameStart first = click("start").start;
    EXPECT_EQ(first.map, "M1V1.MAP");
    EXPECT_EQ(first.title, "Morvaskar - Mission 1a"); // names the game in the list of saves
    EXPECT_EQ(first.difficulty, 2);
    const game::ScoreInput score;
    // The campaign has to keep the difficulty it was begun with: the second mission must still be
    // at 2, although the setting for skirmishes is now 0.
    settings.skirmishDifficulty = 0; // an easy skirmish in between
    // Reports the first mission as won; "continue" then leads from the score back to the globe.
    menu.returnFromGame(first, true, &score);
    click("continue");
    EXPECT_TRUE(menu.campaignOnGlobe());
    chooseLand();
    const GameStart second = click("start").start;
    // Only the start of the name is checked, as the rest may differ with the land that was found.
    EXPECT_TRUE(second.map.starts_with("M2"));
    EXPECT_EQ(second.difficulty, 2);
}

// Saving leaves the globe for a page of its own and comes back to it, and the saved file must hold
// the same house and mission.
TEST_F(OriginalLook, TheCampaignIsSavedBetweenTwoMissions) {
    game::SaveMeta meta;
    meta.house = 2;
    meta.territoryMission = 3;
    // The menu knows difficulties up to 2, so 5 is brought down when the save is opened, and 2 is
    // what gets written again below.
    meta.difficulty = 5; // the hardest there is
    menu.openCampaignSave(meta);
    EXPECT_EQ(settings.skirmishDifficulty, 2);
    click("save");
    EXPECT_FALSE(menu.campaignOnGlobe());
    SDL_Event event{};
    event.type = SDL_EVENT_TEXT_INPUT;
    event.text.text = "Before the pass";
    ui.handleEvent(event);
    click("saveGame");
    EXPECT_TRUE(menu.campaignOnGlobe());
    const SaveSlot saved = listSaveSlots(false).front();
    EXPECT_EQ(saved.meta.title, "Before the pass");
    EXPECT_EQ(saved.meta.house, 2);
    EXPECT_EQ(saved.meta.territoryMission, 3);
    EXPECT_EQ(saved.meta.difficulty, 2);

    click("load");
    // The folder was empty before, so the game was saved in slot 0.
    const MenuResult result = click("loadGame");
    EXPECT_EQ(result.action, Action::LoadSlot);
    EXPECT_EQ(result.slot, 0);

    // The look changes while the campaign is open. The other look's load page must still find its
    // way back to the globe.
    settings.graphics = Settings::kEnhancedLook; // has a page of its own for it
    click("load");
    EXPECT_EQ(menu.page, MenuPage::Load);
    click("Back");
    EXPECT_TRUE(menu.campaignOnGlobe());
}

TEST_F(OriginalLook, ASkirmishStartsAsItWasSetUp) {
    menu.openByName("skirmish");
    // Each widget is clicked once. The crates and worms are switched on by it, while house,
    // difficulty and colour are one choice out of several.
    for (const char* widget : {"ilvarCheck", "hardCheck", "colourBlueCheck", "crateCheck", "wormsCheck"})
        click(widget);
    // One of a group that excludes each other: a second click must not leave the group without a
    // choice.
    click("hardCheck"); // stays on
    click("The Narrow Pass (2 players)");
    // Empties the name field, so that the name typed next is all that remains. That name has a
    // letter outside ASCII and a space, both of which must survive.
    for (int i = 0; i < 6; ++i) key(SDL_SCANCODE_BACKSPACE);
    SDL_Event typed{};
    typed.type = SDL_EVENT_TEXT_INPUT;
    typed.text.text = "J\u00f6rg A";
    ui.handleEvent(typed);
    frame();
    EXPECT_EQ(settings.playerName, "J\u00f6rg A");
    settings.skirmishAi = 5; // the map has room for one

    // Opening the page again must keep all that was chosen. The 5 opponents are neither shown nor
    // started: the game gets 1.
    menu.openByName("skirmish"); // shows what was set, and no more opponents than will come
    EXPECT_THAT(texts(), testing::Not(testing::Contains("5")));
    const MenuResult result = click("start");
    ASSERT_EQ(result.action, Action::StartGame);
    const GameStart& game = result.start;
    EXPECT_TRUE(game.skirmish && game.crates);
    EXPECT_EQ(game.map, "2PLAY2.MAP");
    EXPECT_EQ(game.title, "Skirmish - The Narrow Pass");
    EXPECT_EQ((std::array{game.house, game.difficulty, game.colour, game.worms, game.opponents}),
              (std::array{2, 2, 2, 1, 1}));
}

// Three sides took part and the player had side 5, so the table shows the player's name once and
// "Computer" twice.
TEST_F(OriginalLook, TheScoreFollowsABattle) {
    game::ScoreInput score;
    score.sides[1] = {true, 0, 10, 0, 0, 30, 0, 0};
    score.sides[2] = {true, 9, 30, 0, 0, 10, 0, 12};
    score.sides[5] = {true, 1, 30, 0, 0, 10, 0, 1}; // as good as the one before
    score.side = 5;
    GameStart game;
    game.skirmish = true;
    settings.playerName = "Ann";
    // A finished skirmish leads to the score page with its own music, and "continue" goes back to
    // the usual track.
    menu.returnFromGame(game, true, &score);
    const std::vector<std::string> shown = texts();
    EXPECT_THAT(shown, testing::IsSupersetOf({"Skirmish score", "Ann"}));
    EXPECT_EQ(menu.musicTrack(), "score");
    EXPECT_EQ(std::ranges::count(shown, "Computer"), 2);
    // y grows downwards, so the row with the 10 has to stand above the player's.
    EXPECT_LT(find("10")->rect.y, find("Ann")->rect.y);
    click("continue");
    EXPECT_EQ(menu.musicTrack(), "options");
}

TEST_F(OriginalLook, SavedGamesAreFoundAmongTheAutomaticOnesToo) {
    click("loadGame");
    EXPECT_THAT(texts(), testing::Contains("There are no saved games."));
    // Slots from kManualSlots on belong to the automatic saves.
    save(kManualSlots, "Automatic", 5);
    save(kManualSlots + 1, "The newest", 9);
    // Puts a file into the first slot that is there but cannot be read as a game.
    std::ofstream(slotPath(0)) << "no saved game";
    menu.open(MenuPage::Load);
    menu.pageMessage = "The last one did not load.";
    EXPECT_THAT(texts(), testing::Contains("The last one did not load."));
    save(kManualSlots + 2, "A title that leaves no room for the day on which the game was saved", 7);
    menu.open(MenuPage::Load);
    // The long title is cut with three dots so that the date still fits behind it. A time of 7
    // seconds falls on the first day of 1970; the hour is left open.
    EXPECT_THAT(texts(), testing::Contains(testing::ContainsRegex("3\\. A.*\\.\\.\\. 1970-01-01 ..:..$")));
    std::this_thread::sleep_for(std::chrono::milliseconds(350));
    key(SDL_SCANCODE_RETURN);
    // The newest game is chosen without moving the selection. The saved time decides: 9 is later
    // than 7, although the slot with 7 was written last.
    EXPECT_EQ(key(SDL_SCANCODE_RETURN).slot, kManualSlots + 1);
    key(SDL_SCANCODE_UP);
    key(SDL_SCANCODE_UP); // the one that cannot be read
    // A slot that cannot be read may be selected, but loading it starts nothing.
    EXPECT_EQ(click("loadGame").action, Action::None);
}

TEST_F(OriginalLook, CommunityMissionsStartAndTheirProgressShows) {
    menu.openByName("original-community");
    click("Saltline - Velantis  (2/3)");
    click("start");
    EXPECT_THAT(texts(), testing::Contains("SALTLINE - VELANTIS (2/3)"));
    const MenuResult mission = click("start");
    ASSERT_EQ(mission.action, Action::StartGame);
    EXPECT_FALSE(mission.start.communityId.empty());
    // A won mission raises the progress from 2/3 to 3/3 even when there is no score to show.
    menu.returnFromGame(mission.start, true, nullptr);
    EXPECT_THAT(texts(), testing::Contains("SALTLINE - VELANTIS (3/3)"));

    menu.openByName("original-community-maps");
    click("The Harbour");
    // The order matters: own is started first, then the comma operator clicks "playAs" before the
    // second start and yields only the result of that start.
    const MenuResult own = click("start"), other = (click("playAs"), click("start"));
    EXPECT_EQ(own.start.map, other.start.map);
    // Here -1 means that no side was picked; after "playAs" the game carries a real one, from 0
    // up.
    EXPECT_EQ(own.start.playAs, -1);
    EXPECT_GE(other.start.playAs, 0);
}

TEST_F(OriginalLook, SettingsAreThoseOfEveryLook) {
    menu.openByName("settings");
    click("cutscenes");
    click("modernMouse");
    EXPECT_FALSE(settings.cutscenes);
    EXPECT_EQ(settings.controls, 1);
    click("resolution");
    EXPECT_NE(settings.resolution, "auto");
    // Has to come before the language page opens, or "Deutsch" might not be among the choices.
    applyLanguage(settings, std::string(CORVANE_SAMPLE_DIR) + "/data"); // finds what is installed
    click("language");
    click("Deutsch");
    click("select");
    EXPECT_EQ(settings.language, "de");
    // The graphics page belongs to the other look, so this button changes the look as well as the
    // page.
    click("graphics");
    EXPECT_EQ(menu.page, MenuPage::Graphics);
    EXPECT_EQ(settings.graphics, Settings::kEnhancedLook);
    key(SDL_SCANCODE_ESCAPE);
    EXPECT_EQ(menu.page, MenuPage::Options);

    // The look is changed behind the menu's back. The next frame notices it and swaps the page for
    // its counterpart, in both directions.
    settings.graphics = Settings::kOriginalLook;
    frame();
    EXPECT_EQ(menu.page, MenuPage::Original);
    settings.graphics = Settings::kEnhancedLook;
    frame();
    EXPECT_EQ(menu.page, MenuPage::Options);
    menu.openByName("credits"); // the only ones there are
    frame();
    EXPECT_EQ(menu.page, MenuPage::Original);
    key(SDL_SCANCODE_SPACE);
    frame();
    EXPECT_EQ(menu.page, MenuPage::Main);
}

// What the program adds has little room beside the older game's own words.
TEST_F(OriginalLook, AddedTextsAreInThePlayersLanguageAndFit) {
    const std::string game = CORVANE_SAMPLE_DIR, data = game + "/data";
    settings.translationDir = game + "/ru-pc";
    // Each language comes with a word that proves it is in use. English is last, so the loop ends
    // with the interface in English.
    for (const auto& [language, fullscreen] : {std::pair{"fr", "Plein écran"},
                                               {"de", "Vollbild"},
                                               {"es", "Pantalla completa"},
                                               {"ru-pc", "Полный экран"},
                                               {"en", "Fullscreen"}}) {
        settings.language = language;
        applyLanguage(settings, data);
        render::setUiLanguage(language);
        const formats::Font font = loadGameFont(data, false);
        render::TextRenderer letters(screen.renderer, font);
        // The renderer and its font live only for this round of the loop, so the pointer must be
        // taken back at the end of it.
        ui.textRenderer = &letters;
        menu.openByName("settings");
        EXPECT_THAT(texts(), testing::Contains(fullscreen)) << language;
        for (const char* page : {"settings", "game-options", "language", "custom", "original-community",
                                 "original-community-maps", "original-community-campaign"}) {
            menu.openByName(page);
            frame();
            // Relies on the order of drawing: a text is measured against the widget drawn last
            // before it.
            SDL_FRect widget{};
            for (const render::DrawnItem& item : drawn) {
                if (item.kind == std::string_view("widget")) widget = item.rect;
                // Widgets higher than 60 are lists, whose entries may be cut. Values are told by
                // comparing strings: "45" lies between "0" and "99", and so does "100".
                const bool list = widget.h > 60, value = "0" <= item.text && item.text <= "99";
                if (item.kind != std::string_view("text") || list || value) continue;
                // Three dots at the end mean that the text was shortened to fit.
                EXPECT_FALSE(item.text.ends_with("...")) << language << ", " << page << ": " << item.text;
                EXPECT_GE(item.rect.x, widget.x) << language << ", " << page << ": " << item.text;
                EXPECT_LE(item.rect.x + item.rect.w, widget.x + widget.w + 2)
                    << language << ", " << page << ": " << item.text;
            }
        }
        ui.textRenderer = nullptr;
    }
}

TEST_F(OriginalLook, GamesNearAndFarHaveTheirTabsAndLeadBack) {
    // Names under .invalid are reserved and never resolve, so no real server can answer.
    settings.mpServers = "host.invalid";
    ASSERT_TRUE(menu.openByName("mptype"));
    for (const auto& [button, text] :
         {std::pair{"internet", "Join with a room code"}, std::pair{"ipx", "Host game"}}) {
        click(button);
        EXPECT_EQ(menu.page, MenuPage::Multiplayer);
        frame();
        EXPECT_TRUE(find(text)) << text;
        click("Back");
        EXPECT_EQ(menu.page, MenuPage::Original);
        // Draws the page that "Back" returned to, so that the next button is there to be clicked.
        frame();
    }
    EXPECT_TRUE(find("serialModem"));
}
