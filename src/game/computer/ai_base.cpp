#include "game/computer/ai_controller.h"

namespace vyr::game {

void AiController::getInitialBuildingPositions() {}
int AiController::bestBuildingToBuild() {
    return {};
}
bool AiController::needBuilding(int) const {
    return {};
}
void AiController::rebuildBuildings() {}
bool AiController::buildStuck() {
    return {};
}
void AiController::pickNextPiece() {}
void AiController::buildingPickOrder(int) {}
void AiController::placeBuiltBuilding() {}
void AiController::upgradeBuildings() {}

} // namespace vyr::game
