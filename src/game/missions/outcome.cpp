#include "game/world/world.h"

namespace vyr::game {

int World::gameEndState(int) const {
    return {};
}
void World::updateGameEnd() {}
void World::missionOutcome(bool) {}
void World::setDeadOrder() {}
void World::playerDefeated(int) {}
void World::resetEnemyForSide(int, int) {}
void World::uncloakRemainingStealthUnit() {}

} // namespace vyr::game
