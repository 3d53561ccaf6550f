#include "render/battlefield/battle_scene.h"

#include <gtest/gtest.h>

#include <cstdlib>

using namespace vyr;

// Sand drifts over open sand alone, and dust dims the whole picture a little.
TEST(Wind, DriftsOverSandAndDimsTheAir) {
    setenv("VYR_SAND_DRIFT_FORCE", "1", 1); // read once
    test::BattleScene scene(640, 400, test::TestScreen::Gpu, true);
    for (int i = 0; i < 64 * 64; ++i)
        scene.game.world.cells[i].flags = i % 64 < 10 ? testworld::kSandGround : testworld::kRock;
    const auto count = [&] {
        scene.draw({0, 0, 1});
        return std::unique_ptr<SDL_Surface, decltype(&SDL_DestroySurface)>(scene.screen.read(),
                                                                           SDL_DestroySurface);
    };
    const auto calm = count();
    scene.map.renderTick = 900;
    scene.map.sandDrift = true;
    const auto windy = count();
    scene.screen.save("drift");
    const auto changed = [&](const SDL_Surface& a, const SDL_Surface& b, int x0, int x1) {
        int found = 0;
        for (int y = 0; y < 400; ++y)
            for (int x = x0; x < x1; ++x) {
                const auto at = [&](const SDL_Surface& s) {
                    return reinterpret_cast<const render::Colour*>(static_cast<const char*>(s.pixels) +
                                                                   y * s.pitch)[x];
                };
                found += at(a) != at(b);
            }
        return found;
    };
    EXPECT_GT(changed(*calm, *windy, 32, 288), 5000);
    EXPECT_EQ(changed(*calm, *windy, 330, 640), 0);

    scene.map.sandDrift = false;
    scene.map.dustHaze = true;
    const auto dusty = count();
    scene.screen.save("dust");
    EXPECT_GT(changed(*calm, *dusty, 330, 640), 5000);
}
