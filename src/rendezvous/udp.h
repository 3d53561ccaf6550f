// IPv4 datagrams. Nothing here waits except the look-up of a name.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace corvane {

struct Endpoint {         // 0 in either: none
    std::uint32_t ip = 0; // the first number of the dotted form is the highest byte
    std::uint16_t port = 0;

    bool operator==(const Endpoint&) const = default;
    bool valid() const { return ip != 0 && port != 0; }
    std::string ipStr() const;
    std::string str() const; // "10.0.0.5:47100"
};

// "HOST" or "HOST:PORT". Without a valid port the default one stays.
bool splitHostPort(std::string_view text, std::string& host, std::uint16_t& port, std::uint16_t defaultPort);
// May wait for the system to look up a name.
bool resolveHost(const std::string& host, std::uint32_t& ip, std::string& error);
bool resolveEndpoint(const std::string& text, std::uint16_t defaultPort, Endpoint& endpoint,
                     std::string& error);
// Of this machine, without the loopback; link-local ones only on request.
std::vector<std::uint32_t> localIPv4Addresses(bool linkLocal = false);
// Of each network that this machine is in.
std::vector<std::uint32_t> broadcastAddresses();

class UdpSocket {
public:
    static constexpr std::size_t kLargest = 65'507; // bytes in a datagram; larger ones are not sent

    UdpSocket() = default;
    ~UdpSocket() { close(); }
    UdpSocket(const UdpSocket&) = delete;
    UdpSocket& operator=(const UdpSocket&) = delete;

    // Port 0: any free one. Shared sockets may broadcast, and several programs can listen on their port.
    bool open(std::uint16_t port, std::string& error, std::uint32_t bindAddress = 0, bool shared = false);
    void close();
    bool isOpen() const { return socket_ >= 0; }
    std::uint16_t localPort() const; // 0 while closed

    // From an address of this machine. Without one, or once it is gone, the system chooses.
    void sendTo(const Endpoint& to, std::span<const std::uint8_t> datagram, std::uint32_t address = 0);
    bool receiveFrom(Endpoint& from, std::vector<std::uint8_t>& datagram); // false: nothing waits

    std::uint32_t calledAt = 0; // the address of this machine at which the last datagram arrived

private:
    int socket_ = -1;
    std::vector<std::uint8_t> buffer_;
};

} // namespace corvane
