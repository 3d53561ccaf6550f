// Who makes way for whom, and that a unit at rest stays at rest.
#include "game/support/flat_world.h"

#include <gtest/gtest.h>

#include <functional>
#include <random>
#include <set>

using namespace testworld;

namespace {

constexpr int kWallHealth = 200;

// The exits are offsets from the corner at which a building is placed, and many tests below rely
// on them for the cells they block. The Factory and the Barracks also get their vehicles here, so
// that a finished slot finds a building to leave by.
Data passingRules() {
    Data rules;
    rules.templates.building(Wall).maxHealth = kWallHealth;
    // The doors lie inside the buildings, in the lower left and the lower right corner.
    auto& left = rules.templates.building(Factory);
    left.buildingClass = 8;
    left.occupiedMask = block(3, 3);
    left.exitY = 2;
    // A Factory at 40, 20 has its door at 40, 22 and sends its vehicles on to 40, 23.
    left.exitToY = 3;
    auto& right = rules.templates.building(Barracks);
    right.occupiedMask = block(3, 2);
    // A Barracks at 10, 7 has its door at 12, 8 and sends its vehicles on to 12, 9.
    right.exitX = right.exitToX = 2;
    right.exitY = 1;
    right.exitToY = 2;
    rules.templates.unit(Tank).builtAt = rules.templates.unit(Harvester).builtAt = Factory;
    rules.templates.unit(Launcher).builtAt = Barracks;
    return rules;
}

// The parameter chooses between classic and modern movement, and whatever is tested with it must
// hold for both. The members are built in the order they are declared: the game needs the rules,
// and world refers into the game.
struct Passing : testing::TestWithParam<bool> {
    const Data rules = passingRules();
    Game game{96, 48, 0, rules};
    World& world = game.world;

    Passing() { world.modernMovement = GetParam(); }
    // Puts a finished unit into the first production slot without the time it takes to build one.
    // The slot is emptied first so that nothing of the last product is left in it.
    void finish(int type) {
        world.sides[0].unitSlots[0] = {};
        world.sides[0].unitSlots[0].type = type;
        world.sides[0].unitSlots[0].progress = kProgressDone;
    }
    bool delivered() const { return world.sides[0].unitSlots[0].type == -1; }
    std::pair<int, int> cellOfUnit(int slot) { return {game.at(0, slot).cellX, game.at(0, slot).cellY}; }
    // Counts a diagonal step as one: 3 cells across and 4 down are 4 away. It looks at side 0, so
    // units of another side need cellsApart.
    int away(int slot, int x, int y) {
        return std::max(std::abs(game.at(0, slot).cellX - x), std::abs(game.at(0, slot).cellY - y));
    }
};

} // namespace

TEST_P(Passing, AFactoryNeverStopsForUnitsLeftAtItsDoor) {
    game.building(0, Factory, 40, 20);
    // Nobody is ordered away, so the tanks pile up round the exit and those already there have to
    // make room. A tank has 600 ticks to get out before the test fails.
    for (int made = 0; made < 150; ++made) {
        finish(Tank);
        game.run(100);
        for (int wait = 0; wait < 500 && !delivered(); ++wait) game.run(1);
        ASSERT_TRUE(delivered()) << made;
    }
}

// Harvesters want past the tanks that stay where they come out, and never step aside for anybody themselves.
TEST_P(Passing, HarvestersGetOutPastParkedTanks) {
    game.building(0, Factory, 40, 20);
    for (int y = 6; y < 10; ++y)
        for (int x = 36; x < 44; ++x) world.cellAt(x, y)->flags |= 2 << cell::SpiceShift;
    for (int made = 0; made < 60; ++made) {
        // Numbers 6, 14, 22 and so on up to 54 are harvesters, seven in all; the field above the
        // factory gives them somewhere to go.
        finish(made % 8 == 6 ? Harvester : Tank);
        game.run(60);
        for (int wait = 0; wait < 500 && !delivered(); ++wait) game.run(1);
        ASSERT_TRUE(delivered()) << made;
    }
}

// Eight full harvesters crowd round one dock. Whoever has waited longest is the next one, wherever it stands.
TEST_P(Passing, NobodyWaitsForEverAtADock) {
    const u32 refinery = static_cast<u32>(game.building(0, Refinery, 20, 20));
    for (int y = 18; y < 28; ++y)
        for (int x = 28; x < 40; ++x) world.cellAt(x, y)->flags |= 4 << cell::SpiceShift;
    std::set<int> waiting;
    // Six stand in the row y = 23 and two in the row below. A harvester keeps its load in
    // cloakCounter, where 7 means full.
    for (int i = 0; i < 8; ++i) {
        const int slot = game.unit(0, Harvester, 18 + i % 6, 23 + i / 6);
        Unit& unit = game.at(0, slot);
        unit.homeSlot = refinery;
        unit.cloakCounter = 7;
        world.unitAdjustState(unit, UnitState::MovingToRefinery);
        waiting.insert(slot);
    }
    for (int tick = 0; tick < 5000 && !waiting.empty(); ++tick) {
        game.run(1);
        std::erase_if(waiting, [&](int slot) { return game.at(0, slot).state == UnitState::UnloadingSpice; });
    }
    EXPECT_TRUE(waiting.empty()) << waiting.size();
}

