/*
 * Finds where a 640 x 400 page goes in the render output: as large as both sides allow, centred by
 * whole-pixel margins.
 */
#include "platform/ui/stage.h"

#include "platform/base/render_scale.h"

#include <algorithm>
#include <cmath>

namespace vyr::platform {

UiStage UiStage::fit(SDL_Renderer* renderer, bool smooth) {
    int w = 0, h = 0;
    const float factor = renderScaleFactor();
    if (renderer && (factor == 1 || SDL_GetRenderTarget(renderer))) {
        SDL_GetCurrentRenderOutputSize(renderer, &w, &h);
    } else if (renderer) {
        SDL_GetRenderOutputSize(renderer, &w, &h);
        w = std::max(static_cast<int>(std::round(static_cast<float>(w) * factor)), 1);
        h = std::max(static_cast<int>(std::round(static_cast<float>(h) * factor)), 1);
    }
    const auto outputW = static_cast<float>(w), outputH = static_cast<float>(h);
    UiStage stage;
    stage.scale = std::min(outputW / 640, outputH / 400);
    // With 1920 x 1080 the smaller ratio is 2.7; whole steps make it 2, with margins of 320 and
    // 140. Where the output is too small the scale stays 1 and a margin turns negative.
    if (!smooth) stage.scale = std::max(std::floor(stage.scale), 1.0f);
    stage.x = std::round((outputW - 640 * stage.scale) / 2);
    stage.y = std::round((outputH - 400 * stage.scale) / 2);
    return stage;
}

} // namespace vyr::platform
