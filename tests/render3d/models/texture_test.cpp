/*
 * Checks how textures are made ready for drawing: the format, size and number of levels
 * prepareTexture picks, how a smaller level is averaged, and how closely the block encoders keep
 * their input. Blocks are judged by decoding them again. Exact equality is asked only where a
 * block can hold the values without loss, and a tolerance serves the rest.
 */
#include "render3d/models/texture.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstdlib>
#include <numeric>
#include <vector>

namespace vyr::render3d {
namespace {

using Format = PreparedTexture::Format;

std::array<int, 3> channels(std::uint32_t pixel) {
    return {static_cast<int>(pixel & 255), static_cast<int>(pixel >> 8 & 255),
            static_cast<int>(pixel >> 16 & 255)};
}

TEST(Texture, FormatLevelsAndSize) {
    struct Case {
        std::int32_t width, height;
        TexKind kind;
        float density;
        bool compress;
        std::uint32_t pixel; // one of them; the others are opaque
        Format format;
        std::int32_t outWidth, levels;
        std::size_t bytes;
    };
    constexpr std::uint32_t kOpaque = 0xff102030, kThin = 0xfe102030;
    // The bytes follow from the levels. BC1 takes 8 bytes for 4 by 4 pixels, so 256 down to 4 is
    // 4096 + 1024 + 256 + 64 + 16 + 4 + 1 = 5461 blocks, or 43688 bytes. A width of 102 is no
    // multiple of 4 and stays uncompressed. Density 40 halves 1024 once and 100 halves it twice,
    // while 1000 still leaves 256.
    for (const Case& c : {
             Case{256, 256, TexKind::Colour, 0, true, kOpaque, Format::Bc1, 256, 7, 43688},
             Case{256, 256, TexKind::Colour, 0, true, kThin, Format::Bc3, 256, 7, 87376},
             Case{256, 256, TexKind::Colour, 0, false, kOpaque, Format::Rgba8, 256, 9, 349524},
             Case{102, 100, TexKind::Colour, 0, true, kOpaque, Format::Rgba8, 102, 7, 54260},
             Case{100, 100, TexKind::TwoChannels, 0, true, kOpaque, Format::Bc5, 100, 5, 13696},
             Case{100, 100, TexKind::FourChannels, 0, true, kOpaque, Format::Bc3, 100, 5, 13696},
             Case{1, 1, TexKind::Colour, 0, true, kOpaque, Format::Rgba8, 1, 1, 4},
             Case{1024, 1024, TexKind::Colour, 100, true, kOpaque, Format::Bc1, 256, 7, 43688},
             Case{1024, 1024, TexKind::Colour, 40, true, kOpaque, Format::Bc1, 512, 8, 174760},
             Case{512, 512, TexKind::Colour, 1000, true, kOpaque, Format::Bc1, 256, 7, 43688},
         }) {
        SCOPED_TRACE(std::to_string(c.width) + " density " + std::to_string(c.density));
        std::vector<std::uint32_t> pixels(static_cast<std::size_t>(c.width * c.height), kOpaque);
        pixels.back() = c.pixel;
        const PreparedTexture t = prepareTexture(pixels, c.width, c.height, c.kind, c.density, {c.compress});
        EXPECT_EQ(t.format, c.format);
        EXPECT_EQ(t.width, c.outWidth);
        EXPECT_EQ(t.levels, c.levels);
        EXPECT_EQ(t.data.size(), t.levelOffset(t.levels));
        EXPECT_EQ(t.data.size(), c.bytes);
    }
    // Three pixels cannot fill 2 by 2, which gives an empty result.
    EXPECT_TRUE(prepareTexture(std::vector<std::uint32_t>(3), 2, 2, TexKind::Colour, 0, {}).data.empty());
}

TEST(Texture, HalvesByAveragesOfFour) {
    // The level below 2 by 3 is 1 by 1 and takes the first two rows; the 9s of the odd row are
    // left out. Red is 1019 / 4 = 254.75, rounded to 255, green 255 / 4 = 63.75 to 64, and alpha
    // 765 / 4 = 191.25 to 191.
    const std::vector<std::uint32_t> pixels = {0xff0000ff, 0xff0000fe, 0x000000ff, 0xff00ffff, 9, 9};
    const PreparedTexture t = prepareTexture(pixels, 2, 3, TexKind::Colour, 0, {});
    ASSERT_EQ(t.levels, 2);
    const std::vector<std::uint8_t> last(t.data.end() - 4, t.data.end());
    EXPECT_EQ(last, (std::vector<std::uint8_t>{255, 64, 0, 191}));
}

TEST(Texture, ColourBlocksStayClose) {
    std::array<std::uint32_t, 16> plain{};
    plain.fill(0xff804020);
    const Block one = encodeBc1(plain);
    EXPECT_EQ(std::vector(one.begin() + 4, one.end()), std::vector<std::uint8_t>(4, 0));
    for (const std::uint32_t pixel : decodeBc1(one)) EXPECT_EQ(pixel, decodeBc1(one)[0]);

    // Red beside blue: the channels run against each other.
    std::array<std::uint32_t, 16> split{};
    // Channels of 0 and 255 survive the 5 and 6 bits of a block's two end colours, so this must
    // come back exactly.
    for (std::size_t i = 0; i < 16; ++i) split[i] = i % 4 < 2 ? 0xff0000ff : 0xffff0000;
    EXPECT_EQ(decodeBc1(encodeBc1(split)), split);
    // So they do where the third one goes its own way.
    for (std::size_t i = 8; i < 16; ++i) split[i] |= 60 << 8;
    for (std::size_t i = 0; i < 16; ++i)
        EXPECT_EQ(channels(decodeBc1(encodeBc1(split))[i])[0], channels(split[i])[0]) << i;

    std::array<std::uint32_t, 16> slope{};
    // Red falls from 255 to 15 while green and blue rise. Four entries from end to end lie 80
    // apart in red, so a pixel may be 40 off; the 48 below leaves some room for rounding the ends.
    for (std::uint32_t i = 0; i < 16; ++i) slope[i] = 0xff000000 | i * 16 << 16 | i * 8 << 8 | (255 - i * 16);
    const Block block = encodeBc1(slope);
    // BC1 reads the order of its ends as a mode: with the first one greater there are four
    // colours, otherwise three and a transparent entry.
    EXPECT_GE(block[0] | block[1] << 8, block[2] | block[3] << 8); // never a transparent entry
    for (std::size_t i = 0; i < 16; ++i)
        for (std::size_t c = 0; c < 3; ++c)
            EXPECT_LE(std::abs(channels(decodeBc1(block)[i])[c] - channels(slope[i])[c]), 48) << i;
}

TEST(Texture, ValueBlocksKeepTheirEnds) {
    const auto coded = [](std::array<std::uint8_t, 16> values) {
        const Block block = encodeBc4(values);
        EXPECT_EQ(decodeBc4(block), values);
        return std::pair(block[0], block[1]);
    };
    std::array<std::uint8_t, 16> values{};
    values.fill(77);
    EXPECT_EQ(coded(values), std::pair(std::uint8_t{77}, std::uint8_t{77}));
    values.fill(255);
    values[3] = 0;
    EXPECT_EQ(coded(values), std::pair(std::uint8_t{255}, std::uint8_t{0}));
    // With the first end smaller, BC4 has six steps between the ends and adds 0 and 255 as entries
    // of their own. From 100 to 110 the steps are 2 apart, so 104 is exact, and so are the 0 and
    // 255 outside that range.
    values[5] = 100;
    values[6] = 110;
    values[7] = 104;
    EXPECT_EQ(coded(values), std::pair(std::uint8_t{100}, std::uint8_t{110}));
}

} // namespace
} // namespace vyr::render3d
