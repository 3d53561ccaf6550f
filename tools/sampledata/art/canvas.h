// A picture to draw lines, boxes and small letters on; colours are indices or RGB555, as the pixels are.
#pragma once

#include "sampledata/art/art.h"
#include "sampledata/art/letters.h"

#include <cmath>
#include <string_view>

namespace sampledata {

template<class Pixel> class Canvas {
public:
    Canvas(int w, int h, Pixel colour = 0)
        : width(w), height(h), pixels(static_cast<std::size_t>(w) * static_cast<std::size_t>(h), colour) {}

    int width, height;
    std::vector<Pixel> pixels;

    // All the shapes below end up here, so they may reach past the edges; what lies outside is
    // dropped.
    void dot(int x, int y, Pixel colour) {
        if (x >= 0 && y >= 0 && x < width && y < height)
            pixels[static_cast<std::size_t>(y * width + x)] = colour;
    }
    void box(int left, int top, int w, int h, Pixel colour) {
        for (int y = top; y < top + h; ++y)
            for (int x = left; x < left + w; ++x) dot(x, y, colour);
    }
    // The upper colour is drawn last and so wins the two corners that both share, top right and
    // bottom left.
    void outline(int left, int top, int w, int h, Pixel upper, Pixel lower) {
        box(left, top + h - 1, w, 1, lower);
        box(left + w - 1, top, 1, h, lower);
        box(left, top, w, 1, upper);
        box(left, top, 1, h, upper);
    }
    void line(double x0, double y0, double x1, double y1, Pixel colour, int thick = 1) {
        // Steps along the longer axis, so the line has no holes. The added 1 keeps the divisor
        // above 0 when both ends are the same point.
        const int steps = static_cast<int>(std::max(std::abs(x1 - x0), std::abs(y1 - y0))) + 1;
        for (int i = 0; i <= steps; ++i)
            box(static_cast<int>(std::lround(std::lerp(x0, x1, static_cast<double>(i) / steps))) - thick / 2,
                static_cast<int>(std::lround(std::lerp(y0, y1, static_cast<double>(i) / steps))) - thick / 2,
                thick, thick, colour);
    }
    void ring(double x, double y, double radius, Pixel colour) {
        // 0.0981748 is a 64th of a full turn. Above a radius of about 10 the dots lie more than a
        // pixel apart.
        for (int i = 0; i < 64; ++i)
            dot(static_cast<int>(std::lround(x + radius * std::cos(i * 0.0981748))),
                static_cast<int>(std::lround(y + radius * std::sin(i * 0.0981748))), colour);
    }
    void text(std::string_view words, int x, int y, Pixel colour, int size = 1) {
        for (const char letter : words) {
            for (int bit = 0; bit < 15; ++bit) {
                // A letter is 3 x 5 dots in 15 bits, the highest for the upper left. Bit 4 is
                // column 1 of row 1.
                if (letterDots(letter) >> (14 - bit) & 1)
                    box(x + bit % 3 * size, y + bit / 3 * size, size, size, colour);
            }
            // Three columns and one left empty.
            x += 4 * size;
        }
    }
    // `x` and `y`: the point of the picture that lies on its place.
    Frame frame(int x = 0, int y = 0) && {
        // Moves the pixels out, hence the && on the method: it can be called only on a temporary
        // or through std::move, and the canvas is spent afterwards.
        Frame result{width, height, x, y, {}, {}};
        // Decided by the pixel's size when compiling, so only the matching one of the two vectors
        // is filled.
        if constexpr (sizeof(Pixel) == 1) {
            result.indexed = std::move(pixels);
        } else {
            result.rgb555 = std::move(pixels);
        }
        return result;
    }
};
using IndexCanvas = Canvas<std::uint8_t>;
using ColourCanvas = Canvas<std::uint16_t>;

} // namespace sampledata
