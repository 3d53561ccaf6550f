#include "game/world/world.h"

namespace vyr::game {

void World::aiUpdate(int) {}
void World::aiActivate(int) {}
void World::aiDeliveryDone(int, int) {}
int World::aiBestSideToAttack(int) {
    return {};
}

} // namespace vyr::game
