// Hosts and joined players in one lobby, from the first knock to the start.
#include "fake_network.h"
#include "net/lan_discovery.h"
#include "net/lobby_client.h"
#include "net/lobby_host.h"
#include "net/lobby_rules.h"

#include <gmock/gmock.h>

using namespace vyr;
using namespace vyr::net;
using test::FakeNetwork;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

// Plays a host on machine 0 and clients on the other machines of a FakeNetwork, all in one thread.
// open() builds the network and the host, joins the clients and lets them settle; run() moves the
// network's time in 16 ms steps and polls the host before the clients. A test edits host->state
// and calls changed() when the clients have to learn of it, or edits a client's want and sets
// dirty. After another run() it compares what both sides hold.
class Lobby : public testing::Test {
protected:
    void open(int joiners, LobbySettings settings = {}) {
        // A map for two is widened to four so that several joiners fit. A test that needs exactly
        // two places has to build its host itself.
        if (settings.mapPlayers == 2) settings.mapPlayers = 4;
        network = std::make_unique<FakeNetwork>(joiners + 1);
        network->delay = 20;
        LobbyPlayer row;
        row.name = "Host";
        // 77 stands for the rules here and is also the default in join(); a client with another
        // value is refused.
        host = std::make_unique<LobbyHost>((*network)[0], settings, row, 77);
        for (int i = 1; i <= joiners; ++i) join(i);
        run(500);
    }
    // Only creates the client; nothing is exchanged before run(). Clients are kept in the order of
    // the calls, so clients[0] is machine 1 only if that one joined first.
    LobbyClient& join(int machine, u64 rules = 77) {
        clients.push_back(std::make_unique<LobbyClient>((*network)[machine], 0, "P" + std::to_string(machine),
                                                        rules, network->now, 5000));
        return *clients.back();
    }
    void run(u64 ms) {
        for (const u64 end = network->now + ms; network->now < end; network->now += 16) {
            // A test may poll clients without a host, or a host whose clients are gone.
            if (host) host->poll(network->now);
            for (auto& client : clients) client->poll(network->now);
        }
    }
    void ready() {
        // dirty has to be set along with the wish for it to be sent. Ready is lost when the rules
        // change, so tests call this again afterwards.
        for (auto& client : clients) client->want.ready = client->dirty = true;
        run(300);
    }

    std::unique_ptr<FakeNetwork> network;
    std::unique_ptr<LobbyHost> host;
    std::vector<std::unique_ptr<LobbyClient>> clients;
};

// Neighbouring fields get different values, such as 3, 1, 5 and 4, 2, 6 in the seats, so that two
// fields swapped on the way would show in the comparison.
LobbyState fullState() {
    LobbyState state;
    state.revision = 9;
    state.briefingActive = true;
    state.settings.mapTitle = "A map";
    state.settings.contentHash = 0x123456789abcdef0;
    state.settings.pausesPerPlayer = -1;
    state.settings.savedSeats = {{"One", true, 3, 1, 5}, {"Two", false, 4, 2, 6}};
    state.rows.resize(3);
    state.rows[1].name = "Second";
    state.rows[1].rgb = 0xabcdef;
    state.rows[1].startPos = 2;
    state.rows[2].human = false;
    state.chat = {{"One", "hello"}};
    return state;
}

} // namespace

