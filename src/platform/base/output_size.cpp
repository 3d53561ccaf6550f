#include "platform/base/output_size.h"

#include "platform/base/render_scale.h"

#include <algorithm>
#include <cmath>

namespace vyr::platform {

SDL_Point drawingSize(SDL_Renderer* renderer) {
    SDL_Point size{};
    if (!renderer) return size;
    const float scale = renderScaleFactor();
    if (scale == 1 || SDL_GetRenderTarget(renderer)) {
        SDL_GetCurrentRenderOutputSize(renderer, &size.x, &size.y);
        return size;
    }
    SDL_GetRenderOutputSize(renderer, &size.x, &size.y);
    const auto scaled = [&](int pixels) {
        return std::max(1, static_cast<int>(std::lround(static_cast<float>(pixels) * scale)));
    };
    return {scaled(size.x), scaled(size.y)};
}

float windowToPixels(SDL_Window* window) {
    int points = 0, pixels = 0;
    if (window) {
        SDL_GetWindowSize(window, &points, nullptr);
        SDL_GetWindowSizeInPixels(window, &pixels, nullptr);
    }
    const float density =
        points > 0 && pixels > 0 ? static_cast<float>(pixels) / static_cast<float>(points) : 1;
    return density * renderScaleFactor();
}

} // namespace vyr::platform
