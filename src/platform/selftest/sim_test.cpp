#include "platform/selftest/selftest.h"

namespace vyr::platform {

int runSimTest(const GameData&) {
    return notBuilt("--simtest");
}
int runMpSelfTest(const GameData&) {
    return notBuilt("--mp-selftest");
}
void orderBattle(game::World&) {}

} // namespace vyr::platform
