// The panels of a running game, used with the mouse as a player does.
#include "platform/session/running_game.h"

#include <SDL3/SDL_keyboard.h>

#include <algorithm>
#include <format>
#include <random>
#include <string>
#include <string_view>

using namespace vyr;

namespace {

using Drawn = std::vector<render::DrawnItem>;

// Drives a running game through what its panels draw: a test finds an item by kind, text or
// position, clicks its middle, lets ticks pass and then checks the world, the session's input or
// the next picture. The player is side 0. A test starts the game first, either directly or through
// startWithBase, because the helpers need a session. Orders are carried out by ticks, so clicks
// are followed by some before the world is checked. A click helper that finds no item records a
// failure and lets the test run on.
class PanelsPlay : public test::RunningGame {
protected:
    // The base vehicle has become a construction yard; on request a building of every kind stands elsewhere.
    void startWithBase(bool everything) {
        start(skirmish());
        game::World& w = world();
        for (const game::Unit& unit : liveUnits(w.sides[0]))
            if (w.kindOf(unit) == game::kind::Mcv) w.orderDeploy(0, static_cast<int>(unit.slot));
        // Deploying is an order too and takes time, so these ticks come before the other buildings
        // are added.
        ticks(200);
        for (int group = 0, place = 0; everything && group < w.templates().buildingCount(); ++group) {
            const int type = w.buildingFor(group, w.sides[0].house);
            if (type < 0 || w.buildingTemplate(type).maxHealth == 0) continue;
            // The buildings stand in rows of seven, four cells apart. Place 9, for example, is
            // column 2 of row 1 and lands on cell 12, 8. Skipped groups do not advance place, so
            // they leave no gaps.
            w.addBuilding(0, type, 4 + place % 7 * 4, 4 + place / 7 * 4, true, true, true);
            ++place;
        }
        ticks(5);
    }
    game::World& world() const { return *session->world; }

