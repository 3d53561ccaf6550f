/*
 * Turns strokes into an indexed picture by measuring how far the middle of each pixel is from the
 * edge of the nearest stroke.
 */
#include "sampledata/art/sketch.h"

#include "sampledata/art/canvas.h"

#include <algorithm>
#include <cmath>

namespace sampledata {

Frame Sketch::frame(int side, double light) const {
    constexpr std::uint8_t kInk = kDarkRamp + 1;
    const int middle = side / 2;
    IndexCanvas canvas(side, side);
    for (int y = 0; y < side; ++y) {
        for (int x = 0; x < side; ++x) {
            double nearest = 1e9, shade = 0;
            Ramp ramp = kDarkRamp;
            for (const Stroke& stroke : strokes_) {
                const double px = x - middle + 0.5, py = y - middle + 0.5, dx = stroke.x1 - stroke.x0,
                             dy = stroke.y1 - stroke.y0, length = dx * dx + dy * dy;
                // A ring has both ends in one point, so its length is 0 and the distance counts
                // from that point.
                const double along =
                    length > 0
                        ? std::clamp(((px - stroke.x0) * dx + (py - stroke.y0) * dy) / length, 0.0, 1.0)
                        : 0;
                const double awayX = px - stroke.x0 - along * dx, awayY = py - stroke.y0 - along * dy,
                             away = std::hypot(awayX, awayY);
                const double distance = std::abs(away - stroke.ring) - stroke.radius;
                // On a tie the earlier stroke stays.
                if (distance >= nearest) continue;
                nearest = distance;
                ramp = stroke.ramp;
                const double turn = away < stroke.ring ? -1 : 1;
                // From about 0.63 at the lower right to 0.97 at the upper left, the other way
                // round inside a ring.
                shade = 0.80 - 0.12 * turn * (awayX + awayY) / std::max(away, 0.5);
            }
            // With a radius of 1.1, a pixel 1.0 from the line is filled and one 2.0 away gets ink.
            if (nearest <= 0)
                canvas.dot(x, y, shadeOf(ramp, shade * light));
            else if (nearest <= 1.15)
                canvas.dot(x, y, kInk);
        }
    }
    return std::move(canvas).frame(middle - 24, middle - 24);
}

} // namespace sampledata
