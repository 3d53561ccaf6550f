// What the desert does to those who cross it, and what arrives by air.
#include "game/support/flat_world.h"
#include "game/world/world_check.h"

#include <gtest/gtest.h>

using namespace testworld;

// Worms swallow vehicles on sand and leave the rock alone.
TEST(Worms, EatWhatDrivesOnSand) {
    // The tank starts on sand in the first run and on a patch of rock in the second. The same worm
    // gets the same time in both, so the ground alone decides whether the tank is eaten.
    for (const bool sand : {true, false}) {
        Game game(48, 48);
        game.ground(kSandGround);
        if (!sand)
            for (int y = 18; y < 30; ++y)
                for (int x = 18; x < 30; ++x) game.world.cellAt(x, y)->flags = kRock;
        game.world.wormsEnabled = 1;
        const int tank = game.unit(0, Tank, 22, 22);
        game.unit(7, Worm, 12, 12);
        for (int tick = 0; tick < 6000 && game.world.unit(0, tank); ++tick) {
            // Division and remainder go from left to right, so the target steps through columns
            // 22, 23 and 24, one every 100 ticks. The tank keeps moving and, in the second run,
            // stays well inside the rock from 18 to 29.
            if (tick % 100 == 0) game.world.orderMove(0, tank, 22 + tick / 100 % 3, 22);
            game.run(1);
        }
        EXPECT_EQ(game.world.unit(0, tank) == nullptr, sand);
    }
}

// It sleeps when it has eaten its fill, and is hungry again when it wakes.
TEST(Worms, EatSleepAndEatAgain) {
    Game game(48, 48);
    game.ground(kSandGround);
    const int slot = game.unit(7, Worm, 12, 12);
    int eaten = 0;
    for (int tick = 0; tick < 30000 && eaten < 5; ++tick) {
        // A new tank comes as soon as the last one is gone, so the worm always has prey, and the
        // losses of side 0 count its meals.
        if (game.world.sides[0].unitsAlive[Tank] == 0) game.unit(0, Tank, 20, 20);
        game.run(1);
        eaten = game.world.sides[0].unitsLost;
    }
    EXPECT_EQ(eaten, 5) << "more than the " << int(game.world.vars().sandwormappetite) << " of one meal";
    EXPECT_TRUE(game.world.unit(7, slot));
}

TEST(Worms, AreShotAtByThoseWhoHaveNoEnemies) {
    Game game(48, 48);
    game.ground(kSandGround);
    // With each relation at 0 nobody is hostile to anybody, so the tank cannot be firing because
    // of an alliance.
    for (auto& relations : game.world.alliance) relations.fill(0);
    // The tank stands on rock, where the worm leaves it alone, two cells from the worm on the
    // sand.
    for (int y = 18; y < 30; ++y)
        for (int x = 18; x < 30; ++x) game.world.cellAt(x, y)->flags = kRock;
    game.world.wormsEnabled = 1;
    const int worm = game.unit(7, Worm, 16, 20);
    game.at(7, worm).state = UnitState::WormWandering;
    game.at(0, game.unit(0, Tank, 18, 20)).facing = 0;
    game.run(600);
    EXPECT_LT(game.at(7, worm).health, 3000);
}

TEST(Thumpers, BeatOnceEachTimeTheyStrike) {
    Data rules;
    // Gives the beat an explosion that can be seen: each beat then adds one to the list of side 0,
    // and the test watches the end of that list.
    rules.at(Special::ThumperBeat) = Flash;
    Game game(48, 48, 0, rules);
    game.ground(kSandGround);
    const int slot = game.unit(0, Thumper, 20, 20);
    ASSERT_TRUE(game.world.orderDeploy(0, slot));
    int beats = 0, strikes = 0, frame = -1;
    for (int tick = 0; tick < 500; ++tick) {
        // Read before the tick, so that a different slot at the end afterwards means a new
        // explosion. An empty end, -1, is not counted, as it comes from an old one running out.
        const int known = game.world.sides[0].tail[static_cast<int>(SlotKind::Explosion)];
        game.run(1);
        const Side& side = game.world.sides[0];
        const int newest = side.tail[static_cast<int>(SlotKind::Explosion)];
        beats += newest != -1 && newest != known;
        const int now = game.at(0, slot).animFrame;
        // Frame 7 can last for several ticks, so just the step into it counts as a strike.
        strikes += now == 7 && frame != 7;
        frame = now;
    }
    EXPECT_GE(strikes, 5);
    EXPECT_EQ(beats, strikes);
}

