// Pictures to look at, saved when CORVANE_SCREENSHOTS names a folder.
#include "render/battlefield/battle_scene.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <format>
#include <memory>

using namespace vyr;

// The screen is first filled with magenta, so any of it left over is a gap in the map.
TEST(Battlefield, DrawsBothLooksAtEveryZoom) {
    for (const bool hq : {false, true}) {
        test::BattleScene scene(1280, 800, test::TestScreen::Gpu, hq);
        scene.deploy(60);
        // Every third slot is selected, so that marked and unmarked units appear together.
        for (game::Unit& unit : liveUnits(scene.game.world.sides[0])) unit.selected = unit.slot % 3 == 0;
        for (game::Building& building : liveBuildings(scene.game.world.sides[0])) building.selected = true;
        for (const float zoom : {0.5f, 1.0f, 2.0f, 4.0f}) {
            scene.screen.clear(render::rgba(255, 0, 255));
            scene.draw({200, 160, zoom});
            const int gaps = scene.screen.count(render::rgba(255, 0, 255));
            // At zoom 0.5 the window spans 2560 world pixels, more than the 64 * 32 = 2048 of a
            // map row, so gaps are allowed there.
            EXPECT_TRUE(zoom < 1 || gaps == 0) << zoom << " " << gaps;
            scene.screen.save(std::format("{}_{}", hq ? "enhanced" : "original", zoom));
        }
    }
}

TEST(Battlefield, ABuildingRisesOutOfTheSand) {
    test::BattleScene scene(1280, 720, test::TestScreen::Gpu, true);
    scene.map.healthBarMode = 0;
    scene.map.setModernEffects(true);
    scene.map.renderTick = 0;
    const int first = test::battleArt().rules.templates.buildingArtFrames[testworld::PowerPlant];
    for (const int frame : {first, first + 1}) // as if an art pack had drawn it
        const_cast<render::Sprite*>(scene.sprites.get(frame, 0))->fromPack = true;
    for (int i = 0; i < 8; ++i) {
        // Four to a row, three cells apart: number 5 stands at 4, 4.
        const int slot = scene.game.building(0, testworld::PowerPlant, 1 + i % 4 * 3, 1 + i / 4 * 3);
        game::Building& building = scene.game.buildingAt(0, slot);
        building.flags |= game::building::BuildingUp;
        // The countdown runs upwards here: 2, 6, 10 and so on to 30, one step of the rise for each
        // building.
        building.sellCountdown = 2 + 4 * i; // of 30
    }
    scene.draw({0, 0, 3});
    scene.screen.save("buildup");

    // Nothing pops when it is done: the last step already shows the finished building.
    const auto picture = [&](bool finished) {
        // Only the flag differs between the two pictures; the countdown is 30 in both.
        for (game::Building& building : liveBuildings(scene.game.world.sides[0])) {
            building.sellCountdown = 30;
            if (finished) building.flags &= ~game::building::BuildingUp;
        }
        scene.draw({0, 0, 3});
        // The surface read back belongs to the caller and is freed by the pointer.
        return std::unique_ptr<SDL_Surface, decltype(&SDL_DestroySurface)>(scene.screen.read(),
                                                                           SDL_DestroySurface);
    };
    // The unfinished picture must be taken first, as the other call clears the flag for good.
    const auto last = picture(false), done = picture(true);
    int different = 0;
    const std::size_t bytes = static_cast<std::size_t>(last->pitch) * last->h;
    // Differences of up to 8 in a byte are ignored; fewer than 100 bytes of the whole picture may
    // differ by more.
    for (std::size_t i = 0; i < bytes; ++i)
        different += std::abs(static_cast<const Uint8*>(last->pixels)[i] -
                              static_cast<const Uint8*>(done->pixels)[i]) > 8;
    EXPECT_LT(different, 100);
}
