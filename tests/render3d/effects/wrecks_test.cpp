/*
 * Checks how Wrecks turns dead units into hulks and how these age, are crushed, fall and vanish.
 * Battle places units by hand, and kill supplies both the dead unit and an explosion near it. The
 * method frames then advances the world's ticks, hands the collected events to a single update and
 * clears them. A test reads the result from the hulks, either directly or as a copy of the active
 * ones.
 */
#include "render3d/effects/wrecks.h"

#include "game/support/flat_world.h"
#include "render3d/core/view3d.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace vyr::render3d {
namespace {

using game::Unit;
using testworld::Carryall, testworld::Harvester, testworld::Infantry, testworld::Tank;

struct Battle {
    // It stands before game and view because both are built from it, and members are built in this
    // order. As Battle has its own data, the change in the constructor stays out of other tests.
    testworld::Data data;
    testworld::Game game{64, 64, 0, data};
    View3D view{data.templates};
    Wrecks wrecks;
    std::vector<Wrecks::FxEvent> events;

    Battle() {
        data.templates.unit(Carryall).deathExplosion = 0;
        view.world = &game.world;
        view.shroudShown = false;
    }
    Unit& put(int type, int cellX, int cellY) { return game.at(0, game.unit(0, type, cellX, cellY)); }
    // It dies, and `drift` pixels east of it something explodes.
    void kill(Unit& unit, float drift = 0) {
        unit.state = game::UnitState::Dead;
        unit.deathTicks = 10;
        events.push_back({.kind = Wrecks::FxEvent::Kind::GroundFire,
                          .x = static_cast<float>(unit.x) / 65536 + drift,
                          .y = static_cast<float>(unit.y) / 65536});
    }
    Unit& flying(int cellX, int cellY) {
        Unit& unit = put(Carryall, cellX, cellY);
        unit.flags |= game::unit::Airborne;
        // The middle of the cell in 16.16 fixed point; below, the height of 50 px is in the same
        // units.
        unit.x = (32 * cellX + 16) << 16;
        unit.y = (32 * cellY + 16) << 16;
        unit.z = 50 << 16;
        unit.facing = 8; // east
        return unit;
    }
    // With ticks at 0, frames go on while the game stands still.
    void frames(int count, std::uint32_t ticks = 1) {
        for (; count > 0; --count) {
            game.world.ticks += ticks;
            wrecks.update(game.world, view, events, 0.05f, [](int) { return true; });
            events.clear();
        }
    }
    std::vector<Wrecks::Hulk> lying() const {
        std::vector<Wrecks::Hulk> result;
        std::ranges::copy_if(wrecks.hulks, std::back_inserter(result), &Wrecks::Hulk::active);
        return result;
    }
};

} // namespace

TEST(Wrecks, EachDeadVehicleLeavesOneAndTheOldestMakesRoom) {
    Battle battle;
    battle.kill(battle.put(Infantry, 40, 40));
    // Every second cell of the row gets a vehicle, the tank first. With the soldier 25 units die,
    // but he leaves no wreck.
    for (int i = 0; i < 24; ++i) battle.kill(battle.put(i ? Harvester : Tank, 2 + 2 * i, 10));
    battle.events.push_back(battle.events.back()); // a second explosion at the same place
    battle.frames(1);
    EXPECT_EQ(battle.wrecks.count, 24);
    // The random numbers start from a fixed state, so the first hulk gets the same ones on each
    // run.
    EXPECT_NEAR(battle.wrecks.hulks[0].rand[0], 0.047945f, 1e-6f);
    EXPECT_NEAR(battle.wrecks.hulks[0].rand[2], 0.724842f, 1e-6f);

    // 24 is the limit, so this wreck has to take the place of another.
    battle.kill(battle.put(Tank, 20, 20));
    battle.frames(1);
    EXPECT_EQ(battle.wrecks.count, 24);
    EXPECT_EQ(battle.wrecks.hulks[0].x, 20 * 32 + 16); // the tank's, which would have been gone first

    // 220 frames of 0.05 s are 11 s, longer than any of these wrecks lasts.
    battle.frames(11 * 20);
    EXPECT_EQ(battle.wrecks.count, 0);
}

