// Looks a whole world over, for tests and debug builds: is it sound? Whether two worlds are the same tells
// worldSyncHash (game/saves/world_state.h).
#pragma once

#include "game/world/world.h"

#include <string>
#include <vector>

namespace vyr::game {

// Everything wrong with the world, in words; empty when it is sound. Every pool slot must be either in
// one list or on the free stack, every mark on the map must belong to something that stands there, and
// everything at rest must have its mark.
std::vector<std::string> findFaults(const World& world);

} // namespace vyr::game
