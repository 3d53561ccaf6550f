// The few ASCII rules that the older game's texts and file names go by. Bytes from 0x80 on are never
// letters, digits or blanks.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace vyr::formats {

constexpr bool isDigit(char c) {
    return c >= '0' && c <= '9';
}
constexpr bool isLetter(char c) {
    return (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z');
}
constexpr bool isBlank(char c) {
    return c == ' ' || (c >= '\t' && c <= '\r');
}
constexpr char lowerChar(char c) {
    return c >= 'A' && c <= 'Z' ? static_cast<char>(c + 32) : c;
}
constexpr char upperChar(char c) {
    return c >= 'a' && c <= 'z' ? static_cast<char>(c - 32) : c;
}

std::string lowerCase(std::string_view text);
std::string upperCase(std::string_view text);
std::string_view trim(std::string_view text);
bool sameNoCase(std::string_view a, std::string_view b);
bool startsWithNoCase(std::string_view text, std::string_view prefix);
bool endsWithNoCase(std::string_view text, std::string_view suffix);

// The number a text begins with: leading blanks, a sign, digits up to the first other character. Text
// without a number gives 0; what does not fit gives the nearest value that does.
std::int64_t leadingNumber(std::string_view text);
std::int32_t leadingInt(std::string_view text);

// Whether a translation can take the place of a text that the program fills in as printf does: it must ask
// for the same values in the same order. A text that asks for none may say anything.
bool sameConversions(std::string_view original, std::string_view translation);

void appendUtf8(std::string& text, char32_t code);

std::string fileNameOf(const std::string& path); // without folder
std::string fileStem(std::string_view path);     // without folder and last extension

// A text file whole. Texts come from downloads too: what is no regular file or larger than any real text
// counts as unreadable.
inline constexpr std::uintmax_t kLargestText = 4 << 20;
std::optional<std::string> readText(const std::string& path);

} // namespace vyr::formats
