// A recorded game, watched.
#include "platform/multiplayer/start_records.h"
#include "platform/session/running_game.h"

#include <string>

using namespace vyr;
using namespace vyr::platform;

namespace {

// The game is first played without a session to obtain its orders and end hash, then a Session
// replays it. Tests steer with press or click, measure progress with ticksIn and read the bar from
// the drawn texts. A second call of watch replaces both the replay and the session.
class Watching : public test::RunningGame {
protected:
    void watch(game::u32 ticks, game::u64 otherHash = 0) {
        GameStart request = skirmish();
        request.map = "4PLAY1.MAP";
        replay = std::make_shared<game::Replay>();
        replay->start = hotSeatStart(request, {0, 1}, Settings(), 77, {});
        replay->start.players[0].name = "Ann";
        replay->start.players[1].name = "Ben";
        replay->title = "Basin";
        auto data =
            std::make_unique<GameData>(loadGameData(CORVANE_SAMPLE_DIR "/data", gameStartOf(replay->start)));
        const std::unique_ptr<game::World> world = makeMpWorld(*data, replay->start);
        // Cleared first, so that the collecting below finds just the moves given here.
        world->discardPendingOrders();
        for (const game::Unit& unit : liveUnits(world->sides[0]))
            world->orderMove(0, static_cast<int>(unit.slot), world->width / 2, world->height / 2);
        // The same orders go into the replay and into the stream that steps this world, so the end
        // hash belongs to what the session will replay.
        replay->orders = game::OrderStamper().collect(*world);
        game::OrderStream stream;
        stream.add(replay->orders);
        while (world->ticks < ticks) stepWithStream(*world, stream);
        replay->endTick = ticks;
        // With otherHash 0 the true hash stays as it is; 1 flips its lowest bit, and the
        // comparison at the end must fail.
        replay->endHash = worldSyncHash(*world) ^ otherHash;
        SessionConfig config;
        config.interactive = true;
        config.replay = replay;
        session =
            std::make_unique<Session>(screen.renderer, std::move(data), settings, nullptr, nullptr, config);
        // At normal speed such an update brings about one tick: 20 updates make one second and at
        // least 19 ticks.
        session->fixedFrameSeconds = 0.05;
    }
    void press(SDL_Keycode key) {
        SDL_Event event{};
        event.type = SDL_EVENT_KEY_DOWN;
        event.key.key = key;
        session->handleEvent(event);
    }
    // Takes the text from a freshly drawn frame. line counts drawn items onward from the bar's
    // title, so 1 is the message that follows it; without a bar the result is empty.
    std::string bar(int line = 0) {
        const std::vector<render::DrawnItem> drawn = look();
        for (std::size_t i = 0; i < drawn.size(); ++i)
            if (drawn[i].text.starts_with("REPLAY  Basin"))
                return drawn[i + static_cast<std::size_t>(line)].text;
        return "";
    }
    game::u32 ticksIn(int updates) {
        const game::u32 before = session->world->ticks;
        for (int i = 0; i < updates; ++i) session->update();
        return session->world->ticks - before;
    }

    std::shared_ptr<game::Replay> replay;
};

} // namespace

TEST_F(Watching, KeysChangeTheSpeedTheViewAndTheShroud) {
    watch(2000);
    const auto normal = ticksIn(20);
    EXPECT_GE(normal, 19u);
    press(SDLK_PLUS);
    EXPECT_NEAR(ticksIn(20), 2 * normal, 2);
    press(SDLK_SPACE);
    session->world->pending.emplace_back(); // as a click in the build list leaves it
    // Paused updates bring no tick, yet the stray order is dropped, so it cannot run once the
    // replay goes on.
    EXPECT_EQ(ticksIn(20), 0u);
    EXPECT_TRUE(session->world->pending.empty());
    EXPECT_TRUE(bar().contains("   paused   View: Ann")) << bar();
    press(SDLK_SPACE);
    press(SDLK_F9);
    press(SDLK_R);
    EXPECT_TRUE(bar().ends_with("   speed x2   View: Ben   whole map")) << bar();
    screen.save("replay");
    for (int i = 0; i < 9; ++i) press(SDLK_MINUS);
    EXPECT_TRUE(bar().contains("speed x0.25"));
    for (int i = 0; i < 9; ++i) press(SDLK_RIGHTBRACKET);
    // Ten updates give four times the ticks that twenty gave at normal speed, which is x8: about
    // 80 instead of 20.
    EXPECT_NEAR(ticksIn(10), 4 * normal, 8);
    press(SDLK_ESCAPE);
    EXPECT_EQ(session->leave, Session::Leave::ToMenu);
}

