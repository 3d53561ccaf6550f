#include "game/world/world.h"

namespace vyr::game {

bool World::updateBuilding(Building&) {
    return {};
}
void World::rotateBuildingTurret(Building&, int) {}
void World::buildingFireAt(Building&, int, int, int, int, int) {}
bool World::buildingAutoTarget(Building&) {
    return {};
}
bool World::buildingAttackUnit(Building&) {
    return {};
}
bool World::buildingAttackBuilding(Building&) {
    return {};
}
void World::removeBuildingFromMap(Building&) {}
void World::placeBuildingSkirt(int, int, int) {}
void World::removeBuildingSkirt(int, int, int) {}
void World::reassignPrimary(Side&, const Building&) {}

} // namespace vyr::game
