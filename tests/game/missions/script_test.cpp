// Extended scripts: what runs when, on which objects, and what keeps a hostile script in check.
#include "game/missions/ext_runner.h"
#include "game/saves/world_state.h"
#include "game/support/mission_script.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <fstream>
#include <limits>
#include <sstream>

using namespace testworld;
using Ticks = std::vector<u32>;

namespace {

// Single bits of an event's flags.
constexpr int kOnce = 1, kAnyCondition = 4, kObjectFromVariable = 8;
constexpr i32 kLowest = std::numeric_limits<i32>::min();

// Each test gets a new fixture and so a new game. variable reads this game's world only; tests
// that build another world or copy one have to look into that one themselves.
struct Script : testing::Test {
    Game game;
    World& world = game.world;

    int variable(int number) const { return world.mission.variables[static_cast<u32>(number)].value; }
    // Checks the events exactly once and without a tick, so the counts in variables are exact.
    // Loading also sets the variables back: a second run in the same test counts from 0 again.
    void run(std::vector<ExtEvent> events, std::vector<ExtCondition> conditions = {}) {
        loadExtended(world, std::move(conditions), std::move(events));
        world.extCheckEvents();
    }
};

// Adds one to a variable.
ExtEvent count(int number, const std::vector<int>& when = {}, int flags = 0) {
    // The last number in v picks the operation, and 1 adds. In set it stays 0, which replaces the
    // old value.
    return event({.kind = 120, .when = when, .v = {number, 0, 0, 1}, .value = 1, .flags = flags});
}
ExtEvent set(int number, i32 value) {
    return event({.kind = 120, .v = {number}, .value = value});
}
// Blocks are numbered from 0 in the order in which they stand in the script. The events between
// begin and end do not run where they stand, only through such a call.
ExtEvent call(int block) {
    return event({.kind = 235, .value = block});
}
ExtEvent begin() {
    return event({.kind = 233});
}
ExtEvent end() {
    return event({.kind = 255});
}

} // namespace

TEST(ScriptIntervals, AreOneTickLongerUnlessTheMissionSaysOtherwise) {
    for (const bool longer : {true, false}) {
        Data rules;
        rules.missionRules.intervalsAreOffByOneTick = longer;
        Game game(16, 16, 0, rules);
        // Both conditions have an interval of 10, but the second may hold only twice. Without the
        // extra tick its first time is tick 0, which no message shows, so tick 10 is already the
        // last.
        loadExtended(game.world, {condition({.kind = 2, .a = 10}), condition({.kind = 2, .a = 10, .c = 2})},
                     {message(1, {0}), message(2, {1})});
        // messageTicks runs the world it is given, so the second question needs one that has not
        // started.
        World copy = game.world;
        EXPECT_EQ(messageTicks(game.world, 1, 30), longer ? (Ticks{1, 12, 23}) : (Ticks{10, 20, 30}));
        EXPECT_EQ(messageTicks(copy, 2, 40), longer ? (Ticks{1, 12}) : (Ticks{10}))
            << "the start counts, even where it falls before the first tick";
    }
}

TEST_F(Script, GatesDecideAndRunOnceEventsRunOnce) {
    // Condition 0 is false and condition 1 true. An event without conditions runs on each of the
    // three ticks, unless it asks for any condition to hold: with none in its list, none does, and
    // variable 2 stays 0.
    loadExtended(world, {condition({.kind = 9}), condition({.kind = 13, .c = 1})},
                 {count(1), count(2, {}, kAnyCondition), count(3, {0, 1}), count(4, {0, 1}, kAnyCondition),
                  count(5, {~0, 1}), count(6, {}, kOnce)});
    game.run(3);
    EXPECT_EQ((std::array{variable(1), variable(2), variable(3), variable(4), variable(5), variable(6)}),
              (std::array{3, 0, 0, 3, 3, 1}));
}

TEST_F(Script, BlocksRunOnlyWhenCalledAndMayBeLeft) {
    // Event 236 leaves the block before count(2), so two calls of block 0 give 2 and 0. What
    // stands between event 240 and its end is passed over, and count(5) after it runs again.
    run({begin(), count(1), event({.kind = 236}), count(2), end(), call(0), call(0), call(1), count(3),
         event({.kind = 240}), count(4), end(), count(5)});
    EXPECT_EQ((std::array{variable(1), variable(2), variable(3), variable(4), variable(5)}),
              (std::array{2, 0, 1, 0, 1}));
}

