#include "game/world/world.h"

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

} // namespace vyr::game
