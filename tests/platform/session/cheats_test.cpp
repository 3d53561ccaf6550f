// The cheat panel, used with the mouse as a player does.
#include "platform/session/running_game.h"

#include <SDL3/SDL_keyboard.h>

#include <algorithm>
#include <string_view>

using namespace vyr;
using platform::GameStart;

namespace {

// Plays the panel through the session: startMission opens a mission, pressKey the panel, and shows
// reads what is on the screen.
class Cheats : public test::RunningGame {
protected:
    using RunningGame::RunningGame;
    void startMission() {
        GameStart wanted;
        wanted.map = "V1V1.MAP";
        start(wanted);
    }
    game::World& world() const { return *session->world; }

    bool shows(std::string_view text) {
        return std::ranges::any_of(look(), [&](const auto& item) { return item.text.contains(text); });
    }
    // Sends the key straight to the session. It goes by scancode, the key's place on the keyboard,
    // so the layout does not matter.
    void pressKey() {
        SDL_Event event{};
        event.type = SDL_EVENT_KEY_DOWN;
        event.key.scancode = SDL_SCANCODE_C;
        event.key.mod = SDL_KMOD_LCTRL | SDL_KMOD_LSHIFT;
        session->handleEvent(event);
    }
};

TEST_F(Cheats, MoneyComesWhenTheGameGoesOn) {
    startMission();
    const int before = world().credits(0);
    pressKey();
    EXPECT_TRUE(session->paused);
    clickPage("+1000");
    clickPage("+1000");
    // While the game is paused the two clicks only add up to a wish. The panel shows the wished
    // sum, 2000 more, beside the old one, and the world gets it when it runs again.
    EXPECT_EQ(world().credits(0), before);
    EXPECT_TRUE(shows("Credits: " + std::to_string(before + 2000) + "   (now " + std::to_string(before)));
    clickPage("Close");
    EXPECT_FALSE(session->paused);
    ticks(300);
    // Not an exact sum, as the mission may earn something in 300 ticks.
    EXPECT_GE(world().credits(0), before + 2000);
    // The money now differs from what the panel last asked for, and it must not take that for a
    // wish still waiting.
    world().orderCheatSetCredits(0, 77); // spent since
    ticks(2);
    pressKey();
    EXPECT_FALSE(shows("applied when the game runs"));
    EXPECT_TRUE(shows("cheats used in this game"));
}

TEST_F(Cheats, SpawnedUnitsStandWhereThePlayerClicks) {
    startMission();
    session->showPausePage("pause-cheats-spawn");
    const auto page = look();
    const auto first =
        std::ranges::find(page, std::string_view("hotspot"), [](const auto& item) { return item.kind; });
    ASSERT_NE(first, page.end());
    clickPage(first->rect.x + 10, first->rect.y + 10);
    clickPage("Place on map");
    ASSERT_FALSE(session->paused);
    const auto units = [&] {
        int count = 0;
        for ([[maybe_unused]] const game::Unit& unit : liveUnits(world().sides[0])) ++count;
        return count;
    };
    const int before = units();
    game::Unit& near = tank();
    // 64 pixels are two cells to the right of the tank. The second click goes one cell further, so
    // that the unit just placed cannot be the reason why nothing more appears.
    click(onScreen(game::pixelOf(near.x) + 64, game::pixelOf(near.y)), SDL_BUTTON_LEFT);
    ticks(2);
    EXPECT_EQ(units(), before + 1);
    click(onScreen(game::pixelOf(near.x) + 96, game::pixelOf(near.y)), SDL_BUTTON_LEFT);
    ticks(2);
    EXPECT_EQ(units(), before + 1); // without Shift one click was all
}

class CheatsInASmallWindow : public Cheats {
protected:
    CheatsInASmallWindow() : Cheats(640, 480) {}
    void clickFirstUnit() {
        const auto page = look();
        const auto first =
            std::ranges::find(page, std::string_view("hotspot"), [](const auto& item) { return item.kind; });
        ASSERT_NE(first, page.end());
        clickPage(first->rect.x + 10, first->rect.y + 10);
    }
};

TEST_F(CheatsInASmallWindow, UnitsAreNamedAndDelivered) {
    startMission();
    // The first picture of the list is expected to be unit type 0.
    const std::string unit(session->data->templates.unitName(0));
    for (const char* tab : {"pause-cheats-reinforce", "pause-cheats-deliver"}) {
        session->showPausePage(tab);
        // The second page starts with nothing picked although the first has its unit, so the
        // choice is kept for each page by itself.
        EXPECT_TRUE(shows("(pick a unit)")) << tab;
        clickFirstUnit();
        clickPage("+1");
        EXPECT_TRUE(shows(unit)) << tab;
    }
    clickPage("Deliver 2 units");
    EXPECT_TRUE(shows("2 units ordered for free"));
    // Both units travel in one order.
    EXPECT_EQ(world().pending.size(), 1u);
}

TEST_F(Cheats, AreForMissionsWhoseSettingsAllowThem) {
    settings.cheats = false;
    startMission();
    pressKey();
    EXPECT_FALSE(session->paused);
    // With the setting on again, the skirmish itself is the reason why the key does nothing.
    settings.cheats = true;
    start(skirmish());
    pressKey();
    EXPECT_FALSE(session->paused);
}

} // namespace