    // A button or tab by its name.
    void clickOn(std::string_view kind, std::string_view text) {
        for (const render::DrawnItem& item : look())
            if (kind == item.kind && item.text == text) return clickMiddle(item);
        ADD_FAILURE() << "no " << kind << " " << text;
    }
    void clickSlot(int number, Uint8 button = SDL_BUTTON_LEFT) {
        // The count goes down only for items that are slots, because the kind is tested first.
        // Number 0 is therefore the first slot drawn, whatever else is drawn before it.
        for (const render::DrawnItem& item : look())
            if (std::string_view(item.kind) == "slot" && number-- == 0) return clickMiddle(item, button);
        ADD_FAILURE() << "too few slots";
    }
    void clickMiddle(const render::DrawnItem& item, Uint8 button = SDL_BUTTON_LEFT) {
        click({item.rect.x + item.rect.w / 2, item.rect.y + item.rect.h / 2}, button);
    }
    bool shows(std::string_view text) {
        return std::ranges::any_of(look(), [&](const auto& item) {
            return std::string_view(item.kind) == "text" && item.text == text;
        });
    }
};

// Not even for the first picture after a load or a jump in time.
TEST_F(PanelsPlay, TheMinimapStaysDarkWithoutRadar) {
    start(skirmish());
    const auto& units = world().sides[0].units;
    const auto vehicle = std::ranges::find_if(
        units, [&](const game::Unit& unit) { return unit.inUse && world().kindOf(unit) == game::kind::Mcv; });
    ASSERT_NE(vehicle, units.end());
    const SDL_FRect& map = session->minimapRect;
    const auto at = [](float from, float size, int cell, int cells) {
        // Half a cell is added to hit the middle of the cell rather than its edge. On a map 128
        // pixels wide with 64 cells, cell 10 gives an offset of 21.
        return static_cast<int>(from + size * (static_cast<float>(cell) + 0.5f) / static_cast<float>(cells));
    };
    const int x = at(map.x, map.w, game::cellOf(vehicle->x), world().width),
              y = at(map.y, map.h, game::cellOf(vehicle->y), world().height);
    for (int i = 0; i < 4; ++i) {
        // A single tick before each picture checks the very first ones after the start, where a
        // map drawn too early would show up.
        session->runTicks(1);
        frames(1);
        EXPECT_EQ(screen.pixel(x, y), 0xff000000) << i;
    }
}

TEST_F(PanelsPlay, ABuildingIsOrderedBuiltAndPlaced) {
    startWithBase(false);
    const std::vector<game::BuildOption> options = world().buildableBuildings(0);
    const auto wanted = std::ranges::find_if(options, [&](const game::BuildOption& option) {
        return world().buildingTemplate(option.type).buildingClass != game::buildingclass::Concrete;
    });
    ASSERT_NE(wanted, options.end());
    // The index in the options serves as the slot number, so this relies on the panel listing
    // buildings in the order of buildableBuildings.
    const int slot = static_cast<int>(wanted - options.begin()), type = wanted->type;
    const int credits = world().credits(0), count = world().sides[0].buildingCount;
    clickSlot(slot);
    ticks(20);
    EXPECT_EQ(world().buildingQueue(0).type, type);
    EXPECT_FALSE(shows("READY"));
    // Waits for at most 2000 ticks. If the building is still not ready by then, the check for
    // READY fails instead of the test hanging.
    for (int i = 0; i < 100 && !world().buildingQueue(0).ready; ++i) ticks(20);
    EXPECT_TRUE(shows("READY"));
    EXPECT_TRUE(shows("1")) << "on the tab";
    // The same slot has two uses: the first click ordered the building, and this one, now that it
    // is ready, picks it up for placing.
    clickSlot(slot);
    EXPECT_EQ(session->input.placing, type);

    // The pointer holds a building by its middle cell, while canPlaceBuilding takes the corner. A
    // building 96 pixels wide covers three cells, so the pointer goes one cell to the right of x;
    // with two cells the offset is 0.
    const auto& traits = world().buildingTemplate(type);
    const int right = (std::max(traits.pixelWidth / 32, 1) - 1) / 2,
              down = (std::max(traits.pixelHeight / 32, 1) - 1) / 2;
    // Tries one cell after another until a click is accepted and placing drops below zero. Cells
    // outside the visible battlefield are passed over, since the mouse cannot reach them.
    for (int cell = 0; cell < world().width * world().height && session->input.placing >= 0; ++cell) {
        const int x = cell % world().width, y = cell / world().width;
        const SDL_FPoint at = onScreen((x + right) * 32 + 16, (y + down) * 32 + 16);
        if (session->onBattlefield(at.x, at.y) && world().canPlaceBuilding(0, type, x, y, nullptr))
            click(at, SDL_BUTTON_LEFT);
    }
    ticks(100);
    EXPECT_EQ(world().sides[0].buildingCount, count + 1);
    // The price must have been taken exactly once, over building and placing together.
    EXPECT_EQ(world().credits(0), credits - wanted->price);
}

TEST_F(PanelsPlay, EverySizeLeavesRoomToBuild) {
    // With every kind of building standing, the offer should not be what limits the number of
    // slots, so a low count points to the scale.
    startWithBase(true);
    for (const std::string& size : platform::Settings::uiScaleChoices()) {
        settings.uiScale = size;
        frames(1);
        EXPECT_GE(std::ranges::count_if(
                      look(), [](const auto& item) { return std::string_view(item.kind) == "slot"; }),
                  4)
            << size;
    }
}

TEST_F(PanelsPlay, NothingWaitsForItsPlaceOnceTheYardIsGone) {
    startWithBase(false);
    const int type = world().buildableBuildings(0)[0].type;
    // Puts a finished building straight into the queue to save the construction time. It is the
    // first option, so slot 0 is the one that picks it up.
    world().sides[0].buildingSlot = {.type = type, .progress = game::kProgressDone};
    clickSlot(0);
    ticks(3);
    ASSERT_EQ(session->input.placing, type);
    for (game::Building& building : liveBuildings(world().sides[0])) world().destroyBuilding(building, false);
    ticks(60);
    EXPECT_EQ(session->input.placing, -1);
}

// What the tooltip promises: one more, ten more, without end.
TEST_F(PanelsPlay, UnitsAreQueuedByTheirIcon) {
    startWithBase(true);
    clickOn("tab", "Infantry");
    const int type = world().buildableUnits(0)[0].type;
    const SDL_Keymod before = SDL_GetModState();
    // Each step builds on the one before: 1, then ten more with Shift make 11, and a right click
    // with Ctrl takes one off. A plain right click turns the queue endless, which reports a count
    // of 1, and the next one empties it.
    const struct {
        Uint8 button;
        SDL_Keymod held;
        int count;
        bool endless;
    } steps[] = {
        {SDL_BUTTON_LEFT, SDL_KMOD_NONE, 1, false},    {SDL_BUTTON_LEFT, SDL_KMOD_LSHIFT, 11, false},
        {SDL_BUTTON_RIGHT, SDL_KMOD_LCTRL, 10, false}, {SDL_BUTTON_RIGHT, SDL_KMOD_NONE, 1, true},
        {SDL_BUTTON_RIGHT, SDL_KMOD_NONE, 0, false},
    };
    for (const auto& step : steps) {
        SDL_SetModState(step.held);
        clickSlot(0, step.button);
        ticks(2);
        const game::AutoQueueState queue = world().autoQueueFor(0, type);
        EXPECT_EQ(queue.count, step.count);
        EXPECT_EQ(queue.endless, step.endless);
    }
    // The modifier state belongs to SDL and not to this game, so a key left held here would carry
    // over into later tests.
    SDL_SetModState(before);
}

// In a pause all orders wait for the next tick. What the lists show until then is what comes of them.
TEST_F(PanelsPlay, TheListsShowAtOnceWhatIsOrderedInAPause) {
    startWithBase(true);
    game::World& w = world();
    const std::vector<game::BuildOption> buildings = w.buildableBuildings(0), units = w.buildableUnits(0);
    // Writes the queues out as text so that two moments can be compared at once. Progress is left
    // out because the tick itself may move it, and an endless queue is written without its count.
    const auto shown = [&] {
        std::string all;
        const auto add = [&](const game::QueueState& queue) {
            all += std::format("{}{}{} ", queue.type, queue.onHold ? "held" : "", queue.ready ? "ready" : "");
        };
        add(w.buildingQueue(0));
        add(w.upgradeQueue(0));
        for (const game::BuildOption& option : units) {
            const game::AutoQueueState queue = w.autoQueueFor(0, option.type);
            const bool held = w.unitQueueFor(0, option.type).onHold;
            all += queue.endless ? "endless " : std::format("{}{} ", queue.count, held ? "held" : "");
        }
        return all;
    };
    // The fixed seed gives the same orders on each run, so a failing round can be repeated.
    std::mt19937 random(1);
    const auto any = [&](const std::vector<game::BuildOption>& options) {
        // Choosing among the first four at most makes orders meet in the same queues more often,
        // where holding, cancelling and adding affect each other.
        return options[random() % std::min<std::size_t>(options.size(), 4)];
    };
    for (int round = 0; round < 1000; ++round) {
        // Fresh credits keep a lack of money from stopping the queues in later rounds. Every
        // twentieth round also completes the building slot, so that the ready state gets its share
        // of orders.
        w.sides[0].credits = 50000;
        if (round % 20 == 0) w.sides[0].buildingSlot.progress = game::kProgressDone;
        std::string orders;
        for (std::size_t left = 1 + random() % 5; left > 0; --left) {
            // Asked again for each order, because an earlier one in the same round may have
            // changed what can be upgraded.
            const std::vector<game::BuildOption> upgrades = w.upgradableBuildings(0);
            const int unit = any(units).type, kind = static_cast<int>(random() % 9);
            orders += std::format("{}:{} ", kind, unit);
            switch (kind) {
            case 0: w.orderBuildBuilding(0, any(buildings).type); break;
            case 1: w.orderCancelBuilding(0, w.buildingQueue(0).type); break;
            case 2: w.orderUpgrade(0, any(upgrades).group); break;
            case 3: w.orderCancelUpgrade(0, w.upgradeQueue(0).type); break;
            case 4: w.orderBuildUnit(0, unit); break;
            case 5: w.orderCancelUnit(0, unit); break;
            case 6: w.orderAutoAdd(0, unit, 1 + static_cast<int>(random() % 3)); break;
            case 7: w.orderAutoInfinite(0, unit); break;
            default: w.orderAutoRemove(0, unit); break;
            }
        }
        const std::string before = shown();
        w.tick();
        ASSERT_EQ(before, shown()) << "round " << round << ": " << orders;
    }
}

TEST_F(PanelsPlay, LeavingTheStarportDropsTheOrder) {
    startWithBase(true);
    game::Side& side = world().sides[0];
    const int type = side.starportOffer[0];
    side.starportStock[type] = 3;
    const int credits = world().credits(0);
    clickOn("button", "Starport");
    for (int i = 0; i < 2; ++i) clickSlot(0);
    ticks(2);
    EXPECT_EQ(world().starportPickedTotal(0), 2);
    EXPECT_LT(world().credits(0), credits);

    std::string error; // also when the game has been loaded since
    ASSERT_TRUE(session->saveToSlot(0, error, "", true)) << error;
    const std::vector<std::uint8_t> file = platform::readSaveSlot(0, error);
    // The span owns no bytes, so file stays in scope until applySave has read them.
    std::span<const std::uint8_t> saved;
    const game::SaveMeta meta = game::readSaveFile(file, saved);
    start(skirmish());
    session->applySave(meta, saved);
    // The starport is opened again first, so that the click on the tab really leaves it in the
    // newly started game.
    clickOn("button", "Starport");
    clickOn("tab", "Buildings");
    ticks(30);
    // The credits were noted before the first pick, so equality means that both units were
    // refunded in full.
    EXPECT_EQ(world().credits(0), credits);
    EXPECT_EQ(world().sides[0].starportStock[type], 3);
}

TEST_F(PanelsPlay, SellingTheLastFactoryLeavesItsTab) {
    startWithBase(true);
    const auto firstSlot = [&] {
        const Drawn drawn = look();
        const auto slot = std::ranges::find(drawn, std::string_view("slot"), &render::DrawnItem::kind);
        return slot == drawn.end() ? std::string() : slot->text;
    };
    const std::string building = firstSlot();
    clickOn("tab", "Vehicles");
    // Makes sure that the two lists begin differently; otherwise the last check would pass without
    // any change of tab.
    EXPECT_NE(firstSlot(), building);
    for (const game::BuildOption& unit : world().buildableUnits(0)) {
        const int factory = world().unitTemplate(unit.type).builtAt;
        // Selling waits for a tick, so the list of buildings stays as it is during the loop. Units
        // built at the same factory order its sale more than once.
        for (const game::Building& owned : liveBuildings(world().sides[0]))
            if (world().templateOf(owned).group == factory)
                world().orderSellBuilding(0, static_cast<int>(owned.slot));
    }
    ticks(400);
    // With no factory left, the panel has to show the buildings again and not an empty list, for
    // which firstSlot would return an empty string.
    EXPECT_EQ(firstSlot(), building);
}

} // namespace
