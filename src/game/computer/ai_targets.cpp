#include "game/computer/ai_controller.h"

namespace vyr::game {

void AiController::moveOrder(int, int) {}
void AiController::attackUnitOrder(int, int) {}
void AiController::attackBuildingOrder(int, int) {}
void AiController::guardOrder() {}
void AiController::validateTarget(int) {}
void AiController::bestBasePosition(int&, int&) {}
bool AiController::nearestHostileThing(int, int, int&, int&) {
    return {};
}
Building* AiController::bestBuilding(int, int, int, float) {
    return {};
}
Unit* AiController::bestUnit(int, int, int) {
    return {};
}
bool AiController::attackBestBuilding(int, int, int, int) {
    return {};
}
bool AiController::attackBestUnit(int, int, int, int) {
    return {};
}
int AiController::bestSideToAttack() {
    return {};
}
int AiController::recalculateSideToAttack() {
    return {};
}
bool AiController::unitInBase(int, Unit*&) {
    return {};
}
void AiController::enemyBaseWaypoint(int&, int&, int, int) {}

} // namespace vyr::game
