/*
 * Exchanges datagrams over one UDP socket and numbers the far ends by their index in peers_.
 * Entries are appended and not removed, so a number keeps its meaning. receive() notes which local
 * address a peer called, and send() hands it to the socket for the answer.
 */
#include "net/transport.h"

#include <algorithm>

namespace vyr::net {

static constexpr std::size_t kMostPeers = 1000; // strangers may not fill the memory

int UdpTransport::find(const corvane::Endpoint& endpoint) const {
    const auto found = std::ranges::find(peers_, endpoint);
    return found == peers_.end() ? -1 : static_cast<int>(found - peers_.begin());
}

int UdpTransport::addPeer(const std::string& host, std::uint16_t port, std::string& error) {
    corvane::Endpoint endpoint{.port = port};
    if (!corvane::resolveHost(host, endpoint.ip, error)) return -1;
    // A known endpoint keeps its number. The limit kMostPeers holds for strangers in receive() and
    // not here.
    if (const int peer = find(endpoint); peer >= 0) return peer;
    peers_.push_back({endpoint});
    return static_cast<int>(peers_.size()) - 1;
}

void UdpTransport::send(int peer, std::span<const std::uint8_t> datagram) {
    if (!known(peer)) return;
    const Peer& to = peers_[static_cast<std::size_t>(peer)];
    socket_.sendTo(to, datagram, to.calledAt);
}

bool UdpTransport::receive(int& peer, std::vector<std::uint8_t>& datagram) {
    corvane::Endpoint from;
    while (socket_.receiveFrom(from, datagram)) {
        peer = find(from);
        if (peer < 0 && acceptNewPeers && peers_.size() < kMostPeers) {
            peer = static_cast<int>(peers_.size());
            peers_.push_back({from});
        }
        // A datagram from a stranger who is not admitted is dropped and the next one read, so
        // false means that the socket gave nothing more.
        if (peer < 0) continue;
        peers_[static_cast<std::size_t>(peer)].calledAt = socket_.calledAt;
        return true;
    }
    return false;
}

std::string UdpTransport::peerName(int peer) const {
    return known(peer) ? peers_[static_cast<std::size_t>(peer)].str() : "";
}

std::vector<std::string> localAddresses() {
    std::vector<std::string> texts;
    for (const std::uint32_t ip : corvane::localIPv4Addresses(true))
        texts.push_back(corvane::Endpoint{ip, 0}.ipStr());
    return texts;
}

} // namespace vyr::net
