// One computer player. The controller is made for each call and keeps nothing between calls: all it
// knows lives in the side's block, the world and the side. It acts only by appending orders.
//
// The functions are grouped by the file that defines them.
#pragma once

#include "game/computer/ai_fields.h"
#include "game/world/world.h"

#include <bitset>

namespace vyr::game {

// The charge (`cloakCounter`) with which a saboteur can vanish.
inline constexpr int kFullyHidden = 160;

class AiController {
public:
    AiController(World& w, int s)
        : world(w), side(s & 7), block(w.ai[static_cast<u32>(s & 7)]), own(w.sides[static_cast<u32>(s & 7)]),
          templates(w.templates()) {}

    World& world;
    int side;
    AiBlock& block;
    Side& own;
    const formats::Templates& templates;

    // ---------------------------------------------------------------- Small helpers, used everywhere

    template<class T> T get(AiField<T> field, int index = 0) const { return readField(block, field, index); }
    template<class T> void set(AiField<T> field, std::type_identity_t<T> value, int index = 0) {
        writeField(block, field, value, index);
    }
    u32 money() const { return static_cast<u32>(own.credits) + static_cast<u32>(own.spice); }
    // Buildings of a group; "none" counts 0.
    int owned(int buildingGroup) const {
        return buildingGroup >= 0 && buildingGroup < kBuildingTypes
                   ? own.groupCount[static_cast<u32>(buildingGroup)]
                   : 0;
    }
    int ownedRefineries() const { return owned(world.special(Special::RefineryGroup)); }
    // Orders go to the selected units, so selecting is how a step says who is meant.
    void clearSelection() {
        for (Unit& unit : liveUnits(own)) unit.selected = false;
    }
    void selectOnly(Unit& unit) {
        clearSelection();
        unit.selected = unit.state != UnitState::Dead;
    }
    bool isFriend(int other) const { // itself, too
        return other == side || world.alliance[static_cast<u32>(side)][static_cast<u32>(other)] == 0;
    }
    bool armed(const Unit& unit) const { return world.templateOf(unit).primaryWeapon != -1; }
    // One order for each selected unit that `takes` accepts, for 64 of them at most.
    template<class F>
    void orderSelected(OrderType type, int x, int y, int targetSide, int targetSlot, F takes) {
        int left = 64;
        for (const Unit& unit : liveUnits(own)) {
            if (!unit.selected || unit.state == UnitState::Dead || !takes(unit)) continue;
            world.append({.type = type,
                          .side = side,
                          .slot = static_cast<int>(unit.slot),
                          .x = x,
                          .y = y,
                          .targetSide = targetSide,
                          .targetSlot = targetSlot});
            if (--left == 0) return;
        }
    }
    // One random draw, even when the spread is 0: somewhere in -spread + 1 .. spread.
    int drawSpread(int spread) {
        const int drawn = world.draw();
        return spread ? spread - drawn % (2 * spread) : 0;
    }

    // ---------------------------------------------------------------- ai_block.cpp

    // What the block says of a group or an area. Numbers beyond the last one, such as that of units without a
    // group, reach into the next sides' blocks: these may be read, but are never written.
    template<class T> int get(int group, GroupField<T> field) const;
    template<class T> void set(int group, GroupField<T> field, int value);
    BaseArea baseArea(int area) const;
    void setBaseArea(int area, const BaseArea& record);

    // ---------------------------------------------------------------- ai_controller.cpp

    void update();
    void activate();
    void endPlans();
    void sellOff();
    void sendStragglers();
    void doRepairUnits(int group1, int group2);
    bool canRepairUnits() const { return money() >= 20; }
    void endRepairs();
    void repairOrder(int targetSlot);

    // ---------------------------------------------------------------- ai_groups.cpp

