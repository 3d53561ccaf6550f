/*
 * Checks the helpers that shrink, enlarge and load pictures for the art packs. The scaling
 * functions work on plain lists of colours with a width and height, and colours are weighed by
 * alpha so that clear pixels don't tint their neighbours. The loading tests write files with SDL
 * and read them back, including ones that have to be refused.
 */
#include "render/sprites/pictures.h"
#include "support/temp_dir.h"

#include <SDL3/SDL_surface.h>
#include <gmock/gmock.h>

#include <filesystem>

using namespace vyr::render;
using testing::ElementsAre;

// kClearWhite has colour but no alpha, so it shows at once if a clear pixel's colour leaks into an
// average.
static constexpr Colour kRed = rgba(255, 0, 0), kBlue = rgba(0, 0, 255), kClearWhite = 0x00ffffff;

TEST(Pictures, HalvingWeighsColoursByAlpha) {
    int w = 0, h = 0;
    EXPECT_THAT(downsample2(std::vector{kRed, kClearWhite, kClearWhite, kClearWhite}, 2, 2, w, h),
                ElementsAre(rgba(255, 0, 0, 63)));
    // With no alpha at all there is no weight to divide by, and the result is 0.
    EXPECT_THAT(downsample2(std::vector<Colour>(4, kClearWhite), 2, 2, w, h), ElementsAre(0u));
    // The odd last column and row stand for themselves.
    const std::vector<Colour> odd{kRed, kRed, kBlue, kRed, kRed, kBlue, kBlue, kBlue, kRed};
    // The right column pairs blue with blue and the corner keeps its single red; 3 by 3 becomes 2
    // by 2, rounded up.
    EXPECT_THAT(downsample2(odd, 3, 3, w, h), ElementsAre(kRed, kBlue, kBlue, kRed));
    EXPECT_EQ(w, 2);
    EXPECT_EQ(h, 2);
    EXPECT_TRUE(downsample2({}, 0, 3, w, h).empty());
}

TEST(Pictures, ResamplingAveragesBoxes) {
    EXPECT_THAT(resample(std::vector{kRed}, 1, 1, 2, 2), ElementsAre(kRed, kRed, kRed, kRed));
    const std::vector<Colour> row{rgba(0, 0, 0), rgba(100, 0, 0), rgba(200, 0, 0)};
    // A source pixel that a box touches counts in full: 0 and 100 give 50, 100 and 200 give 150,
    // and the middle pixel is used twice.
    EXPECT_THAT(resample(row, 3, 1, 2, 1), ElementsAre(rgba(50, 0, 0), rgba(150, 0, 0)));
    // The alpha is 255 / 4, cut to 63, while the red keeps its full strength.
    EXPECT_THAT(resample(std::vector{kRed, 0u, 0u, 0u}, 2, 2, 1, 1), ElementsAre(rgba(255, 0, 0, 63)));
    // An empty source still gives a picture of the size asked for, filled with 0.
    EXPECT_THAT(resample({}, 0, 0, 1, 1), ElementsAre(0u));
}

TEST(Pictures, EnlargingRoundsCorners) {
    EXPECT_THAT(scale2x(std::vector{kRed}, 1, 1), ElementsAre(kRed, kRed, kRed, kRed));
    // A staircase: the blue step's corner is cut, the rest keeps its pixels.
    EXPECT_THAT(scale2x(std::vector{kRed, kBlue, kBlue, kBlue}, 2, 2),
                ElementsAre(kRed, kRed, kBlue, kBlue, kRed, kBlue, kBlue, kBlue, kBlue, kBlue, kBlue, kBlue,
                            kBlue, kBlue, kBlue, kBlue));
    // Six pixels become 6 * 4 * 4 = 96, and an even area keeps its colour.
    EXPECT_EQ(scale4x(std::vector<Colour>(6, kRed), 3, 2), std::vector<Colour>(96, kRed));
}

TEST(Pictures, PngFilesOfAnyKindAreRead) {
    const vyr::test::TempDir dir;
    const std::string path = (dir / "palette.png").string();
    SDL_Surface* surface = SDL_CreateSurface(3, 1, SDL_PIXELFORMAT_INDEX8);
    SDL_Palette* palette = SDL_CreateSurfacePalette(surface);
    const SDL_Color colours[]{{255, 0, 0, 255}, {0, 0, 255, 255}};
    SDL_SetPaletteColors(palette, colours, 0, 2);
    // New surfaces are filled with zeros, so only the middle pixel moves to palette entry 1, blue.
    static_cast<Uint8*>(surface->pixels)[1] = 1;
    ASSERT_TRUE(SDL_SavePNG(surface, path.c_str()));
    SDL_DestroySurface(surface);

    ArtImage image;
    ASSERT_TRUE(loadPng(path, image));
    EXPECT_THAT(image.pixels, ElementsAre(kRed, kBlue, kRed));
    EXPECT_FALSE(loadPng(path + ".missing", image));
    EXPECT_EQ(image.width, 3); // unchanged
}

// A file of a few kilobytes must not take gigabytes.
TEST(Pictures, PlainPicturesAreOnlyUnpackedUpToASize) {
    const vyr::test::TempDir dir;
    const std::string path = (dir / "plain").string();
    for (const bool png : {true, false}) {
        // The PNG passes with 2.1 million pixels and is refused with 4.41 million. The BMP is read
        // at both heights, as it stores its pixels unpacked and its file is as large as it claims.
        for (const auto& [height, fits] : {std::pair{1000, true}, {2100, false}}) {
            const SurfacePtr surface(SDL_CreateSurface(2100, height, SDL_PIXELFORMAT_INDEX8));
            SDL_CreateSurfacePalette(surface.get());
            ASSERT_TRUE(png ? SDL_SavePNG(surface.get(), path.c_str())
                            : SDL_SaveBMP(surface.get(), path.c_str()));
            ArtImage image;
            // What is not packed has the size that it claims.
            EXPECT_EQ(loadPng(path, image), fits || !png) << png << ' ' << height;
        }
    }
    // The header of a BMP file alone.
    std::filesystem::resize_file(path, 54);
    // The BMP was written last, so its header still claims 2100 by 2100 pixels, but none follow.
    // Loading has to fail.
    EXPECT_FALSE(loadPicture(path));
}
