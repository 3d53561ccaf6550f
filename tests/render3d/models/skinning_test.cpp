/*
 * Checks skinning on a skeleton of two nodes whose numbers can be followed by hand. The pose tests
 * change a fresh arm(), let posePalette append one matrix for each node, and compare where moved()
 * takes a point with where it belongs. Ordinary keys come first, then broken channels, parents in
 * a circle and a scale of zero, and last the matrix inverse by itself.
 */
#include "render3d/models/skinning.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

namespace vyr::render3d {
namespace {

using Skeleton = Model3D::Skeleton;
using Path = Skeleton::Channel::Path;

// Sine and cosine of 45 degrees: a quaternion with this in y and w turns by 90.
constexpr float kHalf = std::numbers::sqrt2_v<float> / 2;

Vec3 moved(const std::vector<float>& palette, std::size_t node, Vec3 point) {
    Mat4 m;
    std::copy_n(palette.begin() + static_cast<std::ptrdiff_t>(16 * node), 16, m.m.begin());
    return formats::transformPoint(m, point);
}

void expectNear(Vec3 a, Vec3 b) {
    EXPECT_NEAR(a.x, b.x, 1e-4);
    EXPECT_NEAR(a.y, b.y, 1e-4);
    EXPECT_NEAR(a.z, b.z, 1e-4);
}

// The parent has the higher index, so a single pass in array order would meet the child before its
// parent.
Skeleton arm() { // node 0 hangs on node 1
    Skeleton s;
    s.nodes.resize(2);
    s.nodes[0] = {.parent = 1, .translation = {0, 1, 0}};
    s.rootTransform = mat4FromTrs({}, {}, {32, 32, 32});
    return s;
}

TEST(Skinning, AnimationMovesVerticesInModelSpace) {
    Skeleton s = arm();
    s.animations.push_back({.name = "turn", .duration = 2, .channels = {}});
    s.animations[0].channels.push_back(
        {.node = 1, .path = Path::Rotation, .times = {0, 2}, .values = {0, 0, 0, 1, 0, 0, -1, 0}});
    std::vector<float> palette{7};
    posePalette(s, 0, 1, palette);
    ASSERT_EQ(palette.size(), 33u); // after what was there
    palette.erase(palette.begin());
    // Half of 180 degrees, the shorter way from q to -q: clockwise.
    expectNear(moved(palette, 0, {0, 32, 0}), {32, 0, 0});
    expectNear(moved(palette, 1, {0, 32, 0}), {32, 0, 0});

    palette.clear();
    posePalette(s, 0, 99, palette); // the last key holds
    expectNear(moved(palette, 0, {0, 32, 0}), {0, -32, 0});
    palette.clear();
    // Without an animation the rest pose stands, and its palette leaves the vertices where they
    // are.
    posePalette(s, -1, 1, palette);
    expectNear(moved(palette, 0, {0, 32, 0}), {0, 32, 0});
}

TEST(Skinning, ChannelsStepAndBrokenOnesAreLeftOut) {
    Skeleton s = arm();
    const auto at = [&](Skeleton::Channel channel, float time) {
        s.animations = {{.name = "", .duration = 2, .channels = {std::move(channel)}}};
        std::vector<float> palette;
        posePalette(s, 0, time, palette);
        return moved(palette, 1, {});
    };
    // Between the keys at 1 and 2 the x goes from 1 to 3: at 1.5 it is 2, and the root's scale
    // makes that 64. A stepped channel keeps the 1 until time 2, hence 32.
    const Skeleton::Channel slide{.node = 1, .times = {0, 1, 2}, .values = {0, 0, 0, 1, 0, 0, 3, 0, 0}};
    expectNear(at(slide, 1.5f), {64, 0, 0});
    Skeleton::Channel step = slide;
    step.step = true;
    expectNear(at(step, 1.99f), {32, 0, 0});
    expectNear(at(step, 1), {32, 0, 0});
    Skeleton::Channel cut = slide;
    // Three keys need nine numbers and eight are left, so the whole channel is dropped and the
    // node rests.
    cut.values.pop_back();
    expectNear(at(cut, 1.5f), {});
    Skeleton::Channel stray = slide;
    stray.node = 2;
    expectNear(at(stray, 1.5f), {});
}

TEST(Skinning, CirclesAndFlatNodesStayFinite) {
    Skeleton s = arm();
    // Each node is now the other's parent, so a walk up to the root would never end by itself.
    s.nodes[1].parent = 0;
    std::vector<Mat4> rest;
    restWorld(s, rest);
    ASSERT_EQ(rest.size(), 2u);
    for (const Mat4& m : rest) EXPECT_EQ(m[15], 1);

    s = arm();
    // A scale of zero leaves no inverse to build the palette from; the vertices then stay in
    // place.
    s.nodes[1].scale = {};
    s.animations.push_back({});
    std::vector<float> palette;
    posePalette(s, 0, 0, palette);
    expectNear(moved(palette, 0, {1, 2, 3}), {1, 2, 3});
}

TEST(Skinning, Inverse) {
    const Mat4 m = mat4FromTrs({3, -4, 5}, {0, kHalf, 0, kHalf}, {2, 0.5f, -1});
    Mat4 inverse;
    ASSERT_TRUE(mat4Inverse(m, inverse));
    const Mat4 one = m * inverse;
    for (std::size_t i = 0; i < 16; ++i) EXPECT_NEAR(one[i], Mat4::identity()[i], 1e-5) << i;
    Mat4 flat = Mat4::identity();
    flat[0] = 0;
    EXPECT_FALSE(mat4Inverse(flat, inverse));
}

} // namespace
} // namespace vyr::render3d