TEST(Wrecks, AreCrushedByWhatDrivesOverThem) {
    struct Case {
        int type, cellX;
        bool crushed;
    };
    // A soldier crushes a wreck as well as a tank does, but only in the same cell.
    for (const Case& c : {Case{Tank, 10, true}, {Infantry, 10, true}, {Tank, 11, false}}) {
        Battle battle;
        battle.kill(battle.put(Tank, 10, 10));
        battle.frames(1);
        battle.put(c.type, c.cellX, 10);
        battle.frames(6); // 0.22 s are enough
        EXPECT_EQ(battle.wrecks.count, c.crushed ? 0 : 1) << c.type << " in " << c.cellX;
    }
}

TEST(Wrecks, StandStillWhileTheGameIsPausedAndVanishWhenItGoesBack) {
    Battle battle;
    battle.kill(battle.put(Tank, 10, 10));
    battle.frames(10);
    battle.frames(20, 0);
    // Of the 1 s without ticks, only the first 0.2 s count. The tolerance is one frame.
    EXPECT_NEAR(battle.lying().at(0).age, 0.5f + 0.2f, 0.051f);
    // Ticks that run backwards mean another state of the game, to which these wrecks do not
    // belong.
    battle.game.world.ticks = 3;
    battle.frames(1, 0);
    EXPECT_EQ(battle.wrecks.count, 0);
}

TEST(Wrecks, ShotFlyersComeDownAheadWithTheirCargo) {
    Battle battle;
    Unit &cargo = battle.put(Tank, 20, 20), &flyer = battle.flying(20, 20);
    // The flyer names its cargo by slot and both are marked as carried. The cargo gets no
    // explosion of its own; it comes down because its flyer was shot.
    flyer.flags |= game::unit::Carried;
    flyer.targetSlot = cargo.slot;
    cargo.flags |= game::unit::Carried | game::unit::Gone;
    cargo.state = game::UnitState::Dead;
    cargo.facing = 8;
    // An explosion 10 px off still belongs to this flyer.
    battle.kill(flyer, 10);
    battle.frames(1);
    const auto lying = battle.lying();
    ASSERT_EQ(lying.size(), 2u);
    const Wrecks::Hulk &hulk = lying[0], &load = lying[1];
    EXPECT_TRUE(hulk.landed && hulk.airframe && load.landed && load.carried);
    // It faces east, so it glides on along x while z stays the same.
    EXPECT_GE(hulk.to.x, hulk.from.x + 38);
    EXPECT_EQ(hulk.to.z, hulk.from.z);
    EXPECT_EQ(load.from.y, hulk.from.y - 10);
    EXPECT_NEAR(load.to.x, hulk.to.x - 9, 0.01f); // behind and beside it
    EXPECT_NEAR(std::abs(load.to.z - hulk.to.z), 15 + 3, 0.01f);

    // The fall is over within 2 s. The copy in lying was made after the first frame, so hulk still
    // holds the landing point planned then.
    battle.frames(2 * 20);
    EXPECT_FALSE(Wrecks::pose(battle.lying().at(0)).falling);
    EXPECT_EQ(battle.lying().at(0).x, hulk.to.x);
}

TEST(Wrecks, NothingIsLeftOfAFlyerThatFallsOnBuildings) {
    Battle battle;
    // Buildings cover the whole map, which leaves no free spot to come down on.
    battle.game.ground(testworld::kRock | game::cell::Building);
    battle.kill(battle.flying(20, 20));
    battle.frames(1);
    const Wrecks::Hulk hulk = battle.lying().at(0);
    EXPECT_FALSE(hulk.landed);
    // It drops straight down instead of gliding ahead, and its hulk is gone 0.3 s after the
    // impact.
    EXPECT_EQ(hulk.to.x, hulk.from.x);
    EXPECT_FLOAT_EQ(hulk.life, hulk.fallTime + 0.3f);
}

} // namespace vyr::render3d
