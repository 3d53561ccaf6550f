/*
 * Feeds literal texts to the INI reader and compares the sections, pairs and lookups that come
 * out. parseIni takes a string, readIni a path, and ini8 turns parsed values into UTF-8. The last
 * two tests cover number parsing and the comparison of printf conversions.
 */
#include "formats/text/ini_file.h"

#include "formats/text/languages.h"
#include "formats/text/text_tools.h"
#include "support/temp_dir.h"

#include <gmock/gmock.h>

namespace vyr::formats {
namespace {

using testing::ElementsAre;
using testing::Pair;

TEST(IniFile, ReadsSectionsPairsAndPassesOverTheRest) {
    // The mark at the front is a literal of its own because the e and a of "early" are hex digits
    // and would lengthen its last escape.
    const IniFile ini = parseIni("\xEF\xBB\xBF"
                                 "early = 1\r\n"
                                 "; comment\n# comment\n\n"
                                 "[ Basic ]\r\n"
                                 "Name = \"A = B\" ; kept\n"
                                 "name=second\n"
                                 "no pair here\n"
                                 "[open = x\n"
                                 "[open\n"
                                 "=nameless\n"
                                 "Empty=\n"
                                 "[Other]\n"
                                 "[BASIC]\n"
                                 "Last=1");
    // A closed header makes a section even if no pair follows, and [BASIC] goes on with the one [
    // Basic ] began. An unclosed bracket is no header: "[open = x" becomes a pair with the key
    // "[open", while "[open" alone is dropped.
    EXPECT_THAT(
        ini, ElementsAre(Pair("", ElementsAre(Pair("early", "1"))),
                         Pair("basic", ElementsAre(Pair("Name", "\"A = B\" ; kept"), Pair("name", "second"),
                                                   Pair("[open", "x"), Pair("", "nameless"),
                                                   Pair("Empty", ""), Pair("Last", "1"))),
                         Pair("other", ElementsAre())));
    EXPECT_EQ(iniGet(ini, "bAsIc", "NAME"), "\"A = B\" ; kept");
    // An empty value counts as present, so the fallback serves missing keys alone.
    EXPECT_EQ(iniGet(ini, "basic", "empty", "fallback"), "");
    EXPECT_EQ(iniGet(ini, "basic", "missing", "fallback"), "fallback");
    EXPECT_EQ(iniSection(ini, "missing"), nullptr);
}

TEST(IniFile, TextWithoutPairsHasNoSections) {
    for (const char* text : {"", "\n\n", "; a\n# b\n", "words alone"})
        EXPECT_TRUE(parseIni(text).empty()) << text;
    EXPECT_TRUE(readIni("").empty());
    EXPECT_TRUE(readIni("/no/such/file.ini").empty());
    EXPECT_TRUE(readIni("/").empty());
}

TEST(IniFile, GuessesOneEncodingForTheWholeFile) {
    const std::string cyrillic = lang::toCodepage("Пустыня", lang::kCyrillic);
    const IniFile ini = ini8(parseIni("[a]\nx=" + cyrillic + "\ny=ok"));
    EXPECT_EQ(iniGet(ini, "a", "x"), "Пустыня");
    EXPECT_EQ(iniGet(ini, "a", "y"), "ok");
}

TEST(IniFile, RefusesTextsLargerThanAnyRealOne) {
    const test::TempDir dir;
    test::writeText(dir / "large.ini", "[a]\nb=c\n");
    // Stretches the file to 104,857,600 bytes. The pair at its start is still valid, so an empty
    // result means the whole file was refused, not cut short.
    std::filesystem::resize_file(dir / "large.ini", 100 << 20);
    EXPECT_TRUE(readIni((dir / "large.ini").string()).empty());
}

TEST(TextTools, LeadingNumbers) {
    // Digits count up to the first other character, and a sign must touch them, so "- 7" gives 0.
    // Values out of range stop at the nearest limit: one above INT64_MAX stays INT64_MAX.
    for (const auto& [text, value] :
         std::vector<std::pair<const char*, std::int64_t>>{{"", 0},
                                                           {"word", 0},
                                                           {"  +12x", 12},
                                                           {"-7", -7},
                                                           {"- 7", 0},
                                                           {"9223372036854775807", INT64_MAX},
                                                           {"9223372036854775808", INT64_MAX},
                                                           {"-9223372036854775808", INT64_MIN},
                                                           {"-99999999999999999999", INT64_MIN}})
        EXPECT_EQ(leadingNumber(text), value) << text;
    EXPECT_EQ(leadingInt("99999999999"), INT32_MAX);
}

TEST(TextTools, TranslationsMustAskForTheSameValues) {
    // Conversions must agree in type and order, since printf takes its arguments by position: "%s
    // von %d" would read a number as a string. A doubled percent sign asks for no value, but "% n"
    // does, because a space is a valid flag.
    for (const auto& [original, translation, same] :
         std::vector<std::tuple<const char*, const char*, bool>>{{"%d units", "%d Einheiten", true},
                                                                 {"%d units", "%s Einheiten", false},
                                                                 {"%d units", "Einheiten", false},
                                                                 {"%d of %s", "%s von %d", false},
                                                                 {"%d%%", "%d %%", true},
                                                                 {"%d", "%d % n", false},
                                                                 {"50% damage", "50 % Schaden", true},
                                                                 {"Plain", "100%", true}})
        EXPECT_EQ(sameConversions(original, translation), same) << translation;
}

} // namespace
} // namespace vyr::formats
