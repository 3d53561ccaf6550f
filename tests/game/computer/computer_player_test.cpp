#include "game/computer/ai_controller.h"
#include "game/computer/skirmish.h"
#include "game/support/mission_script.h"
#include "game/world/world_check.h"

#include <gtest/gtest.h>

#include <bit>
#include <format>

using namespace testworld;

TEST(ComputerPlayer, BeginsWithTheTimersAndPricesOfItsFirstDraws) {
    Game game;
    game.world.seed = 1;
    game.world.aiDefaults(0);
    game.world.ai[0][1] = 1;
    game.world.aiActivate(0);
    const AiController player(game.world, 0);
    EXPECT_EQ(player.get(mind::attackCountdown), 6479);
    EXPECT_EQ(player.get(mind::timer2Countdown), 5459);
    EXPECT_EQ(std::bit_cast<u32>(player.get(mind::starportPriceFactor)), 0x3F35C28Fu);
}

TEST(ComputerPlayer, WritesOnlyItsOwnBlock) {
    Game game;
    AiController player(game.world, 3);
    const auto before = game.world.ai;
    player.set(group::kNone, group::Task, 5);
    player.set(-2, group::Task, 5);
    player.setBaseArea(kMostAreas, BaseArea{});
    EXPECT_EQ(game.world.ai, before);
    EXPECT_EQ(player.baseArea(kMostAreas).xMin, 4); // the next side's number
    EXPECT_EQ(AiController(game.world, 7).baseArea(kMostAreas).xMin, 0);
}

TEST(ComputerPlayer, SurvivesABlockOfNonsense) {
    for (const int fill : {0xff, 0x7f, 0x80, 0x01}) {
        Game game;
        for (int side = 0; side < 2; ++side) {
            game.building(side, Yard, 10 + 30 * side, 10);
            game.building(side, Refinery, 10 + 30 * side, 15);
            for (int i = 0; i < 6; ++i) game.unit(side, i % 2 ? Tank : Infantry, 10 + 30 * side + i, 20);
            game.world.ai[side].fill(static_cast<u8>(fill));
        }
        for (int tick = 0; tick < 1500; ++tick) game.world.tick();
        const auto faults = findFaults(game.world);
        EXPECT_TRUE(faults.empty()) << fill << ": " << faults.front();
    }
}

TEST(ComputerPlayer, NeverWallsItselfIn) {
    Game game;
    game.building(0, Refinery, 20, 20);
    AiController player(game.world, 0);
    EXPECT_TRUE(player.leavesWay(PowerPlant, 23, 20)); // wall to wall
    game.building(0, PowerPlant, 26, 20);
    EXPECT_FALSE(player.leavesWay(Yard, 23, 20)); // closes the gap between the two
}

// A new base vehicle comes out of a factory in the corner of the map.
TEST(ComputerPlayer, UnfoldsItsYardWhereItShutsNoFactory) {
    Game game(20, 20);
    game.building(0, Factory, 17, 16);
    const AiController player(game.world, 0);
    int x = 17, y = 19;
    ASSERT_TRUE(player.findMcvPlace(x, y));
    EXPECT_TRUE(player.leavesWay(RepairPad, x - 1, y - 1)) << x << ", " << y; // as large as a yard
}

// Everybody builds, harvests and fights, and the same game played twice stays the same.
TEST(ComputerPlayer, PlaysASkirmish) {
    const SkirmishOptions options{.map = "4PLAY1.MAP", .sides = 4, .seed = 3};
    const auto first = computerSkirmish(options), second = computerSkirmish(options);
    for (int tick = 0; tick < 16000; ++tick) {
        for (World* world : {first.get(), second.get()}) {
            world->tick();
            world->messages.clear();
        }
        ASSERT_EQ(first->seed, second->seed) << "tick " << tick;
    }
    const auto faults = findFaults(*first);
    EXPECT_TRUE(faults.empty()) << faults.front();
    int killed = 0;
    for (int side = 0; side < options.sides; ++side) {
        const Side& own = first->sides[static_cast<u32>(side)];
        EXPECT_GE(own.buildingCount, 10) << side;
        EXPECT_GT(own.spiceHarvested, 3000) << side;
        EXPECT_GT(own.unitCount, 15) << side;
        killed += own.unitsKilled;
    }
    EXPECT_GT(killed, 10);
}

