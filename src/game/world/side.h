// One of the eight player slots: its money, its production and its objects. Units, buildings, bullets
// and explosions live in four pools that share one slot numbering, one free-slot stack and one table
// of list links, so a slot number names one object of one kind for as long as it lives.
#pragma once

#include "game/world/economy.h"
#include "game/world/records.h"

#include <array>
#include <vector>

namespace vyr::game {

inline constexpr int kPoolStep = 1000;
inline constexpr int kPoolLimit = 10000;

struct Side : Production {
    i32 house = 0;
    i32 techLevel = 0;
    i32 startCredits = 0;
    bool present = true;

    // Objects
    std::vector<Unit> units;
    std::vector<Building> buildings;
    std::vector<Bullet> bullets;
    std::vector<Explosion> explosions;
    std::vector<ObjectLink> links;
    std::array<i32, 5> head{-1, -1, -1, -1, -1}; // by SlotKind
    std::array<i32, 5> tail{-1, -1, -1, -1, -1};
    std::vector<i32> freeSlots; // a stack, top at the back

    // Tallies
    i32 unitCount = 0, buildingCount = 0; // ever created
    i32 unitsLost = 0;
    i32 buildingsLost = 0, unitsKilled = 0, buildingsKilled = 0;
    i32 harvesterCount = 0, carryallCount = 0;
    std::array<i32, kUnitTypes> unitsMade{}, unitsAlive{}, unitsLostByType{};
    std::array<i32, kBuildingTypes> buildingsMade{};
    std::array<i32, kBuildingTypes> groupCount{}; // live buildings by building group
    std::array<i32, 11> primary{};                // slots, kNoSlot for none

    // Power
    i32 powerOutput = 0, powerDrain = 0;
    u32 powerPercent = 0, previousPowerPercent = 0;
    i32 spiceHarvested = 0;

    // What it can build
    std::array<u8, kBuildingTypes> templateAvailable{};
    std::array<u8, kBuildingTypes> upgradeLevel{}; // by building group
    std::vector<i32> buildableBuildings, buildableUnits;
    u64 announcedBuildingCount = 0, announcedUnitCount = 0;
    std::array<i32, 4> baseBox{}; // minX, minY, maxX, maxY

    // Airlifts
    std::array<PickupRequest, 32> pickupQueue{};
    i32 pickupQueueLength = 0, carryallsAlive = 0;

    // pools.cpp
    void initPool();
    int allocObject(bool mayGrow);
    void reservePool(int slots);
    void linkObject(int slot, SlotKind kind);
    void freeObject(int slot);

    // Whether allocObject would find so many slots.
    bool hasRoom(bool mayGrow, std::size_t count = 1) const {
        return freeSlots.size() + (mayGrow ? kPoolLimit - links.size() : 0) >= count;
    }
    int first(SlotKind kind) const { return head[static_cast<unsigned>(kind)]; }
    int next(int slot) const { return links[static_cast<unsigned>(slot)].next; }
    bool holds(int slot, SlotKind kind) const {
        return static_cast<u32>(slot) < links.size() && links[static_cast<u32>(slot)].kind == kind;
    }
};

// The live objects of one kind in creation order:
//   for (Unit& unit : liveUnits(side)) ...
// The next link is read before the body runs, so the body may free the object it was given. Objects
// created meanwhile stand at the tail and are met when the walk reaches them.
template<class SideType, class Record, std::vector<Record> Side::* Pool, SlotKind Kind> class LiveObjects {
public:
    explicit LiveObjects(SideType& owner) : side(owner) {}

    class Iterator {
    public:
        Iterator(SideType& owner, int start) : side(owner), slot(start) { readNext(); }
        auto& operator*() const { return (side.*Pool)[static_cast<u32>(slot)]; }
        Iterator& operator++() {
            // The body may also have freed the object after its own.
            if (following >= 0 && !side.holds(following, Kind)) {
                following = side.holds(slot, Kind) ? side.next(slot) : -1;
            }
            slot = following;
            readNext();
            return *this;
        }
        bool operator!=(const Iterator& other) const { return slot != other.slot; }

    private:
        void readNext() { following = slot < 0 ? -1 : side.next(slot); }
        SideType& side;
        int slot;
        int following = -1;
    };

    Iterator begin() const { return Iterator(side, side.first(Kind)); }
    Iterator end() const { return Iterator(side, -1); }

private:
    SideType& side;
};

inline auto liveUnits(Side& side) {
    return LiveObjects<Side, Unit, &Side::units, SlotKind::Unit>(side);
}
inline auto liveUnits(const Side& side) {
    return LiveObjects<const Side, Unit, &Side::units, SlotKind::Unit>(side);
}
inline auto liveBuildings(Side& side) {
    return LiveObjects<Side, Building, &Side::buildings, SlotKind::Building>(side);
}
inline auto liveBuildings(const Side& side) {
    return LiveObjects<const Side, Building, &Side::buildings, SlotKind::Building>(side);
}
inline auto liveBullets(Side& side) {
    return LiveObjects<Side, Bullet, &Side::bullets, SlotKind::Bullet>(side);
}
inline auto liveBullets(const Side& side) {
    return LiveObjects<const Side, Bullet, &Side::bullets, SlotKind::Bullet>(side);
}
inline auto liveExplosions(Side& side) {
    return LiveObjects<Side, Explosion, &Side::explosions, SlotKind::Explosion>(side);
}
inline auto liveExplosions(const Side& side) {
    return LiveObjects<const Side, Explosion, &Side::explosions, SlotKind::Explosion>(side);
}

} // namespace vyr::game
