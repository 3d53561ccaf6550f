#include "game/world/world.h"

namespace vyr::game {

bool World::spend(int, int) {
    return {};
}
void World::updateCashDrip(Side&) {}
void World::updateStorage() {}
void World::updatePower() {}
void World::powerSpeech(int) {}
void World::updateBuildingRepair() {}

} // namespace vyr::game
