#include "game/world/world.h"

namespace vyr::game {

void World::damageTiles(int, int, i32, int, int, int, bool) {}
void World::destroyBuilding(Building&, bool) {}
void World::destroyUnit(Unit&) {}
void World::releaseSurvivors(Building&) {}
bool World::getRandomAdjacentTileExt(int&, int&) {
    return {};
}

} // namespace vyr::game
