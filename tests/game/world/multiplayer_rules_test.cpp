/*
 * Checks what the world does once several people or teams play: whose view is kept apart, which
 * orders the rules let through, what a surrender leaves behind, who is hostile to whom and which
 * colours are handed out. The tests set up a fresh Game, call methods of its World directly and
 * run ticks where the outcome needs time. The masks given to setHumanSides hold one bit per side,
 * and the rules begin to count with that call: before it even a cheat is permitted.
 */
#include "game/support/flat_world.h"

#include <gtest/gtest.h>

using namespace testworld;

TEST(HumanSides, HaveViewsOfTheirOwn) {
    Game game;
    game.world.setHumanSides(0x06, false);
    EXPECT_EQ(game.world.localSide, 1);
    EXPECT_TRUE(game.world.shroud[1].empty()) << "the local view lives in the cells";
    ASSERT_EQ(game.world.shroud[2].size(), 64u * 64);
    EXPECT_EQ(game.world.shroud[2][5], 17);
    EXPECT_TRUE(game.world.shroud[3].empty());
    // Zero stands for a cell already seen. The second call has the same mask and must keep the
    // array rather than fill it with 17 again.
    game.world.shroud[2][5] = 0;
    game.world.setHumanSides(0x06, false);
    EXPECT_EQ(game.world.shroud[2][5], 0) << "what was seen stays seen";

    // With an empty mask the local side, here 3, is the one human: 1 << 3 is 0x08.
    Game other(8, 8, 3);
    other.world.setHumanSides(0, false);
    EXPECT_EQ(other.world.humanMask, 0x08);
}

TEST(Rules, DecideWhichOrdersArePermitted) {
    Game game;
    const auto allowed = [&](OrderType type, int side) {
        return game.world.orderAllowed({.type = type, .side = side});
    };
    EXPECT_TRUE(allowed(OrderType::CheatAddCredits, 0)) << "alone, everything is";
    // Bit 0 makes side 0 human, so side 1 in the rows below is a computer side and ModernAi lets
    // it do what side 0 may not.
    game.world.setHumanSides(1, false);
    struct Case {
        u32 rules;
        OrderType type;
        int side;
        bool allowed;
    };
    for (const Case& row : std::initializer_list<Case>{
             {0xffffffff, OrderType::CheatAddCredits, 0, false},
             {0, OrderType::Move, 0, true},
             {0, OrderType::AutoAdd, 0, false},
             {mprule::AutoQueue, OrderType::AutoRemove, 0, true},
             {0, OrderType::SetRallyPoint, 0, false},
             {mprule::RallyPoints, OrderType::SetRallyPoint, 0, true},
             {0, OrderType::AttackMove, 1, false},
             {mprule::ModernAi, OrderType::AttackMove, 0, false},
             {mprule::ModernAi, OrderType::AttackMove, 1, true},
             {mprule::AttackMove, OrderType::AttackMove, 0, true},
         }) {
        game.world.setMpRules(row.rules);
        EXPECT_EQ(allowed(row.type, row.side), row.allowed) << row.rules << " " << static_cast<int>(row.type);
    }
    game.world.setMpRules(mprule::ModernAi);
    game.world.aiTakeover(0);
    EXPECT_TRUE(allowed(OrderType::AttackMove, 0)) << "the computer plays on";
    game.world.setMpRules(0x24);
    EXPECT_EQ(game.world.rallyEnabled, 1);
    EXPECT_EQ(game.world.groupOrderLimit, 0);
    EXPECT_EQ(game.world.modernMovement, 0);
}

