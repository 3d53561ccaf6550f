// The whole deterministic state of one running game, and all that can be done to it. A world is plain
// data owned by value: it draws nothing, reads no files and starts no threads. It changes only through
// tick() and through the order functions, which append orders for the next tick. Two worlds built alike
// and given the same orders stay identical, on every machine and in every build.
//
// The class begins with what anyone may ask and order. Its state, which is there to be read, and the steps of
// the tick follow.
#pragma once

#include "formats/data/map_file.h"
#include "formats/data/mis_file.h"
#include "formats/data/rules_tables.h"
#include "formats/data/templates.h"
#include "game/computer/ai_state.h"
#include "game/missions/mission_events.h"
#include "game/world/angles.h"
#include "game/world/events.h"
#include "game/world/open_cells.h"
#include "game/world/orders.h"
#include "game/world/path_finder.h"
#include "game/world/route_queue.h"
#include "game/world/rules.h"
#include "game/world/scenario.h"
#include "game/world/side.h"
#include "game/world/unit_grid.h"

#include <array>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace vyr::game {

using formats::Special;

struct CoopPartnerSetup;
struct ShroudRef;

// One answer per cell of the 4 x 4 block of a placement test: row * 4 + column.
using PlacementCells = std::array<bool, 16>;

// A search for the nearest enemy of a side.
struct EnemySearch {
    int x = 0, y = 0; // pixels
    int side = 0;
    int weapon1 = -1, weapon2 = -1; // their reach is how far it looks; without the first it finds nobody
    u32 range = 0;                  // pixels, in place of that; it then looks for ground units alone
    bool seeCloaked = false;
    bool aircraft = false;    // also those that a weapon can hit
    bool worms = false;       // also these
    bool turretsOnly = false; // passes over other buildings
};
struct FoundEnemy {
    int x = 0, y = 0; // pixels
    int side = 0, slot = kNoSlot;
};

class World {
public:
    using Order = game::Order;
    using MisEvent = game::MisEvent;
    using MisCondition = game::MisCondition;
    using FormationEntry = game::FormationEntry;

    // ================================================================ What anyone may ask and order

    // An empty world: tests, previews, the start of a loaded game.
    World(int width, int height, const Rules& rules, int localSide);
    // A mission.
    World(const formats::MapFile& map, const formats::MisFile& mission,
          const formats::TileAtr& tileAttributes, const TileData& tileData, const Rules& rules, int localSide,
          int playAsSide, int difficulty);
    // A skirmish or a multiplayer game.
    World(const formats::MapFile& map, const formats::MisFile& mission,
          const formats::TileAtr& tileAttributes, const TileData& tileData, const Rules& rules,
          const SkirmishSetup& setup);

    // Carries out the orders and moves everything on by one step.
    void tick();

    // The map.
    bool onMap(int x, int y) const { return x >= 0 && y >= 0 && x < width && y < height; }
    // The cell, or null off the map.
    Cell* cellAt(int x, int y) { return onMap(x, y) ? &cells[cellIndex(x, y)] : nullptr; }
    const Cell* cellAt(int x, int y) const { return onMap(x, y) ? &cells[cellIndex(x, y)] : nullptr; }
    std::size_t cellIndex(int x, int y) const;
    u8 shroudOf(int side, int x, int y) const;
    bool canUnitUseSquare(int x, int y, const Unit& unit, int side, int mode) const;

    // What stands on it: orders.cpp, occupancy.cpp. Slots that hold nothing, and places without anybody, give
    // null.
    Unit* unit(int side, int slot);
    const Unit* unit(int side, int slot) const;
    Building* building(int side, int slot);
    const Building* building(int side, int slot) const;
    Unit* unitAt(int px, int py, int& side, int& slot);
    Unit* getUnitOnTile(int px, int py, int& side, int& slot, bool skipCloaked);
    const Unit* getUnitOnTile(int px, int py, int& side, int& slot, bool skipCloaked) const;
    Building* buildingAt(int x, int y, int& side, int& slot);
    const Building* buildingAt(int x, int y, int& side, int& slot) const;

    // The rules of its types.
    const formats::UnitTemplate& templateOf(const Unit& unit) const;
    const formats::BuildingTemplate& templateOf(const Building& building) const;
    int kindOf(const Unit& unit) const { return templateOf(unit).kind; }
    int classOf(const Building& building) const { return templateOf(building).buildingClass; }
    const formats::UnitTemplate& unitTemplate(int type) const { return templates().unit(type); }
    const formats::BuildingTemplate& buildingTemplate(int type) const { return templates().building(type); }
    const formats::WeaponTemplate& weaponTemplate(int weapon) const { return templates().weapon(weapon); }
    u32 weaponRange(int weapon) const { return weapon < 0 ? 0 : weaponTemplate(weapon).range; } // pixels

