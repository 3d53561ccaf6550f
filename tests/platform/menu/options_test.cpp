// Setting up a skirmish, and the settings.
#include "formats/data/map_file.h"
#include "menu_pages.h"
#include "platform/data/language.h"
#include "platform/options/option_rows.h"
#include "render/sprites/art_pack.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <functional>
#include <set>
#include <string>

using namespace vyr;
using namespace vyr::platform;

using OptionPages = test::MenuPages;

// Starts from values outside the ranges of the menu. By the time a map with room for one opponent
// is picked, 5 opponents have become 1, 4600 credits 4500 and tech level 0 has become 1, while
// colour 4 was valid and stays.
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

    // Each row is clicked once and moves one step on from the values checked above: opponents 1 to
    // 2, credits 4500 to 5000, tech level 1 to 2.
    click("Crossroads");
    for (const char* row : {"Your house", "Opponents", "Starting credits", "Tech level", "AI difficulty",
                            "Starting units", "Unit movement", "Worms", "Crates", "Your colour"})
        click(row);
    const MenuResult result = click("Start");
    ASSERT_EQ(result.action, MenuResult::Action::StartGame);
    const GameStart& game = result.start;
    EXPECT_EQ(menu.titleOf(game), game.title);
    EXPECT_TRUE(game.skirmish);
    EXPECT_EQ(game.map, "4PLAY1.MAP");
    EXPECT_EQ(game.title, "Skirmish - Crossroads");
    // The settings keep the map's name without its extension, while the started game carries the
    // full file name.
    EXPECT_EQ(settings.skirmishMap, "4PLAY1");
    const std::array chosen{game.house, game.opponents,    game.credits, game.techLevel, game.difficulty,
                            game.units, game.unitMovement, game.worms,   game.colour};
    EXPECT_EQ(chosen, (std::array{1, 2, 5000, 2, 2, 0, 1, 1, 1}));
    EXPECT_TRUE(game.crates);
}

