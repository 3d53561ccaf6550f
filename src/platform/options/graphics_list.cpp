// Every picture setting in one list with headings, and the settings of the display.
#include "platform/base/window_mode.h"
#include "platform/options/active_display.h"
#include "platform/options/option_rows.h"

#include <algorithm>
#include <array>

namespace vyr::platform {

using render::tr;

// Returns the height used with the gap below it, which the caller adds to its own position. The
// title stands at the lower edge, just above the dividing line, and the note shares its line at
// the right.
float optionHeader(Ui& ui, const OptionListLayout& layout, float y, const char* title, const char* note) {
    const SDL_FRect r = layout.rowRect(y, layout.headerHeight);
    const float s = ui.labelScale, top = r.y + r.h - ui.textHeight(s) - 3;
    ui.text(tr(title), r.x + 4, top, theme::kAccent, s);
    if (note) ui.text(tr(note), r.x + r.w - 4, top, theme::kDim, s, Align::Right);
    ui.fill({r.x, r.y + r.h - 1, r.w, 1}, 0x8c346696);
    return layout.headerHeight + layout.rowGap;
}

namespace {

// Lays out rows from top to bottom: y_ is where the next one goes, and every row or header moves
// it on, so the order of calls is the order on the screen. It also notes which picture option the
// player points at or has in focus. It holds references to the Ui, settings and layout, which must
// outlive it, and a fresh one is made for each drawing, so nothing pointed at lingers.
class List {
public:
    List(Ui& ui, Settings& settings, const OptionListLayout& layout, float y)
        : ui_(ui), settings_(settings), layout_(layout), y_(y) {}

    void header(const char* title, const char* note) { y_ += optionHeader(ui_, layout_, y_, title, note); }
    SDL_FRect row(float share = 1) {
        // The share shrinks the row but not the gap: with a height of 40 and a gap of 4, a share
        // of 0.8 gives a row of 32 and moves y_ by 36.
        const SDL_FRect rect = layout_.rowRect(y_, layout_.rowHeight * share);
        y_ += layout_.rowHeight * share + layout_.rowGap;
        return rect;
    }
    // Beside one another, or below where their labels would be cut.
    struct Pair {
        SDL_FRect left, right;
    };
    // Uses one row or two, depending on the width: at a label scale of 1.5, a row narrower than
    // 570 is given whole to the left widget and the right one gets the next row. Callers must
    // therefore not assume a height.
    Pair pair() {
        const SDL_FRect whole = row();
        if (whole.w < 380 * ui_.labelScale) return {whole, row()};
        return {leftPart(whole), rightPart(whole)};
    }
    template<class Value> void one(const SDL_FRect& rect, Value Settings::* field) {
        settingRow(ui_, settings_, rect, field);
    }
    template<class Left, class Right> void two(Left Settings::* left, Right Settings::* right) {
        const Pair r = pair();
        one(r.left, left);
        one(r.right, right);
    }
    // Draws a widget and remembers whether the player points at it.
    template<class Draw> void probed(PictureOption option, const Draw& draw) {
        // Widget ids are taken to follow widgetCount, so those handed out during draw() belong to
        // this option: if the count goes from 12 to 13, id 12 is ours. The callback should draw
        // the option's widgets and no others.
        const int first = ui_.widgetCount;
        draw();
        const auto ours = [&](int id) { return id >= first && id < ui_.widgetCount; };
        if (ours(ui_.hotId)) pointed_ = {option, ui_.hotSide};
        if (ours(ui_.focus)) focused_ = option;
    }
    template<class Value> void probed(PictureOption option, Value Settings::* field, const SDL_FRect& rect) {
        probed(option, [&] { one(rect, field); });
    }
    void packToggle(const SDL_FRect& rect, bool Settings::* field, OptionalPack pack,
                    const char* label = nullptr) {
        // The note has to be set before the toggle is drawn and the hint added after it. The hint
        // leaves out its own row note, since the toggle already carries one.
        packToggleNote(ui_, pack);
        settingRow(ui_, settings_, rect, field, label);
        packHint(ui_, rect, tr(label ? label : rowOf(field).label), pack, true);
    }

