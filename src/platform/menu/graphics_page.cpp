// Presets of the graphics, and every picture option.
#include "platform/menu/downloads/download_pages.h"
#include "platform/menu/menu.h"
#include "platform/options/option_rows.h"
#include "render/sprites/art_pack.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

namespace vyr::platform {

using render::tr;

namespace {

using Preset = Settings::GraphicsPreset;
constexpr int kCustom = static_cast<int>(Preset::Custom);
constexpr const char* kNames[]{"Original", "Enhanced", "3D", "3D Classic", "Custom"};
constexpr const char* kDescriptions[]{
    "Exactly the 1998 game: pixel-exact sprites and tiles, the original sidebar, shroud and effects.",
    "Our best 2D: designed terrain, modern effects, soft shroud and the modern panel. Tab shows the 1998 "
    "view.",
    "A 2.5D battlefield: designed 3D terrain with sun shadows, modern effects and the modern panel.",
    "The original 1998 tiles on the 3D battlefield: 3D models, sun shadows, modern effects and the modern "
    "panel."};

bool needsModels(int preset) {
    return preset == static_cast<int>(Preset::ThreeD) || preset == static_cast<int>(Preset::ThreeDClassic);
}

// What the preset's look is made of, a line for each part.
std::string choicesOf(const Settings& settings, int preset) {
    const auto line = [](const char* label, const std::string& value) {
        return std::string(tr(label)) + ": " + value;
    };
    if (preset == static_cast<int>(Preset::Original)) return line("Interface", tr("Original"));
    if (preset == static_cast<int>(Preset::Enhanced)) {
        constexpr std::array kTerrains{"Original tiles", "Upscaled", "Designed", "Faithful"};
        const int terrain = settings.terrain2d;
        std::string art = settings.artPack;
        if (art == "original")
            art = tr(redesignArtPackInstalled() ? "Original" : "Original sprites (no art pack)");
        return line("Terrain", tr(kTerrains[terrain >= 0 && terrain < 4 ? terrain : 1])) + "\n" +
               line("Art", art);
    }
    constexpr std::array kTerrains{"Original tiles", "Designed", "Faithful"};
    const int terrain = settings.terrain3d;
    std::string text = line("Terrain", tr(kTerrains[terrain == 1 || terrain == 2 ? terrain : 0]));
    return text + "\n" + line("3D models", tr(settings.models3d > 0 ? "PS1" : "New (art pack)"));
}

} // namespace

MenuResult Menu::pageGraphics() {
    backdrop(backPicture_, 0.25f);
    title(tr("Options"), 50, 30);
    ui_.panel(onStage(40, 56, 560, 318), 0xd60d141e);
    if (optionsTabs(3) != 3) return {};

    const int active = static_cast<int>(settings_.activePreset());
    const bool models = Settings::modelPackInstalled(), bold = ui_.bold;
    for (int i = 0; i <= kCustom; ++i) {
        const float x = 48 + 110 * static_cast<float>(i);
        const bool usable = models || !needsModels(i);
        const ButtonStyle style = i == shownPreset_ ? ButtonStyle::Emphasised
                                  : usable          ? ButtonStyle::Normal
                                                    : ButtonStyle::Quiet;
        ui_.bold = i == shownPreset_;
        if (ui_.button(onStage(x, 89, 104, 24), tr(kNames[i]), style)) {
            shownPreset_ = i;
            graphicsScroll_ = 0;
            if (usable && i != kCustom) settings_.applyPreset(static_cast<Preset>(i));
        }
        if (i == active) ui_.fill(onStage(x + 10, 114.5f, 84, 2), theme::kAccent);
    }
    ui_.bold = bold;

    const float labelScale = ui_.labelScale;
    ui_.labelScale = 0.85f * labelScale;
    const OptionListLayout layout{[this](float y, float height) { return onStage(56, y, 528, height); }, 20,
                                  1, 18, [this] { downloads_->openArtPacks(MenuPage::Graphics); }};
    const float least = shownPreset_ == kCustom ? 797.0f : 100 + 18 + 231;
    const SDL_FRect view = onStage(44, 120, 546, 251);
    const float top =
        ui_.beginScroll(view, graphicsScroll_, (std::max(graphicsHeight_, least) + 6) * stageScale_,
                        std::max(5 * stageScale_, 4.0f));
    const float y = (top - stageY_) / stageScale_ + 3;
    graphicsHeight_ = shownPreset_ == kCustom
                          ? graphicsOptionList(ui_, settings_, layout, y, window_, nullptr)
                          : presetCard(layout, y, active);
    ui_.endScroll();
    ui_.labelScale = labelScale;

    if (ui_.button(onStage(40, 377, 110, 22), tr("Back")) | std::exchange(ui_.back, false))
        open(MenuPage::Options);
    return {};
}

float Menu::presetCard(const OptionListLayout& layout, float top, int active) {
    const int preset = std::clamp(shownPreset_, 0, kCustom - 1);
    const float s = ui_.labelScale, heading = s + 0.5f, gap = 6 * stageScale_;
    const SDL_FRect card = onStage(60, top + 4, 520, 0);
    float y = card.y;
    ui_.bold = true;
    ui_.text(tr(kNames[preset]), card.x, y, theme::kTitle, heading);
    ui_.bold = false;
    const bool missing = needsModels(preset) && !Settings::modelPackInstalled();
    if (missing)
        ui_.text(tr("needs the Corvane 3D art pack"), card.x + card.w, y, theme::kBad, s, Align::Right);
    else if (preset == active)
        ui_.text(tr("Active"), card.x + card.w, y, 0xff78dc96, s, Align::Right);
    y += ui_.textHeight(heading) + gap;
    const auto paragraph = [&](const std::string& text, Colour colour) {
        y += ui_.wrapped(text, {card.x, y, card.w, 90 * stageScale_}, colour, s).height + gap;
    };
    paragraph(tr(kDescriptions[preset]), theme::kText);
    paragraph(choicesOf(settings_, preset), theme::kDim);

    float row = (y - stageY_) / stageScale_;
    if (preset == static_cast<int>(Preset::Enhanced) && !redesignArtPackInstalled()) {
        const std::string label =
            downloads_->downloadRuns() ? downloads_->artPackLabel() : tr("Get the art pack");
        if (ui_.button(onStage(60, row, 170, 20), label, ButtonStyle::Emphasised))
            downloads_->openArtPacks(MenuPage::Graphics);
        row += 26;
    }
    row = std::max(row, top + 80);
    if (needsModels(preset))
        row += downloads_->offer(56, row, 528, preset == static_cast<int>(Preset::ThreeD));
    row += optionHeader(ui_, layout, row, "Display", "Not part of a preset");
    row += displayOptionList(ui_, settings_, layout, row, window_);
    return row - top;
}

} // namespace vyr::platform
