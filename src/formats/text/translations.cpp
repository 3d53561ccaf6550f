/*
 * Finds the files of each language on disk and decides which of them the game uses for text,
 * voices and cutscenes. scanTranslation and the find functions search folders; their results are
 * handed in through Sources. availability tells from Sources what a language can offer and why
 * something is lacking, and resolve turns the player's selection into concrete paths. The three
 * choices are resolved independently, so text, voices and cutscenes may be in different languages.
 * A missing optional file shows as an empty path.
 */
#include "formats/text/translations.h"

#include "formats/data/files.h"
#include "formats/data/names.h"
#include "formats/text/text_tools.h"

#include <algorithm>
#include <filesystem>
#include <format>
#include <system_error>

namespace vyr::formats::lang {

namespace fs = std::filesystem;

namespace {

constexpr int kDeepestFolder = 4; // below a translation folder

// A file that happens to bear the name counts as no folder, so the result is either a real folder
// or empty.
std::string subDir(const std::string& folder, const std::string& name) {
    std::string found = findFileNoCase(folder, name);
    return isFolder(found) ? found : std::string();
}

// A regular file with something in it whose name ends so and has more than the ending.
bool hasFileEndingIn(const std::string& folder, std::string_view ending) {
    std::error_code error;
    // The error_code forms keep a missing or unreadable folder from throwing; the loop just ends
    // and the answer is false.
    for (fs::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error)) {
        const std::string name = entry->path().filename().string();
        // Kept apart from the loop's error, so that one unreadable file doesn't end the search.
        // file_size returns a huge number on failure, which passes the test for more than 0, so
        // the error is checked after it.
        std::error_code unreadable;
        if (name.size() > ending.size() && endsWithNoCase(name, ending) &&
            entry->is_regular_file(unreadable) && entry->file_size(unreadable) > 0 && !unreadable)
            return true;
    }
    return false;
}

// Directory order is unspecified; sorting makes scan pick the same folder on every machine when
// several would do.
std::vector<std::string> sortedSubfolders(const std::string& folder) {
    std::vector<std::string> folders;
    std::error_code error;
    for (fs::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error))
        if (isFolder(entry->path())) folders.push_back(entry->path().string());
    std::ranges::sort(folders);
    return folders;
}

// Goes depth first and keeps the first match for each of the three parts, testing a folder before
// those inside it. The parts may come from different branches. The root has depth 0, so folders up
// to four levels below it are examined.
void scan(const std::string& folder, int depth, Translation& found) {
    const std::string name = fs::path(folder).filename().string();
    // The text folder is the one that holds both Ui_data with Text.uib and font.fnt; either alone
    // isn't enough.
    if (found.textDir.empty() && !findFileNoCase(subDir(folder, "Ui_data"), "Text.uib").empty() &&
        !findFileNoCase(folder, "font.fnt").empty())
        found.textDir = folder;
    if (found.voicesDir.empty() && sameNoCase(name, "gamesfx") && hasFileEndingIn(folder, ".aud"))
        found.voicesDir = folder;
    if (found.moviesDir.empty() && sameNoCase(name, "movies") && hasFileEndingIn(folder, ".vqa"))
        found.moviesDir = folder;
    if (depth == kDeepestFolder) return;
    for (const std::string& subfolder : sortedSubfolders(folder)) {
        // Tested before each subfolder, so the walk stops as soon as all three parts are known.
        if (!found.textDir.empty() && !found.voicesDir.empty() && !found.moviesDir.empty()) return;
        scan(subfolder, depth + 1, found);
    }
}

