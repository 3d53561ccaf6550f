// What part of the battlefield a view shows. World coordinates are pixels, 32 to a cell.
#pragma once

#include <cmath>

namespace vyr::render {

struct Camera {
    float x = 0, y = 0; // world position of the view's top left corner
    float zoom = 1;     // screen pixels per world pixel

    // Where a world point lies on the screen. The origin is rounded first and alone, which keeps everything
    // drawn on one grid of whole pixels, whatever the zoom.
    float screenX(float worldX) const { return std::round(worldX * zoom - std::round(x * zoom)); }
    float screenY(float worldY) const { return std::round(worldY * zoom - std::round(y * zoom)); }
    // The same, not rounded.
    float exactX(float worldX) const { return worldX * zoom - std::round(x * zoom); }
    float exactY(float worldY) const { return worldY * zoom - std::round(y * zoom); }
};

} // namespace vyr::render
