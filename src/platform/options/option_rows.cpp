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

SDL_FRect leftPart(const SDL_FRect& row, float share) {
    return {row.x, row.y, std::floor(row.w * share) - 4, row.h};
}
SDL_FRect rightPart(const SDL_FRect& row, float share) {
    const float at = std::floor(row.w * share) + 4;
    return {row.x + at, row.y, row.w - at, row.h};
}

void choiceRow(Ui& ui, const SDL_FRect& rect, const char* label, int& value,
               std::initializer_list<const char*> texts) {
    ui.choice(rect, tr(label), value, trList(texts));
}
void switchRow(Ui& ui, const SDL_FRect& rect, const char* label, bool& value, const char* off,
               const char* on) {
    int index = value;
    if (ui.choice(rect, tr(label), index, trList({off, on}))) value = index == 1;
}

int optionsTabStrip(Ui& ui, int current, const RowAt& tab) {
    constexpr std::array kTabs{"General", "Controls", "Game rules", "Graphics"};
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
    constexpr std::array kMinutes{0, 5, 10, 15};
    ui.slider(row(0), trf("Game speed (%d ticks/s)", Settings::gameTicksPerSecond(settings.gameSpeed)),
              settings.gameSpeed, Settings::kMinGameSpeed, Settings::kMaxGameSpeed,
              std::to_string(settings.gameSpeed));
    switchRow(ui, leftPart(row(1)), "Announcer", settings.announcer, "Original", "Modern");
    ui.toggle(rightPart(row(1)), tr("Frame time"), settings.perfOverlay);
    const auto* stored = std::ranges::find(kMinutes, settings.autoSave);
    int index = stored == kMinutes.end() ? 0 : static_cast<int>(stored - kMinutes.begin());
    if (ui.choice(row(2), tr("Auto save"), index, trList({"Off", "5 min", "10 min", "15 min"})))
        settings.autoSave = kMinutes[static_cast<std::size_t>(index)];
    return 3;
}

int controlsOptionRows(Ui& ui, Settings& settings, const RowAt& row) {
    constexpr std::array kSizes{"auto", "100", "150", "200", "300"};
    constexpr float kWideShare = 0.56f;
    choiceRow(ui, leftPart(row(0)), "Mouse controls", settings.controls, {"Original", "Modern"});
    ui.toggle(rightPart(row(0)), tr("Attack-move (A)"), settings.attackMove);
    ui.slider(row(1), tr("Scroll speed"), settings.scrollRate, Settings::kMinScrollRate,
              Settings::kMaxScrollRate, std::to_string(settings.scrollRate));
    choiceRow(ui, row(2), "Scroll wheel / trackpad", settings.scrollDevice, {"Auto", "Trackpad", "Mouse"});
    const bool modern = settings.controls == 1;
    ui.toggle(modern ? row(3) : leftPart(row(3), kWideShare), tr("Tactical pause (Space)"),
              settings.tacticalPause);
    if (!modern)
        ui.toggle(rightPart(row(3), kWideShare), tr("Drag keeps selection"),
                  settings.rightDragKeepsSelection);
    ui.toggle(leftPart(row(4)), tr("Smooth unit motion"), settings.smoothMotion);
    ui.toggle(rightPart(row(4)), tr("Smooth camera"), settings.smoothCamera);
    choiceRow(ui, leftPart(row(5)), "Production queue", settings.productionQueue, {"Original", "Extended"});
    ui.toggle(rightPart(row(5)), tr("Factory rally points"), settings.rallyPoints);
    ui.toggle(leftPart(row(6)), tr("Upgrade reminder"), settings.upgradeReminder);
    const auto* size = std::ranges::find(kSizes, settings.cursorSize);
    int index = size == kSizes.end() ? 0 : static_cast<int>(size - kSizes.begin());
    if (ui.choice(rightPart(row(6)), tr("Cursor size"), index,
                  trList({"Auto", "100%", "150%", "200%", "300%"})))
        settings.cursorSize = kSizes[static_cast<std::size_t>(index)];
    choiceRow(ui, row(7), "Minimap without radar", settings.minimapWithoutRadar,
              {"Auto", "Original", "Navigate"});
    if (modern) ui.toggle(row(8), tr("Shift + group key adds the group"), settings.shiftAddsGroup);
    return 9;
}

