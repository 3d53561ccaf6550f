/*
 * Checks the TGA reader with images of a few pixels behind 18-byte headers written by tga(), and
 * expects colours with red in the lowest byte and alpha in the highest.
 */
#include "formats/data/tga.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <stdexcept>

using namespace vyr::formats;
using Bytes = std::vector<std::uint8_t>;

namespace {

Bytes tga(int type, int w, int h, int bits, int descriptor, const Bytes& data) {
    Bytes file = {0, 0, static_cast<std::uint8_t>(type), 0, 0, 0, 0, 0, 0, 0, 0, 0};
    for (const int value : {w, 0, h, 0, bits, descriptor}) file.push_back(static_cast<std::uint8_t>(value));
    file.insert(file.end(), data.begin(), data.end());
    return file;
}

constexpr std::uint32_t kRed = 0xff0000ff, kBlue = 0xffff0000;

} // namespace

TEST(Tga, ReadsRowsFromEitherEnd) {
    const Bytes rows = {255, 0, 0, 0, 0, 255}; // blue, then red
    // Without 0x20 in the descriptor the bottom row comes first in the file.
    EXPECT_THAT(parseTga(tga(2, 1, 2, 24, 0, rows)).pixels, testing::ElementsAre(kRed, kBlue));
    EXPECT_THAT(parseTga(tga(2, 1, 2, 24, 0x20, rows)).pixels, testing::ElementsAre(kBlue, kRed));
}

TEST(Tga, ReadsPacketsPastTheLastPixel) {
    // 0x00 announces one literal pixel, 0x801f; 0xff repeats 0x7c00 128 times, of which only two
    // still fit.
    const TgaImage image = parseTga(tga(10, 3, 1, 16, 0x20, {0x00, 0x1f, 0x80, 0xff, 0x00, 0x7c}));
    EXPECT_THAT(image.pixels, testing::ElementsAre(kBlue, kRed, kRed));
}

TEST(Tga, ShowsAnEmptyAlphaChannelOpaque) {
    EXPECT_EQ(parseTga(tga(2, 1, 1, 32, 0, {0, 0, 255, 0})).pixels[0], kRed);
    // A single alpha byte other than zero makes the channel count, so the first pixel stays
    // transparent.
    EXPECT_EQ(parseTga(tga(2, 2, 1, 32, 0, {0, 0, 255, 0, 0, 0, 255, 1})).pixels[0], kRed & 0xffffff);
}

TEST(Tga, RefusesWhatItCannotRead) {
    EXPECT_THROW(parseTga(tga(3, 1, 1, 8, 0, {0})), std::runtime_error);
    EXPECT_THROW(parseTga(tga(2, 60000 & 255, 255, 32, 0, {0, 0})), std::runtime_error);
    EXPECT_THROW(parseTga(tga(10, 200, 1, 24, 0, {0xff, 1, 2})), std::runtime_error);
}
