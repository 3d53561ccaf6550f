// Records of production, deliveries, airlifts and the starport, and what the sidebars read of them.
#pragma once

#include "game/world/types.h"

#include <array>
#include <vector>

namespace vyr::game {

// Production counts in 1/23040 of an item.
inline constexpr int kProgressDone = 23040;
inline constexpr int kPowerForFree = 200; // added to output and demand of whoever has a plant

struct ProductionSlot {
    i32 type = -1; // -1: empty
    u16 progress = 0;
    u16 previousProgress = 0;
    float costAccrued = 0;
    i32 paid = 0;
    u8 onHold = 0;
    u8 orderPending = 0; // a computer player has ordered the use of the finished item
};

struct AutoBuildEntry {
    i32 type = 0;
    i32 count = 0; // still to start; -1 endless
};

// An airlift request.
struct PickupRequest {
    i32 pickupX = 0, pickupY = 0;
    i32 destX = 0, destY = 0;
    i32 value = 0;
    i32 state = 0; // 0 free, 1 requested, 2 taken, 3 finished, 4 hanging under the carryall
    u32 unitSlot = 0;
    u32 carryallSlot = 0;
    i32 waitTicks = 0;
    i32 savedState = 0;
};

// Units booked to arrive by carryall or frigate.
struct Delivery {
    i32 x = 0, y = 0;
    u8 launched = 0;
    u8 active = 0;
    i32 tick = 0;
    std::array<u8, 40> types{}; // 255 ends the list, 254 marks a type already set down
    i32 method = 0;             // 1 by carryall to the cell, 2 by frigate to the starport
    i32 value = 0;              // what a computer player has them do; 4: not announced
    u8 tag = 0;
    u8 edge = 255; // map edge of entry: 255 nearest, 0 top, 1 right, 2 bottom, 3 left
};

// What a side makes and buys, and its money. Orders of production change nothing else, so that the panels can
// carry out on a copy those that still wait.
struct Production {
    i32 index = 0; // of the side

    // Money
    i32 credits = 0;
    i32 spice = 0;
    i32 storage = 0;
    i32 creditsDrip = 0, spiceDrip = 0; // still to be moved into credits and spice

    // Building and training
    ProductionSlot buildingSlot;
    std::array<ProductionSlot, 10> unitSlots;
    ProductionSlot upgradeSlot;
    std::vector<AutoBuildEntry> autoQueue;

    // Deliveries and the starport
    std::array<Delivery, 10> deliveries{};
    std::array<i32, 8> starportOffer{-1, -1, -1, -1, -1, -1, -1, -1};
    std::array<i32, kUnitTypes> starportPrice{}, starportStock{}, starportPicked{};
    i32 starportPriceTimer = 0, starportStockTimer = 0, starportPaid = 0;
    u8 purchaseOrdered = 0, frigateBusy = 0, starportEnabled = 0;

    bool spend(int amount);           // false: there is not so much
    ProductionSlot* slotOf(int type); // of a unit type; null: none is in work
};

struct StarportOption {
    i32 type = -1;
    i32 icon = -1;
    i32 price = 0;
    i32 stock = 0;
    i32 picked = 0;
    bool canPick = false;
};

struct BuildOption {
    i32 type = 0;
    i32 group = 0;
    i32 price = 0;
    i32 icon = 0;
    i32 level = 0;
};

struct QueueState {
    u8 active = 0;
    i32 slot = -1;
    i32 type = -1;
    i32 progress = 0;
    i32 total = kProgressDone;
    float fraction = 0;
    i32 paid = 0;
    i32 price = 0;
    u8 onHold = 0;
    u8 ready = 0;
};

struct AutoQueueState {
    i32 count = 0;
    u8 endless = 0;
    i32 position = 0;
};

struct SideEconomy {
    i32 credits = 0;
    i32 cash = 0;
    i32 spice = 0;
    i32 storage = 0;
    i32 creditsDrip = 0;
    i32 spiceDrip = 0;
    i32 powerOutput = 0;
    i32 powerDrain = 0;
    i32 powerPercent = 0;
};

enum class BuildOverride : u8 { None, Allow, Forbid };

struct ScheduledReinforcement {
    i32 id = 0;
    i32 side = 0;
    i32 dueTick = 0;
    i32 createdTick = 0;
    i32 x = 0, y = 0; // -1, -1: the side's base
    i32 edge = -1;
    std::vector<u8> types;
};

struct CheatState {
    std::array<std::array<BuildOverride, kBuildingTypes>, kSides> buildingOverride{};
    std::array<std::array<BuildOverride, kUnitTypes>, kSides> unitOverride{};
    std::array<std::vector<u8>, kSides> deliveryQueue;
    std::array<u8, kSides> instantBuild{};
    u8 used = 0;
    std::vector<ScheduledReinforcement> reinforcements;
};

} // namespace vyr::game
