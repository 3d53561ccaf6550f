/*
 * Checks the table of languages and the conversions between UTF-8 and the two single-byte code
 * pages. Expected results are mostly written as raw bytes, so that the tables are tested against
 * fixed values. Guessing an encoding, raising letters and the active code page follow at the end.
 */
#include "formats/text/languages.h"

#include "formats/data/string_table.h"

#include <gtest/gtest.h>

namespace vyr::formats::lang {
namespace {

std::string cyrillic(std::string_view text) {
    return toCodepage(text, kCyrillic);
}

TEST(Languages, CodesNamesAndSuffixes) {
    EXPECT_EQ(fromCode("RU-AI"), Id::RussianAi);
    EXPECT_FALSE(fromCode("ru"));
    EXPECT_FALSE(fromCode(""));
    // Each entry of kAll needs a code of its own, or this way back fails.
    for (const Id id : kAll) EXPECT_EQ(fromCode(code(id)), id);
    EXPECT_EQ(codepageOf(Id::Spanish), kWestern);
    EXPECT_EQ(codepageOf(Id::RussianPs1), kCyrillic);

    EXPECT_EQ(displayName(Id::RussianAi, kCyrillic, true), cyrillic("Русский (AI)"));
    EXPECT_EQ(displayName(Id::RussianPs1, kWestern), "Russian (PS1)");
    EXPECT_EQ(displayName(Id::French, kCyrillic), "French");
    // The literal is split because the a of "ais" is a hex digit and would join the escape. The
    // Cyrillic page has no such letter, hence the English name above.
    EXPECT_EQ(displayName(Id::French, kWestern), "Fran\xE7"
                                                 "ais");
}

TEST(Languages, WritesWhatACodePageLacksInOtherLetters) {
    EXPECT_EQ(toCodepage("Жёлтый", kWestern), "Zhyoltyj");
    EXPECT_EQ(toCodepage("Жёлтый", kCyrillic), "\xC6\xB8\xEB\xF2\xFB\xE9");
    EXPECT_EQ(toCodepage("Щщ ъЬ", kWestern), "Shchshch \"'");
    EXPECT_EQ(toCodepage("Ærø", kCyrillic), "AEro");
    EXPECT_EQ(toCodepage("Ærø", kWestern), "\xC6r\xF8");
    EXPECT_EQ(toCodepage("÷ß Œuvre", kCyrillic), "/ss OEuvre");
    // Letters are replaced one by one: ř loses its mark, but í stays as 0xED because the Western
    // page has it.
    EXPECT_EQ(toCodepage("Żołnierze, Jiří, İğne", kWestern), "Zolnierze, Jir\xED, Igne");
    EXPECT_EQ(toCodepage("’€", kWestern), "\x92\x80");
    EXPECT_EQ(toCodepage("’€", kCyrillic), "\x92\x88");
    // A stray byte, a four-byte character and a cut-off sequence each become a single question
    // mark.
    EXPECT_EQ(toCodepage("\xFF 🙂 \xD0", kWestern), "? ? ?");
}

TEST(Languages, EveryByteComesBack) {
    for (const std::int32_t codepage : {kCyrillic, kWestern})
        for (int byte = 1; byte < 256; byte++) {
            const std::string text(1, static_cast<char>(byte));
            const std::string utf8 = toUtf8(text, codepage);
            // A byte without a character becomes U+FFFD, from which there is no way back to that
            // byte.
            if (utf8 != "\uFFFD") {
                EXPECT_EQ(toCodepage(utf8, codepage), text) << codepage << ' ' << byte;
            }
        }
    EXPECT_EQ(toUtf8("\x98", kCyrillic), "\uFFFD");
    EXPECT_EQ(toUtf8("\x81", kWestern), "\uFFFD");
    // Built by count, since a plain literal would end at the zero and pass an empty string.
    EXPECT_EQ(toUtf8(std::string(1, '\0'), kWestern), "\uFFFD");
}

TEST(Languages, GuessesTheEncoding) {
    const std::string ten = cyrillic("Пустынныйй");
    // Ten Cyrillic bytes against ten Latin letters still count as Cyrillic; an eleventh Latin
    // letter tips the guess to Western.
    EXPECT_EQ(detectCodepage(ten + "abcdefghij"), kCyrillic);
    EXPECT_EQ(detectCodepage(ten + "abcdefghijk"), kWestern);
    EXPECT_EQ(detectCodepage("é"), kUtf8);
    EXPECT_EQ(detectCodepage("plain"), kWestern);
    EXPECT_EQ(detectCodepage(""), kWestern);
    for (const char* broken : {"\xC0\x80", "\xC3", "\xE9t\xE9", "é\xFF"})
        EXPECT_FALSE(isUtf8(broken)) << broken;
    // Plain ASCII gives false too, so false does not mean that the text is malformed.
    EXPECT_FALSE(isUtf8("plain"));

    StringTable table;
    table.entries = {{"a", "plain"}, {"b", ten}};
    EXPECT_EQ(detectCodepage(table), kCyrillic);
    recodeValues(table, kCyrillic, kUtf8);
    EXPECT_EQ(table.entries[1].second, "Пустынныйй");
}

TEST(Languages, RecodesAndRaises) {
    EXPECT_EQ(recode(cyrillic("Привет"), kCyrillic, kWestern), "Privet");
    EXPECT_EQ(recode("plain", kCyrillic, kWestern), "plain");
    EXPECT_EQ(recode("été", kUtf8, kWestern), "\xE9t\xE9");
    // 0xFF and 0xF7 must stay: taking 0x20 off, as for é, would turn ÿ into ß and the division
    // sign into the multiplication sign.
    EXPECT_EQ(upper("\xE9\xFF\xF7z", kWestern), "\xC9\xFF\xF7Z");
    EXPECT_EQ(upper(cyrillic("ёж"), kCyrillic), cyrillic("ЁЖ"));
    EXPECT_EQ(forBitmapFont("été", kWestern), "\xE9t\xE9");
    EXPECT_EQ(forBitmapFont("\xE9t\xE9", kWestern), "\xE9t\xE9");
    setActiveCodepage(kCyrillic);
    EXPECT_EQ(activeCodepage(), kCyrillic);
    setActiveCodepage(kUtf8);
    EXPECT_EQ(activeCodepage(), kWestern);
}

} // namespace
} // namespace vyr::formats::lang
