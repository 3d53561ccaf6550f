/*
 * Covers the lamps of a battlefield by night and the glow around bright parts of the picture. The
 * lamp tests fill a small world, let SceneLights::update collect beams and flares from it, then
 * inspect the lists or compare pixels drawn before and after. The bloom tests paint a texture of
 * their own, have Bloom make a halo from it and read the screen. Drawing into a texture is wrapped
 * in a guard, so that the screen is the target again before anything is read.
 */
#include "render/battlefield/battle_scene.h"
#include "render/battlefield/bloom.h"
#include "render/battlefield/hdr.h"
#include "render/battlefield/scene_lights.h"
#include "render/sprites/effect_anchors.h"

#include <gtest/gtest.h>

#include <cstdlib>

using namespace vyr;
using namespace testworld;

namespace {

// Sum of the three channels, from 0 to 765.
int light(render::Colour colour) {
    return render::redOf(colour) + render::greenOf(colour) + render::blueOf(colour);
}

} // namespace

TEST(SceneLights, HeadlightsBrightenTheGroundAheadAtNight) {
    test::BattleScene scene(640, 400, test::TestScreen::Gpu, true);
    scene.map.healthBarMode = 0;
    game::World& world = scene.game.world;
    Unit& tank = scene.game.at(0, scene.game.unit(0, Tank, 5, 5));
    tank.facing = tank.turretFacing = 8; // to the right
    scene.game.building(1, Yard, 12, 2);
    scene.game.building(1, Refinery, 12, 7);
    scene.game.unit(0, Harvester, 5, 9);
    const render::SceneLight night =
        render::sceneLight(render::TimeOfDay::Night, render::LightingStyle::Modern, 0, false);
    render::SceneLights lights(scene.screen.renderer, test::battleArt().rules.templates);
    // The map keeps a pointer, so night has to outlive every draw that follows; the same holds for
    // lights below.
    scene.map.sceneLight = &night;
    scene.map.ambientTint = {0.3f, 0.35f, 0.5f};
    const render::Camera camera{0, 0, 1};

    scene.draw(camera);
    // The tank's middle is at 5 * 32 + 16 = 176 both ways. One point lies 54 pixels in front of
    // it, the other 66 behind. Both are measured without lamps first, so that the later comparison
    // shows only what the lamps add.
    const int ahead = light(scene.screen.pixel(230, 176)), behind = light(scene.screen.pixel(110, 176));
    scene.map.sceneLights = &lights;
    // update has to run before draw: it fills the lists of lights and flares for the visible
    // rectangle.
    lights.update(world, night, 0.5, {0, 0, 640, 400}, false, nullptr, nullptr, nullptr, nullptr);
    scene.draw(camera);
    scene.screen.save("night");
    EXPECT_GT(light(scene.screen.pixel(230, 176)), ahead + 60);
    EXPECT_NEAR(light(scene.screen.pixel(110, 176)), behind, 20);
    EXPECT_GT(lights.lights.size(), 3u);

    lights.coldHeadlights = true;
    lights.update(world, night, 0.6, {0, 0, 640, 400}, false, nullptr, nullptr, nullptr, nullptr);
    scene.draw(camera);
    scene.screen.save("night_cold");
    const render::SceneLight day;
    // A default SceneLight stands for day; the update must clear what the night left in both
    // lists.
    lights.update(world, day, 0.7, {0, 0, 640, 400}, false, nullptr, nullptr, nullptr, nullptr);
    EXPECT_TRUE(lights.lights.empty() && lights.flares.empty());
}

TEST(SceneLights, VehiclesOfAnArtPackShineWhereItsPointsAre) {
    test::BattleScene scene(640, 400, test::TestScreen::Gpu, true);
    Unit& tank = scene.game.at(0, scene.game.unit(0, Tank, 5, 5));
    tank.facing = 8; // to the right
    render::PackAnchors anchors;
    // The list is indexed by unit type, so it needs its full length before the tank's entry is
    // set.
    anchors.units.resize(game::kUnitTypes);
    anchors.units[Tank] = {{.name = "fx_light_head", .x = -0.1f, .z = -0.5f},
                           {.name = "fx_light_head", .x = 0.1f, .z = -0.5f}};

    const render::SceneLight night =
        render::sceneLight(render::TimeOfDay::Night, render::LightingStyle::Modern, 0, false);
    render::SceneLights lights(scene.screen.renderer, test::battleArt().rules.templates);
    // One flag for each unit type; only the tank is marked.
    std::vector<std::uint8_t> ownLamps(game::kUnitTypes);
    ownLamps[Tank] = 1;
    lights.update(scene.game.world, night, 0.5, {0, 0, 640, 400}, false, nullptr, &anchors, nullptr,
                  &ownLamps);
    // Two lamps side by side share one beam but keep a flare each.
    ASSERT_EQ(lights.lights.size(), 1);
    EXPECT_EQ(lights.lights[0].shape, 1); // a beam ahead
    EXPECT_NEAR(lights.lights[0].dirX, 1, 0.01);
    // The cell's middle is at 5.5 * 32 = 176. The points lie half a cell ahead, z = -0.5, which
    // adds 16 to the right for this facing. Their offsets of -0.1 and 0.1 lie across it and cancel
    // out.
    EXPECT_NEAR(lights.lights[0].x, 5.5 * 32 + 16, 0.1);
    EXPECT_EQ(lights.flares.size(), 2);
}

