/*
 * Checks that a point under the ground is lifted to a given height along the line of sight, so
 * that it stays at its pixel, and that a point already higher keeps its height.
 */
#include "formats/data/templates.h"
#include "render3d/core/view3d.h"

#include <gtest/gtest.h>

using namespace vyr::render3d;

// The ground cuts off nothing of a beam of light that leans into it.
TEST(View3D, LiftsOutOfTheGroundAtTheSamePixel) {
    const vyr::formats::Templates rules;
    View3D view(rules);
    view.camera.width = 800;
    view.camera.height = 600;
    view.camera.update({500, 300, 1.5f, 0.7f, 0.6f}, 0, 0, true);
    for (const Vec3 deep : {Vec3{480, -40, 310}, {560, -3, 250}}) {
        const Vec3 lifted = view.overGround(deep, 2);
        EXPECT_NEAR(lifted.y, 2, 0.01f);
        float x = 0, y = 0, liftedX = 0, liftedY = 0;
        ASSERT_TRUE(view.camera.project(deep, x, y));
        ASSERT_TRUE(view.camera.project(lifted, liftedX, liftedY));
        EXPECT_NEAR(liftedX, x, 0.05f);
        EXPECT_NEAR(liftedY, y, 0.05f);
    }
    // 12 is above the 2 asked for.
    EXPECT_EQ(view.overGround({500, 12, 300}, 2).y, 12);
}