TEST_F(Script, BlocksThatCallThemselvesComeToAnEnd) {
    // The block calls itself before it ends, so only the limit on depth stops it: 64 calls deep,
    // each adding one.
    run({begin(), count(1), call(0), end(), call(0), count(2)});
    EXPECT_EQ(variable(1), 64);
    EXPECT_EQ(variable(2), 1);
    // With two calls in each block, a depth of 64 alone would still allow about 2 to the power of
    // 64 runs. A second limit, on the sum of all calls, has to end this.
    run({begin(), count(1), call(0), call(0), end(), call(0), call(0), count(2)});
    EXPECT_LE(variable(1), 65536);
    EXPECT_EQ(variable(2), 1) << "the script goes on";
    const int first = variable(1);
    // The same number is added again, so the limit is counted afresh at each check and nothing is
    // left over from the last one.
    world.extCheckEvents();
    EXPECT_EQ(variable(1), 2 * first) << "and may call again on the next tick";
}

// A block that calls itself twice and each time looks at every cell, or shows all that a side sees, would
// take minutes: it comes to 16384 times.
TEST_F(Script, ATickHasOnlySoMuchTime) {
    for (const int kind : {135, 12}) {
        Game large(kLargestMap, kLargestMap);
        loadExtended(large.world, {},
                     {begin(), event({.kind = kind, .v = {1, 0, 0, 0, 1}}), count(3), call(0), call(0), end(),
                      event({.kind = 135, .v = {2}}), call(0)});
        large.world.extCheckEvents();
        EXPECT_LT(large.world.mission.variables[3].value, 200) << kind;
        EXPECT_EQ(large.world.mission.variables[2].value, kLargestMap * kLargestMap) << kind;
    }
}

// Honest set-up work fits into a tick; what does not comes on the next ones, even if its time is over by
// then.
TEST_F(Script, NoEventIsLost) {
    Game wide(128, 128);
    // One check has to get through all 207 events: six of kind 74, the victory and 200 counts of
    // every cell, 128 * 128 = 16384 each.
    std::vector<ExtEvent> events(6, event({.kind = 74, .value = 5, .flags = kOnce}));
    events.push_back(event({.kind = 10, .flags = kOnce}));
    for (int i = 0; i < 200; ++i) events.push_back(event({.kind = 135, .v = {i}, .flags = kOnce}));
    loadExtended(wide.world, {}, events);
    wide.world.extCheckEvents();
    EXPECT_TRUE(wide.world.won);
    for (u32 i = 0; i < 200; ++i) EXPECT_EQ(wide.world.mission.variables[i].value, 128 * 128);

    Game large(kLargestMap, kLargestMap);
    events.clear();
    // Condition 0 holds on tick 2 alone. Events put off to ticks 3, 4 or 5 must run all the same,
    // though their condition is false by then.
    for (int i = 0; i < 30; ++i) events.push_back(event({.kind = 135, .when = {0}, .v = {i}}));
    events.push_back(count(100, {0}));
    loadExtended(large.world, {condition({.kind = 3, .a = 2, .p5 = 2})}, events);
    // Only the events are checked here, not whole ticks, so the loop moves the clock itself.
    for (large.world.ticks = 1; large.world.ticks < 6; ++large.world.ticks) large.world.extCheckEvents();
    for (u32 i = 0; i < 30; ++i)
        EXPECT_EQ(large.world.mission.variables[i].value, kLargestMap * kLargestMap) << i;
    // Exactly 1: the event that was put off is neither lost nor run a second time.
    EXPECT_EQ(large.world.mission.variables[100].value, 1);

    // Even where those before it fill every tick anew.
    Game busy(128, 128);
    // These six have no kOnce and come back at every check. The victory behind them must still get
    // its turn within ten checks.
    events.assign(6, event({.kind = 77, .v = {7}}));
    events.push_back(event({.kind = 10}));
    loadExtended(busy.world, {}, events);
    for (int i = 0; i < 10; ++i) busy.world.extCheckEvents();
    EXPECT_TRUE(busy.world.won);
}

