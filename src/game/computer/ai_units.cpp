// Which unit to build next, and what to buy at the starport.
#include "game/computer/ai_controller.h"

#include <algorithm>
#include <cmath>

namespace vyr::game {

namespace {

constexpr float kWorstScore = 100000;
constexpr u32 kEasyPause = 600;  // ticks
constexpr u32 kEasyPurse = 2000; // more than that no opponent leaves lying about

} // namespace

bool AiController::inIconList(int type) const {
    return std::ranges::find(own.buildableUnits, type) != own.buildableUnits.end();
}

bool AiController::canBuildUnit(int type) const {
    return type >= 0 && type < kUnitTypes && world.canUnitBeBuilt(own, type, true) &&
           money() >= static_cast<u32>(world.unitCost(type, side)) && inIconList(type);
}

bool AiController::shouldIBuildUnit(int type) const {
    return money() > get(mind::unitReserve) + static_cast<u32>(world.unitCost(type, side)) ||
           get(mind::ignoreUnitReserve) || get(mind::areaEnemySeen) || get(mind::sellOffMode) != 0;
}

bool AiController::lacksMcv() const {
    const int type = world.special(Special::McvType);
    return get(mind::rebuildMcv) && get(mind::sellOffMode) == 0 &&
           own.primary[primary::ConstructionYard] == kNoSlot && type < kUnitTypes &&
           own.unitsAlive[static_cast<u32>(type)] == 0;
}

// Whether a unit of the type would cost the money for a new base vehicle. Enemies at home come first.
bool AiController::savesForMcv(int type) const {
    const int mcv = world.special(Special::McvType);
    return lacksMcv() && inIconList(mcv) && !get(mind::areaEnemySeen) &&
           money() <
               static_cast<u32>(world.unitCost(mcv, side)) + static_cast<u32>(world.unitCost(type, side));
}

// The type that the army lacks most, by the proportions it should have; -1 for none.
int AiController::findBestUnitToBuild() {
    const int harvester = world.special(Special::HarvesterType);
    const bool needed = (own.harvesterCount & 0xff) < harvestersEach() * (ownedRefineries() & 0xff);
    set(mind::needHarvester, needed);
    if (needed && get(mind::sellOffMode) == 0 && canBuildUnit(harvester)) return harvester;
    if (lacksMcv() && world.draw() % 8 == 1) return world.special(Special::McvType);

    i32 allUnits = 0;
    float allWeights = 0;
    for (int type = 0; type < kUnitTypes; ++type) {
        if (!inIconList(type)) continue;
        allUnits += own.unitsAlive[static_cast<u32>(type)];
        allWeights += get(mind::unitWeights, type);
    }
    // Nothing is a share of no army: the choice would fall on the last type, wanted or not.
    if (allUnits == 0 && get(mind::rebuildMcv)) allUnits = 1;
    const int spread = std::max<int>(get(mind::unitChoiceSpread), 1);
    int best = -1;
    float bestScore = kWorstScore;
    for (int type = 0; type < kUnitTypes; ++type) {
        if (!inIconList(type) || (get(mind::sellOffMode) != 0 && !canBuildUnit(type))) continue;
        const float wanted =
            static_cast<float>(static_cast<double>(get(mind::unitWeights, type)) / allWeights);
        const float present =
            static_cast<float>(static_cast<double>(own.unitsAlive[static_cast<u32>(type)]) / allUnits);
        float score = kWorstScore;
        if (wanted != 0 && !std::isnan(wanted))
            score = static_cast<float>(100 + world.draw() % spread) * (present / wanted) * 0.01f;
        if (score >= bestScore) continue; // no number at all is taken
        best = type;
        bestScore = score;
    }
    if (best == -1 || !shouldIBuildUnit(best) || (needed && !canBuildUnit(best)) || savesForMcv(best) ||
        !canAfford(world.unitCost(best, side)))
        return -1;
    return best;
}

// The easiest opponent of a skirmish earns less and trains more slowly. All others play as well as they can:
// what else the difficulty changes is their money at the start and the size of their armies.
bool AiController::isEasygoing() const {
    return world.skirmish && world.difficulty == 0;
}

// The harvesters that it wants for each refinery.
int AiController::harvestersEach() const {
    const int wanted = get(mind::harvestersPerRefinery);
    return isEasygoing() ? std::min(wanted, 1) : wanted;
}

bool AiController::shouldIBuildNow() {
    const u32 timer = get(mind::unitBuildTimer) + 1;
    const u32 interval =
        get(mind::areaEnemySeen)
            ? static_cast<u32>(get(mind::fastUnitBuildInterval))
            : get(mind::unitBuildInterval) + (isEasygoing() && money() <= kEasyPurse ? kEasyPause : 0);
    set(mind::unitBuildTimer, interval > timer ? timer : 0);
    return interval <= timer;
}

void AiController::doBuildUnits() {
    if (!shouldIBuildNow()) return;
    const int type = findBestUnitToBuild();
    if (!canBuildUnit(type)) return;
    int x = 0, y = 0, toX = 0, toY = 0;
    if (world.findUnitExitBuilding(type, side, x, y, toX, toY, true))
        world.append({.type = OrderType::BuildUnit, .side = side, .x = type});
    else if (world.findUnitExitBuilding(type, side, x, y, toX, toY, false))
        kickUnitsOutOfArea(x, y, x, y, nullptr); // who rests in the door would keep it shut
}

void AiController::doBuildCarryalls() {
    if (money() < get(mind::carryallReserve) || own.harvesterCount == 0 ||
        (own.carryallCount & 0xff) >= (ownedRefineries() & 0xff) * get(mind::carryallsPerRefinery))
        return;
    const int type = world.sideVersionOfUnit(side, world.special(Special::CarryallGroup), false);
    if (canBuildUnit(type)) world.append({.type = OrderType::BuildUnit, .side = side, .x = type});
}

bool AiController::shouldIBuyUnit(int type) {
    float factor = get(mind::starportPriceFactor);
    if (own.buildableUnits.size() < 4) factor = 1.2f;
    if (static_cast<u32>(own.storage - 200) <= static_cast<u32>(own.spice)) factor = 5;
    const formats::UnitTemplate& traits = templates.unit(type);
    if (static_cast<float>(own.starportPrice[static_cast<u32>(type)]) >
        factor * static_cast<float>(world.unitCost(type, side)))
        return false;
    if (traits.primaryWeapon != -1 || (traits.kind == kind::Harvester && get(mind::needHarvester)))
        return true;
    return type == world.special(Special::McvType) && lacksMcv() &&
           own.starportPicked[static_cast<u32>(type)] == 0 && world.draw() % 8 == 5;
}

void AiController::buyUnitsFromStarport() {
    if (world.ticks % 128 != 0 || own.primary[primary::Starport] == kNoSlot || own.frigateBusy ||
        lifeline().type != -1)
        return;
    int accepted = 0;
    bool bought = false;
    for (const int type : own.starportOffer) {
        if (type < 0 || type >= kUnitTypes || !shouldIBuyUnit(type) || accepted >= 6) continue;
        ++accepted;
        int count = own.starportStock[static_cast<u32>(type)] & 0xff;
        if (type == world.special(Special::McvType)) count = std::min(count, 1);
        const u32 price = static_cast<u32>(own.starportPrice[static_cast<u32>(type)]);
        if (count == 0 || money() - price <= get(mind::starportReserve)) continue;
        if (!own.purchaseOrdered) {
            for (int i = 0; i < count; ++i)
                world.append({.type = OrderType::StarportPick, .side = side, .x = type});
        }
        bought = true;
    }
    // The starport itself says when the frigate is busy: said here, it would refuse the picks.
    if (!bought || own.purchaseOrdered) return;
    own.purchaseOrdered = 1;
    world.append({.type = OrderType::StarportPurchase, .side = side});
}

// The production slot that holds a unit of this kind, and whether it has finished.
bool AiController::itemReady(int unitKind, int& slot) const {
    const auto isKind = [&](int type) { return type >= 0 && templates.unit(type).kind == unitKind; };
    if (std::ranges::none_of(own.buildableUnits, isKind)) return false;
    for (int i = static_cast<int>(own.unitSlots.size()) - 1; i >= 0; --i) {
        const ProductionSlot& item = own.unitSlots[static_cast<u32>(i)];
        if (!isKind(item.type)) continue;
        slot = i;
        return item.progress >= kProgressDone;
    }
    return false;
}

} // namespace vyr::game
