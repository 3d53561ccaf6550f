/*
 * Draws the storm over unexplored land on a real GPU and judges it by the pixels read back.
 * StormScene provides a white scene, the depth of flat ground and a camera looking straight down,
 * so that whatever is darker than white comes from the storm. Uploads, draws and downloads each go
 * into a command buffer of their own that is waited for, which lets the tests run them in plain
 * order. Tests that draw are skipped where there is no GPU device; the one for the smoke noise
 * needs none.
 */
#include "render3d/haze/shroud_haze3d.h"

#include "render3d/core/gpu.h"
#include "render3d/haze/smoke_volume.h"
#include "render3d/terrain/terrain.h"
#include "support/test_screen.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cstring>
#include <functional>
#include <vector>

namespace {

using namespace vyr::render3d;

// One texel of the shroud covers 8 world pixels and one pixel of the scene covers 4. The column
// numbers in the tests rest on this.
constexpr int kMap = 768;   // world pixels across
constexpr int kMask = 96;   // texels across the shroud
constexpr int kView = 192;  // pixels across the scene
constexpr float kEye = 900; // height of the camera, which looks straight down on the whole map
constexpr auto kColour = SDL_GPU_TEXTUREFORMAT_R8G8B8A8_UNORM;

// A white scene of flat ground under a shroud, and the storm over it.
struct StormScene {
    // Declared first and so destroyed last: the textures and the storm below belong to its device.
    vyr::test::TestScreen screen{8, 8, vyr::test::TestScreen::Gpu};
    SDL_GPUDevice* device = gpuDeviceOf(screen.renderer);
    GpuTexture scene, mask;
    SDL_GPUTexture* depth = nullptr;
    std::unique_ptr<ShroudHaze3D> storm;
    ShroudHaze3D::View view;
    vyr::render::HazeLook look = vyr::render::hazeLook(nullptr, 100, kMap, kMap);

    StormScene() {
        // Without a device everything below stays empty, so a test has to check device before it
        // uses the scene.
        if (!device) return;
        storm = std::make_unique<ShroudHaze3D>(device);
        view.eye = {kMap / 2.0f, kEye, kMap / 2.0f};
        view.forward = {0, -1, 0};
        view.right = {1, 0, 0};
        // Looking straight down, the view cannot take the world's y as up; -z puts small z at the
        // top of the picture.
        view.up = {0, 0, -1};
        // Half the map seen from the height of the eye, 384 / 900. The map then fills the picture
        // exactly, and column x shows world x from 4 * x.
        view.tanHalfFovX = view.tanHalfFovY = kMap / 2.0f / kEye;
        view.nearPlane = 45;
        view.farPlane = 10800;
        view.width = view.height = kView;
        view.depthSize = {kView / 2.0f, kView / 2.0f};
        view.mapWidth = view.mapHeight = kMap;
        view.seconds = 0.1f;
        scene = makeTexture(device, kColour, kView, kView,
                            SDL_GPU_TEXTUREUSAGE_COLOR_TARGET | SDL_GPU_TEXTUREUSAGE_SAMPLER);
        mask = makeTexture(device, kColour, kMask, kMask, SDL_GPU_TEXTUREUSAGE_SAMPLER);
        depth = storm->ensureDepth(kView, kView, SDL_GPU_TEXTUREFORMAT_D32_FLOAT);
    }

    // Runs the work in a command buffer and returns when the GPU is done with it. Only then may a
    // caller read downloaded bytes or let go of its transfer buffer.
    void record(const std::function<void(SDL_GPUCommandBuffer*)>& work) {
        SDL_GPUCommandBuffer* commands = gpuAcquire(device, "test");
        work(commands);
        SDL_GPUFence* fence = gpuSubmitWithFence(commands, "test");
        SDL_WaitForGPUFences(device, true, &fence, 1);
        SDL_ReleaseGPUFence(device, fence);
    }

    // Fills the shroud column by column, from 0 for explored to 1 for dark. The value goes into
    // the top byte of the texel, which is alpha in this format on a little-endian machine; 1
    // becomes 0xff000000.
    void paint(const std::function<float(int x)>& dark) {
        const SDL_GPUTransferBufferCreateInfo info{SDL_GPU_TRANSFERBUFFERUSAGE_UPLOAD, kMask * kMask * 4, 0};
        const GpuTransfer buffer(device, SDL_CreateGPUTransferBuffer(device, &info));
        auto* texel = static_cast<std::uint32_t*>(SDL_MapGPUTransferBuffer(device, buffer.get(), false));
        for (int i = 0; i < kMask * kMask; ++i)
            texel[i] = static_cast<std::uint32_t>(255 * dark(i % kMask)) << 24;
        SDL_UnmapGPUTransferBuffer(device, buffer.get());
        record([&](SDL_GPUCommandBuffer* commands) {
            SDL_GPUCopyPass* pass = SDL_BeginGPUCopyPass(commands);
            const SDL_GPUTextureTransferInfo from{buffer.get(), 0, kMask, kMask};
            const SDL_GPUTextureRegion to{mask.get(), 0, 0, 0, 0, 0, kMask, kMask, 1};
            SDL_UploadToGPUTexture(pass, &from, &to, false);
            SDL_EndGPUCopyPass(pass);
        });
    }

