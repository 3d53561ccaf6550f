// The players of an online game: members of a room on a rendezvous server. Each pair tries to reach each
// other directly; until that works, and whenever it fails, the server carries their datagrams.
#pragma once

#include "net/messages.h"
#include "net/transport.h"
#include "rendezvous/messages.h"

#include <functional>
#include <string>
#include <vector>

namespace vyr::net {

struct OnlineRoom { // a host's, as others see it in the list
    std::string name{}, map{}, version{}, password{};
    bool publicRoom = true;
    bool joinable = true; // not started
    u8 mode = 0;
    u8 players = 1, capacity = 2;
    std::vector<u8> roster{}; // a byte for each seated human
};

std::string onlineServerUnavailable(const std::string& server);

class InternetTransport : public Transport {
public:
    enum Role { None, Host, Joiner };
    enum State { Idle, Registering, InRoom, Failed };
    enum Path { Connecting, Direct, Relayed };

    InternetTransport();
    ~InternetTransport() override { leave(); }

    // Then either host or join.
    bool open(const std::string& serverText, std::string& failure);
    void host(const OnlineRoom& description);
    void join(const std::string& text, const std::string& password);
    void leave();

    // A host's, whenever they may have changed.
    void updateRoom(int players, int capacity, bool joinable);
    void setRoomDetails(u8 mode, const std::string& map, const std::vector<u8>& roster);

    void send(int peer, std::span<const u8> datagram) override;
    bool receive(int& peer, std::vector<u8>& datagram) override; // also does what is due
    std::string peerName(int peer) const override;
    std::string meshAddress(int peer) const override;
    bool relayed(int peer) const override { return path(peer) != Direct; }
    std::function<int(const std::string& address)> meshResolver(); // from mesh addresses to peers

    int memberOf(int peer) const; // -1: no such peer
    int peerForMember(int member);
    Path path(int peer) const;
    int rttMs(int peer) const; // -1: not known
    std::string pathSummary() const;
    bool serverLost() const; // direct paths go on without it

    State state = Idle;
    Role role = None;
    std::string error; // why it failed
    std::string server, region, roomCode;
    OnlineRoom room;
    bool punchEnabled;          // off: everything goes through the server
    std::function<u64()> clock; // ms; empty: the system's
    u64 relayedBytes = 0, directBytes = 0;

private:
    struct Peer {
        u8 member = 0;
        bool known = false; // the server has told the addresses
        corvane::Endpoint publicAddress{};
        std::vector<corvane::Endpoint> candidates{};
        Path path = Connecting;
        corvane::Endpoint directAddress{}; // the first to answer
        u64 punchStartMs = 0, lastPingMs = 0, lastDirectMs = 0, lastRelayProbeMs = 0;
        int rttDirectMs = -1, rttRelayMs = -1;

        bool livesAt(const corvane::Endpoint& address) const; // as the server tells
    };

    u64 now() const;
    void fail(std::string why);

    // The room (internet_transport.cpp)
    void sendServer(std::span<const u8> datagram) { socket_.sendTo(serverAddress_, datagram); }
    void sendRegistration();
    std::vector<corvane::Endpoint> localCandidates() const;
    int peerOfMember(u8 member, bool create);
    void learn(Peer& peer, const corvane::MemberInfo& info);
    void enterRoom(const std::string& code, const std::string& inRegion, u64 key, u8 self);
    bool refused(corvane::RvError code);
    // True when it carried a datagram of the game, which then stands in the place of the datagram.
    bool hearServer(int& peer, std::vector<u8>& datagram);
    void service();

    // Paths to the other members (internet_paths.cpp)
    bool knownPeer(int peer) const { return peer >= 0 && peer < static_cast<int>(peers_.size()); }
    void probe(const Peer& peer, bool viaRelay);
    void servicePeer(Peer& peer, u64 time);
    void hearPunch(const corvane::Endpoint& from, std::span<const u8> datagram, bool viaRelay);
    int senderOf(const corvane::Endpoint& from);

    corvane::UdpSocket socket_;
    corvane::Endpoint serverAddress_;
    std::string joinCode_;
    u64 sessionId_, roomKey_ = 0, passwordHash_ = 0;
    u8 memberId_ = 0; // the host is 0
    bool roomDirty_ = false, left_ = false;
    u64 registerStartMs_ = 0, lastRegistrationMs_ = 0, lastServerHeardMs_ = 0, lastServiceMs_ = 0;
    std::vector<Peer> peers_;
};

} // namespace vyr::net