// There is no button to confirm: each expectation reads the settings straight after the click.
TEST_F(OptionPages, RowsChangeTheSettingsAtOnce) {
    menu.openByName("options");
    click("Auto save");
    EXPECT_EQ(settings.autoSave, 5);
    click("Controls");
    click("Mouse controls");
    EXPECT_EQ(settings.controls, 1);
    // The row for the group key depends on the controls just chosen, so the page has to be drawn
    // again before it is looked for.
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
    // A click on "Custom" itself changed nothing. The preset becomes Custom once a single graphics
    // row differs from what Enhanced would set.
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

namespace {

// All rows of the options pages, one below the other.
class AllRows : public test::MenuPages {
protected:
    using Page = std::function<void()>; // empty: the menu's own

    // Hovering takes effect while a page is drawn, so each move of the mouse is followed by a
    // frame.
    void point(const Page& page, float x, float y) {
        ui.handleEvent(mouseMoveEvent(x, y));
        frame(page);
    }
    void frame(const Page& page) {
        if (!page) {
            MenuPages::frame();
            return;
        }
        // Both are filled anew while the page draws. Left over from the frame before, they would
        // show rows that are gone, or make step() trust an option that is no longer under the
        // mouse.
        drawn.clear();
        probe = {};
        ui.labelScale = 1;
        ui.beginFrame();
        render::gDrawnItems = &drawn;
        page();
        ui.endFrame();
    }
    // The pointer leads into drawn and holds only until the next frame clears that list.
    const render::DrawnItem* textIn(const SDL_FRect& row, std::string_view text) const {
        for (const render::DrawnItem& item : drawn)
            if (item.text == text && isTextIn(row, item)) return &item;
        return nullptr;
    }
    // Only the top left corner of the text counts, and the right and lower edges belong to the
    // neighbour: with rows 24 high, text at y 24 is in the second row and not in the first.
    static bool isTextIn(const SDL_FRect& row, const render::DrawnItem& item) {
        return item.kind == std::string_view("text") && item.rect.x >= row.x && item.rect.x < row.x + row.w &&
               item.rect.y >= row.y && item.rect.y < row.y + row.h;
    }
    // What the row says; its label may change too.
    std::string shown(const Page& page, const SDL_FRect& row) {
        point(page, 1200, 5000); // or help would lie over the rows
        std::string words;
        for (const render::DrawnItem& item : drawn)
            if (isTextIn(row, item)) words += item.text + "|";
        return words;
    }
    // Clicks a choice's arrow, or the switch: help, which is slow to draw, comes over labels only.
    void step(const Page& page, const SDL_FRect& row, PictureOption option, int direction) {
        // A switch has no arrows, so the click goes 10 short of the row's right end: x 890 in a
        // row that is 900 wide.
        const render::DrawnItem* arrow = textIn(row, direction < 0 ? "<" : ">");
        const float x = arrow ? arrow->rect.x + arrow->rect.w / 2 : row.x + row.w - 10, y = row.y + row.h / 2;
        point(page, x, y);
        const bool listed = probe.option == option; // the list of all options says itself what it announces
        // The expected result is worked out on a copy before the click. Afterwards the option must
        // have the same value in the real settings, or the row announced something else than it
        // did.
        Settings announced = settings;
        stepPictureOption(announced, option, listed ? probe.direction : direction);
        for (const bool down : {true, false}) ui.handleEvent(mouseButtonEvent(down, x, y));
        frame(page);
        EXPECT_EQ(pictureOptionValue(settings, option), pictureOptionValue(announced, option));
    }

    // Only the list of graphics options is given this to fill; on the other pages it stays empty
    // and step() uses the direction it was called with.
    PictureProbe probe;
};

} // namespace

// Every choice leads through all its values and back to the first, both ways, and what a row announces is
// what comes.
TEST_F(AllRows, CanBeSteppedThroughBothWays) {
    ui.modernText = true;
    const std::string sample = CORVANE_SAMPLE_DIR;
    Settings translated;
    translated.translationDir = sample + "/ru-pc";
    applyLanguage(translated, sample + "/data");       // which languages there are
    render::ArtPack::setUserDir(sample + "/artpacks"); // with 3D models
    // Rows touch but never overlap, row 2 covering y 48 to 71, so that isTextIn() can give each
    // text to one row.
    const RowAt at = [](int row) { return SDL_FRect{0, 24 * static_cast<float>(row), 900, 24}; };
    const OptionListLayout list{
        [](float y, float height) { return SDL_FRect{0, y, 900, height}; }, 24, 1, 24, {}};
    const Page pages[]{{},
                       [&] { languageOptionRows(ui, settings, at); },
                       [&] { generalGameRows(ui, settings, at); },
                       [&] { controlsOptionRows(ui, settings, at); },
                       [&] { rulesOptionRows(ui, settings, at); },
                       [&] { inGameGraphicsRows(ui, settings, at); },
                       [&] { displayOptionList(ui, settings, list, 0, nullptr); },
                       [&] { graphicsOptionList(ui, settings, list, 0, nullptr, &probe); }};
    // Keys are the page's index and the row's text, so that a row which looks the same under
    // another preset is not walked twice.
    std::set<std::string> walked; // some rows show only with some presets or controls
    // The four rounds take one preset each and switch between the two kinds of controls: 0, 1, 0,
    // 1.
    for (int state = 0; state < 4; ++state) {
        Settings usual;
        usual.applyPreset(static_cast<Settings::GraphicsPreset>(state));
        usual.applyQuality(Settings::Quality::High); // no click leads back to "Custom"
        usual.controls = state % 2;
        if (state == 1) usual.languageText = "ru-pc"; // has a row more
        for (const Page& page : pages) {
            if (!page && state != 1) continue; // the original look has pages of its own
            settings = usual;
            menu.openByName("options-general");
            point(page, 1200, 5000);
            // A copy, because shown() and step() draw new frames and so clear drawn while this
            // loop is still going through the rows.
            const std::vector<render::DrawnItem> all = drawn;
            for (const render::DrawnItem& row : all) {
                if (row.kind != std::string_view("choice") && row.kind != std::string_view("toggle"))
                    continue;
                if (!page && row.rect.y > 600) break; // out of view; the rows there have a page below
                // Undoes what walking the previous row left behind, so that each row starts from
                // the same settings.
                settings = usual;
                const std::string& label = row.text;
                const std::string first = shown(page, row.rect);
                // The index runs from 0 to 7 and is thus a single character, which the check at
                // the end cuts off again with substr(1).
                if (!walked.insert(std::to_string(&page - pages) + first).second) continue;
                SCOPED_TRACE(first);
                PictureOption option = PictureOption::None;
                // Rows whose label belongs to no picture option keep None.
                for (int i = 1; i < kPictureOptions; ++i)
                    if (label == pictureOptionLabel(static_cast<PictureOption>(i)))
                        option = static_cast<PictureOption>(i);
                for (const int direction : {1, -1}) {
                    // Counts the clicks after which the row was not yet back, one less than the
                    // clicks made. A switch takes two clicks and gives 1, a choice of four values
                    // gives 3, and a row that does not move at all gives 0.
                    int steps = 0;
                    do step(page, row.rect, option, direction);
                    while (shown(page, row.rect) != first && ++steps < 30);
                    EXPECT_LT(steps, 30) << "never comes back";
                    // A row that says its pack is missing must stay where it is, and every other
                    // row must move.
                    EXPECT_EQ(steps > 0, !first.contains("(no pack)"));
                }
            }
        }
    }
    // Without this, a row that is no longer drawn would go unnoticed, since the loops above only
    // test what they find.
    for (const char* label : {"Language", "Text", "Voices", "Russian text", "Skirmish music", "Resolution",
                              "Reimagined", "Shift + group key adds the group"})
        EXPECT_TRUE(std::ranges::any_of(walked, [&](const std::string& row) {
            return row.substr(1).starts_with(label);
        })) << label;
    // The folder is set for the whole program and not for this fixture, so it would carry over
    // into later tests.
    render::ArtPack::setUserDir("");
}

TEST_F(OptionPages, APhoneScrollsToTheEndOfTheDownloadPages) {
    menu.forcePhoneUi(2);
    for (const char* page : {"artpack", "updates-available"}) {
        ASSERT_TRUE(menu.openByName(page));
        frame();
        // Looks the row up each time, since its place changes with every frame that scrolls.
        const auto bottom = [&] {
            const SDL_FRect row = find("Check for updates when Options opens")->rect;
            return row.y + row.h;
        };
        // The top of the "Back" button is the limit: the last row starts out reaching below it and
        // must end above it after scrolling.
        const float end = find("Back")->rect.y;
        EXPECT_LE(end + find("Back")->rect.h, 800) << page;
        EXPECT_GT(bottom(), end) << page;
        SDL_Event event{};
        // The mouse is put over the middle of the page before the wheel turns; a negative y
        // scrolls down.
        event.type = SDL_EVENT_MOUSE_MOTION;
        event.motion.x = 640;
        event.motion.y = 400;
        ui.handleEvent(event);
        for (int i = 0; i < 40; ++i) {
            event = {};
            event.type = SDL_EVENT_MOUSE_WHEEL;
            event.wheel.y = -1;
            ui.handleEvent(event);
            frame();
        }
        EXPECT_LT(bottom(), end) << page;
    }
}

// The map of 8 by 2 cells is drawn 80 by 20, so each cell covers 10 by 10 pixels and the tests
// read cell centres. Cell 1 is read at (15, 5), cell 8 begins the second row at (5, 15), and cell
// 15 is the last one at (75, 15).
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
    // Without the tile file the ground turns black, but the resource keeps its colour, as that
    // does not come from the file. The screen is cleared first so that the earlier picture cannot
    // be read again.
    preview.build(map, "no such file");
    screen.clear();
    preview.draw({0, 0, 80, 20});
    EXPECT_EQ(screen.pixel(5, 5), 0xff000000);
    EXPECT_EQ(screen.pixel(15, 5), 0xff2f7fd8);
}
