#include "game/world/world.h"

namespace vyr::game {

bool World::orderCheatSetCredits(int, int) {
    return {};
}
bool World::orderCheatAddCredits(int, int) {
    return {};
}
bool World::orderCheatTechLevel(int, int) {
    return {};
}
bool World::orderCheatBuildingOverride(int, int, BuildOverride) {
    return {};
}
bool World::orderCheatUnitOverride(int, int, BuildOverride) {
    return {};
}
bool World::orderCheatResetOverrides(int) {
    return {};
}
bool World::orderCheatDeliver(int, int, int) {
    return {};
}
bool World::orderCheatRevealMap(int) {
    return {};
}
bool World::orderCheatInstantBuild(int, bool) {
    return {};
}
bool World::orderCheatSpawnUnit(int, int, int, int, int) {
    return {};
}
bool World::orderCheatSpawnBuilding(int, int, int, int, bool) {
    return {};
}
bool World::orderCheatReinforce(int, std::span<const u8>, u32, int, int, int) {
    return {};
}
bool World::orderCheatCancelReinforcement(int) {
    return {};
}
BuildOverride World::buildingOverride(int, int) const {
    return {};
}
BuildOverride World::unitOverride(int, int) const {
    return {};
}
int World::cheatDeliveriesPending(int) const {
    return {};
}
bool World::canCheatSpawnBuilding(int, int, int, PlacementCells*) const {
    return {};
}
bool World::cheatDeliveryTarget(int, int&, int&) const {
    return {};
}
void World::applyBuildOverrides(int) {}
bool World::cheatProductionNoFactory(int, ProductionSlot&) {
    return {};
}
void World::processCheatOrder(const Order&) {}
void World::updateCheats() {}

} // namespace vyr::game
