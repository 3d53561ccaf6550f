/*
 * Moves units and buildings from one side to another, at awkward moments too, and checks that
 * nothing of the old owner stays behind. A change of owner makes a new object in a slot of the new
 * side and leaves the old one dead, so the tests follow the returned pointer or look the object up
 * again. Several let the world run on afterwards and then call findFaults, since a leftover mark
 * or link may show only some ticks later.
 */
#include "game/support/flat_world.h"

#include "game/world/world_check.h"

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
    // Compares the whole cell, so a mark left by side 1 beside the new one would fail.
    EXPECT_EQ(game.flags(10, 10), kRock | cell::Vehicle | 5);
    EXPECT_EQ(game.world.changeUnitOwner(1, 5, slot, false), nullptr) << "not twice";

    const int soldier = game.unit(1, Infantry, 20, 20);
    // Null does not mean that nothing happened: this soldier is not handed over, yet he dies and
    // his cell is cleared.
    EXPECT_EQ(game.world.changeUnitOwner(1, 5, soldier, false), nullptr);
    EXPECT_EQ(game.at(1, soldier).state, UnitState::Dead);
    EXPECT_EQ(game.flags(20, 20) & cell::Infantry, 0u);
}

// Scripts give away whole armies, whatever is in the air.
TEST(ChangeOwner, LeavesNobodyHangingInTheAir) {
    enum { OnItsWay, Carrying, Cargo, LostCargo };
    for (const int given : {OnItsWay, Carrying, Cargo, LostCargo}) {
        SCOPED_TRACE(given);
        Game game;
        World& world = game.world;
        const int harvester = game.unit(1, Harvester, 20, 20), carryall = game.unit(1, Carryall, 10, 20);
        Unit& cargo = game.at(1, harvester);
        cargo.destX = 50;
        ASSERT_TRUE(world.addToPickupQueue(world.sides[1], cargo, 0, 100));
        world.unitAdjustState(cargo, UnitState::AwaitingAirlift);
        const u32 until = given == OnItsWay ? unit::OnJob : unit::Carried;
        // The cap of 2000 ticks turns a lift that never comes into a failed assert instead of an
        // endless loop.
        for (int i = 0; i < 2000 && !(game.at(1, carryall).flags & until); ++i) game.run(1);
        ASSERT_TRUE(game.at(1, carryall).flags & until);
        game.run(given == OnItsWay ? 1 : 120);
        // A bystander of side 2 under the flyer: whatever is set down here must not cost it its
        // life.
        const int below = game.unit(2, Tank, game.at(1, carryall).cellX, game.at(1, carryall).cellY);
        if (given == LostCargo) { // another unit has its slot
            world.destroyUnit(cargo);
            game.run(30);
            game.unit(1, Tank, 5, 5);
        }

        // Only the Cargo case hands over the harvester, the others the carryall, so lifter and
        // load can end up on different sides.
        ASSERT_TRUE(world.changeUnitOwner(1, 5, given == Cargo ? harvester : carryall, false));
        game.run(200);
        EXPECT_EQ(findFaults(world), std::vector<std::string>{});
        EXPECT_TRUE(world.unit(2, below));
        for (const int side : {1, 5})
            for (const Unit& unit : liveUnits(world.sides[side])) {
                EXPECT_FALSE(unit.flags & unit::Carried);
                const bool flies = world.kindOf(unit) == kind::Carryall;
                // A carryall has to be idle again, everything else back on the ground.
                EXPECT_EQ(flies ? unit.state == UnitState::Idle : unit.z == 0, true);
            }
    }
}

// Carryalls come from beyond the edge.
TEST(ChangeOwner, BringsAFlyerBackToTheMap) {
    // One start beyond each edge; the assert below makes sure that these cells are off the map, or
    // the way back would prove nothing.
    for (const auto& [x, y] : {std::pair{2, 30}, {30, 2}, {61, 30}, {30, 61}}) {
        Game game;
        const Unit* taken = game.world.changeUnitOwner(1, 5, game.unit(1, Carryall, x, y), false);
        ASSERT_TRUE(taken);
        ASSERT_FALSE(game.world.onMap(taken->cellX, taken->cellY));
        game.run(400);
        EXPECT_TRUE(game.world.onMap(taken->cellX, taken->cellY)) << x << ", " << y;
    }
}

