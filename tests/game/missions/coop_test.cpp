// Missions for two: what is offered, and a partner's base in the running game.
#include "game/computer/ai_controller.h"
#include "game/computer/skirmish.h"
#include "game/missions/coop.h"
#include "game/saves/mp_start.h"
#include "game/saves/mp_world.h"
#include "game/saves/world_state.h"
#include "game/support/mission_script.h"

#include <gtest/gtest.h>

using namespace testworld;

namespace {

// Copies four bytes from the given offset in the side's ai data, which memcpy may do even where no
// i32 object lies. The caller keeps all four inside the data.
i32 aiNumber(const World& world, int side, std::size_t at) {
    i32 value;
    std::memcpy(&value, &world.ai[side][at], sizeof value);
    return value;
}

void setAiNumber(World& world, int side, std::size_t at, i32 value) {
    std::memcpy(&world.ai[side][at], &value, sizeof value);
}

// A flat mission: a base in one corner, an enemy far away.
struct Mission : testing::Test {
    // Declared before world, which refers into it: members are initialised in the order of
    // declaration.
    Game game{96, 96};
    World& world = game.world;
    vyr::formats::MisFile file;

    Mission() {
        file.house = {0, 1, 2, 3, 4, 5, 6, 7};
        // 1 stands for enemies and 0 for allies, so no side starts with a friend.
        for (auto& row : file.alliance) row.fill(1);
        game.building(0, Yard, 10, 10);
        game.unit(0, Tank, 14, 14);
        game.building(1, Yard, 85, 85);
    }
    // Analyses the world and the file afresh at each call, so a test can change either and ask
    // again.
    CoopPlan plan() const { return analyseCoopMission(world, file, nullptr); }
};

} // namespace

TEST_F(Mission, OffersAPartnerABaseOfHisOwn) {
    const CoopPlan offered = plan();
    EXPECT_TRUE(offered.ownBaseOffered);
    // Sides 0 and 1 have pieces on the map, which makes 2 the first free one.
    EXPECT_EQ(offered.partnerSide, 2);
    EXPECT_EQ(offered.allySide, -1);
    EXPECT_EQ(bestCoopMode(offered), CoopMode::OwnBase);
    EXPECT_GE(offered.spawnDistance, 7);
    EXPECT_GE(offered.enemyDistance, 12);
    const std::string text = coopPlanIni("V1V1", offered);
    EXPECT_TRUE(
        text.starts_with("[V1V1]\nMissionSide=0\nMissionHouse=0\nModes=Shared,OwnBase\nDefault=OwnBase\n"
                         "AllyReason=No allied side in this mission\nPartnerSide=2\n"))
        << text;

    // The alliance is entered in both directions. With one tank side 3 does not count as an ally
    // yet; the second tank tips the choice from OwnBase to Ally.
    file.alliance[0][3] = file.alliance[3][0] = 0;
    game.unit(3, Tank, 40, 10);
    EXPECT_EQ(plan().allySide, -1) << "one unit is no ally";
    game.unit(3, Tank, 42, 10);
    EXPECT_EQ(plan().mode, CoopMode::Ally);
    EXPECT_EQ(plan().allySide, 3);
}

TEST_F(Mission, SaysWhyABaseIsNotOffered) {
    // The reason is the last line of the text, so everything from its key onwards is compared.
    // Were the key absent, find would return npos and substr would throw.
    const auto ending = [](const CoopPlan& plan) {
        const std::string text = coopPlanIni("x", plan);
        return text.substr(text.find("OwnBaseReason="));
    };
    // One tank for each of the sides 2 to 7, in rows 64 to 74, leaves no side for a partner.
    for (int side = 2; side < kSides; ++side) game.unit(side, Tank, 80, 60 + 2 * side);
    EXPECT_EQ(ending(plan()), "OwnBaseReason=All eight sides are used by this mission\n");

    file.conditions = {condition({.kind = 8, .c = 5000}), condition({.kind = 9})};
    file.events = {event({.kind = 19, .when = {0}, .v = {0, 1}, .value = 1}),
                   event({.kind = 10, .when = {1}})};
    // The sides are still all taken here, so a spice goal is reported ahead of that.
    EXPECT_EQ(plan().ownBaseReason, CoopReason::SpiceGoal);
    // The conditions stay in the file: without an event that uses them they make no goal.
    file.events.clear();

    // Now room to build is lacking as well, yet the taken sides are still the reason given.
    game.ground(kSandGround);
    EXPECT_EQ(plan().ownBaseReason, CoopReason::AllSidesUsed);
    // This world has free sides, so the lack of room is what remains to be reported.
    Game rockless(64, 64);
    rockless.ground(kSandGround);
    rockless.building(0, Yard, 10, 10);
    EXPECT_EQ(
        ending(analyseCoopMission(rockless.world, file, nullptr)),
        "OwnBaseReason=Not enough free buildable space on this map for a second base (largest safe area 0 "
        "cells, needs 36)\n");
    Game baseless;
    baseless.unit(0, Tank, 10, 10);
    EXPECT_EQ(analyseCoopMission(baseless.world, file, nullptr).ownBaseReason, CoopReason::NoBase);
}

