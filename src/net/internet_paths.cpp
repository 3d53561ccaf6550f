// How datagrams reach the other members of a room: directly, or through the server.
#include "net/internet_transport.h"

#include <algorithm>
#include <array>

namespace vyr::net {

using corvane::PunchMsg;
using corvane::RvType;

namespace {

constexpr u64 kPunchWindowMs = 4000, kPunchMs = 150, kProbeMs = 1000, kDirectLostMs = 5000, kServiceMs = 5;

} // namespace

InternetTransport::Path InternetTransport::path(int peer) const {
    return knownPeer(peer) ? peers_[static_cast<std::size_t>(peer)].path : Connecting;
}

int InternetTransport::rttMs(int peer) const {
    if (!knownPeer(peer)) return -1;
    const Peer& each = peers_[static_cast<std::size_t>(peer)];
    return each.path == Direct ? each.rttDirectMs : each.rttRelayMs;
}

std::string InternetTransport::pathSummary() const {
    struct Kind {
        const char* name;
        Path path;
    };
    std::string text;
    // Kinds without a peer are left out, and a kind that holds all the peers is named without a
    // number: three direct peers give "direct", two direct and one relayed give "direct 2, relay
    // 1".
    for (const auto& [name, kind] :
         std::array{Kind{"direct", Direct}, Kind{"relay", Relayed}, Kind{"connecting", Connecting}}) {
        const auto count = std::ranges::count(peers_, kind, &Peer::path);
        if (count > 0 && count == std::ssize(peers_)) return name;
        if (count > 0) text += (text.empty() ? "" : ", ") + std::string(name) + " " + std::to_string(count);
    }
    return text.empty() ? "none" : text;
}

// --- Looking for direct paths ------------------------------------------------------------------------------

void InternetTransport::probe(const Peer& peer, bool viaRelay) {
    const std::vector<u8> punch =
        encode(PunchMsg{roomKey_, memberId_, peer.member, false, static_cast<u32>(now())});
    if (viaRelay) {
        sendServer(corvane::encodeRelaySend(sessionId_, peer.member, punch));
        return;
    }
    socket_.sendTo(peer.publicAddress, punch);
    for (const corvane::Endpoint& candidate : peer.candidates)
        if (candidate != peer.publicAddress) socket_.sendTo(candidate, punch);
}

void InternetTransport::servicePeer(Peer& peer, u64 time) {
    if (peer.path == Direct) {
        // lastDirectMs moves on with punch replies and, through senderOf(), with game datagrams
        // from directAddress, so either keeps the path alive.
        if (time - peer.lastDirectMs > kDirectLostMs) {
            peer.path = Relayed;
            // Zero lets the next call probe the peer's addresses at once, instead of waiting out
            // the rest of kProbeMs.
            peer.lastPingMs = 0;
        } else if (time - peer.lastPingMs >= kProbeMs) {
            peer.lastPingMs = time;
            socket_.sendTo(peer.directAddress,
                           encode(PunchMsg{roomKey_, memberId_, peer.member, false, static_cast<u32>(time)}));
        }
        return;
    }
    if (state == InRoom && time - peer.lastRelayProbeMs >= kProbeMs) {
        peer.lastRelayProbeMs = time;
        probe(peer, true);
    }
    // Relayed does not end the search: within the window punches go out every 150 ms, later every
    // 1000 ms, and a late reply can still make the path direct.
    if (!punchEnabled || time - peer.punchStartMs > kPunchWindowMs) peer.path = Relayed;
    if (punchEnabled && time - peer.lastPingMs >= (peer.path == Connecting ? kPunchMs : kProbeMs)) {
        peer.lastPingMs = time;
        probe(peer, false);
    }
}

void InternetTransport::hearPunch(const corvane::Endpoint& from, std::span<const u8> datagram,
                                  bool viaRelay) {
    // With punching off, punches that come directly are dropped, but relayed ones are still
    // answered, as the round trip through the server is measured with them.
    if ((!viaRelay && !punchEnabled) || state != InRoom) return;
    const PunchMsg punch = corvane::decodePunch(datagram);
    if (punch.roomKey != roomKey_ || punch.to != memberId_ || punch.from == memberId_) return;
    const int number = peerOfMember(punch.from, false);
    if (number < 0) return;
    Peer& peer = peers_[static_cast<std::size_t>(number)];
    // From elsewhere his datagrams would not be known as his, and anybody in the room could take his place:
    // they go on by way of the server.
    if (!viaRelay && !peer.livesAt(from)) return;
    if (!punch.reply) {
        // The sender's own timeMs goes back unchanged, so he measures the round trip on his clock
        // alone and the two clocks need not agree.
        const std::vector<u8> answer = encode(PunchMsg{roomKey_, memberId_, punch.from, true, punch.timeMs});
        if (viaRelay)
            sendServer(corvane::encodeRelaySend(sessionId_, punch.from, answer));
        else
            socket_.sendTo(from, answer);
        return;
    }
    const u64 time = now();
    // Subtracting in 32 bits survives the wrap of the shortened time: sent at 0xFFFFFFF0 and back
    // at 0x00000014 gives 0x24, or 36 ms.
    const int roundTrip = static_cast<int>(static_cast<u32>(time) - punch.timeMs);
    if (viaRelay) {
        peer.rttRelayMs = roundTrip;
        return;
    }
    peer.rttDirectMs = roundTrip;
    if (peer.path != Direct) {
        peer.path = Direct;
        peer.directAddress = from;
    }
    // Several addresses of one peer may answer, but the first stays in use. Replies from the
    // others do not refresh lastDirectMs, or a dead directAddress might never time out.
    if (from == peer.directAddress) peer.lastDirectMs = time;
}

// --- Datagrams of the game ---------------------------------------------------------------------------------

void InternetTransport::send(int peer, std::span<const u8> datagram) {
    if (!knownPeer(peer) || left_) return;
    const Peer& to = peers_[static_cast<std::size_t>(peer)];
    // A direct path works without the server, hence no check of state here. Without such a path, a
    // datagram sent outside the room is dropped silently.
    if (to.path == Direct) {
        socket_.sendTo(to.directAddress, datagram);
        directBytes += datagram.size();
    } else if (state == InRoom) {
        sendServer(corvane::encodeRelaySend(sessionId_, to.member, datagram));
        relayedBytes += datagram.size();
    }
}

bool InternetTransport::Peer::livesAt(const corvane::Endpoint& address) const {
    return known && (address == publicAddress || std::ranges::contains(candidates, address));
}

// Which peer sends directly from there; -1: a stranger. What a member says of his addresses counts less than
// where one has answered.
int InternetTransport::senderOf(const corvane::Endpoint& from) {
    int sender = -1;
    for (int i = 0; i < std::ssize(peers_); ++i) {
        Peer& peer = peers_[static_cast<std::size_t>(i)];
        if (peer.path == Direct && from == peer.directAddress) {
            peer.lastDirectMs = now();
            return i;
        }
        // Only a provisional match: a later peer may already be Direct from this address, and then
        // he wins.
        if (sender < 0 && peer.livesAt(from)) sender = i;
    }
    return sender;
}

bool InternetTransport::receive(int& peer, std::vector<u8>& datagram) {
    if (!socket_.isOpen()) return false;
    // Punches, server messages and datagrams from strangers are used up here without returning, so
    // the caller gets true only with a datagram to read and its sender in peer.
    for (corvane::Endpoint from; socket_.receiveFrom(from, datagram);) {
        try {
            if (from == serverAddress_) {
                if (hearServer(peer, datagram)) return true;
            } else if (const auto type = corvane::rvType(datagram)) {
                if (type == RvType::Punch) hearPunch(from, datagram, false);
            } else if (punchEnabled) {
                peer = senderOf(from);
                if (peer >= 0) return true;
            }
        } catch (const corvane::DecodeError&) { // damaged, or not meant for us
        }
    }
    // Reached only when the socket has nothing more, so a caller has to go on until false, or
    // registrations and probes stop.
    if (now() - lastServiceMs_ >= kServiceMs) service();
    return false;
}

} // namespace vyr::net
