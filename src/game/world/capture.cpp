#include "game/world/world.h"

namespace vyr::game {

Unit* World::changeUnitOwner(int, int, int, bool) {
    return {};
}
bool World::captureBuilding(int, int, int) {
    return {};
}
void World::updateInfiltrating(Unit&) {}
bool World::deviatedOwnerAlive(const Unit&) const {
    return {};
}
void World::breakAlliance(int, int) {}

} // namespace vyr::game
