// A skirmish by mouse and keyboard alone, from the base vehicle on. To know what lies where, the player saves
// the game: a second, silent game takes each save over and draws the same picture, with the names and places
// of all buttons.
#include "desk.h"

#include "platform/base/mouse_events.h"
#include "platform/session/session.h"
#include "render/drawn_items.h"
#include "support/test_screen.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <chrono>
#include <cmath>
#include <memory>
#include <thread>
#include <vector>

using namespace vyr;
using namespace vyr::platform;

namespace {

constexpr const char* kMap = "DUEL.MAP"; // a short way to an enemy with a small base

// Holds two games: the desk runs the real one, and session is a mirror that stands still. look()
// makes the real game save and loads that save into the mirror; world(), find() and the places to
// click are then read from the mirror, while the clicks go to the real game. So what the mirror
// knows is as old as the last look, and whatever moves the view or changes a tab has to be done in
// both.
class Player {
public:
    explicit Player(test::Desk& at) : desk(at) {
        setSavesDirOverride(desk.userDir + "/saves");
        // These settings must go with the options the test gives the real program, or buttons and
        // places would differ between the two games.
        settings.graphics = Settings::kEnhancedLook;
        settings.controls = 1;
        settings.attackMove = true;
        GameStart start;
        start.map = kMap;
        start.skirmish = true;
        SessionConfig config;
        config.interactive = true;
        config.reveal = true; // darkness takes long to draw
        session = std::make_unique<Session>(
            screen.renderer, std::make_unique<GameData>(loadGameData(CORVANE_SAMPLE_DIR "/data", start)),
            settings, nullptr, nullptr, config);
        session->fixedFrameSeconds = 1e-9; // no time passes here
        settings.dustHaze = settings.sandDrift = false;
        settings.shroudLook = 0;
        // Comes before any look, because look() asks ended(), which compares the screen with the
        // pixels collected here.
        learnTheEnds();
        // The pages are opened in the mirror to find where their buttons lie; pauseAndPress()
        // later clicks the same places in the real game.
        const auto onPage = [&](const char* page, const char* button) {
            session->setPaused(false);
            session->showPausePage(page);
            draw();
            return find("button", button);
        };
        toSave_ = {onPage("pause", "Save game"), onPage("pause-save", "Save")};
        toLoad_ = {onPage("pause", "Load game"), onPage("pause-load", "Load")};
        session->setPaused(false);
        draw();
    }
    ~Player() { setSavesDirOverride(""); }

    game::World& world() const { return *session->world; }
    game::Side& own() const { return world().sides[0]; }

    // --- Looking -------------------------------------------------------------------------------------------

    // False when the game has ended.
    bool look() {
        if (ended()) return false;
        // The saves so far are counted first, so that one more line in the log shows that this one
        // is written.
        const std::size_t before = filesIn(" Saved ").size();
        pauseAndPress(toSave_);
        for (; filesIn(" Saved ").size() == before; desk.frames(1))
            if (ended()) return false; // at the last moment
        // One Escape for the save page and one for the pause page; then the real game goes on
        // while the mirror keeps the saved moment.
        for (int page = 0; page < 2; ++page) {
            desk.key("Escape");
            desk.frames(1);
        }
        takeOver(filesIn(" Saved ").back());
        return true;
    }
    void lookOn() {
        if (!look()) throw std::runtime_error("the game has ended early");
    }

    bool victory() const { return shows(won_); }
    bool ended() const { return shows(won_) || shows(lost_); }

    // Goes back to the last look; the answer is the tick at which the game goes on.
    game::u32 load() {
        // Older loads stand in the log too, so the search starts at its present end.
        const std::size_t before = desk.log().size();
        pauseAndPress(toLoad_);
        for (;; desk.frames(1)) {
            const std::string log = desk.log();
            const std::size_t line = log.find(" Loaded ", before), tick = log.find(" at tick ", line);
            // The line counts once its newline is there; a tick number cut short would be read as
            // a smaller one.
            if (line == std::string::npos || log.find('\n', line) == std::string::npos) continue;
            desk.frames(1);
            // The 9 is the length of " at tick ", and stoul stops after the digits: " at tick
            // 1500" gives 1500.
            return static_cast<game::u32>(std::stoul(log.substr(tick + 9)));
        }
    }

