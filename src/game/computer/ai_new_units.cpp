#include "game/computer/ai_controller.h"

namespace vyr::game {

void AiController::groupNewUnits(int, bool) {}
int AiController::findGroupForDelivery(int) {
    return {};
}
void AiController::mergeGroups(int, int) {}
void AiController::deployOrder(int) {}

} // namespace vyr::game
