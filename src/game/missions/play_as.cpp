#include "game/world/world.h"

namespace vyr::game {

void World::setupPlayAs(const formats::MisFile&) {}
void World::checkPlayAsEnd() {}
bool World::playAsHostile(int) const {
    return {};
}

} // namespace vyr::game
