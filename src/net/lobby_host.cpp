/*
 * Row 0 of the state is the host himself, and clients_ holds the connection data of each row at
 * the same index, so the two lists grow and shrink together. Each poll first takes every waiting
 * datagram: a hello may add a row, and later messages change the sender's row. Upkeep then drops
 * silent players, sends the state and may start the game. A change goes through touch, which
 * raises the revision and marks the state for sending in the next upkeep. Start turns the rows
 * into a start record, gives the humans their seats and ends upkeep; config then hands the result
 * to the session.
 */
#include "net/lobby_host.h"

#include "net/lan_discovery.h"
#include "net/lobby_rules.h"

#include <algorithm>
#include <format>
#include <ranges>

namespace vyr::net {

static constexpr std::size_t kLinesKept = 40, kEventsKept = 100;
static constexpr u64 kSilenceMs = 8000;

// clients_ begins with one entry to match the host's row. That row has peer -1, which keeps it out
// of sending, silence checks and peer lookups.
LobbyHost::LobbyHost(Transport& transport, LobbySettings settings, LobbyPlayer hostRow, u64 rulesHash)
    : transport_(transport), rulesHash_(rulesHash), clients_(1) {
    state.settings = std::move(settings);
    hostRow.name = cut(hostRow.name, kLongestName);
    hostRow.human = hostRow.ready = true;
    hostRow.peer = -1;
    hostRow.colour &= 7;
    state.rows.push_back(std::move(hostRow));
}

// --- The state ---------------------------------------------------------------------------------------------

void LobbyHost::touch() {
    refreshContent();
    // changed(true) clears the ready flag of every row, the host's too, and this sets it again, so
    // nobody ever waits for the host.
    state.rows[0].ready = true;
    ++state.revision;
    dirty_ = true;
}

void LobbyHost::changed(bool settings) {
    if (settings)
        for (LobbyPlayer& row : state.rows) row.ready = false;
    touch();
    // Has to follow touch, so that it names the revision that carries the new settings. If the
    // revision goes from 7 to 8, a player who confirmed while looking at 7 does not count as
    // ready.
    if (settings) settingsRevision_ = state.revision;
}

void LobbyHost::setContentResolver(ContentResolver resolver) {
    contentResolver_ = std::move(resolver);
    contentKey_.clear();
    refreshContent();
}

void LobbyHost::refreshContent() {
    LobbySettings& s = state.settings;
    if (contentResolver_) {
        const std::string key =
            std::format("{}|{}|{}|{}|{}", static_cast<int>(s.mode), s.map, s.mission, s.folder, s.savedGame);
        // The resolver runs only when the choice of game differs from the last one, since touch
        // comes here on each change. Setting a new resolver clears the key and so forces a new
        // run.
        if (key != contentKey_) {
            contentKey_ = key;
            s.contentHash = s.savedGame ? 0 : contentResolver_(s);
        }
    }
    // A row's answer counts only if it was worked out for the current hash. With a host hash of 9,
    // contentFor 5 means still checking; contentFor 9 with hash 9 is the same, with 0 missing, and
    // with 4 different.
    for (LobbyPlayer& row : state.rows) {
        if (!row.human) continue;
        if (&row == &state.rows[0] || s.contentHash == 0 ||
            (row.contentFor == s.contentHash && row.contentHash == s.contentHash))
            row.files = FilesState::Same;
        else if (row.contentFor != s.contentHash)
            row.files = FilesState::Checking;
        else
            row.files = row.contentHash == 0 ? FilesState::Missing : FilesState::Different;
    }
}

int LobbyHost::humanCount() const {
    return static_cast<int>(std::ranges::count(state.rows, true, &LobbyPlayer::human));
}

int LobbyHost::rowOfPeer(int peer) const {
    // Starts behind the host, so a result above 0 is a joined player and -1 a stranger.
    for (int i = 1; i < std::ssize(state.rows); ++i)
        if (state.rows[i].human && state.rows[i].peer == peer) return i;
    return -1;
}

void LobbyHost::eraseRow(int row) {
    state.rows.erase(state.rows.begin() + row);
    clients_.erase(clients_.begin() + row);
    touch();
}

// Computer players use up places. A versus map for 4 with 1 computer takes 3 humans, the host
// included. In a co-op skirmish the limit is kMostRows instead of the map's places.
int LobbyHost::mostHumans() const {
    const LobbySettings& s = state.settings;
    if (autoStartHumans > 0) return autoStartHumans;
    if (s.savedGame != 0) return s.mapPlayers;
    if (s.mode == LobbyMode::CoopMission) return 4;
    const int computers = static_cast<int>(state.rows.size()) - humanCount();
    return (s.mode == LobbyMode::CoopSkirmish ? LobbyState::kMostRows : s.mapPlayers) - computers;
}

// In a co-op skirmish all humans share one place.
bool LobbyHost::roomForComputer() const {
    const LobbySettings& s = state.settings;
    const int rows = static_cast<int>(state.rows.size());
    // With 2 humans and 2 computers in a co-op skirmish this gives 1 + 4 - 2 = 3 places, so a map
    // for 4 takes one more computer although there are 4 rows already.
    const int places = s.mode == LobbyMode::CoopSkirmish ? 1 + rows - humanCount() : rows;
    return !started && s.mode != LobbyMode::CoopMission && rows < LobbyState::kMostRows &&
           places < s.mapPlayers;
}

void LobbyHost::fitToMap() {
    const LobbySettings& s = state.settings;
    for (LobbyPlayer& row : state.rows)
        if (row.startPos >= s.mapPlayers) row.startPos = -1;
    if (s.mode == LobbyMode::CoopMission) return;
    const int shared = s.mode == LobbyMode::CoopSkirmish ? humanCount() - 1 : 0;
    // Only computers at the end are taken off, and the loop stops at a human. New humans are
    // inserted before the computers, so the surplus is at the end. A co-op skirmish of 3 humans on
    // a map for 2 may keep 2 + 2 = 4 rows, that is one computer.
    while (std::ssize(state.rows) > s.mapPlayers + shared && !state.rows.back().human) {
        state.rows.pop_back();
        clients_.pop_back();
    }
}

bool LobbyHost::addComputer() {
    if (!roomForComputer()) return false;
    const auto name = [](int number) { return "Computer " + std::to_string(number); };
    // Takes the lowest number whose name is unused: beside "Computer 1" and "Computer 3" the new
    // one becomes "Computer 2".
    int number = 1;
    while (std::ranges::contains(state.rows, name(number), &LobbyPlayer::name)) ++number;
    LobbyPlayer& row = state.rows.emplace_back();
    row.human = false;
    row.name = name(number);
    row.ready = true;
    clients_.emplace_back();
    touch();
    return true;
}

void LobbyHost::removeRow(int row) {
    // The host's own row cannot be removed, and after the start the rows stay as they are because
    // seats were given out by them.
    if (row <= 0 || row >= std::ssize(state.rows) || started) return;
    if (const LobbyPlayer& player = state.rows[row]; player.human && player.peer >= 0) {
        sendOften(player.peer, encodeReject("the host removed you from the game"));
        // Remembered so that a later hello from this peer is refused instead of giving him a new
        // row. All use of the player comes before eraseRow, which ends the reference.
        removedPeers_.push_back(player.peer);
        note(player.name + " was removed");
    }
    eraseRow(row);
}

void LobbyHost::note(std::string event) {
    events.push_back(std::move(event));
    if (events.size() > kEventsKept) events.erase(events.begin());
}

void LobbyHost::addLine(const std::string& author, const std::string& text) {
    state.chat.push_back({author, cut(text, kLongestLine)});
    if (state.chat.size() > kLinesKept) state.chat.erase(state.chat.begin());
}

void LobbyHost::say(const std::string& text) {
    if (text.empty()) return;
    addLine(state.rows[0].name, text);
    touch();
}

// --- Datagrams ---------------------------------------------------------------------------------------------

void LobbyHost::send(int row) {
    if (state.rows[row].peer >= 0)
        transport_.send(state.rows[row].peer, encodeLobbyState(state, row, clients_[row].chatAck));
}

void LobbyHost::sendOften(int peer, const std::vector<u8>& datagram) {
    // Nothing confirms these messages and the receiver's row is about to go, so copies make up for
    // a lost datagram.
    for (int i = 0; i < 3; ++i) transport_.send(peer, datagram);
}

void LobbyHost::poll(u64 now) {
    int peer = -1;
    std::vector<u8> datagram;
    while (transport_.receive(peer, datagram)) {
        try {
            receive(peer, datagram, now);
        } catch (const game::SaveError&) { // only this datagram is lost
        }
    }
    // Upkeep comes after the datagrams, so what they changed goes out in the same poll, and a
    // player whose message was waiting is not taken for silent.
    if (!started) upkeep(now);
}

void LobbyHost::receive(int peer, Bytes datagram, u64 now) {
    const auto type = messageType(datagram);
    if (!type) return;
    if (type == MsgType::Query) {
        if (!started) transport_.send(peer, beacon(0));
        return;
    }
    // Handled before the row lookup because a newcomer has no row yet.
    if (type == MsgType::Hello) return hello(peer, datagram, now);
    const int row = rowOfPeer(peer);
    if (row < 0) return;
    // Relies on the order of MsgType: XferRequest and whatever is declared after it goes to the
    // transfer handler.
    if (type >= MsgType::XferRequest) {
        if (started || !onTransfer) return;
        clients_[row].lastHeard = now;
        return onTransfer(peer, *type, datagram, now);
    }
    clients_[row].lastHeard = now;
    if (type == MsgType::Abort && started) {
        // The row and its client stay, since config still needs the seat; it passes this flag on
        // with the link.
        clients_[row].left = true; // the game tells the others
    } else if (type == MsgType::Abort) {
        note(state.rows[row].name + " left");
        eraseRow(row);
    } else if (type == MsgType::LobbyClient && started) {
        // A player who still sends lobby messages has not taken in the start, so he gets the same
        // start message again. This repairs a lost one.
        if (!clients_[row].startMessage.empty()) transport_.send(peer, clients_[row].startMessage);
    } else if (type == MsgType::LobbyClient) {
        applyWish(row, decodeLobbyClient(datagram), now);
    }
}

// Called only for peers without a row. The protocol is compared first, then the rules, so the
// player hears the most basic mismatch.
std::string LobbyHost::refusal(int peer, const HelloMsg& hello) const {
    if (hello.protocol != kProtocol)
        return std::format("version mismatch: the host runs network protocol {}, you run {} (use the same "
                           "Corvane build)",
                           kProtocol, hello.protocol);
    if (hello.rulesFingerprint != rulesHash_)
        return std::format("game data mismatch: the rules files (data/bin: Templates.bin, VARS.BIN, ...) "
                           "differ (host {:016x}, you {:016x})",
                           rulesHash_, hello.rulesFingerprint);
    if (started) return "the game has already started";
    if (std::ranges::contains(removedPeers_, peer)) return "the host removed you from the game";
    return humanCount() >= mostHumans() ? "the game is full" : "";
}

void LobbyHost::hello(int peer, Bytes datagram, u64 now) {
    const HelloMsg hello = decodeHello(datagram);
    int row = rowOfPeer(peer);
    // A repeated hello from a peer who has a row adds nothing and is just answered again, so a
    // lost answer does no harm.
    if (row < 0) {
        if (const std::string reason = refusal(peer, hello); !reason.empty()) {
            transport_.send(peer, encodeReject(reason));
            note("Refused " + transport_.peerName(peer) + ": " + reason);
            return;
        }
        LobbyPlayer player;
        const int humans = humanCount(), missionHouse = state.settings.missionHouse;
        player.name = hello.name.empty() ? "Player " + std::to_string(humans + 1) : hello.name;
        player.peer = peer;
        player.house = humans % 3;
        if (state.settings.mode == LobbyMode::CoopMission)
            player.house = missionHouse >= 0 && missionHouse <= 2 ? missionHouse : 0;
        // Keeps the humans together before the computers. With host, human, computer the newcomer
        // gets row 2 and the computer moves to row 3. The client entry has to be inserted at the
        // same index.
        row = 0; // behind the last human
        for (int i = 0; i < std::ssize(state.rows); ++i)
            if (state.rows[i].human) row = i + 1;
        note(player.name + " joined from " + transport_.peerName(peer));
        state.rows.insert(state.rows.begin() + row, std::move(player));
        clients_.insert(clients_.begin() + row, {.peer = peer, .lastHeard = now});
        // Chosen after the insertion, so that the search can leave out the new row itself by its
        // index.
        state.rows[row].colour = firstFreeColour(state, row);
        touch();
    }
    if (started) {
        transport_.send(peer, clients_[row].startMessage);
    } else {
        clients_[row].lastHeard = now;
        send(row);
    }
}

// Applies each wish on its own: a colour or start position that is not to be had leaves the old
// one in place, while the rest still takes effect.
void LobbyHost::applyWish(int row, const LobbyClientMsg& message, u64 now) {
    LobbyPlayer& player = state.rows[row];
    const LobbyPlayer before = player;
    const LobbyPlayer& wish = message.row;
    if (!wish.name.empty()) player.name = wish.name;
    player.house = wish.house;
    player.team = wish.team;
    if (wish.rgb != 0) {
        if (colourVerdict(state, row, wish.rgb).verdict == 0) {
            player.rgb = wish.rgb;
            // The nearest preset is stored beside the custom colour, so that the row has a usable
            // preset number too.
            player.colour = formats::nearestPreset(wish.rgb);
        }
    } else if (colourFree(state, row, wish.colour)) {
        player.rgb = 0;
        player.colour = wish.colour;
    }
    const bool taken = wish.startPos >= 0 && std::ranges::any_of(state.rows, [&](const LobbyPlayer& other) {
                           return &other != &player && other.startPos == wish.startPos;
                       });
    // A negative position asks for none, is never taken, and may be held by several rows.
    if (!taken && wish.startPos < state.settings.mapPlayers) player.startPos = wish.startPos;
    // The player must have seen the newest settings when he got ready; an older confirmation that
    // arrives late is dropped.
    player.ready = wish.ready && message.readyRevision >= settingsRevision_;
    player.savedSeat = wish.savedSeat;
    player.hasSave = wish.hasSave;
    player.contentHash = wish.contentHash;
    player.contentFor = wish.contentFor;
    player.transferState = wish.transferState;
    player.transferPercent = wish.transferPercent;
    player.briefed = wish.briefed && state.briefingActive;
    player.movieDone = wish.movieDone && state.moviesActive;
    refreshContent();

    Client& client = clients_[row];
    bool spoke = false;
    // Line i has the number chatSeq + i, and only the next expected one is taken. With chatAck 5,
    // a message of four lines from 3 on skips 3 and 4, takes 5 and 6, and leaves chatAck at 7. The
    // new count goes back with the state.
    for (std::size_t i = 0; i < message.chat.size(); ++i) {
        if (message.chatSeq + i != client.chatAck) continue; // taken before, or one is missing
        addLine(player.name, message.chat[i]);
        ++client.chatAck;
        spoke = true;
    }
    if (spoke || player != before) {
        // A real change goes to all rows in the next upkeep. Without one, only this player is
        // answered, and not more often than once in 150 ms.
        touch();
    } else if (now - client.lastSent > 150) {
        send(row);
        client.lastSent = now;
    }
}

void LobbyHost::upkeep(u64 now) {
    // Runs backwards because eraseRow moves the later rows down; going forwards would skip the row
    // behind an erased one.
    for (int row = static_cast<int>(state.rows.size()) - 1; row >= 1; --row) {
        const LobbyPlayer& player = state.rows[row];
        if (!player.human || player.peer < 0 || now - clients_[row].lastHeard <= kSilenceMs) continue;
        note(player.name + " left (connection lost)");
        eraseRow(row);
    }
    if (!lobbyBlocker(state).empty()) { // somebody left or joined: the lobby says what the start waits for
        cancelBriefing();
        cancelMovies();
    }
    for (int row = 1; row < std::ssize(state.rows); ++row) {
        // A changed state goes to every joined player at once. Otherwise each gets it again after
        // 500 ms, which replaces lost datagrams.
        if (state.rows[row].peer < 0 || (!dirty_ && now - clients_[row].lastSent <= 499)) continue;
        send(row);
        clients_[row].lastSent = now;
    }
    dirty_ = false;
    if (autoStartHumans > 0 && humanCount() >= autoStartHumans && lobbyBlocker(state).empty())
        start(autoStartSeed, autoStartDataHash);
}

std::vector<u8> LobbyHost::beacon(u16 port) const {
    const LobbySettings& s = state.settings;
    const bool mission = s.mode == LobbyMode::CoopMission;
    const std::string &title = mission ? s.missionTitle : s.mapTitle, &file = mission ? s.mission : s.map;
    return encodeBeacon({.port = port,
                         .hostName = state.rows[0].name,
                         .title = title.empty() ? file : title,
                         .mode = static_cast<u8>(s.mode),
                         .players = humanCount(),
                         .maxPlayers = mostHumans()});
}

// --- Briefing, films and the start -------------------------------------------------------------------------

void LobbyHost::setPhase(bool LobbyState::* active, bool LobbyPlayer::* done, bool on) {
    state.*active = on;
    // The marks are cleared both when a phase begins and when it ends, so a confirmation from an
    // earlier round cannot complete the next.
    for (LobbyPlayer& row : state.rows) row.*done = false;
    touch();
}

bool LobbyHost::beginBriefing() {
    if (started || !lobbyBlocker(state).empty() || state.settings.mode != LobbyMode::CoopMission ||
        !state.settings.sharedBriefing)
        return false;
    setPhase(&LobbyState::briefingActive, &LobbyPlayer::briefed, true);
    return true;
}

bool LobbyHost::beginMovies() {
    if (started || !lobbyBlocker(state).empty() || state.settings.mode != LobbyMode::CoopMission ||
        state.settings.cutscenes != 2)
        return false;
    // The films take over from the briefing. Its fields are cleared directly because setPhase
    // below touches the state once for both changes.
    state.briefingActive = false;
    for (LobbyPlayer& row : state.rows) row.briefed = false;
    setPhase(&LobbyState::moviesActive, &LobbyPlayer::movieDone, true);
    return true;
}

void LobbyHost::hostBriefed() {
    // The exchange sets the host's mark and tells whether it was set before, so repeated calls do
    // not raise the revision.
    if (!state.briefingActive || std::exchange(state.rows[0].briefed, true)) return;
    touch();
}
void LobbyHost::hostMovieDone() {
    if (!state.moviesActive || std::exchange(state.rows[0].movieDone, true)) return;
    touch();
}
void LobbyHost::cancelBriefing() {
    if (state.briefingActive) setPhase(&LobbyState::briefingActive, &LobbyPlayer::briefed, false);
}
void LobbyHost::cancelMovies() {
    if (state.moviesActive) setPhase(&LobbyState::moviesActive, &LobbyPlayer::movieDone, false);
}

bool LobbyHost::start(u32 seed, u64 dataHash) {
    // A briefing or film phase that is running must be complete; one that is not running does not
    // hold up the start.
    if (started || !lobbyBlocker(state).empty() || (state.moviesActive && !moviesComplete(state)) ||
        (state.briefingActive && !briefingComplete(state)))
        return false;
    startRecord_ = startFromLobby(state, seed);
    startRecord_.dataHash = dataHash;
    started = true;

    const std::vector<int> saved = lobbySeats(state);
    std::vector<std::string> mesh(startRecord_.players.size());
    int rank = 0;
    for (int row = 0; row < std::ssize(state.rows); ++row) {
        if (!state.rows[row].human) continue;
        // In a new game the seat is the rank among the humans, which matches startFromLobby, where
        // the humans come first in row order. A saved game uses the seats from lobbySeats.
        const int seat = clients_[row].seat = state.settings.savedGame ? saved[row] : rank;
        ++rank;
        if (seat < 0 || seat >= std::ssize(mesh)) continue;
        mesh[seat] = row == 0 ? "@host" : transport_.meshAddress(state.rows[row].peer);
    }
    // A second loop, because every start message contains the whole mesh list, which has to be
    // filled first.
    for (int row = 1; row < std::ssize(state.rows); ++row) {
        Client& client = clients_[row];
        if (!state.rows[row].human || client.seat < 0) continue;
        client.startMessage = encodeStartMsg(client.seat, startRecord_, mesh);
        transport_.send(client.peer, client.startMessage);
    }
    note("Starting");
    return true;
}

NetConfig LobbyHost::config() const {
    NetConfig config{.start = startRecord_, .localPlayer = std::max(clients_[0].seat, 0), .host = true};
    for (const Client& client : clients_ | std::views::drop(1))
        if (client.seat >= 0 && client.seat != config.localPlayer)
            config.links.push_back({client.peer, client.seat, client.startMessage, client.left});
    return config;
}

void LobbyHost::close() {
    if (started) return;
    for (const LobbyPlayer& row : state.rows)
        if (row.human && row.peer >= 0) sendOften(row.peer, encodeReject("the host closed the game"));
}

} // namespace vyr::net
