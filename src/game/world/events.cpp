#include "game/world/world.h"

namespace vyr::game {

void World::playSound(int, int, int) {}
void World::playNamed(const char*, int, int, int) {}
void World::playSoundIfVisible(int, int, int) {}
void World::playSoundFor(int, int, int, int) {}
void World::playNamedFor(int, const char*, int, int, int) {}
void World::vessen(int, const char*, bool, int, int) {}
void World::speech(const char*, bool, int, int) {}
void World::uiVessen(int, const char*, bool) {}
void World::addParticle(float, float, float, float, u32, u16, int, int) {}
void World::decayFlicker() {}
void World::updateScreenShake() {}

} // namespace vyr::game