// With an unarmed enemy it changes places instead, and one that has a weapon drives him off: its home would
// stay the other one for good. No way leads to the nearest of the others.
TEST_P(Passing, AHarvesterWhoseDockAnArmedEnemyHoldsUnloadsElsewhere) {
    for (const auto& [enemy, armed] :
         {std::pair(Tank, false), {Harvester, false}, {Tank, true}, {Mcv, true}}) {
        Data changed = rules;
        // With the weapon of a tank the harvester can drive the enemy off by itself, which is what
        // the last two rows expect.
        if (armed)
            changed.templates.unit(Harvester).primaryWeapon = changed.templates.unit(Tank).primaryWeapon;
        Game fresh{96, 48, 0, changed};
        fresh.world.modernMovement = GetParam();
        const int home = fresh.building(0, Refinery, 20, 20);
        fresh.building(0, Refinery, 32, 20);
        // A ring without a way through shuts in the refinery at 32, 20, so the one at 45, 20 is
        // the nearest that can be reached.
        for (int y = 17; y <= 26; ++y)
            for (int x = 29; x <= 38; ++x)
                if (x == 29 || x == 38 || y == 17 || y == 26) fresh.world.cellAt(x, y)->flags = 0;
        fresh.building(0, Refinery, 45, 20);
        fresh.unit(1, enemy, 21, 22);
        Unit& u = fresh.at(0, fresh.unit(0, Harvester, 25, 25));
        u.homeSlot = static_cast<u32>(home);
        u.cloakCounter = 7;
        fresh.world.unitAdjustState(u, UnitState::MovingToRefinery);
        for (int tick = 0; tick < 2500 && u.state != UnitState::UnloadingSpice; ++tick) {
            fresh.run(1);
            // Both are restored each tick, so that the enemy's fire does not end the test before
            // the harvester has found a dock.
            u.health = 600;
            fresh.buildingAt(0, home).health = 1000;
        }
        EXPECT_EQ(u.state, UnitState::UnloadingSpice) << enemy << armed;
        // A new home is expected in the first row alone, where an armed tank holds the dock and
        // the harvester has no weapon. In the other three it unloads at its old one.
        EXPECT_EQ(u.homeSlot == static_cast<u32>(home), enemy != Tank || armed) << enemy << armed;
    }
}

// Hard by each other, each wants to drive on across the other's way.
TEST(CrossingVehicles, GoOn) {
    for (int aside = 14; aside <= 24; aside += 2) {
        for (int ahead = 14; ahead <= 24; ahead += 2) {
            Game game(40, 40);
            game.world.modernMovement = 1;
            const int right = game.unit(0, Harvester, 19, 19), up = game.unit(1, Harvester, 20, 20);
            Unit &first = game.at(0, right), &second = game.at(1, up);
            first.facing = 8;
            // Positions count 65536 to the pixel and 32 pixels to the cell. The first stands at
            // 633, 631 in cell 19, 19; 14 to 24 pixels more put the second in cell 20, 20, so both
            // stay in the cells they were created in.
            first.x = (20 * 32 - 7) << 16;
            first.y = (20 * 32 - 9) << 16;
            second.x = first.x + (aside << 16);
            second.y = first.y + (ahead << 16);
            game.world.orderMove(0, right, 30, 19);
            game.world.orderMove(1, up, 20, 8);
            game.run(900);
            EXPECT_EQ(first.state, UnitState::Idle) << aside << ", " << ahead;
            EXPECT_EQ(second.state, UnitState::Idle) << aside << ", " << ahead;
        }
    }
}

// They leave beside it, and those who find no way past shoot their way out.
TEST_P(Passing, AnEnemyParkedBeforeTheDoorKeepsNobodyInside) {
    game.building(0, Factory, 40, 20);
    game.unit(1, Mcv, 40, 23);
    finish(Harvester);
    game.run(300);
    EXPECT_FALSE(game.flags(40, 22) & cell::Vehicle);
    // Now the five free neighbours of the door at 40, 22 are taken; the others belong to the
    // factory. The tank has a weapon and the time to use it.
    for (const int x : {39, 41}) game.unit(1, Mcv, x, 23);
    for (const int y : {21, 22}) game.unit(1, Mcv, 39, y);
    finish(Tank);
    game.run(3000);
    EXPECT_FALSE(game.flags(40, 22) & cell::Vehicle);
}

// Nobody changes places with a unit in a door, so those who stand in its way have to leave it.
TEST_P(Passing, GuardsKeepNobodyInADoor) {
    game.building(0, Factory, 40, 20);
    // The tank stands in the door itself, with walls below and guards on the left, so each of the
    // five cells it could go to is taken.
    const int leaving = game.unit(0, Tank, 40, 22);
    for (const auto& [x, y] : {std::pair(39, 23), {40, 23}, {41, 23}}) game.building(0, Wall, x, y);
    for (const int y : {21, 22})
        world.unitAdjustState(game.at(0, game.unit(0, Tank, 39, y)), UnitState::Guarding);
    world.orderMove(0, leaving, 30, 22);
    game.run(2);
    world.pressOnFromHere(game.at(0, leaving));
    game.run(600);
    EXPECT_FALSE(game.flags(40, 22) & cell::Vehicle);
}

