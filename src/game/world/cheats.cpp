// The cheats: they travel as orders like every other change of the world, and replays repeat them.
#include "game/world/world.h"

#include <algorithm>

namespace vyr::game {

namespace {

// Limits the units of one order, both when it is made and when it is carried out.
constexpr int kMostCopies = 999;
constexpr size_t kBatch = 25; // units one carrier of a reinforcement brings
// Most units one delivery takes from the queue; it must not exceed the size of the type list in
// Delivery, into which they are copied.
constexpr size_t kDeliveryList = 39;

} // namespace

static void cheatSpawnUnits(World& world, const Order& order);

bool World::freePassableGround(int x, int y) const {
    const Cell* cell = cellAt(x, y);
    return cell && cell::isFreePassable(cell->flags);
}

// Types and sides out of range count as having no override, so callers need not check them before
// asking.
BuildOverride World::buildingOverride(int side, int type) const {
    return side >= 0 && side < 8 && type >= 0 && type < kBuildingTypes ? cheats.buildingOverride[side][type]
                                                                       : BuildOverride::None;
}

BuildOverride World::unitOverride(int side, int type) const {
    return side >= 0 && side < 8 && type >= 0 && type < kUnitTypes ? cheats.unitOverride[side][type]
                                                                   : BuildOverride::None;
}

// Counts units still waiting in the queue; those already moved into a delivery are no longer
// included.
int World::cheatDeliveriesPending(int side) const {
    return side >= 0 && side < 8 ? static_cast<int>(cheats.deliveryQueue[side].size()) : 0;
}

// Tests the cells of a 4 by 4 mask and, if asked, reports each one in answer. Concrete may be laid
// when at least one cell is good, while any other building needs all of them. An unknown type
// gives false with every cell reported as not free.
bool World::canCheatSpawnBuilding(int type, int x, int y, PlacementCells* answer) const {
    PlacementCells own;
    PlacementCells& free = answer ? *answer : own;
    free.fill(false);
    if (type < 0 || type >= kBuildingTypes || type >= buildingTypeCount()) return false;
    const auto& traits = buildingTemplate(type);
    const bool concrete = traits.buildingClass == buildingclass::Concrete;
    const u32 mask = concrete ? traits.occupiedMask : traits.placementMask;
    bool any = false;
    bool all = true;
    for (int bit = 0; bit < 16; ++bit) {
        if (!(mask >> bit & 1)) continue;
        // Four bits make a row: bit 6 stands for the cell two to the right and one down from x, y.
        const int cy = y + bit / 4;
        const Cell* cell = cellAt(x + bit % 4, cy);
        // Row 0 is refused even though it is on the map, and concrete does not count as good on a
        // cell that already has it.
        const bool good = cell && cy >= 1 && !(cell->flags & (cell::Occupied | cell::Crate)) &&
                          !(concrete && (cell->flags & cell::Concrete));
        free[bit] = good;
        any |= good;
        all &= good;
    }
    // The test of any matters for an empty mask, for which all stays true without a single cell
    // having been looked at.
    return concrete ? any : any && all;
}

// The base, or the middle of the map, kept off its edge.
static void cheatBase(const World& world, int side, int& x, int& y) {
    if (!world.findBestBasePosition(side, x, y)) {
        x = world.width / 2;
        y = world.height / 2;
    }
    // With a width of 64 this allows 1 to 62. The inner max keeps the bounds in order on a map too
    // narrow for that.
    x = std::clamp(x, 1, std::max(world.width - 2, 1));
    y = std::clamp(y, 1, std::max(world.height - 2, 1));
}

// Keeps the base position if its ground is free, otherwise searches up to 20 around it.
// processCheatOrder and updateCheats carry on with x and y even when the answer is false.
bool World::cheatDeliveryTarget(int side, int& x, int& y) const {
    cheatBase(*this, side, x, y);
    return freePassableGround(x, y) || nearestFreeTile(x, y, 20);
}

// Works on the lists as they stand: forbidden types are removed, allowed ones added unless already
// listed, and types without an override are left alone. Running it twice therefore adds no
// duplicates.
void World::applyBuildOverrides(int side) {
    Side& s = sides[side];
    const auto apply = [](std::vector<int>& list, const auto& overrides, int count) {
        std::erase_if(list, [&](int type) {
            return type >= 0 && type < static_cast<int>(overrides.size()) &&
                   overrides[type] == BuildOverride::Forbid;
        });
        for (int type = 0; type < std::min<int>(count, static_cast<int>(overrides.size())); ++type)
            if (overrides[type] == BuildOverride::Allow && std::ranges::find(list, type) == list.end())
                list.push_back(type);
    };
    apply(s.buildableBuildings, cheats.buildingOverride[side], buildingTypeCount());
    apply(s.buildableUnits, cheats.unitOverride[side], unitTypeCount());
}

// Builds a unit that an override allows, for a side without the factory for it. True means the
// slot has been dealt with here, even if it is on hold or made no progress; false means that the
// type cannot be queued or has no Allow override.
bool World::cheatProductionNoFactory(int side, ProductionSlot& slot) {
    const int type = slot.type;
    if (!canBeQueued(type) || unitOverride(side, type) != BuildOverride::Allow) return false;
    if (slot.onHold) return true;
    if (slot.progress < kProgressDone) {
        // Instant build covers the whole way in one step. Otherwise the step is at least 1,
        // because the percentage could round it down to nothing: a speed of 3 at 25 percent gives
        // 0.
        const int step =
            cheats.instantBuild[side]
                ? kProgressDone
                : std::max(1, unitTemplate(type).buildSpeed * difficultySpeedPercent(side) / 100);
        if (!productionStep(side, slot, step, unitCost(type, side), false) || slot.progress < kProgressDone)
            return true;
    }
    // There is no factory to leave, so the finished unit joins the delivery queue that
    // updateCheats empties, and the slot is freed for the next one.
    cheats.deliveryQueue[side].push_back(static_cast<u8>(type));
    slot = {};
    vessen(side, "UNITREADY", true, 0, 0);
    return true;
}

// Carries out one cheat order. Values are checked or clamped again here, although the orderCheat
// methods did so, because they index arrays and the world may have changed since the order was
// made.
void World::processCheatOrder(const Order& order) {
    cheats.used = 1;
    const int side = order.side & 7;
    Side& s = sides[side];
    switch (static_cast<OrderType>(order.type)) {
    case OrderType::CheatSetCredits: {
        const int amount = std::max(order.x, 0);
        // Spice counts towards the amount and credits fill up the rest: with 300 spice, an amount
        // of 1000 leaves 300 spice and 700 credits, and an amount of 200 leaves 200 spice and no
        // credits.
        s.spice = s.spice < 0 ? 0 : std::min(amount, s.spice);
        s.credits = amount - s.spice;
        // Sums still waiting to be paid in are dropped, so that they do not push the total past
        // the amount set.
        s.creditsDrip = s.spiceDrip = 0;
        break;
    }
    case OrderType::CheatAddCredits: {
        // Added up in 64 bits, since the sum may not fit an int. The limits apply to credits and
        // spice together, and the spice itself stays as it is: 100 credits, 300 spice and 50 more
        // give 150 credits.
        const i64 total = i64{s.credits} + s.spice + order.x;
        s.credits = static_cast<int>(std::clamp<i64>(total, 0, 0x7fffffff) - s.spice);
        break;
    }
    case OrderType::CheatTechLevel:
        s.techLevel = std::clamp(order.x, 0, 9);
        updateIcons(side);
        break;
    case OrderType::CheatBuildingOverride:
        if (order.x < 0 || order.x >= kBuildingTypes || order.y < 0 || order.y > 2) break;
        cheats.buildingOverride[side][order.x] = static_cast<BuildOverride>(order.y);
        updateIcons(side);
        break;
    case OrderType::CheatUnitOverride:
        if (order.x < 0 || order.x >= kUnitTypes || order.y < 0 || order.y > 2) break;
        cheats.unitOverride[side][order.x] = static_cast<BuildOverride>(order.y);
        updateIcons(side);
        break;
    case OrderType::CheatResetOverrides:
        cheats.buildingOverride[side].fill(BuildOverride::None);
        cheats.unitOverride[side].fill(BuildOverride::None);
        updateIcons(side);
        break;
    case OrderType::CheatDeliver: {
        if (order.x < 0 || order.x >= unitTypeCount()) break;
        const int count = std::clamp(order.y, 0, kMostCopies);
        // Units that hold no cell skip the queue and are put straight on the map, all at the same
        // position; the others wait for a delivery.
        if (!kind::holdsNoCell(unitTemplate(order.x).kind)) {
            cheats.deliveryQueue[side].insert(cheats.deliveryQueue[side].end(), static_cast<size_t>(count),
                                              static_cast<u8>(order.x));
            break;
        }
        int x = 0, y = 0;
        cheatDeliveryTarget(side, x, y);
        for (int i = 0; i < count; ++i) addUnit(side, order.x, x, y, x, y, 0, 0);
        break;
    }
    case OrderType::CheatRevealMap: revealMap(side); break;
    case OrderType::CheatInstantBuild: cheats.instantBuild[side] = order.x != 0; break;
    case OrderType::CheatSpawnUnit: cheatSpawnUnits(*this, order); break;
    case OrderType::CheatSpawnBuilding: {
        const int type = order.targetSlot;
        // Tested again because something may have come to stand there after the order was given.
        if (!canCheatSpawnBuilding(type, order.x, order.y, nullptr)) break;
        if (buildingTemplate(type).buildingClass == buildingclass::Concrete) {
            addConcrete(side, type, order.x, order.y, buildingTemplate(type).occupiedMask);
            playNamedFor(side, "S_BUILDCONC", 0, order.x, order.y);
        } else if (addBuilding(side, type, order.x, order.y, order.slot != 0, false, false) != -1) {
            playNamedFor(side, "S_BUILDUP", 0, order.x, order.y);
        }
        break;
    }
    case OrderType::CheatReinforce: {
        ScheduledReinforcement r;
        r.id = nextReinforcementId++;
        r.side = side;
        // The delay travels in targetSlot and is counted from the tick on which the order is
        // carried out, not from when it was given.
        r.dueTick = static_cast<int>(ticks + static_cast<u32>(std::max(order.targetSlot, 0)));
        r.createdTick = static_cast<int>(ticks);
        r.x = order.x;
        r.y = order.y;
        r.edge = std::clamp(order.slot, -1, 3);
        // Types this world does not know are dropped; if none is left, nothing is scheduled.
        for (u8 type : order.payload)
            if (type < unitTypeCount()) r.types.push_back(type);
        if (!r.types.empty()) cheats.reinforcements.push_back(std::move(r));
        break;
    }
    case OrderType::CheatCancelReinforcement:
        // One counter numbers the reinforcements of all sides, so the id is enough to find the
        // right one.
        std::erase_if(cheats.reinforcements,
                      [&](const ScheduledReinforcement& r) { return r.id == order.x; });
        break;
    default: break;
    }
}

// The order carries the type in targetSlot and the number of copies in slot. The first copy that
// finds no place within 15, or that addUnit refuses, ends the whole run, since the next would
// search from the same cell.
static void cheatSpawnUnits(World& world, const Order& order) {
    const int type = order.targetSlot;
    if (type < 0 || type >= world.unitTypeCount() || !world.cellAt(order.x, order.y)) return;
    const bool anywhere = kind::holdsNoCell(world.unitTemplate(type).kind);
    for (int i = 0; i < std::min(order.slot, kMostCopies); ++i) {
        // Each copy starts from the ordered cell again, and the search leads it past those placed
        // before it.
        int x = order.x;
        int y = order.y;
        if (!anywhere && !world.freePassableGround(x, y) && !world.nearestFreeTile(x, y, 15)) return;
        if (world.addUnit(order.side & 7, type, x, y, x, y, 0, 0) == -1) return;
    }
}

// Moves a drop point on so that several carriers do not aim at the same cell. The column stays
// between 1 and two short of the width before the search: at a width of 64, 60 becomes 62. If
// nothing is free within 6, the point stays where it was.
static void moveThreeCellsRight(const World& world, int& x, int& y) {
    int nextX = std::min(x < -2 ? 1 : x + 3, world.width - 2);
    int nextY = y;
    if (!world.nearestFreeTile(nextX, nextY, 6)) return;
    x = nextX;
    y = nextY;
}

// Sends one reinforcement; false while some of it could not be booked.
static bool sendReinforcement(World& world, ScheduledReinforcement& r) {
    int x = r.x;
    int y = r.y;
    // An order for the base carries -1, which is no cell of the map, so the place is worked out
    // only when the reinforcement is due.
    if (!world.cellAt(x, y)) {
        cheatBase(world, r.side, x, y);
        if (!world.freePassableGround(x, y)) world.nearestFreeTile(x, y, 20);
    }
    std::vector<u8> carried;
    for (u8 type : r.types) {
        if (kind::holdsNoCell(world.unitTemplate(type).kind))
            world.addUnit(r.side, type, x, y, x, y, 0, 0);
        else
            carried.push_back(type);
    }
    size_t sent = 0;
    // Sixty carried units go in batches of 25, 25 and 10, the second batch one move to the right
    // and the third two.
    for (int batch = 0; sent < carried.size(); ++batch) {
        int dropX = x;
        int dropY = y;
        for (int i = 0; i < batch; ++i) moveThreeCellsRight(world, dropX, dropY);
        const size_t count = std::min(kBatch, carried.size() - sent);
        const int delivery = world.startReinforcement(r.side, dropX & 0xff, dropY & 0xff,
                                                      carried.data() + sent, static_cast<int>(count), 0, 1);
        if (delivery < 0) {
            // Only what has not been sent stays on the list, so the next attempt repeats neither
            // the units added directly nor the batches already booked. The position is kept too,
            // so the rest heads for the same place.
            r.types.assign(carried.begin() + static_cast<ptrdiff_t>(sent), carried.end());
            r.x = x;
            r.y = y;
            return false;
        }
        // An edge of -1 becomes 255 here, the same value that updateCheats gives its own
        // deliveries.
        world.sides[r.side].deliveries[delivery].edge = static_cast<u8>(r.edge);
        sent += count;
    }
    return true;
}

// Sends the reinforcements that are due, then turns each side's queue into deliveries for as long
// as free ones are left. Whatever finds no room stays and is tried again at the next call.
void World::updateCheats() {
    for (size_t i = 0; i < cheats.reinforcements.size();) {
        ScheduledReinforcement& r = cheats.reinforcements[i];
        if (static_cast<int>(ticks) >= r.dueTick && sendReinforcement(*this, r))
            cheats.reinforcements.erase(cheats.reinforcements.begin() + static_cast<ptrdiff_t>(i));
        else
            ++i;
    }
    for (int side = 0; side < 8; ++side) {
        Side& s = sides[side];
        auto& queue = cheats.deliveryQueue[side];
        for (int started = 0; !queue.empty(); ++started) {
            const auto free =
                std::ranges::find_if(s.deliveries, [](const Delivery& d) { return d.active != 1; });
            if (free == s.deliveries.end()) break;
            Delivery d;
            d.active = 1;
            d.tick = static_cast<int>(ticks);
            d.edge = 255;
            // Entries past the copied types keep 0xff, so a short list does not carry leftover
            // types.
            d.types.fill(0xff);
            // Without a starport the delivery needs a drop point, and each further one started in
            // this call lies another move to the right. With a starport no position is set.
            if (s.primary[primary::Starport] == kNoSlot) {
                int x = 0, y = 0;
                cheatDeliveryTarget(side, x, y);
                for (int i = 0; i < started; ++i) moveThreeCellsRight(*this, x, y);
                d.method = 1;
                d.x = x & 0xff;
                d.y = y & 0xff;
            } else {
                d.method = 2;
            }
            // A queue of 100 becomes deliveries of 39, 39 and 22 if three are free.
            const size_t count = std::min(queue.size(), kDeliveryList);
            std::copy_n(queue.begin(), count, d.types.begin());
            queue.erase(queue.begin(), queue.begin() + static_cast<ptrdiff_t>(count));
            *free = d;
        }
    }
}

// Both limits are needed: kUnitTypes bounds the override tables, unitTypeCount the types this
// world has.
static bool isUnitType(const World& world, int type) {
    return type >= 0 && type < kUnitTypes && type < world.unitTypeCount();
}

// Like the other orderCheat methods it changes nothing itself: it appends an order, and the effect
// comes when processCheatOrder handles it. False means that the arguments were refused or the
// order was not accepted.
bool World::orderCheatSetCredits(int side, int amount) {
    return side >= 0 && side <= 7 &&
           append({.type = OrderType::CheatSetCredits, .side = side, .x = std::max(amount, 0)});
}

bool World::orderCheatAddCredits(int side, int amount) {
    return side >= 0 && side <= 7 && append({.type = OrderType::CheatAddCredits, .side = side, .x = amount});
}

bool World::orderCheatTechLevel(int side, int level) {
    return side >= 0 && side <= 7 && level >= 0 && level <= 9 &&
           append({.type = OrderType::CheatTechLevel, .side = side, .x = level});
}

bool World::orderCheatBuildingOverride(int side, int type, BuildOverride value) {
    return side >= 0 && side <= 7 && type >= 0 && type < kBuildingTypes && type < buildingTypeCount() &&
           append({.type = OrderType::CheatBuildingOverride,
                   .side = side,
                   .x = type,
                   .y = static_cast<int>(value)});
}

bool World::orderCheatUnitOverride(int side, int type, BuildOverride value) {
    return side >= 0 && side <= 7 && isUnitType(*this, type) &&
           append(
               {.type = OrderType::CheatUnitOverride, .side = side, .x = type, .y = static_cast<int>(value)});
}

bool World::orderCheatResetOverrides(int side) {
    return side >= 0 && side <= 7 && append({.type = OrderType::CheatResetOverrides, .side = side});
}

bool World::orderCheatDeliver(int side, int type, int count) {
    return side >= 0 && side <= 7 && isUnitType(*this, type) && count >= 1 &&
           append(
               {.type = OrderType::CheatDeliver, .side = side, .x = type, .y = std::min(count, kMostCopies)});
}

// A negative side means the local one; larger numbers are wrapped to 0 to 7 instead of being
// refused.
bool World::orderCheatRevealMap(int side) {
    return append({.type = OrderType::CheatRevealMap, .side = side < 0 ? localSide : side & 7});
}

bool World::orderCheatInstantBuild(int side, bool on) {
    return side >= 0 && side <= 7 && append({.type = OrderType::CheatInstantBuild, .side = side, .x = on});
}

bool World::orderCheatSpawnUnit(int side, int type, int x, int y, int count) {
    return side >= 0 && side <= 7 && isUnitType(*this, type) && cellAt(x, y) && count >= 1 &&
           append({.type = OrderType::CheatSpawnUnit,
                   .side = side,
                   .slot = std::min(count, kMostCopies),
                   .x = x,
                   .y = y,
                   .targetSlot = type});
}

// Testing the place here lets the caller know at once. The slot field carries whether the building
// appears finished.
bool World::orderCheatSpawnBuilding(int side, int type, int x, int y, bool finished) {
    return side >= 0 && side <= 7 && canCheatSpawnBuilding(type, x, y, nullptr) &&
           append({.type = OrderType::CheatSpawnBuilding,
                   .side = side,
                   .slot = finished,
                   .x = x,
                   .y = y,
                   .targetSlot = type});
}

bool World::orderCheatReinforce(int side, std::span<const u8> types, u32 delay, int x, int y, int edge) {
    // Any negative x asks for the base, whatever y says, and both are then stored as -1.
    const bool toBase = x < 0;
    if (side < 0 || side > 7 || types.empty() || types.size() > kMostCopies || (!toBase && !cellAt(x, y)) ||
        !std::ranges::all_of(types, [&](u8 type) { return isUnitType(*this, type); }))
        return false;
    append({.type = OrderType::CheatReinforce,
            .side = side,
            .slot = std::clamp(edge, -1, 3),
            .x = toBase ? -1 : x,
            .y = toBase ? -1 : y,
            .targetSlot = static_cast<int>(std::min<u32>(delay, 0x7fffffff))});
    pending.back().payload.assign(types.begin(), types.end());
    return true;
}

// The local side only fills the field; the id alone decides what is cancelled.
bool World::orderCheatCancelReinforcement(int id) {
    return append({.type = OrderType::CheatCancelReinforcement, .side = localSide, .x = id});
}

} // namespace vyr::game
