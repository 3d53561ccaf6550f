// The simulation's own test: moves, fights, harvests and builds on a real map, and proves that saving and
// drawing change nothing.
#include "platform/selftest/selftest.h"

#include "platform/selftest/mission_world.h"

namespace vyr::platform {

std::unique_ptr<game::World> makeMissionWorld(const GameData& data, int side) {
    constexpr int kNormal = 1;
    return std::make_unique<game::World>(data.map, data.mission, data.tileAtr, data.tileData, rulesOf(data),
                                         side, -1, kNormal);
}

int runSimTest(const GameData& data) {
    int failures = 0;
    if (!movesAndArrives(data, failures)) return 1;
    failures += checkCombat(data);
    failures += checkEconomy(data);
    failures += checkProduction(data);
    if (!runMotionTest(data)) ++failures;
    failures += runSaveTest(data);
    failures += runModernTest(data);
    return failures > 0 ? 1 : 0;
}

} // namespace vyr::platform
