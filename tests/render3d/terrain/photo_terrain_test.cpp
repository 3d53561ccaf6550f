/*
 * Checks how photographed ground is loaded: which texture files the parser accepts, what it reads
 * from a real picture, when a folder counts as a pack, and how repeat sizes are read from text.
 * The file helper builds textures in memory, so the size rules can be tried byte by byte. The
 * tests of pictures and folders read the sample pack instead, and the folder is chosen through an
 * environment variable of the whole process.
 */
#include "render3d/terrain/photo_terrain.h"

#include "formats/data/files.h"
#include "support/temp_dir.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>

using vyr::render3d::PhotoTerrain;
using vyr::render3d::PhotoTexture;

namespace {

const std::string kPack = CORVANE_SAMPLE_DIR "/artpacks/photo-terrain";

std::vector<std::uint8_t> file(std::uint8_t format, std::uint32_t width, std::uint32_t height,
                               std::uint8_t levels, std::size_t data) {
    std::vector<std::uint8_t> bytes{'V', 'Y', 'R', 'T', 'E', 'X', '1', 0, format, 0, 0, 0};
    for (const std::uint32_t side : {width, height})
        for (int shift = 0; shift < 32; shift += 8) bytes.push_back(static_cast<std::uint8_t>(side >> shift));
    bytes.push_back(levels);
    // The header takes 40 bytes: the 21 written so far, then zeros up to the data, which is zero
    // as well.
    bytes.resize(40 + data);
    return bytes;
}

} // namespace

TEST(PhotoTexture, RefusesWhatDoesNotFitTogether) {
    // A block of 4 by 4 pixels takes 8 bytes in format 1 and 16 in format 5, so 8 by 8 with two
    // levels needs 32 + 8 = 40 and fails with 39. The small pictures with 99 bytes have data to
    // spare: they are refused for their shape, level count or format.
    const struct {
        std::uint8_t format;
        std::uint32_t width, height;
        std::uint8_t levels;
        std::size_t data;
        bool valid;
    } kCases[] = {
        {1, 4, 4, 1, 8, true},     {5, 4, 4, 1, 16, true},          {5, 4, 4, 1, 15, false},
        {1, 8, 8, 2, 40, true},    {1, 8, 8, 2, 39, false},         {1, 8, 8, 3, 99, false},
        {1, 12, 12, 1, 99, false}, {2, 4, 4, 1, 99, false},         {1, 8, 4, 1, 99, false},
        {1, 4, 4, 0, 99, false},   {1, 0, 0, 1, 99, false},         {1, 2, 2, 1, 99, false},
        {1, 4, 4, 200, 99, false}, {1, 16384, 16384, 1, 99, false}, {1, 8192, 8192, 12, 99, false},
    };
    for (const auto& each : kCases)
        EXPECT_EQ(PhotoTexture::parse(file(each.format, each.width, each.height, each.levels, each.data))
                      .has_value(),
                  each.valid)
            << each.width << " x " << each.height << ", " << int{each.levels} << " levels, " << each.data
            << " bytes";
    EXPECT_FALSE(PhotoTexture::parse({}));
    EXPECT_FALSE(PhotoTexture::parse(std::vector<std::uint8_t>(400)));
}

TEST(PhotoTexture, ReadsThePacksOwnPictures) {
    const auto texture = PhotoTexture::parse(vyr::formats::readFile(kPack + "/sand_albedo.vyrt"));
    ASSERT_TRUE(texture);
    // The last level is one block of 4 by 4, averaged down so far that a single pixel comes near
    // the mean of the whole picture. Red is in the lowest byte.
    const std::vector<std::uint32_t> smallest = texture->pixels(texture->levels - 1);
    ASSERT_EQ(smallest.size(), 16u);
    EXPECT_NEAR((smallest[5] & 255) / 255.0, texture->mean[0], 0.05);
    EXPECT_NEAR((smallest[5] >> 16 & 255) / 255.0, texture->mean[2], 0.05);
}

TEST(PhotoTerrain, TakesOnlyACompletePack) {
    const vyr::test::TempDir folder;
    const std::filesystem::path copy = folder / "pack";
    std::filesystem::copy(kPack, copy);
    setenv("VYR_PHOTO_PACK", copy.c_str(), 1);
    EXPECT_EQ(PhotoTerrain::packDir(), copy.string());
    std::filesystem::remove(copy / "cliff_orh.vyrt");
    EXPECT_EQ(PhotoTerrain::packDir(), "");
    // The variable would otherwise still name this temporary folder for later tests in the same
    // process.
    unsetenv("VYR_PHOTO_PACK");
}

TEST(PhotoTerrain, TakesOtherSizes) {
    using Repeats = PhotoTerrain::Repeats;
    EXPECT_EQ(PhotoTerrain::repeats(""), (Repeats{160, 200, 220, 150, 130, 104, 96}));
    // An entry that is empty, too small or no number keeps the default of its own place: here 5
    // leaves 220 and 90 leaves 150.
    EXPECT_EQ(PhotoTerrain::repeats("300,,5,90"), (Repeats{300, 200, 220, 150, 130, 104, 96}));
    EXPECT_EQ(PhotoTerrain::repeats("5,300,nan"), (Repeats{160, 300, 220, 150, 130, 104, 96}));
}