    // Makes the scene white and puts flat ground under it. Both passes draw nothing; their load
    // operations do the clearing.
    void clear(SDL_GPUCommandBuffer* commands) {
        SDL_GPUColorTargetInfo colour{};
        colour.texture = scene.get();
        colour.clear_color = {1, 1, 1, 1};
        colour.load_op = SDL_GPU_LOADOP_CLEAR;
        colour.store_op = SDL_GPU_STOREOP_STORE;
        SDL_EndGPURenderPass(SDL_BeginGPURenderPass(commands, &colour, 1, nullptr));
        SDL_GPUDepthStencilTargetInfo ground{};
        ground.texture = depth;
        // The depth a perspective projection gives a point kEye away: (10800 - 45 * 10800 / 900) /
        // (10800 - 45), about 0.954. As the camera looks straight down, this one value holds for
        // the ground in the whole picture.
        ground.clear_depth =
            (view.farPlane - view.nearPlane * view.farPlane / kEye) / (view.farPlane - view.nearPlane);
        ground.load_op = SDL_GPU_LOADOP_CLEAR;
        ground.store_op = SDL_GPU_STOREOP_STORE;
        SDL_EndGPURenderPass(SDL_BeginGPURenderPass(commands, nullptr, 0, &ground));
    }

    // Copies a square texture back, its rows packed without gaps. texelBytes has to fit the
    // format: 4 for the scene, 8 for the eased mask with its four half floats.
    std::vector<std::uint8_t> read(SDL_GPUTexture* texture, int size, int texelBytes) {
        const auto bytes = static_cast<Uint32>(size * size * texelBytes);
        const SDL_GPUTransferBufferCreateInfo info{SDL_GPU_TRANSFERBUFFERUSAGE_DOWNLOAD, bytes, 0};
        const GpuTransfer buffer(device, SDL_CreateGPUTransferBuffer(device, &info));
        record([&](SDL_GPUCommandBuffer* commands) {
            SDL_GPUCopyPass* pass = SDL_BeginGPUCopyPass(commands);
            const auto side = static_cast<Uint32>(size);
            const SDL_GPUTextureRegion from{texture, 0, 0, 0, 0, 0, side, side, 1};
            const SDL_GPUTextureTransferInfo to{buffer.get(), 0, side, side};
            SDL_DownloadFromGPUTexture(pass, &from, &to);
            SDL_EndGPUCopyPass(pass);
        });
        std::vector<std::uint8_t> result(bytes);
        std::memcpy(result.data(), SDL_MapGPUTransferBuffer(device, buffer.get(), false), bytes);
        SDL_UnmapGPUTransferBuffer(device, buffer.get());
        return result;
    }

    // The brightest and the darkest red in columns of the scene.
    std::pair<int, int> reds(int x0, int x1) {
        // The column x1 is not included.
        const auto pixels = read(scene.get(), kView, 4);
        int least = 255, most = 0;
        for (int y = 0; y < kView; ++y)
            for (int x = x0; x < x1; ++x) {
                const int red = pixels[static_cast<std::size_t>(4 * (y * kView + x))];
                least = std::min(least, red);
                most = std::max(most, red);
            }
        // The darkest comes first. A bound on second therefore holds for all pixels from above, a
        // bound on first for all from below.
        return {least, most};
    }
};

// Unexplored left of a line, soft over three cells to its right.
float halfDark(int x) {
    // Full dark up to world x 272, half at 312 and none from 352 on, which are columns 68, 78 and
    // 88 of the scene. Columns below 60 thus lie wholly in the dark, and those from 160 on are far
    // out in the open.
    const float t = std::clamp((static_cast<float>(x) * 8 - 256 - 16) / 80, 0.0f, 1.0f);
    return 1 - t * t * (3 - 2 * t);
}

} // namespace

