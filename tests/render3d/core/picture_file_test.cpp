#include "render3d/core/picture_file.h"
#include "support/temp_dir.h"

#include <SDL3/SDL_surface.h>
#include <gtest/gtest.h>

// Smooth pictures take next to no room; they are as good as others.
TEST(PictureFile, PlainPicturesAreReadUpToASize) {
    const vyr::test::TempDir dir;
    const std::string path = (dir / "plain.png").string();
    for (const auto& [width, fits] : {std::pair{2100, true}, {8200, false}}) {
        SDL_Surface* const surface = SDL_CreateSurface(width, 2100, SDL_PIXELFORMAT_RGB24);
        ASSERT_TRUE(SDL_SavePNG(surface, path.c_str()));
        SDL_DestroySurface(surface);
        EXPECT_EQ(vyr::render3d::readPicture(path, 4, 1).size(), fits ? 16u : 0u) << width;
    }
}
