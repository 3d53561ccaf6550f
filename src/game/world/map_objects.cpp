#include "game/world/world.h"

namespace vyr::game {

void World::spawnMapObjects(const formats::MapFile&, const formats::TileAtr&, const TileData&,
                            const SkirmishSetup*) {}
int World::addUnit(int, int, int, int, int, int, int, int) {
    return {};
}
int World::addBuilding(int, int, int, int, bool, bool, bool) {
    return {};
}
void World::addConcrete(int, int, int, int, u32) {}
void World::buildingConcreteCount(int, int, int, int&, int&) {}
void World::markBuildingTiles(int, int, int, int) {}
void World::updateSpiceInRegion(int, int, int, int) {}
u32* World::linearCellFlags(int, int) {
    return {};
}

} // namespace vyr::game
