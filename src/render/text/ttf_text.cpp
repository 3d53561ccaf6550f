/*
 * Turns strings into textured quads: bytes become code points, code points become glyphs packed
 * into a texture for their pixel size, and a whole line goes to the renderer as one list of
 * triangles. Measuring and drawing walk the text through the same layout, so both apply the same
 * kerning and advances, and both put glyphs met for the first time into the atlas. An atlas that
 * ran out of room is replaced when its size is next asked for, so a reference to it must not be
 * kept from one text to the next. The font data is read only after the constructor has accepted
 * it, and the public calls check that first.
 */
#include "render/text/text.h"

#include "formats/text/languages.h"
#include "render/drawn_items.h"
#include "render/text/fonts.h"
#include "render/text/translate.h"

#include <SDL3/SDL_log.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>

#define STB_TRUETYPE_IMPLEMENTATION
#define STBTT_STATIC
#include <stb/stb_truetype.h>

namespace vyr::render {

// Small letters take a quarter of the memory, and a page that shows them first less of its frame.
static constexpr int atlasSide(int pixelSize) {
    // At four bytes a pixel, 512 squared is 1 MiB and 1024 squared is 4 MiB.
    return pixelSize <= 24 ? 512 : 1024;
}
static constexpr int kAscii = 128;
// Marks a pair not yet looked up. Zero would not do, since it is the usual answer for pairs
// without kerning.
static constexpr std::int16_t kUnknownKerning = std::numeric_limits<std::int16_t>::min();

// Glyphs are packed in rows from left to right. The pen is the top left of the next free place,
// and it starts at 1 to leave room for the clear border.
struct TtfFont::Atlas {
    TexturePtr texture;    // null when it could not be made: text is measured but not drawn
    std::int32_t side = 0; // of the texture
    std::int32_t penX = 1, penY = 1, rowHeight = 0;
    // Set by rasterise, acted on by the next call of atlas(); until then the glyphs already placed
    // stay usable.
    bool full = false;                 // some glyph found no room
    float scale = 0;                   // font units to pixels
    float baseline = 0;                // from the top of a line
    // Indexed directly by code point, so code points below 0x460 need no hashing.
    std::array<Glyph, 0x460> common{}; // Latin to Cyrillic
    std::unordered_map<std::uint32_t, Glyph> others;
};

TtfFont::TtfFont(SDL_Renderer* renderer, const unsigned char* data, std::size_t size)
    : renderer_(renderer), info_(std::make_unique<stbtt_fontinfo>()) {
    // Leaves valid_ false and the kerning table empty, which is why width and draw must return
    // before they reach layout.
    if (!data || size == 0) return;
    const int offset = stbtt_GetFontOffsetForIndex(data, 0);
    valid_ = offset >= 0 && stbtt_InitFont(info_.get(), data, offset) != 0;
    asciiKerning_.assign(kAscii * kAscii, kUnknownKerning);
}

// Defined here because Atlas and stbtt_fontinfo are complete types only in this file.
TtfFont::~TtfFont() = default;

// An unknown name gives null data and size 0, which the constructor turns into a font that is not
// valid, and so into null here.
std::unique_ptr<TtfFont> builtInFont(SDL_Renderer* renderer, std::string_view name) {
    std::size_t size = 0;
    const unsigned char* data = embeddedFont(name, size);
    auto font = std::make_unique<TtfFont>(renderer, data, size);
    return font->valid() ? std::move(font) : nullptr;
}

// --- Characters ------------------------------------------------------------------------------------------

// Bytes that follow a lead byte; -1 for a byte that cannot lead.
static int followers(unsigned char lead) {
    if (lead < 0x80) return 0;
    if (lead < 0xc0 || lead >= 0xf8) return -1;
    return lead < 0xe0 ? 1 : lead < 0xf0 ? 2 : 3;
}

// Overlong forms and surrogates pass, as only the pattern of the bytes is checked. Empty text
// counts as UTF-8.
bool isUtf8(std::string_view text) {
    for (std::size_t i = 0; i < text.size();) {
        const int more = followers(static_cast<unsigned char>(text[i++]));
        // The bytes left are counted before any is read, so a character cut off at the end is
        // refused rather than read past.
        if (more < 0 || text.size() - i < static_cast<std::size_t>(more)) return false;
        for (int k = 0; k < more; ++k) {
            if ((static_cast<unsigned char>(text[i++]) & 0xc0) != 0x80) return false;
        }
    }
    return true;
}

// Takes valid UTF-8.
static void decodeUtf8(std::string_view text, std::vector<std::uint32_t>& out) {
    for (std::size_t i = 0; i < text.size();) {
        const auto lead = static_cast<unsigned char>(text[i++]);
        const int more = followers(lead);
        // The mask keeps the lead byte's payload: 0x1f, 0x0f or 0x07 for one, two or three
        // followers. For C3 A9 the lead gives 3, and 3 << 6 | 0x29 is 0xE9.
        std::uint32_t codePoint = more == 0 ? lead : lead & (0x3fu >> more);
        for (int k = 0; k < more; ++k)
            codePoint = codePoint << 6 | (static_cast<unsigned char>(text[i++]) & 0x3fu);
        out.push_back(codePoint);
    }
}

static void decodeInto(std::string_view text, std::vector<std::uint32_t>& out) {
    out.clear();
    // Decided for the text as a whole: a single stray byte sends all of it through the code page.
    if (isUtf8(text))
        decodeUtf8(text, out);
    else
        decodeUtf8(formats::lang::toUtf8(text, formats::lang::activeCodepage()), out);
}

std::vector<std::uint32_t> TtfFont::decode(std::string_view text) {
    std::vector<std::uint32_t> result;
    decodeInto(text, result);
    return result;
}

// --- Glyphs ----------------------------------------------------------------------------------------------

TtfFont::Atlas& TtfFont::atlas(float pixelSize) {
    // Rounds to the nearest whole size, but never below 4: 13.5 becomes 14, and 2 becomes 4.
    const int size = pixelSize < 4.5f ? 4 : static_cast<int>(pixelSize + 0.5f);
    std::unique_ptr<Atlas>& atlas = atlases_[size];
    if (atlas && !atlas->full) return *atlas;

    // Assigning to the slot destroys a full atlas together with its texture.
    atlas = std::make_unique<Atlas>();
    atlas->side = atlasSide(size);
    int ascent = 0, descent = 0, lineGap = 0;
    stbtt_GetFontVMetrics(info_.get(), &ascent, &descent, &lineGap);
    atlas->scale = stbtt_ScaleForPixelHeight(info_.get(), static_cast<float>(size));
    // A whole number, so that glyph bitmaps land on whole pixels.
    atlas->baseline = std::round(atlas->scale * static_cast<float>(ascent));
    atlas->texture.reset(SDL_CreateTexture(renderer_, SDL_PIXELFORMAT_ABGR8888, SDL_TEXTUREACCESS_STATIC,
                                           atlas->side, atlas->side));
    if (SDL_Texture* texture = atlas->texture.get()) {
        SDL_SetTextureBlendMode(texture, SDL_BLENDMODE_BLEND);
        // Texels are drawn one to a pixel, so there is nothing to smooth.
        SDL_SetTextureScaleMode(texture, SDL_SCALEMODE_NEAREST);
    } else {
        SDL_Log("Font: no texture for size %d: %s", size, SDL_GetError());
    }
    return *atlas;
}

const TtfFont::Glyph& TtfFont::glyph(Atlas& atlas, std::uint32_t codePoint) {
    // References into an unordered_map survive later insertions, so the glyph stays put while
    // others are added.
    Glyph& glyph = codePoint < atlas.common.size() ? atlas.common[codePoint] : atlas.others[codePoint];
    if (!glyph.known) rasterise(atlas, codePoint, glyph);
    return glyph;
}

void TtfFont::rasterise(Atlas& atlas, std::uint32_t codePoint, Glyph& glyph) {
    // Set before the early returns, so a glyph that is empty or found no room is not tried again
    // in this atlas.
    glyph.known = true;
    int index = stbtt_FindGlyphIndex(info_.get(), static_cast<int>(codePoint));
    // Index 0 is the font's missing glyph; a question mark stands in for it, except for a space.
    if (index == 0 && codePoint != ' ') index = stbtt_FindGlyphIndex(info_.get(), '?');
    int advance = 0, bearing = 0;
    stbtt_GetGlyphHMetrics(info_.get(), index, &advance, &bearing);
    glyph.advance = static_cast<float>(advance) * atlas.scale;

    int x0 = 0, y0 = 0, x1 = 0, y1 = 0;
    stbtt_GetGlyphBitmapBoxSubpixel(info_.get(), index, atlas.scale, atlas.scale, 0, 0, &x0, &y0, &x1, &y1);
    const int w = x1 - x0, h = y1 - y0;
    // A space ends here with its advance known and no size.
    if (w <= 0 || h <= 0 || !atlas.texture) return;
    // The last column and row stay free for the border: at side 512 a glyph may reach texel 510.
    if (atlas.penX + w > atlas.side - 1) {
        atlas.penX = 1;
        atlas.penY += atlas.rowHeight + 1;
        atlas.rowHeight = 0;
    }
    // A glyph that finds no room stays invisible, but keeps its place in the line. The next text gets a new
    // texture: other players may write thousands of rare letters.
    if (atlas.penX + w > atlas.side - 1 || atlas.penY + h > atlas.side - 1) {
        atlas.full = true;
        return;
    }

    std::vector<unsigned char> coverage(static_cast<std::size_t>(w) * static_cast<std::size_t>(h));
    stbtt_MakeGlyphBitmapSubpixel(info_.get(), coverage.data(), w, h, w, atlas.scale, atlas.scale, 0, 0,
                                  index);
    // Each glyph brings its clear border: to clear the whole texture first takes longer than a frame has.
    const int stride = w + 2;
    // White with no alpha, so that the vertex colour alone decides the tint.
    std::vector<Colour> pixels(static_cast<std::size_t>(stride) * static_cast<std::size_t>(h + 2),
                               0x00ffffff);
    for (int y = 0; y < h; ++y)
        for (int x = 0; x < w; ++x)
            pixels[static_cast<std::size_t>((y + 1) * stride + x + 1)] =
                withAlpha(0x00ffffff, coverage[static_cast<std::size_t>(y * w + x)]);
    // Neighbours share a border: a glyph 10 wide at 1 covers 1 to 10 and clears 0 and 11, and the
    // next one starts at 12.
    const SDL_Rect place{atlas.penX - 1, atlas.penY - 1, stride, h + 2};
    SDL_UpdateTexture(atlas.texture.get(), &place, pixels.data(), 4 * stride);

    glyph.x = atlas.penX;
    glyph.y = atlas.penY;
    glyph.width = w;
    glyph.height = h;
    glyph.offsetX = x0;
    glyph.offsetY = y0;
    atlas.penX += w + 1;
    atlas.rowHeight = std::max(atlas.rowHeight, h);
}

int TtfFont::kerning(std::uint32_t previous, std::uint32_t codePoint) {
    const bool ascii = previous < kAscii && codePoint < kAscii;
    // The ASCII table has a row for each first character: 'A' then 'V' is 65 * 128 + 86 = 8406.
    // Other pairs are keyed with the first character in the high 32 bits.
    std::int16_t& units =
        ascii
            ? asciiKerning_[previous * kAscii + codePoint]
            : kerning_.try_emplace(std::uint64_t{previous} << 32 | codePoint, kUnknownKerning).first->second;
    if (units == kUnknownKerning)
        units = static_cast<std::int16_t>(stbtt_GetCodepointKernAdvance(
            info_.get(), static_cast<int>(previous), static_cast<int>(codePoint)));
    return units;
}

// --- Lines -----------------------------------------------------------------------------------------------

template<class Visit> float TtfFont::layout(Atlas& atlas, std::string_view text, Visit visit) {
    // Fills a member shared by all calls, so visit must not start another layout.
    decodeInto(text, codePoints_);
    float pen = 0;
    std::uint32_t previous = 0;
    for (const std::uint32_t codePoint : codePoints_) {
        // Previous is 0 at the start of a line, so the first character gets no kerning.
        if (previous != 0) pen += static_cast<float>(kerning(previous, codePoint)) * atlas.scale;
        const Glyph& current = glyph(atlas, codePoint);
        visit(current, pen);
        pen += current.advance;
        previous = codePoint;
    }
    return pen;
}

float TtfFont::width(std::string_view text, float pixelSize) {
    if (!valid_) return 0;
    return std::ceil(layout(atlas(pixelSize), text, [](const Glyph&, float) {}));
}

static void addQuad(std::vector<SDL_Vertex>& vertices, float x, float y, const SDL_FRect& from, float texel,
                    SDL_FColor colour) {
    const float u0 = from.x * texel, v0 = from.y * texel;
    const float u1 = (from.x + from.w) * texel, v1 = (from.y + from.h) * texel;
    vertices.push_back({{x, y}, colour, {u0, v0}});
    vertices.push_back({{x + from.w, y}, colour, {u1, v0}});
    vertices.push_back({{x + from.w, y + from.h}, colour, {u1, v1}});
    vertices.push_back({{x, y + from.h}, colour, {u0, v1}});
}

// The whole line, shadow first, goes to the renderer in one call.
float TtfFont::draw(std::string_view text, float x, float y, float pixelSize, Colour colour,
                    float shadowOffset, float shadowStrength) {
    if (!valid_) return 0;
    // One reference serves both passes, so shadow and text use the same texture even if it fills
    // up on the way.
    Atlas& cache = atlas(pixelSize);
    x = std::round(x);
    y = std::round(y);
    vertices_.clear();
    const auto addLine = [&](float left, float top, Colour tint) {
        const SDL_FColor vertexColour = floatColour(tint);
        return layout(cache, text, [&](const Glyph& glyph, float pen) {
            if (glyph.width == 0) return;
            const SDL_FRect from{static_cast<float>(glyph.x), static_cast<float>(glyph.y),
                                 static_cast<float>(glyph.width), static_cast<float>(glyph.height)};
            // The pen keeps its fraction and only the final position is rounded, so rounding
            // errors do not add up along the line.
            addQuad(vertices_, std::round(left + pen + static_cast<float>(glyph.offsetX)),
                    top + cache.baseline + static_cast<float>(glyph.offsetY), from,
                    1 / static_cast<float>(cache.side), vertexColour);
        });
    };
    // Quads are drawn in order, so the shadow has to come first to lie underneath. An alpha of 200
    // at strength 0.75 gives 150.
    if (shadowOffset != 0)
        addLine(x + shadowOffset, y + shadowOffset,
                withAlpha(0, static_cast<int>(static_cast<float>(alphaOf(colour)) * shadowStrength)));
    const float advance = addLine(x, y, colour);
    recordDrawn("text", text, {x, y, advance, pixelSize});
    if (!cache.texture) return 0;
    // Empty text or spaces alone still advance.
    if (vertices_.empty()) return advance;

    // The index pattern is the same for any text, so the list only grows: with 60 indices, 10
    // quads are covered and the next begins at vertex 40.
    for (int first = static_cast<int>(indices_.size()) / 6 * 4; first < static_cast<int>(vertices_.size());
         first += 4)
        indices_.insert(indices_.end(), {first, first + 1, first + 2, first, first + 2, first + 3});
    SDL_RenderGeometry(renderer_, cache.texture.get(), vertices_.data(), static_cast<int>(vertices_.size()),
                       indices_.data(), static_cast<int>(vertices_.size() / 4 * 6));
    return advance;
}

} // namespace vyr::render
