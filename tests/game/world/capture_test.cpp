#include "game/support/flat_world.h"

#include <gtest/gtest.h>

using namespace testworld;

TEST(ChangeOwner, MakesANewUnitAndRetiresTheOld) {
    Game game;
    const int slot = game.unit(1, Tank, 10, 10);
    Unit& old = game.at(1, slot);
    old.health = 123;
    old.group = 4;
    Unit* taken = game.world.changeUnitOwner(1, 5, slot, false);
    ASSERT_NE(taken, nullptr);
    EXPECT_EQ(taken->health, 123);
    EXPECT_EQ(taken->side, 5u);
    EXPECT_EQ(taken->group, 0xff);
    EXPECT_EQ(taken->state, UnitState::Moving);
    EXPECT_EQ(game.flags(10, 10), kRock | cell::Vehicle | 5);
    EXPECT_EQ(game.world.changeUnitOwner(1, 5, slot, false), nullptr) << "not twice";

    const int soldier = game.unit(1, Infantry, 20, 20);
    EXPECT_EQ(game.world.changeUnitOwner(1, 5, soldier, false), nullptr);
    EXPECT_EQ(game.at(1, soldier).state, UnitState::Dead);
    EXPECT_EQ(game.flags(20, 20) & cell::Infantry, 0u);
}

TEST(Capture, MovesTheBuildingAndNoMoreMoneyThanThereIs) {
    Game game;
    const int silo = game.building(1, Silo, 10, 10);
    game.building(1, Silo, 20, 10);
    game.world.sides[1].spice = 1500;
    game.world.updateStorage();
    game.buildingAt(1, silo).health = 600;
    ASSERT_TRUE(game.world.captureBuilding(1, 0, silo));
    const int taken = game.world.sides[0].first(SlotKind::Building);
    EXPECT_EQ(game.buildingAt(0, taken).health, 600);
    EXPECT_TRUE(game.buildingAt(0, taken).flags & building::Captured);
    EXPECT_EQ(game.flags(11, 11) & cell::Side, 0u);
    EXPECT_EQ(game.buildingAt(1, silo).state, UnitState::Dead);
    const Side &winner = game.world.sides[0], &loser = game.world.sides[1];
    EXPECT_GE(loser.spice + loser.spiceDrip + loser.credits + loser.creditsDrip, 0);
    EXPECT_EQ(winner.spiceDrip + loser.spice + loser.spiceDrip + loser.credits + loser.creditsDrip, 1500)
        << "money changes hands, none is made";
}

TEST(Capture, FailsWithoutRoomAndLeavesTheBuilding) {
    Game game;
    const int silo = game.building(1, Silo, 10, 10);
    game.world.sides[0].freeSlots.clear();
    EXPECT_FALSE(game.world.captureBuilding(1, 0, silo));
    EXPECT_EQ(game.buildingAt(1, silo).state, UnitState::Idle);
    EXPECT_TRUE(game.flags(10, 10) & cell::Building);
}

TEST(Capture, CanBeTriedAgainAfterItFailed) {
    Game game;
    const int silo = game.building(1, Silo, 10, 10), engineer = game.unit(0, Engineer, 9, 10);
    game.world.orderAttackBuilding(0, engineer, 1, silo);
    const std::vector<i32> slots = std::exchange(game.world.sides[0].freeSlots, {});
    game.run(200);
    EXPECT_EQ(game.world.unit(0, engineer), nullptr);
    EXPECT_FALSE(game.buildingAt(1, silo).flags & building::InfiltratorEntering);
    game.world.sides[0].freeSlots = slots;
    game.world.orderAttackBuilding(0, game.unit(0, Engineer, 9, 10), 1, silo);
    game.run(200);
    EXPECT_EQ(game.world.sides[0].groupCount[Silo], 1);
}