TEST(Crates, NeedAFreeCellAndAUnitToBring) {
    Game game;
    World& world = game.world;
    const auto crates = [&] { return std::ranges::count(world.crates, true, &Crate::active); };
    // Ground without any flags offers no cell where a crate could lie.
    game.ground(0);
    world.spawnRandomCrate();
    EXPECT_EQ(crates(), 0);
    game.ground(kRock);
    world.spawnRandomCrate();
    ASSERT_EQ(crates(), 1);

    // Only aircraft to choose from: nothing comes.
    Data rules;
    for (int type = 0; type < kUnitTypes; ++type) rules.templates.unit(type).kind = kind::Carryall;
    Game empty(16, 16, 0, rules);
    const Unit& carrier = empty.at(0, empty.unit(0, Tank, 3, 3));
    empty.world.unitCrate(carrier, 5, 5);
    // The one unit is the carrier itself.
    EXPECT_EQ(empty.world.sides[0].unitCount, 1);

    // Money from a crate on the way.
    world.crates = {};
    // The crate lies on the straight way from 10, 10 to 18, 10, so the tank takes it in passing.
    // The side starts without credits, and what it has at the end is the content of the crate.
    world.placeCrate(14, 10, 5000, static_cast<int>(CrateType::Money), 0, 0);
    const int tank = game.unit(0, Tank, 10, 10);
    world.orderMove(0, tank, 18, 10);
    game.run(600);
    EXPECT_EQ(crates(), 0);
    EXPECT_EQ(world.sides[0].credits, world.vars().cratecash);
}

TEST(Crates, AreTakenByTheVehiclesSentThereTogether) {
    // The distance between the two at the start decides how they meet at the crate, so five
    // distances are tried. One of them has to reach the very cell, although both were sent to it.
    for (int apart = 1; apart < 6; ++apart) {
        Game game;
        game.world.modernMovement = true;
        game.world.placeCrate(30, 30, 5000, static_cast<int>(CrateType::Money), 0, 0);
        for (const int x : {10, 10 + apart}) game.world.orderMove(0, game.unit(0, Tank, x, 10), 30, 30);
        game.run(900);
        EXPECT_FALSE(game.world.crates[0].active) << apart;
    }
}

TEST(Soldiers, AreRunOverByTheVehiclesSentThereTogether) {
    Data rules;
    // Without weapons neither side can shoot, so the soldier can die only under the wheels.
    for (const int type : {Tank, Infantry}) rules.templates.unit(type).primaryWeapon = -1;
    for (int apart = 1; apart < 6; ++apart) {
        Game game(64, 64, 0, rules);
        game.world.modernMovement = true;
        const int soldier = game.unit(1, Infantry, 30, 30);
        for (const int x : {10, 10 + apart}) game.world.orderMove(0, game.unit(0, Tank, x, 10), 30, 30);
        game.run(900);
        EXPECT_FALSE(game.world.unit(1, soldier)) << apart;
    }
}

