/*
 * Checks how framePace turns a limit, vsync and the refresh rate into a frame rate and a flag, and
 * how capped lowers that result for an idle window.
 */
#include "platform/app/frame_pace.h"

#include <gtest/gtest.h>

namespace vyr::platform {
namespace {

TEST(FramePace, FollowsLimitAndDisplay) {
    struct Case {
        int limit;
        bool vsync;
        float refreshRate;
        FramePace expected;
    };
    // With vsync on at 60 Hz, a limit of 58 is kept, while 59 gives way to 60 * 1.02 and a false
    // flag.
    for (const Case& c : {Case{0, true, 60, {0, false}},
                          {-1, true, 60, {60 * 1.02f, false}},
                          {-1, true, 0, {60 * 1.02f, false}},
                          {-1, false, 75, {75, true}},
                          {-1, false, 0, {144, true}},
                          {58, true, 60, {58, true}},
                          {59, true, 60, {60 * 1.02f, false}},
                          {240, false, 60, {240, true}}})
        EXPECT_EQ(framePace(c.limit, c.vsync, c.refreshRate), c.expected) << c.limit << " " << c.vsync;
}

TEST(FramePace, AnIdleWindowSlowsDownButNeverUp) {
    // A rate of 0 counts as unlimited, so the cap applies to it; a cap of 0 changes nothing.
    EXPECT_EQ(capped({0, false}, 10), (FramePace{10, false}));
    EXPECT_EQ(capped({60, true}, 30), (FramePace{30, false}));
    EXPECT_EQ(capped({24, true}, 30), (FramePace{24, true}));
    EXPECT_EQ(capped({60, true}, 0), (FramePace{60, true}));
}

} // namespace
} // namespace vyr::platform
