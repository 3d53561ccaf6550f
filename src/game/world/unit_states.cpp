#include "game/world/world.h"

namespace vyr::game {

bool World::updateUnit(Unit&) {
    return {};
}
void World::freeUnit(Side&, Unit&) {}
void World::freeBuilding(Side&, Building&) {}
void World::restartInState(Unit&, UnitState) {}
void World::resumeUnit(Unit&) {}
void World::updateIdle(Unit&) {}
void World::updateGuarding(Unit&) {}
void World::updateLeavingBuilding(Unit&) {}
void World::updateMovingAway(Unit&) {}
void World::updateSelfdestruct(Unit&) {}
void World::updateMovingToRepairPad(Unit&) {}
void World::updateRepairing(Unit&) {}
void World::updateLeavingRepairPad(Unit&) {}
bool World::updateDead(Unit&) {
    return {};
}
bool World::zazivUvurFlight(Unit&) {
    return {};
}
void World::launchZazivUvur(int, int, int) {}
void World::launchOrnithopters(int, int, int, int, int) {}
void World::homeViewPosition(int, int&, int&) const {}

} // namespace vyr::game
