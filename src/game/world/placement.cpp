#include "game/world/world.h"

namespace vyr::game {

bool World::canPlaceBuilding(int, int, int, int, PlacementCells*) const {
    return {};
}
bool World::footprintFree(int, int, int) const {
    return {};
}
void World::placeBuilding(int, int, int, int) {}
bool World::canDeploy(int, int) const {
    return {};
}
bool World::canDeployMcv(int, int) const {
    return {};
}
void World::updateDeploying(Unit&) {}
void World::setBuildingAsPrimary(int, int) {}
void World::sellBuilding(int, int) {}
bool World::findBestBasePosition(int, int&, int&) const {
    return {};
}

} // namespace vyr::game
