#include "game/computer/ai_controller.h"

namespace vyr::game {

void World::aiInit(const formats::MisFile*) {}
void World::aiDefaults(int) {}

int AiController::B(int) const {
    return {};
}
void AiController::SB(int, int) {}
void AiController::SD(int, int) {}
int AiController::gB(int, int) const {
    return {};
}
int AiController::gW(int, int) const {
    return {};
}
int AiController::gD(int, int) const {
    return {};
}
void AiController::gSB(int, int, int) {}
void AiController::gSW(int, int, int) {}
void AiController::gSD(int, int, int) {}

} // namespace vyr::game