// Expects that a text folder or an own text file exists, which resolve ensures through
// availability. ruText stays what was chosen, while ruTextUsed tells what is really loaded.
void resolveRussianText(const Sources& sources, Resolved& result) {
    const std::string& textDir = sources.translation.textDir;
    const std::string translated = findFileNoCase(subDir(textDir, "Ui_data"), "Text.uib");
    result.font = findFileNoCase(textDir, "font.fnt");
    result.fontColours = findFileNoCase(textDir, "fontcol.fnt");
    result.fontBin = findFileNoCase(subDir(textDir, "Bin"), "Font.bin");
    // Both the font and its .bin are needed; resolve refuses Russian text in the original look
    // when this is false.
    result.fontsCyrillic = !result.font.empty() && !result.fontBin.empty();

    // The own file serves when it was chosen, and also when the translation has no Text.uib,
    // whatever was chosen.
    if ((result.ruText == RuText::Own || translated.empty()) && !sources.ownRuText.empty()) {
        result.ruTextUsed = RuText::Own;
        result.ownTextFile = sources.ownRuText;
    } else {
        // Choosing Own without such a file ends here as Fixes: the translated Text.uib is loaded
        // and the fixes file, if found, is named beside it.
        result.ruTextUsed =
            result.ruText == RuText::Translation && !translated.empty() ? RuText::Translation : RuText::Fixes;
        result.textFile = translated;
        if (result.ruTextUsed == RuText::Fixes && !translated.empty())
            result.fixesFile = findFileNoCase(sources.ruFixesDir, "Text.uib");
    }
    result.uiSprites = findFileNoCase(sources.dataDir, "UI_RUS.R16");
}

// Only the text file is known to exist at this point; fonts and sprites may be missing and then
// stay empty.
void resolveWesternText(const Sources& sources, Resolved& result) {
    const std::string shortName = info(result.text).shortName;
    result.textFile = fenwrightText(sources.dataDir, result.text);
    result.font = findFileNoCase(sources.dataDir, "FONT" + shortName + ".FNT");
    result.fontColours = findFileNoCase(sources.dataDir, "FONTCOL" + shortName + ".FNT");
    result.fontBin = findFileNoCase(subDir(sources.dataDir, names::kRules), "FONT" + shortName + ".BIN");
    result.uiSprites = findFileNoCase(sources.dataDir, "ui_" + upperCase(shortName) + ".r16");
}

} // namespace

// root is set only for a real folder, so an empty root tells that there was nothing to scan.
Translation scanTranslation(const std::string& folder) {
    Translation found;
    if (!isFolder(folder)) return found;
    found.root = folder;
    scan(folder, 0, found);
    return found;
}

// The GAMESFX subfolder goes before the root itself, so a download works whether or not its files
// are packed in a folder.
std::string findAiVoices(const std::string& root) {
    if (!isFolder(root)) return {};
    for (const std::string& folder : {subDir(root, "GAMESFX"), root})
        if (!folder.empty() && hasFileEndingIn(folder, ".aud")) return folder;
    return {};
}

// The order of the folders is their priority, and within one folder lang/ru-fixes goes before
// ru-fixes. A place without Text.uib is passed over, so an empty folder doesn't hide a later one.
std::string findRuFixes(const std::vector<std::string>& folders) {
    for (const std::string& folder : folders) {
        if (folder.empty()) continue;
        for (const std::string& place :
             {subDir(subDir(folder, "lang"), "ru-fixes"), subDir(folder, "ru-fixes")})
            if (!findFileNoCase(place, "Text.uib").empty()) return place;
    }
    return {};
}

std::string fenwrightText(const std::string& dataDir, Id id) {
    return findFileNoCase(subDir(dataDir, names::kUiData), std::format("Text{}.UIB", info(id).shortName));
}

std::string fenwrightVoices(const std::string& dataDir, Id id) {
    return subDir(dataDir, std::format("GAMESFX{}", info(id).shortName));
}

