#include "render3d/core/cards.h"

#include "formats/data/templates.h"
#include "render/drawing.h"
#include "support/test_screen.h"

#include <SDL3/SDL.h>
#include <gtest/gtest.h>

using namespace vyr;

// The frame waits for the pixels of each new picture. Sprites come and go, and memory is used again.
TEST(Cards, KnowANewPictureInTheMemoryOfAnOldOne) {
    const test::TestScreen screen(8, 8);
    const formats::Templates rules;
    render3d::View3D view(rules);
    render3d::Cards cards(view);
    const auto make = [&] {
        return render::TexturePtr(SDL_CreateTexture(screen.renderer, SDL_PIXELFORMAT_ABGR8888,
                                                    SDL_TEXTUREACCESS_STATIC, 4, 4));
    };
    for (int i = 0; i < 50; ++i) {
        const render::TexturePtr picture = make();
        ASSERT_TRUE(picture);
        cards.texturesAdded = false;
        cards.textureOf(picture.get());
        EXPECT_TRUE(cards.texturesAdded) << i;
        cards.texturesAdded = false;
        cards.textureOf(picture.get());
        EXPECT_FALSE(cards.texturesAdded) << i;
    }
}
