/*
 * Draws canvases of known colour through Hdr and reads single pixels back from the screen. The
 * cases cover light above white, a frame smaller than its texture, the picture settings, and a
 * renderer without shader support. Expected values may be off by one for rounding.
 */
#include "render/battlefield/hdr.h"
#include "render/battlefield/target_scope.h"
#include "support/test_screen.h"

#include <gtest/gtest.h>

#include <cmath>

using namespace vyr;
using namespace vyr::render;

namespace {

// The sRGB curve from linear light to stored value. It is not clamped: encoded(2) is about 1.35,
// so the canvas has to hold more than 1.
float encoded(float linear) {
    return linear <= 0.0031308f ? 12.92f * linear : 1.055f * std::pow(linear, 1 / 2.4f) - 0.055f;
}

void expectNear(Colour colour, int r, int g, int b) {
    EXPECT_NEAR(redOf(colour), r, 1);
    EXPECT_NEAR(greenOf(colour), g, 1);
    EXPECT_NEAR(blueOf(colour), b, 1);
}

class HdrTest : public testing::Test {
protected:
    TexturePtr filled(float r, float g, float b) {
        TexturePtr canvas = Hdr::createTarget(screen.renderer, 16, 16);
        const TargetScope target(screen.renderer, canvas.get(), {r, g, b, 1}, false);
        return canvas;
    }

    // The screen is declared before hdr because hdr is built from its renderer and must be
    // destroyed first.
    test::TestScreen screen{32, 32, test::TestScreen::Gpu};
    Hdr hdr{screen.renderer};
};

TEST_F(HdrTest, BrightLightKeepsItsHueBelowWhite) {
    ASSERT_TRUE(hdr.available());
    const TexturePtr scene = filled(encoded(2), encoded(1), encoded(0.5f));
    ASSERT_TRUE(hdr.compose(scene.get(), 16, 16, nullptr, 1, {0, 0, 32, 32}, true, {}));
    expectNear(screen.pixel(10, 10), 254, 196, 146);
}

TEST_F(HdrTest, ASmallerFrameKeepsItsEdges) {
    ASSERT_TRUE(hdr.available());
    const TexturePtr scene = filled(0, 0, 0);
    SDL_SetTextureScaleMode(scene.get(), SDL_SCALEMODE_LINEAR);
    {
        const RenderTargetGuard target(screen.renderer, scene.get());
        const SDL_FRect frame{0, 0, 12, 12};
        SDL_SetRenderDrawColor(screen.renderer, 200, 100, 50, 255);
        SDL_RenderFillRect(screen.renderer, &frame);
    }
    ASSERT_TRUE(hdr.compose(scene.get(), 12, 12, nullptr, 1, {0, 0, 32, 32}, false, {}));
    expectNear(screen.pixel(10, 10), 200, 100, 50);
    // The last pixel samples at 31.5 * 12 / 32 = 11.8, past the centre of the last texel in the
    // frame at 11.5. Plain linear filtering would mix in about a third of the black beyond it.
    expectNear(screen.pixel(31, 31), 200, 100, 50);
}

TEST_F(HdrTest, ThePicturesSettingsApplyToAFinishedFrame) {
    ASSERT_TRUE(hdr.available());
    const TexturePtr canvas = filled(0.2f, 0.5f, 0.8f);
    // 0, 0, 100, 0 changes nothing: 0.2 * 255 = 51. Gamma 80 raises to the power 1 / 0.8, so 0.2
    // becomes 0.134, or 34.
    const struct {
        int brightness, contrast, gamma, saturation;
        int r, g, b;
    } cases[] = {
        {0, 0, 100, 0, 51, 128, 204},  {50, 0, 100, 0, 102, 159, 217}, // a quarter of the way to white
        {-50, 0, 100, 0, 38, 96, 153},                                 // and to black
        {0, 50, 100, 0, 30, 128, 225}, {0, 0, 80, 0, 34, 107, 193},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << c.brightness << ' ' << c.contrast << ' ' << c.gamma);
        const auto adjust = DisplayAdjust::fromSettings(c.brightness, c.contrast, c.gamma, c.saturation);
        ASSERT_TRUE(hdr.presentCanvas(canvas.get(), {0, 0, 32, 32}, false, adjust));
        expectNear(screen.pixel(10, 10), c.r, c.g, c.b);
    }
}

TEST(Hdr, SaysSoWhereTheRendererTakesNoShaders) {
    test::TestScreen screen(16, 16);
    Hdr hdr(screen.renderer);
    EXPECT_FALSE(hdr.available());
    EXPECT_FALSE(hdr.presentCanvas(nullptr, {0, 0, 16, 16}, false, {}));
}

} // namespace
