#include "game/missions/ext_runner.h"

namespace vyr::game {

void ExtEventRunner::executeAction(int, const std::array<i32, 4>&, const std::array<i32, 4>&,
                                   const std::array<i32, 6>&, const u8*, int) {}
i32 ExtEventRunner::valueOperation(i32, i32, int) {
    return {};
}
void ExtEventRunner::setVariable(int, i32) {}

} // namespace vyr::game
