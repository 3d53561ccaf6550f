// When to strike, and how to answer attacks.
#include "game/computer/ai_controller.h"

#include <algorithm>

namespace vyr::game {

namespace {

constexpr int kAnswered = 20; // cells

} // namespace

// The stored countdown is read before it is lowered, so a value of 2 lets two calls pass and the
// third strikes. The next wait is the interval stretched or shortened by a random percentage: with
// an interval of 5000 and a drawn spread of 10 it is about 5500.
void AiController::doAttackBuildings() {
    const int countdown = get(mind::attackCountdown);
    set(mind::attackCountdown, countdown - 1);
    if (countdown > 0) return;
    const double share = 1 + drawSpread(get(mind::timerSpread)) * static_cast<double>(0.01f);
    set(mind::attackCountdown, toInt(get(mind::attackInterval) * share));

    // Group 0 stands for "none free". The countdown has already been restarted here, so a strike
    // without a group is dropped until the next one is due.
    const int g = firstFreeGroup();
    if (g == 0) return;
    createSplinterGroup(get(mind::newUnitsGroup), g, attackStrength(get(mind::attackPercent)));
    set(g, group::Task, task::AttackBuilding);
    int x = 0, y = 0;
    groupAverage(g, x, y);
    attackBestBuilding(g, bestSideToAttack(), x, y);
    groupAverage(g, x, y);
    attackBestBuilding(g, targetSideOf(g), x, y);
}

// InUse has to be tested as well as the task, because a group that is given back keeps its old
// Task value.
int AiController::groupsOf(int task) const {
    int count = 0;
    for (int g = 0; g < group::kCount; ++g) count += get(g, group::InUse) && get(g, group::Task) == task;
    return count;
}

// Units under fire are flown home, or avenged.
void AiController::doProtection() {
    const u32 interval = static_cast<u32>(get(mind::protectInterval));
    if (interval == 0) return;
    for (Unit& unit : liveUnits(own)) {
        // Spreads the work over the ticks: with an interval of 4, the unit in slot 6 is looked at
        // on ticks 2, 6, 10 and so on. The test for zero above also keeps these divisions valid.
        if (unit.slot % interval != world.ticks % interval ||
            !get(mind::protectTypes, static_cast<int>(unit.type)))
            continue;
        // A hit counts only if it is younger than one round of checks. The RecentlyHit flag, set
        // below, keeps a unit from being answered again while it lasts.
        if (unit.sinceHit >= interval || unit.flags & unit::RecentlyHit ||
            unit.state == UnitState::AwaitingAirlift)
            continue;
        // Leaves the whole pass, not just this unit: at the limit nobody further is airlifted
        // either.
        if (groupsOf(task::ToPoint) >= get(mind::protectGroupLimit)) return;
        unit.flags |= unit::RecentlyHit;
        bool lifted = false;
        if (world.draw() % 100 <= get(mind::airliftPercent)) {
            const int entry = world.pickupQueuePos(own, unit);
            if (entry != -1) {
                bestBasePosition(unit.destX, unit.destY);
                lifted = world.addToPickupQueue(own, unit, entry, 1);
            }
        }
        // A unit that could not be queued for pickup gets a group in any case, one that was queued
        // only if the settings ask for both.
        if (!lifted || get(mind::groupAfterAirlift)) protectWithGroup(unit);
    }
}

// Answers twice: whoever waits at home goes for the attacker at once, even if no group is free,
// while the new group heads for the cell of the unit that was hit.
void AiController::protectWithGroup(const Unit& unit) {
    if (const Unit* attacker = world.unit(unit.trackedSide, static_cast<int>(unit.trackedSlot)))
        answerFromHome(*attacker);
    const int g = firstFreeGroup();
    if (g == 0) return;
    createSplinterGroup(get(mind::newUnitsGroup), g, attackStrength(get(mind::protectPercent)));
    huntMode(g, false);
    setPoint(g, cellOf(unit.x), cellOf(unit.y));
}

// A building under fire: units are built without regard to savings, and the nearest defender comes.
void AiController::doDefence() {
    // One number serves as both the checking period and the greatest age of a hit. With 25, the
    // building in slot 30 is checked on ticks 5, 30, 55.
    const u32 interval = static_cast<u32>(get(mind::recentHitTicks));
    if (interval == 0) return;
    for (const Building& building : liveBuildings(own)) {
        if (building.slot % interval != world.ticks % interval || building.sinceHit >= interval) continue;
        set(mind::ignoreUnitReserve, 1);
        const Unit* attacker = world.unit(building.attackerSide, static_cast<int>(building.attackerSlot));
        // The defence group is not sent after flyers, but the units at home are still asked to
        // answer them below.
        if (get(mind::trackBaseAreas) && attacker && !(attacker->flags & unit::Airborne))
            sendNearestUnit(get(mind::defenceGroup), attacker->cellX, attacker->cellY);
        if (attacker) answerFromHome(*attacker);
    }
}

// Who waits at home does not look on when something there is shot at: special infantry until there are enough
// for an attack, and, as the modern army leaves nobody to defend the base, its recruits and the army itself
// while it gathers. Everybody at home runs at somebody who wants to enter a building; `defenders` come, too.
void AiController::answerFromHome(const Unit& attacker, int defenders) {
    if (!world.hostile(side, static_cast<int>(attacker.side))) return;
    const bool modern = world.modernAi == 1;
    // Phases 0 and 1 are the gathering ones; from phase 2 on the army's groups are no longer drawn
    // into the defence.
    const bool gathers = modern && world.modernArmies[static_cast<u32>(side)].phase <= 1;
    const bool all = modern || defenders != group::kNone;
    // Orders go to whatever is selected, so the selection must be empty before and after, or units
    // chosen for something else would obey this order or a later one.
    clearSelection();
    for (Unit& unit : liveUnits(own)) {
        const bool waits = unit.group == group::kNone || unit.group == defenders ||
                           (all && unit.group == get(mind::newUnitsGroup)) ||
                           (gathers && isArmyGroup(unit.group));
        const int away = cellsApart(unit.cellX, unit.cellY, attacker.cellX, attacker.cellY);
        // Only idle or guarding units are taken, so nobody is pulled off an order that is already
        // being carried out.
        unit.selected = waits && away <= kAnswered && armed(unit) && world.unitCanTakeOrders(&unit, false) &&
                        (unit.state == UnitState::Idle || unit.state == UnitState::Guarding);
    }
    attackUnitOrder(static_cast<int>(attacker.side), static_cast<int>(attacker.slot));
    clearSelection();
}

bool AiController::guardsBase(const Unit& unit) const {
    // Army groups are judged by the phase alone, before the other tests. Below, the test for no
    // group must precede the lookup of the group's task, as such a unit has no group record to
    // read.
    if (isArmyGroup(unit.group)) return world.modernArmies[static_cast<u32>(side)].phase <= 1; // it gathers
    return unit.group == group::kNone || unit.group == get(mind::newUnitsGroup) ||
           get(unit.group, group::Task) == task::Defend;
}

// Whoever guards the base follows nobody who has fled from it: others may wait for him there. Without the
// modern army a mission may have sent him.
void AiController::callBack() {
    // Each side has its own tick out of 32: side 3 checks on ticks 3, 35, 67. Without a building
    // there is no base to call anybody back to.
    if ((world.ticks & 31) != static_cast<u32>(side) || own.first(SlotKind::Building) == -1 ||
        (!world.skirmish && world.modernAi != 1))
        return;
    const auto endangers = [this](const Unit& enemy) {
        const auto& box = own.baseBox;
        // Clamping gives the point of the base's box nearest to the enemy. With a box from x 10 to
        // 30, an enemy at x 50 is measured from 30 and, level with the box, still counts as near.
        const int x = std::clamp(enemy.cellX, box[0], box[2]), y = std::clamp(enemy.cellY, box[1], box[3]);
        if (cellsApart(enemy.cellX, enemy.cellY, x, y) <= kAnswered) return true;
        for (const Unit& unit : liveUnits(std::as_const(own)))
            if (world.kindOf(unit) == kind::Harvester &&
                cellsApart(enemy.cellX, enemy.cellY, unit.cellX, unit.cellY) <= kAnswered)
                return true;
        return false;
    };
    clearSelection();
    bool any = false;
    for (Unit& unit : liveUnits(own)) {
        if (unit.state != UnitState::AttackUnit || !guardsBase(unit)) continue;
        const Unit* enemy = world.unit(static_cast<int>(unit.targetSide), static_cast<int>(unit.targetSlot));
        // A target that no longer exists is left to the unit's own handling; only a living enemy
        // out of reach of base and harvesters causes a recall.
        if (enemy && !endangers(*enemy)) unit.selected = any = true;
    }
    if (!any) return;
    int x = 0, y = 0;
    bestBasePosition(x, y);
    moveOrder(x, y);
    clearSelection();
}

void AiController::doDefendChecks() {
    // Once everything is being sold off, nobody is recalled and no area is reinforced.
    if (get(mind::sellOffMode) != 0) return;
    callBack();
    // The count comes from the block, which a mission file can fill, so it is capped at the room
    // there is for areas.
    const int areas = std::min<int>(get(mind::baseAreaCount), kMostAreas);
    for (int i = 0; i < areas; ++i) {
        const BaseArea area = get(mind::baseAreas, i);
        const u32 interval = static_cast<u32>(area.checkInterval);
        if (interval != 0 && world.ticks % interval == 0) reinforceArea(i, area);
    }
}

// Each area of the base keeps a group of the strength it needs.
void AiController::reinforceArea(int index, const BaseArea& area) {
    const int x = area.xMin + (area.xMax - area.xMin) / 2, y = area.yMin + (area.yMax - area.yMin) / 2;
    const int defenders = defendGroupId(index);
    const bool none = defenders == group::kNone;
    // Reinforcements come in portions of a fifth of the full strength. For a size of 40 that is 8,
    // but a group already at 35 gets only the missing 5.
    int wanted = area.size / 5;
    if (!none) {
        const int missing = area.size - get(defenders, group::Strength);
        if (missing <= 0) return;
        wanted = std::min(wanted, missing);
    }
    const int g = firstFreeGroup();
    if (g == 0) return;
    createSplinterGroup(get(mind::newUnitsGroup), g, wanted);
    // Nobody could be spared: the group is released, or it would occupy a place while empty.
    if (get(g, group::Strength) == 0) {
        set(g, group::InUse, 0);
        return;
    }
    sendGroupToPoint(x, y, g);
    // The first group sent becomes the area's defenders and is marked with the area's index; later
    // ones are merged with it.
    if (none) {
        set(g, group::Task, task::Defend);
        set(g, group::Area, index);
        dropTarget(g);
    } else {
        mergeGroups(g, defenders);
    }
}

void AiController::doAttackApproachers() {
    if (groupsOf(task::ClearBase) >= get(mind::approacherGroupLimit)) return;
    // Looks at one side per tick, so side 5 has its turn on ticks 5, 13, 21.
    const int enemySide = static_cast<int>(world.ticks & 7);
    Unit* enemy = nullptr;
    if (!unitInBase(enemySide, enemy)) return;
    const int g = firstFreeGroup();
    if (g == 0) return;
    createSplinterGroup(get(mind::newUnitsGroup), g, attackStrength(get(mind::approacherPercent)));
    set(g, group::Task, task::ClearBase);
    set(g, group::Status, status::New);
    set(g, group::TargetSlot, static_cast<int>(enemy->slot));
    set(g, group::TargetSide, enemySide);
    selectGroup(g, true);
    attackUnitOrder(enemySide, static_cast<int>(enemy->slot));
}

// When the game begins the units look away from their base.
void AiController::doUnitFacings() {
    int x = 0, y = 0;
    findBestBasePosition(x, y);
    if (own.primary[primary::ConstructionYard] == kNoSlot) return;
    for (Unit& unit : liveUnits(own)) {
        // Shifting a cell by 21 multiplies it by 32 pixels and 65536, the scale of unit positions.
        // The difference runs from base to unit and so points outwards; 64 bits keep it from
        // overflowing.
        const int heading =
            headingOf((i64{unit.x} - (i64{x} << 21)) / 65536, (i64{unit.y} - (i64{y} << 21)) / 65536);
        unit.facing = unit.turretFacing = unit.turretWanted = heading >> 11;
    }
}

// From now on all money goes into fighters.
void AiController::goForBroke() {
    set(mind::sellOffMode, 1);
    for (const ProductionSlot& slot : own.unitSlots) {
        // Unarmed units in production are dropped to free their money. An item not yet on hold
        // takes two cancel orders, one already held takes one.
        if (slot.type == -1 || templates.unit(slot.type).primaryWeapon != -1) continue;
        if (!slot.onHold)
            world.append({.type = OrderType::CancelUnit, .side = side, .x = slot.type}); // holds it
        world.append({.type = OrderType::CancelUnit, .side = side, .x = slot.type});
    }
}

// A side without base, money or hope goes for broke. But nobody sells the base of a person who has left.
void AiController::autoBerserkCheck() {
    // Mode 2 permits this for any side, mode 0 only for one that rebuilds its base, and other
    // values switch it off.
    const int berserk = get(mind::berserkMode);
    if (world.ticks % 8 != static_cast<u32>(side) || helpsPartner() ||
        !(berserk == 2 || (berserk == 0 && get(mind::rebuildMcv))))
        return;
    const int type = world.special(Special::McvType);
    const bool mcv = type < kUnitTypes && own.unitsAlive[static_cast<u32>(type)] != 0;
    const bool lastStand = makesLastStand();
    // Selling off can be taken back: if an MCV is alive and no last stand is due, normal play
    // resumes.
    if (get(mind::sellOffMode) != 0) {
        if (mcv && !lastStand) set(mind::sellOffMode, 0);
        return;
    }
    if (own.unitCount == 0 && own.buildingCount == 0) return;

    const bool poor = money() <= 399;
    const bool noBase = own.primary[primary::ConstructionYard] == kNoSlot && !mcv;
    // Vehicle factories, the starport and the palaces.
    const bool noFactory = std::ranges::all_of(std::array{1u, 2u, 5u, 7u, 8u, 9u, 10u},
                                               [&](u32 i) { return (own.primary[i] & 0xffff) == kNoSlot; });
    // Little money alone is not enough. With 300 credits a side gives up only if it is late and
    // has no base, or if it earns nothing and has no lifeline left.
    const bool hopeless = (isLate() && noBase) || (!earnsMoney() && lifeline().type == -1);
    if (lastStand || (noBase && noFactory) || (poor && hopeless)) goForBroke();
}

} // namespace vyr::game
