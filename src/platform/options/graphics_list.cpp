// Every picture setting in one list with headings, and the settings of the display.
#include "platform/base/window_mode.h"
#include "platform/options/active_display.h"
#include "platform/options/option_rows.h"

#include <algorithm>
#include <array>

namespace vyr::platform {

using render::tr;

float optionHeader(Ui& ui, const OptionListLayout& layout, float y, const char* title, const char* note) {
    const SDL_FRect r = layout.rowRect(y, layout.headerHeight);
    const float s = ui.labelScale, top = r.y + r.h - ui.textHeight(s) - 3;
    ui.text(tr(title), r.x + 4, top, theme::kAccent, s);
    if (note) ui.text(tr(note), r.x + r.w - 4, top, theme::kDim, s, Align::Right);
    ui.fill({r.x, r.y + r.h - 1, r.w, 1}, 0x8c346696);
    return layout.headerHeight + layout.rowGap;
}

namespace {

// A choice among numbers: the greatest that the setting reaches is shown.
template<std::size_t kCount>
void atLeastRow(Ui& ui, const SDL_FRect& rect, const char* label, int& value,
                const std::array<int, kCount>& values, std::initializer_list<const char*> texts) {
    int index = static_cast<int>(kCount) - 1;
    while (index > 0 && value < values[static_cast<std::size_t>(index)]) --index;
    if (ui.choice(rect, tr(label), index, trList(texts))) value = values[static_cast<std::size_t>(index)];
}

// A choice among numbers: another number shows as the first.
template<std::size_t kCount>
void exactRow(Ui& ui, const SDL_FRect& rect, const char* label, int& value,
              const std::array<int, kCount>& values, std::initializer_list<const char*> texts) {
    const auto* stored = std::ranges::find(values, value);
    int index = stored == values.end() ? 0 : static_cast<int>(stored - values.begin());
    if (ui.choice(rect, tr(label), index, trList(texts))) value = values[static_cast<std::size_t>(index)];
}

class List {
public:
    List(Ui& ui, Settings& settings, const OptionListLayout& layout, float y)
        : ui_(ui), settings_(settings), layout_(layout), y_(y) {}

    void header(const char* title, const char* note) { y_ += optionHeader(ui_, layout_, y_, title, note); }
    SDL_FRect row(float share = 1) {
        const SDL_FRect rect = layout_.rowRect(y_, layout_.rowHeight * share);
        y_ += layout_.rowHeight * share + layout_.rowGap;
        return rect;
    }
    void toggles(const char* left, bool& leftValue, const char* right, bool& rightValue) {
        const SDL_FRect r = row();
        ui_.toggle(leftPart(r), tr(left), leftValue);
        ui_.toggle(rightPart(r), tr(right), rightValue);
    }
    // Draws a widget and remembers whether the player points at it.
    template<class Draw> void probed(PictureOption option, const Draw& draw) {
        const int first = ui_.widgetCount;
        draw();
        const auto ours = [&](int id) { return id >= first && id < ui_.widgetCount; };
        if (ours(ui_.hotId)) pointed_ = {option, ui_.hotSide};
        if (ours(ui_.focus)) focused_ = option;
    }
    void probed(PictureOption option, ChoiceRow choice, const SDL_FRect& rect) {
        probed(option, [&] { choice(ui_, settings_, rect); });
    }
    void packToggle(const SDL_FRect& rect, const char* label, bool& value, OptionalPack pack) {
        packToggleNote(ui_, pack);
        ui_.toggle(rect, tr(label), value);
        packHint(ui_, rect, tr(label), pack, true);
    }

    void draw(SDL_Window* window);
    float y() const { return y_; }
    PictureProbe probe() const {
        return pointed_.option != PictureOption::None ? pointed_ : PictureProbe{focused_, 1};
    }

private:
    void modeToLighting(const char* note);
    void qualityToInterface(const char* note);
    void threeD();

