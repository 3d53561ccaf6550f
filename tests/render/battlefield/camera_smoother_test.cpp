/*
 * Checks that camera movement depends on elapsed time and not on the number of steps, that a drag
 * coasts only if it was let go in motion, and that wheel events tell a trackpad from a mouse.
 * Times are passed in as plain numbers, so no clock is involved.
 */
#include "render/battlefield/camera_smoother.h"

#include <gtest/gtest.h>

using namespace vyr::render;

// The view must arrive at the same place however many frames a second are drawn.
TEST(CameraSmoother, MovesAlikeAtEveryFrameRate) {
    float scrolled[2]{}, glided[2]{}, zoomed[2]{};
    for (const int i : {0, 1}) {
        const int frames = i == 0 ? 30 : 240;
        const float seconds = 1.0f / static_cast<float>(frames);
        CameraSmoother camera;
        for (int frame = 0; frame < frames; ++frame) {
            float dx = 0, dy = 0;
            // Half of the simulated second asks for 600 a second, which makes 300; the idle half
            // lets the smoothing settle.
            camera.scroll(frame < frames / 2 ? 600 : 0, 0, seconds, dx, dy);
            scrolled[i] += dx;
        }
        float x = 0, y = 0, zoom = 1;
        camera.glideTo(100, 0);
        camera.zoomBy(2, zoom, 0, 0, 0.25f, 4);
        // 3 frames of 1/30 and 24 of 1/240 both last a tenth of a second.
        for (int frame = 0; frame < frames / 10; ++frame) {
            camera.glideStep(x, y, seconds);
            zoom = camera.zoomStep(zoom, seconds);
        }
        glided[i] = x;
        zoomed[i] = zoom;
    }
    EXPECT_NEAR(scrolled[0], 300, 2);
    EXPECT_NEAR(scrolled[0], scrolled[1], 1);
    EXPECT_NEAR(glided[0], glided[1], 1);
    EXPECT_NEAR(zoomed[0], zoomed[1], 0.01f);
}

TEST(CameraSmoother, CoastsOnlyWhenLetGoInMotion) {
    for (const bool rests : {false, true}) {
        CameraSmoother camera;
        camera.dragBegin();
        for (int i = 0; i < 10; ++i) camera.dragSample(5, 0, 1 + i * 0.01);
        // The last sample is at 1.09, so 1.1 follows at once and 1.2 comes after a rest.
        camera.dragRelease(rests ? 1.2 : 1.1, 300);
        EXPECT_EQ(camera.coasting, !rests);
        EXPECT_NEAR(camera.velocityX.rate, rests ? 0 : 210, 1);
    }
}

TEST(ScrollClassifier, TellsTrackpadsFromMice) {
    ScrollClassifier device;
    EXPECT_FALSE(device.wheel(0, 1, 1));
    EXPECT_FALSE(device.wheel(0, 0.3f, 1.1));
    EXPECT_TRUE(device.wheel(0.2f, 0.4f, 1.12));
    EXPECT_TRUE(device.wheel(0, 1, 1.13)); // a whole step in the middle of a gesture proves nothing
    EXPECT_TRUE(device.wheel(0, 1, 2));
    // The second step is tried only if the first still counts as a trackpad.
    EXPECT_FALSE(device.wheel(0, 1, 3) && device.wheel(0, 1, 4));
    device.pinch(5);
    EXPECT_TRUE(device.trackpad);
}
