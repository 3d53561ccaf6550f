#pragma once

#include "net/lobby_rules.h"

#include <string>

namespace vyr::platform {

// Shows an English message of the network code in the player's language, with the names and numbers in it.
std::string trNet(const std::string& text);
// The name beside a seat: "Computer 2", as hosts call their computer players, in the player's language.
std::string trSeat(const std::string& name, bool human);
// Why the lobby cannot start the game; empty when it can.
std::string blockerText(const net::LobbyState& state);

} // namespace vyr::platform
