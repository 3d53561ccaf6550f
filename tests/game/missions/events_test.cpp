/*
 * Builds small worlds, gives them classic mission scripts where one is needed, and checks on which
 * ticks conditions hold, what events change and how a game is decided. Scripts are lists of
 * condition, event and message records handed to loadClassic; the tests then let the world tick or
 * execute a single event directly. The tests of victory call evaluateAllExists once the objects
 * stand, remove an enemy and watch the flags and the end state while the world runs. Announcements
 * are read from world.sounds after each tick.
 */
#include "game/support/mission_script.h"

#include <gtest/gtest.h>

#include <bit>
#include <cstring>

using namespace testworld;
using Ticks = std::vector<u32>;

namespace {

// A sound may come without a name, which has to be ruled out before strcmp reads it.
int heard(const World& world, const char* line) {
    return static_cast<int>(std::ranges::count_if(world.sounds, [&](const SoundEvent& sound) {
        return sound.name && std::strcmp(sound.name, line) == 0;
    }));
}

} // namespace

TEST(MissionEvents, IntervalsAndTimersHoldOnTheirTicksOnly) {
    Game game;
    // Conditions are numbered from 0 in this order, and ~3 asks for condition 3 to be false.
    // Message 6 therefore comes on ticks 40 and 80 but not on 120, since condition 3 holds from
    // tick 119 on.
    loadClassic(game.world,
                {condition({.kind = 2, .a = 10, .c = 3}), condition({.kind = 3, .a = 100, .p5 = 2}),
                 condition({.kind = 3, .a = 40, .p5 = 3}), condition({.kind = 3, .a = 118, .p5 = 0}),
                 condition({.kind = 3, .a = 3, .p5 = 1})},
                {message(1, {0}), message(2, {1}), message(3, {2}), message(4, {3}), message(5, {4}),
                 message(6, {2, ~3}), message(7, {50}), message(8, {2, 50})});
    World copy = game.world;
    // Each message gets a fresh copy of the world, because a run uses up the three times that
    // condition 0 may hold.
    const auto ticksOf = [&](int number) {
        World world = copy;
        return messageTicks(world, number, 120);
    };
    // An interval of 10 comes every 11 ticks, and c = 3 ends it after the third time.
    EXPECT_EQ(ticksOf(1), (Ticks{1, 12, 23}));
    EXPECT_EQ(ticksOf(2), (Ticks{100}));
    EXPECT_EQ(ticksOf(3), (Ticks{40, 80, 120}));
    EXPECT_EQ(ticksOf(4), (Ticks{119, 120}));
    EXPECT_EQ(ticksOf(5), (Ticks{1, 2}));
    EXPECT_EQ(ticksOf(6), (Ticks{40, 80})) << "both must hold";
    EXPECT_EQ(ticksOf(7), Ticks{}) << "a condition that does not exist is false";
    EXPECT_EQ(ticksOf(8), Ticks{});
}

