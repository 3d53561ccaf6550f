// Orders that go on by themselves: rally points, attack-moves, automatic production, formations.
#include "game/support/flat_world.h"

#include <gtest/gtest.h>

#include <set>

using namespace testworld;

namespace {

// Built once, on the first call, and shared by the fixtures made after that. Tank and Launcher
// both come from Factory here, so the one factory below can make either, which the queue tests
// rely on.
const Data& rules() {
    static const Data shared = [] {
        Data own;
        own.templates.unit(Tank).builtAt = own.templates.unit(Launcher).builtAt = Factory;
        return own;
    }();
    return shared;
}

// GoogleTest makes a new one for each test, so no order or queue carries over. `world` and `side`
// are references into `game`, and members are initialised in the order they are declared, so
// `game` has to stay first.
struct StandingOrders : testing::Test {
    Game game{64, 64, 0, rules()};
    World& world = game.world;
    Side& side = world.sides[0];
    int factory;

    StandingOrders() {
        side.credits = 50000;
        side.techLevel = 9;
        game.building(0, Yard, 10, 10);
        game.building(0, PowerPlant, 10, 20);
        game.building(0, PowerPlant, 14, 20);
        factory = game.building(0, Factory, 20, 10);
        world.updateIcons(0);
    }
    // Plain pairs of type and count, so that a whole queue can be compared in one line. A count of
    // -1 stands for an entry without end.
    std::vector<std::pair<int, int>> queue() const {
        std::vector<std::pair<int, int>> entries;
        for (const AutoBuildEntry& entry : side.autoQueue) entries.emplace_back(entry.type, entry.count);
        return entries;
    }
};

using Queue = std::vector<std::pair<int, int>>;

} // namespace

TEST_F(StandingOrders, NewUnitsGoToTheRallyPoint) {
    ASSERT_TRUE(world.orderSetRallyPoint(0, factory, 40, 30));
    // Cells run from 0 to 63 here, so 64 is the first column off the map. The refused order must
    // not touch the point set before: the tank is still expected at 40, 30.
    EXPECT_FALSE(world.orderSetRallyPoint(0, factory, 64, 30));
    world.orderBuildUnit(0, Tank);
    game.run(1200);
    const int slot = side.first(SlotKind::Unit);
    ASSERT_GE(slot, 0);
    EXPECT_EQ(std::pair(game.at(0, slot).cellX, game.at(0, slot).cellY), std::pair(40, 30));

    // A new building in the place of the old one has none.
    world.destroyBuilding(game.buildingAt(0, factory), true);
    game.run(100);
    int x = 0, y = 0;
    EXPECT_FALSE(world.rallyPoint(0, game.building(0, Factory, 20, 10), x, y));
}

TEST_F(StandingOrders, AnAttackMoveFightsAndGoesOn) {
    const int tank = game.unit(0, Tank, 10, 40), unarmed = game.unit(0, Harvester, 10, 44);
    const int enemy = game.unit(1, Engineer, 25, 41);
    world.orderAttackMove(0, tank, 45, 40);
    world.orderAttackMove(0, unarmed, 45, 44);
    game.run(1);
    EXPECT_TRUE(world.isAttackMoving(0, tank));
    EXPECT_FALSE(world.isAttackMoving(0, unarmed));
    game.run(2500);
    EXPECT_FALSE(world.unit(1, enemy));
    EXPECT_EQ(game.at(0, tank).cellX, 45);
    EXPECT_EQ(game.at(0, tank).state, UnitState::Guarding);
    EXPECT_FALSE(world.isAttackMoving(0, tank));
}

TEST_F(StandingOrders, CancellingAUnitEndsOnlyItsEndlessQueue) {
    // One counted entry and one endless one, put in directly. Both types are then built and
    // cancelled by hand, and just the endless Launcher may vanish.
    side.autoQueue = {{Tank, 3}, {Launcher, -1}};
    for (const int type : {Tank, Launcher}) {
        world.orderBuildUnit(0, type);
        game.run(1);
        ASSERT_TRUE(side.slotOf(type));
        while (side.slotOf(type)) world.unitCancel(side, type);
    }
    EXPECT_EQ(queue(), (Queue{{Tank, 3}}));
}