// The reason names one lack at most, the most pressing first, and stays empty when there is
// nothing to report.
Availability availability(Id id, const Sources& sources) {
    Availability result;
    const Translation& translation = sources.translation;
    // An own text file is enough for Russian text, even without a translation folder.
    const bool russianText = !translation.textDir.empty() || !sources.ownRuText.empty();
    const Info& language = info(id);
    switch (id) {
    case Id::English:
        result.text = result.voices = !sources.dataDir.empty();
        result.cutscenes = true;
        break;
    case Id::French:
    case Id::German:
    case Id::Spanish: {
        result.text = !fenwrightText(sources.dataDir, id).empty();
        result.voices = !fenwrightVoices(sources.dataDir, id).empty();
        const std::string ending = std::format("_{}.vqa", language.letter);
        // One matching film in one of the folders is enough; it doesn't prove that the set is
        // complete.
        result.cutscenes = std::ranges::any_of(
            sources.movieDirs, [&](const std::string& folder) { return hasFileEndingIn(folder, ending); });
        if (!result.text || !result.voices)
            result.reason =
                std::format("needs the Fenwright data (Text{0}.UIB, GAMESFX{0})", language.shortName);
        else if (!result.cutscenes)
            result.reason = std::format("no {} cutscenes (English ones play)", language.englishName);
        break;
    }
    case Id::RussianPs1:
        result.text = russianText;
        // Voices and cutscenes depend on the disc alone, but the text comes from the same sources
        // as for the other Russian choices.
        result.voices = result.cutscenes = sources.ps1Russian;
        if (!sources.ps1Russian)
            result.reason = "needs the Russian PS1 disc image";
        else if (!russianText)
            result.reason = "text needs the Russian translation folder (ru-pc)";
        break;
    case Id::RussianPc:
        result.text = russianText;
        result.voices = !translation.voicesDir.empty();
        result.cutscenes = !translation.moviesDir.empty();
        // Lacking cutscenes alone give no reason here, although cutscenes is false.
        if (result.text && !result.voices)
            result.reason = "no Russian voices in the translation folder";
        else if (!result.text && (result.voices || result.cutscenes))
            result.reason = "no Russian text in the translation folder";
        else if (!result.text)
            result.reason = "needs the Russian translation folder (ru-pc)";
        break;
    case Id::RussianAi:
        result.voices = !sources.aiVoicesDir.empty();
        // Text and cutscenes count only together with the voices, so without the voices all three
        // are false even if the other files exist.
        result.text = result.voices && russianText;
        result.cutscenes = result.voices && !translation.moviesDir.empty();
        if (!result.voices)
            result.reason = "no AI voices: download them in Options > Art pack";
        else if (!result.text)
            result.reason = "no Russian text: update the AI voices download";
        else if (!result.cutscenes)
            result.reason = "no Russian cutscenes in the translation folder (English ones play)";
        break;
    }
    return result;
}

// Text that isn't available leaves the default text settings in place, and missing voices become
// English. The cutscene choice is kept as it is, and only its extra sources depend on what exists.
Resolved resolve(const Selection& selection, const Sources& sources) {
    Resolved result;
    result.voices = selection.voices;
    result.cutscenes = selection.cutscenes;
    result.ruText = selection.ruText;
    result.originalLook = selection.originalLook;

    if (availability(selection.text, sources).text) {
        // Works on a copy, so that a translation refused further down leaves no half-filled fonts
        // or paths in the result.
        Resolved translated = result;
        translated.text = selection.text;
        translated.textCodepage = codepageOf(selection.text);
        if (isRussian(selection.text))
            resolveRussianText(sources, translated);
        else if (selection.text != Id::English)
            resolveWesternText(sources, translated);
        // The original look draws with the bitmap fonts: without Cyrillic glyphs its text stays English.
        if (!isRussian(selection.text) || !selection.originalLook || translated.fontsCyrillic)
            result = std::move(translated);
    }

    // Must come before the switch, which picks the folder by the language really used.
    if (!availability(selection.voices, sources).voices) result.voices = Id::English;
    switch (result.voices) {
    // Falls through on purpose: the disc is named, and the voices folder of the translation is
    // filled in beside it.
    case Id::RussianPs1: result.voicesDisc = sources.ps1Image; [[fallthrough]];
    case Id::RussianPc: result.voicesDir = sources.translation.voicesDir; break;
    case Id::RussianAi: result.voicesDir = sources.aiVoicesDir; break;
    default: result.voicesDir = fenwrightVoices(sources.dataDir, result.voices); break;
    }

    // Taken from the selection even if its films are missing.
    result.cutsceneLetter = info(selection.cutscenes).letter;
    // These two choices share the films of the translation folder, which is added only when the
    // scan found one.
    const bool filmsInTranslation =
        selection.cutscenes == Id::RussianPc || selection.cutscenes == Id::RussianAi;
    if (filmsInTranslation && !sources.translation.moviesDir.empty())
        result.movieDirs.push_back(sources.translation.moviesDir);
    if (selection.cutscenes == Id::RussianPs1 && sources.ps1Russian) result.cutsceneDisc = sources.ps1Image;
    return result;
}

} // namespace vyr::formats::lang
