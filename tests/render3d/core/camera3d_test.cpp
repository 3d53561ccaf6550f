/*
 * Checks how the camera turns a pose into a view and converts between pixels and the world. Most
 * tests let it jump straight to a pose and then ask it about points; one lets it ease from one
 * pose to another. Ground positions are x and y in a pose, but x and z in the world, where y is
 * the height.
 */
#include "render3d/core/camera3d.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

using namespace vyr::render3d;

namespace {

Camera3D cameraAt(const CameraPose& pose) {
    Camera3D camera;
    camera.width = 800;
    camera.height = 600;
    // The last argument makes the camera take the pose at once instead of easing towards it.
    camera.update(pose, 0, 0, true);
    return camera;
}

} // namespace

TEST(Camera3D, TiltsWithTheZoom) {
    EXPECT_FLOAT_EQ(Camera3D::tiltForZoom(0), 0.52f);
    EXPECT_NEAR(Camera3D::tiltForZoom(std::sqrt(3.0f)), 0.80f, 1e-5f);
    EXPECT_NEAR(Camera3D::tiltForZoom(100), 1.08f, 1e-6f);
}

TEST(Camera3D, EasesTheShorterWayRound) {
    Camera3D camera = cameraAt({0, 0, 1, 3.1f, 0});
    camera.update({0, 0, 4, -3.1f, 0}, 0, 0.09f, false);
    // From 3.1 to -3.1 it is 6.2 backwards but just 0.08 forwards, across pi, so the yaw has to
    // grow.
    EXPECT_GT(camera.yaw, 3.1f);
    // After 0.09 seconds 1 - 1/e = 0.63 of the way is done. The zoom eases by ratio: 4 to the
    // power of 0.63 is about 2.4, where a straight line would give 2.9.
    EXPECT_NEAR(camera.zoom, std::pow(4.0f, 1 - std::exp(-1.0f)), 0.001f);
}

// A pixel's way to the ground and back ends at that pixel, from every side.
TEST(Camera3D, FindsItsWayBack) {
    for (const float yaw : {0.0f, 0.7f, 3.0f})
        for (const float tilt : {0.0f, 0.6f, 1.1f}) {
            const Camera3D camera = cameraAt({500, 300, 1.5f, yaw, tilt});
            for (const auto& [x, y] : {std::pair{400.0f, 300.0f}, {10.0f, 590.0f}, {700.0f, 200.0f}}) {
                float groundX = 0, groundY = 0, backX = 0, backY = 0;
                camera.groundPoint(x, y, groundX, groundY);
                ASSERT_TRUE(camera.project({groundX, 0, groundY}, backX, backY));
                EXPECT_NEAR(backX, x, 0.05f);
                EXPECT_NEAR(backY, y, 0.05f);
            }
            float x = 0, y = 0;
            // The middle of the 800 x 600 picture shows the very point the pose looks at.
            camera.groundPoint(400, 300, x, y);
            EXPECT_NEAR(x, 500, 0.05f);
            EXPECT_NEAR(y, 300, 0.05f);
        }
}

// A tower whose foot is far below the picture's edge may still fill much of it.
TEST(Camera3D, SeesWhatReachesIntoThePicture) {
    constexpr float kHigh = 60;
    const Camera3D camera = cameraAt({0, 0, 5, 0, Camera3D::tiltForZoom(5)});
    int shown = 0;
    for (int step = -60; step <= 60; ++step)
        for (const Vec3 foot :
             {Vec3{0, 0, 5.0f * static_cast<float>(step)}, {5.0f * static_cast<float>(step), 0, 0}}) {
            float x = 0, y = 0;
            // The check goes one way. A tower whose top is outside the picture may still count as
            // seen, so it proves nothing here.
            if (!camera.project(foot + Vec3{0, kHigh, 0}, x, y) || x < 0 || y < 0 || x > 800 || y > 600)
                continue;
            ++shown;
            EXPECT_TRUE(camera.sees(foot, kHigh, 0)) << foot.x << ' ' << foot.z;
        }
    // Makes sure that the loop has tested something; the two far points below catch a camera that
    // sees everything.
    EXPECT_GT(shown, 10);
    EXPECT_FALSE(camera.sees({0, 0, 2000}, kHigh, 0));
    EXPECT_FALSE(camera.sees({2000, 0, 0}, kHigh, 0));
}

TEST(Camera3D, ShowsNothingBehindIt) {
    const Camera3D camera = cameraAt({0, 0, 1, 0, 0.6f});
    float x = -1, y = -1;
    EXPECT_FALSE(camera.project(camera.eye - camera.forward * 10, x, y));
    // A failed projection leaves the results as they were.
    EXPECT_EQ(x, -1);
}
