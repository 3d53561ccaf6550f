#include "game/world/world.h"

namespace vyr::game {

void World::updateIcons(int) {}
std::vector<BuildOption> World::buildableBuildings(int) const {
    return {};
}
std::vector<BuildOption> World::buildableUnits(int) const {
    return {};
}
std::vector<BuildOption> World::upgradableBuildings(int) const {
    return {};
}
QueueState World::buildingQueue(int) const {
    return {};
}
std::vector<QueueState> World::unitQueues(int) const {
    return {};
}
QueueState World::unitQueueFor(int, int) const {
    return {};
}
QueueState World::upgradeQueue(int) const {
    return {};
}
AutoQueueState World::autoQueueFor(int, int) const {
    return {};
}
bool World::canUnitBeBuilt(int, int, bool) const {
    return {};
}
bool World::canSideUpgradeGroup(int, int) const {
    return {};
}
int World::credits(int) const {
    return {};
}
SideEconomy World::economy(int) const {
    return {};
}
bool World::radarActive(int) const {
    return {};
}

} // namespace vyr::game
