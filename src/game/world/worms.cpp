#include "game/world/world.h"

namespace vyr::game {

void World::updateWormWandering(Unit&) {}
void World::updateWormEating(Unit&) {}
void World::updateWormSleeping(Unit&) {}
void World::updateThumper(Unit&) {}
bool World::findThumper(int, int, int&, int&) {
    return {};
}
bool World::findVehicleOnSand(int, int, int&, int&) const {
    return {};
}
void World::wormDust(int, int) {}

} // namespace vyr::game
