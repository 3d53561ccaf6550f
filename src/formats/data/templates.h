// Unit, building, weapon and explosion templates: the older game's rules table. The file's fixed part
// is kept as it stands; the records below are its layout.
#pragma once

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace vyr::formats {

struct UnitTemplate {
    std::uint8_t houseMask = 0;
    std::uint8_t group = 0; // the unit type its house versions share
    std::uint8_t armour = 0;
    std::uint8_t bodyTurnDelay = 0;
    std::uint32_t maxHealth = 0;
    std::uint32_t speed = 0; // 16.16 pixels per tick
    std::int8_t primaryWeapon = 0;
    std::int8_t secondaryWeapon = 0;
    std::uint8_t reloadDelay = 0;
    std::uint8_t turretTurnDelay = 0;
    std::uint8_t sight = 0;
    std::uint8_t isInfantry = 0;
    std::array<std::uint8_t, 2> unknown18{};
    std::int32_t bodyArt = 0;
    std::int32_t turretArt = 0;
    std::int32_t cost = 0;
    std::int32_t buildSpeed = 0;
    std::uint8_t techLevel = 0;
    std::uint8_t starportBuyable = 0;
    std::uint8_t hasTurret = 0;
    std::uint8_t factoryUpgradeLevel = 0;
    std::int32_t builtAt = 0;
    std::uint8_t factoryHouseMask = 0;
    std::uint8_t kind = 0;
    std::uint8_t selectionSize = 0; // place not proved
    std::int8_t deathExplosion = 0;
    std::int32_t prerequisiteGroup = 0;
    std::uint8_t unknown52 = 0;
    std::uint8_t crushes = 0;
    std::uint8_t unknown54 = 0;
    std::uint8_t muzzleOffset = 0;
    std::uint32_t flags = 0;
    std::array<std::uint8_t, 32> facingFrames{}; // picture within an animation step, by facing
    std::array<std::int32_t, 18> voices{};
    std::int32_t ackPriority = 0;
    std::int8_t muzzleFlash = 0;
    std::uint8_t speedClass = 0;
    std::uint8_t skirmishOnly = 0;
    std::array<std::uint8_t, 85> unknown171{};
};
static_assert(sizeof(UnitTemplate) == 256 && offsetof(UnitTemplate, ackPriority) == 164);

struct BuildingTemplate {
    std::uint32_t maxHealth = 0;
    std::uint8_t houseMask = 0;
    std::uint8_t armour = 0;
    std::uint8_t turretTurnDelay = 0;
    std::uint8_t reloadDelay = 0;
    std::int32_t shakes = 0;
    std::int8_t primaryWeapon = 0;
    std::int8_t secondaryWeapon = 0;
    std::uint8_t sight = 0;
    std::uint8_t canFire = 0;
    std::uint8_t techLevel = 0;
    std::array<std::uint8_t, 3> upgradeTechLevel{};
    std::int32_t imageArt = 0;
    std::int32_t art = 0;
    std::int32_t cost = 0;
    std::array<std::int32_t, 3> upgradeCost{};
    std::int32_t buildSpeed = 0;
    std::array<std::int32_t, 3> upgradeSpeed{};
    std::int32_t power = 0;
    std::int32_t prerequisiteGroup = 0;
    std::uint8_t prerequisiteHouseMask = 0;
    std::uint8_t prerequisiteUpgradeLevel = 0;
    std::array<std::uint8_t, 2> unknown70{};
    std::int32_t prerequisiteGroup2 = 0;
    std::uint8_t prerequisiteHouseMask2 = 0;
    std::uint8_t prerequisiteUpgradeLevel2 = 0;
    std::uint8_t weaponsNeedPower = 0;
    std::int8_t deathExplosion = 0;
    // Cells of a 4 x 4 block, bit row * 4 + column.
    std::uint32_t placementMask = 0; // that must be free to place it
    std::uint32_t occupiedMask = 0;  // that nobody can cross once it stands; what a slab of concrete covers
    std::uint32_t flags = 0;
    std::uint8_t buildingClass = 0;
    std::uint8_t sellRank = 0; // in which order a computer player in need sells
    std::array<std::uint8_t, 2> unknown94{};
    std::int8_t exitX = 0, exitY = 0;
    std::int8_t exitToX = 0, exitToY = 0;
    std::array<std::uint8_t, 32> turretFrames{};
    std::uint8_t selectionSize = 0; // place not proved
    std::uint8_t workingSpeed = 0;
    std::uint8_t pixelHeight = 0, pixelWidth = 0; // from the corner of its top left cell
    std::uint8_t group = 0;
    std::uint8_t survivorsFrame = 0;
    std::uint8_t buildUpArt = 0;
    std::uint8_t workingArt = 0;
    std::int8_t muzzleFlash = 0;
    std::array<std::uint8_t, 127> unknown141{};

    bool noPackLanding() const { return flags & 0x40; } // no landing lights on a picture of an art pack
    bool burns() const { return flags & 0x200; }        // when badly damaged; such a building can be repaired
    bool hasSkirt() const { return flags & 0x200000; }  // a strip of ground beside it belongs to it
    bool hasGlowingWork() const { return flags & 0x800000; } // its working pictures are drawn as light
    bool standsBack() const { return hasSkirt(); }           // drawn as if it stood a cell further back
};
static_assert(sizeof(BuildingTemplate) == 268 && offsetof(BuildingTemplate, buildingClass) == 92);

struct WeaponTemplate {
    std::int32_t speed = 0;
    std::int32_t damage = 0;
    std::uint32_t flags = 0;
    std::int32_t sound = 0;
    std::uint8_t art = 0;
    std::int8_t hitExplosion = 0;
    std::uint8_t trailExplosion = 0;
    std::uint8_t byte19 = 0;
    std::uint8_t antiAir = 0;
    std::uint8_t warhead = 0;
    std::array<std::uint8_t, 2> unknown22{};
    std::uint32_t range = 0;
};
static_assert(sizeof(WeaponTemplate) == 28);

struct ExplosionTemplate {
    std::uint8_t unknown0 = 0;
    std::uint8_t blink = 0;
    std::array<std::uint8_t, 2> unknown2{};
    std::int32_t sound = 0;
};
static_assert(sizeof(ExplosionTemplate) == 8);

// Where the file keeps what no record holds.
namespace place {
inline constexpr std::size_t Buildings = 15360; // after the units' records
inline constexpr std::size_t Weapons = 42160;
inline constexpr std::size_t Explosions = 43952;
inline constexpr std::size_t UnitArtFacings = 44464;
inline constexpr std::size_t UnitArtSteps = 44824;
inline constexpr std::size_t UnitArtCount = 45184;
inline constexpr std::size_t UnitCount = 45188;
inline constexpr std::size_t ExplosionArtCount = 45189;
inline constexpr std::size_t ExplosionFrames = 45193;
inline constexpr std::size_t BulletArtFrames = 45454;
inline constexpr std::size_t BulletArtCount = 45710;
inline constexpr std::size_t BuildingArtCount = 45711;
inline constexpr std::size_t BuildingArtStates = 45715;
inline constexpr std::size_t BuildingCount = 46195;
inline constexpr std::size_t BuildingNames = 46196;
inline constexpr std::size_t WeaponNames = 91196;
inline constexpr std::size_t ExplosionNames = 94396;
inline constexpr std::size_t UnitNames = 97596;
inline constexpr std::size_t UnitArtNames = 124596;
inline constexpr std::size_t BuildingArtNames = 127596;
inline constexpr std::size_t ExplosionFlags = 132682;
inline constexpr std::size_t WorkingFrames = 132938; // by building art
inline constexpr std::size_t BuildUpFrames = 133038; // by building art
// Only in the longer form of the file: the second half of the explosions.
inline constexpr std::size_t MoreExplosions = 133140;
inline constexpr std::size_t MoreExplosionNames = 133652;
inline constexpr std::size_t MoreExplosionFrames = 136852;
inline constexpr std::size_t MoreExplosionFlags = 137108;
inline constexpr std::size_t EndOfLongFile = 137364;
} // namespace place

// Single bytes with a meaning of their own, by their place. Those marked (?) are worked out from unused
// bytes and still have to be checked against a real file.
enum class Special {
    CarryallGroup = 132596, // what computer players build
    CrateEffects = 132596,  // + 53 reveal, 54 money, 55 shroud, 56 stealth, 58 explosion
    FactoryGroups = 132597, // six building groups
    RefineryGroup = 132603,
    BlastGroup = 132604,           // destroyed buildings of this group blow up
    IgnoredBuildingGroup = 132605, // hunting armies pass it by
    FactoryGroups2 = 132606,       // three building groups
    FrigateType = 132610,
    McvType = 132611,
    HarvesterType = 132612,
    CarryallType = 132613,
    OrnithopterType = 132614,
    MissileType = 132615,
    SaboteurType = 132616,
    StealthInfantryType = 132617,
    BlastWeapon = 132618,
    CrateWeapon = 132619,
    DebrisCount = 132620,   // (?)
    DebrisWeapons = 132621, // (?) a list
    SpiceWeapon = 132646,
    SelfDestructWeapon = 132647,
    ExplodingUnitWeapon = 132648, // (?)
    DamageSmoke = 132655,
    UnitDeathExplosion = 132656, // (?)
    MissileTrail = 132657,
    MissileSecondImpact = 132658,
    BloomGrowth = 132659,
    DockingAnimation = 132660,
    HarvestDust = 132661, // eight, by the compass
    WormSigns = 132669,   // six
    ThumperBeat = 132675,
    Unloading = 132676,
    SmallSelfDestructs = 132677, // three
    LargeSelfDestruct = 132680,
    CrateUnitGroups = 133139,
};

struct Templates {
    static constexpr std::size_t kImageSize = place::MoreExplosions;
    alignas(8) std::array<std::uint8_t, kImageSize> image{};
    std::vector<ExplosionTemplate> explosions;
    std::vector<std::string> explosionNames;
    std::vector<std::int32_t> explosionFrameCounts;
    std::vector<std::int32_t> explosionValues; // flag bits of a new explosion
    // First frames in the main sprite archive.
    std::vector<std::int32_t> unitArtFrames, buildingArtFrames, bulletArtFrames, explosionArtFrames;
    std::int32_t unitIconFrame = 0, buildingIconFrame = 0;
    std::vector<std::int32_t> buildUpArtFrames, animationArtFrames;
    // Record numbers by type and house: units in rows 0..59, buildings from row 60; -1 for none.
    std::array<std::array<std::int32_t, 8>, 160> lookup{};

    // A record names no art with a number out of range.
    static bool isUnitArt(int art) { return art >= 0 && art < 90; }
    static bool isBuildingArt(int art) { return art >= 0 && art < 120; }
    // Pictures of a unit art: one for each facing, for every step of its animation.
    int unitArtFacings(int art) const { return number(place::UnitArtFacings, art); }
    int unitArtSteps(int art) const { return number(place::UnitArtSteps, art); }
    // Pictures of a building art besides its base: this many whole ones, then as many damaged ones.
    int buildingArtStates(int art) const { return number(place::BuildingArtStates, art); }
    int buildUpFrames(int art) const { return image[place::BuildUpFrames + static_cast<std::size_t>(art)]; }
    int workingFrames(int art) const { return image[place::WorkingFrames + static_cast<std::size_t>(art)]; }
    // The names in capitals that the file gives its types.
    std::string_view unitName(int type) const { return text(place::UnitNames, type); }
    std::string_view buildingName(int type) const { return text(place::BuildingNames, type); }
    std::string_view weaponName(int weapon) const { return text(place::WeaponNames, weapon, 50); }
    // Names of a type's pictures, shared by its house versions; empty when the record names none.
    std::string_view unitArtName(int type) const {
        return unit(type).group < 60 ? text(place::UnitArtNames, unit(type).group, 50) : std::string_view();
    }
    std::string_view buildingArtName(int type) const {
        return building(type).group < 100 ? text(place::BuildingArtNames, building(type).group, 50)
                                          : std::string_view();
    }
    // The explosion type whose pictures show a harvester unloading; -1 for none.
    int dockingAnimation() const { return static_cast<std::int8_t>(special(Special::DockingAnimation)); }

    // A special byte, or entry `index` of a list of them.
    int special(Special what, int index = 0) const {
        return image[static_cast<std::size_t>(what) + static_cast<std::size_t>(index)];
    }

    // How many records and arts the file fills in; modified files may claim more than there is room for.
    int unitCount() const { return std::min<int>(image[place::UnitCount], 60); }
    int buildingCount() const { return std::min<int>(image[place::BuildingCount], 100); }
    int unitArtCount() const { return std::clamp(number(place::UnitArtCount, 0), 0, 90); }
    int buildingArtCount() const { return std::clamp(number(place::BuildingArtCount, 0), 0, 120); }
    int bulletArtCount() const { return std::min<int>(image[place::BulletArtCount], 64); }
    int bulletArtFrameCount(int art) const { return number(place::BulletArtFrames, art); }
    int explosionArtCount() const {
        return std::clamp(number(place::ExplosionArtCount, 0), 0, static_cast<int>(explosions.size()));
    }

    // How many directions a weapon's projectile is drawn from.
    int projectileDirections(int i) const { return number(place::BulletArtFrames, weapon(i).art); }
    UnitTemplate& unit(int i) { return reinterpret_cast<UnitTemplate&>(image[i * 256]); }
    const UnitTemplate& unit(int i) const { return reinterpret_cast<const UnitTemplate&>(image[i * 256]); }
    BuildingTemplate& building(int i) {
        return reinterpret_cast<BuildingTemplate&>(image[place::Buildings + i * 268]);
    }
    const BuildingTemplate& building(int i) const {
        return reinterpret_cast<const BuildingTemplate&>(image[place::Buildings + i * 268]);
    }
    WeaponTemplate& weapon(int i) {
        return reinterpret_cast<WeaponTemplate&>(image[place::Weapons + i * 28]);
    }
    const WeaponTemplate& weapon(int i) const {
        return reinterpret_cast<const WeaponTemplate&>(image[place::Weapons + i * 28]);
    }
    // The record of a type that serves the house, or null.
    const UnitTemplate* unitFor(std::int32_t type, std::int32_t house) const {
        const bool known = type >= 0 && type < 60 && house >= 0 && house < 8;
        const int record =
            known ? lookup[static_cast<std::size_t>(type)][static_cast<std::size_t>(house)] : -1;
        return record < 0 ? nullptr : &unit(record);
    }
    const BuildingTemplate* buildingFor(std::int32_t type, std::int32_t house) const {
        const bool known = type >= 0 && type < 100 && house >= 0 && house < 8;
        const int record =
            known ? lookup[60 + static_cast<std::size_t>(type)][static_cast<std::size_t>(house)] : -1;
        return record < 0 ? nullptr : &building(record);
    }

private:
    std::string_view text(std::size_t table, int index, std::size_t size = 450) const {
        const std::string_view record(
            reinterpret_cast<const char*>(&image[table + size * static_cast<std::size_t>(index)]), size);
        return record.substr(0, record.find('\0'));
    }
    int number(std::size_t table, int index) const {
        std::int32_t value = 0;
        std::memcpy(&value, &image[table + 4 * static_cast<std::size_t>(index)], sizeof value);
        return value;
    }
};

Templates parseTemplates(std::span<const std::uint8_t> bytes);
Templates loadTemplates(const std::string& path);

} // namespace vyr::formats
