// A small world made by hand for tests of the simulation: a flat, empty map of buildable rock, and one
// sensible template for each sort of unit and building.
//
//   testworld::Game game;                             // 64 x 64 cells, side 0 played here
//   int slot = game.unit(0, testworld::Tank, 10, 10);
//   game.world.orderMove(0, slot, 20, 10);
//   game.run(100);
#pragma once

#include "formats/data/names.h"
#include "game/world/world.h"

#include <memory>
#include <string_view>

namespace testworld {

using namespace vyr::game;
namespace place = vyr::formats::place;

// The values are the indices of the unit templates, and UnitTypes is their number. A new entry
// needs its own unit() call in Data(), as the count and the lookup table take in everything below
// UnitTypes.
enum UnitType {
    Infantry,
    Tank,     // turret, cannon
    Launcher, // homing missiles, also against aircraft
    Trooper,  // rifle and rocket: two weapons
    Harvester,
    Carryall,
    Engineer, // captures buildings
    Saboteur, // blows them up
    Worm,
    Mcv,
    Devastator, // destroys itself on command
    Frigate,
    Ornithopter, // drops bombs
    Missile,
    Exploder, // explodes when it dies
    StealthRaider,
    Thumper,
    Deviator,
    UnitTypes,
};

// Indices of the building templates, used in the same way. The footprints named here are the ones
// that Data() passes to building().
enum BuildingType {
    ConcreteSlab, // 2 x 2
    Yard,         // 3 x 2
    PowerPlant,   // 2 x 2
    Refinery,     // 3 x 2, dock below
    Silo,         // 2 x 2
    Barracks,     // 2 x 2
    Factory,      // 3 x 2
    RepairPad,    // 3 x 3
    Starport,     // 3 x 3
    Palace,       // 3 x 3
    Wall,
    GunTurret,
    Radar, // 2 x 2
    BuildingTypes,
};

// Indices of the weapon templates; a unit without a weapon has -1.
enum WeaponType { Rifle, Cannon, Homing, Rocket, Bomb, Gas, SpiceShot, BigBlast, Debris, WeaponTypes };
enum ExplosionType { SmallBlast, BigBlastLook, Smoke, Flash, ExplosionTypes };

// A footprint as bits, four to a row with the left column lowest: 2 by 2 is 0x33, 3 by 2 is 0x77,
// 3 by 3 is 0x777. More than four columns would run into the next row.
constexpr u32 block(int columns, int rows) {
    u32 mask = 0;
    for (int row = 0; row < rows; ++row) mask |= ((1u << columns) - 1) << (4 * row);
    return mask;
}

// The rules behind the world. One table serves every test; a test that changes it makes its own.
struct Data {
    vyr::formats::Templates templates;
    vyr::formats::ArmourTable warheads;
    vyr::formats::SpeedTable speeds;
    vyr::formats::Vars vars;
    RulesExt missionRules;

