/*
 * Checks the scale that Resolution3D returns: with the setting 0 it follows frame times over many
 * calls, with another setting it stays fixed.
 */
#include "platform/session/resolution3d.h"

#include <gtest/gtest.h>

namespace vyr::platform {
namespace {

float run(Resolution3D& resolution, int frames, double milliseconds, double work) {
    float scale = 0;
    for (int i = 0; i < frames; ++i)
        scale = resolution.update(0, 1920, 1080, 1, {milliseconds, work, 16.7, true});
    return scale;
}

TEST(Resolution3D, FollowsTheGpuAndNotTheProcessor) {
    Resolution3D resolution;
    EXPECT_EQ(run(resolution, 1, 16.7, 4), 1);
    EXPECT_EQ(run(resolution, 200, 33, 30), 1) << "fewer pixels would not help a slow program";
    // Of 33 ms the program needs 4, so fewer pixels can help; at 30 they could not.
    const float lower = run(resolution, 300, 33, 4);
    EXPECT_LT(lower, 0.8f);
    EXPECT_GE(run(resolution, 2000, 33, 4), 0.5f) << "never below half the size";
    EXPECT_GT(run(resolution, 3000, 16.7, 4), lower) << "and back up when there is time again";
}

TEST(Resolution3D, KeepsWhatThePlayerSet) {
    Resolution3D resolution;
    EXPECT_FLOAT_EQ(resolution.update(75, 1920, 1080, 4, {90, 4, 16.7, true}), 0.75f);
    // 10 would give 0.1, but 0.25 is the lowest.
    EXPECT_FLOAT_EQ(resolution.update(10, 1920, 1080, 4, {90, 4, 16.7, true}), 0.25f);
}

} // namespace
} // namespace vyr::platform
