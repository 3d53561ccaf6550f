// Games in the rooms of rendezvous servers: what the pages, the command line and the status lines share.
#pragma once

#include "net/internet_transport.h"
#include "net/lobby_state.h"
#include "net/online_regions.h"
#include "platform/base/settings.h"

#include <string>
#include <vector>

namespace vyr::platform {

inline constexpr int kFarAwayMs = 150; // over a relay this far away play feels slow

struct OnlineHost { // what a host asks for
    std::string server{};
    std::string roomName{}; // empty: after the player
    std::string password{};
    bool publicRoom = true;
    bool relayOnly = false;
    std::vector<net::OnlineRegion> regions{}; // for the invite link
};

std::string trRegion(const net::OnlineRegion& region);
std::vector<net::OnlineRegion> onlineRegionsOf(const Settings& settings);
std::string onlineRoomMap(const net::LobbySettings& settings); // what the list of games says is played
std::string onlinePeerLink(const net::InternetTransport& transport, int peer);
void onlineStatusLines(const net::InternetTransport& transport, const std::string& inviteLink,
                       std::vector<std::string>& lines);

} // namespace vyr::platform
