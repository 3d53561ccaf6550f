/*
 * Follows the money of side 0 through building, harvesting, refunds, the starport and selling, and
 * checks that none of it is lost or made from nothing. The fixture starts the side with 5000
 * credits; a test gives orders or calls the world directly, runs some ticks and compares the sum
 * from money() with what was spent. Power and the placing of finished buildings are tested on the
 * same side.
 */
#include "game/support/flat_world.h"

#include <gtest/gtest.h>

#include <numeric>

using namespace vyr::game;
using testworld::Game;

namespace {

// Refunds wait in the two drip fields before they reach credits or spice. The sum of all four
// stays the same while they drip, so a test need not wait for them to run out.
int money(const Side& s) {
    return s.credits + s.spice + s.creditsDrip + s.spiceDrip;
}

// The references point into game, so game has to be declared before them: members are set up in
// the order of their declaration.
struct Economy : testing::Test {
    Game game;
    World& w = game.world;
    Side& s = w.sides[0];
    Economy() { s.credits = 5000; }

    // Leaves a finished building waiting to be placed without running the ticks it would take.
    // Progress is set after the pick, on the slot that the pick has filled.
    void ready(int building) {
        s.buildableBuildings = {building};
        w.buildingPick(s, building);
        s.buildingSlot.progress = kProgressDone;
    }
};

TEST_F(Economy, ABuildingIsPaidAsItGrowsToTheCredit) {
    // 1000 credits at 100 steps a tick: 231 ticks.
    game.building(0, testworld::Yard, 10, 10);
    // Lack of power slows production, which would change the number of ticks counted below.
    game.building(0, testworld::PowerPlant, 20, 10);
    s.buildableBuildings = {testworld::Yard};
    w.orderBuildBuilding(0, testworld::Yard);
    game.run(1);
    // The tick that takes the order counts as the first. The limit of 1000 ends the loop if the
    // building stops growing.
    int ticks = 1;
    while (s.buildingSlot.progress < kProgressDone && ticks < 1000) {
        game.run(1);
        ++ticks;
    }
    EXPECT_EQ(ticks, 231);
    EXPECT_EQ(s.buildingSlot.paid, 1000);
    EXPECT_EQ(money(s), 4000);
}

TEST_F(Economy, ACancelReturnsWhatWasPaid) {
    game.building(0, testworld::Yard, 10, 10);
    game.building(0, testworld::PowerPlant, 20, 10);
    s.buildableBuildings = {testworld::Yard};
    w.orderBuildBuilding(0, testworld::Yard);
    // 115 ticks make 11500 steps, just under half of the whole, so 499 of the 1000 credits are
    // gone.
    game.run(115);
    EXPECT_EQ(money(s), 5000 - 499);
    // The first cancel puts the work on hold; it takes a second one to give it up and return the
    // money.
    w.orderCancelBuilding(0, testworld::Yard);
    game.run(1);
    EXPECT_TRUE(s.buildingSlot.onHold);
    w.orderCancelBuilding(0, testworld::Yard);
    game.run(1);
    EXPECT_EQ(s.buildingSlot.type, -1);
    EXPECT_EQ(money(s), 5000);
}

TEST_F(Economy, TwoPlaceOrdersGiveOneBuilding) {
    game.building(0, testworld::Yard, 10, 10);
    ready(testworld::PowerPlant);
    // Here targetSlot carries the type of the building, not a slot. Both orders are queued before
    // the tick runs, so the second is still there when the first has emptied the building slot.
    w.append(
        {.type = OrderType::PlaceBuilding, .side = 0, .x = 14, .y = 10, .targetSlot = testworld::PowerPlant});
    w.append(
        {.type = OrderType::PlaceBuilding, .side = 0, .x = 14, .y = 13, .targetSlot = testworld::PowerPlant});
    game.run(1);
    EXPECT_EQ(s.groupCount[testworld::PowerPlant], 1);
    EXPECT_EQ(s.buildingSlot.type, -1);
}

TEST_F(Economy, AFullPoolLosesNoBuilding) {
    game.building(0, testworld::Yard, 10, 10);
    ready(testworld::PowerPlant);
    const std::vector<i32> slots = std::move(s.freeSlots);
    // A moved-from vector may still hold something, so it is cleared to make sure that the pool
    // has no free slot.
    s.freeSlots.clear();
    w.placeBuilding(0, testworld::PowerPlant, 14, 10);
    EXPECT_EQ(s.buildingSlot.type, testworld::PowerPlant);
    s.freeSlots = slots;
    w.placeBuilding(0, testworld::PowerPlant, 14, 10);
    EXPECT_EQ(s.groupCount[testworld::PowerPlant], 1);
}

TEST_F(Economy, DamagedPowerPlantsStarveTheBase) {
    const int plant = game.building(0, testworld::PowerPlant, 10, 10);
    game.building(0, testworld::Palace, 14, 10);
    game.building(0, testworld::Palace, 18, 10);
    w.updatePower();
    EXPECT_EQ(s.powerPercent, 100u);
    game.buildingAt(0, plant).health /= 2;
    w.updatePower();
    // The two palaces and the plant draw 300 in all, so 83 percent means an output of about 250.
    EXPECT_EQ(s.powerPercent, 83u);

    game.buildingAt(0, plant).health = 0;
    w.updatePower();
    EXPECT_EQ(w.economy(0).powerOutput, 0);
    EXPECT_EQ(w.economy(0).powerDrain, 300) << "the player still sees how much it takes";
}

TEST_F(Economy, AHarvesterBringsItsLoadsUntilTheStoresAreFull) {
    game.ground(testworld::kSandGround);
    const int refinery = game.building(0, testworld::Refinery, 10, 10);
    for (int y = 20; y < 30; ++y)
        for (int x = 8; x < 20; ++x) w.cellAt(x, y)->flags |= 4u << cell::SpiceShift;
    const int harvester = game.unit(0, testworld::Harvester, 12, 18);
    game.at(0, harvester).homeSlot = static_cast<u32>(refinery);
    s.credits = 0;
    w.orderMove(0, harvester, 12, 22);
    game.run(4000);
    EXPECT_GT(s.spiceHarvested, 0);
    // Spice is unloaded in portions of 100, so the total can only be a multiple of that.
    EXPECT_EQ(s.spiceHarvested % 100, 0);
    game.run(20000);
    EXPECT_EQ(s.spice, 2000);
}

TEST_F(Economy, AHarvesterCanBeSentToAnotherFieldWhileItUnloads) {
    game.ground(testworld::kSandGround);
    const int refinery = game.building(0, testworld::Refinery, 10, 10);
    for (int y = 18; y < 24; ++y)
        for (const int x : {10, 11, 12, 40, 41, 42}) w.cellAt(x, y)->flags |= 4u << cell::SpiceShift;
    const int harvester = game.unit(0, testworld::Harvester, 12, 18);
    game.at(0, harvester).homeSlot = static_cast<u32>(refinery);
    // Single ticks are needed to stop at the moment when unloading begins; the order has to arrive
    // in that state.
    for (int i = 0; i < 6000 && game.at(0, harvester).state != UnitState::UnloadingSpice; ++i) game.run(1);
    ASSERT_EQ(game.at(0, harvester).state, UnitState::UnloadingSpice);
    w.orderMove(0, harvester, 41, 20);
    game.run(1500);
    // The near field ends at column 12, so column 40 can only mean the far one.
    EXPECT_GE(game.at(0, harvester).cellX, 40);
}

TEST_F(Economy, MoneyFlowsWithoutLoss) {
    s.spice = 300;
    s.storage = 2000;
    game.building(0, testworld::Refinery, 10, 10);
    EXPECT_TRUE(s.spend(1000));
    // A sum that the side cannot pay must be refused whole; a part taken here would show in the
    // total of 4550 below.
    EXPECT_FALSE(s.spend(100000));
    w.returnCredits(s, 250);
    const int total = money(s);
    game.run(200);
    EXPECT_EQ(money(s), total);
    EXPECT_EQ(total, 5300 - 1000 + 250);
    EXPECT_EQ(s.creditsDrip + s.spiceDrip, 0);
}

TEST(Refunds, FillTheStoresAndNeverDrainThem) {
    testworld::Data rules;
    rules.missionRules.returnCreditsToSpiceStorage = 1;
    Game game(16, 16, 0, rules);
    Side& side = game.world.sides[0];
    side.storage = 1500;
    // The stores take what fits below 1500 and credits get the rest: with 1400 there is room for
    // 100, and 150 go to credits. With 1600 the room would be -100, which has to count as none.
    for (const auto& [spice, toStores] : {std::pair(1000, 250), {1400, 100}, {1600, 0}}) {
        side.spice = spice;
        side.creditsDrip = side.spiceDrip = 0;
        game.world.returnCredits(side, 250);
        EXPECT_EQ(side.spiceDrip, toStores);
        EXPECT_EQ(side.creditsDrip, 250 - toStores);
    }
}

TEST_F(Economy, AnMcvBecomesAYardAndKeepsItsHurts) {
    const int mcv = game.unit(0, testworld::Mcv, 10, 10);
    game.at(0, mcv).health /= 2;
    ASSERT_TRUE(w.orderDeploy(0, mcv));
    game.run(200);
    ASSERT_EQ(s.groupCount[testworld::Yard], 1);
    EXPECT_EQ(w.unit(0, mcv), nullptr);
    const Building& yard = s.buildings[static_cast<u32>(s.first(SlotKind::Building))];
    EXPECT_NEAR(yard.health, 500, 20);
}

TEST_F(Economy, TheStarportReturnsEveryCreditWhenItIsLost) {
    const int port = game.building(0, testworld::Starport, 10, 10);
    s.starportOffer[0] = testworld::Tank;
    s.starportPrice[testworld::Tank] = 400;
    s.starportStock[testworld::Tank] = 3;
    w.starportPick(s, testworld::Tank);
    w.starportPick(s, testworld::Tank);
    EXPECT_EQ(money(s), 4200);
    w.destroyBuilding(game.buildingAt(0, port), false);
    game.run(60);
    EXPECT_EQ(money(s), 5000);
    EXPECT_EQ(s.starportStock[testworld::Tank], 3);
    // The loss of the port has already paid for both tanks, so a cancel after it must not pay
    // again.
    w.starportCancel(s);
    EXPECT_EQ(money(s), 5000);
}

TEST_F(Economy, SellingPaysHalf) {
    game.building(0, testworld::Yard, 10, 10);
    const int plant = game.building(0, testworld::PowerPlant, 20, 10);
    w.orderSellBuilding(0, plant);
    game.run(300);
    EXPECT_EQ(w.building(0, plant), nullptr);
    EXPECT_EQ(money(s), 5150);
}

} // namespace
