/*
 * Sets off blasts through World::damageTiles, without a bullet in flight, and mostly reads the
 * results at once: health, deaths, kill counts, alliances and cell flags. Each test has a Game of
 * its own, and within a test the effects of blasts add up, so their order matters. Ticks run just
 * where a converted vehicle has to wait for its way home.
 */
#include "game/support/flat_world.h"

#include <gtest/gtest.h>

using namespace testworld;

namespace {

// The x and y are whole pixels, while unit positions are 16.16 fixed point and go through pixelOf
// first. Gas alone sets the last argument.
void blast(Game& game, int x, int y, int weapon, int attacker, int attackerSlot = kNoSlot,
           vyr::game::i32 height = 0) {
    game.world.damageTiles(x, y, height, weapon, attacker, attackerSlot, weapon == Gas);
}

} // namespace

TEST(Blasts, WeakenWithDistance) {
    Game game;
    const Unit& tank = game.at(1, game.unit(1, Tank, 10, 10)); // its middle is at 336, 336
    struct Case {
        int x, health;
    };
    int health = 400;
    // Damage falls evenly to nothing over 24 pixels: 60 at the middle, 60 * 12 / 24 = 30 at 348,
    // and 60 * 1 / 24 = 2.5, cut to 2, at 359.
    for (const auto& [x, damage] : {std::pair{336, 60}, {348, 30}, {359, 2}, {360, 0}}) {
        blast(game, x, 336, Cannon, 0);
        EXPECT_EQ(tank.health, health -= damage) << x;
    }
    blast(game, 336, 336, Cannon, 0, kNoSlot, 7 << 16);
    EXPECT_EQ(tank.health, health) << "a blast in the air";
}

TEST(Blasts, KillAndAreCounted) {
    Game game;
    const int soldier = game.unit(1, Infantry, 10, 10);
    Unit& victim = game.at(1, soldier);
    victim.health = 5;
    blast(game, pixelOf(victim.x), pixelOf(victim.y), Cannon, 3, 77);
    EXPECT_EQ(victim.state, UnitState::Dead);
    EXPECT_EQ(victim.trackedSide, 3);
    EXPECT_EQ(game.world.sides[1].unitsLost, 1);
    EXPECT_EQ(game.world.sides[3].unitsKilled, 1);

    Unit& worm = game.at(2, game.unit(2, Worm, 20, 20));
    worm.health = 5;
    blast(game, pixelOf(worm.x), pixelOf(worm.y), Cannon, 3);
    EXPECT_EQ(worm.health, 1) << "a worm never dies";
    blast(game, pixelOf(worm.x), pixelOf(worm.y), Cannon, 3);
    // The 2 is the soldier plus the worm, so of the two blasts on the worm one was counted.
    EXPECT_EQ(game.world.sides[3].unitsKilled, 2) << "and is beaten once";
}

TEST(Blasts, TurnNeutralSidesHostile) {
    Game game;
    game.world.alliance[1][0] = game.world.alliance[0][1] = 2;
    game.unit(1, Tank, 10, 10);
    // Spice has to come first, since the hostility that the rifle brings would stay.
    blast(game, 336, 336, SpiceShot, 0);
    EXPECT_FALSE(game.world.hostile(1, 0)) << "spice harms nobody's feelings";
    blast(game, 336, 336, Rifle, 0);
    EXPECT_TRUE(game.world.hostile(1, 0));
    EXPECT_TRUE(game.world.hostile(0, 1));
}

