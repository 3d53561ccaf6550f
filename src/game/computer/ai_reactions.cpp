#include "game/computer/ai_controller.h"

namespace vyr::game {

bool AiController::doStopStartStuff(int, int, bool) {
    return {};
}
void AiController::findMostAppropriateTarget(const Unit&, int&, int&) {}
void AiController::attackObject(Unit&, int, int) {}
bool AiController::sendNearestUnit(int, int, int) {
    return {};
}
bool AiController::attackBuildingWithPart(int, int, int, int) {
    return {};
}

} // namespace vyr::game