    // Sides.
    Side& sideOf(const Unit& unit) { return sides[unit.side & 7]; }
    // Does `side` fight `other`? The one answer for cursor, orders and fire alike.
    bool hostile(int side, int other) const;
    // A person plays the side on some machine of this game; advisor speech goes to these sides.
    bool isHuman(int side) const { return mpRules ? (humanMask >> (side & 7) & 1) != 0 : side == localSide; }
    bool aiActive(int side) const { return ai[static_cast<u32>(side) & 7][1] != 0; }
    int gameEndState(int side) const; // 0 playing, 1 won, 2 lost
    int gameEndState() const;         // of the local player
    bool ownsBuildingOfClass(int side, int buildingClass) const;
    int credits(int side) const;
    SideEconomy economy(int side) const;
    bool radarActive(int side) const;

    // What a side can build, and what it is building: build_lists.cpp, costs.cpp, placement.cpp,
    // starport.cpp.
    std::vector<BuildOption> buildableBuildings(int side) const;
    std::vector<BuildOption> buildableUnits(int side) const;
    std::vector<BuildOption> upgradableBuildings(int side) const;
    // As it will be once the orders that wait are carried out: in a pause they wait long, and whoever gave
    // them looks for them in the lists.
    Production productionAhead(int side) const;
    QueueState buildingQueue(int side) const;
    std::vector<QueueState> unitQueues(int side) const;
    QueueState unitQueueFor(int side, int type) const;
    QueueState upgradeQueue(int side) const;
    AutoQueueState autoQueueFor(int side, int type) const;
    int unitCost(int type, int side) const;
    int buildingCost(int type, int level, int side) const;
    bool canPlaceBuilding(int side, int type, int x, int y, PlacementCells* cells) const;
    bool canDeploy(int side, int unitSlot) const;
    bool starportOpen(int side) const;
    u8 starportBusy(int side) const;
    u32 starportPickedTotal(int side) const;
    std::vector<StarportOption> starportUnits(int side) const;

    // Standing orders: rally.cpp, attack_move.cpp.
    bool canHaveRallyPoint(int side, int slot) const;
    bool rallyPoint(int side, int slot, int& x, int& y) const;
    bool isAttackMoving(int side, int slot) const;

    // Orders. Each tests whether it makes sense now and only then appends it for the next tick; the answer
    // says whether it did. A click on the battlefield, in pixels: whatever the selected units can do there.
    SmartOrder smartOrder(int side, int px, int py, bool forceAttack, bool forceMove);
    // Units and turrets: orders.cpp, attack_move.cpp, commands.cpp.
    bool orderMove(int side, int slot, int x, int y);
    bool orderAttackMove(int side, int slot, int x, int y);
    int orderGroupAttackMove(int side, int x, int y);
    bool orderStop(int side, int slot);
    bool orderAttackUnit(int side, int slot, int targetSide, int targetSlot);
    bool orderAttackBuilding(int side, int slot, int targetSide, int targetSlot);
    bool orderAttackTile(int side, int slot, int x, int y);
    bool orderBuildingAttackUnit(int side, int building, int targetSide, int targetSlot);
    bool orderBuildingAttackBuilding(int side, int building, int targetSide, int targetSlot);
    bool orderGuardSelected(int side);
    bool orderScatterSelected(int side);
    bool orderRetreatSelected(int side);
    bool orderDeploy(int side, int unit);
    bool orderRepairUnit(int side, int unit, int pad);
    int orderRepairModeUnit(int side, int x, int y); // the unit's type, -1 for none
    bool orderDockAtRefinery(int side, int unit, int building);
    bool orderEnterBuilding(int side, int building);
    bool orderSpecialWeapon(int side, int kind, int x, int y);
    // Buildings: commands.cpp, rally.cpp.
    bool orderPlaceBuilding(int side, int type, int x, int y);
    bool orderSellBuilding(int side, int building);
    bool orderRepairBuilding(int side, int building);
    bool orderSetPrimary(int side, int building);
    bool orderSetPrimarySelected(int side);
    bool orderPrimaryClick(int side, int x, int y);
    bool orderSetRallyPoint(int side, int slot, int x, int y);
    bool orderClearRallyPoint(int side, int slot);
    // Production: commands.cpp, starport.cpp.
    bool orderBuildBuilding(int side, int type);
    bool orderCancelBuilding(int side, int type);
    bool orderBuildUnit(int side, int type);
    bool orderCancelUnit(int side, int type);
    bool orderUpgrade(int side, int group);
    bool orderCancelUpgrade(int side, int type);
    bool orderAutoAdd(int side, int type, int count);
    bool orderAutoInfinite(int side, int type);
    bool orderAutoRemove(int side, int type);
    bool orderStarportPick(int side, int type);
    bool orderStarportUnpick(int side, int type);
    bool orderStarportPurchase(int side);
    bool orderStarportCancel(int side);
    // Cheats: see cheats.cpp below.

    // ================================================================ State
    // "Local" members may differ between the peers of one game and stay out of what they compare.

    struct RouteCell {
        i32 cost = 0;  // of the best way there so far
        u16 stamp = 0; // the search that the rest belongs to
        i8 enter = 0;  // what entering the cell costs beside the step itself; -1: it cannot be entered
        i8 from = -1;  // the direction of the step that leads there
    };

