#include "game/world/world.h"

namespace vyr::game {

void World::updateCrates() {}
void World::spawnRandomCrate() {}
void World::placeCrate(int, int, u32, int, int, int) {}
int World::freeCrateIndex() const {
    return {};
}
int World::crateTypeAt(int, int, int&) const {
    return {};
}
int World::getCrateFromMap(int, int) {
    return {};
}
void World::recycleCrate(int) {}
bool World::pickupCrate(Unit&) {
    return {};
}
void World::spiceMound(int, int, int) {}
void World::makeUnitsStealthInRange(int, int, int) {}

} // namespace vyr::game