// With the same money at the start, and each in the other's place once.
TEST(ComputerPlayer, HardestBeatsEasiest) {
    int games = 0, won = 0;
    for (const bool modernArmy : {false, true}) {
        for (const int hard : {0, 1}) {
            const auto world = computerSkirmish({.map = "2PLAY5.MAP", .modernArmy = modernArmy});
            world->localSide = 7; // nobody pays a player's prices
            const auto beaten = [&](int side) { return !world->sidePresent(side); };
            for (int tick = 0; tick < 60000 && !beaten(0) && !beaten(1); ++tick) {
                for (const int side : {0, 1}) world->ai[side][1] = 0;
                world->tick();
                world->messages.clear();
                for (const int side : {0, 1}) {
                    world->ai[side][1] = 1;
                    world->difficulty = side == hard ? 2 : 0;
                    world->aiUpdate(side);
                }
            }
            ++games;
            won += beaten(1 - hard);
        }
    }
    EXPECT_GE(won, games - 1);
}

// A side that has lost what it earns its money with, and the money too, gets it back; late in a game it puts
// all it has left into an attack.
TEST(ComputerPlayer, RecoversFromPovertyUnlessItIsLate) {
    enum Loss { Harvesters, Refineries, Yard };
    for (const bool late : {false, true}) {
        for (const Loss loss : {Harvesters, Refineries, Yard}) {
            const auto world = computerSkirmish({});
            const auto run = [&](int ticks) {
                for (; ticks > 0; --ticks) {
                    world->tick();
                    world->messages.clear();
                }
            };
            Side& own = world->sides[0];
            run(9000);
            world->ai[1][1] = 0; // nobody disturbs it
            const AiController player(*world, 0);
            for (Unit& unit : liveUnits(own)) {
                if (world->kindOf(unit) == kind::Harvester) unit.state = UnitState::Dead;
            }
            for (Building& building : liveBuildings(own)) {
                const int lost = world->classOf(building);
                if ((loss == Refineries && lost == buildingclass::Refinery) ||
                    (loss == Yard && lost == buildingclass::ConstructionYard))
                    world->destroyBuilding(building, false);
            }
            own.credits = own.spice = own.creditsDrip = own.spiceDrip = 0;
            if (late) world->ticks = 60000;
            const int fighters = own.unitsMade[0];
            run(400);
            EXPECT_EQ(player.get(mind::sellOffMode), late) << loss;
            run(6000);
            if (late) {
                EXPECT_GT(own.unitsMade[0], fighters) << loss;
                int left = 0; // a barracks stays while it has money to train with
                for (const Building& building : liveBuildings(own))
                    left += world->classOf(building) != buildingclass::Wall;
                EXPECT_LE(left, 1) << loss;
                EXPECT_LT(own.credits + own.spice, 3000) << loss; // the rest has become fighters
            } else {
                EXPECT_TRUE(player.earnsMoney()) << loss;
                EXPECT_NE(own.primary[0], kNoSlot) << loss;
            }
        }
    }
}

// A war between computer players ends: when it has lasted very long, the weaker one stakes everything, unless
// a person still plays. So does a poor one in a mission, but not with the base of somebody who has left.
TEST(ComputerPlayer, MakesALastStand) {
    Game game;
    for (const int side : {0, 1}) {
        game.building(side, Yard, 10 + 30 * side, 10);
        game.unit(side, Tank, 10 + 30 * side, 20);
        game.world.sides[side].credits = 5000;
        game.world.aiDefaults(side);
        AiController(game.world, side).set(mind::rebuildMcv, 1);
    }
    game.unit(1, Tank, 42, 20);
    game.world.evaluateAllExists();
    game.world.setHumanSides(0b01, false);
    const struct {
        u32 start;
        bool skirmish, left;
        int goesForBroke;
    } cases[]{
        {60000, true, true, -1}, {80000, false, true, 1}, {80000, true, true, 0}, {80000, true, false, -1}};
    for (const auto& [start, skirmish, left, goesForBroke] : cases) {
        game.world.skirmish = skirmish;
        AiController(game.world, 0).set(mind::active, left);
        for (const int side : {0, 1}) {
            game.world.ticks = start + static_cast<u32>(side);
            game.world.sides[side].credits = skirmish ? 5000 : 0;
            AiController player(game.world, side);
            player.set(mind::sellOffMode, 0);
            player.autoBerserkCheck();
            EXPECT_EQ(player.get(mind::sellOffMode), side == goesForBroke)
                << start << ' ' << side << ' ' << skirmish << ' ' << left;
        }
    }
}

// A side that keeps the base it was given, and what it has had made.
struct Keeper {
    Game game;
    Side& own = game.world.sides[0];
    std::vector<i32> made;