    int firstFreeGroup() const; // 0: none
    int unitStrength(const Unit& unit, int task) const;
    void selectAble(int group); // nobody else stays selected
    Unit* firstOf(int group);
    int targetSideOf(int group) const; // 0..7, or 255
    void dropTarget(int group) { set(group, group::TargetSlot, kNoSlot); }
    void aimAt(int group, int targetSide, const Building& target);
    bool isArmyGroup(int group) const; // the modern army layer looks after it
    bool awaitsDelivery(int group) const;
    int attackStrength(int percent) const;
    void huntHere(int group);
    void attackFromHere(int group);
    bool attackTarget(int group); // false: it is gone
    bool rested(int group);
    bool waitedLongEnough(int group);
    bool fightsBack(int group);
    void retreatIfBeaten(int group);
    int countUp(int group, GroupField<i32> field); // the new count
    void tidyGroups();
    void checkTargets();
    bool inAction(const Unit& unit) const;
    void setPoint(int group, int x, int y);
    bool createSplinterGroup(int from, int to, int want);
    bool moraleCheck(int group) const;
    int groupStrength(int group, int type) const;
    bool groupStable(int group) const;
    bool groupNearTarget(int group, int distance) const;
    bool selectGroup(int group, bool all);
    bool recentlyInAction(int group) const;
    int defendGroupId(int area) const;
    void groupAverage(int group, int& x, int& y) const;
    void huntMode(int group, bool claim);
    void sendGroupToPoint(int x, int y, int group);
    void returnToBase(int group);
    void commence(int group);
    void monitorGroups(int offset);
    // What the groups do each time their turn comes, by their task.
    void travel(int group);
    void hideSaboteur(int group);
    void monitorAttackers(int group);
    void pursueUnits(int group);
    void clearBase(int group);
    void comeHome(int group);
    void awaitRepairs(int group);
    void hunt(int group);
    void defendArea(int group);
    bool isCurrentArea(int area) const; // the one that grows with the base
    bool scanArea(int group, const BaseArea& area, bool& enemySeen);
    void patrolArea(int group, const BaseArea& area);

    // ---------------------------------------------------------------- ai_targets.cpp

    void moveOrder(int x, int y);
    void attackUnitOrder(int targetSide, int targetSlot);
    void attackBuildingOrder(int targetSide, int targetSlot);
    void guardOrder();
    void validateTarget(int group);
    void bestBasePosition(int& x, int& y);
    bool nearestHostileThing(int& x, int& y, int& slot, int& targetSide, bool buildingsOnly = false) const;
    Building* bestBuilding(int targetSide, int x, int y, float nearWeight);
    Unit* bestUnit(int targetSide, int x, int y);
    bool attackBestBuilding(int group, int targetSide, int x, int y);
    bool attackBestUnit(int group, int targetSide, int x, int y);
    int bestSideToAttack();
    int recalculateSideToAttack();
    bool unitInBase(int targetSide, Unit*& found);
    void enemyBaseWaypoint(int& x, int& y, int targetX, int targetY);

    // ---------------------------------------------------------------- ai_reactions.cpp

    bool doStopStartStuff(int group, int spread, bool retarget);
    void findMostAppropriateTarget(const Unit& unit, int& slot, int& targetSide);
    std::vector<const Unit*> fighting; // the members in action of the group that reacts
    void pickUpCrate(Unit& unit);
    void attackObject(Unit& unit, int targetSide, int targetSlot);
    bool sendNearestUnit(int group, int x, int y);
    bool attackBuildingWithPart(int group, int targetSlot, int targetSide, int percent);

    // ---------------------------------------------------------------- ai_units.cpp

    bool canBuildUnit(int type) const;
    bool inIconList(int type) const;
    bool shouldIBuildUnit(int type) const;
    bool lacksMcv() const; // a side that builds its whole base has lost its yard
    bool savesForMcv(int type) const;
    int findBestUnitToBuild();
    bool isEasygoing() const;
    int harvestersEach() const;
    bool shouldIBuildNow();
    void doBuildUnits();
    void doBuildCarryalls();
    bool shouldIBuyUnit(int type);
    void buyUnitsFromStarport();
    bool itemReady(int unitKind, int& slot) const;

    // ---------------------------------------------------------------- ai_new_units.cpp