// 28-byte conditions and 72-byte events do all that the older game's missions ask for.
TEST(MissionEvents, EachKindDoesItsWork) {
    Game game;
    World& world = game.world;
    Side& enemy = world.sides[1];
    const int tank = game.unit(1, Tank, 30, 30);
    game.at(1, tank).targetSide = 2;
    game.at(1, tank).targetSlot = 5;
    const int carryall = game.unit(1, Carryall, 31, 30);
    game.at(1, carryall).targetSide = 2;
    game.at(1, carryall).targetSlot = 5;
    // The event is executed at once, so no condition gates it and no time passes. Only the script
    // is replaced by each call; what earlier events did to the sides stays.
    const auto run = [&](EventFields fields) {
        loadClassic(world, {condition({}), condition({.kind = 9})}, {event(fields)});
        world.executeEvent(world.events[0]);
    };
    // The change goes one way: side 1 is no longer hostile to side 2, while side 2 still is to
    // side 1. The tank loses its target in side 2 at once, the carryall keeps its own.
    run({.kind = 2, .v = {0, 1, 2, 0}});
    EXPECT_FALSE(world.hostile(1, 2));
    EXPECT_TRUE(world.hostile(2, 1));
    EXPECT_EQ(game.at(1, tank).targetSlot, u32{kNoSlot}) << "friends are no targets";
    EXPECT_EQ(game.at(1, carryall).targetSlot, 5) << "what it lifts is none either";
    run({.kind = 4, .v = {0, 1}});
    EXPECT_EQ(world.ai[1][30], 1);
    // 70000 is 0x11170, stored low byte first as 70 11 01 00. The fourth byte compared is the zero
    // that ends the string literal.
    run({.kind = 6, .v = {0, 1}, .value = 70000});
    EXPECT_EQ(std::memcmp(&world.ai[1][7468], "\x70\x11\x01", 4), 0);
    // Only the low byte is kept: 263 - 256 = 7.
    run({.kind = 9, .v = {0, 1}, .value = 263});
    EXPECT_EQ(enemy.techLevel, 7);
    run({.kind = 15, .value = 500});
    EXPECT_EQ(world.missionTimer, 500);
    // With the event still loaded, the ticks could run it again and set the timer back to 500.
    world.events.clear();
    game.run(2);
    EXPECT_EQ(world.missionTimer, 498);
    run({.kind = 16});
    EXPECT_EQ(world.missionTimer, -1);
    // This reaches the second condition that run loads, so its list must have two.
    run({.kind = 19, .v = {0, 1}, .value = 4});
    EXPECT_EQ(world.conditions[1].amount, 4);

    // Types that no template describes are left out.
    const int before = enemy.unitCount;
    // The count is 4, so the fifth type is not looked at. Of the first four, 200 drops out, which
    // leaves a tank, a launcher and an infantry unit.
    run({.kind = 18, .x = {20}, .y = {20}, .v = {4, 1}, .data = {Tank, 200, Launcher, Infantry, Tank}});
    EXPECT_EQ(enemy.unitCount, before + 3);

    run({.kind = 1, .v = {1, 1}, .data = {Tank}});
    EXPECT_FALSE(enemy.deliveries[0].active) << "no starport";
    // The count of 30 is held to 25. As 255 is left out, the types after it move up, 24 places are
    // filled and the last one keeps 255.
    run({.kind = 0, .x = {9}, .y = {8}, .v = {30, 1, 0, 0, 4}, .data = {Tank, 255, Launcher}});
    const Delivery& delivery = enemy.deliveries[0];
    EXPECT_TRUE(delivery.active);
    EXPECT_EQ(delivery.method, 1);
    EXPECT_EQ(delivery.value, 4);
    EXPECT_EQ(std::pair(delivery.x, delivery.y), std::pair(9, 8));
    EXPECT_EQ((std::array{delivery.types[0], delivery.types[1]}), (std::array<u8, 2>{Tank, Launcher}));
    EXPECT_EQ(delivery.types[24], 255) << "25 types at the most, less the unknown one";
}

