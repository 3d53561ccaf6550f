/*
 * Feeds made-up sources on buildings to the effects, frame by frame, and looks at the particles
 * and lights that come out. Particles add up over the frames, so a helper notes how many each
 * frame brings, and another turns that into a table of moments. Time passes only through the frame
 * time that the helper sets; a test that leaves it alone stands for a paused game.
 */
#include "render3d/effects/cinematic_fx.h"

#include <gtest/gtest.h>

#include <array>
#include <map>

namespace vyr::render3d {
namespace {

using Kind = CinematicFx::LifeKind;
using Mode = CinematicFx::Mode;
using Source = CinematicFx::LifeSource;

// What each frame of 10 ms adds.
std::vector<int> run(CinematicFx& fx, std::span<Source> sources, int frames, float night = 0) {
    fx.frameDt = 0.01f;
    std::vector<int> added;
    for (int i = 0; i < frames; ++i) {
        const std::size_t before = fx.parts.size();
        fx.buildingLife({}, sources.data(), static_cast<int>(sources.size()), night);
        added.push_back(static_cast<int>(fx.parts.size() - before));
        // Ready is a signal for one frame. The puffs that come later must follow from what the
        // effects remember.
        for (Source& source : sources) source.ready = false;
    }
    return added;
}

std::map<int, int> moments(const std::vector<int>& added) { // hundredths of a second
    std::map<int, int> result;
    for (std::size_t i = 0; i < added.size(); ++i)
        if (added[i]) result[static_cast<int>(i)] = added[i];
    return result;
}

} // namespace

TEST(BuildingLifeFx, AFactoryPuffsWhenAUnitLeaves) {
    using Moments = std::map<int, int>;
    for (const auto& [kind, expected] : {std::pair{Kind::Snort, Moments{{0, 3}, {28, 3}}},
                                         {Kind::Roar, Moments{{0, 1}, {5, 1}, {12, 1}, {24, 1}}}}) {
        CinematicFx fx;
        std::array sources{Source{.kind = kind, .ready = true}};
        EXPECT_EQ(moments(run(fx, sources, 150)), expected);
    }
}

TEST(BuildingLifeFx, OneWindowAtATimeShines) {
    CinematicFx fx;
    std::array<Source, 3> windows;
    // The shared key makes them windows of one building; index and count tell them apart.
    for (std::uint8_t i = 0; i < 3; ++i)
        windows[i] = {.key = 77, .kind = Kind::Glint, .index = i, .count = 3};
    const auto shone = moments(run(fx, windows, 60 * 100));
    // 60 seconds with gaps of at most 15 give at least 4.
    EXPECT_GE(shone.size(), 4u); // every 6 to 15 seconds
    for (const auto& [moment, count] : shone) EXPECT_EQ(count, 1) << moment;
}

TEST(BuildingLifeFx, NothingNewAppearsWhileTheGameIsPaused) {
    CinematicFx fx;
    std::vector<Source> sources;
    for (int kind = 0; kind <= 10; ++kind)
        sources.push_back(
            {.key = static_cast<std::uint32_t>(kind), .kind = static_cast<Kind>(kind), .ready = true});
    // Calls buildingLife directly, since run would set a frame time. All kinds are ready and it is
    // full night, so nothing but the pause holds them back.
    for (int i = 0; i < 300; ++i) fx.buildingLife({}, sources.data(), static_cast<int>(sources.size()), 1);
    EXPECT_TRUE(fx.parts.empty());
    EXPECT_GE(fx.lifeLights.size(), 3u); // but what shines goes on
}

TEST(BuildingLifeFx, ASearchlightEndsOnTheGround) {
    CinematicFx fx;
    Source lamp{.x = 100, .z = 50, .height = 20, .kind = Kind::Beam, .dirX = 1, .dirY = -1};
    fx.buildingLife({}, &lamp, 1, 1);
    ASSERT_EQ(fx.lifeLights.size(), 2u);
    // The beam sinks as fast as it goes forward, so from a height of 20 it meets the ground about
    // 20 further on.
    EXPECT_NEAR(fx.lifeLights[0].x, 100 + 20.5f, 0.01f);
    lamp.dirY = 0;
    fx.buildingLife({}, &lamp, 1, 1);
    // A level beam does not come down, and its light is set 60 ahead of the lamp.
    EXPECT_NEAR(fx.lifeLights[0].x, 160, 0.01f);
}

} // namespace vyr::render3d
