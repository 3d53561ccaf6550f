#include "game/computer/ai_controller.h"

namespace vyr::game {

void AiController::doSpecialWeapons() {}
bool AiController::bestTarget(int, int, int&, int&, int&) {
    return {};
}

} // namespace vyr::game
