#include "game/computer/ai_controller.h"

namespace vyr::game {

void AiController::doAttackBuildings() {}
void AiController::doProtection() {}
void AiController::doDefence() {}
void AiController::doDefendChecks() {}
void AiController::doAttackApproachers() {}
void AiController::doUnitFacings() {}
void AiController::autoBerserkCheck() {}

} // namespace vyr::game