// One wants out of the door, the other past it.
TEST_P(Passing, NobodyDrivesBackThroughADoorWhereSomebodyWaits) {
    game.building(0, Barracks, 10, 7);
    game.building(0, PowerPlant, 13, 9);
    game.building(0, Yard, 10, 10);
    game.unit(0, Tank, 11, 9);
    // The launcher will come out to 12, 9. The power plant and the yard leave this tank little
    // room, and its way to 13, 8 touches the door at 12, 8.
    const int before = game.unit(0, Tank, 12, 9);
    world.orderMove(0, before, 13, 8);
    finish(Launcher);
    game.run(300);
    EXPECT_TRUE(delivered());
    EXPECT_FALSE(game.flags(12, 8) & cell::Vehicle);
}

TEST_P(Passing, NobodyWaitsForACarryallInADoor) {
    game.building(0, Factory, 40, 20);
    // 40, 22 is the door, 40, 24 lies clear of the factory. A carryall may be called to the second
    // but not to the first, where waiting would block the exit.
    const int inside = game.unit(0, Harvester, 40, 22), outside = game.unit(0, Harvester, 40, 24);
    EXPECT_FALSE(world.airliftRequestPoint(game.at(0, inside)));
    EXPECT_TRUE(world.airliftRequestPoint(game.at(0, outside)));
    // The dock of a refinery lies one cell right and two down from its corner, here at 51, 22.
    Unit& docked = game.at(0, game.unit(0, Harvester, 51, 22));
    docked.homeSlot = static_cast<u32>(game.building(0, Refinery, 50, 20));
    EXPECT_FALSE(world.airliftRequestPoint(docked)) << "others want to unload";
}

// Sent to a house as well as to free ground.
TEST_P(Passing, ArmedUnitsFromAfarBreakIntoAWalledBase) {
    // The first base is empty and its middle is free ground; the second has a power plant there,
    // so the same order names a cell nobody can enter.
    for (const int top : {2, 26}) {
        for (int y = top; y <= top + 16; ++y)
            for (int x = 70; x <= 86; ++x)
                if (y == top || y == top + 16 || x == 70 || x == 86) game.building(1, Wall, x, y);
        if (top == 26) game.building(1, PowerPlant, 78, top + 8);
        std::vector<int> tanks;
        for (int i = 0; i < 3; ++i) tanks.push_back(game.unit(0, Tank, 6, top + 7 + i));
        for (const int tank : tanks) world.orderMove(0, tank, 78, top + 8);
        game.run(3000);
        for (const int tank : tanks) EXPECT_LE(away(tank, 78, top + 8), 3) << top;
    }
}

// No place outside the walls is near enough to fire from.
TEST_P(Passing, AttackersBreakIntoAWalledBase) {
    // The walls run 12 cells from the target on all four sides. The tanks have to open a gap
    // before they get into range.
    for (int y = 10; y <= 34; ++y)
        for (int x = 60; x <= 84; ++x)
            if (y == 10 || y == 34 || x == 60 || x == 84) game.building(1, Wall, x, y);
    const int target = game.building(1, PowerPlant, 72, 22);
    for (int i = 0; i < 6; ++i) world.orderAttackBuilding(0, game.unit(0, Tank, 40, 18 + i), 1, target);
    game.run(8000);
    EXPECT_FALSE(world.building(1, target));
}

// Nor is anybody safe in there who never stands still.
TEST_P(Passing, AnAttackerBreaksInAfterSomebodyWhoDrives) {
    for (int y = 14; y <= 30; ++y)
        for (int x = 60; x <= 80; ++x)
            if (y == 14 || y == 30 || x == 60 || x == 80) game.building(1, Wall, x, y);
    const int target = game.unit(1, Mcv, 70, 22);
    world.orderAttackUnit(0, game.unit(0, Tank, 40, 22), 1, target);
    for (int leg = 0; leg < 60 && world.unit(1, target); ++leg) {
        world.orderMove(1, target, leg % 2 ? 70 : 74, 22);
        game.run(100);
    }
    EXPECT_FALSE(world.unit(1, target));
}

TEST_P(Passing, WhoFindsNoWayToARepairPadWaitsForOne) {
    const int pad = game.building(0, RepairPad, 40, 20), tank = game.unit(0, Tank, 30, 20);
    // Sets the ring of cells round the pad to the given flags: 0 cuts it off, the saved ground
    // opens it again. The second time the game is already running, so cellChanged has to tell the
    // world of each cell.
    const auto moat = [&](u32 flags) {
        for (int y = 18; y <= 24; ++y)
            for (int x = 38; x <= 44; ++x)
                if (y == 18 || y == 24 || x == 38 || x == 44) {
                    world.cellAt(x, y)->flags = flags;
                    world.cellChanged(*world.cellAt(x, y));
                }
    };
    const u32 ground = world.cellAt(38, 18)->flags;
    moat(0);
    game.at(0, tank).health /= 2;
    const int damaged = game.at(0, tank).health;
    world.sides[0].credits = 10000;
    world.orderRepairUnit(0, tank, pad);
    game.run(1000);
    EXPECT_EQ(game.at(0, tank).health, damaged);
    // No second order is given. The tank has to have kept the first one through 1000 ticks without
    // a way.
    moat(ground);
    game.run(1500);
    EXPECT_GT(game.at(0, tank).health, damaged);
}

