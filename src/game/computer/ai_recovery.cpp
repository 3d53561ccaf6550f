// Keeps a side that builds its whole base going: it pays for a missing harvester, refinery or base
// vehicle before anything else, and sells buildings it can spare when it would starve without.
//
// Only for so long: a war in which everybody recovers for ever has no end. Later the beaten go for broke.
#include "game/computer/ai_controller.h"

#include <algorithm>

namespace vyr::game {

namespace {

constexpr u32 kRecoveryEnds = 25000; // ticks
constexpr u32 kOnSale = building::Selling | building::SoldAtOnce;
constexpr u32 kFarFieldsEnd = 45000; // ticks
constexpr int kFarField = 80;        // cells from the base: too far to live on
constexpr u32 kLastStand = 75000;    // ticks
constexpr int kSearches = 20;        // in vain, for a place, until the money is free for something else

// A unit is worth three buildings; walls are worth nothing.
int strengthOf(const World& world, const Side& side) {
    int strength = 0;
    for (const Building& building : liveBuildings(side))
        strength += world.classOf(building) != buildingclass::Wall;
    for ([[maybe_unused]] const Unit& unit : liveUnits(side)) strength += 3;
    return strength;
}

} // namespace

// Plays on in a mission for a person who has left. His partner needs the base, however long it takes.
bool AiController::helpsPartner() const {
    return world.mpRules && !world.skirmish && world.isHuman(side);
}

bool AiController::isLate() const {
    return get(mind::rebuildMcv) && world.ticks > kRecoveryEnds && !helpsPartner();
}

// A war between strong computer players could go on for ever: none breaks the other's base. When it has
// lasted very long, whoever has a stronger enemy stakes everything on one last attack. As long as a person
// plays, the end is up to him.
bool AiController::makesLastStand() const {
    if (!get(mind::rebuildMcv) || world.ticks <= kLastStand) return false;
    for (int t = 0; t < kSides; ++t)
        if (world.isHuman(t) && !world.aiActive(t) && world.sidePresent(t)) return false;
    const int strength = strengthOf(world, own);
    for (int t = 0; t < kSides; ++t) {
        if (t != side && world.hostile(side, t) && world.sidePresent(t) &&
            strengthOf(world, world.sides[static_cast<u32>(t)]) > strength)
            return true;
    }
    return false;
}

// Harvesters that work, and those on their way to a new refinery.
int AiController::harvesters() const {
    const auto brings = [&](const Delivery& delivery) {
        return delivery.active == 1 && delivery.types[0] == world.special(Special::HarvesterType);
    };
    return own.harvesterCount + static_cast<int>(std::ranges::count_if(own.deliveries, brings));
}

// Whether there is anything left to harvest or to unload. Late in a game, sides that feed on a field at the
// far end of the map are too poor ever to win, and would go on for ever.
bool AiController::resourceLeft() const {
    for (const Unit& unit : liveUnits(std::as_const(own)))
        if (world.kindOf(unit) == kind::Harvester && unit.cloakCounter != 0) return true;
    const int reach =
        isLate() && world.ticks > kFarFieldsEnd ? kFarField : std::max(world.width, world.height);
    const auto& box = own.baseBox;
    for (int y = std::max(box[1] - reach, 0); y <= std::min(box[3] + reach, world.height - 1); ++y)
        for (int x = std::max(box[0] - reach, 0); x <= std::min(box[2] + reach, world.width - 1); ++x)
            if (world.cells[world.cellIndex(x, y)].flags & cell::Spice) return true;
    return false;
}

bool AiController::earnsMoney() const {
    return ownedRefineries() != 0 && harvesters() != 0 && resourceLeft();
}

// What the side lacks to earn money and to build, and could make; type -1 for nothing.
AiController::Lifeline AiController::missing() const {
    if (!get(mind::rebuildMcv)) {
        // An army bought with the last money would end a mission's enemy whose refinery is lost. While its
        // place is taken there is nothing to save for, nor for one that builds nothing anew.
        const bool lost = get(mind::rebuildBuildings) && ownedRefineries() == 0 &&
                          needBuilding(world.special(Special::RefineryGroup));
        const Lifeline needed = lost && get(mind::sellOffMode) == 0 ? towardsRefinery() : Lifeline{};
        int x = 0, y = 0;
        return needed.building && findNewPosition(x, y, needed.type) ? needed : Lifeline{};
    }
    if (isLate()) return {};
    const int refineries = ownedRefineries(), working = harvesters();
    const int harvester = world.special(Special::HarvesterType), mcv = world.special(Special::McvType);
    const bool makesHarvesters = refineries != 0 && inIconList(harvester);
    const auto unit = [&](int type, bool urgent) {
        return Lifeline{type, false, urgent, world.unitCost(type, side)};
    };
    if (working == 0 && makesHarvesters && resourceLeft()) return unit(harvester, true);
    if (own.primary[primary::ConstructionYard] == kNoSlot)
        return lacksMcv() && inIconList(mcv) ? unit(mcv, true) : Lifeline{};
    if (!resourceLeft()) return {};
    if (earnsMoney())
        return working < refineries * harvestersEach() && makesHarvesters ? unit(harvester, false)
                                                                          : Lifeline{};
    return towardsRefinery();
}

// A new refinery brings a harvester. It may need another building first.
AiController::Lifeline AiController::towardsRefinery() const {
    int type = world.sideVersionOfBuilding(side, world.special(Special::RefineryGroup), false);
    for (int steps = 0; steps < 2 && type >= 0; ++steps) {
        if (std::ranges::find(own.buildableBuildings, type) != own.buildableBuildings.end())
            return {type, true, true, world.buildingCost(type, 0, side)};
        const int before = templates.building(type).prerequisiteGroup;
        type = before < 0 ? -1 : world.sideVersionOfBuilding(side, before, false);
    }
    return {};
}

// What has to be had before anything else; type -1 when nothing, or when it is out of reach.
AiController::Lifeline AiController::lifeline() const {
    const Lifeline needed = missing();
    if (!needed.urgent) return needed;
    if (needed.building && !get(mind::siteActive) && get(mind::siteFailures) >= kSearches) return {};
    u32 worth = money() + paidFor(nullptr) + static_cast<u32>(own.creditsDrip);
    for (const Building& building : liveBuildings(std::as_const(own))) {
        if (building.flags & kOnSale || canSpare(building, needed)) worth += saleOf(building);
    }
    return worth >= static_cast<u32>(needed.price) ? needed : Lifeline{};
}

bool AiController::canSpare(const Building& building, const Lifeline& needed) const {
    if (!get(mind::rebuildMcv)) return false; // a mission's base stays as it was made
    const formats::BuildingTemplate& traits = world.templateOf(building);
    if (building.flags & (kOnSale | building::BuildingUp | building::SaleOrdered) ||
        building.state == UnitState::Dead || traits.power < 0)
        return false;
    switch (traits.buildingClass) {
    case buildingclass::ConstructionYard:
    case buildingclass::Refinery:
    case buildingclass::Wall:
    case buildingclass::Concrete: return false;
    default:
        return needed.building || traits.group != templates.unit(needed.type).builtAt ||
               owned(traits.group) > 1;
    }
}

u32 AiController::saleOf(const Building& building) const {
    return static_cast<u32>(world.buildingCost(static_cast<int>(building.type), 0, side)) / 2;
}

// What the side has paid for it, or (null) for all that is being made.
u32 AiController::paidFor(const Lifeline* only) const {
    u32 paid = 0;
    const auto add = [&](const ProductionSlot& slot, bool isBuilding) {
        if (slot.type != -1 && (!only || (slot.type == only->type && only->building == isBuilding)))
            paid += static_cast<u32>(slot.paid);
    };
    add(own.buildingSlot, true);
    for (const ProductionSlot& slot : own.unitSlots) add(slot, false);
    return paid;
}

// Whether the side has the money for something beside what it must have first.
bool AiController::canAfford(int price) const {
    const Lifeline needed = lifeline();
    return needed.type == -1 ||
           money() + paidFor(&needed) >= static_cast<u32>(needed.price) + static_cast<u32>(price);
}

// What was begun without a credit, or put aside, stands still and keeps its factory until it is ordered
// again.
void AiController::resumeUnits() {
    if (money() == 0) return;
    const Lifeline needed = lifeline();
    for (const ProductionSlot& slot : own.unitSlots) {
        if (slot.type == -1 || !slot.onHold) continue;
        if (!needed.urgent || (!needed.building && slot.type == needed.type))
            world.append({.type = OrderType::BuildUnit, .side = side, .x = slot.type});
    }
}

// Puts other things aside, sells one building at a time until the price is there, and orders what is needed.
void AiController::recover() {
    if ((world.ticks + static_cast<u32>(side)) % 16 != 0) return;
    resumeUnits();
    const Lifeline needed = get(mind::sellOffMode) == 0 ? lifeline() : Lifeline{};
    if (needed.type == -1) return;

    const u32 price = static_cast<u32>(needed.price);
    const u32 have = money() + static_cast<u32>(own.creditsDrip) + paidFor(&needed);
    const bool poor = have < price;
    const ProductionSlot& item = own.buildingSlot;
    const bool itsSite = needed.building && get(mind::siteActive) && get(mind::siteType) == needed.type;
    if (poor && item.type != -1 && item.progress != kProgressDone && !itsSite) {
        cancelBuildingOrder(item.type); // holds it; the next time it is paid back
        endSite();
    }
    for (const ProductionSlot& slot : own.unitSlots) {
        if (!needed.urgent || slot.type == -1 || (!needed.building && slot.type == needed.type)) continue;
        const bool inTheWay = slot.onHold && !needed.building &&
                              templates.unit(slot.type).builtAt == templates.unit(needed.type).builtAt;
        if ((poor && slot.paid != 0) || inTheWay)
            world.append({.type = OrderType::CancelUnit, .side = side, .x = slot.type});
    }
    if (poor && needed.urgent) sellToPay(needed, price - have);
    if (!needed.building && money() != 0 && !poor)
        world.append({.type = OrderType::BuildUnit, .side = side, .x = needed.type});
}

// The cheapest building that brings enough, or else the dearest.
void AiController::sellToPay(const Lifeline& needed, u32 lacking) {
    Building* best = nullptr;
    u32 bestPrice = 0;
    for (Building& building : liveBuildings(own)) {
        if (building.flags & kOnSale) return; // one at a time
        if (!canSpare(building, needed)) continue;
        const u32 price = saleOf(building);
        if (best && (bestPrice < lacking ? price <= bestPrice : price >= bestPrice || price < lacking))
            continue;
        best = &building;
        bestPrice = price;
    }
    if (!best) return;
    world.append({.type = OrderType::SellBuilding, .side = side, .slot = static_cast<int>(best->slot)});
    best->flags |= building::SaleOrdered;
}

} // namespace vyr::game