    u8 rallyEnabled = 1;
    i32 difficulty = 1; // 0 easy, 1 normal, 2 hard
    u8 skirmish = 0;
    i32 width = 0, height = 0;
    std::vector<Cell> cells; // row by row
    std::array<Side, kSides> sides;
    // How side a regards side b: 0 allied, 1 hostile, 2 neutral until one harms the other.
    std::array<std::array<u8, kSides>, kSides> alliance{};
    u32 ticks = 0; // run so far
    u32 seed = 1;
    Rules rules;
    i32 localSide = 0; // the same on every peer; only viewSide differs
    u8 poolsGrow = 0;
    i32 groupOrderLimit = 64; // 0: no limit
    std::vector<Order> pending;
    PathFinder pathFinder;

    std::vector<SoundEvent> sounds;
    std::vector<SoundEvent> uiSounds;
    std::vector<ShotEvent> shots;
    i32 shakeTicks = 0;
    i32 replyType = -1;               // local
    i32 replyPending = 0;             // local
    std::array<u8, 4> localLatches{}; // the local side's: [0] low money, [1] radar announced
    i32 revealCursor = 0;
    i32 shakeOffset = 0;

    std::vector<MisEvent> events;
    std::vector<MisCondition> conditions;
    std::vector<MissionMessage> messages;
    i32 missionTimer = -1;
    u8 won = 0, lost = 0;
    u8 gameDecided = 0, endAnnounced = 0;
    std::array<u8, kSides> hasBuildings{};
    std::array<u8, kSides> hasUnits{};
    std::array<u8, kSides> hasObjects{}; // refreshed together with hasUnits
    std::array<i32, kSides> deadOrder{-1, -1, -1, -1, -1, -1, -1, -1};
    i32 deadCount = 0;
    i32 playAsSide = -1;
    u8 playAsEnd = 0; // a bit per side seen both hostile and present

    u8 mpRules = 0;
    u8 humanMask = 0;
    std::array<std::vector<u8>, kSides> shroud;
    std::array<u8, kSides> noMoneyLatch{};
    std::array<u8, kSides> powerLatches{};
    std::array<u8, kSides> sideOutcome{}; // 1 won, 2 lost
    std::array<u8, kSides> sideEndState{};
    u32 mpRuleBits = 0;
    u8 coopPartner = 255;
    i32 viewSide = -1;            // local; negative: the local side
    bool viewShroudShown = false; // the cells hold the viewed side's shroud, for a frame (swapViewShroud)
    std::array<AiBlock, kSides> ai{};

    std::vector<PathPoint> startPositions;
    std::vector<u8> startTaken;
    std::array<Crate, 30> crates{};
    std::vector<Particle> particles;
    i32 particleCount = 0;
    i32 crateTarget = 0;
    u8 wormsEnabled = 0;
    std::array<i32, kSides> sideColours{-1, -1, -1, -1, -1, -1, -1, -1};
    CheatState cheats;
    i32 nextReinforcementId = 1;
    std::vector<RallyPoint> rallyLinks;
    std::vector<RallyPending> rallies;
    std::vector<AttackMove> attackMoves;

    u8 modernMovement = 0, buildTopRow = 0, starportRetry = 0, modernAi = 0;
    std::array<ModernAiState, kSides> modernArmies{};
    std::vector<i32> modernVehicleIndex; // per cell: (side << 16 | slot) + 1, 0 for none
    i32 modernCrowd = 1000;     // among more vehicles than this, long routes are planned with less care
    bool modernCrowded = false; // whether there are; found anew with the index
    std::vector<FormationEntry> formationEntries;
    // Scratch of the route planner, kept for its memory; not part of the state.
    CellBits withinReach;  // for the last vehicle of this tick that had to look far for a way,
    u64 withinReachOf = 0; // and for all with its rights of way; 0: there was none
    std::vector<RouteCell> routeCells;
    u16 routeStamp = 0;
    RouteQueue routeOpen;
    std::vector<i32> routePath;

    ExtMission mission;
    CameraRequest cameraRequest;
    std::string missionText;

    // Scratch of the tick, no part of the state.
    UnitGrid unitGrid;
    OpenCells openCells;
    std::vector<u64> blastTargets;

    // ================================================================ Steps of the tick
    // What the tick consists of, for the simulation itself, scripts and computer players: grouped by the file
    // that defines them.

    // ---------------------------------------------------------------- Everywhere

    const formats::Templates& templates() const { return *rules.templates; }
    const formats::Vars& vars() const { return *rules.gameRules; }
    // A special byte of the templates file, or entry `index` of a list of them.
    int special(Special what, int index = 0) const { return templates().special(what, index); }
    int unitTypeCount() const;     // types the game data fills, at most kUnitTypes
    int buildingTypeCount() const; // at most kBuildingTypes
    // The template a house uses for a unit or building id; -1 for none.
    int unitFor(int id, int house) const;
    int buildingFor(int id, int house) const;
    // The one random generator: advances `seed` once and returns 0..32767. A caller that wants other
    // bits of the same draw reads `seed` afterwards.
    int draw() {
        seed = seed * 214013u + 2531011u;
        return static_cast<int>((seed >> 16) & 0x7fff);
    }
    // To be called after any change of who or what stands on a cell or may enter it.
    void cellChanged(const Cell& cell) {
        openCells.changed(static_cast<std::size_t>(&cell - cells.data()), cell.flags);
    }