    // --- Panels --------------------------------------------------------------------------------------------

    void press(const std::string& kind, const std::string& name, int button = 1) {
        const SDL_FRect rect = find(kind, name);
        desk.click(rect.x + rect.w / 2, rect.y + rect.h / 2, button);
        desk.frames(1);
    }
    void openTab(const std::string& name) {
        // Both games must show the tab, since press() looks for its slots in what the mirror drew.
        const SDL_FRect rect = find("tab", name);
        press("tab", name);
        clickHere(rect.x + rect.w / 2, rect.y + rect.h / 2);
    }

    // --- The battlefield -----------------------------------------------------------------------------------

    SDL_FPoint onScreen(int worldX, int worldY) const {
        // With camera.x 1000 and zoom 2, world x 1040 lies at 80 on the screen.
        return {(static_cast<float>(worldX) - session->camera.x) * session->camera.zoom,
                (static_cast<float>(worldY) - session->camera.y) * session->camera.zoom};
    }
    void click(int worldX, int worldY) {
        const SDL_FPoint at = onScreen(worldX, worldY);
        if (!session->onBattlefield(at.x, at.y)) throw std::runtime_error("not in view");
        desk.click(at.x, at.y);
        desk.frames(1);
    }
    void viewBase() {
        // The key moves the real view and centreOnBase() the mirror's; onScreen() holds for both
        // only while the cameras agree.
        desk.key("h");
        session->centreOnBase();
        draw();
    }
    // Through the minimap.
    void view(SDL_Point place) {
        // Tries the minimap pixel by pixel and takes the first that leads within 32 world pixels,
        // one cell, of the place. That same pixel is clicked in both games, so that their views
        // stay alike.
        const SDL_FRect& map = session->minimapRect;
        for (float y = map.y; y < map.y + map.h; ++y)
            for (float x = map.x; x < map.x + map.w; ++x) {
                float toX = 0, toY = 0;
                if (!session->minimapPoint(x, y, toX, toY) ||
                    std::hypot(toX - static_cast<float>(place.x), toY - static_cast<float>(place.y)) > 32)
                    continue;
                desk.click(x, y);
                desk.frames(1);
                return clickHere(x, y);
            }
        throw std::runtime_error("not on the minimap");
    }

    // --- The base ------------------------------------------------------------------------------------------

    void deployBase() {
        for (const game::Unit& unit : liveUnits(own())) {
            if (world().kindOf(unit) != game::kind::Mcv) continue;
            for (int i = 0; i < 2; ++i) {
                click(game::pixelOf(unit.x), game::pixelOf(unit.y));
                desk.ticks(60); // two clicks, no double click
            }
        }
    }

    // From the order to the place on the ground. While it is made, the new factories are put to use.
    void build(const std::string& name) {
        openTab("Buildings");
        press("slot", name);
        const int type = buildingNamed(name);
        const int needed = game::kProgressDone / world().buildingTemplate(type).buildSpeed;
        const int ordered = desk.tickCount;
        useFactories();
        // A look costs a save, so the time of building is waited out before asking. Ordered at
        // tick 1000 with 300 needed, and useFactories() done at 1080, leaves 220; a negative rest
        // does not wait.
        desk.ticks(ordered + needed - desk.tickCount);
        while (lookOn(), !world().buildingQueue(0).ready) desk.ticks(30);
        // The view must be on the base before roomFor() searches round its middle, and
        // useFactories() may have left another tab open.
        viewBase();
        openTab("Buildings");
        press("slot", name);
        const SDL_FPoint at = roomFor(type);
        desk.click(at.x, at.y);
        desk.ticks(5);
        lookOn();
    }
    int count(const std::string& name) const {
        int found = 0;
        for (const game::Building& building : liveBuildings(own())) found += nameOf(building.type) == name;
        return found;
    }

    // Better units as soon as there are any, and each without end.
    void useFactories() {
        for (const char* upgrade : {"Barracks", "Light Factory"})
            if (canUpgrade(upgrade)) {
                openTab("Special");
                press("slot", upgrade);
                // One upgrade per call: the mirror does not see the queue fill until the next
                // look, so without the break a second could be ordered on stale knowledge.
                break;
            }
        for (const auto& [tab, unit] : {std::pair{"Infantry", "Trooper"}, {"Vehicles", "Quad"}}) {
            // A unit is ordered once and remembered. One that cannot be trained yet is tried again
            // in a later call.
            if (std::ranges::contains(trained_, unit) || !canTrain(unit)) continue;
            openTab(tab);
            press("slot", unit, 3);
            trained_.push_back(unit);
        }
    }

