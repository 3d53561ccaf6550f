// Pictures in memory: loading, enlarging and reducing. Pixels are Colours, row by row from the top. All of
// these only compute (or read one file) and may run on any thread.
#pragma once

#include "render/colour.h"

#include <cstdint>
#include <span>
#include <string>
#include <vector>

namespace vyr::render {

struct ArtImage {
    std::int32_t width = 0;
    std::int32_t height = 0;
    std::vector<Colour> pixels;
};

// False, with `out` unchanged, when the file cannot be read.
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