    Ui& ui_;
    Settings& settings_;
    const OptionListLayout& layout_;
    float y_;
    PictureProbe pointed_;
    PictureOption focused_ = PictureOption::None;
};

constexpr const char* kNeedsModels = "needs the Corvane 3D art pack";

void List::modeToLighting(const char* note) {
    const bool models = Settings::modelPackInstalled();
    header("Mode", models ? nullptr : kNeedsModels);
    probed(PictureOption::GraphicsMode, [&] {
        std::vector<std::string> modes = trList({"Original", "Enhanced"});
        if (models) modes.emplace_back(tr("3D"));
        int index = std::clamp(settings_.graphics, 0, static_cast<int>(modes.size()) - 1);
        if (ui_.choice(row(), tr("Graphics mode"), index, modes)) settings_.graphics = index;
    });
    header("Terrain", note);
    probed(PictureOption::Terrain, terrain2dChoice, row());

    if (layout_.openArtPack && !redesignArtPackInstalled()) {
        const SDL_FRect r = layout_.rowRect(y_, layout_.headerHeight);
        header("Art", nullptr);
        const char* label = tr("Get the art pack");
        const float s = ui_.labelScale, width = std::min(ui_.textWidth(label, s * 0.85f) + 16 * s, r.w / 2);
        if (ui_.button({r.x + r.w - width, r.y + 1, width, r.h - 3}, label, ButtonStyle::Emphasised, true,
                       0.85f))
            layout_.openArtPack();
    } else {
        header("Art", note);
    }
    probed(PictureOption::Art, artChoice, row());

    header("Effects", note);
    SDL_FRect r = row();
    probed(PictureOption::Effects, effectsChoice, leftPart(r));
    effectsIntensityChoice(ui_, settings_, rightPart(r));
    r = row();
    choiceRow(ui_, leftPart(r), "Vehicle animation", settings_.vehicleAnimation, {"Original", "Modern"});
    ui_.toggle(rightPart(r), tr("Smooth driving"), settings_.smoothDriving);
    toggles("Vehicle wrecks", settings_.vehicleWrecks, "Wildlife", settings_.wildlife);
    toggles("Dust haze", settings_.dustHaze, "Sand drift", settings_.sandDrift);

    header("Lighting", note);
    r = row();
    probed(PictureOption::TimeOfDay, timeOfDayChoice, leftPart(r));
    probed(PictureOption::Lighting, lightingChoice, rightPart(r));
}

void List::qualityToInterface(const char* note) {
    header("Quality", note);
    SDL_FRect r = row();
    probed(PictureOption::Quality, [&] {
        int level = static_cast<int>(settings_.quality());
        if (ui_.choice(leftPart(r), tr("Quality"), level, trList({"Low", "Medium", "High", "Custom"})))
            settings_.applyQuality(static_cast<Settings::Quality>(level));
    });
    probed(PictureOption::AntiAliasing, [&] {
        atLeastRow(ui_, rightPart(r), "Anti-aliasing (3D)", settings_.msaa, std::array{1, 2, 4},
                   {"Off", "2x", "4x"});
    });
    r = row();
    probed(PictureOption::TextureFiltering, [&] {
        atLeastRow(ui_, leftPart(r), "Texture filtering (3D)", settings_.aniso, std::array{1, 4, 16},
                   {"Off", "4x", "16x"});
    });
    exactRow(ui_, rightPart(r), "3D resolution", settings_.resolution3d, std::array{0, 100, 75, 50},
             {"Auto", "100%", "75%", "50%"});

    header("Shroud", note);
    r = row();
    probed(PictureOption::Shroud, shroudChoice, leftPart(r));
    shroudLookChoice(ui_, settings_, rightPart(r));
    ui_.toggle(row(), tr("Storm lightning"), settings_.stormLightning);

    header("Interface", note);
    probed(PictureOption::PanelTransparency, panelChoice, row());
    probed(PictureOption::HealthBars, [&] { healthChoice(ui_, settings_, row(), "Health bars"); });
    choiceRow(ui_, row(), "Group numbers", settings_.groupNumbers, {"Off", "Selected", "Always"});
    infantrySizeChoice(ui_, settings_, row());
}

void List::threeD() {
    const char* note = settings_.graphics == Settings::k3dLook ? nullptr : "3D only";
    header("3D", Settings::modelPackInstalled() ? note : kNeedsModels);
    probed(PictureOption::Terrain3d, terrain3dChoice, row());
    const SDL_FRect r = row();
    probed(PictureOption::SunShadows,
           [&] { ui_.toggle(leftPart(r), tr("Sun shadows"), settings_.shadows3d); });
    probed(PictureOption::Models3d, [&] {
        choiceRow(ui_, rightPart(r), "3D models", settings_.models3d,
                  {"New (art pack)", settings_.ps1Image.empty() ? "PS1 (no disc)" : "PS1 (disc)"});
    });
    if (settings_.models3d == 1) {
        const SDL_FRect line = row(0.8f);
        const float s = ui_.labelScale;
        ui_.text(tr("PS1 models: fixed camera, no turning (made for one view)"), line.x + line.w - 4,
                 line.y + (line.h - ui_.textHeight(s)) / 2, theme::kDim, s, Align::Right);
    }
    infantry3dChoice(ui_, settings_, row());
    packToggle(row(), "Reimagined look (experimental)", settings_.reimagined, OptionalPack::ReimaginedModels);
    groundDetailChoice(ui_, settings_, row());
    toggles("Ground dust", settings_.groundDust, "Aerial haze", settings_.aerialHaze);
    surroundChoice(ui_, settings_, row());
    ui_.toggle(row(), tr("Tilt with zoom"), settings_.tiltWithZoom);
    ui_.toggle(row(), tr("Realistic grade"), settings_.naturalGrade);
    const SDL_FRect last = row();
    packToggle(leftPart(last), "Photo terrain", settings_.photoTerrain, OptionalPack::PhotoTerrain);
    ui_.toggle(rightPart(last), tr("Ambient occlusion"), settings_.ambientOcclusion);
    choiceRow(ui_, row(), "Building placement", settings_.buildingPlacement,
              {"Rise from rock", "Drop-in", "Assemble"});
}

void List::draw(SDL_Window* window) {
    const char* note = settings_.graphics == Settings::kOriginalLook ? "Enhanced / 3D only" : nullptr;
    modeToLighting(note);
    qualityToInterface(note);
    threeD();
    header("Display", "Not part of a preset");
    y_ += displayOptionList(ui_, settings_, layout_, y_, window);
    header("Classic view", note);
    classicViewChoice(ui_, settings_, row());
}

} // namespace

float graphicsOptionList(Ui& ui, Settings& settings, const OptionListLayout& layout, float y,
                         SDL_Window* window, PictureProbe* probe) {
    const Settings::PresetValues before = settings.presetValues();
    List list(ui, settings, layout, y);
    list.draw(window);
    if (probe) *probe = list.probe();
    if (settings.presetValues() != before) settings.graphicsPreset = Settings::GraphicsPreset::Custom;
    return list.y() - y;
}

float displayOptionList(Ui& ui, Settings& settings, const OptionListLayout& layout, float y,
                        SDL_Window* window) {
    List list(ui, settings, layout, y);
    resolutionOrScale(ui, settings, list.row());
    SDL_FRect r = list.row();
    if (ui.toggle(leftPart(r), tr("Fullscreen"), settings.fullscreen) && window)
        window_mode::setFullscreen(window, settings.fullscreen);
    renderChoice(ui, settings, rightPart(r));
    exactRow(ui, list.row(), "Resolution (fullscreen)", settings.fullscreenScale, Settings::kFullscreenScales,
             {"Desktop (default)", "75%", "67%", "50%"});
    r = list.row();
    touchLayoutChoice(ui, settings, leftPart(r));
    phoneUiSizeChoice(ui, settings, rightPart(r));
    r = list.row();
    choiceRow(ui, leftPart(r), "VSync", settings.vsync, {"On", "Off", "Adaptive"});
    exactRow(ui, rightPart(r), "Frame rate limit", settings.fpsLimit,
             std::array{-1, 30, 60, 120, 144, 240, 0},
             {"Display refresh", "30", "60", "120", "144", "240", "Unlimited"});
    r = list.row();
    ui.toggle(leftPart(r), tr("HDR rendering"), settings.hdr);
    const ActiveDisplay& display = ActiveDisplay::get();
    switchRow(ui, rightPart(r),
              settings.hdrOutput == display.hdrOutputWanted ? "HDR display" : "Restart to apply",
              settings.hdrOutput, "Off", display.hdrOutput ? "On (active)" : "On");
    const float top = list.y(), step = layout.rowHeight + layout.rowGap;
    const int rows = displayAdjustRows(ui, settings, [&](int i) {
        return layout.rowRect(top + static_cast<float>(i) * step, layout.rowHeight);
    });
    return top + static_cast<float>(rows) * step - y;
}

} // namespace vyr::platform