    Keeper() {
        own.credits = 20000;
        own.techLevel = 9;
        game.building(0, Yard, 10, 10);
        for (const int type : {ConcreteSlab, PowerPlant, Factory}) own.templateAvailable[type] = 1;
    }
    void wake() {
        game.world.updateIcons(0);
        game.world.aiDefaults(0);
        game.world.ai[0][1] = 1;
        writeField(game.world.ai[0], mind::rebuildBuildings, 1);
        game.world.aiActivate(0);
    }
    void run(int ticks) {
        for (i32 before = own.buildingSlot.type; ticks > 0; --ticks) {
            game.run(1);
            const i32 now = own.buildingSlot.type;
            if (now != before && now != -1) made.push_back(now);
            before = now;
        }
    }
};

// What the mission built is built again where it stood, on concrete.
TEST(ComputerPlayer, RebuildsWhatItLost) {
    for (const auto& [type, pieces] : {std::pair{Factory, 2}, {PowerPlant, 1}}) {
        for (const bool bare : {true, false}) {
            Keeper keeper;
            const int lost = keeper.game.building(0, type, 10, 13);
            keeper.wake();
            keeper.run(20);
            keeper.game.world.destroyBuilding(keeper.game.buildingAt(0, lost), false);
            for (Cell& cell : keeper.game.world.cells) {
                if (bare) cell.flags &= ~cell::Concrete;
            }
            keeper.run(3000);

            int found = 0;
            for (const Building& building : liveBuildings(keeper.own)) {
                if (static_cast<int>(building.type) != type) continue;
                ++found;
                EXPECT_EQ(building.cellX, 10);
                EXPECT_EQ(building.cellY, 13);
                EXPECT_FALSE(building.flags & building::PartlyOnSand);
            }
            EXPECT_EQ(found, 1) << type << ' ' << bare;
            std::vector<i32> expected(bare ? static_cast<std::size_t>(pieces) : 1, ConcreteSlab);
            expected.push_back(type);
            EXPECT_EQ(keeper.made, expected) << type << ' ' << bare;
        }
    }
}

// However it was lost, though one of its own stands there, though it lies far out, and though somebody else
// played the side then.
TEST(ComputerPlayer, RebuildsWhatWasTakenFromIt) {
    for (const auto& [captured, played] : {std::pair{false, false}, {true, false}, {false, true}}) {
        Keeper keeper;
        World& world = keeper.game.world;
        const int lost = keeper.game.building(0, GunTurret, 20, 10);
        keeper.own.templateAvailable[GunTurret] = 1;
        keeper.wake();
        keeper.run(20);
        world.ai[0][1] = !played;
        int owner = 0, slot = lost;
        if (captured) {
            ASSERT_TRUE(world.captureBuilding(0, 1, lost));
            keeper.run(20);
            owner = 1;
            slot = world.sides[1].first(SlotKind::Building);
        }
        world.destroyBuilding(keeper.game.buildingAt(owner, slot), true);
        keeper.run(40);
        world.ai[0][1] = 1;
        keeper.game.unit(0, Tank, 20, 10);
        keeper.run(3000);
        EXPECT_EQ(keeper.own.groupCount[GunTurret], 1) << captured << played;
    }
}

// A mission's enemy without a refinery would otherwise spend its last money on tanks, and never earn again.
TEST(ComputerPlayer, PaysForALostRefineryBeforeItsArmy) {
    Keeper keeper;
    World& world = keeper.game.world;
    keeper.own.templateAvailable[Refinery] = 1;
    const int lost = keeper.game.building(0, Refinery, 10, 13);
    keeper.wake();
    keeper.run(20);
    const AiController player(world, 0);
    keeper.own.credits = world.buildingCost(Refinery, 0, 0) + 500;
    EXPECT_TRUE(player.canAfford(600));
    world.destroyBuilding(keeper.game.buildingAt(0, lost), false);
    keeper.run(40);
    keeper.own.credits = world.buildingCost(Refinery, 0, 0) + 500;
    EXPECT_TRUE(player.canAfford(500));
    EXPECT_FALSE(player.canAfford(600));
    writeField(world.ai[0], mind::rebuildBuildings, 0); // it builds none: nothing to save for
    EXPECT_TRUE(player.canAfford(600));
    writeField(world.ai[0], mind::rebuildBuildings, 1);
    for (Cell& cell : world.cells) cell.flags |= cell::Crate; // no place for it: the same
    EXPECT_TRUE(player.canAfford(600));
}

