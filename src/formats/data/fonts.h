// The older game's bitmap fonts.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace vyr::formats {

struct Glyph {
    std::int32_t width = 0;
    std::int32_t height = 0;
    std::vector<std::uint8_t> pixels; // 0: background
};

struct Font {
    std::int32_t spaceWidth = 0; // advance of any byte without a glyph
    std::int32_t firstChar = 0;  // character of the first glyph
    std::int32_t spacing = 0;    // added after each glyph
    std::int32_t lineHeight = 0;
    std::vector<Glyph> glyphs;
    std::array<std::uint8_t, 256> charMap{}; // text byte to character

    const Glyph* glyphFor(std::uint8_t byte) const; // null: none
    std::int32_t textWidth(std::string_view bytes) const;
};

Font parseFont(std::span<const std::uint8_t> font, std::span<const std::uint8_t> map);
Font loadFont(const std::string& fontPath, const std::string& mapPath);

using FontPalette = std::array<std::uint32_t, 16>;
FontPalette parseFontPalette(std::span<const std::uint8_t> bytes);
FontPalette loadFontPalette(const std::string& path);

} // namespace vyr::formats
