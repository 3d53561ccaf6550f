// A joining player's side of the lobby: knocks until the host answers, keeps a copy of the host's state, and
// asks for the row that the player wants. Ends refused, failed, or with the start of the game.
#pragma once

#include "net/lobby_state.h"
#include "net/session.h"
#include "net/transport.h"

#include <functional>
#include <string>
#include <vector>

namespace vyr::net {

class LobbyClient {
public:
    enum Status { Joining, InLobby, Started, Refused, Failed };

    LobbyClient(Transport& transport, int hostPeer, const std::string& name, u64 rulesHash, u64 now,
                u32 answerTimeoutMs = 30'000);

    void poll(u64 now);
    // How the player's own files for a choice of game are condensed into a number; 0: some are missing.
    void setContentResolver(std::function<u64(const LobbySettings&)> resolver);
    void contentChanged() { contentKey_.clear(); } // some files have just come
    void say(const std::string& text);
    void leave();                          // the lobby
    void abort(const std::string& reason); // at any time
    NetConfig config() const;

    Status status = Joining;
    std::string error; // why refused or failed
    LobbyState state;  // the host's
    int you = -1;      // this player's row in it
    LobbyPlayer want;  // the row asked for; set `dirty` after a change
    bool dirty = true;
    bool autoReady = false;
    std::function<int(const std::string& address)> meshResolver; // a peer of the transport, or -1
    std::function<void(MsgType type, Bytes datagram, u64 now)> onTransfer;

private:
    void receive(MsgType type, Bytes datagram, u64 now);
    void takeState(LobbyStateMsg message, u64 now);
    void fail(Status how, std::string why);
    void send(u64 now);

    Transport& transport_;
    const int hostPeer_;
    const u64 rulesHash_;
    const u64 createdAt_;
    const u32 answerTimeoutMs_;
    u64 lastSent_ = 0, lastHeard_ = 0;
    u64 holdUntil_ = 0; // the host's older view does not undo what was just chosen
    bool adopted_ = false;
    u32 readyFor_ = 0;                // the newest state that the player saw before he got ready
    std::vector<std::string> outbox_; // every line written
    u32 chatAck_ = 0;                 // lines that the host has
    std::function<u64(const LobbySettings&)> contentResolver_;
    std::string contentKey_;
    StartMsg start_;
};

} // namespace vyr::net