    // ---------------------------------------------------------------- construction.cpp

    void initSides(const formats::MisFile* mission);
    void initEconomy(bool reveal);

    // ---------------------------------------------------------------- map_objects.cpp

    void spawnMapObjects(const formats::MapFile& map, const formats::TileAtr& tileAttributes,
                         const TileData& tileData, const SkirmishSetup* setup);
    int addUnit(int side, int type, int x, int y, int destX, int destY, int subX, int subY);
    int addBuilding(int side, int type, int x, int y, bool initial, bool noFreeHarvester, bool keepYardStill);
    void addConcrete(int side, int buildingType, int x, int y, u32 mask);
    void buildingConcreteCount(int type, int x, int y, int& need, int& have);
    void markBuildingTiles(int side, int type, int x, int y);
    void updateSpiceInRegion(int x0, int y0, int x1, int y1);
    bool unitNamed(int type, std::string_view name) const; // by the name in the templates file
    u32* linearCellFlags(int x, int y);

    // ---------------------------------------------------------------- orders.cpp

    void processOrder(const Order& order);
    void produce(const Order& order);
    void processBuildingAttackOrder(const Order& order);
    void specialWeapon(int side, int kind, int x, int y);
    static void sendTo(Unit& unit, int x, int y);
    void sendInFormation(Unit& unit, int x, int y);
    // The one way an order changes a unit's state; false when the unit refuses.
    bool unitAdjustState(Unit& unit, UnitState state);
    static void putOrderAside(Unit& unit);
    void orderWhenOut(Unit& told, const Order& order);
    const Building* selectedBarrelBuilding(int side) const;
    void discardPendingOrders();
    int unitHeading(const Unit& unit) const;

    // ---------------------------------------------------------------- smart_order.cpp

    // The selected units an order goes to, at most groupOrderLimit of them.
    std::vector<int> orderGroup(int side) const;
    void armReply(int side);

    // ---------------------------------------------------------------- tick.cpp

    void modelUpdate();
    void updateParticles();

    // ---------------------------------------------------------------- events.cpp

    void playSound(int sound, int x, int y);
    void playNamed(const char* name, int variant, int x, int y);
    void playSoundIfVisible(int sound, int px, int py);
    void playSoundFor(int side, int sound, int x, int y);
    void playNamedFor(int side, const char* name, int variant, int x, int y);
    void vessen(int side, const char* cue, bool always, int throttle, int prio);
    void speech(const char* name, bool always, int throttle, int prio);
    void uiVessen(int side, const char* cue, bool always);
    void addParticle(float x, float y, float vx, float vy, u32 life, u16 tile, int tileX, int tileY);
    void decayFlicker(); // once per drawn frame
    void updateScreenShake();

    // ---------------------------------------------------------------- unit_states.cpp

    bool updateUnit(Unit& unit); // false: the slot is to be freed
    void freeUnit(Side& side, Unit& unit);
    void freeBuilding(Side& side, Building& building);
    void forget(int side, int slot);
    void restartInState(Unit& unit, UnitState state);
    void updateIdle(Unit& unit);
    void updateGuarding(Unit& unit);
    void updateLeavingBuilding(Unit& unit);
    void updateMovingAway(Unit& unit);
    void updateSelfdestruct(Unit& unit);
    void updateMovingToRepairPad(Unit& unit);
    void updateRepairing(Unit& unit);
    void updateLeavingRepairPad(Unit& unit);
    bool updateDead(Unit& unit);
    bool zazivUvurFlight(Unit& unit);
    void launchZazivUvur(int side, int x, int y);
    static constexpr int kBombers = 3; // come at a time
    void launchOrnithopters(int side, int fromX, int fromY, int targetX, int targetY);
    void homeViewPosition(int side, int& x, int& y) const;

    // ---------------------------------------------------------------- worms.cpp

    void updateWormWandering(Unit& unit);
    void updateWormEating(Unit& unit);
    void updateWormSleeping(Unit& unit);
    void updateThumper(Unit& unit);
    bool findThumper(int x, int y, int& outX, int& outY);
    bool findVehicleOnSand(int x, int y, int& outX, int& outY) const;
    void wormDust(int px, int py);

    // ---------------------------------------------------------------- ground_movement.cpp

    bool moveUnit(Unit& unit); // false only when it stood on its destination
    void getNextSquare(Unit& unit);
    bool moveUnitSimple(Unit& unit, bool clearOld, bool markNew);
    bool findFreeAdjacentSquare(int x, int y, const Unit& unit, int side, int& outX, int& outY,
                                int mode) const;
    void askUnitsOnTileToMoveAway(const Unit* asker, int x, int y);
    void crushCheck(Unit& infantry);
    void crushInfantry(Unit& infantry, int crusherSide, int crusherSlot);
    void leaveCell(const Unit& unit, int x, int y, int spot);
    void leaveCells(const Unit& unit); // all that it holds
    void reserveCell(Unit& unit, bool mark);
    void storeRoute(Unit& unit, const PathPoint* steps, int count);
    static int stepTicks(const Unit& unit, int& speed);
    void startStep(Unit& unit);

