/*
 * Keeps the tables of units, buildings, bullets, explosions, weapons and armour, and hands each
 * out as a read-only span. Rows point at one another by text: units and buildings name weapons,
 * and weapons name bullets and explosions, so a renamed row must be renamed wherever it is used.
 * Armour and warheads are linked by position instead, through two enums that must run in step with
 * their tables. The tables are fixed when compiled, except that houseVersions() expands the
 * buildings on the first call of buildingRows(); later calls share that one list.
 */
#include "sampledata/roster.h"

#include <deque>
#include <string>
#include <vector>

namespace sampledata {
namespace {

namespace kind = vyr::game::kind;
namespace buildingclass = vyr::game::buildingclass;

// The values are positions, both in kArmourNames and in the ten percentages of a warhead. BULLETS
// has 100 for Flesh at 0, 18 for Tracks at 2 and 16 for StrongStructure at 9. A new armour needs
// its name and one more number in every warhead row, at the same place; put in the middle, it
// moves all that follow.
enum Armour {
    Flesh,
    Wheels,
    Tracks,
    // No warhead does more against this than against Tracks: SHELLS do 85 instead of 100 and SOUND
    // 80 instead of 110, while GAS and BLAST do 100 to both.
    HeavyTracks,
    // Only BULLETS, SHELLS and ROCKETS have a figure above 0 here, and ROCKETS have their highest
    // one, 130. A weapon meant to hurt flyers must use one of these three.
    Aircraft,
    // Worn by the SANDWORM alone; GAS, SPICE BURST and RUBBLE stand at 0 against it.
    WormHide,
    // The armour of CONCRETE, whose health is only 1. BULLETS, GAS, SPICE BURST and RUBBLE stand
    // at 0 against it, and with so little health even a small share instead of 0 would matter.
    Slab,
    Wall,
    Structure,
    // Never takes more than Structure does: the last number of a warhead is at most the one before
    // it, as 110 after 125 for HOWITZER.
    StrongStructure
};
// Read by the value of Armour, so StrongStructure, 9, finds the last name. The compiler accepts a
// list that is one short, and the armours after the gap would then go by their neighbours' names.
constexpr std::string_view kArmourNames[] = {"FLESH",     "WHEELS",          "TRACKS", "HEAVY TRACKS",
                                             "AIRCRAFT",  "WORM HIDE",       "SLAB",   "WALL",
                                             "STRUCTURE", "STRONG STRUCTURE"};

// Each value is the position of a row in kWarheads, so both lists keep the same order: Rockets is
// 2 and finds ROCKETS. Weapons give this position and not the name; a row put in the middle of one
// list alone would hand later weapons their neighbours' percentages.
enum Warhead {
    Bullets,
    Shells,
    Rockets,
    Howitzer,
    Grenades,
    // Used by the weapon SOUND alone, which is also the only one with kThrough.
    Sound,
    Plasma,
    // Used by DEVIATOR alone, the one weapon with kDeviates. It does 100 from Flesh to
    // HeavyTracks, 50 to both kinds of structure and nothing to the rest.
    Gas,
    Bombs,
    GreatMissile,
    // Shared by DEVASTATOR, CRATE BLAST, SABOTAGE and COLLAPSE, so a change to its row reaches all
    // four.
    Blast,
    SpiceBurst,
    // Used by DEBRIS1 to DEBRIS6. The row is 0 past HeavyTracks, so falling pieces do nothing to
    // aircraft, worms and whatever is built.
    Rubble
};
// clang-format off
constexpr WarheadRow kWarheads[] = { // per cent against each armour
    {"BULLETS",       {100,  45,  18,  15,  60,  20,   0,  15,  22,  16}, 22, 0},
    {"SHELLS",        { 40, 100, 100,  85,  30,  60,  60,  80,  75,  65}, 26, 1},
    {"ROCKETS",       { 35, 100, 100,  85, 130,  60,  60,  70,  85,  75}, 26, 1},
    {"HOWITZER",      {120,  90,  70,  60,   0,  60, 100, 110, 125, 110}, 46, 3},
    {"GRENADES",      {130,  80,  45,  40,   0,  40,  50,  60,  75,  60}, 34, 3},
    {"SOUND",         {150, 110, 110,  80,   0,  80,  20,  40,  60,  50}, 24, 1},
    {"PLASMA",        { 70, 110, 120, 110,   0,  80,  80, 110, 110, 100}, 34, 2},
    {"GAS",           {100, 100, 100, 100,   0,   0,   0,   0,  50,  50}, 40, 0},
    {"BOMBS",         {120, 110, 100,  80,   0,  50, 100, 110, 130, 110}, 44, 3},
    {"GREAT MISSILE", {150, 120, 110,  90,   0,  80, 120, 130, 140, 130}, 60, 2},
    {"BLAST",         {130, 110, 100, 100,   0,  80, 100, 110, 120, 110}, 70, 3},
    {"SPICE BURST",   {150,  80,  60,  30,   0,   0,   0,  20,  20,  10}, 60, 2},
    {"RUBBLE",        {100,  30,  10,   5,   0,   0,   0,   0,   0,   0}, 16, 1},
};
// clang-format on

// Bits of weapons.
constexpr std::uint32_t kArcs = 0x1, kShadow = 0x2, kTrail = 0x10, kHoming = 0x20, kDeviates = 0x40,
                        kTurnsOver = 0x80, kFalls = 0x100, kGlows = 0x200, kBounces = 0x400, kThrough = 0x800,
                        kWalls = 0x1000;
// Bits of explosions.
constexpr std::uint32_t kRises = 0x1, kDarkens = 0x2, kHalf = 0x10, kShines = 0x200, kBlinks = 0x400;
// Bits of buildings.
constexpr std::uint32_t kWorks = 0x40, kBurns = 0x200, kCanBeTaken = 0x400, kApron = 0x200000;
// Together 0x600. Concrete, walls and gun turrets go without it; all other rows have it. Two more
// bits follow from the rest of a row: kWorks stands where working is given, and kApron where the
// ground is larger than the solid part. A new row should keep to both.
constexpr std::uint32_t kHouse = kBurns | kCanBeTaken;

// clang-format off
constexpr UnitRow kUnits[] = {
    {.name = "LIGHT INF", .group = "LIGHT_INF", .houses = All, .kind = kind::Ordinary, .body = Body::Infantry, .art = "LIGHT_INF",
     .cost = 50, .seconds = 3, .health = 70, .armour = Flesh, .speed = 22, .weapon = "LMG", .reloadSeconds = 1.2,
     .sight = 3, .techLevel = 1, .builtAt = "BARRACKS", .speedClass = 0},
    {.name = "TROOPER", .group = "TROOPER", .houses = All, .kind = kind::Ordinary, .body = Body::Infantry, .art = "TROOPER",
     .cost = 100, .seconds = 5, .health = 60, .armour = Flesh, .speed = 20, .weapon = "BAZOOKA", .reloadSeconds = 3,
     .sight = 4, .techLevel = 2, .builtAt = "BARRACKS", .upgrade = 1, .speedClass = 0},
    {.name = "ENGINEER", .group = "ENGINEER", .houses = All, .kind = kind::Capturer, .body = Body::Infantry, .art = "ENGINEER",
     .cost = 400, .seconds = 10, .health = 50, .armour = Flesh, .speed = 20, .sight = 3, .techLevel = 3,
     .builtAt = "BARRACKS", .upgrade = 1, .speedClass = 0},
    {.name = "THUMPER", .group = "THUMPER", .houses = All, .kind = kind::Thumper, .body = Body::Infantry, .art = "THUMPER",
     .cost = 50, .seconds = 5, .health = 50, .armour = Flesh, .speed = 20, .sight = 3, .techLevel = 4,
     .builtAt = "BARRACKS", .upgrade = 1, .speedClass = 0},
    {.name = "GRENADIER", .group = "GRENADIER", .houses = V, .kind = kind::Ordinary, .body = Body::Infantry, .art = "GRENADIER",
     .cost = 100, .seconds = 6, .health = 90, .armour = Flesh, .speed = 20, .weapon = "GRENADE", .reloadSeconds = 2.5,
     .sight = 4, .techLevel = 3, .builtAt = "BARRACKS", .factoryHouses = V, .upgrade = 1, .speedClass = 0},
    {.name = "KHEMRATIS", .group = "KHEMRATIS", .houses = M | Rodeded, .kind = kind::Ordinary, .body = Body::Infantry, .art = "KHEMRATIS",
     .cost = 150, .seconds = 8, .health = 160, .armour = Flesh, .speed = 20, .weapon = "HMG", .secondWeapon = "BAZOOKA",
     .reloadSeconds = 1.5, .sight = 4, .techLevel = 6, .builtAt = "BARRACKS", .factoryHouses = M | Rodeded, .upgrade = 1,
     .alsoNeeds = "PALACE", .speedClass = 0},
    {.name = "DALVIS", .group = "DALVIS", .houses = V | Dalvis, .kind = kind::StealthInfantry, .body = Body::Infantry, .art = "DALVIS",
     .cost = 0, .seconds = 90, .health = 160, .armour = Flesh, .speed = 26, .weapon = "DALVIS GUN", .secondWeapon = "BAZOOKA",
     .reloadSeconds = 1.2, .sight = 5, .techLevel = 7, .builtAt = "PALACE", .factoryHouses = V, .speedClass = 0},
    {.name = "SABOTEUR", .group = "SABOTEUR", .houses = I, .kind = kind::Saboteur, .body = Body::Infantry, .art = "SABOTEUR",
     .cost = 0, .seconds = 90, .health = 60, .armour = Flesh, .speed = 34, .sight = 4, .techLevel = 7,
     .builtAt = "PALACE", .factoryHouses = I, .death = "EX_BANG13", .speedClass = 0},

    {.name = "TRIKE", .group = "TRIKE", .houses = All, .kind = kind::Ordinary, .body = Body::Vehicle, .art = "TRIKE",
     .cost = 300, .seconds = 7, .health = 180, .armour = Wheels, .speed = 78, .turnDelay = 0, .weapon = "HMG", .reloadSeconds = 1,
     .sight = 5, .techLevel = 2, .builtAt = "LIGHT_FACTORY", .starport = true, .death = "EX_BANG11", .speedClass = 1},
    {.name = "RAIDER", .group = "RAIDER", .houses = I | Smugglers, .kind = kind::Ordinary, .body = Body::Vehicle, .art = "RAIDER",
     .cost = 325, .seconds = 7, .health = 160, .armour = Wheels, .speed = 96, .turnDelay = 0, .weapon = "HMG", .reloadSeconds = 0.9,
     .sight = 5, .techLevel = 2, .builtAt = "LIGHT_FACTORY", .factoryHouses = I, .death = "EX_BANG11", .speedClass = 1},
    {.name = "STEALTH RAIDER", .group = "STEALTH_RAIDER", .houses = I, .kind = kind::Ordinary, .body = Body::Vehicle, .art = "RAIDER",
     .cost = 425, .seconds = 9, .health = 160, .armour = Wheels, .speed = 92, .turnDelay = 0, .weapon = "HMG", .reloadSeconds = 0.9,
     .sight = 5, .techLevel = 7, .builtAt = "LIGHT_FACTORY", .factoryHouses = I, .upgrade = 1, .death = "EX_BANG11", .speedClass = 1},
    {.name = "QUAD", .group = "QUAD", .houses = All, .kind = kind::Ordinary, .body = Body::Vehicle, .art = "QUAD",
     .cost = 400, .seconds = 9, .health = 260, .armour = Wheels, .speed = 64, .turnDelay = 0, .weapon = "ROCKET", .reloadSeconds = 2.6,
     .sight = 5, .techLevel = 3, .builtAt = "LIGHT_FACTORY", .upgrade = 1, .starport = true, .death = "EX_BANG11", .speedClass = 1},

    {.name = "VELANTIS COMBAT TANK", .group = "COMBAT_TANK", .houses = V | Smugglers | Mercenaries, .kind = kind::Ordinary, .body = Body::Vehicle,
     .art = "COMBAT_TANK_V", .turret = "COMBAT_TANK_V",
     .cost = 700, .seconds = 13, .health = 500, .armour = Tracks, .speed = 48, .weapon = "80MM GUN", .reloadSeconds = 2.2,
     .sight = 4, .techLevel = 4, .builtAt = "HEAVY_FACTORY", .starport = true, .crushes = true, .death = "EX_BANG13", .speedClass = 2},
    {.name = "MORVASKAR COMBAT TANK", .group = "COMBAT_TANK", .houses = M | Rodeded, .kind = kind::Ordinary, .body = Body::Vehicle,
     .art = "COMBAT_TANK_M", .turret = "COMBAT_TANK_M",
     .cost = 700, .seconds = 13, .health = 580, .armour = Tracks, .speed = 42, .weapon = "80MM GUN", .reloadSeconds = 2.3,
     .sight = 4, .techLevel = 4, .builtAt = "HEAVY_FACTORY", .starport = true, .crushes = true, .death = "EX_BANG13", .speedClass = 2},
    {.name = "ILVAR COMBAT TANK", .group = "COMBAT_TANK", .houses = I, .kind = kind::Ordinary, .body = Body::Vehicle,
     .art = "COMBAT_TANK_I", .turret = "COMBAT_TANK_I",
     .cost = 700, .seconds = 13, .health = 440, .armour = Tracks, .speed = 56, .weapon = "80MM GUN", .reloadSeconds = 2,
     .sight = 4, .techLevel = 4, .builtAt = "HEAVY_FACTORY", .starport = true, .crushes = true, .death = "EX_BANG13", .speedClass = 2},
    {.name = "SIEGE TANK", .group = "SIEGE_TANK", .houses = All, .kind = kind::Ordinary, .body = Body::Vehicle,
     .art = "SIEGE_TANK", .turret = "SIEGE_TANK",
     .cost = 850, .seconds = 16, .health = 480, .armour = Tracks, .speed = 40, .weapon = "155MM HOWITZER", .reloadSeconds = 3.5,
     .sight = 5, .techLevel = 6, .builtAt = "HEAVY_FACTORY", .upgrade = 2, .starport = true, .crushes = true, .death = "EX_BANG13", .speedClass = 2},
    {.name = "MISSILE TANK", .group = "MISSILE_TANK", .houses = All, .kind = kind::Ordinary, .body = Body::Vehicle, .art = "MISSILE_TANK",
     .cost = 900, .seconds = 17, .health = 380, .armour = Tracks, .speed = 48, .weapon = "MTANK ROCKET", .reloadSeconds = 3.5,
     .sight = 5, .techLevel = 5, .builtAt = "HEAVY_FACTORY", .upgrade = 1, .starport = true, .death = "EX_BANG13", .speedClass = 2},
    {.name = "SONIC TANK", .group = "SONIC_TANK", .houses = V, .kind = kind::Ordinary, .body = Body::Vehicle, .art = "SONIC_TANK",
     .cost = 1000, .seconds = 20, .health = 480, .armour = Tracks, .speed = 48, .weapon = "SOUND", .reloadSeconds = 4,
     .sight = 5, .techLevel = 7, .builtAt = "HEAVY_FACTORY", .factoryHouses = V, .alsoNeeds = "RESEARCH_CENTRE", .death = "EX_BANG13", .speedClass = 2},
    {.name = "DEVASTATOR", .group = "DEVASTATOR", .houses = M, .kind = kind::SelfDestructing, .body = Body::Vehicle, .art = "DEVASTATOR",
     .cost = 1100, .seconds = 22, .health = 1000, .armour = HeavyTracks, .speed = 26, .turnDelay = 2, .weapon = "DEVBULLET", .reloadSeconds = 3,
     .sight = 5, .techLevel = 7, .builtAt = "HEAVY_FACTORY", .factoryHouses = M, .alsoNeeds = "RESEARCH_CENTRE", .crushes = true, .death = "EX_DEVDEATH", .speedClass = 2},
    {.name = "DEVASTATOR TANK", .group = "DEVASTATOR", .houses = Rodeded | Mercenaries, .kind = kind::SelfDestructing, .body = Body::Vehicle, .art = "DEVASTATOR",
     .cost = 1100, .seconds = 22, .health = 1000, .armour = HeavyTracks, .speed = 26, .turnDelay = 2, .weapon = "DEVBULLET", .reloadSeconds = 3,
     .sight = 5, .techLevel = 7, .builtAt = "HEAVY_FACTORY", .factoryHouses = Rodeded | Mercenaries, .alsoNeeds = "RESEARCH_CENTRE", .crushes = true, .death = "EX_DEVDEATH", .speedClass = 2},
    {.name = "DEVIATOR", .group = "DEVIATOR", .houses = I, .kind = kind::Ordinary, .body = Body::Vehicle, .art = "DEVIATOR",
     .cost = 1000, .seconds = 20, .health = 320, .armour = Tracks, .speed = 48, .weapon = "DEVIATOR", .reloadSeconds = 5,
     .sight = 5, .techLevel = 7, .builtAt = "HEAVY_FACTORY", .factoryHouses = I, .alsoNeeds = "RESEARCH_CENTRE", .death = "EX_BANG13", .speedClass = 2},
    {.name = "HARVESTER", .group = "HARVESTER", .houses = All, .kind = kind::Harvester, .body = Body::Vehicle, .art = "HARVESTER",
     .cost = 1000, .seconds = 18, .health = 700, .armour = HeavyTracks, .speed = 48, .turnDelay = 1,
     .sight = 3, .techLevel = 2, .builtAt = "HEAVY_FACTORY", .alsoNeeds = "REFINERY", .starport = true, .death = "EX_BANG14", .speedClass = 2},
    {.name = "MCV", .group = "MCV", .houses = All, .kind = kind::Mcv, .body = Body::Vehicle, .art = "MCV",
     .cost = 2000, .seconds = 35, .health = 700, .armour = HeavyTracks, .speed = 36, .turnDelay = 1,
     .sight = 4, .techLevel = 5, .builtAt = "HEAVY_FACTORY", .upgrade = 1, .starport = true, .crushes = true, .death = "EX_BANG14", .speedClass = 2},

    {.name = "CARRYALL", .group = "CARRYALL", .houses = All, .kind = kind::Carryall, .body = Body::Flyer, .art = "CARRYALL",
     .cost = 800, .seconds = 18, .health = 250, .armour = Aircraft, .speed = 200, .turnDelay = 0,
     .sight = 2, .techLevel = 5, .builtAt = "HIGH_TECH_FACTORY", .starport = true, .death = "EX_BANG14", .speedClass = 3},
    {.name = "ORNITHOPTER", .group = "ORNITHOPTER", .houses = All, .kind = kind::Bomber, .body = Body::Flapper, .art = "ORNITHOPTER",
     .cost = 0, .seconds = 150, .health = 180, .armour = Aircraft, .speed = 130, .turnDelay = 0, .weapon = "ORNIBOMB", .reloadSeconds = 1,
     .sight = 2, .techLevel = 7, .builtAt = "HIGH_TECH_FACTORY", .upgrade = 1, .death = "EX_BANG14", .speedClass = 3},
    {.name = "FRIGATE", .group = "FRIGATE", .houses = All, .kind = kind::Frigate, .body = Body::Flyer, .art = "FRIGATE",
     .cost = 0, .seconds = 0, .health = 2000, .armour = Aircraft, .speed = 90, .turnDelay = 1,
     .sight = 2, .techLevel = 99, .death = "EX_BANG14", .speedClass = 3},
    {.name = "ZAZIV UVUR", .group = "ZAZIV_UVUR", .houses = M, .kind = kind::Missile, .body = Body::Missile, .art = "ZAZIV_UVUR",
     .cost = 0, .seconds = 300, .health = 70, .armour = Aircraft, .speed = 200, .turnDelay = 0, .weapon = "DHBOMB",
     .sight = 0, .techLevel = 7, .builtAt = "PALACE", .factoryHouses = M, .death = "EX_ZAZIVUVUR", .speedClass = 3},
    {.name = "SANDWORM", .group = "SANDWORM", .houses = All, .kind = kind::Worm, .body = Body::Hidden,
     .cost = 0, .seconds = 0, .health = 1000, .armour = WormHide, .speed = 40, .turnDelay = 0,
     .sight = 0, .techLevel = 99, .death = "EX_WORM", .speedClass = 2},
};

// Cells of buildings, by 4 * row + column.
constexpr std::uint16_t k1x1 = 0x1, k2x2 = 0x33, k3x2 = 0x77, k2x3 = 0x333, k3x3 = 0x777, k3x4 = 0x7777;
// Each hex digit is one row of cells, the lowest digit being the top row and its lowest bit the
// first column. 0x7772 reads from the top as 2, the middle column alone, then three times 7, all
// three columns. The palaces pair it with a solid part of 0x772, the same shape without its bottom
// row. In every building the solid cells are also ground cells.
constexpr std::uint16_t kTower = 0x7772; // three wide, only the middle of its highest row taken

// A row for Three is a pattern, from which houseVersions() makes one row for each of three houses.
// A row for other houses is kept as it is, and takes those houses away from the pattern of the
// same group. needs and alsoNeeds, like builtAt of the units, hold a group and not a name: the
// group is the same in all versions, so OUTPOST still fits once the name has become VELANTIS
// OUTPOST.
constexpr BuildingRow kBuildings[] = {
    {.name = "CONCRETE", .group = "CONCRETE", .houses = Three, .buildingClass = buildingclass::Concrete, .columns = 2, .rows = 2, .ground = k2x2, .solid = k2x2,
     .art = "CONCRETE", .cost = 20, .seconds = 2, .health = 1, .armour = Slab, .sight = 0, .techLevel = 1, .needs = "CONSTRUCTION_YARD"},
    {.name = "CONSTRUCTION YARD", .group = "CONSTRUCTION_YARD", .houses = Three, .buildingClass = buildingclass::ConstructionYard, .columns = 3, .rows = 3, .ground = k3x3, .solid = k3x3,
     .art = "CONSTRUCTION_YARD", .buildUp = 16, .working = 8,
     .cost = 2000, .seconds = 60, .health = 3000, .armour = StrongStructure, .power = 0, .sight = 5, .techLevel = 9, .flags = kHouse | kWorks},
    {.name = "WIND TRAP", .group = "WIND_TRAP", .houses = Three, .buildingClass = buildingclass::Plain, .columns = 2, .rows = 2, .ground = k2x2, .solid = k2x2,
     .art = "WIND_TRAP", .buildUp = 10,
     .cost = 225, .seconds = 8, .health = 1000, .armour = Structure, .power = -150, .techLevel = 1, .needs = "CONSTRUCTION_YARD", .flags = kHouse},
    {.name = "REFINERY", .group = "REFINERY", .houses = Three, .buildingClass = buildingclass::Refinery, .columns = 3, .rows = 3, .ground = k3x3, .solid = k3x2,
     .art = "REFINERY", .buildUp = 12, .working = 8,
     .cost = 1500, .seconds = 18, .health = 1800, .armour = Structure, .power = 40, .techLevel = 1, .needs = "WIND_TRAP",
     .exitX = 1, .exitY = 2, .exitToX = 1, .exitToY = 3, .flags = kHouse | kWorks | kApron},
    {.name = "SILO", .group = "SILO", .houses = Three, .buildingClass = buildingclass::Silo, .columns = 1, .rows = 1, .ground = k1x1, .solid = k1x1,
     .art = "SILO", .states = 4, .buildUp = 6,
     .cost = 120, .seconds = 5, .health = 500, .armour = Structure, .power = 5, .sight = 2, .techLevel = 1, .needs = "REFINERY", .flags = kHouse},
    {.name = "BARRACKS", .group = "BARRACKS", .houses = Three, .buildingClass = buildingclass::Barracks, .columns = 2, .rows = 3, .ground = k2x3, .solid = k2x2,
     .art = "BARRACKS", .ownLook = true, .buildUp = 10, .working = 6,
     .cost = 225, .seconds = 9, .health = 1200, .armour = Structure, .power = 20, .techLevel = 1, .needs = "WIND_TRAP", .upgrades = 1,
     .exitX = 0, .exitY = 1, .exitToX = 0, .exitToY = 2, .flags = kHouse | kWorks | kApron},
    {.name = "LIGHT FACTORY", .group = "LIGHT_FACTORY", .houses = Three, .buildingClass = buildingclass::LightFactory, .columns = 3, .rows = 3, .ground = k3x3, .solid = k3x2,
     .art = "LIGHT_FACTORY", .buildUp = 12, .working = 8,
     .cost = 500, .seconds = 12, .health = 1400, .armour = Structure, .power = 30, .techLevel = 2, .needs = "REFINERY", .upgrades = 1,
     .exitX = 2, .exitY = 1, .exitToX = 2, .exitToY = 2, .flags = kHouse | kWorks | kApron},
    {.name = "HEAVY FACTORY", .group = "HEAVY_FACTORY", .houses = Three, .buildingClass = buildingclass::HeavyFactory, .columns = 3, .rows = 4, .ground = k3x4, .solid = k3x3,
     .art = "HEAVY_FACTORY", .buildUp = 14, .working = 8,
     .cost = 1000, .seconds = 18, .health = 2000, .armour = StrongStructure, .power = 50, .techLevel = 3, .needs = "LIGHT_FACTORY", .alsoNeeds = "OUTPOST", .upgrades = 2,
     .exitX = 0, .exitY = 2, .exitToX = 0, .exitToY = 3, .flags = kHouse | kWorks | kApron},
    {.name = "HIGH TECH FACTORY", .group = "HIGH_TECH_FACTORY", .houses = Three, .buildingClass = buildingclass::HighTechFactory, .columns = 3, .rows = 3, .ground = k3x3, .solid = k3x2,
     .art = "HIGH_TECH_FACTORY", .buildUp = 12, .working = 8,
     .cost = 750, .seconds = 16, .health = 1400, .armour = Structure, .power = 50, .techLevel = 5, .needs = "HEAVY_FACTORY", .upgrades = 1,
     .exitX = 1, .exitY = 1, .exitToX = 1, .exitToY = 2, .flags = kHouse | kWorks | kApron},
    {.name = "OUTPOST", .group = "OUTPOST", .houses = Three, .buildingClass = buildingclass::Radar, .columns = 2, .rows = 2, .ground = k2x2, .solid = k2x2,
     .art = "OUTPOST", .buildUp = 10,
     .cost = 400, .seconds = 12, .health = 1000, .armour = Structure, .power = 40, .sight = 7, .techLevel = 2, .needs = "BARRACKS", .flags = kHouse},
    {.name = "STAR PORT", .group = "STAR_PORT", .houses = Three, .buildingClass = buildingclass::Starport, .columns = 3, .rows = 3, .ground = k3x3, .solid = k3x2,
     .art = "STAR_PORT", .buildUp = 12, .working = 8,
     .cost = 1500, .seconds = 20, .health = 1800, .armour = StrongStructure, .power = 50, .techLevel = 6, .needs = "OUTPOST", .alsoNeeds = "HEAVY_FACTORY",
     .exitX = 1, .exitY = 2, .exitToX = 1, .exitToY = 3, .flags = kHouse | kWorks | kApron},
    {.name = "REPAIR PAD", .group = "REPAIR_PAD", .houses = Three, .buildingClass = buildingclass::RepairPad, .columns = 3, .rows = 3, .ground = k3x3, .solid = k3x3,
     .art = "REPAIR_PAD", .buildUp = 8, .working = 8,
     .cost = 700, .seconds = 14, .health = 1200, .armour = Structure, .power = 20, .techLevel = 4, .needs = "HEAVY_FACTORY",
     .exitX = 1, .exitY = 1, .exitToX = 1, .exitToY = 3, .flags = kHouse | kWorks},
    {.name = "RESEARCH CENTRE", .group = "RESEARCH_CENTRE", .houses = Three, .buildingClass = buildingclass::Plain, .columns = 3, .rows = 2, .ground = k3x2, .solid = k3x2,
     .art = "RESEARCH_CENTRE", .buildUp = 12,
     .cost = 1200, .seconds = 22, .health = 1400, .armour = Structure, .power = 70, .techLevel = 6, .needs = "HIGH_TECH_FACTORY", .flags = kHouse},
    {.name = "PALACE", .group = "PALACE", .houses = Three, .buildingClass = buildingclass::MissilePalace, .columns = 3, .rows = 4, .ground = kTower, .solid = 0x772,
     .art = "PALACE", .ownLook = true, .buildUp = 16, .working = 8,
     .cost = 2500, .seconds = 40, .health = 3000, .armour = StrongStructure, .power = 100, .sight = 6, .techLevel = 7, .needs = "RESEARCH_CENTRE",
     .exitX = 1, .exitY = 2, .exitToX = 1, .exitToY = 3, .flags = kHouse | kWorks | kApron},
    {.name = "MEDIUM GUN TURRET", .group = "MEDIUM_GUN_TURRET", .houses = Three, .buildingClass = buildingclass::Turret, .columns = 1, .rows = 1, .ground = k1x1, .solid = k1x1,
     .art = "MEDIUM_GUN_TURRET", .states = 16, .gun = "MEDIUM_GUN", .buildUp = 6,
     .cost = 400, .seconds = 9, .health = 1400, .armour = StrongStructure, .power = 15, .sight = 6, .techLevel = 3, .needs = "OUTPOST",
     .weapon = "110MM GUN", .reloadSeconds = 1.6},
    {.name = "LARGE GUN TURRET", .group = "LARGE_GUN_TURRET", .houses = Three, .buildingClass = buildingclass::Turret, .columns = 1, .rows = 1, .ground = k1x1, .solid = k1x1,
     .art = "LARGE_GUN_TURRET", .states = 16, .gun = "LARGE_GUN", .buildUp = 6,
     .cost = 650, .seconds = 12, .health = 1500, .armour = StrongStructure, .power = 30, .sight = 7, .techLevel = 6, .needs = "OUTPOST", .alsoNeeds = "HEAVY_FACTORY",
     .weapon = "NEW ROCKET", .reloadSeconds = 2.5},
    {.name = "WALL", .group = "WALL", .houses = Three, .buildingClass = buildingclass::Wall, .columns = 1, .rows = 1, .ground = k1x1, .solid = k1x1,
     .art = "WALL", .states = 16,
     .cost = 20, .seconds = 2, .health = 600, .armour = Wall, .sight = 1, .techLevel = 3, .needs = "BARRACKS"},

    {.name = "IMPERIAL PALACE", .group = "PALACE", .houses = Rodeded, .buildingClass = buildingclass::MissilePalace, .columns = 3, .rows = 4, .ground = kTower, .solid = 0x772,
     .art = "PALACE_IMPERIAL", .buildUp = 16, .working = 8,
     .cost = 2500, .seconds = 40, .health = 4000, .armour = StrongStructure, .power = 100, .sight = 6, .techLevel = 7, .needs = "RESEARCH_CENTRE",
     .exitX = 1, .exitY = 2, .exitToX = 1, .exitToY = 3, .flags = kHouse | kWorks | kApron},
    {.name = "IMPERIAL HEAVY FACTORY", .group = "HEAVY_FACTORY", .houses = Rodeded, .buildingClass = buildingclass::HeavyFactory, .columns = 3, .rows = 4, .ground = k3x4, .solid = k3x3,
     .art = "HEAVY_FACTORY", .buildUp = 14, .working = 8,
     .cost = 1000, .seconds = 18, .health = 2200, .armour = StrongStructure, .power = 50, .techLevel = 3, .needs = "LIGHT_FACTORY", .alsoNeeds = "OUTPOST", .upgrades = 2,
     .exitX = 0, .exitY = 2, .exitToX = 0, .exitToY = 3, .flags = kHouse | kWorks | kApron},
    {.name = "MERCENARY HEAVY FACTORY", .group = "HEAVY_FACTORY", .houses = Smugglers | Mercenaries, .buildingClass = buildingclass::HeavyFactory, .columns = 3, .rows = 4, .ground = k3x4, .solid = k3x3,
     .art = "HEAVY_FACTORY", .buildUp = 14, .working = 8,
     .cost = 1000, .seconds = 18, .health = 2000, .armour = StrongStructure, .power = 50, .techLevel = 3, .needs = "LIGHT_FACTORY", .alsoNeeds = "OUTPOST", .upgrades = 2,
     .exitX = 0, .exitY = 2, .exitToX = 0, .exitToY = 3, .flags = kHouse | kWorks | kApron},
};

// Weapons find these by the name in their second column; all eleven are in use, and no weapon
// names one that is absent. The compiler cannot match the texts, so a name changed here must be
// changed there too. The same word in two tables is no link in itself: GRENADE is both a bullet
// and a weapon.
constexpr BulletRow kBullets[] = {
    {"TRACER", 16}, {"SHELL", 1}, {"BIG_SHELL", 1}, {"ROCKET", 32}, {"BIG_ROCKET", 32}, {"GRENADE", 8}, {"SOUND", 1},
    {"PLASMA", 4},  {"BOMB", 1},  {"DEBRIS", 8},    {"SPICE", 4},
};

// Named by the death of units and by the last two columns of weapons; each name used there has its
// row here. The blank in EX_NEW ROCKET belongs to the name, as it does in the weapon NEW ROCKET. A
// fifth value is given only together with kBlinks, for EX_TRIKEM and MUZ_GUN; the other rows leave
// it at its default.
constexpr ExplosionRow kExplosions[] = {
    {"EX_BANG11", 10, "S_BANG1", kShines},
    {"EX_BANG13", 12, "S_BANG2", kShines},
    {"EX_BANG14", 14, "S_BANG3", kShines},
    {"EX_BUILDING", 12, "S_BUILDDIE", kShines},
    {"EX_DEVDEATH", 16, "S_BANG3", kShines},
    {"EX_ZAZIVUVUR", 16, "S_BIGBANG", kShines},
    {"EX_NEW ROCKET", 8, "S_ROCKHIT", kShines},
    {"EX_ROCKET", 8, "S_ROCKHIT", kShines},
    {"EX_BAZOOKA", 7, "S_ROCKHIT", kShines},
    {"EX_GRENADE", 7, "S_GRENHIT", kShines},
    {"EX_WALL", 6, "S_WALLDIE"},
    {"EX_MG", 4, ""},
    {"EX_HMG", 4, ""},
    {"EX_TANKGUN", 6, "S_SHELLHIT", kShines},
    {"EX_155MMGUN", 9, "S_BANG1", kShines},
    {"EX_TRIKEM", 32, "", kBlinks, 0x07},
    {"MUZ_GUN", 32, "", kBlinks, 0x0f},
    {"EX_FLASH", 4, "", kShines},
    {"EX_TRAIL1", 6, "", kHalf},
    {"EX_SMOKE1", 8, "", kHalf | kRises},
    {"EX_SMOKE3", 10, "", kHalf | kRises},
    {"EX_PUFF", 4, "", kHalf},
    {"EX_THPUFF", 7, "S_THUMP", kHalf},
    {"EX_FLAME1", 10, "", kShines},
    {"EX_FLAME2", 10, "", kShines},
    {"EX_DEVSPARK1", 5, "", kShines},
    {"EX_DEVIATE", 12, "S_GASHIT", kHalf},
    {"EX_DEVASTATOR", 10, "S_PLASHIT", kShines},
    {"EX_WHITEN1", 14, "", kShines},
    {"EX_DHM", 8, "", kHalf},
    {"EX_WORM", 24, "S_WORMEAT"},
    {"EX_WORMDUST", 8, "", kHalf},
    {"EX_WORMSN1", 5, "", kHalf},
    {"EX_WORMSN2", 5, "", kHalf},
    {"EX_WORMSN3", 5, "", kHalf},
    {"EX_WORMSN4", 5, "", kHalf},
    {"EX_WORMSN5", 5, "", kHalf},
    {"EX_WORMSN6", 5, "", kHalf},
    {"EX_HARVDUST0", 6, "", kHalf},
    {"EX_HARVDUST1", 6, "", kHalf},
    {"EX_HARVDUST2", 6, "", kHalf},
    {"EX_HARVDUST3", 6, "", kHalf},
    {"EX_HARVDUST4", 6, "", kHalf},
    {"EX_HARVDUST5", 6, "", kHalf},
    {"EX_HARVDUST6", 6, "", kHalf},
    {"EX_HARVDUST7", 6, "", kHalf},
    {"EX_SPICEBLOOM", 14, "S_BLOOM"},
    {"EX_REF", 10, "", kHalf | kRises},
    {"EX_HARV", 10, ""}, // a harvester driving onto its refinery's dock, in the side's colour
    {"EX_GREENEXP", 8, "S_CRATE", kShines},
    {"EX_CRATEMONEY", 8, "S_CRATE"},
    {"EX_CRATEMAP", 8, "S_CRATE"},
    {"EX_CRATESTEALTH", 8, "S_CRATE"},
    {"EX_CLICK", 6, "", kDarkens}, // where an order leads
};

// The game names the grenade that a dying grenadier drops by its number, 33.
constexpr WeaponRow kWeapons[] = {
    {"LMG", "TRACER", 14, 4, 12, Bullets, 0, false, "S_LMG", "EX_MG", ""},
    {"HMG", "TRACER", 30, 4.5, 12, Bullets, 0, false, "S_LMG", "EX_HMG", ""},
    {"M_LMG", "TRACER", 14, 4, 12, Bullets, 0, false, "S_LMG", "EX_MG", ""},
    {"M_HMG", "TRACER", 30, 4.5, 12, Bullets, 0, false, "S_LMG", "EX_HMG", ""},
    {"80MM GUN", "SHELL", 62, 5, 11, Shells, kWalls, false, "S_TANKGUN", "EX_TANKGUN", ""},
    {"90MM GUN", "SHELL", 72, 5, 11, Shells, kWalls, false, "S_TANKGUN", "EX_TANKGUN", ""},
    {"110MM GUN", "BIG_SHELL", 85, 6.5, 11, Shells, 0, false, "S_TANKGUN", "EX_TANKGUN", ""},
    {"ROCKET", "ROCKET", 44, 5.5, 7, Rockets, kTrail | kHoming, true, "S_MISSILE", "EX_ROCKET", "EX_TRAIL1"},
    {"NEW ROCKET", "BIG_ROCKET", 110, 8, 8, Rockets, kTrail | kHoming, true, "S_MISSILE", "EX_NEW ROCKET", "EX_TRAIL1"},
    {"BAZOOKA", "ROCKET", 27, 5, 7, Rockets, kTrail | kHoming, true, "S_MISSILE", "EX_BAZOOKA", "EX_TRAIL1"},
    {"NON HOMING", "ROCKET", 27, 5, 7, Rockets, kTrail, false, "S_MISSILE", "EX_BAZOOKA", "EX_TRAIL1"},
    {"MTANK ROCKET", "BIG_ROCKET", 170, 8.5, 7, Rockets, kTrail | kHoming, true, "S_MISSILE", "EX_NEW ROCKET", "EX_TRAIL1"},
    {"HYDRA", "ROCKET", 50, 6, 8, Rockets, kTrail, false, "S_MISSILE", "EX_ROCKET", "EX_TRAIL1"},
    {"155MM HOWITZER", "BIG_SHELL", 110, 8, 6, Howitzer, kArcs | kShadow, false, "S_HOWITZER", "EX_155MMGUN", ""},
    {"155MM SPLIT", "BIG_SHELL", 60, 8, 6, Howitzer, kArcs | kShadow, false, "S_HOWITZER", "EX_155MMGUN", ""},
    {"DEVBULLET", "PLASMA", 200, 6, 8, Plasma, kTurnsOver | kGlows, false, "S_PLASMA", "EX_DEVASTATOR", ""},
    {"DEVASTATOR", "PLASMA", 900, 4, 8, Blast, 0, false, "", "EX_DEVDEATH", ""},
    {"DEVIATOR", "BIG_ROCKET", 2, 7.5, 7, Gas, kTrail | kHoming | kDeviates, false, "S_MISSILE", "EX_DEVIATE", "EX_TRAIL1"},
    {"SOUND", "SOUND", 60, 6.5, 9, Sound, kThrough, false, "S_SONIC", "", ""},
    {"ORNIBOMB", "BOMB", 130, 2, 1, Bombs, kFalls, false, "S_BOMBFALL", "EX_BANG13", ""},
    {"DHBOMB", "DEBRIS", 240, 8, 6, GreatMissile, kArcs | kTurnsOver, false, "", "EX_BANG14", ""},
    {"BULLET14", "SHELL", 50, 5, 11, Shells, 0, false, "S_TANKGUN", "EX_TANKGUN", ""},
    {"DALVIS GUN", "TRACER", 30, 5, 12, Bullets, 0, false, "S_LMG", "EX_HMG", ""},
    {"SPICEEXPL", "SPICE", 160, 4, 5, SpiceBurst, kArcs | kTurnsOver | kShadow, false, "", "EX_PUFF", ""},
    {"CRATE BLAST", "SHELL", 220, 2, 8, Blast, 0, false, "", "EX_BANG14", ""},
    {"DEBRIS1", "DEBRIS", 4, 3, 4, Rubble, kFalls | kTurnsOver | kShadow, false, "", "EX_PUFF", ""},
    {"DEBRIS2", "DEBRIS", 4, 3, 4, Rubble, kFalls | kTurnsOver | kShadow, false, "", "EX_PUFF", ""},
    {"DEBRIS3", "DEBRIS", 4, 3, 4, Rubble, kFalls | kTurnsOver | kShadow, false, "", "EX_SMOKE1", ""},
    {"DEBRIS4", "DEBRIS", 4, 3, 4, Rubble, kFalls | kTurnsOver | kShadow, false, "", "EX_SMOKE1", ""},
    {"DEBRIS5", "DEBRIS", 6, 3, 4, Rubble, kFalls | kTurnsOver | kShadow, false, "", "EX_FLAME1", ""},
    {"DEBRIS6", "DEBRIS", 6, 3, 4, Rubble, kFalls | kTurnsOver | kShadow, false, "", "EX_FLAME2", ""},
    {"SABOTAGE", "SHELL", 1500, 2, 8, Blast, 0, false, "", "EX_BANG14", ""},
    {"COLLAPSE", "SHELL", 150, 2, 8, Blast, 0, false, "", "EX_BANG14", ""},
    {"GRENADE", "GRENADE", 55, 4.5, 5, Grenades, kArcs | kTurnsOver | kShadow, false, "S_GRENADE", "EX_GRENADE", ""},
};
// clang-format on
static_assert(kWeapons[33].name == "GRENADE");

// This list, kSuffixes, kVersions and kPalaceClasses are read with one and the same house number,
// 0 to 2, so a change of order in one must be made in all four. The blank at the end parts the
// prefix from the name, as in ILVAR SILO.
constexpr std::string_view kPrefixes[] = {"VELANTIS ", "MORVASKAR ", "ILVAR "};
// Only rows with ownLook get these, which are BARRACKS and PALACE. The art of the combat tanks
// ends in the same way, but is written out in the unit rows.
constexpr std::string_view kSuffixes[] = {"_V", "_M", "_I"};
// The other houses build like one of the three, except where they have a version of their own.
constexpr std::uint8_t kVersions[] = {V | Dalvis | Smugglers | Mercenaries, M | Rodeded, I};
// The table has one shared palace, of the missile kind, and these make three kinds of it. The
// order fits the units built there: DALVIS has V as its factoryHouses, ZAZIV UVUR has M and
// SABOTEUR has I.
constexpr int kPalaceClasses[] = {buildingclass::StealthPalace, buildingclass::MissilePalace,
                                  buildingclass::SaboteurPalace};

// Texts of rows made at run time; a deque never moves them.
std::string_view keep(std::string text) {
    // The rows hold only views, so the characters must stay where they are while the program runs.
    // A growing vector would move its strings, and a short text, which usually lies inside the
    // string object itself, would leave its view pointing at freed memory. For the same reason
    // nothing may be taken out again.
    static std::deque<std::string> texts;
    return texts.emplace_back(std::move(text));
}

// Each row for Three becomes three rows, in the order V, M, I; the others stay single, and the
// order of kBuildings is kept. The 17 shared rows and 3 special ones make 54, so a position in the
// result is not a position in the table.
std::vector<BuildingRow> houseVersions() {
    std::vector<BuildingRow> rows;
    // A missile starts in the palace's tower: so many pixels from the middle of the cell below its west end.
    const auto setLaunch = [](BuildingRow& row) {
        // Of the three palaces made from the shared row only Morvaskar's is still of this class
        // here; the IMPERIAL PALACE is the other row that passes. The stealth and saboteur palaces
        // keep 1 and 3 from the table, which are cells and not pixels.
        if (row.buildingClass != buildingclass::MissilePalace) return;
        row.exitToX = 32;
        row.exitToY = -128;
    };
    for (const BuildingRow& row : kBuildings) {
        if (row.houses != Three) {
            // Copied with the name and art it has, without prefix or suffix.
            setLaunch(rows.emplace_back(row));
            continue;
        }
        // Gathers the houses that have a row of their own in this group: Rodeded, Smugglers and
        // Mercenaries for HEAVY_FACTORY, Rodeded for PALACE, and none for the rest, where it stays
        // 0. The whole table is searched, so a special row may stand before or after the shared
        // one.
        int others = 0;
        for (const BuildingRow& other : kBuildings)
            if (other.group == row.group && other.houses != Three) others |= other.houses;
        for (int house = 0; house < 3; ++house) {
            // The reference holds only until the next emplace_back, which may move the rows, so
            // all changes to a version are made within this turn.
            BuildingRow& version = rows.emplace_back(row);
            version.name = keep(std::string(kPrefixes[house]).append(row.name));
            // For HEAVY_FACTORY the first version loses Smugglers and Mercenaries and keeps V and
            // Dalvis, and the second loses Rodeded and keeps M. Otherwise these houses would have
            // two rows in one group. The cast is there because ~ and & give an int.
            version.houses = static_cast<std::uint8_t>(kVersions[house] & ~others);
            // BARRACKS becomes BARRACKS_V, BARRACKS_M and BARRACKS_I, and the plain name is no
            // longer found. Without ownLook the three versions share one art, and a search by art
            // meets the Velantis row first.
            if (row.ownLook) version.art = keep(std::string(row.art).append(kSuffixes[house]));
            // Must come before setLaunch(), which looks at the class; the other way round, all
            // three palaces would get the missile's place as their exit.
            if (row.group == "PALACE") version.buildingClass = kPalaceClasses[house];
            setLaunch(version);
        }
    }
    return rows;
}

} // namespace

// Units are not split as buildings are; their versions are written out. COMBAT_TANK has three rows
// and DEVASTATOR two, and no house stands in two rows of one group. Neither group nor art is a
// unique key: RAIDER and STEALTH RAIDER share their art, and SANDWORM gives none.
std::span<const UnitRow> unitRows() {
    return kUnits;
}
std::span<const BuildingRow> buildingRows() {
    // Made on the first call. The language lets one thread build it while others wait, so jobs
    // that run side by side may ask for it. It is not changed afterwards, and spans and references
    // into it stay good while the program runs.
    static const std::vector<BuildingRow> rows = houseVersions();
    return rows;
}
std::span<const BulletRow> bulletRows() {
    return kBullets;
}
std::span<const ExplosionRow> explosionRows() {
    return kExplosions;
}
// Position counts here as well as name: GRENADE must stay at 33, counted from 0, and the
// static_assert stops the build when a row is added or removed before it. New weapons therefore go
// to the end. kTrail and a name in the last column go together in every row.
std::span<const WeaponRow> weaponRows() {
    return kWeapons;
}
// Rows follow Warhead and percentages follow Armour, so a reader needs both numbers: Rockets
// against Aircraft is row 2, place 4, which is 130.
std::span<const WarheadRow> warheadRows() {
    return kWarheads;
}
// Ten names, in the order of the percentages in a warhead row.
std::span<const std::string_view> armourNames() {
    return kArmourNames;
}

} // namespace sampledata