    // Fills the tables with plain figures, so that a test can reckon what should happen. The
    // helpers below set defaults and return the template, and the exceptions are written over them
    // here; an exception set before its helper ran would be lost.
    Data() {
        // Damage, range in cells, speed with 16 fractional bits, flags.
        weapon(Rifle, 20, 4, 20 << 16, 0);
        weapon(Cannon, 60, 5, 12 << 16, 0);
        weapon(Homing, 60, 7, 5 << 16, weapon::Homing);
        weapon(Rocket, 40, 6, 8 << 16, 0);
        weapon(Bomb, 120, 2, 2 << 16, weapon::Falls);
        weapon(Gas, 40, 6, 8 << 16, weapon::Deviator);
        weapon(SpiceShot, 10, 10, 4 << 16, weapon::Arcs);
        weapon(BigBlast, 200, 3, 4 << 16, weapon::Falls);
        weapon(Debris, 5, 2, 2 << 16, weapon::Falls);
        templates.weapon(Homing).antiAir = 1;
        for (int i = 0; i < 30; ++i) {
            // The same value against every armour, so that no target fares better than another.
            warheads.warheads[i].versus.fill(100);
            warheads.warheads[i].value1 = 24;
        }
        // Ground does not change the speed of anything.
        for (auto& row : speeds.factors) std::fill(std::begin(row), std::end(row), 1.0f);

        templates.explosions.resize(64);
        for (auto& explosion : templates.explosions) explosion.sound = -1;
        templates.explosionFrameCounts.assign(64, 8);
        templates.explosionValues.assign(64, 0);

        // Kind, health, speed and primary weapon follow the name. Speeds have 16 fractional bits
        // here too: 0x8000 is a half, 0x18000 one and a half.
        unit(Infantry, "Light infantry", 0, 100, 0x8000, Rifle).isInfantry = 1;
        turret(unit(Tank, "Tank", 0, 400, 0x18000, Cannon));
        unit(Launcher, "Launcher", 0, 250, 0x18000, Homing);
        auto& trooper = unit(Trooper, "Trooper", 0, 120, 0x8000, Rifle);
        trooper.isInfantry = 1;
        trooper.secondaryWeapon = Rocket;
        unit(Harvester, "Harvester", kind::Harvester, 600, 0x10000, -1);
        unit(Carryall, "Carryall", kind::Carryall, 150, 0x50000, -1);
        unit(Engineer, "Engineer", kind::Capturer, 50, 0x8000, -1).isInfantry = 1;
        unit(Saboteur, "Saboteur", kind::Saboteur, 50, 0x8000, -1).isInfantry = 1;
        unit(Worm, "Worm", kind::Worm, 3000, 0x10000, -1);
        unit(Mcv, "MCV", kind::Mcv, 800, 0xc000, -1);
        unit(Devastator, "Devastator", kind::SelfDestructing, 900, 0x8000, Cannon);
        unit(Frigate, "Frigate", kind::Frigate, 1000, 0x40000, -1);
        unit(Ornithopter, "Ornithopter", kind::Bomber, 200, 0x60000, Bomb);
        unit(Missile, "Missile", kind::Missile, 100, 0x40000, -1);
        unit(Exploder, "Exploder", kind::Exploding, 300, 0x18000, Cannon);
        // Its kind is 0, as for the ordinary fighting units; the name from the shared constant and
        // the StealthInfantryType entry below are what mark it out.
        unit(StealthRaider, vyr::formats::names::kStealthUnit, 0, 150, 0x20000, Rifle);
        unit(Thumper, "Thumper", kind::Thumper, 50, 0x8000, -1).isInfantry = 1;
        unit(Deviator, "Deviator", 0, 200, 0x18000, Gas);
        // The counts are bytes within the image, beside the templates themselves.
        templates.image[place::UnitCount] = UnitTypes;

        building(ConcreteSlab, buildingclass::Concrete, 2, 2, 0, 20);
        building(Yard, buildingclass::ConstructionYard, 3, 2, 0, 1000).techLevel = 9;
        // Power is counted as use, so the plant that supplies it has a negative figure.
        building(PowerPlant, buildingclass::Plain, 2, 2, -100, 300);
        auto& refinery = building(Refinery, buildingclass::Refinery, 3, 2, 30, 1500);
        // Counted in cells from the top left corner: rows 0 and 1 are the building, so row 2 is
        // the first below it, in the middle column.
        refinery.exitX = 1;
        refinery.exitY = 2;
        building(Silo, buildingclass::Silo, 2, 2, 5, 150);
        factory(building(Barracks, buildingclass::LightFactory, 2, 2, 10, 300));
        factory(building(Factory, buildingclass::Barracks, 3, 2, 20, 1000));
        auto& pad = building(RepairPad, buildingclass::RepairPad, 3, 3, 20, 800);
        // The middle cell of the pad itself.
        pad.exitX = pad.exitY = 1;
        factory(building(Starport, buildingclass::Starport, 3, 3, 30, 1500));
        factory(building(Palace, buildingclass::MissilePalace, 3, 3, 50, 2000));
        building(Wall, buildingclass::Wall, 1, 1, 0, 50);
        auto& gun = building(GunTurret, buildingclass::Turret, 1, 1, 10, 400);
        gun.primaryWeapon = Cannon;
        gun.canFire = 1;
        // building() leaves art at -1; the turret needs an entry.
        gun.art = GunTurret;
        building(Radar, buildingclass::Radar, 2, 2, 30, 400);
        templates.image[place::BuildingCount] = BuildingTypes;

        // Bytes that name nothing hold 255.
        std::fill(&at(Special::CarryallGroup), &templates.image[place::ExplosionFlags], u8{255});
        // These lines have to stay below the fill, which would put 255 back over any of them
        // within its range.
        at(Special::FrigateType) = Frigate;
        at(Special::HarvesterType) = Harvester;
        at(Special::McvType) = Mcv;
        at(Special::CarryallType) = Carryall;
        at(Special::OrnithopterType) = Ornithopter;
        at(Special::MissileType) = Missile;
        at(Special::SaboteurType) = Saboteur;
        at(Special::StealthInfantryType) = StealthRaider;
        at(Special::SpiceWeapon) = SpiceShot;
        at(Special::SelfDestructWeapon) = at(Special::ExplodingUnitWeapon) = BigBlast;
        at(Special::RefineryGroup) = Refinery;
        at(Special::DebrisCount) = 1;
        at(Special::DebrisWeapons) = Debris;
        (&at(Special::FactoryGroups))[2] = Barracks; // by primary index
        (&at(Special::FactoryGroups))[4] = Factory;
        at(Special::FactoryGroups2) = Palace;
        // Every type stands for itself in all columns of the table, and ids without a template
        // give -1. Buildings follow behind the 60 places for units, so the Yard, 1, is looked up
        // at 61.
        for (int id = 0; id < kUnitTypes; ++id) templates.lookup[id].fill(id < UnitTypes ? id : -1);
        for (int id = 0; id < kBuildingTypes; ++id)
            templates.lookup[60 + id].fill(id < BuildingTypes ? id : -1);
    }