// The guide for makers of missions has an example, byte by byte: here it is played.
TEST(ScriptGuide, ItsExampleDoesWhatItSays) {
    std::ifstream guide(CORVANE_SOURCE_DIR "/docs/extended-events.md");
    // The size of a mission file, all zero at first; the guide's lines fill in single bytes.
    std::vector<u8> file(68066);
    int records = 0;
    for (std::string line; std::getline(guide, line);) {
        std::istringstream words(line);
        std::string kind, word;
        std::size_t number = 0;
        char colon = 0;
        // Anything that does not read as a kind, a number and a colon is ordinary text of the
        // guide and is skipped.
        if (!(words >> kind >> number >> colon) || colon != ':' || (kind != "event" && kind != "condition"))
            continue;
        ++records;
        // Events take 72 bytes from 61016 on, conditions 28 bytes from 65624 on. Event 1 therefore
        // starts at 61088 and condition 1 at 65652.
        const std::size_t record = kind == "event" ? 61016 + number * 72 : 65624 + number * 28;
        std::size_t at = 0;
        while (words >> word) {
            const std::size_t value = std::stoul(word);
            // A number before an equals sign is a place within the record; the numbers after it go
            // into consecutive bytes from there. For event 1, "13 = 18 7" puts 18 at 61101 and 7
            // at 61102. A space must stand before the equals sign, or the whole is read as one
            // word. A place beyond the file makes file.at throw.
            if ((words >> std::ws).peek() == '=') {
                words.get();
                at = record + value;
            } else {
                file.at(at++) = static_cast<u8>(value);
            }
        }
    }
    // If the guide's layout changes and its lines are no longer recognised, the test stops here
    // instead of playing an empty script.
    ASSERT_EQ(records, 6);
    file.insert(file.end(), {3, 0, 3, 0});

    Game game;
    game.unit(1, Tank, 5, 5);
    game.world.evaluateAllExists(); // as when a mission begins
    game.world.loadMissionEvents(vyr::formats::parseMis(file));
    // This also plays the first 250 ticks, on which the checks of the delivery and the victory
    // rest.
    EXPECT_EQ(messageTicks(game.world, 900, 250), (Ticks{200}));
    const auto& deliveries = game.world.sides[0].deliveries;
    EXPECT_TRUE(std::ranges::any_of(deliveries, [](const Delivery& d) {
        return d.x == 20 && d.y == 30 && std::ranges::count(d.types, 4) == 3;
    }));
    EXPECT_FALSE(game.world.won);
    for (Unit& unit : liveUnits(game.world.sides[1])) game.world.destroyUnit(unit);
    game.run(60);
    EXPECT_TRUE(game.world.won);
}

// Two players of one game click on different tanks while a script selects and orders.
TEST_F(Script, OrdersDoNotDependOnWhatAPlayerHasSelected) {
    world.mpRules = 1;
    world.humanMask = 3;
    const int first = game.unit(0, Tank, 10, 10), second = game.unit(0, Tank, 14, 10);
    // Criterion 4, trait 13: selected.
    const std::vector<int> selected{0, 0, 0, 0, 0, 0, 0, 0, 0, 4, 0, 0, 0, 0, 0, 0, 0, 13};
    // On tick 2 the script selects one tank, on tick 4 it sends the selected ones to 20, 20, and
    // the last event counts what the script has selected.
    loadExtended(world, {condition({.kind = 3, .a = 2, .p5 = 2}), condition({.kind = 3, .a = 4, .p5 = 2})},
                 {event({.kind = 56, .when = {0}, .data = {1}}),
                  event({.kind = 80, .when = {1}, .x = {20}, .y = {20}}),
                  event({.kind = 130, .v = {7, 0}, .data = selected})});
    World other = world;
    for (int tick = 0; tick < 40; ++tick) {
        // The two worlds differ in which tank is selected and when, as two players' machines
        // would. worldSyncHash must not take this in, or it would differ from the first tick on.
        world.sides[0].units[static_cast<u32>(first)].selected = tick % 3 == 0;
        other.sides[0].units[static_cast<u32>(second)].selected = tick % 5 == 0;
        world.tick();
        other.tick();
        ASSERT_EQ(worldSyncHash(world), worldSyncHash(other)) << tick;
    }
    EXPECT_EQ(variable(7), 1);
    // Only the tank that the script chose has moved; the second was selected by a player alone and
    // stays.
    EXPECT_NE(game.at(0, first).cellX, 10);
    EXPECT_EQ(game.at(0, second).cellX, 14);
    World loaded(world);
    loadWorldState(loaded, saveWorldState(world), kSaveVersion);
    EXPECT_TRUE(loaded.sides[0].units[static_cast<u32>(first)].scriptSelected);
}

