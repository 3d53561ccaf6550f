#include "game/computer/ai_controller.h"

namespace vyr::game {

bool AiController::canBuildUnit(int) const {
    return {};
}
bool AiController::inIconList(int) const {
    return {};
}
bool AiController::shouldIBuildUnit(int) const {
    return {};
}
int AiController::findBestUnitToBuild() {
    return {};
}
bool AiController::shouldIBuildNow() {
    return {};
}
void AiController::doBuildUnits() {}
void AiController::doBuildCarryalls() {}
bool AiController::shouldIBuyUnit(int) {
    return {};
}
void AiController::buyUnitsFromStarport() {}
bool AiController::itemReady(int, int&) const {
    return {};
}

} // namespace vyr::game
