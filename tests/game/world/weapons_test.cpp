/*
 * Sets up small battles on a flat map and checks what units aim at, which weapon they fire, how
 * guards behave and when cloaked units show themselves. Some tests question the world directly,
 * without a tick passing, through foundBy or a single call. Others give orders, let the game run
 * and look at positions, health and reloading afterwards. Units are addressed by side and slot,
 * and a reference from `game.at` is often held across ticks to watch the same unit change.
 */
#include "game/support/flat_world.h"

#include <gtest/gtest.h>

using namespace testworld;

namespace {

// What unit `slot` of side 0 finds by itself.
int foundBy(Game& game, int slot) {
    Unit& unit = game.at(0, slot);
    const auto& traits = game.world.templateOf(unit);
    // The search wants pixels, and a cell is 32 wide: the middle of cell 20 is 20 * 32 + 16 = 656.
    const auto found = game.world.findNearestEnemy({.x = unit.cellX * 32 + 16,
                                                    .y = unit.cellY * 32 + 16,
                                                    .side = 0,
                                                    .weapon1 = traits.primaryWeapon,
                                                    .weapon2 = traits.secondaryWeapon,
                                                    .aircraft = true,
                                                    .worms = true});
    // Side and slot in one number, so slot 3 of side 2 gives 20003, and -1 means that nobody was
    // found.
    return found ? found->side * 10000 + found->slot : -1;
}

} // namespace

TEST(Targets, AreTheNearestEnemyInRange) {
    Game game;
    const int tank = game.unit(0, Tank, 20, 20); // five cells of range
    EXPECT_EQ(foundBy(game, tank), -1);
    const int far = game.unit(1, Tank, 25, 20);
    EXPECT_EQ(foundBy(game, tank), 10000 + far) << "exactly in range";
    const int near = game.unit(2, Infantry, 22, 21);
    EXPECT_EQ(foundBy(game, tank), 20000 + near);
    // Side 2 stops being an enemy, so the farther tank is the answer again although the soldier
    // still stands nearer.
    game.world.alliance[0][2] = 0;
    EXPECT_EQ(foundBy(game, tank), 10000 + far);
    game.at(1, far).state = UnitState::Dead;
    EXPECT_EQ(foundBy(game, tank), -1);
}

TEST(Targets, AreFoundWhateverRangeTheDataNames) {
    for (const u32 range : {65535u, 65536u, 0x7f000000u, 0xffffffffu}) {
        Data rules;
        rules.templates.weapon(Cannon).range = range;
        Game game(64, 64, 0, rules);
        const int tank = game.unit(0, Tank, 20, 20);
        const int enemy = game.unit(1, Tank, 60, 60);
        // The lower 16 bits alone decide: 65535 and 0xffffffff both come to 65535 and reach the
        // enemy 40 cells away on each axis, while 65536 and 0x7f000000 come to 0 and reach nobody.
        EXPECT_EQ(foundBy(game, tank), (range & 0xffff) > 2000 ? 10000 + enemy : -1) << range;
    }
}

TEST(Targets, InTheAirNeedTheRightWeapon) {
    Game game;
    const int tank = game.unit(0, Tank, 20, 20), launcher = game.unit(0, Launcher, 20, 22);
    const int bomber = game.unit(1, Ornithopter, 22, 20);
    game.world.markFlyer(22, 20, true);
    EXPECT_EQ(foundBy(game, tank), -1);
    EXPECT_EQ(foundBy(game, launcher), 10000 + bomber);
    EXPECT_TRUE(game.world.canUnitAttackTile(game.at(0, launcher), 22, 20, true));
    EXPECT_FALSE(game.world.canUnitAttackTile(game.at(0, tank), 22, 20, true));
}

TEST(Weapons, TheBetterOfTwoIsFired) {
    Data rules;
    rules.warheads.warheads[1].versus.fill(10);
    rules.templates.weapon(Rocket).warhead = 1;
    Game game(64, 64, 0, rules);
    const int target = game.unit(1, Tank, 20, 20);
    const auto best = [&](int pixels) {
        return game.world.newBestBullet(Rifle, Rocket, static_cast<u32>(pixels * pixels), 1, target,
                                        SlotKind::Unit);
    };
    EXPECT_EQ(best(60), Rifle) << "the rocket does a tenth of its damage";
    EXPECT_EQ(best(150), Rocket) << "the rifle does not reach";
    // Changed after the game was made, and the test counts on the game reading this same object.
    // With a copy the rocket would still do a tenth and lose.
    rules.warheads.warheads[1].versus.fill(50);
    EXPECT_EQ(best(60), Rocket) << "a tie goes to the second";
}

TEST(Weapons, AnAttackerDrivesUpAndShoots) {
    Game game;
    const int tank = game.unit(0, Tank, 10, 20), target = game.unit(1, Harvester, 30, 20);
    game.world.orderAttackUnit(0, tank, 1, target);
    game.run(1200);
    const Unit* victim = game.world.unit(1, target);
    EXPECT_TRUE(!victim || victim->health < 600);
    EXPECT_LT(std::abs(game.at(0, tank).cellX - 30), 8);
}

