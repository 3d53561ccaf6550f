#include "game/saves/world_state.h"

#include "game/computer/scripted_players.h"
#include "game/support/flat_world.h"

#include <gtest/gtest.h>

#include <random>

using namespace testworld;

namespace {

// Something of everything: two bases, units of every type on both sides, shots and orders under way.
std::vector<u8> busyWorld(bool multiplayer) {
    Game game(48, 48);
    World& world = game.world;
    world.modernMovement = 1;
    for (int side = 0; side < 2; ++side) {
        world.sides[side].credits = 30000;
        world.sides[side].techLevel = 9;
        world.alliance[side][1 - side] = 1;
        for (int type = Yard; type < BuildingTypes; ++type)
            game.building(side, type, 2 + type % 5 * 4, 2 + side * 24 + type / 5 * 5);
        for (int type = 0; type < UnitTypes; ++type) game.unit(side, type, 24 + type, 12 + side * 12);
    }
    if (multiplayer) {
        world.setHumanSides(3, true);
        world.setMpRules(0x3ff);
    }
    for (u32 tick = 0; tick < 400; ++tick) {
        scriptedOrders(world, 0, tick);
        scriptedOrders(world, 1, tick);
        world.tick();
    }
    scriptedOrders(world, 0, 450);
    return saveWorldState(world);
}

} // namespace

// A save with a right checksum and wrong content is refused, or gives a world that can be played on.
TEST(DamagedWorld, IsRefusedOrPlaysOn) {
    std::minstd_rand random{5};
    int refused = 0, played = 0;
    for (const bool multiplayer : {false, true}) {
        const std::vector<u8> good = busyWorld(multiplayer);
        for (int run = 0; run < 100; ++run) {
            std::vector<u8> bytes = good;
            for (int flips = 1 + static_cast<int>(random() % 3); flips > 0;) {
                u8& byte = bytes[random() % bytes.size()];
                if (byte == 0 && random() % 8) continue; // most of it is empty map
                byte = static_cast<u8>(random());
                --flips;
            }
            Game game(48, 48);
            try {
                loadWorldState(game.world, bytes, kSaveVersion);
            } catch (const SaveError&) {
                ++refused;
                continue;
            }
            game.run(100);
            ++played;
        }
    }
    EXPECT_GT(refused, 0);
    EXPECT_GT(played, 0);
}
