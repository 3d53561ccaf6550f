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
    std::uint32_t placementMask = 0;
    std::uint32_t footprint = 0;
    std::uint32_t flags = 0;
    std::uint8_t buildingClass = 0;
    std::uint8_t sellRank = 0; // in which order a computer player in need sells
    std::array<std::uint8_t, 2> unknown94{};
    std::int8_t exitX = 0, exitY = 0;
    std::int8_t exitToX = 0, exitToY = 0;
    std::array<std::uint8_t, 32> turretFrames{};
    std::uint8_t selectionSize = 0; // place not proved
    std::uint8_t workingSpeed = 0;
    std::uint8_t offsetY = 0;
    std::uint8_t pixelWidth = 0;
    std::uint8_t group = 0;
    std::uint8_t survivorsFrame = 0;
    std::uint8_t buildUpArt = 0;
    std::uint8_t workingArt = 0;
    std::int8_t muzzleFlash = 0;
    std::array<std::uint8_t, 127> unknown141{};

    bool noPackLanding() const { return flags & 0x40; } // no landing lights on a picture of an art pack
    bool burns() const { return flags & 0x200; }
    bool hasGlowingWork() const { return flags & 0x800000; } // its working pictures are drawn as light
    bool standsBack() const { return flags & 0x200000; }     // drawn as if it stood a cell further back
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

struct Templates {
    static constexpr std::size_t kImageSize = 133140;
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
    int unitArtFacings(int art) const { return number(44464, art); }
    int unitArtSteps(int art) const { return number(44824, art); }
    // Pictures of a building art besides its base: this many whole ones, then as many damaged ones.
    int buildingArtStates(int art) const { return number(45715, art); }
    int buildUpFrames(int art) const { return image[133038 + static_cast<std::size_t>(art)]; }
    int workingFrames(int art) const { return image[132938 + static_cast<std::size_t>(art)]; }
    // The names in capitals that the file gives its types.
    std::string_view unitName(int type) const { return text(97596, type); }
    std::string_view buildingName(int type) const { return text(46196, type); }
    std::string_view weaponName(int weapon) const { return text(91196, weapon, 50); }
    // Names of a type's pictures, shared by its house versions; empty when the record names none.
    std::string_view unitArtName(int type) const {
        return unit(type).group < 60 ? text(124596, unit(type).group, 50) : std::string_view();
    }
    std::string_view buildingArtName(int type) const {
        return building(type).group < 100 ? text(127596, building(type).group, 50) : std::string_view();
    }
    // The explosion type whose pictures show a harvester unloading; -1 for none.
    int dockingAnimation() const { return static_cast<std::int8_t>(image[132660]); }

    // How many records and arts the file fills in; modified files may claim more than there is room for.
    int unitCount() const { return std::min<int>(image[45188], 60); }
    int buildingCount() const { return std::min<int>(image[46195], 100); }
    int unitArtCount() const { return std::clamp(number(45184, 0), 0, 90); }
    int buildingArtCount() const { return std::clamp(number(45711, 0), 0, 120); }
    int bulletArtCount() const { return std::min<int>(image[45710], 64); }
    int bulletArtFrameCount(int art) const { return number(45454, art); }
    int explosionArtCount() const {
        return std::clamp(number(45189, 0), 0, static_cast<int>(explosions.size()));
    }

    // How many directions a weapon's projectile is drawn from.
    int projectileDirections(int i) const {
        std::int32_t frames = 0;
        std::memcpy(&frames, &image[45454 + std::size_t{4} * weapon(i).art], sizeof frames);
        return frames;
    }
    UnitTemplate& unit(int i) { return reinterpret_cast<UnitTemplate&>(image[i * 256]); }
    const UnitTemplate& unit(int i) const { return reinterpret_cast<const UnitTemplate&>(image[i * 256]); }
    BuildingTemplate& building(int i) { return reinterpret_cast<BuildingTemplate&>(image[15360 + i * 268]); }
    const BuildingTemplate& building(int i) const {
        return reinterpret_cast<const BuildingTemplate&>(image[15360 + i * 268]);
    }
    WeaponTemplate& weapon(int i) { return reinterpret_cast<WeaponTemplate&>(image[42160 + i * 28]); }
    const WeaponTemplate& weapon(int i) const {
        return reinterpret_cast<const WeaponTemplate&>(image[42160 + i * 28]);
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