TEST(LobbyMessages, TheStateArrivesAsItWasAndOutOfRangeValuesAreMended) {
    const LobbyState state = fullState();
    const LobbyStateMsg same = decodeLobbyState(encodeLobbyState(state, 1, 5));
    EXPECT_EQ(same.state, state);
    EXPECT_EQ(same.you, 1);
    // Three rows have the indices 0 to 2. An index of 3 belongs to nobody and arrives as -1.
    EXPECT_EQ(decodeLobbyState(encodeLobbyState(state, 3, 5)).you, -1);

    LobbyState odd = state;
    odd.settings.mapPlayers = 12;
    odd.settings.pauseMaxSeconds = 5000;
    odd.rows[0].house = 4;
    odd.rows[1].house = 6;
    odd.rows[1].colour = 13;
    odd.rows[1].name = std::string(40, 'n');
    // Map size and pause are held at their limits, 8 and 3600, but colour 13 wraps round to 13 - 8
    // = 5. House 4 becomes 2 while 6 stays in the other row, so the house has no plain upper
    // limit. A name of 40 bytes is cut to 32.
    const LobbyState mended = decodeLobbyState(encodeLobbyState(odd, 0, 0)).state;
    EXPECT_EQ(mended.settings.mapPlayers, 8);
    EXPECT_EQ(mended.settings.pauseMaxSeconds, 3600);
    EXPECT_EQ(mended.rows[0].house, 2);
    EXPECT_EQ(mended.rows[1].house, 6);
    EXPECT_EQ(mended.rows[1].colour, 5);
    EXPECT_EQ(mended.rows[1].name.size(), 32u);
    // Three Cyrillic letters take six bytes. Five would split the last one, so four remain.
    EXPECT_EQ(cut("Моё", 5), "Мо"); // letters stay whole
    EXPECT_EQ(cut("a\nb", 5), "a b");

    const std::vector<u8> bytes = encodeLobbyState(state, 0, 0);
    // Every shorter beginning of the message, the empty one included, has to throw and not give a
    // half-filled state.
    for (std::size_t length = 0; length < bytes.size(); ++length)
        EXPECT_THROW(decodeLobbyState(std::span(bytes).first(length)), game::SaveError) << length;
    std::vector<u8> longer = bytes;
    // A byte too many is refused as well: decoding has to use up the message exactly.
    longer.push_back(0);
    EXPECT_THROW(decodeLobbyState(longer), game::SaveError);
}

