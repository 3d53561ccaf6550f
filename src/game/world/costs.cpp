// What things cost and how fast they are produced.
#include "game/world/world.h"

namespace vyr::game {

namespace {

// The factor of a number of factories: one works at full speed, a third one doubles it.
constexpr int kFactoryFactor[] = {0, 100, 150, 200};

// Gives the number of times the speed is halved for lack of power: at 100 percent or more not at
// all, from 50 once, from 10 twice, and below that three times, which leaves an eighth.
int powerShift(u32 powerPercent) {
    if (powerPercent < 10) return 3;
    if (powerPercent < 50) return 2;
    return powerPercent < 100 ? 1 : 0;
}

} // namespace

const RulesExt& World::rulesExt() const {
    static const RulesExt kDefaults{};
    return rules.missionRules ? *rules.missionRules : kDefaults;
}

// Computer players pay the full price at each difficulty, as does a human at the middle one; the
// rules change only what humans pay at the other two.
int World::difficultyCostPercent(int side) const {
    if (!isHuman(side) || difficulty == 1) return 100;
    return difficulty == 0 ? rulesExt().costPercentEasy : rulesExt().costPercentHard;
}

int World::difficultySpeedPercent(int side) const {
    if (!isHuman(side) || difficulty == 1) return 100;
    return difficulty == 0 ? rulesExt().buildSpeedPercentEasy : rulesExt().buildSpeedPercentHard;
}

// Multiplies before dividing, and the remainder is dropped: 75 percent of 250 is 187.
int World::unitCost(int type, int side) const {
    if (type < 0 || type >= kUnitTypes) return 0;
    return static_cast<int>(static_cast<u32>(difficultyCostPercent(side)) *
                            static_cast<u32>(unitTemplate(type).cost) / 100u);
}

// Level 0 is the building itself; levels 1 to 3 are its upgrades, stored from index 0. Anything
// out of range costs nothing.
int World::buildingCost(int type, int level, int side) const {
    if (type < 0 || type >= kBuildingTypes || level < 0 || level > 3) return 0;
    const auto& traits = buildingTemplate(type);
    const int base = level == 0 ? traits.cost : traits.upgradeCost[level - 1];
    return static_cast<int>(static_cast<u32>(difficultyCostPercent(side)) * static_cast<u32>(base) / 100u);
}

// Missiles run at full speed or, below 100 percent power, not at all. The other special weapons
// ignore power, and ordinary units depend on both factories and power. Two factories at 60 percent
// power give 150 halved to 75, and a difficulty speed of 120 percent makes that 90. Without a
// factory the speed is 0.
int World::unitBuildSpeedPercent(int type, int side) const {
    const auto& unit = unitTemplate(type);
    const Side& owner = sides[side];
    int base = 100;
    if (unit.kind == kind::Missile) {
        base = owner.powerPercent < 100 ? 0 : 100;
    } else if (!kind::isSpecialWeapon(unit.kind)) {
        int factories = 0;
        for (int slot = owner.first(SlotKind::Building); slot != -1; slot = owner.next(slot)) {
            const u8 group = templateOf(owner.buildings[slot]).group;
            // A factory counts if its group is the one the unit is built at. Units built at entry
            // 5 of FactoryGroups may also come from entry 4, but not the other way round.
            const bool qualifies = group == static_cast<u8>(unit.builtAt) ||
                                   (static_cast<u8>(unit.builtAt) == special(Special::FactoryGroups, 5) &&
                                    group == special(Special::FactoryGroups, 4));
            // The count stops at three because kFactoryFactor ends there.
            if (qualifies && factories < 3) ++factories;
        }
        base = kFactoryFactor[factories] >> powerShift(owner.powerPercent);
    }
    return base * difficultySpeedPercent(side) / 100;
}

// Three yards at 40 percent power give 200 quartered, so 50 before difficulty.
int World::buildingBuildSpeedPercent(int side) const {
    const Side& owner = sides[side];
    int yards = 0;
    for (int slot = owner.first(SlotKind::Building); slot != -1; slot = owner.next(slot))
        if (templateOf(owner.buildings[slot]).buildingClass == buildingclass::ConstructionYard && yards < 3)
            ++yards;
    return (kFactoryFactor[yards] >> powerShift(owner.powerPercent)) * difficultySpeedPercent(side) / 100;
}

// Takes the last type of the group that the side's house may have, or the group's first type if
// the house has none. With types 4, 9 and 12 in the group and only 9 open to the house, 4 is found
// first and then replaced by 9. The result is -1 for an empty group, or with skipListed if the
// side can already build one of the group.
int World::sideVersionOfUnit(int side, int group, bool skipListed) const {
    const Side& owner = sides[side];
    if (skipListed)
        for (int type : owner.buildableUnits)
            if (type >= 0 && unitTemplate(type).group == group) return -1;
    const int houseBit = 1 << (owner.house & 31);
    int found = -1;
    for (int type = 0; type < unitTypeCount(); ++type) {
        const auto& traits = unitTemplate(type);
        if (traits.group == group && (found == -1 || (traits.houseMask & houseBit))) found = type;
    }
    return found;
}

int World::sideVersionOfBuilding(int side, int group, bool skipListed) const {
    // A group whose low byte is 255, -1 among them, gives type 0 at once; sideVersionOfUnit has no
    // such case.
    if ((group & 0xff) == 255) return 0;
    const Side& owner = sides[side];
    if (skipListed)
        for (int type : owner.buildableBuildings)
            if (type >= 0 && buildingTemplate(type).group == group) return -1;
    const int houseBit = 1 << (owner.house & 31);
    int found = -1;
    for (int type = 0; type < buildingTypeCount(); ++type) {
        const auto& traits = buildingTemplate(type);
        if (traits.group == group && (found == -1 || (traits.houseMask & houseBit))) found = type;
    }
    return found;
}

} // namespace vyr::game