// A building without a place must not hold up the others.
TEST(ComputerPlayer, BuildsWhatHasAPlace) {
    Keeper keeper;
    const int blocked = keeper.game.building(0, PowerPlant, 30, 30);
    const int free = keeper.game.building(0, Factory, 10, 13);
    keeper.wake();
    keeper.run(20);
    for (const int lost : {blocked, free})
        keeper.game.world.destroyBuilding(keeper.game.buildingAt(0, lost), false);
    for (int y = 25; y < 36; ++y) {
        for (int x = 25; x < 36; ++x)
            keeper.game.world.cells[keeper.game.world.cellIndex(x, y)].flags = cell::Crate;
    }
    keeper.run(4000);
    EXPECT_EQ(keeper.own.groupCount[PowerPlant], 0);
    EXPECT_EQ(keeper.own.groupCount[Factory], 1);
}

// Nobody sends a soldier away who fights. The concrete under his feet must not keep the building waiting.
TEST(ComputerPlayer, RebuildsBesideAFighter) {
    Keeper keeper;
    World& world = keeper.game.world;
    keeper.own.templateAvailable[Refinery] = 1;
    const int lost = keeper.game.building(0, Refinery, 10, 13);
    const int target = keeper.game.building(1, Factory, 15, 13);
    const int fighter = keeper.game.unit(0, Infantry, 13, 13);
    keeper.wake();
    keeper.run(20);
    world.destroyBuilding(keeper.game.buildingAt(0, lost), false);
    for (int tick = 0; tick < 4000; ++tick) {
        keeper.game.buildingAt(1, target).health = 1000;
        if (tick % 50 == 0) world.orderAttackBuilding(0, fighter, 1, target);
        keeper.run(1);
    }
    EXPECT_EQ(keeper.own.groupCount[Refinery], 1);
}

// With nothing left to harvest, a refinery and a harvester earn nothing.
TEST(ComputerPlayer, KnowsWhenThereIsNothingLeftToEarn) {
    Game game;
    game.building(0, Refinery, 10, 10);
    Unit& harvester = game.at(0, game.unit(0, Harvester, 16, 10));
    game.world.sides[0].harvesterCount = 1;
    const AiController player(game.world, 0);
    EXPECT_FALSE(player.earnsMoney());
    harvester.cloakCounter = 3; // its load
    EXPECT_TRUE(player.earnsMoney());
    harvester.cloakCounter = 0;
    game.world.cellAt(40, 40)->flags |= cell::Spice;
    EXPECT_TRUE(player.earnsMoney());
}

// Late in a game, a field at the far end of the map is none to live on.
TEST(ComputerPlayer, DoesNotLiveOnAFarField) {
    Game game(128, 32);
    game.building(0, Refinery, 10, 10);
    game.unit(0, Harvester, 16, 10);
    game.world.sides[0].harvesterCount = 1;
    game.world.cellAt(120, 10)->flags |= cell::Spice;
    AiController player(game.world, 0);
    player.set(mind::rebuildMcv, 1);
    EXPECT_TRUE(player.earnsMoney());
    game.world.ticks = 50000;
    EXPECT_FALSE(player.earnsMoney());
}

// Harvesters run over the soldiers who shoot at them, where they can.
TEST(ComputerPlayer, HarvestsOnUnderFireFromTheRocks) {
    Data rules;
    rules.templates.unit(Harvester).crushes = 1;
    Game game(32, 32, 1, rules);
    Unit& harvester = game.at(0, game.unit(0, Harvester, 10, 10));
    harvester.sinceHit = 0;
    harvester.trackedSide = 1;
    harvester.trackedSlot = static_cast<u32>(game.unit(1, Infantry, 12, 10));
    AiController(game.world, 0).monitorHarvesters();
    EXPECT_EQ(game.world.pending.size(), 1u);
    game.world.pending.clear();
    game.world.cellAt(12, 10)->flags &= ~cell::VehiclesPass;
    AiController(game.world, 0).monitorHarvesters();
    EXPECT_TRUE(game.world.pending.empty());
}

