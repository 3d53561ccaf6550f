/*
 * Checks the planning behind the 3D models on meshes made up on the spot: how a building is split
 * into parts that arrive one after another, how surfaces fill a grid, which wheels and track links
 * turn, and what marks they leave. Small helpers append loose triangles to a mesh, and several
 * tests find a shape again by counting the vertices or triangles added before it. The order in
 * which shapes are added therefore matters there. The last test reads frame maps and poses from
 * JSON files in a temporary folder.
 */
#include "render3d/models/assembly.h"
#include "render3d/models/frame_map.h"
#include "render3d/models/running_gear.h"
#include "render3d/models/surface_grid.h"
#include "render3d/models/track_marks.h"
#include "render3d/models/wheel_nodes.h"

#include "support/temp_dir.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

namespace vyr::render3d {
namespace {

using formats::MeshPart;
using formats::Model3D;
using formats::Vec3;
using Kind = DriveAttr::Kind;
using testing::FloatNear;

// Only the position is set; everything else in a vertex keeps its default. No vertex is shared, so
// the vertex count divided by three is the number of triangles.
void triangle(MeshPart& part, Vec3 a, Vec3 b, Vec3 c) {
    for (const Vec3 p : {a, b, c}) part.vertices.push_back({.position = p});
}

void quad(MeshPart& part, Vec3 a, Vec3 b, Vec3 c, Vec3 d) {
    triangle(part, a, b, c);
    triangle(part, a, c, d);
}

// Its sides are cut into `rows`, so that large ones have triangles at every height.
void box(MeshPart& part, Vec3 low, Vec3 high, int rows = 1) {
    const Vec3 a{low.x, 0, low.z}, b{high.x, 0, low.z}, c{high.x, 0, high.z}, d{low.x, 0, high.z};
    const auto at = [&](Vec3 p, int row) {
        p.y = low.y + (high.y - low.y) * static_cast<float>(row) / static_cast<float>(rows);
        return p;
    };
    quad(part, at(a, 0), at(b, 0), at(c, 0), at(d, 0));
    quad(part, at(a, rows), at(b, rows), at(c, rows), at(d, rows));
    // With the two lids this makes 4 + 8 * rows triangles: 12 for one row, 20 for two. The tests
    // below use these numbers to find a box in the mesh.
    for (int row = 0; row < rows; ++row)
        for (const auto& [from, to] : {std::pair(a, b), {b, c}, {c, d}, {d, a}})
            quad(part, at(from, row), at(to, row), at(to, row + 1), at(from, row + 1));
}

// An open tube whose axle lies along x. It adds 24 * 6 = 144 vertices and has no end faces.
void cylinder(MeshPart& part, Vec3 middle, float radius, float halfWidth) {
    constexpr int kSides = 24;
    const auto rim = [&](int i, float x) {
        const float angle = static_cast<float>(i) * 2 * std::numbers::pi_v<float> / kSides;
        return middle + Vec3{x, radius * std::cos(angle), radius * std::sin(angle)};
    };
    for (int i = 0; i < kSides; ++i)
        quad(part, rim(i, -halfWidth), rim(i + 1, -halfWidth), rim(i + 1, halfWidth), rim(i, halfWidth));
}

TEST(Assembly, TowerInOnePieceGrowsInLayers) {
    Model3D model;
    box(model.body, {-5, 0, -5}, {5, 42, 5}, 6);
    const AssemblyPlan plan = planAssembly(model);
    ASSERT_EQ(plan.parts.size(), 6u);
    EXPECT_EQ(plan.triangleParts.size(), model.body.vertices.size() / 3);
    constexpr int kStarts[] = {13, 48, 83, 118, 153, 188};
    for (std::size_t i = 0; i < 6; ++i) {
        const AssemblyAttrs attrs = assemblyVertexAttrs(plan.parts[i]);
        EXPECT_EQ(attrs.bytes,
                  (std::array<std::uint8_t, 4>{static_cast<std::uint8_t>(kStarts[i]), 41, 0, 65}));
    }
    // Layers are 7 high, so a height of 10 is in the second one, index 1. A point above the roof
    // belongs to the last part, and a plan without parts answers -1.
    EXPECT_EQ(assemblyPartAt(plan, {0, 10, 0}), 1);
    EXPECT_EQ(assemblyPartAt(plan, {0, 99, 0}), 5);
    EXPECT_EQ(assemblyPartAt({}, {}), -1);
    EXPECT_TRUE(planAssembly({}).parts.empty());
}

TEST(Assembly, PartsComeInTheirOwnWays) {
    Model3D model;
    box(model.body, {-20, 0, -20}, {20, 12, 20}, 2);  // the hall
    box(model.body, {-18, 12, -18}, {18, 15, 18}, 2); // its roof
    box(model.body, {24, 0, 20}, {28, 30, 24}, 2);    // a mast in the corner
    box(model.body, {-3, 15.1f, -3}, {3, 40, 3}, 2);  // a chimney
    box(model.body, {-2, 3, 21}, {2, 4, 22});         // a small thing on the wall
    const AssemblyPlan plan = planAssembly(model);
    ASSERT_EQ(plan.parts.size(), 4u);
    // Takes the number of a triangle. The first four boxes have 20 each, so 0, 20, 40, 60 and 80
    // are the first triangles of the five boxes.
    const auto motionOf = [&](std::size_t triangle) {
        return plan.parts[plan.triangleParts[triangle]].motion;
    };
    using Motion = AssemblyPart::Motion;
    EXPECT_EQ(motionOf(0), Motion::Extrude);
    EXPECT_EQ(motionOf(20), Motion::Lower);
    EXPECT_EQ(motionOf(40), Motion::Hinge);
    EXPECT_EQ(motionOf(60), Motion::Telescope);
    // Five boxes make four parts: the small one goes with the hall.
    EXPECT_EQ(plan.triangleParts[80], plan.triangleParts[0]);
    for (const AssemblyPart& part : plan.parts) {
        EXPECT_GE(part.start, 0.05f);
        EXPECT_LE(part.start + part.duration, 0.9001f);
    }
    EXPECT_GT(plan.parts[plan.triangleParts[60]].start, plan.parts[plan.triangleParts[20]].start);
}

// A file of some kilobytes can hold thousands of triangles that each cover everything.
TEST(SurfaceGrid, SoonHasEnough) {
    Model3D model;
    for (int i = 0; i < 4000; ++i) triangle(model.body, {-500, 1, -500}, {500, 1, -500}, {0, 2, 500});
    SurfaceGrid grid(model, 2, 1 << 20);
    ASSERT_EQ(grid.columns, 501);
    std::size_t filled = 0;
    float highest = 0;
    grid.fill(model.body, [&](std::size_t, float height) {
        ++filled;
        highest = std::max(highest, height);
    });
    EXPECT_NEAR(highest, 2, 0.01f);
    // Half of 501 * 501 cells for each of 4000 triangles would be some 500 million calls, so the
    // fill has to stop long before the end of the list.
    EXPECT_LT(filled, 20'000'000u);
}

TEST(RunningGear, WheelsTurnWithTheirHubs) {
    MeshPart body, house;
    box(body, {-5, 4, -12}, {5, 12, 12});
    for (const float x : {-8.0f, 8.0f})
        for (const float z : {-8.0f, 8.0f}) cylinder(body, {x, 4, z}, 4, 2);
    cylinder(house, {10.5f, 4, 8}, 1, 0.5f); // a hub cap: inside, but its middle is outside the tyre
    cylinder(house, {8, 4, -8}, 1, 2.5f);    // a hub
    cylinder(house, {0, 10, 0}, 4, 2);       // a dome, off the ground
    const std::array<const MeshPart*, 3> parts{&body, nullptr, &house};
    const DriveGear gear = planDriveGear(parts, {});
    EXPECT_EQ(gear.wheels, 4);
    EXPECT_EQ(gear.loops, 0);
    ASSERT_EQ(gear.attrs.size(), 3u);
    ASSERT_EQ(gear.attrs[2].size(), house.vertices.size());
    EXPECT_EQ(gear.attrs[0][0].kind, Kind::None);
    const DriveAttr& hub = gear.attrs[2][24 * 6];
    EXPECT_EQ(gear.attrs[2][0].kind, Kind::None);
    EXPECT_EQ(hub.kind, Kind::Wheel);
    // Height and z of the axle, then the radius, which is the 4 of the tyre and not the 1 of the
    // hub.
    EXPECT_THAT(hub.param,
                testing::ElementsAre(FloatNear(4, .01f), FloatNear(-8, .01f), FloatNear(4, .01f), 0));
    EXPECT_EQ(hub.lateralHi, 136);
    EXPECT_EQ(gear.attrs[2].back().kind, Kind::None);

    TrackContact contact;
    ASSERT_TRUE(trackContactFromGear(gear.contacts, contact));
    ASSERT_EQ(contact.bands.size(), 2u);
    EXPECT_NEAR(contact.bands[0].centre, -8, 1e-4);
    EXPECT_EQ(contact.pattern, TrackPattern::NarrowTyre);

    // Wheels that the skeleton turns are left to it.
    for (formats::MeshVertex& vertex : body.vertices) vertex.weights[0] = 255;
    EXPECT_EQ(planDriveGear(parts, std::vector<std::uint8_t>{1}).wheels, 0);
    EXPECT_EQ(planDriveGear({}, {}).wheels, 0);
}

// On a node of the skeleton, whose own x is the axle.
TEST(RunningGear, WheelsOfTheSkeletonRoll) {
    Model3D model;
    cylinder(model.body, {8, 4, -6}, 4, 1);
    for (formats::MeshVertex& vertex : model.body.vertices) {
        vertex.joints[0] = 1;
        vertex.weights[0] = 255;
    }
    model.skeleton.nodes = {{.name = "hull"}, {.parent = 0, .name = "Wheel_R1", .translation = {8, 4, -6}}};
    std::vector<DriveContact> contacts;
    const std::vector<WheelNode> wheels = findWheelNodes(model, contacts);
    ASSERT_EQ(wheels.size(), 1u);
    EXPECT_NEAR(wheels[0].radius, 4, 0.01f);
    ASSERT_EQ(contacts.size(), 1u);
    EXPECT_NEAR(contacts[0].to, 9, 0.01f);

    std::vector<float> palette;
    const float quarter = 4 * std::numbers::pi_v<float> / 2; // of its circumference
    poseWheelNodes(wheels, 2, quarter, 0, palette);
    ASSERT_EQ(palette.size(), 32u);
    // Each node has a matrix of 16 floats; the wheel is node 1, so its own starts at 16.
    formats::Mat4 pose{};
    std::copy(palette.begin() + 16, palette.end(), pose.m.begin());
    const Vec3 top = formats::transformPoint(pose, {8, 8, -6}); // the vehicle drives north, to -z
    // The top of the wheel, 4 above the axle, comes to the front after a quarter turn: at the
    // height of the axle, 4, and at z -6 - 4 = -10.
    EXPECT_NEAR(top.y, 4, 0.01f);
    EXPECT_NEAR(top.z, -10, 0.01f);
}

TEST(RunningGear, EveryLinkMovesToTheNextOnesPlace) {
    MeshPart body;
    box(body, {-6, 2, -12}, {6, 20, 12});
    constexpr int kLinks = 24;
    constexpr float kTurn = 2 * std::numbers::pi_v<float>;
    std::vector<Vec3> centres;
    for (int i = 0; i < kLinks; ++i) {
        const float angle = kTurn * static_cast<float>(i) / kLinks;
        centres.push_back({9, 6 + 5 * std::cos(angle), 5 * std::sin(angle)});
        box(body, centres.back() - Vec3{2, 0.4f, 0.4f}, centres.back() + Vec3{2, 0.4f, 0.4f});
    }
    const std::array<const MeshPart*, 1> parts{&body};
    const DriveGear gear = planDriveGear(parts, {});
    EXPECT_EQ(gear.loops, 1);
    EXPECT_EQ(gear.links, kLinks);
    ASSERT_EQ(gear.contacts.size(), 1u);
    EXPECT_TRUE(gear.contacts[0].tracked);
    for (std::size_t i = 0; i < kLinks; ++i) {
        // A box has 36 vertices and the hull comes first, so link i starts at 36 * (i + 1).
        const DriveAttr& attr = gear.attrs[0][36 * (i + 1)];
        ASSERT_EQ(attr.kind, Kind::TurningLink);
        // The first two parameters are the y and z of the pivot, the third is the angle. Turning
        // the centre of a link by it must lead to a neighbour's centre.
        const float c = std::cos(attr.param[2]), s = std::sin(attr.param[2]);
        const float y = centres[i].y - attr.param[0], z = centres[i].z - attr.param[1];
        const Vec3 moved{9, attr.param[0] + c * y - s * z, attr.param[1] + s * y + c * z};
        // Adding kLinks first keeps the unsigned index from dropping below zero at link 0, whose
        // neighbour is link 23.
        const float before = formats::length(moved - centres[(i + kLinks - 1) % kLinks]);
        const float after = formats::length(moved - centres[(i + 1) % kLinks]);
        // Either direction will do. Neighbours are about 1.3 apart, so a link that stays where it
        // is fails.
        EXPECT_LT(std::min(before, after), 0.01f) << i;
    }
}

TEST(TrackMarks, ContactsBecomeBands) {
    struct Case {
        std::vector<DriveContact> contacts;
        bool ok;
        std::vector<float> centres;
        TrackPattern pattern;
        float period, halfWidth;
    };
    // Bands come out from left to right, whatever the order of the contacts. A gap of 0.2 is
    // closed: -9 to -6 and -5.8 to -3 become one band around -6. Centres of -7.4 and 7.6 are
    // evened out to 7.5 on both sides, while -2 and 6 stay as they are. One tracked contact makes
    // the whole pattern a tread, and a half width of 1 becomes 1.5. A lone contact 0.7 wide, none
    // at all and seven separate ones are refused.
    for (const Case& c : {
             Case{{{3, 9}, {-9, -3}}, true, {-6, 6}, TrackPattern::WideTyre, 12, 3},
             Case{{{-9, -6}, {-5.8f, -3}}, true, {-6}, TrackPattern::WideTyre, 12, 3},
             Case{{{-8.4f, -6.4f}, {6.6f, 8.6f}}, true, {-7.5f, 7.5f}, TrackPattern::NarrowTyre, 6, 1},
             Case{{{-3, -1}, {5, 7}}, true, {-2, 6}, TrackPattern::NarrowTyre, 6, 1},
             Case{{{-3, -1}, {5, 7, 0, 0, true}}, true, {-2, 6}, TrackPattern::Tread, 7.5f, 1.5f},
             Case{{{0, 0.7f}}, false, {}, {}, 0, 0},
             Case{{}, false, {}, {}, 0, 0},
             Case{{{0, 1}, {2, 3}, {4, 5}, {6, 7}, {8, 9}, {10, 11}, {12, 13}}, false, {}, {}, 0, 0},
         }) {
        TrackContact out;
        ASSERT_EQ(trackContactFromGear(c.contacts, out), c.ok);
        if (!c.ok) continue;
        ASSERT_EQ(out.bands.size(), c.centres.size());
        for (std::size_t i = 0; i < c.centres.size(); ++i) {
            EXPECT_NEAR(out.bands[i].centre, c.centres[i], 1e-4);
            EXPECT_NEAR(out.bands[i].halfWidth, c.halfWidth, 1e-4);
        }
        EXPECT_EQ(out.pattern, c.pattern);
        EXPECT_NEAR(out.period, c.period, 1e-4);
    }
    EXPECT_EQ(fallbackTrackContact("HEAVY QUAD HARVESTER").period, 7);
    EXPECT_EQ(fallbackTrackContact("quad").pattern, TrackPattern::Tread);
}

TEST(TrackMarks, TextureHoldsEveryPattern) {
    const TrackTexture texture = buildTrackTexture();
    ASSERT_EQ(texture.levels.size(), 4u);
    EXPECT_EQ(texture.levels[3].size(), 20u * 8);
    float u0 = 0, u1 = 0;
    trackColumnU(TrackPattern::WideTyre, texture.width, u0, u1);
    // Of 160 texels these are 84 to 116: the column from 80 to 120 without 4 texels on each side.
    EXPECT_FLOAT_EQ(u0, 0.525f);
    EXPECT_FLOAT_EQ(u1, 0.725f);
    for (std::size_t column = 0; column < 4; ++column) {
        const std::uint32_t* row = &texture.levels[0][160 * 30 + 40 * column];
        // Texels 3 and 36 lie just outside the part that is used, 4 to 35. They are grey with an
        // alpha of 0, so a filtered sample at the edge picks up nothing of the next column.
        EXPECT_EQ(row[3], 0x00808080u);
        EXPECT_EQ(row[36], 0x00808080u);
        EXPECT_EQ(row[20] >> 24, 255u);
        EXPECT_LT(row[20] >> 16 & 255, 128u); // a trough
    }
}

TEST(FrameMaps, ReadPicturesAndPoses) {
    const test::TempDir folder;
    FrameMap map;
    std::string error;
    const auto load = [&](const std::string& text) {
        test::writeText(folder / "a.json", text);
        error.clear();
        return loadFrameMap(folder / "a.json", map, error);
    };
    ASSERT_TRUE(load(R"({"dirs":1.9,"frames":{"0":{"anim":"a","frame":2.5,"shift":[1,2,3],"alpha":0.5},
        "2":{"anim":"b","yaw":"45.5","shift":[7]},"3":{"frame":1},"4096":{"anim":"c"},"4097":{"anim":"d"},"-1":{"anim":"e"},
        "5":7}})"));
    EXPECT_EQ(map.dirs, 1);
    // The list reaches up to the highest number taken, 4096; 4097, -1 and the entry that is no
    // object are left out.
    ASSERT_EQ(map.frames.size(), 4097u);
    EXPECT_EQ(map.frames[0].frame, 2.5f);
    EXPECT_EQ(map.frames[0].shiftY, 2);
    EXPECT_EQ(map.frames[0].scale, 1);
    // A shift with one number instead of three is ignored as a whole, so the 7 is not used.
    EXPECT_EQ(map.frames[2].shiftX, 0);
    EXPECT_EQ(map.frames[2].yaw, 45.5f);
    EXPECT_TRUE(map.frames[3].anim.empty());
    // No entry names an animation, so nothing is usable: that fails, but without a message.
    EXPECT_FALSE(load(R"({"frames":{"1":{}}})"));
    EXPECT_EQ(error, "");
    EXPECT_FALSE(load(R"({"Frames":{}})"));
    EXPECT_THAT(error, testing::EndsWith(": no \"frames\""));
    EXPECT_FALSE(load("{\"a\":" + std::string(100'000, '[')));
    EXPECT_THAT(error, testing::StartsWith("cannot read "));

    // The level set here shows whether a call has touched the pose: a file for another key must
    // leave it alone, and the right one must clear it when its levels are no list.
    PoseSpec spec{.levels = {7}};
    test::writeText(folder / "a.json", R"({"key":"TANK","rows":[2.9,-2.9],"levels":3})");
    EXPECT_FALSE(loadPoseSpec(folder / "a.json", "HALL", spec));
    EXPECT_EQ(spec.levels.size(), 1u);
    EXPECT_TRUE(loadPoseSpec(folder / "a.json", "TANK", spec));
    EXPECT_TRUE(spec.levels.empty());
    // Cut off towards zero: -2.9 becomes -2, not -3.
    EXPECT_EQ(spec.rows, (std::vector<std::int32_t>{2, -2}));
}

} // namespace
} // namespace vyr::render3d
