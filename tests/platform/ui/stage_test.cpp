/*
 * Checks how a picture of 640 by 400 is fitted into outputs of different sizes, and which device
 * models count as Lite.
 */
#include "platform/ui/stage.h"

#include "platform/base/render_scale.h"
#include "platform/ui/device.h"
#include "support/test_screen.h"

#include <gtest/gtest.h>

using namespace vyr::platform;

TEST(UiStage, FitsTheOutputInWholeSteps) {
    struct Case {
        int w, h;
        bool smooth;
        float x, y, scale;
    };
    // At 1366x768 whole steps allow just 1, with margins of (1366 - 640) / 2 = 363 and (768 - 400)
    // / 2 = 184. Smooth scaling takes 768 / 400 = 1.92. A smaller output keeps scale 1 and gets
    // negative margins.
    for (const Case& c : {Case{1280, 800, false, 0, 0, 2},
                          {1366, 768, false, 363, 184, 1},
                          {1366, 768, true, 69, 0, 1.92f},
                          {600, 300, false, -20, -50, 1}}) {
        vyr::test::TestScreen screen(c.w, c.h);
        const UiStage stage = UiStage::fit(screen.renderer, c.smooth);
        EXPECT_EQ(stage.x, c.x) << c.w;
        EXPECT_EQ(stage.y, c.y) << c.w;
        EXPECT_FLOAT_EQ(stage.scale, c.scale) << c.w;
    }
    vyr::test::TestScreen screen(2560, 1600);
    // Half of 2560x1600 is 1280x800, hence scale 2 instead of 4. The factor is global and has to
    // be set back for later tests.
    renderScaleFactor() = 0.5f;
    EXPECT_EQ(UiStage::fit(screen.renderer).scale, 2);
    renderScaleFactor() = 1;
}

TEST(Device, OlderTabletsAreLite) {
    for (const char* model : {"iPad7,5", "iPad11,3"})
        EXPECT_EQ(deviceTierOf(model), DeviceTier::Lite) << model;
    // A name that is unknown, incomplete or empty counts as Standard.
    for (const char* model : {"iPad8,1", "iPad13,1", "iPad", "x86_64", ""})
        EXPECT_EQ(deviceTierOf(model), DeviceTier::Standard) << model;
}
