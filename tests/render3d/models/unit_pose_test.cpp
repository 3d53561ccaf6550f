/*
 * Checks how a unit's state in the game becomes the pose of its model. A small library is filled
 * by hand, with no model files, and unitPose is asked for the animation, time, yaw or mesh. The
 * first test goes through frames matched to the older pictures, the second through numbered pose
 * meshes.
 */
#include "render3d/models/unit_pose.h"

#include "game/world/records.h"

#include <gtest/gtest.h>

#include <cstring>

using namespace vyr;
using namespace vyr::render3d;

// A soldier with eight directions and three steps of walking, the last of them in another animation.
TEST(UnitPose, FollowsTheOlderGamesPictures) {
    formats::Templates templates;
    formats::UnitTemplate& soldier = templates.unit(0);
    soldier.bodyArt = 0;
    // Four of the 32 facings share a direction: facing 9 gives 9 / 4 = 2, and 2 * 45 is the yaw of
    // 90 expected below.
    for (std::size_t i = 0; i < 32; ++i) soldier.facingFrames[i] = static_cast<std::uint8_t>(i / 4);
    const std::int32_t directions = 8;
    std::memcpy(&templates.image[44464], &directions, sizeof directions);

    ModelLibrary library(templates);
    ModelLibrary::AnimInfo& info = library.animInfo.emplace_back();
    // Frames lie step by step with the eight directions together, so a step and direction are
    // found at 8 * step + direction.
    for (int step = 0; step < 3; ++step)
        for (int direction = 0; direction < 8; ++direction) {
            info.frameMap.frames.push_back({.anim = step < 2 ? "walk" : "fall",
                                            .frame = static_cast<float>(10 + step),
                                            .yaw = static_cast<float>(45 * direction)});
            info.frameAnims.push_back(step < 2 ? 3 : 4);
        }

    game::Unit unit;
    unit.facing = 9;
    unit.animTick = 1;
    UnitPose pose = unitPose(library, unit, 0, 0, 0.5f);
    EXPECT_TRUE(pose.framed);
    EXPECT_EQ(pose.anim, 3);
    EXPECT_FLOAT_EQ(pose.seconds, 10.5f / 24); // half way to the next step
    EXPECT_FLOAT_EQ(pose.yaw, 90);
    unit.animFrame = 1; // what follows is no part of this animation
    EXPECT_FLOAT_EQ(unitPose(library, unit, 0, 0, 0.5f).seconds, 11.0f / 24);
    // The 7 now picks the direction in place of the facing: 7 * 45 = 315.
    unit.animState = 9 + 7; // lies as the picture does
    EXPECT_FLOAT_EQ(unitPose(library, unit, 0, 0, 0).yaw, 315);
    // There are only three steps, so frame 9 has no entry and the pose is not framed.
    unit.animFrame = 9;
    EXPECT_FALSE(unitPose(library, unit, 0, 0, 0).framed);
}

TEST(UnitPose, NumbersThePosesOfOthers) {
    formats::Templates templates;
    templates.unit(1).kind = game::kind::Harvester;
    ModelLibrary library(templates);
    ModelLibrary::AnimInfo& info = library.animInfo.emplace_back();
    info.poseCount = 5;
    info.poseAnim = 2;
    game::Unit unit;
    EXPECT_EQ(unitPose(library, unit, 1, 0, 0).mesh, -1) << "it drives";
    unit.animFrame = 3;
    EXPECT_EQ(unitPose(library, unit, 1, 0, 0).mesh, 3);
    EXPECT_FLOAT_EQ(unitPose(library, unit, 1, 0, 0).seconds, 3.0f / 24);
    EXPECT_EQ(unitPose(library, unit, 0, 0, 0).mesh, -1) << "its poses have no rows";
    info.artRows = true;
    // The frame picks a row and the row names the mesh: frame 3 gives mesh 0. Frame 2 gives 9,
    // which is beyond the five poses, hence -1.
    info.poses.rows = {4, 1, 9, 0};
    EXPECT_EQ(unitPose(library, unit, 0, 0, 0).mesh, 0);
    unit.animFrame = 2;
    EXPECT_EQ(unitPose(library, unit, 0, 0, 0).mesh, -1) << "no such pose";
}
