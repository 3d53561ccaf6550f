// Real sockets on this machine.
#include "net/lan_discovery.h"
#include "net/transport.h"
#include "support/port.h"

#include <gtest/gtest.h>

#include <format>
#include <thread>

using namespace vyr::net;

namespace {

// Asks up to 10'000 times, 5 ms apart, so it gives up after some 50 seconds. It stops at the first
// success, which matters when the question itself takes a datagram out of the socket.
bool await(const auto& happened) {
    for (int i = 0; i < 10'000; ++i) {
        if (happened()) return true;
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
    return false;
}

} // namespace

TEST(Udp, HostAndPortAreSplitAtTheLastColon) {
    struct Case {
        const char *text, *host;
        int port;
        bool ok;
    };
    // Without a port the given 9 holds. A port that cannot be used fails but leaves the host and
    // the 9 in place, and a missing host fails even where the port is good.
    for (const auto& [text, host, port, ok] :
         {Case{"host", "host", 9, true}, Case{"10.0.0.5:47100", "10.0.0.5", 47100, true},
          Case{"a:b:7", "a:b", 7, true}, Case{"host:", "host", 9, false}, Case{"host:0", "host", 9, false},
          Case{"host:65536", "host", 9, false}, Case{"host:123456", "host", 9, false},
          Case{"host:1a", "host", 9, false}, Case{":47200", "", 47200, false}, Case{"", "", 9, false}}) {
        std::string found;
        std::uint16_t at = 0;
        EXPECT_EQ(splitHostPort(text, found, at, 9), ok) << text;
        EXPECT_EQ(found, host) << text;
        EXPECT_EQ(at, port) << text;
    }
}

TEST(Udp, AHostLearnsItsPeersFromTheirFirstDatagram) {
    UdpTransport host, player;
    std::string error;
    ASSERT_TRUE(host.open(0, error)) << error;
    ASSERT_TRUE(player.open(0, error)) << error;
    UdpTransport second;
    EXPECT_FALSE(second.open(host.localPort(), error));
    EXPECT_NE(error.find("cannot use UDP port"), std::string::npos);
    // Not the address from which the system would answer by itself.
    EXPECT_EQ(player.addPeer("127.0.0.2", host.localPort(), error), 0);
    // The same address again gives the same number, not a second peer.
    EXPECT_EQ(player.addPeer("127.0.0.2", host.localPort(), error), 0);

    int peer = -1;
    std::vector<std::uint8_t> datagram;
    // 65'507 bytes are the most that UDP over IPv4 carries: 65'535 less 20 for the IP header and 8
    // for its own.
    const std::vector<std::uint8_t> large(65'507, 7), tooLarge(65'508, 7);
    player.send(0, large);
    std::this_thread::sleep_for(std::chrono::milliseconds(20));
    // Reading it also takes it away, so what arrives below was sent after the host opened up.
    EXPECT_FALSE(host.receive(peer, datagram)); // a stranger
    host.acceptNewPeers = true;
    player.send(0, tooLarge);
    // The datagram before it is one byte too large, and it must not keep this one from going out.
    player.send(0, large);
    ASSERT_TRUE(await([&] { return host.receive(peer, datagram); }));
    EXPECT_EQ(peer, 0);
    EXPECT_EQ(datagram, large);
    EXPECT_EQ(host.peerName(0), "127.0.0.1:" + std::to_string(player.localPort()));
    host.send(0, large);
    EXPECT_TRUE(await([&] { return player.receive(peer, datagram); }));
    EXPECT_EQ(host.peerName(-1) + host.peerName(1), "");
}

TEST(LanDiscovery, AnnouncedGamesAreFoundAndForgotten) {
    LanScanner scanner;
    ASSERT_TRUE(scanner.ok());
    LanBeacon beacon;
    const LanGame game{.port = vyr::test::ownPort(),
                       .hostName = "Ann",
                       .title = std::string(100, 't'),
                       .mode = 7,
                       .players = 2};
    beacon.tick(1, encodeBeacon(game));
    // Finds this test's own game by its port.
    const auto heard = [&](std::uint64_t now) -> const LanGame* { // others may play on this machine, too
        scanner.poll(now);
        for (const auto& each : scanner.found)
            if (each.game.port == game.port) return &each.game;
        return nullptr;
    };
    ASSERT_TRUE(await([&] { return heard(100) != nullptr; }));
    EXPECT_TRUE(heard(100)->address.ends_with(std::format(":{}", game.port))) << heard(100)->address;
    EXPECT_EQ(heard(100)->hostName, "Ann");
    // Of 100 letters 64 are left, and mode 7 has become 2: what is out of range is cut to fit.
    EXPECT_EQ(heard(100)->title.size(), 64u);
    EXPECT_EQ(heard(100)->mode, 2);
    EXPECT_TRUE(heard(6100));
    // Heard at 100, the game is still listed 6000 ms later. Should a last copy be read at 6100, it
    // would hold until 12'100, hence one more.
    EXPECT_FALSE(heard(12'101)); // an announcement goes more than one way, and the last may come late
}
