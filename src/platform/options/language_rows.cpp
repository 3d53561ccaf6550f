// The language, and for those who like it mixed: text, voices and films in languages of their own.
#include "formats/text/translations.h"
#include "platform/data/language.h"
#include "platform/options/option_rows.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace vyr::platform {

namespace lang = formats::lang;
using render::tr;

namespace {

// An empty value means "Same". A language that lacks this part is left out, unless the value
// already names it, so that the row can show what is stored.
void mixChoice(Ui& ui, const SDL_FRect& rect, const char* label, std::string& value,
               bool lang::Availability::* has) {
    constexpr std::array kShort{"EN", "FR", "DE", "ES", "RU PS1", "RU PC", "RU AI"};
    // The two lists run side by side: the place picked in texts is looked up in values, so both
    // must grow together.
    std::vector<std::string> texts{tr("Same")}, values{""};
    for (const lang::Id id : lang::kAll) {
        if (!(lang::availability(id, languageSources()).*has) && lang::code(id) != value) continue;
        // Indexed by the id's number, so the short names must keep the order of lang::Id and cover
        // each id in kAll.
        texts.emplace_back(kShort[static_cast<std::size_t>(id)]);
        values.push_back(lang::code(id));
    }
    const auto at = std::ranges::find(values, value);
    // A code that no entry has is shown as "Same", yet stays in the setting until the player picks
    // something.
    int index = at == values.end() ? 0 : static_cast<int>(at - values.begin());
    if (ui.choice(rect, tr(label), index, texts)) value = values[static_cast<std::size_t>(index)];
}

// Russian has three texts to choose from.
void russianTextRow(Ui& ui, Settings& settings, const RowAt& row) {
    const lang::Sources& sources = languageSources();
    const auto text = lang::fromCode(settings.textLanguage());
    // Without a Russian text language, or without the RussianPc text, the row stays blank.
    if (!text || !lang::isRussian(*text) || !lang::availability(lang::Id::RussianPc, sources).text) return;
    const bool translated = !sources.translation.textDir.empty();
    int index = static_cast<int>(lang::ruTextFromCode(settings.russianText).value_or(lang::RuText::Fixes));
    // The entries must stand in the order of lang::RuText, as the index is cast from it and back
    // to it.
    if (ui.choice(
            row(3), tr("Russian text"), index,
            {tr(translated ? "Pavrel" : "Pavrel (not found)"),
             tr(translated && !sources.ruFixesDir.empty() ? "Pavrel + fixes" : "Pavrel + fixes (not found)"),
             tr(sources.ownRuText.empty() ? "Corvane (not found)" : "Corvane")}))
        settings.russianText = lang::ruTextCode(static_cast<lang::RuText>(index));
}

} // namespace

int languageOptionRows(Ui& ui, Settings& settings, const RowAt& row) {
    const lang::Sources& sources = languageSources();
    std::vector<std::string> names;
    std::vector<lang::Id> offered;
    int index = 0;
    for (const lang::Id id : lang::kAll) {
        const lang::Availability has = lang::availability(id, sources);
        const bool chosen = lang::code(id) == settings.language;
        if (!has.text && !has.voices && !has.cutscenes && !chosen) continue;
        // Taken before the push, so it is the place that this language is about to get.
        if (chosen) index = static_cast<int>(offered.size());
        offered.push_back(id);
        names.push_back(languageName(id, true));
    }
    if (ui.choice(row(0), tr("Language"), index, names)) {
        settings.language = lang::code(offered[static_cast<std::size_t>(index)]);
        // A new main language puts the three parts back to "Same".
        settings.languageText = settings.languageVoices = settings.languageMovies = "";
    }
    mixChoice(ui, leftPart(row(1)), "Text", settings.languageText, &lang::Availability::text);
    mixChoice(ui, rightPart(row(1)), "Voices", settings.languageVoices, &lang::Availability::voices);
    const SDL_FRect films = leftPart(row(2)), rest = rightPart(row(2));
    mixChoice(ui, films, "Cutscenes", settings.languageMovies, &lang::Availability::cutscenes);
    ui.describe(films, tr("The language of the story videos. Same = the language chosen above."));

    if (const auto language = lang::fromCode(settings.language)) {
        const std::string missing = lang::availability(*language, sources).reason;
        const std::string note =
            missing.empty() ? tr("Advanced: mix text, voices, cutscenes") : std::string(tr(missing.c_str()));
        // The fit is measured with the margin at the full label scale, then the text is cut with
        // the margin at the scale found.
        const float s = ui.scaleWithin(note, rest.w - 12 * ui.labelScale, ui.labelScale);
        ui.text(ui.ellipsize(note, rest.w - 12 * s, s), rest.x + 6 * s,
                rest.y + (rest.h - ui.textHeight(s)) / 2, missing.empty() ? theme::kDim : theme::kBad, s);
    }
    russianTextRow(ui, settings, row);
    // The fourth row counts even when the Russian one is not drawn, so what follows keeps its
    // place.
    return 4;
}

} // namespace vyr::platform
