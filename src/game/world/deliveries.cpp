#include "game/world/world.h"

namespace vyr::game {

void World::queueDelivery(Side&, int, int, int, int, int) {}
int World::carryallEntryPoint(int&, int&, int) const {
    return {};
}
int World::edgeEntryPoint(int&, int&, int) const {
    return {};
}
void World::updateDeliveries(Side&) {}
void World::frigateSpeech(Side&, const Delivery&) {}
bool World::starportRefund(Side&) {
    return {};
}
bool World::carryallDrop(Unit&) {
    return {};
}
void World::markFlyer(int, int, bool) {}
void World::flyUnit(Unit&, bool) {}
void World::updateCarryallIdle(Unit&) {}
void World::updateFlyingDown(Unit&) {}
void World::updateFlyingUp(Unit&) {}
void World::dragCargo(Unit&) {}

} // namespace vyr::game