TEST(Crates, SetNewUnitsBesideTheVehicleThatTookThem) {
    for (const bool soldiers : {false, true}) {
        for (const bool modern : {false, true}) {
            Data rules;
            // Whatever type the crate brings, it is a soldier in one run and a vehicle in the
            // other. The tank is set back afterwards, since it has to stay a vehicle to drive
            // there.
            for (int type = 0; type < kUnitTypes; ++type) rules.templates.unit(type).isInfantry = soldiers;
            rules.templates.unit(Tank).isInfantry = false;
            Game game(64, 64, 0, rules);
            World& world = game.world;
            world.modernMovement = modern;
            world.placeCrate(14, 10, 5000, static_cast<int>(CrateType::Units), 0, 0);
            const int tank = game.unit(0, Tank, 10, 10);
            world.orderMove(0, tank, 14, 10);
            game.run(600);
            const Unit& taker = game.at(0, tank);
            // The taker stands in its own cell and does not count. A new unit set down on top of
            // it would not count either, and the sum would fall short of five soldiers or one
            // vehicle.
            int others = 0;
            for (const Unit& u : liveUnits(world.sides[0]))
                others += u.cellX != taker.cellX || u.cellY != taker.cellY;
            EXPECT_EQ(others, soldiers ? 5 : 1) << (modern ? "modern" : "classic");
        }
    }
}

TEST(Deliveries, DoNotComeWithNothing) {
    Game game;
    constexpr u8 unknown = 200;
    EXPECT_EQ(game.world.startReinforcement(0, 30, 30, &unknown, 1, 0, 1), -1);
    EXPECT_NE(game.world.sides[0].deliveries[0].active, 1);
}

// Vehicles may drive onto a repair pad, but nothing is set down there.
TEST(Deliveries, ComeDownBesideBuildings) {
    Game game;
    game.building(0, RepairPad, 30, 30);
    constexpr u8 type = Tank;
    // The target is the cell of the pad itself, so the carrier has to find another place for the
    // tank.
    ASSERT_EQ(game.world.startReinforcement(0, 30, 30, &type, 1, 0, 1), 0);
    game.run(3000);
    EXPECT_EQ(game.world.sides[0].unitsAlive[Tank], 1);
}

TEST(Deliveries, ComeHoweverLargeAClosedPlaceIs) {
    Game game;
    // The ground has no flags from column 0 to 39, so the nearest usable cell is 35 columns from
    // the target at 5, 30. A search that gave up after a small radius would leave the tank
    // undelivered.
    for (int y = 0; y < 64; ++y)
        for (int x = 0; x < 40; ++x) game.world.cells[game.world.cellIndex(x, y)].flags = 0;
    constexpr u8 type = Tank;
    ASSERT_EQ(game.world.startReinforcement(0, 5, 30, &type, 1, 0, 1), 0);
    game.run(3000);
    EXPECT_EQ(game.world.sides[0].unitsAlive[Tank], 1);
}

TEST(Deliveries, PayForAFreeHarvesterThatCannotCome) {
    Game game;
    Side& side = game.world.sides[0];
    // With each delivery marked as under way there is none left to bring the harvester that comes
    // with the refinery; its price is paid instead. No tick runs, so the money is still in
    // creditsDrip.
    for (Delivery& delivery : side.deliveries) delivery.active = 1;
    game.world.addBuilding(0, Refinery, 10, 10, false, false, false);
    EXPECT_EQ(side.creditsDrip, game.world.unitCost(Harvester, 0));
}

TEST(Deliveries, WaitForRoomInThePool) {
    Game game;
    Side& side = game.world.sides[0];
    const std::array<u8, 2> types{Tank, Launcher};
    ASSERT_EQ(game.world.startReinforcement(0, 30, 30, types.data(), 2, 0, 1), 0);
    // Without free slots no unit can be set down, and the delivery has to stay active instead of
    // dropping its cargo.
    std::vector<i32> slots = std::move(side.freeSlots);
    side.freeSlots.clear();
    game.run(300);
    EXPECT_TRUE(side.deliveries[0].active);
    side.freeSlots = std::move(slots);
    // The same when the carrier is there and has unloaded the first.
    while (side.unitsAlive[Tank] == 0 && game.world.ticks < 5000) game.run(1);
    // The loop above stops at the tick in which the tank appears, so the launcher is still to come
    // when the slots are taken away again.
    slots = std::move(side.freeSlots);
    side.freeSlots.clear();
    game.run(300);
    EXPECT_TRUE(side.deliveries[0].active);
    side.freeSlots = std::move(slots);
    game.run(2000);
    EXPECT_FALSE(side.deliveries[0].active);
    // A sum of two shows that waiting has neither lost a vehicle nor set one down twice.
    EXPECT_EQ(side.unitsAlive[Tank] + side.unitsAlive[Launcher], 2);
}

