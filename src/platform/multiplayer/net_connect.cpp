/*
 * Carries a network game from hosting or joining up to its first tick, over plain UDP or through
 * an online room, and then hands it over. A NetConnect holds either a lobbyHost or a lobbyClient
 * on one transport, and its methods branch on which of them is set. After creation attachContent
 * prepares the comparison of files, and repeated calls to poll drive the lobby, the file exchange
 * and the announcements. hostLoad and findSave fit a saved game into the lobby, each for its own
 * side. Once started() holds, takeGame moves the transport into a NetGame with a new session,
 * after which poll does nothing. Without takeGame, the destructor ends matters through leave or
 * abort.
 */
#include "platform/multiplayer/net_connect.h"

#include "net/clock.h"
#include "net/lobby_rules.h"
#include "platform/base/settings.h"
#include "platform/multiplayer/game_folders.h"
#include "platform/multiplayer/net_text.h"
#include "platform/multiplayer/start_records.h"
#include "render/text/translate.h"

#include <algorithm>
#include <chrono>
#include <ctime>
#include <thread>
#include <utility>

namespace vyr::platform {

using render::tr;
using render::trf;

namespace {

// Returns a reference into settings, so it is good only as long as they are.
const std::string& chosenGame(const net::LobbySettings& settings) {
    return settings.mode == net::LobbyMode::CoopMission ? settings.mission : settings.map;
}

// The one that the player had in the saved game. He asks for it, whoever joined first. Several may have the
// same name, or another one since: his own copy of the save knows his side.
int ownSeat(const net::LobbySettings& settings, const std::string& name, int side) {
    // A seat scores 2 for the name and 1 for the side, so a name outweighs a side. With "Ann" on
    // side 1, a seat of Ann on side 0 scores 2 and one of Ann on side 1 scores 3 and wins. Among
    // equals the first stays, because a later seat must score more. Computer seats and a score of
    // 0 never count, which leaves -1 when nothing fits.
    int own = -1, mostAlike = 0;
    for (int i = 0; i < std::ssize(settings.savedSeats); ++i) {
        const net::LobbySavedSeat& seat = settings.savedSeats[i];
        const int alike = 2 * (seat.name == name) + (seat.side == side);
        if (!seat.human || alike <= mostAlike) continue;
        own = i;
        mostAlike = alike;
    }
    return own;
}

} // namespace

NetGame::~NetGame() {
    // A session that is already leaving or finished needs no second farewell.
    if (!session || session->state == net::NetSession::Leaving || session->state == net::NetSession::Finished)
        return;
    // Nobody else drives the session any more, so this loop has to poll and flush it itself, every
    // 10 ms, until leaveDone agrees. It blocks the calling thread meanwhile. The members are still
    // alive here, as they are destroyed only after this body.
    for (session->leave(net::clockMs()); !session->leaveDone(net::clockMs());
         std::this_thread::sleep_for(std::chrono::milliseconds(10))) {
        session->poll(net::clockMs());
        session->flush(net::clockMs());
    }
}

// --- Hosting and joining -----------------------------------------------------------------------------------

std::unique_ptr<NetConnect> NetConnect::host(const net::LobbySettings& settings, const net::LobbyPlayer& me,
                                             std::uint16_t port, std::uint64_t rulesHash,
                                             std::string& error) {
    auto transport = std::make_unique<net::UdpTransport>();
    // Port 0 stands for the usual game port. The port is then read back from the transport, since
    // statusLines and the beacon tell it to others.
    if (!transport->open(port ? port : net::kGamePort, error)) return nullptr;
    transport->acceptNewPeers = true;
    std::unique_ptr<NetConnect> made(new NetConnect);
    made->localPort = transport->localPort();
    made->lobbyHost = std::make_unique<net::LobbyHost>(*transport, settings, me, rulesHash);
    made->beacon_ = std::make_unique<net::LanBeacon>();
    // The move comes last: the lobby keeps working with the same transport object, only its owner
    // changes, but the local pointer is null afterwards.
    made->transport_ = std::move(transport);
    return made;
}

// Where another player is, as the host sees him. An address of the host's own machine leads there.
static int meshPeer(net::UdpTransport& transport, const std::string& hostIp, const std::string& address) {
    std::string host, ignored;
    std::uint16_t port = 0;
    if (!net::splitHostPort(address, host, port, net::kGamePort)) return -1;
    // An address that starts with 127. means "this machine" to the host but would lead a joiner to
    // his own. So it is replaced by the address under which the joiner reaches the host, with the
    // port kept. If that one also starts with 127., both are on one machine and it stays as it is.
    if (host.starts_with("127.") && !hostIp.starts_with("127.")) host = hostIp;
    return transport.addPeer(host, port, ignored);
}

std::unique_ptr<NetConnect> NetConnect::join(const std::string& address, const std::string& name,
                                             std::uint64_t rulesHash, std::uint64_t now, std::string& error) {
    std::string host;
    std::uint16_t port = 0;
    if (!net::splitHostPort(address, host, port, net::kGamePort)) {
        error = trNet("bad address \"" + address + "\" (HOST or HOST:PORT)");
        return nullptr;
    }
    auto transport = std::make_unique<net::UdpTransport>();
    if (!transport->open(0, error)) return nullptr;
    const int peer = transport->addPeer(host, port, error);
    if (peer < 0) return nullptr;
    std::unique_ptr<NetConnect> made(new NetConnect);
    made->hostPeer_ = peer;
    made->targetText = transport->peerName(peer);
    made->lobbyClient = std::make_unique<net::LobbyClient>(*transport, peer, name, rulesHash, now);
    // The resolver keeps a raw pointer to the transport, which stays valid when its unique_ptr
    // moves into transport_ below. The host's address is cut at the last colon to drop the port,
    // and is captured as a copy.
    made->lobbyClient->meshResolver = [udp = transport.get(),
                                       hostIp = made->targetText.substr(0, made->targetText.rfind(':'))](
                                          const std::string& other) { return meshPeer(*udp, hostIp, other); };
    made->transport_ = std::move(transport);
    return made;
}

void NetConnect::attachContent(const std::string& dataDir) {
    // The folder is captured by value, because the lobby calls the resolver long after this method
    // has returned.
    const auto resolver = [dataDir](const net::LobbySettings& settings) {
        return mpContentHash(dataDir, settings);
    };
    files.reset(); // before the new one asks to be told
    if (lobbyHost) {
        lobbyHost->setContentResolver(resolver);
        files = std::make_unique<FileExchange>(*lobbyHost, *transport_, dataDir);
    } else {
        lobbyClient->setContentResolver(resolver);
        files = std::make_unique<FileExchange>(*lobbyClient, hostPeer_, *transport_, dataDir);
    }
}

// --- The lobby ---------------------------------------------------------------------------------------------

void NetConnect::poll(std::uint64_t now) {
    // takeGame has moved the transport away, and with it everything that could be polled.
    if (!transport_) return;
    // Before the lobby, so that a failed online connection is noticed first.
    if (online) pollOnline();
    if (lobbyHost) {
        lobbyHost->poll(now);
        if (files) files->poll(now);
        // There is a beacon only for games hosted by host(), not for those in online rooms. It
        // falls silent at the start, when nobody can join any more.
        if (beacon_ && !lobbyHost->started) beacon_->tick(now, lobbyHost->beacon(localPort));
        return;
    }
    lobbyClient->poll(now);
    if (files) files->poll(now);
    if (lobbyClient->status == net::LobbyClient::InLobby) findSave();
    if (lobbyClient->status == net::LobbyClient::Refused)
        error = trf("The host refused: %s", trNet(lobbyClient->error).c_str());
    if (lobbyClient->status == net::LobbyClient::Failed)
        error = trf("Could not connect to %s: %s", targetText.c_str(), trNet(lobbyClient->error).c_str());
}

// The host goes on with a saved game: is it here too?
void NetConnect::findSave() {
    const std::uint64_t wanted = lobbyClient->state.settings.savedGame;
    // The order matters: seenSave_ is only updated once this player has a place in the lobby, so a
    // save announced earlier is still looked up then. After that each change of the id costs one
    // search on disk, not one per poll. seenSave_ begins at 0, so a new game triggers none.
    if (lobbyClient->you < 0 || std::exchange(seenSave_, wanted) == wanted) return;
    resumePath = findMpSave(wanted);
    lobbyClient->want.hasSave = !resumePath.empty();
    // Without an own copy the side is unknown, and ownSeat goes by the name.
    const int side = resumePath.empty() ? -1 : readMpSave(resumePath).meta.localSide;
    lobbyClient->want.savedSeat = ownSeat(lobbyClient->state.settings, lobbyClient->want.name, side);
    // Marks the changed wishes, hasSave and savedSeat, for the lobby client.
    lobbyClient->dirty = true;
}

std::vector<std::string> NetConnect::statusLines() const {
    std::vector<std::string> lines;
    if (lobbyHost) {
        const std::string& game = chosenGame(lobby().settings);
        if (online) {
            lines.push_back(trf("Hosting %s online", game.c_str()));
        } else {
            lines.push_back(trf("Hosting %s on UDP port %d", game.c_str(), localPort));
            std::string addresses;
            for (const std::string& address : net::localAddresses())
                addresses += (addresses.empty() ? "" : ", ") + address;
            lines.push_back(
                trf("This computer: %s", addresses.empty() ? tr("(no network address)") : addresses.c_str()));
        }
        const int humans = static_cast<int>(std::ranges::count(lobby().rows, true, &net::LobbyPlayer::human));
        const int expected = lobbyHost->autoStartHumans;
        lines.push_back(expected > 0 ? trf("Players: %d / %d", humans, expected)
                                     : trf("Players: %d", humans));
        const std::vector<std::string>& events = lobbyHost->events;
        // The last six events: with 9 of them it starts at index 3 and shows 3 to 8. The
        // comparison comes before the subtraction because the sizes are unsigned and 4 - 6 would
        // wrap around.
        for (std::size_t i = events.size() > 6 ? events.size() - 6 : 0; i < events.size(); ++i)
            lines.push_back(trNet(events[i]));
        lines.emplace_back(tr("Waiting for players... (Esc cancels)"));
    } else {
        lines.push_back(trf("Joining %s", targetText.c_str()));
        if (lobbyClient->status == net::LobbyClient::Started) lines.emplace_back(tr("Starting..."));
        if (lobbyClient->status == net::LobbyClient::InLobby)
            lines.push_back(trf("Connected: %d in the lobby - waiting for the host to start (Esc cancels)",
                                static_cast<int>(lobby().rows.size())));
        if (lobbyClient->status == net::LobbyClient::Joining)
            lines.emplace_back(tr("Connecting... (Esc cancels)"));
    }
    if (online) onlineStatusLines(*online, inviteLink(), lines);
    // The blocker is shown here only when it comes with a problem of files; other reasons to wait
    // are left out.
    if (!started() && net::firstFilesProblem(lobby()) >= 0) lines.push_back(blockerText(lobby()));
    if (!started() && lobby().settings.savedGame != 0)
        for (const net::LobbyPlayer& row : lobby().rows)
            if (row.ready && !row.hasSave)
                lines.push_back(trf("%s does not have this saved game", row.name.c_str()));
    if (!error.empty()) lines.push_back(trNet(error));
    return lines;
}

NetConnect::~NetConnect() {
    // leave sets left_ unless the game has started, so what remains for abort is a started game
    // that takeGame never fetched.
    leave();
    if (!left_) abort(""); // started, but no game took over that could say it
}

void NetConnect::leave() {
    // Does its work once at most, and not after the start: from then on takeGame or abort must end
    // it.
    if (left_ || started()) return;
    left_ = true;
    if (lobbyHost) lobbyHost->close();
    if (lobbyClient) lobbyClient->leave();
}

void NetConnect::abort(const std::string& reason) {
    // On the host's side this only sets the flag, which keeps a later leave from closing the
    // lobby.
    left_ = true;
    if (lobbyClient) lobbyClient->abort(reason);
}

// --- The start ---------------------------------------------------------------------------------------------

bool NetConnect::started() const {
    return lobbyHost ? lobbyHost->started : lobbyClient->status == net::LobbyClient::Started;
}

game::MpStart NetConnect::start() const {
    return lobbyHost ? lobbyHost->config().start : lobbyClient->config().start;
}

bool NetConnect::hostStart(const std::string& dataDir, std::uint32_t seed) {
    if (!lobbyHost || lobbyHost->started) return false;
    // The shift binds tighter than the xor: the milliseconds, cut to 32 bits, move up by 8 and are
    // mixed with the seconds. So two starts within the same second usually get different seeds.
    if (seed == 0)
        seed = static_cast<std::uint32_t>(std::time(nullptr)) ^ static_cast<std::uint32_t>(net::clockMs())
                                                                    << 8;
    // The seed is not passed to the hash, so the hash does not depend on which one was chosen.
    return lobbyHost->start(seed, mpDataHash(dataDir, net::startFromLobby(lobby(), 1)));
}

static void rulesOfSave(net::LobbySettings& settings, const game::MpStart& start) {
    // The mode follows from the save: a mission name makes it a cooperative mission. Otherwise,
    // fewer sides than humans means that some share one: 3 humans on 2 sides is CoopSkirmish, 2 on
    // 2 is Versus.
    const bool mission = !start.mission.empty();
    settings.mode = mission                                       ? net::LobbyMode::CoopMission
                    : start.humanSideCount() < start.humanCount() ? net::LobbyMode::CoopSkirmish
                                                                  : net::LobbyMode::Versus;
    if (mission) {
        // The title is replaced by the plain name only if the mission changes; for the same one
        // the existing title stays. The map below is treated alike.
        if (settings.mission != start.mission) settings.missionTitle = start.mission;
        settings.mission = start.mission;
        settings.folder = start.missionFolder;
        settings.missionSide = start.missionSide;
        settings.coopMode = start.coopMode;
    } else if (settings.map != start.map) {
        settings.map = settings.mapTitle = start.map;
    }
    settings.mapPlayers = start.humanCount(); // who played may come back, and nobody else
    settings.techLevel = start.techLevel;
    settings.credits = start.credits;
    settings.startingUnits = start.startingUnits;
    settings.worms = start.worms;
    settings.difficulty = start.difficulty;
    settings.crates = start.crates;
    settings.rules = start.rules;
    settings.gameSpeed = start.gameSpeed;
    settings.inputDelay = start.inputDelay;
    settings.autoDelay = start.autoDelay;
    settings.pausesPerPlayer = start.pausesPerPlayer;
    settings.takeover = start.takeover;
    settings.pauseConsent = start.pauseConsent != 0;
    settings.pauseMaxSeconds = start.pauseMaxSeconds;
    settings.ordersWhilePaused = start.ordersWhilePaused;
    settings.startTime = start.startTime;
}

bool NetConnect::hostLoad(const std::string& path, std::string& failure) {
    if (!lobbyHost || lobbyHost->started) return false;
    net::LobbyState& state = lobbyHost->state;
    if (path.empty()) {
        // Brings back the settings from before the first load and empties the store, so that the
        // next load keeps a fresh copy. The fields of the save are cleared afterwards in any case,
        // also if nothing had been loaded.
        if (settingsBeforeLoad_) state.settings = *std::exchange(settingsBeforeLoad_, std::nullopt);
        state.savedStart.reset();
        state.settings.savedGame = 0;
        state.settings.savedSeats.clear();
        for (net::LobbyPlayer& row : state.rows) row.savedSeat = -1;
    } else {
        const MpSaveEntry save = readMpSave(path);
        // Checked before anything is changed: a save that cannot be read leaves the lobby as it
        // was.
        if (!save.ok) {
            failure = save.error;
            return false;
        }
        // Only the first load keeps a copy. Choosing a second save over it must not store the
        // first save's rules as the player's own settings.
        if (!settingsBeforeLoad_) settingsBeforeLoad_ = state.settings;
        rulesOfSave(state.settings, save.start);
        state.settings.savedGame = save.id;
        state.settings.savedName = save.meta.title.empty() ? save.name : save.meta.title;
        state.settings.savedTick = save.start.startTick;
        state.settings.savedSeats = net::savedSeatsOf(save.start);
        state.savedStart = save.start;
        state.rows[0].hasSave = true;
        // Row 0 is the host's own. ownSeat reads savedSeats from the settings, so they must be
        // filled in before.
        state.rows[0].savedSeat = ownSeat(state.settings, state.rows[0].name, save.meta.localSide);
        // Computer players of the new game give way, since the save brings its own seats. Counting
        // down keeps the indices still to visit valid when a removal closes a gap.
        for (int row = static_cast<int>(state.rows.size()) - 1; row > 0; --row)
            if (!state.rows[row].human) lobbyHost->removeRow(row);
    }
    resumePath = path;
    lobbyHost->changed(true);
    return true;
}

std::unique_ptr<NetGame> NetConnect::takeGame(std::uint64_t now) {
    // Call this once and only after the start. The order counts: the file exchange was built on
    // the transport and goes before it moves, and describeRoom needs online, which is handed over
    // below.
    net::NetConfig config = lobbyHost ? lobbyHost->config() : lobbyClient->config();
    config.ticksPerSecond = static_cast<std::uint32_t>(Settings::gameTicksPerSecond(config.start.gameSpeed));
    files.reset();
    if (online && lobbyHost) { // the list of games learns that it has begun
        std::vector<std::uint8_t> houses;
        for (const game::MpPlayer& player : config.start.players)
            if (player.human) houses.push_back(static_cast<std::uint8_t>(std::clamp(player.house, 0, 255)));
        describeRoom(std::move(houses), false);
    }
    left_ = true; // from here on the game says it
    auto game = std::make_unique<NetGame>();
    game->online = std::exchange(online, nullptr);
    game->transport = std::move(transport_);
    // The session refers to the transport inside the NetGame, so that has to be in place first.
    // NetGame declares the session after the transport, and it is therefore destroyed before it.
    game->session = std::make_unique<net::NetSession>(*game->transport, std::move(config), now);
    return game;
}

} // namespace vyr::platform
