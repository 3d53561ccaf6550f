// Keeps the economy and the base running.
#include "game/computer/ai_controller.h"

namespace vyr::game {

namespace {

// Compared with sinceHit: nine rounds of 8 ticks, so a hit counts as fresh for about 72 ticks.
constexpr int kJustHit = 9; // 8-tick rounds
constexpr u32 kPoor = 400;

} // namespace

// Only idle base vehicles that can take orders are looked at, every 64 ticks. One that cannot
// unfold goes to dealWithMcv. One that can does so if the side has no buildable buildings yet, or
// if it was delivered and is not deviated; otherwise it stays as it is.
void AiController::doMcvs() {
    if (!own.buildableBuildings.empty()) set(mind::defenceGroupsOn, 1);
    if (world.ticks % 64 != 0) return;
    for (Unit& unit : liveUnits(own)) {
        if (world.kindOf(unit) != kind::Mcv || unit.state != UnitState::Idle ||
            !world.unitCanTakeOrders(&unit, false))
            continue;
        if (!world.canDeployMcv(side, static_cast<int>(unit.slot)))
            dealWithMcv(unit);
        else if (own.buildableBuildings.empty() ||
                 (unit.flags & (unit::Delivered | unit::Deviated)) == unit::Delivered)
            deployOrder(static_cast<int>(unit.slot));
    }
}

bool AiController::canIDeployMcvHere(int x, int y) const {
    // Keeps the 3x3 block below on the map: with a width of 64, x may run from 2 to 62, which
    // touches columns 1 to 63.
    if (x < 2 || x > world.width - 2 || y < 2 || y > world.height - 2) return false;
    for (int cy = y - 1; cy <= y + 1; ++cy) {
        for (int cx = x - 1; cx <= x + 1; ++cx) {
            const Cell* cell = world.cellAt(cx, cy);
            constexpr u32 kGround = cell::Buildable | cell::VehiclesPass;
            if (!cell || (cell->flags & kGround) != kGround) return false;
            // Cells held by the side's own units pass, because dealWithMcv can order those away;
            // cells held by another side do not.
            if (cell->flags & cell::Occupied && (cell->flags & cell::Side) != static_cast<u32>(side))
                return false;
        }
    }
    return true;
}

// Clears the ground around a base vehicle that cannot unfold, or sends it where it can.
void AiController::dealWithMcv(Unit& mcv) {
    int x = cellOf(mcv.x), y = cellOf(mcv.y);
    // The ground itself is good here, so only own units can be in the way. They are sent off while
    // the vehicle, passed as the exception, stays to unfold on a later round.
    if (canIDeployMcvHere(x, y)) {
        kickUnitsOutOfArea(x - 1, y - 1, x + 1, y + 1, &mcv);
        return;
    }
    if (!findMcvPlace(x, y)) return;
    // moveOrder names no unit, so the selection has to be made first. The no-go rectangle set next
    // covers the 3x3 site, and formation() gives no army places in it while siteActive is set.
    selectOnly(mcv);
    set(mind::noGoX1, x - 1);
    set(mind::noGoY1, y - 1);
    set(mind::noGoX2, x + 1);
    set(mind::noGoY2, y + 1);
    moveOrder(x, y);
    set(mind::siteActive, 1);
    kickUnitsOutOfArea(x - 1, y - 1, x + 1, y + 1, &mcv);
}

void AiController::monitorHarvesters() {
    // Spreads the sides over 32 ticks: side 3 has its turn at ticks 29, 61 and so on.
    if ((world.ticks + static_cast<u32>(side)) % 32 != 0) return;
    for (Unit& unit : liveUnits(own)) {
        const formats::UnitTemplate& traits = world.templateOf(unit);
        const bool justHit = unit.sinceHit <= kJustHit;
        // Applies to each unarmed unit that can crush, not just to harvesters: it drives at the
        // foot soldier who has just hit it.
        if (traits.primaryWeapon == -1 && traits.crushes && justHit && unit.state != UnitState::Dead) {
            const Unit* attacker = world.unit(unit.trackedSide, static_cast<int>(unit.trackedSlot));
            const Cell* cell = attacker ? world.cellAt(cellOf(attacker->x), cellOf(attacker->y)) : nullptr;
            // A soldier among rocks cannot be run over: to try it again and again would end the harvest.
            if (cell && cell->flags & cell::VehiclesPass && world.templateOf(*attacker).isInfantry &&
                world.unitCanTakeOrders(&unit, false)) {
                selectOnly(unit);
                moveOrder(cellOf(attacker->x), cellOf(attacker->y));
            }
        }
        if (traits.kind != kind::Harvester || unit.flags & unit::Carried) continue;
        // In sell-off mode without a refinery there is nowhere to bring a load, so harvesters are
        // left alone.
        if (get(mind::sellOffMode) != 0 && ownedRefineries() == 0) continue;
        if (unit.state == UnitState::Idle) world.unitAdjustState(unit, UnitState::MovingToHarvest);
        // An empty one would be sent out again at once.
        if (justHit && unit.health < static_cast<i32>(traits.maxHealth / 4) && unit.cloakCounter != 0 &&
            unit.state != UnitState::MovingToRefinery)
            world.unitAdjustState(unit, UnitState::MovingToRefinery);
    }
}

void AiController::monitorBuildings() {
    if (world.ticks % 8 != static_cast<u32>(side)) return;
    for (Building& building : liveBuildings(own)) {
        // Passes only buildings that are captured and have no sale ordered yet. Captured is
        // cleared and SaleOrdered set, so that one capture leads to one sale.
        if ((building.flags & (building::Captured | building::SaleOrdered)) != building::Captured) continue;
        building.flags &= ~building::Captured;
        world.sellBuilding(side, static_cast<int>(building.slot));
        building.flags |= building::SaleOrdered;
    }
}

void AiController::doRepairs() {
    const u32 interval = static_cast<u32>(get(mind::buildingRepairInterval));
    // An interval of 0 turns repairs off, and must leave here because it is the divisor below.
    if (interval == 0 || money() <= 10 || get(mind::sellOffMode) != 0) return;
    for (Building& building : liveBuildings(own)) {
        const formats::BuildingTemplate& traits = world.templateOf(building);
        // Spreads the checks by slot: with an interval of 5, slot 12 is looked at on ticks 2, 7,
        // 12 and so on.
        if (building.slot % interval != world.ticks % interval || !traits.burns()) continue;
        const double threshold = get(mind::buildingRepairThresholds, static_cast<int>(building.type));
        // The threshold is a share of full health for each building type: 0.5 of 1000 starts
        // repairs below 500.
        if (building.health < toInt(traits.maxHealth * threshold)) building.flags |= building::Repairing;
    }
}

// Money that cannot be stored is spent, and power comes before everything else.
void AiController::doOverrides() {
    if (get(mind::overridesOff) || world.ticks % 8 != static_cast<u32>(side)) return;
    // A side with no storage and no spice also counts as full, since 0 equals 0.
    const bool full = own.spice == own.storage;
    set(mind::ignoreUnitReserve, full);
    set(mind::ignoreBuildingReserve, full);
    if (own.buildableBuildings.empty()) return;
    if (money() == 0) {
        set(mind::outOfMoney, 1);
        if (ownedRefineries() > 0 || own.harvesterCount == 0) return;
    }
    set(mind::outOfMoney, 0);
    if (own.powerDrain <= own.powerOutput) return;

    bool repairing = false;
    for (Building& building : liveBuildings(own)) {
        const formats::BuildingTemplate& traits = world.templateOf(building);
        // Negative power marks a building that supplies it. Damaged suppliers are repaired first,
        // since that may end the shortage without a sale.
        if (traits.power >= 0 || building.health >= static_cast<i32>(traits.maxHealth)) continue;
        building.flags |= building::Repairing;
        repairing = true;
    }
    set(mind::ignoreBuildingReserve, 1);
    // A sale is the last resort: no supplier can be repaired and less than 400 is left.
    if (!repairing && money() < kPoor) sellForPower();
}

// Sells one building at most. The first whose weapons need power goes before the first that is
// nearly destroyed and under fire, and that one before the highest sellRank. Ranks of 0 or less
// are not taken, and among equal ranks the first stays.
void AiController::sellForPower() {
    Building* needsPower = nullptr;
    Building* dying = nullptr;
    Building* dearest = nullptr;
    int highest = 0;
    for (Building& building : liveBuildings(own)) {
        const formats::BuildingTemplate& traits = world.templateOf(building);
        if (!needsPower && traits.weaponsNeedPower) needsPower = &building;
        if (!dying && building.health < 0.1 * traits.maxHealth && building.sinceHit < 10) dying = &building;
        if (traits.sellRank <= highest) continue;
        highest = traits.sellRank;
        dearest = &building;
    }
    Building* sold = needsPower ? needsPower : dying ? dying : dearest;
    constexpr u32 kBusy =
        building::BuildingUp | building::Selling | building::SoldAtOnce | building::SaleOrdered;
    // If the chosen building is still going up or already being sold, nothing else is sold in its
    // place, so one shortage does not strip the base.
    if (!sold || sold->flags & kBusy) return;
    world.sellBuilding(side, static_cast<int>(sold->slot));
    sold->flags |= building::SaleOrdered;
}

} // namespace vyr::game