    // --- The army ------------------------------------------------------------------------------------------

    int fighters() const {
        int found = 0;
        for (const game::Unit& unit : liveUnits(own())) found += fights(unit);
        return found;
    }
    // All who stand at the base join the army.
    void gather() {
        // Calls up group 1, adds to it by a box drawn with shift held, and stores the sum as group
        // 1 again. The box covers just the view, hence viewBase() first.
        desk.key("1");
        viewBase();
        desk.hold("shift");
        desk.drag(8, 30, static_cast<float>(session->fieldWidth) - 8, test::Desk::kHeight - 8);
        desk.letGo("shift");
        desk.key("ctrl+1");
    }
    // The whole army goes for the nearest enemy, and fights on its way.
    void attack() {
        double armyX = 0, armyY = 0;
        for (const game::Unit& unit : liveUnits(own())) {
            if (!fights(unit)) continue;
            armyX += game::pixelOf(unit.x);
            armyY += game::pixelOf(unit.y);
        }
        const std::vector<SDL_Point> places = enemies();
        if (places.empty()) return;
        // Nearest to the average place of the fighters: two of them at x 100 and 300 measure from
        // 200.
        const SDL_Point nearest = *std::ranges::min_element(places, {}, [&](SDL_Point place) {
            return std::hypot(place.x - armyX / fighters(), place.y - armyY / fighters());
        });
        desk.key("1");
        view(nearest);
        desk.key("a");
        click(nearest.x, nearest.y);
    }

private:
    struct Pixel {
        int x, y;
        std::array<Uint8, 3> colour;
    };

    std::string nameOf(int building) const {
        return render::buildingDisplayName(world(), &session->data->text, building);
    }
    int buildingNamed(const std::string& name) const {
        for (const game::BuildOption& option : world().buildableBuildings(0))
            if (nameOf(option.type) == name) return option.type;
        throw std::runtime_error("cannot build " + name);
    }
    bool canTrain(const std::string& name) const {
        return std::ranges::any_of(world().buildableUnits(0), [&](const game::BuildOption& option) {
            return render::unitDisplayName(world(), &session->data->text, option.type) == name;
        });
    }
    bool canUpgrade(const std::string& name) const {
        return !world().upgradeQueue(0).active &&
               std::ranges::any_of(world().upgradableBuildings(0), [&](const game::BuildOption& option) {
                   return nameOf(option.type) == name;
               });
    }
    bool fights(const game::Unit& unit) const { return world().templateOf(unit).primaryWeapon != -1; }
    // Worms are everybody's enemies, and not to be beaten.
    std::vector<SDL_Point> enemies() const {
        std::vector<SDL_Point> places;
        for (int side = 1; side < game::kSides; ++side) {
            if (!world().hostile(0, side)) continue;
            const game::Side& enemy = world().sides[static_cast<std::size_t>(side)];
            for (const game::Building& building : liveBuildings(enemy))
                places.push_back({building.cellX * 32 + 16, building.cellY * 32 + 16});
            for (const game::Unit& unit : liveUnits(enemy))
                if (!(unit.flags & game::unit::Airborne) && world().kindOf(unit) != game::kind::Worm)
                    places.push_back({game::pixelOf(unit.x), game::pixelOf(unit.y)});
        }
        return places;
    }

    void draw() {
        session->update();
        ui.beginFrame();
        // gDrawnItems points at drawn_ just for this drawing, so the list cleared here holds the
        // items of the last frame, for find() to search.
        render::gDrawnItems = &drawn_;
        drawn_.clear();
        session->render(ui);
        render::gDrawnItems = nullptr;
        ui.endFrame();
    }
    SDL_FRect find(const std::string& kind, const std::string& name) const {
        std::string others;
        for (const render::DrawnItem& item : drawn_) {
            if (item.kind == kind && item.text == name) return item.rect;
            others += "\n" + (item.kind + (" " + item.text));
        }
        throw std::runtime_error("there is no " + kind + " " + name + " among" + others);
    }
    void clickHere(float x, float y) {
        for (const bool down : {true, false}) session->handleEvent(mouseButtonEvent(down, x, y));
        draw();
    }

