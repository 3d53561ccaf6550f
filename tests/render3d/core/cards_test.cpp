#include "render3d/core/cards.h"

#include "formats/data/templates.h"
#include "render/drawing.h"
#include "support/test_screen.h"

#include <SDL3/SDL.h>
#include <gtest/gtest.h>

using namespace vyr;

// Beyond the map all is dark. What stands on it may rise over its edge, and is as bright as its foot.
TEST(Cards, AreNotDarkWhereTheyRiseOverTheMapsEdge) {
    const formats::Templates rules;
    render3d::View3D view(rules);
    view.terrain.mapWidth = view.terrain.mapHeight = 8;
    view.camera.width = view.camera.height = 400;
    view.camera.update({100, 0, 1, 0, 0.6f}, 0, 0, true);
    render3d::Cards cards(view);
    int pixels = 0;
    auto* texture = reinterpret_cast<SDL_GPUTexture*>(&pixels); // only compared
    for (const float y : {5.0f, -5.0f})
        cards.push(texture, {100, 0, y}, {-10, -40, 20, 40}, {}, {90, y - 40});
    ASSERT_EQ(cards.list.size(), 2u);
    EXPECT_GT(cards.list[0].groundZ[0], 0);
    EXPECT_EQ(cards.list[1].groundZ[0], -45); // this one stands beyond it
}

// The frame waits for the pixels of each new picture. Sprites come and go, and memory is used again.
TEST(Cards, KnowANewPictureInTheMemoryOfAnOldOne) {
    const test::TestScreen screen(8, 8);
    const formats::Templates rules;
    render3d::View3D view(rules);
    render3d::Cards cards(view);
    const auto make = [&] {
        return render::TexturePtr(
            SDL_CreateTexture(screen.renderer, SDL_PIXELFORMAT_ABGR8888, SDL_TEXTUREACCESS_STATIC, 4, 4));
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
