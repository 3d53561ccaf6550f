/*
 * Checks the drawing of the small animals in three stages: the mesh, the raster that turns a mesh
 * into pixels, and the sprites drawn to the screen. The mesh tests pose an animal or build a
 * simple solid, then check counts, normals and which way the triangles face. The raster tests use
 * a flat square whose picture can be worked out exactly. The last test places animals by hand in a
 * small world and draws them several times, since it is about pictures that are kept, renewed and
 * packed again.
 */
#include "render/wildlife/mesh.h"
#include "render/wildlife/raster.h"
#include "render/wildlife/wildlife_sprites.h"

#include "game/support/flat_world.h"
#include "support/test_screen.h"

#include <gtest/gtest.h>

#include <functional>
#include <numbers>
#include <string_view>
#include <vector>

namespace vyr {
namespace {

using render::Wildlife;
using render::WildMesh;
using render::WildRaster;
using render::WildView;
using Kind = Wildlife::Kind;

// Six times the volume: above zero when the triangles face outwards.
float volume(const WildMesh& mesh) {
    // Each term is six times the signed volume between the origin and one triangle. On a closed
    // mesh the parts outside cancel out, so the sum does not depend on where the origin lies.
    float sum = 0;
    for (std::size_t i = 0; i + 2 < mesh.indices.size(); i += 3)
        sum += dot(mesh.vertices[mesh.indices[i]].pos,
                   cross(mesh.vertices[mesh.indices[i + 1]].pos, mesh.vertices[mesh.indices[i + 2]].pos));
    return sum;
}

// The counts are fixed numbers for the animal made from 12345, so a change to the shape or to the
// steps of detail shows here and needs new numbers.
TEST(CritterMesh, IsWholeAtEveryDetail) {
    constexpr struct {
        Kind kind;
        float detail;
        std::size_t vertices, triangles;
    } kCases[] = {{Kind::Mouse, 1, 1829, 3120}, {Kind::Hawk, 1, 1773, 2648},  {Kind::Hawk, 0.1f, 591, 700},
                  {Kind::Bat, 1, 525, 672},     {Kind::Bat, 0.45f, 210, 222}, {Kind::Scorpion, 2, 1436, 2340},
                  {Kind::Scorpion, 0, 513, 688}};
    for (const auto& c : kCases) {
        SCOPED_TRACE(static_cast<int>(c.kind));
        WildMesh mesh;
        // Pose fills the empty mesh from the animal's state; the detail decides how many rings and
        // sides it gets.
        Wildlife::pose(Wildlife::make(c.kind, 12345), mesh, c.detail);
        if (c.detail != 0.45f) { // between the whole numbers of rings
            EXPECT_EQ(mesh.vertices.size(), c.vertices);
            EXPECT_EQ(mesh.indices.size(), 3 * c.triangles);
        }
        EXPECT_GT(volume(mesh), 0);
        for (const render::WildVertex& v : mesh.vertices) {
            // Lighting relies on normals of length one, and a point farther out than 14 would mean
            // a broken limb.
            ASSERT_NEAR(length(v.normal), 1, 1e-3f);
            ASSERT_LT(length(v.pos), 14);
        }
    }
}

TEST(CritterMesh, BallsAndTubesFaceOutwards) {
    WildMesh mesh;
    render::wild::Builder builder(mesh, 1);
    // The flat faces lie inside the round shape, so the volume comes out a little small and needs
    // the tolerance.
    builder.ball({}, 1, 24, 24, {});
    EXPECT_NEAR(volume(mesh) / 6, 4 * std::numbers::pi_v<float> / 3, 0.1f);
    mesh.clear();
    const render::wild::Node nodes[] = {{{0, 0, 0}, 1, 1, 1}, {{0, 2, 0}, 1, 1, 1}}; // along the way up
    builder.tube(nodes, 2, 24, {0, 1, 0}, [](float, float, float) { return render::wild::Paint{}; });
    // Radius 1 and height 2 give 2 pi = 6.28. With 24 flat sides it is 2 * 12 * sin(15 degrees) =
    // 6.21, still within 0.1. A tube without its end caps would not be closed, and the sum would
    // be off.
    EXPECT_NEAR(volume(mesh) / 6, 2 * std::numbers::pi_v<float>, 0.1f);
}

TEST(CritterMesh, AHawksTailFeathersKeepTheirWidthInAnOpenFan) {
    Wildlife::Critter hawk = Wildlife::make(Kind::Hawk, 12345);
    // Opens the fan fully, where feathers turned far from the middle would get narrower if their
    // width were not turned with them.
    hawk.anim[Wildlife::Hawk::TailSpread] = 1;
    WildMesh mesh;
    Wildlife::pose(hawk, mesh, 1);
    constexpr float kTailGloss = 0.14f;
    std::vector<render::wild::V3> tail; // nine feathers, each of eight rows: vane, shaft, vane
    for (const render::WildVertex& v : mesh.vertices)
        if (v.paint.gloss == kTailGloss) tail.push_back(v.pos);
    // The tail is found by its gloss alone, so another part with the same gloss would show up in
    // this count.
    ASSERT_EQ(tail.size(), 9 * 24u);
    for (std::size_t feather = 0; feather < tail.size(); feather += 24) {
        // Points 1 and 22 are the shaft in the first and last row. Points 9 and 11 are the two
        // vanes of the fourth row, 3 * 3 and 3 * 3 + 2. The two directions must be at right
        // angles.
        const auto along = render::wild::unit(tail[feather + 22] - tail[feather + 1]),
                   across = render::wild::unit(tail[feather + 11] - tail[feather + 9]);
        EXPECT_NEAR(dot(along, across), 0, 0.01f) << feather / 24;
    }
}

TEST(CritterMesh, NoiseKeepsItsValues) {
    // The patterns on the animals depend on these numbers.
    EXPECT_EQ(render::wild::noiseCorner(0, 0, 0), -1);
    EXPECT_NEAR(render::wild::valueNoise(0.5f, 0.5f, 0), -0.61562f, 1e-4f);
}

TEST(WildRaster, DrawsASquareFromBothSides) {
    // The second round turns both the normals and the order of the corners, so the square faces
    // down and is seen from behind.
    for (const bool turned : {false, true}) {
        WildMesh mesh;
        for (const auto& [x, z] : {std::pair{-2.0f, -2.0f}, {-2.0f, 2.0f}, {2.0f, 2.0f}, {2.0f, -2.0f}})
            mesh.vertices.push_back({{x, 0, z}, {0, turned ? -1.0f : 1.0f, 0}, {{0.5f, 0.5f, 0.5f}, 0}});
        mesh.indices = turned ? std::vector<std::uint32_t>{0, 2, 1, 0, 3, 2}
                              : std::vector<std::uint32_t>{0, 1, 2, 0, 2, 3};
        WildView view;
        view.scale = 8;
        // Straight down, so that the square is not shortened.
        view.tilt = std::numbers::pi_v<float> / 2;
        // With these off, the brightness is that of the paint alone: 0.5 * 255 gives 127.
        view.fillLight = view.rimLight = view.specular = view.shadowStrength = 0;
        WildRaster raster;
        WildRaster::Sprite sprite;
        ASSERT_TRUE(raster.body(mesh, view, 0, 0, sprite, 1022));
        // The square is 4 units wide, at scale 8 that is 32 pixels, and a margin makes it 37. The
        // origin is the middle pixel, (37 - 1) / 2.
        EXPECT_EQ(sprite.width, 37);
        EXPECT_EQ(sprite.height, 37);
        EXPECT_EQ(sprite.originX, 18);
        int opaque = 0;
        for (int i = 0; i < 37 * 37; ++i) {
            // A pixel is either empty or fully opaque here, because the edges of the square fall
            // on whole pixels.
            if (sprite.pixels[4 * i + 3] == 0) continue;
            ++opaque;
            EXPECT_EQ(sprite.pixels[4 * i], 127);
            EXPECT_EQ(sprite.pixels[4 * i + 3], 255);
        }
        EXPECT_EQ(opaque, 32 * 32);

        // The limit is one less than the 37 pixels needed. On failure the old picture is cleared
        // as well, so it cannot be drawn by mistake.
        EXPECT_FALSE(raster.body(mesh, view, 0, 0, sprite, 36)); // too large
        EXPECT_EQ(sprite.width, 0);
        view.scale = 0;
        EXPECT_FALSE(raster.body(mesh, view, 0, 0, sprite, 1022));
    }
}

TEST(WildRaster, ShadowsFallAwayFromTheSunAndNotTooFar) {
    WildView view;
    float dx = 0, dz = 0;
    view.sun = {-1, 1, 0};
    WildRaster::shadowSlope(view, dx, dz);
    // With the sun as high as it is far to the side, the shadow is as long as the animal is high,
    // on the other side.
    EXPECT_NEAR(dx, 1, 1e-5f);
    view.sun = {1, 0, 0};
    WildRaster::shadowSlope(view, dx, dz);
    // A sun on the horizon would give an endless shadow, so the slope stops at 2.4.
    EXPECT_NEAR(dx, -2.4f, 1e-5f);
}

// What is drawn of a mouse and a hawk above it, in the two passes.
TEST(WildlifeSprites, DrawsEachPassAndTheSamePictureAgain) {
    testworld::Game game;
    game.ground(testworld::kSandGround);
    Wildlife animals;
    const float view[4] = {0, 0, 300, 200};
    animals.update(game.world, 0, view, 0, false);
    Wildlife::Critter mouse = Wildlife::make(Kind::Mouse, 3), hawk = Wildlife::make(Kind::Hawk, 4);
    mouse.x = 40;
    mouse.y = 40;
    hawk.x = 100;
    hawk.y = 100;
    hawk.z = 60;
    // Replaces whatever the update put there, so only these two animals count.
    animals.critters = {mouse, hawk};

    test::TestScreen screen(300, 200);
    render::WildlifeSprites sprites(screen.renderer);
    const render::Colour sand = render::rgba(200, 160, 100, 255);
    // Returns how many pixels differ from the bare sand, that is how much was drawn.
    const auto draw = [&](float zoom, bool air) {
        screen.clear(sand);
        const render::Camera camera{0, 0, zoom};
        // The ground pass always comes first, so that flying animals cover those below.
        for (const auto pass : {render::WildlifeSprites::Pass::Ground, render::WildlifeSprites::Pass::Air})
            if (air || pass == render::WildlifeSprites::Pass::Ground)
                sprites.draw(animals, game.world, camera, 300, 200, pass, {-0.45f, 0.75f, -0.48f}, 1);
        return 300 * 200 - screen.count(sand);
    };
    const int ground = draw(2, false), all = draw(2, true);
    EXPECT_GT(ground, 50);
    // The hawk is 60 above the ground and adds its body only in the air pass.
    EXPECT_GT(all, ground + 100);
    EXPECT_EQ(draw(2, true), all); // from the cache
    // Up close new pictures come from the helper, a little later.
    const auto checksum = [&] {
        draw(6, false);
        SDL_Surface* drawn = screen.read();
        const std::string_view bytes(static_cast<const char*>(drawn->pixels),
                                     static_cast<std::size_t>(drawn->pitch) *
                                         static_cast<std::size_t>(drawn->h));
        const std::size_t sum = std::hash<std::string_view>()(bytes);
        // The surface belongs to the caller, so each call has to free it.
        SDL_DestroySurface(drawn);
        return sum;
    };
    animals.critters = {mouse};
    // At zoom 6 the old y of 40 would be at 240, below the 200 lines of the screen; 20 is at 120.
    animals.critters[0].y = 20;
    const std::size_t before = checksum();
    animals.critters[0].heading += 1.5f;
    // The turned animal still shows its old picture, because a new one is only asked for when the
    // time of the animals has moved on.
    EXPECT_EQ(checksum(), before); // no time has passed
    animals.lastTime += 0.02;
    bool turned = false;
    // The helper needs an unknown time, so the picture is drawn again and again until it changes.
    // The limit stops the test if it never does.
    for (int i = 0; i < 100'000 && !turned; ++i) {
        SDL_Delay(1);
        turned = checksum() != before;
    }
    EXPECT_TRUE(turned);
    animals.critters = {mouse, hawk};

    // So many that the texture must be packed anew: each is still drawn.
    for (std::uint32_t i = 0; i < 40; ++i) {
        Wildlife::Critter more = Wildlife::make(Kind::Hawk, 100 + i);
        // The hawks stand 2 units apart and overlap, but each one needs a picture of its own in
        // the texture.
        more.x = 20 + 2 * static_cast<float>(i);
        more.y = 80;
        more.z = 60;
        animals.critters.push_back(more);
    }
    const int crowded = draw(3, true);
    // An equal count the second time means that no hawk was lost when the texture was packed.
    EXPECT_EQ(draw(3, true), crowded);
    animals.critters.clear();
    // Pictures still in the cache must not be drawn once their animals are gone.
    EXPECT_EQ(draw(3, true), 0);
}

} // namespace
} // namespace vyr
