/*
 * Sends and receives IPv4 datagrams through a non-blocking socket, and turns host names and
 * network interfaces into addresses. Addresses and ports are in host byte order except inside the
 * system's structures, and are converted where those are filled or read. Until open succeeds,
 * sendTo and receiveFrom return without doing anything. receiveFrom notes in calledAt at which
 * local address a datagram came in; handed to sendTo, it lets the answer leave from that same
 * address.
 */
#include "rendezvous/udp.h"

#include <algorithm>
#include <arpa/inet.h>
#include <cerrno>
#include <charconv>
#include <cstring>
#include <fcntl.h>
#include <ifaddrs.h>
#include <net/if.h>
#include <netdb.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

namespace corvane {

namespace {

sockaddr_in socketAddress(std::uint32_t ip, std::uint16_t port) {
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_port = htons(port);
    address.sin_addr.s_addr = htonl(ip);
    return address;
}

const sockaddr* generic(const sockaddr_in& address) {
    return reinterpret_cast<const sockaddr*>(&address);
}

// A cmsghdr and what it tells: at which address of this machine a datagram arrives, or from which it leaves.
struct Control {
    // The members must lie as in the system's header followed by its data. On 64-bit Linux that is
    // 16 bytes of header and 12 of in_pktinfo, so size is 28 and the whole is padded to 32.
    std::size_t size = CMSG_LEN(sizeof(in_pktinfo));
    int level = IPPROTO_IP, type = IP_PKTINFO;
    in_pktinfo info{};
};
static_assert(sizeof(Control) == CMSG_SPACE(sizeof(in_pktinfo)));

} // namespace

std::string Endpoint::ipStr() const {
    std::string text;
    for (int shift = 24; shift >= 0; shift -= 8)
        text += std::to_string(ip >> shift & 255) + (shift > 0 ? "." : "");
    return text;
}

std::string Endpoint::str() const {
    return ipStr() + ":" + std::to_string(port);
}

bool splitHostPort(std::string_view text, std::string& host, std::uint16_t& port, std::uint16_t defaultPort) {
    port = defaultPort;
    const std::size_t colon = text.rfind(':');
    host = text.substr(0, colon);
    if (colon == std::string_view::npos) return !host.empty();
    const std::string_view digits = text.substr(colon + 1);
    // At most five digits, so the value stays far below the limit of 32 bits.
    const bool number = !digits.empty() && digits.size() <= 5 &&
                        std::ranges::all_of(digits, [](char c) { return c >= '0' && c <= '9'; });
    std::uint32_t value = 0;
    if (number) std::from_chars(digits.data(), digits.data() + digits.size(), value);
    // A port that is empty or no number leaves value at 0 and fails here too, as does 70000. The
    // host is already set by then, and port still holds the default.
    if (value < 1 || value > 65535) return false;
    port = static_cast<std::uint16_t>(value);
    return !host.empty();
}

bool resolveHost(const std::string& host, std::uint32_t& ip, std::string& error) {
    addrinfo hints{}, *found = nullptr;
    hints.ai_family = AF_INET;
    // With one socket type asked for, an address is not listed again for each of the others.
    hints.ai_socktype = SOCK_DGRAM;
    const bool reserved = host.ends_with(".invalid"); // never exists: no need to ask the network
    if (reserved || getaddrinfo(host.c_str(), nullptr, &hints, &found) != 0 || !found) {
        error = "cannot find the address of \"" + host + "\"";
        return false;
    }
    sockaddr_in address{};
    // Only the first address found is used. The hints ask for IPv4, so it is a sockaddr_in; it
    // must be copied before the list is freed.
    std::memcpy(&address, found->ai_addr, sizeof address);
    freeaddrinfo(found);
    ip = ntohl(address.sin_addr.s_addr);
    return true;
}

bool resolveEndpoint(const std::string& text, std::uint16_t defaultPort, Endpoint& endpoint,
                     std::string& error) {
    std::string host;
    std::uint16_t port = 0;
    if (!splitHostPort(text, host, port, defaultPort)) {
        error = "bad address \"" + text + "\" (HOST or HOST:PORT)";
        return false;
    }
    if (!resolveHost(host, endpoint.ip, error)) return false;
    // Set only after the look-up, so a failure leaves the endpoint as it was.
    endpoint.port = port;
    return true;
}

// Of each interface its own address, or the one that reaches everybody in its network.
static std::vector<std::uint32_t> interfaceAddresses(bool everybody) {
    std::vector<std::uint32_t> addresses;
    ifaddrs* interfaces = nullptr;
    if (getifaddrs(&interfaces) != 0) return addresses;
    const auto number = [](const sockaddr* of) {
        sockaddr_in address{};
        std::memcpy(&address, of, sizeof address);
        return ntohl(address.sin_addr.s_addr);
    };
    for (const ifaddrs* each = interfaces; each; each = each->ifa_next) {
        // An interface without an address has a null pointer here.
        if (!each->ifa_addr || each->ifa_addr->sa_family != AF_INET) continue;
        if (everybody && (!(each->ifa_flags & IFF_BROADCAST) || !each->ifa_netmask)) continue;
        const std::uint32_t others = everybody ? ~number(each->ifa_netmask) : 0;
        addresses.push_back(number(each->ifa_addr) | others);
    }
    freeifaddrs(interfaces);
    return addresses;
}

std::vector<std::uint32_t> localIPv4Addresses(bool linkLocal) {
    std::vector<std::uint32_t> addresses = interfaceAddresses(false);
    // Drops 127.x.x.x and, unless wanted, 169.254.x.x, which is 0xa9fe in the upper 16 bits.
    std::erase_if(addresses,
                  [=](std::uint32_t ip) { return ip >> 24 == 127 || (!linkLocal && ip >> 16 == 0xa9fe); });
    return addresses;
}

// Two addresses in one network give the same result twice.
std::vector<std::uint32_t> broadcastAddresses() {
    return interfaceAddresses(true);
}

bool UdpSocket::open(std::uint16_t port, std::string& error, std::uint32_t bindAddress, bool shared) {
    // Reopening releases the old socket first. As socket_ is set only at the end, a failed open
    // leaves the object closed.
    close();
    const int made = ::socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, IPPROTO_UDP);
    if (made < 0) {
        error = std::string("cannot create a UDP socket: ") + std::strerror(errno);
        return false;
    }
    const auto set = [made](int option, int value) {
        setsockopt(made, SOL_SOCKET, option, &value, sizeof value);
    };
    if (shared) {
        set(SO_BROADCAST, 1);
        // Both options must be set before bind to have an effect on it. With port 0 the system
        // picks a free port, so there is none to share.
        if (port != 0) set(SO_REUSEADDR, 1), set(SO_REUSEPORT, 1);
    }
    const sockaddr_in address = socketAddress(bindAddress, port);
    if (bind(made, generic(address), sizeof address) != 0) {
        // The text is made before the socket is closed, since closing may change errno.
        error = "cannot use UDP port " + std::to_string(port) + ": " + std::strerror(errno);
        ::close(made);
        return false;
    }
    // Makes receiveFrom return false instead of waiting when nothing has arrived.
    fcntl(made, F_SETFL, fcntl(made, F_GETFL) | O_NONBLOCK);
    const int on = 1;
    // Asks the system to tell with each datagram at which local address it arrived; calledAt
    // depends on it.
    setsockopt(made, IPPROTO_IP, IP_PKTINFO, &on, sizeof on);
    set(SO_RCVBUF, 1 << 20);
    set(SO_SNDBUF, 1 << 20);
    socket_ = made;
    // More than the largest UDP payload over IPv4, 65,507 bytes, so no datagram is cut off.
    buffer_.resize(65'536);
    return true;
}

void UdpSocket::close() {
    if (socket_ >= 0) ::close(socket_);
    // Makes a second close harmless, such as the destructor's after an explicit one.
    socket_ = -1;
}

// Asks the system, so after an open with port 0 it gives the port that was picked.
std::uint16_t UdpSocket::localPort() const {
    sockaddr_in address{};
    socklen_t size = sizeof address;
    if (socket_ < 0 || getsockname(socket_, reinterpret_cast<sockaddr*>(&address), &size) != 0) return 0;
    return ntohs(address.sin_port);
}

void UdpSocket::sendTo(const Endpoint& to, std::span<const std::uint8_t> datagram, std::uint32_t address) {
    if (socket_ < 0 || !to.valid() || datagram.size() > kLargest) return;
    sockaddr_in other = socketAddress(to.ip, to.port);
    // iovec has no const form, but sending only reads the bytes.
    iovec bytes{const_cast<std::uint8_t*>(datagram.data()), datagram.size()};
    Control control;
    control.info.ipi_spec_dst.s_addr = htonl(address);
    const msghdr message{&other, sizeof other, &bytes, 1, &control, sizeof control, 0};
    // Without an address, or when sending from it fails, the datagram goes out with no source
    // given. Failure of that is not reported.
    if (address == 0 || sendmsg(socket_, &message, MSG_NOSIGNAL) < 0)
        sendto(socket_, datagram.data(), datagram.size(), MSG_NOSIGNAL, generic(other), sizeof other);
}

bool UdpSocket::receiveFrom(Endpoint& from, std::vector<std::uint8_t>& datagram) {
    if (socket_ < 0) return false;
    sockaddr_in address{};
    iovec bytes{buffer_.data(), buffer_.size()};
    Control control;
    msghdr message{&address, sizeof address, &bytes, 1, &control, sizeof control, 0};
    ssize_t size = 0;
    do { // a refused connection only tells of an earlier datagram to a closed port
        size = recvmsg(socket_, &message, 0);
    } while (size < 0 && errno == ECONNREFUSED);
    if (size < 0) return false;
    from = {ntohl(address.sin_addr.s_addr), ntohs(address.sin_port)};
    // Control starts zeroed, so this is 0 if the system told no address, and sendTo takes 0 as no
    // choice.
    calledAt = ntohl(control.info.ipi_spec_dst.s_addr);
    // A datagram may be empty: size 0 still counts as received.
    datagram.assign(buffer_.begin(), buffer_.begin() + size);
    return true;
}

} // namespace corvane
