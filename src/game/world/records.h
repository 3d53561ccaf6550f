// What stands on the map: cells, units, buildings, bullets and explosions. Plain records without
// behaviour; objects refer to each other by side and slot.
#pragma once

#include "game/world/types.h"

#include <array>

namespace vyr::game {

// Bits of Cell::flags.
namespace cell {
inline constexpr u32 Side = 0x7; // of whatever stands here
inline constexpr u32 Vehicle = 0x8;
inline constexpr u32 Building = 0x10;
inline constexpr u32 Infantry = 0x3e0; // five spots, 0x20 << spot
inline constexpr u32 Units = 0x3e8;    // a vehicle or infantry
inline constexpr u32 Occupied = 0x3f8; // any object
inline constexpr u32 Wall = 0x400;     // top-left cell of a wall or turret
inline constexpr u32 Concrete = 0x800;
inline constexpr u32 Crate = 0x1000;
inline constexpr u32 VehiclesPass = 0x2000;
inline constexpr u32 InfantryPasses = 0x4000;
inline constexpr u32 Buildable = 0x8000; // and not yet covered by a building
inline constexpr u32 Sand = 0x10000;
inline constexpr u32 ConcreteSide = 0xe0000;
inline constexpr int ConcreteSideShift = 17;
inline constexpr u32 Spice = 0x700000;
inline constexpr int SpiceShift = 20;
inline constexpr u32 Aircraft = 0x800000;
inline constexpr u32 Worm = 0x1000000;
inline constexpr u32 InfantrySide = 0xe000000;
inline constexpr int InfantrySideShift = 25;
inline constexpr u32 OwnVehiclesEnter = 0x10000000; // a building cell its own side's vehicles may enter
inline constexpr int TerrainShift = 29;             // the row of the terrain speed table

constexpr u32 infantrySpot(int spot) {
    return 0x20u << spot;
}
// Whether the flags hold all the bits wanted and none of the others.
constexpr bool holds(u32 flags, u32 wanted, u32 without) {
    return (flags & (wanted | without)) == wanted;
}
// Nobody stands on the cell, and it is ground that everybody may cross.
constexpr bool isFreePassable(u32 flags) {
    return holds(flags, VehiclesPass | InfantryPasses, Occupied);
}
constexpr bool isFreeForVehicles(u32 flags) {
    return holds(flags, VehiclesPass, Occupied);
}
constexpr bool isFreeToBuildOn(u32 flags) {
    return holds(flags, Buildable, Occupied | Crate);
}
} // namespace cell

// Tiles of the two rows of ground that belong to a factory, for buildings two and three cells wide.
inline constexpr std::array<u16, 2> kYardTiles2{617, 637}, kYardTiles3{611, 631};
inline constexpr u16 kYardOnConcrete = 32; // further on: the same, laid on concrete

// A building's yard on bare ground: it hides the rock's own tile.
constexpr bool isBareYard(int tile) {
    const auto within = [&](int first, int count) { return tile >= first && tile < first + count; };
    return within(kYardTiles2[0], 2) || within(kYardTiles2[1], 2) || within(kYardTiles3[0], 3) ||
           within(kYardTiles3[1], 3);
}

struct Cell {
    u32 flags = 0;
    u16 tile = 0;
    u8 shroudByte = 0; // the local side's view
    u8 mark = 0;       // hits the concrete has taken
    u16 buildingSide = 0;
    u16 buildingSlot = 0;
};

enum class UnitState : u32 {
    Free = 0,
    None = 1,
    Idle = 2,
    Guarding = 3,
    AttackUnit = 4,
    AttackBuilding = 5,
    AttackTile = 6,
    Moving = 7,
    LeavingBuilding = 8,
    MovingAway = 9,
    AttackingBlocker = 10,
    MovingToHarvest = 11,
    Harvesting = 12,
    MovingToRefinery = 13,
    EnteringRefinery = 14,
    UnloadingSpice = 15,
    LeavingRefinery = 16,
    Dead = 17,
    AwaitingAirlift = 18,
    Carried = 19,
    Unused20 = 20, // nothing enters it; a unit in it takes no orders
    FlyingDown = 21,
    FlyingUp = 22,
    Infiltrating = 23,
    MovingToRepairPad = 24,
    Repairing = 25,
    LeavingRepairPad = 26,
    WormWandering = 27,
    WormEating = 28,
    WormSleeping = 29,
    Deploying = 30,
    Selfdestruct = 31,
    Thumper = 32,
    Waiting = 33,
};

// The template's `kind` of a unit. It decides what the unit does beyond driving and shooting.
namespace kind {
inline constexpr int Ordinary = 0; // drives or walks, and shoots
inline constexpr int Harvester = 1;
inline constexpr int Carryall = 2;
inline constexpr int Capturer = 3;
inline constexpr int Saboteur = 4;
inline constexpr int Worm = 5;
inline constexpr int Mcv = 6;
inline constexpr int SelfDestructing = 7;
inline constexpr int Frigate = 8;
inline constexpr int Bomber = 9;
inline constexpr int Missile = 10;
inline constexpr int Exploding = 11;
inline constexpr int StealthInfantry = 12;
inline constexpr int Spare13 = 13; // 13 and 16: no known unit; may be put into any state
inline constexpr int Thumper = 14;
inline constexpr int Wanderer = 15; // goes from one random place to the next; no known unit
inline constexpr int Spare16 = 16;
// Aircraft and worms hold no cell the way ground units do.
constexpr bool holdsNoCell(int kind) {
    return kind == Carryall || kind == Worm || kind == Frigate || kind == Bomber || kind == Missile;
}
// Special weapons are produced by themselves and wait, finished, until they are launched.
constexpr bool isSpecialWeapon(int kind) {
    return kind == Saboteur || kind == Bomber || kind == Missile || kind == StealthInfantry;
}
constexpr bool isAircraft(int kind) {
    return holdsNoCell(kind) && kind != Worm;
}
} // namespace kind

// The template's `speedClass`: how terrain slows the unit.
namespace speedclass {
inline constexpr int Foot = 0;
inline constexpr int Wheels = 1;
inline constexpr int Tracks = 2;
inline constexpr int Air = 3;
} // namespace speedclass

// Bits of Unit::flags; those not named come from the template.
namespace unit {
inline constexpr u32 Hit = 0x1;   // damaged since the last update
inline constexpr u32 Fired = 0x2; // fired since the last update
inline constexpr u32 Cloaked = 0x4;
inline constexpr u32 RecentlyHit = 0x8;
inline constexpr u32 CanCloak = 0x10;
inline constexpr u32 Turning = 0x20;
inline constexpr u32 Airborne = 0x40;
inline constexpr u32 Returned = 0x80; // a deviated unit that came back
inline constexpr u32 Carried = 0x100; // under a carryall; on a carryall: it has cargo
inline constexpr u32 OnJob = 0x200;   // a carryall on an airlift
inline constexpr u32 Steering = 0x400;
inline constexpr u32 DeliveryFlyer = 0x800; // not counted in carryallCount
inline constexpr u32 Deviated = 0x1000;
inline constexpr u32 LeavingMap = 0x4000;
inline constexpr u32 TurretLocked = 0x8000;
inline constexpr u32 KeepsSpeed = 0x10000;
inline constexpr u32 Missile = 0x20000;
inline constexpr u32 Delivered = 0x40000;
inline constexpr u32 LastDelivered = 0x80000;
inline constexpr u32 OwnFight = 0x100000; // busy with an attack of its own
inline constexpr u32 Hidden = 0x200000;   // not drawn: a worm, a missile before its launch, what has vanished
inline constexpr u32 Gone = 0x400000;     // destroyed, or inside a building as an infiltrator
inline constexpr u32 HealsItself = 0x800000;
inline constexpr u32 UnderVehicle = 0x1000000;
inline constexpr u32 QuietHarvester = 0x2000000; // suppresses the next harvester-attack cue
inline constexpr u32 Unharmed = 0x8000000;       // no blast reaches it: a flyer that makes a delivery
inline constexpr u32 HoldsNextCell = 0x10000000;
inline constexpr u32 ShowsCargo = 0x20000000; // a flyer that brings a single unit, drawn below it
inline constexpr u32 ReplanAfterTurn = 0x40000000;
inline constexpr u32 FreshOrder = 0x80000000;
inline constexpr u32 Flies = Airborne | Carried; // either: the unit is in the air
inline constexpr u32 OffMap = 0x400140;          // any of these: the unit is no target and holds no cell
} // namespace unit

// Unit::passLevel, and the mode of canUnitUseSquare: past whom a way may lead. Each adds to those before it.
namespace passes {
inline constexpr int Nobody = 0;
inline constexpr int Moving = 1; // friends who drive on
inline constexpr int Friends = 2;
inline constexpr int Enemies = 3; // and their walls
} // namespace passes

// What a unit was about while it makes way, seeks a place to fire from or clears its way by shots.
struct Errand {
    i16 x = -1, y = -1; // where it was going; -1: its order needs no place
    u16 targetSlot = kNoSlot;
    u8 targetSide = 0xff;
};

struct alignas(64) Unit {
    // What others look at comes first: one line of the processor's cache.
    u8 inUse = 0;
    u8 stepsLeft = 0;   // ticks left in the current cell step; not 0: between two cells
    u8 cloakTimer = 0;  // ticks left of a cloak or uncloak transition
    u8 modernFlags = 0; // modernflag:: bits
    u32 slot = 0;
    u32 side = 0;
    u32 type = 0;
    u32 flags = 0;
    UnitState state = UnitState::Free;
    i32 x = 0, y = 0; // 16.16 pixels
    i32 cellX = 0, cellY = 0;
    i32 nextCellX = 0, nextCellY = 0;
    i32 modernHeading = -1;
    i32 modernSpeed = 0;
    i32 health = 0;
    u16 modernWait = 0;