    void draw(SDL_Window* window);
    float y() const { return y_; }
    // Pointing wins over focus. Focus knows no side of the widget, so it reports side 1.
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
        // A copy, because entries are changed below and the shared row must stay whole. It relies
        // on the 3D look being the last value: that one is dropped, and the entry before it stands
        // in while the 3D look is chosen.
        SettingRow modes = rowOf(&Settings::graphics);
        if (!models) {
            modes.values.pop_back();
            // The 3D look stays chosen for when its models are back, and is drawn as the one before it.
            if (settings_.graphics == Settings::k3dLook) modes.values.back().value = Settings::k3dLook;
        }
        settingRow(ui_, settings_, row(), modes);
    });
    header("Terrain", note);
    probed(PictureOption::Terrain, &Settings::terrain2d, row());

    if (layout_.openArtPack && !redesignArtPackInstalled()) {
        // Taken before header() moves y_, so that the button lies in the same strip as the
        // heading.
        const SDL_FRect r = layout_.rowRect(y_, layout_.headerHeight);
        header("Art", nullptr);
        const char* label = tr("Get the art pack");
        // Measured at the same 0.85 that the button is drawn with, plus some padding; half the row
        // is the limit, so that the heading keeps its room.
        const float s = ui_.labelScale, width = std::min(ui_.textWidth(label, s * 0.85f) + 16 * s, r.w / 2);
        if (ui_.button({r.x + r.w - width, r.y + 1, width, r.h - 3}, label, ButtonStyle::Emphasised, true,
                       0.85f))
            layout_.openArtPack();
    } else {
        header("Art", note);
    }
    probed(PictureOption::Art, [&] { artChoice(ui_, settings_, row()); });

    header("Effects", note);
    Pair r = pair();
    probed(PictureOption::Effects, &Settings::effects, r.left);
    one(r.right, &Settings::effectsIntensity);
    two(&Settings::vehicleAnimation, &Settings::smoothDriving);
    two(&Settings::vehicleWrecks, &Settings::wildlife);
    two(&Settings::dustHaze, &Settings::sandDrift);

    header("Lighting", note);
    r = pair();
    probed(PictureOption::TimeOfDay, &Settings::timeOfDay, r.left);
    probed(PictureOption::Lighting, &Settings::lighting, r.right);
}

void List::qualityToInterface(const char* note) {
    header("Quality", note);
    Pair r = pair();
    probed(PictureOption::Quality, [&] {
        constexpr int kHigh = 2, kCustom = 3;
        const int before = static_cast<int>(settings_.quality());
        int level = before;
        if (!ui_.choice(r.left, tr("Quality"), level, trList({"Low", "Medium", "High", "Custom"}))) return;
        // Turns a step onto Custom into a step past it, so the choice goes round: from Low
        // backwards it lands on High, and from High forwards on Low.
        if (level == kCustom) level = before == 0 ? kHigh : 0; // other settings lead to it, no click does
        settings_.applyQuality(static_cast<Settings::Quality>(level));
    });
    probed(PictureOption::AntiAliasing, &Settings::msaa, r.right);
    r = pair();
    probed(PictureOption::TextureFiltering, &Settings::aniso, r.left);
    one(r.right, &Settings::resolution3d);

    header("Shroud", note);
    r = pair();
    probed(PictureOption::Shroud, &Settings::shroud, r.left);
    one(r.right, &Settings::shroudLook);
    one(row(), &Settings::stormLightning);

    header("Interface", note);
    probed(PictureOption::PanelTransparency, &Settings::panelTransparency, row());
    probed(PictureOption::HealthBars, &Settings::healthBars, row());
    one(row(), &Settings::groupNumbers);
    one(row(), &Settings::infantryScale);
}