// Neither what hangs under a carryall, nor what a transport brings or a factory has just finished, nor a
// gassed vehicle that would come home.
TEST(Surrender, LeavesNobody) {
    Data rules;
    rules.templates.unit(Tank).builtAt = Factory;
    Game game(64, 64, 0, rules);
    World& world = game.world;
    world.skirmish = 1;
    world.setHumanSides(3, false);
    game.building(1, Yard, 50, 50);
    game.unit(0, Carryall, 10, 10);
    const int harvester = game.unit(0, Harvester, 20, 20);
    game.at(0, harvester).destX = 60;
    world.evaluateAllExists();
    world.addToPickupQueue(world.sides[0], game.at(0, harvester),
                           world.pickupQueuePos(world.sides[0], game.at(0, harvester)), 100);
    world.unitAdjustState(game.at(0, harvester), UnitState::AwaitingAirlift);
    // The surrender has to come while the harvester hangs in the air, so the ticks end at the
    // first one that shows it carried.
    for (int tick = 0; tick < 2000 && !(game.at(0, harvester).flags & unit::Carried); ++tick) game.run(1);
    ASSERT_TRUE(game.at(0, harvester).flags & unit::Carried);
    world.queueDelivery(world.sides[0], 30, 30, Tank, 1, 0);
    game.run(16);
    world.queueDelivery(world.sides[0], 30, 30, Tank, 1, 0);
    game.building(0, Factory, 40, 40);
    // One step short of done, so the tank is still in production when the side surrenders and
    // would come out afterwards.
    world.sides[0].unitSlots[0] = {.type = Tank, .progress = kProgressDone - 1};
    Unit& gassed = game.at(1, game.unit(1, Tank, 15, 15));
    gassed.flags |= unit::Deviated;
    gassed.deviateLeft = 2;
    world.surrender(0);
    game.run(2000);
    EXPECT_EQ(world.sides[0].first(SlotKind::Unit), -1);
    EXPECT_EQ(world.gameEndState(1), 1);
}

TEST(Surrender, EndsCaptures) {
    Game game;
    World& world = game.world;
    world.skirmish = 1;
    world.setHumanSides(3, false);
    const int plant = game.building(1, PowerPlant, 30, 30);
    const int engineer = game.unit(0, Engineer, 26, 30);
    world.evaluateAllExists();
    world.orderAttackBuilding(0, engineer, 1, plant);
    for (int tick = 0; tick < 1000 && game.at(0, engineer).state != UnitState::Infiltrating; ++tick)
        game.run(1);
    ASSERT_EQ(game.at(0, engineer).state, UnitState::Infiltrating);
    world.surrender(0);
    game.run(300);
    ASSERT_TRUE(world.building(1, plant));
    EXPECT_FALSE(game.buildingAt(1, plant).flags & building::InfiltratorEntering) << "it could not be sold";
    EXPECT_EQ(world.gameEndState(1), 1);
}

TEST(Teams, AreFriendsAmongThemselves) {
    Game game;
    SkirmishSetup setup;
    setup.players = {{.team = 1}, {.team = 1}};
    setup.aiPlayers = 2;
    // Two human sides come first, so these are the teams of sides 2 and 3. Team 0 is no team: side
    // 3 is hostile to the rest, though not to itself.
    setup.aiTeams = {2, 0};
    game.world.applyTeams(setup, 2);
    EXPECT_FALSE(game.world.hostile(0, 1));
    EXPECT_TRUE(game.world.hostile(0, 2));
    EXPECT_TRUE(game.world.hostile(2, 3));
    EXPECT_TRUE(game.world.hostile(3, 0));
    EXPECT_FALSE(game.world.hostile(3, 3));
}

TEST(Colours, ComputerSidesTakeWhatIsLeft) {
    Game game;
    // Sides 0 and 1 have chosen 1 and 2. Sides 2 to 5 are expected to share out 0, 3, 5 and 6.
    // Side 6 stays at -1, which is why the count stops before it: -1 is no index into taken.
    game.world.assignSkirmishColours({1, 2, -1, -1, -1, -1, -1, -1}, 2);
    std::array<int, 8> taken{};
    for (int side = 0; side < 6; ++side) ++taken[game.world.sideColours[side]];
    EXPECT_EQ(taken, (std::array<int, 8>{1, 1, 1, 1, 0, 1, 1, 0}));
    EXPECT_EQ(game.world.sideColours[6], -1);
}