TEST_F(Script, ThePlayerTakesOverFromTheComputer) {
    const int tank = game.unit(1, Tank, 10, 10);
    game.at(1, tank).group = 3; // an army
    world.ai[1][1] = 1;
    // The player moves from side 0 to side 1. The computer takes over side 0 and lets go of side
    // 1, whose tank leaves its army: 0xff stands for no group.
    run({event({.kind = 12, .v = {0, 1, 0, 3}})});
    EXPECT_EQ(world.localSide, 1);
    EXPECT_TRUE(world.aiActive(0));
    EXPECT_FALSE(world.aiActive(1));
    EXPECT_EQ(game.at(1, tank).group, 0xff);

    world.mpRules = 1; // each of several players keeps his side
    run({event({.kind = 12, .v = {0, 2, 0, 3}})});
    EXPECT_EQ(world.localSide, 1);
    EXPECT_FALSE(world.aiActive(1));
}

// Infinity minus infinity has other bits on other processors.
TEST_F(Script, FractionsAreTheSameOnEveryProcessor) {
    constexpr i32 kInfinity = 0x7f800000;
    std::vector<int> place(5);
    // The place in the section is a 32-bit number in bytes 1 to 4 of the data, low byte first, so
    // this byte alone gives 100.
    place[1] = 100;
    // The first event stores infinity, given by its bits, and the second subtracts infinity from
    // it. x86 gives such a result the sign bit, 0xffc00000, and ARM does not; what is stored must
    // be the form without it.
    run({event({.kind = 46, .v = {3}, .value = kInfinity, .data = place}),
         event({.kind = 46, .v = {3, 0, 0, 2}, .value = kInfinity, .data = place})});
    i32 bits = 0;
    std::memcpy(&bits, &world.ai[0][100], sizeof bits);
    EXPECT_EQ(bits, 0x7fc00000);
}

TEST_F(Script, ActsOnMatchingObjectsInTurn) {
    std::array<int, 7> tank{};
    // Four tanks go to side 1 and three to side 2, two cells apart. The infantry unit on side 3
    // must not match the filter for tanks.
    for (int i = 0; i < 7; ++i) tank[static_cast<u32>(i)] = game.unit(i < 4 ? 1 : 2, Tank, 10 + 2 * i, 10);
    game.unit(3, Infantry, 30, 30);
    // Type 1 of the criteria: the unit's type.
    const auto filter = [](int limit, int type) {
        return std::vector<int>{limit, 0, 0, 0, 0, 0, 0, 0, 0, 1, 0, 0, 0, 0, 0, 0, 0, type};
    };
    // Side 8 stands for all sides. Of the seven tanks the first two are skipped and the next three
    // lose 7 health each: the last two of side 1 and the first of side 2.
    run({event({.kind = 51,
                .v = {0, 8},
                .value = 7,
                .skip = 2,
                .data = {3, 0, 0, 0, 0, 0, 0, 0, 0, 1, 0, 0, 0, 0, 0, 0, 0, Tank}}),
         event({.kind = 130, .v = {9, 8}, .data = filter(0, Tank)}),
         event({.kind = 130, .v = {10, 2}, .data = filter(0, Tank)}),
         event({.kind = 130, .v = {11, 8}, .data = filter(0, Launcher)})});
    std::array<int, 7> hurt{};
    // A new tank has 400 health, so this is the damage done.
    for (u32 i = 0; i < 7; ++i) hurt[i] = 400 - game.at(i < 4 ? 1 : 2, tank[i]).health;
    EXPECT_EQ(hurt, (std::array{0, 0, 7, 7, 7, 0, 0}));
    EXPECT_EQ((std::array{variable(9), variable(10), variable(11)}), (std::array{7, 3, 0}));
}

// Else a side could seem to have less than nothing of a type, and build no more of it.
TEST_F(Script, WhatBecomesAnotherTypeIsCountedAsThat) {
    const int tank = game.unit(0, Tank, 10, 10), plant = game.building(0, PowerPlant, 20, 20);
    // The tank becomes a harvester and the power plant a radar. Both the old and the new type's
    // counts have to change, or the losses below would be taken from the wrong one.
    run({event({.kind = 53, .v = {0, 0, Harvester}}), event({.kind = 63, .v = {0, 0, Radar}})});
    Side& side = world.sides[0];
    EXPECT_EQ((std::array{side.harvesterCount, side.groupCount[Radar]}), (std::array{1, 1}));
    world.destroyUnit(game.at(0, tank));
    world.destroyBuilding(game.buildingAt(0, plant), true);
    game.run(60);
    EXPECT_EQ((std::array{side.harvesterCount, side.groupCount[Radar]}), (std::array{0, 0}));
    EXPECT_EQ((std::array{side.unitsAlive[Tank], side.groupCount[PowerPlant]}), (std::array{0, 0}));
}

