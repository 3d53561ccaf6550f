// The game's languages and the encodings of its texts. The older game writes Windows-1252, in Russian
// Windows-1251; the program itself works in UTF-8.
//
// A code page is 1251, 1252 or, where a function says so, 65001 for UTF-8. Any other number means 1252.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace vyr::formats {
struct StringTable;
} // namespace vyr::formats

namespace vyr::formats::lang {

inline constexpr std::int32_t kCyrillic = 1251, kWestern = 1252, kUtf8 = 65001;

enum class Id : std::uint8_t { English, French, German, Spanish, RussianPs1, RussianPc, RussianAi };

struct Info {
    Id id;
    const char* code;
    const char* nativeName; // UTF-8
    const char* englishName;
    const char* shortName;      // in the names of the older game's files
    char letter;                // likewise
    const char* campaignSuffix; // of translated mission files
};
extern const std::array<Info, 7> kInfo;
// In menu order.
inline constexpr std::array<Id, 7> kAll{Id::English,    Id::French,    Id::German,   Id::Spanish,
                                        Id::RussianPs1, Id::RussianPc, Id::RussianAi};

const Info& info(Id id);
std::string code(Id id);
std::string nativeName(Id id);
std::string englishName(Id id);
std::optional<Id> fromCode(std::string_view code);
bool isRussian(Id id);
std::int32_t codepageOf(Id id);
std::string campaignSuffix(Id id);
// The language's own name when the code page can write it, else the English one.
std::string displayName(Id id, std::int32_t codepage, bool shortAiName = false);

bool encodable(std::string_view utf8, std::int32_t codepage);
std::string toCodepage(std::string_view utf8, std::int32_t codepage); // transliterates what is missing
std::string toUtf8(std::string_view text, std::int32_t codepage);
// These two take 65001 as well.
std::string sourceToUtf8(std::string_view text, std::int32_t codepage);
std::string recode(std::string_view text, std::int32_t from, std::int32_t to);
void recodeValues(StringTable& table, std::int32_t from, std::int32_t to);
std::string upper(std::string text, std::int32_t codepage);

bool isUtf8(std::string_view text);                 // valid, with at least one character beyond ASCII
std::int32_t detectCodepage(std::string_view text); // 65001, 1251 or 1252
std::int32_t detectCodepage(const StringTable& table);
std::string forBitmapFont(std::string_view text, std::int32_t codepage);

// The code page of the game text in use, and whether the bitmap fonts have Cyrillic glyphs. Set when a
// language is applied, read on every thread.
std::int32_t activeCodepage();
void setActiveCodepage(std::int32_t codepage);
bool bitmapFontsCyrillic();
void setBitmapFontsCyrillic(bool cyrillic);

} // namespace vyr::formats::lang