    // ---------------------------------------------------------------- passing.cpp

    bool changePlaces(Unit& asker, int x, int y);
    bool passWhoeverWaits(Unit& unit);
    bool passOncoming(Unit& unit);
    static bool modernCross(Unit& unit);
    static void countDelay(Unit& unit, int ticksLost);
    static void pressOnFromHere(Unit& unit);
    bool pressesOn(const Unit& unit) const;
    bool yieldsDock(const Unit& unit) const;
    u16 nextSearch(); // of those that mark cells in routeCells
    void forgetJourney(Unit& unit);
    void attackBlocker(Unit& unit, int x, int y);
    bool seekFiringPlace(Unit& unit);
    bool closesUp(Unit& unit);
    bool makesRoom(Unit& unit);
    static bool modernToMiddle(Unit& unit);
    void endStep(Unit& unit);
    bool findShortestWay(Unit& unit);
    bool pressOn(Unit& unit, int& x, int& y);
    bool modernPressOn(Unit& unit);

    // ---------------------------------------------------------------- crates.cpp

    void updateCrates();
    void spawnRandomCrate();
    void placeCrate(int x, int y, u32 timer, int type, int stage, int respawns);
    int freeCrateIndex() const;
    int crateTypeAt(int x, int y, int& index) const;
    int getCrateFromMap(int x, int y);
    void recycleCrate(int index);
    bool pickupCrate(Unit& unit);
    void spiceMound(int x, int y, int radius);
    void makeUnitsStealthInRange(int x, int y, int side);
    void unitCrate(const Unit& taker, int x, int y);

    // ---------------------------------------------------------------- shroud.cpp

    ShroudRef shroudRef(int side);
    u8 circleMask(int radius, int row, int column) const;
    void revealCircleOf(int side, int x, int y, int radius);
    void revealCircle(int x, int y, int radius);
    void updateShroudInRegionOf(int side, int x0, int y0, int x1, int y1);
    void updateShroudInRegion(int x0, int y0, int x1, int y1);
    void revealBuildingType(int side, int type, int x, int y);
    void revealUnitsSlice();
    void revealUnitsSliceOf(int viewer, int slice);
    void revealTilesSeenByBuildingsAndUnits(int side);
    void revealMap();
    void revealMap(int side);
    void shroudMap(int side);
    // Puts what the viewed side has explored into the cells, to be drawn; the next call puts it back.
    void swapViewShroud();

    // ---------------------------------------------------------------- occupancy.cpp

    // Whether no wall or building lies on the straight way between two cells, whoever stands there.
    bool openGround(int x0, int y0, int x1, int y1, const Unit& unit) const;
    Unit* getNextUnitOnTile(int x, int y, int side, int& slot);
    bool unitOccupiesTile(const Unit& unit, int x, int y) const;
    bool buildingOccupiesTile(const Building& building, int x, int y) const;
    bool unitIsMoving(const Unit& unit) const;
    bool unitIsHiddenStealth(const Unit& unit) const;
    bool unitCanTakeOrders(const Unit* unit, bool airliftOk) const;
    std::pair<int, double> getSpeed(const Unit& unit) const;
    std::pair<int, double> stepSpeed(const Unit& unit) const;
    bool rotateBody(Unit& unit, int facing); // true while it was not yet facing that way
    void rotateTurret(Unit& unit, int facing);
    bool rotateFlyerBody(Unit& unit, int facing); // true when already facing that way
    void setInfantryAnim(Unit& unit, int animState);
    void advanceInfantryAnim(Unit& unit);
    void idleTurretWander(Unit& unit);
    static void setInfantryState(Unit& unit, int animState);
    static int infantryAnimStart(int animState); // its first frame

    // ---------------------------------------------------------------- modern_movement.cpp

    bool isModernVehicle(const Unit& unit) const;
    void modernIndexVehicles();
    const Unit* modernVehicleAt(int x, int y) const;
    bool modernStaticPass(int x, int y, const Unit& unit) const;
    int modernUnitCellCost(int x, int y, const Unit& unit) const;
    bool modernLineClear(const Unit& unit, i32 fromX, i32 fromY, i32 toX, i32 toY) const;
    bool modernPlan(Unit& unit);
    bool modernPickFreeGoal(Unit& unit);
    bool modernAttackApproach(const Unit& unit, int targetX, int targetY, int& outX, int& outY) const;
    bool modernWantsStop(const Unit& unit) const;
    void modernEnterCell(Unit& unit, int x, int y);
    bool modernGoalTaken(int x, int y, const Unit& unit, bool onlyMoving) const;
    static void clearModernSteering(Unit& unit);
    bool modernNearCellCentre(const Unit& unit) const;

    // ---------------------------------------------------------------- modern_formations.cpp

    void applyModernFormations();

    // ---------------------------------------------------------------- modern_steering.cpp

    bool moveUnitModern(Unit& unit); // false when it has stopped for good
    bool modernPullOver(Unit& unit, const Unit& other);
    bool modernMovingVehicleNear(const Unit& unit) const;
    static bool modernCanYield(const Unit& unit);
    static bool modernLeave(Unit& unit, bool result);
    static bool modernStop(Unit& unit, int x, int y, bool result);