TEST(Starport, AsksTheNormalPriceWithoutVariation) {
    Data rules;
    rules.vars.starportcostvariationpercent = 0;
    Game game(64, 64, 0, rules);
    Side& side = game.world.sides[0];
    game.building(0, Starport, 10, 10);
    side.starportEnabled = 1;
    side.starportOffer[0] = Tank;
    game.run(20);
    EXPECT_EQ(side.starportPrice[Tank], 300);
    side.starportStock[Tank] = 9;
    side.credits = 5000;
    // Stock and credits are ample, so the busy ship is the one reason left to refuse the pick.
    side.frigateBusy = 1;
    game.world.starportPick(game.world.sides[0], Tank);
    EXPECT_EQ(side.starportPicked[Tank], 0) << "the ship is on its way";
}

// The rest drive: a request that nobody has time for only makes them wait.
TEST(Harvesters, WaitForNoMoreCarryallsThanThereAre) {
    Game game;
    game.unit(0, Carryall, 30, 30);
    // If this length were set against the number of carryalls, not even the first harvester would
    // wait. With one carryall, one of the three may wait and the other two have to drive.
    game.world.sides[0].pickupQueueLength = 5; // deliveries have come
    int waiting = 0;
    for (const int y : {10, 12, 14}) {
        Unit& harvester = game.at(0, game.unit(0, Harvester, 10, y));
        harvester.destX = 50;
        game.world.harvesterAirliftCheck(harvester);
        waiting += harvester.state == UnitState::AwaitingAirlift;
    }
    EXPECT_EQ(waiting, 1);
}

TEST(Carryalls, CircleWhereTheyWorkedLastAlsoAtTheEdge) {
    Game game(128, 128);
    for (const int y : {4, 60, 124}) {
        const Unit& carryall = game.at(0, game.unit(0, Carryall, 2, y));
        int farthest = 0;
        for (int part = 0; part < 40; ++part) {
            game.run(100);
            // A shift by 21 gives the cell: 16 bits of fraction and 5 bits for the 32 pixels of a
            // cell.
            farthest = std::max(farthest, cellsApart(carryall.x >> 21, carryall.y >> 21, 2, y));
        }
        EXPECT_LT(farthest, 30) << y;
    }
}

// Where its cargo waited there may be enemies by now.
TEST(Carryalls, FlyNoFartherWhenTheirLiftIsCalledOff) {
    Game game(128, 128);
    const int refinery = game.building(0, Refinery, 10, 60);
    const Unit& carryall = game.at(0, game.unit(0, Carryall, 12, 60));
    const int slot = game.unit(0, Harvester, 110, 60);
    Unit& harvester = game.at(0, slot);
    harvester.homeSlot = static_cast<u32>(refinery);
    // For a harvester this counter holds its loads, and seven make it full, so it has a reason to
    // go to the refinery.
    harvester.cloakCounter = 7;
    game.world.unitAdjustState(harvester, UnitState::MovingToRefinery);
    while (carryall.x >> 21 < 40 && game.world.ticks < 1000) game.run(1);
    // Being past column 40 is not enough: the carryall has to be on its way to the harvester, or
    // calling off the lift would prove nothing.
    ASSERT_TRUE(carryall.flags & unit::OnJob);
    game.world.destroyUnit(harvester);
    game.run(1000);
    // The harvester waited at column 110. After 1000 ticks a carryall that had kept its old target
    // would be far beyond 70.
    EXPECT_LT(carryall.x >> 21, 70);
}

