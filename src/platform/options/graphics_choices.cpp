// Graphics settings, one row each.
#include "platform/options/active_display.h"
#include "platform/options/option_rows.h"
#include "render/sprites/art_pack.h"
#include "render/text/translate.h"
#include "render3d/models/model_library.h"
#include "render3d/scenery/ground_clutter.h"
#include "render3d/terrain/photo_terrain.h"

#include <SDL3/SDL_timer.h>

#include <algorithm>
#include <array>

namespace vyr::platform {

using render::ArtPack;
using render::tr;

namespace {

// A choice among texts that are stored as they are.
void chooseText(Ui& ui, const SDL_FRect& rect, const char* label, std::string& value,
                const std::vector<std::string>& values, std::string (*labelOf)(const std::string&)) {
    // Only the labels are translated. What is written back is the entry of values, so the stored
    // text does not depend on the language.
    std::vector<std::string> texts;
    for (const std::string& entry : values) texts.emplace_back(tr(labelOf(entry).c_str()));
    // A stored text that is not in the list shows as the first entry, but stays stored until the
    // player makes a choice.
    const auto at = std::ranges::find(values, value);
    int index = at == values.end() ? 0 : static_cast<int>(at - values.begin());
    if (ui.choice(rect, tr(label), index, texts)) value = values[static_cast<std::size_t>(index)];
}

// Below 0 the installed packs decide; 0 stands for not installed and anything above for installed.
int gRedesignOverride = -1;

} // namespace

// A row without values is a switch and must have its flag set; one with values is a list, where
// placeOf finds the current entry and choose stores the new one. A null label means the row's own.
void settingRow(Ui& ui, Settings& settings, const SDL_FRect& rect, const SettingRow& row, const char* label) {
    label = tr(label ? label : row.label);
    if (row.values.empty()) {
        ui.toggle(rect, label, settings.*row.flag);
        return;
    }
    std::vector<std::string> texts;
    for (const SettingRow::Value& value : row.values) texts.emplace_back(tr(value.label));
    int index = static_cast<int>(row.placeOf(settings));
    if (ui.choice(rect, label, index, texts)) row.choose(settings, static_cast<std::size_t>(index));
}

// Two settings share one place, and the look decides which is shown. The hidden one keeps its
// value.
void resolutionOrScale(Ui& ui, Settings& settings, const SDL_FRect& rect) {
    if (settings.graphics == Settings::kOriginalLook)
        chooseText(ui, rect, "Resolution", settings.resolution, Settings::resolutionChoices(),
                   Settings::resolutionLabel);
    else
        chooseText(ui, rect, "UI scale", settings.uiScale, Settings::uiScaleChoices(),
                   Settings::uiScaleLabel);
}

void renderChoice(Ui& ui, Settings& settings, const SDL_FRect& rect) {
    // Compares the setting with what this run started with, so the label asks for a restart only
    // while the two differ, and choosing the old value again brings the normal label back.
    const bool active = settings.fullPixelDensity() == ActiveDisplay::get().fullResolution;
    settingRow(ui, settings, rect, &Settings::renderResolution, active ? nullptr : "Restart to apply");
}
void groundDetailChoice(Ui& ui, Settings& settings, const SDL_FRect& rect) {
    settingRow(ui, settings, rect, &Settings::groundDetail);
    packHint(ui, rect, tr("Ground detail"), OptionalPack::GroundClutter, false);
}

void surroundChoice(Ui& ui, Settings& settings, const SDL_FRect& rect) {
    // Two switches shown as one choice: off is 0, near is 1 + 0 and full is 1 + 1. While the first
    // is off, the second is not looked at.
    int index = settings.mapSurroundings ? 1 + settings.mapSurroundingsFull : 0;
    if (!ui.choice(rect, tr(rowOf(&Settings::mapSurroundings).label), index, trList({"Off", "Near", "Full"})))
        return;
    // Both are written each time, so choosing Off clears the full setting too.
    settings.mapSurroundings = index != 0;
    settings.mapSurroundingsFull = index == 2;
}

void infantry3dChoice(Ui& ui, Settings& settings, const SDL_FRect& rect) {
    // With this choice of models there is just one kind of infantry. The row shows it through a
    // throwaway index, so infantry3d keeps its value for when other models are chosen.
    if (int only = 0; settings.models3d == 1)
        ui.choice(rect, tr("Infantry"), only, trList({"Sprites (PS1)"}));
    else
        settingRow(ui, settings, rect, &Settings::infantry3d);
}

void artChoice(Ui& ui, Settings& settings, const SDL_FRect& rect) {
    static std::vector<std::string> packs;
    static std::int32_t generation = -1;
    // The exchange stores the new generation and gives back the old one, so the packs are listed
    // again only after a change. The start value -1 makes the first call list them.
    if (std::exchange(generation, ArtPack::generation()) != ArtPack::generation())
        packs = ArtPack::available();

    // From here on, values and texts must grow together, as one index serves both.
    std::vector<std::string> values{"original", "upscaled"};
    std::vector<std::string> texts = trList({"Original", "Upscaled"});
    if (!redesignArtPackInstalled()) texts[0] = tr("Original (no art pack)");
    values.insert(values.end(), packs.begin(), packs.end());
    texts.insert(texts.end(), packs.begin(), packs.end());
    // A chosen pack that is gone gets an entry of its own, so the search below always finds
    // something and the setting is not replaced unasked. With packs a and b and the setting c, c
    // becomes entry 4, shown as missing.
    if (!std::ranges::contains(values, settings.artPack)) {
        values.push_back(settings.artPack);
        texts.push_back(settings.artPack + " " + tr("(missing)"));
    }
    int index = static_cast<int>(std::ranges::find(values, settings.artPack) - values.begin());
    if (ui.choice(rect, tr("Art"), index, texts)) settings.artPack = values[static_cast<std::size_t>(index)];
}

// --- Downloads ---------------------------------------------------------------------------------------------

// Rows ask in every frame, so the folders are looked into every two seconds only.
bool packMissing(OptionalPack pack) {
    struct Known {
        bool missing = false;
        std::uint64_t until = 0; // ms
    };
    // One entry for each OptionalPack, indexed by its value; at() throws for a pack beyond the
    // three. As until starts at 0, the first call always looks.
    static std::array<Known, 3> all;
    Known& known = all.at(static_cast<std::size_t>(pack));
    const std::uint64_t now = SDL_GetTicks();
    // An answer found at 5000 ms holds up to 6999, so a pack installed meanwhile may go unnoticed
    // for that long.
    if (now < known.until) return known.missing;
    // The last branch takes every other pack, so a new OptionalPack needs a branch here. An empty
    // path means that the pack is missing.
    const std::string folder = pack == OptionalPack::GroundClutter ? render3d::GroundClutter::packDir()
                               : pack == OptionalPack::PhotoTerrain
                                   ? render3d::PhotoTerrain::packDir()
                                   : render3d::ModelLibrary::packPath("models-reimagined");
    known = {folder.empty(), now + 2000};
    return known.missing;
}

// Sets the note but does not clear it, and has to run before the toggle is drawn, as in
// List::packToggle.
void packToggleNote(Ui& ui, OptionalPack pack) {
    if (packMissing(pack)) ui.toggleNote = tr("(no pack)");
}

void packHint(Ui& ui, const SDL_FRect& rect, const std::string& label, OptionalPack pack, bool noRowNote) {
    // Must stand in the order of the OptionalPack values, which index it.
    constexpr std::array kHints{"Needs the ground clutter art pack: Options > Art pack.",
                                "Needs the photo terrain art pack: Options > Art pack.",
                                "Its new models need the Reimagined models art pack: Options > Art pack."};
    if (!packMissing(pack)) return;
    // Toggles pass noRowNote because packToggleNote has already marked them.
    if (!noRowNote) ui.rowNote(rect, label, tr("(pack not installed)"));
    ui.extendDescription(rect, tr(kHints[static_cast<std::size_t>(pack)]));
}

bool redesignArtPackInstalled() {
    static std::int32_t generation = -1;
    static bool any = false;
    // Comes before the cached answer, so an override takes effect at once and lifting it needs no
    // new search.
    if (gRedesignOverride >= 0) return gRedesignOverride != 0;
    if (std::exchange(generation, ArtPack::generation()) != ArtPack::generation())
        any = std::ranges::any_of(ArtPack::available(), [](const std::string& name) {
            // A pack counts by what ArtPack says of it or by how its name begins; either is
            // enough.
            return ArtPack::isRedesign(name) || name.starts_with("corvane-redesign");
        });
    return any;
}

void overrideRedesignArtPackInstalled(int value) {
    gRedesignOverride = value;
}

} // namespace vyr::platform