    // ---------------------------------------------------------------- weapons.cpp

    int warheadVersus(int weapon, int armour) const; // per cent
    int warheadRadius(int weapon) const;             // pixels
    ArtSize buildingFrameSize(int art, int frame) const;
    ArtSize buildingImageSize(const Building& building) const;
    void closestBuildingTile(int x, int y, const Building& building, int& cx, int& cy) const;
    int closestBuildingTileManhattan(const Building& building, int x, int y, int& cx, int& cy) const;
    bool canUnitAttackTile(const Unit& unit, int x, int y, bool air) const;
    bool canBuildingAttackTile(const Building& building, int x, int y, bool air) const;
    bool isBuildingInRange(const Building& shooter, const Building& target, int& cx, int& cy) const;
    bool unitTileOccupiedByBuilding(const Unit& unit) const;
    std::optional<FoundEnemy> findNearestEnemy(const EnemySearch& search) const; // a unit
    std::optional<FoundEnemy> findNearestEnemyBuilding(const EnemySearch& search) const;
    int newBestBullet(int weapon1, int weapon2, u32 distance2, int targetSide, int targetSlot,
                      SlotKind targetKind) const;
    void fireAt(Unit& unit, int px, int py, int targetSide, int targetSlot, SlotKind targetKind);
    bool unitAutoTarget(Unit& unit);
    bool attackUnit(Unit& unit); // the three: false when the target is gone
    bool attackBuilding(Unit& unit);
    bool attackTile(Unit& unit);
    bool unitDecloak(Unit& unit);
    bool unitCloak(Unit& unit);
    bool enemyNearStealth(int x, int y, int side, int radius) const;
    void updateStealth(Unit& unit);

    // ---------------------------------------------------------------- bullets.cpp

    int explosionCount() const;
    const formats::ExplosionTemplate& explosionTemplate(int type) const;
    int animationFrames(int type) const;
    int animationFlags(int type) const;
    int projectileDirections(int weapon) const;
    int addExplosion(int side, int type, int px, int py, i32 z = 0, u32 flags = 0, int delay = 0, i32 dx = 0,
                     i32 dy = 0);
    bool updateExplosion(Explosion& explosion); // false when it has ended
    int addBullet(int side, int weapon, int delay, int sourceSlot, int fromX, int fromY, int toX, int toY,
                  int targetSlot, int targetSide);
    bool updateBullet(Bullet& bullet); // false when it has ended

    // ---------------------------------------------------------------- capture.cpp

    Unit* changeUnitOwner(int from, int to, int slot, bool keepState);
    bool captureBuilding(int from, int to, int slot);
    void updateInfiltrating(Unit& unit);
    bool deviatedOwnerAlive(const Unit& unit) const;
    void breakAlliance(int a, int b);

    // ---------------------------------------------------------------- rally.cpp

    void setRallyPoint(int side, int slot, int x, int y);
    void rallyUnitLeft(int side, int unitSlot, const Building& building);
    void updateRally();

    // ---------------------------------------------------------------- attack_move.cpp

    void processAttackMoveOrder(const Order& order);
    void cancelAttackMove(int side, int slot);
    void updateAttackMoves();
    bool attackMoveAcquire(Unit& unit, AttackMove& entry);

    // ---------------------------------------------------------------- multiplayer_rules.cpp

    void setHumanSides(u8 mask, bool reveal);
    void setMpRules(u32 bits);
    void applyMpRules();
    bool orderAllowed(const Order& order) const;
    void surrender(int side);
    void aiTakeover(int side);
    bool hostileToHuman(int side) const;
    void applyTeams(const SkirmishSetup& setup, int humans);
    void assignSkirmishColours(const std::array<i32, kSides>& colours, int count);

    // ---------------------------------------------------------------- damage.cpp

    void damageTiles(int px, int py, i32 z, int weapon, int attackerSide, int attackerSlot, bool deviator);
    void destroyBuilding(Building& building, bool surrendered);
    void destroyUnit(Unit& unit);
    void releaseSurvivors(Building& building);
    bool getRandomAdjacentTileExt(int& x, int& y);

    // ---------------------------------------------------------------- buildings.cpp

    bool updateBuilding(Building& building); // false: the slot is to be freed
    void rotateBuildingTurret(Building& building, int facing);
    void buildingFireAt(Building& building, int px, int py, int targetSide, int targetSlot,
                        SlotKind targetKind);
    bool buildingAutoTarget(Building& building);
    bool buildingAttackUnit(Building& building);
    bool buildingAttackBuilding(Building& building);
    void removeBuildingFromMap(Building& building);
    void placeBuildingSkirt(int x, int y, int type);
    void removeBuildingSkirt(int x, int y, int type);
    void reassignPrimary(Side& side, const Building& building);

    // ---------------------------------------------------------------- economy.cpp

    void updateCashDrip(Side& side);
    void updateStorage();
    void updatePower();
    void powerSpeech(int side);
    void updateBuildingRepair();

    // ---------------------------------------------------------------- harvesting.cpp