TEST_F(Lobby, ALongTalkEndsNoConnection) {
    open(1);
    network->largest = 1400; // what passes in one piece
    // Forty lines of more than 100 bytes make over 4000, far more than the 1400 that pass at once.
    for (int i = 0; i < 40; ++i) host->say(std::to_string(i) + std::string(100, '.'));
    // Longer than the 11 s after which another test sees a silent connection given up, so a client
    // that no longer got anything would have left the lobby by now.
    run(12'000);
    EXPECT_EQ(clients[0]->status, LobbyClient::InLobby) << clients[0]->error;
    EXPECT_EQ(clients[0]->state.chat.back().text, host->state.chat.back().text);
}

TEST_F(Lobby, PlayersJoinChatAndStart) {
    open(2);
    ASSERT_EQ(host->state.rows.size(), 3u);
    // Three people sit on a map for four, so one computer fits and becomes row 3.
    EXPECT_TRUE(host->addComputer());
    EXPECT_FALSE(host->addComputer()); // the map is full
    EXPECT_NE(host->state.rows[1].colour, host->state.rows[2].colour);
    // Lines have to get through although the network loses traffic. Exactly twenty at the host
    // means that none is missing and none was taken twice.
    network->lost = 40;
    for (int i = 0; i < 20; ++i) clients[0]->say("line " + std::to_string(i));
    run(5000);
    network->lost = 0;
    ASSERT_EQ(host->state.chat.size(), 20u);
    EXPECT_EQ(clients[1]->state.chat.back().text, "line 19");

    // P2 is not ready either; the text names the first row that holds up the start.
    EXPECT_EQ(lobbyBlocker(host->state), "waiting for P1 to be ready");
    ready();
    EXPECT_EQ(lobbyBlocker(host->state), "");
    for (LobbyPlayer& row : host->state.rows) row.team = 2;
    EXPECT_EQ(lobbyBlocker(host->state), "everybody is in the same team")
        << "who has no enemy has won at once";
    // The computer leaves the common team, so there is an enemy again. lobbyBlocker() reads just
    // the state it is given, which is why no run() is needed in between.
    host->state.rows[3].team = 0;
    EXPECT_EQ(lobbyBlocker(host->state), "");
    host->state.settings.credits = 9000;
    host->changed(true);
    run(100);
    EXPECT_FALSE(host->start(5, 6)); // everybody confirms the new rules first
    // Gives the new credits time to reach the clients before they confirm, since ready given for
    // the old rules does not count.
    run(2000);
    ready();
    ASSERT_TRUE(host->start(5, 6));
    run(100);
    const NetConfig atHost = host->config(), second = clients[1]->config();
    ASSERT_EQ(clients[1]->status, LobbyClient::Started);
    // Both machines have to begin from the same record. Only localPlayer, here row 2, and the
    // links differ.
    EXPECT_EQ(atHost.start, second.start);
    EXPECT_EQ(second.start.credits, 9000);
    EXPECT_EQ(second.start.dataHash, 6u);
    EXPECT_EQ(second.localPlayer, 2);
    EXPECT_EQ(atHost.links.size(), 2u);
    ASSERT_EQ(second.links.size(), 1u); // nobody said how to reach the other
    EXPECT_EQ(second.start.players[3].human, false);
}

TEST_F(Lobby, NobodyWaitsForWhoLeavesAsTheGameStarts) {
    open(1);
    ready();
    // The client is gone before the host polls again, so the host still has P1 in its rows and
    // start() succeeds. The farewell is read only in the 100 ms afterwards.
    clients[0]->leave();
    clients.clear();
    ASSERT_TRUE(host->start(5, 6));
    run(100); // the pages still show
    // The session takes over the host's place on the network. After a single poll it must already
    // count player 1 as gone, without waiting for a timeout.
    NetSession game((*network)[0], host->config(), network->now);
    game.poll(network->now);
    EXPECT_FALSE(game.activeAt(1, NetSession::kNever));
}

TEST_F(Lobby, WhoGotReadyForOtherRulesIsNotReady) {
    open(1);
    ready();
    ASSERT_TRUE(host->state.rows[1].ready);
    clients[0]->say("less money, please");
    run(100);
    host->state.settings.credits = 1000;
    host->changed(true);
    // The test does not take the client's ready back, yet 3 s of further traffic must not make the
    // row ready again. Only a new confirmation does.
    run(3000);
    EXPECT_FALSE(host->state.rows[1].ready);
    ready();
    EXPECT_TRUE(host->state.rows[1].ready);
}

TEST_F(Lobby, TheListNamesThePlacesThatThereAre) {
    struct Case {
        LobbyMode mode;
        int mapPlayers, computers, places;
    };
    // In Versus the computers take places from the map: 4 - 2 = 2. In CoopSkirmish the map's 3
    // sets no limit, and 6 people with 2 computers make 8 rows. CoopMission offers 4 places
    // whatever the map says.
    for (const auto [mode, mapPlayers, computers, places] : {Case{LobbyMode::Versus, 4, 2, 2},
                                                             {LobbyMode::CoopSkirmish, 3, 2, 6},
                                                             {LobbyMode::CoopMission, 3, 0, 4}}) {
        SCOPED_TRACE(static_cast<int>(mode));
        clients.clear();
        network = std::make_unique<FakeNetwork>(9);
        LobbySettings settings;
        settings.mode = mode;
        settings.mapPlayers = mapPlayers;
        host = std::make_unique<LobbyHost>((*network)[0], settings, LobbyPlayer{}, 77);
        for (int i = 0; i < computers; ++i) EXPECT_TRUE(host->addComputer());
        EXPECT_EQ(decodeBeacon(host->beacon(1)).maxPlayers, places);
        // More knock than there are places. The count has to stop exactly at places, the host
        // being one of them.
        for (int i = 1; i <= 8; ++i) join(i);
        run(500);
        EXPECT_EQ(decodeBeacon(host->beacon(1)).players, places);
    }
}

TEST_F(Lobby, WishesFollowTheRules) {
    open(2);
    LobbyClient& one = *clients[0];
    one.want.colour = host->state.rows[0].colour; // taken
    one.want.startPos = 7;                        // the map has four
    one.want.house = 2;
    one.dirty = true;
    run(100);
    // The refused colour and start place do not spoil the rest of the message: the house is still
    // accepted.
    EXPECT_NE(host->state.rows[1].colour, host->state.rows[0].colour);
    EXPECT_EQ(host->state.rows[1].startPos, -1);
    EXPECT_EQ(host->state.rows[1].house, 2);
    run(3000);
    EXPECT_EQ(one.want.colour, host->state.rows[1].colour); // the page learns of the refusal
    EXPECT_EQ(one.want.startPos, -1);

    // Both ask for the same free place in the same round. Who gets it is left open, but they must
    // not share it.
    one.want.startPos = clients[1]->want.startPos = 1;
    one.dirty = clients[1]->dirty = true;
    run(100);
    EXPECT_NE(host->state.rows[1].startPos, host->state.rows[2].startPos);
}

TEST_F(Lobby, StrangersAndTheLostAreTurnedAway) {
    network = std::make_unique<FakeNetwork>(4);
    host = std::make_unique<LobbyHost>((*network)[0], LobbySettings{}, LobbyPlayer{}, 77);
    join(1);
    // P1 gets the second and last place before the others knock, so the refusal of P2 does not
    // depend on the order of arrival.
    run(200);
    join(2);     // two play on this map
    join(3, 78); // other rules
    run(200);
    EXPECT_EQ(clients[0]->status, LobbyClient::InLobby);
    EXPECT_EQ(clients[1]->error, "the game is full");
    // 77 and 78 in sixteen hexadecimal digits.
    EXPECT_THAT(clients[2]->error, HasSubstr("(host 000000000000004d, you 000000000000004e)"));

    host->removeRow(1);
    run(200);
    EXPECT_EQ(clients[0]->error, "the host removed you from the game");
    clients.clear();
    // P1 was removed and stays out when he knocks again from the same machine. P2 was refused only
    // because the game was full, so the freed place is his.
    join(1);
    join(2);
    run(200);
    EXPECT_EQ(clients[0]->status, LobbyClient::Refused);
    EXPECT_EQ(clients[1]->status, LobbyClient::InLobby);
    (*network)[2].unplugged = true;
    run(11'000);
    EXPECT_EQ(clients[1]->error, "lost the connection to the host");
    EXPECT_EQ(host->state.rows.size(), 1u);
    EXPECT_EQ(host->events.back(), "P2 left (connection lost)");
}

TEST_F(Lobby, FilesAreComparedBeforeTheStart) {
    open(1);
    u64 own = 0;
    clients[0]->setContentResolver([&](const LobbySettings&) { return own; });
    // The host's value is the length of the map's name times 1000: LONGER.MAP gives 10000,
    // ANOTHER.MAP 11000 and SOME_MAP.MAP 12000. The client's own is read by reference, so 0 means
    // no files, 9000 differs from 11000, and 12000 matches.
    host->setContentResolver([](const LobbySettings& settings) { return settings.map.size() * 1000; });
    host->state.settings.map = "LONGER.MAP";
    host->changed(true);
    // Asked before any run(): an answer for the earlier map does not count for the new one.
    EXPECT_EQ(lobbyBlocker(host->state), "checking P1's files");
    run(500);
    EXPECT_EQ(lobbyBlocker(host->state), "P1 does not have the files of this map");
    own = 9000;
    host->state.settings.map = "ANOTHER.MAP";
    host->changed(true);
    run(500);
    EXPECT_EQ(lobbyBlocker(host->state), "P1 has other files than the host for this map");
    own = 12'000;
    host->state.settings.map = "SOME_MAP.MAP";
    host->changed(true);
    run(500);
    EXPECT_EQ(lobbyBlocker(host->state), "waiting for P1 to be ready");
}

TEST_F(Lobby, AHostsNamesCannotLeadOutOfTheGamesFolders) {
    LobbySettings settings;
    settings.map = "../../secret";
    open(1, settings);
    // The client itself gives up on reading the host's state, so the path never gets as far as its
    // files.
    EXPECT_EQ(clients[0]->status, LobbyClient::Refused);
    EXPECT_THAT(clients[0]->error, HasSubstr("cannot read the host's game"));
}

TEST_F(Lobby, AMissionIsBriefedWatchedAndPlayedTogether) {
    LobbySettings settings;
    settings.mode = LobbyMode::CoopMission;
    settings.mission = "V1V1.MAP";
    settings.missionSide = 0;
    settings.allySide = 2;
    settings.allyHouse = 1;
    settings.coopModes = 3;
    settings.coopMode = 1;
    // 0x2f has bits 0 to 3 and 5 set. Taken as colours, that leaves 4, 6 and 7 of eight free, and
    // P1 gets 6.
    settings.usedColours = 0x2f;
    open(2, settings);
    EXPECT_EQ(host->state.rows[1].colour, 6);
    ready();
    ASSERT_TRUE(host->beginBriefing());
    run(100);
    host->hostBriefed();
    clients[0]->want.briefed = clients[0]->dirty = true;
    run(200);
    EXPECT_THAT(briefingWaitingFor(host->state), ElementsAre("P2"));
    EXPECT_FALSE(host->start(1, 1));
    // Takes back what the clients reported as briefed but not their ready, so start() succeeds
    // below without another ready().
    host->cancelBriefing();
    run(200);
    EXPECT_FALSE(clients[0]->want.briefed);
    ASSERT_TRUE(host->start(1, 1));
    const game::MpStart start = host->config().start;
    EXPECT_EQ(start.mission, "V1V1.MAP");
    EXPECT_EQ(start.coopMode, 1);
    // Row 1 plays allySide and row 2 missionSide.
    EXPECT_EQ(start.players[1].side, 2);
    EXPECT_EQ(start.players[2].side, 0);
}

TEST_F(Lobby, ABriefingEndsWhenThePartnerLeaves) {
    LobbySettings settings;
    settings.mode = LobbyMode::CoopMission;
    settings.mission = "V1V1.MAP";
    settings.missionSide = 0;
    open(1, settings);
    ready();
    ASSERT_TRUE(host->beginBriefing());
    run(200);
    EXPECT_TRUE(host->state.briefingActive);
    // Nobody calls cancelBriefing() here: the leaving alone has to end the briefing.
    clients[0]->leave();
    run(200);
    EXPECT_FALSE(host->state.briefingActive);
}

TEST(LobbySeats, AResumedGameGivesBackTheSeats) {
    game::MpStart saved;
    for (const char* name : {"A", "B", "C"}) {
        game::MpPlayer player;
        player.name = name;
        player.side = static_cast<int>(saved.players.size());
        saved.players.push_back(player);
    }
    LobbyState state;
    state.settings.savedGame = 5;
    state.settings.savedSeats = savedSeatsOf(saved);
    state.savedStart = saved;
    state.rows.resize(2);
    // Both rows claim seat 1. The first keeps it and the second moves to the free seat 0, hence 1,
    // 0 below.
    state.rows[0].savedSeat = state.rows[1].savedSeat = 1;
    state.rows[1].name = "New";
    EXPECT_THAT(lobbySeats(state), ElementsAre(1, 0));
    EXPECT_EQ(lobbyBlocker(state), "waiting for New to be ready");
    state.rows[1].ready = state.rows[0].hasSave = true;
    EXPECT_EQ(lobbyBlocker(state), "New does not have this saved game");
    const game::MpStart start = startFromLobby(state, 1);
    EXPECT_EQ(start.savedGame, 5u);
    // Players are listed by seat, not by row. New sits in seat 0, and seat 2, which nobody took,
    // counts as left.
    EXPECT_EQ(start.players[0].name, "New");
    EXPECT_EQ(start.players[1].name, "B");
    EXPECT_TRUE(start.players[2].left);
    EXPECT_FALSE(start.players[0].left);

    state.rows.resize(1);
    EXPECT_EQ(lobbyBlocker(state), "waiting for another player to join");
    // The others had already left when the game was saved, so B alone is enough to resume it.
    state.savedStart->players[0].left = state.savedStart->players[2].left = true;
    EXPECT_EQ(lobbyBlocker(state), "") << "saved by one who played on alone";
}