// The only way leads past a factory, over the cell where its vehicles come out.
TEST_P(Passing, ThoseWhoMeetInADoorGetPast) {
    game.building(0, Factory, 40, 20);
    // From y = 16 down, what stays open between x = 20 and 60 is one cell wide: the row y = 22 up
    // to the factory door at 40, 22 and the column x = 40 down from it. The two groups go through
    // it in opposite directions and meet on the way.
    for (int y = 16; y < 48; ++y)
        for (int x = 20; x <= 60; ++x)
            if (!(y == 22 && x <= 40) && !(x == 40 && y >= 22) &&
                !(world.cellAt(x, y)->flags & cell::Building))
                world.cellAt(x, y)->flags = 0;
    std::vector<int> in, out;
    for (int i = 0; i < 3; ++i) {
        in.push_back(game.unit(0, Tank, 28 + i, 22));
        out.push_back(game.unit(0, Tank, 40, 32 + i));
    }
    for (const int tank : in) world.orderMove(0, tank, 40, 44);
    for (const int tank : out) world.orderMove(0, tank, 14, 22);
    game.run(4000);
    for (const int tank : in) EXPECT_LE(away(tank, 40, 44), 3);
    for (const int tank : out) EXPECT_LE(away(tank, 14, 22), 3);
}

// Neither can shoot the other out of its way.
TEST_P(Passing, HarvestersOfTwoSidesPassEachOtherInALane) {
    for (int y = 0; y < 48; ++y)
        for (int x = 10; x <= 40; ++x)
            if (y != 20) world.cellAt(x, y)->flags = 0;
    const int east = game.unit(0, Harvester, 6, 20), west = game.unit(1, Harvester, 44, 20);
    world.orderMove(0, east, 44, 22);
    world.orderMove(1, west, 6, 22);
    game.run(2500);
    EXPECT_LE(away(east, 44, 22), 2);
    EXPECT_LE(cellsApart(game.at(1, west).cellX, game.at(1, west).cellY, 6, 22), 2);
}

TEST_P(Passing, WhoWasPushedAsideDoesNotReturnToWhereItWasOnceSent) {
    const int tank = game.unit(0, Tank, 10, 10);
    world.orderMove(0, tank, 60, 10);
    game.run(1500);
    ASSERT_EQ(cellOfUnit(tank), std::pair(60, 10));
    // A script sets it in motion by its fields.
    Unit& u = game.at(0, tank);
    // Changing the fields goes round orderMove, so whatever remembered 60, 10 as the goal is not
    // told. Pushed aside later, the tank must come back to 20, 10.
    u.state = UnitState::Moving;
    u.destX = 20;
    game.run(1500);
    ASSERT_EQ(cellOfUnit(tank), std::pair(20, 10));
    ASSERT_TRUE(world.unitAdjustState(u, UnitState::MovingAway));
    game.run(1000);
    EXPECT_LE(away(tank, 20, 10), 1);
}

TEST_P(Passing, WhoCannotSqueezeBetweenTwoCornersAsksItsNeighbourForRoom) {
    // A tank in a blind alley. Behind the corners of two walls lies a free cell that leads nowhere.
    for (int y = 18; y <= 21; ++y)
        for (int x = 18; x <= 21; ++x)
            if (std::pair(x, y) != std::pair(19, 19) && std::pair(x, y) != std::pair(20, 20) &&
                std::pair(x, y) != std::pair(21, 20))
                game.building(0, Wall, x, y);
    // It stands at 20, 20 and the other tank in the opening at 21, 20. The free cell 19, 19
    // touches its own at a corner, between the walls at 19, 20 and 20, 19.
    const int tank = game.unit(0, Tank, 20, 20);
    game.unit(0, Tank, 21, 20);
    for (int i = 0; i < 20; ++i) {
        // The request comes from nobody in particular. One is enough if the way is cleared at
        // once, but up to 20 are made, 40 ticks apart.
        world.askUnitsOnTileToMoveAway(nullptr, 20, 20);
        game.run(40);
        if (cellOfUnit(tank) != std::pair(20, 20)) return;
    }
    FAIL() << "it still stands there";
}

// Nobody steps aside into a door, so the one in front could only ask the attacker behind it for room.
TEST_P(Passing, AnAttackerGetsOutOfABlindAlleyThroughADoor) {
    game.building(0, Factory, 21, 8); // with its door at 21, 10
    for (int y = 7; y <= 11; ++y)
        for (int x = 19; x <= 20; ++x)
            if (x == 19 || y == 7 || y == 11) world.cellAt(x, y)->flags = 0;
    // The blocked cells leave the strip from 20, 8 to 20, 10 open, beside the factory and its
    // door. The Mcv stands at the door end and the attacker behind it.
    const int attacker = game.unit(0, Devastator, 20, 8);
    game.unit(0, Mcv, 20, 10);
    world.orderAttackTile(0, attacker, 40, 30);
    game.run(6000);
    EXPECT_LE(away(attacker, 40, 30), 12);
}

TEST_P(Passing, RepairedUnitsStayByThePad) {
    const int pad = game.building(0, RepairPad, 15, 20);
    std::vector<int> tanks;
    for (int i = 0; i < 12; ++i) tanks.push_back(game.unit(0, Tank, 20 + i % 4, 20 + i / 4));
    // They are sent far away first, so that there is an old goal to which they might wrongly
    // return after the repair.
    for (const int tank : tanks) world.orderMove(0, tank, 60, 24);
    game.run(1500);
    for (const int tank : tanks) {
        game.at(0, tank).health = 300;
        world.orderRepairUnit(0, tank, pad);
    }
    world.sides[0].credits = 10000;
    game.run(5000);
    for (const int tank : tanks) {
        EXPECT_EQ(game.at(0, tank).health, 400);
        EXPECT_LE(away(tank, 16, 21), 5);
    }
}