    u32 getRefineryIndex(int side);
    Building* nearestBuildingWithBehaviour(int x, int y, int side, int buildingClass, int& outX, int& outY);
    void refineryDock(const Building& building, int& outX, int& outY) const;
    bool betterSpiceNearby(int& x, int& y) const;
    bool findNearestSpice(const Unit& unit, int& outX, int& outY) const;
    bool findDriveOnTileNear(int side, int& x, int& y) const;
    bool nearestFreeTile(int& x, int& y, int radius) const;
    void harvesterAirliftCheck(Unit& unit);
    bool airliftRequestPoint(const Unit& unit) const;
    int pickupQueuePos(const Side& side, const Unit& unit) const;
    bool addToPickupQueue(Side& side, Unit& unit, int entry, int value);
    void airliftRequested(Unit& unit);
    void updateMovingToHarvest(Unit& unit);
    void updateHarvesting(Unit& unit);
    void updateMovingToRefinery(Unit& unit);
    void updateEnteringRefinery(Unit& unit);
    void updateUnloadingSpice(Unit& unit);
    void updateLeavingRefinery(Unit& unit);
    void updateAwaitingAirlift(Unit& unit);
    int pickupEntryFor(const Side& side, const Unit& carryall) const;
    void updatePickupQueue(Side& side);
    void harvestCell(Cell& cell);

    // ---------------------------------------------------------------- deliveries.cpp

    bool queueDelivery(Side& side, int x, int y, int type, int method, int value);
    int carryallEntryPoint(int& x, int& y, int margin) const;
    int edgeEntryPoint(int& x, int& y, int edge) const;
    void updateDeliveries(Side& side);
    void frigateSpeech(Side& side, const Delivery& delivery);
    bool carryallDrop(Unit& flyer);
    void markFlyer(int x, int y, bool over);
    bool flyUnit(Unit& unit, bool circling); // false when it has arrived
    void updateCarryallIdle(Unit& unit);
    void updateFlyingDown(Unit& unit);
    void updateFlyingUp(Unit& unit);
    void dragCargo(Unit& unit);
    bool endAirlift(Unit& unit);
    void leaveRequest(const Unit& carryall);

    // ---------------------------------------------------------------- starport.cpp

    void initStarport(Side& side);
    void updateStarport(Side& side);
    void starportLost(Side& side);
    bool starportRefund(Production& own) const;
    const char* starportPick(Production& own, int type) const;
    const char* starportUnpick(Production& own, int type) const;
    const char* starportPurchase(Production& own) const;
    const char* starportCancel(Production& own) const;

    // ---------------------------------------------------------------- costs.cpp

    const RulesExt& rulesExt() const;
    int difficultyCostPercent(int side) const;
    int difficultySpeedPercent(int side) const;
    int unitBuildSpeedPercent(int type, int side) const;
    int buildingBuildSpeedPercent(int side) const;
    int sideVersionOfUnit(int side, int group, bool skipListed) const;
    int sideVersionOfBuilding(int side, int group, bool skipListed) const;

    // ---------------------------------------------------------------- build_lists.cpp

    void updateIcons(int side);
    bool canUnitBeBuilt(const Production& own, int type, bool specialsAlways) const;
    bool canSideUpgradeGroup(int side, int group) const;

    // ---------------------------------------------------------------- production.cpp

    // Orders of production change nothing but `own`, a side's or a copy of it, and answer what the advisor
    // says of them, null for nothing; so do those of the queue and the starport.
    const char* buildingPick(Production& own, int type) const;
    const char* buildingCancel(Production& own, int type) const;
    const char* unitPick(Production& own, int type) const;
    const char* unitCancel(Production& own, int type) const;
    const char* upgradePick(Production& own, int group) const;
    const char* upgradeCancel(Production& own, int type) const;
    const char* cancelProduction(Production& own, ProductionSlot& slot, int price) const;
    void advise(int side, const char* cue);
    void autoPickSpecialWeapons();
    void updateProduction();
    bool productionStep(int side, ProductionSlot& slot, int step, int cost, bool narrow);
    void productionAdvisories(int side);
    void refundProduction(Production& own, ProductionSlot& slot, int price) const;
    int nextUpgradeCost(int side, int type) const;
    const char* trainingWord(int type) const;
    Building* findUnitExitBuilding(int type, int side, int& x, int& y, int& toX, int& toY, bool needFreeExit);
    void restFactory(int type, int side);
    void clearExit(int type, int side);

    // ---------------------------------------------------------------- auto_queue.cpp

    const char* autoAdd(Production& own, int type, int count) const;
    const char* autoInfinite(Production& own, int type) const;
    const char* autoRemove(Production& own, int type) const;
    void updateAutoQueue(int side);
    bool canBeQueued(int type) const; // a unit type that is no special weapon

    // ---------------------------------------------------------------- placement.cpp

    bool footprintFree(int type, int x, int y) const;
    void placeBuilding(int side, int type, int x, int y);
    bool canDeployMcv(int side, int unitSlot) const;
    void updateDeploying(Unit& unit);
    void setBuildingAsPrimary(int side, int buildingSlot);
    void sellBuilding(int side, int buildingSlot);
    bool findBestBasePosition(int side, int& x, int& y) const;

