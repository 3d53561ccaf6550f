/*
 * Feeds one deliberately untidy settings text through readAdjust and checks what each section
 * keeps and what falls back to its default.
 */
#include "render3d/models/adjust.h"

#include "support/temp_dir.h"

#include <gtest/gtest.h>

namespace vyr::render3d {
namespace {

TEST(ModelAdjust, ReadsEverySectionOfTheFile) {
    const test::TempDir folder;
    // The text opens with a byte order mark and mixes line ends, spaces and both comment signs,
    // none of which may end up in a name or value.
    test::writeText(folder / "models.ini", "\xef\xbb\xbfscale=9\n"
                                           "[ TANK ] rest\r\n"
                                           "scale = 1.5 ; larger\r\n"
                                           "yaw=-90#turned\n"
                                           "shrink=0\nfit=Off\nglow=pulse\n"
                                           "anchor.FX_Smoke=1 2.5 -3\n"
                                           "anchor.muzzle=1 2 3 0.5 turret\n"
                                           "anchor.lamp=1 2 3 2 turrets\n"
                                           "anchor.=1 2 3\nanchor.short=1 2\nno key\n"
                                           "[HALL]\ncolour=red\nfit=none\n"
                                           "[TANK]\nx=.25\n");
    const AdjustMap adjusts = readAdjust(folder / "models.ini");
    // `scale=9` stands before the first heading and makes no section, and the second [TANK] adds
    // its x to what the first one set.
    ASSERT_EQ(adjusts.size(), 2u);
    const GltfAdjust& tank = adjusts.at("TANK");
    EXPECT_EQ(tank.scale, 1.5f);
    EXPECT_EQ(tank.yaw, -90);
    EXPECT_EQ(tank.x, 0.25f);
    EXPECT_FALSE(tank.shrink);
    EXPECT_EQ(tank.fit, GltfAdjust::Fit::Default); // words go by their letters exactly
    EXPECT_EQ(tank.glow, GltfAdjust::Glow::Pulse);
    // Five anchors are written: the one without a name and the one with two numbers are dropped.
    ASSERT_EQ(tank.anchors.size(), 3u);
    EXPECT_EQ(tank.anchors[0].name, "fx_smoke");
    EXPECT_EQ(tank.anchors[0].z, -3);
    EXPECT_EQ(tank.anchors[0].size, 1);
    EXPECT_TRUE(tank.anchors[1].turret);
    EXPECT_EQ(tank.anchors[1].size, 0.5f);
    // "turrets" is not the word "turret", so the flag stays off.
    EXPECT_FALSE(tank.anchors[2].turret);
    EXPECT_EQ(adjusts.at("HALL").fit, GltfAdjust::Fit::Off);
    EXPECT_TRUE(adjusts.at("HALL").shrink);
    EXPECT_TRUE(readAdjust(folder / "none.ini").empty());
}

} // namespace
} // namespace vyr::render3d
