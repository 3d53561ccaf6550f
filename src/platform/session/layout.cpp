// How the render output is shared between the battlefield and the panels on its right.
#include "platform/base/output_size.h"
#include "platform/session/session.h"
#include "render/hud/phone_hud.h"

#include <SDL3/SDL_video.h>

#include <algorithm>
#include <cmath>

namespace vyr::platform {

namespace {

constexpr int kNarrowest = 64; // battlefield

} // namespace

void Session::layout() {
    // Sizes that are tried out on the pause pages do not add up, though the map's edge pushes some views.
    const SDL_FPoint middle = paused && classicOn() ? pausedView_ : viewCentre();
    SDL_Point size = drawingSize(renderer_);
    float d = 1;
    if (config_.fixedView)
        size = {config_.fixedViewWidth, config_.fixedViewHeight};
    else
        d = config_.pixelsPerPoint > 0 ? config_.pixelsPerPoint
                                       : pixelsPerPoint(SDL_GetRenderWindow(renderer_));
    const bool another = size.x != outputWidth || size.y != outputHeight || d != density;
    const bool first = outputWidth == 0;
    const int width = fieldWidth, height = fieldHeight;
    outputWidth = size.x;
    outputHeight = size.y;
    if (!classicOn()) camera.zoom *= d / density;
    density = d;
    divideOutput();
    const bool resolution = classicOn() && (fieldWidth != width || fieldHeight != height);
    // The window or the original look's picture got another size, or the window moved to another display: it
    // goes on showing the same place.
    if ((another || resolution) && !first) setViewCentre(middle.x, middle.y);
}

void Session::divideOutput() {
    phoneLayout = !classicOn() && world && settings_.touchLayout == 1;
    minimap_->wholePixels = !phoneLayout; // a phone's is too small to lose any
    minimap_->shroudOn = map_->shroudOn;
    if (phoneLayout) return layoutPhone();
    const auto w = static_cast<float>(outputWidth), h = static_cast<float>(outputHeight);
    const auto points = [&](float pixels) {
        return std::max(static_cast<int>(std::lround(pixels / density)), 1);
    };
    const float wished = Settings::uiScaleFor(settings_.uiScale,
                                              render::UiSkin::scaleFor(points(w), points(h)), points(w));
    // Two rows of things to build have to fit below the small map.
    const float most = std::floor(static_cast<float>(points(h)) / 380 * 4) / 4;
    skin_->setScale(density * std::clamp(wished, 1.0f, std::max(most, 1.0f)));
    if (classicOn()) return layoutClassic();
    fieldTop_ = 0;
    const int column = static_cast<int>(std::lround(skin_->scale * render::CommandPanel::kColumnWidth));
    fieldWidth = std::max(outputWidth - column, kNarrowest);
    fieldHeight = outputHeight;

    setPanelOpacity();
    viewWidth = skin_->panelAlpha < 1 ? outputWidth : fieldWidth;
    panel_->layout(static_cast<float>(fieldWidth), outputWidth, outputHeight);
    minimapRect = panel_->radarRect();
}

void Session::setPanelOpacity() {
    const float opacity = settings_.panelTransparency == 2   ? 0.4f
                          : settings_.panelTransparency == 1 ? 0.65f
                                                             : 1;
    skin_->panelAlpha = opacity;
    skin_->wellAlpha = std::min(opacity + 0.05f, 1.0f);
}

bool Session::overUi(float screenX, float screenY) const {
    if (classicOn()) return false;
    if (phoneLayout) {
        const SDL_FPoint at{screenX, screenY};
        return phoneHud_->contains(screenX, screenY) || phoneHud_->inDrawer(screenX, screenY) ||
               (minimapRect.w > 0 && SDL_PointInRectFloat(&at, &minimapRect));
    }
    return panel_->contains(screenX, screenY) || sidebar_->contains(screenX, screenY) ||
           screenX >= static_cast<float>(fieldWidth);
}

bool Session::onBattlefield(float screenX, float screenY) const {
    return screenX >= 0 && screenY >= 0 && screenX < static_cast<float>(fieldWidth) &&
           screenY < static_cast<float>(fieldHeight) && !overUi(screenX, screenY);
}

} // namespace vyr::platform