void List::threeD() {
    // A missing model pack is the more pressing reason, so its note replaces this one.
    const char* note = settings_.graphics == Settings::k3dLook ? nullptr : "3D only";
    header("3D", Settings::modelPackInstalled() ? note : kNeedsModels);
    probed(PictureOption::Terrain3d, &Settings::terrain3d, row());
    const Pair r = pair();
    probed(PictureOption::SunShadows, &Settings::shadows3d, r.left);
    probed(PictureOption::Models3d, [&] {
        // The stored number is the index itself, 0 or 1. The second label only tells whether an
        // image path is set, not whether that image can be read.
        choiceRow(ui_, r.right, rowOf(&Settings::models3d).label, settings_.models3d,
                  {"New (art pack)", settings_.ps1Image.empty() ? "PS1 (no disc)" : "PS1 (disc)"});
    });
    // Read after the row above, so the line appears in the same frame as the choice and pushes the
    // rows below down. The infantry row depends on the same value.
    if (settings_.models3d == 1) {
        const SDL_FRect line = row(0.8f);
        const float s = ui_.labelScale;
        ui_.text(tr("PS1 models: fixed camera, no turning (made for one view)"), line.x + line.w - 4,
                 line.y + (line.h - ui_.textHeight(s)) / 2, theme::kDim, s, Align::Right);
    }
    infantry3dChoice(ui_, settings_, row());
    packToggle(row(), &Settings::reimagined, OptionalPack::ReimaginedModels,
               "Reimagined look (experimental)");
    groundDetailChoice(ui_, settings_, row());
    two(&Settings::groundDust, &Settings::aerialHaze);
    surroundChoice(ui_, settings_, row());
    one(row(), &Settings::tiltWithZoom);
    one(row(), &Settings::naturalGrade);
    const Pair last = pair();
    packToggle(last.left, &Settings::photoTerrain, OptionalPack::PhotoTerrain);
    one(last.right, &Settings::ambientOcclusion);
    one(row(), &Settings::buildingPlacement);
}

void List::draw(SDL_Window* window) {
    // Picked before the mode row is drawn, so after a change of mode these headings follow one
    // frame later.
    const char* note = settings_.graphics == Settings::kOriginalLook ? "Enhanced / 3D only" : nullptr;
    modeToLighting(note);
    qualityToInterface(note);
    threeD();
    header("Display", "Not part of a preset");
    // The display rows are drawn by a List of their own that starts at y_; adding the returned
    // height lets this one go on below them.
    y_ += displayOptionList(ui_, settings_, layout_, y_, window);
    header("Classic view", note);
    one(row(), &Settings::classicView);
}

} // namespace

float graphicsOptionList(Ui& ui, Settings& settings, const OptionListLayout& layout, float y,
                         SDL_Window* window, PictureProbe* probe) {
    // Rows write straight into the settings, so a change is found by comparing the preset's values
    // before and after drawing. Any difference turns the preset into Custom; settings outside
    // presetValues() leave it alone.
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
    List::Pair r = list.pair();
    // The row overwrites the setting, so the old value is kept to switch the window only when it
    // flips. Without a window, only the setting changes.
    const bool fullscreen = settings.fullscreen;
    list.one(r.left, &Settings::fullscreen);
    if (settings.fullscreen != fullscreen && window) window_mode::setFullscreen(window, settings.fullscreen);
    renderChoice(ui, settings, r.right);
    list.one(list.row(), &Settings::fullscreenScale);
    list.two(&Settings::touchLayout, &Settings::phoneUiSize);
    list.one(list.row(), &Settings::vsync);
    list.one(list.row(), &Settings::fpsLimit);
    r = list.pair();
    list.one(r.left, &Settings::hdr);
    const ActiveDisplay& display = ActiveDisplay::get();
    // Compared with what was wanted at the start, not with what was reached: if the output was
    // asked for but did not become active, the row says plain On and does not ask for another
    // restart.
    switchRow(ui, r.right,
              settings.hdrOutput == display.hdrOutputWanted ? rowOf(&Settings::hdrOutput).label
                                                            : "Restart to apply",
              settings.hdrOutput, "Off", display.hdrOutput ? "On (active)" : "On");
    // The rows that follow are placed by number and do not move the list: with a height of 40 and
    // a gap of 4, row 2 lies 88 below top. The height returned is therefore worked out from the
    // number of rows and not from list.y().
    const float top = list.y(), step = layout.rowHeight + layout.rowGap;
    const int rows = displayAdjustRows(ui, settings, [&](int i) {
        return layout.rowRect(top + static_cast<float>(i) * step, layout.rowHeight);
    });
    return top + static_cast<float>(rows) * step - y;
}

} // namespace vyr::platform
