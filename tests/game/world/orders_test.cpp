/*
 * Checks the way of an order from the call that gives it to the unit that carries it out.
 * orderMove refuses a goal off the map at once and puts a good order into World::pending; the next
 * tick hands it on, and unitAdjustState decides whether a unit may take a state. Since time passes
 * in between, the slot an order names may have been freed and filled again, and some tests do just
 * that. The units and buildings of a side share one range of slots.
 */
#include "game/support/flat_world.h"

#include <gtest/gtest.h>

using namespace testworld;

TEST(UnitState, RefusesWhatTheUnitCannotDo) {
    Game game;
    struct Case {
        int type;
        UnitState now, wanted;
        bool accepted;
        UnitState then;
    };
    using enum UnitState;
    for (const Case& row : std::initializer_list<Case>{
             {Tank, Idle, Moving, true, Moving},
             {Tank, Idle, Harvesting, false, Idle},
             {Harvester, Idle, Harvesting, true, Harvesting},
             {Harvester, Idle, AttackUnit, false, Idle},
             {Engineer, Idle, AttackBuilding, true, AttackBuilding},
             {Carryall, Moving, Idle, true, Idle},
             {Carryall, Moving, AwaitingAirlift, false, Moving},
             {Tank, Dead, Idle, false, Dead},
             {Engineer, Infiltrating, Moving, false, Infiltrating},
             {Engineer, Infiltrating, Dead, true, Dead},
             {Harvester, UnloadingSpice, Moving, false, UnloadingSpice},
             {Harvester, UnloadingSpice, LeavingRefinery, true, LeavingRefinery},
             {Harvester, EnteringRefinery, MovingAway, false, EnteringRefinery},
         }) {
        Unit& unit = game.at(0, game.unit(0, row.type, 10, 10));
        unit.state = row.now;
        EXPECT_EQ(game.world.unitAdjustState(unit, row.wanted), row.accepted)
            << row.type << static_cast<int>(row.wanted);
        EXPECT_EQ(unit.state, row.then);
        // A refused state must leave the unit as it was, so FreshOrder is asked for only in the
        // rows that are accepted.
        EXPECT_TRUE(unit.flags & unit::FreshOrder || !row.accepted);
        game.world.sides[0].freeObject(static_cast<int>(unit.slot));
    }
}

TEST(UnitState, StepsAsideAndComesBack) {
    Game game;
    Unit& tank = game.at(0, game.unit(0, Tank, 10, 10));
    game.world.unitAdjustState(tank, UnitState::AttackTile);
    game.world.unitAdjustState(tank, UnitState::MovingAway);
    EXPECT_EQ(tank.resumeState, UnitState::AttackTile);
    // Idle ends the stepping aside: the remembered state takes its place and is then cleared.
    game.world.unitAdjustState(tank, UnitState::Idle);
    EXPECT_EQ(tank.state, UnitState::AttackTile);
    EXPECT_EQ(tank.resumeState, UnitState::None);
}

TEST(Orders, WaitForTheTickAndMayOutliveTheirUnit) {
    Game game;
    const int slot = game.unit(2, Tank, 10, 10);
    // The map is 64 cells wide, so 63 is the last column and 64 is refused at once.
    EXPECT_FALSE(game.world.orderMove(2, slot, 64, 3));
    EXPECT_TRUE(game.world.orderMove(2, slot, 20, 10));
    EXPECT_EQ(game.at(2, slot).destX, 10);
    game.world.sides[2].freeObject(slot);
    // The wall takes over the number of the tank, so the waiting order now points at a building
    // and has to be dropped by the tick.
    ASSERT_EQ(game.building(2, Wall, 5, 5), slot);
    game.world.tick();
    EXPECT_EQ(game.buildingAt(2, slot).state, UnitState::Idle);
    EXPECT_TRUE(game.world.pending.empty());
}

// Orders come over the network: nothing in them may be trusted.
TEST(Orders, ThatNameTheImpossibleAreDropped) {
    Game game;
    const int tank = game.unit(0, Tank, 10, 10);
    const Order base{.side = 0, .slot = tank, .targetSlot = tank};
    for (const int number : {-2147483647 - 1, -1, 64, 99, 100, 255, 70000, 2147483647}) {
        for (int type = -2; type < 48; ++type) {
            // One field at a time is spoilt while the others stay as they were, so that one bad
            // field does not hide another: 8 numbers, 50 types and 6 fields make 2400 orders.
            for (int field = 0; field < 6; ++field) {
                Order order = base;
                order.type = static_cast<OrderType>(type);
                (field == 0   ? order.side
                 : field == 1 ? order.slot
                 : field == 2 ? order.x
                 : field == 3 ? order.y
                 : field == 4 ? order.targetSide
                              : order.targetSlot) = number;
                game.world.processOrder(order);
            }
        }
    }
    const Unit& unit = game.at(0, tank);
    EXPECT_TRUE(game.world.onMap(unit.destX, unit.destY));
}

