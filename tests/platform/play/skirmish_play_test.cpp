// A skirmish by mouse and keyboard alone, from the base vehicle on. To know what lies where, the player saves
// the game: a second, silent game takes each save over and draws the same picture, with the names and places
// of all buttons.
#include "desk.h"

#include "platform/session/session.h"
#include "render/drawn_items.h"
#include "support/test_screen.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <chrono>
#include <cmath>
#include <functional>
#include <memory>
#include <thread>
#include <vector>

using namespace vyr;
using namespace vyr::platform;

namespace {

constexpr const char* kMap = "HILL.MAP"; // the bases lie close together

class Player {
public:
    explicit Player(test::Desk& at) : desk(at) {
        setSavesDirOverride(desk.userDir + "/saves");
        settings.graphics = Settings::kEnhancedLook;
        settings.controls = 1;
        settings.attackMove = true;
        GameStart start;
        start.map = kMap;
        start.skirmish = true;
        SessionConfig config;
        config.interactive = true;
        session = std::make_unique<Session>(
            screen.renderer, std::make_unique<GameData>(loadGameData(CORVANE_SAMPLE_DIR "/data", start)),
            settings, nullptr, nullptr, config);
        session->fixedFrameSeconds = 1e-9; // no time passes here
        settings.dustHaze = settings.sandDrift = false;
        settings.shroudLook = 0;
        learnTheEnds();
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
        const std::size_t before = filesIn(" Saved ").size();
        pauseAndPress(toSave_);
        for (; filesIn(" Saved ").size() == before; desk.frames(1))
            if (ended()) return false; // at the last moment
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

    // Goes back to the last look.
    void load() {
        const std::size_t before = desk.log().size();
        pauseAndPress(toLoad_);
        while (desk.log().find(" Loaded ", before) == std::string::npos) desk.frames(1);
        desk.frames(1);
    }

    // --- Panels --------------------------------------------------------------------------------------------

    void press(const std::string& kind, const std::string& name) {
        const SDL_FRect rect = find(kind, name);
        desk.click(rect.x + rect.w / 2, rect.y + rect.h / 2);
        desk.frames(1);
    }
    void openTab(const std::string& name) {
        const SDL_FRect rect = find("tab", name);
        press("tab", name);
        clickHere(rect.x + rect.w / 2, rect.y + rect.h / 2);
    }

    // --- The battlefield -----------------------------------------------------------------------------------

    SDL_FPoint onScreen(int worldX, int worldY) const {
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
        desk.key("h");
        session->centreOnBase();
        draw();
    }
    // Through the minimap.
    void view(int worldX, int worldY) {
        const SDL_FRect& map = session->minimapRect;
        for (float y = map.y; y < map.y + map.h; ++y)
            for (float x = map.x; x < map.x + map.w; ++x) {
                float toX = 0, toY = 0;
                if (!session->minimapPoint(x, y, toX, toY) ||
                    std::hypot(toX - static_cast<float>(worldX), toY - static_cast<float>(worldY)) > 32)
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

    // From the order to the place on the ground.
    void build(const std::string& name) {
        lookOn();
        openTab("Buildings");
        press("slot", name);
        int waited = 40;
        for (desk.ticks(waited); lookOn(), !world().buildingQueue(0).ready;) {
            const float done = std::max(world().buildingQueue(0).fraction, 0.05f);
            const int rest = static_cast<int>(static_cast<float>(waited) * (1 - done) / done) + 5;
            desk.ticks(rest);
            waited += rest;
        }
        viewBase();
        press("slot", name);
        const SDL_FPoint at = roomFor(world().buildingQueue(0).type);
        desk.click(at.x, at.y);
        desk.ticks(5);
    }
    int count(const std::string& name) const {
        int found = 0;
        for (const game::Building& building : liveBuildings(own()))
            found += render::buildingDisplayName(world(), &session->data->text, building.type) == name;
        return found;
    }

    // Tens of them, one after the other.
    void train(const std::string& tab, const std::string& name) {
        openTab(tab);
        desk.hold("shift");
        for (int i = 0; i < 4; ++i) press("slot", name);
        desk.letGo("shift");
    }

    // --- The army ------------------------------------------------------------------------------------------

    // All who stand at the base join the first group.
    void gather() {
        desk.key("1");
        viewBase();
        desk.hold("shift");
        desk.drag(8, 30, static_cast<float>(session->fieldWidth) - 8, test::Desk::kHeight - 8);
        desk.letGo("shift");
        desk.key("ctrl+1");
    }
    // The whole army takes the first place; those on the right of the view then take the next one in it.
    void attack(const std::vector<SDL_Point>& places) {
        desk.key("1");
        view(places[0].x, places[0].y);
        const auto fight = [&](SDL_Point place) {
            desk.key("a");
            click(place.x, place.y);
        };
        fight(places[0]);
        const auto other = std::ranges::find_if(places, [&](SDL_Point place) {
            const SDL_FPoint at = onScreen(place.x, place.y);
            return std::hypot(place.x - places[0].x, place.y - places[0].y) > 80 &&
                   session->onBattlefield(at.x, at.y);
        });
        if (other == places.end()) return;
        const auto middle = static_cast<float>(session->fieldWidth) / 2;
        desk.drag(middle, 30, 2 * middle - 8, test::Desk::kHeight - 8);
        fight(*other);
    }

    // Those nearest to the army first. Worms are everybody's enemies, and not to be beaten.
    std::vector<SDL_Point> enemies() const {
        double armyX = 0, armyY = 0, fighters = 0;
        for (const game::Unit& unit : liveUnits(own())) {
            if (world().templateOf(unit).primaryWeapon == -1) continue;
            armyX += game::pixelOf(unit.x);
            armyY += game::pixelOf(unit.y);
            ++fighters;
        }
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
        std::ranges::sort(places, {}, [&](SDL_Point place) {
            return std::hypot(place.x - armyX / fighters, place.y - armyY / fighters);
        });
        return places;
    }

private:
    struct Pixel {
        int x, y;
        std::array<Uint8, 3> colour;
    };

    void draw() {
        session->update();
        ui.beginFrame();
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
        for (const bool down : {true, false}) {
            SDL_Event event{};
            event.type = down ? SDL_EVENT_MOUSE_BUTTON_DOWN : SDL_EVENT_MOUSE_BUTTON_UP;
            event.button.button = SDL_BUTTON_LEFT;
            event.button.down = down;
            event.button.clicks = 1;
            event.button.x = x;
            event.button.y = y;
            session->handleEvent(event);
        }
        draw();
    }

    void pauseAndPress(const std::array<SDL_FRect, 2>& buttons) {
        desk.key("Escape");
        for (const SDL_FRect& button : buttons) {
            desk.frames(1);
            desk.click(button.x + button.w / 2, button.y + button.h / 2);
        }
        desk.frames(1);
    }
    // Of the log's lines with this word.
    std::vector<std::string> filesIn(const std::string& word) const {
        std::vector<std::string> result;
        const std::string log = desk.log();
        for (std::size_t at = 0; (at = log.find(word, at)) != std::string::npos; ++at) {
            const std::size_t end = log.find('\n', at), path = log.rfind(" to /", end);
            if (end != std::string::npos) result.push_back(log.substr(path + 4, end - path - 4));
        }
        return result;
    }
    void takeOver(const std::string& path) {
        const std::string text = test::readText(path);
        const std::vector<std::uint8_t> file(text.begin(), text.end());
        std::span<const std::uint8_t> bytes;
        const game::SaveMeta meta = game::readSaveFile(file, bytes);
        session->applySave(meta, bytes);
        draw();
    }

    // Near the middle of the view, with a way round it if there is so much room.
    SDL_FPoint roomFor(int type) const {
        const auto& rules = world().buildingTemplate(type);
        const int middleX = static_cast<int>(session->camera.x) / 32 + session->fieldWidth / 64,
                  middleY = static_cast<int>(session->camera.y) / 32 + session->fieldHeight / 64;
        const auto free = [&](int x, int y) { return world().footprintFree(type, x, y); };
        for (const bool wayRound : {true, false})
            for (int r = 1; r < 11; ++r)
                for (int y = middleY - r; y <= middleY + r; ++y)
                    for (int x = middleX - r; x <= middleX + r; ++x) {
                        if (!world().canPlaceBuilding(0, type, x, y, nullptr)) continue;
                        if (wayRound && !(free(x - 1, y - 1) && free(x + 1, y - 1) && free(x - 1, y + 1) &&
                                          free(x + 1, y + 1)))
                            continue;
                        // The building lies around the pointer.
                        const int pointerX = x + (std::max(rules.pixelWidth >> 5, 1) - 1) / 2,
                                  pointerY = y + (std::max(rules.offsetY >> 5, 1) - 1) / 2;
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
            return difference < 40;
        });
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
};

// Units that the enemy has lost so far.
int enemyLosses(const Player& player) {
    const game::Side& enemy = player.world().sides[1];
    int lost = enemy.unitCount;
    for ([[maybe_unused]] const game::Unit& unit : liveUnits(enemy)) --lost;
    return lost;
}

class SlowSkirmish : public testing::Test {
protected:
    void SetUp() override {
        if (!test::Desk::available()) GTEST_SKIP() << "needs Xvfb and xdotool";
        // Without what covers the whole picture: a busy processor that draws it manages few frames.
        desk = std::make_unique<test::Desk>(
            "skirmishCredits=15000\nskirmishDifficulty=0\n",
            std::vector<std::string>{"--map", kMap, "--skirmish", "--graphics", "enhanced", "--controls",
                                     "modern", "--attack-move", "on", "--game-speed", "100", "--shroud-look",
                                     "black", "--dust-haze", "off", "--sand-drift", "off"});
        player = std::make_unique<Player>(*desk);
    }

    void buildUp() {
        player->lookOn();
        player->deployBase();
        desk->show("1-deployed");
        for (const char* building : {"Wind Trap", "Refinery", "Barracks"}) player->build(building);
        player->lookOn();
        player->train("Infantry", "Light Inf");
        player->build("Light Factory");
        player->lookOn();
        ASSERT_EQ(player->count("Light Factory"), 1);
        player->train("Vehicles", "Trike");
        player->build("Wind Trap");
        player->build("Barracks"); // two train faster
        desk->show("2-base");
    }
    void saveAndLoad() {
        player->lookOn();
        const game::u32 saved = player->world().ticks;
        desk->ticks(300);
        player->load();
        player->lookOn();
        EXPECT_GE(player->world().ticks, saved);
        EXPECT_LT(player->world().ticks, saved + 300);
        EXPECT_EQ(player->count("Barracks"), 2);
    }
    // Until `enough` or the end of the game.
    void fight(const std::function<bool()>& enough) {
        for (; player->own().unitCount < 38; player->lookOn()) desk->ticks(200);
        for (int round = 0; player->look() && !enough(); ++round) {
            if (round % 3 == 0) player->gather();
            if (const auto enemies = player->enemies(); !enemies.empty()) player->attack(enemies);
            desk->show("3-attack-" + std::to_string(round));
            desk->ticks(200);
        }
        desk->show("4-end");
    }

    std::unique_ptr<test::Desk> desk;
    std::unique_ptr<Player> player;
};

TEST_F(SlowSkirmish, IsPlayedByMouseAndKeyboard) {
    buildUp();
    saveAndLoad();
    const int before = enemyLosses(*player);
    fight([&] { return enemyLosses(*player) > before + 5; });
    EXPECT_GT(enemyLosses(*player), before + 5);
}

// To the victory: three to five minutes, and the computer player wins now and then. To be run by hand:
// --gtest_also_run_disabled_tests --gtest_filter='*IsWonBy*'
TEST_F(SlowSkirmish, DISABLED_IsWonByMouseAndKeyboard) {
    buildUp();
    fight([] { return false; });
    EXPECT_TRUE(player->victory());

    // What the prompt asks for, once the last fight's clicks no longer count.
    std::this_thread::sleep_for(std::chrono::seconds(2));
    desk->frames(1);
    desk->show("5-prompt");
    desk->key("Return");
    desk->frames(2);
    EXPECT_FALSE(player->ended());
}

} // namespace