// Units change hands while they are walked; none is lost or doubled.
TEST_F(Script, GivingAwayAllObjectsEnds) {
    for (int i = 0; i < 5; ++i) game.unit(1, Tank, 10 + 2 * i, 10);
    game.building(1, Silo, 30, 30);
    // Side 2 receives tanks and is itself among the sides walked, so a tank could be met again
    // after it has moved. The second event then hands all of them on to side 3.
    run({event({.kind = 52, .v = {0, 8, 2}}), event({.kind = 52, .v = {0, 2, 3}}),
         event({.kind = 62, .v = {0, 8, 4}})});
    // With the script still on, the events would go on giving objects away during these ticks.
    world.mission.enabled = 0;
    game.run(20);
    int units = 0, buildings = 0;
    for ([[maybe_unused]] const Unit& unit : liveUnits(world.sides[3])) ++units;
    for ([[maybe_unused]] const Building& building : liveBuildings(world.sides[4])) ++buildings;
    EXPECT_EQ(units, 5);
    EXPECT_EQ(buildings, 1);
    for (int side : {0, 1, 2}) EXPECT_EQ(world.sides[side].first(SlotKind::Unit), -1);
}

// Else its soldiers would die, and a computer player would sell its whole base.
TEST_F(Script, WhoGetsAllObjectsKeepsHisOwn) {
    const int soldier = game.unit(0, Infantry, 10, 10), plant = game.building(0, PowerPlant, 20, 20);
    game.building(1, Silo, 30, 30);
    // Side 0 receives from all sides, itself included. What it already owns has to be passed over,
    // while the silo of side 1 does change hands.
    run({event({.kind = 52, .v = {0, 8, 0}, .flags = kOnce}),
         event({.kind = 62, .v = {0, 8, 0}, .flags = kOnce})});
    EXPECT_NE(game.at(0, soldier).state, UnitState::Dead);
    EXPECT_FALSE(game.buildingAt(0, plant).flags & building::Captured);
    EXPECT_EQ(world.sides[0].groupCount[Silo], 1);
}

TEST_F(Script, ValuesAreWorkedOutWithoutAccident) {
    ExtEventRunner runner(world);
    // Results that would overflow or have no meaning are fixed here. Dividing by 0 keeps the
    // value, while its remainder is 0; the lowest number divided by -1 stays as it is. Division
    // goes towards zero, so -7 / 2 is -3. A shift by 33 counts as one by 1. Operation 4 takes a
    // percentage, 50 * 30 / 100 = 15, and 9 and 10 stop at 255 and 0.
    const struct {
        i32 value, operand;
        int op;
        i32 result;
    } cases[] = {
        {7, 3, 0, 3},
        {7, 3, 2, 4},
        {50, 30, 4, 15},
        {7, 0, 5, 7},
        {-7, 2, 5, -3},
        {7, 0, 6, 0},
        {-7, 4, 6, -3},
        {kLowest, -1, 5, kLowest},
        {kLowest, -1, 6, 0},
        {200, 100, 9, 255},
        {5, 9, 10, 0},
        {1, 33, 14, 2},
        {-8, 1, 15, -4},
        {0, 31, 16, kLowest},
        {kLowest, 1, 2, 2147483647},
        {5, 0, 19, 0},
        {5, 0, 20, 5},
        {9, 9, 77, 9},
    };
    for (const auto& test : cases)
        EXPECT_EQ(runner.valueOperation(test.value, test.operand, test.op), test.result)
            << test.value << " " << test.op << " " << test.operand;
    // The seed is part of what must stay alike on all machines, so it matters which operations
    // draw from it: adding does not, operation 24 does.
    const u32 seed = world.seed;
    runner.valueOperation(5, 0, 1);
    EXPECT_EQ(world.seed, seed);
    runner.valueOperation(5, 0, 24);
    EXPECT_NE(world.seed, seed) << "a draw even where it decides nothing";
}