// To stop beyond the edge it would have to reach a cell that does not exist: it tried for ever.
TEST(Orders, ToStopDoNotKeepAFlyerBeyondTheEdge) {
    Game game;
    const int slot = game.unit(0, Carryall, 30, 0);
    const Unit& carryall = game.at(0, slot);
    for (int tick = 0; tick < 500 && carryall.y >= 0; ++tick) game.run(1);
    ASSERT_LT(carryall.y, 0);
    game.world.orderStop(0, slot);
    game.run(500);
    EXPECT_EQ(carryall.state, UnitState::Idle);
}

TEST(Orders, SoldiersOfThePalaceWaitForAFreeDoor) {
    Data rules;
    rules.templates.unit(Saboteur).builtAt = Palace;
    Game game(64, 64, 0, rules);
    game.building(0, Palace, 10, 10);
    game.unit(0, Tank, 10, 13);
    Side& side = game.world.sides[0];
    side.unitSlots[0].type = Saboteur;
    side.unitSlots[0].progress = kProgressDone;
    // The test leaves the tank where it is. In the first round nobody comes out, yet the weapon
    // must stay ready; by the second the tank has to have made room by itself.
    for (const int come : {0, 1}) {
        EXPECT_TRUE(game.world.orderSpecialWeapon(0, kind::Saboteur, 0, 0));
        game.run(100);
        EXPECT_EQ(side.unitsAlive[Saboteur], come);
    }
}

TEST(Orders, BombersWaitForRoomForAll) {
    Game game;
    Side& side = game.world.sides[0];
    side.unitSlots[0].type = Ornithopter;
    side.unitSlots[0].progress = kProgressDone;
    const std::vector<i32> slots = side.freeSlots;
    // Three bombers come together, so two free slots are too few. The call must then use nothing
    // up, or the second one would find no finished weapon.
    side.freeSlots.resize(2);
    game.world.specialWeapon(0, kind::Bomber, 30, 30);
    EXPECT_EQ(side.unitsAlive[Ornithopter], 0);
    side.freeSlots = slots;
    game.world.specialWeapon(0, kind::Bomber, 30, 30);
    EXPECT_EQ(side.unitsAlive[Ornithopter], 3);
}

// In a pause the order waits, and a weapon that still seemed ready would be used a second time in vain.
TEST(Orders, ToUseAWeaponShowInTheListsAtOnce) {
    Game game;
    ProductionSlot& slot = game.world.sides[0].unitSlots[0];
    slot.type = Ornithopter;
    slot.progress = kProgressDone;
    EXPECT_TRUE(game.world.unitQueueFor(0, Ornithopter).ready);
    game.world.orderSpecialWeapon(0, kind::Bomber, 30, 30);
    EXPECT_FALSE(game.world.unitQueueFor(0, Ornithopter).ready);
}

TEST(Orders, ThatComeLateMeetNobodyElseInTheTargetsSlot) {
    Game game;
    World& world = game.world;
    world.mpRules = 1;
    const int tank = game.unit(0, Tank, 10, 10), target = game.unit(1, Mcv, 30, 10);
    world.orderAttackUnit(0, tank, 1, target);
    // Copied before a tick takes it from the queue, to be sent again after the target's slot has
    // gone to another unit.
    const Order late = world.pending.back();
    game.run(5);
    EXPECT_EQ(game.at(0, tank).state, UnitState::AttackUnit);
    world.orderStop(0, tank);
    world.destroyUnit(game.at(1, target));
    game.run(100);
    ASSERT_EQ(game.unit(1, Mcv, 50, 50), target);
    world.append(late);
    game.run(5);
    EXPECT_EQ(game.at(0, tank).state, UnitState::Idle);
}

TEST(Orders, OneFunctionCarriesOutEach) {
    for (i32 type = 0; type < static_cast<i32>(OrderType::End); ++type) {
        const OrderRow& row = rowOf(static_cast<OrderType>(type));
        // !! turns a handler into 0 or 1, so the sum shows up both a row without one and a row
        // with two.
        EXPECT_EQ(!!row.produce + !!row.execute + !!row.byUnit, 1) << type;
    }
}
