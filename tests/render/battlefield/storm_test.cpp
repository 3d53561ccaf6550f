#include "render/battlefield/haze_noise.h"
#include "render/battlefield/shroud_haze.h"
#include "render/battlefield/storm.h"
#include "support/test_screen.h"

#include <gtest/gtest.h>

#include <cmath>

using namespace vyr;
using namespace vyr::render;

namespace {

constexpr ViewQuad kView{{{0, 0}, {2048, 0}, {2048, 2048}, {0, 2048}}};

TEST(Storm, FlashesFollowFromTheClockAlone) {
    const struct {
        std::int64_t slot;
        double start;
        bool bolt;
    } flashes[] = {{0, 1.0144, false}, {1, 2.7474, true}, {2, 4.8715, true}};
    for (const auto& flash : flashes) {
        EXPECT_NEAR(StormLightning::startOf(flash.slot), flash.start, 1e-4);
        EXPECT_EQ(StormLightning::hasBolt(flash.slot), flash.bolt);
        StormLightning lightning;
        const auto at = [&](double clock, const StormCovers& covered) {
            lightning.update(clock, kView, 64, 64, covered);
            return lightning.active;
        };
        const auto everywhere = [](int, int) { return true; };
        EXPECT_FALSE(at(flash.start - 0.01, everywhere));
        EXPECT_TRUE(at(flash.start + 0.05, everywhere));
        EXPECT_EQ(lightning.strike > 0, flash.bolt);
        EXPECT_EQ(lightning.at.x < 1024, flash.slot % 2 == 0);
        // The dust clears while it shows.
        EXPECT_FALSE(at(flash.start + 0.06, [](int, int) { return false; }));
    }
}

TEST(Storm, GustsLeaveTheStormDownwind) {
    const HazeLook plain = hazeLook(nullptr, 0, 2048, 2048);
    const StormCovers left = [](int x, int) { return x < 32; };
    int seen = 0;
    for (double clock = 0; clock < 120; clock += 0.25) {
        StormGusts gusts;
        gusts.update(clock, kView, plain.wind[0], plain.wind[1], 64, 64, left);
        HazeLook look;
        gusts.apply(look);
        for (const Vec4& puff : look.puff) {
            if (puff[3] <= 0) continue;
            ++seen;
            EXPECT_GE(puff[0], 1024 - 16);
            EXPECT_LT(puff[0], 1024 + 400);
        }
    }
    EXPECT_GT(seen, 20);
}

TEST(HazeLook, FollowsTheHour) {
    const HazeLook day = hazeLook(nullptr, 5, 640, 320);
    EXPECT_FLOAT_EQ(day.mid[0], 0.52f);
    EXPECT_NEAR(day.lo[3], 1.0015f, 1e-4);
    EXPECT_FLOAT_EQ(day.wind[2], 5);
    SceneLight night;
    night.neutral = false;
    night.night = 1;
    const HazeLook dark = hazeLook(&night, 5, 640, 320);
    EXPECT_FLOAT_EQ(dark.mid[0], 0.125f);
    EXPECT_FLOAT_EQ(dark.hi[3], 0.75f);
}

// No seam shows where a picture meets itself.
TEST(HazeNoise, Tiles) {
    const auto noise = hazeNoise();
    const auto check = [](const std::vector<std::uint8_t>& rgba, int n) {
        ASSERT_EQ(rgba.size(), static_cast<std::size_t>(n * n * 4));
        const auto at = [&](int x, int y) { return int{rgba[static_cast<std::size_t>((y * n + x) * 4)]}; };
        int seam = 0, inside = 0;
        for (int i = 0; i < n; ++i) {
            seam = std::max({seam, std::abs(at(0, i) - at(n - 1, i)), std::abs(at(i, 0) - at(i, n - 1))});
            inside = std::max({inside, std::abs(at(n / 2, i) - at(n / 2 - 1, i)),
                               std::abs(at(i, n / 2) - at(i, n / 2 - 1))});
        }
        EXPECT_LE(seam, 2 * inside + 2);
    };
    check(noise->cloud, HazeNoise::kCloudSize);
    check(noise->wisp, HazeNoise::kWispSize);
}

// Dust where nothing is explored, the ground elsewhere, with a shader and without.
TEST(ShroudHaze, CoversWhatIsDark) {
    for (const auto kind : {test::TestScreen::Gpu, test::TestScreen::Software}) {
        SCOPED_TRACE(kind);
        test::TestScreen screen(640, 320, kind);
        screen.clear(rgba(0, 0, 255));
        const TexturePtr mask(
            SDL_CreateTexture(screen.renderer, SDL_PIXELFORMAT_ABGR8888, SDL_TEXTUREACCESS_STATIC, 80, 40));
        std::vector<Colour> texels(80 * 40);
        for (std::size_t i = 0; i < texels.size(); ++i) texels[i] = i % 80 < 20 ? 0xff000000 : 0;
        ASSERT_TRUE(uploadTexture(mask.get(), texels.data(), 80, 40));
        SDL_SetTextureBlendMode(mask.get(), SDL_BLENDMODE_BLEND);
        ShroudHaze2D haze(screen.renderer);
        const HazeLook look = hazeLook(nullptr, 3, 640, 320);
        ASSERT_TRUE(haze.draw(mask.get(), {0, 0, 640, 320}, {0, 0, 640, 320}, look));
        const Colour dust = screen.pixel(40, 160), ground = screen.pixel(600, 160);
        screen.save("shroud_haze");
        EXPECT_GT(redOf(dust), 50);
        EXPECT_LT(blueOf(dust), 110);
        EXPECT_EQ(ground, rgba(0, 0, 255));
    }
}

} // namespace