// Operands from variables may hold anything; what lies outside its table does nothing.
TEST_F(Script, OperandsOutsideTheirTablesDoNothing) {
    const int tank = game.unit(1, Tank, 10, 10), silo = game.building(1, Silo, 30, 30);
    game.unit(1, Carryall, 40, 40);
    loadExtended(world, {condition({})}, {event({})});
    ExtEventRunner runner(world);
    struct Case {
        int kind;
        std::array<i32, 6> v;
        std::array<i32, 4> x{20, 0, 0, 0}, y{20, 0, 0, 0};
        int object = 0;

        Operands with(const std::array<u8, 25>& data) const {
            // The operands keep only a pointer to the data, so the array must live until the
            // action has run.
            return {x, y, v[0], v[1], v[2], v[3], v[4], v[5], data.data()};
        }
    };
    std::vector<Case> cases;
    // One number just below a table, one past its end, and two so large that an index computed
    // from them overflows: (1 << 30) * 4 is 0 in 32 bits.
    for (const i32 wild : {-1, 100, 1 << 30, kLowest}) {
        for (const int kind : {22, 23, 24, 25, 26, 34, 42, 43})
            cases.push_back({kind, {0, 1, wild, 0, 0, 5}});
        for (const int kind : {35, 44, 46}) cases.push_back({kind, {wild, 1, 2, 0, 0, 5}});
        for (const int kind : {20, 36}) cases.push_back({kind, {0, 1, 0, 0, 1, wild}});
        for (const int kind : {52, 53}) cases.push_back({kind, {0, 1, wild}, {}, {}, tank});
        for (const int kind : {62, 63}) cases.push_back({kind, {0, 1, wild}, {}, {}, silo});
        cases.push_back({27, {0, wild, 0, 0, 0, 5}});
        for (const int kind : {27, 32, 74, 75, 76, 78})
            cases.push_back({kind, {0, 1, 0, 0, 0, 5}, {wild, 1, 1}, {5, 1}});
        cases.push_back({57, {0, 1}, {wild}, {20}, tank});
        for (const int kind : {50, 51, 54, 57, 60, 61, 64})
            cases.push_back({kind, {0, 1, 0, 0, 0, 5}, {}, {}, wild});
    }
    cases.push_back({32, {}, {0, 65536}, {0, 65536}}); // its area wraps to nothing
    const std::array<u8, 25> data{};
    // Taken while all variables are 0, so that clearing them after each action brings back the
    // same hash if nothing else was touched.
    const u64 before = worldStateHash(world);
    for (const Case& test : cases) {
        runner.executeAction(test.kind, test.with(data), test.object);
        if ((test.kind >= 23 && test.kind <= 26) || test.kind == 35) {
            EXPECT_EQ(variable(0), -1) << "kind " << test.kind << " says that nothing came of it";
        }
        // The -1 in a variable is a permitted answer and must not count as a change of the world.
        world.mission.variables = {};
        ASSERT_EQ(worldStateHash(world), before)
            << "kind " << test.kind << " " << test.v[0] << " " << test.v[2] << " " << test.x[0];
    }
    // Places in a computer player's section, as far from it as a number can say.
    for (const int width : {0, 1, 2, 3}) {
        std::array<u8, 25> far{};
        // The largest number an i32 can hold: adding even a small width to it would overflow and
        // could pass for a place inside the section.
        const i32 place = std::numeric_limits<i32>::max();
        std::memcpy(&far[1], &place, sizeof place);
        runner.executeAction(46, {.count = width, .side = 1, .value = 5, .data = far.data()}, 0);
        // The condition asks for the value 1 at that place; reading 0 there makes it false.
        world.mission.conditions = {condition({.kind = 38, .b = place, .c = 1, .p4 = width})};
        EXPECT_FALSE(runner.evaluateCondition(0)) << "what lies outside counts as 0";
    }
}

// The second argument is the width: 0 writes one byte, 1 writes two. A number too large for the
// width loses its upper part, so 300 becomes 300 - 256 = 44. Where the result would be no type or
// no place on the map, the write is refused and the field keeps its value.
TEST_F(Script, FieldsOfObjectsKeepTheirWidth) {
    const int tank = game.unit(1, Tank, 10, 10), silo = game.building(1, Silo, 30, 30);
    ExtEventRunner runner(world);
    Unit& unit = game.at(1, tank);
    Building& building = game.buildingAt(1, silo);
    EXPECT_FALSE(runner.unitField(unit, 2, 12, 0, 1)) << "this one is 16 bits wide";
    EXPECT_TRUE(runner.unitField(unit, 0, 14, 0, 300));
    EXPECT_EQ(unit.dropMark, 44);
    EXPECT_TRUE(runner.unitField(unit, 0, 25, 0, 256));
    EXPECT_FALSE(unit.selected);
    EXPECT_FALSE(runner.unitField(unit, 0, 24, 0, 60)) << "no such type";
    EXPECT_FALSE(runner.unitField(unit, 2, 52, 0, -(1 << 21))) << "off the map";
    EXPECT_EQ(unit.type, u32{Tank});
    building.targetSlot = 0x0203;
    // Places 44 and 45 are the low and high byte of one field. Writing 1 to the high byte turns
    // 0x0203 into 0x0103.
    EXPECT_TRUE(runner.buildingField(building, 0, 45, 0, 1));
    EXPECT_EQ(building.targetSlot, 0x0103);
    // 70000 does not fit into 16 bits: 70000 - 65536 = 4464.
    EXPECT_TRUE(runner.buildingField(building, 1, 44, 0, 70000));
    EXPECT_EQ(building.targetSlot, 4464);
}

