#include "game/world/world.h"

namespace vyr::game {

void World::aiInit(const formats::MisFile*) {}
void World::aiDefaults(int) {}

} // namespace vyr::game
