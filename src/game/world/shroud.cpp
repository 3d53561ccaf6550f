#include "game/world/world.h"

namespace vyr::game {

u8 World::shroudOf(int, int, int) const {
    return {};
}
ShroudRef World::shroudRef(int) {
    return {};
}
u8 World::circleMask(int, int, int) const {
    return {};
}
void World::revealCircleOf(int, int, int, int) {}
void World::revealCircle(int, int, int) {}
void World::updateShroudInRegionOf(int, int, int, int, int) {}
void World::updateShroudInRegion(int, int, int, int) {}
void World::revealBuildingType(int, int, int, int) {}
void World::revealUnitsSlice() {}
void World::revealUnitsSliceOf(int, int) {}
void World::revealTilesSeenByBuildingsAndUnits(int) {}
void World::revealMap() {}
void World::revealMap(int) {}
void World::shroudMap(int) {}
void World::swapViewShroud() {}

} // namespace vyr::game
