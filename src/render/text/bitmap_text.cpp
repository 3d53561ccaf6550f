/*
 * Draws text with a bitmap font whose glyphs are packed into one white texture and tinted as they
 * are drawn. The constructor places and uploads the glyphs; after that, draw() and width() both
 * convert the text to the font's bytes by the same function, so what is measured is what is drawn.
 * The rectangles are kept in the order of the font's glyphs, and that shared index is how a glyph
 * finds its picture.
 */
#include "render/text/text.h"

#include "formats/data/fonts.h"
#include "formats/text/languages.h"
#include "render/drawn_items.h"
#include "render/text/fonts.h"

#include <algorithm>
#include <cmath>

namespace vyr::render {

namespace lang = formats::lang;

static constexpr int kAtlasWidth = 512;

// Fills rows from left to right with a pixel between glyphs, and returns one place per glyph, in
// order. Three glyphs of 200 x 10 at width 512 land at x 0 and 201, then at x 0, y 11, which makes
// the height 21. Glyphs must be narrower than `width`, since a new row does not make them fit.
std::vector<SDL_Rect> placeGlyphs(const formats::Font& font, int width, int& height) {
    std::vector<SDL_Rect> places;
    places.reserve(font.glyphs.size());
    int x = 0, y = 0, rowHeight = 0;
    for (const formats::Glyph& glyph : font.glyphs) {
        if (x + glyph.width >= width) {
            y += rowHeight + 1;
            x = rowHeight = 0;
        }
        places.push_back({x, y, glyph.width, glyph.height});
        x += glyph.width + 1;
        rowHeight = std::max(rowHeight, glyph.height);
    }
    // At least 1, so that a font without glyphs still gives a valid texture size.
    height = std::max(y + rowHeight, 1);
    return places;
}

TextRenderer::TextRenderer(SDL_Renderer* renderer, const formats::Font& font)
    : renderer_(renderer), font_(font) {
    int height = 0;
    for (const SDL_Rect& place : placeGlyphs(font, kAtlasWidth, height))
        glyphRects_.push_back({place.x, place.y, place.w, place.h});
    std::vector<Colour> pixels(static_cast<std::size_t>(height) * kAtlasWidth);
    for (std::size_t i = 0; i < glyphRects_.size(); ++i) {
        const GlyphRect& rect = glyphRects_[i];
        // Glyph pixels follow each other row by row without padding, so one running iterator is
        // enough.
        auto ink = font.glyphs[i].pixels.begin();
        for (int row = 0; row < rect.height; ++row) {
            Colour* out = pixels.data() + static_cast<std::size_t>(rect.y + row) * kAtlasWidth + rect.x;
            // White takes on exactly the colour set by the colour mod; zero is fully transparent.
            for (int column = 0; column < rect.width; ++column) *out++ = *ink++ != 0 ? 0xffffffff : 0;
        }
    }

    atlas_.reset(
        SDL_CreateTexture(renderer, SDL_PIXELFORMAT_ABGR8888, SDL_TEXTUREACCESS_STATIC, kAtlasWidth, height));
    // Without a texture width() still works, and draw() gives up before it touches the atlas.
    if (!atlas_) return;
    SDL_SetTextureBlendMode(atlas_.get(), SDL_BLENDMODE_BLEND);
    SDL_SetTextureScaleMode(atlas_.get(), SDL_SCALEMODE_NEAREST);
    uploadTextureLogged(atlas_.get(), pixels.data(), kAtlasWidth, height, "game font");
}

TextRenderer::~TextRenderer() = default;

int TextRenderer::lineHeight() const {
    return font_.lineHeight;
}

// A similar character for one that the font lacks; 0 when there is none.
static unsigned char substituteFor(unsigned char byte, int codepage) {
    switch (byte) {
    case 168: return codepage == 1251 ? 197 : 0; // Cyrillic Yo as Ye
    case 184: return codepage == 1251 ? 229 : 0;
    case 150:
    case 151: return '-';
    case 145:
    case 146: return '\'';
    case 147:
    case 148: return '"';
    case 171:
    case 187: return codepage == 1252 ? '"' : 0; // guillemets
    default: return 0;
    }
}

// A western letter without its accent, in plain letters; empty for anything else.
static std::string plainLetter(char c) {
    // `char` may be signed; without the cast, no accented letter would compare as 192 or more.
    const auto byte = static_cast<unsigned char>(c);
    const bool letter = byte >= 192 || byte == 140 || byte == 156; // the last two are OE and oe in one
    return letter ? lang::recode({&c, 1}, lang::kWestern, lang::kCyrillic) : std::string();
}

// The text in the font's own encoding.
static std::string bytesFor(std::string_view text, const formats::Font& font) {
    const int codepage = lang::activeCodepage();
    std::string bytes = lang::forBitmapFont(text, codepage), result;
    if (codepage == 1251 && !lang::bitmapFontsCyrillic()) bytes = lang::recode(bytes, 1251, 1252);
    for (const char c : bytes) {
        const auto byte = static_cast<unsigned char>(c);
        // Only bytes from 128 up are replaced. Anything else without a glyph passes through, and
        // drawRun() leaves a gap for it.
        const bool missing = byte >= 128 && !font.glyphFor(byte);
        const unsigned char other = missing ? substituteFor(byte, codepage) : 0;
        const std::string plain = missing && codepage == 1252 ? plainLetter(c) : "";
        // A replacement counts only if the font has it. In 1252, a missing 151 becomes a hyphen
        // here, while a missing 233 has no entry in the table and goes on to plainLetter().
        if (other != 0 && font.glyphFor(other))
            result += static_cast<char>(other);
        else if (!plain.empty())
            result += plain;
        else
            result += c;
    }
    return result;
}

void TextRenderer::drawRun(std::string_view bytes, float x, float y, Colour colour, float scale) {
    // The tint stays with the texture, so each run sets it anew; the shadow and the text share one
    // atlas.
    SDL_SetTextureColorMod(atlas_.get(), redOf(colour), greenOf(colour), blueOf(colour));
    SDL_SetTextureAlphaMod(atlas_.get(), alphaOf(colour));
    y = std::round(y);
    for (const char c : bytes) {
        const formats::Glyph* glyph = font_.glyphFor(static_cast<unsigned char>(c));
        if (!glyph) {
            // The space has a width of its own, without the spacing added after glyphs.
            x += static_cast<float>(font_.spaceWidth) * scale;
            continue;
        }
        // glyphFor() points into `font_.glyphs`, so the distance from its start is the glyph's
        // index.
        const GlyphRect& rect = glyphRects_[static_cast<std::size_t>(glyph - font_.glyphs.data())];
        const auto width = static_cast<float>(rect.width), height = static_cast<float>(rect.height);
        const SDL_FRect from{static_cast<float>(rect.x), static_cast<float>(rect.y), width, height};
        // Only the drawn place is rounded, while `x` keeps its fraction, so errors do not add up.
        // With steps of 7.5 from 0 the glyphs stand at 0, 8 and 15.
        const SDL_FRect to{std::round(x), y, width * scale, height * scale};
        if (rect.width > 0) SDL_RenderTexture(renderer_, atlas_.get(), &from, &to);
        x += static_cast<float>(font_.spacing + rect.width) * scale;
    }
}

float TextRenderer::draw(std::string_view text, float x, float y, Colour colour, float scale, bool shadow) {
    const std::string bytes = bytesFor(text, font_);
    const float width = static_cast<float>(font_.textWidth(bytes)) * scale;
    // Records the text as it was passed in, before conversion, and even when there is no texture
    // to draw from.
    recordDrawn("text", text, {x, y, width, static_cast<float>(font_.lineHeight) * scale});
    if (!atlas_) return 0;
    // Whole scales keep pixels sharp with nearest sampling; at 1.5 that would make some of them
    // wider than others.
    SDL_SetTextureScaleMode(atlas_.get(),
                            scale == std::floor(scale) ? SDL_SCALEMODE_NEAREST : SDL_SCALEMODE_PIXELART);
    // Drawn first so that the text covers it, one font pixel right and down, in black at three
    // quarters of the alpha: 255 gives 191. The returned width leaves it out.
    if (shadow) drawRun(bytes, x + scale, y + scale, withAlpha(0, alphaOf(colour) * 3 / 4), scale);
    drawRun(bytes, x, y, colour, scale);
    return width;
}

float TextRenderer::width(std::string_view text, float scale) const {
    return static_cast<float>(font_.textWidth(bytesFor(text, font_))) * scale;
}

} // namespace vyr::render
