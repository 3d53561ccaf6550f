/*
 * Turns the roster tables of units, buildings, weapons, explosions and warheads into the binary
 * rule files that writeRules puts in one folder. Groups carry no numbers of their own: each is
 * numbered by the order in which the rows first name it, and templates, map codes, tile data and
 * starting units take that number from the same two cached lists. templatesFile passes one
 * TemplatesWriter through four steps that fill a single image, while the smaller files grow byte
 * by byte in a ByteWriter. Reordering rows renumbers entries in several of these files, so they
 * have to be written together.
 */
#include "sampledata/rules_files.h"

#include "formats/data/templates.h"
#include "sampledata/sounds.h"
#include "sampledata/sprite_archive.h"
#include "sampledata/writers/bytes_writer.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>
#include <memory>
#include <stdexcept>
#include <string>

namespace sampledata {

namespace {

using vyr::formats::Special;
using vyr::formats::Templates;
namespace place = vyr::formats::place;

constexpr int kTicksPerSecond = 20;
constexpr int kWholeProgress = 23040;
constexpr std::string_view kRefinery = "REFINERY";

// The groups in the order in which the rows first name them.
template<class Row> std::vector<std::string_view> groupsOf(std::span<const Row> rows) {
    std::vector<std::string_view> groups;
    for (const Row& row : rows) {
        // The linear search keeps the order of first sight: rows of groups A, B, A, C give A, B,
        // C, numbered 0, 1, 2. The views own no text, so the text behind the rows must live as
        // long as the cached lists do.
        if (std::ranges::find(groups, row.group) == groups.end()) groups.push_back(row.group);
    }
    return groups;
}
const std::vector<std::string_view>& unitGroups() {
    // Built on the first call and kept for the rest of the run. The language lets only one thread
    // initialise a local static, so callers on several threads get the same finished list.
    static const auto groups = groupsOf(unitRows());
    return groups;
}
const std::vector<std::string_view>& buildingGroups() {
    static const auto groups = groupsOf(buildingRows());
    return groups;
}

int indexOf(const std::vector<std::string_view>& names, std::string_view name) {
    const auto found = std::ranges::find(names, name);
    return found == names.end() ? -1 : static_cast<int>(found - names.begin());
}

// A name that must exist, unless it is empty.
int required(int number, std::string_view name) {
    // For an empty name the number is handed back as the lookup gave it, so a row can leave a
    // field out. Any other name with a negative number stops the run before the number can reach a
    // file.
    if (number < 0 && !name.empty())
        throw std::runtime_error("the roster names " + std::string(name) + ", which it does not have");
    return number;
}

// Gives the row of the unit, which is also its template number, since writeUnits puts row i into
// unit i. A group number is something else: several rows may share one group.
int unitType(std::string_view name) {
    const auto rows = unitRows();
    const auto found = std::ranges::find(rows, name, &UnitRow::name);
    return required(found == rows.end() ? -1 : static_cast<int>(found - rows.begin()), name);
}
int weapon(std::string_view name) {
    return required(weaponType(name), name);
}
int explosion(std::string_view name) {
    return required(explosionType(name), name);
}
// Building group by name, where only an empty name can still come back as -1.
int needed(std::string_view group) {
    return required(buildingGroup(group), group);
}

// Progress per tick, out of kWholeProgress, rounded up so that a build never lasts longer than its
// row says. Ten seconds are 200 ticks: 23040 / 200 is 115.2, so the result is 116 and the work is
// complete in tick 199. Zero or fewer seconds give 0, which also avoids dividing by zero.
int buildSpeed(int seconds) {
    return seconds > 0 ? (kWholeProgress + seconds * kTicksPerSecond - 1) / (seconds * kTicksPerSecond) : 0;
}
// Rounds to the nearest tick, so 1.5 seconds give 30. The result is one byte, which leaves room
// for at most 255 ticks, or 12.75 seconds.
std::uint8_t reloadTicks(double seconds) {
    return static_cast<std::uint8_t>(std::lround(seconds * kTicksPerSecond));
}

// Chosen by the spelling of the weapon's name, so renaming a weapon can change or remove its
// flash. The howitzer is named in full because it does not end in "MM GUN". Names that match
// nothing, the empty one included, give -1.
int muzzleFlash(std::string_view weaponName) {
    if (weaponName.ends_with("MG") || weaponName == "DALVIS GUN") return explosion("EX_TRIKEM");
    return weaponName.ends_with("MM GUN") || weaponName == "155MM HOWITZER" ? explosion("MUZ_GUN") : -1;
}

// Writes into the image by offset, for the tables and single values that are not set through a
// typed template. The offsets and indexes are not checked here, so the callers have to keep their
// row counts within the tables.
class TemplatesWriter {
public:
    std::unique_ptr<Templates> templates = std::make_unique<Templates>();

