// The game's bitmap fonts, made from the typeface of the program's own pages.
#define STB_TRUETYPE_IMPLEMENTATION
#define STBTT_STATIC
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wunused-function"
#pragma GCC diagnostic ignored "-Wshadow"
#pragma GCC diagnostic ignored "-Wextra"
#include <stb/stb_truetype.h>
#pragma GCC diagnostic pop

#include "sampledata/art/art.h"
#include "sampledata/art/writing.h"

#include "formats/text/languages.h"
#include "sampledata/art/palette.h"

#include <cmath>
#include <string>

namespace sampledata {

namespace {

// Built into the program, so no font file is needed when it runs. stb_truetype reads from these
// bytes for as long as a face is used, so they must stay in place.
constexpr unsigned char kTypeface[] = {
#embed "DejaVuSans-Bold.ttf"
};

// Decodes only the first letter, of one to three bytes; an empty or cut-off one gives 0. The bytes
// C3 A9 become 3 << 6 | 0x29 = 233.
int codePointOf(std::string_view utf8) {
    if (utf8.empty()) return 0;
    const auto byte = [&](std::size_t i) { return static_cast<unsigned char>(utf8[i]); };
    if (byte(0) < 0x80) return byte(0);
    if (byte(0) < 0xe0 && utf8.size() > 1) return (byte(0) & 31) << 6 | (byte(1) & 63);
    return utf8.size() > 2 ? (byte(0) & 15) << 12 | (byte(1) & 63) << 6 | (byte(2) & 63) : 0;
}

std::vector<int> codePointsOf(std::string_view words) {
    std::vector<int> letters;
    // Bytes of the form 10xxxxxx continue a letter; any other byte starts one, and decoding begins
    // there.
    for (std::size_t at = 0; at < words.size(); ++at)
        if ((static_cast<unsigned char>(words[at]) & 0xc0) != 0x80)
            letters.push_back(codePointOf(words.substr(at)));
    return letters;
}

} // namespace

// Counts letters rather than bytes, so an accented letter of two bytes is one.
int lettersIn(std::string_view words) {
    return static_cast<int>(codePointsOf(words).size());
}

// Goes over the letters twice: first to add up their advances, as the start depends on the whole
// width, then to draw. Returns the width in pixels, rounded, including anything clipped away.
int write(ColourCanvas& canvas, std::string_view words, double centreX, int top, double size,
          std::uint16_t colour) {
    stbtt_fontinfo face{};
    stbtt_InitFont(&face, kTypeface, 0);
    const float scale = stbtt_ScaleForPixelHeight(&face, static_cast<float>(size));
    int ascent = 0;
    stbtt_GetFontVMetrics(&face, &ascent, nullptr, nullptr);
    const std::vector<int> letters = codePointsOf(words);
    float width = 0;
    for (const int letter : letters) {
        int advance = 0;
        stbtt_GetCodepointHMetrics(&face, letter, &advance, nullptr);
        width += static_cast<float>(advance) * scale;
    }
    float x = static_cast<float>(centreX) - width / 2;
    for (const int letter : letters) {
        int advance = 0, w = 0, h = 0, dx = 0, dy = 0;
        stbtt_GetCodepointHMetrics(&face, letter, &advance, nullptr);
        unsigned char* ink = stbtt_GetCodepointBitmap(&face, scale, scale, letter, &w, &h, &dx, &dy);
        // x keeps its fraction and only each letter's place is rounded, so the errors do not add
        // up along the line. The baseline lies the scaled ascent below top, and dy leads from
        // there to the bitmap's first row.
        const int left = static_cast<int>(std::lround(x)) + dx,
                  line = top + static_cast<int>(static_cast<float>(ascent) * scale + 0.5f) + dy;
        for (int row = 0; row < h; ++row) {
            for (int column = 0; column < w; ++column) {
                const int px = left + column, py = line + row, cover = ink[row * w + column];
                // Letters may hang over the canvas; those pixels are skipped.
                if (px < 0 || py < 0 || px >= canvas.width || py >= canvas.height) continue;
                std::uint16_t& pixel = canvas.pixels[static_cast<std::size_t>(py * canvas.width + px)];
                int mixed = 0;
                // Blends each five-bit channel by the ink's cover: 0 keeps the pixel, 255 gives
                // the full colour, and 127 rounds to the nearest. A channel of 10 under 20 at
                // cover 128 becomes 15.
                for (const int shift : {10, 5, 0})
                    mixed |=
                        ((pixel >> shift & 31) * (255 - cover) + (colour >> shift & 31) * cover + 127) / 255
                        << shift;
                pixel = static_cast<std::uint16_t>(mixed);
            }
        }
        stbtt_FreeBitmap(ink, nullptr);
        x += static_cast<float>(advance) * scale;
    }
    return static_cast<int>(width + 0.5f);
}

// Makes one glyph for each byte from font.first to 255, in that order, so a glyph's place is its
// byte minus font.first. The codepage decides which letter a byte stands for.
FontArt fontArt(bool coloured, int codepage) {
    constexpr int kSize = 13;
    FontArt font{.spaceWidth = 4, .spacing = 1, .lineHeight = kSize, .glyphs = {}, .palette = {}};
    stbtt_fontinfo face{};
    stbtt_InitFont(&face, kTypeface, 0);
    const float scale = stbtt_ScaleForPixelHeight(&face, kSize);
    int ascent = 0;
    stbtt_GetFontVMetrics(&face, &ascent, nullptr, nullptr);
    const int base = static_cast<int>(static_cast<float>(ascent) * scale + 0.5f);
    for (int byte = font.first; byte < 256; ++byte) {
        const std::string text =
            vyr::formats::lang::toUtf8(std::string(1, static_cast<char>(byte)), codepage);
        int width = 0, height = 0, x = 0, y = 0;
        const int glyph = stbtt_FindGlyphIndex(&face, codePointOf(text));
        // A letter the typeface lacks has no bitmap; width and height stay 0, so the loops below
        // never touch the null pointer.
        unsigned char* ink =
            glyph ? stbtt_GetGlyphBitmap(&face, scale, scale, glyph, &width, &height, &x, &y) : nullptr;
        const auto cover = [&](int column, int row) {
            const int share = ink[row * width + column];
            // Faint ink is dropped. Plain fonts have one shade only and need a higher limit, or
            // their strokes would grow fat.
            return share < (coloured ? 40 : 100) ? 0 : share;
        };
        // Faint columns at its sides would only push the letters apart.
        const auto empty = [&](int column) {
            for (int row = 0; row < height; ++row)
                if (cover(column, row)) return false;
            return true;
        };
        int left = 0, right = width;
        while (left < right && empty(left)) ++left;
        while (left < right && empty(right - 1)) --right;

        // At least one column wide, even for a letter without ink. Trimming uses the same cover as
        // drawing, so no visible column is lost.
        Frame frame{std::max(right - left, 1), kSize, 0, 0, {}, {}};
        frame.indexed.resize(static_cast<std::size_t>(frame.width * kSize));
        for (int row = 0; row < height; ++row) {
            const int line = base + y + row;
            // Rows above or below the line's 13 pixels are cut off.
            for (int column = left; column < right && line >= 0 && line < kSize; ++column) {
                const int share = cover(column, row);
                // Tinted text keeps colour 1 dark, so the letters' soft edges get that one.
                const int shade = share == 0 ? 0 : !coloured ? 15 : share < 110 ? 1 : share / 17;
                frame.indexed[static_cast<std::size_t>(line * frame.width + column - left)] =
                    static_cast<std::uint8_t>(shade);
            }
        }
        stbtt_FreeBitmap(ink, nullptr);
        font.glyphs.push_back(std::move(frame));
    }
    // Sixteen steps from dark brown to a warm near-white, one for each shade a glyph can hold.
    for (int i = 0; i < 16; ++i)
        font.palette[static_cast<std::size_t>(i)] = rgb(0.15 + 0.055 * i, 0.1 + 0.055 * i, 0.05 + 0.05 * i);
    return font;
}

} // namespace sampledata
