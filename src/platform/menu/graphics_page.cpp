// Presets of the graphics, and every picture option.
#include "platform/menu/downloads/download_pages.h"
#include "platform/menu/menu.h"
#include "platform/options/option_rows.h"
#include "platform/previews/preview_cards.h"
#include "render/sprites/art_pack.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace vyr::platform {

using render::tr;
using render::trf;

namespace {

using Preset = Settings::GraphicsPreset;
// Custom has to stay the last preset. pageGraphics counts from 0 to kCustom for its buttons, and
// presetCard clamps to kCustom - 1 before it indexes kBadges and kDescriptions, which have no
// entry for Custom and must keep the order of the enum.
constexpr int kCustom = static_cast<int>(Preset::Custom);
constexpr const char* kBadges[]{"1998", "2D", "3D", "3D"};
constexpr const char* kDescriptions[]{
    "Exactly the 1998 game: pixel-exact sprites and tiles, the original sidebar, shroud and effects.",
    "Our best 2D: designed terrain, modern effects, soft shroud and the modern panel. Tab shows the 1998 "
    "view.",
    "A 2.5D battlefield: designed 3D terrain with sun shadows, modern effects and the modern panel.",
    "The original 1998 tiles on the 3D battlefield: 3D models, sun shadows, modern effects and the modern "
    "panel."};

// Presets drawn with 3D models. Without a model pack pageGraphics still lets the player look at
// them, but does not apply them.
bool needsModels(int preset) {
    return preset == static_cast<int>(Preset::ThreeD) || preset == static_cast<int>(Preset::ThreeDClassic);
}

// What the preset's look is made of, a line for each part.
std::string choicesOf(const Settings& settings, int preset) {
    // Translates the label only, so the value has to come ready to show.
    const auto line = [](const char* label, const std::string& value) {
        return trf("%s: %s", tr(label), value.c_str());
    };
    if (preset == static_cast<int>(Preset::Original)) return line("Interface", tr("Original"));
    if (preset == static_cast<int>(Preset::Enhanced)) {
        std::string art = settings.artPack;
        // "original" is the stored name for having no pack chosen and gets a readable text, which
        // also tells when there is no pack to choose. Other pack names are shown as they are
        // stored.
        if (art == "original")
            art = tr(redesignArtPackInstalled() ? "Original" : "Original sprites (no art pack)");
        return line("Terrain", pictureOptionValue(settings, PictureOption::Terrain)) + "\n" +
               line("Art", art);
    }
    // Without a model pack the Art line is left out, so the text has two lines instead of three.
    std::string text = line("Terrain", pictureOptionValue(settings, PictureOption::Terrain3d)) + "\n";
    if (Settings::modelPackInstalled())
        text += line("Art", render::ArtPack::threeDPack(settings.artPack)) + "\n";
    return text + line("3D models", pictureOptionValue(settings, PictureOption::Models3d));
}

} // namespace

// The preset looked at (shownPreset_) and the one in force (active) can differ, for example when
// the 3D pack is not installed. The lower part shows the list of all picture options for Custom
// and a card for the others.
MenuResult Menu::pageGraphics() {
    backdrop(backPicture_, 0.25f);
    title(tr("Options"), 50, 30, 56);
    // On a phone tabs and buttons are as high as a finger, and keep off the display's edge.
    const bool phone = phoneUi();
    // In stage units. The list begins at 89 + 24 + 7 = 120 on a desktop and at 60 + 42 + 7 = 109
    // on a phone, and ends 3 above bottom.
    const float presetY = phone ? 60 : 89, presetHeight = phone ? 42 : 24, listY = presetY + presetHeight + 7,
                bottom = phone ? 342 : 374;
    ui_.panel(onStage(40, 56, 560, bottom - 56), theme::kPanel);
    // Leaves before bold and labelScale are changed, so there is nothing to restore on this way
    // out.
    if (optionsTabs(3) != 3) return {};

    // Read before the buttons are handled, so after a click the accent line and the word "Active"
    // follow one frame later.
    const int active = static_cast<int>(settings_.activePreset());
    const bool models = Settings::modelPackInstalled(), bold = ui_.bold;
    for (int i = 0; i <= kCustom; ++i) {
        const float x = 48 + 110 * static_cast<float>(i);
        const bool usable = models || !needsModels(i);
        const ButtonStyle style = i == shownPreset_ ? ButtonStyle::Emphasised
                                  : usable          ? ButtonStyle::Normal
                                                    : ButtonStyle::Quiet;
        ui_.bold = i == shownPreset_;
        if (ui_.button(onStage(x, presetY, 104, presetHeight),
                       tr(Settings::kPresetLabels[static_cast<std::size_t>(i)]), style)) {
            // Looking at a preset works for each button, but only a usable one is applied. Custom
            // just opens the list and leaves the settings as they are. The scroll goes back to the
            // top because the new content has another height.
            shownPreset_ = i;
            graphicsScroll_ = 0;
            if (usable && i != kCustom) settings_.applyPreset(static_cast<Preset>(i));
        }
        // The line marks the preset in force, while the emphasised button marks the one shown. It
        // lies in the gap of 7 between buttons and list.
        if (i == active) ui_.fill(onStage(x + 10, listY - 5.5f, 84, 2), theme::kAccent);
    }
    ui_.bold = bold;

    const float labelScale = ui_.labelScale;
    // Smaller labels for the scrolled part and the picture column. The old scale is put back
    // before the Back button is drawn.
    ui_.labelScale = 0.85f * labelScale;
    const bool custom = shownPreset_ == kCustom;
    // With 352 the list's view ends at 44 + 352 + 18 = 414, just left of the picture column at
    // 422.
    const float width = custom && previews ? 352 : 528; // the example pictures stand beside the list
    const OptionListLayout layout{
        [this, width](float y, float height) { return onStage(56, y, width, height); }, phone ? 32.0f : 20.0f,
        1, 18, [this] { downloads_->openArtPacks(MenuPage::Graphics); }};
    // beginScroll needs the height before the content is drawn, so it gets the one measured in the
    // last frame. This minimum serves until there is a measurement, and after a change to a longer
    // page.
    const float least = custom ? 797.0f : 170 + 18 + 231;
    const SDL_FRect view = onStage(44, listY, width + 18, bottom - 3 - listY);
    const float top =
        ui_.beginScroll(view, graphicsScroll_, (std::max(graphicsHeight_, least) + 6) * stageScale_,
                        std::max(5 * stageScale_, 4.0f));
    // beginScroll answers in pixels, but the rows are laid out in stage units. With stageScale_ 2,
    // stageY_ 10 and top 250 this gives (250 - 10) / 2 + 3 = 123.
    const float y = (top - stageY_) / stageScale_ + 3;
    PictureProbe probe;
    graphicsHeight_ = custom ? graphicsOptionList(ui_, settings_, layout, y, window_, &probe)
                             : presetCard(layout, y, active);
    ui_.endScroll();
    // An option set in shownOption_ goes before the one that the list reported.
    if (shownOption_ != PictureOption::None) probe.option = shownOption_;
    if (previews && custom)
        customPreviewColumn(ui_, *previews, settings_, probe,
                            onStage(422, listY + 2, 168, bottom - 8 - listY), ui_.labelScale);
    if (previews) previews->prefetch(settings_);
    ui_.labelScale = labelScale;

    // The single | is needed: both sides must run, so that a waiting back is used up even when the
    // button was clicked in the same frame. With || it would stay set for the next page.
    if (ui_.button(onStage(40, bottom + 3, 110, phone ? 44 : 22), tr("Back")) |
        std::exchange(ui_.back, false))
        open(MenuPage::Options);
    return {};
}