TEST(Airlift, ACargoLostInTheAirLeavesNothingBehind) {
    Game game;
    World& world = game.world;
    const int harvester = game.unit(1, Harvester, 20, 20), carryall = game.unit(1, Carryall, 10, 20);
    game.at(1, harvester).destX = 50;
    ASSERT_TRUE(world.addToPickupQueue(world.sides[1], game.at(1, harvester), 0, 100));
    world.unitAdjustState(game.at(1, harvester), UnitState::AwaitingAirlift);
    for (int i = 0; i < 2000 && !(game.at(1, carryall).flags & unit::Carried); ++i) game.run(1);
    game.run(120);
    world.destroyUnit(game.at(1, harvester));
    // Gives the slot time to come free. The new transport then takes the same number, which the
    // flag check below confirms; a carryall that still remembered the number would take the
    // transport for its cargo.
    game.run(12);
    constexpr u8 type = Tank; // its transport gets the slot of what was lost
    ASSERT_EQ(world.startReinforcement(1, 30, 50, &type, 1, 0, 1), 0);
    game.run(8);
    ASSERT_TRUE(game.at(1, harvester).flags & unit::DeliveryFlyer);
    game.run(2000);
    EXPECT_EQ(findFaults(world), std::vector<std::string>{});
    EXPECT_EQ(game.at(1, carryall).state, UnitState::Idle);
    EXPECT_EQ(world.sides[1].unitsAlive[Tank], 1);
}

TEST(ChangeOwner, InTheMiddleOfAStepGoesOn) {
    for (const u8 modern : {0, 1}) {
        Game game;
        game.world.modernMovement = modern;
        const int slot = game.world.addUnit(1, Tank, 20, 20, 20, 22, 0, 0);
        game.world.unitAdjustState(game.at(1, slot), UnitState::LeavingBuilding);
        while (!(game.at(1, slot).flags & unit::HoldsNextCell)) game.run(1);
        // The tank is between two cells here and holds the one ahead as well, so the change has to
        // deal with both marks.
        const Unit* taken = game.world.changeUnitOwner(1, 5, slot, false);
        ASSERT_TRUE(taken);
        game.run(200);
        EXPECT_EQ(findFaults(game.world), std::vector<std::string>{});
        EXPECT_EQ(taken->state, UnitState::Idle);
        game.world.orderMove(5, static_cast<int>(taken->slot), 30, 20);
        game.run(600);
        EXPECT_EQ(taken->cellX, 30);
        EXPECT_EQ(findFaults(game.world), std::vector<std::string>{});
    }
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
    // The winner's share is still in spiceDrip; together with what the loser keeps it has to give
    // the 1500 from the start.
    EXPECT_EQ(winner.spiceDrip + loser.spice + loser.spiceDrip + loser.credits + loser.creditsDrip, 1500)
        << "money changes hands, none is made";
}

TEST(Capture, MarksTheFactoryThatUnitsLeave) {
    Game game;
    for (const int y : {10, 20}) game.building(1, Factory, 10, y);
    for (int taken = 0; taken < 2; ++taken) {
        ASSERT_TRUE(game.world.captureBuilding(1, 0, game.world.sides[1].first(SlotKind::Building)));
        game.run(5);
    }
    int marked = 0;
    for (const Building& building : liveBuildings(game.world.sides[0]))
        marked += (building.flags & building::Primary) != 0;
    // Exactly one: the first capture has to mark its factory, and the second must not mark
    // another.
    EXPECT_EQ(marked, 1);
}

TEST(Capture, FailsWithoutRoomAndLeavesTheBuilding) {
    Game game;
    const int silo = game.building(1, Silo, 10, 10);
    // With no free slot there is nowhere to put the new building, and the failed attempt must
    // leave the old one as it was.
    game.world.sides[0].freeSlots.clear();
    EXPECT_FALSE(game.world.captureBuilding(1, 0, silo));
    EXPECT_EQ(game.buildingAt(1, silo).state, UnitState::Idle);
    EXPECT_TRUE(game.flags(10, 10) & cell::Building);
}

TEST(Capture, WaitsForRoom) {
    Game game;
    const int silo = game.building(1, Silo, 10, 10), engineer = game.unit(0, Engineer, 9, 10);
    game.world.orderAttackBuilding(0, engineer, 1, silo);
    // Takes the free slots away but keeps them, so that the same numbers can be given back below.
    const std::vector<i32> slots = std::exchange(game.world.sides[0].freeSlots, {});
    game.run(200);
    // The failed attempts do not use up the engineer; he takes the silo once there are slots
    // again.
    EXPECT_TRUE(game.world.unit(0, engineer));
    game.world.sides[0].freeSlots = slots;
    game.run(200);
    EXPECT_EQ(game.world.unit(0, engineer), nullptr);
    EXPECT_EQ(game.world.sides[0].groupCount[Silo], 1);
}
