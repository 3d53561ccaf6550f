// Pictures to look at, saved when CORVANE_SCREENSHOTS names a folder.
#include "render/battlefield/battle_scene.h"

#include <gtest/gtest.h>

#include <format>

using namespace vyr;

TEST(Battlefield, DrawsBothLooksAtEveryZoom) {
    for (const bool hq : {false, true}) {
        test::BattleScene scene(1280, 800, test::TestScreen::Gpu, hq);
        scene.deploy(60);
        for (game::Unit& unit : liveUnits(scene.game.world.sides[0])) unit.selected = unit.slot % 3 == 0;
        for (game::Building& building : liveBuildings(scene.game.world.sides[0])) building.selected = true;
        for (const float zoom : {0.5f, 1.0f, 2.0f, 4.0f}) {
            scene.screen.clear(render::rgba(255, 0, 255));
            scene.draw({200, 160, zoom});
            scene.screen.save(std::format("{}_{}", hq ? "enhanced" : "original", zoom));
        }
    }
}