// Those who wait shut the pad in on all sides.
TEST_P(Passing, RepairedUnitsLeaveThePadFree) {
    const int pad = game.building(0, RepairPad, 20, 20);
    std::vector<int> vehicles;
    // Seven by seven cells around 21, 21 without the nine of the pad make 40 vehicles in two
    // rings, so those in the inner one have to let others in and out.
    for (int i = 0; i < 49; ++i)
        if (const int x = 18 + i % 7, y = 18 + i / 7; std::max(std::abs(x - 21), std::abs(y - 21)) > 1)
            vehicles.push_back(game.unit(0, i % 3 ? Tank : Harvester, x, y));
    world.sides[0].credits = 100000;
    for (const int vehicle : vehicles) {
        game.at(0, vehicle).health -= 100;
        world.orderRepairUnit(0, vehicle, pad);
    }
    game.run(4000);
    for (const int vehicle : vehicles) {
        const Unit& u = game.at(0, vehicle);
        EXPECT_EQ(u.health, static_cast<int>(world.templateOf(u).maxHealth));
        EXPECT_GT(away(vehicle, 21, 21), 1);
    }
}

TEST_P(Passing, AGuardFlownElsewhereGuardsThere) {
    game.unit(0, Carryall, 5, 5);
    const int tank = game.unit(0, Tank, 10, 30);
    Unit& u = game.at(0, tank);
    ASSERT_TRUE(world.unitAdjustState(u, UnitState::Guarding));
    game.run(200);
    u.destX = 50;
    Side& side = world.sides[0];
    ASSERT_TRUE(world.addToPickupQueue(side, u, world.pickupQueuePos(side, u), 100));
    ASSERT_TRUE(world.unitAdjustState(u, UnitState::AwaitingAirlift));
    game.run(3000);
    EXPECT_EQ(u.state, UnitState::Guarding);
    EXPECT_LE(away(tank, 50, 30), 1);
}

// Taken out of danger by hand, and even by another side, it goes on where it harvested last.
TEST_P(Passing, AHarvesterRemembersItsField) {
    const int refinery = game.building(0, Refinery, 30, 20);
    // The second field, at 34, 30, lies closer to the refinery, so a harvester that forgot where
    // it worked would be drawn there.
    for (const auto& [x, y] : {std::pair(60, 20), {34, 30}})
        for (int i = 0; i < 9; ++i) world.cellAt(x + i % 3, y + i / 3)->flags |= 2u << cell::SpiceShift;
    const int harvester = game.unit(0, Harvester, 61, 21);
    Unit& u = game.at(0, harvester);
    u.homeSlot = static_cast<u32>(refinery);
    game.run(200);
    ASSERT_EQ(u.state, UnitState::Harvesting);
    world.orderMove(0, harvester, 40, 24);
    game.run(30);
    world.orderStop(0, harvester);
    game.run(10);
    world.orderMove(0, harvester, 36, 26);
    game.run(1000);
    world.orderDockAtRefinery(0, harvester, refinery);
    for (int tick = 0; tick < 5000 && u.state != UnitState::MovingToHarvest; ++tick) game.run(1);
    // The far field begins at x = 60 and the near one ends at 36, so 58 or more tells them apart.
    EXPECT_GE(u.destX, 58);
}

TEST_P(Passing, AHarvesterLeavesAFieldThatItCannotGetTo) {
    for (int y = 18; y <= 24; ++y)
        for (int x = 38; x <= 44; ++x) {
            const bool edge = y == 18 || y == 24 || x == 38 || x == 44;
            // The edge is closed and the inside holds spice nobody can reach; the same square 30
            // cells to the right is open and holds spice throughout.
            world.cellAt(x, y)->flags = edge ? 0 : world.cellAt(x, y)->flags | 2u << cell::SpiceShift;
            world.cellAt(x + 30, y)->flags |= 2u << cell::SpiceShift;
        }
    const int harvester = game.unit(0, Harvester, 36, 21);
    world.orderMove(0, harvester, 41, 21);
    game.run(3000);
    EXPECT_GT(game.at(0, harvester).cloakCounter, 0);
}

// The richest cell is taken, so it takes what lies around.
TEST_P(Passing, AHarvesterLoadsBesideATankOnTheField) {
    const int refinery = game.building(0, Refinery, 30, 20);
    // i == 4 is the middle cell 61, 21, richer than the eight around it and taken by the tank. The
    // harvester has to fill up from the others and not set off with less than 7.
    for (int i = 0; i < 9; ++i)
        world.cellAt(60 + i % 3, 20 + i / 3)->flags |= (i == 4 ? 4u : 2u) << cell::SpiceShift;
    game.unit(0, Tank, 61, 21);
    Unit& u = game.at(0, game.unit(0, Harvester, 61, 20));
    u.homeSlot = static_cast<u32>(refinery);
    for (int tick = 0; tick < 2000 && u.state != UnitState::MovingToRefinery; ++tick) game.run(1);
    EXPECT_EQ(u.cloakCounter, 7);
}

