#include "game/world/world.h"

#include <cstdlib>

namespace vyr::game {

int World::explosionCount() const {
    return {};
}
const formats::ExplosionTemplate& World::explosionTemplate(int) const {
    std::abort();
}
int World::animationFrames(int) const {
    return {};
}
int World::animationFlags(int) const {
    return {};
}
int World::projectileDirections(int) const {
    return {};
}
int World::addExplosion(int, int, int, int, i32, u32, int, i32, i32) {
    return {};
}
bool World::updateExplosion(Explosion&) {
    return {};
}
int World::addBullet(int, int, int, int, int, int, int, int, int, int) {
    return {};
}
bool World::updateBullet(Bullet&) {
    return {};
}

} // namespace vyr::game