int rulesOptionRows(Ui& ui, Settings& settings, const RowAt& row) {
    switchRow(ui, row(0), "Unit movement (new games)", settings.unitMovement, "Original", "Modern");
    switchRow(ui, row(2), "Order limit", settings.orderLimit, "Original", "Unlimited");
    switchRow(ui, row(1), "Unit limit (new games)", settings.unitLimit, "Original", "Unlimited");
    ui.toggle(row(3), tr("Starport: retry blocked deliveries"), settings.starportRetry);
    ui.toggle(row(4), tr("Build on the top row of the map"), settings.buildTopRow);
    ui.toggle(row(5), tr("Cheats"), settings.cheats);
    switchRow(ui, row(6), "AI (new games)", settings.modernAi, "Original", "Modern");
    return 7;
}

// --- Graphics of a running game ----------------------------------------------------------------------------

namespace {

// One half of a row, or all of it: a choice, or a switch with its label.
struct Cell {
    ChoiceRow choice = nullptr;
    const char* label = nullptr;
    bool Settings::* value = nullptr;
    const OptionalPack* pack = nullptr;
};
constexpr OptionalPack kModels = OptionalPack::ReimaginedModels, kPhotos = OptionalPack::PhotoTerrain;

constexpr Cell toggle(const char* label, bool Settings::* value, const OptionalPack* pack = nullptr) {
    return {nullptr, label, value, pack};
}
void health(Ui& ui, Settings& settings, const SDL_FRect& rect) {
    healthChoice(ui, settings, rect, "Health");
}

struct Row {
    Cell left, right; // no right one: the left takes the whole row
};

constexpr std::array kOriginalRows{Row{{resolutionOrScale}, {}}, Row{{renderChoice}, {shroudLookChoice}},
                                   Row{{artChoice}, {effectsChoice}}, Row{{health}, {shroudChoice}}};
constexpr std::array kEnhancedRows{
    Row{{resolutionOrScale}, {}},
    Row{{renderChoice}, {shroudLookChoice}},
    Row{{artChoice}, {effectsChoice}},
    Row{{health}, {shroudChoice}},
    Row{{panelChoice}, {terrain2dChoice}},
    Row{{timeOfDayChoice}, {lightingChoice}},
    Row{{classicViewChoice}, {}},
    Row{{touchLayoutChoice}, {phoneUiSizeChoice}},
    Row{{effectsIntensityChoice}, toggle("Vehicle wrecks", &Settings::vehicleWrecks)},
    Row{toggle("Dust haze", &Settings::dustHaze), toggle("Sand drift", &Settings::sandDrift)},
    Row{toggle("Wildlife", &Settings::wildlife), {infantrySizeChoice}},
    Row{toggle("Storm lightning", &Settings::stormLightning), {}}};
constexpr std::array k3dRows{
    Row{{resolutionOrScale}, {}},
    Row{{renderChoice}, toggle("Sun shadows", &Settings::shadows3d)},
    Row{{artChoice}, {effectsChoice}},
    Row{{health}, {shroudChoice}},
    Row{{panelChoice}, {terrain3dChoice}},
    Row{{timeOfDayChoice}, {lightingChoice}},
    Row{{classicViewChoice}, toggle("Reimagined (experimental)", &Settings::reimagined, &kModels)},
    Row{{touchLayoutChoice}, {phoneUiSizeChoice}},
    Row{{effectsIntensityChoice}, {groundDetailChoice}},
    Row{toggle("Dust haze", &Settings::dustHaze), toggle("Ground dust", &Settings::groundDust)},
    Row{toggle("Aerial haze", &Settings::aerialHaze), {surroundChoice}},
    Row{toggle("Realistic grade", &Settings::naturalGrade),
        toggle("Vehicle wrecks", &Settings::vehicleWrecks)},
    Row{toggle("Photo terrain", &Settings::photoTerrain, &kPhotos),
        toggle("Ambient occlusion", &Settings::ambientOcclusion)},
    Row{toggle("Sand drift", &Settings::sandDrift), toggle("Wildlife", &Settings::wildlife)},
    Row{{infantrySizeChoice}, {infantry3dChoice}},
    Row{{shroudLookChoice}, toggle("Storm lightning", &Settings::stormLightning)},
    Row{toggle("Tilt with zoom", &Settings::tiltWithZoom), {}}};

void drawCell(Ui& ui, Settings& settings, const SDL_FRect& rect, const Cell& cell) {
    if (cell.choice) return cell.choice(ui, settings, rect);
    if (cell.pack) packToggleNote(ui, *cell.pack);
    ui.toggle(rect, tr(cell.label), settings.*cell.value);
    if (cell.pack) packHint(ui, rect, tr(cell.label), *cell.pack, true);
}

} // namespace