TEST(Weapons, AGuardTurnsToDistantEnemiesAsFastAsOthers) {
    const auto ticksToFirstShot = [](bool guards) {
        Game game;
        const int launcher = game.unit(0, Launcher, 20, 20);
        if (guards) game.world.append({.type = OrderType::Guard, .side = 0, .slot = launcher});
        game.run(50); // it is loaded
        Unit& u = game.at(0, launcher);
        u.facing = 24; // west
        game.unit(1, Harvester, 27, 20);
        // Counts until `reload` leaves 0, which marks the first shot; 400 ticks end the wait if
        // none comes.
        int ticks = 0;
        while (u.reload == 0 && ticks < 400) game.run(1), ++ticks;
        EXPECT_EQ(u.cellX, 20);
        return ticks;
    };
    EXPECT_LE(ticksToFirstShot(true), ticksToFirstShot(false) + 8);
}

TEST(Weapons, AGuardStaysWhereItWasToldToWhoeverIsInReach) {
    Game game;
    game.world.modernMovement = true;
    const int launcher = game.unit(0, Launcher, 10, 20);
    // Seventeen enemies from x = 10 to x = 58, three cells apart, so that one is close by wherever
    // on its way the launcher is stopped.
    for (int x = 10; x < 60; x += 3) game.unit(1, Mcv, x, 26);
    game.world.orderMove(0, launcher, 60, 20);
    game.run(100);
    const int x = game.at(0, launcher).cellX;
    ASSERT_GT(x, 10);
    game.world.append({.type = OrderType::Guard, .side = 0, .slot = launcher});
    game.run(300);
    EXPECT_LE(game.at(0, launcher).cellX, x + 2);
}

TEST(Weapons, AGuardGoesBackToItsPostHoweverMuchTheChaseCostIt) {
    for (const bool modern : {false, true}) {
        Game game;
        game.world.modernMovement = modern;
        const int tank = game.unit(0, Tank, 20, 20), enemy = game.unit(1, Harvester, 24, 20);
        game.world.append({.type = OrderType::Guard, .side = 0, .slot = tank});
        // The guard order has to be carried out while the tank is still at 20, or its post would
        // be somewhere else.
        game.run(1);
        game.world.orderMove(1, enemy, 60, 20);
        game.run(150);
        ASSERT_GT(game.at(0, tank).cellX, 21);
        game.at(0, tank).heldUp = 1000; // others were in its way
        game.run(10);
        game.world.destroyUnit(game.at(1, enemy));
        game.run(600);
        EXPECT_EQ(game.at(0, tank).cellX, 20);
    }
}

// Shots scatter around a target in the map's corner, but none flies off the other way.
TEST(Weapons, ShotsAtTheEdgeStayOnTheMap) {
    Game game;
    game.unit(0, Tank, 5, 0);
    game.building(0, GunTurret, 0, 5);
    const int target = game.unit(1, Mcv, 0, 0);
    int shots = 0;
    for (int tick = 0; tick < 3000; ++tick) {
        // Healed before each tick, so that it lasts through all 3000 of them.
        game.at(1, target).health = 800;
        game.run(1);
        for (const ShotEvent& shot : game.world.shots) {
            // `shots` may still hold events of earlier ticks, which would be counted again.
            if (shot.tick != game.world.ticks) continue;
            ++shots;
            ASSERT_LT(std::max(shot.toX, shot.toY), 64);
        }
    }
    EXPECT_GT(shots, 50);
}

TEST(Stealth, OfASaboteurEndsWithItsChargeThoughItIsSeenJustThen) {
    // Once with the charge already used up and once with a little left, since being seen may fall
    // on either side of its end.
    for (const u8 charge : {0, 8}) {
        Game game;
        const int slot = game.unit(0, Saboteur, 20, 20);
        game.run(300);
        Unit& saboteur = game.at(0, slot);
        saboteur.cloakCounter = charge;
        game.world.orderDeploy(0, slot);
        const int soldier = game.unit(1, Engineer, 21, 20);
        game.run(100);
        game.world.destroyUnit(game.at(1, soldier));
        game.run(400);
        EXPECT_FALSE(saboteur.flags & unit::Cloaked);
        EXPECT_GT(saboteur.cloakCounter, 0) << "and it charges again";
    }
}

TEST(Stealth, EndsWhereSoldiersStand) {
    Game game;
    Unit& raider = game.at(0, game.unit(0, StealthRaider, 20, 20));
    raider.sinceHit = raider.sinceFired = 255;
    for (int i = 0; i < 30; ++i) game.world.updateStealth(raider);
    EXPECT_TRUE(raider.flags & unit::Cloaked);
    game.unit(1, Tank, 21, 20);
    for (int i = 0; i < 30; ++i) game.world.updateStealth(raider);
    EXPECT_TRUE(raider.flags & unit::Cloaked) << "a tank sees nothing";
    game.unit(1, Infantry, 20, 21);
    // One call is enough to take the flag away, but the raider stays hidden a while longer, which
    // the last check asks for separately.
    game.world.updateStealth(raider);
    EXPECT_FALSE(raider.flags & unit::Cloaked);
    EXPECT_TRUE(game.world.unitIsHiddenStealth(raider)) << "for as long as it takes to appear";
}

TEST(BuildingTiles, TheNearestCountsAndTheFirstOfEquals) {
    Game game;
    const Building& yard = game.buildingAt(1, game.building(1, Yard, 20, 20)); // 3 x 2
    int x = 0, y = 0;
    game.world.closestBuildingTile(30, 21, yard, x, y);
    // The yard covers x 20 to 22 and y 20 to 21, so the closest tile is 22, 21: 22 * 100 + 21 =
    // 2221.
    EXPECT_EQ(x * 100 + y, 2221);
    EXPECT_EQ(game.world.closestBuildingTileManhattan(yard, 21, 10, x, y), 10);
    EXPECT_EQ(x * 100 + y, 2120);
}
