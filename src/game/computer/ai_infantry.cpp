#include "game/computer/ai_controller.h"

namespace vyr::game {

void AiController::doDalvis(bool) {}
void AiController::doSaboteur(bool) {}

} // namespace vyr::game
