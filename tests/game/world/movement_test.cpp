/*
 * Drives vehicles and infantry over a flat map and checks where they end up, how close they come
 * and whether the world stays consistent. Orders are given first and take effect as game.run
 * advances the ticks; obstacles are made by clearing the flags of cells or by adding buildings.
 * The Movement tests run under both movement rules, while the Vehicles and Infantry tests use a
 * new Game as it comes. Where a mistake might last only a moment, the check is made after each
 * tick and not just at the end.
 */
#include "game/support/flat_world.h"
#include "game/world/world_check.h"

#include <gtest/gtest.h>

using namespace vyr::game;
using testworld::Game;

namespace {

// Counts the units that are not in the middle of a step between two cells.
int standing(const Game& game, int side) {
    int count = 0;
    for (const Unit& u : liveUnits(game.world.sides[side])) count += u.stepsLeft == 0;
    return count;
}

// No two vehicles of the world share a cell.
bool apart(const Game& game) {
    // One counter per cell, starting at 0. The increment returns the old value, so the first
    // vehicle in a cell passes and the second ends the check. Infantry is left out because several
    // may share a cell.
    std::vector<int> taken(game.world.cells.size());
    for (const Side& side : game.world.sides)
        for (const Unit& u : liveUnits(side))
            if (!game.world.templateOf(u).isInfantry && taken[game.world.cellIndex(u.cellX, u.cellY)]++)
                return false;
    return true;
}

// How near the middles of two vehicles come, in pixels; those that squeeze past each other do not count.
int nearest(const Game& game, const std::vector<int>& slots) {
    // Starts far above any distance on the map, so that with no pair to compare the result is
    // large and a check for a least distance passes.
    i64 least = 1 << 20;
    for (const int a : slots)
        for (const int b : slots) {
            const Unit &u = game.world.sides[0].units[a], &v = game.world.sides[0].units[b];
            // a < b takes each pair once and never a vehicle with itself.
            if (a < b && !u.halfSteps && !v.halfSteps)
                least = std::min(least, dist16(i64{u.x} - v.x, i64{u.y} - v.y) >> 16);
        }
    return static_cast<int>(least);
}

// The parameter is the movement rule: false for the classic one, true for the modern one.
struct Movement : testing::TestWithParam<bool> {
    Game game;
    Movement() { game.world.modernMovement = GetParam(); }
    // A wall across the map with a gap of two cells.
    void wall() {
        for (int y = 0; y < 64; ++y)
            if (y != 40 && y != 41) game.world.cellAt(30, y)->flags = 0;
    }
};

TEST_P(Movement, TwoVehiclesDoNotDriveThroughEachOtherAtACorner) {
    // Neighbours that each go diagonally to the cell below the other, so that their ways cross.
    const int a = game.unit(0, testworld::Tank, 10, 10), b = game.unit(0, testworld::Tank, 11, 10);
    game.world.orderMove(0, a, 11, 11);
    game.world.orderMove(0, b, 10, 11);
    // They start one cell, 32 pixels, apart.
    i64 least = 32;
    for (int tick = 0; tick < 200; ++tick) {
        game.run(1);
        const Unit &u = game.at(0, a), &v = game.at(0, b);
        least = std::min(least, dist16(i64{u.x} - v.x, i64{u.y} - v.y) >> 16);
    }
    EXPECT_GE(least, 14);
    EXPECT_EQ(game.at(0, a).cellY, 11);
    EXPECT_EQ(game.at(0, b).cellY, 11);
}

TEST_P(Movement, AVehicleDrivesToItsDestinationAndLeavesNoMark) {
    const int tank = game.unit(0, testworld::Tank, 5, 5);
    ASSERT_TRUE(game.world.orderMove(0, tank, 20, 12));
    game.run(600);
    const Unit& u = game.at(0, tank);
    EXPECT_EQ(u.cellX, 20);
    EXPECT_EQ(u.cellY, 12);
    EXPECT_EQ(u.state, UnitState::Idle);
    EXPECT_FALSE(game.flags(5, 5) & cell::Vehicle);
    EXPECT_TRUE(game.flags(20, 12) & cell::Vehicle);
}

TEST_P(Movement, AGroupPassesANarrowGapAndAllArrive) {
    wall();
    std::vector<int> tanks;
    // Four rows of six, from 6,20 to 11,23. The gap is at rows 40 and 41, so all have to go down
    // to it and back up.
    for (int i = 0; i < 24; ++i) tanks.push_back(game.unit(0, testworld::Tank, 6 + i % 6, 20 + i / 6));
    for (int tank : tanks) game.world.orderMove(0, tank, 50, 20);
    for (int tick = 0; tick < 5000; ++tick) {
        game.run(1);
        // The distance is required only under the modern rule; under the classic one it is enough
        // that no cell is shared at the end.
        if (GetParam()) {
            ASSERT_GE(nearest(game, tanks), 15) << tick;
        }
    }
    for (int tank : tanks) {
        const Unit& u = game.at(0, tank);
        EXPECT_GT(u.cellX, 30) << tank;
        // Only one vehicle can have the goal cell itself, so the others count as arrived within 8
        // cells of it.
        EXPECT_LE(std::max(std::abs(u.cellX - 50), std::abs(u.cellY - 20)), 8) << tank;
    }
    EXPECT_TRUE(apart(game));
    EXPECT_EQ(standing(game, 0), 24);
}

TEST_P(Movement, NobodyStaysBehindAWallCloseToTheGoal) {
    wall();
    std::vector<int> tanks;
    for (int i = 0; i < 24; ++i) tanks.push_back(game.unit(0, testworld::Tank, 16 + i % 6, 30 + i / 6));
    // The goal is two cells beyond the wall but far from the gap. A tank that stopped because it
    // was near the goal as the crow flies would still be on the wrong side.
    for (int tank : tanks) game.world.orderMove(0, tank, 32, 25);
    game.run(4000);
    for (int tank : tanks) EXPECT_GT(game.at(0, tank).cellX, 30) << tank;
}

TEST_P(Movement, TwoColumnsGetPastEachOtherInAPassageOfOneCell) {
    // From column 20 to 39 only row 30 stays open, so nobody can step aside within the passage.
    for (int y = 0; y < 64; ++y)
        for (int x = 20; x < 40; ++x)
            if (y != 30) game.world.cellAt(x, y)->flags = 0;
    std::vector<int> columns[2];
    for (int i = 0; i < 6; ++i) {
        // The columns start inside the passage, with their leaders at 28 and 31 heading towards
        // each other. The second one mixes infantry, at i = 0 and 3, with launchers.
        columns[0].push_back(game.unit(0, testworld::Tank, 28 - i, 30));
        columns[1].push_back(game.unit(0, i % 3 ? testworld::Launcher : testworld::Infantry, 31 + i, 30));
    }
    for (int tank : columns[0]) game.world.orderMove(0, tank, 50, 30);
    for (int other : columns[1]) game.world.orderMove(0, other, 10, 30);
    for (int tick = 0; tick < 3000; ++tick) {
        game.run(1);
        ASSERT_TRUE(apart(game)) << tick;
        ASSERT_EQ(findFaults(game.world), std::vector<std::string>{}) << tick;
    }
    for (int tank : columns[0]) EXPECT_GE(game.at(0, tank).cellX, 40);
    for (int other : columns[1]) EXPECT_LT(game.at(0, other).cellX, 20);
}

// A vehicle under way finds round what is built across its route.
TEST_P(Movement, ABuildingAcrossTheWayHoldsNobodyUp) {
    const int tank = game.unit(0, testworld::Tank, 20, 40);
    game.world.orderMove(0, tank, 19, 5);
    // Lets the tank get under way first, so that the factories rise across a route already in use.
    game.run(60);
    for (int x = 14; x < 26; x += 3) game.building(0, testworld::Factory, x, 24);
    game.run(1200);
    EXPECT_EQ(game.at(0, tank).cellY, 5);
}

TEST_P(Movement, WhoeverComesOutOfAFactoryCanBeSentOn) {
    const int tank = game.world.addUnit(0, testworld::Tank, 10, 10, 10, 11, 0, 0);
    // After three ticks it is still on its way out; the order given now must not be lost when it
    // gets there.
    game.run(3);
    ASSERT_EQ(game.at(0, tank).state, UnitState::LeavingBuilding);
    game.world.orderMove(0, tank, 20, 20);
    game.run(500);
    EXPECT_EQ(game.at(0, tank).cellX, 20);
    EXPECT_EQ(game.at(0, tank).cellY, 20);
}

TEST_P(Movement, AnUnreachableGoalEndsTheJourney) {
    // A closed ring of blocked cells around 39..41, 29..31. The goal in its middle is free but
    // cannot be reached.
    for (int y = 28; y <= 32; ++y)
        for (int x = 38; x <= 42; ++x)
            if (y == 28 || y == 32 || x == 38 || x == 42) game.world.cellAt(x, y)->flags = 0;
    std::vector<int> tanks;
    for (int y = 26; y < 34; y += 2) tanks.push_back(game.unit(0, testworld::Tank, 10, y));
    for (const int tank : tanks) game.world.orderMove(0, tank, 40, 30);
    game.run(4000);
    for (const int tank : tanks) {
        EXPECT_EQ(game.at(0, tank).state, UnitState::Idle);
        // Giving up is not enough: they must first have gone most of the way.
        EXPECT_GT(game.at(0, tank).cellX, 30);
    }
}

// Mission scripts name any cell.
TEST_P(Movement, SentBeyondTheMapAVehicleStopsAtItsEdge) {
    const int tank = game.unit(0, testworld::Tank, 50, 30);
    game.world.orderMove(0, tank, 55, 30);
    game.run(20);
    // Sets the destination directly, without orderMove, while the tank is driving.
    game.at(0, tank).sentX = -1;
    game.at(0, tank).destX = 250;
    game.run(1500);
    EXPECT_EQ(game.at(0, tank).state, UnitState::Idle);
    EXPECT_EQ(game.at(0, tank).cellX, game.world.width - 1);
}

TEST_P(Movement, VehiclesOverrunEnemyInfantryButNotTheirOwn) {
    for (int enemy : {0, 1}) {
        // Each round has a world of its own, so the movement rule has to be set again here.
        Game world;
        world.world.modernMovement = GetParam();
        world.world.alliance[0][1] = world.world.alliance[1][0] = 1;
        const int tank = world.unit(0, testworld::Tank, 10, 10);
        // The soldier stands in the tank's straight path from 10 to 20.
        const int soldier = world.unit(enemy, testworld::Engineer, 14, 10);
        world.world.orderMove(0, tank, 20, 10);
        world.run(60);
        for (int i = 0; i < 300; ++i) world.run(1);
        const bool alive = world.world.unit(enemy, soldier) != nullptr;
        EXPECT_EQ(alive, enemy == 0);
    }
}

// Covers all tests of the suite, including those defined below this line.
INSTANTIATE_TEST_SUITE_P(ClassicAndModern, Movement, testing::Bool());

// A vehicle that leaves a building goes straight, but not through another one.
TEST_P(Movement, NobodyDrivesThroughAParkedVehicle) {
    // Parked right between the start at 20 and the destination at 22.
    game.unit(0, testworld::Tank, 21, 20);
    game.world.addUnit(0, testworld::Tank, 20, 20, 22, 20, 0, 0);
    for (int tick = 0; tick < 200; ++tick) {
        game.run(1);
        ASSERT_TRUE(findFaults(game.world).empty()) << tick;
    }
}

// The terrain and the damage decide how fast a vehicle drives; a wreck is a little faster than a damaged one.
TEST(Vehicles, SlowDownWhenDamaged) {
    Game game;
    Unit& tank = game.at(0, game.unit(0, testworld::Tank, 10, 10)); // 0x18000 a tick, 400 points of health
    // Half of the 400 points is still full speed. Below that it is 66 percent, 98304 * 0.66 =
    // 64880, and from 133 down, less than a third, 85 percent, which is 83558. Fractions are
    // dropped.
    for (const auto& [health, speed] :
         {std::pair{400, 98304}, {200, 98304}, {199, 64880}, {134, 64880}, {133, 83558}, {1, 83558}}) {
        tank.health = health;
        EXPECT_EQ(game.world.stepSpeed(tank).first, speed) << health;
    }
    tank.health = 400;
    game.world.cellAt(10, 10)->flags |= cell::Concrete;
    // Concrete adds a tenth: 98304 * 1.1 = 108134.
    EXPECT_EQ(game.world.stepSpeed(tank).first, 108134);
}

// Which way round, and when, is part of what peers agree on.
TEST(Vehicles, TurnTheShorterWayStepByStep) {
    // Facings wrap round at 32, so from 30 to 2 it is four steps by way of 31. At exactly half a
    // turn both ways are equally long, and the turn goes through 24: down from 0 to 31, up from 16
    // to 17.
    for (const auto& [from, to, first] :
         {std::tuple{0, 16, 31}, {16, 0, 17}, {0, 15, 1}, {30, 2, 31}, {2, 30, 1}}) {
        Game game;
        Unit& tank = game.at(0, game.unit(0, testworld::Tank, 10, 10));
        tank.facing = from;
        EXPECT_TRUE(game.world.rotateBody(tank, to));
        EXPECT_EQ(tank.facing, first) << from << " to " << to;
    }
}

TEST(Infantry, FiveShareACell) {
    Game game;
    std::vector<int> soldiers;
    for (int i = 0; i < 5; ++i) soldiers.push_back(game.unit(0, testworld::Infantry, 10 + i, 10));
    for (int soldier : soldiers) game.world.orderMove(0, soldier, 20, 20);
    game.run(2500);
    for (int soldier : soldiers) {
        EXPECT_EQ(game.at(0, soldier).cellX, 20);
        EXPECT_EQ(game.at(0, soldier).cellY, 20);
    }
    // Five soldiers fill all the infantry bits of the cell.
    EXPECT_EQ(game.flags(20, 20) & cell::Infantry, cell::Infantry);
}

// One who stopped half-way, hidden under an enemy's tank, could never be beaten.
TEST(Infantry, FinishTheStepOutOfTheirBuildingUnderAnEnemyTank) {
    Game game;
    const int soldier = game.world.addUnit(1, testworld::Infantry, 10, 10, 10, 11, 0, 0);
    while (game.at(1, soldier).stepsLeft < 10) game.run(1);
    // He has just begun the step from 10,10 and still has at least ten parts of it to go when the
    // tank is put on the cell he is heading for.
    game.unit(0, testworld::Tank, 10, 11);
    game.run(200);
    // He has to finish the step and is then overrun, so his slot no longer holds a unit.
    EXPECT_EQ(game.world.unit(1, soldier), nullptr);
}

} // namespace
