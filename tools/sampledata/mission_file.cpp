/*
 * Builds a mission file in memory, with its values at fixed places. MissionFile starts with eight
 * mutually hostile sides, each with a Mind: a section of 7608 bytes that its constructor fills for
 * a player switched off. The other methods of Mind overwrite places in that section, so the last
 * call wins: wake() goes first, then buildsWholeBase(), and after them trains(), keepsAtHome(),
 * harvests() and saves(), whose places the first two also set. At the end bytes() writes sides,
 * minds, relations, events and conditions in file order, filling both lists up to their full
 * length.
 */
#include "sampledata/mission_file.h"

#include "sampledata/roster.h"
#include "sampledata/rules_files.h"
#include "sampledata/writers/bytes_writer.h"

#include <algorithm>
#include <bit>
#include <stdexcept>

namespace sampledata {

namespace {

// Places in a computer player's section.
enum Place {
    // Offsets in bytes from the start of the section. The enum is unscoped so that sums such as
    // kReserves + 4 * i are plain int arithmetic.
    kActive = 1,
    kRebuildMcv = 3,
    kBuysAtStarport = 4,
    kUpgrades = 5,
    kCrushes = 28,
    kFirstAttack = 3856,
    kAttackInterval = 3860,
    kBuildIntervalFast = 3880,
    kAttackPercent = 3901,
    kDefenders = 3932, // strength kept at home for each cell of the base's width
    kReserves = 4180,  // nine sums of money it keeps, among them:
    // The seventh of the nine sums, 4180 + 4 * 6; the starport's is the ninth, 4180 + 4 * 8. A
    // loop over all nine therefore overwrites what saves() has set.
    kUnitReserve = 4204,
    kStarportReserve = 4212,
    kBuildingTargets = 4636,
    kBuildingRepair = 5036,
    kBuildingWeights = 5836,
    kBuildingsWanted = 6236,
    kUnitWeights = 6648,
    kUnitRepair = 6888,
    kUnitTargets = 7128,
    kProtected = 7368,
    kHarvesters = 7428,
    kCarryalls = 7429,
    kRepairsUnits = 7444,
    kSpecialsFrom = 7448, // tick: engineers go out and special weapons are used
    kBuildInterval = 7468,
    kRebuilds = 7493,
};

struct Wanted {
    std::string_view group;
    int count;
    float weight; // the next one is built once (count + 1) / weight is the smallest of all
    float target; // how much it draws attacks
};
// From nothing, WIND_TRAP scores 1 / 5.2 = 0.19 and REFINERY 1 / 3.7 = 0.27; a second WIND_TRAP at
// 2 / 5.2 = 0.38 still comes before the first SILO at 1 / 2.5 = 0.4.
constexpr Wanted kBase[] = {
    {"WIND_TRAP", 9, 5.2f, 0.8f},
    {"REFINERY", 3, 3.7f, 1.6f},
    {"BARRACKS", 1, 2.4f, 1},
    {"LIGHT_FACTORY", 1, 2.0f, 1},
    {"OUTPOST", 1, 1.7f, 0.8f},
    {"HEAVY_FACTORY", 3, 1.5f, 1.5f},
    {"MEDIUM_GUN_TURRET", 5, 2.2f, 0.3f},
    {"LARGE_GUN_TURRET", 4, 1.6f, 0.3f},
    {"HIGH_TECH_FACTORY", 1, 1.0f, 1.2f},
    {"REPAIR_PAD", 1, 0.9f, 0.6f},
    {"STAR_PORT", 1, 0.8f, 1.2f},
    {"SILO", 3, 2.5f, 0.4f},
    {"RESEARCH_CENTRE", 1, 0.7f, 1},
    {"PALACE", 1, 0.65f, 1.4f},
    {"CONSTRUCTION_YARD", 1, 1, 2},
};

// How large a part of the army each unit should be; what is not named is never built for fighting.
struct Liked {
    std::string_view group;
    float weight;
};
// Used twice: wake() takes the weights from here, and buildsWholeBase() marks the same groups as
// protected.
constexpr Liked kArmy[] = {{"LIGHT_INF", 0.8f},   {"TROOPER", 0.9f},        {"GRENADIER", 0.5f},
                           {"KHEMRATIS", 0.8f},   {"ENGINEER", 0.1f},       {"TRIKE", 0.4f},
                           {"RAIDER", 0.4f},      {"STEALTH_RAIDER", 0.3f}, {"QUAD", 0.7f},
                           {"COMBAT_TANK", 1.6f}, {"SIEGE_TANK", 0.7f},     {"MISSILE_TANK", 0.8f},
                           {"SONIC_TANK", 0.6f},  {"DEVASTATOR", 0.6f},     {"DEVIATOR", 0.4f}};

} // namespace

// Lowest byte first, whatever the machine's own order: 6000 is 0x1770 and becomes 112, 23, 0, 0.
// The cast to unsigned keeps the bit pattern of negative values, so -1 becomes 255 four times.
void Mind::number(int place, std::int32_t value) {
    for (int i = 0; i < 4; ++i)
        byte(place + i, static_cast<int>(static_cast<std::uint32_t>(value) >> 8 * i & 255));
}
// Stores the float's bits, not its rounded value: 1.0f is 0x3F800000 and lies in the file as 0, 0,
// 128, 63.
void Mind::share(int place, float value) {
    number(place, std::bit_cast<std::int32_t>(value));
}

// The array starts out zeroed, so kActive stays 0 and the player is off until wake(); places not
// named here stay 0 too.
Mind::Mind(int side) {
    byte(0, side);
    byte(2, 255);
    byte(kUpgrades, 1);
    byte(10, 20);
    number(20, 9);
    number(24, 1);
    byte(29, 1);
    number(36, -1);
    number(40, -1);
    number(kFirstAttack, 6000);
    number(kAttackInterval, 5000);
    number(kSpecialsFrom, 8000);
    number(3868, 6000);
    number(3872, 5000);
    number(kBuildIntervalFast, 1);
    // This run includes kAttackPercent at 3901, so 15 holds until attacks() replaces it.
    for (int i = 3900; i <= 3904; ++i) byte(i, 15);
    for (int i = 3905; i <= 3909; ++i) byte(i, 2);
    byte(3910, 10);
    byte(3911, 10);
    number(3920, 64);
    number(kDefenders, 1000);
    share(3936, 1);
    share(3940, 1);
    byte(3948, 50);
    byte(3949, 50);
    byte(3950, 25);
    byte(3951, 20);
    // Ends at 3952 + 4 * 57 = 4180, exactly where kReserves begins.
    for (int i = 0; i < 57; ++i) share(3952 + 4 * i, 1);
    for (int i = 0; i < 9; ++i) number(kReserves + 4 * i, 1800);
    for (int i = 0; i < 19; ++i) byte(4216 + i, 100);
    // Six tables of 100 four-byte entries lie end to end from 4236 to 6636, so an index of 100
    // would already write into the next table.
    for (int type = 0; type < 100; ++type) {
        share(4236 + 4 * type, 1);
        share(kBuildingTargets + 4 * type, 1);
        share(kBuildingRepair + 4 * type, 0.66f);
        number(5436 + 4 * type, 850);
        share(kBuildingWeights + 4 * type, 1);
        number(kBuildingsWanted + 4 * type, 1);
    }
    byte(6636, 1);
    for (int type = 0; type < 60; ++type) {
        share(kUnitWeights + 4 * type, 1);
        share(kUnitRepair + 4 * type, 0.5f);
    }
    byte(kHarvesters, 2);
    byte(kCarryalls, 1);
    byte(7431, 255);
    byte(7432, 5);
    number(7436, 8);
    number(7440, 32);
    byte(7454, 25);
    byte(7455, 25);
    byte(7458, 255);
    byte(7459, 255);
    number(kBuildInterval, 1000);
    number(7476, 4);
    number(7480, 25);
    byte(7485, 255);
}

void Mind::wake() {
    byte(kActive, 1);
    number(kDefenders, 120);
    byte(kCrushes, 1);
    byte(kRebuilds, 1);
    byte(kRepairsUnits, 1);
    byte(kBuysAtStarport, 1);
    byte(kHarvesters, 3);
    number(kBuildInterval, 45);
    for (int i = 0; i < 9; ++i) number(kReserves + 4 * i, 250);
    // Every weight goes to 0 first, because the constructor gave each type 1; only groups named in
    // kArmy get one back below.
    for (int type = 0; type < 60; ++type) {
        share(kUnitWeights + 4 * type, 0);
        share(kUnitTargets + 4 * type, 0.3f);
    }
    const auto rows = unitRows();
    // The index of a row is its type number in the tables. Rows that share a group all get that
    // group's weight.
    for (std::size_t type = 0; type < rows.size(); ++type) {
        const auto liked = std::ranges::find(kArmy, rows[type].group, &Liked::group);
        if (liked != std::end(kArmy)) share(kUnitWeights + 4 * static_cast<int>(type), liked->weight);
        // Harvesters draw attacks at 1 instead of the 0.3 given to other units.
        if (rows[type].kind == vyr::game::kind::Harvester) {
            byte(kProtected + static_cast<int>(type), 1);
            share(kUnitTargets + 4 * static_cast<int>(type), 1);
        }
    }
    const auto buildings = buildingRows();
    for (std::size_t type = 0; type < buildings.size(); ++type) {
        const auto wanted = std::ranges::find(kBase, buildings[type].group, &Wanted::group);
        // Targets are indexed by type, unlike the wanted counts and weights in buildsWholeBase(),
        // which go by group number. A type whose group is missing from kBase gets 0.
        share(kBuildingTargets + 4 * static_cast<int>(type), wanted != std::end(kBase) ? wanted->target : 0);
    }
}

void Mind::buildsWholeBase() {
    byte(kRebuildMcv, 1);
    number(kDefenders, 60); // such a base grows wide
    // The constructor wants one of every group; without this reset, groups outside kBase would
    // still be wanted.
    for (int group = 0; group < 100; ++group) number(kBuildingsWanted + 4 * group, 0);
    for (const Wanted& wanted : kBase) {
        number(kBuildingsWanted + 4 * buildingGroup(wanted.group), wanted.count);
        share(kBuildingWeights + 4 * buildingGroup(wanted.group), wanted.weight);
    }
    // Guns that reach farther than its guards look must not shoot its whole army one by one.
    const auto rows = unitRows();
    for (std::size_t type = 0; type < rows.size(); ++type)
        if (std::ranges::contains(kArmy, rows[type].group, &Liked::group))
            byte(kProtected + static_cast<int>(type), 1);
}

// The faster pace is a third in whole numbers: 45 gives 15, and anything below 3 gives 0. Without
// this call the fast interval stays at the constructor's 1.
void Mind::trains(int everyTicks) {
    number(kBuildInterval, everyTicks);
    number(kBuildIntervalFast, everyTicks / 3);
}

void Mind::neverMends() {
    for (int type = 0; type < 100; ++type) share(kBuildingRepair + 4 * type, 0);
}

void Mind::keepsAtHome(int strength) {
    number(kDefenders, strength);
}

void Mind::harvests(int perRefinery) {
    byte(kHarvesters, perRefinery);
}

void Mind::attacks(int firstTicks, int everyTicks, int percentOfArmy) {
    number(kFirstAttack, firstTicks);
    number(kAttackInterval, everyTicks);
    byte(kAttackPercent, percentOfArmy);
}

// Changes only two of the nine sums; the others keep what wake() or the constructor gave them. The
// silo count is rounded down and replaces the 3 from kBase: 5000 credits want 3 silos, 1000 want
// none.
void Mind::saves(int credits) {
    number(kUnitReserve, credits);
    number(kStarportReserve, credits);
    // What finds no room is spent at once.
    number(kBuildingsWanted + 4 * buildingGroup("SILO"), credits / 1500);
}

MissionFile::MissionFile() {
    for (int side = 0; side < 8; ++side) {
        sides.push_back({.house = side, .credits = 5000, .techLevel = 7, .mind = Mind(side)});
        // A side's whole row becomes hostile first, then its own entry allied; the other order
        // would leave it hostile to itself.
        relation[static_cast<std::size_t>(side)].fill(1);
        relation[static_cast<std::size_t>(side)][static_cast<std::size_t>(side)] = 0;
    }
}

// Throws std::runtime_error when there are more events or conditions than the 64 and 48 records
// the file has room for.
std::vector<std::uint8_t> MissionFile::bytes() const {
    if (events.size() > 64 || conditions.size() > 48)
        throw std::runtime_error("a mission's script is too long");
    ByteWriter out;
    for (const MissionSide& side : sides) out.u8(static_cast<unsigned>(side.techLevel));
    for (const MissionSide& side : sides) out.i32(side.credits);
    out.fill(40);
    for (const MissionSide& side : sides) out.u8(static_cast<unsigned>(side.house));
    for (const MissionSide& side : sides) out.raw(side.mind.bytes);
    for (const auto& row : relation) out.raw(row);

    // All 64 records are written, unused ones as zeros, so that whatever follows keeps its place.
    // The number really in use comes near the end of the file.
    for (std::size_t i = 0; i < 64; ++i) {
        std::array<std::uint8_t, 72> record{};
        if (i < events.size()) {
            const Event& event = events[i];
            const auto set = [&](std::size_t place, int value) {
                record[place] = static_cast<std::uint8_t>(value);
            };
            set(0, event.x);
            set(4, event.y);
            // Four bytes, lowest first, as in Mind::number().
            for (int k = 0; k < 4; ++k) set(8 + static_cast<std::size_t>(k), event.value >> 8 * k);
            set(12, static_cast<int>(event.when.size() + event.unless.size()));
            set(13, event.kind);
            set(14, event.kind == Reveal ? event.radius : static_cast<int>(event.units.size()));
            set(15, event.side);
            set(18, event.arrival);
            // One counter runs through both lists. With when {4} and unless {7, 2}, places 19 to
            // 21 hold 4, 7, 2, and the flags at 34 and 35 are set to mark the last two as negated.
            // Numbers have places 19 to 32 and flags 33 to 46, which is room for 14 conditions in
            // all.
            std::size_t place = 0;
            for (const int condition : event.when) set(19 + place++, condition);
            for (const int condition : event.unless) {
                set(33 + place, 1);
                set(19 + place++, condition);
            }
            // One byte for each unit, from 47 to the record's end at 71, so 25 fit. A message
            // takes the last four of these places, which leaves 21.
            for (std::size_t k = 0; k < event.units.size(); ++k) set(47 + k, event.units[k]);
            if (event.kind == Message) {
                for (int k = 0; k < 4; ++k) set(68 + static_cast<std::size_t>(k), event.message >> 8 * k);
            }
        }
        out.raw(record);
    }
    for (std::size_t i = 0; i < 48; ++i) {
        // Unused slots get a default condition, all zeros, and keep the same 28 bytes as the rest.
        const Condition condition = i < conditions.size() ? conditions[i] : Condition{};
        out.i32(condition.interval);
        out.i32(condition.counter);
        out.i32(condition.amount);
        out.i32(condition.x);
        out.i32(condition.y);
        out.i32(0);
        out.u8(static_cast<unsigned>(condition.side));
        out.u8(static_cast<unsigned>(condition.kind));
        out.u8(static_cast<unsigned>(condition.building));
        out.u8(static_cast<unsigned>(condition.unit));
    }
    out.field(tileSet, 200);
    out.field(tileAttributes, 200);
    out.u8(static_cast<unsigned>(events.size()));
    out.u8(static_cast<unsigned>(conditions.size()));
    out.i32(timer);
    out.fill(692);
    // The bytes are a member of a local object, so without the move they would be copied on
    // return.
    return std::move(out.bytes);
}

} // namespace sampledata
