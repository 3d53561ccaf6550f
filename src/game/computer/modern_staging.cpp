#include "game/computer/modern_army.h"

namespace vyr::game {

void ModernAiController::placeStage() {}
bool ModernAiController::avoidStageThreat(u32) {
    return {};
}
std::vector<PathPoint> ModernAiController::formation(const std::vector<Unit*>&, int, int, int, int) const {
    return {};
}
std::vector<PathPoint> ModernAiController::route(int, int, int, int) const {
    return {};
}
std::vector<u8> ModernAiController::flood(int, int, int) const {
    return {};
}
int ModernAiController::narrowCost(int, int) const {
    return {};
}

} // namespace vyr::game
