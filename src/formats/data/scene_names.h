// The types that the demo scenes put on the battlefield, as the rules name them.
#pragma once

#include <string_view>

namespace vyr::formats::names::scene {

// --- Houses, as the names of their buildings begin
inline constexpr std::string_view kVelantis = "VELANTIS", kMorvaskar = "MORVASKAR", kImperial = "IMPERIAL",
                                  kEmperor = "EMPEROR";
// Nine house names, each the first word of a building's full name: house, space, building, as in
// VELANTIS WIND TRAP. Three entries reuse the constants above, so a changed spelling reaches both.
// kEmperor is not in the list, so a loop over it never builds an EMPEROR name.
inline constexpr std::string_view kHouses[] = {kVelantis, kMorvaskar,  "ILVAR",    "DALVIS", "KHEMRATIS",
                                               kImperial, "MERCENARY", "SMUGGLER", "SPECIAL"};

// --- Buildings that every house has its own of
inline constexpr std::string_view kYard = "CONSTRUCTION YARD", kWindTrap = "WIND TRAP",
                                  kRefinery = "REFINERY", kBarracks = "BARRACKS",
                                  kLightFactory = "LIGHT FACTORY", kHeavyFactory = "HEAVY FACTORY",
                                  kStarport = "STAR PORT", kRepairPad = "REPAIR PAD", kOutpost = "OUTPOST",
                                  kSilo = "SILO", kWall = "WALL", kConcrete = "CONCRETE";

// --- Buildings of one house
inline constexpr std::string_view kVelantisYard = "VELANTIS CONSTRUCTION YARD",
                                  kVelantisRefinery = "VELANTIS REFINERY",
                                  kVelantisWindTrap = "VELANTIS WIND TRAP",
                                  kVelantisHeavyFactory = "VELANTIS HEAVY FACTORY",
                                  kVelantisWall = "VELANTIS WALL";
// The two turrets carry no house in their constants' names but do in their text. The rocket turret
// is the LARGE GUN TURRET of the rules, so search the rules by the text and not by the constant.
inline constexpr std::string_view kMorvaskarWindTrap = "MORVASKAR WIND TRAP",
                                  kMorvaskarRefinery = "MORVASKAR REFINERY",
                                  kMorvaskarBarracks = "MORVASKAR BARRACKS",
                                  kMorvaskarPalace = "MORVASKAR PALACE",
                                  kMorvaskarOutpost = "MORVASKAR OUTPOST", kMorvaskarWall = "MORVASKAR WALL",
                                  kMorvaskarConcrete = "MORVASKAR CONCRETE",
                                  kGunTurret = "MORVASKAR MEDIUM GUN TURRET",
                                  kRocketTurret = "MORVASKAR LARGE GUN TURRET";
// kIlvarLightFactory is an element of kLightFactories below, so it has to stay declared ahead of
// that array.
inline constexpr std::string_view kIlvarWindTrap = "ILVAR WIND TRAP", kIlvarBarracks = "ILVAR BARRACKS",
                                  kIlvarLightFactory = "ILVAR LIGHT FACTORY";
// One heavy factory for each of five houses. The array takes its length from the list, so a new
// name needs no count changed.
inline constexpr std::string_view kHeavyFactories[] = {kVelantisHeavyFactory, "MORVASKAR HEAVY FACTORY",
                                                       "ILVAR HEAVY FACTORY", "MERCENARY HEAVY FACTORY",
                                                       "IMPERIAL HEAVY FACTORY"};
// Wider than its name: three light factories, three high tech factories and a research centre.
// Code that wants light factories alone must not walk the whole array.
inline constexpr std::string_view kLightFactories[] = {
    "VELANTIS LIGHT FACTORY",     "MORVASKAR LIGHT FACTORY",     kIlvarLightFactory,
    "VELANTIS HIGH TECH FACTORY", "MORVASKAR HIGH TECH FACTORY", "ILVAR HIGH TECH FACTORY",
    "MORVASKAR RESEARCH CENTRE"};

// --- Units
inline constexpr std::string_view kVelantisTank = "VELANTIS COMBAT TANK",
                                  kMorvaskarTank = "MORVASKAR COMBAT TANK", kIlvarTank = "ILVAR COMBAT TANK",
                                  kCombatTank = "COMBAT TANK", kSiegeTank = "SIEGE TANK",
                                  kMissileTank = "MISSILE TANK", kSonicTank = "SONIC TANK",
                                  kDevastator = "DEVASTATOR", kDevastatorTank = "DEVASTATOR TANK",
                                  kDeviator = "DEVIATOR", kTrike = "TRIKE", kRaider = "RAIDER",
                                  kStealthRaider = "STEALTH RAIDER", kQuad = "QUAD", kHarvester = "HARVESTER",
                                  kMcv = "MCV", kCarryall = "CARRYALL", kOrnithopter = "ORNITHOPTER",
                                  kLightInfantry = "LIGHT INF", kTrooper = "TROOPER",
                                  kGrenadier = "GRENADIER", kEngineer = "ENGINEER";
// DALVIS and KHEMRATIS are foot soldiers here, yet the same words stand in kHouses as houses. The
// text alone does not tell which is meant; the list it comes from does.
inline constexpr std::string_view kSoldiers[] = {kLightInfantry, kTrooper,  kGrenadier, "DALVIS",
                                                 "KHEMRATIS",    kEngineer, "THUMPER",  "SABOTEUR"};
// Vehicles and infantry mixed. Only the combat tank is named with its house, since it is
// kVelantisTank and not the bare kCombatTank; the other entries are names without a house.
inline constexpr std::string_view kShooters[] = {
    kTrike, kRaider, kQuad, kLightInfantry, kTrooper, "DALVIS", "KHEMRATIS", kVelantisTank, kMissileTank};

// --- Weapons and explosions
inline constexpr std::string_view kRifle = "LMG", kMachineGun = "HMG", kTankGun = "80MM GUN",
                                  kRocket = "ROCKET", kHowitzer = "155MM HOWITZER";
// DEVIATOR is a weapon here although kDeviator holds the same text for a unit, so these names
// belong in a search among weapons, not units.
inline constexpr std::string_view kRangeWeapons[] = {kRifle,     kMachineGun,  kTankGun,  "110MM GUN",
                                                     kRocket,    "NEW ROCKET", kHowitzer, "DEVBULLET",
                                                     "DEVIATOR", "SOUND",      "ORNIBOMB"};
// Has the EX_ beginning that the names in kRangeExplosions share, but is not one of that table's
// rows.
inline constexpr std::string_view kWhiteFlash = "EX_WHITEN1";
// No member has a first value, and the table below fills them by position. Swapping two members of
// the same type would compile and silently mix up the numbers.
struct RangeExplosion {
    std::string_view name;
    // Signed, so a negative value lies on the other side of the middle: the rows use y from -110
    // to 110, while their x runs from 60 to 220.
    int x, y; // pixels from the middle of the range
    // In the same unit as each other. Each row keeps the phase below the period, so it is a place
    // within one round.
    int period, phase;
    // True in the three EX_BANG rows alone.
    bool flash;
};
// The three bangs share a period of 70 with phases 0, 20 and 40, so they take turns with gaps of
// 20, 20 and 30 round the cycle instead of going off together. The two rows of period 30 are
// likewise 15 apart, with phases 10 and 25.
inline constexpr RangeExplosion kRangeExplosions[] = {
    {"EX_BANG11", 60, -110, 70, 0, true},       {"EX_BANG13", 130, -110, 70, 20, true},
    {"EX_BANG14", 60, -20, 70, 40, true},       {"EX_TANKGUN", 130, -20, 30, 10, false},
    {"EX_NEW ROCKET", 200, -20, 30, 25, false}, {"EX_ZAZIVUVUR", 150, 110, 200, 60, false},
    {"EX_DEVASTATOR", 220, -110, 50, 5, false}};

} // namespace vyr::formats::names::scene