TEST_F(Mission, APartnersBaseCountsForTheMission) {
    loadClassic(world, {condition({.kind = 5, .side = 0})}, {event({.kind = 11, .when = {0}})});
    world.ai[1][1] = 1;
    // These values must be in place before applyMpCampaign adjusts them. 1000 comes out as 667,
    // two thirds rounded, while 1 stays 1 instead of falling to 0. The 15 below grows to 18 and
    // the 3 credits to 4.
    setAiNumber(world, 1, 7468, 1000);
    setAiNumber(world, 1, 3880, 1);
    world.ai[1][3901] = 15;
    world.sides[1].credits = 3;
    // The partner is paid from this amount: side 2 holds 4000 credits afterwards.
    world.sides[0].startCredits = 4000;
    MpStart start;
    start.mission = "V1V1";
    start.missionSide = 0;
    start.coopMode = 2;
    start.players.resize(2);
    start.players[0].side = 0;
    start.players[1].side = 2;
    start.players[1].house = 4;
    start.players[1].colour = 6;
    start.partnerSpawnX = start.partnerSpawnY = 30;
    applyMpCampaign(world, start, nullptr);

    EXPECT_EQ(aiNumber(world, 1, 7468), 667);
    EXPECT_EQ(aiNumber(world, 1, 3880), 1);
    EXPECT_EQ(world.ai[1][3901], 18);
    EXPECT_EQ(world.sides[1].credits, 4);
    EXPECT_EQ(world.sides[2].credits, 4000);
    EXPECT_EQ(world.sides[2].house, 0) << "houses that are not free to choose become the first";
    EXPECT_EQ(world.sideColours[2], 6);
    EXPECT_FALSE(world.hostile(0, 2));
    EXPECT_TRUE(world.hostile(2, 1));

    const int mcv = world.sides[2].first(SlotKind::Unit);
    ASSERT_GE(mcv, 0);
    ASSERT_EQ(world.kindOf(game.at(2, mcv)), kind::Mcv);
    // The switch for side 1's computer player goes off before the long runs, so that the outcome
    // hangs on the destroyBuilding calls below.
    world.ai[1][1] = 0;
    ASSERT_TRUE(world.orderDeploy(2, mcv));
    game.run(200);
    ASSERT_EQ(world.sides[2].groupCount[Yard], 1);
    // The condition names side 0 alone, but partners are judged together: losing this base must
    // not end the game while side 2 has its yard.
    for (Building& building : liveBuildings(world.sides[0])) world.destroyBuilding(building, true);
    game.run(300);
    EXPECT_FALSE(world.hasBuildings[0]);
    EXPECT_EQ(world.gameEndState(0), 0) << "the partner's base still stands";
    for (Building& building : liveBuildings(world.sides[2])) world.destroyBuilding(building, true);
    game.run(300);
    EXPECT_EQ(world.gameEndState(0), 2);
    EXPECT_EQ(world.gameEndState(2), 2) << "partners lose together";
}

TEST_F(Mission, APartnerGetsWhatTheScriptGives) {
    world.coopAddPartner({.partnerSide = 2, .missionSide = 0, .spawnX = 40, .spawnY = 40});
    // Bit n stands for side n, so 0b101 makes sides 0 and 2 human.
    world.setHumanSides(0b101, true);
    // Neither event waits for a condition, so one tick is enough for both. Cell 1,1 is far from
    // the partner's spawn at 40,40, so its being uncovered is the work of the script.
    loadExtended(world, {}, {event({.kind = 14, .flags = 1}), event({.kind = 9, .value = 8, .flags = 1})});
    game.run(1);
    EXPECT_EQ(world.shroudOf(2, 1, 1), 0) << "the whole map";
    EXPECT_EQ(world.sides[2].techLevel, 8);
}

