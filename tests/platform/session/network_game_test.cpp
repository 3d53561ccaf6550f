// What the player does for the others in a running network game.
#include "platform/session/network_game.h"

#include <algorithm>

using namespace vyr;
using namespace vyr::platform;
using net::NetEvent;
using test::NetworkGame;

namespace {

// Runs two-player games in one process: the test acts for the local player through SDL events and
// calls on its session, and for the other player through calls on that one's own session. play()
// has to come first, since it creates both. The other player only polls, steps and flushes inside
// frame(), so whatever has to cross the network is awaited with playUntil instead of being checked
// straight after the call.
constexpr std::string_view kPrompt = "Click or press Enter";

} // namespace

TEST_F(NetworkGame, ALineTypedIntoTheOwnDefeatIsSentAndNobodyLeaves) {
    play(twoPlayers());
    tap(SDLK_RETURN);
    type("well ");
    // Surrendering halfway through the text shows that the open line survives the end of the game:
    // the other player has to receive both halves as one message.
    local->session->surrender();
    ASSERT_TRUE(playUntil([&] { return shows(kPrompt); }));
    type("played");
    key(SDLK_RETURN, true);
    SDL_Event repeat{}; // held a little too long
    repeat.type = SDL_EVENT_KEY_DOWN;
    repeat.key.key = SDLK_RETURN;
    repeat.key.repeat = true;
    // The prompt is already up when Enter sends the line, so a repeat of that same key press must
    // not count as its answer. If it did, leave would be ToMenu below.
    send(repeat);
    frame();
    key(SDLK_RETURN, false);
    EXPECT_TRUE(playUntil([&] {
        return std::ranges::any_of(heard, [](const NetEvent& event) {
            return event.kind == NetEvent::Chat && event.text == "well played";
        });
    }));
    EXPECT_EQ(session->leave, Session::Leave::Stay);
    tap(SDLK_RETURN); // now it is the prompt's
    EXPECT_EQ(session->leave, Session::Leave::ToMenu);
}

TEST_F(NetworkGame, TheOpenMenuLeavesVotesChatAndPlayersAtWork) {
    game::MpStart record = twoPlayers();
    // With consent required, the other player's request opens a vote here. Without this setting,
    // as in the double-click test, it pauses the game directly.
    record.pauseConsent = 1;
    play(record);
    tap(SDLK_RETURN);
    key(SDLK_TAB, true);
    ASSERT_TRUE(playUntil([&] { return otherWorld->ticks > 5; }));
    EXPECT_FALSE(shows("Players")); // the line has the keyboard
    session->setPaused(true);
    tap(SDLK_ESCAPE); // closes the line
    EXPECT_TRUE(session->paused);
    key(SDLK_TAB, true);
    EXPECT_TRUE(shows("Players"));
    key(SDLK_TAB, false);
    EXPECT_FALSE(shows("Players"));

    ASSERT_TRUE(other->requestPause());
    ASSERT_TRUE(playUntil([&] { return local->session->voteRequester == 1; }));
    frame();
    screen.save("vote-over-menu");
    clickOn("Accept");
    EXPECT_TRUE(playUntil([&] { return other->paused; }));
    EXPECT_TRUE(session->paused); // the menu below got no click
    frame();
    screen.save("pause-in-menu");
    EXPECT_FALSE(shows("Pauses left")); // the panel would cover the menu's title
    clickOn("Resume for everybody");
    EXPECT_TRUE(playUntil([&] { return !other->paused; }));
}

TEST_F(NetworkGame, AVoteThatOpensUnderAClickGetsNoAnswerFromIt) {
    game::MpStart record = twoPlayers();
    record.pauseConsent = 1;
    play(record);
    ui.patience = 60'000;
    ASSERT_TRUE(other->requestPause());
    ASSERT_TRUE(playUntil([&] { return local->session->voteRequester == 1; }));
    clickOn("Decline");
    EXPECT_FALSE(local->session->voted);
}

// The second click comes when the panel has gone, and would be an order to whoever is selected.
TEST_F(NetworkGame, ADoubleClickOnResumeSendsNobodyAway) {
    play(twoPlayers());
    tank().selected = true;
    ASSERT_TRUE(other->requestPause());
    ASSERT_TRUE(playUntil([&] { return shows("Resume"); }));
    const std::vector<render::DrawnItem> drawn = look();
    const SDL_FRect rect = std::ranges::find(drawn, "Resume", &render::DrawnItem::text)->rect;
    const std::uint64_t start = SDL_GetTicksNS();
    const auto ordersOfAClick = [&](std::uint64_t ms) {
        for (const bool down : {true, false}) {
            SDL_Event event = mouseButtonEvent(down, rect.x + 5, rect.y + 5);
            // The timestamps are made up, so the gap between clicks does not depend on the speed
            // of the machine: 200 ms become 200,000,000 ns after start.
            event.common.timestamp = start + ms * 1'000'000;
            session->handleEvent(event);
        }
        return session->world->pending.size();
    };
    EXPECT_EQ(ordersOfAClick(0), 0u);
    ASSERT_TRUE(playUntil([&] { return !shows("Resume"); }));
    EXPECT_EQ(ordersOfAClick(200), 0u);
    // The same spot gives an order once a second has passed, so the click at 200 ms was dropped
    // for its time and not for its place.
    EXPECT_EQ(ordersOfAClick(1000), 1u);
}

// Nobody's orders hold him back any more.
TEST_F(NetworkGame, WhoIsLeftAloneDoesNotRaceAfterASlowStretch) {
    game::MpStart record = twoPlayers();
    record.gameSpeed = 100; // 60 ticks a second
    play(record);
    other->leave(net::clockMs());
    ASSERT_TRUE(playUntil([&] { return !local->session->activeAt(1, net::NetSession::kNever); }));
    // At 60 ticks a second such a frame is worth 15 ticks, and ten of them 150. A backlog left
    // from them would show in the next short frame, which is itself worth 0.96 ticks, hence the
    // limit of two.
    session->fixedFrameSeconds = 0.25;
    for (int i = 0; i < 10; ++i) frame();
    session->fixedFrameSeconds = 0.016;
    const game::u32 before = session->world->ticks;
    frame();
    EXPECT_LE(session->world->ticks - before, 2u);
}