TEST(Blasts, DeviatorsConvertVehiclesAndTheirMarks) {
    Game game;
    const int old = game.unit(1, Tank, 10, 10);
    blast(game, 336, 336, Gas, 0);
    // A conversion does not move the unit between sides: the old slot dies, and side 0 gets a new
    // unit with the health that the gas left.
    EXPECT_EQ(game.at(1, old).state, UnitState::Dead);
    const int taken = game.world.sides[0].first(SlotKind::Unit);
    ASSERT_GE(taken, 0);
    const Unit& tank = game.at(0, taken);
    EXPECT_EQ(tank.rightfulSide, 1);
    EXPECT_EQ(tank.deviateLeft, 240);
    EXPECT_EQ(tank.health, 400 - 40);
    EXPECT_EQ(game.flags(10, 10), kRock | cell::Vehicle) << "side 0 stands there now";

    const int soldier = game.unit(1, Infantry, 20, 20);
    blast(game, pixelOf(game.at(1, soldier).x), pixelOf(game.at(1, soldier).y), Gas, 0);
    EXPECT_NE(game.at(1, soldier).state, UnitState::Dead) << "people only cough";
}

TEST(Blasts, ConvertedVehiclesComeHomeOnceTheirSideHasRoom) {
    Game game;
    World& world = game.world;
    game.unit(1, Harvester, 50, 50);
    const int slot = game.unit(0, Tank, 10, 10);
    Unit& tank = world.sides[0].units[slot];
    tank.flags |= unit::Deviated;
    tank.rightfulSide = 1;
    tank.deviateLeft = 1;
    std::vector<i32> room;
    // Swapping with an empty vector leaves side 1 without a free slot, as if its pool were full.
    // The same swap further down gives the slots back.
    std::swap(room, world.sides[1].freeSlots);
    game.run(50);
    EXPECT_TRUE(world.unit(0, slot));
    EXPECT_TRUE(world.messages.empty()) << "nobody asked for it";
    std::swap(room, world.sides[1].freeSlots);
    game.run(50);
    EXPECT_FALSE(world.unit(0, slot));
    EXPECT_EQ(world.sides[1].unitsAlive[Tank], 1);
}

// A vehicle that comes over is met again among the attacker's own units, but only once, even when it gets the
// slot of one that died this tick.
TEST(Blasts, HitAConvertedVehicleOnceMore) {
    Game game;
    const int dead = game.unit(1, Tank, 10, 11);
    game.unit(0, Tank, 10, 10);
    // The grid is built while the tank at 10, 11 still lives, so it was made with that slot in
    // use. The slot is freed afterwards, and the converted tank gets it, which the check for a
    // unit in that slot confirms.
    game.world.unitGrid.build(game.world.sides, 64, 64, 10);
    game.world.freeUnit(game.world.sides[1], game.at(1, dead));
    blast(game, 336, 336, Gas, 1);
    ASSERT_NE(game.world.unit(1, dead), nullptr);
    EXPECT_EQ(game.at(1, dead).health, 400 - 2 * 40);
}

TEST(Blasts, BringBuildingsDown) {
    Game game;
    const int slot = game.building(1, PowerPlant, 10, 10);
    Building& plant = game.buildingAt(1, slot);
    blast(game, 336, 336, Cannon, 0, 55);
    EXPECT_EQ(plant.health, 940);
    EXPECT_EQ(plant.attackerSlot, 55u);
    plant.health = 10;
    blast(game, 336, 336, Cannon, 0, 55);
    EXPECT_EQ(plant.state, UnitState::Dead);
    EXPECT_EQ(plant.deathTimer, 30);
    EXPECT_EQ(game.world.sides[0].buildingsKilled, 1);
    // No tick has run since the plant died, so this blast strikes the same spot while its death
    // timer is still at the start.
    blast(game, 336, 336, Cannon, 0, 55);
    EXPECT_EQ(game.world.sides[0].buildingsKilled, 1) << "once is enough";
}

TEST(Blasts, CrackConcreteInTheEnd) {
    Game game;
    game.world.addConcrete(0, ConcreteSlab, 10, 10, 1);
    game.world.cellAt(10, 10)->flags |= cell::Buildable;
    // The limit of 100 in the loop makes the test fail instead of hang if the concrete never goes.
    int blasts = 0;
    while (game.flags(10, 10) & cell::Concrete && ++blasts < 100) blast(game, 330, 330, BigBlast, 0);
    // Three blasts make 15, which is not above sixteen; the fourth makes 20.
    EXPECT_EQ(blasts, 4) << "five points of wear each, gone above sixteen";
}
