// Special weapons are used as soon as they are ready; engineers go out with an escort.
#include "game/computer/ai_controller.h"

namespace vyr::game {

// Gives a computer side one turn in every 32 ticks, shifted by its side number so that the sides
// act on different ticks. The clock runs through eight turns, three of them idle, so a given
// weapon comes up once in 256 ticks. A finished item is fired by an order, and its slot is marked
// as pending so that later turns pass it over. Bombers and missiles also need bestTarget to pick a
// spot; engineers leave the recruits as a new group with an escort.
void AiController::doSpecialWeapons() {
    const u32 clock = world.ticks + static_cast<u32>(side);
    if (get(mind::sellOffMode) != 0 || clock % 32 != 0 ||
        world.ticks < static_cast<u32>(std::max(get(mind::specialWeaponsFrom), 0)))
        return;
    // Asked on the idle turns too, and each call runs down the timer that holds the choice of
    // side.
    const int targetSide = bestSideToAttack();

    const auto fire = [&](int weaponKind, int slot, int x, int y) {
        // The order carries the weapon's kind in targetSlot and the firing side in targetSide; the
        // victim appears only as a cell.
        world.append({.type = OrderType::SpecialWeapon,
                      .side = side,
                      .x = x & 0xff,
                      .y = y & 0xff,
                      .targetSide = side,
                      .targetSlot = weaponKind});
        own.unitSlots[static_cast<u32>(slot)].orderPending = 1;
    };
    const auto ready = [&](int weaponKind, int& slot) {
        return itemReady(weaponKind, slot) && !own.unitSlots[static_cast<u32>(slot)].orderPending;
    };
    const auto release = [&](int weaponKind) {
        int slot = 0;
        if (ready(weaponKind, slot)) fire(weaponKind, slot, 0, 0); // clears the door if somebody rests there
    };
    const auto launch = [&](int weaponKind) {
        int slot = 0, targetKind = 0, x = 0, y = 0;
        if (ready(weaponKind, slot) && bestTarget(bestSideToAttack(), weaponKind, targetKind, x, y))
            fire(weaponKind, slot, x / 32, y / 32);
    };
    switch (clock / 32 % 8) {
    case 0: sendEngineers(targetSide); return;
    case 1: release(kind::Saboteur); return;
    case 2: release(kind::StealthInfantry); return;
    case 3: launch(kind::Bomber); return;
    case 4: launch(kind::Missile); return;
    default: return;
    }
}

void AiController::sendEngineers(int targetSide) {
    const int recruits = get(mind::newUnitsGroup);
    Unit* engineer = nullptr;
    for (Unit& unit : liveUnits(own)) {
        if (unit.group != recruits || world.kindOf(unit) != kind::Capturer) continue;
        engineer = &unit;
        break;
    }
    const int g = firstFreeGroup();
    if (!engineer || g == 0 || targetSide == 255) return;
    engineer->group = static_cast<u8>(g);

    // Seven at most, fewer if the recruits run out. The engineer has already changed group, so he
    // is not counted as his own escort.
    int escort = world.draw() % 8;
    for (Unit& unit : liveUnits(own)) {
        if (escort == 0) break;
        if (unit.group != recruits || !world.templateOf(unit).isInfantry || !armed(unit)) continue;
        unit.group = static_cast<u8>(g);
        --escort;
    }
    const int strength = groupStrength(g, task::SpecialAttack);
    set(g, group::Strength, strength);
    set(g, group::InitialStrength, strength);
    set(g, group::InUse, 1);

    int x = 0, y = 0;
    groupAverage(g, x, y);
    const Building* target = bestBuilding(targetSide, x, y, 2);
    if (!target) {
        mergeGroups(g, recruits);
        return;
    }
    // aimAt leaves the task alone, so it has to be set before the group commences.
    aimAt(g, targetSide, *target);
    set(g, group::Task, task::SpecialAttack);
    selectAble(g);
    commence(g);
}

// Some building or unit of the side, by luck; in pixels.
bool AiController::bestTarget(int targetSide, int weaponKind, int& outKind, int& px, int& py) {
    if (targetSide < 0 || targetSide >= kSides) return false;
    // Chances out of 128 for each object in turn. If all of them miss, nothing is fired and the
    // item waits for its next turn.
    const int buildingChance = weaponKind == kind::Missile ? 15 : weaponKind == kind::Bomber ? 10 : 5;
    const int unitChance = weaponKind == kind::Missile ? 1 : 5;
    const Side& target = world.sides[static_cast<u32>(targetSide)];
    const auto found = [&](int what, const auto& object) {
        outKind = what;
        px = pixelOf(object.x);
        py = pixelOf(object.y);
        return true;
    };
    for (const Building& building : liveBuildings(target)) {
        if (world.classOf(building) == buildingclass::Wall) continue;
        if (world.draw() % 128 < buildingChance) return found(2, building);
    }
    for (const Unit& unit : liveUnits(target)) {
        // The draw comes first, so units that are then refused use up a random number too.
        if (world.draw() % 128 < unitChance && !(unit.flags & unit::OffMap) &&
            world.kindOf(unit) != kind::Worm)
            return found(1, unit);
    }
    return false;
}

} // namespace vyr::game
