// The host's side of the lobby: admits players, applies what they ask for under the lobby's rules, sends the
// state to all, and starts the game. The owner calls poll once a frame with a clock in milliseconds.
#pragma once

#include "net/lobby_state.h"
#include "net/session.h"
#include "net/transport.h"

#include <functional>
#include <string>
#include <vector>

namespace vyr::net {

class LobbyHost {
public:
    using ContentResolver = std::function<u64(const LobbySettings&)>;

    LobbyHost(Transport& transport, LobbySettings settings, LobbyPlayer hostRow, u64 rulesHash);

    void poll(u64 now);
    // How the host's own files are condensed into a number.
    void setContentResolver(ContentResolver resolver);
    // The pages changed the state. Other settings make everybody confirm again.
    void changed(bool settings);
    int mostHumans() const; // that the lobby takes, the host among them
    bool roomForComputer() const;
    bool addComputer();
    void fitToMap(); // after another was chosen: surplus computer players and start positions go
    void removeRow(int row);
    void say(const std::string& text);
    std::vector<u8> beacon(u16 port) const; // announces the game on the local network

    bool beginBriefing();
    void hostBriefed();
    void cancelBriefing();
    bool beginMovies();
    void hostMovieDone();
    void cancelMovies();

    bool start(u32 seed, u64 dataHash);
    NetConfig config() const;
    void close(); // politely, before the start

    LobbyState state;
    bool started = false;
    std::vector<std::string> events{"Hosting"}; // for the page's log
    std::function<void(int peer, MsgType type, Bytes datagram, u64 now)> onTransfer;

    int autoStartHumans = 0; // start by itself with this many players; 0: never
    u32 autoStartSeed = 1;
    u64 autoStartDataHash = 0;

private:
    struct Client { // beside every row
        int peer = -1;
        u32 chatAck = 0;
        u64 lastHeard = 0, lastSent = 0;
        std::vector<u8> startMessage{};
        int seat = -1;
        bool left = false; // after the start
    };

    void touch();
    void refreshContent();
    int rowOfPeer(int peer) const;
    int humanCount() const;
    void eraseRow(int row);
    void note(std::string event);
    void addLine(const std::string& author, const std::string& text);
    void send(int row);
    void sendOften(int peer, const std::vector<u8>& datagram); // to one who will not be heard from again

    void receive(int peer, Bytes datagram, u64 now);
    void hello(int peer, Bytes datagram, u64 now);
    std::string refusal(int peer, const HelloMsg& hello) const; // empty: welcome
    void applyWish(int row, const LobbyClientMsg& message, u64 now);
    void setPhase(bool LobbyState::* active, bool LobbyPlayer::* done, bool on);
    void upkeep(u64 now);

    Transport& transport_;
    const u64 rulesHash_;
    std::vector<Client> clients_;
    std::vector<int> removedPeers_;
    ContentResolver contentResolver_;
    std::string contentKey_;
    bool dirty_ = true;
    u32 settingsRevision_ = 0; // what was confirmed before does not count
    game::MpStart startRecord_;
};

} // namespace vyr::net