    void pauseAndPress(const std::array<SDL_FRect, 2>& buttons) {
        desk.key("Escape");
        // The second button lies on the page that the first one opens, so a frame must pass before
        // it is clicked.
        for (const SDL_FRect& button : buttons) {
            desk.frames(1);
            std::this_thread::sleep_for(std::chrono::milliseconds(500)); // a hurried press loses no game
            desk.click(button.x + button.w / 2, button.y + button.h / 2);
        }
        desk.frames(1);
    }
    // Of the log's lines with this word.
    std::vector<std::string> filesIn(const std::string& word) const {
        std::vector<std::string> result;
        const std::string log = desk.log();
        for (std::size_t at = 0; (at = log.find(word, at)) != std::string::npos; ++at) {
            // The path starts after the last " to " that is followed by a slash: " Saved A to
            // /tmp/b" gives "/tmp/b". A line still without its newline is left out until it is
            // whole.
            const std::size_t end = log.find('\n', at), path = log.rfind(" to /", end);
            if (end != std::string::npos) result.push_back(log.substr(path + 4, end - path - 4));
        }
        return result;
    }
    void takeOver(const std::string& path) {
        const std::string text = test::readText(path);
        // bytes is a view without memory of its own, so file has to live until applySave() is
        // done.
        const std::vector<std::uint8_t> file(text.begin(), text.end());
        std::span<const std::uint8_t> bytes;
        const game::SaveMeta meta = game::readSaveFile(file, bytes);
        session->applySave(meta, bytes);
        draw();
    }

    // Near the middle of the view, with a way round it if there is so much room.
    SDL_FPoint roomFor(int type) const {
        const auto& traits = world().buildingTemplate(type);
        // The middle in cells of 32 pixels: camera.x 960 and a field 640 wide give 30 + 10 = 40.
        const int middleX = static_cast<int>(session->camera.x) / 32 + session->fieldWidth / 64,
                  middleY = static_cast<int>(session->camera.y) / 32 + session->fieldHeight / 64;
        const auto free = [&](int x, int y) { return world().footprintFree(type, x, y); };
        // The first pass wants room all round, the second takes any allowed place. Squares grow
        // from radius 1 to 10 around the middle, so near places come first.
        for (const bool wayRound : {true, false})
            for (int r = 1; r < 11; ++r)
                for (int y = middleY - r; y <= middleY + r; ++y)
                    for (int x = middleX - r; x <= middleX + r; ++x) {
                        if (!world().canPlaceBuilding(0, type, x, y, nullptr)) continue;
                        // The footprint is tried one cell off in the four diagonal directions. For
                        // 2 x 2 cells at 10, 10 these cover 9 to 12 both ways, the building and a
                        // ring round it.
                        if (wayRound && !(free(x - 1, y - 1) && free(x + 1, y - 1) && free(x - 1, y + 1) &&
                                          free(x + 1, y + 1)))
                            continue;
                        // The building lies around the pointer.
                        const int pointerX = x + (std::max(traits.pixelWidth >> 5, 1) - 1) / 2,
                                  pointerY = y + (std::max(traits.pixelHeight >> 5, 1) - 1) / 2;
                        // For a building 96 pixels wide the pointer belongs in cell x + 1, as (3 -
                        // 1) / 2 is 1; for 64 pixels in x itself, as (2 - 1) / 2 is 0.
                        const SDL_FPoint at = onScreen(pointerX * 32 + 16, pointerY * 32 + 16);
                        if (session->onBattlefield(at.x, at.y)) return at;
                    }
        throw std::runtime_error("no room");
    }

