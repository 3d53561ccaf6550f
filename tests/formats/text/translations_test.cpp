/*
 * Checks which files serve a chosen language and how their texts are combined. scanTranslation and
 * findRuFixes fill a Sources, from which resolve picks files and folders, falling back to English,
 * while availability names what is lacking. The later tests work on string tables in memory: a
 * player's own lines, a translation laid over the game's texts, and fixes laid over a translation.
 */
#include "formats/text/translations.h"

#include "formats/data/string_table.h"
#include "support/temp_dir.h"

#include <gmock/gmock.h>

namespace vyr::formats::lang {
namespace {

using testing::ElementsAre;
using testing::Pair;

StringTable tableOf(std::vector<std::pair<std::string, std::string>> entries) {
    StringTable table;
    for (std::size_t i = 0; i < entries.size(); i++) {
        // emplace leaves a key that is already there alone, so both indexes point to the first
        // entry of a repeated key.
        table.index.emplace(entries[i].first, i);
        table.lowerIndex.emplace(entries[i].first, i);
    }
    // Moved only now, because the loop still reads the keys; the positions it stored stay valid.
    table.entries = std::move(entries);
    return table;
}

// The game's data with a French release, a Russian translation three folders down, and text fixes.
struct Installed {
    // Must stay the first member: root and game are initialised from it, in the order of
    // declaration.
    test::TempDir dir;
    std::string root = dir.path().string();
    std::string game = root + "/ru-pc/release/v2/Game";
    Sources sources;

