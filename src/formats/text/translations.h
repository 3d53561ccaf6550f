// Which installed translation serves which language, and the game's texts with a translation laid over them.
#pragma once

#include "formats/text/languages.h"

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace vyr::formats::lang {

enum class RuText : std::uint8_t {
    Translation, // the translation folder's text as it is
    Fixes,       // with the table of text fixes laid over it
    Own,         // the program's own text
};
std::string ruTextCode(RuText text);
std::optional<RuText> ruTextFromCode(std::string_view code);

// --- What is installed, and what a choice of languages comes to: translations.cpp --------------------------

struct Translation {
    std::string root; // empty: there is no such folder
    std::string textDir;
    std::string voicesDir;
    std::string moviesDir;
};

struct Sources {
    std::string dataDir;
    Translation translation;
    std::string ruFixesDir;
    std::string ownRuText; // a file
    std::string ps1Image;
    bool ps1Russian = false;
    std::string aiVoicesRoot;
    std::string aiVoicesDir;
    std::vector<std::string> movieDirs;
};

struct Selection {
    Id text = Id::English;
    Id voices = Id::English;
    Id cutscenes = Id::English;
    RuText ruText = RuText::Fixes;
    bool originalLook = false; // text is drawn with the bitmap fonts

    bool operator==(const Selection&) const = default;
};

struct Availability {
    bool text = false;
    bool voices = false;
    bool cutscenes = false;
    std::string reason; // what is missing, in English
};

struct Resolved {
    Id text = Id::English;
    Id voices = Id::English;
    Id cutscenes = Id::English;
    RuText ruText = RuText::Fixes; // as selected
    bool originalLook = false;
    std::int32_t textCodepage = kWestern;
    std::string textFile;    // string table to merge into the game's own
    std::string fixesFile;   // string table to lay over that
    std::string ownTextFile; // or instead of both: an own-text file
    RuText ruTextUsed = RuText::Fixes;
    bool fontsCyrillic = false;
    std::string font; // these replace files of the data folder; empty: none
    std::string fontColours;
    std::string fontBin;
    std::string uiSprites;
    std::string uiGfxOverlayDir;
    std::string voicesDir;
    std::string voicesDisc;
    char cutsceneLetter = 'e';
    std::vector<std::string> movieDirs;
    std::string cutsceneDisc;
};

Translation scanTranslation(const std::string& folder);
std::string findAiVoices(const std::string& root);
std::string findRuFixes(const std::vector<std::string>& folders); // the folder with the table
std::string fenwrightText(const std::string& dataDir, Id id);
std::string fenwrightVoices(const std::string& dataDir, Id id);

Availability availability(Id id, const Sources& sources);
Resolved resolve(const Selection& selection, const Sources& sources);

// --- String tables put together: merged_texts.cpp ----------------------------------------------------------

struct OwnText {
    struct Entry {
        std::string key;
        std::int32_t occurrence = 0; // 0 every entry with this key, else only the n-th
        std::string text;            // UTF-8
    };
    std::vector<Entry> entries;
};
OwnText parseOwnText(std::string_view bytes);
StringTable applyOwnText(const StringTable& table, const OwnText& own, std::int32_t codepage);

// `reference` is the table the translation was made from: a text of `base` that differs from it was edited
// later and stays. `base` itself as reference switches that off.
StringTable mergeTranslation(const StringTable& base, const StringTable& reference,
                             const StringTable& translation);
StringTable applyOverlay(const StringTable& table, const StringTable& overlay);

} // namespace vyr::formats::lang