TEST(MissionEvents, ASidesEndIsNoticedInItsTurn) {
    // Sides take turns: units of side s on tick 2s + 1, buildings on tick 2s, every 16 ticks.
    for (const bool played : {false, true}) {
        Game game(64, 64, played ? 1 : 0);
        World& world = game.world;
        game.unit(0, Tank, 5, 5);
        const int last = game.unit(1, Infantry, 40, 40), yard = game.building(1, Yard, 45, 45);
        // The wall and the worm outlive everything else here; neither may keep side 1 from
        // counting as gone.
        game.building(1, Wall, 50, 50);
        game.unit(1, Worm, 55, 55);
        loadClassic(world, {condition({.kind = 5, .side = 1}), condition({.kind = 6, .side = 1})},
                    {event({.kind = 10, .when = {0, 1}})});
        // Played as its enemy, the mission's victory is the player's defeat.
        if (played) world.playAsSide = 0;
        world.evaluateAllExists();
        // 20 ticks are more than one full round of 16, so each side has had its turn before the
        // state is judged.
        game.run(20);
        ASSERT_EQ(world.gameEndState(), 0);

        game.at(1, last).health = 0;
        world.destroyUnit(game.at(1, last));
        world.destroyBuilding(game.buildingAt(1, yard), true);
        int announced = 0;
        u32 unitsGone = 0, buildingsGone = 0;
        const char* line = played ? "MISSIONFAILED" : "MISSIONWON";
        for (int tick = 0; tick < 300; ++tick) {
            // Survivors of the yard do not go on fighting.
            for (Unit& unit : liveUnits(world.sides[1]))
                if (world.kindOf(unit) != kind::Worm && unit.state != UnitState::Dead)
                    world.destroyUnit(unit);
            world.tick();
            announced += heard(world, line);
            // 0 stands for not yet seen, so only the first tick without units is kept. For side 1
            // the remainder by 16 must be 2 * 1 + 1 = 3, and 2 for buildings.
            if (!unitsGone && !world.hasUnits[1]) unitsGone = world.ticks;
            if (!buildingsGone && !world.hasBuildings[1]) buildingsGone = world.ticks;
        }
        EXPECT_EQ(unitsGone % 16, 3u);
        EXPECT_EQ(buildingsGone % 16, 2u);
        EXPECT_EQ(world.gameEndState(), played ? 2 : 1);
        EXPECT_EQ(announced, 1);
    }
}

TEST(MissionEvents, PlayedAsAnotherSideTheLastEnemysEndWins) {
    Game game(64, 64, 1);
    World& world = game.world;
    game.unit(1, Tank, 5, 5);
    const int enemy = game.unit(0, Tank, 40, 40);
    world.playAsSide = 0;
    // The script is empty, so the victory has to come from the enemy's loss alone.
    loadClassic(world, {}, {});
    world.evaluateAllExists();
    game.run(40);
    EXPECT_EQ(world.gameEndState(1), 0);
    world.destroyUnit(game.at(0, enemy));
    game.run(200);
    EXPECT_EQ(world.gameEndState(1), 1);
    EXPECT_EQ(world.gameEndState(0), 0) << "only the player's side is told";
}

TEST(MissionEvents, AlliedPeopleWinTogether) {
    Game game;
    World& world = game.world;
    world.skirmish = 1;
    // The mask 3 has bits 0 and 1 set: sides 0 and 1 are people.
    world.setHumanSides(3, false);
    // 0 in this table stands for friendship, and it has to be set in both directions.
    world.alliance[0][1] = world.alliance[1][0] = world.alliance[0][0] = world.alliance[1][1] = 0;
    game.unit(0, Tank, 5, 5);
    game.unit(1, Tank, 10, 5);
    const int enemy = game.unit(2, Tank, 50, 50);
    for (int side = 0; side < kSides; ++side) world.alliance[side][side] = 0;
    world.evaluateAllExists();
    game.run(50);
    ASSERT_EQ(world.sideOutcome[0], 0);
    world.destroyUnit(game.at(2, enemy));
    std::array<int, 2> announced{};
    for (int tick = 0; tick < 300; ++tick) {
        world.tick();
        // Checked on each tick: the win must come on the very tick that finds side 2 without
        // units, and for both allies together.
        EXPECT_EQ(world.sideOutcome[0] == 1, !world.hasUnits[2]);
        EXPECT_EQ(world.sideOutcome[0], world.sideOutcome[1]);
        // The call of at throws if the line goes to a side other than the two winners.
        for (const SoundEvent& sound : world.sounds)
            if (sound.name && std::strcmp(sound.name, "MISSIONWON") == 0) ++announced.at(sound.side);
    }
    EXPECT_EQ(announced, (std::array{1, 1}));
}
