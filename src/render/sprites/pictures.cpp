/*
 * Turns PNG and BMP files into rows of Colours, and enlarges or reduces such pixels. A file's
 * bytes first pass a check of the size their header claims, then SDL unpacks them, and toPixels
 * copies the surface into an ArtImage without row padding. The scaling functions read the caller's
 * span and return a new vector, so they share no state. Both reducers weight colour by alpha,
 * while the enlargers copy whole pixels and mix nothing.
 */
#include "render/sprites/pictures.h"

#include "formats/data/files.h"

#include <SDL3/SDL_error.h>
#include <SDL3/SDL_iostream.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <exception>

namespace vyr::render {

static std::size_t area(int width, int height) {
    return static_cast<std::size_t>(width) * static_cast<std::size_t>(height);
}

// With both sides at most 2^20 the product stays within 2^40, so it cannot wrap round. A file of
// 100,000 bytes would earn 3.2 million pixels but gets the free 4,194,304; one of 200,000 bytes
// may claim 6.4 million; from 524,288 bytes on, the cap of 16,777,216 holds.
bool mayUnpack(std::uint64_t width, std::uint64_t height, std::size_t fileSize) {
    constexpr std::uint64_t kFree = 2048 * 2048, kMost = 4096 * 4096, kOfByte = 32, kLongest = 1 << 20;
    return width <= kLongest && height <= kLongest &&
           width * height <= std::clamp(kOfByte * fileSize, kFree, kMost);
}

// Whether the header of the file is one that may be believed.
static bool claimsLittle(std::span<const std::uint8_t> file) {
    // The furthest read is the four-byte BMP height at offset 22, which ends with byte 25. The
    // lambdas below index without checks and rely on this.
    constexpr std::size_t kHeader = 26; // as much as is read of either kind
    if (file.size() < kHeader) return false;
    if (file[0] == 'B' && file[1] == 'M') {
        const auto half = [&](std::size_t at) { return std::uint32_t{file[at]} | file[at + 1] << 8; };
        const auto length = [&](std::size_t at) { // negative: its rows go the other way
            // Widened to 64 bits before abs, because the lowest 32-bit value has no positive
            // counterpart in 32 bits.
            return static_cast<std::uint64_t>(
                std::abs(std::int64_t{static_cast<std::int32_t>(half(at) | half(at + 2) << 16)}));
        };
        // A BMP information header of 12 bytes is the old kind, with 16-bit sides; the others have
        // 32-bit sides, so the height lies two bytes further on.
        return half(14) == 12 ? mayUnpack(half(18), half(20), file.size())
                              : mayUnpack(length(18), length(22), file.size());
    }
    const auto word = [&](std::size_t at) {
        return std::uint32_t{file[at]} << 24 | file[at + 1] << 16 | file[at + 2] << 8 | file[at + 3];
    };
    // PNG stores its numbers with the highest byte first, and IHDR has to be the first chunk,
    // which puts the sides at fixed places. Anything without it there is refused.
    return std::memcmp(&file[12], "IHDR", 4) == 0 && mayUnpack(word(16), word(20), file.size());
}

SurfacePtr unpackPicture(std::span<const std::uint8_t> file) {
    if (claimsLittle(file))
        return SurfacePtr(SDL_LoadSurface_IO(SDL_IOFromConstMem(file.data(), file.size()), true));
    SDL_SetError("no picture, or too large a one");
    return {};
}

SurfacePtr loadPicture(const std::string& path) {
    try {
        return unpackPicture(formats::readFile(path));
    } catch (const std::exception& error) {
        // A failed read becomes SDL's error text, so that callers find the reason in the same
        // place as for a picture that cannot be unpacked.
        SDL_SetError("%s", error.what());
        return {};
    }
}

static bool hasAlpha(const SDL_Surface& surface) {
    // The pixel format of an indexed picture says nothing of alpha, so its palette decides: one
    // entry that is not opaque is enough, whether a pixel uses it or not.
    const SDL_Palette* const palette = SDL_GetSurfacePalette(const_cast<SDL_Surface*>(&surface));
    if (!palette) return SDL_ISPIXELFORMAT_ALPHA(surface.format);
    return std::ranges::any_of(std::span(palette->colors, static_cast<std::size_t>(palette->ncolors)),
                               [](const SDL_Color& colour) { return colour.a != SDL_ALPHA_OPAQUE; });
}

static bool toPixels(SurfacePtr file, ArtImage& out) {
    if (!file) return false;
    const SurfacePtr rgba(SDL_ConvertSurface(file.get(), SDL_PIXELFORMAT_ABGR8888));
    if (!rgba) return false;
    // Asked of the surface as it was loaded; the converted one has an alpha channel in any case.
    out.hasAlpha = hasAlpha(*file);
    // Given back before the pixel vector is allocated, so that source, converted surface and
    // result are not all held at once.
    file.reset();
    out.width = rgba->w;
    out.height = rgba->h;
    out.pixels.resize(area(rgba->w, rgba->h));
    const std::size_t row = static_cast<std::size_t>(rgba->w) * sizeof(Colour);
    for (int y = 0; y < rgba->h; ++y) { // the surface's rows may be padded
        std::memcpy(out.pixels.data() + area(y, rgba->w),
                    static_cast<const std::uint8_t*>(rgba->pixels) + area(y, rgba->pitch), row);
    }
    return out.width > 0 && out.height > 0;
}

bool unpackPng(std::span<const std::uint8_t> file, ArtImage& out) {
    return toPixels(unpackPicture(file), out);
}

bool loadPng(const std::string& path, ArtImage& out) {
    return toPixels(loadPicture(path), out);
}

// Each output pixel gathers a block of 2x2. One opaque red pixel among three transparent ones
// gives red 255*255/255 = 255 and alpha 255/4 = 63: the colour stays pure and only the opacity
// drops.
std::vector<Colour> downsample2(std::span<const Colour> src, int width, int height, int& outWidth,
                                int& outHeight) {
    outWidth = (width + 1) / 2;
    outHeight = (height + 1) / 2;
    if (width <= 0 || height <= 0) return {};
    std::vector<Colour> result(area(outWidth, outHeight));
    Colour* out = result.data();
    for (int y = 0; y < outHeight; ++y) {
        const Colour* upper = src.data() + area(2 * y, width);
        // With an odd height the last row has no partner and counts twice; columns do the same. A
        // width of 5 gives 3, and the last block reads column 4 for both sides.
        const Colour* lower = src.data() + area(std::min(2 * y + 1, height - 1), width);
        for (int x = 0; x < outWidth; ++x, ++out) {
            const int x0 = 2 * x, x1 = std::min(x0 + 1, width - 1);
            std::uint32_t red = 0, green = 0, blue = 0, alpha = 0;
            for (const Colour c : {upper[x0], upper[x1], lower[x0], lower[x1]}) {
                const std::uint32_t a = alphaOf(c);
                red += redOf(c) * a;
                green += greenOf(c) * a;
                blue += blueOf(c) * a;
                alpha += a;
            }
            // Blocks without any alpha keep the zero they were created with, which also avoids
            // dividing by zero.
            if (alpha != 0)
                *out = red / alpha | (green / alpha) << 8 | (blue / alpha) << 16 | (alpha / 4) << 24;
        }
    }
    return result;
}

namespace {
struct Range {
    int first, end;
};
} // namespace

// The source pixels under output pixel i. Neighbours may share some.
static Range boxOf(int i, int srcSize, int dstSize) {
    // From 10 pixels to 4 the boxes are 0-2, 2-4, 5-7 and 7-9, so pixels 2 and 7 count in two
    // boxes. From 2 to 4 they are 0, 0, 1, 1. The clamps keep rounding inside the source, and a
    // box has at least one pixel.
    const float from = static_cast<float>(i) * static_cast<float>(srcSize) / static_cast<float>(dstSize);
    const float to = static_cast<float>(i + 1) * static_cast<float>(srcSize) / static_cast<float>(dstSize);
    const int first = std::min(static_cast<int>(from), srcSize - 1);
    return {first, std::max(std::min(static_cast<int>(std::ceil(to)), srcSize), first + 1)};
}

std::vector<Colour> resample(std::span<const Colour> src, int srcWidth, int srcHeight, int dstWidth,
                             int dstHeight) {
    if (dstWidth <= 0 || dstHeight <= 0) return {};
    std::vector<Colour> result(area(dstWidth, dstHeight));
    if (srcWidth <= 0 || srcHeight <= 0) return result;
    Colour* out = result.data();
    for (int i = 0; i < dstHeight; ++i) {
        const Range rows = boxOf(i, srcHeight, dstHeight);
        for (int j = 0; j < dstWidth; ++j, ++out) {
            const Range columns = boxOf(j, srcWidth, dstWidth);
            // 64 bits, because a box may be large: some 66,000 opaque pixels at full colour would
            // already overflow 32.
            std::uint64_t red = 0, green = 0, blue = 0, alpha = 0;
            for (int y = rows.first; y < rows.end; ++y) {
                const Colour* row = src.data() + area(y, srcWidth);
                for (int x = columns.first; x < columns.end; ++x) {
                    const std::uint64_t a = alphaOf(row[x]);
                    red += redOf(row[x]) * a;
                    green += greenOf(row[x]) * a;
                    blue += blueOf(row[x]) * a;
                    alpha += a;
                }
            }
            if (alpha == 0) continue;
            const auto pixels = static_cast<std::uint64_t>(rows.end - rows.first) *
                                static_cast<std::uint64_t>(columns.end - columns.first);
            *out = static_cast<Colour>(red / alpha | (green / alpha) << 8 | (blue / alpha) << 16 |
                                       (alpha / pixels) << 24);
        }
    }
    return result;
}

std::vector<Colour> scale2x(std::span<const Colour> src, int width, int height) {
    if (width <= 0 || height <= 0) return {};
    std::vector<Colour> result(area(width, height) * 4);
    for (int y = 0; y < height; ++y) {
        const Colour* row = src.data() + area(y, width);
        // Beyond the border a pixel stands in for its own missing neighbour, so no read leaves the
        // picture.
        const Colour* above = y > 0 ? row - width : row;
        const Colour* below = y + 1 < height ? row + width : row;
        Colour* upper = result.data() + area(2 * y, 2 * width);
        Colour* lower = upper + 2 * width;
        for (int x = 0; x < width; ++x, upper += 2, lower += 2) {
            const Colour e = row[x];
            const Colour b = above[x], h = below[x];
            const Colour d = row[std::max(x - 1, 0)], f = row[std::min(x + 1, width - 1)];
            // A corner takes its neighbours' colour when the two beside it agree and opposite
            // neighbours differ. With b and d white and e, f and h black, only the upper left
            // corner turns white, which rounds off the step. Comparisons are exact, alpha
            // included.
            const bool edge = b != h && d != f;
            upper[0] = edge && d == b ? d : e;
            upper[1] = edge && b == f ? f : e;
            lower[0] = edge && d == h ? d : e;
            lower[1] = edge && h == f ? f : e;
        }
    }
    return result;
}

std::vector<Colour> scale4x(std::span<const Colour> src, int width, int height) {
    return scale2x(scale2x(src, width, height), width * 2, height * 2);
}

} // namespace vyr::render