    // ---------------------------------------------------------------- commands.cpp

    bool append(Order order); // the one way into `pending`; always true

    // ---------------------------------------------------------------- cheats.cpp

    bool orderCheatSetCredits(int side, int amount);
    bool orderCheatAddCredits(int side, int amount);
    bool orderCheatTechLevel(int side, int level);
    bool orderCheatBuildingOverride(int side, int type, BuildOverride value);
    bool orderCheatUnitOverride(int side, int type, BuildOverride value);
    bool orderCheatResetOverrides(int side);
    bool orderCheatDeliver(int side, int type, int count);
    bool orderCheatRevealMap(int side);
    bool orderCheatInstantBuild(int side, bool on);
    bool orderCheatSpawnUnit(int side, int type, int x, int y, int count);
    bool orderCheatSpawnBuilding(int side, int type, int x, int y, bool flag);
    bool orderCheatReinforce(int side, std::span<const u8> types, u32 delay, int x, int y, int edge);
    bool orderCheatCancelReinforcement(int id);
    BuildOverride buildingOverride(int side, int type) const;
    BuildOverride unitOverride(int side, int type) const;
    int cheatDeliveriesPending(int side) const;
    bool canCheatSpawnBuilding(int type, int x, int y, PlacementCells* cells) const;
    bool cheatDeliveryTarget(int side, int& x, int& y) const;
    void applyBuildOverrides(int side);
    bool cheatProductionNoFactory(int side, ProductionSlot& slot);
    void processCheatOrder(const Order& order);
    void updateCheats();
    bool freePassableGround(int x, int y) const;

    // ---------------------------------------------------------------- ../missions/events.cpp

    void loadMissionEvents(const formats::MisFile& mission);
    void checkEvents();
    void executeEvent(const MisEvent& event);
    bool evaluateExists(int side, bool units);
    void evaluateAllExists();
    int startReinforcement(int side, int x, int y, const u8* types, int count, int tag, int method);
    void returnCredits(Production& own, int amount) const;

    // ---------------------------------------------------------------- ../missions/outcome.cpp

    void updateGameEnd();
    void missionOutcome(bool won);
    void setDeadOrder();
    void playerDefeated(int side);
    void resetEnemyForSide(int side, int enemy);
    void setRelation(int side, int other, u8 relation); // as a mission's script has it
    void uncloakRemainingStealthUnit();
    void decideSkirmish();
    bool sidePresent(int side) const;

    // ---------------------------------------------------------------- ../missions/play_as.cpp

    void setupPlayAs(const formats::MisFile& mission);
    void checkPlayAsEnd();
    bool playAsHostile(int side) const;
    // The side a mission is written for: the player's, or the one the player left to the computer.
    int playerSide() const { return playAsSide >= 0 ? playAsSide : localSide & 7; }

    // ---------------------------------------------------------------- ../missions/ext_runner.cpp

    void extLoad(const formats::MisFile& mission);
    void extInitMap(const formats::MapFile& map, const formats::TileAtr& tileAttributes);
    void extCheckEvents();

    // ---------------------------------------------------------------- ../missions/coop_partner.cpp

    void coopAddPartner(const CoopPartnerSetup& setup);
    void coopScaleEnemies();
    void coopHarvesterReplacement();
    bool buildingsExistFor(int side) const;
    bool unitsExistFor(int side) const;

    // ---------------------------------------------------------------- ../computer/ai_block.cpp

    void aiInit(const formats::MisFile* mission);
    void aiDefaults(int side);

    // ---------------------------------------------------------------- ../computer/ai_controller.cpp

    void aiUpdate(int side);
    void aiActivate(int side);
    void aiDeliveryDone(int side, int delivery);
    void aiBuildingLost(const Building& building);
    int aiBestSideToAttack(int side);

    // ---------------------------------------------------------------- ../computer/modern_army.cpp

    void modernAiUpdate(int side);
    void modernAiRelease(int side);
    bool modernAiSkipsHarvester(const Unit& unit, const Unit& target) const;
    int modernWaveSize(int difficulty) const;
    bool retargetAttackMove(int side, int slot, int x, int y);
};

// Where a side's shroud bytes live: in the cells (the local side), in bytes of its own, or nowhere.
struct ShroudRef {
    Cell* cells = nullptr;
    u8* bytes = nullptr;

    explicit operator bool() const { return cells || bytes; }
    u8& operator[](int index) const {
        return cells ? cells[static_cast<u32>(index)].shroudByte : bytes[static_cast<u32>(index)];
    }
};

inline std::size_t World::cellIndex(int x, int y) const {
    return static_cast<std::size_t>(y) * static_cast<std::size_t>(width) + static_cast<std::size_t>(x);
}
inline const formats::UnitTemplate& World::templateOf(const Unit& unit) const {
    return unitTemplate(static_cast<int>(unit.type));
}
inline const formats::BuildingTemplate& World::templateOf(const Building& building) const {
    return buildingTemplate(static_cast<int>(building.type));
}
inline bool World::hostile(int side, int other) const {
    return alliance[static_cast<u32>(side) & 7][static_cast<u32>(other) & 7] == 1;
}

} // namespace vyr::game