// A model that does not tell where its lamps are has the usual ones of its kind, on its roof.
TEST(SceneLights, BuildingsOfTheConsoleHaveTheirLampsOnTheRoof) {
    // Reports a surface 50 high for every building and leaves the other two values as they were
    // passed in.
    struct Roofs : render::PackAnchors {
        bool buildingSurface(const game::World&, int, int, float&, float&, float& height) const override {
            height = 50;
            return true;
        }
    } roofs;
    test::BattleScene scene(640, 400, test::TestScreen::Gpu, true);
    scene.game.building(0, Yard, 4, 4);
    const render::SceneLight night =
        render::sceneLight(render::TimeOfDay::Night, render::LightingStyle::Modern, 0, false);
    render::SceneLights lights(scene.screen.renderer, test::battleArt().rules.templates);
    const std::vector<std::uint8_t> art(game::kBuildingTypes,
                                        static_cast<std::uint8_t>(render::SceneLights::Art::ConsoleModel));
    lights.update(scene.game.world, night, 0.5, {0, 0, 640, 400}, false, nullptr, &roofs, &art, nullptr);
    EXPECT_EQ(lights.lights.size(), 1); // before its gate
    // Without a minimum the loop below would also pass on an empty list.
    ASSERT_GE(lights.flares.size(), 2);
    for (const render::Flare& flare : lights.flares) EXPECT_EQ(flare.height, 50);
}

TEST(SceneLights, OneRowOfWorkLampsRunsAndNoneIsHarmless) {
    Game game;
    Building& building = game.buildingAt(0, game.building(0, Factory, 5, 5));
    building.flags |= game::building::Producing;
    std::array<float, 16> levels{};
    // No lamps to run gives false; the caller gets no levels to use.
    EXPECT_FALSE(render::workLamps(game.world, building, data().templates, 0, levels));
    ASSERT_TRUE(render::workLamps(game.world, building, data().templates, 5, levels));
    const auto first = std::ranges::find(levels, 1.0f) - levels.begin();
    game.world.ticks += 4;
    ASSERT_TRUE(render::workLamps(game.world, building, data().templates, 5, levels));
    // Four ticks move the bright lamp on by one, and after the fifth comes the first again: (4 +
    // 1) % 5 = 0. The check starts from whichever lamp was lit, not from a fixed one. The lamp
    // just left falls back to 0.35.
    EXPECT_EQ(std::ranges::find(levels, 1.0f) - levels.begin(), (first + 1) % 5);
    EXPECT_EQ(levels[first], 0.35f);
}

TEST(Bloom, AWhiteSquareGlowsOnBlack) {
    test::TestScreen screen(320, 240, test::TestScreen::Gpu);
    const render::TexturePtr scene(render::createTargetTexture(screen.renderer, 320, 240, "scene"));
    {
        const render::RenderTargetGuard target(screen.renderer, scene.get());
        screen.clear();
        SDL_SetRenderDrawColor(screen.renderer, 255, 255, 255, 255);
        // The square covers 152 to 167 across. The points read below at 141 and 178 are each 11
        // pixels from its outermost column, so an even halo gives them the same light.
        const SDL_FRect square{152, 112, 16, 16};
        SDL_RenderFillRect(screen.renderer, &square);
    }
    render::Bloom bloom(screen.renderer);
    screen.clear();
    ASSERT_TRUE(bloom.apply(scene.get(), 320, 240, {0, 0, 320, 240}, 1, 0.5f, nullptr));
    screen.save("bloom");
    const int near = light(screen.pixel(178, 120)), far = light(screen.pixel(300, 20));
    EXPECT_GT(near, 15);
    EXPECT_LT(far, 6);
    EXPECT_NEAR(light(screen.pixel(141, 120)), near, 12); // on both sides alike
    // A frame of 12 x 12 gets no bloom, and the caller is told so.
    EXPECT_FALSE(bloom.apply(scene.get(), 12, 12, {0, 0, 12, 12}, 1, 0.5f, nullptr));
}

TEST(Bloom, WhatIsDarkerThanTheThresholdStaysAsItIs) {
    test::TestScreen screen(64, 64, test::TestScreen::Gpu);
    render::Hdr hdr(screen.renderer);
    ASSERT_TRUE(hdr.available());
    render::Bloom bloom(screen.renderer);
    const SDL_FRect all{0, 0, 64, 64};
    const render::TexturePtr coded(render::createTargetTexture(screen.renderer, 64, 64, "scene")),
        deep = render::Hdr::createTarget(screen.renderer, 64, 64);
    // Both kinds of scene texture must give the same result, the ordinary one and the one Hdr
    // makes.
    for (SDL_Texture* scene : {coded.get(), deep.get()}) {
        {
            const render::RenderTargetGuard target(screen.renderer, scene);
            screen.clear(render::rgba(209, 144, 80)); // sand by day
        }
        // Composes the scene with the given halo, or with none, and returns the middle pixel.
        const auto shown = [&](SDL_Texture* halo) {
            EXPECT_TRUE(hdr.compose(scene, 64, 64, halo, 1, all, true, {}));
            return screen.pixel(32, 32);
        };
        const render::Colour plain = shown(nullptr);
        // The strongest channel is 209 / 255 = 0.82: below 0.83, where the halo must add nothing
        // at all, and above 0.75, where it must show.
        EXPECT_EQ(shown(bloom.compute(scene, 64, 64, 0.83f, nullptr)), plain);
        EXPECT_NE(shown(bloom.compute(scene, 64, 64, 0.75f, nullptr)), plain);

        // Without blending the scene replaces what compose left on the screen, so the exact colour
        // can be expected after apply.
        SDL_SetTextureBlendMode(scene, SDL_BLENDMODE_NONE);
        SDL_RenderTexture(screen.renderer, scene, nullptr, &all);
        ASSERT_TRUE(bloom.apply(scene, 64, 64, all, 1, 0.83f, nullptr));
        EXPECT_EQ(screen.pixel(32, 32), render::rgba(209, 144, 80));
    }
}
