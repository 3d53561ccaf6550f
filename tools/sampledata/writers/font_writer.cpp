/*
 * Writes fonts with their colours and character table, and reduces 15-bit tiles to one shared
 * palette. Fonts take their glyphs from fontArt, while tiles arrive finished and leave through
 * r16Bytes. Tile pixels and palette agree only because both follow the order of one sorted colour
 * list.
 */
#include "sampledata/writers/font_writer.h"

#include "sampledata/writers/bytes_writer.h"
#include "sampledata/writers/r16_writer.h"

#include <algorithm>
#include <map>
#include <string>

namespace sampledata {

namespace {

std::vector<std::uint8_t> fontFile(const FontArt& font) {
    ByteWriter out;
    out.u8(0);
    out.u8(static_cast<unsigned>(font.spaceWidth));
    out.u8(static_cast<unsigned>(font.first));
    out.u8(static_cast<unsigned>(font.spacing));
    out.u8(static_cast<unsigned>(font.lineHeight));
    // Five bytes are written so far, so 1027 zeros follow; the glyphs start at 1032 whatever
    // fields are added before.
    out.fill(1032 - out.bytes.size());
    for (const Frame& glyph : font.glyphs) {
        out.i32(glyph.width);
        out.i32(glyph.height);
        out.raw(glyph.indexed);
    }
    return std::move(out.bytes);
}

} // namespace

void writeFonts(const std::filesystem::path& data, int codepage) {
    writeFile(data / "FONT.FNT", fontFile(fontArt(false, codepage)));
    const FontArt coloured = fontArt(true, codepage);
    writeFile(data / "FONTCOL.FNT", fontFile(coloured));
    ByteWriter palette; // blue first
    for (const std::uint16_t colour : coloured.palette) {
        // Five bits become eight by a shift, so full blue, 31, is stored as 248.
        palette.u8(static_cast<unsigned>(colour & 31) << 3);
        palette.u8(static_cast<unsigned>(colour >> 5 & 31) << 3);
        palette.u8(static_cast<unsigned>(colour >> 10 & 31) << 3);
        palette.u8(0);
    }
    writeFile(data / "FONTCOL.FPL", palette.bytes);
    ByteWriter map;
    for (unsigned byte = 0; byte < 256; ++byte) map.u8(byte < 32 ? 32 : byte);
    writeFile(data / "bin" / "FONT.BIN", map.bytes);
}

void writeIndexedTiles(const std::filesystem::path& data, std::string_view name,
                       std::span<const Frame> tiles) {
    // The commonest colours win; the others take their nearest.
    std::map<std::uint16_t, int> uses;
    for (const Frame& tile : tiles)
        for (const std::uint16_t pixel : tile.rgb555) ++uses[pixel];
    std::vector<std::pair<std::uint16_t, int>> common(uses.begin(), uses.end());
    // The map hands the colours over in rising order and the sort is stable, so equally common
    // colours keep that order and the same tiles give the same palette.
    std::ranges::stable_sort(common, [](const auto& a, const auto& b) { return a.second > b.second; });
    if (common.size() > 255) common.resize(255);

    std::map<std::uint16_t, std::uint8_t> numbers;
    for (const auto& [colour, count] : uses) {
        const auto distance = [colour](const auto& entry) {
            int sum = 0;
            for (const int shift : {0, 5, 10}) {
                const int difference = (colour >> shift & 31) - (entry.first >> shift & 31);
                sum += difference * difference;
            }
            return sum;
        };
        const auto nearest = std::ranges::min_element(common, {}, distance);
        // Numbers start at 1, as entry 0 is kept out of use. A colour that made the list finds
        // itself at distance 0.
        numbers[colour] = static_cast<std::uint8_t>(nearest - common.begin() + 1);
    }
    std::vector<Frame> indexed;
    for (const Frame& tile : tiles) {
        Frame& frame = indexed.emplace_back(tile);
        // r16Bytes takes a frame that still has rgb555 pixels for a 16-bit one, so they must go.
        frame.rgb555.clear();
        for (const std::uint16_t pixel : tile.rgb555) frame.indexed.push_back(numbers[pixel]);
    }
    writeFile(data / name, r16Bytes(indexed));

    ByteWriter palette; // six bits a channel, red first
    // This black is entry 0, which shifts the listed colours to 1 and up, as in the numbers above.
    palette.fill(3);
    for (const auto& [colour, count] : common)
        for (const int shift : {10, 5, 0}) palette.u8(static_cast<unsigned>(colour >> shift & 31) << 1);
    // The file has 256 entries of 3 bytes even when the tiles use fewer colours.
    palette.fill(768 - palette.bytes.size());
    writeFile(data / "bin" / "PALETTE.BIN", palette.bytes);
}

} // namespace sampledata
