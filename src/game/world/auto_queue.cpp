#include "game/world/world.h"

namespace vyr::game {

void World::autoAdd(int, int, int) {}
void World::autoInfinite(int, int) {}
void World::autoRemove(int, int) {}
void World::autoCancelSlot(int, int) {}
void World::updateAutoQueue(int) {}

} // namespace vyr::game
