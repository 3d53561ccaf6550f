#include "game/world/world.h"

namespace vyr::game {

bool World::canHaveRallyPoint(int, int) const {
    return {};
}
bool World::orderSetRallyPoint(int, int, int, int) {
    return {};
}
bool World::orderClearRallyPoint(int, int) {
    return {};
}
void World::setRallyPoint(int, int, int, int) {}
bool World::rallyPoint(int, int, int&, int&) const {
    return {};
}
void World::rallyUnitLeft(int, int, const Building&) {}
void World::updateRally() {}

} // namespace vyr::game
