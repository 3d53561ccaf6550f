/*
 * Computes a cube of noise that tiles without seams, with a density and its slope in each texel.
 * noiseVolume samples rawDensity, a blend of gradient noise and cell noise in three octaves, and
 * stretches the result to fill 0 to 1. It then measures how steep the finished density is on
 * average and packs density and slopes into bytes. The steps build on each other: slopes are right
 * only after the stretch, and their scale must be known before packing. Fixed seeds make the
 * result the same on each run.
 */
#include "render3d/effects/noise_volume.h"

#include <algorithm>
#include <cmath>
#include <cstddef>

namespace vyr::render3d {

namespace {

constexpr std::size_t kSide = kNoiseSide, kTexels = kSide * kSide * kSide;

// Wraps on all axes, so a neighbour beyond one face is read from the opposite one. x runs fastest.
constexpr std::size_t indexOf(std::size_t x, std::size_t y, std::size_t z) {
    return ((z % kSide) * kSide + y % kSide) * kSide + x % kSide;
}

// Lattice points one period apart get the same hash, which is what makes the noise tile. The added
// period handles negative cells: -1 with period 4 becomes 3.
std::uint32_t latticeHash(int x, int y, int z, int period, std::uint32_t seed) {
    const auto wrapped = [&](int v) { return static_cast<std::uint32_t>((v % period + period) % period); };
    std::uint32_t h =
        wrapped(x) * 0x165667B1u + wrapped(y) * 0x27D4EB2Fu + wrapped(z) * 0x7FFFFFFFu + seed * 0x85EBCA77u;
    // The shifts carry high bits down, as callers use the low ones through % 12 or a mask.
    h ^= h >> 13;
    h *= 0x4BF19F61u;
    return h ^ h >> 16;
}

// About -1 to 1.
float perlin(float x, float y, float z, int period, std::uint32_t seed) {
    static constexpr std::array<std::array<float, 3>, 12> kGradients{{{1, 1, 0},
                                                                      {-1, 1, 0},
                                                                      {1, -1, 0},
                                                                      {-1, -1, 0},
                                                                      {1, 0, 1},
                                                                      {-1, 0, 1},
                                                                      {1, 0, -1},
                                                                      {-1, 0, -1},
                                                                      {0, 1, 1},
                                                                      {0, -1, 1},
                                                                      {0, 1, -1},
                                                                      {0, -1, -1}}};
    // floor rather than a plain cast, which would round negative values towards zero and put them
    // in the wrong cell.
    const float fx = std::floor(x), fy = std::floor(y), fz = std::floor(z);
    const int cx = static_cast<int>(fx), cy = static_cast<int>(fy), cz = static_cast<int>(fz);
    const std::array<float, 3> part{x - fx, y - fy, z - fz};
    std::array<float, 3> share{};
    for (std::size_t i = 0; i < 3; ++i) {
        const float u = part[i];
        // A blend curve whose first and second derivatives are zero at 0 and 1, so cell borders do
        // not show in the slopes.
        share[i] = u * u * u * (u * (u * 6 - 15) + 10);
    }
    float sum = 0;
    for (int corner = 0; corner < 8; ++corner) {
        // The bits of the corner number pick the near or far side: 5 is far in x and z, near in y.
        const std::array<int, 3> side{corner & 1, corner >> 1 & 1, corner >> 2};
        const auto& gradient =
            kGradients[latticeHash(cx + side[0], cy + side[1], cz + side[2], period, seed) % 12];
        float value = 0, weight = 1;
        for (std::size_t i = 0; i < 3; ++i) {
            value += gradient[i] * (part[i] - static_cast<float>(side[i]));
            // The eight weights add up to 1, which makes the sum a blend of the corners.
            weight *= side[i] ? share[i] : 1 - share[i];
        }
        sum += value * weight;
    }
    return sum;
}

// The distance to the nearest of many scattered points, at most 1.
float worley(float x, float y, float z, int period, std::uint32_t seed) {
    // One point lies in each cell. Looking one cell around is enough, since a point farther off is
    // at least 1 away and the result is capped there.
    const int cx = static_cast<int>(std::floor(x)), cy = static_cast<int>(std::floor(y)),
              cz = static_cast<int>(std::floor(z));
    float nearest = 9;
    for (int k = cz - 1; k <= cz + 1; ++k)
        for (int j = cy - 1; j <= cy + 1; ++j)
            for (int i = cx - 1; i <= cx + 1; ++i) {
                const std::uint32_t h = latticeHash(i, j, k, period, seed);
                const auto away = [&](int cell, int shift, float at) {
                    // Ten bits of the hash per axis place the point within its cell. The cell
                    // number stays unwrapped here, so distances across the border are right while
                    // the hash repeats.
                    return static_cast<float>(cell) + static_cast<float>(h >> shift & 1023) / 1023 - at;
                };
                const float dx = away(i, 0, x), dy = away(j, 10, y), dz = away(k, 20, z);
                nearest = std::min(nearest, dx * dx + dy * dy + dz * dz);
            }
    return std::min(std::sqrt(nearest), 1.0f);
}

float rawDensity(float x, float y, float z) {
    const auto fractal = [&](auto noise, std::uint32_t seed) {
        // The period equals the frequency, so each octave fits a whole number of times into 0 to 1
        // and the cube's faces match.
        return std::array{noise(4 * x, 4 * y, 4 * z, 4, seed), noise(8 * x, 8 * y, 8 * z, 8, seed + 1),
                          noise(16 * x, 16 * y, 16 * z, 16, seed + 2)};
    };
    const auto soft = fractal(perlin, 1), cells = fractal(worley, 7);
    // The distances are turned round, so that density is high near the points and forms round
    // lumps. The weights add up to 1 in each blend and between the two.
    return 0.45f * (0.5f + 0.5f * (0.55f * soft[0] + 0.3f * soft[1] + 0.15f * soft[2])) +
           0.55f * (0.6f * (1 - cells[0]) + 0.28f * (1 - cells[1]) + 0.12f * (1 - cells[2]));
}

} // namespace

std::vector<NoiseTexel> noiseVolume() {
    // Ranks for a cube with 64 to a side: 262144 texels, of which a hundredth is 2621, and 259522
    // is as far from the last rank. They must change together with kNoiseSide.
    constexpr std::size_t kLow = 2621, kHigh = 259522; // one in a hundred lies beyond each
    std::vector<float> density(kTexels);
    for (std::size_t z = 0; z < kSide; ++z)
        for (std::size_t y = 0; y < kSide; ++y)
            for (std::size_t x = 0; x < kSide; ++x)
                density[indexOf(x, y, z)] =
                    rawDensity(static_cast<float>(x) / kNoiseSide, static_cast<float>(y) / kNoiseSide,
                               static_cast<float>(z) / kNoiseSide);
    // A copy, because ranking reorders the values and density must keep its places.
    std::vector<float> sorted = density;
    const auto ranked = [&](std::size_t rank) {
        const auto at = sorted.begin() + static_cast<std::ptrdiff_t>(rank);
        std::ranges::nth_element(sorted, at);
        return *at;
    };
    const float low = ranked(kLow), range = std::max(ranked(kHigh) - low, 0.0001f);
    // Cuts off the rare extremes, so they do not squeeze the rest into a narrow band.
    for (float& d : density) d = std::clamp((d - low) / range, 0.0f, 1.0f);

    // The difference between both neighbours on each axis. Adding kSide - 1 steps back by one
    // after the wrap, without going below zero.
    const auto slope = [&](std::size_t x, std::size_t y, std::size_t z) {
        constexpr std::size_t back = kSide - 1;
        return std::array{density[indexOf(x + 1, y, z)] - density[indexOf(x + back, y, z)],
                          density[indexOf(x, y + 1, z)] - density[indexOf(x, y + back, z)],
                          density[indexOf(x, y, z + 1)] - density[indexOf(x, y, z + back)]};
    };
    // Every second texel on each axis is enough for an average, hence the division by an eighth of
    // kTexels.
    double steep = 0;
    for (std::size_t z = 0; z < kSide; z += 2)
        for (std::size_t y = 0; y < kSide; y += 2)
            for (std::size_t x = 0; x < kSide; x += 2)
                for (const float part : slope(x, y, z))
                    steep += static_cast<double>(part) * static_cast<double>(part);
    // A slope of 2.5 times the root mean square length fills the byte's range; steeper ones are
    // clipped by packed. The floor guards against a flat volume.
    const float scale =
        1 /
        std::max(2.5f * static_cast<float>(std::sqrt(steep / (static_cast<double>(kTexels) / 8))), 0.0001f);

    const auto packed = [](float value) {
        // The added half rounds to the nearest step. A flat slope, 0.5, becomes 128.
        return static_cast<std::uint8_t>(std::clamp(value, 0.0f, 1.0f) * 255 + 0.5f);
    };
    std::vector<NoiseTexel> texels(kTexels);
    for (std::size_t z = 0; z < kSide; ++z)
        for (std::size_t y = 0; y < kSide; ++y)
            for (std::size_t x = 0; x < kSide; ++x) {
                const auto [dx, dy, dz] = slope(x, y, z);
                texels[indexOf(x, y, z)] = {
                    packed(density[indexOf(x, y, z)]), packed(0.5f + 0.5f * scale * dx),
                    packed(0.5f + 0.5f * scale * dy), packed(0.5f + 0.5f * scale * dz)};
            }
    return texels;
}

} // namespace vyr::render3d
