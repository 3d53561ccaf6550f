// Games on the local network: a host announces his by broadcast, and whoever looks for games asks for them.
#pragma once

#include "net/messages.h"
#include "net/transport.h"

#include <string>
#include <vector>

namespace vyr::net {

struct LanGame {
    std::string address{}; // where it was heard, "192.168.1.20:47100"; never sent
    u16 port = 0;          // 0: that from which the announcement came
    u32 protocol = kProtocol;
    std::string hostName{};
    std::string title{}; // of the map or mission
    u8 mode = 0;         // LobbyMode
    int players = 0, maxPlayers = 0;
};

std::vector<u8> encodeQuery();
std::vector<u8> encodeBeacon(const LanGame& game);
LanGame decodeBeacon(Bytes datagram);

class LanBeacon {
public:
    LanBeacon();
    void tick(u64 now, Bytes beacon); // once a frame; sends every two seconds

private:
    corvane::UdpSocket socket_;
    u64 lastSent_ = 0;
};

class LanScanner {
public:
    struct Found {
        LanGame game;
        u64 lastHeard = 0;
    };

    LanScanner();
    bool ok() const { return socket_.isOpen(); }
    void poll(u64 now);
    void ask() { lastQuery_ = 0; } // at the next poll, not only every two seconds

    std::vector<Found> found; // by address

private:
    void hear(const corvane::Endpoint& from, Bytes datagram, u64 now);

    corvane::UdpSocket socket_;
    u64 lastQuery_ = 0;
};

} // namespace vyr::net
