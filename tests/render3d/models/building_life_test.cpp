/*
 * Builds small models of named blades by hand and measures how far BuildingLife turns their nodes.
 * A test first fills the fixture's model and hands it to addModel. The turning tests then call
 * turned(), which advances the world frame by frame, with beginFrame ahead of each pose, and reads
 * the angle back from the palette.
 */
#include "render3d/models/building_life.h"

#include "game/support/flat_world.h"
#include "render3d/models/renderer/transforms.h"

#include <gtest/gtest.h>

#include <cmath>

namespace vyr::render3d {
namespace {

using formats::Model3D;

// A node with blades in its x-z plane, `out` from its middle.
void addBlades(Model3D& model, const char* name, float out = 0, int parent = -1) {
    const auto node = static_cast<std::uint8_t>(model.skeleton.nodes.size());
    model.skeleton.nodes.push_back({.parent = parent, .name = name, .translation = {10, 5, 0}});
    // A child's own (10, 5) comes on top of its parent's, which makes (20, 10). This holds for one
    // level of nesting only.
    const Vec3 middle{parent < 0 ? 10.0f : 20.0f, parent < 0 ? 5.0f : 10.0f, 0};
    for (const Vec3 p : {Vec3{-4, 0, -4}, {4, 0, -4}, {4, 0, 4}, {-4, 0, -4}, {4, 0, 4}, {-4, 0, 4}})
        model.body.vertices.push_back(
            {.position = middle + p + Vec3{out, 0, 0}, .joints = {node}, .weights = {255}});
}

class BuildingLifeTest : public testing::Test {
protected:
    // How far the node turns about its upright axis in a tenth of a second, and then while the game is
    // paused.
    float turned(std::size_t node, int pausedFrames = 0) {
        // With `ticks` at 0 the world's clock stands still while frames go on, which is how a
        // pause looks from here.
        const auto run = [&](int frames, std::uint32_t ticks) {
            float angle = 0;
            while (frames-- > 0) {
                game.world.ticks += ticks;
                life.beginFrame(game.world, 0.01f, 0);
                std::vector<float> palette;
                float sway = 0;
                const int first = life.pose(game.world, building, model, 0, false, false, palette, sway);
                // Elements 0 and 8 of the node's matrix hold the cosine and sine of a turn about
                // the upright axis. A negative result of pose counts as no turn.
                angle = first < 0 ? 0 : std::atan2(palette[16 * node + 8], palette[16 * node]);
            }
            return angle;
        };
        const float before = run(1000, 1); // it turns evenly by then
        const float after = run(10, 1);
        // The remainder undoes the jump where atan2 wraps round. With a pause the difference also
        // spans the running tenth of a second before it: 0.352 then and 0.704 in the pause make
        // the 1.056 expected below.
        return std::remainder((pausedFrames ? run(pausedFrames, 0) : after) - before,
                              2 * std::numbers::pi_v<float>);
    }

    testworld::Game game;
    // Refers into `game`, which therefore has to be declared first.
    game::Building& building = game.buildingAt(0, game.building(0, testworld::PowerPlant, 10, 10));
    Model3D model;
    BuildingLife life;
};

TEST_F(BuildingLifeTest, CentredFansTurnWithTheBuildingsHealth) {
    addBlades(model, "Fan1");
    // The 3 is `out`, not a parent: these blades sit beside their node's middle, so the node must
    // stay still.
    addBlades(model, "fan2", 3);
    addBlades(model, "FlagPole1");
    life.addModel(model, 0);
    EXPECT_NEAR(turned(0), 0.8f, 0.02f);
    EXPECT_EQ(turned(1), 0);
    EXPECT_EQ(turned(2), 0);
    building.health = 200; // of 1000
    EXPECT_NEAR(turned(0), 0.8f * 0.44f, 0.02f);
    EXPECT_NEAR(turned(0, 200), 0.8f * 0.44f * 3, 0.05f); // stops 0.2 s into the pause
}

TEST_F(BuildingLifeTest, PartsCarryWhatHangsOnThem) {
    addBlades(model, "rotor");
    addBlades(model, "lamp", 0, 0);
    life.addModel(model, 0);
    EXPECT_NEAR(turned(1), 0.7f, 0.02f);
}

TEST_F(BuildingLifeTest, HighSlotsHaveAStateOfTheirOwn) {
    addBlades(model, "fan");
    life.addModel(model, 0);
    game::Side& side = game.world.sides[7];
    side.buildings.resize(5000);
    game::Building& far = side.buildings[4999];
    far = building;
    far.side = 7;
    far.slot = 4999;
    std::vector<float> palette;
    float sway = 0;
    EXPECT_EQ(life.pose(game.world, far, model, 0, false, false, palette, sway), 0);
}

} // namespace
} // namespace vyr::render3d