// The first one in reach stands in the mouth of a lane, the others behind it.
TEST_P(Passing, AllWhoAttackThroughALaneGetToFire) {
    for (int y = 0; y < 48; ++y)
        for (int x = 10; x <= 40; ++x)
            if (y != 20) world.cellAt(x, y)->flags = 0;
    const int target = game.building(1, Yard, 44, 19);
    std::vector<int> tanks;
    for (int x = 4; x < 9; ++x) tanks.push_back(game.unit(0, Tank, x, 20));
    const int harvester = game.unit(0, Harvester, 42, 19); // comes the other way
    for (const int tank : tanks) world.orderAttackBuilding(0, tank, 1, target);
    world.orderMove(0, harvester, 4, 30);
    std::set<int> fired;
    for (int tick = 0; tick < 4000; ++tick) {
        // Kept whole, the target outlasts the test and the tanks at the back have time to get into
        // range.
        game.buildingAt(1, target).health = 1000;
        game.run(1);
        // sinceFired is small just after a shot, so looking at it every tick catches a tank that
        // fired even once.
        for (const int tank : tanks)
            if (game.at(0, tank).sinceFired < 5) fired.insert(tank);
    }
    EXPECT_EQ(fired.size(), tanks.size());
    EXPECT_LT(game.at(0, harvester).cellX, 10);
}

// Asked again while it still makes way, and with an enemy to shoot at beside it.
TEST_P(Passing, WhoMakesWayRemembersItsOrder) {
    const int target = game.unit(1, Mcv, 60, 20), yard = game.building(1, Yard, 60, 30);
    const int pad = game.building(0, RepairPad, 60, 8);
    const std::function<void(int)> orders[]{
        [&](int tank) { world.orderAttackUnit(0, tank, 1, target); },
        [&](int tank) { world.orderAttackBuilding(0, tank, 1, yard); },
        [&](int tank) { world.orderAttackTile(0, tank, 60, 20); },
        [&](int tank) { world.orderRepairUnit(0, tank, pad); },
    };
    for (int i = 0; i < 4; ++i) {
        const int tank = game.unit(0, Tank, 10, 10 + 6 * i);
        game.unit(1, Mcv, 13, 10 + 6 * i);
        Unit& u = game.at(0, tank);
        u.health = 300;
        orders[i](tank);
        game.run(2);
        const UnitState state = u.state;
        // The second and third requests may meet the tank still in MovingAway. Taking that for the
        // state to return to would lose the order.
        for (int asked = 0; asked < 3; ++asked) {
            world.unitAdjustState(u, UnitState::MovingAway);
            game.run(5);
        }
        game.run(300);
        EXPECT_EQ(u.state, state) << i;
        if (i == 0) {
            EXPECT_EQ(u.targetSlot, static_cast<u32>(target));
        }
        if (i == 1) {
            EXPECT_EQ(u.targetSlot, static_cast<u32>(yard));
        }
        if (i == 2) {
            EXPECT_EQ(u.destX, 60);
        }
    }
}

// Those who wait behind it ask again and again, and each time it would forget how long it has been held up.
TEST_P(Passing, AnAttackerOnItsWayStepsAsideOnlyWhenItGetsNowhere) {
    const int tank = game.unit(0, Tank, 10, 10), behind = game.unit(0, Tank, 9, 10);
    world.orderAttackUnit(0, tank, 1, game.unit(1, Mcv, 80, 10));
    game.run(60);
    Unit& attacker = game.at(0, tank);
    // A tank that still gets on is not to be moved, and its heldUp count has to survive the
    // request. With 40 ticks of standing still the same request is granted.
    attacker.heldUp = 100;
    world.askUnitsOnTileToMoveAway(&game.at(0, behind), attacker.cellX, attacker.cellY);
    EXPECT_EQ(attacker.state, UnitState::AttackUnit);
    EXPECT_EQ(attacker.heldUp, 100);
    attacker.stillTicks = 40;
    world.askUnitsOnTileToMoveAway(&game.at(0, behind), attacker.cellX, attacker.cellY);
    EXPECT_EQ(attacker.state, UnitState::MovingAway);
}

// A long chase costs as much time as a long jam. It is no reason to drive to where the target was.
TEST_P(Passing, WhoIsSentAgainstSomebodyWhoDrivesFollowsHim) {
    const int tank = game.unit(0, Tank, 10, 20), target = game.unit(1, Mcv, 40, 20);
    world.orderAttackUnit(0, tank, 1, target);
    world.orderMove(1, target, 90, 20);
    game.run(60);
    Unit& pursuer = game.at(0, tank);
    pursuer.heldUp = 1000;
    pursuer.health = 100; // its steps no longer keep time with the moments at which it thinks about its way
    for (int tick = 0; tick < 300; ++tick) {
        game.run(1);
        ASSERT_EQ(pursuer.state, UnitState::AttackUnit) << tick;
    }
}

// Its target dies meanwhile, and the enemy gets a new unit far away, in the same slot.
TEST_P(Passing, WhoMakesWayForgetsWhoIsGone) {
    const int tank = game.unit(0, Tank, 10, 10), target = game.unit(1, Mcv, 13, 10);
    world.orderAttackUnit(0, tank, 1, target);
    game.run(30);
    world.unitAdjustState(game.at(0, tank), UnitState::MovingAway);
    world.destroyUnit(game.at(1, target));
    // After 12 ticks the slot of the dead is free again, which the next line relies on: the new
    // Mcv has to get the number that the tank was sent against.
    game.run(12);
    ASSERT_EQ(game.unit(1, Mcv, 80, 40), target);
    game.run(600);
    EXPECT_LE(away(tank, 10, 10), 2);
}

