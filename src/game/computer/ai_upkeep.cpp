#include "game/computer/ai_controller.h"

namespace vyr::game {

void AiController::doMcvs() {}
void AiController::dealWithMcv(Unit&) {}
bool AiController::canIDeployMcvHere(int, int) const {
    return {};
}
void AiController::monitorHarvesters() {}
void AiController::monitorBuildings() {}
void AiController::doRepairs() {}
void AiController::doOverrides() {}

} // namespace vyr::game
