// The settings page and the choice of a language.
#include "formats/text/translations.h"
#include "platform/base/window_mode.h"
#include "platform/classic/original_menus.h"
#include "platform/classic/program_pages.h"
#include "platform/data/language.h"

#include <algorithm>
#include <array>

namespace vyr::platform {

namespace lang = formats::lang;
using render::tr;

// Must fit the list that programPage makes: 232 less 8 is 224, and an arrow 16 wide and 6 of
// margin leave 202 for the text.
static constexpr float kLanguageWidth = 200; // of a row in the list of languages

// Fills the boxes from the settings. The way back is settingsEvent, which stores just the one box
// that was clicked.
void OriginalMenus::enterSettings(UilState& state) const {
    state.checks["fullscreen"] = settings.fullscreen;
    state.checks["smoothMotion"] = settings.smoothMotion;
    state.checks["modernMouse"] = settings.controls == 1;
    state.checks["cutscenes"] = settings.cutscenes;
}

void OriginalMenus::settingsEvent(const UilEvents& events, UilState& state) {
    // checkBox has already stored the new value when it reports the name, so this is the state
    // after the click. A name that matches none of the four changes no setting.
    const bool on = state.checks[events.toggled];
    if (events.toggled == "fullscreen") {
        settings.fullscreen = on;
        // The only one of the four that is also carried out here; the others are just stored.
        window_mode::setFullscreen(SDL_GetRenderWindow(renderer), on);
    } else if (events.toggled == "smoothMotion") {
        settings.smoothMotion = on;
    } else if (events.toggled == "modernMouse") {
        // The flag becomes 0 or 1, and enterSettings ticks the box for 1.
        settings.controls = on;
    } else if (events.toggled == "cutscenes") {
        settings.cutscenes = on;
    }
}

// The two buttons that lead to pages in the player's language.
void OriginalMenus::labelPictureButtons(UilOverrides& changes) {
    // A preset outside 0 to 4 takes the nearest label instead of reading past the table.
    const int preset = std::clamp(static_cast<int>(settings.activePreset()), 0, 4);
    const char* look = Settings::kPresetLabels[static_cast<std::size_t>(preset)];
    changes.texts["graphics"] = ui.ellipsize(render::trf("%s: %s", tr("Graphics"), tr(look)), 133, 1);
    // 74 leaves 3 at each side of the buttons that settingsPage makes 80 wide.
    changes.texts["artPack"] = ui.ellipsize(render::trOf("Button", "Art pack"), 74, 1);
}

// The texts are matched by the names settingsPage gives its widgets. Hiding goes by name as well,
// so the boxes copied from "8bit" stay visible while it disappears.
void OriginalMenus::settingsOverrides(UilOverrides& changes) {
    // The older game's colour depths say nothing any more.
    changes.hidden.insert({"8bit", "8bitText", "16bit", "16bitText"});
    const auto label = [&](const char* widget, const std::string& text, float width) {
        changes.texts[widget] = ui.ellipsize(text, width, 1);
    };
    label("fullscreenText", tr("Fullscreen"), 130);
    label("smoothMotionText", tr("Smooth unit motion"), 130);
    label("modernMouseText", tr("Modern mouse"), 130);
    label("cutscenesText", tr("Cutscenes"), 130);
    changes.texts["resolution"] = resolutionLabel(74);
    label("gameSettings", originalUi.text("GameSettings"), 74);
    label("language", tr("Language"), 74);
    label("dataFolder", tr("Data Folder"), 74);
}

// To the next look. All but the original one have pages of their own, which go on from there.
void OriginalMenus::cycleGraphics() {
    using Preset = Settings::GraphicsPreset;
    // With the model pack the order is Original, Enhanced, ThreeD, ThreeDClassic and back to
    // Original. Without it the button goes back and forth between the first two, and a preset not
    // listed leads to Original.
    const bool models = Settings::modelPackInstalled();
    Preset next = Preset::Original;
    switch (settings.activePreset()) {
    case Preset::Original: next = Preset::Enhanced; break;
    case Preset::Enhanced: next = models ? Preset::ThreeD : Preset::Original; break;
    case Preset::ThreeD: next = models ? Preset::ThreeDClassic : Preset::Original; break;
    default: break;
    }
    settings.applyPreset(next);
    // Asked after the preset is applied, so it is the new look that decides whether these pages
    // are left.
    if (settings.graphics != Settings::kOriginalLook) action_.kind = Kind::Graphics;
}

// --- Languages ---------------------------------------------------------------------------------------------

void OriginalMenus::enterLanguages(UilState& state) {
    // Rows are added in the order of lang::kAll, one for each, and the other methods use the row
    // number as an index into it. The list therefore has to be empty on entry, and sorting or
    // leaving out a row would select the wrong language.
    UilList& list = state.lists["langList"];
    list.selected = 0;
    for (const lang::Id id : lang::kAll) {
        const lang::Availability has = lang::availability(id, languageSources());
        // Read before the row is added, when the number of rows is still this row's index. If no
        // code matches the setting, the first row stays selected.
        if (lang::code(id) == settings.language) list.selected = static_cast<int>(list.rows.size());
        const std::string name = languageName(id);
        const bool fits = ui.textWidth(name, 1) <= kLanguageWidth; // it also stands whole beside the list
        list.rows.push_back(fits ? name : languageName(id, true));
        list.dimmed.push_back(!has.text && !has.voices && !has.cutscenes);
    }
    describeLanguage(state);
}

// What is installed for the selected language, and where the rest is looked for.
void OriginalMenus::describeLanguage(UilState& state) {
    // Starts from a new list each time, so no lines of the language selected before remain.
    UilList& info = state.lists["langInfo"] = {};
    info.selectable = false;
    const int row = state.lists["langList"].selected;
    // A selection outside the languages leaves the right list empty and languageHas_ as it was.
    if (row < 0 || row >= std::ssize(lang::kAll)) return;
    const lang::Id id = lang::kAll[static_cast<std::size_t>(row)];
    const lang::Sources& sources = languageSources();
    // Kept in a member because languageOverrides and applyLanguageRow decide by it whether the
    // language can be chosen. It describes the selected row only if this runs after each change of
    // the selection.
    languageHas_ = lang::availability(id, sources);

    const auto add = [&](const std::string& text, bool dimmed = false) { addLines(info, text, 326, dimmed); };
    const auto has = [&](const char* what, bool installed) {
        add(tr(what) + std::string(tr(installed ? "yes" : "no (English)")), !installed);
    };
    const auto found = [](const std::string& path, const char* none) {
        return path.empty() ? tr(none) : path;
    };
    add(languageName(id));
    add("");
    has("Text and fonts: ", languageHas_.text);
    has("Voices: ", languageHas_.voices);
    has("Cutscenes: ", languageHas_.cutscenes);
    if (!languageHas_.reason.empty()) {
        add("");
        add(tr(languageHas_.reason.c_str()), true);
    }
    add("");
    // These lines are for every Russian language; the two checks after them each add a line for a
    // single one.
    if (lang::isRussian(id)) {
        add(tr("Translation folder: ") + found(sources.translation.root, "none (Data Folder page)"), true);
        add(tr("Russian text (button below): ") + std::string(tr(settings.russianText.c_str())) + "; " +
                tr("fixes") + " " + found(sources.ruFixesDir, "none found (artpacks/lang/ru-fixes)") + "; " +
                tr("Corvane text ") +
                (sources.ownRuText.empty() ? render::trOf("Corvane text", "none found") : sources.ownRuText) +
                tr(" (needs the Pavrel fonts here; else English)"),
            true);
    }
    if (id == lang::Id::RussianPs1)
        add(tr("PS1 disc image: ") + found(sources.ps1Image, "none (Data Folder page)"), true);
    if (id == lang::Id::RussianAi)
        add(tr("AI voices: ") +
                (!sources.aiVoicesDir.empty()
                     ? sources.aiVoicesDir
                     : tr("none at ") + defaultAiVoicesDir() + tr(" (download: Options > Art pack)")) +
                "; " + tr("missing lines play in English"),
            true);
    add(tr("Text, voices and cutscenes can be mixed in the Enhanced Options (Advanced)."), true);
}

void OriginalMenus::languageOverrides(UilOverrides& changes) {
    static constexpr std::array kRussianTexts{"Pavrel", "Fixes", "Corvane"};
    changes.texts["title"] = tr("LANGUAGE");
    changes.texts["select"] = tr("Select");
    // A code that cannot be read counts as Fixes, here and in cycleRussianText, so the caption and
    // the next step start from the same value.
    const auto text = lang::ruTextFromCode(settings.russianText).value_or(lang::RuText::Fixes);
    // The enumerator's value is the index, so the captions have to keep the order of lang::RuText.
    changes.texts["ruText"] = tr(kRussianTexts[static_cast<std::size_t>(text)]);
    // Depends on the text of RussianPc whichever Russian row is selected: without it the button is
    // visible but disabled. For other languages it is hidden altogether.
    if (!lang::availability(lang::Id::RussianPc, languageSources()).text) changes.disabled.insert("ruText");
    const int row = selectedRow(pages::kLanguage, "langList", lang::kAll.size());
    if (row < 0 || !lang::isRussian(lang::kAll[static_cast<std::size_t>(row)]))
        changes.hidden.insert("ruText");
    if (row < 0 || !(languageHas_.text || languageHas_.voices || languageHas_.cutscenes))
        changes.disabled.insert("select");
}

// The program loads its texts anew when it sees the changed settings.
void OriginalMenus::applyLanguageRow() {
    const int row = selectedRow(pages::kLanguage, "langList", lang::kAll.size());
    // The same condition that disables "select", so a call that does not come from the button
    // cannot choose a language with nothing installed either.
    if (row < 0 || !(languageHas_.text || languageHas_.voices || languageHas_.cutscenes)) return;
    settings.language = lang::code(lang::kAll[static_cast<std::size_t>(row)]);
    settings.languageText = settings.languageVoices = settings.languageMovies = "";
    back();
}

void OriginalMenus::cycleRussianText() {
    // Goes from Translation to Fixes to Own and round again. An unreadable setting counts as Fixes
    // and so moves on to Own.
    const auto text = lang::ruTextFromCode(settings.russianText).value_or(lang::RuText::Fixes);
    settings.russianText = lang::ruTextCode(text == lang::RuText::Translation ? lang::RuText::Fixes
                                            : text == lang::RuText::Fixes     ? lang::RuText::Own
                                                                              : lang::RuText::Translation);
}

} // namespace vyr::platform
