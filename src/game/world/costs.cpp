#include "game/world/world.h"

namespace vyr::game {

const RulesExt& World::rulesExt() const {
    return *rules.missionRules;
}
int World::difficultyCostPercent(int) const {
    return {};
}
int World::difficultySpeedPercent(int) const {
    return {};
}
int World::unitCost(int, int) const {
    return {};
}
int World::buildingCost(int, int, int) const {
    return {};
}
int World::unitBuildSpeedPercent(int, int) const {
    return {};
}
int World::buildingBuildSpeedPercent(int) const {
    return {};
}
int World::sideVersionOfUnit(int, int, bool) const {
    return {};
}
int World::sideVersionOfBuilding(int, int, bool) const {
    return {};
}

} // namespace vyr::game
