#include "game/world/world.h"

namespace vyr::game {

void World::processOrder(const Order&) {}
void World::processBuildingAttackOrder(const Order&) {}
void World::specialWeapon(int, int, int, int) {}
bool World::unitAdjustState(Unit&, UnitState) {
    return {};
}
Unit* World::unit(int, int) {
    return {};
}
const Unit* World::unit(int, int) const {
    return {};
}
Building* World::building(int, int) {
    return {};
}
const Building* World::building(int, int) const {
    return {};
}
Unit* World::unitAt(int, int, int&, int&) {
    return {};
}
Building* World::buildingAt(int, int, int&, int&) {
    return {};
}
const Building* World::selectedBarrelBuilding(int) const {
    return {};
}
void World::discardPendingOrders() {}
int World::unitHeading(const Unit&) const {
    return {};
}
bool World::orderMove(int, int, int, int) {
    return {};
}
bool World::orderStop(int, int) {
    return {};
}
bool World::orderAttackUnit(int, int, int, int) {
    return {};
}
bool World::orderAttackBuilding(int, int, int, int) {
    return {};
}
bool World::orderAttackTile(int, int, int, int) {
    return {};
}
bool World::orderBuildingAttackUnit(int, int, int, int) {
    return {};
}
bool World::orderBuildingAttackBuilding(int, int, int, int) {
    return {};
}

} // namespace vyr::game