    bool isIdleVisitor(const Unit& unit) const;
    void groupNewUnits(int group, bool force);
    void sendDeliveredGroup(int group);
    void startOwnHunt(Unit& unit);
    int findGroupForDelivery(int delivery);
    void mergeGroups(int from, int to);
    void deployOrder(int unitSlot);

    // ---------------------------------------------------------------- ai_base.cpp

    void getInitialBuildingPositions();
    int bestBuildingToBuild(int passedOver = 0);
    int bestBuildingBeside(const std::bitset<kBuildingTypes>& passed) const;
    bool needBuilding(int group) const;
    void rebuildBuildings();
    bool buildStuck();
    void pickNextPiece();
    void buildingPickOrder(int type);
    void placeBuiltBuilding();
    void placePiece();
    void chooseSite();
    void cancelBuildingOrder(int type);
    void endSite();
    void upgradeBuildings();

    // ---------------------------------------------------------------- ai_recovery.cpp

    // What a side must have first.
    struct Lifeline {
        int type = -1; // -1: nothing
        bool building = false;
        bool urgent = false; // worth the buildings it can spare
        int price = 0;
    };
    bool helpsPartner() const;
    bool isLate() const;
    bool makesLastStand() const;
    int harvesters() const;
    bool resourceLeft() const;
    bool earnsMoney() const;
    Lifeline missing() const;
    Lifeline towardsRefinery() const;
    Lifeline lifeline() const;
    bool canSpare(const Building& building, const Lifeline& needed) const;
    u32 saleOf(const Building& building) const;
    u32 paidFor(const Lifeline* only) const;
    bool canAfford(int price) const;
    void resumeUnits();
    void recover();
    void sellToPay(const Lifeline& needed, u32 lacking);

    // ---------------------------------------------------------------- ai_upkeep.cpp

    void doMcvs();
    void dealWithMcv(Unit& mcv);
    bool canIDeployMcvHere(int x, int y) const;
    void monitorHarvesters();
    void monitorBuildings();
    void doRepairs();
    void doOverrides();
    void sellForPower();

    // ---------------------------------------------------------------- ai_attacks.cpp

    void doAttackBuildings();
    void doProtection();
    void doDefence();
    void answerFromHome(const Unit& attacker, int defenders = group::kNone);
    bool guardsBase(const Unit& unit) const;
    void callBack();
    void doDefendChecks();
    void protectWithGroup(const Unit& unit);
    int groupsOf(int task) const;
    void reinforceArea(int area, const BaseArea& record);
    void doAttackApproachers();
    void doUnitFacings();
    void goForBroke();
    void autoBerserkCheck();

    // ---------------------------------------------------------------- ai_infantry.cpp

    void doDalvis(bool force);
    void doSaboteur(bool force);
    const Building* aimSpecialInfantry(int group); // null: there is nothing to attack

    // ---------------------------------------------------------------- ai_sites.cpp

    int canAIPlaceBuilding(int type, int x, int y,
                           bool unitsMayLeave = false) const; // 0 no, else 1 + free space
    bool isPlanned(int type, int x, int y) const;
    bool canAIPlaceConcrete(int type, int x, int y) const;
    bool concreteAlready(int x, int y) const;
    bool noFriendlyUnits(int type, int x, int y) const;
    void ownership(int x, int y, u8& mask) const;
    bool ownThingsNear(int x, int y, bool concreteCounts, int& open) const;
    bool findAlternativePlace(int& x, int& y) const;
    bool findNewPosition(int& x, int& y, int type) const;
    bool leavesWay(int type, int x, int y) const;
    std::vector<PathPoint> placesForFactory(int besideType, int left, int top, int width, int height,
                                            int& factory) const;
    bool findRandomPosition(int& x, int& y, int type, int tries);
    void findBestBasePosition(int& x, int& y) const;
    bool findMcvPlace(int& x, int& y) const;
    bool kickUnitsOutOfArea(int x1, int y1, int x2, int y2, const Unit* spared);

    // ---------------------------------------------------------------- ai_special_weapons.cpp

    void doSpecialWeapons();
    void sendEngineers(int targetSide);
    bool bestTarget(int targetSide, int weaponKind, int& outKind, int& px, int& py);
};

} // namespace vyr::game
