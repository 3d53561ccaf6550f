/*
 * Checks how the tuning is read from text and what size the shading's picture gets. The second
 * part needs a GPU renderer and is skipped without one.
 */
#include "render3d/core/ssao.h"

#include "render3d/core/gpu.h"
#include "support/test_screen.h"

#include <gtest/gtest.h>

#include <array>

using vyr::render3d::Ssao;

TEST(Ssao, TakesTheNumbersItIsGiven) {
    const auto tuning = Ssao::Tuning::from("20,6");
    EXPECT_EQ(tuning.radius, 20);
    EXPECT_EQ(tuning.strength, 6);
    // Numbers missing at the end of the text keep their defaults, as all do for an empty text.
    EXPECT_EQ(tuning.angleBias, Ssao::Tuning().angleBias);
    EXPECT_EQ(Ssao::Tuning::from("").radius, Ssao::Tuning().radius);
}

TEST(Ssao, HasHalfThePicturesSize) {
    const vyr::test::TestScreen screen(8, 8, vyr::test::TestScreen::Gpu);
    SDL_GPUDevice* device = vyr::render3d::gpuDeviceOf(screen.renderer);
    if (!device) GTEST_SKIP() << "no GPU renderer here";
    Ssao ssao(device);
    // Halves are rounded up: 1921 gives 961, and a single pixel stays one instead of becoming
    // none.
    for (const auto& [width, height, halfWidth, halfHeight] :
         {std::array{1921, 1081, 961, 541}, {1, 1, 1, 1}}) {
        ASSERT_TRUE(ssao.ensure(width, height, SDL_GPU_TEXTUREFORMAT_D32_FLOAT));
        EXPECT_EQ(ssao.width(), halfWidth);
        EXPECT_EQ(ssao.height(), halfHeight);
    }
}
