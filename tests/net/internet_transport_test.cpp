// Members of a room on real sockets of this machine, in a time that the test sets.
#include "net/internet_transport.h"

#include "support/rendezvous_server.h"

#include <gtest/gtest.h>

#include <memory>

using namespace vyr::net;
using vyr::test::RendezvousServer;

namespace {

// Runs transports and a rendezvous server in one thread, on a clock that moves only when run()
// adds to now. A test adds the host first and lets it register, because joiner() builds the room
// code from members[0]. run() lets the server answer and then empties the queue of each member
// into heard. What gets through is judged from heard, and the path it took from the transports and
// the server's counters.
class Rooms : public testing::Test {
protected:
    // Members are held by pointer, so a returned reference stays good while the vector grows and
    // ends only when members.resize() drops that member. The clock reads now through this, which
    // lets run() move the time of all members together.
    InternetTransport& add() {
        InternetTransport& made = *members.emplace_back(std::make_unique<InternetTransport>());
        made.clock = [this] { return now; };
        std::string error;
        EXPECT_TRUE(made.open(server.address(), error)) << error;
        return made;
    }
    // The 50 ms are five rounds of run(), enough for an answer or a refusal. The caller reads the
    // result from state or error, as a refused member is returned too.
    InternetTransport& joiner(const std::string& password = "") {
        InternetTransport& made = add();
        made.join(members[0]->region + "-" + members[0]->roomCode, password);
        run(50);
        return made;
    }
    void run(u64 ms) {
        // now moves on after the round, so run(50) works at +0, +10, +20, +30 and +40 and never at
        // +50 itself. Tests of a time limit depend on this.
        for (const u64 end = now + ms; now < end; now += 10) {
            server.poll();
            for (std::size_t i = 0; i < members.size(); ++i) {
                int peer = -1;
                for (std::vector<u8> datagram; members[i]->receive(peer, datagram);)
                    heard[i].emplace_back(peer, datagram);
            }
        }
    }
    // Does a datagram get there?
    bool carries(std::size_t from, std::size_t to) {
        // The bytes name sender and target, so a datagram of another pair cannot pass for this
        // one.
        const std::vector<u8> datagram{1, static_cast<u8>(from), static_cast<u8>(to)};
        const int target = members[from]->peerForMember(to == 0 ? 0 : static_cast<int>(to));
        heard[to].clear();
        members[from]->send(target, datagram);
        run(30);
        // Exactly one copy has to arrive: a loss fails, and so does a datagram that came both
        // directly and over the server. The peer number is the receiver's own, so memberOf() turns
        // it back into the room's number.
        return heard[to].size() == 1 && heard[to][0].second == datagram &&
               members[to]->memberOf(heard[to][0].first) == static_cast<int>(from);
    }

    u64 now = 100'000;
    RendezvousServer server;
    // The index serves as the member number in carries(), which holds while members join in order
    // and none is dropped.
    std::vector<std::unique_ptr<InternetTransport>> members; // the host's first
    // Indexed like members, with the receiver's peer number beside the bytes. There are four
    // lists, so a test may hold four members at once and no more.
    std::vector<std::pair<int, std::vector<u8>>> heard[4];
};

} // namespace