TEST_F(StandingOrders, TheQueueCountsAndRepeats) {
    world.autoAdd(world.sides[0], Tank, 150);
    EXPECT_EQ(queue(), (Queue{{Tank, 99}}));
    world.autoAdd(world.sides[0], Infantry, 2);
    EXPECT_EQ(queue(), (Queue{{Tank, 99}})) << "nobody trains soldiers";
    side.autoQueue = {{Tank, 1}, {Launcher, 1}, {Tank, 2}};
    // With the Launcher gone its two neighbours are both Tank, and they become one entry: 1 + 2 =
    // 3.
    world.autoRemove(world.sides[0], Launcher);
    EXPECT_EQ(queue(), (Queue{{Tank, 3}}));
    world.autoInfinite(world.sides[0], Tank);
    EXPECT_EQ(queue(), (Queue{{Tank, -1}}));
    world.autoInfinite(world.sides[0], Launcher);
    world.orderSetRallyPoint(0, factory, 40, 40); // out of the way
    game.run(3000);
    EXPECT_GE(side.unitsMade[Tank], 2);
    EXPECT_LE(std::abs(side.unitsMade[Tank] - side.unitsMade[Launcher]), 1) << "one factory takes turns";

    // Switched off, the unit at work is paid back; without a factory nothing stays queued.
    const auto money = [&] { return side.credits + side.spice + side.creditsDrip + side.spiceDrip; };
    // The same call that made an entry endless takes it out when it is endless already.
    world.autoInfinite(world.sides[0], Tank);
    world.autoInfinite(world.sides[0], Launcher);
    EXPECT_EQ(queue(), Queue{});
    // Each unit counted has cost 300 and nothing else may be missing: with ten units the sum must
    // be 47000. What was paid for a half-built one has to be back.
    EXPECT_EQ(money(), 50000 - 300 * side.unitCount);
    world.autoInfinite(world.sides[0], Tank);
    world.destroyBuilding(game.buildingAt(0, factory), true);
    game.run(100);
    EXPECT_EQ(queue(), Queue{});
    EXPECT_EQ(money(), 50000 - 300 * side.unitCount);
}

TEST_F(StandingOrders, AColumnArrivesInRanks) {
    world.modernMovement = 1;
    std::vector<int> tanks;
    // The column stands in row 45 from x = 34 back to x = 18, two cells apart, with tanks[0]
    // nearest to the goal.
    for (int i = 0; i < 9; ++i) tanks.push_back(game.unit(0, Tank, 30 - 2 * i + 4, 45));
    for (const int tank : tanks) world.orderMove(0, tank, 50, 45);
    game.run(1);
    std::array<int, 3> perRank{};
    for (const int tank : tanks) {
        const Unit& unit = game.at(0, tank);
        ASSERT_TRUE(unit.destX >= 48 && unit.destX <= 50 && std::abs(unit.destY - 45) <= 1);
        // Index 0 is the rear rank at x = 48 and index 2 the front one at x = 50. The check before
        // it keeps the index within the array.
        ++perRank[static_cast<u32>(unit.destX - 48)];
    }
    EXPECT_EQ(perRank, (std::array{3, 3, 3}));
    for (int i = 0; i < 3; ++i)
        EXPECT_EQ(game.at(0, tanks[static_cast<u32>(i)]).destX, 50) << "the first stay first";
}

