// Pictures in memory: loading, enlarging and reducing. Pixels are Colours, row by row from the top. All of
// these only compute (or read one file) and may run on any thread.
#pragma once

#include "render/colour.h"

#include <SDL3/SDL_surface.h>

#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <vector>

namespace vyr::render {

struct ArtImage {
    std::int32_t width = 0;
    std::int32_t height = 0;
    std::vector<Colour> pixels;
    bool hasAlpha = true; // the file itself says how opaque its pixels are
};

struct SurfaceDeleter {
    void operator()(SDL_Surface* surface) const { SDL_DestroySurface(surface); }
};
using SurfacePtr = std::unique_ptr<SDL_Surface, SurfaceDeleter>;

// A few bytes can hold an enormous plain picture. So much is free; more must be backed by the size of the
// file.
bool mayUnpack(std::uint64_t width, std::uint64_t height, std::size_t fileSize);

// A PNG or BMP file. Null when it cannot be read or claims too much; SDL_GetError says which.
SurfacePtr unpackPicture(std::span<const std::uint8_t> file);
SurfacePtr loadPicture(const std::string& path);
// The same as pixels. False, with `out` unchanged, when it cannot be read.
bool unpackPng(std::span<const std::uint8_t> file, ArtImage& out);
bool loadPng(const std::string& path, ArtImage& out);

// Half the size, rounded up; colours are weighted by alpha, so that transparent pixels never bleed.
std::vector<Colour> downsample2(std::span<const Colour> src, int width, int height, int& outWidth,
                                int& outHeight);
// Any size, by averaging boxes weighted by alpha.
std::vector<Colour> resample(std::span<const Colour> src, int srcWidth, int srcHeight, int dstWidth,
                             int dstHeight);

// Twice (four times) the size by the Scale2x rule, which keeps edges sharp.
std::vector<Colour> scale2x(std::span<const Colour> src, int width, int height);
std::vector<Colour> scale4x(std::span<const Colour> src, int width, int height);

} // namespace vyr::render