// Draws picture and words side by side, then the offer of downloads and the display options below.
// Takes and returns stage units, while the text in between is placed in pixels. The result becomes
// graphicsHeight_ for the next frame's scrolling.
float Menu::presetCard(const OptionListLayout& layout, float top, int active) {
    const int preset = std::clamp(shownPreset_, 0, kCustom - 1);
    const bool models = Settings::modelPackInstalled(), missing = needsModels(preset) && !models;
    const float s = ui_.labelScale, gap = 6 * stageScale_, line = ui_.textHeight(s);
    const SDL_FRect card = onStage(56, top + 2, 256, 160), words = onStage(324, top + 2, 260, 160);
    drawPreviewCard(ui_, card,
                    previews ? previews->preset(static_cast<Preset>(preset), settings_)
                             : GraphicsPreviews::Picture{.unavailable = true},
                    tr(kBadges[preset]), missing ? tr("Needs the 3D art pack (a model pack)") : "", s);

    float y = words.y;
    const bool bold = std::exchange(ui_.bold, true);
    ui_.text(tr(Settings::kPresetLabels[static_cast<std::size_t>(preset)]), words.x, y, theme::kTitle,
             s + 0.5f);
    ui_.bold = bold;
    y += ui_.textHeight(s + 0.5f) + gap;
    // Moves y on by the height that the text really took, so longer translations push down what
    // follows.
    const auto paragraph = [&](const std::string& text, Colour colour) {
        y += ui_.wrapped(text, {words.x, y, words.w, 70 * stageScale_}, colour, s).height + gap;
    };
    paragraph(tr(kDescriptions[preset]), theme::kText);
    paragraph(choicesOf(settings_, preset), theme::kDim);
    const SDL_FRect row{words.x, y, 170 * stageScale_, 20 * stageScale_};
    // The two belong to different presets and are never shown together, so they can share one row
    // and y moves on once.
    const bool toggle = preset == static_cast<int>(Preset::ThreeD) && models,
               button = preset == static_cast<int>(Preset::Enhanced) && !redesignArtPackInstalled();
    if (toggle)
        ui_.toggle({row.x, row.y, 240 * stageScale_, row.h}, tr("Realistic grade"), settings_.naturalGrade);
    if (button &&
        ui_.button(row, downloads_->downloadRuns() ? downloads_->artPackLabel() : tr("Get the art pack"),
                   ButtonStyle::Emphasised))
        downloads_->openArtPacks(MenuPage::Graphics);
    if (button || toggle) y += row.h + gap;
    // The status stands at the foot of the words, level with the card's lower edge or lower if the
    // text is longer. The warning may wrap and gets two lines.
    const float bottom = std::max(words.y + words.h, y + (missing ? 2 : 1) * line);
    if (missing)
        ui_.wrapped(tr("needs the Corvane 3D art pack"), {words.x, bottom - 2 * line, words.w, 2 * line},
                    theme::kBad, s);
    else if (preset == active)
        ui_.text(tr("Active"), words.x, bottom - line, kGood, s);

    // Text that is longer than the card's 160 units moves the rest down. At stageScale_ 2 the
    // words are 320 pixels high; if they end at 340, the extra 20 pixels add 10 units to the usual
    // 170.
    float below = top + 170 + (bottom - words.y - words.h) / stageScale_;
    if (needsModels(preset))
        below += downloads_->offer(56, below, 528, preset == static_cast<int>(Preset::ThreeD));
    below += optionHeader(ui_, layout, below, "Display", "Not part of a preset");
    below += displayOptionList(ui_, settings_, layout, below, window_);
    return below - top;
}

} // namespace vyr::platform
