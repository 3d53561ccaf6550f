#include "game/world/world.h"

namespace vyr::game {

bool World::canUnitUseSquare(int, int, const Unit&, int, int) const {
    return {};
}
Unit* World::getUnitOnTile(int, int, int&, int&, bool) {
    return {};
}
const Unit* World::getUnitOnTile(int, int, int&, int&, bool) const {
    return {};
}
Unit* World::getNextUnitOnTile(int, int, int, int&) {
    return {};
}
bool World::unitOccupiesTile(const Unit&, int, int) const {
    return {};
}
bool World::buildingOccupiesTile(const Building&, int, int) const {
    return {};
}
bool World::unitIsMoving(const Unit&) const {
    return {};
}
bool World::unitIsHiddenStealth(const Unit&) const {
    return {};
}
bool World::unitCanTakeOrders(const Unit*, bool) const {
    return {};
}
std::pair<int, double> World::getSpeed(const Unit&) const {
    return {};
}
std::pair<int, double> World::stepSpeed(const Unit&) const {
    return {};
}
bool World::rotateBody(Unit&, int) {
    return {};
}
void World::rotateTurret(Unit&, int) {}
bool World::rotateFlyerBody(Unit&, int) {
    return {};
}
void World::setInfantryAnim(Unit&, int) {}
void World::advanceInfantryAnim(Unit&) {}
void World::idleTurretWander(Unit&) {}

} // namespace vyr::game
