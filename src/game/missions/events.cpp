#include "game/world/world.h"

namespace vyr::game {

void World::loadMissionEvents(const formats::MisFile&) {}
void World::checkEvents() {}
void World::executeEvent(const MisEvent&) {}
bool World::evaluateExists(int, bool) {
    return {};
}
void World::evaluateAllExists() {}
int World::startReinforcement(int, int, int, const u8*, int, int, int) {
    return {};
}
void World::returnCredits(int, int) {}

} // namespace vyr::game