TEST(ShroudHaze3D, HidesTheUnexploredAndLeavesTheRestAlone) {
    StormScene s;
    if (!s.device) GTEST_SKIP() << "no GPU renderer here";
    s.paint(halfDark);
    const Terrain terrain;
    s.view.terrain = &terrain;
    // draw and drawPuffs share a signature, so the same checks can run for either through a
    // pointer to the member.
    const auto draws = [&](bool (ShroudHaze3D::*what)(SDL_GPUCommandBuffer*, SDL_GPUTexture*,
                                                      SDL_GPUTextureFormat, SDL_GPUTexture*, SDL_GPUTexture*,
                                                      SDL_GPUTexture*, const vyr::render::HazeLook&,
                                                      const ShroudHaze3D::View&)) {
        // Kept for comparison, since the storm may be drawn over a scene that is no longer white.
        const auto before = s.read(s.scene.get(), kView, 4);
        s.record([&](SDL_GPUCommandBuffer* commands) {
            EXPECT_TRUE((s.storm.get()->*what)(commands, s.scene.get(), kColour, s.depth, s.mask.get(),
                                               nullptr, s.look, s.view));
        });
        EXPECT_NE(before, s.read(s.scene.get(), kView, 4));
        EXPECT_LT(s.reds(0, 60).second, 200);     // the white scene shines through nowhere
        EXPECT_EQ(s.reds(160, kView).first, 255); // beyond the reach of the dust
    };
    // Either falloff has to pass the same checks, each time starting from a white scene.
    for (const float smokeFalloff : {0.0f, 26.0f}) {
        s.record([&](SDL_GPUCommandBuffer* commands) { s.clear(commands); });
        s.view.smokeFalloff = smokeFalloff;
        draws(&ShroudHaze3D::draw);
    }
    // The puffs go on top of the last draw without clearing, so it is the comparison with the
    // scene before that shows they add something.
    draws(&ShroudHaze3D::drawPuffs);
    s.record([&](SDL_GPUCommandBuffer* commands) { s.clear(commands); });
    // drawVolume takes one texture fewer and cannot go through draws. It may also leave a faint
    // trace in the open, hence 250 instead of 255.
    s.record([&](SDL_GPUCommandBuffer* commands) {
        EXPECT_TRUE(
            s.storm->drawVolume(commands, s.scene.get(), kColour, s.depth, s.mask.get(), s.look, s.view));
    });
    EXPECT_LT(s.reds(0, 60).second, 200);
    EXPECT_GT(s.reds(160, kView).first, 250);
}

TEST(ShroudHaze3D, CoversAtOnceAndClearsWithTime) {
    StormScene s;
    if (!s.device) GTEST_SKIP() << "no GPU renderer here";
    // Eases towards an even mask for some frames and returns what one texel has become. The storm
    // keeps the eased mask between calls, so each call goes on from where the last one ended.
    const auto easedAfter = [&](float dark, int frames) { // a middle texel, as a half float
        s.paint([&](int) { return dark; });
        SDL_GPUTexture* eased = nullptr;
        for (int i = 0; i < frames; ++i)
            s.record([&](SDL_GPUCommandBuffer* commands) {
                eased = s.storm->easeMask(commands, s.mask.get(), kMask, kMask, kColour, s.view);
            });
        const auto texels = s.read(eased, kMask, 8);
        std::uint16_t half = 0;
        // Row 48, column 48, at 8 bytes a texel; the first two bytes are its first channel.
        std::memcpy(&half, &texels[8 * (kMask * kMask / 2 + kMask / 2)], 2);
        return half;
    };
    constexpr std::uint16_t kOne = 0x3c00; // 1 as a half float; positive ones compare like their bits
    EXPECT_EQ(easedAfter(0, 1), 0);
    // Darkness arrives in full within a single frame.
    EXPECT_EQ(easedAfter(1, 1), kOne);
    // Clearing takes longer: after three frames the texel is still between 0.125 and 1, and only
    // the 60 frames further down bring it to 0.
    const std::uint16_t soon = easedAfter(0, 3);
    EXPECT_GT(soon, 0x3000); // 0.125
    EXPECT_LT(soon, kOne);
    EXPECT_EQ(easedAfter(0, 60), 0);
    // Dark again, so that the 0 below can only come from the reset, which takes over the mask
    // without easing.
    easedAfter(1, 1);
    s.view.maskReset = true;
    EXPECT_EQ(easedAfter(0, 1), 0);
}

TEST(ShroudHaze3D, FormsItsSmokeFromNoiseWithoutSeams) {
    const std::vector<std::uint8_t> noise = smokeVolume();
    constexpr int kSize = kSmokeVolumeSize;
    const auto at = [&](int x, int y, int z) {
        // Coordinates wrap around, so kSize reads texel 0 again, as a repeating texture would.
        return noise[static_cast<std::size_t>((z % kSize * kSize + y % kSize) * kSize + x % kSize)];
    };
    // The largest step between neighbours within the volume, and the largest across its wrapped
    // faces on the three axes. A seam would show as a step across that is clearly larger than
    // those inside; 8 levels are allowed.
    int inside = 0, across = 0;
    for (int i = 0; i < kSize; ++i)
        for (int j = 0; j < kSize; ++j) {
            for (int k = 0; k < kSize - 1; ++k)
                inside = std::max(inside, std::abs(at(k, i, j) - at(k + 1, i, j)));
            for (const int step : {std::abs(at(kSize - 1, i, j) - at(kSize, i, j)),
                                   std::abs(at(i, kSize - 1, j) - at(i, kSize, j)),
                                   std::abs(at(i, j, kSize - 1) - at(i, j, kSize))})
                across = std::max(across, step);
        }
    EXPECT_LE(across, inside + 8);
    const auto [least, most] = std::ranges::minmax(noise);
    // The noise has to use most of the range of a byte, or the smoke would come out flat.
    EXPECT_LT(least, 32);
    EXPECT_GT(most, 224);
}
