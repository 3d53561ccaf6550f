// The production slots of a side: picking, paying, finishing, delivering.
#include "game/world/world.h"

#include <algorithm>
#include <array>
#include <cstdlib>

namespace vyr::game {

namespace {

// Starts an empty slot, or goes on with what is on hold there. Without money either waits.
const char* pick(ProductionSlot& slot, int type, bool money, const char* word) {
    // Type -1 marks an empty slot. Without money the type is still entered, but on hold. Null
    // means that nothing changed: the slot is already running, or is on hold and cannot be paid
    // for.
    if (slot.type == -1)
        slot = {.type = type, .onHold = !money};
    else if (slot.onHold && money)
        slot.onHold = 0;
    else
        return nullptr;
    return money ? word : "LOWMONEY";
}

} // namespace

static void updateBuildingProduction(World& world, int side);
static void updateUnitProduction(World& world, int side, ProductionSlot& slot);
static void deliverUnit(World& world, int side, ProductionSlot& slot);
static void updateUpgradeProduction(World& world, int side);

int World::nextUpgradeCost(int side, int type) const {
    if (type < 0 || type >= kBuildingTypes) return 0;
    const int group = buildingTemplate(type).group;
    // Groups from 100 up have no upgrade level and are treated as fully upgraded, which makes the
    // cost 0. Price index 0 is the building itself, so a group at level 1 asks for price 2.
    const int level = group < 100 ? sides[side].upgradeLevel[group] : 3;
    return level > 2 ? 0 : buildingCost(type, level + 1, side);
}

// Empties the slot and gives back the part of the price that its progress stands for: what was paid, to the
// credit, though the payments are rounded otherwise.
void World::refundProduction(Production& own, ProductionSlot& slot, int price) const {
    // At half progress a price of 1000 gives a share of 500. If 499 was paid, the gap is within 2
    // and the 499 go back. A wider gap, as when the price has changed meanwhile, returns the
    // share. The product is formed in 64 bits so that it cannot overflow.
    const int share = static_cast<int>(i64{price} * slot.progress / kProgressDone);
    returnCredits(own, std::abs(share - slot.paid) <= 2 ? slot.paid : share);
    slot = {};
}

const char* World::trainingWord(int type) const {
    return unitTemplate(type).isInfantry ? "TRAINING" : "BUILDING";
}

// One advance: the side pays what the progress of this tick has earned; the last step pays the rest.
bool World::productionStep(int side, ProductionSlot& slot, int step, int cost, bool narrow) {
    // The unrounded cost is accumulated, and each advance pays the difference to what is already
    // paid, so rounding errors do not add up. At cost 100 and an eighth of the work per step, 12.5
    // accrue each time, and after two steps exactly 25 are paid.
    const double share = static_cast<double>(cost) * step / kProgressDone;
    const int target = slot.progress + step >= kProgressDone ? cost : toInt(slot.costAccrued + share);
    const int amount = target - slot.paid;
    // When the side cannot pay, the slot stays untouched and the same step can be tried again on a
    // later tick.
    if (!sides[side].spend(amount)) return false;
    // With narrow set, which the upgrades do, only the low 16 bits of the amount are added.
    slot.paid += narrow ? static_cast<u16>(amount) : amount;
    slot.costAccrued += static_cast<float>(share);
    // On the last step this keeps a value below kProgressDone. Both fields being equal to it is
    // how deliverUnit marks a full pool.
    slot.previousProgress = slot.progress;
    slot.progress = static_cast<u16>(std::min(slot.progress + step, kProgressDone));
    return true;
}

// For each side the queue comes first, so what it starts can advance in the same tick. Advisories
// wait for a second loop, after all sides have been updated.
void World::updateProduction() {
    for (int side = 0; side < 8; ++side) {
        Side& s = sides[side];
        if (!s.autoQueue.empty()) updateAutoQueue(side);
        updateBuildingProduction(*this, side);
        for (ProductionSlot& slot : s.unitSlots)
            if (slot.type >= 0) updateUnitProduction(*this, side, slot);
        if (s.upgradeSlot.type >= 0) updateUpgradeProduction(*this, side);
    }
    for (int side = 0; side < 8; ++side)
        if (isHuman(side)) productionAdvisories(side);
}

static void updateBuildingProduction(World& world, int side) {
    ProductionSlot& slot = world.sides[side].buildingSlot;
    // A finished building rests in the slot until placeBuilding takes it or a cancel refunds it.
    // Leaving here also keeps the ready message from repeating.
    if (slot.type < 0 || slot.progress >= kProgressDone || slot.onHold) return;
    const int buildSpeed = world.buildingTemplate(slot.type).buildSpeed;
    const int earned = world.buildingBuildSpeedPercent(side) * buildSpeed;
    int step = 0;
    // Speed is a percentage of the building's own: 150 percent of 20 gives a step of 30. A product
    // below 100 would round to no progress at all, and only types with the Allow override then
    // fall back to the difficulty speed.
    if (earned > 99)
        step = earned / 100;
    else if (world.buildingOverride(side, slot.type) == BuildOverride::Allow)
        step = world.difficultySpeedPercent(side) * buildSpeed / 100;
    if (world.cheats.instantBuild[side]) step = kProgressDone;
    if (world.productionStep(side, slot, step, world.buildingCost(slot.type, 0, side), false) &&
        slot.progress == kProgressDone)
        world.vessen(side, "BUILDREADY", true, 0, 0);
}

static void updateUnitProduction(World& world, int side, ProductionSlot& slot) {
    const int type = slot.type;
    const auto& traits = world.unitTemplate(type);
    const bool special = kind::isSpecialWeapon(traits.kind);
    int x = 0, y = 0, toX = 0, toY = 0;
    // Asked without needing a free exit: a blocked door delays delivery, not the work. If no
    // factory is left, the order is refunded unless the cheat permits it.
    Building* factory = world.findUnitExitBuilding(type, side, x, y, toX, toY, false);
    if (!factory) {
        if (!world.cheatProductionNoFactory(side, slot))
            world.refundProduction(world.sides[side], slot, world.unitCost(type, side));
        return;
    }
    if (slot.onHold) {
        factory->flags &= ~building::Producing;
        return;
    }
    if (slot.progress == kProgressDone) {
        // After a full pool, delivery is tried only every 64 ticks. In the other case, a blocked
        // exit, it is tried every tick. Special weapons are not delivered and stay finished in
        // their slot.
        const bool foundNoRoom = slot.previousProgress == kProgressDone;
        if (!special && (!foundNoRoom || (world.ticks & 63) == 0)) deliverUnit(world, side, slot);
        return;
    }
    if (traits.kind != kind::Missile) factory->flags |= building::Producing;
    const int step = world.cheats.instantBuild[side]
                         ? kProgressDone
                         : world.unitBuildSpeedPercent(type, side) * traits.buildSpeed / 100;
    if (!world.productionStep(side, slot, step, world.unitCost(type, side), false) ||
        slot.progress < kProgressDone)
        return;
    if (traits.kind == kind::Missile) world.vessen(side, "DEATHREADY", true, 0, 0);
    if (special) return;
    // The first delivery attempt follows in the tick that completes the unit. The factory stops
    // producing even if it fails, and the finished slot is then retried from the branch above.
    deliverUnit(world, side, slot);
    factory->flags &= ~building::Producing;
}

// A unit without a free exit is tried again each tick, one that finds the pool full now and then.
static void deliverUnit(World& world, int side, ProductionSlot& slot) {
    int x = 0, y = 0, toX = 0, toY = 0;
    // Now the exit must be free, so this may be another factory than the one that was marked as
    // producing: if the primary's door is blocked, others of the group are asked.
    Building* factory = world.findUnitExitBuilding(slot.type, side, x, y, toX, toY, true);
    if (!factory) {
        // Units in the doorway are asked to move only every 16 ticks, though the exit is looked
        // for more often.
        if ((world.ticks & 15) == 0) world.clearExit(slot.type, side);
        return;
    }
    const int unit = world.addUnit(side, slot.type, x, y, toX, toY, 0, 0);
    if (unit == -1) {
        // Records that the pool was full, which makes updateUnitProduction slow down its attempts.
        slot.previousProgress = kProgressDone;
        return;
    }
    world.rallyUnitLeft(side, unit, *factory);
    slot = {};
    world.vessen(side, "UNITREADY", true, 0, 0);
}

static void updateUpgradeProduction(World& world, int side) {
    Side& s = world.sides[side];
    ProductionSlot& slot = s.upgradeSlot;
    const int group = world.buildingTemplate(slot.type).group;
    // Losing the last building of the group ends its upgrade with a refund.
    if (group >= 100 || s.groupCount[group] == 0) {
        world.refundProduction(s, slot, world.nextUpgradeCost(side, slot.type));
        return;
    }
    if (slot.progress >= kProgressDone || slot.onHold || s.upgradeLevel[group] > 2) return;
    // Price and speed come from the side's current version of the building, not from the type
    // stored in the slot.
    const int version = world.sideVersionOfBuilding(side, group, false);
    const int level = s.upgradeLevel[group];
    const int step =
        world.cheats.instantBuild[side] ? kProgressDone : world.buildingTemplate(version).upgradeSpeed[level];
    if (!world.productionStep(side, slot, step, world.buildingCost(version, level + 1, side), true) ||
        slot.progress < kProgressDone)
        return;
    // The level belongs to the group, so one upgrade serves all of the side's buildings in it.
    ++s.upgradeLevel[group];
    slot = {};
    world.updateIcons(side);
}

// Returns the factory and writes its door cell and the cell to head for. The outputs may be
// overwritten by a candidate that is then rejected, so they mean something only when the result is
// not null.
Building* World::findUnitExitBuilding(int type, int side, int& x, int& y, int& toX, int& toY,
                                      bool needFreeExit) {
    const auto& unit = unitTemplate(type);
    const u8 group = static_cast<u8>(unit.builtAt);
    Side& s = sides[side];

    // Which primary buildings are asked, by the group of the factory.
    std::array<int, 3> tried{-1, -1, -1};
    if (group == special(Special::FactoryGroups, 2))
        tried = {1, -1, -1};
    else if (group == special(Special::FactoryGroups, 3))
        tried = {2, -1, -1};
    else if (group == special(Special::FactoryGroups, 4) || group == special(Special::FactoryGroups, 5))
        tried = {3, 4, -1};
    else if (group == special(Special::FactoryGroups, 1))
        tried = {6, -1, -1};
    else if (group == special(Special::FactoryGroups, 0))
        tried = {5, -1, -1};
    else if (group == special(Special::FactoryGroups2, 0))
        tried = {8, 9, 10};
    else if (group == special(Special::FactoryGroups2, 1))
        tried = {9, 8, 10};
    else if (group == special(Special::FactoryGroups2, 2))
        tried = {10, 9, 8};
    else
        return nullptr;

    const auto accepts = [&](Building& b) {
        const auto& traits = templateOf(b);
        if (!(traits.houseMask & unit.factoryHouseMask)) return false;
        const int cellX = (b.x >> 16) / 32;
        // The vertical position lies pixelHeight below the row from which exits are counted: pixel
        // 384 with a height of 96 gives row 9.
        const int cellY = ((b.y >> 16) - traits.pixelHeight) / 32;
        x = (cellX + traits.exitX) & 0xff;
        y = (cellY + traits.exitY) & 0xff;
        toX = (cellX + traits.exitToX) & 0xff;
        toY = (cellY + traits.exitToY) & 0xff;
        // A door beyond the map edge has no cell to look up and counts as free.
        if (!needFreeExit || x >= width || y >= height) return true;
        return (cells[y * width + x].flags & (cell::Vehicle | cell::Infantry)) == 0;
    };
    for (int index : tried) {
        // Unset primaries are skipped, but only the first one that is set gets asked. With 8
        // unset, the order 8, 9, 10 asks 9, and if that fails the search goes on to the full list.
        if (index == -1 || s.primary[index] == kNoSlot) continue;
        const size_t slot = static_cast<size_t>(s.primary[index]) % s.buildings.size();
        // The slot may have been freed or reused since it became primary, so its link must still
        // say that it is a building.
        if (s.links[slot].kind == SlotKind::Building && accepts(s.buildings[slot])) return &s.buildings[slot];
        break;
    }
    for (int slot = s.first(SlotKind::Building); slot != -1; slot = s.next(slot))
        if (templateOf(s.buildings[slot]).group == group && accepts(s.buildings[slot]))
            return &s.buildings[slot];
    return nullptr;
}

// The factory of a unit that was taken out of work has nothing to do.
void World::restFactory(int type, int side) {
    int x, y, toX, toY;
    if (Building* factory = findUnitExitBuilding(type, side, x, y, toX, toY, false))
        factory->flags &= ~building::Producing;
}

// Friends who rest in the door are asked to leave it.
void World::clearExit(int type, int side) {
    int x = 0, y = 0, toX = 0, toY = 0;
    // A free exit is not demanded here, since the blocked door is the very one to be found.
    if (!findUnitExitBuilding(type, side, x, y, toX, toY, false)) return;
    const Cell* door = cellAt(x, y);
    if (door && alliance[side][door->flags & cell::Side] == 0) askUnitsOnTileToMoveAway(nullptr, x, y);
}

const char* World::buildingPick(Production& own, int type) const {
    return pick(own.buildingSlot, type, own.credits + own.spice != 0, "BUILDING");
}

const char* World::unitPick(Production& own, int type) const {
    const auto& traits = unitTemplate(type);
    const bool money = own.credits + own.spice != 0;
    // A slot already holding this type takes precedence, so picking it again resumes it. A unit
    // that costs nothing can be resumed without money.
    if (ProductionSlot* slot = own.slotOf(type))
        return pick(*slot, type, money || traits.cost == 0, trainingWord(type));
    ProductionSlot* free = canUnitBeBuilt(own, type, true) ? own.slotOf(-1) : nullptr;
    if (!free) return nullptr;
    const char* cue = pick(*free, type, money, trainingWord(type));
    // Special weapons start without a cue, as autoPickSpecialWeapons begins them unasked.
    return kind::isSpecialWeapon(traits.kind) ? nullptr : cue;
}

const char* World::upgradePick(Production& own, int group) const {
    if (!canSideUpgradeGroup(own.index, group)) return nullptr;
    return pick(own.upgradeSlot, sideVersionOfBuilding(own.index, group, false), own.credits + own.spice != 0,
                "BUILDUPGRADE");
}

void World::autoPickSpecialWeapons() {
    for (int side = 0; side < 8; ++side)
        for (size_t i = 0; i < sides[side].buildableUnits.size(); ++i) {
            const int type = sides[side].buildableUnits[i];
            // Picking a weapon that is already running changes nothing and gives no cue. One on
            // hold resumes as soon as there is money.
            if (type != -1 && kind::isSpecialWeapon(unitTemplate(type).kind))
                advise(side, unitPick(sides[side], type));
        }
}

// What is being made is put on hold first. What rests there, or is finished, is paid back.
const char* World::cancelProduction(Production& own, ProductionSlot& slot, int price) const {
    // Cancelling unfinished work therefore takes two calls, the first to hold and the second to
    // refund. A finished item is refunded at once.
    if (slot.progress < kProgressDone && !slot.onHold) {
        slot.onHold = 1;
        return "ONHOLD";
    }
    refundProduction(own, slot, price);
    return "CANCELLED";
}

const char* World::buildingCancel(Production& own, int type) const {
    if (own.buildingSlot.type != type) return nullptr;
    return cancelProduction(own, own.buildingSlot, buildingCost(type, 0, own.index));
}

const char* World::unitCancel(Production& own, int type) const {
    ProductionSlot* slot = own.slotOf(type);
    if (!slot) return nullptr;
    // A refund empties the slot while a hold keeps its type, and the comparison below tells them
    // apart by that.
    const char* cue = cancelProduction(own, *slot, unitCost(type, own.index));
    // Its endless queue would begin the next one at once.
    if (slot->type != type)
        std::erase_if(own.autoQueue, [type](const AutoBuildEntry& entry) {
            // A count of -1 marks an endless entry. Entries with a fixed count stay in the queue.
            return entry.type == type && entry.count == -1;
        });
    return cue;
}

const char* World::upgradeCancel(Production& own, int type) const {
    if (own.upgradeSlot.type != type) return nullptr;
    return cancelProduction(own, own.upgradeSlot, nextUpgradeCost(own.index, type));
}

void World::advise(int side, const char* cue) {
    if (cue) vessen(side, cue, std::string_view(cue) == "LOWMONEY", 0, 0);
}

void World::productionAdvisories(int side) {
    Side& s = sides[side];
    // Only growth is announced. The counts are stored every time, so an option that is lost and
    // regained is announced again.
    if (s.buildableUnits.size() > s.announcedUnitCount ||
        s.buildableBuildings.size() > s.announcedBuildingCount)
        vessen(side, "NEWOPTIONS", true, 0, 0);
    s.announcedUnitCount = s.buildableUnits.size();
    s.announcedBuildingCount = s.buildableBuildings.size();
    // A side with no power output at all gets no warning.
    if (s.powerPercent <= 99 && s.powerOutput != 0) vessen(side, "LOWPOWER", true, 2000, 0);
    const int refineryGroup = special(Special::RefineryGroup);
    // Warns when less than 100 of storage is left: with 1000 of storage, 901 spice triggers it and
    // 900 does not.
    if (s.storage < s.spice + 100 && refineryGroup < 100 && s.groupCount[refineryGroup] > 0)
        vessen(side, "SILOSNEEDED", true, 2000, 0);
    // The latch makes the warning sound once when money hits zero and rearms it only at 100, so a
    // balance hovering just above zero does not repeat it.
    u8& latch = side == localSide ? localLatches[0] : noMoneyLatch[side];
    const int money = credits(side);
    if (money == 0 && !latch) {
        latch = 1;
        vessen(side, "LOWMONEY", true, 2000, 0);
    } else if (money >= 100) {
        latch = 0;
    }
}

} // namespace vyr::game