    Installed() {
        // Upper and lower case are mixed on purpose, as the search has to ignore them. The content
        // may be anything but empty, since a voice folder with only empty files does not count.
        for (const char* file :
             {"data/UI_DATA/TextFre.UIB", "data/FontFre.fnt", "data/bin/fontfre.bin", "data/ui_fre.r16",
              "data/GAMESFXFre/a.aud", "data/GAMESFXEng/a.aud", "ru-pc/release/v2/Game/Ui_data/text.uib",
              "ru-pc/release/v2/Game/FONT.FNT", "ru-pc/release/v2/Game/bin/font.bin",
              "ru-pc/release/v2/Game/GameSfx/A.AUD", "ru-pc/movies/a.vqa", "packs/lang/ru-fixes/Text.UIB"})
            test::writeText(dir / file, "x");
        sources.dataDir = root + "/data";
        // The folders are scanned here, once, so the files have to be written first.
        sources.translation = scanTranslation(root + "/ru-pc");
        sources.ruFixesDir = findRuFixes({"", root + "/packs"});
    }
};

TEST(Translations, FindsWhatATranslationFolderHolds) {
    const Installed installed;
    const Translation& found = installed.sources.translation;
    EXPECT_EQ(found.textDir, installed.game);
    EXPECT_EQ(found.voicesDir, installed.game + "/GameSfx");
    EXPECT_EQ(found.moviesDir, installed.root + "/ru-pc/movies");

    // The movies folder lies six levels down, beyond the reach of the scan; the text folder above
    // was found at the third level.
    test::writeText(installed.dir / "deep/1/2/3/4/5/movies/a.vqa", "x");
    test::writeText(installed.dir / "deep/gamesfx/empty.aud", "");
    const Translation deep = scanTranslation(installed.root + "/deep");
    EXPECT_EQ(deep.moviesDir, "") << "too deep";
    EXPECT_EQ(deep.voicesDir, "") << "empty files only";
    // An empty root is how a caller learns that there is no such folder.
    EXPECT_EQ(scanTranslation(installed.root + "/none").root, "");
}

TEST(Translations, ServesRussianInItsThreeForms) {
    const Installed installed;
    Sources sources = installed.sources;
    // Takes sources by reference, so the own text set further down reaches the later calls.
    const auto resolved = [&](RuText text, bool originalLook = false) {
        return resolve({Id::RussianPc, Id::RussianPc, Id::RussianPc, text, originalLook}, sources);
    };
    const Resolved fixed = resolved(RuText::Own); // there is no own text yet
    // ruTextUsed reports the form really served, which need not be the one asked for.
    EXPECT_EQ(fixed.ruTextUsed, RuText::Fixes);
    EXPECT_EQ(fixed.textCodepage, kCyrillic);
    EXPECT_EQ(fixed.textFile, installed.game + "/Ui_data/text.uib");
    EXPECT_EQ(fixed.fixesFile, installed.root + "/packs/lang/ru-fixes/Text.UIB");
    EXPECT_TRUE(fixed.fontsCyrillic);
    EXPECT_EQ(fixed.voicesDir, installed.game + "/GameSfx");
    EXPECT_THAT(fixed.movieDirs, ElementsAre(installed.root + "/ru-pc/movies"));
    // The plain translation uses the same text file, only without the fixes over it.
    EXPECT_EQ(resolved(RuText::Translation).fixesFile, "");

    sources.ownRuText = "own.tsv";
    const Resolved own = resolved(RuText::Own);
    EXPECT_EQ(own.ownTextFile, "own.tsv");
    // Own text replaces both the translation's file and its fixes. The path is taken as given: no
    // own.tsv is written here.
    EXPECT_EQ(own.textFile, "");

    EXPECT_EQ(resolved(RuText::Fixes, true).text, Id::RussianPc);
    // The sources are not scanned again, so resolve itself has to notice that the font is gone.
    std::filesystem::remove(installed.game + "/bin/font.bin");
    const Resolved plain = resolved(RuText::Fixes, true);
    EXPECT_EQ(plain.text, Id::English) << "nothing to draw Russian with in the look of 1998";
    EXPECT_EQ(plain.textCodepage, kWestern);
    // Joined, so that one comparison proves both empty.
    EXPECT_EQ(plain.textFile + plain.font, "");
    // Only the text falls back to English; the voices need no font and stay Russian.
    EXPECT_EQ(plain.voices, Id::RussianPc);
}

TEST(Translations, ServesFrenchFromTheGamesData) {
    const Installed installed;
    const Resolved french = resolve({Id::French, Id::French, Id::French}, installed.sources);
    // Paths come back in the spelling found on disk, which matters where file names are
    // case-sensitive.
    EXPECT_EQ(french.textFile, installed.root + "/data/UI_DATA/TextFre.UIB");
    EXPECT_EQ(french.font, installed.root + "/data/FontFre.fnt");
    EXPECT_EQ(french.fontBin, installed.root + "/data/bin/fontfre.bin");
    EXPECT_EQ(french.uiSprites, installed.root + "/data/ui_fre.r16");
    EXPECT_EQ(french.voicesDir, installed.root + "/data/GAMESFXFre");
    EXPECT_EQ(french.cutsceneLetter, 'f');
}

TEST(Translations, SaysWhatIsMissing) {
    const Installed installed;
    Sources bare;
    bare.dataDir = installed.sources.dataDir;
    const auto reason = [](Id id, const Sources& sources) { return availability(id, sources).reason; };
    EXPECT_EQ(reason(Id::English, bare), "");
    // French text and voices are there, so the reason names only the cutscenes, and English ones
    // stand in for them.
    EXPECT_EQ(reason(Id::French, bare), "no French cutscenes (English ones play)");
    EXPECT_EQ(reason(Id::German, bare), "needs the Fenwright data (TextGer.UIB, GAMESFXGer)");
    EXPECT_EQ(reason(Id::RussianPs1, bare), "needs the Russian PS1 disc image");
    EXPECT_EQ(reason(Id::RussianPc, bare), "needs the Russian translation folder (ru-pc)");
    EXPECT_EQ(reason(Id::RussianAi, bare), "no AI voices: download them in Options > Art pack");
    EXPECT_EQ(reason(Id::RussianPc, installed.sources), "");

    test::writeText(installed.dir / "movies/INTRO_F.VQA", "x");
    // One movie whose name ends in the French letter is enough to clear the reason.
    bare.movieDirs = {installed.root + "/movies"};
    EXPECT_EQ(reason(Id::French, bare), "");
    bare.aiVoicesDir = "voices";
    // Only one reason is given at a time: with the voices settled, the missing text comes up.
    EXPECT_EQ(reason(Id::RussianAi, bare), "no Russian text: update the AI voices download");

    const Resolved fallen = resolve({Id::RussianPc, Id::RussianPs1, Id::RussianPs1}, bare);
    EXPECT_EQ(fallen.text, Id::English);
    EXPECT_EQ(fallen.voicesDir, installed.root + "/data/GAMESFXEng");
}

TEST(OwnText, LinesNameKeysAndOccurrences) {
    // Only the first tab separates key from text, and only one carriage return is taken off the
    // line end. Occurrences count from 1, so C#0 is dropped. Where no usable number follows the
    // hash, as in D#123456, E# and F#x, it belongs to the key and the line applies to every
    // occurrence, stored as 0.
    const OwnText own = parseOwnText("\xEF\xBB\xBF# comment\r\n\r\nA\tone\ttab\r\r\nB#2\tsecond\nC#0\tnone\n"
                                     "D#123456\tlong\nE#\thash\n\tno key\nno tab\nF#x\tword");
    std::vector<std::string> lines;
    for (const OwnText::Entry& entry : own.entries)
        lines.push_back(entry.key + "|" + std::to_string(entry.occurrence) + "|" + entry.text);
    EXPECT_THAT(lines,
                ElementsAre("A|0|one\ttab\r", "B|2|second", "D#123456|0|long", "E#|0|hash", "F#x|0|word"));
}

TEST(OwnText, ReplacesTextsByKeyAndOccurrence) {
    const StringTable table = tableOf({{"A", "1"}, {"B", "2"}, {"B", "3"}, {"N", "%d left"}});
    // The last line for a key wins, so A becomes Жук, spelled Zhuk for the Western page. B#2
    // changes the second B alone. B#5, the lower-case a and C match nothing and add nothing, and
    // the text for N is refused because it asks for a string instead of a number.
    const StringTable result = applyOwnText(
        table, parseOwnText("A\tx\nA\tЖук\nB#2\ty\nB#5\tz\na\tno\nC\tno\nN\t%s осталось\n"), kWestern);
    EXPECT_THAT(result.entries,
                ElementsAre(Pair("A", "Zhuk"), Pair("B", "2"), Pair("B", "y"), Pair("N", "%d left")));
}

TEST(MergedTexts, TranslationGoesOverUneditedTexts) {
    const StringTable base = tableOf({{"VersionNumber", "1"},
                                      {"A", "a"},
                                      {"Twice", "1"},
                                      {"Twice", "2"},
                                      {"Odd", "1"},
                                      {"Odd", "2"},
                                      {"Edited", "new"},
                                      {"Kept", "k"},
                                      {"Count", "%d"}});
    const StringTable original = tableOf({{"A", "a"}, {"Twice", "1"}, {"Edited", "old"}, {"Kept", "k"}});
    const StringTable translation = tableOf({{"VersionNumber", "9"},
                                             {"A", "ä"},
                                             {"A", "no"},
                                             {"Twice", "I"},
                                             {"Twice", "II"},
                                             {"Odd", "I"},
                                             {"Edited", "neu"},
                                             {"Kept", ""},
                                             {"Count", "%s%n"},
                                             {"Extra", "+"},
                                             {"Extra", "++"}});

    // With the base as its own original, nothing counts as edited. A single key takes the first
    // translation offered; repeated keys are paired in order, but only if both sides have equally
    // many, so Twice changes and Odd does not. An empty text, or one with other conversions,
    // leaves the base's. VersionNumber stays, and an unknown key is added once.
    const StringTable merged = mergeTranslation(base, base, translation);
    EXPECT_THAT(merged.entries,
                ElementsAre(Pair("VersionNumber", "1"), Pair("A", "ä"), Pair("Twice", "I"),
                            Pair("Twice", "II"), Pair("Odd", "1"), Pair("Odd", "2"), Pair("Edited", "neu"),
                            Pair("Kept", "k"), Pair("Count", "%d"), Pair("Extra", "+")));
    // Added keys must be entered in the index as well, or lookups would miss them.
    EXPECT_EQ(*merged.findNoCase("EXTRA"), "+");

    // Now "new" differs from the original's "old": somebody has changed it since, so the
    // translation of the old text must not replace it.
    const StringTable careful = mergeTranslation(base, original, translation);
    EXPECT_EQ(careful.entries[6].second, "new");
    EXPECT_EQ(careful.entries[1].second, "ä");
    // The second text of a repeated key differs from the original's first one and so counts as edited.
    EXPECT_EQ(careful.entries[2].second, "I");
    EXPECT_EQ(careful.entries[3].second, "2");
}

TEST(MergedTexts, FixesGoOverEveryEntryOfTheirKey) {
    const StringTable table = tableOf({{"A", "1"}, {"A", "2"}, {"B", "3"}});
    // Unlike a translation, fixes are not paired by position: the first x goes to both A entries
    // and y is ignored. An empty fix neither clears B nor adds C, while D is appended.
    const StringTable fixed =
        applyOverlay(table, tableOf({{"A", "x"}, {"A", "y"}, {"B", ""}, {"C", ""}, {"D", "z"}}));
    EXPECT_THAT(fixed.entries, ElementsAre(Pair("A", "x"), Pair("A", "x"), Pair("B", "3"), Pair("D", "z")));
}

} // namespace
} // namespace vyr::formats::lang
