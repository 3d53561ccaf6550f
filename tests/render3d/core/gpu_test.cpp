/*
 * Draws a busy scene through a real window and counts the memory mappings of the process
 * afterwards. The count is taken only with a software driver; on other machines the test just
 * opens and closes its window. The limit has to be told after each present, as it does its work
 * between frames.
 */
#include "render3d/core/gpu.h"

#include "render/drawing.h"
#include "support/test_screen.h"

#include <SDL3/SDL.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <fstream>
#include <iterator>
#include <memory>
#include <vector>

using namespace vyr;

namespace {

// The system allows a process 65,530.
std::ptrdiff_t memoryMappings() {
    // Linux lists one mapping per line here. Where there is no such file the count is 0.
    std::ifstream maps("/proc/self/maps");
    return std::count(std::istreambuf_iterator<char>(maps), {}, '\n');
}

} // namespace

// A battle: hundreds of sprites in each frame, and always a few new ones.
TEST(FrameQueueLimit, KeepsASoftwareDriverFromHoardingMemoryMappings) {
    // Declared first and destroyed last, so it outlives the second renderer.
    const test::TestScreen keepsTheDriverLoaded(8, 8, test::TestScreen::Gpu);
    SDL_Window* window = nullptr;
    SDL_Renderer* renderer = nullptr;
    ASSERT_TRUE(render3d::createWindowAndRenderer("test", 320, 200, SDL_WINDOW_HIDDEN, window, renderer));
    if (SDL_GPUDevice* device = render3d::gpuDeviceOf(renderer); device && render3d::gpuIsSoftware()) {
        render3d::FrameQueueLimit queue(device);
        const std::vector<std::uint32_t> pixels(32 * 32, 0xffffffff);
        // Lives in the inner block so that the textures are gone before their renderer is
        // destroyed below.
        std::vector<render::TexturePtr> sprites;
        const SDL_FRect place{0, 0, 4, 4};
        for (int frame = 0; frame < 60; ++frame) {
            for (int i = 0; i < 20; ++i) {
                // Nothing is released during the run: 60 frames of 20 make 1200 textures.
                sprites.emplace_back(
                    SDL_CreateTexture(renderer, SDL_PIXELFORMAT_ABGR8888, SDL_TEXTUREACCESS_STATIC, 32, 32));
                ASSERT_TRUE(render::uploadTexture(sprites.back().get(), pixels.data(), 32, 32));
            }
            for (int i = 0; i < 300; ++i)
                SDL_RenderTexture(renderer, sprites[static_cast<std::size_t>(i) % sprites.size()].get(),
                                  nullptr, &place);
            SDL_RenderPresent(renderer);
            queue.framePresented();
        }
        EXPECT_LT(memoryMappings(), 10000);
    }
    SDL_DestroyRenderer(renderer);
    SDL_DestroyWindow(window);
}
