#include "game/world/world.h"

namespace vyr::game {

void World::setHumanSides(u8, bool) {}
void World::setMpRules(u32) {}
void World::applyMpRules() {}
bool World::orderAllowed(const Order&) const {
    return {};
}
void World::surrender(int) {}
void World::aiTakeover(int) {}
bool World::hostileToHuman(int) const {
    return {};
}
void World::applyTeams(const SkirmishSetup&, int) {}
void World::assignSkirmishColours(const std::array<i32, kSides>&, int) {}

} // namespace vyr::game
