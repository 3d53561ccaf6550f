/*
 * Fills the options pages by asking the caller for the rectangle of each numbered row and passing
 * a pointer to a Settings member on to settingRow, which finds the words and values for it. The
 * graphics page of a running game is driven by tables instead: the graphics mode picks one of
 * three, drawCell draws its halves, and the picture adjustments follow below with their row
 * numbers shifted. The returned row counts let a caller stack one set under another, so they must
 * match the highest row used.
 */
#include "platform/options/option_rows.h"

#include "render/text/translate.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <format>

namespace vyr::platform {

using render::tr;
using render::trf;

std::vector<std::string> trList(std::initializer_list<const char*> texts) {
    std::vector<std::string> list;
    for (const char* text : texts) list.emplace_back(tr(text));
    return list;
}

// The halves leave a gap of 8 pixels if both get the same share. A row 400 wide split at 0.5 gives
// a left part of 196 and a right part that starts at 204 and is 196 wide.
SDL_FRect leftPart(const SDL_FRect& row, float share) {
    return {row.x, row.y, std::floor(row.w * share) - 4, row.h};
}
SDL_FRect rightPart(const SDL_FRect& row, float share) {
    const float at = std::floor(row.w * share) + 4;
    return {row.x + at, row.y, row.w - at, row.h};
}

// The value is the place in the list of texts, counted from 0, so their order is part of what the
// setting means.
void choiceRow(Ui& ui, const SDL_FRect& rect, const char* label, int& value,
               std::initializer_list<const char*> texts) {
    ui.choice(rect, tr(label), value, trList(texts));
}
void switchRow(Ui& ui, const SDL_FRect& rect, const char* label, bool& value, const char* off,
               const char* on) {
    // The choice works on an index, so the switch goes through an int: 0 is the off text, 1 the on
    // text.
    int index = value;
    if (ui.choice(rect, tr(label), index, trList({off, on}))) value = index == 1;
}

int optionsTabStrip(Ui& ui, int current, const RowAt& tab) {
    constexpr std::array kTabs{"General", "Controls", "Game rules", "Graphics"};
    // Kept because the loop changes the Ui's own flag for each tab, and what is drawn afterwards
    // needs the old one.
    const bool bold = ui.bold;
    int clicked = -1;
    for (int i = 0; i < 4; ++i) {
        ui.bold = i == current;
        const ButtonStyle style = i == current ? ButtonStyle::Emphasised : ButtonStyle::Normal;
        if (ui.button(tab(i), tr(kTabs[static_cast<std::size_t>(i)]), style, true, 0.9f)) clicked = i;
    }
    ui.bold = bold;
    return clicked;
}

int generalGameRows(Ui& ui, Settings& settings, const RowAt& row) {
    // The label tells the resulting ticks per second, while the slider's own text is the raw
    // setting.
    ui.slider(row(0), trf("Game speed (%d ticks/s)", Settings::gameTicksPerSecond(settings.gameSpeed)),
              settings.gameSpeed, Settings::kMinGameSpeed, Settings::kMaxGameSpeed,
              std::to_string(settings.gameSpeed));
    settingRow(ui, settings, leftPart(row(1)), &Settings::announcer);
    settingRow(ui, settings, rightPart(row(1)), &Settings::perfOverlay);
    settingRow(ui, settings, row(2), &Settings::autoSave);
    return 3;
}

int controlsOptionRows(Ui& ui, Settings& settings, const RowAt& row) {
    // Both halves of the row must use this share: 400 pixels split into 216 on the left and 176 on
    // the right, from 224 on.
    constexpr float kWideShare = 0.55f;
    settingRow(ui, settings, leftPart(row(0)), &Settings::controls);
    settingRow(ui, settings, rightPart(row(0)), &Settings::attackMove);
    ui.slider(row(1), tr(rowOf(&Settings::scrollRate).label), settings.scrollRate, Settings::kMinScrollRate,
              Settings::kMaxScrollRate, std::to_string(settings.scrollRate));
    settingRow(ui, settings, row(2), &Settings::scrollDevice);
    // With these controls rightDragKeepsSelection is not offered, so tacticalPause takes its whole
    // row, and shiftAddsGroup gets a row at the end.
    const bool modern = settings.controls == 1;
    settingRow(ui, settings, modern ? row(3) : leftPart(row(3), kWideShare), &Settings::tacticalPause);
    if (!modern) settingRow(ui, settings, rightPart(row(3), kWideShare), &Settings::rightDragKeepsSelection);
    settingRow(ui, settings, leftPart(row(4)), &Settings::smoothMotion);
    settingRow(ui, settings, rightPart(row(4)), &Settings::smoothCamera);
    settingRow(ui, settings, leftPart(row(5)), &Settings::productionQueue);
    settingRow(ui, settings, rightPart(row(5)), &Settings::rallyPoints);
    settingRow(ui, settings, leftPart(row(6)), &Settings::upgradeReminder);
    settingRow(ui, settings, rightPart(row(6)), &Settings::cursorSize);
    settingRow(ui, settings, row(7), &Settings::minimapWithoutRadar);
    if (modern) settingRow(ui, settings, row(8), &Settings::shiftAddsGroup);
    // Nine rows either way: without the modern controls the last one stays blank, and the page
    // keeps its height.
    return 9;
}

int rulesOptionRows(Ui& ui, Settings& settings, const RowAt& row) {
    settingRow(ui, settings, row(0), &Settings::unitMovement);
    // The row number decides the place on the page, not the order of the calls: unitLimit stands
    // above orderLimit.
    settingRow(ui, settings, row(2), &Settings::orderLimit);
    settingRow(ui, settings, row(1), &Settings::unitLimit);
    settingRow(ui, settings, row(3), &Settings::starportRetry);
    settingRow(ui, settings, row(4), &Settings::buildTopRow);
    settingRow(ui, settings, row(5), &Settings::cheats);
    settingRow(ui, settings, row(6), &Settings::modernAi);
    return 7;
}

// --- Graphics of a running game ----------------------------------------------------------------------------

namespace {

using ChoiceRow = void (*)(Ui& ui, Settings& settings, const SDL_FRect& rect);

// One half of a row, or all of it: a setting, or a function that draws one.
struct Cell {
    // A filled cell has one of draw, flag and number; drawCell looks for them in the order draw,
    // number, flag.
    ChoiceRow draw = nullptr;
    bool Settings::* flag = nullptr;
    int Settings::* number = nullptr;
    const char* label = nullptr; // in place of the setting's own
    // Only looked at for a flag. The cell keeps just the address, so the pack must live as long as
    // the tables do.
    const OptionalPack* pack = nullptr;

