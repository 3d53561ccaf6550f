/*
 * Sends two armies through each other for 900 frames, three to a tick, and checks that no unit
 * jumps between frames and that drawing leaves the world's hash unchanged. The motion guard is set
 * up anew for each frame and lives to the end of the loop body, so checks and drawing all happen
 * under it.
 */
#include "game/saves/world_state.h"
#include "render/battlefield/battle_scene.h"
#include "render/battlefield/motion.h"

#include <gtest/gtest.h>

#include <cmath>
#include <format>
#include <map>

using namespace vyr;

// A fight under way, ten frames in a row.
TEST(Battlefield, ShowsARunningBattle) {
    using namespace testworld;
    test::BattleScene scene(640, 400, test::TestScreen::Gpu, true);
    game::World& world = scene.game.world;
    world.alliance[0][1] = world.alliance[1][0] = 1;
    for (int i = 0; i < 14; ++i) {
        static constexpr int kArmy[] = {Tank, Infantry, Launcher, Tank, Trooper};
        const int a = scene.game.unit(0, kArmy[i % 5], 2 + i % 7, 2 + i / 7),
                  b = scene.game.unit(1, kArmy[i % 5], 9 + i % 7, 14 + i / 7);
        // The armies have to cross: one goes from rows 2 and 3 down to 9 and 10, the other from 14
        // and 15 up to 6 and 7.
        world.orderMove(0, a, 12 - i % 7, 9 + i / 7);
        world.orderMove(1, b, 4 + i % 7, 6 + i / 7);
    }
    render::MotionInterpolator motion;
    render::SmoothDrive drive;
    render::VehicleMotion bodies(test::battleArt().rules.templates);
    scene.map.vehicleMotion = &bodies;
    std::map<const Unit*, std::pair<i32, i32>> drawnAt;
    for (int frame = 0; frame < 900; ++frame) {
        const float alpha = static_cast<float>(frame % 3) / 3;
        if (frame % 3 == 0) {
            motion.beforeTick(world);
            world.tick();
        }
        drive.beginFrame(world.ticks + alpha, alpha, 1.0f / 60);
        const render::MotionGuard guard(motion, world, alpha, 1.0f / 60, &drive);
        bodies.update(world, 1.0f / 60, &drive, false);
        for (const Side& side : world.sides) {
            for (const Unit& unit : liveUnits(side)) { // nobody jumps
                // A unit seen for the first time is entered where it stands, so its distance is 0.
                const auto [last, first] = drawnAt.try_emplace(&unit, unit.x, unit.y);
                EXPECT_LT(std::hypot(unit.x - last->second.first, unit.y - last->second.second), 2 << 16)
                    << frame;
                last->second = {unit.x, unit.y};
            }
        }
        // Positions are checked in all frames, but only these 60 are drawn.
        if (frame < 400 || frame >= 460) continue;
        scene.map.renderTick = world.ticks + alpha;
        const u64 before = worldSyncHash(world);
        scene.draw({0, 0, 1});
        ASSERT_EQ(worldSyncHash(world), before); // drawing only looks
        if (frame < 410) scene.screen.save(std::format("battle_{}", frame - 400));
    }
}
