#include "net/lan_discovery.h"

#include <algorithm>

namespace vyr::net {

namespace {

constexpr u64 kEveryMs = 2000, kForgottenMs = 6000;
constexpr std::size_t kLongestTitle = 64;
constexpr int kReadAtOnce = 64;
constexpr std::uint32_t kLoopback = 0x7f000001;

// Another program may hold the port: then any other serves, and only answers arrive.
void open(corvane::UdpSocket& socket, u16 port) {
    std::string error;
    if (!socket.open(port, error, 0, true) && port != 0) socket.open(0, error, 0, true);
}

// Broadcasts do not reach a program on the same machine that has no network.
void announce(corvane::UdpSocket& socket, u16 port, Bytes datagram) {
    socket.sendTo({0xffffffff, port}, datagram);
    socket.sendTo({kLoopback, port}, datagram);
}

} // namespace

std::vector<u8> encodeQuery() {
    game::SaveWriter out = header(MsgType::Query);
    out.u32(kProtocol);
    return std::move(out.buf);
}

std::vector<u8> encodeBeacon(const LanGame& game) {
    game::SaveWriter out = header(MsgType::Beacon);
    out.u32(game.protocol);
    out.u16(game.port);
    out.str(cut(game.hostName, kLongestName));
    out.str(cut(game.title, kLongestTitle));
    out.u8(game.mode);
    out.u8(static_cast<u8>(game.players));
    out.u8(static_cast<u8>(game.maxPlayers));
    return std::move(out.buf);
}

LanGame decodeBeacon(Bytes datagram) {
    game::SaveReader in = body(datagram, MsgType::Beacon);
    LanGame game;
    game.protocol = in.u32();
    game.port = in.u16();
    game.hostName = cut(in.str(), kLongestName);
    game.title = cut(in.str(), kLongestTitle);
    game.mode = std::min<u8>(in.u8(), 2);
    game.players = in.u8();
    game.maxPlayers = in.u8();
    return game;
}

LanBeacon::LanBeacon() {
    open(socket_, 0);
}

void LanBeacon::tick(u64 now, Bytes beacon) {
    if (!socket_.isOpen() || (lastSent_ != 0 && now - lastSent_ < kEveryMs)) return;
    lastSent_ = now;
    announce(socket_, kBeaconPort, beacon);
    // Whoever looks for games asks in each network, but only at the usual port.
    if (decodeBeacon(beacon).port != kGamePort)
        for (const std::uint32_t network : corvane::broadcastAddresses())
            socket_.sendTo({network, kBeaconPort}, beacon);
}

LanScanner::LanScanner() {
    open(socket_, kBeaconPort);
}

void LanScanner::poll(u64 now) {
    if (!ok()) return;
    if (lastQuery_ == 0 || now - lastQuery_ >= kEveryMs) {
        lastQuery_ = now;
        announce(socket_, kGamePort, encodeQuery());
        // That leaves only where the internet is: nowhere without a router, or into a VPN. Hosts are asked
        // there, and do not announce themselves: one with cable and Wi-Fi would stand in the list twice.
        for (const std::uint32_t network : corvane::broadcastAddresses())
            socket_.sendTo({network, kGamePort}, encodeQuery());
    }
    corvane::Endpoint from;
    std::vector<u8> datagram;
    for (int i = 0; i < kReadAtOnce && socket_.receiveFrom(from, datagram); ++i) {
        try {
            if (messageType(datagram) == MsgType::Beacon) hear(from, datagram, now);
        } catch (const game::SaveError&) { // not one of ours
        }
    }
    std::erase_if(found, [now](const Found& entry) { return now - entry.lastHeard > kForgottenMs; });
    std::ranges::sort(found, {}, [](const Found& entry) { return entry.game.address; });
}

void LanScanner::hear(const corvane::Endpoint& from, Bytes datagram, u64 now) {
    LanGame game = decodeBeacon(datagram);
    if (game.port == 0) game.port = from.port;
    // A host on this computer is heard by way of each network: that is one game.
    const bool here = std::ranges::contains(corvane::localIPv4Addresses(true), from.ip);
    game.address = corvane::Endpoint{here ? kLoopback : from.ip, game.port}.str();
    const auto known = std::ranges::find(found, game.address, [](const Found& e) { return e.game.address; });
    if (known == found.end())
        found.push_back({std::move(game), now});
    else
        *known = {std::move(game), now};
}

} // namespace vyr::net
