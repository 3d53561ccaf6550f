#include "render/battlefield/ui_images.h"

#include "support/temp_dir.h"
#include "support/test_screen.h"

#include <gtest/gtest.h>

using namespace vyr;

// Magenta is transparent; where a palette has none, nothing is.
TEST(UiImages, OnlyMagentaIsTransparent) {
    const test::TempDir folder;
    test::TestScreen screen(8, 8);
    for (const Uint8 blue : {255, 60}) {
        const SDL_Color colours[] = {{20, 30, 40, 255}, {255, 0, blue, 255}};
        SDL_Surface* const picture = SDL_CreateSurface(2, 1, SDL_PIXELFORMAT_INDEX8);
        SDL_SetPaletteColors(SDL_CreateSurfacePalette(picture), colours, 0, 2);
        static_cast<Uint8*>(picture->pixels)[0] = 0;
        static_cast<Uint8*>(picture->pixels)[1] = 1;
        ASSERT_TRUE(SDL_SaveBMP(picture, (folder / "two.bmp").string().c_str()));
        SDL_DestroySurface(picture);

        const render::UiImage image =
            render::loadUiImage(screen.renderer, folder.path().string(), "TWO.BMP", false, true);
        ASSERT_TRUE(image.texture);
        screen.clear(render::rgba(0, 255, 0));
        const SDL_FRect place{0, 0, 2, 1};
        SDL_RenderTexture(screen.renderer, image.texture.get(), nullptr, &place);
        EXPECT_EQ(screen.pixel(0, 0), render::rgba(20, 30, 40));
        EXPECT_EQ(screen.pixel(1, 0), blue == 255 ? render::rgba(0, 255, 0) : render::rgba(255, 0, blue));
    }
}
