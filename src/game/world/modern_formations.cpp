#include "game/world/world.h"

namespace vyr::game {

void World::applyModernFormations() {}

} // namespace vyr::game
