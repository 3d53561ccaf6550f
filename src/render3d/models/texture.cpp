/*
 * Makes a texture ready for use: drops levels finer than needed, builds the smaller ones by
 * halving, and stores each as plain bytes or as blocks of 4 x 4 pixels. prepareTexture picks the
 * format and the number of levels, and encodeLevel cuts a level into blocks for encodeBc1 and
 * encodeBc4. Both encoders guess two end values, let a fit function choose the nearest mixture for
 * each pixel, and keep the try with the smallest squared error. The fits and the decoders share
 * the same palettes, so the error measured is that of the decoded block.
 */
#include "render3d/models/texture.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <utility>
#include <vector>

namespace vyr::render3d {

namespace {

using Format = PreparedTexture::Format;
using Pixels16 = std::array<std::uint32_t, 16>;
using Rgb = std::array<std::int32_t, 3>;
using RgbF = std::array<float, 3>;

std::int32_t channel(std::uint32_t pixel, std::size_t c) {
    return static_cast<std::int32_t>(pixel >> (8 * c) & 0xff);
}

struct Image {
    std::int32_t width = 0, height = 0;
    std::vector<std::uint32_t> pixels;
};

// Averages squares of 2 x 2 pixels. An odd last row or column is left out, so width 5 gives 2,
// while a side of 1 stays 1 and its pixel is used twice. `from` must hold width * height pixels.
Image half(std::span<const std::uint32_t> from, std::int32_t width, std::int32_t height) {
    Image to{std::max(1, width / 2), std::max(1, height / 2), {}};
    to.pixels.resize(static_cast<std::size_t>(to.width) * static_cast<std::size_t>(to.height));
    std::uint32_t* out = to.pixels.data();
    for (std::int32_t y = 0; y < to.height; ++y) {
        const std::uint32_t* upper =
            from.data() + static_cast<std::size_t>(2 * y) * static_cast<std::size_t>(width);
        const std::uint32_t* lower = 2 * y + 1 < height ? upper + width : upper;
        for (std::int32_t x = 0; x < to.width; ++x, ++out) {
            const std::int32_t left = 2 * x, right = std::min(left + 1, width - 1);
            // Two channels at a time; no sum of four bytes leaves its 16 bits.
            constexpr std::uint32_t kEven = 0x00ff00ff, kRound = 0x00020002;
            // Starting from 2 rounds to nearest: 10, 11, 12 and 14 add up to 47, and 49 >> 2 is
            // 12. The mask after the shift removes bits that slide down from the neighbouring
            // channel.
            std::uint32_t even = kRound, odd = kRound;
            for (const std::uint32_t pixel : {upper[left], upper[right], lower[left], lower[right]}) {
                even += pixel & kEven;
                odd += pixel >> 8 & kEven;
            }
            *out = (even >> 2 & kEven) | (odd >> 2 & kEven) << 8;
        }
    }
    return to;
}

Rgb widen(std::uint16_t colour) {
    const std::int32_t r = colour >> 11, g = colour >> 5 & 63, b = colour & 31;
    // Repeats the top bits at the bottom so that the ends are met: 31 becomes 248 | 7 = 255, and
    // 16 becomes 128 | 4 = 132.
    return {r << 3 | r >> 2, g << 2 | g >> 4, b << 3 | b >> 2};
}

std::array<Rgb, 4> palette(std::uint16_t c0, std::uint16_t c1) {
    std::array<Rgb, 4> p{widen(c0), widen(c1)};
    for (std::size_t c = 0; c < 3; ++c) {
        // Entry 2 lies a third of the way from the first colour and entry 3 two thirds. Swapping
        // the ends therefore swaps 0 with 1 and 2 with 3, which encodeBc1 makes use of.
        p[2][c] = (2 * p[0][c] + p[1][c] + 1) / 3;
        p[3][c] = (p[0][c] + 2 * p[1][c] + 1) / 3;
    }
    return p;
}

// A pair of colours, and which mixture of them stands for each pixel.
struct ColourFit {
    std::uint16_t c0 = 0, c1 = 0;
    std::array<std::uint8_t, 16> indices{};
    std::int32_t error = 0;
};

// Tries the four mixtures for each pixel and keeps the nearest; on a tie the lower index wins. The
// error is at most 16 * 3 * 255 * 255, about 3.1 million, which fits the integer.
ColourFit fitIndices(const Pixels16& pixels, std::uint16_t c0, std::uint16_t c1) {
    ColourFit fit{.c0 = c0, .c1 = c1};
    const auto colours = palette(c0, c1);
    for (std::size_t i = 0; i < 16; ++i) {
        std::int32_t best = 1 << 30;
        for (std::uint8_t k = 0; k < 4; ++k) {
            std::int32_t distance = 0;
            for (std::size_t c = 0; c < 3; ++c) {
                const std::int32_t d = channel(pixels[i], c) - colours[k][c];
                distance += d * d;
            }
            if (distance < best) {
                best = distance;
                fit.indices[i] = k;
            }
        }
        fit.error += best;
    }
    return fit;
}

std::uint16_t quantise(const RgbF& colour) {
    const auto part = [&](std::size_t c, int most) {
        // Ends laid along the axis or solved by refit can fall outside the range of a byte.
        const float value = std::clamp(colour[c], 0.0f, 255.0f);
        return static_cast<int>(std::lround(value * static_cast<float>(most) / 255));
    };
    return static_cast<std::uint16_t>(part(0, 31) << 11 | part(1, 63) << 5 | part(2, 31));
}

// The direction in which the colours of a block vary most; {0, 0, 0} when they are all the same.
RgbF principalAxis(const Pixels16& pixels, const RgbF& mean) {
    std::array<RgbF, 3> covariance{};
    for (const std::uint32_t pixel : pixels)
        for (std::size_t a = 0; a < 3; ++a)
            for (std::size_t b = 0; b < 3; ++b)
                covariance[a][b] += (static_cast<float>(channel(pixel, a)) - mean[a]) *
                                    (static_cast<float>(channel(pixel, b)) - mean[b]);
    // From the liveliest channel, as no later direction varies less than the first. The channels' ranges
    // would cancel out where one rises as another falls.
    std::size_t most = 0;
    for (std::size_t c = 1; c < 3; ++c)
        if (covariance[c][c] > covariance[most][most]) most = c;
    // Power iteration: multiplying by the covariance again and again pulls the direction towards
    // the one of greatest variance. Scaling by the largest part keeps the numbers from growing.
    RgbF axis = covariance[most];
    for (int round = 0; round < 6; ++round) {
        RgbF product{};
        for (std::size_t a = 0; a < 3; ++a)
            for (std::size_t b = 0; b < 3; ++b) product[a] += covariance[a][b] * axis[b];
        const float scale = std::max({std::abs(product[0]), std::abs(product[1]), std::abs(product[2])});
        // Ends here at once for a block of a single colour, where the axis is still all zero.
        if (scale < 1e-6f) break;
        for (std::size_t c = 0; c < 3; ++c) axis[c] = product[c] / scale;
    }
    return axis;
}

// The end colours that come closest to the pixels when every pixel keeps its mixture. False: they are open.
bool refit(const Pixels16& pixels, const ColourFit& fit, RgbF& e0, RgbF& e1) {
    // Must follow the order of entries in palette().
    constexpr std::array<float, 4> kShare = {1, 0, 2.0f / 3, 1.0f / 3}; // of the first colour
    float aa = 0, bb = 0, ab = 0;
    RgbF ax{}, bx{};
    for (std::size_t i = 0; i < 16; ++i) {
        const float a = kShare[fit.indices[i]], b = 1 - a;
        aa += a * a;
        bb += b * b;
        ab += a * b;
        for (std::size_t c = 0; c < 3; ++c) {
            const auto x = static_cast<float>(channel(pixels[i], c));
            ax[c] += a * x;
            bx[c] += b * x;
        }
    }
    const float determinant = aa * bb - ab * ab;
    // When every pixel takes entry 0, bb and ab are 0 and nothing tells the second colour. e0 and
    // e1 then stay as they were.
    if (std::abs(determinant) < 1e-6f) return false;
    for (std::size_t c = 0; c < 3; ++c) {
        e0[c] = (ax[c] * bb - bx[c] * ab) / determinant;
        // With eight pixels on each end, aa and bb are 8 and ab is 0, so each end becomes the mean
        // of its eight pixels.
        e1[c] = (bx[c] * aa - ax[c] * ab) / determinant;
    }
    return true;
}

std::array<std::int32_t, 8> valuePalette(std::int32_t e0, std::int32_t e1) {
    std::array<std::int32_t, 8> p{e0, e1};
    // The order of the ends picks the mode. With e0 larger there are six values between them: 70
    // and 0 give 60 as entry 2. Otherwise there are four between, and the last two entries are
    // fixed at 0 and 255.
    const std::int32_t steps = e0 > e1 ? 7 : 5;
    for (std::int32_t k = 1; k < steps; ++k)
        p[static_cast<std::size_t>(1 + k)] = ((steps - k) * e0 + k * e1 + steps / 2) / steps;
    if (steps == 5) {
        p[6] = 0;
        p[7] = 255;
    }
    return p;
}

struct ValueFit {
    std::uint8_t e0 = 0, e1 = 0;
    std::uint64_t indices = 0; // 3 bits each
    std::int32_t error = 0;
};

// The caller chooses the mode through the order of e0 and e1. Pixel 0 has the lowest three bits of
// the indices, and 16 pixels fill 48 bits.
ValueFit bc4Fit(const std::array<std::uint8_t, 16>& values, std::uint8_t e0, std::uint8_t e1) {
    ValueFit fit{.e0 = e0, .e1 = e1};
    const auto entries = valuePalette(e0, e1);
    for (std::size_t i = 0; i < 16; ++i) {
        std::int32_t best = 1 << 30;
        std::uint64_t index = 0;
        for (std::size_t k = 0; k < 8; ++k) {
            const std::int32_t d = values[i] - entries[k];
            if (d * d < best) {
                best = d * d;
                index = k;
            }
        }
        fit.indices |= index << (3 * i);
        fit.error += best;
    }
    return fit;
}

void encodeLevel(const std::uint32_t* pixels, std::int32_t width, std::int32_t height, Format format,
                 std::uint8_t* out) {
    // Moves `out` on past each block, so blocks follow one another from left to right and from top
    // to bottom.
    const auto put = [&](const Block& block) { out = std::ranges::copy(block, out).out; };
    const auto channelBlock = [](const Pixels16& block, std::size_t c) {
        std::array<std::uint8_t, 16> values{};
        for (std::size_t i = 0; i < 16; ++i) values[i] = static_cast<std::uint8_t>(channel(block[i], c));
        return encodeBc4(values);
    };
    for (std::int32_t top = 0; top < height; top += 4) {
        for (std::int32_t left = 0; left < width; left += 4) {
            Pixels16 block{};
            for (std::int32_t i = 0; i < 16; ++i) {
                // Blocks that stick out over the edge repeat the last column or row, so a level of
                // any size can be cut up.
                const std::int32_t x = std::min(left + i % 4, width - 1),
                                   y = std::min(top + i / 4, height - 1);
                block[static_cast<std::size_t>(i)] = pixels[static_cast<std::ptrdiff_t>(y) * width + x];
            }
            // In Bc3 the alpha block comes before the colour block; Bc5 holds two blocks of one
            // channel each and no colour block.
            if (format == Format::Bc3) put(channelBlock(block, 3));
            if (format == Format::Bc5) {
                put(channelBlock(block, 0));
                put(channelBlock(block, 1));
            } else {
                put(encodeBc1(block));
            }
        }
    }
}

} // namespace

Block encodeBc1(const Pixels16& pixels) {
    RgbF mean{};
    for (std::size_t c = 0; c < 3; ++c) {
        std::int32_t sum = 0;
        for (const std::uint32_t pixel : pixels) sum += channel(pixel, c);
        mean[c] = static_cast<float>(sum) / 16;
    }
    const RgbF axis = principalAxis(pixels, mean);
    // Dividing by the squared length makes t count in axis lengths, so mean + t * axis is the
    // pixel's place on the line. The largest and smallest t give the first ends.
    const float square = axis[0] * axis[0] + axis[1] * axis[1] + axis[2] * axis[2];
    RgbF e0 = mean, e1 = mean;
    if (square >= 1e-8f) {
        float most = -1e9f, least = 1e9f;
        for (const std::uint32_t pixel : pixels) {
            float t = 0;
            for (std::size_t c = 0; c < 3; ++c)
                t += (static_cast<float>(channel(pixel, c)) - mean[c]) * axis[c] / square;
            most = std::max(most, t);
            least = std::min(least, t);
        }
        for (std::size_t c = 0; c < 3; ++c) {
            e0[c] += most * axis[c];
            e1[c] += least * axis[c];
        }
    }

    ColourFit fit = fitIndices(pixels, quantise(e0), quantise(e1));
    // New ends can suit other mixtures, so solving and choosing take turns, twice at most. A try
    // that is no better, which rounding to 5 and 6 bits can cause, is thrown away.
    for (int pass = 0; pass < 2 && fit.error > 0 && refit(pixels, fit, e0, e1); ++pass) {
        const ColourFit better = fitIndices(pixels, quantise(e0), quantise(e1));
        if (better.error >= fit.error) break;
        fit = better;
    }

    // The larger colour first: the other order would mean a transparent entry.
    if (fit.c0 < fit.c1) {
        std::swap(fit.c0, fit.c1);
        // Exchanges 0 with 1 and 2 with 3, so each pixel keeps its colour after the swap.
        for (std::uint8_t& index : fit.indices) index ^= 1;
    } else if (fit.c0 == fit.c1) {
        // Equal ends also select the mode with a transparent entry, so each pixel has to stay on
        // entry 0.
        fit.indices.fill(0);
    }
    Block block{static_cast<std::uint8_t>(fit.c0), static_cast<std::uint8_t>(fit.c0 >> 8),
                static_cast<std::uint8_t>(fit.c1), static_cast<std::uint8_t>(fit.c1 >> 8)};
    // Two bits for each pixel, the leftmost lowest, and one byte for each row.
    for (std::size_t i = 0; i < 16; ++i)
        block[4 + i / 4] |= static_cast<std::uint8_t>(fit.indices[i] << (2 * (i % 4)));
    return block;
}

Pixels16 decodeBc1(const Block& block) {
    // Mixes four opaque colours whatever the order of the ends. That agrees with encodeBc1, which
    // puts the larger end first or uses entry 0 alone.
    const auto colours = palette(static_cast<std::uint16_t>(block[0] | block[1] << 8),
                                 static_cast<std::uint16_t>(block[2] | block[3] << 8));
    Pixels16 pixels{};
    for (std::size_t i = 0; i < 16; ++i) {
        const Rgb& colour = colours[block[4 + i / 4] >> (2 * (i % 4)) & 3];
        pixels[i] = 0xff000000u | static_cast<std::uint32_t>(colour[0] | colour[1] << 8 | colour[2] << 16);
    }
    return pixels;
}

Block encodeBc4(const std::array<std::uint8_t, 16>& values) {
    const auto [low, high] = std::ranges::minmax(values);
    // For a block of one value this is the answer: both ends hold it and each index is 0.
    ValueFit fit{.e0 = low, .e1 = low};
    if (low != high) {
        fit = bc4Fit(values, high, low);
        // The other mode has fewer steps, but exact ends.
        std::uint8_t innerLow = 255, innerHigh = 0;
        for (const std::uint8_t value : values) {
            // 0 and 255 have entries of their own in this mode, so the ends need to cover just the
            // values between. For 0, 100, 110 and 255 they are 100 and 110 and each value is met
            // exactly, while the first mode has 109 as its nearest to 100.
            if (value == 0 || value == 255) continue;
            innerLow = std::min(innerLow, value);
            innerHigh = std::max(innerHigh, value);
        }
        // Nothing but 0 and 255 in the block. Equal ends keep the mode with the fixed entries,
        // which meet both.
        if (innerLow > innerHigh) innerLow = innerHigh = low;
        const ValueFit other = bc4Fit(values, innerLow, innerHigh);
        if (other.error < fit.error) fit = other;
    }
    Block block{fit.e0, fit.e1};
    for (std::size_t i = 0; i < 6; ++i) block[2 + i] = static_cast<std::uint8_t>(fit.indices >> (8 * i));
    return block;
}

std::array<std::uint8_t, 16> decodeBc4(const Block& block) {
    const auto entries = valuePalette(block[0], block[1]);
    std::uint64_t indices = 0;
    for (std::size_t i = 0; i < 6; ++i) indices |= static_cast<std::uint64_t>(block[2 + i]) << (8 * i);
    std::array<std::uint8_t, 16> values{};
    for (std::size_t i = 0; i < 16; ++i)
        values[i] = static_cast<std::uint8_t>(entries[indices >> (3 * i) & 7]);
    return values;
}

PreparedTexture prepareTexture(std::span<const std::uint32_t> pixels, std::int32_t width, std::int32_t height,
                               TexKind kind, float density, TexCaps caps) {
    PreparedTexture texture;
    // Sizes that are not positive, or too few pixels, give back the texture as constructed. The
    // checks on the sizes come first because the product is taken in an unsigned type.
    if (width <= 0 || height <= 0 ||
        pixels.size() < static_cast<std::size_t>(width) * static_cast<std::size_t>(height))
        return texture;
    pixels = pixels.first(static_cast<std::size_t>(width) * static_cast<std::size_t>(height));

    // Levels finer than the screen ever shows are left out.
    std::int32_t dropped = 0;
    // Each round drops a level if the halved density is still at least 16 and both halved sides at
    // least 256. For density 64 at 2048 x 1024, 32 and 16 pass and 8 does not, which leaves 512 x
    // 256. A density of 0 or less drops nothing.
    while (density > 0) {
        density /= 2;
        if (density < 16 || width >> (dropped + 1) < 256 || height >> (dropped + 1) < 256) break;
        ++dropped;
    }
    texture.width = width >> dropped;
    texture.height = height >> dropped;
    // Tested on the size after dropping, since that is the first level stored.
    if (caps.blockCompression && texture.width % 4 == 0 && texture.height % 4 == 0) {
        // Checked on the full image, which holds for the smaller levels too: four alphas of 255
        // average to 255 again.
        const auto opaque = [](std::uint32_t pixel) { return pixel >> 24 == 255; };
        texture.format = kind == TexKind::TwoChannels                                     ? Format::Bc5
                         : kind == TexKind::Colour && std::ranges::all_of(pixels, opaque) ? Format::Bc1
                                                                                          : Format::Bc3;
    }
    const auto larger = static_cast<std::uint32_t>(std::max(texture.width, texture.height));
    const auto smaller = static_cast<std::uint32_t>(std::min(texture.width, texture.height));
    // Compressed levels end while their smaller side still has 4 pixels.
    texture.levels = texture.format == Format::Rgba8 ? std::bit_width(larger) : std::bit_width(smaller) - 2;
    texture.data.resize(texture.levelOffset(texture.levels));

    Image image;
    std::uint8_t* out = texture.data.data();
    // Levels below 0 are the dropped ones: they are made because the next is halved from them, but
    // not stored.
    for (std::int32_t level = -dropped; level < texture.levels; ++level) {
        if (level > -dropped) {
            // `pixels` may point into the old image here. half() finishes its result before the
            // assignment lets go of that memory, and the span has to be set anew right after.
            image = half(pixels, width, height);
            pixels = image.pixels;
            width = image.width;
            height = image.height;
        }
        if (level < 0) continue;
        if (texture.format == Format::Rgba8) {
            for (std::size_t i = 0; i < pixels.size(); ++i)
                for (std::size_t c = 0; c < 4; ++c)
                    out[4 * i + c] = static_cast<std::uint8_t>(pixels[i] >> (8 * c));
        } else {
            encodeLevel(pixels.data(), width, height, texture.format, out);
        }
        // Has to match what was just written and the total from levelOffset, or later levels would
        // land in the wrong place.
        out += texture.levelBytes(level);
    }
    return texture;
}

} // namespace vyr::render3d
