/*
 * Pins exact results of the integer angle functions, where a full turn is 65536 headings and 65536
 * also stands for a sine of 1, so that a change of rounding or of a table shows up.
 */
#include "game/world/angles.h"

#include <gtest/gtest.h>

using namespace vyr::game;

TEST(Angles, HeadingsRunClockwiseFromNorth) {
    EXPECT_EQ(headingOf(0, 0), 0);
    EXPECT_EQ(headingOf(0, -1), 65520); // the last step before a full turn
    EXPECT_EQ(headingOf(1, -1), 8192);
    EXPECT_EQ(headingOf(1, 0), 16368);
    EXPECT_EQ(headingOf(0, 1), 32768);
    EXPECT_EQ(headingOf(i64{1} << 40, i64{1} << 40), headingOf(1, 1));
    // Due north comes back as 65520, which a plain shift by 11 would call facing 31, so facingOf
    // has to round and wrap to 0.
    for (int facing = 0; facing < 32; ++facing) {
        const int heading = facing << 11;
        EXPECT_EQ(facingOf(headingOf(sinH(heading), -cosH(heading))), facing);
    }
}

// They are worked out by the C library's sine, which must give every player the same numbers.
TEST(Angles, TablesAreTheSameEverywhere) {
    u32 hash = 0;
    for (int i = 0; i < 65536; ++i) hash = hash * 31 + static_cast<u32>(sinH(i));
    for (int i = 0; i < 16384; ++i)
        hash = (hash * 31 + static_cast<u32>(sinTableFlat(i))) * 31 + static_cast<u32>(cosTableFlat(i));
    EXPECT_EQ(hash, 1692750878u);
}

TEST(Angles, TablesAndRoots) {
    EXPECT_EQ(sinH(16384), 65536);
    EXPECT_EQ(cosH(32768), -65536);
    EXPECT_EQ(sinTableFlat(8 * 512 + 32), 65536); // one pixel east
    EXPECT_EQ(sinTableFlat(-1), 0);
    EXPECT_EQ(cosTableFlat(16384), 0);
    EXPECT_EQ(dist16(3, 4), 5);
    EXPECT_EQ(dist16(65536, 65536), 92681);
    EXPECT_EQ(toInt(1e300), 0);
    EXPECT_EQ(toInt(-2.9), -2);
    int x = 5, y = 5;
    stepInDirection(x, y, 3);
    // 505 is (5, 5), so direction 3 moves nothing here; 404 is (4, 4), one less on both axes.
    EXPECT_EQ(x * 100 + y, 505);
    stepInDirection(x, y, 28);
    EXPECT_EQ(x * 100 + y, 404);
}
