// Datagrams to and from the other players, who are small numbers here. Datagrams may be lost, doubled or
// reordered: what uses them copes. A number never changes its meaning.
#pragma once

#include "rendezvous/udp.h"

#include <cstdint>
#include <span>
#include <string>
#include <vector>

namespace vyr::net {

using corvane::splitHostPort;

inline constexpr std::uint16_t kGamePort = 47100, kBeaconPort = 47101;

class Transport {
public:
    virtual ~Transport() = default;

    virtual void send(int peer, std::span<const std::uint8_t> datagram) = 0; // to nobody: nothing
    // Never waits; false when nothing (more) is there.
    virtual bool receive(int& peer, std::vector<std::uint8_t>& datagram) = 0;
    virtual std::string peerName(int peer) const = 0;
    // How another player of the same game reaches this one.
    virtual std::string meshAddress(int peer) const { return peerName(peer); }
    virtual bool relayed(int /*peer*/) const { return false; } // over a slow path
};

// One socket for the local network, and for joining by address.
class UdpTransport : public Transport {
public:
    bool open(std::uint16_t port, std::string& error) { return socket_.open(port, error); }
    std::uint16_t localPort() const { return socket_.localPort(); }
    int addPeer(const std::string& host, std::uint16_t port, std::string& error); // -1: not found

    void send(int peer, std::span<const std::uint8_t> datagram) override;
    bool receive(int& peer, std::vector<std::uint8_t>& datagram) override;
    std::string peerName(int peer) const override;

    bool acceptNewPeers = false; // a host's: strangers become peers with their first datagram

private:
    struct Peer : corvane::Endpoint {
        std::uint32_t calledAt = 0; // an address of this machine: he hears no answer from another
    };

    bool known(int peer) const { return peer >= 0 && peer < static_cast<int>(peers_.size()); }
    int find(const corvane::Endpoint& endpoint) const; // -1: a stranger

    corvane::UdpSocket socket_;
    std::vector<Peer> peers_;
};

// To show to the player.
std::vector<std::string> localAddresses();

} // namespace vyr::net