// Not by way of the sides that nobody plays.
TEST_F(Watching, TheViewGoesFromPlayerToPlayer) {
    watch(100);
    for (std::size_t i = 1; i < session->data->start.mp->players.size(); ++i) {
        press(SDLK_F9);
        EXPECT_NE(session->side, 0) << i;
    }
    press(SDLK_F9);
    EXPECT_EQ(session->side, 0);
}

// Fingers have no keys.
TEST_F(Watching, ButtonsStandInForTheKeysOnATabletAndAPhone) {
    for (const int layout : {2, 1}) {
        settings.touchLayout = layout;
        watch(2000);
        // Looks for the label among the replay's own items, checks that the button is high enough
        // for a finger and lies in the overlay zone, then clicks its middle. The return ends the
        // search at the first match, so the failure below means that none was found.
        const auto tap = [&](std::string_view label) {
            for (const render::DrawnItem& item : look()) {
                if (item.text != label || std::string_view(item.kind) != "replay") continue;
                const SDL_FPoint middle{item.rect.x + item.rect.w / 2, item.rect.y + item.rect.h / 2};
                EXPECT_GE(item.rect.h, 44);
                EXPECT_EQ(session->touchZone(middle.x, middle.y), Session::TouchZone::Overlay);
                return click(middle, SDL_BUTTON_LEFT);
            }
            ADD_FAILURE() << "no button " << label;
        };
        tap("Pause");
        EXPECT_EQ(ticksIn(20), 0u);
        tap("Resume");
        tap("+");
        tap("Other view");
        tap("Whole map");
        EXPECT_TRUE(bar().ends_with("   speed x2   View: Ben   whole map")) << bar();
        EXPECT_GT(ticksIn(20), 20u);
    }
}

TEST_F(Watching, TheEndTellsWhetherItWasTheSameGame) {
    watch(60);
    // A hundred updates would be enough for about 100 ticks, but the replay stops at its end tick.
    EXPECT_EQ(ticksIn(100), 60u);
    EXPECT_EQ(bar(1), "Replay finished: it reproduces the recorded game (1 checks, final hash matches)");
    watch(60, 1);
    ticksIn(100);
    // Only the end hash was changed and there is no checkpoint, so the message names tick 0.
    EXPECT_EQ(bar(1), "Replay finished: it differs from the recorded game (first at tick 0)");
}

// After an update, replays soon show another game, with another winner.
TEST_F(Watching, AnotherGameIsToldAtOnce) {
    watch(60);
    // Set before tick 20 is played. The hash 1 stands for another game, and 30 updates pass the
    // checkpoint well before the end at 60.
    replay->checkpoints = {{20, 1}};
    const auto told = [&] {
        return std::ranges::any_of(look(), [](const render::DrawnItem& item) {
            return item.text.starts_with("This is no longer the recorded game   0:0");
        });
    };
    EXPECT_FALSE(told());
    ticksIn(30);
    EXPECT_TRUE(told());
}

// Units that were under way must not drive their last step again and again.
TEST_F(Watching, AfterTheEndAllStandsStill) {
    settings.graphics = Settings::kOriginalLook;
    settings.smoothMotion = true;
    watch(60);
    ticksIn(70);
    // Shorter than a tick, so frames fall between two ticks, where smooth motion would draw units
    // part of the way.
    session->fixedFrameSeconds = 0.02;
    frames(20);
    const SDL_Rect field{0, 0, 900, 800}; // the rest is the radar, which may flicker
    const auto picture = [&] {
        SDL_Surface* drawn = SDL_RenderReadPixels(screen.renderer, &field);
        const std::string pixels(static_cast<const char*>(drawn->pixels),
                                 static_cast<std::size_t>(drawn->pitch) * static_cast<std::size_t>(drawn->h));
        SDL_DestroySurface(drawn);
        return pixels;
    };
    const std::string first = picture();
    for (int i = 0; i < 5; ++i) {
        frames(1);
        // Compared inside EXPECT_TRUE, since EXPECT_EQ would print two whole pictures on a
        // failure.
        EXPECT_TRUE(picture() == first) << "frame " << i;
    }
}

TEST_F(Watching, ThePausePageStillOpensWhenTheWatchedPlayerHasLost) {
    watch(200);
    game::World& world = *session->world;
    game::Side& watched = world.sides[static_cast<std::size_t>(session->side)];
    for (game::Unit& unit : liveUnits(watched)) world.destroyUnit(unit);
    for (game::Building& building : liveBuildings(watched)) world.destroyBuilding(building, false);
    ticksIn(100);
    // The updates above let the session notice the loss; without this state the page would open in
    // a running game and prove nothing.
    ASSERT_EQ(session->endState(), Session::End::Lost);
    session->touchCommand(Session::TouchCommand::Back); // fingers have no Escape
    EXPECT_TRUE(session->paused);
}
