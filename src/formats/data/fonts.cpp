/*
 * Reads bitmap fonts and their palettes of 16 colours, and measures text. A text byte becomes a
 * character through charMap, and the character less firstChar is the place of its glyph. The
 * measuring uses the same look-up as any caller of glyphFor, so both agree on which bytes have no
 * glyph.
 */
#include "formats/data/fonts.h"

#include "formats/data/bytes.h"
#include "formats/data/files.h"

#include <algorithm>
#include <stdexcept>

namespace vyr::formats {

Font parseFont(std::span<const std::uint8_t> bytes, std::span<const std::uint8_t> map) {
    constexpr std::size_t headerSize = 1032, glyphHeaderSize = 8;
    constexpr std::uint32_t largestSide = 256;
    if (bytes.size() < headerSize) throw std::runtime_error("FNT: too small");
    Font font;
    font.spaceWidth = bytes[1];
    font.firstChar = bytes[2];
    font.spacing = bytes[3];
    font.lineHeight = bytes[4];
    ByteReader reader(bytes, headerSize);
    // No count of glyphs is read: they follow one another until fewer than 8 bytes are left.
    while (reader.remaining() >= glyphHeaderSize) {
        const std::uint32_t width = reader.u32(), height = reader.u32();
        if (width > largestSide || height > largestSide) throw std::runtime_error("FNT: bad glyph size");
        const auto pixels = reader.take(std::size_t{width} * height);
        font.glyphs.push_back({static_cast<std::int32_t>(width),
                               static_cast<std::int32_t>(height),
                               {pixels.begin(), pixels.end()}});
    }
    // Without a map each byte stands for itself, but control bytes become spaces and so have no
    // glyph.
    for (std::size_t i = 0; i < font.charMap.size(); i++)
        font.charMap[i] = static_cast<std::uint8_t>(i < 32 ? 32 : i);
    // A map of any other length than 256, such as the empty one of a font without a map file,
    // leaves these defaults.
    if (map.size() == font.charMap.size()) std::ranges::copy(map, font.charMap.begin());
    return font;
}

Font loadFont(const std::string& fontPath, const std::string& mapPath) {
    const auto map = mapPath.empty() ? std::vector<std::uint8_t>{} : readFile(mapPath);
    return parseFont(readFile(fontPath), map);
}

FontPalette parseFontPalette(std::span<const std::uint8_t> bytes) {
    if (bytes.size() < 64) throw std::runtime_error("FPL: too small");
    FontPalette palette;
    const auto widen = [&](std::size_t place) {
        // Keeps the upper five bits and repeats the top three below them, so that full stays full:
        // 0xFF gives 0xFF, 0x80 gives 0x84.
        return (std::uint32_t{bytes[place]} & 0xF8u) | bytes[place] >> 5;
    };
    // Red ends in the lowest byte and alpha is always 255; the fourth stored byte is not used.
    for (std::size_t i = 0; i < palette.size(); i++) // stored blue first
        palette[i] = widen(i * 4 + 2) | widen(i * 4 + 1) << 8 | widen(i * 4) << 16 | 0xFF000000u;
    return palette;
}

FontPalette loadFontPalette(const std::string& path) {
    return parseFontPalette(readFile(path));
}

const Glyph* Font::glyphFor(std::uint8_t byte) const {
    const int character = charMap[byte];
    // Must come before the cast, which would turn a negative difference into a huge index. With
    // firstChar 33, character 65 is glyph 32.
    if (character == ' ' || character < firstChar) return nullptr;
    const auto index = static_cast<std::size_t>(character - firstChar);
    return index < glyphs.size() ? &glyphs[index] : nullptr;
}

std::int32_t Font::textWidth(std::string_view bytes) const {
    std::int32_t width = 0;
    for (const char byte : bytes) {
        const Glyph* glyph = glyphFor(static_cast<std::uint8_t>(byte));
        // The last glyph's spacing counts too. With spacing 1, a space of 4 and glyphs 5 wide, "A
        // A" is 6 + 4 + 6 = 16.
        width += glyph ? spacing + glyph->width : spaceWidth;
    }
    return width;
}

} // namespace vyr::formats
