/*
 * Hosts and joins games through a room on a rendezvous server, and puts the state of such a
 * connection into words. hostOnline and joinOnline build the same NetConnect as their UDP
 * counterparts, but on an InternetTransport, to which online keeps a second, non-owning pointer.
 * While the lobby is open, NetConnect::poll calls pollOnline, which picks up failures and, for a
 * host, has describeRoom renew the room's entry. onlineStatusLines adds room code, invite link and
 * connections to the status.
 */
#include "platform/multiplayer/online_rooms.h"

#include "platform/downloads/version.h"
#include "platform/multiplayer/net_connect.h"
#include "platform/multiplayer/net_text.h"
#include "render/text/translate.h"
#include "rendezvous/room_code.h"

#include <algorithm>

namespace vyr::platform {

using net::InternetTransport;
using render::tr;
using render::trf;

std::string trRegion(const net::OnlineRegion& region) {
    return tr(net::regionLabel(region).c_str());
}

std::vector<net::OnlineRegion> onlineRegionsOf(const Settings& settings) {
    return net::parseRegionList(settings.mpServers);
}

std::string onlineRoomMap(const net::LobbySettings& settings) {
    // The title if there is one, otherwise the plain name, so that the room's entry is not blank
    // when only the name is known.
    if (settings.mode == net::LobbyMode::CoopMission)
        return settings.missionTitle.empty() ? settings.mission : settings.missionTitle;
    return settings.mapTitle.empty() ? settings.map : settings.mapTitle;
}

// --- Hosting and joining -----------------------------------------------------------------------------------

std::unique_ptr<NetConnect> NetConnect::hostOnline(const net::LobbySettings& settings,
                                                   const net::LobbyPlayer& me, const OnlineHost& wanted,
                                                   std::uint64_t rulesHash, std::string& error) {
    auto transport = std::make_unique<InternetTransport>();
    if (!transport->open(wanted.server, error)) return nullptr;
    // Set before the room is opened, so that it holds from the first connection on.
    if (wanted.relayOnly) transport->punchEnabled = false;
    // Nothing is reported back here; a failure shows up later as the state that pollOnline checks.
    // The capacity is held between 2 and 8: a map for 1 gives 2, one for 12 gives 8.
    transport->host({.name = wanted.roomName.empty() ? me.name + "'s game" : wanted.roomName,
                     .map = onlineRoomMap(settings),
                     .version = appVersion(),
                     .password = wanted.password,
                     .publicRoom = wanted.publicRoom,
                     .mode = static_cast<std::uint8_t>(settings.mode),
                     .capacity = static_cast<std::uint8_t>(std::clamp(settings.mapPlayers, 2, 8))});
    std::unique_ptr<NetConnect> made(new NetConnect);
    // Taken while the local pointer still has the concrete type and owns the object. Whoever moves
    // transport_ away must pass on or clear this pointer too, as takeGame does.
    made->online = transport.get();
    made->regions_ = wanted.regions;
    made->targetText = wanted.server;
    made->lobbyHost = std::make_unique<net::LobbyHost>(*transport, settings, me, rulesHash);
    made->transport_ = std::move(transport);
    return made;
}

std::unique_ptr<NetConnect> NetConnect::joinOnline(const std::string& server, const std::string& roomCode,
                                                   const std::string& password, const std::string& name,
                                                   std::uint64_t rulesHash, std::uint64_t now,
                                                   std::string& error, bool relayOnly) {
    auto transport = std::make_unique<InternetTransport>();
    if (!transport->open(server, error)) return nullptr;
    if (relayOnly) transport->punchEnabled = false;
    transport->join(roomCode, password);
    // Joining can fail at once, and then the caller gets the reason directly instead of a lobby
    // that never connects.
    if (transport->state == InternetTransport::Failed) {
        error = transport->error;
        return nullptr;
    }
    std::unique_ptr<NetConnect> made(new NetConnect);
    made->online = transport.get();
    // In a room the host is peer 0, and the lobby client below is given the same number.
    made->hostPeer_ = 0;
    made->targetText = "room " + corvane::displayRoomCode(transport->region, transport->roomCode);
    made->lobbyClient = std::make_unique<net::LobbyClient>(*transport, 0, name, rulesHash, now);
    made->lobbyClient->meshResolver = transport->meshResolver();
    made->transport_ = std::move(transport);
    return made;
}

// --- While the lobby is open -------------------------------------------------------------------------------

void NetConnect::pollOnline() {
    if (online->state == InternetTransport::Failed) {
        // Keeps the first reason. This runs at each poll, and a message that is already there must
        // not be replaced.
        if (error.empty()) error = trNet(online->error);
        return;
    }
    // Only the host describes the room; a joined player merely watches for failure.
    if (!lobbyHost) return;
    std::vector<std::uint8_t> houses;
    for (const net::LobbyPlayer& row : lobby().rows)
        if (row.human) houses.push_back(static_cast<std::uint8_t>(std::clamp(row.house, 0, 255)));
    describeRoom(std::move(houses), !lobbyHost->started);
}

// A byte for each human's house, and whether others may still join.
void NetConnect::describeRoom(std::vector<std::uint8_t> houses, bool joinable) {
    const net::LobbySettings& settings = lobby().settings;
    // Counted before the list is cut to the longest roster, so the number of players stays right
    // even when not every house fits in. Needs a lobbyHost and a room, which both callers make
    // sure of.
    const int humans = static_cast<int>(houses.size());
    houses.resize(std::min(houses.size(), corvane::kMaxRoster));
    // Mode and map are sent again along with the houses, because they can change while the lobby
    // is open, for instance through hostLoad.
    online->setRoomDetails(static_cast<std::uint8_t>(settings.mode), onlineRoomMap(settings), houses);
    online->updateRoom(humans, lobbyHost->mostHumans(), joinable);
}

std::string NetConnect::inviteLink() const {
    // Region and code are only used once the transport is in its room. regions_ is filled by
    // hostOnline alone and is empty for a joined player.
    if (!online || online->state != InternetTransport::InRoom) return "";
    return net::inviteLinkFor(online->region, online->roomCode, online->server, regions_);
}

// --- In words ----------------------------------------------------------------------------------------------

std::string onlinePeerLink(const InternetTransport& transport, int peer) {
    const int ping = transport.rttMs(peer);
    // A negative time means that none has been measured, and the number is left out: "direct"
    // instead of "direct 40 ms".
    const std::string suffix = ping < 0 ? "" : " " + trf("%d ms", ping);
    switch (transport.path(peer)) {
    case InternetTransport::Direct: return tr("direct") + suffix;
    case InternetTransport::Relayed: return tr("relayed") + suffix;
    default: return tr("connecting");
    }
}

void onlineStatusLines(const InternetTransport& transport, const std::string& inviteLink,
                       std::vector<std::string>& lines) {
    if (transport.state == InternetTransport::Registering)
        lines.push_back(trf("Contacting the online server %s...", transport.server.c_str()));
    // Everything below needs the room code, so it waits until the room is there.
    if (transport.state != InternetTransport::InRoom) return;

    const std::string code = corvane::displayRoomCode(transport.region, transport.roomCode);
    if (transport.role == InternetTransport::Host) {
        const bool open = transport.room.password.empty();
        // Each combination is a complete text of its own, which trf can look up as a whole.
        lines.push_back(trf(transport.room.publicRoom
                                ? open ? "Room code: %s (public)" : "Room code: %s (public), password"
                            : open ? "Room code: %s (private)"
                                   : "Room code: %s (private), password",
                            code.c_str()));
        if (!inviteLink.empty()) lines.push_back(trf("Invite link: %s", inviteLink.c_str()));
    } else {
        lines.push_back(trf("Room %s on %s", code.c_str(), transport.server.c_str()));
    }
    std::string peers;
    // Peers are numbered from 0 without gaps; the first one without a member ends the list.
    for (int peer = 0; transport.memberOf(peer) >= 0; ++peer)
        peers += (peer > 0 ? ", " : "") + onlinePeerLink(transport, peer);
    lines.push_back(trf("Connection: %s", peers.empty() ? tr("waiting for players") : peers.c_str()));
    if (transport.serverLost())
        lines.emplace_back(tr("The online server does not answer (direct connections keep working)"));
}

} // namespace vyr::platform
