#include "game/world/world.h"

namespace vyr::game {

bool World::orderAttackMove(int, int, int, int) {
    return {};
}
int World::orderGroupAttackMove(int, int, int) {
    return {};
}
void World::processAttackMoveOrder(const Order&) {}
bool World::isAttackMoving(int, int) const {
    return {};
}
void World::cancelAttackMove(int, int) {}
void World::updateAttackMoves() {}
bool World::attackMoveAcquire(Unit&, AttackMove&) {
    return {};
}

} // namespace vyr::game
