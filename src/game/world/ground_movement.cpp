#include "game/world/world.h"

namespace vyr::game {

bool World::moveUnit(Unit&) {
    return {};
}
void World::getNextSquare(Unit&) {}
bool World::moveUnitSimple(Unit&, bool, bool) {
    return {};
}
bool World::findFreeAdjacentSquare(int, int, const Unit&, int, int&, int&, int) const {
    return {};
}
void World::askUnitsOnTileToMoveAway(const Unit&, int, int) {}
void World::crushCheck(Unit&) {}
void World::crushInfantry(Unit&, int, int) {}
void World::storeRoute(Unit&, const PathPoint*, int) {}

} // namespace vyr::game
