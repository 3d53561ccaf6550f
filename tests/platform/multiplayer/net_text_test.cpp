#include "platform/multiplayer/net_text.h"

#include "net/lobby_rules.h"
#include "render/text/translate.h"

#include <gtest/gtest.h>

using namespace vyr;

// What keeps a game from starting is said in the player's language, names and all.
TEST(NetText, TellsWhatHoldsUpTheStart) {
    render::setUiLanguage("de");
    net::LobbyState state;
    state.settings.mapPlayers = 2;
    state.rows.resize(2);
    state.rows[0] = {.human = true, .name = "Ana"};
    state.rows[1] = {.human = false, .name = "Computer"};
    EXPECT_EQ(platform::blockerText(state), "es fehlt noch ein Spieler");
    EXPECT_EQ(platform::trNet("waiting for Ben to be ready"), "Ben ist noch nicht bereit");
    EXPECT_EQ(platform::trNet("Ben does not have this saved game"), "Ben hat diesen Spielstand nicht");
    render::setUiLanguage("en");
}
