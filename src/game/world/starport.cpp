#include "game/world/world.h"

namespace vyr::game {

void World::initStarport(Side&) {}
void World::updateStarport(Side&) {}
void World::starportPick(int, int) {}
void World::starportUnpick(int, int) {}
void World::starportPurchase(int) {}
void World::starportCancel(int) {}
void World::starportLost(Side&) {}
bool World::starportOpen(int) const {
    return {};
}
u8 World::starportBusy(int) const {
    return {};
}
u32 World::starportPickedTotal(int) const {
    return {};
}
std::vector<StarportOption> World::starportUnits(int) const {
    return {};
}
bool World::orderStarportPick(int, int) {
    return {};
}
bool World::orderStarportUnpick(int, int) {
    return {};
}
bool World::orderStarportPurchase(int) {
    return {};
}
bool World::orderStarportCancel(int) {
    return {};
}

} // namespace vyr::game
