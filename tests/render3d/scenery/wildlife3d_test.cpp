/*
 * Checks how the animals of the map are gathered for drawing in three dimensions. A Scene puts
 * critters on flat ground under a camera looking straight down, and collect() turns them into
 * vertices, indices, fading ranges and shadows, which the tests read directly. No device is needed
 * for that. Collecting again must replace the former lists, as it happens repeatedly with the same
 * object.
 */
#include "render3d/scenery/wildlife3d.h"

#include "game/support/flat_world.h"
#include "render3d/terrain/terrain.h"

#include <gtest/gtest.h>

#include <algorithm>

using namespace testworld;
using vyr::render::Wildlife;
using vyr::render3d::Camera3D;
using vyr::render3d::Terrain;
using vyr::render3d::Wildlife3D;
using Kind = Wildlife::Kind;

namespace {

// Animals on open ground, seen from straight above.
struct Scene {
    Game game{32, 32};
    Terrain terrain;
    Camera3D camera;
    Wildlife wildlife;
    Wildlife3D shown{nullptr};
    Wildlife3D::Light light{.sun = Terrain::sunDirection(), .highestFlyer = 60};

    Scene() {
        terrain.build(game.world, {}, false, nullptr);
        wildlife.lastTime = 1;
        camera.width = 640;
        camera.height = 480;
        camera.update({512, 512, 2, 0, 0}, 0, 0, true);
    }
    Wildlife::Critter& add(Kind kind, float x = 512, float y = 512) {
        // The seed depends on how many critters there are, so a scene comes out the same each run
        // while its animals differ in seed.
        Wildlife::Critter& critter = wildlife.critters.emplace_back(
            Wildlife::make(kind, static_cast<std::uint32_t>(wildlife.critters.size()) + 7));
        critter.x = x;
        critter.y = y;
        critter.state = Wildlife::Idle;
        return critter;
    }
    void collect() { shown.collect(game.world, wildlife, terrain, camera, light); }
    float highest() const {
        return std::ranges::max(shown.vertices, {}, [](const auto& v) { return v.mesh.position.y; })
            .mesh.position.y;
    }
};

} // namespace

TEST(Wildlife3D, SortsBodiesByHowTheyAreDrawn) {
    Scene scene;
    scene.add(Kind::Hawk).z = 40;
    scene.add(Kind::Scorpion).life = 0.5f;
    scene.add(Kind::Mouse);
    scene.add(Kind::Mouse, 8, 8); // out of view
    scene.collect();
    const Wildlife3D& shown = scene.shown;
    // The indices lie in three parts: solid bodies on the ground up to onGround, solid flyers up
    // to solid, then the fading ones. The hawk was added first and still comes after the mouse.
    EXPECT_GT(shown.onGround, 0u);
    EXPECT_GT(shown.solid, shown.onGround);
    ASSERT_EQ(shown.fading.size(), 1u);
    EXPECT_EQ(shown.fading[0].first, shown.solid);
    EXPECT_EQ(shown.fading[0].first + shown.fading[0].count, shown.indices.size());
    EXPECT_EQ(shown.fading[0].alpha, 0.5f);
    EXPECT_LT(std::ranges::max(shown.indices), shown.vertices.size());
    EXPECT_GT(shown.vertices[shown.indices[shown.onGround]].mesh.position.y, 30); // the hawk's

    const auto first = shown.vertices.size();
    scene.collect(); // nothing piles up
    EXPECT_EQ(shown.vertices.size(), first);
}

TEST(Wildlife3D, FlyersStayBelowTheCameraAndThrowTheirShadowsAway) {
    Scene scene;
    scene.add(Kind::Hawk).z = 500;
    scene.collect();
    // It flies at 500 but is drawn no higher than highestFlyer, 60; the rest up to 75 is room for
    // its body.
    EXPECT_LT(scene.highest(), 75);
    ASSERT_EQ(scene.shown.shadows.size(), 1u);
    const Wildlife3D::Shadow& shadow = scene.shown.shadows[0];
    EXPECT_FLOAT_EQ(shadow.alpha, 0.44f);
    // Away from the sun, by its height over the ground.
    const auto sun = scene.light.sun;
    // The 60 is measured from zero, not from the ground, so the ground's height is taken off. For
    // each unit of height the shadow moves by sun.x / sun.y and sun.z / sun.y, against the sun.
    const float height = 60 - scene.terrain.height(512, 512);
    EXPECT_NEAR(shadow.centre.x, 512 - height * sun.x / sun.y, 4);
    EXPECT_NEAR(shadow.centre.y, 512 - height * sun.z / sun.y, 4);
}

TEST(Wildlife3D, ThoseOnTheGroundNeedAShadowOnlyWithoutTheSuns) {
    Scene scene;
    for (int i = 0; i < 40; ++i) scene.add(Kind::Mouse, 400 + 6 * static_cast<float>(i));
    scene.collect();
    EXPECT_TRUE(scene.shown.shadows.empty());
    // Without the mapped shadows of the sun each mouse needs one of its own.
    scene.light.mapped = false;
    scene.collect();
    EXPECT_EQ(scene.shown.shadows.size(), 40u);
    for (const Wildlife3D::Shadow& shadow : scene.shown.shadows) {
        EXPECT_FLOAT_EQ(shadow.alpha, 0.4f);
        // No two may share a place in the shadow texture, or one mouse would get the outline of
        // another; a shadow is not compared with itself.
        for (const Wildlife3D::Shadow& other : scene.shown.shadows)
            EXPECT_TRUE(&shadow == &other || shadow.uv != other.uv);
    }
}
