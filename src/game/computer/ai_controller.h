// One computer player. The controller is made for each call and keeps nothing between calls: all it
// knows lives in the side's block, the world and the side. It acts only by appending orders.
//
// The functions are grouped by the file that defines them.
#pragma once

#include "game/world/world.h"

namespace vyr::game {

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

    // ---------------------------------------------------------------- ai_block.cpp

    // Block fields by offset. A read may reach the neighbouring sides' blocks, a write never does.
    int B(int offset) const;
    void SB(int offset, int value);
    void SD(int offset, int value);
    // Group fields: group number, offset in its record.
    int gB(int group, int field) const;
    int gW(int group, int field) const;
    int gD(int group, int field) const;
    void gSB(int group, int field, int value);
    void gSW(int group, int field, int value);
    void gSD(int group, int field, int value);

    // ---------------------------------------------------------------- ai_controller.cpp

    void update();
    void activate();
    void doRepairUnits(int group1, int group2);
    void repairOrder(int targetSlot);

    // ---------------------------------------------------------------- ai_groups.cpp

    int firstFreeGroup() const; // 0: none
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

    // ---------------------------------------------------------------- ai_targets.cpp

    void moveOrder(int x, int y);
    void attackUnitOrder(int targetSide, int targetSlot);
    void attackBuildingOrder(int targetSide, int targetSlot);
    void guardOrder();
    void validateTarget(int group);
    void bestBasePosition(int& x, int& y);
    bool nearestHostileThing(int x, int y, int& slot, int& targetSide);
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
    void attackObject(Unit& unit, int targetSide, int targetSlot);
    bool sendNearestUnit(int group, int x, int y);
    bool attackBuildingWithPart(int group, int targetSlot, int targetSide, int percent);

    // ---------------------------------------------------------------- ai_units.cpp

    bool canBuildUnit(int type) const;
    bool inIconList(int type) const;
    bool shouldIBuildUnit(int type) const;
    int findBestUnitToBuild();
    bool shouldIBuildNow();
    void doBuildUnits();
    void doBuildCarryalls();
    bool shouldIBuyUnit(int type);
    void buyUnitsFromStarport();
    bool itemReady(int unitKind, int& slot) const;

    // ---------------------------------------------------------------- ai_new_units.cpp

    void groupNewUnits(int group, bool force);
    int findGroupForDelivery(int delivery);
    void mergeGroups(int from, int to);
    void deployOrder(int unitSlot);

    // ---------------------------------------------------------------- ai_base.cpp

    void getInitialBuildingPositions();
    int bestBuildingToBuild();
    bool needBuilding(int group) const;
    void rebuildBuildings();
    bool buildStuck();
    void pickNextPiece();
    void buildingPickOrder(int type);
    void placeBuiltBuilding();
    void upgradeBuildings();

    // ---------------------------------------------------------------- ai_upkeep.cpp

    void doMcvs();
    void dealWithMcv(Unit& mcv);
    bool canIDeployMcvHere(int x, int y) const;
    void monitorHarvesters();
    void monitorBuildings();
    void doRepairs();
    void doOverrides();

    // ---------------------------------------------------------------- ai_attacks.cpp

    void doAttackBuildings();
    void doProtection();
    void doDefence();
    void doDefendChecks();
    void doAttackApproachers();
    void doUnitFacings();
    void autoBerserkCheck();

    // ---------------------------------------------------------------- ai_infantry.cpp

    void doDalvis(bool force);
    void doSaboteur(bool force);

    // ---------------------------------------------------------------- ai_sites.cpp

    int canAIPlaceBuilding(int type, int x, int y) const; // 0 no, else 1 + free space
    bool canAIPlaceConcrete(int type, int x, int y) const;
    bool concreteAlready(int x, int y) const;
    bool noFriendlyUnits(int type, int x, int y) const;
    void ownership(int x, int y, u8& mask) const;
    bool findAlternativePlace(int& x, int& y) const;
    bool findNewPosition(int& x, int& y, int type);
    bool findRandomPosition(int& x, int& y, int type, int tries);
    void findBestBasePosition(int& x, int& y) const;
    bool kickUnitsOutOfArea(int x1, int y1, int x2, int y2, const Unit* spared);

    // ---------------------------------------------------------------- ai_special_weapons.cpp

    void doSpecialWeapons();
    bool bestTarget(int targetSide, int weaponKind, int& outKind, int& px, int& py);
};

} // namespace vyr::game
