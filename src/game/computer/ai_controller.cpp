// The computer player's turn: what it does every tick, and how it begins.
#include "game/computer/ai_controller.h"

#include <algorithm>

namespace vyr::game {

namespace {

constexpr u32 kPoor = 400;

} // namespace

void World::aiUpdate(int side) {
    AiController(*this, side).update();
}
void World::aiActivate(int side) {
    AiController(*this, side).activate();
}
int World::aiBestSideToAttack(int side) {
    return AiController(*this, side).bestSideToAttack();
}

// A delivery has been set down: its group may go.
void World::aiDeliveryDone(int side, int delivery) {
    AiController player(*this, side);
    const int number = delivery & 0xff;
    const int g = player.findGroupForDelivery(number);
    if (g == group::kNone) return;
    player.set(g, group::Flags, player.get(g, group::Flags) | group::Landed);
    player.set(g, group::OnArrival, player.own.deliveries[static_cast<u32>(number % 10)].value);
}

// What is gone from the base that the mission gave it is due to be built anew.
void World::aiBuildingLost(const Building& building) {
    AiController player(*this, static_cast<int>(building.side));
    const int count = std::min<int>(player.get(mind::basePlanCount), kMostPlanned);
    for (int i = 0; i < count; ++i) {
        PlannedBuilding planned = player.get(mind::basePlan, i);
        if (planned.x != building.cellX || planned.y != building.cellY) continue;
        planned.present = 0;
        player.set(mind::basePlan, planned, i);
    }
}

// The order of these steps, and of the random draws within them, is part of the simulation.
void AiController::update() {
    if (!get(mind::active)) return;

    // The steps use the selection for their own ends. Who was selected first stays so.
    set(mind::markedUnit, -1);
    for (Unit& unit : liveUnits(own)) {
        if (!unit.selected) continue;
        set(mind::markedUnit, static_cast<i32>(unit.slot));
        unit.selected = false;
        break;
    }

    doMcvs();
    groupNewUnits(get(mind::newUnitsGroup), false);
    doRepairs();
    monitorHarvesters();
    doBuildUnits();
    doOverrides();
    if (get(mind::attackApproachers)) doAttackApproachers();
    if (get(mind::repairUnitsOn) && get(mind::repairPadType) != 255 && owned(get(mind::repairPadType)) > 0)
        doRepairUnits(get(mind::newUnitsGroup), get(mind::firstGroup));
    if (world.ticks % 64 == 0 && !canRepairUnits()) endRepairs();

    if (world.modernAi == 1 && get(mind::sellOffMode) == 0) {
        world.modernAiUpdate(side);
    } else {
        if (world.modernAi == 1) world.modernAiRelease(side);
        doAttackBuildings();
    }
    doProtection();
    doSpecialWeapons();
    doDefence();
    monitorGroups(0);
    monitorGroups(16);
    monitorBuildings();
    doDefendChecks();
    doBuildCarryalls();
    recover();
    if (get(mind::rebuildBuildings)) rebuildBuildings();
    if (get(mind::upgradeBuildings)) upgradeBuildings();
    if (get(mind::starportBuying)) buyUnitsFromStarport();
    autoBerserkCheck();
    sellOff();

    clearSelection();
    if (Unit* marked = world.unit(side, get(mind::markedUnit)))
        marked->selected = marked->state != UnitState::Dead;
    set(mind::markedUnit, -1);
}

// A side that cannot recover sells its buildings one by one and sends everybody out.
void AiController::sellOff() {
    const int mode = get(mind::sellOffMode);
    if (mode != 1 && mode != 2) return;
    // In a skirmish what trains fighters, and the power for it, goes last: the money is for them. A mission
    // means the whole base.
    const u32 purse = money() + static_cast<u32>(own.creditsDrip);
    const auto fights = [this](int type) {
        const formats::UnitTemplate& traits = templates.unit(type);
        return traits.primaryWeapon != -1 && traits.cost != 0;
    };
    const auto trains = [&](const formats::BuildingTemplate& traits) {
        return std::ranges::any_of(own.buildableUnits, [&](int type) {
            return fights(type) && templates.unit(type).builtAt == traits.group;
        });
    };
    bool spends = purse > kPoor && std::ranges::any_of(own.buildableUnits, [&](int type) {
                      return fights(type) && purse >= static_cast<u32>(world.unitCost(type, side));
                  });
    int power = own.powerOutput - own.powerDrain; // that is left when all is sold that is on sale
    for (const Building& building : liveBuildings(std::as_const(own))) {
        const formats::BuildingTemplate& traits = world.templateOf(building);
        const bool onSale = building.flags & (building::Selling | building::SoldAtOnce);
        const bool goesFirst = !(building.flags & building::SaleOrdered) && traits.power >= 0 &&
                               !trains(traits) && saleOf(building) != 0 &&
                               world.classOf(building) != buildingclass::Wall;
        spends |= onSale || goesFirst;
        if (onSale) power += std::min<int>(traits.power, 0);
    }
    for (Building& building : liveBuildings(own)) {
        if (building.flags & (building::SaleOrdered | building::BuildingUp | building::Selling)) continue;
        const formats::BuildingTemplate& traits = world.templateOf(building);
        if (world.skirmish && spends && (trains(traits) || (traits.power < 0 && power + traits.power < 0)))
            continue;
        world.draw();
        if (world.seed & 0x1f0000 || world.classOf(building) == buildingclass::Wall) continue;
        world.append(
            {.type = OrderType::SellBuilding, .side = side, .slot = static_cast<int>(building.slot)});
        building.flags |= building::SaleOrdered;
        power += std::min<int>(traits.power, 0);
        spends = true; // of what it brings
    }
    sendStragglers();
    const int g = static_cast<int>(world.ticks % group::kCount);
    if (get(g, group::Task) == task::Hunt || get(g, group::InUse) != 1) return;
    const int age = get(g, group::Age);
    huntHere(g);
    set(g, group::Age, age);
    set(g, group::TargetSide, 0);
}

// Those without a gun go too: saboteurs and engineers to a building, the others to run over who stands there.
void AiController::sendStragglers() {
    if (world.ticks % 128 != static_cast<u32>(side)) return;
    for (Unit& unit : liveUnits(own)) {
        const int unitKind = world.kindOf(unit);
        if (armed(unit) || kind::holdsNoCell(unitKind) || unit.state != UnitState::Idle ||
            !world.unitCanTakeOrders(&unit, false))
            continue;
        const bool entersBuildings = unitKind == kind::Capturer || unitKind == kind::Saboteur;
        int x = unit.cellX, y = unit.cellY, slot = kNoSlot, targetSide = 255;
        if (!nearestHostileThing(x, y, slot, targetSide, true) &&
            (entersBuildings || !nearestHostileThing(x, y, slot, targetSide)))
            continue;
        selectOnly(unit);
        if (entersBuildings)
            attackBuildingOrder(targetSide, slot);
        else
            moveOrder(x, y);
    }
}

void AiController::activate() {
    using namespace mind;
    constexpr double kPercent = static_cast<double>(0.01f);

    set(starportPriceFactor, static_cast<float>((world.draw() % 30 + 60) * kPercent));
    set(repairPadType, 255);
    for (int type = 0; type < kBuildingTypes; ++type) {
        const formats::BuildingTemplate& traits = templates.building(type);
        if (traits.buildingClass != buildingclass::RepairPad || !(traits.houseMask >> side & 1)) continue;
        set(repairPadType, traits.group);
        break;
    }
    const int first = drawSpread(get(timerSpread));
    set(attackCountdown, toInt(get(firstAttackDelay) * ((first + 100) * kPercent)));
    const int second = drawSpread(get(timerSpread));
    set(timer2Countdown, toInt(get(timer2Delay) * ((second + 100) * kPercent)));
    if (world.difficulty == 2) set(unitBuildInterval, static_cast<u32>(toInt(get(unitBuildInterval) * 1.5)));

    getInitialBuildingPositions();

    for (int g = 0; g < group::kCount; ++g) {
        for (const auto field : {group::InUse, group::Task, group::Status}) set(g, field, 0);
        for (const auto field : {group::Strength, group::IdleCount, group::Age, group::Flags})
            set(g, field, 0);
        dropTarget(g);
    }
    set(0, group::InUse, 1); // never handed out

    const int starters = firstFreeGroup();
    set(firstGroup, static_cast<u8>(starters));
    set(starters, group::Task, task::First);
    // A mission's garrison stays at home. Whoever takes over later finds an army.
    if (!world.skirmish && world.ticks == 0) groupNewUnits(starters, true);
    doUnitFacings();
    const int strength = groupStrength(starters, task::NewUnits);
    set(starters, group::Strength, strength);
    set(starters, group::InitialStrength, strength);
    set(starters, group::InUse, 1);

    const int recruits = firstFreeGroup();
    set(recruits, group::Task, task::NewUnits);
    set(newUnitsGroup, static_cast<u8>(recruits));
    set(recruits, group::Strength, 0);
    set(recruits, group::InitialStrength, 0);
    set(recruits, group::InUse, 1);

    if (get(rebuildMcv)) set(defenceGroupsOn, 0);
    int x = 0, y = 0;
    findBestBasePosition(x, y);
    set(baseX, static_cast<u8>(x));
    set(baseY, static_cast<u8>(y));
    set(mind::attackApproachers, 0);
    if (get(areaSizeFactor) == 0) set(trackBaseAreas, 0);
    set(currentBaseArea, -1);
    if (get(trackBaseAreas)) {
        const int area = get(baseAreaCount);
        if (area < kMostAreas) {
            const auto& box = own.baseBox;
            set(baseAreas,
                {.xMin = static_cast<u8>(box[0]),
                 .xMax = static_cast<u8>(box[2]),
                 .yMin = static_cast<u8>(box[1]),
                 .yMax = static_cast<u8>(box[3]),
                 .unused4 = get(baseAreas, area).unused4,
                 .size = 1000,
                 .checkInterval = 100,
                 .unused16 = -1},
                area);
            set(currentBaseArea, static_cast<i8>(area));
            set(baseAreaCount, static_cast<u8>(area + 1));
        }
    }
    const i32 part = static_cast<i32>(get(splitPercent) * static_cast<u32>(strength)) / 100;
    if (part != 0) createSplinterGroup(starters, group::kNone, part);
    clearSelection();
}

// Ends what a player has planned for the side. The computer has no site for the building that is begun, and
// no wish for his purchases, queues and rally points: they would be in its way for good.
void AiController::endPlans() {
    ProductionSlot& item = own.buildingSlot;
    if (item.type != -1) world.refundProduction(own, item, world.buildingCost(item.type, 0, side));
    world.starportCancel(own);
    own.autoQueue.clear();
    std::erase_if(world.rallyLinks, [this](const RallyPoint& point) { return point.side == side; });
    // What came to him by air would wait for the rest of a delivery that is long over.
    for (Unit& unit : liveUnits(own)) unit.flags &= ~unit::Delivered;
    // The computer sells what it captures itself, but keeps the base that it finds.
    for (Building& building : liveBuildings(own)) building.flags &= ~building::Captured;
}

// Sends damaged vehicles to the repair pad, a group at a time.
void AiController::doRepairUnits(int group1, int group2) {
    set(mind::repairTimer, get(mind::repairTimer) + 1);
    if (static_cast<u32>(get(mind::repairTimer)) < get(mind::repairInterval)) return;
    set(mind::repairTimer, 0);
    for (int g = 0; g < group::kCount; ++g) {
        if (get(g, group::InUse) && get(g, group::Task) == task::Repair) return;
    }
    const int g = firstFreeGroup();
    if (g == 0) return;

    const i32 spare = static_cast<i32>(money()) - get(mind::repairReserve);
    int sent = 0;
    for (Unit& unit : liveUnits(own)) {
        if ((unit.group != group1 && unit.group != group2) || unit.sinceHit <= 12 || unit.sinceFired <= 12)
            continue;
        const formats::UnitTemplate& traits = world.templateOf(unit);
        const int type = static_cast<int>(unit.type);
        if (unit.health >= toInt(static_cast<double>(traits.maxHealth) * get(mind::repairThresholds, type)))
            continue;
        const bool free =
            unit.state == UnitState::Idle || (unit.state == UnitState::Guarding && get(mind::repairGuarding));
        if (!free || sent >= get(mind::repairMaxUnits) || traits.isInfantry) continue;
        if (world.unitCost(type, side) / static_cast<i32>(std::max(traits.maxHealth, 1u)) / 2 >= spare)
            continue;
        unit.group = static_cast<u8>(g);
        ++sent;
    }
    if (sent == 0) return;
    set(g, group::InUse, 1);
    set(g, group::Task, task::Repair);
    set(g, group::Strength, groupStrength(g, task::Repair));
    dropTarget(g);
    selectAble(g);
    repairOrder(kNoSlot);
}

// Whoever waits for repairs that nobody can pay goes home.
void AiController::endRepairs() {
    clearSelection();
    bool any = false;
    for (Unit& unit : liveUnits(own)) {
        if (unit.state != UnitState::MovingToRepairPad && unit.state != UnitState::Repairing) continue;
        unit.selected = any = true;
    }
    if (!any) return;
    int x = 0, y = 0;
    bestBasePosition(x, y);
    moveOrder(x, y);
    clearSelection();
}

void AiController::repairOrder(int targetSlot) {
    orderSelected(OrderType::RepairUnit, 0, 0, side, targetSlot & 0xffff,
                  [this](const Unit& unit) { return !world.templateOf(unit).isInfantry; });
}

} // namespace vyr::game
