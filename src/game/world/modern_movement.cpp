#include "game/world/world.h"

namespace vyr::game {

bool World::isModernVehicle(const Unit&) const {
    return {};
}
void World::modernIndexVehicles() {}
Unit* World::modernVehicleAt(int, int) {
    return {};
}
bool World::modernStaticPass(int, int, const Unit&) const {
    return {};
}
int World::modernUnitCellCost(int, int, const Unit&) {
    return {};
}
bool World::modernLineClear(const Unit&, i32, i32, i32, i32) {
    return {};
}
bool World::modernPlan(Unit&) {
    return {};
}
bool World::modernPickFreeGoal(Unit&) {
    return {};
}
bool World::modernAttackApproach(Unit&, int, int, int&, int&) {
    return {};
}
bool World::modernWantsStop(const Unit&) {
    return {};
}
void World::modernEnterCell(Unit&, int, int) {}
bool World::modernNearCellCentre(const Unit&) const {
    return {};
}

} // namespace vyr::game