// Whoever has to get past them would wait until they have driven on.
TEST_P(Passing, UnhurtVehiclesSentToARepairPadLeaveItAndStand) {
    const int pad = game.building(0, RepairPad, 20, 20);
    const int tank = game.unit(0, Tank, 10, 21);
    world.orderRepairUnit(0, tank, pad);
    game.run(600);
    EXPECT_EQ(game.at(0, tank).state, UnitState::Idle);
    EXPECT_EQ(game.at(0, tank).modernSpeed, 0);
    // From the middle of the pad at 21, 21 a distance of 1 is still the pad itself, so 2 is the
    // first cell outside it.
    EXPECT_EQ(away(tank, 21, 21), 2);
}

// Each could also go round a house, to the same side as the other.
TEST_P(Passing, TwoWhoMeetBetweenHousesPassAtOnce) {
    // Left, right, top and bottom of blocked rectangles, ends included. The last one closes the
    // left edge of the map over its whole height of 48 cells.
    constexpr int kHouses[][4]{{3, 5, 10, 15}, {6, 8, 10, 11}, {7, 8, 14, 15},   {10, 12, 14, 15},
                               {4, 5, 17, 18}, {7, 9, 17, 19}, {11, 12, 17, 18}, {0, 2, 0, 47}};
    for (const auto& [left, right, top, bottom] : kHouses)
        for (int y = top; y <= bottom; ++y)
            for (int x = left; x <= right; ++x) world.cellAt(x, y)->flags = 0;
    const int down = game.unit(0, Harvester, 7, 12), up = game.unit(0, Harvester, 8, 24);
    world.orderMove(0, up, 7, 12);
    game.run(12);
    world.orderMove(0, down, 8, 29);
    game.run(1000);
    EXPECT_EQ(game.at(0, up).state, UnitState::Idle);
    EXPECT_EQ(game.at(0, down).state, UnitState::Idle);
}

// Whoever waited for a richer cell beside its own could wait for somebody who waits for it.
TEST_P(Passing, HarvestersOnOneFieldAllGetOn) {
    for (const auto& [x, y] : {std::pair(6, 8), {12, 8}, {18, 8}}) game.building(0, Refinery, x, y);
    // Rows are 20 long, a multiple of 4, so the richness from 1 to 4 forms columns, and a cell of
    // 1 to 3 has a richer one on its right.
    for (int i = 0; i < 400; ++i)
        world.cellAt(60 + i % 20, 20 + i / 20)->flags |= (1u + i % 4) << cell::SpiceShift;
    std::vector<int> harvesters;
    for (int i = 0; i < 6; ++i) harvesters.push_back(game.unit(0, Harvester, 50 + i, 14));
    for (const int harvester : harvesters) world.orderMove(0, harvester, 64, 24);
    for (int round = 0; round < 4; ++round) {
        std::vector<std::pair<int, int>> before;
        // Load and column are noted together: a harvester that loads changes the first, one on its
        // way the second. If neither differs after 700 ticks, it counts as stuck.
        for (const int h : harvesters) before.emplace_back(game.at(0, h).cloakCounter, game.at(0, h).cellX);
        game.run(700);
        for (std::size_t i = 0; i < harvesters.size(); ++i) {
            const Unit& u = game.at(0, harvesters[i]);
            EXPECT_NE(before[i], std::pair(int{u.cloakCounter}, u.cellX)) << round << ' ' << i;
        }
    }
}

INSTANTIATE_TEST_SUITE_P(ClassicAndModern, Passing, testing::Bool());

// Two that make room ask each other to do so, if they are let, for ever. Layouts in which it happened.
TEST(ModernVehicles, ComeToRestWhereverTheyMakeRoom) {
    for (const unsigned layout : {364, 632, 830, 893, 1412}) {
        // minstd_rand gives the same numbers on every platform, so the seed fixes the layout. One
        // draw more or less, or another order of them, would make different layouts and lose the
        // ones wanted here.
        std::minstd_rand random(layout);
        const auto pick = [&random](unsigned below) { return static_cast<int>(random() % below); };
        Game game(24, 24);
        game.world.modernMovement = 1;
        for (int y = 0; y < 24; ++y)
            for (int x = 0; x < 24; ++x)
                if ((x != 10 || y != 10) && pick(100) < 35) game.world.cellAt(x, y)->flags = 0;
        std::vector<int> slots;
        const int count = 2 + pick(12);
        for (int tries = 0; tries < 200 && std::ssize(slots) < count; ++tries) {
            const int x = 7 + pick(8), y = 7 + pick(8);
            if ((game.flags(x, y) & cell::Units) || !game.flags(x, y)) continue;
            slots.push_back(game.unit(0, std::array{Tank, Harvester, Mcv, Launcher}[pick(4)], x, y));
            game.at(0, slots.back()).facing = pick(32);
        }
        for (const int slot : slots) game.world.orderMove(0, slot, 10, 10);
        game.run(600);
        for (int round = 0; round < 3; ++round) {
            // Asking about a third of them at random starts the making room afresh; the 5000 ticks
            // afterwards are for it to die down.
            for (const int slot : slots)
                if (pick(3) == 0) game.world.unitAdjustState(game.at(0, slot), UnitState::MovingAway);
            game.run(700);
        }
        game.run(5000);
        for (const int slot : slots) EXPECT_EQ(game.at(0, slot).state, UnitState::Idle) << layout;
    }
}