// Under fire the unarmed members of a group drive aside; in a last stand they go for the enemy instead.
TEST(ComputerPlayer, SendsItsLastHarvestersOutUnderFire) {
    for (const int lastStand : {0, 1}) {
        Game game(32, 32, 1);
        Unit& harvester = game.at(0, game.unit(0, Harvester, 10, 10));
        harvester.state = UnitState::Idle;
        harvester.group = 1;
        harvester.sinceHit = 0;
        harvester.trackedSide = 1;
        harvester.trackedSlot = static_cast<u32>(game.unit(1, Tank, 20, 10));
        AiController player(game.world, 0);
        player.set(mind::sellOffMode, lastStand);
        player.doStopStartStuff(1, 1, false);
        if (lastStand) player.sendStragglers();
        ASSERT_EQ(game.world.pending.size(), 1u);
        EXPECT_EQ(game.world.pending.front().x, lastStand ? 20 : 11);
    }
}

// A second harvester for each refinery comes before soldiers; the easiest opponent does with one.
TEST(ComputerPlayer, BuysItsHarvestersFirst) {
    Data rules;
    rules.templates.unit(Harvester).builtAt = Factory;
    Game game(64, 64, 1, rules);
    for (const auto& [type, x] : {std::pair{Yard, 10}, {Refinery, 20}, {Factory, 30}})
        game.building(0, type, x, 10);
    game.unit(0, Harvester, 20, 20);
    game.world.cellAt(40, 40)->flags |= cell::Spice;
    Side& own = game.world.sides[0];
    own.harvesterCount = 1;
    own.techLevel = 9;
    own.credits = 400;
    game.world.updateIcons(0);
    game.world.aiDefaults(0);
    game.world.skirmish = 1;
    AiController player(game.world, 0);
    player.set(mind::rebuildMcv, 1);
    for (const int difficulty : {0, 1, 2}) {
        game.world.difficulty = difficulty;
        EXPECT_EQ(player.lifeline().type, difficulty == 0 ? -1 : Harvester);
        EXPECT_EQ(player.canAfford(300), difficulty == 0);
    }
}

// A side that has lost its yard pays for a new base vehicle before it pays for soldiers, unless enemies
// stand in its base.
TEST(ComputerPlayer, SavesForABaseVehicle) {
    Data rules;
    for (const int type : {Tank, Mcv}) rules.templates.unit(type).builtAt = Factory;
    rules.templates.unit(Mcv).cost = 2000;
    Game game(64, 64, 1, rules);
    game.building(0, Factory, 10, 10);
    game.unit(0, Tank, 20, 20);
    Side& own = game.world.sides[0];
    own.techLevel = 9;
    game.world.updateIcons(0);
    game.world.aiDefaults(0);
    AiController player(game.world, 0);
    player.set(mind::rebuildMcv, 1);
    player.set(mind::unitReserve, 0);
    player.set(mind::unitWeights, 0, Mcv);
    const auto chosen = [&](int credits, int type) {
        own.credits = credits;
        for (int i = 0; i < 100; ++i) {
            const int best = player.findBestUnitToBuild();
            if (best == type && player.canBuildUnit(best)) return true;
        }
        return false;
    };
    ASSERT_TRUE(chosen(2000, Mcv));
    EXPECT_FALSE(chosen(1999, Tank));
    EXPECT_TRUE(chosen(2400, Tank));
    player.set(mind::areaEnemySeen, 1);
    EXPECT_TRUE(chosen(1999, Tank));
}

TEST(ComputerPlayer, GivesUpASiteWhereNothingIsMade) {
    Keeper keeper;
    keeper.wake();
    AiController player(keeper.game.world, 0);
    player.set(mind::siteActive, 1);
    for (int check = 1; check <= 21; ++check) {
        EXPECT_EQ(player.get(mind::siteActive), 1) << check;
        keeper.run(16);
    }
    EXPECT_EQ(player.get(mind::siteActive), 0);
}

// A mission that has a side sell its base means all of it, however rich the side is.
TEST(ComputerPlayer, SellsItsWholeBaseWhenAMissionSaysSo) {
    Data rules;
    rules.templates.unit(Tank).builtAt = Factory;
    Game game(64, 64, 1, rules);
    for (const auto& [type, x] : {std::pair{Yard, 10}, {PowerPlant, 20}, {Factory, 30}})
        game.building(0, type, x, 10);
    Side& own = game.world.sides[0];
    own.techLevel = 9;
    own.credits = 20000;
    game.world.updateIcons(0);
    game.world.aiDefaults(0);
    game.world.ai[0][1] = 1;
    game.world.aiActivate(0);
    AiController(game.world, 0).set(mind::sellOffMode, 1);
    game.run(1000);
    EXPECT_EQ(own.first(SlotKind::Building), -1);
}

