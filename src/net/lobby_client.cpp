/*
 * Takes a player through the host's lobby, from the first greeting to the start of the game.
 * poll() drives it: receive() sorts the host's messages by type, takeState() merges his view of
 * this player's row into want, and send() reports want back. Datagrams can get lost, so the whole
 * row is sent again and again, and chat lines until they are acknowledged. Once status has passed
 * InLobby, poll() neither receives nor sends, and after a start config() turns the start message
 * into links between players.
 */
#include "net/lobby_client.h"

#include "net/lobby_rules.h"

#include <algorithm>
#include <utility>

namespace vyr::net {

using game::isPlainFileName;
using game::SaveError;

LobbyClient::LobbyClient(Transport& transport, int hostPeer, const std::string& name, u64 rulesHash, u64 now,
                         u32 answerTimeoutMs)
    : transport_(transport), hostPeer_(hostPeer), rulesHash_(rulesHash), createdAt_(now),
      answerTimeoutMs_(answerTimeoutMs) {
    want.name = cut(name, kLongestName);
}

void LobbyClient::setContentResolver(std::function<u64(const LobbySettings&)> resolver) {
    contentResolver_ = std::move(resolver);
    // Forgetting the key makes the next state ask the new resolver even if the settings are the
    // same.
    contentKey_.clear();
}

void LobbyClient::say(const std::string& text) {
    if (text.empty()) return;
    outbox_.push_back(cut(text, kLongestLine));
    dirty = true;
}

void LobbyClient::fail(Status how, std::string why) {
    status = how;
    error = std::move(why);
}

void LobbyClient::poll(u64 now) {
    int peer = -1;
    std::vector<u8> datagram;
    // Stops at the message that ends the lobby; whatever follows it stays unread in the transport.
    while (status <= InLobby && transport_.receive(peer, datagram)) {
        const auto type = messageType(datagram);
        if (peer != hostPeer_ || !type) continue;
        try {
            receive(*type, datagram, now);
        } catch (const SaveError& problem) {
            // Without a readable state or start the game cannot go on; other messages that fail to
            // decode are ignored.
            if (type == MsgType::LobbyState || type == MsgType::Start)
                fail(Refused, std::string("cannot read the host's game (") + problem.what() +
                                  "): use the same Corvane build");
        }
    }
    if (status == InLobby && now - lastHeard_ > 10'000) fail(Failed, "lost the connection to the host");
    if (status == Joining && now - createdAt_ > answerTimeoutMs_)
        fail(Failed, "no answer from the host (check the address, that the host is waiting, and its firewall "
                     "/ UDP port)");
    if (status <= InLobby) send(now);
}

void LobbyClient::receive(MsgType type, Bytes datagram, u64 now) {
    if (type >= MsgType::XferRequest) {
        if (onTransfer && status == InLobby) onTransfer(type, datagram, now);
    } else if (type == MsgType::Reject) {
        fail(Refused, decodeReject(datagram));
    } else if (type == MsgType::Start) {
        StartMsg message = decodeStartMsg(datagram);
        for (const std::string* name : {&message.start.map, &message.start.mission, &message.start.folder})
            if (!isPlainFileName(*name)) throw SaveError("net: bad file name");
        start_ = std::move(message);
        status = Started;
    } else if (type == MsgType::LobbyState) {
        LobbyStateMsg message = decodeLobbyState(datagram);
        for (const std::string* name : {&message.state.settings.map, &message.state.settings.mission})
            if (!isPlainFileName(*name)) throw SaveError("lobby: bad file name");
        lastHeard_ = now;
        // Datagrams may overtake each other: with revision 7 in hand, a late 6 is dropped. An
        // equal one is taken, since its chatAck may be newer.
        if (status == Joining || message.state.revision >= state.revision) takeState(std::move(message), now);
    }
}

void LobbyClient::takeState(LobbyStateMsg message, u64 now) {
    state = std::move(message.state);
    you = message.you;
    // Kept between the last value and the size of outbox_, because send() starts copying there:
    // with three lines and 2 acknowledged, 5 becomes 3 and 1 leaves it at 2.
    chatAck_ = std::max(chatAck_, std::min(message.chatAck, static_cast<u32>(outbox_.size())));
    status = InLobby;
    if (you < 0) return;
    const LobbyPlayer& row = state.rows[you];
    if (!std::exchange(adopted_, true)) {
        const std::string name = want.name;
        want = row;
        if (!name.empty()) want.name = name;
        want.ready = autoReady;
        dirty = true;
    } else if (!dirty && now >= holdUntil_) { // the host may have refused something
        // The host's values are taken over only after the hold that send() starts; before that his
        // row may be older than the player's change and would undo it.
        want.colour = row.colour;
        want.rgb = row.rgb;
        want.startPos = row.startPos;
        want.ready = autoReady || row.ready;
    }
    if (const std::string key = contentKey(state.settings); contentResolver_ && key != contentKey_) {
        contentKey_ = key;
        if (state.settings.contentHash != 0) {
            want.contentHash = contentResolver_(state.settings);
            want.contentFor = state.settings.contentHash;
            dirty = true;
        }
    }
    // Who is always ready has no page for a briefing or a film.
    want.movieDone = state.moviesActive && (autoReady || want.movieDone || row.movieDone);
    want.briefed = state.briefingActive && (autoReady || want.briefed || row.briefed);
    // Once the player is ready, this stays at the revision he last saw while not ready: if he is
    // ready at 7 and revision 8 arrives, 7 is still sent.
    if (autoReady || !want.ready) readyFor_ = state.revision;
}

void LobbyClient::send(u64 now) {
    if (status == Joining) {
        if (lastSent_ != 0 && now - lastSent_ < 250) return;
        transport_.send(hostPeer_, encodeHello({.rulesFingerprint = rulesHash_, .name = want.name}));
    } else {
        if (!dirty && now - lastSent_ < 300) return;
        if (dirty) holdUntil_ = now + 1500;
        LobbyClientMsg message{.row = want, .readyRevision = readyFor_, .chatSeq = chatAck_};
        message.chat.assign(outbox_.begin() + chatAck_, outbox_.end());
        transport_.send(hostPeer_, encodeLobbyClient(message));
        dirty = false;
    }
    lastSent_ = now;
}

void LobbyClient::leave() {
    if (status == Started) return;
    const std::vector<u8> farewell = encodeAbort(std::max(you, 0), "left the lobby");
    // Sent several times, as no answer is awaited and a datagram can get lost.
    for (int i = 0; i < 3; ++i) transport_.send(hostPeer_, farewell);
}

void LobbyClient::abort(const std::string& reason) {
    const std::vector<u8> farewell = encodeAbort(status == Started ? start_.seat : -1, reason);
    for (int i = 0; i < 5; ++i) transport_.send(hostPeer_, farewell);
}

NetConfig LobbyClient::config() const {
    NetConfig config{.start = start_.start, .localPlayer = start_.seat};
    if (start_.mesh.empty()) config.links.push_back({.peer = hostPeer_, .player = 0});
    // The index in mesh is the player's seat. For seat 1, {"@host", "", "member#2"} links player 0
    // to hostPeer_ and player 2 to the peer the resolver finds; an address it cannot resolve gets
    // no link.
    for (int i = 0; i < std::ssize(start_.mesh); ++i) {
        const std::string& address = start_.mesh[i];
        if (i == start_.seat || address.empty()) continue;
        const int peer = address == "@host" ? hostPeer_ : meshResolver ? meshResolver(address) : -1;
        if (peer >= 0) config.links.push_back({.peer = peer, .player = i});
    }
    return config;
}

} // namespace vyr::net
