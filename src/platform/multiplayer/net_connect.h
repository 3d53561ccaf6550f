// The platform's side of a network game: from hosting or joining until its first tick.
#pragma once

#include "net/lan_discovery.h"
#include "net/lobby_client.h"
#include "net/lobby_host.h"
#include "net/session.h"
#include "net/transport.h"
#include "platform/multiplayer/file_exchange.h"
#include "platform/multiplayer/online_rooms.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

namespace vyr::platform {

// What the running game gets. Its end tells the other players, for at most two seconds.
struct NetGame {
    ~NetGame();

    std::unique_ptr<net::Transport> transport;
    net::InternetTransport* online = nullptr; // the same, in an online room
    std::unique_ptr<net::NetSession> session;
    std::string reportDir; // for desync reports
};

class NetConnect {
public:
    // These return null with a reason.
    static std::unique_ptr<NetConnect> host(const net::LobbySettings& settings, const net::LobbyPlayer& me,
                                            std::uint16_t port, std::uint64_t rulesHash, std::string& error);
    static std::unique_ptr<NetConnect> join(const std::string& address, const std::string& name,
                                            std::uint64_t rulesHash, std::uint64_t now, std::string& error);
    static std::unique_ptr<NetConnect> hostOnline(const net::LobbySettings& settings,
                                                  const net::LobbyPlayer& me, const OnlineHost& wanted,
                                                  std::uint64_t rulesHash, std::string& error);
    static std::unique_ptr<NetConnect> joinOnline(const std::string& server, const std::string& roomCode,
                                                  const std::string& password, const std::string& name,
                                                  std::uint64_t rulesHash, std::uint64_t now,
                                                  std::string& error, bool relayOnly);
    ~NetConnect();
    NetConnect(const NetConnect&) = delete;
    NetConnect& operator=(const NetConnect&) = delete;

    void attachContent(const std::string& dataDir); // right after the start: whose files are compared
    void poll(std::uint64_t now);
    std::vector<std::string> statusLines() const;
    std::string inviteLink() const; // of the online room, once there is one
    void leave();
    void abort(const std::string& reason); // a joined player's

    bool started() const;
    const net::LobbyState& lobby() const { return lobbyHost ? lobbyHost->state : lobbyClient->state; }
    game::MpStart start() const;
    // Seed 0: any.
    bool hostStart(const std::string& dataDir, std::uint32_t seed);
    // Goes on with a saved network game; without a path with a new one.
    bool hostLoad(const std::string& path, std::string& error);
    std::unique_ptr<NetGame> takeGame(std::uint64_t now); // once started

    std::unique_ptr<net::LobbyHost> lobbyHost; // one of the two
    std::unique_ptr<net::LobbyClient> lobbyClient;
    net::InternetTransport* online = nullptr; // in an online room
    std::unique_ptr<FileExchange> files;      // once there is content
    std::string targetText;                   // whom a joined player talks to
    std::string error;                        // empty while all is well
    std::uint16_t localPort = 0;
    std::string resumePath; // the saved game that it goes on with

private:
    NetConnect() = default;
    void findSave();
    // online_rooms.cpp
    void pollOnline();
    void describeRoom(std::vector<std::uint8_t> houses, bool joinable);

    std::unique_ptr<net::Transport> transport_;
    int hostPeer_ = -1; // a joined player's
    std::unique_ptr<net::LanBeacon> beacon_;
    std::vector<net::OnlineRegion> regions_; // an online host's
    bool left_ = false;
    std::uint64_t seenSave_ = 0;
    std::optional<net::LobbySettings> settingsBeforeLoad_;
};

} // namespace vyr::platform
