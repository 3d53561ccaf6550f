#include "game/computer/modern_army.h"

namespace vyr::game {

void World::modernAiUpdate(int) {}
void World::modernAiRelease(int) {}
bool World::modernAiSkipsHarvester(const Unit&, const Unit&) const {
    return {};
}
int World::modernWaveSize(int) const {
    return {};
}
int World::modernArmySize(int) const {
    return {};
}
bool World::retargetAttackMove(int, int, int, int) {
    return {};
}

void ModernAiController::update() {}
bool ModernAiController::ensureGroup() {
    return {};
}
void ModernAiController::absorb() {}
void ModernAiController::collect() {}
bool ModernAiController::chooseTarget() {
    return {};
}
bool ModernAiController::sideCentre(int, int&, int&) const {
    return {};
}
i64 ModernAiController::threatAt(int, int, int) const {
    return {};
}
void ModernAiController::gather(u32) {}
bool ModernAiController::march(u32, int, int) {
    return {};
}
void ModernAiController::hold(u32) {}
void ModernAiController::assault() {}
void ModernAiController::regroup() {}
void ModernAiController::sendTo(Unit&, int, int) {}

} // namespace vyr::game