// What was ordered without a credit stands still until it is ordered again.
TEST(ComputerPlayer, GoesOnBuildingOnceThereIsMoney) {
    Keeper keeper;
    keeper.wake();
    AiController(keeper.game.world, 0).set(mind::siteActive, 1);
    keeper.own.buildingSlot.type = PowerPlant;
    keeper.own.buildingSlot.onHold = 1;
    keeper.run(16);
    EXPECT_FALSE(keeper.own.buildingSlot.onHold);
}

// What was put aside, and whose site has been given up, makes room for the next building.
TEST(ComputerPlayer, ClearsTheYardOfWhatHasNoSite) {
    Keeper keeper;
    keeper.wake();
    keeper.own.buildingSlot.type = PowerPlant;
    keeper.own.buildingSlot.onHold = 1;
    keeper.run(32);
    EXPECT_EQ(keeper.own.buildingSlot.type, -1);
}

// A finished building without a place makes room for others.
TEST(ComputerPlayer, GivesUpABuildingThatHasNoPlaceAnyMore) {
    Keeper keeper;
    keeper.wake();
    AiController player(keeper.game.world, 0);
    player.set(mind::siteActive, 1);
    player.set(mind::siteType, PowerPlant);
    keeper.own.buildingSlot.type = PowerPlant;
    keeper.own.buildingSlot.progress = kProgressDone;
    for (Cell& cell : keeper.game.world.cells) cell.flags = 0;
    keeper.run(1000);
    EXPECT_EQ(keeper.own.buildingSlot.type, -1);
}

// Where the last slab cannot be laid, the building itself comes next.
TEST(ComputerPlayer, BuildsWithoutTheLastSlab) {
    Keeper keeper;
    keeper.wake();
    AiController player(keeper.game.world, 0);
    player.set(mind::siteX, 20);
    player.set(mind::siteY, 20);
    player.set(mind::sitePieces, 1);
    for (Cell& cell : keeper.game.world.cells) cell.flags = 0;
    player.placePiece();
    EXPECT_EQ(player.get(mind::sitePieces), 0);
    EXPECT_EQ(player.get(mind::nextPieceWanted), 1);
}

// The easiest opponent trains slowly, but not while it has money to spare; and nobody who rests in the
// factory's door keeps it shut.
TEST(ComputerPlayer, LeavesNoMoneyLying) {
    for (const bool rich : {false, true}) {
        Data rules;
        rules.templates.unit(Tank).builtAt = Factory;
        Game game(64, 64, 1, rules);
        game.building(0, Factory, 10, 10);
        Side& own = game.world.sides[0];
        own.techLevel = 9;
        own.credits = rich ? 5000 : 1500;
        game.world.updateIcons(0);
        int x = 0, y = 0, toX = 0, toY = 0;
        ASSERT_TRUE(game.world.findUnitExitBuilding(Tank, 0, x, y, toX, toY, true));
        game.unit(0, Tank, x, y);
        game.world.skirmish = 1;
        game.world.difficulty = 0;
        game.world.aiDefaults(0);
        AiController player(game.world, 0);
        player.set(mind::unitReserve, 0);
        player.set(mind::unitBuildInterval, 50);
        for (int i = 0; i < 200; ++i) {
            player.doBuildUnits();
            game.run(1);
        }
        EXPECT_EQ(own.unitSlots[0].type, rich ? Tank : -1);
    }
}

// Side 0 has 15 tanks from this cell on, who are to attack side 1.
void gatherArmy(Game& game, int x, int y) {
    game.world.aiDefaults(0);
    AiController player(game.world, 0);
    player.set(mind::attackSide, 1);
    player.set(mind::attackSideTimer, 1000);
    player.set(mind::newUnitsGroup, 2);
    player.set(mind::trackBaseAreas, 0);
    player.set(2, group::InUse, 1);
    for (int i = 0; i < 15; ++i) game.at(0, game.unit(0, Tank, x + i % 5, y + i / 5)).group = 2;
}

