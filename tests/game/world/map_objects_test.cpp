/*
 * Puts units, buildings, concrete and spice on a small flat map and checks what that leaves in the
 * side's pool, in the objects' own fields and in the flags and tiles of the cells. A test makes
 * its own Game, adds through its helpers or straight through game.world, and reads the object back
 * by the slot it got. A slot of -1 means that nothing was added.
 */
#include "game/support/flat_world.h"

#include <gtest/gtest.h>

using namespace testworld;

// Facings count clockwise in 32 steps from 0 at the top, and y grows downwards: right is 8, down
// is 16, left is 24. A unit sent to its own cell faces 0.
TEST(AddUnit, FacesWhereItIsSent) {
    Game game;
    const auto facing = [&](int dx, int dy) {
        const int slot = game.world.addUnit(0, Tank, 20, 20, 20 + dx, 20 + dy, 0, 0);
        const int result = game.at(0, slot).facing;
        game.world.sides[0].freeObject(slot);
        return result;
    };
    EXPECT_EQ(facing(0, 0), 0);
    EXPECT_EQ(facing(0, -5), 0);
    EXPECT_EQ(facing(5, 0), 8);
    EXPECT_EQ(facing(0, 5), 16);
    EXPECT_EQ(facing(-5, 0), 24);
}

TEST(AddUnit, TakesItsPlaceOnTheMap) {
    Game game;
    const int tank = game.unit(3, Tank, 3, 4);
    // Slots are handed out from the top of a pool of 1000, so the first one is 999.
    ASSERT_EQ(tank, 999);
    EXPECT_EQ(game.flags(3, 4), kRock | cell::Vehicle | 3);
    // Positions are in pixels with 16 fraction bits, at the middle of a cell 32 pixels wide: 3 *
    // 32 + 16 = 112.
    EXPECT_EQ(game.at(3, tank).x, 112 << 16);

    for (int i = 0; i < 6; ++i) EXPECT_GE(game.unit(1, Infantry, 8, 8), 0);
    EXPECT_EQ(game.flags(8, 8), kRock | cell::Infantry | 1 | 1 << cell::InfantrySideShift);
    EXPECT_EQ(game.world.sides[1].unitsAlive[Infantry], 6);

    // Off the map, no such side, no such type and, below, an absent side are refused without a
    // message, unlike a full pool.
    EXPECT_EQ(game.unit(0, Tank, 64, 0), -1);
    EXPECT_EQ(game.unit(8, Tank, 1, 1), -1);
    EXPECT_EQ(game.unit(0, 60, 1, 1), -1);
    game.world.sides[5].present = false;
    EXPECT_EQ(game.unit(5, Tank, 1, 1), -1);
    EXPECT_TRUE(game.world.messages.empty());
}

// A computer side's units stand guard where the map puts them, but first walk out of the building that
// made them.
TEST(AddUnit, LeavesItsFactoryOnEverySide) {
    for (const int side : {0, 1}) {
        Game game;
        EXPECT_EQ(game.at(side, game.unit(side, Tank, 5, 5)).state,
                  side ? UnitState::Guarding : UnitState::Idle);
        game.building(side, Factory, 20, 20);
        game.world.cellAt(21, 21)->flags |= cell::OwnVehiclesEnter;
        // A destination other than the starting cell is what makes the tank walk out instead of
        // standing idle or on guard.
        const int slot = game.world.addUnit(side, Tank, 21, 21, 21, 23, 0, 0);
        EXPECT_EQ(game.at(side, slot).state, UnitState::LeavingBuilding);
        game.run(200);
        EXPECT_GT(game.at(side, slot).cellY, 21);
        EXPECT_FALSE(game.flags(21, 21) & cell::Vehicle);
    }
}

TEST(AddUnit, AFullPoolIsReported) {
    Game game;
    for (int i = 0; i < 1000; ++i) ASSERT_GE(game.unit(0, Infantry, i % 64, i / 64), 0);
    EXPECT_EQ(game.unit(0, Infantry, 40, 40), -1);
    // Buildings draw on the same slots as units, so the wall is refused too and adds the second
    // message.
    EXPECT_EQ(game.building(0, Wall, 50, 50), -1);
    ASSERT_EQ(game.world.messages.size(), 2u);
    EXPECT_EQ(game.world.messages[0].code, kPoolFullMessage);
}

TEST(AddUnit, StealthIsKnownByName) {
    Game game;
    EXPECT_TRUE(game.at(0, game.unit(0, StealthRaider, 1, 1)).flags & unit::CanCloak);
    EXPECT_FALSE(game.at(0, game.unit(0, Tank, 2, 1)).flags & unit::CanCloak);
}

TEST(AddBuilding, IsHalfAsStrongWithoutConcrete) {
    Game game;
    const int bare = game.world.addBuilding(0, PowerPlant, 10, 10, false, true, true);
    EXPECT_EQ(game.buildingAt(0, bare).health, 500);
    EXPECT_TRUE(game.buildingAt(0, bare).flags & building::PartlyOnSand);
    const int paved = game.building(0, PowerPlant, 20, 10); // the map lays its own concrete
    EXPECT_EQ(game.buildingAt(0, paved).health, 1000);
    EXPECT_FALSE(game.buildingAt(0, paved).flags & building::PartlyOnSand);

    EXPECT_EQ(game.flags(21, 11) & (cell::Building | cell::Buildable | cell::Side), cell::Building);
    int side = -1, slot = -1;
    EXPECT_EQ(game.world.buildingAt(21, 11, side, slot), &game.buildingAt(0, paved));
    EXPECT_EQ(slot, paved);
    // One cell to the right of the building a miss also overwrites the slot found before.
    EXPECT_EQ(game.world.buildingAt(22, 11, side, slot), nullptr);
    EXPECT_EQ(slot, kNoSlot);
}

TEST(AddConcrete, KeepsOffTheTopRowAndOccupiedCells) {
    Game game;
    game.unit(1, Tank, 6, 1);
    // Of the four cells, 5,0 and 6,0 lie in the top row and 6,1 holds the tank, which leaves 5,1.
    game.world.addConcrete(0, ConcreteSlab, 5, 0, block(2, 2));
    EXPECT_FALSE(game.flags(5, 0) & cell::Concrete);
    EXPECT_TRUE(game.flags(5, 1) & cell::Concrete);
    EXPECT_FALSE(game.flags(6, 1) & cell::Concrete);
    game.world.buildTopRow = 1;
    game.world.addConcrete(3, ConcreteSlab, 5, 0, block(2, 2));
    EXPECT_EQ((game.flags(5, 0) & cell::ConcreteSide) >> cell::ConcreteSideShift, 3u);
}

TEST(Spice, TilesFollowTheirNeighbours) {
    Game game;
    for (int y = 0; y < 3; ++y) game.world.cellAt(0, y)->flags |= 1u << cell::SpiceShift;
    game.world.cellAt(9, 9)->flags |= 3u << cell::SpiceShift;
    game.world.updateSpiceInRegion(0, 0, 64, 64);
    // Off the map counts as spice: everything but the right-hand neighbours.
    EXPECT_EQ(game.world.cellAt(0, 1)->tile, 769);
    EXPECT_EQ(game.world.cellAt(9, 9)->tile, 321);
}
