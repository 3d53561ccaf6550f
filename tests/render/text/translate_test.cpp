/*
 * Checks the translation of the interface texts, both the functions and the tables behind them.
 * The first tests set a language and compare what tr, trOf, trf and optionHelp return. The later
 * ones read the tables from the source tree and check the shape of each row. The last one also
 * scans the sources for texts passed to tr and its relatives, and wants a row for each. The
 * language is a global setting, so the fixture puts it back after each test.
 */
#include "render/text/translate.h"

#include "render/text/text.h"
#include "support/temp_dir.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <cctype>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <set>
#include <sstream>

using namespace vyr::render;
using vyr::test::readText;
namespace fs = std::filesystem;

namespace {

class Translate : public testing::Test {
protected:
    // Runs after a failed test too, so a language left behind cannot spoil the next one.
    ~Translate() override { setUiLanguage("en"); }
};

std::vector<std::vector<std::string>> readTable(const char* name) {
    std::istringstream in(readText(fs::path(CORVANE_SOURCE_DIR) / "src/render/text" / name));
    std::vector<std::vector<std::string>> rows;
    for (std::string line; std::getline(in, line);) {
        std::vector<std::string>& row = rows.emplace_back();
        // The added tab keeps an empty last cell, which getline would drop: "a" and a tab give two
        // cells, not one. It also gives an empty line one cell, so row[0] exists in each row.
        std::istringstream cells(line + '\t');
        for (std::string cell; std::getline(cells, cell, '\t');) row.push_back(cell);
    }
    // The first line holds the headings. The table must have at least that line.
    rows.erase(rows.begin());
    return rows;
}

// "%d of %s, 100% sure" gives "%d%s".
std::string conversionsOf(const std::string& text) {
    std::string result;
    for (std::size_t at = text.find('%'); at != std::string::npos; at = text.find('%', at)) {
        // Skips digits, flags and length. A space is not among them, or "100% sure" would be read
        // as the conversion "% s".
        const std::size_t end = text.find_first_not_of("0123456789.+-#l", at + 1);
        const bool converts = end != std::string::npos && std::string_view("%csdiufgxX").contains(text[end]);
        // A "%%" counts as a conversion and is passed over whole, so its second sign does not
        // start another.
        if (converts) result += text.substr(at, end + 1 - at);
        at = converts ? end + 1 : at + 1;
    }
    return result;
}

// Gives the spaces at both ends with a bar between them: " a  " becomes " |  ". A text of spaces
// alone, or an empty one, is returned as it is.
std::string edgesOf(const std::string& text) {
    const std::size_t first = text.find_first_not_of(' '), last = text.find_last_not_of(' ');
    if (first == std::string::npos) return text;
    return text.substr(0, first) + "|" + text.substr(last + 1);
}

} // namespace

TEST_F(Translate, FollowsTheLanguage) {
    const char* on = "On";
    // Compares pointers: in English the text comes back itself, not a copy.
    EXPECT_EQ(tr(on), on);
    for (const auto& [code, text] : {std::pair{"de", "An"},
                                     {"fr", "Oui"},
                                     {"es", "S\u00ed"},
                                     {"ru-pc", "\u0412\u043a\u043b"},
                                     {"fr_FR", "On"},
                                     {"FR", "On"}}) {
        // Codes must match exactly. The last two are unknown and give English, not the Russian set
        // just before them.
        setUiLanguage(code);
        EXPECT_STREQ(tr("On"), text) << code;
    }
    setUiLanguage("fr");
    EXPECT_STREQ(tr("VSync"), "VSync"); // a name
    EXPECT_STREQ(tr("Password "), "Password ");
    EXPECT_EQ(tr(nullptr), nullptr);
    setUiLanguage("es");
    EXPECT_STREQ(tr("Low"), "Baja");
    // The same English word may need another translation in another group; without a row for the
    // group the general one is used.
    EXPECT_STREQ(trOf("Worms", "Low"), "Pocos");
    EXPECT_STREQ(trOf("Quality", "Low"), "Baja") << "without a row of its own";
}

TEST_F(Translate, FormatsAreCutBetweenCharacters) {
    EXPECT_EQ(trf("%d of %s", 2, "three"), "2 of three");
    std::string russian;
    for (int i = 0; i < 600; ++i) russian += "\u0436";
    const std::string even = trf("%s", russian.c_str());
    // The result holds at most 1023 bytes. The letters take two bytes each, so 1023 would cut one
    // in half and the last byte is dropped; the plain letters below use all 1023.
    EXPECT_EQ(even.size(), 1022u);
    EXPECT_TRUE(isUtf8(even));
    EXPECT_EQ(TtfFont::decode(even).front(), 0x436u);
    EXPECT_EQ(trf("%s", std::string(2000, 'x').c_str()).size(), 1023u);
}

