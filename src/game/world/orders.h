// The order record: the way players, computer players and scripts tell the next tick what to do.
#pragma once

#include "game/world/types.h"

#include <vector>

namespace vyr::game {

enum class OrderType : i32 {
    Move = 0,
    Stop = 1,
    AttackUnit = 2,
    AttackBuilding = 3,
    AttackTile = 4,
    DockAtRefinery = 5,
    SetPrimary = 6,
    RepairBuilding = 7,
    SellBuilding = 8,
    BuildBuilding = 9,
    CancelBuilding = 10,
    PlaceBuilding = 11,
    BuildUnit = 12,
    CancelUnit = 13,
    Upgrade = 14,
    CancelUpgrade = 15,
    Deploy = 16,
    Guard = 17,
    Retreat = 18,
    RepairUnit = 19,
    SpecialWeapon = 20,
    StarportPick = 21,
    StarportUnpick = 22,
    StarportPurchase = 23,
    StarportCancel = 24,
    Scatter = 25,
    AutoAdd = 26,
    AutoInfinite = 27,
    AutoRemove = 28,
    CheatSetCredits = 29,
    CheatAddCredits = 30,
    CheatTechLevel = 31,
    CheatBuildingOverride = 32,
    CheatUnitOverride = 33,
    CheatResetOverrides = 34,
    CheatDeliver = 35,
    CheatRevealMap = 36,
    CheatInstantBuild = 37,
    CheatSpawnUnit = 38,
    CheatSpawnBuilding = 39,
    CheatReinforce = 40,
    CheatCancelReinforcement = 41,
    SetRallyPoint = 42,
    BuildingAttackUnit = 43,
    BuildingAttackBuilding = 44,
    AttackMove = 45,
    End, // a new order goes before it
};

struct Order {
    OrderType type = OrderType::Stop;
    i32 side = 0;
    i32 slot = kNoSlot;
    i32 x = 0, y = 0; // a cell, or small parameters
    i32 targetSide = 0;
    i32 targetSlot = kNoSlot;
    std::vector<u8> payload{}; // only the reinforcement cheat fills it

    bool operator==(const Order&) const = default;
};

// Bits of World::mpRuleBits.
namespace mprule {
inline constexpr u32 ModernMovement = 0x1;
inline constexpr u32 PoolsGrow = 0x2;
inline constexpr u32 RallyPoints = 0x4;
inline constexpr u32 AutoQueue = 0x8;
inline constexpr u32 AttackMove = 0x10;
inline constexpr u32 NoGroupLimit = 0x20;
inline constexpr u32 TacticalPause = 0x40;
inline constexpr u32 StarportRetry = 0x80;
inline constexpr u32 BuildTopRow = 0x100;
inline constexpr u32 ModernAi = 0x200;
} // namespace mprule

class World;
struct Production;
struct Unit;

// What the numbers of an order name. An order is dropped where that does not exist.
enum class OrderNames : u8 {
    Nothing,        // that must exist beforehand
    Cell,           // x, y
    UnitType,       // x
    BuildingType,   // x
    BuildingAtCell, // x, y; its type in targetSlot
};

// All there is to know about a type of order; the rows stand in order_table.cpp. A new order is a number
// above, a row there, and a function that appends it.
struct OrderRow {
    OrderType type;
    OrderNames names = OrderNames::Nothing;
    u32 rule = 0;            // between several players: the mprule bit that allows it; 0: always allowed
    u32 computerRule = 0;    // a further bit that allows it to computer players
    bool cheat = false;      // refused between several players
    bool showsOnMap = false; // moves a unit or lets it fight, so that partners can be shown who gave it
    // One of these carries it out. The first changes nothing but a side's production, and answers what is
    // said of it (null: nothing); the last is for the living unit in `slot`.
    const char* (*produce)(const World&, Production&, const Order&) = nullptr;
    void (*execute)(World&, const Order&) = nullptr;
    void (*byUnit)(World&, Unit&, const Order&) = nullptr;
};
const OrderRow& rowOf(OrderType type);

// What a click on the battlefield turned into.
enum class SmartOrder {
    None,
    Move,
    AttackUnit,
    AttackBuilding,
    AttackTile,
    Friendly,
    TurretAttackUnit,
    TurretAttackBuilding,
    Enter,
};

struct AttackMove {
    i32 side = 0;
    i32 slot = 0;
    i32 type = 0; // the unit's type when ordered; a slot reused by another type ends the record
    i32 x = 0, y = 0;
    i32 engaged = 0;
    i32 anchorX = 0, anchorY = 0;
};

// A building's rally point. The creation tick keeps a new building in a reused slot from inheriting it.
struct RallyPoint {
    i32 side = 0;
    i32 slot = 0;
    i32 creationTick = 0;
    i32 x = 0, y = 0;
};

// A unit that has left its factory and is to be sent to the rally point.
struct RallyPending {
    i32 side = 0;
    i32 slot = 0;
    i32 tick = 0;
    i32 x = 0, y = 0;
};

// Where modern vehicles were sent in this tick, to be placed in a formation.
struct FormationEntry {
    i32 side = 0, destX = 0, destY = 0;
    bool operator==(const FormationEntry&) const = default;
};

} // namespace vyr::game
