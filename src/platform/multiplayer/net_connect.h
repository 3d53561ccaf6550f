// The platform's side of a network game: from hosting or joining until its first tick.
#pragma once

#include "game/world/world.h"
#include "platform/data/game_data.h"
#include "platform/app/not_built.h"
#include "platform/app/options.h"
#include "platform/app/settings.h"

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

namespace vyr::platform {

struct NetGame {
    std::string reportDir; // for desync reports
};

class NetConnect {
public:
    bool started() const { return false; }
    void poll(std::uint64_t /*nowMs*/) {}
    std::unique_ptr<NetGame> takeGame(std::uint64_t /*nowMs*/) { return std::make_unique<NetGame>(); }

    std::string error; // empty while all is well
};

// Humans at one computer, or one with computer players.
inline game::MpStart hotSeatStart(const GameStart&, const std::vector<int>& /*humanSides*/, const Settings&,
                                  std::uint32_t /*seed*/, const std::vector<std::uint32_t>& /*colours*/) {
    return {};
}
inline GameStart gameStartOf(const game::MpStart&) {
    return {};
}
inline std::unique_ptr<game::World> makeMpWorld(const GameData&, const game::MpStart&) {
    throw NotBuilt("Network games");
}
inline int runMpHeadless(const Options&, const Settings&, const std::string& /*dataDir*/,
                         const std::string& /*reportDir*/) {
    return notBuilt("--mp-headless");
}
inline std::string coopTable(const std::string& /*dataDir*/, const std::string& /*review*/) {
    throw NotBuilt("--coop-table");
}

} // namespace vyr::platform
