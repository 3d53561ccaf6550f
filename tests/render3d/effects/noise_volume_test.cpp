/*
 * Pins the generated noise to known texels, so that a change to its values or layout is noticed.
 */
#include "render3d/effects/noise_volume.h"

#include <gtest/gtest.h>

#include <cstdlib>

namespace vyr::render3d {
namespace {

TEST(NoiseVolume, HasTheKnownTexels) {
    struct {
        std::size_t x, y, z;
        std::array<int, 4> texel;
    } const cases[] = {{0, 0, 0, {191, 181, 129, 124}},
                       {10, 20, 30, {77, 226, 98, 131}},
                       {63, 63, 63, {182, 165, 108, 109}}};
    const std::vector<NoiseTexel> volume = noiseVolume();
    ASSERT_EQ(volume.size(), 262144u);
    // x runs fastest, then y, then z: {10, 20, 30} lies at (30 * 64 + 20) * 64 + 10 = 124170. A
    // difference of 1 is left for rounding.
    for (const auto& [x, y, z, texel] : cases)
        for (std::size_t i = 0; i < 4; ++i)
            EXPECT_LE(std::abs(volume[(z * 64 + y) * 64 + x][i] - texel[i]), 1)
                << x << ' ' << y << ' ' << z << ", channel " << i;
}

} // namespace
} // namespace vyr::render3d
