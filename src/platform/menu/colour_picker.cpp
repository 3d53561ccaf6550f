/*
 * Lets a player pick a colour that is kept in two forms: hue, saturation and brightness for the
 * square, bar and sliders, and a preset's index that overrides them while it is not -1. draw()
 * handles input and drawing in one pass: the square and bar come first, then the sliders and
 * presets change the same values, and the caller's judge() rules on the outcome. Changing the
 * colour by hand drops the preset, and picking a preset sets the three values to match, so the
 * marks follow.
 */
#include "platform/menu/colour_picker.h"

#include "formats/data/player_colours.h"
#include "render/drawing.h"
#include "render/text/translate.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <format>
#include <utility>

namespace vyr::platform {

using formats::hsvToRgb;
using render::tr;

namespace {

constexpr int kSquare = 64, kHues = 360;
// 359.964, just short of the full circle, since 360 would be the same red as 0.
constexpr float kLastHue = 0.9999f * 360;

render::TexturePtr makeTexture(SDL_Renderer* renderer, int w, int h) {
    render::TexturePtr texture(
        SDL_CreateTexture(renderer, SDL_PIXELFORMAT_ABGR8888, SDL_TEXTUREACCESS_STATIC, w, h));
    if (texture) SDL_SetTextureScaleMode(texture.get(), SDL_SCALEMODE_LINEAR);
    return texture;
}

} // namespace

// A preset's exact value is returned, not one worked back from the three floats, which could come
// out a step off.
std::uint32_t ColourPicker::rgb() const {
    return preset >= 0 ? formats::presetRgb(preset) : hsvToRgb(hue_, saturation_, brightness_);
}

void ColourPicker::open(std::uint32_t rgb, int presetIndex) {
    formats::rgbToHsv(rgb, hue_, saturation_, brightness_);
    preset = presetIndex;
    // A drag still under way would otherwise overwrite the colour just set.
    drag_ = Drag::None;
}

void ColourPicker::fillTextures(SDL_Renderer* renderer) {
    // The bar never changes, so it is filled once, when made. If making it fails, the pointer
    // stays null and the next frame tries again.
    if (!bar_ && (bar_ = makeTexture(renderer, 1, kHues))) {
        std::array<Colour, kHues> hues;
        for (int i = 0; i < kHues; ++i) hues[i] = render::fromRgb(hsvToRgb(static_cast<float>(i), 1, 1));
        // The pitch is 4 bytes, as a row is a single pixel wide.
        SDL_UpdateTexture(bar_.get(), nullptr, hues.data(), 4);
    }
    if (!square_) square_ = makeTexture(renderer, kSquare, kSquare);
    // The square is filled again only when the hue has moved by more than 0.01. squareHue_ starts
    // at -1, which no hue comes near, so the first call fills it.
    if (!square_ || std::abs(squareHue_ - hue_) <= 0.01f) return;
    std::array<Colour, kSquare * kSquare> colours;
    // Dividing by 63, one less than the side, makes the edges exact: x = 63 is saturation 1, y = 0
    // is brightness 1 and y = 63 is black.
    for (int y = 0; y < kSquare; ++y)
        for (int x = 0; x < kSquare; ++x)
            colours[y * kSquare + x] =
                render::fromRgb(hsvToRgb(hue_, static_cast<float>(x) / 63, 1 - static_cast<float>(y) / 63));
    SDL_UpdateTexture(square_.get(), nullptr, colours.data(), 4 * kSquare);
    squareHue_ = hue_;
}

void ColourPicker::drawSquare(Ui& ui, const SDL_FRect& square, const SDL_FRect& bar) {
    fillTextures(ui.renderer);
    // A press picks the area that follows the pointer until release, so a drag goes on when the
    // pointer leaves it; the clamps below keep the values in range.
    if (ui.takesPress(square)) drag_ = Drag::Square;
    if (ui.takesPress(bar)) drag_ = Drag::Bar;
    if (!ui.held) drag_ = Drag::None;
    if (drag_ != Drag::None) preset = -1;
    // On a bar 392 pixels high, a pointer 98 below its top gives 98 / 392 * 360 = 90.
    if (drag_ == Drag::Bar) hue_ = std::clamp((ui.mouseY - bar.y) / bar.h * 360, 0.0f, kLastHue);
    if (drag_ == Drag::Square) {
        saturation_ = std::clamp((ui.mouseX - square.x) / square.w, 0.0f, 1.0f);
        brightness_ = 1 - std::clamp((ui.mouseY - square.y) / square.h, 0.0f, 1.0f);
    }
    for (const auto& [rect, texture] : {std::pair{square, square_.get()}, std::pair{bar, bar_.get()}}) {
        ui.fill(render::grown(rect, 1), 0xff000000);
        if (texture) ui.image(texture, rect);
    }
    const float m = 5 * ui.labelScale;
    // Brightness grows upwards and y downwards, hence the 1 - brightness_.
    const SDL_FRect mark{square.x + saturation_ * square.w - m, square.y + (1 - brightness_) * square.h - m,
                         2 * m, 2 * m};
    // Black around white, so the mark shows on light and dark colours alike.
    ui.outline(mark, 0xff000000, 2);
    ui.outline(render::grown(mark, -1), 0xffffffff);
    const float y = bar.y + hue_ / 360 * bar.h;
    ui.fill({bar.x - 3, y - 2, bar.w + 6, 4}, 0xff000000);
    ui.fill({bar.x - 2, y - 1, bar.w + 4, 2}, 0xffffffff);
}

// The colour, and the shades in which units and buildings wear it.
void ColourPicker::drawShades(Ui& ui, const SDL_FRect& swatch, const SDL_FRect& shades) {
    const std::uint32_t colour = rgb();
    const float s = ui.labelScale;
    ui.fill(render::grown(swatch, 1), 0xff000000);
    ui.fill(swatch, render::fromRgb(colour));
    // Weighs red, green and blue 3 : 6 : 1, at most 2550, and splits near the middle. Pure green
    // gives 1530 and gets dark writing, pure red gives 765 and gets light.
    const bool dark = 3 * (colour >> 16 & 255) + 6 * (colour >> 8 & 255) + (colour & 255) < 1281;
    ui.text(std::format("#{:06X}", colour), swatch.x + 8, swatch.y + (swatch.h - ui.textHeight(s)) / 2,
            dark ? render::rgba(250, 240, 220) : render::rgba(20, 14, 8), s);
    const auto ramp = formats::makeColourRamp(colour);
    // The layout counts on 16 shades, each a sixteenth of the width; the alpha is set here to make
    // them opaque.
    for (std::size_t i = 0; i < ramp.size(); ++i)
        ui.fill({shades.x + shades.w * static_cast<float>(i) / 16, shades.y, shades.w / 16, shades.h},
                ramp[i] | 0xff000000);
    ui.outline(shades, 0xff000000);
    ui.text(tr("Shades of this colour (as units and buildings use them)"), shades.x,
            shades.y + shades.h + 2 * s, theme::kDim, 0.9f * s);
}

void ColourPicker::drawPresets(Ui& ui, const std::function<SDL_FRect(float, float, float, float)>& place) {
    const SDL_FRect label = place(280, 206, 0, 0);
    ui.text(tr("Original colours"), label.x, label.y, theme::kDim, ui.labelScale);
    for (int i = 0; i < 8; ++i) {
        // The eighth starts at 280 + 42.5 * 7 = 577.5 and ends at 615.5, just within the 616 where
        // the sliders end.
        const SDL_FRect rect = place(280 + 42.5f * static_cast<float>(i), 222, 38, 28);
        // Handled before the outlines, so a preset just picked is marked in the same frame.
        if (ui.hotspot(rect)) open(formats::presetRgb(i), i);
        ui.fill(rect, render::fromRgb(formats::presetRgb(i)));
        if (i == preset)
            ui.outline(rect, render::rgba(255, 235, 180), 2);
        else
            ui.outline(rect, 0xff000000);
    }
}

ColourPicker::Result ColourPicker::draw(Ui& ui,
                                        const std::function<SDL_FRect(float, float, float, float)>& place,
                                        const std::function<Verdict(std::uint32_t, int)>& judge) {
    drawSquare(ui, place(30, 56, 200, 196), place(240, 56, 20, 196));
    drawShades(ui, place(280, 56, 336, 30), place(280, 92, 336, 22));
    // The slider works on 0 to 1, so it gets a copy. That is written back only after a move, which
    // keeps mere drawing from rounding hue_ a little each frame.
    float hue = hue_ / 360;
    // The single | has all three sliders drawn and handled; || would skip the rest after the first
    // that moved.
    const bool moved = ui.slider(place(280, 134, 336, 20), tr("Hue"), hue) |
                       ui.slider(place(280, 156, 336, 20), tr("Saturation"), saturation_) |
                       ui.slider(place(280, 178, 336, 20), tr("Brightness"), brightness_);
    // The graphics options have rows of the same names that are about the whole picture.
    ui.describe(place(280, 156, 336, 20), tr("How strong this colour is."));
    ui.describe(place(280, 178, 336, 20), tr("How bright this colour is."));
    if (moved) {
        hue_ = std::clamp(hue * 360, 0.0f, kLastHue);
        preset = -1;
    }
    drawPresets(ui, place);

    const float s = ui.labelScale;
    // Asked after the square, sliders and presets have had their say, so the verdict is about this
    // frame's colour.
    const Verdict verdict = judge(rgb(), preset);
    const bool allowed = verdict.message.empty();
    const SDL_FRect line = place(30, 266, 586, 24);
    ui.text(ui.ellipsize(tr(allowed ? "This colour is free." : verdict.message.c_str()), line.w, s), line.x,
            line.y, allowed ? render::rgba(140, 220, 120) : theme::kBad, s);
    if (!allowed && verdict.nearest != 0) {
        const SDL_FRect near = place(30, 292, 26, 22), text = place(62, 297, 0, 0);
        ui.fill(render::grown(near, 1), 0xff000000);
        ui.fill(near, render::fromRgb(verdict.nearest));
        ui.text(tr("Nearest colour allowed"), text.x, text.y, theme::kText, s);
        // Taken over as a custom colour. `allowed` still belongs to the refused one, so Apply
        // stays disabled until the next frame has judged the new colour.
        if (ui.button(place(300, 292, 110, 22), tr("Use it"))) open(verdict.nearest, -1);
    }
    const bool apply = ui.button(place(520, 367, 104, 22), tr("Apply"), ButtonStyle::Emphasised, allowed);
    if (ui.button(place(20, 367, 100, 22), tr("Cancel")) || std::exchange(ui.back, false))
        return Result::Cancel;
    // Enter applies unless it was for one of the buttons.
    return apply || (allowed && std::exchange(ui.activate, false)) ? Result::Apply : Result::Choosing;
}

} // namespace vyr::platform
