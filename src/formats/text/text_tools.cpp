/*
 * Helpers for text as bytes: comparison without regard to ASCII case, number reading, printf
 * format comparison, UTF-8 output, file name parts and guarded file reading. None of them uses the
 * locale or shared state. The prefix and suffix tests rest on sameNoCase, and leadingInt narrows
 * what leadingNumber reads. Bad numbers and unreadable files come back as values, not as
 * exceptions.
 */
#include "formats/text/text_tools.h"

#include "formats/data/files.h"

#include <algorithm>
#include <exception>
#include <filesystem>
#include <limits>
#include <system_error>
#include <vector>

namespace vyr::formats {

std::string lowerCase(std::string_view text) {
    std::string result(text);
    std::ranges::transform(result, result.begin(), lowerChar);
    return result;
}

std::string upperCase(std::string_view text) {
    std::string result(text);
    std::ranges::transform(result, result.begin(), upperChar);
    return result;
}

std::string_view trim(std::string_view text) {
    while (!text.empty() && isBlank(text.front())) text.remove_prefix(1);
    while (!text.empty() && isBlank(text.back())) text.remove_suffix(1);
    return text;
}

// Compares through projections, so no lower-case copies are made. Texts of different length are
// never equal.
bool sameNoCase(std::string_view a, std::string_view b) {
    return std::ranges::equal(a, b, {}, lowerChar, lowerChar);
}

bool startsWithNoCase(std::string_view text, std::string_view prefix) {
    return text.size() >= prefix.size() && sameNoCase(text.substr(0, prefix.size()), prefix);
}

// The length test must come first: with a longer suffix the subtraction would wrap around and
// substr would throw. An empty suffix fits every text.
bool endsWithNoCase(std::string_view text, std::string_view suffix) {
    return text.size() >= suffix.size() && sameNoCase(text.substr(text.size() - suffix.size()), suffix);
}

std::int64_t leadingNumber(std::string_view text) {
    constexpr std::int64_t least = std::numeric_limits<std::int64_t>::min();
    constexpr std::int64_t most = std::numeric_limits<std::int64_t>::max();
    while (!text.empty() && isBlank(text.front())) text.remove_prefix(1);
    const bool negative = !text.empty() && text.front() == '-';
    // Only one sign is taken, so "--5" stops at the second one and gives 0.
    if (!text.empty() && (text.front() == '-' || text.front() == '+')) text.remove_prefix(1);

    std::int64_t value = 0; // counted downwards: the least number has no positive twin
    for (const char c : text) {
        if (!isDigit(c)) break;
        const int digit = c - '0';
        // Tests before multiplying, as signed overflow is undefined. At -922337203685477580 the
        // digit 8 still fits and gives exactly the least number; for 9 the limit is
        // -922337203685477579, so the value is below it and the nearest bound is returned.
        if (value < (least + digit) / 10) return negative ? least : most;
        value = value * 10 - digit;
    }
    if (negative) return value;
    // 9223372036854775808 without a minus arrives here as the least number, which can't be
    // negated, so the largest one is returned.
    return value == least ? most : -value;
}

// Reading in 64 bits first lets "3000000000" be recognised as too large and become 2147483647
// instead of wrapping.
std::int32_t leadingInt(std::string_view text) {
    return static_cast<std::int32_t>(std::clamp<std::int64_t>(leadingNumber(text),
                                                              std::numeric_limits<std::int32_t>::min(),
                                                              std::numeric_limits<std::int32_t>::max()));
}

// The conversions of a printf format. A per cent sign and a blank usually mean "50 % of": `strict` leaves
// those out.
static std::vector<std::string_view> conversionsOf(std::string_view format, bool strict) {
    // The views point into the format, so the list must not outlive it.
    std::vector<std::string_view> found;
    for (std::size_t at = format.find('%'); at != format.npos; at = format.find('%', at)) {
        const std::string_view options = strict ? "-+#0123456789.*$'hlLqjzt" : " -+#0123456789.*$'hlLqjzt";
        // Skips flags, width, precision and length letters to the character that ends the
        // conversion: "%5.1f" ends at 'f'. In "50 % of" the loose set steps over the blank and
        // finds "% o", while the strict set stops at the blank and finds nothing.
        const std::size_t end = format.find_first_not_of(options, at + 1);
        if (end == format.npos) break;
        if (isLetter(format[end])) found.push_back(format.substr(at, end + 1 - at));
        // A second per cent sign is consumed with the first, so "%%d" is a literal sign and a 'd',
        // not a conversion.
        at = end + (format[end] == '%' || isLetter(format[end]) ? 1 : 0);
    }
    return found;
}

// The strict list decides whether the original asks for values at all; if so, the loose lists must
// agree character for character. "%s has %d" therefore refuses a translation with "%d" before
// "%s", and "%5d" refuses "%d".
bool sameConversions(std::string_view original, std::string_view translation) {
    return conversionsOf(original, true).empty() ||
           conversionsOf(original, false) == conversionsOf(translation, false);
}

// The first byte carries the length and the top bits, each later one six more bits: 0x20ac becomes
// e2 82 ac.
void appendUtf8(std::string& text, char32_t code) {
    const auto tail = [&](int shift) { text += static_cast<char>(0x80 | (code >> shift & 0x3f)); };
    if (code < 0x80) {
        text += static_cast<char>(code);
    } else if (code < 0x800) {
        text += static_cast<char>(0xc0 | code >> 6);
        tail(0);
    } else if (code < 0x10000) {
        text += static_cast<char>(0xe0 | code >> 12);
        tail(6);
        tail(0);
    } else {
        text += static_cast<char>(0xf0 | code >> 18);
        tail(12);
        tail(6);
        tail(0);
    }
}

std::string fileNameOf(const std::string& path) {
    return std::filesystem::path(path).filename().string();
}

std::string fileStem(std::string_view path) {
    // Without a slash rfind gives npos, and adding 1 wraps to 0, which keeps the whole path.
    path = path.substr(path.rfind('/') + 1);
    const std::size_t dot = path.rfind('.');
    // A dot in front is part of the name, so ".ini" stays whole, while "a.fr.ini" gives "a.fr".
    return std::string(dot == 0 ? path : path.substr(0, dot));
}

std::optional<std::string> readText(const std::string& path) {
    std::error_code error;
    if (!std::filesystem::is_regular_file(path, error)) return {};
    // The size is checked before reading, so an oversized file never gets into memory.
    const std::uintmax_t size = std::filesystem::file_size(path, error);
    if (error || size > kLargestText) return {};
    // The file can vanish or become locked after the checks, so a failed read also counts as
    // unreadable. An empty file is no failure and gives an empty string.
    try {
        const auto bytes = readFile(path);
        return std::string(bytes.begin(), bytes.end());
    } catch (const std::exception&) {
        return {};
    }
}

} // namespace vyr::formats
