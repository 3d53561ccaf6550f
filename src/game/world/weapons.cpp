#include "game/world/world.h"

namespace vyr::game {

int World::warheadVersus(int, int) const {
    return {};
}
int World::warheadRadius(int) const {
    return {};
}
ArtSize World::buildingFrameSize(int, int) const {
    return {};
}
ArtSize World::buildingImageSize(const Building&) const {
    return {};
}
void World::closestBuildingTile(int, int, const Building&, int&, int&) const {}
int World::closestBuildingTileManhattan(const Building&, int, int, int&, int&) const {
    return {};
}
bool World::canUnitAttackTile(const Unit&, int, int, bool) const {
    return {};
}
bool World::canBuildingAttackTile(const Building&, int, int, bool) const {
    return {};
}
bool World::isBuildingInRange(const Building&, const Building&, int&, int&) const {
    return {};
}
bool World::unitTileOccupiedByBuilding(const Unit&) const {
    return {};
}
bool World::findNearestEnemy(int, int, int, u32, int&, int&, int&, int&, int, int, bool, bool, bool) const {
    return {};
}
bool World::findNearestEnemyBuilding(int, int, int, int&, int&, int&, int&, int, int, bool) const {
    return {};
}
int World::newBestBullet(int, int, u32, int, int, int) const {
    return {};
}
void World::fireAt(Unit&, int, int, int, int, int) {}
bool World::unitAutoTarget(Unit&) {
    return {};
}
bool World::attackUnit(Unit&) {
    return {};
}
bool World::attackBuilding(Unit&) {
    return {};
}
bool World::attackTile(Unit&) {
    return {};
}
bool World::unitDecloak(Unit&) {
    return {};
}
bool World::unitCloak(Unit&) {
    return {};
}
bool World::enemyNearStealth(int, int, int, int) const {
    return {};
}
void World::updateStealth(Unit&) {}

} // namespace vyr::game