int inGameGraphicsRows(Ui& ui, Settings& settings, const RowAt& row) {
    const Settings::PresetValues before = settings.presetValues();
    const bool original = settings.graphics == Settings::kOriginalLook;
    const std::span<const Row> rows = original ? std::span<const Row>(kOriginalRows)
                                      : settings.graphics == Settings::kEnhancedLook
                                          ? std::span<const Row>(kEnhancedRows)
                                          : std::span<const Row>(k3dRows);
    const int count = static_cast<int>(rows.size());
    for (int i = 0; i < count; ++i) {
        const Row& cells = rows[static_cast<std::size_t>(i)];
        const bool whole = !cells.right.choice && !cells.right.label;
        // The storm's lightning stands alone in its half.
        const bool half = !whole || (cells.left.value == &Settings::stormLightning);
        drawCell(ui, settings, half ? leftPart(row(i)) : row(i), cells.left);
        if (!whole) drawCell(ui, settings, rightPart(row(i)), cells.right);
    }
    const int adjust = original ? 0 : displayAdjustRows(ui, settings, [&](int i) { return row(count + i); });
    if (settings.presetValues() != before) settings.graphicsPreset = Settings::GraphicsPreset::Custom;
    return count + adjust;
}

int displayAdjustRows(Ui& ui, Settings& settings, const RowAt& row) {
    const auto signedText = [](int value) { return std::format("{}{}", value > 0 ? "+" : "", value); };
    ui.slider(row(0), tr("Brightness"), settings.brightness, -50, 50, signedText(settings.brightness));
    ui.slider(row(1), tr("Contrast"), settings.contrast, -50, 50, signedText(settings.contrast));
    ui.slider(row(2), tr("Gamma"), settings.gamma, 80, 140, std::format("{:.2f}", settings.gamma / 100.0));
    ui.slider(row(3), tr("Saturation"), settings.saturation, -50, 50, signedText(settings.saturation));

    const SDL_FRect r = row(4);
    const float s = ui.labelScale, half = std::floor(r.w / 2) - 4;
    const char* label = tr("Reset picture");
    const float width = std::min(std::max(ui.textWidth(label, s) + 20 * s, 0.6f * half), half);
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
    const float left = r.x + width + 8, slot = (r.x + r.w - left) / static_cast<float>(kStrip.size());
    for (std::size_t i = 0; i < kStrip.size(); ++i)
        if (kStrip[i])
            ui.fill({std::floor(left + static_cast<float>(i) * slot), r.y + 2, std::ceil(slot) - 1, r.h - 4},
                    kStrip[i]);
    return 5;
}

} // namespace vyr::platform
