/*
 * Watches a world that somebody else advances and prints how the mission goes, without changing
 * anything in it. begin() comes first and keeps the opening state; observe() belongs after each
 * tick, since it finds events by comparing the world with what it saw the time before. Events are
 * kept as marks with their tick and come out only in end(), after the rows. The small helpers at
 * the top settle what counts as armed, hostile or worth something, and the probe's pilot uses some
 * of them too.
 */
#include "platform/selftest/balance_report.h"

#include "formats/data/names.h"
#include "game/world/world.h"

#include <algorithm>
#include <cstdio>
#include <format>

namespace vyr::platform {

using game::Building;
using game::Side;
using game::Unit;
using game::UnitState;
using game::World;

namespace {

const Side& sideOf(const World& world, int side) {
    return world.sides[static_cast<std::size_t>(side)];
}
// How side regards other: 0 as an ally, 1 as an enemy, anything else as neutral. The two
// directions may differ, so the callers below ask for both where it matters.
int relation(const World& world, int side, int other) {
    return world.alliance[static_cast<std::size_t>(side)][static_cast<std::size_t>(other)];
}
// Both must see an ally in each other, while for isEnemy() one hostile side is enough. With 0 one
// way and 1 the other they are enemies; with 0 and 2 they are neither.
bool isAlly(const World& world, int side, int other) {
    return relation(world, side, other) == 0 && relation(world, other, side) == 0;
}
bool counts(const World& world, const Building& building) {
    return building.state != UnitState::Dead && world.classOf(building) != game::buildingclass::Wall;
}
// The 0LL in front makes the whole sum run in 64 bits. The two drips belong to it, so money that
// moves between these four fields changes nothing.
long long moneyOf(const Side& side) {
    return 0LL + side.credits + side.spice + side.creditsDrip + side.spiceDrip;
}
std::string tickOrNever(int tick) {
    return tick < 0 ? "never" : std::to_string(tick);
}
// Who hit the object last; -1 for nobody.
int lastHitBy(const Unit& unit) {
    // A 255 in either field means there is no hit to tell of. The mask brings the side into 0 to
    // 7.
    return unit.sinceHit == 255 || unit.trackedSide == 255 ? -1 : unit.trackedSide & 7;
}
int lastHitBy(const Building& building) {
    return building.sinceHit == 255 || building.attackerSide == 255 ? -1 : building.attackerSide & 7;
}

} // namespace

// Worms do not count as armed, whatever weapon their template has.
bool isArmed(const World& world, const Unit& unit) {
    return world.templateOf(unit).primaryWeapon != -1 && world.kindOf(unit) != game::kind::Worm;
}

// A Khemratis counts 200, whatever its template costs. The pilot recognises an underpriced offer
// by this difference.
int armyValue(const World& world, int unitType) {
    return world.templates().unitArtName(unitType) == formats::names::kKhemratis
               ? 200
               : world.unitTemplate(unitType).cost;
}

bool isEnemy(const World& world, int side, int other) {
    return side != other && (relation(world, side, other) == 1 || relation(world, other, side) == 1);
}

// Also the check of the range: sides and alliances are indexed with strikeSide only after this was
// true. The player's own side cannot be struck.
bool canBeStruck(int strikeSide, int player) {
    return strikeSide >= 0 && strikeSide < game::kSides && strikeSide != player;
}

// Keeps references to the data, the world and the options, which must therefore outlive the
// report.
BalanceReport::BalanceReport(const GameData& loaded, const World& played, const ProbeOptions& asked)
    : data(loaded), world(played), options(asked), player(played.localSide),
      strikes(canBeStruck(asked.strikeSide, player)) {
    // The first observe() compares with this sum, so the opening credits do not count as received.
    money = moneyOf(sideOf(world, player));
}

const char* BalanceReport::house(int side) const {
    return houseName(sideOf(world, side).house);
}

void BalanceReport::mark(std::string text) {
    marks.push_back({world.ticks, std::move(text)});
}

// Adds to what the group already holds, so that row() can gather several sides in one column.
// Walls and unarmed units are left out.
void BalanceReport::add(Group& group, int number) const {
    const Side& side = sideOf(world, number);
    for (const Building& building : liveBuildings(side)) group.buildings += counts(world, building);
    for (const Unit& unit : liveUnits(side)) {
        if (unit.state == UnitState::Dead || !isArmed(world, unit)) continue;
        ++group.armed;
        group.value += armyValue(world, static_cast<int>(unit.type));
    }
    group.credits += static_cast<int>(moneyOf(side));
    group.harvested += side.spiceHarvested;
    group.lost += side.unitsLost;
    group.killed += side.unitsKilled;
}

// Prints the head and the sides, then takes down what later calls compare with: the place of the
// struck side, its stance, the harvesters and, through row(), the enemy's value.
void BalanceReport::begin() {
    const std::string seed =
        options.seed != 0 ? std::format(" seed {}", static_cast<std::uint32_t>(options.seed)) : "";
    std::printf("probe: %s (%s), %dx%d, player side %d (%s), pilot %s, difficulty %d, %d ticks%s\n",
                data.start.map.c_str(), data.mission.hasExtension ? "extended .MIS" : "vanilla .MIS",
                world.width, world.height, player, house(player),
                kPilot[static_cast<std::size_t>(options.pilot)], world.difficulty, options.ticks,
                seed.c_str());
    for (int s = 0; s < game::kSides; ++s) {
        const Side& side = sideOf(world, s);
        // A side with nothing but worms is left out; the player is shown even with nothing at all.
        bool shown = s == player || side.first(game::SlotKind::Building) != -1;
        for (const Unit& unit : liveUnits(side)) shown |= world.kindOf(unit) != game::kind::Worm;
        if (!shown) continue;
        Group group;
        add(group, s);
        const char* seenAs = s == player                 ? "player"
                             : isEnemy(world, player, s) ? "enemy"
                             : isAlly(world, player, s)  ? "ally"
                                                         : "neutral";
        std::printf("probe: side %d %-11s %-7s tech %d credits %5d computer player %-3s buildings %2d armed "
                    "units %2d cost %5d\n",
                    s, house(s), seenAs, side.techLevel, group.credits, world.aiActive(s) ? "on" : "off",
                    group.buildings, group.armed, group.value);
    }
    std::puts("probe: columns - bld: buildings without walls; arm: armed units; val: their cost (a Khemratis "
              "counts 200);");
    std::puts("probe:           cred: credits; recv: credits received so far; harv: spice harvested; lost / "
              "kill: units");
    std::puts("probe:   tick | player bld arm   val   cred   recv lost kill | enemy bld arm    val   cred   "
              "harv lost kill | ally bld arm    val lost kill | clock");
    // The middle of the struck side's buildings, in whole cells: x of 10 and 13 give 11. Walls
    // weigh in here like the others. Without buildings there is no middle, and end() leaves its
    // count out.
    if (strikes) {
        int sumX = 0, sumY = 0, count = 0;
        for (const Building& building : liveBuildings(sideOf(world, options.strikeSide))) {
            sumX += building.cellX;
            sumY += building.cellY;
            ++count;
        }
        strikeHadBuildings = count > 0;
        if (count > 0) {
            strikeX = sumX / count;
            strikeY = sumY / count;
        }
        // Taken now, so that only a later change becomes a mark.
        stance = relation(world, options.strikeSide, player);
    }
    seenHarvesters = harvesters();
    row();
}

// Neutral sides appear in no column. A side that changes its stance moves to another column from
// the next row on.
void BalanceReport::row() {
    constexpr int kPerSecond = 25;
    Group own, enemies, allies;
    for (int s = 0; s < game::kSides; ++s) {
        if (s == player)
            add(own, s);
        else if (isEnemy(world, player, s))
            add(enemies, s);
        else if (isAlly(world, player, s))
            add(allies, s);
    }
    // Counted in ticks, 25 to a second: 3700 gives 2 minutes and 28 seconds, "2:28". A negative
    // timer stands as "-".
    const int timer = world.missionTimer;
    const std::string clock =
        timer < 0 ? "-" : std::format("{}:{:02}", timer / (60 * kPerSecond), timer / kPerSecond % 60);
    std::printf("probe: %6u | %10d %3d %5d %6d %6lld %4d %4d | %9d %3d %6d %6d %6d %4d %4d | %8d %3d %6d %4d "
                "%4d | %s\n",
                world.ticks, own.buildings, own.armed, own.value, own.credits, received, own.lost, own.killed,
                enemies.buildings, enemies.armed, enemies.value, enemies.credits, enemies.harvested,
                enemies.lost, enemies.killed, allies.buildings, allies.armed, allies.value, allies.lost,
                allies.killed, clock.c_str());
    latestValue = enemies.value;
    // Still negative only in the first row, the one from begin().
    if (valueAtStart < 0) valueAtStart = latestValue;
    // Looked at only here, so the highest value is the highest of the printed rows, with the tick
    // of the first row that reached it.
    if (latestValue > highestValue) {
        highestValue = latestValue;
        highestAt = static_cast<int>(world.ticks);
    }
}

// Does the comparing for one tick and says whether the struck side has lost its last unit in it.
// Each of the "first" marks is made once, held by a tick that stays negative until then.
bool BalanceReport::observe() {
    const int now = static_cast<int>(world.ticks);
    const Side& own = sideOf(world, player);
    const long long had = std::exchange(money, moneyOf(own));
    // Only a rise counts: from 1000 to 1040 adds 40, from 1040 to 900 adds nothing. Income and
    // spending within one tick are seen as their difference.
    received += std::max(money - had, 0LL);
    watchDeliveries();
    // Without a valid side to strike, the short circuit keeps watchStrikeSide() from indexing with
    // its number.
    const bool struckDown = strikes && watchStrikeSide();
    if (firstAttack < 0) watchFirstDamage();
    watchHarvesters();
    if (firstUnitLost < 0 && own.unitsLost > 0) {
        mark("first player unit lost");
        firstUnitLost = now;
    }
    if (firstBuildingLost < 0 && own.buildingsLost > 0) {
        mark("first player building lost");
        firstBuildingLost = now;
    }
    // The first end state stays, even if the world runs on and reports another.
    if (endState == 0 && world.gameEndState() != 0) {
        endState = world.gameEndState();
        endTick = now;
        mark(endState == 1 ? "MISSION WON" : "MISSION LOST");
    }
    return struckDown;
}

void BalanceReport::watchDeliveries() {
    // Indexed by the delivery's value, which is clamped to 0 to 4 below; anything larger reads as
    // "harvester".
    constexpr std::array kDeploy{"guard", "hunt", "retreat", "stay", "harvester"};
    for (int s = 0; s < game::kSides; ++s) {
        const auto& deliveries = sideOf(world, s).deliveries;
        for (std::size_t i = 0; i < deliveries.size(); ++i) {
            const game::Delivery& delivery = deliveries[i];
            // One flat row for all sides: with n deliveries a side, number i of side 2 stands at
            // 2n + i.
            bool& seen = deliverySeen[static_cast<std::size_t>(s) * deliveries.size() + i];
            // Marks the change from inactive to active, not each tick of a delivery. When it ends,
            // seen is cleared, so the next one in the same place is marked again.
            if (delivery.active && !seen) {
                int units = 0, value = 0;
                for (const int type : delivery.types) {
                    // A 255 ends the list early; other numbers beyond the known types are passed
                    // over before they reach a template.
                    if (type == 255) break;
                    if (type >= game::kUnitTypes) continue;
                    ++units;
                    if (world.unitTemplate(type).primaryWeapon != -1) value += armyValue(world, type);
                }
                const bool enemy = isEnemy(world, player, s);
                mark(std::format("delivery for side {} ({}, {}): {}, {} units, armed cost {}, deploy {}", s,
                                 house(s),
                                 s == player ? "player"
                                 : enemy     ? "enemy"
                                             : "other",
                                 delivery.method == 2 ? "frigate" : "carryall", units, value,
                                 kDeploy[static_cast<std::size_t>(std::clamp(delivery.value, 0, 4))]));
                // A delivery of unarmed units is marked but does not count as the first enemy
                // delivery.
                if (enemy && value > 0 && firstDelivery < 0) firstDelivery = static_cast<int>(world.ticks);
            }
            seen = delivery.active != 0;
        }
    }
}

// Each loss is marked once; a side that gets new units and loses them again is not marked a second
// time. Only the loss of the units gives true, not that of the buildings.
bool BalanceReport::watchStrikeSide() {
    const int struck = options.strikeSide;
    const Side& side = sideOf(world, struck);
    bool struckDown = false;
    if (!noUnits && side.first(game::SlotKind::Unit) == -1) {
        mark(std::format("side {} ({}) has no units left", struck, house(struck)));
        noUnits = struckDown = true;
    }
    if (!noBuildings && side.first(game::SlotKind::Building) == -1) {
        mark(std::format("side {} ({}) has no buildings left", struck, house(struck)));
        noBuildings = true;
    }
    const int now = relation(world, struck, player);
    if (now != stance) {
        constexpr std::array kStance{"ally", "enemy", "neutral"};
        mark(std::format("side {} now sees the player as {}", struck,
                         kStance[static_cast<std::size_t>(std::min(now, 2))]));
        stance = now;
    }
    return struckDown;
}

// Looks for any object of the player with a hit by another side on record. Units come before
// buildings, so when several were hit since the last call, the mark names the first in this order,
// not necessarily the first hit.
void BalanceReport::watchFirstDamage() {
    const auto place = [](std::string_view name, const auto& object) {
        return std::format("{} at {},{}", name, object.cellX, object.cellY);
    };
    const auto unitPlace = [&](const Unit& unit) {
        return place(world.templates().unitName(static_cast<int>(unit.type)), unit);
    };
    const auto buildingPlace = [&](const Building& building) {
        return place(world.templates().buildingName(static_cast<int>(building.type)), building);
    };
    const auto report = [&](const std::string& victim, int by, std::uint32_t slot) {
        // The hit is recorded as a side and a slot without saying of what, so both kinds are
        // looked up and a unit is preferred. When neither is there, the place reads "?".
        const Unit* unit = world.unit(by, static_cast<int>(slot));
        const Building* building = world.building(by, static_cast<int>(slot));
        mark(std::format("first damage to a player object: {} by side {} ({}) {}", victim, by, house(by),
                         unit       ? unitPlace(*unit)
                         : building ? buildingPlace(*building)
                                    : "?"));
        // Ends the watch: observe() calls this method only while firstAttack is negative.
        firstAttack = static_cast<int>(world.ticks);
    };
    for (const Unit& unit : liveUnits(sideOf(world, player))) {
        const int by = lastHitBy(unit);
        if (by >= 0 && by != player) return report(unitPlace(unit), by, unit.trackedSlot);
    }
    for (const Building& building : liveBuildings(sideOf(world, player))) {
        const int by = lastHitBy(building);
        if (by >= 0 && by != player) return report(buildingPlace(building), by, building.attackerSlot);
    }
}

// Notes place and last attacker of each live harvester by its slot. They have to be kept while it
// lives, because once it is gone the list no longer holds them.
std::map<std::uint32_t, BalanceReport::Harvester> BalanceReport::harvesters() const {
    std::map<std::uint32_t, Harvester> found;
    for (const Unit& unit : liveUnits(sideOf(world, player))) {
        if (unit.state != UnitState::Dead && world.kindOf(unit) == game::kind::Harvester)
            found[unit.slot] = {unit.cellX, unit.cellY, lastHitBy(unit)};
    }
    return found;
}

void BalanceReport::watchHarvesters() {
    auto now = harvesters();
    for (const auto& [slot, last] : seenHarvesters) {
        // A slot that was there in the last call and is missing now is a loss. The mark gives what
        // was known a tick before.
        if (now.contains(slot)) continue;
        mark(std::format("player harvester lost at {},{}, ", last.x, last.y) +
             (last.hitBy < 0 ? "hit by nobody"
                             : std::format("last hit by side {} ({})", last.hitBy, house(last.hitBy))));
    }
    // Replaced as a whole, so new harvesters join and a lost one is marked only once.
    seenHarvesters = std::move(now);
}

void BalanceReport::end(const PilotTally& tally) {
    std::puts("probe: marks");
    for (const Mark& each : marks) std::printf("probe:   %6u  %s\n", each.tick, each.text.c_str());
    const char* pilot = kPilot[static_cast<std::size_t>(options.pilot)];
    std::printf("probe: summary %s pilot %s\n", data.start.map.c_str(), pilot);
    // Needs the place found in begin(), which is there only if the struck side had buildings then.
    if (strikes && strikeHadBuildings) {
        std::printf("probe:   buildings within 8 tiles of %d,%d (side %d's start) at the end:", strikeX,
                    strikeY, options.strikeSide);
        for (int s = 0; s < game::kSides; ++s) {
            int near = 0;
            for (const Building& building : liveBuildings(sideOf(world, s))) {
                const int dx = building.cellX - strikeX, dy = building.cellY - strikeY;
                // Inside the circle of 8 cells: 5 and 6 away gives 61, which counts; 6 and 6 gives
                // 72, which does not.
                near += counts(world, building) && dx * dx + dy * dy <= 8 * 8;
            }
            if (near > 0) std::printf(" side %d: %d", s, near);
        }
        std::puts("");
    }
    // Compares pointers, not text. That works because pilot was taken from this same table; place
    // 4 is Build and place 3 is Hold.
    if (pilot == kPilot[4])
        std::printf("probe:   pilot build placed %d buildings and ordered %d units\n", tally.placed,
                    tally.ordered);
    if (pilot == kPilot[3])
        std::printf("probe:   pilot hold bought %d units at the starport for %d credits\n", tally.bought,
                    tally.spent);
    std::printf("probe:   first enemy delivery with armed units: %s\n", tickOrNever(firstDelivery).c_str());
    std::printf("probe:   time to first attack (first damage to a player object): %s\n",
                tickOrNever(firstAttack).c_str());
    std::printf("probe:   first player unit lost: %s, first player building lost: %s\n",
                tickOrNever(firstUnitLost).c_str(), tickOrNever(firstBuildingLost).c_str());
    std::printf("probe:   enemy army value: %d at the start, highest %d at tick %d, %d at the end\n",
                std::max(valueAtStart, 0), highestValue, highestAt, latestValue);
    // The rate goes by the ticks of the whole run, also when the mission ended earlier: 5000
    // credits in 20000 ticks give 250. The max keeps a run of 0 ticks from dividing by zero.
    std::printf("probe:   player credits received: %lld in %d ticks (%lld per 1000 ticks), spice harvested "
                "%d\n",
                received, options.ticks, received * 1000 / std::max(options.ticks, 1),
                sideOf(world, player).spiceHarvested);
    const std::string result = endState == 1   ? std::format("won at tick {}", endTick)
                               : endState == 2 ? std::format("lost at tick {}", endTick)
                                               : "still running at the end of the run";
    std::printf("probe:   result: %s\n", result.c_str());
    // Brings out what is still buffered, so the summary is complete before anything else happens
    // in the program.
    std::fflush(stdout);
}

} // namespace vyr::platform