    u8 bodyTurnWait = 0;   // ticks before the next body-turn step
    u8 turretTurnWait = 0; // the same for the turret; a worm's sleep counter
    u8 reload = 0;
    i32 stepSpeed = 0; // 16.16 pixels per tick
    u32 targetSlot = kNoSlot;
    UnitState resumeState = UnitState::Free; // the order put aside, with what it needs in `aside`
    bool selected = false;                   // local
    bool selectedBackup = false;             // local: where scripts park the player's selection
    bool scriptSelected = false;             // between several players, a script's own selection
    u8 flash = 0;                            // local
    u8 prone = 0;
    i32 animFrame = 0;
    i32 animState = 0;
    u32 targetSide = 0;
    u8 animTick = 0;
    u8 smokeLeft = 0;
    u8 group = 0xff;       // a player's control group, a computer side's army
    u8 cloakCounter = 0;   // also a harvester's load, a carryall's queue entry
    u8 sinceHit = 0xff;    // 8-tick rounds
    u8 sinceFired = 0xff;  // 8-tick rounds
    u8 stillTicks = 0xff;  // 8-tick rounds on its own cell
    u8 deathTicks = 0;     // how long a dead unit stays
    u8 trackedSide = 0xff; // the last attacker
    u8 halfSteps = 0;      // half the ticks of the current step; of a modern vehicle that crosses: all
    u32 trackedSlot = kNoSlot;
    i32 z = 0; // 16.16 pixels above ground
    i32 stepX = 0, stepY = 0;
    i32 destX = 0, destY = 0;
    i32 orderCellX = 0, orderCellY = 0; // a guard's post, a harvester's field
    i32 nextSpot = 0, spot = 0;
    i32 facing = 0, turretFacing = 0, turretWanted = 0;
    u32 homeSlot = kNoSlot;                // a harvester's refinery
    u32 padSlot = kNoSlot;                 // repair pad in use
    std::array<u8, 12> routeX{}, routeY{}; // the last element is the next step
    i32 routeLen = 0;
    i32 passLevel = passes::Nobody; // of the next search for a way
    u16 pathLen = 0;
    // Ticks lost since its last order: all it stood, one in 16 it drove, more for a detour or a dead end. Who
    // has lost enough presses on. A guard counts only its way back to its post, an attacker only while its
    // target stands. Of a unit that makes way: the age of the request, which it hands on when it asks others.
    u16 heldUp = 0;
    i16 sentX = -1, sentY = -1; // where it was sent; -1 once all who were sent there rest
    i32 waitTimer = 0;          // ticks until a blocked unit plans again; see detours()
    u8 waiting = 0;
    u8 deviateLeft = 0; // 8-tick rounds; for a delivered unit the number of its delivery
    u8 rightfulSide = 0;
    u8 dropMark = 0; // set by the map or copied from a delivery; scripts read it as the unit's tag
    u32 creationTick = 0;
    Errand aside;

