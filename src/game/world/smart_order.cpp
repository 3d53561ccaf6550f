#include "game/world/world.h"

namespace vyr::game {

SmartOrder World::smartOrder(int, int, int, bool, bool) {
    return {};
}
std::vector<int> World::orderGroup(int) const {
    return {};
}
std::vector<int> World::orderGroupArmed(int) const {
    return {};
}
std::vector<int> World::orderGroupAgainstBuilding(int, int) const {
    return {};
}
bool World::selectionCanCrush(int) const {
    return {};
}
bool World::selectionArmed(int) const {
    return {};
}

} // namespace vyr::game
