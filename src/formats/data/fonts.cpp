#include "formats/data/fonts.h"

#include <stdexcept>

namespace vyr::formats {

Font parseFont(std::span<const std::uint8_t>, std::span<const std::uint8_t>) {
    throw std::runtime_error("fonts cannot be read yet");
}
Font loadFont(const std::string&, const std::string&) {
    return parseFont({}, {});
}
FontPalette parseFontPalette(std::span<const std::uint8_t>) {
    throw std::runtime_error("font palettes cannot be read yet");
}
FontPalette loadFontPalette(const std::string&) {
    return parseFontPalette({});
}

const Glyph* Font::glyphFor(std::uint8_t byte) const {
    const int character = charMap[byte];
    if (character == ' ' || character < firstChar) return nullptr;
    const auto index = static_cast<std::size_t>(character - firstChar);
    return index < glyphs.size() ? &glyphs[index] : nullptr;
}

std::int32_t Font::textWidth(std::string_view bytes) const {
    std::int32_t width = 0;
    for (const char byte : bytes) {
        const Glyph* glyph = glyphFor(static_cast<std::uint8_t>(byte));
        width += glyph ? spacing + glyph->width : spaceWidth;
    }
    return width;
}

} // namespace vyr::formats
