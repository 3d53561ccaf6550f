#include "game/world/world.h"

namespace vyr::game {

void World::buildingPick(int, int) {}
void World::buildingCancel(int, int) {}
void World::unitPick(int, int) {}
void World::unitCancel(int, int) {}
void World::upgradePick(int, int) {}
void World::upgradeCancel(int, int) {}
void World::autoPickSpecialWeapons() {}
void World::updateProduction() {}
bool World::productionStep(int, ProductionSlot&, int, int, bool) {
    return {};
}
void World::productionAdvisories(int) {}
Building* World::findUnitExitBuilding(int, int, int&, int&, int&, int&, bool) {
    return {};
}

} // namespace vyr::game
