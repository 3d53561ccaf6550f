// Checks of the simulation without a window. All return an exit code or a count of failures.
#pragma once

#include "platform/data/game_data.h"
#include "platform/app/not_built.h"

namespace vyr::platform {

struct ProbeOptions {
    int ticks = 30000;
    int pilot = 0; // 0 idle, 1 ai, 2 rush, 3 hold, 4 build
    int difficulty = 1;
    int seed = 0;
    int pilotFrom = 0;
    int buildLimit = -1;
    int assaultFrom = 0;
    int strikeSide = -1;
    int strikeFrom = 0;
};

inline int runSimTest(const GameData&) {
    return notBuilt("--simtest");
}
inline int runMpSelfTest(const GameData&) {
    return notBuilt("--mp-selftest");
}
inline int runBalanceProbe(const GameData&, const ProbeOptions&) {
    return notBuilt("--balance-probe");
}

} // namespace vyr::platform
