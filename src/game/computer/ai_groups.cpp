#include "game/computer/ai_controller.h"

namespace vyr::game {

int AiController::firstFreeGroup() const {
    return {};
}
bool AiController::createSplinterGroup(int, int, int) {
    return {};
}
bool AiController::moraleCheck(int) const {
    return {};
}
int AiController::groupStrength(int, int) const {
    return {};
}
bool AiController::groupStable(int) const {
    return {};
}
bool AiController::groupNearTarget(int, int) const {
    return {};
}
bool AiController::selectGroup(int, bool) {
    return {};
}
bool AiController::recentlyInAction(int) const {
    return {};
}
int AiController::defendGroupId(int) const {
    return {};
}
void AiController::groupAverage(int, int&, int&) const {}
void AiController::huntMode(int, bool) {}
void AiController::sendGroupToPoint(int, int, int) {}
void AiController::returnToBase(int) {}
void AiController::commence(int) {}
void AiController::monitorGroups(int) {}

} // namespace vyr::game
