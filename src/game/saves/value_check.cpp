/*
 * Looks through a freshly loaded world for numbers that would lead outside an array or far off the
 * map, and throws SaveError at the first one. The world's own values come first, then each side
 * with its production and its live objects. Nothing is repaired. The walks follow the object lists
 * as they stand, so SaveAccess::load calls this after checkPools has proved the lists.
 */
#include "game/saves/value_check.h"

#include "game/saves/serializer.h"
#include "game/world/world.h"

#include <algorithm>
#include <string>

namespace vyr::game {
namespace {

// Exclusive bounds: 0 to 63 pass, 64 does not.
constexpr int kWeapons = 64, kExplosions = 64;
constexpr int kFarOut = 1000; // cells; beyond every map and the air around it

void check(bool good, const char* what) {
    if (!good) throw SaveError(std::string("save game: bad ") + what);
}

// Both ends count as inside. The std::cmp functions compare by value whatever the signs of the
// types, so an unsigned 4294967295 is not mistaken for -1.
template<class Value> bool within(Value value, i64 lowest, i64 highest) {
    return std::cmp_greater_equal(value, lowest) && std::cmp_less_equal(value, highest);
}

// Slots, the auto queue and the starport offer may hold -1; the build lists may not, they start at
// 0.
void checkProduction(const Side& side) {
    const auto unitType = [](const auto& item) { return within(item.type, -1, kUnitTypes - 1); };
    check(within(side.buildingSlot.type, -1, kBuildingTypes - 1) &&
              within(side.upgradeSlot.type, -1, kBuildingTypes - 1) &&
              std::ranges::all_of(side.unitSlots, unitType) && std::ranges::all_of(side.autoQueue, unitType),
          "production");
    check(std::ranges::all_of(side.buildableBuildings,
                              [](i32 type) { return within(type, 0, kBuildingTypes - 1); }) &&
              std::ranges::all_of(side.buildableUnits,
                                  [](i32 type) { return within(type, 0, kUnitTypes - 1); }),
          "build list");
    // The length may equal the array's size, which is a full queue.
    check(within(side.pickupQueueLength, 0, std::ssize(side.pickupQueue)), "pickup queue");
    check(std::ranges::all_of(side.starportOffer, [](i32 type) { return within(type, -1, kUnitTypes - 1); }),
          "starport");
}

void checkObjects(const Side& side) {
    // A live object knows its own place.
    const auto inPlace = [&side](const auto& pool, const auto& object) {
        // The address gives the true index: the object at place 7 of the pool must say slot 7, and
        // name the side that owns the pool.
        return std::cmp_equal(object.slot, &object - pool.data()) && std::cmp_equal(object.side, side.index);
    };
    for (const Unit& unit : liveUnits(side)) {
        // A way to somewhere beyond all maps would be searched for ever.
        for (const i32 place :
             {unit.cellX, unit.cellY, unit.nextCellX, unit.nextCellY, unit.destX, unit.destY, unit.orderCellX,
              unit.orderCellY, i32{unit.sentX}, i32{unit.sentY}, i32{unit.aside.x}, i32{unit.aside.y}})
            check(within(place, -kFarOut, kFarOut), "unit");
        // A route length may equal the size of its array, as it is a count and not an index.
        check(inPlace(side.units, unit) && unit.type < kUnitTypes && within(unit.spot, 0, 4) &&
                  within(unit.nextSpot, 0, 4) && within(unit.routeLen, 0, std::ssize(unit.routeX)) &&
                  unit.modernRouteLen <= unit.modernRouteX.size(),
              "unit");
    }
    // A building spans one to four cells each way: with cellX 10, rightCell may be 10 to 13. The
    // i64 keeps the subtraction from overflowing on wild values.
    for (const Building& building : liveBuildings(side))
        check(inPlace(side.buildings, building) && building.type < kBuildingTypes &&
                  within(i64{building.rightCell} - building.cellX, 0, 3) &&
                  within(i64{building.bottomCell} - building.cellY, 0, 3),
              "building");
    for (const Bullet& bullet : liveBullets(side))
        check(inPlace(side.bullets, bullet) && bullet.weapon < kWeapons, "bullet");
    for (const Explosion& explosion : liveExplosions(side))
        check(inPlace(side.explosions, explosion) && explosion.type < kExplosions, "explosion");
}

} // namespace

void checkLoadedValues(const World& world) {
    check(within(world.localSide, 0, kSides - 1) && within(world.playAsSide, -1, kSides - 1) &&
              within(world.difficulty, 0, 2),
          "player");
    check(std::ranges::all_of(world.cheats.reinforcements,
                              [](const auto& sent) { return within(sent.side, 0, kSides - 1); }),
          "reinforcement");
    // Empty is allowed; otherwise there must be one byte for each cell of the map.
    for (const std::vector<u8>& seen : world.shroud)
        check(seen.empty() || seen.size() == world.cells.size(), "shroud");
    for (int i = 0; i < kSides; ++i) {
        const Side& side = world.sides[i];
        // The index has to be proved before checkObjects, which compares each object's side with
        // it.
        check(side.index == i && within(side.house, -1, 255), "side"); // a mission may name any
        checkProduction(side);
        checkObjects(side);
    }
}

} // namespace vyr::game
