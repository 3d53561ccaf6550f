/*
 * Describes the languages and converts text between UTF-8 and the two Windows code pages. Decoding
 * goes through characterAt for UTF-8 and codePointOf for single bytes, encoding through byteOf,
 * with transliterated standing in for what a code page lacks. UTF-8 is the middle form, so recode
 * between two code pages takes two steps. The active code page and the font flag are the only
 * changeable state; the conversions do not read them but take the code page as an argument.
 */
#include "formats/text/languages.h"

#include "formats/text/text_tools.h"

#include <algorithm>
#include <atomic>
#include <utility>

namespace vyr::formats::lang {

// In the order of Id, since info uses the enum's number as the index.
const std::array<Info, 7> kInfo{{
    {Id::English, "en", "English", "English", "Eng", 'e', ""},
    {Id::French, "fr", "Français", "French", "Fre", 'f', "fr"},
    {Id::German, "de", "Deutsch", "German", "Ger", 'g', "de"},
    {Id::Spanish, "es", "Español", "Spanish", "Spa", 's', "es"},
    {Id::RussianPs1, "ru-ps1", "Русский (PS1)", "Russian (PS1)", "Rus", 'e', "ru"},
    {Id::RussianPc, "ru-pc", "Русский (перевод)", "Russian (translation)", "Rus", 'e', "ru"},
    {Id::RussianAi, "ru-ai", "Русский (AI, оригинальные голоса)", "Russian (AI voices)", "Rus", 'e', "ru"},
}};

namespace {

std::atomic<std::int32_t> gActiveCodepage = kWestern;
std::atomic<bool> gBitmapFontsCyrillic = false;

// Stands for bytes that cannot be read. Neither table holds it, so it turns into "?" when written
// to a code page.
constexpr char32_t kReplacement = 0xFFFD;

// Code points of the bytes 0x80 to 0xFF; 0: the byte stands for no character.
constexpr std::array<char16_t, 128> kCp1251{
    0x0402, 0x0403, 0x201A, 0x0453, 0x201E, 0x2026, 0x2020, 0x2021, 0x20AC, 0x2030, 0x0409, 0x2039, 0x040A,
    0x040C, 0x040B, 0x040F, 0x0452, 0x2018, 0x2019, 0x201C, 0x201D, 0x2022, 0x2013, 0x2014, 0x0000, 0x2122,
    0x0459, 0x203A, 0x045A, 0x045C, 0x045B, 0x045F, 0x00A0, 0x040E, 0x045E, 0x0408, 0x00A4, 0x0490, 0x00A6,
    0x00A7, 0x0401, 0x00A9, 0x0404, 0x00AB, 0x00AC, 0x00AD, 0x00AE, 0x0407, 0x00B0, 0x00B1, 0x0406, 0x0456,
    0x0491, 0x00B5, 0x00B6, 0x00B7, 0x0451, 0x2116, 0x0454, 0x00BB, 0x0458, 0x0405, 0x0455, 0x0457, 0x0410,
    0x0411, 0x0412, 0x0413, 0x0414, 0x0415, 0x0416, 0x0417, 0x0418, 0x0419, 0x041A, 0x041B, 0x041C, 0x041D,
    0x041E, 0x041F, 0x0420, 0x0421, 0x0422, 0x0423, 0x0424, 0x0425, 0x0426, 0x0427, 0x0428, 0x0429, 0x042A,
    0x042B, 0x042C, 0x042D, 0x042E, 0x042F, 0x0430, 0x0431, 0x0432, 0x0433, 0x0434, 0x0435, 0x0436, 0x0437,
    0x0438, 0x0439, 0x043A, 0x043B, 0x043C, 0x043D, 0x043E, 0x043F, 0x0440, 0x0441, 0x0442, 0x0443, 0x0444,
    0x0445, 0x0446, 0x0447, 0x0448, 0x0449, 0x044A, 0x044B, 0x044C, 0x044D, 0x044E, 0x044F};
// Of 0x80 to 0x9F; the bytes after that are their own code points.
constexpr std::array<char16_t, 32> kCp1252{0x20AC, 0x0000, 0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021,
                                           0x02C6, 0x2030, 0x0160, 0x2039, 0x0152, 0x0000, 0x017D, 0x0000,
                                           0x0000, 0x2018, 0x2019, 0x201C, 0x201D, 0x2022, 0x2013, 0x2014,
                                           0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0x0000, 0x017E, 0x0178};

// Indexed by code point less 0x410. Small letters use the same entries in lower case; Ё and ё lie
// outside this block and have their own cases in transliterated.
constexpr std::array<const char*, 32> kCyrillicCapitals{
    "A", "B", "V", "G", "D", "E",  "Zh", "Z",  "I",  "J",    "K",  "L", "M", "N", "O",  "P",
    "R", "S", "T", "U", "F", "Kh", "Ts", "Ch", "Sh", "Shch", "\"", "Y", "'", "E", "Yu", "Ya"};
// One letter for each code point up to U+017F: É is 0xC9, entry 9, "E". Characters that need two
// letters, such as Æ and ß, are caught before this table is asked.
constexpr std::string_view kLatinLetters = // from U+00C0 on
    "AAAAAAACEEEEIIIIDNOOOOOxOUUUUYTsaaaaaaaceeeeiiiidnooooo/ouuuuyty"
    "AaAaAaCcCcCcCcDdDdEeEeEeEeEeGgGgGgGgHhHhIiIiIiIiIiIiJjKkkLlLlLlL"
    "lLlNnNnNnnNnOoOoOoOoRrRrRrSsSsSsSsTtTtTtUuUuUuUuUuUuWwYyYZzZzZzs";

// The length is at least 1 even for a bad byte, so a loop that steps by it always moves on.
struct Character {
    char32_t code;
    std::size_t length;
    bool valid;
};

// What no UTF-8 sequence begins with, or a broken one, is one bad byte.
Character characterAt(std::string_view text, std::size_t at) {
    // char may be signed; without the cast bytes from 0x80 on would compare as negative numbers.
    const auto byte = [&](std::size_t i) { return static_cast<unsigned char>(text[i]); };
    const unsigned lead = byte(at);
    if (lead < 0x80) return {lead, 1, true};
    // The lead byte tells the length. 0 marks a continuation byte, 0x80 to 0xBF, or one from 0xF8
    // on, which begins nothing.
    const std::size_t length = lead >= 0xF8 ? 0 : lead >= 0xF0 ? 4 : lead >= 0xE0 ? 3 : lead >= 0xC0 ? 2 : 0;
    // The second test catches a sequence cut off by the end of the text, before its missing bytes
    // are read.
    if (length == 0 || length > text.size() - at) return {kReplacement, 1, false};
    // Keeps the payload bits of the lead byte: 0x1F for two bytes, 0x0F for three, 0x07 for four.
    // D0 96 starts with 0x10, and the next byte adds its low six bits: 0x10 << 6 | 0x16 is 0x416,
    // "Ж".
    char32_t code = lead & (0x7Fu >> length);
    for (std::size_t i = 1; i < length; i++) {
        if ((byte(at + i) & 0xC0) != 0x80) return {kReplacement, 1, false};
        code = code << 6 | (byte(at + i) & 0x3F);
    }
    // The leads 0xC0 and 0xC1 could only spell ASCII in two bytes, which UTF-8 forbids. Such a
    // pair is still decoded, but marked as not valid.
    return {code, length, lead >= 0xC2};
}

// The byte 0xC6 is U+0416 "Ж" in Windows-1251 and U+00C6 "Æ" in 1252, where bytes from 0xA0 on
// need no table.
char32_t codePointOf(unsigned char byte, std::int32_t codepage) {
    char32_t code = byte;
    if (byte >= 0x80 && codepage == kCyrillic) code = kCp1251[byte - 0x80];
    if (byte >= 0x80 && byte < 0xA0 && codepage != kCyrillic) code = kCp1252[byte - 0x80];
    return code == 0 ? kReplacement : code;
}

// 0 when the code page lacks the character.
unsigned char byteOf(char32_t code, std::int32_t codepage) {
    if (code < 0x80) return static_cast<unsigned char>(code);
    if (codepage != kCyrillic && code >= 0xA0 && code <= 0xFF) return static_cast<unsigned char>(code);
    const auto find = [code](const auto& table) -> unsigned char {
        // The empty places in the tables are 0 and cannot match, as codes below 0x80 have already
        // returned. "Ж" is found at index 70, which gives 0x80 + 70 = 0xC6.
        const auto found = std::ranges::find(table, code);
        return found == table.end() ? 0 : static_cast<unsigned char>(0x80 + (found - table.begin()));
    };
    return codepage == kCyrillic ? find(kCp1251) : find(kCp1252);
}

std::string transliterated(char32_t code) {
    switch (code) {
    case 0xAB:
    case 0xBB:
    case 0x201C:
    case 0x201D: return "\"";
    case 0x2018:
    case 0x2019: return "'";
    case 0x2013:
    case 0x2014: return "-";
    case 0x2026: return "...";
    case 0xC6: return "AE";
    case 0xE6: return "ae";
    case 0xDF: return "ss";
    case 0x152: return "OE";
    case 0x153: return "oe";
    case 0x401: return "Yo";
    case 0x451: return "yo";
    default: break;
    }
    // The switch goes first so that its longer spellings win over the single letters here.
    if (code >= 0xC0 && code < 0xC0 + kLatinLetters.size())
        return std::string(1, kLatinLetters[code - 0xC0]);
    if (code >= 0x410 && code <= 0x42F) return kCyrillicCapitals[code - 0x410];
    if (code >= 0x430 && code <= 0x44F) return lowerCase(kCyrillicCapitals[code - 0x430]);
    return "?";
}

bool isAscii(std::string_view text) {
    return std::ranges::none_of(text, [](char c) { return static_cast<unsigned char>(c) >= 0x80; });
}

} // namespace

const Info& info(Id id) {
    // A number beyond the table gives the last entry instead of reading past the end.
    return kInfo[std::min<std::size_t>(std::to_underlying(id), kInfo.size() - 1)];
}
std::string code(Id id) {
    return info(id).code;
}
std::string nativeName(Id id) {
    return info(id).nativeName;
}
std::string englishName(Id id) {
    return info(id).englishName;
}

std::optional<Id> fromCode(std::string_view code) {
    for (const Info& language : kInfo)
        if (sameNoCase(code, language.code)) return language.id;
    return {};
}

bool isRussian(Id id) {
    // Relies on the Russian entries standing last in Id: a language added behind them would count
    // as Russian and get code page 1251.
    return id >= Id::RussianPs1;
}
std::int32_t codepageOf(Id id) {
    return isRussian(id) ? kCyrillic : kWestern;
}
std::string campaignSuffix(Id id) {
    return info(id).campaignSuffix;
}

std::string displayName(Id id, std::int32_t codepage, bool shortAiName) {
    const std::string name = shortAiName && id == Id::RussianAi ? "Русский (AI)" : nativeName(id);
    // Windows-1251 has no "ç", so "Français" is shown as "French" there.
    return encodable(name, codepage) ? toCodepage(name, codepage) : englishName(id);
}

bool encodable(std::string_view utf8, std::int32_t codepage) {
    for (std::size_t at = 0; at < utf8.size();) {
        const Character character = characterAt(utf8, at);
        // ASCII is let through first, since byteOf gives 0 for a zero character too. Broken UTF-8
        // makes the answer false, as no code page has the replacement character.
        if (character.code >= 0x80 && byteOf(character.code, codepage) == 0) return false;
        at += character.length;
    }
    return true;
}

std::string toCodepage(std::string_view utf8, std::int32_t codepage) {
    std::string result;
    result.reserve(utf8.size());
    for (std::size_t at = 0; at < utf8.size();) {
        const Character character = characterAt(utf8, at);
        const unsigned char byte = byteOf(character.code, codepage);
        // A 0 from byteOf means "missing" unless the character itself is zero; that one is kept as
        // a byte.
        if (byte != 0 || character.code == 0)
            result += static_cast<char>(byte);
        else
            result += transliterated(character.code);
        at += character.length;
    }
    return result;
}

std::string toUtf8(std::string_view text, std::int32_t codepage) {
    std::string result;
    result.reserve(text.size() + text.size() / 2);
    for (const char c : text) appendUtf8(result, codePointOf(static_cast<unsigned char>(c), codepage));
    return result;
}

std::string sourceToUtf8(std::string_view text, std::int32_t codepage) {
    // toUtf8 knows only the two Windows code pages and would read 65001 as 1252, converting UTF-8
    // a second time.
    return codepage == kUtf8 ? std::string(text) : toUtf8(text, codepage);
}

std::string recode(std::string_view text, std::int32_t from, std::int32_t to) {
    // ASCII is the same in the three encodings, so such text needs no conversion.
    if (from == to || isAscii(text)) return std::string(text);
    const std::string utf8 = sourceToUtf8(text, from);
    return to == kUtf8 ? utf8 : toCodepage(utf8, to);
}

std::string upper(std::string text, std::int32_t codepage) {
    for (char& c : text) {
        const auto byte = static_cast<unsigned char>(c);
        // ё and Ё lie apart from the other Russian letters, 0x10 from each other instead of 0x20.
        if (codepage == kCyrillic && byte == 0xB8) {
            c = static_cast<char>(0xA8);
        } else if (byte >= 0xE0 && (codepage == kCyrillic || (byte != 0xF7 && byte != 0xFF))) {
            // Small letters from 0xE0 on lie 0x20 above their capitals. In Windows-1252 two bytes
            // are left out: 0xF7 is the division sign, which would become a multiplication sign,
            // and 0xFF is "ÿ", which would become "ß".
            c = static_cast<char>(byte - 0x20);
        } else {
            c = upperChar(c);
        }
    }
    return text;
}

// Plain ASCII gives false, though it is valid UTF-8: it says nothing about the encoding.
bool isUtf8(std::string_view text) {
    bool beyondAscii = false;
    for (std::size_t at = 0; at < text.size();) {
        const Character character = characterAt(text, at);
        if (!character.valid) return false;
        beyondAscii |= character.length > 1;
        at += character.length;
    }
    return beyondAscii;
}

std::int32_t detectCodepage(std::string_view text) {
    // UTF-8 is tested first, because its bytes from 0xC0 on would otherwise count as Cyrillic
    // letters below.
    if (isUtf8(text)) return kUtf8;
    const auto letters = std::ranges::count_if(text, isLetter);
    const auto cyrillic = std::ranges::count_if(text, [](char c) {
        const auto byte = static_cast<unsigned char>(c);
        return byte >= 0xC0 || byte == 0xA8 || byte == 0xB8;
    });
    // Russian text consists mainly of high bytes, while Western text has a few among plain
    // letters. Six high bytes against three letters give 1251, one against seven gives 1252. The
    // first test keeps a text with neither, such as an empty one, at 1252.
    return cyrillic > 0 && cyrillic >= letters ? kCyrillic : kWestern;
}

std::string forBitmapFont(std::string_view text, std::int32_t codepage) {
    // Text not recognised as UTF-8 is taken to be in the font's code page already and passes
    // unchanged.
    return isUtf8(text) ? toCodepage(text, codepage) : std::string(text);
}

std::int32_t activeCodepage() {
    return gActiveCodepage;
}
void setActiveCodepage(std::int32_t codepage) {
    // Any other number, 65001 too, is stored as 1252, so readers get one of the two Windows pages.
    gActiveCodepage = codepage == kCyrillic ? kCyrillic : kWestern;
}
bool bitmapFontsCyrillic() {
    return gBitmapFontsCyrillic;
}
void setBitmapFontsCyrillic(bool cyrillic) {
    gBitmapFontsCyrillic = cyrillic;
}

} // namespace vyr::formats::lang
