#include "game/world/world.h"

namespace vyr::game {

int World::getRefineryIndex(int) {
    return {};
}
Building* World::nearestBuildingWithBehaviour(int, int, int, int, int&, int&) {
    return {};
}
void World::refineryDock(const Building&, int&, int&) const {}
bool World::betterSpiceNearby(int&, int&) const {
    return {};
}
bool World::findNearestSpice(Unit&, int&, int&) {
    return {};
}
bool World::findDriveOnTileNear(int, int&, int&) const {
    return {};
}
bool World::nearestFreeTile(int&, int&, int) const {
    return {};
}
void World::harvesterAirliftCheck(Unit&) {}
bool World::airliftRequestPoint(const Unit&) const {
    return {};
}
int World::pickupQueuePos(const Side&, const Unit&) const {
    return {};
}
bool World::addToPickupQueue(Side&, Unit&, int, int) {
    return {};
}
void World::airliftRequested(Unit&) {}
void World::updateMovingToHarvest(Unit&) {}
void World::updateHarvesting(Unit&) {}
void World::updateMovingToRefinery(Unit&) {}
void World::updateEnteringRefinery(Unit&) {}
void World::updateUnloadingSpice(Unit&) {}
void World::updateLeavingRefinery(Unit&) {}
void World::updateAwaitingAirlift(Unit&) {}
int World::pickupEntryFor(const Side&, const Unit&) const {
    return {};
}
void World::updatePickupQueue(Side&) {}

} // namespace vyr::game
