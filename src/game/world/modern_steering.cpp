#include "game/world/world.h"

namespace vyr::game {

bool World::moveUnitModern(Unit&) {
    return {};
}
bool World::modernPullOver(Unit&, const Unit&) {
    return {};
}
bool World::modernMovingVehicleNear(const Unit&) {
    return {};
}
bool World::modernCanYield(const Unit&) const {
    return {};
}

} // namespace vyr::game