TEST_F(Script, MoneyComesAndGoesToTheCredit) {
    Side& side = world.sides[1];
    game.building(1, Silo, 30, 30);
    const struct {
        int op;
        i32 value;
        int total;
    } cases[] = {{0, 0, 0}, {1, 500, 1000}, {2, 350, 150}, {2, 9000, 0}, {0, 700, 700}, {3, 2, 1000}};
    // Each case starts with 300 credits and 200 spice, 500 in all. Taking 350 needs both and
    // leaves 150, taking 9000 stops at 0, and operation 3 doubles the sum to 1000.
    for (const auto& test : cases) {
        side.credits = 300;
        side.spice = 200;
        side.creditsDrip = side.spiceDrip = 0;
        side.storage = 1000;
        ExtEventRunner(world).setCash(1, test.op, test.value);
        // Changes reach the account little by little through the two drips; 300 ticks are enough
        // for both to run empty.
        game.run(300);
        EXPECT_EQ(side.credits + side.spice, test.total) << test.op;
        EXPECT_GE(std::min(side.credits, side.spice), 0);
        EXPECT_EQ(side.creditsDrip + side.spiceDrip, 0);
    }
}

TEST_F(Script, ExpressionsBindByLevel) {
    ExtEventRunner runner(world);
    Filter filter;
    const auto value = [&](int first, int second, int third, std::array<bool, 8> results) {
        // Each operator takes two bits, so 0, 1 and 3 make 0 | 4 | 48 = 52. The operators after
        // the third stay 0, which is "and", and the last four results are true, so they do not
        // alter the outcome.
        filter.operators = {static_cast<u8>(first | second << 2 | third << 4), 0};
        return runner.evalExpression(filter, results);
    };
    const std::array<bool, 8> results{true, false, false, true, true, true, true, true};
    EXPECT_TRUE(value(3, 0, 3, results));
    EXPECT_FALSE(value(0, 3, 0, results));
    EXPECT_TRUE(value(0, 1, 3, results)) << "or binds first, then and, then or";
}

TEST_F(Script, SelectionsAreHandedBack) {
    const int chosen = game.unit(1, Tank, 10, 10), other = game.unit(1, Tank, 14, 10);
    game.at(1, chosen).selected = true;
    // The script sends the second tank, found through a variable, and gives the selection back.
    run({set(5, other), event({.kind = 56, .v = {0, 1}, .flags = kObjectFromVariable, .skip = 5}),
         event({.kind = 80, .x = {20}, .y = {20}, .v = {0, 1, 0, 0, 1}})});
    ASSERT_EQ(world.pending.size(), 1u);
    EXPECT_EQ(world.pending[0].slot, other);
    EXPECT_TRUE(game.at(1, chosen).selected);
    EXPECT_FALSE(game.at(1, other).selected);
}

TEST_F(Script, FliesUnitsToTheirPlace) {
    game.unit(0, Carryall, 5, 5);
    const int tank = game.unit(0, Tank, 20, 20);
    // The tank is put on guard, so that its way to 40, 40 has to come from the carryall and not
    // from an order of its own.
    world.append({.type = OrderType::Guard, .slot = tank});
    game.run(20);
    // The script goes on during game.run. Without kOnce the tank would be ordered to be lifted on
    // every tick.
    run({event({.kind = 57, .x = {40}, .y = {40}, .flags = kOnce})});
    game.run(3000);
    EXPECT_EQ(std::pair(game.at(0, tank).cellX, game.at(0, tank).cellY), std::pair(40, 40));
}

