// Setting up a skirmish, and the settings.
#include "formats/data/map_file.h"
#include "menu_pages.h"
#include "platform/options/option_rows.h"

#include <gtest/gtest.h>

using namespace vyr;
using namespace vyr::platform;

using OptionPages = test::MenuPages;

TEST_F(OptionPages, ASkirmishIsSetUpAndStarted) {
    settings.skirmishAi = 5;
    settings.skirmishCredits = 4600;
    settings.skirmishColour = 4;
    settings.skirmishTech = 0;
    menu.openByName("skirmish");
    click("Twin Shelves");
    EXPECT_EQ(settings.skirmishAi, 1); // as many as the map has room for
    EXPECT_EQ(settings.skirmishCredits, 4500);
    EXPECT_EQ(settings.skirmishTech, 1);
    EXPECT_EQ(settings.skirmishColour, 4);

    click("Crossroads");
    for (const char* row : {"Your house", "Opponents", "Starting credits", "Tech level", "AI difficulty",
                            "Starting units", "Unit movement", "Worms", "Crates", "Your colour"})
        click(row);
    const MenuResult result = click("Start");
    ASSERT_EQ(result.action, MenuResult::Action::StartGame);
    const GameStart& game = result.start;
    EXPECT_TRUE(game.skirmish);
    EXPECT_EQ(game.map, "4PLAY1.MAP");
    EXPECT_EQ(game.title, "Skirmish - Crossroads");
    EXPECT_EQ(settings.skirmishMap, "4PLAY1");
    const std::array chosen{game.house, game.opponents,    game.credits, game.techLevel, game.difficulty,
                            game.units, game.unitMovement, game.worms,   game.colour};
    EXPECT_EQ(chosen, (std::array{1, 2, 5000, 2, 2, 0, 1, 1, 1}));
    EXPECT_TRUE(game.crates);
}

TEST_F(OptionPages, RowsChangeTheSettingsAtOnce) {
    menu.openByName("options");
    click("Auto save");
    EXPECT_EQ(settings.autoSave, 5);
    click("Controls");
    click("Mouse controls");
    EXPECT_EQ(settings.controls, 1);
    frame();
    EXPECT_TRUE(find("Shift + group key adds the group"));
    click("Game rules");
    click("Cheats");
    EXPECT_FALSE(settings.cheats);

    click("Graphics");
    EXPECT_EQ(menu.page, MenuPage::Graphics);
    click("Enhanced");
    EXPECT_EQ(settings.activePreset(), Settings::GraphicsPreset::Enhanced);
    click("3D"); // needs models
    EXPECT_EQ(settings.activePreset(), Settings::GraphicsPreset::Enhanced);
    click("Custom");
    EXPECT_EQ(settings.activePreset(), Settings::GraphicsPreset::Enhanced);
    click("Graphics mode");
    EXPECT_EQ(settings.activePreset(), Settings::GraphicsPreset::Custom);
    settings.graphics = Settings::kEnhancedLook; // the original look has other pages
    click("Controls");
    EXPECT_EQ(menu.page, MenuPage::Options);
    frame();
    EXPECT_TRUE(find("Mouse controls"));
    key(SDL_SCANCODE_ESCAPE);
    EXPECT_EQ(menu.page, MenuPage::Main);
}

TEST(MapPreview, ShowsTheGroundTheResourceAndTheStarts) {
    test::TestScreen screen(80, 20);
    formats::MapFile map{.width = 8, .height = 2, .cells = std::vector<formats::MapCell>(16)};
    map.cells[1].special = 1;
    map.cells[2].special = 2;
    map.cells[15].special = 23;
    map.cells[8].tile = 0xfff; // beyond the set
    MapPreview preview(screen.renderer);
    preview.build(map, std::string(CORVANE_SAMPLE_DIR) + "/data/BLOXBGBS.R16");
    preview.draw({0, 0, 80, 20});
    EXPECT_NE(screen.pixel(5, 5), 0xff000000);
    EXPECT_EQ(screen.pixel(5, 15), 0xff000000);
    EXPECT_EQ(screen.pixel(15, 5), 0xff2f7fd8);
    EXPECT_EQ(screen.pixel(25, 5), 0xff1f5fb0);
    EXPECT_EQ(screen.pixel(75, 15), render::rgba(255, 230, 120));
    preview.build(map, "no such file");
    screen.clear();
    preview.draw({0, 0, 80, 20});
    EXPECT_EQ(screen.pixel(5, 5), 0xff000000);
    EXPECT_EQ(screen.pixel(15, 5), 0xff2f7fd8);
}
