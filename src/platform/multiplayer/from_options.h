// Network games that are hosted or joined from the command line.
#pragma once

#include "net/lobby_state.h"
#include "platform/base/options.h"
#include "platform/base/settings.h"
#include "platform/multiplayer/net_connect.h"

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

namespace vyr::platform {

std::uint32_t parseMpRules(std::string_view text); // "modern,rally"; unknown words are logged
net::LobbySettings lobbySettingsFrom(const Options& options, const Settings& settings,
                                     const std::string& dataDir);

// A connection with a lobby that starts by itself: the host's as soon as all are there, a joined player's is
// always ready. Null with a reason.
std::unique_ptr<NetConnect> connectFrom(const Options& options, const Settings& settings,
                                        const std::string& dataDir, const std::string& name,
                                        std::uint64_t now, std::string& error);

// Plays a whole network game without a window, its own side by scripted orders. Prints one line with the
// result and returns 0, 1 for an error, or 2 when the worlds differed.
int runMpHeadless(const Options& options, const Settings& settings, const std::string& dataDir,
                  const std::string& reportDir);

} // namespace vyr::platform
