// From the first page to a battle, in the look that a fresh start has.
#include "desk.h"

#include <gtest/gtest.h>

using namespace vyr;

namespace {

// The stage of 640 x 400 stands in the middle of the screen.
void press(test::Desk& desk, float stageX, float stageY) {
    desk.click(stageX + (test::Desk::kWidth - 640) / 2.0f, stageY + (test::Desk::kHeight - 400) / 2.0f);
    desk.frames(3);
}

} // namespace

TEST(MenuPlay, TheOriginalLookLeadsToABattle) {
    if (!test::Desk::available()) GTEST_SKIP() << "needs Xvfb and libXtst";
    test::Desk desk("cutscenes=0\n", {});
    desk.show("menu-1");
    press(desk, 320, 237); // who to play against
    press(desk, 320, 199); // the computer
    desk.show("menu-2");
    press(desk, 544, 372); // start
    desk.ticks(5);
    desk.show("menu-3");
    EXPECT_TRUE(desk.log().contains("map 2PLAY1.MAP")) << desk.log();
}