// An army of full size marches; its turn comes every 32 ticks, and the start costs one draw.
TEST(ComputerPlayer, ModernArmyMarchesWhenItHasGathered) {
    Game game;
    game.world.modernAi = 1;
    game.world.difficulty = 0;
    game.building(0, Yard, 5, 5);
    game.building(1, Yard, 55, 55);
    gatherArmy(game, 10, 10);
    game.world.ai[0][1] = 1;

    ModernAiState& army = game.world.modernArmies[0];
    for (int turn = 0; turn < 60 && army.phase < 2; ++turn) {
        const u32 seed = game.world.seed;
        game.world.modernAiUpdate(0);
        EXPECT_EQ(game.world.seed, army.phase < 2 ? seed : seed * 214013u + 2531011u);
        if (army.phase == 2) break;
        const auto before = army.phase;
        ++game.world.ticks;
        game.world.modernAiUpdate(0); // not its turn
        EXPECT_EQ(army.phase, before);
        --game.world.ticks;
        game.world.ai[0][1] = 0; // the rest of the computer player stays out of it
        game.run(32);
        game.world.ai[0][1] = 1;
    }
    EXPECT_EQ(army.phase, 2);
    EXPECT_EQ(army.marchSize, 15);
    EXPECT_EQ(army.waves, 1);
}

// Where bases lie close together the army marches all the same, and beaten enemies of whom only walls are
// left hold up nobody.
TEST(ComputerPlayer, ModernArmyNeedsNoDistance) {
    Game game;
    game.world.modernAi = 1;
    game.world.difficulty = 0;
    game.building(0, Yard, 5, 5);
    game.building(1, Wall, 12, 30);
    game.building(2, Yard, 26, 5);
    gatherArmy(game, 8, 10);
    const ModernAiState& army = game.world.modernArmies[0];
    for (int turn = 0; turn < 60 && army.waves == 0; ++turn) {
        game.world.ai[0][1] = 1;
        game.world.modernAiUpdate(0);
        game.world.ai[0][1] = 0;
        game.run(32);
    }
    EXPECT_EQ(army.targetSide, 2);
    EXPECT_EQ(army.waves, 1);
}

// On tight ground the small buildings leave a place for the factory that makes harvesters.
TEST(ComputerPlayer, FindsRoomForItsFactories) {
    int found = 0;
    for (const int game : {0, 1, 2, 3}) {
        const auto world = computerSkirmish(
            {.map = game % 2 ? "LAKE.MAP" : "WILD.MAP", .seed = static_cast<u32>(1 + game / 2)});
        const int group = world->unitTemplate(world->special(Special::HarvesterType)).builtAt;
        for (int tick = 0; tick < 8000; ++tick) {
            world->tick();
            world->messages.clear();
        }
        for (const int side : {0, 1}) found += world->sides[side].groupCount[group] != 0;
    }
    EXPECT_GE(found, 7);
}

// An army that waits at home answers when something there is shot at beyond its sight.
TEST(ComputerPlayer, ModernArmyDefendsItsBase) {
    Game game;
    game.world.modernAi = 1;
    const int yard = game.building(0, Yard, 20, 20);
    game.world.aiDefaults(0);
    game.world.ai[0][1] = 1;
    game.world.aiActivate(0);
    for (int i = 0; i < 3; ++i) game.unit(0, Tank, 6, 18 + 2 * i);
    const int attacker = game.unit(1, Tank, 26, 20);
    game.world.orderAttackBuilding(1, attacker, 0, yard);
    const auto answered = [&] {
        for (const Unit& unit : liveUnits(game.world.sides[0])) {
            if (unit.state == UnitState::AttackUnit && static_cast<int>(unit.targetSlot) == attacker)
                return true;
        }
        return false;
    };
    int tick = 0;
    for (; tick < 500 && !answered(); ++tick) game.run(1);
    EXPECT_LT(tick, 500);
}

// But it follows nobody who has fled, to where others may wait for it.
TEST(ComputerPlayer, ModernArmyIsNotLuredAway) {
    Game game(110, 40);
    game.world.modernAi = 1;
    const int yard = game.building(0, Yard, 10, 20);
    game.building(1, Yard, 100, 20);
    game.world.aiDefaults(0);
    game.world.ai[0][1] = 1;
    game.world.aiActivate(0);
    for (int i = 0; i < 3; ++i) game.unit(0, Tank, 12, 14 + 6 * i);
    const int raider = game.unit(1, Tank, 17, 20);
    game.at(1, raider).health = 100000;
    game.world.orderAttackBuilding(1, raider, 0, yard);
    game.run(250);
    game.world.orderMove(1, raider, 90, 20);
    game.run(1500);
    for (const Unit& unit : liveUnits(game.world.sides[0])) EXPECT_LT(unit.cellX, 40);
}

