// PNG pictures with 8 bits for each of red, green, blue and alpha.
#pragma once

#include <cstdint>
#include <vector>

namespace sampledata {

struct Picture {
    int width = 0, height = 0;
    std::vector<std::uint8_t> rgba;

    Picture(int columns, int rows)
        : width(columns), height(rows), rgba(static_cast<std::size_t>(columns * rows) * 4) {}
    std::uint8_t* at(int x, int y) { return &rgba[static_cast<std::size_t>(y * width + x) * 4]; }
};

std::vector<std::uint8_t> pngFile(const Picture& picture);

} // namespace sampledata