TEST(Harvesters, WaitForACarryallThatComesFromFar) {
    Game game(120, 20);
    game.unit(0, Carryall, 115, 10);
    Unit& harvester = game.at(0, game.unit(0, Harvester, 5, 10));
    harvester.destX = 50;
    game.world.harvesterAirliftCheck(harvester);
    // The loop ends as soon as the harvester stops waiting for whatever reason. The check after it
    // tells being picked up from giving up and driving.
    for (int tick = 0; tick < 4000 && harvester.state == UnitState::AwaitingAirlift; ++tick) game.run(1);
    EXPECT_EQ(harvester.state, UnitState::Carried);
}

TEST(Harvesters, BringFullLoadsAndFlyOnlyFar) {
    // Just as far as it drives itself, and one cell farther.
    for (const int distance : {8, 9}) {
        Game game;
        game.ground(kSandGround);
        World& world = game.world;
        game.unit(0, Carryall, 30, 30);
        const int slot = game.unit(0, Harvester, 10, 10);
        Unit& harvester = game.at(0, slot);
        // The lift is asked for by distance: 8 cells are driven, 9 are flown.
        harvester.destX = 10 + distance;
        world.harvesterAirliftCheck(harvester);
        EXPECT_EQ(harvester.state == UnitState::AwaitingAirlift, distance == 9);
    }
    Game game;
    game.ground(kSandGround);
    const int refinery = game.building(0, Refinery, 10, 10);
    const int slot = game.unit(0, Harvester, 12, 14);
    game.at(0, slot).homeSlot = static_cast<u32>(refinery);
    game.at(0, slot).cloakCounter = 7; // a full hold
    game.world.unitAdjustState(game.at(0, slot), UnitState::MovingToRefinery);
    int unloading = 0;
    for (int tick = 0; tick < 3000; ++tick) {
        game.run(1);
        unloading += game.at(0, slot).state == UnitState::UnloadingSpice;
    }
    // Each of the eight pauses takes 61 ticks, 488 in all. The sand bears no spice, so there is no
    // second trip to add to the count.
    EXPECT_EQ(unloading, 8 * 61) << "a pause before each of seven loads and after the last";
    EXPECT_EQ(game.world.sides[0].spiceHarvested, 700);
    EXPECT_EQ(game.world.sides[0].spice, 700);
}

TEST(Power, LackOfItSlowsFactoriesAndStopsGuns) {
    Data rules;
    // Ties the tank to the factory, whose power then decides how fast it is built.
    rules.templates.unit(Tank).builtAt = Factory;
    rules.templates.building(GunTurret).weaponsNeedPower = 1;
    for (const bool damaged : {false, true}) {
        Game game(64, 64, 0, rules);
        Side& side = game.world.sides[0];
        side.credits = 5000;
        const int plant = game.building(0, PowerPlant, 10, 10);
        game.building(0, Factory, 20, 10);
        game.building(0, Palace, 30, 10);
        game.building(0, Silo, 40, 10);
        game.building(0, GunTurret, 30, 30);
        // The engineer stands two cells from the turret, and his survival tells whether the gun
        // has fired.
        const int enemy = game.unit(1, Engineer, 32, 30);
        if (damaged) game.buildingAt(0, plant).health /= 2;
        // Two ticks pass before production starts, so the hundred ticks after it are the ones that
        // progress measures.
        game.run(2);
        side.unitSlots[0].type = Tank;
        game.run(100);
        EXPECT_EQ(side.powerPercent < 100, damaged);
        // Full power gives 100 steps a tick, 10000 in a hundred ticks; a lack of it halves that to
        // 50 a tick.
        EXPECT_EQ(side.unitSlots[0].progress, damaged ? 5000 : 10000);
        EXPECT_EQ(game.world.unit(1, enemy) != nullptr, damaged);
    }
}