// An engineer harms nobody until it has entered the yard. Those who stand about stop it before.
TEST(ComputerPlayer, StopsWhoWantsToEnterItsYard) {
    Game game;
    const int yard = game.building(0, Yard, 20, 20);
    game.world.aiDefaults(0);
    game.world.ai[0][1] = 1;
    game.world.aiActivate(0);
    for (int i = 0; i < 8; ++i) game.unit(0, Infantry, 12 + i % 2, 12 + 2 * i);
    game.run(1000);
    const int engineer = game.unit(1, Engineer, 50, 20);
    game.world.orderAttackBuilding(1, engineer, 0, yard);
    game.run(3000);
    EXPECT_NE(game.world.sides[0].primary[0], kNoSlot);
    EXPECT_EQ(game.world.sides[1].unitsLost, 1);
}

// Without an enemy it attacks nobody, whatever the luck of its draws.
TEST(ComputerPlayer, AttacksNoFriend) {
    Game game;
    game.building(0, Yard, 20, 20);
    game.building(1, Yard, 40, 20);
    game.world.aiDefaults(0);
    game.world.ai[0][1] = 1;
    game.world.aiActivate(0);
    game.world.alliance = {};
    AiController player(game.world, 0);
    for (int i = 0; i < 50; ++i) EXPECT_EQ(player.recalculateSideToAttack(), 255);
    game.world.alliance[0][1] = 1;
    EXPECT_EQ(player.bestSideToAttack(), 1);
}

// What a mission sends a computer player guards where it lands, attacks, or goes home, as the event says.
TEST(ComputerPlayer, TellsReinforcementsWhatTheMissionSays) {
    enum { Guard, Attack, GoHome, Silent = 4 };
    for (const bool modernArmy : {false, true}) {
        for (const bool extended : {false, true}) {
            for (const int task : {Guard, Attack, GoHome, Silent}) {
                Game game;
                World& world = game.world;
                game.building(0, Yard, 50, 50);
                game.building(1, Yard, 5, 5);
                world.modernAi = modernArmy;
                world.aiDefaults(1);
                world.ai[1][1] = 1;
                world.aiActivate(1);
                // The first delivery stays, whatever the next one is told.
                const auto delivery = [&](int number, int x, int order) {
                    const int tag = extended ? 7 : 0;
                    return event({.kind = 0,
                                  .when = {number},
                                  .x = {x},
                                  .y = {30},
                                  .v = {3, 1, tag, 0, order},
                                  .data = {Tank, Tank, Tank}});
                };
                (extended ? loadExtended : loadClassic)(
                    world,
                    {condition({.kind = 3, .a = 10, .p5 = 2}), condition({.kind = 3, .a = 1000, .p5 = 2})},
                    {delivery(0, 10, Guard), delivery(1, 30, task)});
                game.run(2500);
                const auto near = [&](int x, int y, int cells) {
                    int count = 0;
                    for (const Unit& unit : liveUnits(world.sides[1]))
                        count += cellsApart(unit.cellX, unit.cellY, x, y) <= cells;
                    return count;
                };
                const auto what = std::format("{} {} {}", modernArmy, extended, task);
                EXPECT_EQ(near(10, 30, 3), 3) << what;
                EXPECT_EQ(near(30, 30, 3), task == Guard || task == Silent ? 3 : 0) << what;
                EXPECT_EQ(near(50, 50, 7), task == Attack ? 3 : 0) << what;
                EXPECT_EQ(near(5, 5, 7), task == GoHome ? 3 : 0) << what;
            }
        }
    }
}

// Attackers whose target was captured by somebody else go on with the next one, and an engineer who has got
// among hunters is sent at a building.
TEST(ComputerPlayer, LeavesNobodyStandingInAnEnemysBase) {
    for (const int type : {Tank, Engineer}) {
        Game game;
        game.building(0, Yard, 5, 5);
        game.building(1, Yard, 50, 50);
        game.world.aiDefaults(0);
        game.world.ai[0][1] = 1;
        game.world.aiActivate(0);
        AiController player(game.world, 0);
        Unit& unit = game.at(0, game.unit(0, type, 40, 40));
        if (type == Engineer) game.unit(1, Harvester, 44, 40); // what the hunters are after
        unit.group = 5;
        player.huntMode(5, true);
        if (type == Tank) player.set(5, group::Task, task::AttackBuilding);
        player.set(5, group::Status, status::Attacking);
        player.set(5, group::TargetSide, 1);
        player.set(5, group::Strength, player.groupStrength(5, task::Hunt));
        player.set(5, group::InitialStrength, player.get(5, group::Strength));
        int tick = 0;
        for (; tick < 1000 && !attacksObject(unit); ++tick) game.run(1);
        EXPECT_LT(tick, 1000) << type;
    }
}
