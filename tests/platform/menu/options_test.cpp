// Setting up a skirmish, and the settings.
#include "formats/data/map_file.h"
#include "menu_pages.h"
#include "platform/options/option_rows.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <functional>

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

namespace {

// All rows of the options pages, one below the other.
class AllRows : public testing::Test {
protected:
    using Page = std::function<void(Ui&, Settings&)>;

    ~AllRows() override { render::gDrawnItems = nullptr; }

    static RowAt rowAt() {
        return [](int row) { return SDL_FRect{0, 24 * static_cast<float>(row), 900, 24}; };
    }
    void frame(const Page& page) {
        drawn.clear();
        ui.beginFrame();
        render::gDrawnItems = &drawn;
        page(ui, settings);
        ui.endFrame();
    }
    // What the row says; its label may change too.
    std::string shown(const Page& page, const SDL_FRect& row) {
        frame(page);
        std::string words;
        for (const render::DrawnItem& item : drawn)
            if (item.kind == std::string_view("text") && item.rect.x >= row.x &&
                item.rect.x < row.x + row.w && item.rect.y >= row.y && item.rect.y < row.y + row.h)
                words += item.text + "|";
        return words;
    }
    void point(const Page& page, float x, float y) {
        SDL_Event event{};
        event.type = SDL_EVENT_MOUSE_MOTION;
        event.motion.x = x;
        event.motion.y = y;
        ui.handleEvent(event);
        frame(page);
    }
    void step(const Page& page, const SDL_FRect& at, int direction) {
        point(page, at.x + 5, at.y + at.h / 2);
        SDL_Event event{};
        event.type = SDL_EVENT_KEY_DOWN;
        event.key.key = direction > 0 ? SDLK_RIGHT : SDLK_LEFT;
        ui.handleEvent(event);
        frame(page);
        point(page, 1200, 5000); // or its help would lie over other rows
    }

    test::TestScreen screen{1280, 800};
    Settings settings;
    Ui ui{screen.renderer};
    std::vector<render::DrawnItem> drawn;
};

} // namespace

// Every choice leads through all its values and back to the first, both ways, and what a row announces is
// what comes.
TEST_F(AllRows, CanBeSteppedThroughBothWays) {
    ui.modernText = true;
    const Page pages[]{
        [](Ui& to, Settings& s) { generalGameRows(to, s, rowAt()); },
        [](Ui& to, Settings& s) { controlsOptionRows(to, s, rowAt()); },
        [](Ui& to, Settings& s) { rulesOptionRows(to, s, rowAt()); },
        [](Ui& to, Settings& s) { inGameGraphicsRows(to, s, rowAt()); },
        [](Ui& to, Settings& s) {
            const OptionListLayout list{
                [](float y, float height) { return SDL_FRect{0, y, 900, height}; }, 24, 1, 24, {}};
            graphicsOptionList(to, s, list, 0, nullptr, nullptr);
        }};
    Settings usual;
    usual.applyPreset(Settings::GraphicsPreset::Enhanced);
    int rows = 0;
    for (const Page& page : pages) {
        settings = usual;
        point(page, 1200, 5000);
        const std::vector<render::DrawnItem> all = drawn;
        for (const render::DrawnItem& row : all) {
            if (row.kind != std::string_view("choice") && row.kind != std::string_view("toggle")) continue;
            const std::string& label = row.text;
            PictureOption option = PictureOption::None;
            for (int i = 1; i < kPictureOptions; ++i)
                if (label == pictureOptionLabel(static_cast<PictureOption>(i)))
                    option = static_cast<PictureOption>(i);
            for (const int direction : {1, -1}) {
                settings = usual;
                const std::string first = shown(page, row.rect);
                int steps = 0;
                do {
                    Settings announced = settings;
                    stepPictureOption(announced, option, direction);
                    step(page, row.rect, direction);
                    EXPECT_EQ(pictureOptionValue(settings, option), pictureOptionValue(announced, option))
                        << label << " " << direction;
                } while (shown(page, row.rect) != first && ++steps < 30);
                EXPECT_LT(steps, 30) << label << " never comes back to " << first;
                const bool usable = !first.contains("(no pack)");
                EXPECT_EQ(steps > 0, usable) << label << " stays at " << first;
            }
            ++rows;
        }
    }
    EXPECT_GT(rows, 60);
}

TEST_F(OptionPages, APhoneScrollsToTheEndOfTheDownloadPages) {
    menu.forcePhoneUi(2);
    for (const char* page : {"artpack", "updates-available"}) {
        ASSERT_TRUE(menu.openByName(page));
        frame();
        const auto bottom = [&] {
            const SDL_FRect row = find("Check for updates when Options opens")->rect;
            return row.y + row.h;
        };
        const float end = find("Back")->rect.y;
        EXPECT_LE(end + find("Back")->rect.h, 800) << page;
        EXPECT_GT(bottom(), end) << page;
        SDL_Event event{};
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
