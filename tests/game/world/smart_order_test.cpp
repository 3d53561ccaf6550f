/*
 * Checks what a click on the map means for the objects side 0 has selected. Each test sets up a
 * small world, marks something as selected and clicks on a cell. It then compares the returned
 * SmartOrder and the orders left in world.pending. No tick is run, so orders pile up there until a
 * test clears them, and the units stay where they were put.
 */
#include "game/support/flat_world.h"

#include <gtest/gtest.h>

using namespace testworld;

namespace {

struct Click {
    bool attack = false, move = false;
};

SmartOrder click(Game& game, int x, int y, Click keys = {}) {
    // The world takes pixels, 32 to a cell, and the 16 aims at the middle: cell 10 becomes 336.
    return game.world.smartOrder(0, x * 32 + 16, y * 32 + 16, keys.attack, keys.move);
}

} // namespace

TEST(SmartOrder, DoesTheObviousThing) {
    Game game;
    const int tank = game.unit(0, Tank, 10, 10);
    game.unit(1, Tank, 20, 20);
    game.unit(2, Tank, 30, 20);
    game.building(1, PowerPlant, 40, 20);
    game.building(0, PowerPlant, 50, 20);
    // Zero makes side 2 a friend of side 0, while side 1 remains an enemy.
    game.world.alliance[0][2] = 0;

    EXPECT_EQ(click(game, 5, 5), SmartOrder::None) << "nothing selected";
    game.at(0, tank).selected = true;
    EXPECT_EQ(game.world.smartOrder(0, -1, 40, false, false), SmartOrder::None);
    EXPECT_TRUE(game.world.pending.empty());

    struct Case {
        int x, y;
        Click keys;
        SmartOrder result;
        OrderType order; // Stop: none
    };
    // Side 2's tank at (30, 20) appears twice: a plain click spares it, while the attack key turns
    // the same click into an attack.
    for (const Case& row : std::initializer_list<Case>{
             {5, 5, {}, SmartOrder::Move, OrderType::Move},
             {5, 5, {.attack = true}, SmartOrder::AttackTile, OrderType::AttackTile},
             {20, 20, {}, SmartOrder::AttackUnit, OrderType::AttackUnit},
             {30, 20, {}, SmartOrder::Friendly, OrderType::Stop},
             {30, 20, {.attack = true}, SmartOrder::AttackUnit, OrderType::AttackUnit},
             {40, 20, {}, SmartOrder::AttackBuilding, OrderType::AttackBuilding},
             {50, 20, {}, SmartOrder::Friendly, OrderType::Stop},
             {10, 10, {}, SmartOrder::Friendly, OrderType::Stop},
         }) {
        // Without this the orders of earlier rows would be counted again.
        game.world.pending.clear();
        EXPECT_EQ(click(game, row.x, row.y, row.keys), row.result) << row.x << ", " << row.y;
        ASSERT_EQ(game.world.pending.size(), row.order == OrderType::Stop ? 0u : 1u)
            << row.x << ", " << row.y;
        for (const Order& order : game.world.pending) EXPECT_EQ(order.type, row.order);
    }
    EXPECT_EQ(game.world.replyType, Tank);
}

TEST(SmartOrder, SendsAtMostTheGroupLimit) {
    Game game;
    // The 70 tanks stand in rows of 32, so each has a cell of its own.
    for (int i = 0; i < 70; ++i) game.at(0, game.unit(0, Tank, i % 32, i / 32)).selected = true;
    EXPECT_EQ(click(game, 40, 40), SmartOrder::Move);
    EXPECT_EQ(game.world.pending.size(), 64u);
    game.world.pending.clear();
    // Zero lifts the limit, so all 70 tanks get an order and not just 64.
    game.world.groupOrderLimit = 0;
    click(game, 40, 40);
    EXPECT_EQ(game.world.pending.size(), 70u);
}

TEST(SmartOrder, SelectedTurretsFireAtWhatTheyReach) {
    Game game;
    game.buildingAt(0, game.building(0, GunTurret, 10, 10)).selected = true;
    game.unit(1, Tank, 13, 10);
    game.unit(1, Tank, 30, 10);
    EXPECT_EQ(click(game, 13, 10), SmartOrder::TurretAttackUnit);
    EXPECT_EQ(game.world.pending.size(), 1u);
    // This tank is 20 cells from the turret, the other only three. A turret cannot move closer, so
    // the click comes to nothing.
    EXPECT_EQ(click(game, 30, 10), SmartOrder::None);
}

TEST(SmartOrder, AHarvesterEntersItsRefinery) {
    Game game;
    game.at(0, game.unit(0, Harvester, 10, 10)).selected = true;
    game.building(0, Refinery, 20, 20);
    // A click on one's own power plant is merely Friendly; a selected harvester makes the refinery
    // a place to enter.
    EXPECT_EQ(click(game, 20, 20), SmartOrder::Enter);
}