    // The end is told by a picture. Both are drawn here once, to know them.
    static std::array<Uint8, 3> colourAt(SDL_Surface* picture, int x, int y) {
        std::array<Uint8, 3> c{};
        SDL_ReadSurfacePixel(picture, x, y, &c[0], &c[1], &c[2], nullptr);
        return c;
    }
    void learnTheEnds() {
        const auto picture = [&](bool won, bool lost) {
            // The end is acted for one drawing; the flags go back before the picture is returned,
            // so the mirror's game stays open.
            world().won = won;
            world().lost = lost;
            draw();
            world().won = world().lost = 0;
            return test::Picture(screen.read());
        };
        draw();
        const test::Picture none = picture(false, false), won = picture(true, false),
                            lost = picture(false, true);
        for (int y = 0; y < test::Desk::kHeight; ++y)
            for (int x = 0; x < session->fieldWidth; ++x) {
                const auto plain = colourAt(none.get(), x, y), good = colourAt(won.get(), x, y),
                           bad = colourAt(lost.get(), x, y);
                // Pixels alike in both pictures cannot tell victory from defeat. Of the rest,
                // those that differ from the plain field are kept: plain black, won green and lost
                // black adds to won_ alone.
                if (good == bad) continue;
                if (good != plain) won_.push_back({x, y, good});
                if (bad != plain) lost_.push_back({x, y, bad});
            }
    }
    bool shows(const std::vector<Pixel>& pixels) const {
        const test::Picture real = desk.picture();
        const auto same = std::ranges::count_if(pixels, [&](const Pixel& pixel) {
            const auto seen = colourAt(real.get(), pixel.x, pixel.y);
            int difference = 0;
            for (std::size_t i = 0; i < 3; ++i) difference += std::abs(seen[i] - pixel.colour[i]);
            // Off by 13 in each of the three channels is 39 and still the same; 14 makes 42 and is
            // not.
            return difference < 40;
        });
        // More than four fifths must fit, so of 1000 pixels at least 801. An empty list gives
        // false, as 0 is not above 0.
        return same > std::ssize(pixels) * 8 / 10;
    }

    test::Desk& desk;
    test::TestScreen screen{test::Desk::kWidth, test::Desk::kHeight};
    Ui ui{screen.renderer};
    Settings settings;
    std::unique_ptr<Session> session;
    std::vector<render::DrawnItem> drawn_;
    std::vector<Pixel> won_, lost_;
    std::array<SDL_FRect, 2> toSave_{}, toLoad_{};
    std::vector<std::string> trained_; // without end
};

} // namespace

TEST(SlowSkirmish, IsWonByMouseAndKeyboard) {
    if (!test::Desk::available()) GTEST_SKIP() << "needs Xvfb and libXtst";
    // Without what covers the whole picture: a busy processor that draws it manages few frames.
    test::Desk desk("skirmishCredits=100000\nskirmishDifficulty=0\n",
                    {"--map", kMap, "--skirmish", "--graphics", "enhanced", "--controls", "modern",
                     "--attack-move", "on", "--game-speed", "100", "--shroud-look", "black", "--dust-haze",
                     "off", "--sand-drift", "off"});
    Player player(desk);
    // Until this first look the mirror holds a game of its own, not the real one.
    player.lookOn();
    player.deployBase();
    player.lookOn();
    desk.show("1-deployed");
    for (const char* building : {"Wind Trap", "Refinery", "Barracks", "Light Factory"})
        player.build(building);
    desk.show("2-base");

    // The building placed last is there again, and nothing that came later.
    const game::u32 saved = player.world().ticks;
    desk.ticks(100);
    // 100 ticks past the save, the load must lead back to the tick that the last look saw.
    EXPECT_EQ(player.load(), saved);
    player.lookOn();
    EXPECT_EQ(player.count("Light Factory"), 1);

    for (; player.fighters() < 18; player.lookOn()) {
        player.useFactories();
        desk.ticks(100);
    }
    // Ends when look() finds victory or defeat on the screen. 100 rounds of 150 ticks are the
    // limit; newcomers join in rounds 0, 3, 6 and so on.
    for (int round = 0; player.look(); ++round) {
        ASSERT_LT(round, 100) << "the enemy holds out";
        if (round % 3 == 0) player.gather();
        player.attack();
        desk.show("3-attack-" + std::to_string(round));
        desk.ticks(150);
    }
    desk.show("4-end");
    // look() is false after a defeat as well, so this tells the two apart.
    ASSERT_TRUE(player.victory());

    // What the prompt asks for, once the last fight's clicks no longer count.
    std::this_thread::sleep_for(std::chrono::seconds(2));
    desk.frames(1);
    desk.show("5-prompt");
    desk.key("Return");
    desk.frames(2);
    EXPECT_FALSE(player.ended());
}
