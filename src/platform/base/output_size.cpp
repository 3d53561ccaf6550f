/*
 * Measures the picture in pixels and converts window points to them. The shared render scale goes
 * into both results, so sizes and positions agree. safeArea joins the two: drawingSize bounds what
 * the insets cut, and windowToPixels scales what SDL reports.
 */
#include "platform/base/output_size.h"

#include "platform/base/numbers.h"
#include "platform/base/render_scale.h"

#include <algorithm>
#include <cmath>

namespace vyr::platform {

SDL_Point drawingSize(SDL_Renderer* renderer) {
    SDL_Point size{};
    if (!renderer) return size;
    const float scale = renderScaleFactor();
    // A render target has its own size, so the factor is not applied to it.
    if (scale == 1 || SDL_GetRenderTarget(renderer)) {
        SDL_GetCurrentRenderOutputSize(renderer, &size.x, &size.y);
        return size;
    }
    SDL_GetRenderOutputSize(renderer, &size.x, &size.y);
    const auto scaled = [&](int pixels) {
        // 1281 pixels at 0.75 give 960.75, hence 961; the lower bound keeps a tiny output from
        // rounding to 0.
        return std::max(1, static_cast<int>(std::lround(static_cast<float>(pixels) * scale)));
    };
    return {scaled(size.x), scaled(size.y)};
}

float pixelsPerPoint(SDL_Window* window) {
    int points = 0, pixels = 0;
    if (window) {
        SDL_GetWindowSize(window, &points, nullptr);
        SDL_GetWindowSizeInPixels(window, &pixels, nullptr);
    }
    return points > 0 && pixels > 0 ? static_cast<float>(pixels) / static_cast<float>(points) : 1;
}

float windowToPixels(SDL_Window* window) {
    return pixelsPerPoint(window) * renderScaleFactor();
}

SDL_FRect safeArea(SDL_Renderer* renderer, const std::string& safeInsets, float pixelsPerPoint) {
    const SDL_Point size = drawingSize(renderer);
    const auto w = static_cast<float>(size.x), h = static_cast<float>(size.y);
    if (const auto insets = insetsFrom(safeInsets)) {
        const auto& [left, top, right, bottom] = *insets;
        const float d = pixelsPerPoint;
        // At least one point remains: 800 pixels at 2 per point with 30 left and 10 right give x
        // 60, width 720.
        return {left * d, top * d, std::max(w - (left + right) * d, d), std::max(h - (top + bottom) * d, d)};
    }
    SDL_Window* window = renderer ? SDL_GetRenderWindow(renderer) : nullptr;
    SDL_Rect area{};
    if (!window || !SDL_GetWindowSafeArea(window, &area) || area.w < 1 || area.h < 1) return {0, 0, w, h};
    // SDL answers in window points, so the render scale is needed here.
    const float d = windowToPixels(window);
    return {static_cast<float>(area.x) * d, static_cast<float>(area.y) * d, static_cast<float>(area.w) * d,
            static_cast<float>(area.h) * d};
}

} // namespace vyr::platform
