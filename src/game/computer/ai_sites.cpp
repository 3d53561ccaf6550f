#include "game/computer/ai_controller.h"

namespace vyr::game {

int AiController::canAIPlaceBuilding(int, int, int) const {
    return {};
}
bool AiController::canAIPlaceConcrete(int, int, int) const {
    return {};
}
bool AiController::concreteAlready(int, int) const {
    return {};
}
bool AiController::noFriendlyUnits(int, int, int) const {
    return {};
}
void AiController::ownership(int, int, u8&) const {}
bool AiController::findAlternativePlace(int&, int&) const {
    return {};
}
bool AiController::findNewPosition(int&, int&, int) {
    return {};
}
bool AiController::findRandomPosition(int&, int&, int, int) {
    return {};
}
void AiController::findBestBasePosition(int&, int&) const {}
bool AiController::kickUnitsOutOfArea(int, int, int, int, const Unit*) {
    return {};
}

} // namespace vyr::game
