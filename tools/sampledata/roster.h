// Everything that exists in the sample game, one row each: units, buildings, weapons, bullets, explosions.
// The rules file, the order of pictures in the main archive and the requests to the artist all follow from
// these tables. To add a unit or building, add a row.
//
// Names in capitals are the ones the game looks for.
#pragma once

#include "game/world/records.h"

#include <array>
#include <cstdint>
#include <span>
#include <string_view>

namespace sampledata {

// Houses as bits.
enum House : std::uint8_t {
    V = 1,
    M = 2,
    I = 4,
    Three = V | M | I,
    Rodeded = 8,
    Dalvis = 16,
    Smugglers = 32,
    Mercenaries = 64,
    WormHouse = 128,
    All = 255,
};

// How many pictures a unit has.
enum class Body : std::uint8_t {
    Vehicle,  // 32 facings
    Infantry, // 8 facings for each of 34 steps, see below
    Flyer,    // 32 facings
    Flapper,  // 32 facings for each of 3 steps of its wings: down, level, up
    Missile,  // 32 facings
    Hidden,   // none: drawn by its explosions
};
inline constexpr int kInfantryFacings = 8;
// Steps of infantry: 0 stands, 1-6 walks, 7-11 fires, 12 kneels, 13 lies, 14-16 crawls, 17-21 fires lying.
// The steps 22-33 do not turn: their 8 pictures are, in order, the moments of four deaths (shot; thrown back;
// burnt; blown up), being crushed, two idle gestures, and nothing. Only the first death lasts beyond step 29.
inline constexpr int kInfantrySteps = 34;

struct UnitRow {
    std::string_view name = {};
    // What the house versions share: also the key of models and of the icon's picture.
    std::string_view group = {};
    std::uint8_t houses;
    int kind; // vyr::game::kind
    Body body;
    std::string_view art = {};    // key of its pictures; rows may share one
    std::string_view turret = {}; // key of its turret's pictures, if it has one

    // Rules. Speeds in pixels a second at the normal game speed, times in seconds with one factory.
    int cost = 0, seconds = 0, health = 0;
    int armour = 0;
    double speed = 0;
    int turnDelay = 1; // ticks between steps of its body
    std::string_view weapon = {}, secondWeapon = {};
    double reloadSeconds = 0;
    int sight = 4; // cells
    int techLevel = 1;
    std::string_view builtAt = {};    // building group
    std::uint8_t factoryHouses = All; // whose factories build it
    int upgrade = 0;                  // level its factory needs
    std::string_view alsoNeeds = {};  // a further building group
    bool starport = false;
    bool crushes = false;
    std::uint32_t flags = 0;
    std::string_view death = {}; // explosion; soldiers have none: it leaves a fire
    int speedClass = 0;          // 0 infantry, 1 wheels, 2 tracks, 3 air
};
std::span<const UnitRow> unitRows();

struct BuildingRow {
    std::string_view name = {};
    std::string_view group = {};
    std::uint8_t houses;
    int buildingClass;
    int columns, rows;
    std::uint16_t ground; // cells that must be free, by 4 * row + column
    std::uint16_t solid;  // cells that nobody drives through
    std::string_view art = {};
    bool ownLook = false;      // each house has pictures of its own: "_V", "_M" or "_I" is added to the key
    int states = 1;            // a silo's four fillings, a wall's 16 joints
    std::string_view gun = {}; // key of the turning gun on it
    int buildUp = 0;           // steps of its build-up
    int working = 0;           // steps of its work

    int cost = 0, seconds = 0, health = 0;
    int armour = 0;
    int power = 0; // what it uses; negative for what it gives
    int sight = 4;
    int techLevel = 1;
    std::string_view needs = {}, alsoNeeds = {}; // building groups
    int upgrades = 0;                            // levels
    int exitX = 0, exitY = 0, exitToX = 0, exitToY = 0;
    std::string_view weapon = {};
    double reloadSeconds = 0;
    std::uint32_t flags = 0;
};
// One row for each record of the rules file: a building of all three houses has three, with their names.
std::span<const BuildingRow> buildingRows();

struct BulletRow {
    std::string_view art;
    int frames; // directions it is drawn from, or steps when it turns over
};
std::span<const BulletRow> bulletRows();

struct ExplosionRow {
    std::string_view name; // also the key of its pictures
    int frames;
    std::string_view sound;
    std::uint32_t flags = 0; // of every explosion of the kind
    std::uint8_t blink = 0;  // by ticks, for those that blink
};
std::span<const ExplosionRow> explosionRows();

struct WeaponRow {
    std::string_view name;
    std::string_view bullet; // a bullet's art
    int damage;
    double range; // cells
    double speed; // pixels a tick
    int warhead;
    std::uint32_t flags;
    bool antiAir;
    std::string_view sound;
    std::string_view hit;   // explosion
    std::string_view trail; // explosion
};
std::span<const WeaponRow> weaponRows();

struct WarheadRow {
    std::string_view name;
    std::array<std::uint8_t, 12> versus; // per cent of the damage that reaches each armour
    int radius;                          // pixels; the damage fades towards it
    int death;                           // of infantry, 0 to 3
};
std::span<const WarheadRow> warheadRows();
std::span<const std::string_view> armourNames();

} // namespace sampledata
