// The places in a computer player's block. The block has the layout of the mission files, byte for byte,
// and saves keep it so: a field never moves.
#pragma once

#include "game/computer/ai_state.h"

#include <cstddef>
#include <cstring>
#include <type_traits>

namespace vyr::game {

// A field, or a table of them, and where it begins.
template<class T> struct AiField {
    int offset;
};

template<class T> T readField(const AiBlock& block, AiField<T> field, int index = 0) {
    T value;
    std::memcpy(&value, &block[static_cast<std::size_t>(field.offset) + sizeof(T) * static_cast<u32>(index)],
                sizeof value);
    return value;
}
template<class T>
void writeField(AiBlock& block, AiField<T> field, std::type_identity_t<T> value, int index = 0) {
    std::memcpy(&block[static_cast<std::size_t>(field.offset) + sizeof(T) * static_cast<u32>(index)], &value,
                sizeof value);
}

namespace mind {

// Switches
inline constexpr AiField<u8> sideNumber{0};
inline constexpr AiField<u8> active{1};
inline constexpr AiField<u8> rebuildMcv{3}; // builds a whole base of its own
inline constexpr AiField<u8> starportBuying{4};
inline constexpr AiField<u8> upgradeBuildings{5};
inline constexpr AiField<u8> outOfMoney{6};
inline constexpr AiField<u8> overridesOff{7};
inline constexpr AiField<u8> rebuildBuildings{7493};
inline constexpr AiField<u8> sellOffMode{30};
inline constexpr AiField<u8> berserkMode{6645};

// The enemy
inline constexpr AiField<u8> attackSide{2};
inline constexpr AiField<i32> attackSideTimer{24};
inline constexpr AiField<float> unitDistanceWeight{3936};
inline constexpr AiField<float> buildingDistanceWeight{3940};
inline constexpr AiField<u8> buildingTargetSpread{3948};
inline constexpr AiField<float> buildingTargetWeights{4636}; // by building type
inline constexpr AiField<float> unitTargetWeights{7128};     // by unit type
inline constexpr AiField<i32> crushRange2{20};
inline constexpr AiField<u8> crushOn{28};

// Attacks
inline constexpr AiField<i32> firstAttackDelay{3856};
inline constexpr AiField<i32> attackInterval{3860};
inline constexpr AiField<i32> attackCountdown{3864};
inline constexpr AiField<u32> timer2Delay{3868};
inline constexpr AiField<i32> timer2Interval{3872};
inline constexpr AiField<i32> timer2Countdown{3876};
inline constexpr AiField<u8> timerSpread{3950};
inline constexpr AiField<u8> attackPercent{3901};
inline constexpr AiField<u8> directAttackPercent{3911};
inline constexpr AiField<i32> fixedAttackStrength{3916};
inline constexpr AiField<u8> useFixedAttackStrength{7456};
inline constexpr AiField<i32> specialWeaponsFrom{7448};

// Groups
inline constexpr AiField<u8> newUnitsGroup{7484};
inline constexpr AiField<u8> firstGroup{7485};
inline constexpr AiField<u8> defenceGroup{7431};
inline constexpr AiField<i32> markedUnit{7488};
inline constexpr AiField<u8> splitPercent{3853};
inline constexpr AiField<u8> splitSpread{3951};
inline constexpr AiField<float> valueWeights{3952};    // by the group's task
inline constexpr AiField<float> hitPointWeights{4028}; // by the group's task
inline constexpr AiField<u8> moraleByType{4216};       // by the group's task
inline constexpr AiField<u8> moraleBase{7452};

// Defence
inline constexpr AiField<u8> protectPercent{3902};
inline constexpr AiField<u8> approacherPercent{3904};
inline constexpr AiField<u8> protectGroupLimit{3907};
inline constexpr AiField<u8> approacherGroupLimit{3909};
inline constexpr AiField<u8> attackApproachers{3926};
inline constexpr AiField<u8> protectTypes{7368}; // by unit type
inline constexpr AiField<i32> protectInterval{7476};
inline constexpr AiField<i32> recentHitTicks{7480};
inline constexpr AiField<u8> airliftPercent{7455};
inline constexpr AiField<u8> groupAfterAirlift{7492};
inline constexpr AiField<u8> defenceGroupsOn{6636};
inline constexpr AiField<u8> areaEnemySeen{7453};

// The base
inline constexpr AiField<i32> homeX{36};
inline constexpr AiField<i32> homeY{40};
inline constexpr AiField<u8> baseX{3927};
inline constexpr AiField<u8> baseY{3928};
inline constexpr AiField<i32> baseRadius2{3920};
inline constexpr AiField<u8> trackBaseAreas{29};
inline constexpr AiField<u32> areaSizeFactor{3932};
inline constexpr AiField<u8> baseAreaCount{7505};
inline constexpr AiField<i8> currentBaseArea{7506};
inline constexpr AiField<u8> basePlanCount{3852};

// Building
inline constexpr AiField<float> buildingWeights{5836}; // by building group
inline constexpr AiField<u32> buildingTargets{6236};   // by building group
inline constexpr AiField<u8> siteActive{7497};
inline constexpr AiField<u8> siteX{7495};
inline constexpr AiField<u8> siteY{7496};
inline constexpr AiField<u8> siteType{7498};
inline constexpr AiField<i32> siteFailures{7500};
inline constexpr AiField<u8> sitePieces{7504};
inline constexpr AiField<u8> nextPieceWanted{31};
inline constexpr AiField<i32> buildStuckCount{12};
inline constexpr AiField<u8> noGoAreaOn{11};
inline constexpr AiField<i32> noGoX1{3884};
inline constexpr AiField<i32> noGoY1{3888};
inline constexpr AiField<i32> noGoX2{3892};
inline constexpr AiField<i32> noGoY2{3896};

// Units and money
inline constexpr AiField<u8> ignoreUnitReserve{8};
inline constexpr AiField<u8> ignoreBuildingReserve{9};
inline constexpr AiField<u8> unitChoiceSpread{10};
inline constexpr AiField<float> unitWeights{6648}; // by unit type
inline constexpr AiField<u8> needHarvester{3924};
inline constexpr AiField<u8> harvestersPerRefinery{7428};
inline constexpr AiField<u8> carryallsPerRefinery{7429};
inline constexpr AiField<i32> fastUnitBuildInterval{3880};
inline constexpr AiField<u32> unitBuildTimer{7464};
inline constexpr AiField<u32> unitBuildInterval{7468};
inline constexpr AiField<float> starportPriceFactor{3944};
inline constexpr AiField<i32> reserves{4180}; // nine, of which five have a use:
inline constexpr AiField<i32> repairReserve{4188};
inline constexpr AiField<u32> carryallReserve{4196};
inline constexpr AiField<u32> buildingReserve{4200};
inline constexpr AiField<u32> unitReserve{4204};
inline constexpr AiField<u32> starportReserve{4212};

// Repairs
inline constexpr AiField<float> buildingRepairThresholds{5036}; // by building type
inline constexpr AiField<i32> buildingRepairInterval{7436};
inline constexpr AiField<u8> repairUnitsOn{7444};
inline constexpr AiField<u8> repairGuarding{7445};
inline constexpr AiField<float> repairThresholds{6888}; // by unit type
inline constexpr AiField<u8> repairMaxUnits{7432};
inline constexpr AiField<i32> repairTimer{16};
inline constexpr AiField<u32> repairInterval{7440};
inline constexpr AiField<u8> repairPadType{7494};

// Carried along; nothing reads them.
inline constexpr AiField<float> unusedByTask{4104};
inline constexpr AiField<float> unusedByBuilding{4236};
inline constexpr AiField<i32> lostBuildingValues{5436}; // by building type

} // namespace mind

// A field that each group's record has, and where in the record it begins.
template<class T> struct GroupField {
    int offset;
};

// The records of the 32 groups.
namespace group {
inline constexpr int kFirst = 44, kSize = 44;
inline constexpr int kCount = 32;
inline constexpr int kNone = 255;

inline constexpr GroupField<u8> TargetSide{0};
inline constexpr GroupField<u16> TargetSlot{2};
inline constexpr GroupField<i32> HuntTimer{8};
inline constexpr GroupField<i32> Strength{12};
inline constexpr GroupField<i32> InitialStrength{16};
inline constexpr GroupField<i32> IdleCount{20};
inline constexpr GroupField<i32> Age{24};
inline constexpr GroupField<u8> Task{28};
inline constexpr GroupField<u8> Status{29};
inline constexpr GroupField<i32> Flags{32};
inline constexpr GroupField<u8> X{36};
inline constexpr GroupField<u8> Y{37};
inline constexpr GroupField<u8> InUse{38};
inline constexpr GroupField<u8> OnArrival{39};
inline constexpr GroupField<u8> Area{40};

// Bits of Flags
inline constexpr int Landed = 0x1;
inline constexpr int Joined = 0x4;
inline constexpr int WillDefend = 0x8;
} // namespace group

// What a group is for.
namespace task {
inline constexpr int NewUnits = 1;
inline constexpr int First = 2;
inline constexpr int ToPoint = 3;
inline constexpr int ToPointToo = 4;
inline constexpr int AttackBuilding = 5;
inline constexpr int AttackUnit = 6;
inline constexpr int ClearBase = 7;
inline constexpr int GoHome = 10;
inline constexpr int Repair = 11;
inline constexpr int Delivery = 13;
inline constexpr int Hunt = 14;
inline constexpr int Defend = 15;
inline constexpr int SpecialAttack = 16;
inline constexpr int Sabotage = 18;
} // namespace task

// How far a group is with it.
namespace status {
inline constexpr int New = 0;
inline constexpr int OnItsWay = 1;
inline constexpr int Attacking = 2;
inline constexpr int NextTarget = 4;
inline constexpr int Stays = 5;
inline constexpr int Ready = 7;
inline constexpr int ToWaypoint = 8;
inline constexpr int Guards = 255; // a delivery that stays where it landed; others have their number here
} // namespace status

// An entry of the base plan: what stood where when the game began.
struct PlannedBuilding {
    u8 x, y;
    u16 slot;
    i32 unused4, unused8;
    u8 type;
    u8 present;
    std::array<u8, 2> unused14;
};
static_assert(sizeof(PlannedBuilding) == 16);

// A part of the map that a group of its own defends.
struct BaseArea {
    u8 xMin, xMax, yMin, yMax;
    std::array<u8, 4> unused4;
    i32 size; // the strength its group should have
    i32 checkInterval;
    i32 unused16;
};
static_assert(sizeof(BaseArea) == 20);

inline constexpr int kMostPlanned = 150;
inline constexpr int kMostAreas = 5;

namespace mind {
inline constexpr AiField<PlannedBuilding> basePlan{1452};
inline constexpr AiField<BaseArea> baseAreas{7508};
} // namespace mind

} // namespace vyr::game
