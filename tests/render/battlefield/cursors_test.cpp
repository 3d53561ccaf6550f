/*
 * Writes a small pointer file by hand and checks where CursorRenderer puts its pictures on the
 * screen, and that it refuses a file with too few of them. White pixels on a black screen mark the
 * exact edges.
 */
#include "render/battlefield/cursors.h"

#include "support/temp_dir.h"
#include "support/test_screen.h"

#include <gtest/gtest.h>

#include <stdexcept>
#include <string>

using namespace vyr;

namespace {

// Pictures of 2 x 2 white pixels whose corner lies at the hotspot, the middle of a square of 48.
std::string pointerFile(const test::TempDir& dir, int count) {
    std::string bytes;
    // Lowest byte first, whatever the byte order of the machine; negative values keep their two's
    // complement bytes.
    const auto put32 = [&](int value) {
        for (int i = 0; i < 4; ++i) bytes += static_cast<char>(value >> (8 * i));
    };
    for (int i = 0; i < count; ++i) {
        bytes += '\2';
        for (const int value : {2, 2, -24, -24, 0, 0, 16}) put32(value);
        for (int pixel = 0; pixel < 4; ++pixel) bytes += "\xff\x7f";
    }
    test::writeText(dir / "MOUSE.R16", bytes);
    return (dir / "MOUSE.R16").string();
}

} // namespace

TEST(Cursors, StandWithTheirHotspotOnThePoint) {
    const test::TempDir dir;
    test::TestScreen screen(64, 64);
    render::CursorRenderer cursors(screen.renderer, pointerFile(dir, 264));
    for (const bool hq : {false, true}) {
        screen.clear();
        cursors.draw(render::Cursor::InfantryMove, 20, 30, 2, hq);
        EXPECT_EQ(screen.pixel(20, 30), 0xffffffffu);
        // At scale 2 the 2 x 2 picture covers 20 to 23 across and 30 to 33 down; its neighbours
        // stay black.
        EXPECT_EQ(screen.pixel(23, 33), 0xffffffffu);
        EXPECT_EQ(screen.pixel(19, 30), 0xff000000u);
        EXPECT_EQ(screen.pixel(24, 33), 0xff000000u);
    }
    // On whole pixels of the pointer
    screen.clear();
    // 21, 31 is drawn from 20, 30, the next lower multiple of the scale.
    cursors.draw(render::Cursor::Arrow, 21, 31, 2, false);
    EXPECT_EQ(screen.pixel(20, 30), 0xffffffffu);
}

TEST(Cursors, NeedEveryPicture) {
    const test::TempDir dir;
    test::TestScreen screen(8, 8);
    // One picture short of the 264 that load above.
    EXPECT_THROW(render::CursorRenderer(screen.renderer, pointerFile(dir, 263)), std::runtime_error);
}
