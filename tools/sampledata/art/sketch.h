// Signs made of strokes, for pointers and buttons.
#pragma once

#include "sampledata/art/art.h"
#include "sampledata/art/palette.h"

#include <cmath>
#include <numbers>
#include <vector>

namespace sampledata {

// Round strokes with a dark outline, lighter towards the upper left.
class Sketch {
public:
    void line(double x0, double y0, double x1, double y1, Ramp ramp, double radius = 1.1) {
        strokes_.push_back({x0, y0, x1, y1, radius, 0, ramp});
    }
    void ring(double x, double y, double size, Ramp ramp, double radius = 1.1) {
        strokes_.push_back({x, y, x, y, radius, size, ramp});
    }
    // An arrow's head at (x, y) that looks `turn` eighths clockwise from north.
    void head(double x, double y, double turn, double size, Ramp ramp) {
        for (const double side : {-1.0, 1.0}) {
            const double way = (turn + 4 + side * 1.05) * std::numbers::pi / 4;
            line(x, y, x + size * std::sin(way), y - size * std::cos(way), ramp);
        }
    }
    // A square picture whose middle is the strokes' origin, placed as pointers are.
    Frame frame(int side, double light = 1) const;

private:
    struct Stroke {
        double x0, y0, x1, y1, radius, ring;
        Ramp ramp;
    };
    std::vector<Stroke> strokes_;
};

} // namespace sampledata
