#include "game/world/world.h"

namespace vyr::game {

bool World::orderBuildBuilding(int, int) {
    return {};
}
bool World::orderCancelBuilding(int, int) {
    return {};
}
bool World::orderBuildUnit(int, int) {
    return {};
}
bool World::orderCancelUnit(int, int) {
    return {};
}
bool World::orderUpgrade(int, int) {
    return {};
}
bool World::orderCancelUpgrade(int, int) {
    return {};
}
bool World::orderPlaceBuilding(int, int, int, int) {
    return {};
}
bool World::orderAutoAdd(int, int, int) {
    return {};
}
bool World::orderAutoInfinite(int, int) {
    return {};
}
bool World::orderAutoRemove(int, int) {
    return {};
}
bool World::orderSpecialWeapon(int, int, int, int) {
    return {};
}
bool World::orderSetPrimary(int, int) {
    return {};
}
bool World::orderPrimaryClick(int, int, int) {
    return {};
}
bool World::orderRepairBuilding(int, int) {
    return {};
}
bool World::orderSellBuilding(int, int) {
    return {};
}
bool World::orderDeploy(int, int) {
    return {};
}
bool World::orderRepairUnit(int, int, int) {
    return {};
}
bool World::orderDockAtRefinery(int, int, int) {
    return {};
}
bool World::orderEnterBuilding(int, int) {
    return {};
}
int World::orderRepairModeUnit(int, int, int) {
    return {};
}
bool World::orderGuardSelected(int) {
    return {};
}
bool World::orderScatterSelected(int) {
    return {};
}
bool World::orderRetreatSelected(int) {
    return {};
}
bool World::orderSetPrimarySelected(int) {
    return {};
}

} // namespace vyr::game