    // The result points into this object, which must therefore stay where it is and outlive the
    // worlds made with it.
    Rules rules(bool poolsMayGrow = false) const {
        return {.templates = &templates,
                .terrainSpeeds = &speeds,
                .warheads = &warheads,
                .gameRules = &vars,
                .missionRules = &missionRules,
                .poolsMayGrow = poolsMayGrow};
    }

    // The enumerator is the offset of a byte in the image. Entries with several bytes are reached
    // from the address of the first, as with FactoryGroups above.
    u8& at(Special what) { return templates.image[static_cast<int>(what)]; }

private:
    void weapon(int type, int damage, int cells, int speed, u32 flags) {
        auto& weapon = templates.weapon(type);
        weapon.damage = damage;
        // Ranges are kept in units of 32 to a cell: 4 cells are 128.
        weapon.range = static_cast<u32>(cells * 32);
        weapon.speed = speed;
        weapon.flags = flags;
        weapon.sound = -1;
        weapon.hitExplosion = SmallBlast;
        // 255 names no explosion.
        weapon.trailExplosion = 255;
        // Each weapon has an art entry of its own, so the number of directions set next touches no
        // other weapon.
        weapon.art = static_cast<u8>(type);
        templates.image[place::BulletArtFrames + 4 * static_cast<std::size_t>(type)] = 16; // drawn directions
    }
    vyr::formats::UnitTemplate& unit(int type, std::string_view name, int kind, int health, int speed,
                                     int weapon) {
        auto& unit = templates.unit(type);
        // One bit for each of the eight houses: everybody may have and build it.
        unit.houseMask = unit.factoryHouseMask = 0xff;
        unit.group = static_cast<u8>(type);
        unit.kind = static_cast<u8>(kind);
        unit.maxHealth = static_cast<u32>(health);
        unit.speed = static_cast<u32>(speed);
        unit.primaryWeapon = static_cast<i8>(weapon);
        // None of these, unless the caller sets one afterwards, as for the Trooper's rocket.
        unit.secondaryWeapon = unit.deathExplosion = unit.muzzleFlash = -1;
        unit.reloadDelay = 40;
        unit.sight = 4;
        unit.cost = 300;
        unit.buildSpeed = 100;
        unit.turretArt = -1;
        unit.builtAt = -1;
        unit.prerequisiteGroup = -1;
        // Names lie 450 bytes apart, and a longer one would run into its neighbour. No end mark is
        // written.
        std::copy(name.begin(), name.end(), templates.image.begin() + place::UnitNames + 450 * type);
        return unit;
    }
    // Gives the unit a turret and also lets it crush, which of these units the Tank alone does.
    static void turret(vyr::formats::UnitTemplate& unit) {
        unit.hasTurret = 1;
        unit.turretArt = 0;
        unit.crushes = 1;
    }
    vyr::formats::BuildingTemplate& building(int type, int buildingClass, int columns, int rows, int power,
                                             int cost) {
        auto& building = templates.building(type);
        building.houseMask = 0xff;
        building.group = static_cast<u8>(type);
        building.buildingClass = static_cast<u8>(buildingClass);
        building.maxHealth = 1000;
        building.cost = cost;
        building.buildSpeed = 100;
        building.power = power;
        // What is needed to place a building and what it then covers are the same cells here.
        building.placementMask = building.occupiedMask = block(columns, rows);
        // Held in a byte, so 7 columns, 224 pixels, are the most that fit.
        building.pixelWidth = static_cast<u8>(columns * 32);
        // Holds for walls and slabs too.
        building.flags = building::MayBeSabotaged | building::MayBeCaptured;
        building.sight = 4;
        building.art = building.imageArt = -1;
        building.primaryWeapon = building.secondaryWeapon = building.deathExplosion = building.muzzleFlash =
            -1;
        building.prerequisiteGroup = building.prerequisiteGroup2 = -1;
        building.upgradeTechLevel.fill(255);
        return building;
    }
    // New units appear below the building.
    static void factory(vyr::formats::BuildingTemplate& building) {
        // Reads the mask, so building() has to come first. Bits from 8 up belong to the third row:
        // 0x777 >> 8 is 7 and means 3 rows, 0x33 >> 8 is 0 and means 2. The unit then appears in
        // row 3 or 2, just below, and goes one cell further down. A building of a single row would
        // be taken for one of two.
        const int rows = building.occupiedMask >> 8 ? 3 : 2;
        building.exitX = building.exitToX = 0;
        building.exitY = static_cast<i8>(rows);
        building.exitToY = static_cast<i8>(rows + 1);
    }
};

// Made on first use and shared by every Game that is not given rules of its own, hence const: a
// change would reach the other tests.
inline const Data& data() {
    static const Data shared;
    return shared;
}

inline constexpr u32 kRock = cell::VehiclesPass | cell::InfantryPasses | cell::Buildable;
// Passable like rock, but nothing can be built on it.
inline constexpr u32 kSandGround = cell::VehiclesPass | cell::InfantryPasses | cell::Sand;

// Puts a world and the shortest ways of setting it up together. The ground is laid in the
// constructor, so units can be placed at once.
struct Game {
    World world;

    explicit Game(int width = 64, int height = 64, int localSide = 0, const Data& rules = data(),
                  bool poolsMayGrow = false)
        : world(width, height, rules.rules(poolsMayGrow), localSide) {
        ground(kRock);
    }
    // Replaces all flags of a cell, also the one that says it is occupied, so it belongs before
    // the first unit or building.
    void ground(u32 flags) {
        for (Cell& cell : world.cells) cell.flags = flags;
    }

    // Returns the slot, which at() takes together with the same side.
    int unit(int side, int type, int x, int y) { return world.addUnit(side, type, x, y, x, y, 0, 0); }
    int building(int side, int type, int x, int y) {
        return world.addBuilding(side, type, x, y, true, true, true);
    }
    Unit& at(int side, int slot) { return world.sides[side].units[slot]; }
    // Units and buildings of a side draw on the same slot numbers, so a slot from unit() must not
    // be used here.
    Building& buildingAt(int side, int slot) { return world.sides[side].buildings[slot]; }
    u32 flags(int x, int y) const { return world.cells[world.cellIndex(x, y)].flags; }
    // Zero or a negative number runs nothing.
    void run(int ticks) {
        while (ticks-- > 0) world.tick();
    }
};

} // namespace testworld
