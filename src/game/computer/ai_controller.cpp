#include "game/computer/ai_controller.h"

namespace vyr::game {

void World::aiUpdate(int) {}
void World::aiActivate(int) {}
void World::aiDeliveryDone(int, int) {}
int World::aiBestSideToAttack(int) {
    return {};
}

void AiController::update() {}
void AiController::activate() {}
void AiController::doRepairUnits(int, int) {}
void AiController::repairOrder(int) {}

} // namespace vyr::game