TEST_F(Translate, OptionHelpIsFoundByLabelWithOrWithoutValue) {
    // The value in brackets may be the pattern or a number filled in.
    for (const char* label :
         {"Game speed (%d ticks/s)", "Game speed (20 ticks/s)", "Music volume (80%)", "VSync"})
        EXPECT_NE(optionHelp(label), nullptr) << label;
    // "Cheats" has help but no value in its label, so the form with brackets is not found.
    for (const char* label : {"Cheats (on)", "No such option", ""})
        EXPECT_EQ(optionHelp(label), nullptr) << label;
    EXPECT_STREQ(optionHelp("UI scale")->clip, "ui-scale");
    EXPECT_STREQ(optionHelp("Cheats")->clip, "");
    setUiLanguage("de");
    // In another language both the English label and the translated one lead to the translated
    // help.
    for (const char* label : {"UI scale", "UI-Größe"})
        EXPECT_THAT(optionHelp(label)->text, testing::StartsWith("Macht Menüs")) << label;
}

TEST_F(Translate, TablesAreWellFormed) {
    std::set<std::string> keys;
    for (const auto& row : readTable("ui_texts.tsv")) {
        // Must stop here on a wrong count, because the loop below reads the cells by index.
        ASSERT_EQ(row.size(), 5u) << row[0];
        EXPECT_TRUE(keys.insert(row[0]).second) << "twice: " << row[0];
        for (std::size_t i = 1; i < 5; ++i) {
            EXPECT_FALSE(row[i].empty()) << "column " << i << " lacks: " << row[0];
            if (row[i] == "-") { // a name, which is the same everywhere
                // The mark stands for all four languages or for none.
                EXPECT_EQ(std::ranges::count(row, "-"), 4) << "column " << i << " lacks: " << row[0];
                continue;
            }
            // Arguments are passed in one fixed order, so each translation needs the same
            // conversions in the same order as the English text.
            EXPECT_EQ(conversionsOf(row[i]), conversionsOf(row[0])) << row[0];
            // Texts are joined to others on the screen, so spaces at the ends must survive
            // translation.
            EXPECT_EQ(edgesOf(row[i]), edgesOf(row[0])) << row[0];
        }
    }
    for (const auto& row : readTable("option_help.tsv")) {
        ASSERT_EQ(row.size(), 7u) << row[0];
        // Uses the keys gathered by the loop above: help is only allowed for a label that has a
        // row there.
        EXPECT_TRUE(keys.contains(row[0])) << row[0];
        // Column 1 is left out because it may be empty.
        for (std::size_t i = 2; i < 7; ++i) EXPECT_FALSE(row[i].empty()) << row[0] << ", column " << i;
    }
}

// The texts that a source file hands to tr and trf: string literals, joined where several stand side by side.
static std::vector<std::string> translatedIn(const std::string& source) {
    std::vector<std::string> texts;
    for (std::size_t at = source.find("tr"); at != std::string::npos; at = source.find("tr", at)) {
        // Keeps out names that merely end in these letters, such as str.
        const bool wordBefore = at > 0 && (std::isalnum(source[at - 1]) || source[at - 1] == '_');
        // This may reach the end of the string, where reading gives a zero and not an error.
        at += 2;
        if (source[at] == 'f' || source[at] == 's') ++at; // trf, trs
        if (wordBefore || source[at] != '(') continue;
        std::string text;
        bool found = false;
        // Starts at the bracket, and later at each closing quotation mark, and goes on while the
        // next thing is another literal.
        while ((at = source.find_first_not_of(" \n", at + 1)) != std::string::npos && source[at] == '"') {
            found = true;
            for (++at; source[at] != '"'; ++at) {
                // The character after a backslash is taken as it stands, so an escaped quotation
                // mark does not end the literal.
                if (source[at] == '\\') ++at;
                text += source[at];
            }
        }
        // A call with a variable, such as tr(name), has no literal and gives nothing.
        if (found) texts.push_back(text);
    }
    return texts;
}

// A text without a row is never translated.
TEST_F(Translate, EveryTextInTheSourcesHasARow) {
    // Tries the scanner itself first, since one that found nothing would let the check below pass.
    EXPECT_THAT(translatedIn("x = tr(\"On\") + trf(\n  \"a \\\"b\\\" \"\n \"c\", str(\"no\")) + tr(name);"),
                testing::ElementsAre("On", "a \"b\" c"));
    std::set<std::string> keys;
    for (const auto& row : readTable("ui_texts.tsv")) keys.insert(row[0]);
    for (const fs::directory_entry& entry :
         fs::recursive_directory_iterator(fs::path(CORVANE_SOURCE_DIR) / "src")) {
        if (entry.path().extension() != ".cpp" && entry.path().extension() != ".h") continue;
        for (const std::string& text : translatedIn(readText(entry.path()))) {
            EXPECT_TRUE(keys.contains(text)) << entry.path() << " shows \"" << text
                                             << "\": add a row for it to src/render/text/ui_texts.tsv";
        }
    }
}