TEST_F(Rooms, MembersFindDirectPathsToEachOther) {
    InternetTransport& host = add();
    host.host({.name = "Ann's game", .capacity = 4});
    EXPECT_EQ(host.state, InternetTransport::Registering);
    run(50);
    ASSERT_EQ(host.state, InternetTransport::InRoom);
    EXPECT_EQ(host.pathSummary(), "none");
    InternetTransport& first = joiner();
    InternetTransport& second = joiner();
    ASSERT_EQ(first.state, InternetTransport::InRoom) << first.error;
    EXPECT_EQ(first.peerName(0), "the host (room TT-" + host.roomCode + ")");
    run(5000); // the later joiner becomes known with the next registration
    for (const auto& member : members) EXPECT_EQ(member->pathSummary(), "direct");
    // The server's count is taken before all six ordered pairs send. If it is unchanged
    // afterwards, none of them went over the server.
    const int relayed = server.relayed;
    for (std::size_t from = 0; from < 3; ++from)
        for (std::size_t to = 0; to < 3; ++to) EXPECT_TRUE(from == to || carries(from, to)) << from << to;
    EXPECT_EQ(server.relayed, relayed);
    EXPECT_GT(host.directBytes, 0u);
    EXPECT_EQ(host.relayedBytes, 0u);
    EXPECT_FALSE(host.relayed(0));
    EXPECT_GE(host.rttMs(0), 0);

    // Peer numbers differ from machine to machine. The host's address for member 1 therefore has
    // to lead to second's own peer number for that member.
    const auto resolve = second.meshResolver();
    EXPECT_EQ(second.memberOf(resolve(host.meshAddress(host.peerForMember(1)))), 1);
    EXPECT_EQ(resolve("member#0"), 0);
    // member#2 is second itself, which is no peer of its own. 256 cut to eight bits would be 0,
    // the host, so it has to be refused and not shortened.
    for (const char* none : {"member#2", "member#", "member#256", "member#0001", "Member#1", "member#1x", ""})
        EXPECT_EQ(resolve(none), -1) << none;
}

// With half a letter at its end no text can be read any more.
TEST_F(Rooms, ATitleTooLongForTheServerEndsWithAWholeLetter) {
    // One byte and nineteen two-byte letters make 39 bytes. Another letter makes 41, so a cut at
    // 40 would leave half of it; the whole letter has to go.
    std::string title = "1";
    while (title.size() < 39) title += "é";
    add().host({.name = "Ann's game", .map = title + "é"});
    run(50);
    EXPECT_EQ(server.rooms.begin()->second.details.map, title);
}

TEST_F(Rooms, NothingIsLostWhileALaterPlayerBecomesKnown) {
    add().host({.capacity = 4});
    run(50);
    joiner();
    run(3000);
    joiner();
    // No pause follows the last joiner, so these 120 datagrams, 30 ms each and 3.6 s in all, are
    // sent while the path between the two changes from the server to direct.
    for (int i = 0; i < 60; ++i) EXPECT_TRUE(carries(2, 1) && carries(1, 2)) << i;
    EXPECT_EQ(members[2]->pathSummary(), "direct");
}

