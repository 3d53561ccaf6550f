// The stage that pages are laid out on, and what lies behind them.
#include "platform/base/output_size.h"
#include "platform/menu/menu.h"

#include <algorithm>
#include <cmath>

namespace vyr::platform {

// Pixels for one unit of the window: 2880 pixels across a window 1440 wide give 2. A phone's own
// value goes first, and 1 stands in when there is no window or its size can't be had.
float Menu::dp() const {
    if (phoneDp_ > 0) return phoneDp_;
    int w = 0, h = 0, pixelsW = 0, pixelsH = 0;
    SDL_Window* window = renderer_ ? SDL_GetRenderWindow(renderer_) : nullptr;
    if (!window || !SDL_GetWindowSize(window, &w, &h) ||
        !SDL_GetWindowSizeInPixels(window, &pixelsW, &pixelsH))
        return 1;
    return w > 0 && pixelsW > 0 ? static_cast<float>(pixelsW) / static_cast<float>(w) : 1;
}

SDL_FPoint Menu::drawingSize() const {
    const SDL_Point size = platform::drawingSize(renderer_);
    return {static_cast<float>(size.x), static_cast<float>(size.y)};
}

SDL_FRect Menu::safeArea() const {
    return platform::safeArea(renderer_, settings_.safeInsets, dp());
}

// Fits the 640 x 400 stage into the output and centres it: 1920 x 1080 gives min(3, 2.7) = 2.7, a
// stage 1728 wide that starts at x = 96. The text scales are set anew here, so changes to them
// must come afterwards.
void Menu::fitStage() {
    const auto [w, h] = drawingSize();
    stageScale_ = std::min(w / 640, h / 400);
    stageX_ = std::round((w - 640 * stageScale_) / 2);
    stageY_ = std::round((h - 400 * stageScale_) / 2);
    bodyScale_ = Ui::bodyScaleFor(static_cast<int>(w), static_cast<int>(h));
    ui_.labelScale = Ui::labelScaleFor(static_cast<int>(w), static_cast<int>(h));
    ui_.minRowHeight = 0;
    stageLeft_ = stageX_;
    stageWide_ = stageScale_;
    if (phoneDp_ > 0) {
        const auto atLeast = [&](float scale, float points) {
            // Rounds to half steps and never goes below the scale given: 16 points at phoneDp_ 2.5
            // are 6.4, rounded to 6 and halved to 3.
            return std::max(std::round(2 * points * phoneDp_ / 12.5f) / 2, scale);
        };
        ui_.labelScale = atLeast(ui_.labelScale, 16);
        bodyScale_ = atLeast(bodyScale_, 13);
        ui_.minRowHeight = std::round(40 * phoneDp_); // a finger's
        const SDL_FRect safe = safeArea();
        // Wide pages stretch across the safe area but are never narrower than the stage.
        stageWide_ = std::max(safe.w / 640, stageScale_);
        stageLeft_ = std::round(safe.x + (safe.w - 640 * stageWide_) / 2);
    }
    ui_.bodyScale = bodyScale_;
}

void Menu::backdrop(const render::UiImage& picture, float dim) {
    fitStage();
    const auto [w, h] = drawingSize();
    SDL_SetRenderDrawColor(renderer_, 0, 0, 0, 255);
    SDL_RenderClear(renderer_);
    if (picture.texture && stageWide_ > stageScale_ && page != MenuPage::Main) {
        // The larger ratio fills the output and crops the rest: at 2400 x 1080 it is 3.75, so the
        // picture is 1500 high and starts at y = -210.
        const float cover = std::max(w / 640, h / 400); // no frame's edge runs through the wide pages
        ui_.image(picture.texture.get(),
                  {(w - 640 * cover) / 2, (h - 400 * cover) / 2, 640 * cover, 400 * cover});
    } else if (picture.texture) {
        // Beside the stage the picture goes on, enlarged and faint.
        const float cover = std::max(w / 640, h / 400) * 1.08f;
        ui_.image(picture.texture.get(),
                  {(w - 640 * cover) / 2, (h - 400 * cover) / 2, 640 * cover, 400 * cover}, 0.28f);
        // Drawn after the faint copy, which it covers within the stage.
        ui_.image(picture.texture.get(), {stageX_, stageY_, 640 * stageScale_, 400 * stageScale_});
    } else {
        ui_.gradient({0, 0, w, h}, 0xff0e1a28, 0xff030406);
    }
    // The alpha sits in the top byte: 0.5 becomes 127, hence 0x7f000000, a half-clear black.
    if (dim > 0) ui_.fill({0, 0, w, h}, static_cast<Colour>(dim * 255) << 24);
}

// For pages whose lines lie close to one another.
void Menu::keepTextsLow(float bodyHeight, float labelHeight) {
    if (!phoneUi()) return;
    // The ratio is capped at 1, so texts shrink but never grow: a height of 10 at stage scale 2.7
    // allows 27 pixels, and a text 36 high gets 0.75 of its scale.
    const auto most = [&](float scale, float height) {
        return scale * std::min(height * stageScale_ / ui_.textHeight(scale), 1.0f);
    };
    ui_.labelScale = most(ui_.labelScale, labelHeight);
    ui_.bodyScale = bodyScale_ = most(bodyScale_, bodyHeight);
}

void Menu::title(std::string_view text, float x, float y, float next) {
    // The height counts the line below the text too, 4 units of gap and 2 of line. A title that
    // would reach `next` is moved up instead of running into what follows.
    const float scale = std::round(1.5f * ui_.labelScale), height = ui_.textHeight(scale) + 6 * bodyScale_;
    const SDL_FRect at = onStage(x, std::min(y, next - height / stageScale_), 0, 0);
    const float width = ui_.text(text, at.x, at.y, theme::kTitle, scale);
    // The line reaches 40 units past the text and ends in a colour with alpha 0, so it fades out.
    ui_.gradient(
        {at.x, at.y + ui_.textHeight(scale) + 4 * bodyScale_, width + 40 * bodyScale_, 2 * bodyScale_},
        theme::kAccent, 0x0050b8f0);
}

} // namespace vyr::platform