    // Keeps the low eight bits, so the -1 of an absent entry is stored as 255.
    void byte(std::size_t at, int value) { templates->image[at] = static_cast<std::uint8_t>(value); }
    // The enumerator's value is itself the offset in the image, and index counts single bytes from
    // there.
    void byte(Special what, int value, std::size_t index = 0) {
        byte(static_cast<std::size_t>(what) + index, value);
    }
    // Entry index of a table of four-byte numbers. The bytes are copied because the offset need
    // not be aligned for an int; they keep the byte order of the machine that runs this.
    void number(std::size_t at, std::size_t index, std::int32_t value) {
        std::memcpy(&templates->image[at + 4 * index], &value, sizeof value);
    }
    void text(std::size_t at, std::size_t index, std::size_t width, std::string_view value) {
        // At least one byte of the slot must stay free after the name, so a slot of 50 takes 49
        // characters. No terminator is written: the rest of the slot keeps what the image already
        // held.
        if (value.size() >= width) throw std::runtime_error("too long: " + std::string(value));
        std::ranges::copy(value, templates->image.begin() + static_cast<std::ptrdiff_t>(at + index * width));
    }
};

// Fills one template per row, then the tables of group names and unit art. The row number becomes
// the unit's type number, the same one that unitType looks up for the specials.
void writeUnits(TemplatesWriter& out) {
    const auto rows = unitRows();
    // Has to come before the loop, which uses the row number as an index into the unit records and
    // the name slots.
    if (rows.size() > 60) throw std::runtime_error("more than 60 units");
    out.byte(place::UnitCount, static_cast<int>(rows.size()));
    for (std::size_t i = 0; i < rows.size(); ++i) {
        const UnitRow& row = rows[i];
        const bool infantry = row.body == Body::Infantry;
        vyr::formats::UnitTemplate& unit = out.templates->unit(static_cast<int>(i));
        unit.houseMask = row.houses;
        unit.group = static_cast<std::uint8_t>(unitGroup(row.group));
        unit.armour = static_cast<std::uint8_t>(row.armour);
        unit.bodyTurnDelay = static_cast<std::uint8_t>(row.turnDelay);
        unit.maxHealth = static_cast<std::uint32_t>(row.health);
        // From a speed per second to 65536ths per tick: 5 becomes 5 * 65536 / 20 = 16384.
        unit.speed = static_cast<std::uint32_t>(std::lround(row.speed * 65536 / kTicksPerSecond));
        unit.primaryWeapon = static_cast<std::int8_t>(weapon(row.weapon));
        unit.secondaryWeapon = static_cast<std::int8_t>(weapon(row.secondWeapon));
        unit.reloadDelay = reloadTicks(row.reloadSeconds);
        unit.turretTurnDelay = 0;
        unit.sight = static_cast<std::uint8_t>(row.sight);
        unit.isInfantry = infantry;
        unit.bodyArt = unitArt(row.art);
        unit.turretArt = unitArt(row.turret, true);
        unit.cost = row.cost;
        unit.buildSpeed = buildSpeed(row.seconds);
        unit.techLevel = static_cast<std::uint8_t>(row.techLevel);
        unit.starportBuyable = row.starport;
        unit.hasTurret = !row.turret.empty();
        unit.factoryUpgradeLevel = static_cast<std::uint8_t>(row.upgrade);
        unit.builtAt = needed(row.builtAt);
        unit.factoryHouseMask = row.factoryHouses;
        unit.kind = static_cast<std::uint8_t>(row.kind);
        // The tests run in order, so cost matters only for units that are neither infantry nor
        // flyers: at 1000 they get 2, at 999 they get 1.
        unit.selectionSize = infantry ? 0 : row.body == Body::Flyer ? 3 : row.cost >= 1000 ? 2 : 1;
        unit.deathExplosion = static_cast<std::int8_t>(row.death.empty() ? -1 : explosion(row.death));
        unit.prerequisiteGroup = needed(row.alsoNeeds);
        unit.crushes = row.crushes;
        unit.muzzleOffset = infantry ? 4 : 12;
        unit.flags = row.flags;
        // Infantry has eight pictures for 32 facings, each centred on its direction: facings 2 to
        // 5 show picture 1, and 30, 31, 0 and 1 show picture 0, which is why the remainder is
        // taken. Other units have a picture for each facing.
        for (std::size_t facing = 0; facing < 32; ++facing)
            unit.facingFrames[facing] = static_cast<std::uint8_t>(infantry ? (facing + 2) / 4 % 8 : facing);
        for (int house = 0; house < 3; ++house) {
            const std::string_view who[] = {"S_VL_", "M_MK_", "I_IV_"};
            // Only the first reply is looked up by name. The other five must follow it directly in
            // the sound table, three of the first kind and then three confirmations.
            const int first = soundNumber(std::string(who[house]) + (infantry ? "INF_REP1" : "VEH_REP1"));
            for (int confirms = 0; confirms < 2; ++confirms) {
                // Slots run by variant, then house, then kind of reply. House 2, confirming,
                // variant 1 goes to slot 1 + 9 + 6 = 16 and plays sound first + 4.
                for (int variant = 0; variant < 3; ++variant)
                    unit.voices[static_cast<std::size_t>(variant + 9 * confirms + 3 * house)] =
                        first + 3 * confirms + variant;
            }
        }
        unit.ackPriority = row.cost;
        unit.muzzleFlash = static_cast<std::int8_t>(muzzleFlash(row.weapon));
        unit.speedClass = static_cast<std::uint8_t>(row.speedClass);
        unit.skirmishOnly = row.kind == vyr::game::kind::Thumper;
        out.text(place::UnitNames, i, 450, row.name);
    }
    // These slots go by group number, the one stored in unit.group, so there are as many names as
    // groups and not as many as rows.
    for (std::size_t i = 0; i < unitGroups().size(); ++i)
        out.text(place::UnitArtNames, i, 50, unitGroups()[i]);

    out.number(place::UnitArtCount, 0, static_cast<std::int32_t>(unitArts().size()));
    for (std::size_t i = 0; i < unitArts().size(); ++i) {
        out.number(place::UnitArtFacings, i, unitArts()[i].facings);
        out.number(place::UnitArtSteps, i, unitArts()[i].steps);
    }
}

// Works like writeUnits: one template per row, names in slots of 450 bytes by row, then group
// names and art states in tables of their own.
void writeBuildings(TemplatesWriter& out) {
    const auto rows = buildingRows();
    if (rows.size() > 100) throw std::runtime_error("more than 100 buildings");
    out.byte(place::BuildingCount, static_cast<int>(rows.size()));
    for (std::size_t i = 0; i < rows.size(); ++i) {
        const BuildingRow& row = rows[i];
        vyr::formats::BuildingTemplate& building = out.templates->building(static_cast<int>(i));
        building.maxHealth = static_cast<std::uint32_t>(row.health);
        building.houseMask = row.houses;
        building.armour = static_cast<std::uint8_t>(row.armour);
        building.turretTurnDelay = 1;
        building.reloadDelay = reloadTicks(row.reloadSeconds);
        building.shakes = row.cost >= 1000;
        building.primaryWeapon = static_cast<std::int8_t>(weapon(row.weapon));
        building.secondaryWeapon = -1;
        building.sight = static_cast<std::uint8_t>(row.sight);
        building.canFire = !row.weapon.empty();
        building.techLevel = static_cast<std::uint8_t>(row.techLevel);
        // Levels that the building does not have keep 255.
        building.upgradeTechLevel.fill(255);
        // Each upgrade asks for one tech level more than the last: a building of level 2 with two
        // upgrades gets 3 and 4. The price is the same for each step, 450 for a building that
        // costs 500, and so is the build speed, which is that of the building itself. row.upgrades
        // must not exceed the length of these arrays.
        for (std::size_t level = 0; level < static_cast<std::size_t>(row.upgrades); ++level) {
            building.upgradeTechLevel[level] =
                static_cast<std::uint8_t>(row.techLevel + 1 + static_cast<int>(level));
            building.upgradeCost[level] = row.cost / 2 + 200;
            building.upgradeSpeed[level] = buildSpeed(row.seconds);
        }
        building.imageArt = buildingArt(row.art);
        building.art = buildingArt(row.gun, true);
        building.cost = row.cost;
        building.buildSpeed = buildSpeed(row.seconds);
        building.power = row.power;
        building.prerequisiteGroup = needed(row.needs);
        building.prerequisiteHouseMask = 255;
        building.prerequisiteGroup2 = needed(row.alsoNeeds);
        building.prerequisiteHouseMask2 = 255;
        building.weaponsNeedPower = row.art == "LARGE_GUN_TURRET";
        building.deathExplosion =
            static_cast<std::int8_t>(explosion(row.group == "WALL" ? "EX_WALL" : "EX_BUILDING"));
        building.placementMask = row.ground;
        building.occupiedMask = row.solid;
        building.flags = row.flags;
        building.buildingClass = static_cast<std::uint8_t>(row.buildingClass);
        building.exitX = static_cast<std::int8_t>(row.exitX);
        building.exitY = static_cast<std::int8_t>(row.exitY);
        building.exitToX = static_cast<std::int8_t>(row.exitToX);
        building.exitToY = static_cast<std::int8_t>(row.exitToY);
        for (std::size_t facing = 0; facing < 32; ++facing)
            building.turretFrames[facing] = static_cast<std::uint8_t>(facing);
        // One more than the width in cells, capped at 5: three columns give 4, and four or more
        // give 5.
        building.selectionSize = static_cast<std::uint8_t>(std::min(row.columns + 1, 5));
        building.workingSpeed = 4;
        // Cells are 32 pixels on a side. One byte holds up to seven of them, 224 pixels; an eighth
        // would make 256 and wrap to 0.
        building.pixelHeight = static_cast<std::uint8_t>(32 * row.rows);
        building.pixelWidth = static_cast<std::uint8_t>(32 * row.columns);
        building.group = static_cast<std::uint8_t>(buildingGroup(row.group));
        building.survivorsFrame = static_cast<std::uint8_t>(row.buildUp / 2);
        // House versions with one look show the pictures of the first.
        const auto first = std::ranges::find(rows, row.art, &BuildingRow::art) - rows.begin();
        // The search for the art cannot fail, as the row itself matches, so first is at most i.
        // With no more than 100 rows it never meets 255, which marks a building without such
        // frames.
        building.buildUpArt = static_cast<std::uint8_t>(row.buildUp ? first : 255);
        building.workingArt = static_cast<std::uint8_t>(row.working ? first : 255);
        building.muzzleFlash = static_cast<std::int8_t>(muzzleFlash(row.weapon));
        // The frame counts lie outside the template, in byte tables indexed by the building's own
        // row, even when the pictures are those of an earlier row.
        out.byte(place::BuildUpFrames + i, row.buildUp);
        out.byte(place::WorkingFrames + i, row.working);
        out.text(place::BuildingNames, i, 450, row.name);
    }
    for (std::size_t i = 0; i < buildingGroups().size(); ++i)
        out.text(place::BuildingArtNames, i, 50, buildingGroups()[i]);

    out.number(place::BuildingArtCount, 0, static_cast<std::int32_t>(buildingArts().size()));
    for (std::size_t i = 0; i < buildingArts().size(); ++i)
        out.number(place::BuildingArtStates, i, buildingArts()[i].states);
}

// Writes the weapons, then the bullet art and the explosions they refer to by number. Units and
// buildings store weapon numbers in a signed byte, so numbers above 127 would not survive there.
void writeWeapons(TemplatesWriter& out) {
    const auto rows = weaponRows();
    for (std::size_t i = 0; i < rows.size(); ++i) {
        const WeaponRow& row = rows[i];
        vyr::formats::WeaponTemplate& traits = out.templates->weapon(static_cast<int>(i));
        // In 65536ths, but without the division by ticks that unit speeds get: 0.5 becomes 32768.
        traits.speed = static_cast<std::int32_t>(std::lround(row.speed * 65536));
        traits.damage = row.damage;
        traits.flags = row.flags;
        traits.sound = soundNumber(row.sound);
        traits.art = static_cast<std::uint8_t>(required(bulletArt(row.bullet), row.bullet));
        traits.hitExplosion = static_cast<std::int8_t>(explosion(row.hit));
        // This field is unsigned, so a weapon without a trail stores 255 where hitExplosion would
        // keep -1.
        traits.trailExplosion = static_cast<std::uint8_t>(explosion(row.trail));
        traits.antiAir = row.antiAir;
        traits.warhead = static_cast<std::uint8_t>(row.warhead);
        // In 32nds of the row's unit, so a range of 4.5 becomes 144.
        traits.range = static_cast<std::uint32_t>(std::lround(row.range * 32));
        out.text(place::WeaponNames, i, 50, row.name);
    }
    out.byte(place::BulletArtCount, static_cast<int>(bulletRows().size()));
    for (std::size_t i = 0; i < bulletRows().size(); ++i)
        out.number(place::BulletArtFrames, i, bulletRows()[i].frames);

    const auto explosions = explosionRows();
    if (explosions.size() > 64) throw std::runtime_error("more than 64 explosions");
    out.number(place::ExplosionArtCount, 0, static_cast<std::int32_t>(explosions.size()));
    for (std::size_t i = 0; i < explosions.size(); ++i) {
        const ExplosionRow& row = explosions[i];
        // Explosion records are eight bytes long, with the blink in byte 1 and the sound in bytes
        // 4 to 7. number() counts in fours, hence 2 * i: explosion 3 has its blink at 25 and its
        // sound at 4 + 4 * 6 = 28.
        out.byte(place::Explosions + 8 * i + 1, row.blink);
        out.number(place::Explosions + 4, 2 * i, soundNumber(row.sound));
        out.number(place::ExplosionFrames, i, row.frames);
        out.number(place::ExplosionFlags, i, static_cast<std::int32_t>(row.flags));
        out.text(place::ExplosionNames, i, 50, row.name);
    }
}

// Tells the game which rows play special parts. Names are looked up afresh here, so rows may move
// freely as long as the names stay and the numbered series below remain unbroken.
void writeSpecials(TemplatesWriter& out) {
    // Effects of crates, by what the crate holds.
    constexpr std::size_t kReveal = 53, kMoney = 54, kShroud = 55, kStealth = 56, kBurst = 58;
    out.byte(Special::CrateEffects, explosion("EX_CRATEMAP"), kReveal);
    out.byte(Special::CrateEffects, explosion("EX_CRATEMONEY"), kMoney);
    out.byte(Special::CrateEffects, explosion("EX_CRATEMAP"), kShroud);
    out.byte(Special::CrateEffects, explosion("EX_CRATESTEALTH"), kStealth);
    out.byte(Special::CrateEffects, explosion("EX_BANG14"), kBurst);

    // The group that each class of factory belongs to.
    constexpr std::string_view kFactories[] = {"HIGH_TECH_FACTORY", "",         "LIGHT_FACTORY",
                                               "HEAVY_FACTORY",     "BARRACKS", ""};
    // The position in the list is the class of the factory. The empty names pass through needed
    // without an exception, and their -1 is stored as 255.
    for (std::size_t i = 0; i < std::size(kFactories); ++i)
        out.byte(Special::FactoryGroups, needed(kFactories[i]), i);
    out.byte(Special::FactoryGroups2, needed("PALACE"), 0);
    out.byte(Special::FactoryGroups2, 255, 1);
    out.byte(Special::FactoryGroups2, 255, 2);
    out.byte(Special::RefineryGroup, needed(kRefinery));
    out.byte(Special::BlastGroup, 255);
    out.byte(Special::IgnoredBuildingGroup, needed("WALL"));
    // unitGroup does not throw as needed does: without such a group this byte would be 255.
    out.byte(Special::CarryallGroup, unitGroup("CARRYALL"));

    // From here on these are row numbers, one particular unit each, and not groups.
    out.byte(Special::FrigateType, unitType("FRIGATE"));
    out.byte(Special::McvType, unitType("MCV"));
    out.byte(Special::HarvesterType, unitType("HARVESTER"));
    out.byte(Special::CarryallType, unitType("CARRYALL"));
    out.byte(Special::OrnithopterType, unitType("ORNITHOPTER"));
    out.byte(Special::MissileType, unitType("ZAZIV UVUR"));
    out.byte(Special::SaboteurType, unitType("SABOTEUR"));
    out.byte(Special::StealthInfantryType, unitType("DALVIS"));

    out.byte(Special::BlastWeapon, weapon("COLLAPSE"));
    out.byte(Special::CrateWeapon, weapon("CRATE BLAST"));
    out.byte(Special::DebrisCount, 6);
    // Only the first name is looked up; the other five weapons must stand directly after DEBRIS1
    // in the table. The harvest dust and worm signs further down rely on the same kind of unbroken
    // series, eight and six explosions long.
    for (std::size_t i = 0; i < 6; ++i)
        out.byte(Special::DebrisWeapons, weapon("DEBRIS1") + static_cast<int>(i), i);
    out.byte(Special::SpiceWeapon, weapon("SPICEEXPL"));
    out.byte(Special::SelfDestructWeapon, weapon("DEVASTATOR"));
    out.byte(Special::ExplodingUnitWeapon, weapon("SABOTAGE"));

    out.byte(Special::DamageSmoke, explosion("EX_SMOKE3"));
    out.byte(Special::UnitDeathExplosion, explosion("EX_WHITEN1"));
    out.byte(Special::MissileTrail, explosion("EX_DHM"));
    out.byte(Special::MissileSecondImpact, explosion("EX_BANG14"));
    out.byte(Special::BloomGrowth, explosion("EX_SPICEBLOOM"));
    out.byte(Special::DockingAnimation, explosion("EX_HARV"));
    for (std::size_t i = 0; i < 8; ++i)
        out.byte(Special::HarvestDust, explosion("EX_HARVDUST0") + static_cast<int>(i), i);
    for (std::size_t i = 0; i < 6; ++i)
        out.byte(Special::WormSigns, explosion("EX_WORMSN1") + static_cast<int>(i), i);
    out.byte(Special::ThumperBeat, explosion("EX_THPUFF"));
    out.byte(Special::Unloading, explosion("EX_REF"));
    out.byte(Special::SmallSelfDestructs, explosion("EX_DEVSPARK1"), 0);
    out.byte(Special::SmallSelfDestructs, explosion("EX_FLAME1"), 1);
    out.byte(Special::SmallSelfDestructs, explosion("EX_FLAME2"), 2);
    out.byte(Special::LargeSelfDestruct, explosion("EX_DEVDEATH"));
    // Stored one higher than the group number, so that group 0 is written as 1 and a missing group
    // as 0.
    out.byte(Special::CrateUnitGroups, unitGroup("MISSILE_TANK") + 1);
}

constexpr int kSideCodes = 100; // map codes of side s are 100 * (s + 1) and on; its buildings from the 50th

} // namespace

int unitGroup(std::string_view name) {
    return indexOf(unitGroups(), name);
}
int buildingGroup(std::string_view name) {
    return indexOf(buildingGroups(), name);
}

// Group 5 of the units for side 1 is 100 * 2 + 5 = 205, and building group 3 is 200 + 50 + 3 =
// 253. Units are tried first, so a name that both lists have means the unit. Codes stay distinct
// only while there are at most 50 groups of each sort. A name in neither list throws.
int mapCode(std::string_view group, int side) {
    const int unit = unitGroup(group);
    return kSideCodes * (side + 1) + (unit >= 0 ? unit : 50 + required(buildingGroup(group), group));
}

// The four steps share only the image, and a name that cannot be resolved throws out of here
// before anything is returned.
std::vector<std::uint8_t> templatesFile() {
    TemplatesWriter out;
    writeUnits(out);
    writeBuildings(out);
    writeWeapons(out);
    writeSpecials(out);
    return {out.templates->image.begin(), out.templates->image.end()};
}

namespace {

std::vector<std::uint8_t> tileData() {
    ByteWriter out;
    // Room for 1000 codes of four bytes; codes that nothing uses keep 255 in all four.
    out.fill(4000, 255);
    const auto place = [&](int code, int object, int side, int kind) {
        // The entry for code 253, building group 3 of side 1, starts at byte 1012 and reads 3, 0,
        // 1, 128. The object number has its low byte first. The pointer is used at once and not
        // kept, and code must be below 1000: side 7 ends at 899.
        std::uint8_t* entry = &out.bytes[4 * static_cast<std::size_t>(code)];
        entry[0] = static_cast<std::uint8_t>(object);
        entry[1] = static_cast<std::uint8_t>(object >> 8);
        entry[2] = static_cast<std::uint8_t>(side);
        entry[3] = static_cast<std::uint8_t>(kind);
    };
    for (int size = 0; size < 3; ++size) place(60 + size, 200 + size, 7, 1); // concrete of three sizes
    for (int side = 0; side < 8; ++side) {
        // The last argument tells the sorts apart: 0 for a unit, 128 for a building, 1 for the
        // concrete above. Object numbers of units and buildings both start at 0, so they mean
        // nothing without it.
        for (const std::string_view group : unitGroups())
            place(mapCode(group, side), unitGroup(group), side, 0);
        for (const std::string_view group : buildingGroups())
            place(mapCode(group, side), buildingGroup(group), side, 128);
    }
    return out.bytes;
}

std::vector<std::uint8_t> armour() {
    ByteWriter out;
    const auto warheads = warheadRows();
    for (std::size_t i = 0; i < 30; ++i) {
        // The tables have a fixed length of 30 warheads and 12 armours. Default rows and empty
        // names fill the rest, and the two bytes at the end tell how many entries are real.
        const WarheadRow row = i < warheads.size() ? warheads[i] : WarheadRow{};
        out.raw(row.versus);
        out.i32(row.radius);
        out.i32(row.death);
    }
    for (std::size_t i = 0; i < 30; ++i) out.field(i < warheads.size() ? warheads[i].name : "", 50);
    for (std::size_t i = 0; i < 12; ++i) out.field(i < armourNames().size() ? armourNames()[i] : "", 50);
    out.u8(static_cast<unsigned>(armourNames().size()));
    out.u8(static_cast<unsigned>(warheads.size()));
    return out.bytes;
}

std::vector<std::uint8_t> speed() {
    // By terrain: plain ground, dunes, and six that no tile has. On foot, on wheels, on tracks, in the air.
    constexpr float kFactors[8][4] = {{1, 1, 1, 1}, {0.75f, 0.6f, 0.75f, 1},
                                      {1, 1, 1, 1}, {1, 1, 1, 1},
                                      {1, 1, 1, 1}, {1, 1, 1, 1},
                                      {1, 1, 1, 1}, {1, 1, 1, 1}};
    ByteWriter out;
    // Goes terrain by terrain, four factors each. Floats are written as their bit patterns,
    // because the writer is given whole numbers.
    for (const auto& terrain : kFactors)
        for (const float factor : terrain) out.u32(std::bit_cast<std::uint32_t>(factor));
    for (const std::string_view name : {"FOOT", "WHEELS", "TRACKS", "AIR"}) out.field(name, 32);
    out.fill(128);
    return out.bytes;
}

std::vector<std::uint8_t> vars() {
    // The values carry no tags: a reader can tell them apart only by position and width, so
    // adding, dropping or moving one shifts everything behind it. Fifteen four-byte numbers come
    // first, then eight single bytes, two more numbers and two bytes.
    ByteWriter out;
    for (const int value : {
             12,   // ticks to unload one load
             100,  // its worth
             30,   // ticks to harvest one load
             1500, // ticks between new prices of the starport
             1200, // ticks between new stock
             25,   // chance of new stock, per cent
             30,   // how far its prices stray, per cent
             900,  // ticks until the frigate comes
             62,
             -79, // where a refinery steams
             500, // squared cells beyond which a harvester asks for a lift; nearer by it is faster alone
             500, // the same for a unit that wants repair
             12,  // health a building regains at a time
             8,   // the same for a unit
             2,   // frames between ticks in the older game
         })
        out.i32(value);
    for (const unsigned value : {
             2u,  // raiders that the palace sends
             1u,  // meals until the worm sleeps
             70u, // its sleep at the start, after meals, after being shot
             100u,
             90u,
             1u,   // crates
             0u,   // not for each player
             100u, // ticks until a self-destruction
         })
        out.u8(value);
    out.i32(2);    // cells within which an enemy is ignored
    out.i32(1000); // money in a crate
    out.u8(1);
    out.u8(3);
    return out.bytes;
}

std::vector<std::uint8_t> techPositions() {
    struct Start {
        int fromLevel;
        std::string_view group;
        int dx, dy;
    };
    // From level 4 on the first unit is a tank: the checks of network games send it off its way.
    constexpr Start kStart[] = {{4, "COMBAT_TANK", 3, -2},  {1, "LIGHT_INF", -2, 2},
                                {1, "LIGHT_INF", 2, 2},     {1, "TRIKE", 3, 0},
                                {3, "QUAD", -3, 0},         {2, "TROOPER", 0, 3},
                                {5, "MISSILE_TANK", 0, -3}, {4, "COMBAT_TANK", -3, -2},
                                {6, "SIEGE_TANK", -3, 2},   {7, "COMBAT_TANK", 3, 3}};
    ByteWriter out;
    // Each level gets ten records of five bytes: a unit group for each of the three houses, then
    // the offset in x and y. Level 0 has only empty records, as no unit starts below level 1.
    for (int level = 0; level < 10; ++level) {
        int used = 0;
        for (const Start& start : kStart) {
            // Skipped units leave no gap: those that follow move up, and used counts what was
            // written. At level 4 seven units fit and three empty records follow.
            if (level < start.fromLevel) continue;
            ++used;
            for (int house = 0; house < 3; ++house) out.u8(static_cast<unsigned>(unitGroup(start.group)));
            // Negative offsets end up as one byte in two's complement, so -2 is written as 254.
            out.u8(static_cast<unsigned>(start.dx));
            out.u8(static_cast<unsigned>(start.dy));
        }
        // Brings each level to ten records, which also means that kStart must not grow beyond ten.
        for (; used < 10; ++used) out.fill(5, 255);
    }
    return out.bytes;
}

std::vector<std::uint8_t> tileAttributes() {
    constexpr std::uint32_t kPass = 0x6000, kOnFoot = 0x4000, kBuild = 0x8000, kSand = 0x10000,
                            kDunes = 1u << 29;
    // A tile that none of the lists below mentions is open sand. Later steps replace the whole
    // word and add no bits to it, so where lists overlap the last one wins, and the aprons have
    // the final say.
    std::vector<std::uint32_t> words(kTileCount, kSand | kPass);
    const auto set = [&](const auto& tiles, std::uint32_t word) {
        for (const int tile : tiles) words[static_cast<std::size_t>(tile)] = word;
    };
    set(kDuneTiles, kSand | kPass | kDunes);
    set(kRockTiles, kBuild | kPass);
    set(kConcreteTiles, kBuild | kPass | 0x800);
    set(kBrokenConcreteTiles, kBuild | kPass);
    set(kMountainTiles, 0);
    for (const TileEdge& edge : kTileEdges) {
        // Edges never get the build bit, even with rock on the upper side. kOnFoot is one of the
        // two bits of kPass, so edges from other ground down to rock are open in part only; what
        // remains is closed like the mountains.
        const std::uint32_t word = edge.upper == Ground::Dunes  ? kSand | kPass
                                   : edge.upper == Ground::Rock ? kPass
                                   : edge.lower == Ground::Rock ? kOnFoot
                                                                : 0;
        for (int i = 0; i < 16 * kBlock; ++i) words[static_cast<std::size_t>(edge.first + i)] = word;
    }
    for (const Apron& apron : kAprons) {
        for (int i = 0; i < apron.columns; ++i) {
            words[static_cast<std::size_t>(apron.upperRow + i)] = kBuild | kPass;
            words[static_cast<std::size_t>(apron.lowerRow + i)] = kBuild | kPass;
        }
    }
    ByteWriter out;
    for (const std::uint32_t word : words) out.u32(word);
    // A second block follows, as long as the words themselves.
    out.fill(4 * kTileCount);
    return out.bytes;
}

// Where badly hit buildings smoke: for each type a count, then offsets, explosions and periods of eight
// places.
std::vector<std::uint8_t> buildingSmoke() {
    ByteWriter out;
    for (std::size_t type = 0; type < 100; ++type) {
        // A record has one byte for the count and four runs of eight, starting at 1, 9, 17 and 25.
        // It begins as zeros, so types without a row and buildings one cell wide have no smoke.
        std::array<std::uint8_t, 33> record{};
        if (type < buildingRows().size() && buildingRows()[type].columns > 1) {
            const BuildingRow& row = buildingRows()[type];
            record[0] = 3;
            for (std::size_t i = 0; i < 3; ++i) {
                // Spreads three places evenly between margins of 12 pixels: a building two cells
                // wide gets 12, 32 and 52. The heights alternate 10, 24, 10, and the middle place
                // burns with twice the period of the smoke beside it.
                record[1 + i] =
                    static_cast<std::uint8_t>(12 + static_cast<int>(i) * (32 * row.columns - 24) / 2);
                record[9 + i] = static_cast<std::uint8_t>(10 + 14 * (i % 2));
                record[17 + i] = static_cast<std::uint8_t>(explosion(i == 1 ? "EX_FLAME1" : "EX_SMOKE3"));
                record[25 + i] = static_cast<std::uint8_t>(i == 1 ? 24 : 12);
            }
        }
        out.raw(record);
    }
    return out.bytes;
}

// How far an eye sees, as masks: for each radius from 0 to 7 a square in which 0 is seen.
std::vector<std::uint8_t> circles() {
    ByteWriter out;
    for (int radius = 0; radius < 8; ++radius) {
        // The squares follow one another without a header, (2 * radius + 1) squared bytes each, so
        // a reader must add up the smaller ones to find its own. The added radius in the test
        // rounds the circle outwards by about half a cell: radius 1 sees its corners, as 2 <= 2,
        // while radius 2 does not, as 8 > 6.
        for (int y = -radius; y <= radius; ++y) {
            for (int x = -radius; x <= radius; ++x)
                out.u8(x * x + y * y <= radius * radius + radius ? 0 : 255);
        }
    }
    return out.bytes;
}

} // namespace

// The files do not depend on each other on disk, only on the same tables in memory.
void writeRules(const std::filesystem::path& bin) {
    // The image is complete before writeFile is called, so a bad name in the templates throws
    // before this function has written anything.
    writeFile(bin / "Templates.bin", templatesFile());
    writeFile(bin / "TILEDATA.BIN", tileData());
    writeFile(bin / "ARMOUR.BIN", armour());
    writeFile(bin / "SPEED.BIN", speed());
    writeFile(bin / "VARS.BIN", vars());
    writeFile(bin / "TECHPOS.BIN", techPositions());
    writeFile(bin / "BUILEXP.BIN", buildingSmoke());
    writeFile(bin / "CIRCLES.BIN", circles());
    // The seven files have the same content, since tileAttributes takes no argument.
    for (int i = 1; i <= 7; ++i) writeFile(bin / ("TILEATR" + std::to_string(i) + ".BIN"), tileAttributes());

    ByteWriter colours;
    for (const std::uint16_t colour : sideColours()) colours.u16(colour);
    writeFile(bin / "COLOURS.BIN", colours.bytes);
}

} // namespace sampledata
