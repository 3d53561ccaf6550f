/*
 * Computes two tiling noise pictures on the processor, once per run and on a thread of its own.
 * Height and pattern functions are sampled at each texel, then pack evens out the heights, derives
 * slopes and writes bytes. The functions hash lattice cells only after wrapping them to the
 * period, which is what makes opposite edges meet. hazeNoisePrewarm and hazeNoise share one
 * future, so whichever is called first starts the work. hazeNoiseHalf is separate and shrinks a
 * finished picture for the next smaller level.
 */
#include "render/battlefield/haze_noise.h"

#include "render/battlefield/noise.h"

#include <algorithm>
#include <cmath>
#include <future>
#include <mutex>
#include <numbers>

namespace vyr::render {

namespace {

constexpr std::uint32_t kColumn = 0x8DA6B343u, kRow = 0xD8163841u;

struct Gradient {
    float x, y;
};

const std::array<Gradient, 256>& unitTable() {
    static const std::array<Gradient, 256> table = [] {
        std::array<Gradient, 256> made{};
        for (std::size_t i = 0; i < made.size(); ++i) {
            // The half step keeps all 256 directions off the axes, where the noise would show the
            // lattice more.
            const float angle = (static_cast<float>(i) + 0.5f) * 2 * std::numbers::pi_v<float> / 256;
            made[i] = {std::cos(angle), std::sin(angle)};
        }
        return made;
    }();
    return table;
}

std::uint32_t wrap(int i, int period) {
    // The remainder of a negative number is negative in C++, hence the second step: -1 with a
    // period of 8 gives 7.
    return static_cast<std::uint32_t>((i % period + period) % period);
}

// Gradient noise on a lattice of `period` cells that closes on itself.
float gradientNoise(float u, float v, int period, std::uint32_t seed) {
    const int column = static_cast<int>(std::floor(u)), row = static_cast<int>(std::floor(v));
    const float fx = u - std::floor(u), fy = v - std::floor(v);
    const auto corner = [&](int dx, int dy) {
        // Cells are wrapped before hashing, so the corner at `period` gets the same gradient as
        // the one at 0. The distances below use the unwrapped offsets.
        std::uint32_t h = wrap(column + dx, period) * kColumn ^ seed ^ wrap(row + dy, period) * kRow;
        h ^= h >> 16;
        h *= 0x7FEB352Du;
        h ^= h >> 15;
        h *= 0x846CA68Bu;
        const Gradient& g = unitTable()[h >> 24];
        return g.x * (fx - static_cast<float>(dx)) + g.y * (fy - static_cast<float>(dy));
    };
    // This curve has zero first and second derivatives at 0 and 1, so neighbouring cells join
    // without a crease that the slopes would show.
    const auto fade = [](float f) { return f * f * f * (f * (6 * f - 15) + 10); };
    return std::lerp(std::lerp(corner(0, 0), corner(1, 0), fade(fx)),
                     std::lerp(corner(0, 1), corner(1, 1), fade(fx)), fade(fy));
}

float fbm(float x, float y, int period, int octaves, float gain, std::uint32_t seed, bool ridged = false) {
    float sum = 0, total = 0, amplitude = 1;
    for (int k = 0; k < octaves; ++k, amplitude *= gain) {
        // The cell count doubles with each octave and stays whole, so each octave closes on the
        // same tile: period 2 gives 2, 4 and 8 cells.
        const int cells = period << k;
        const auto size = static_cast<float>(cells), octave = static_cast<float>(k);
        // The shift per octave keeps the lattice lines of the octaves from falling on each other.
        // Being constant, it does not disturb the tiling.
        const float n = gradientNoise(x * size + 0.31f * octave, y * size + 0.57f * octave, cells,
                                      seed + static_cast<std::uint32_t>(k) * 0x9E3779B9u);
        // Ridged noise is 1 where n crosses zero and falls to -1 once |n| reaches about 0.29,
        // which leaves thin bright lines.
        sum += amplitude * (ridged ? 1 - 2 * std::min(3.4f * std::abs(n), 1.0f) : 1.6f * n);
        total += amplitude;
    }
    return sum / total;
}

// A point somewhere in each cell of a grid.
struct GridPoint {
    float x, y;
};
// The low half of the hash places the point along x, the high half along y. Callers hash the
// wrapped cell but pass the unwrapped one, so that distances stay right across the edge.
GridPoint pointIn(int column, int row, std::uint32_t h) {
    return {static_cast<float>(column) + (static_cast<float>(h & 0xffff) + 0.5f) / 65536,
            static_cast<float>(row) + (static_cast<float>(h >> 16) + 0.5f) / 65536};
}

// Soft round bumps that flow into each other.
float domes(float x, float y, int cells, std::uint32_t seed, float sharpness) {
    const float px = x * static_cast<float>(cells), py = y * static_cast<float>(cells);
    const int column = static_cast<int>(std::floor(px)), row = static_cast<int>(std::floor(py));
    float sum = 0;
    // Two cells to each side are enough: a point outside them is more than 2 away and adds less
    // than a millionth at a sharpness of 3.5.
    for (int r = row - 2; r <= row + 2; ++r) {
        for (int c = column - 2; c <= column + 2; ++c) {
            const std::uint32_t rc = wrap(r, cells) * kRow ^ wrap(c, cells) * kColumn;
            std::uint32_t h = rc ^ rc >> 16 ^ seed;
            h *= 0x7FEB352Du;
            h ^= h >> 15;
            h *= 0x846CA68Bu;
            h ^= h >> 16;
            const GridPoint point = pointIn(c, r, h);
            const float dx = px - point.x, dy = py - point.y;
            sum += std::exp(-sharpness * (dx * dx + dy * dy));
        }
    }
    // The logarithm makes a smooth minimum: a single point at distance d gives 1 - 1.55 * d * d.
    // The cell's own point is always nearer than 1.5, so the sum cannot be zero here. Where
    // several points crowd together the sum passes 1 and the result rises above 1.
    return 1 - std::min(-1.55f * std::log(sum) / sharpness, 1.0f);
}

// One grain in about every third cell, of its own size and strength.
float grain(float x, float y) {
    constexpr int kCells = 44;
    const float px = x * kCells, py = y * kCells;
    const int column = static_cast<int>(std::floor(px)), row = static_cast<int>(std::floor(py));
    // More than any squared distance to the point in the own cell, which is below 2, so a point is
    // always found.
    float nearest = 9;
    std::uint32_t which = 0;
    for (int r = row - 1; r <= row + 1; ++r) {
        for (int c = column - 1; c <= column + 1; ++c) {
            const std::uint32_t h = lowbias32(wrap(r, kCells) * kRow ^ wrap(c, kCells) * kColumn ^ 555u);
            const GridPoint point = pointIn(c, r, h);
            const float dx = px - point.x, dy = py - point.y, d = dx * dx + dy * dy;
            if (d >= nearest) continue;
            nearest = d;
            which = lowbias32(h ^ 0x5BD1E995u);
        }
    }
    // The masked value is a multiple of 4 up to 252. 0 to 80 pass, 21 of 64 values, which is the
    // third of the cells that has a grain.
    if ((which & 0xFC) > 83) return 0;
    // Other bits of the same hash choose the radius, 0.16 to 0.36 of a cell, and the strength,
    // 0.45 to 1.
    const float radius = 0.16f + 0.2f * static_cast<float>(which >> 8 & 0xff) / 255;
    return (0.45f + 0.55f * static_cast<float>(which >> 16 & 0xff) / 255) *
           (1 - smoothstep(nearest / (radius * radius)));
}

std::uint8_t byteOf(float value, int least = 0) {
    return static_cast<std::uint8_t>(std::clamp(static_cast<int>(std::lround(value)), least, 255));
}

std::vector<std::uint8_t> pack(std::vector<float> heights, const std::vector<float>& patterns, int n) {
    double sum = 0, squares = 0;
    for (const float h : heights) {
        // Summed in double because the larger picture has 262144 texels, too many for a float sum
        // to stay exact enough.
        sum += static_cast<double>(h);
        squares += static_cast<double>(h) * static_cast<double>(h);
    }
    const double count = static_cast<double>(heights.size()), mean = sum / count,
                 deviation = std::sqrt(std::max(squares / count - mean * mean, 0.0));
    // Brings each picture to a mean of 0.5 and a deviation of 0.19, whatever its functions
    // returned. A flat picture becomes 0.5 throughout, as the floor prevents a division by zero.
    for (float& h : heights)
        h = static_cast<float>((static_cast<double>(h) - mean) * 0.19 / std::max(deviation, 1e-6) + 0.5);
    // Wrapped, so that slopes on the border are measured against the opposite edge. This must run
    // on the evened heights, not the raw ones.
    const auto at = [&](int x, int y) {
        return heights[wrap(y, n) * static_cast<std::size_t>(n) + wrap(x, n)];
    };
    const auto slope = [&](float difference) {
        // The difference spans two texels, so n / 2 turns it into height per picture width. With n
        // = 256 a difference of 0.05 is 6.4, stored as 153. Slopes beyond kSlopeRange are cut; the
        // least byte of 1 keeps the range even around 128.
        return byteOf(difference * static_cast<float>(n) / 2 * 127 / HazeNoise::kSlopeRange + 128, 1);
    };
    std::vector<std::uint8_t> rgba;
    rgba.reserve(heights.size() * 4);
    for (int y = 0; y < n; ++y) {
        for (int x = 0; x < n; ++x) {
            rgba.push_back(byteOf(at(x, y) * 255));
            rgba.push_back(slope(at(x + 1, y) - at(x - 1, y)));
            rgba.push_back(slope(at(x, y + 1) - at(x, y - 1)));
            rgba.push_back(byteOf(patterns[static_cast<std::size_t>(y * n + x)] * 255));
        }
    }
    return rgba;
}

template<class At> std::vector<std::uint8_t> picture(int n, const At& at) {
    std::vector<float> heights, patterns;
    for (int j = 0; j < n; ++j) {
        for (int i = 0; i < n; ++i) {
            // Sampled at texel centres over 0 to 1, row by row, the order in which pack reads both
            // lists.
            const auto [height, pattern] = at((static_cast<float>(i) + 0.5f) / static_cast<float>(n),
                                              (static_cast<float>(j) + 0.5f) / static_cast<float>(n));
            heights.push_back(height);
            patterns.push_back(pattern);
        }
    }
    return pack(std::move(heights), patterns, n);
}

std::shared_ptr<const HazeNoise> bake() {
    auto noise = std::make_shared<HazeNoise>();
    noise->cloud = picture(HazeNoise::kCloudSize, [](float x, float y) {
        const float a = fbm(x, y, 2, 3, 0.5f, 101), b = fbm(x, y, 2, 3, 0.5f, 202);
        // Two independent noises bend the coordinates, so the domes lose their round outline. The
        // noises tile themselves, so the bent picture still does.
        const float wx = x + 0.1f * a, wy = y + 0.1f * b;
        const float height = (0.4f * domes(wx + 0.02f * b, wy - 0.02f * a, 9, 505, 4.5f) +
                              0.6f * domes(wx, wy, 4, 404, 3.5f) - 0.5f) *
                                 0.8f +
                             0.5f * fbm(wx, wy, 3, 4, 0.45f, 303);
        return std::pair{height, std::clamp(0.5f * fbm(x, y, 2, 4, 0.5f, 707) + 0.5f, 0.0f, 1.0f)};
    });
    noise->wisp = picture(HazeNoise::kWispSize, [](float x, float y) {
        const float wx = x + 0.03f * fbm(x, y, 3, 2, 0.5f, 111), wy = y + 0.03f * fbm(x, y, 3, 2, 0.5f, 222);
        // The finest of the six octaves has 128 cells over 512 texels, four texels to a cell;
        // another octave or two would come close to the texel size.
        return std::pair{0.75f * fbm(wx, wy, 4, 6, 0.55f, 333) + 0.25f * fbm(wx, wy, 4, 4, 0.5f, 444, true),
                         grain(x, y)};
    });
    return noise;
}

std::shared_future<std::shared_ptr<const HazeNoise>> baking() {
    static std::once_flag once;
    static std::shared_future<std::shared_ptr<const HazeNoise>> result;
    // call_once lets callers on several threads share one bake. The static future also keeps a
    // reference, so dropping the returned copy in hazeNoisePrewarm does not wait for the thread.
    std::call_once(once, [] { result = std::async(std::launch::async, bake).share(); });
    return result;
}

} // namespace

void hazeNoisePrewarm() {
    baking();
}

std::shared_ptr<const HazeNoise> hazeNoise() {
    // Without an earlier prewarm the whole bake is waited for here. An exception from the bake
    // comes out of this call too.
    return baking().get();
}

std::vector<std::uint8_t> hazeNoiseHalf(std::span<const std::uint8_t> rgba, int size) {
    // A size of 1 gives 1 again, and the limits on fromX and fromY then read the same texel four
    // times. `rgba` must hold size * size * 4 bytes.
    const int half = std::max(size / 2, 1);
    std::vector<std::uint8_t> result;
    result.reserve(static_cast<std::size_t>(half * half) * 4);
    for (int y = 0; y < half; ++y) {
        for (int x = 0; x < half; ++x) {
            for (int channel = 0; channel < 4; ++channel) {
                // Starting at 2 rounds to the nearest: 10, 11, 11 and 11 add up to 45, and a
                // quarter of that is 11.
                int sum = 2;
                for (int i = 0; i < 4; ++i) {
                    const int fromX = std::min(2 * x + i % 2, size - 1),
                              fromY = std::min(2 * y + i / 2, size - 1);
                    sum += rgba[static_cast<std::size_t>((fromY * size + fromX) * 4 + channel)];
                }
                result.push_back(static_cast<std::uint8_t>(sum >> 2));
            }
        }
    }
    return result;
}

} // namespace vyr::render
