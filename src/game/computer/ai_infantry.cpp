// Stealthy foot soldiers and saboteurs never join an ordinary group: they are sent at a building of
// their own choice.
#include "game/computer/ai_controller.h"

namespace vyr::game {

namespace {

constexpr float kHardlyMindsDistance = 0.25f;

} // namespace

// Picks the group's target. Without one its units go back to the new ones.
const Building* AiController::aimSpecialInfantry(int group) {
    const int targetSide = bestSideToAttack();
    int x = 0, y = 0;
    groupAverage(group, x, y);
    const Building* target = bestBuilding(targetSide, x, y, kHardlyMindsDistance);
    if (target)
        aimAt(group, targetSide, *target);
    else
        mergeGroups(group, get(mind::newUnitsGroup));
    return target;
}

void AiController::doDalvis(bool force) {
    const int g = firstFreeGroup();
    if (force || g == 0) return;
    for (Unit& unit : liveUnits(own)) {
        if (unit.group == group::kNone && world.kindOf(unit) == kind::StealthInfantry)
            unit.group = static_cast<u8>(g);
    }
    if (!aimSpecialInfantry(g)) return;
    set(g, group::Task, task::AttackBuilding);
    set(g, group::Strength, groupStrength(g, task::AttackBuilding));
    set(g, group::InUse, 1);
    selectAble(g);
    commence(g);
}

void AiController::doSaboteur(bool force) {
    const int g = firstFreeGroup();
    if (force || g == 0) return;
    Unit* saboteur = nullptr;
    for (Unit& unit : liveUnits(own)) {
        if (unit.group != group::kNone || world.kindOf(unit) != kind::Saboteur ||
            unit.cloakCounter < kFullyHidden)
            continue;
        saboteur = &unit;
        break;
    }
    if (!saboteur) return;
    saboteur->group = static_cast<u8>(g);
    if (!aimSpecialInfantry(g)) return;
    set(g, group::Task, task::Sabotage);
    set(g, group::Strength, 100);
    set(g, group::InUse, 1);
    selectAble(g);
    commence(g);
    clearSelection();
}

} // namespace vyr::game