// Else its cargo would hang in the air for good, where no enemy can reach it.
TEST_F(Script, ACarryallThatIsTakenAwayLeavesItsCargo) {
    game.unit(0, Carryall, 5, 5);
    const int tank = game.unit(0, Tank, 20, 20);
    run({event({.kind = 57, .x = {40}, .y = {40}, .flags = kOnce})});
    // Stops on the first tick on which the tank hangs below the carryall. The limit of 2000 ticks
    // turns a lift that never comes into a failed test instead of an endless loop.
    for (int tick = 0; tick < 2000 && !(game.at(0, tank).flags & unit::Carried); ++tick) game.run(1);
    ASSERT_TRUE(game.at(0, tank).flags & unit::Carried);
    // The filter names the carryall type, so the tank is not taken away with it.
    run({event({.kind = 50,
                .v = {0, 0, 0, 0, 1},
                .flags = kOnce,
                .data = {0, 0, 0, 0, 0, 0, 0, 0, 0, 1, 0, 0, 0, 0, 0, 0, 0, Carryall}})});
    game.run(100);
    EXPECT_EQ(world.sides[0].unitsAlive[Carryall], 0);
    EXPECT_FALSE(game.at(0, tank).flags & unit::Carried);
}

// The side's own carryalls are counted without those that bring reinforcements. One missed in the count is
// never asked to lift anybody.
TEST_F(Script, AReinforcementThatIsTakenAwayCostsNoOwnCarryall) {
    game.unit(0, Tank, 5, 5);
    // The side has no carryall of its own, so the one counted two lines below is the one that
    // brings the tank.
    ASSERT_TRUE(world.queueDelivery(world.sides[0], 20, 20, Tank, 1, 0));
    game.run(10);
    ASSERT_EQ(world.sides[0].carryallsAlive, 1);
    run({event({.kind = 50, .v = {0, 0, 0, 0, 1}, .flags = kOnce})});
    game.run(10);
    EXPECT_EQ(world.sides[0].carryallsAlive, 0);
    // Had the removal also been taken from the side's own carryalls, this count would now stand at
    // -1.
    EXPECT_EQ(world.sides[0].carryallCount, 0);
}

// What a script remembers (events that have run, counts, timers, chances, variables) is saved with the world.
TEST_F(Script, GoesOnAfterLoading) {
    const int scout = game.unit(0, Tank, 5, 5);
    game.building(1, Silo, 50, 50);
    const auto chance = condition({.kind = 10, .a = 1, .b = 100, .c = 50, .d = 700});
    const auto seen = condition({.kind = 7, .c = 3});
    // Each condition remembers something of its own, and most counters in the variables show how
    // often one of them held. The timer for variable 6 passes only after tick 6000, so that event
    // runs after the save and not before it.
    loadExtended(
        world,
        {condition({.kind = 2, .a = 900}), condition({.kind = 11, .a = 40, .b = 4000, .c = 400, .p5 = 12}),
         chance, seen, condition({.kind = 41, .p4 = 2}), condition({.kind = 3, .a = 6000, .p5 = 0})},
        {event({.kind = 18, .x = {30}, .y = {30}, .v = {1, 0}, .flags = kOnce, .data = {Harvester}}),
         count(1, {0}), count(2, {1}), count(3, {2}), count(4, {3}), count(5, {4}), count(6, {5}, kOnce),
         event({.kind = 23, .when = {1}, .x = {40}, .y = {40}, .v = {0, 1, Infantry, 1}}),
         event({.kind = 125, .when = {0}, .v = {7, 0, 3}, .value = 60}),
         event({.kind = 56, .when = {0}, .v = {0, 0}}),
         event({.kind = 80, .when = {0}, .v = {0, 0, 0, 0, 1}, .xyFromVariable = 3})});
    world.orderMove(0, scout, 40, 12);
    game.run(5000);
    // A new and empty game: everything the comparison finds equal has to come out of the saved
    // bytes.
    Game loaded;
    const std::vector<u8> saved = saveWorldState(world);
    loadWorldState(loaded.world, saved, kSaveVersion);
    const int before = variable(2);
    // Both games play the same 5000 ticks after the save. A counter, timer or seed that was not
    // saved would lead them apart by the end, even if the worlds looked alike right after loading.
    game.run(5000);
    loaded.run(5000);
    EXPECT_EQ(worldStateHash(loaded.world), worldStateHash(world));
    // The counting had begun before the save and stops at 12, the limit in the condition, so the
    // number of times already used must have gone on from where it was.
    EXPECT_GT(before, 0);
    EXPECT_EQ(variable(2), 12);
    EXPECT_EQ(variable(4), 3);
    EXPECT_EQ(variable(6), 1);
}
