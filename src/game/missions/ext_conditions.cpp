#include "game/missions/ext_runner.h"

namespace vyr::game {

bool ExtEventRunner::evaluateCondition(int) {
    return {};
}

} // namespace vyr::game
