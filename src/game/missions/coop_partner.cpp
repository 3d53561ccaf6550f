#include "game/world/world.h"

namespace vyr::game {

void World::coopAddPartner(const CoopPartnerSetup&) {}
void World::coopScaleEnemies() {}
void World::coopHarvesterReplacement() {}
bool World::buildingsExistFor(int) const {
    return {};
}
bool World::unitsExistFor(int) const {
    return {};
}

} // namespace vyr::game
