// Which points of a grid a triangle covers, row by row. The point in column x and row y lies at
// (x + 0.5, y + 0.5), and is a + u (b - a) + v (c - a) for the triangle's corners.
#pragma once

#include "sampledata/art/solid.h"

#include <algorithm>
#include <cmath>

namespace sampledata {

class Triangle {
public:
    Triangle(double ax, double ay, double bx, double by, double cx, double cy) : ax_(ax), ay_(ay) {
        const double area = (bx - ax) * (cy - ay) - (cx - ax) * (by - ay);
        if (std::abs(area) < 1e-6) return;
        firstRow = below(std::min({ay, by, cy}) - 0.5);
        lastRow = below(std::max({ay, by, cy}) + 0.5);
        uStep = (cy - ay) / area;
        vStep = -(by - ay) / area;
        uDown_ = -(cx - ax) / area;
        vDown_ = (bx - ax) / area;
        const double steps[3] = {uStep, vStep, -uStep - vStep};
        for (int i = 0; i < 3; ++i) perStep_[i] = std::abs(steps[i]) < 1e-12 ? 0 : 1 / steps[i];
    }

    struct Row {
        int first, last; // columns; none when last is smaller
        double u, v;     // in column 0
    };
    Row row(int y, int left, int right) const {
        const double down = y + 0.5 - ay_;
        Row row{0, -1, (0.5 - ax_) * uStep + down * uDown_, (0.5 - ax_) * vStep + down * vDown_};
        const double starts[3] = {row.u, row.v, 1 - row.u - row.v};
        double first = left, last = right;
        for (int i = 0; i < 3; ++i) {
            const double edge = (-kSlack - starts[i]) * perStep_[i];
            if (perStep_[i] > 0) {
                first = std::max(first, edge);
            } else if (perStep_[i] < 0) {
                last = std::min(last, edge);
            } else if (starts[i] < -kSlack) {
                return row;
            }
        }
        if (first > last) return row;
        row.first = -below(-first);
        row.last = below(last);
        return row;
    }

    int firstRow = 0, lastRow = -1; // none for a triangle without area
    double uStep = 0, vStep = 0;    // from column to column

private:
    static constexpr double kSlack = 1e-4; // neighbours leave no gap

    double ax_, ay_, uDown_ = 0, vDown_ = 0;
    double perStep_[3] = {};
};

} // namespace sampledata