    constexpr Cell() = default;
    // The constructors are implicit on purpose of the tables, which can then name a function or a
    // member of Settings directly.
    constexpr Cell(ChoiceRow function) : draw(function) {}
    constexpr Cell(bool Settings::* field, const OptionalPack* needs = nullptr) : flag(field), pack(needs) {}
    constexpr Cell(int Settings::* field, const char* name = nullptr) : number(field), label(name) {}
    constexpr bool empty() const { return !draw && !flag && !number; }
};
// Named constants rather than temporaries, because a Cell points to its pack.
constexpr OptionalPack kModels = OptionalPack::ReimaginedModels, kPhotos = OptionalPack::PhotoTerrain;

struct Row {
    Cell left, right{}; // no right one: the left takes the whole row
};
using S = Settings;
constexpr Cell kHealth(&S::healthBars, "Health");

// One table for each graphics mode. Adding or moving a Row is enough to change the page, since the
// row count is taken from the table's size.
constexpr std::array kOriginalRows{Row{resolutionOrScale}, Row{renderChoice, &S::shroudLook},
                                   Row{artChoice, &S::effects}, Row{kHealth, &S::shroud}};
constexpr std::array kEnhancedRows{Row{resolutionOrScale},
                                   Row{renderChoice, &S::shroudLook},
                                   Row{artChoice, &S::effects},
                                   Row{kHealth, &S::shroud},
                                   Row{&S::panelTransparency, &S::terrain2d},
                                   Row{&S::timeOfDay, &S::lighting},
                                   Row{&S::classicView},
                                   Row{&S::touchLayout, &S::phoneUiSize},
                                   Row{&S::effectsIntensity, &S::vehicleWrecks},
                                   Row{&S::dustHaze, &S::sandDrift},
                                   Row{&S::wildlife, &S::infantryScale},
                                   Row{&S::stormLightning}};
constexpr std::array k3dRows{Row{resolutionOrScale},
                             Row{renderChoice, &S::shadows3d},
                             Row{artChoice, &S::effects},
                             Row{kHealth, &S::shroud},
                             Row{&S::panelTransparency, &S::terrain3d},
                             Row{&S::timeOfDay, &S::lighting},
                             Row{&S::classicView, Cell(&S::reimagined, &kModels)},
                             Row{&S::touchLayout, &S::phoneUiSize},
                             Row{&S::effectsIntensity, groundDetailChoice},
                             Row{&S::dustHaze, &S::groundDust},
                             Row{&S::aerialHaze, surroundChoice},
                             Row{&S::naturalGrade, &S::vehicleWrecks},
                             Row{Cell(&S::photoTerrain, &kPhotos), &S::ambientOcclusion},
                             Row{&S::sandDrift, &S::wildlife},
                             Row{&S::infantryScale, infantry3dChoice},
                             Row{&S::shroudLook, &S::stormLightning},
                             Row{&S::tiltWithZoom}};

// For a flag that depends on a pack the order matters: the note goes before the toggle, the hint
// after it, with the toggle's label.
void drawCell(Ui& ui, Settings& settings, const SDL_FRect& rect, const Cell& cell) {
    if (cell.draw) return cell.draw(ui, settings, rect);
    if (cell.number) return settingRow(ui, settings, rect, cell.number, cell.label);
    if (cell.pack) packToggleNote(ui, *cell.pack);
    settingRow(ui, settings, rect, cell.flag);
    if (cell.pack) packHint(ui, rect, tr(rowOf(cell.flag).label), *cell.pack, true);
}

} // namespace

int inGameGraphicsRows(Ui& ui, Settings& settings, const RowAt& row) {
    // The rows write into the settings as they are drawn, so the values are copied first to find
    // out at the end whether one changed.
    const Settings::PresetValues before = settings.presetValues();
    const bool original = settings.graphics == Settings::kOriginalLook;
    // Picked once, before a row can change the mode: a click on renderChoice swaps the table at
    // the next call, not halfway down the page. A mode that is neither original nor enhanced gets
    // the 3D rows.
    const std::span<const Row> rows = original ? std::span<const Row>(kOriginalRows)
                                      : settings.graphics == Settings::kEnhancedLook
                                          ? std::span<const Row>(kEnhancedRows)
                                          : std::span<const Row>(k3dRows);
    const int count = static_cast<int>(rows.size());
    for (int i = 0; i < count; ++i) {
        const Row& cells = rows[static_cast<std::size_t>(i)];
        const bool whole = cells.right.empty();
        // The storm's lightning stands alone in its half.
        const bool half = !whole || cells.left.flag == &S::stormLightning;
        drawCell(ui, settings, half ? leftPart(row(i)) : row(i), cells.left);
        if (!whole) drawCell(ui, settings, rightPart(row(i)), cells.right);
    }
    // The adjustments count their rows from 0, so they are moved below the table: after the 12
    // enhanced rows their row 0 is the page's row 12, and 17 is returned.
    const int adjust = original ? 0 : displayAdjustRows(ui, settings, [&](int i) { return row(count + i); });
    // Compared only after the adjustments too have been drawn, so that both groups of rows are
    // covered.
    if (settings.presetValues() != before) settings.graphicsPreset = Settings::GraphicsPreset::Custom;
    return count + adjust;
}

int displayAdjustRows(Ui& ui, Settings& settings, const RowAt& row) {
    // Only positive numbers need a sign added: 12 becomes "+12", while -5 and 0 stay as they are.
    const auto signedText = [](int value) { return std::format("{}{}", value > 0 ? "+" : "", value); };
    // The label and the limits come from the setting's row; only the text of the value differs
    // between the sliders.
    const auto slider = [&](int place, int Settings::* field, const std::string& value) {
        const SettingRow& setting = rowOf(field);
        ui.slider(row(place), tr(setting.label), settings.*field, setting.lowest, setting.highest, value);
    };
    slider(0, &S::brightness, signedText(settings.brightness));
    slider(1, &S::contrast, signedText(settings.contrast));
    // Gamma is stored in hundredths, so 120 reads "1.20" and 100 leaves the picture alone.
    slider(2, &S::gamma, std::format("{:.2f}", settings.gamma / 100.0));
    slider(3, &S::saturation, signedText(settings.saturation));

    const SDL_FRect r = row(4);
    const float s = ui.labelScale, half = std::floor(r.w / 2) - 4;
    const char* label = tr("Reset picture");
    // Wide enough for the label and its padding, but from 60 to 100 percent of the half. In a row
    // of 408 the half is 200, so the button is 120 to 200 wide.
    const float width = std::min(std::max(ui.textWidth(label, s) + 20 * s, 0.6f * half), half);
    // The button is enabled only away from the neutral values, which are the same ones that the
    // reset below writes.
    const bool changed = settings.brightness != 0 || settings.contrast != 0 || settings.gamma != 100 ||
                         settings.saturation != 0;
    if (ui.button({r.x, r.y, width, r.h}, label, ButtonStyle::Normal, changed)) {
        settings.brightness = settings.contrast = settings.saturation = 0;
        settings.gamma = 100;
    }
    if (settings.graphics == Settings::kOriginalLook) {
        ui.text(tr("Enhanced / 3D only"), r.x + r.w - 4, r.y + (r.h - ui.textHeight(s)) / 2, theme::kDim, s,
                Align::Right);
        return 5;
    }
    // Greys from black to white, a gap, and four colours: what the adjustments do to a picture.
    constexpr std::array<Colour, 17> kStrip{0xff000000, 0xff080808, 0xff101010, 0xff1c1c1c, 0xff2c2c2c,
                                            0xff404040, 0xff5c5c5c, 0xff7c7c7c, 0xffa0a0a0, 0xffc4c4c4,
                                            0xffe4e4e4, 0xffffffff, 0,          0xff68a8d6, 0xff2028c8,
                                            0xff3ca030, 0xffc84828};
    // The strip shares out what the button leaves free. The zero entry takes a slot like the
    // others but is not filled, which makes the gap before the colours.
    const float left = r.x + width + 8, slot = (r.x + r.w - left) / static_cast<float>(kStrip.size());
    for (std::size_t i = 0; i < kStrip.size(); ++i)
        if (kStrip[i])
            ui.fill({std::floor(left + static_cast<float>(i) * slot), r.y + 2, std::ceil(slot) - 1, r.h - 4},
                    kStrip[i]);
    return 5;
}

} // namespace vyr::platform