TEST_F(Mission, TheComputerPlaysOnForWhoeverLeaves) {
    world.sides[0].startCredits = world.sides[0].credits = 5000;
    world.coopAddPartner({.partnerSide = 2, .missionSide = 0, .spawnX = 40, .spawnY = 40});
    world.setHumanSides(0b101, false);
    game.building(2, Yard, 36, 36);
    const int tank = game.unit(2, Tank, 44, 44);
    game.at(2, tank).flags |= unit::Delivered; // by air, long ago
    ASSERT_TRUE(world.captureBuilding(1, 2, game.building(1, Silo, 50, 36)));
    game.run(1);
    for (const int side : {0, 2}) {
        for (const int type : {ConcreteSlab, PowerPlant}) world.sides[side].templateAvailable[type] = 1;
        world.updateIcons(side);
        world.buildingPick(world.sides[side], PowerPlant); // begun by the player, and in nobody's way
        world.aiTakeover(side);
    }
    game.run(4000);
    // Exactly one plant: the one begun before the takeover must neither block the computer nor
    // lead to a second.
    for (const int side : {0, 2}) EXPECT_EQ(world.sides[side].groupCount[PowerPlant], 1) << side;
    EXPECT_EQ(world.sides[2].groupCount[Silo], 1) << "what he captured stays his";
    const AiController partner(world, 2);
    const int task = partner.get(game.at(2, tank).group, group::Task);
    EXPECT_TRUE(task != task::First && task != task::Delivery) << "his army neither guards nor waits";
}

// Two peers play a mission of the sample game; each looks at his own side and selects his own units.
TEST(SlowCoop, PeersStayAlike) {
    const SampleRules& data = SampleRules::get();
    const auto map = vyr::formats::loadMap(kSampleData + "Missions/M4V1.MAP");
    const auto mission = vyr::formats::loadMis(kSampleData + "Missions/_M4V1.MIS");
    const Rules rules{.templates = &data.templates,
                      .terrainSpeeds = &data.speeds,
                      .warheads = &data.armour,
                      .gameRules = &data.vars};
    // The position in house is the side number, so this finds the side that plays house 1. The
    // mission must have one, or the result is one past the last side.
    const auto side = static_cast<int>(std::ranges::find(mission.house, 1) - mission.house.begin());
    World first(map, mission, data.attributes, data.codes, rules, side, -1, 1);
    const CoopPlan plan = analyseCoopMission(first, mission, nullptr);
    ASSERT_TRUE(plan.ownBaseOffered) << coopPlanIni("M4V1", plan);
    MpStart start;
    start.mission = "M4V1";
    start.missionSide = side;
    start.coopMode = 2;
    start.rules = mprule::ModernMovement | mprule::AttackMove;
    start.players.resize(2);
    start.players[0].side = side;
    start.players[1].side = plan.partnerSide;
    start.partnerSpawnX = plan.spawnX;
    start.partnerSpawnY = plan.spawnY;
    applyMpCampaign(first, start, &data.techPos);
    // Copied after the whole set-up, so both peers start from the same state and differ only in
    // the viewSide set next.
    World second = first;
    first.viewSide = side;
    second.viewSide = plan.partnerSide;

    const std::array peers{&first, &second};
    for (int tick = 0; tick < 10000; ++tick) {
        // The orders are made once, from the first world, and handed to both peers. On ticks that
        // are not a multiple of 50 the list stays empty.
        std::vector<Order> orders;
        if (tick % 50 == 0) {
            for (const int player : {side, plan.partnerSide})
                for (const Unit& unit : liveUnits(first.sides[player])) {
                    // An MCV deploys instead of moving, which can give the partner the buildings
                    // that the last check asks for.
                    const bool settles = first.kindOf(unit) == kind::Mcv;
                    // The remainder keeps the target on the map, and slot and tick spread the
                    // units out: slot 3 at tick 100 heads for 23,16 if the map is larger than
                    // that.
                    orders.push_back({.type = settles ? OrderType::Deploy : OrderType::Move,
                                      .side = player,
                                      .slot = static_cast<i32>(unit.slot),
                                      .x = static_cast<i32>(unit.slot * 7 + tick / 50) % first.width,
                                      .y = static_cast<i32>(unit.slot * 5 + tick / 70) % first.height});
                }
        }
        for (World* peer : peers) {
            // Selection belongs to one peer's screen, so it is made to differ on purpose and must
            // not reach the hash. About a third is selected: slot 4 at tick 200 gives 6, which
            // divides by 3.
            for (Unit& unit : liveUnits(peer->sides[peer->viewSide]))
                unit.selected = (tick / 100 + unit.slot) % 3 == 0;
            runMpTick(*peer, {}, orders);
        }
        if (tick % 100 == 0) {
            // Stops at the first difference, which then arose within the last hundred ticks.
            ASSERT_EQ(worldSyncHash(first), worldSyncHash(second)) << tick;
        }
    }
    // Equal hashes would prove little if nothing had happened, so the partner must have a base by
    // now.
    EXPECT_GT(first.sides[plan.partnerSide].buildingCount, 0);
}