    // Modern vehicle movement; saved only while that rule is on.
    i32 modernLastX = 0, modernLastY = 0;
    i32 modernAnchorX = 0, modernAnchorY = 0;
    i16 modernGoalX = -1, modernGoalY = -1; // -1 asks for a new plan
    std::array<u8, 16> modernRouteX{}, modernRouteY{};
    u8 modernRouteLen = 0, modernRouteIndex = 0;
    i16 modernReplanTimer = 0;
};

// How often a modern vehicle has planned a way round a crowd since its last order. It never waits before it
// plans, so that this has the timer's place, also in saves.
constexpr i32& detours(Unit& unit) {
    return unit.waitTimer;
}
constexpr i32 detours(const Unit& unit) {
    return unit.waitTimer;
}

// Fights a unit or building that it was sent against.
constexpr bool attacksObject(UnitState state) {
    return state == UnitState::AttackUnit || state == UnitState::AttackBuilding;
}
constexpr bool attacksObject(const Unit& unit) {
    return attacksObject(unit.state);
}

// Fights what it was sent against: a unit, a building or a cell.
constexpr bool attacks(const Unit& unit) {
    return attacksObject(unit) || unit.state == UnitState::AttackTile;
}

// Drives to a refinery or a repair pad, wherever its way may have ended for now.
constexpr bool seeksDock(const Unit& u) {
    return u.state == UnitState::MovingToRefinery || u.state == UnitState::MovingToRepairPad;
}

// Drives to a place.
constexpr bool travels(const Unit& u) {
    return u.state == UnitState::Moving || u.state == UnitState::MovingToHarvest || seeksDock(u);
}

namespace modernflag {
inline constexpr u8 Stopping = 0x1;    // stays where it comes to rest
inline constexpr u8 RouteCut = 0x2;    // the route ends before the destination
inline constexpr u8 AvoidCrowd = 0x4;  // plans round all vehicles near by
inline constexpr u8 PullingOver = 0x8; // makes room for an oncoming vehicle
inline constexpr u8 KeepsRight = 0x10; // while it crosses to the cell of an oncoming unit
} // namespace modernflag
// After so many vain ones, a modern vehicle no longer tries a detour round one vehicle after the other.
inline constexpr int kFewDetours = 4;

// The template's `buildingClass`.
namespace buildingclass {
inline constexpr int Plain = 0; // power, research
inline constexpr int Radar = 1;
inline constexpr int ConstructionYard = 2;
inline constexpr int Refinery = 4;
inline constexpr int Silo = 5;
inline constexpr int RepairPad = 6;
inline constexpr int LightFactory = 7;
inline constexpr int HeavyFactory = 8;
inline constexpr int Barracks = 9;
inline constexpr int SecondHeavyFactory = 10; // becomes primary with the first, never by hand
inline constexpr int HighTechFactory = 11;
inline constexpr int SpareFactory = 12; // no known building
inline constexpr int Starport = 13;
inline constexpr int Wall = 14;
inline constexpr int Concrete = 15;
inline constexpr int Turret = 16;
inline constexpr int MissilePalace = 17; // palaces, by the special weapon they make
inline constexpr int SaboteurPalace = 18;
inline constexpr int StealthPalace = 19;

constexpr bool isFactory(int buildingClass) {
    return buildingClass >= LightFactory && buildingClass <= SpareFactory;
}

// The place of a class among a side's primary buildings (Side::primary); -1 for classes without one.
constexpr int primaryIndex(int buildingClass) {
    constexpr i8 kIndex[20] = {-1, -1, 0, -1, -1, -1, -1, 1, 2, 3, 4, 5, 6, 7, -1, -1, -1, 9, 10, 8};
    return buildingClass >= 0 && buildingClass < 20 ? kIndex[buildingClass] : -1;
}
// Whether a player may choose which building of the class is the primary one.
constexpr bool mayBeMadePrimary(int buildingClass) {
    return buildingClass != SecondHeavyFactory && primaryIndex(buildingClass) != -1;
}
} // namespace buildingclass

// Places in Side::primary.
namespace primary {
inline constexpr int ConstructionYard = buildingclass::primaryIndex(buildingclass::ConstructionYard);
inline constexpr int Starport = buildingclass::primaryIndex(buildingclass::Starport);
inline constexpr int MissilePalace = buildingclass::primaryIndex(buildingclass::MissilePalace);
} // namespace primary

// Bits of Building::flags; those not named come from the template.
namespace building {
inline constexpr u32 Repairing = 0x1;
inline constexpr u32 BuildingUp = 0x2;
inline constexpr u32 Selling = 0x4;
inline constexpr u32 SoldAtOnce = 0x8;
inline constexpr u32 Producing = 0x10;
inline constexpr u32 WorksOnce = 0x20;
inline constexpr u32 HasWorkingArt = 0x40;
inline constexpr u32 Primary = 0x80;
inline constexpr u32 MayBeSabotaged = 0x200;
inline constexpr u32 MayBeCaptured = 0x400;
inline constexpr u32 Hit = 0x1000;
inline constexpr u32 NoSurvivors = 0x2000;
inline constexpr u32 LeftAlone = 0x4000;    // computer players who defend their base do not attack it
inline constexpr u32 PartlyOnSand = 0x8000; // placed without full concrete
inline constexpr u32 StaysWhenDestroyed = 0x10000;
inline constexpr u32 RefundHalf = 0x20000;
inline constexpr u32 ReleaseSurvivors = 0x40000;
inline constexpr u32 SurvivorsReleased = 0x80000;
inline constexpr u32 Hidden = 0x100000;     // neither the building is drawn nor its ruin
inline constexpr u32 FullHealth = 0x400000; // health does not depend on concrete
inline constexpr u32 InfiltratorEntering = 0x1000000;
inline constexpr u32 Captured = 0x2000000;    // a computer player will sell it
inline constexpr u32 SaleOrdered = 0x4000000; // by a computer player, who so does it once
inline constexpr u32 Changing = BuildingUp | Selling;
} // namespace building

struct Building {
    u8 inUse = 0;
    bool selected = false;       // local
    bool selectedBackup = false; // local
    bool scriptSelected = false;
    u8 flash = 0; // local
    u32 slot = 0;
    u32 side = 0;
    u32 type = 0;
    i32 x = 0, y = 0; // 16.16 pixels of the picture's corner
    i32 targetCellX = 0, targetCellY = 0;
    i32 cellX = 0, cellY = 0;
    i32 rightCell = 0, bottomCell = 0;
    i32 scriptValue = 0; // only mission scripts touch it
    i32 turretFacing = 0;
    i32 health = 0;
    u32 flags = 0;
    i32 targetSlot = kNoSlot;
    UnitState state = UnitState::Idle;
    i32 targetSide = 0;
    u8 templ6 = 0; // turret turn wait
    u8 templ7 = 0; // reload countdown; a refinery's number of harvesters
    u8 deathTimer = 0;
    u8 smokeTimer = 0;
    u8 sellCountdown = 0;
    u8 animTick = 0;
    u8 sinceHit = 0xff; // 8-tick rounds
    u8 attackerSide = 0xff;
    i32 phaseTick = 0; // when the build-up or the sale began
    i32 creationTick = 0;
    u32 smokeEmitters = 0;
    u32 attackerSlot = kNoSlot;
    u8 mapMark = 0;    // set by the map; scripts read it as the building's tag
    u8 scriptByte = 0; // only mission scripts touch it
};

// Bits of a weapon's flag word, copied into its bullets.
namespace weapon {
inline constexpr u32 Arcs = 0x1;
inline constexpr u32 ChangesHeight = 0x2;
inline constexpr u32 LeavesTrail = 0x10;
inline constexpr u32 Homing = 0x20;
inline constexpr u32 Deviator = 0x40;
inline constexpr u32 CyclesFrames = 0x80;
inline constexpr u32 Falls = 0x100;
inline constexpr u32 Bounces = 0x400;
inline constexpr u32 FullRange = 0x800; // damages the ground under the second half of its flight
inline constexpr u32 StopsAtWalls = 0x1000;
} // namespace weapon

// Bits of Explosion::flags.
namespace explosion {
inline constexpr u32 Rises = 0x1;
inline constexpr u32 Delayed = 0x20;
inline constexpr u32 Blinks = 0x400;
inline constexpr u32 Hidden = 0x800; // this tick, while it blinks
inline constexpr u32 MovesOnce = 0x1000;
} // namespace explosion

struct Bullet {
    u8 inUse = 0;
    u8 weaponByte = 0;
    u8 scriptTag = 0;
    u32 slot = 0;
    u32 side = 0;
    i32 ticksLeft = 0;
    u32 flags = 0; // the weapon's flag word
    i32 dxStep = 0, dyStep = 0;
    i32 speed = 0;
    u32 sourceSlot = 0;
    u32 targetSlot = kNoSlot;
    u32 weapon = 0;
    i32 targetSide = -1;
    u16 targetX = 0, targetY = 0; // pixels
    i32 delay = 0;
    i32 x = 0, y = 0, z = 0;
    i32 vz = 0;
    i32 frame = 0, direction = 0, lastDirection = 0;
};

struct Explosion {
    u8 inUse = 0;
    u8 countdown = 0;
    u8 scriptTag = 0;
    u32 slot = 0;
    u32 side = 0;
    u32 type = 0;
    i32 frame = 0;
    u32 flags = 0;
    u32 attachedSlot = kNoSlot;
    i32 x = 0, y = 0, z = 0;
    i32 dx = 0, dy = 0;
};

enum class SlotKind : u8 { Free, Unit, Building, Bullet, Explosion };

struct ObjectLink {
    i32 next = -1;
    i32 prev = -1;
    SlotKind kind = SlotKind::Free;
};

// Crates and spice blooms.
enum class CrateType : u8 {
    Money,
    Explosion,
    RevealMap,
    ShroudMap,
    Units,
    Stealth,
    Empty,
    BloomSeed,
    BloomSmall,
    BloomMedium,
    BloomLarge,
    NoCrate,
};

struct Crate {
    u8 x = 0, y = 0;
    CrateType type = CrateType::Money;
    bool active = false;
    u8 stage = 0;
    u8 respawns = 0;
    i32 timer = 0;
};

} // namespace vyr::game
