// The platform's side of a network game: from hosting or joining until its first tick.
#pragma once

#include "game/world/world.h"
#include "platform/app/not_built.h"
#include "platform/app/options.h"
#include "platform/app/settings.h"
#include "platform/data/game_data.h"
#include "platform/multiplayer/start_records.h"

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

inline int runMpHeadless(const Options&, const Settings&, const std::string& /*dataDir*/,
                         const std::string& /*reportDir*/) {
    return notBuilt("--mp-headless");
}

} // namespace vyr::platform
