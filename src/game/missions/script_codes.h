// What the events of mission scripts do, and what their conditions ask: the numbers in the mission files. The
// classic scripts know those up to 19 and up to 9; extended scripts know all.
#pragma once

#include <cstddef>

namespace vyr::game {

// Where the scripts' records of 72 and 28 bytes hold what.
namespace eventrecord {
// X, Y and Value end at 12, where the single bytes begin. The offsets index the 72 bytes of an
// ExtEvent.
inline constexpr std::size_t X = 0; // four each
inline constexpr std::size_t Y = 4;
inline constexpr std::size_t Value = 8;
inline constexpr std::size_t ConditionCount = 12;
inline constexpr std::size_t Kind = 13;
inline constexpr std::size_t ObjectCount = 14;
inline constexpr std::size_t Side = 15;
inline constexpr std::size_t Type = 16;
inline constexpr std::size_t Mode = 17;
inline constexpr std::size_t Option = 18;
// Twelve bytes, 19 to 30, as many as MisEvent::conditions has, so ConditionCount must not exceed
// 12.
inline constexpr std::size_t Conditions = 19;
inline constexpr std::size_t XyFromVariable = 31;
inline constexpr std::size_t VFromVariable = 32;
// Twelve bytes again, 33 to 44, one for each place in Conditions.
inline constexpr std::size_t Negate = 33;
inline constexpr std::size_t Skip = 45;
inline constexpr std::size_t Flags = 46;
// The rest of the record: 72 - 47 = 25 bytes, the size of MisEvent::data.
inline constexpr std::size_t Data = 47;
} // namespace eventrecord

namespace eventflag {
// Bits of the single byte at eventrecord::Flags. With Owed and Turn they fill all eight, so a
// further flag has no room there.
inline constexpr int RunOnce = 0x01;
// Shares its byte with the settings, so a write of the whole byte has to carry it over.
inline constexpr int HasRun = 0x02;
inline constexpr int AnyCondition = 0x04;
inline constexpr int ObjectFromVariable = 0x08;
inline constexpr int SkipFromVariable = 0x10;
inline constexpr int LimitFromVariable = 0x20;
// Its conditions held, but the tick had no time left: never in a file. Turns come first, then new debts.
inline constexpr int Owed = 0x80, Turn = 0x40;
} // namespace eventflag

namespace conditionrecord {
// Offsets into the 28 bytes of an ExtCondition. The 24 bytes ahead of Side have room for six
// values of four bytes, as many as MisCondition has from interval to ratio.
inline constexpr std::size_t Side = 24;
inline constexpr std::size_t Kind = 25;
// The last byte of the record; offset 26 has no name here.
inline constexpr std::size_t UnitType = 27;
} // namespace conditionrecord

namespace conditionkind {
// 0 is a real kind, so a default MisCondition reads as this one and not as empty.
inline constexpr int BuildingExists = 0;
inline constexpr int UnitExists = 1;
inline constexpr int Interval = 2;
inline constexpr int Timer = 3;
inline constexpr int Casualties = 4;
inline constexpr int BaseDestroyed = 5;
inline constexpr int UnitsDestroyed = 6;
inline constexpr int CellRevealed = 7;
inline constexpr int Credits = 8;
inline constexpr int Flag = 9;
inline constexpr int Chance = 10;
inline constexpr int RandomInterval = 11;
inline constexpr int Relation = 12;
inline constexpr int Difficulty = 13;
inline constexpr int UnitCount = 14;
inline constexpr int BuildingCount = 15;
inline constexpr int CrateCount = 16;
inline constexpr int CellCount = 17;
inline constexpr int SpiceInArea = 18;
inline constexpr int MarksInArea = 19;
inline constexpr int Power = 20;
inline constexpr int UpgradeLevel = 21;
// From here some names return in eventkind with other numbers: StarportStock is 22 here and 42
// there, ComputerValue 38 and 46. The namespace has to be written out.
inline constexpr int StarportStock = 22;
inline constexpr int StarportPrice = 23;
inline constexpr int StarportPicks = 24;
inline constexpr int StarportBusy = 25;
// 26 is left out, as are 37 and 39 further down, so a table indexed by kind needs 42 entries, 0 to
// 41, with holes.
inline constexpr int BuildingInProduction = 27;
inline constexpr int UnitInProduction = 28;
inline constexpr int UpgradeInProduction = 29;
inline constexpr int SpiceHarvested = 30;
inline constexpr int UnitsBuilt = 31;
inline constexpr int BuildingsBuilt = 32;
inline constexpr int UnitsLost = 33;
inline constexpr int BuildingsLost = 34;
inline constexpr int UnitsKilled = 35;
inline constexpr int BuildingsKilled = 36;
inline constexpr int ComputerValue = 38;
inline constexpr int Variable = 40;
inline constexpr int VariableChanged = 41;
} // namespace conditionkind

namespace eventkind {
// What happens in the world.
inline constexpr int CarryallDelivery = 0;
inline constexpr int StarportDelivery = 1;
inline constexpr int SetRelation = 2;
inline constexpr int EliminateSide = 3;
inline constexpr int SellOff = 4;
inline constexpr int Sound = 5;
inline constexpr int UnitBuildInterval = 6;
inline constexpr int AttackInterval = 7;
// The same number as conditionkind::Credits, so mixing up the two namespaces would not show here.
inline constexpr int Credits = 8;
inline constexpr int TechLevel = 9;
inline constexpr int Win = 10;
inline constexpr int Lose = 11;
inline constexpr int SwitchSide = 12;
inline constexpr int HideMap = 13;
inline constexpr int Reveal = 14;
inline constexpr int ShowTimer = 15;
inline constexpr int HideTimer = 16;
inline constexpr int Message = 17;
inline constexpr int SpawnUnits = 18;
inline constexpr int SetCondition = 19;
inline constexpr int SetEventDone = 20;
inline constexpr int Music = 21;
inline constexpr int Strike = 22;
inline constexpr int AddUnit = 23;
inline constexpr int AddBuilding = 24;
inline constexpr int FireAtPoint = 25;
inline constexpr int AddExplosion = 26;
inline constexpr int AddCrate = 27;
inline constexpr int Concrete = 28;
inline constexpr int Bloom = 29;
inline constexpr int Shake = 30;
inline constexpr int MoveView = 31;
inline constexpr int ChangeTiles = 32;
inline constexpr int ReplaceTiles = 33;
inline constexpr int AddRuin = 34;
inline constexpr int FireAtObject = 35;
inline constexpr int RestartCondition = 36;
inline constexpr int TransferCredits = 40;
inline constexpr int UpgradeBuildings = 41;
inline constexpr int StarportStock = 42;
inline constexpr int StarportPrice = 43;
inline constexpr int StarportOffer = 44;
inline constexpr int ComputerValue = 46;

// On each object that the event's filter finds.
inline constexpr int KillUnit = 50;
inline constexpr int UnitHealth = 51;
inline constexpr int UnitOwner = 52;
inline constexpr int UnitType = 53;
inline constexpr int UnitFlag = 54;
inline constexpr int UnitField = 55;
inline constexpr int SelectUnit = 56;
inline constexpr int AirliftUnit = 57;
// A bound, not an action: the kinds on units run from 50 to here. With the other Last names it
// sorts a number by what it acts on: 63 lies above 59 but not above 67, so it belongs to the
// buildings.
inline constexpr int LastOnUnits = 59;
inline constexpr int KillBuilding = 60;
inline constexpr int BuildingHealth = 61;
inline constexpr int BuildingOwner = 62;
inline constexpr int BuildingType = 63;
inline constexpr int BuildingFlag = 64;
inline constexpr int BuildingField = 65;
inline constexpr int SelectBuilding = 66;
inline constexpr int LastOnBuildings = 67;
// Bullets and explosions have one number each, 68 and 69, and so need no bound of their own
// between buildings and crates.
inline constexpr int OnBullets = 68;
inline constexpr int OnExplosions = 69;
inline constexpr int RemoveCrate = 70;
// Crates hold 70 to 73, though only 70 names an action; cells start right after, at 74.
inline constexpr int LastOnCrates = 73;
inline constexpr int CellTile = 74;
inline constexpr int CellFlag = 75;
inline constexpr int CellField = 76;
inline constexpr int RevealAround = 77;
inline constexpr int HideCell = 78;
// The orders begin at 80, so a further kind on cells cannot go past this bound without running
// into Move.
inline constexpr int LastOnCells = 79;

// Orders, as a player gives them.
inline constexpr int Move = 80;
// The orders run from 80 to 108 without a gap, so a new one fits only after SpecialWeapon and
// below SetVariable at 120.
inline constexpr int Dock = 81;
inline constexpr int RepairAt = 82;
inline constexpr int RepairUnit = 83;
inline constexpr int AttackUnit = 84;
inline constexpr int AttackBuilding = 85;
inline constexpr int AttackCell = 86;
inline constexpr int Guard = 87;
inline constexpr int Scatter = 88;
inline constexpr int Retreat = 89;
inline constexpr int Deploy = 90;
inline constexpr int ReselectBuildings = 91;
inline constexpr int ReselectBuildingsToo = 92;
inline constexpr int SetPrimary = 93;
inline constexpr int RepairBuilding = 94;
inline constexpr int SellBuilding = 95;
inline constexpr int Stop = 96;
inline constexpr int BuildBuilding = 97;
inline constexpr int CancelBuilding = 98;
inline constexpr int PlaceBuilding = 99;
inline constexpr int BuildUnit = 100;
inline constexpr int CancelUnit = 101;
inline constexpr int StarportPick = 102;
inline constexpr int StarportUnpick = 103;
inline constexpr int StarportPurchase = 104;
inline constexpr int StarportCancel = 105;
inline constexpr int Upgrade = 106;
inline constexpr int CancelUpgrade = 107;
inline constexpr int SpecialWeapon = 108;

// Variables.
inline constexpr int SetVariable = 120;
inline constexpr int CopyVariable = 121;
inline constexpr int RandomNumber = 125;
// The counts from units to sides run in the same order as the loops from EachUnit to EachSide, 116
// apart: 130 + 116 = 246, and 136 + 116 = 252. A change of order in one list breaks that match.
inline constexpr int CountUnits = 130;
inline constexpr int CountBuildings = 131;
inline constexpr int CountBullets = 132;
inline constexpr int CountExplosions = 133;
inline constexpr int CountCrates = 134;
inline constexpr int CountCells = 135;
inline constexpr int CountSides = 136;
inline constexpr int CountSpice = 137;
inline constexpr int CountMarks = 138;
inline constexpr int GetTick = 160;
inline constexpr int GetSide = 161;
inline constexpr int GetDifficulty = 162;

// The order of events. A block goes on to its End.
inline constexpr int CallableBlock = 233;
inline constexpr int UnusedBlock = 234;
inline constexpr int Call = 235;
inline constexpr int LeaveCall = 236;
// The links between branches are kept outside the record, in ExtMission::next and elseIndex. Both
// are indexed by event, so inserting or removing an event means they have to be built anew.
inline constexpr int If = 237;
inline constexpr int ElseIf = 238;
inline constexpr int Else = 239;
// The lower bound of the loops; 241 to 245 have no name here, and EachSide at 252 is the highest
// that has one.
inline constexpr int FirstLoop = 240;
inline constexpr int EachUnit = 246;
inline constexpr int EachBuilding = 247;
inline constexpr int EachBullet = 248;
inline constexpr int EachExplosion = 249;
inline constexpr int EachCrate = 250;
inline constexpr int EachCell = 251;
inline constexpr int EachSide = 252;
inline constexpr int LeaveLoop = 253;
inline constexpr int Skip = 254;
// Kind is one byte of the record, at 13 with ObjectCount at 14, and 255 is the most it holds, so
// no kind can follow this one.
inline constexpr int End = 255;
} // namespace eventkind

} // namespace vyr::game
