/*
 * Sums three layers of smoothed value noise, with 4, 8 and 16 cells to a side, into a cube of
 * bytes with x running fastest, then y, then z.
 */
#include "render3d/haze/smoke_volume.h"

#include <algorithm>
#include <cmath>

namespace vyr::render3d {

namespace {

// The unsigned arithmetic wraps by rule, so one lattice point gives the same value on each call,
// from 0 to 1 with both ends included.
float lattice(int x, int y, int z) {
    std::uint32_t h = static_cast<std::uint32_t>(x) * 374761393u +
                      static_cast<std::uint32_t>(y) * 668265263u +
                      static_cast<std::uint32_t>(z) * 2147483647u;
    h = (h ^ (h >> 13)) * 1274126177u;
    return static_cast<float>((h ^ (h >> 16)) & 0xffff) / 65535;
}

} // namespace

std::vector<std::uint8_t> smokeVolume() {
    constexpr int kSize = kSmokeVolumeSize;
    std::vector<float> sum(static_cast<std::size_t>(kSize) * kSize * kSize);
    float weight = 1;
    for (const int cells : {4, 8, 16}) {
        const int step = kSize / cells;
        const auto blend = [&](int i) {
            const float t = static_cast<float>(i % step) / static_cast<float>(step);
            return (3 - 2 * t) * t * t;
        };
        std::size_t at = 0;
        for (int z = 0; z < kSize; ++z)
            for (int y = 0; y < kSize; ++y)
                for (int x = 0; x < kSize; ++x) {
                    // The far corner wraps to cell 0, which makes opposite faces meet: with 4
                    // cells, x = 63 lies in cell 3 and blends towards cell 0.
                    const int x0 = x / step, y0 = y / step, z0 = z / step, x1 = (x0 + 1) % cells,
                              y1 = (y0 + 1) % cells, z1 = (z0 + 1) % cells;
                    const auto row = [&](int j, int k) {
                        return std::lerp(lattice(x0, j, k), lattice(x1, j, k), blend(x));
                    };
                    const auto layer = [&](int k) { return std::lerp(row(y0, k), row(y1, k), blend(y)); };
                    sum[at++] += weight * std::lerp(layer(z0), layer(z1), blend(z));
                }
        weight /= 2;
    }
    std::vector<std::uint8_t> texels;
    texels.reserve(sum.size());
    // The weights 1, 0.5 and 0.25 add up to 1.75. The contrast is then raised around the middle: a
    // sum of 1.4 becomes 0.8, then 0.98, and is stored as 250.
    for (const float s : sum)
        texels.push_back(static_cast<std::uint8_t>(
            std::lround(std::clamp((s / 1.75f - 0.5f) * 1.6f + 0.5f, 0.0f, 1.0f) * 255)));
    return texels;
}

} // namespace vyr::render3d
