#include "render/sprites/pictures.h"

#include <SDL3/SDL_surface.h>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <memory>

namespace vyr::render {

static std::size_t area(int width, int height) {
    return static_cast<std::size_t>(width) * static_cast<std::size_t>(height);
}

bool loadPng(const std::string& path, ArtImage& out) {
    using Surface = std::unique_ptr<SDL_Surface, decltype(&SDL_DestroySurface)>;
    const Surface file(SDL_LoadPNG(path.c_str()), SDL_DestroySurface);
    if (!file) return false;
    const Surface rgba(SDL_ConvertSurface(file.get(), SDL_PIXELFORMAT_ABGR8888), SDL_DestroySurface);
    if (!rgba) return false;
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

std::vector<Colour> downsample2(std::span<const Colour> src, int width, int height, int& outWidth,
                                int& outHeight) {
    outWidth = (width + 1) / 2;
    outHeight = (height + 1) / 2;
    if (width <= 0 || height <= 0) return {};
    std::vector<Colour> result(area(outWidth, outHeight));
    Colour* out = result.data();
    for (int y = 0; y < outHeight; ++y) {
        const Colour* upper = src.data() + area(2 * y, width);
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
        const Colour* above = y > 0 ? row - width : row;
        const Colour* below = y + 1 < height ? row + width : row;
        Colour* upper = result.data() + area(2 * y, 2 * width);
        Colour* lower = upper + 2 * width;
        for (int x = 0; x < width; ++x, upper += 2, lower += 2) {
            const Colour e = row[x];
            const Colour b = above[x], h = below[x];
            const Colour d = row[std::max(x - 1, 0)], f = row[std::min(x + 1, width - 1)];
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
