/*
 * Loads the string table and the fonts for the active language and picks the sprite file and
 * overlay folder that go with it. loadGameText reads a base table, converts it to the language's
 * code page and merges a translation over it, taken from a translated table or from a plain text
 * file. When the translation fails to load, the base table is returned without it. loadGameFont is
 * stricter and throws when it finds no font file.
 */
#include "platform/data/game_text.h"

#include "formats/data/files.h"
#include "formats/data/fonts.h"
#include "formats/data/names.h"
#include "formats/data/string_table.h"
#include "formats/text/text_tools.h"
#include "platform/data/language.h"

#include <SDL3/SDL_log.h>

#include <exception>
#include <stdexcept>

namespace vyr::platform {

namespace lang = formats::lang;
namespace names = formats::names;
using formats::findFileNoCase;
using formats::StringTable;

namespace {

StringTable loadTable(const std::string& path) {
    return path.empty() ? StringTable{} : formats::loadUib(path);
}

StringTable loadWesternTable(const std::string& path, std::int32_t codepage) {
    StringTable table = loadTable(path);
    lang::recodeValues(table, lang::kWestern, codepage);
    return table;
}

// The table of a translated release, with the fixes that go with it.
StringTable loadTranslation(const lang::Resolved& language) {
    StringTable translation = loadTable(language.textFile);
    if (language.fixesFile.empty()) return translation;
    try {
        return lang::applyOverlay(translation, loadTable(language.fixesFile));
    } catch (const std::exception& error) {
        // Broken fixes cost no more than the fixes: the translation is still used as it was
        // loaded.
        SDL_Log("Language text fixes %s: %s", language.fixesFile.c_str(), error.what());
        return translation;
    }
}

} // namespace

StringTable loadGameText(const std::string& dataDir, const std::string& overrideFile) {
    const lang::Resolved& language = activeLanguage(); // one record throughout: the language may be switched
    const std::int32_t codepage = language.textCodepage;
    const std::string baseFile = findFileNoCase(findFileNoCase(dataDir, names::kUiData), names::kTextTable);
    // An override that names the standard file counts as none, so that table is read once and
    // serves as its own reference below.
    const bool ownFile = !overrideFile.empty() && overrideFile != baseFile;

    StringTable base = loadTable(ownFile ? overrideFile : baseFile);
    // The standard table is taken as Western, while the code page of an override is detected from
    // its texts. Both come out in the code page of the active language.
    lang::recodeValues(base, ownFile ? lang::detectCodepage(base) : lang::kWestern, codepage);
    if (language.textFile.empty() && language.ownTextFile.empty()) return base;

    const std::string& translationFile =
        language.ownTextFile.empty() ? language.textFile : language.ownTextFile;
    try {
        // The reference is the standard table. With an override, base holds the mission's texts,
        // so the standard one is loaded beside it; without one, base already is that table and
        // english stays empty.
        const StringTable english = ownFile ? loadWesternTable(baseFile, codepage) : StringTable{};
        const StringTable& reference = ownFile ? english : base;
        if (language.ownTextFile.empty())
            return lang::mergeTranslation(base, reference, loadTranslation(language));
        const auto own = formats::readText(language.ownTextFile);
        if (!own) throw std::runtime_error("cannot read " + language.ownTextFile);
        return lang::mergeTranslation(base, reference,
                                      lang::applyOwnText(reference, lang::parseOwnText(*own), codepage));
    } catch (const std::exception& error) {
        SDL_Log("Language text %s: %s", translationFile.c_str(), error.what());
        return base;
    }
}

formats::Font loadGameFont(const std::string& dataDir, bool coloured) {
    const lang::Resolved& language = activeLanguage();
    const char* name = coloured ? names::kColourFont : names::kFont;
    std::string file = coloured ? language.fontColours : language.font;
    if (file.empty()) file = findFileNoCase(dataDir, name);
    if (file.empty()) throw std::runtime_error(std::string(name) + " not found");
    std::string characters = language.fontBin;
    if (characters.empty())
        characters = findFileNoCase(findFileNoCase(dataDir, names::kRules), names::kFontCharacters);

    formats::Font font = formats::loadFont(file, characters);
    // Russian texts write the apostrophe as a closing quotation mark, which few fonts have.
    constexpr int closingQuote = 0x92, blank = 32;
    // A slot that maps to the blank has no glyph of its own, so it borrows that of the plain
    // apostrophe. A font that does have the mark keeps it.
    if (language.textCodepage == lang::kCyrillic && font.charMap[closingQuote] == blank)
        font.charMap[closingQuote] = font.charMap['\''];
    return font;
}

std::string uiR16Path(const std::string& dataDir) {
    const std::string& translated = activeLanguage().uiSprites;
    return translated.empty() ? findFileNoCase(dataDir, names::kUiSprites) : translated;
}

const std::string& uiGfxOverlayDir() {
    return activeLanguage().uiGfxOverlayDir;
}

std::string campaignTextSuffix() {
    return lang::campaignSuffix(activeLanguage().text);
}

} // namespace vyr::platform
