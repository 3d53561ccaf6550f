#include "game/world/world.h"

namespace vyr::game {

void World::tick() {}
void World::modelUpdate() {}
void World::updateParticles() {}
int World::gameEndState() const {
    return {};
}

} // namespace vyr::game