TEST_F(Rooms, TheServerCarriesWhatHasNoDirectPath) {
    InternetTransport& host = add();
    host.host({.capacity = 4});
    run(50);
    InternetTransport& first = joiner();
    run(3000);
    ASSERT_EQ(first.path(0), InternetTransport::Direct);

    first.punchEnabled = false; // as if a router had closed the way
    // The host still holds the direct path after 4 s without punches and has given it up after 6.5
    // s. The checks leave room on both sides of the moment of change.
    run(4000);
    EXPECT_EQ(host.path(0), InternetTransport::Direct);
    run(2500);
    EXPECT_EQ(host.path(0), InternetTransport::Relayed);
    EXPECT_EQ(first.peerName(0), "the host (relay)");
    EXPECT_TRUE(first.relayed(0));
    EXPECT_TRUE(carries(0, 1));
    EXPECT_TRUE(carries(1, 0));
    EXPECT_GE(first.rttMs(0), 0);
    EXPECT_GT(host.relayedBytes, 0u);

    // The room lives as long as its host registers it, whatever else he sends.
    const int registrations = server.rooms.begin()->second.registrations;
    run(10'000);
    EXPECT_GE(server.rooms.begin()->second.registrations, registrations + 4);

    first.punchEnabled = true;
    run(2500);
    EXPECT_EQ(host.path(0), InternetTransport::Direct);

    server.answering = false;
    // The server counts as lost somewhere between 14 and 16 s of silence. The direct path needs no
    // server, so datagrams still pass afterwards.
    run(14'000);
    EXPECT_FALSE(host.serverLost());
    run(2000);
    EXPECT_TRUE(host.serverLost());
    EXPECT_TRUE(carries(0, 1));
}

TEST_F(Rooms, RefusalsSayWhy) {
    InternetTransport& host = add();
    host.host({.password = "sand", .capacity = 2});
    run(50);
    EXPECT_EQ(joiner("Sand").error, "Wrong password");
    // The capacity of 2 includes the host, so this joiner takes the last place and the next one is
    // refused.
    EXPECT_EQ(joiner("sand").error, "");
    EXPECT_EQ(joiner("sand").error, "The game is full");
    // Drops the refused members, which also keeps the indices within the four lists of heard.
    members.resize(2);
    InternetTransport& stranger = add();
    stranger.join("TT-AAAAAB", "");
    run(50);
    EXPECT_EQ(stranger.error, "No game with this room code (it may have closed)");
    // Counts are held within 0 to 255: 300 becomes 255 and -1 becomes 0. With false the room is
    // closed, and the next joiner hears that the game has started, not that it is full.
    host.updateRoom(300, -1, false);
    EXPECT_EQ(host.room.players, 255);
    EXPECT_EQ(host.room.capacity, 0);
    run(50);
    members.resize(2);
    EXPECT_EQ(joiner("sand").error, "The game has already started");
}

TEST_F(Rooms, WithoutAnAnswerHostingAndJoiningFail) {
    server.answering = false;
    InternetTransport& host = add();
    host.host({});
    InternetTransport& joined = add();
    joined.join("ABCDE", "");
    // The error is there before any run(): a code without a region is refused without asking the
    // server.
    EXPECT_EQ(joined.error, "Not a room code: \"ABCDE\" (e.g. EU-K7QZ3M)");
    // The last round is at +4990 ms, just short of 5 s, so the host is still waiting; the next
    // run() passes the limit.
    run(5000);
    EXPECT_EQ(host.state, InternetTransport::Registering);
    run(50);
    EXPECT_EQ(host.error, "Online server not available (" + server.address() + ")");
    std::string error;
    EXPECT_FALSE(InternetTransport().open("host:0", error));
    EXPECT_EQ(error, "Online server not available (host:0): bad address \"host:0\" (HOST or HOST:PORT)");
}

TEST_F(Rooms, StrangersAreNotHeard) {
    InternetTransport& host = add();
    host.host({.capacity = 4});
    run(50);
    joiner();
    run(3000);
    corvane::UdpSocket stranger;
    std::string error;
    ASSERT_TRUE(stranger.open(0, error, 0x7f000001));
    const u64 key = server.rooms.begin()->first;
    corvane::Endpoint at = server.rooms.begin()->second.members[0].info.publicAddress;
    heard[0].clear();
    stranger.sendTo(at, std::vector<u8>{1, 2, 3});
    // Each punch has one thing wrong with it, and none may be answered, reach heard or add a peer.
    for (const corvane::PunchMsg& punch : {corvane::PunchMsg{key + 1, 1, 0, false, 0}, // another room
                                           corvane::PunchMsg{key, 1, 2, false, 0},     // for somebody else
                                           corvane::PunchMsg{key, 1, 0, false, 0},     // he lives elsewhere
                                           corvane::PunchMsg{key, 0, 0, false, 0},  // from the host himself
                                           corvane::PunchMsg{key, 9, 0, false, 0}}) // from nobody
        stranger.sendTo(at, encode(punch));
    run(50);
    std::vector<u8> answer;
    EXPECT_FALSE(stranger.receiveFrom(at, answer));
    EXPECT_TRUE(heard[0].empty());
    EXPECT_EQ(host.pathSummary(), "direct");
    EXPECT_EQ(host.memberOf(1), -1);

    // After 6.5 s the host has fallen back to the relay. A punch in member 1's name from another
    // address must not become the direct path now that the place is free.
    members[1]->punchEnabled = false;
    run(6500);
    stranger.sendTo(server.rooms.begin()->second.members[0].info.publicAddress,
                    encode(corvane::PunchMsg{key, 1, 0, true, 0}));
    run(50);
    EXPECT_EQ(host.pathSummary(), "relay"); // and takes nobody's place
}