TEST(Formations, AGroupIsAsQuickHoweverItIsSent) {
    for (const OrderType how : {OrderType::Move, OrderType::AttackMove, OrderType::Retreat}) {
        Game game;
        game.world.modernMovement = 1;
        std::vector<int> tanks;
        for (int i = 0; i < 25; ++i) tanks.push_back(game.unit(0, Tank, 10 + i % 5, 10 + i / 5));
        for (const int tank : tanks)
            game.world.append({.type = how, .side = 0, .slot = tank, .x = 45, .y = 40});
        game.run(1000);
        for (const int tank : tanks) EXPECT_FALSE(travels(game.at(0, tank))) << static_cast<int>(how);
    }
}

TEST_F(StandingOrders, VehiclesSentThereInSeveralTicksGetPlacesOfTheirOwn) {
    world.modernMovement = 1;
    world.cellAt(50, 20)->flags = 0; // a rock
    std::vector<int> tanks;
    for (int i = 0; i < 12; ++i) tanks.push_back(game.unit(0, Tank, 10 + i % 4, 10 + i / 4));
    for (const int y : {40, 20}) {
        for (const int tank : tanks) {
            world.orderMove(0, tank, 50, y);
            // The first six tanks get their orders a tick before the other six, so the later ones
            // must allow for places already given away.
            if (tank == tanks[5]) game.run(1);
        }
        game.run(1);
        std::set<std::pair<int, int>> places;
        for (const int tank : tanks) places.insert({game.at(0, tank).destX, game.at(0, tank).destY});
        EXPECT_EQ(places.size(), tanks.size()) << y;
    }
}

TEST_F(StandingOrders, WhatASideSeesIsUncovered) {
    for (Cell& cell : world.cells) cell.shroudByte = 1;
    const int tank = game.unit(0, Tank, 40, 40);
    game.run(64);
    EXPECT_EQ(world.shroudOf(0, 40, 40), 0);
    EXPECT_EQ(world.shroudOf(0, 43, 40) & 15, 0);
    EXPECT_EQ(world.shroudOf(0, 52, 40) & 15, 1);
    EXPECT_EQ(world.shroudOf(0, 64, 40), 17) << "off the map";
    world.orderMove(0, tank, 52, 40);
    game.run(800);
    EXPECT_EQ(world.shroudOf(0, 52, 40), 0);
    EXPECT_EQ(world.shroudOf(0, 40, 40), 0) << "what was seen stays seen";
}

TEST_F(StandingOrders, CheatsSetMoneyAsTold) {
    const auto after = [&](OrderType type, int amount, int credits, int spice) {
        side.credits = credits;
        side.spice = spice;
        side.storage = 9000;
        world.processCheatOrder({.type = type, .side = 0, .x = amount});
        return std::pair(side.credits, side.spice);
    };
    // Spice counts towards the sum: 5000 in all less 3000 spice leaves 2000 credits. With 8000
    // spice, as in the next line, credits go to 0 and the spice itself is cut to 5000.
    EXPECT_EQ(after(OrderType::CheatSetCredits, 5000, 100, 3000), std::pair(2000, 3000));
    EXPECT_EQ(after(OrderType::CheatSetCredits, 5000, 100, 8000), std::pair(0, 5000));
    const auto [credits, spice] = after(OrderType::CheatAddCredits, -10000, 1000, 3000);
    EXPECT_EQ(credits + spice, 0);
    // Adding 1000 to this would not fit an int, so the sum stays at the largest value there is.
    EXPECT_EQ(after(OrderType::CheatAddCredits, 2147483647, 1000, 0).first, 2147483647);
}

// Finished but without a way out when the factory falls: what a cheat allows comes by air.
TEST_F(StandingOrders, AForcedUnitOutlivesItsFactory) {
    world.orderCheatUnitOverride(0, Tank, BuildOverride::Allow);
    world.destroyBuilding(game.buildingAt(0, factory), true);
    game.run(100);
    // Put into the slot by hand as a finished tank, since no factory stands to build one.
    side.unitSlots[0] = {.type = Tank, .progress = kProgressDone};
    game.run(3000);
    EXPECT_EQ(side.unitsAlive[Tank], 1);
}