TEST(ModernVehicles, TwoHarvestersNeverDriveThroughEachOther) {
    for (const auto& [fieldX, fieldY] : {std::pair(20, 38), {30, 20}}) {
        Game game;
        game.world.modernMovement = 1;
        const int refinery = game.building(0, Refinery, 30, 30);
        for (int i = 0; i < 36; ++i)
            game.world.cellAt(fieldX + i % 6, fieldY + i / 6)->flags |= 2u << cell::SpiceShift;
        const int slots[]{game.unit(0, Harvester, 28, 36), game.unit(0, Harvester, 30, 36)};
        const Unit &a = game.at(0, slots[0]), &b = game.at(0, slots[1]);
        for (const int slot : slots) game.at(0, slot).homeSlot = static_cast<u32>(refinery);
        i64 least = 1 << 30;
        for (int tick = 0; tick < 8000; ++tick) {
            game.run(1);
            // The shift turns the distance from 65536ths into whole pixels; a cell has 32 of them.
            // The least over the whole run counts, since a brush may last but a few ticks.
            least = std::min(least, dist16(i64{a.x} - b.x, i64{a.y} - b.y) >> 16);
        }
        EXPECT_GE(least, 18);
        // Two harvesters that stood still would keep apart as well, so they must also have brought
        // in spice.
        EXPECT_GT(game.world.sides[0].spiceHarvested, 4000);
    }
}

TEST(ModernVehicles, UnderWayHaveNotStoodStill) {
    Game game;
    game.world.modernMovement = 1;
    const int tank = game.unit(0, Tank, 10, 10);
    game.world.orderMove(0, tank, 60, 12);
    game.run(200);
    EXPECT_LT(game.at(0, tank).stillTicks, 5);
}

// It stopped where it could fire first, half in the mouth of the lane.
TEST(ModernVehicles, MakeRoomForWhoeverPassesTheEdgeOfTheirCell) {
    Game game;
    game.world.modernMovement = 1;
    for (int y = 5; y < 30; ++y)
        for (int x = 9; x < 30; ++x)
            if (x != 20 && (x != 19 || y != 10)) game.world.cellAt(x, y)->flags = 0;
    const int tank = game.unit(0, Tank, 19, 10), enemy = game.unit(1, Mcv, 19, 7);
    game.at(1, enemy).health = 1 << 20;
    // Moves the tank towards the lower right of its cell, close to the lane at x = 20, without
    // leaving 19, 10.
    game.at(0, tank).x += 14 << 16;
    game.at(0, tank).y += 12 << 16;
    game.world.orderAttackUnit(0, tank, 1, enemy);
    game.run(50);
    const int passer = game.unit(0, Tank, 20, 10);
    game.world.orderMove(0, passer, 20, 25);
    game.run(150);
    EXPECT_GT(game.at(0, passer).cellY, 12);
    EXPECT_EQ(game.at(0, tank).cellX, 19);
    EXPECT_EQ(game.at(0, tank).state, UnitState::AttackUnit);
}

// All three want the cell before the gate from which a friend fires: whoever has it changes places with him.
TEST(ModernVehicles, ThreeBesideAGateDoNotTakeEachOthersTurnForEver) {
    Game game;
    game.world.modernMovement = 1;
    for (int y = 0; y < 40; ++y)
        for (int x = 20; x < 23; ++x)
            if (y != 10) game.world.cellAt(x, y)->flags = 0;
    const int enemy = game.unit(1, Mcv, 23, 12);
    game.at(1, enemy).health = 1 << 24;
    game.world.orderAttackUnit(0, game.unit(0, Tank, 20, 10), 1, enemy);
    // These three cells all touch 19, 10, the one before the gate at 20, 10 where the friend
    // stands.
    const int tanks[]{game.unit(0, Tank, 19, 9), game.unit(0, Tank, 19, 11), game.unit(0, Tank, 18, 10)};
    for (int i = 0; i < 3; ++i) game.world.orderMove(0, tanks[i], 32 + 4 * i, 4 + 8 * i);
    game.run(2);
    // Makes them count as long held up, so the test begins in the middle of the jam instead of
    // waiting for it to build up.
    for (const int tank : tanks) game.at(0, tank).heldUp = 300;
    game.run(600);
    for (const int tank : tanks) EXPECT_GT(game.at(0, tank).cellX, 22);
}

TEST(ModernVehicles, FollowASlowerOneWithoutStopping) {
    Data rules;
    // Multiplied before it is divided, as 8 / 10 alone would be 0 in whole numbers. The one ahead
    // drives at four fifths of the other's speed.
    rules.templates.unit(Deviator).speed = rules.templates.unit(Launcher).speed * 8 / 10;
    Game game(64, 64, 0, rules);
    game.world.modernMovement = true;
    const int slow = game.unit(0, Deviator, 7, 10), fast = game.unit(0, Launcher, 5, 10);
    game.world.orderMove(0, slow, 60, 10);
    game.run(20);
    game.world.orderMove(0, fast, 62, 10);
    // Time for the launcher to close the gap. In the 400 ticks after that it has to slow down
    // without once coming to a halt.
    game.run(300);
    for (int tick = 0; tick < 400; ++tick) {
        game.run(1);
        ASSERT_GT(game.at(0, fast).modernSpeed, 0) << tick;
    }
}
