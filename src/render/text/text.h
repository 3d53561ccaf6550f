// Text on the 2D renderer: TextRenderer draws in the game's own bitmap font, TtfFont in a TrueType face.
// Both take UTF-8 or bytes of the active code page, and return how far the text advances.
#pragma once

#include "render/colour.h"
#include "render/drawing.h"

#include <SDL3/SDL_render.h>

#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

struct stbtt_fontinfo;

namespace vyr::formats {
struct Font;
} // namespace vyr::formats

namespace vyr::render {

// The font must outlive the renderer and stay as it is.
class TextRenderer {
public:
    TextRenderer(SDL_Renderer* renderer, const formats::Font& font);
    ~TextRenderer();

    // The shadow is one scale unit right and down, black with that share of the colour's alpha.
    float draw(std::string_view text, float x, float y, Colour colour, float scale = 1, bool shadow = false);
    float width(std::string_view text, float scale = 1) const;
    // Pixels of a line at scale 1: the height of the font's glyphs.
    int lineHeight() const;

private:
    struct GlyphRect {
        std::int32_t x, y, width, height;
    };

    // Takes bytes in the font's own encoding.
    void drawRun(std::string_view bytes, float x, float y, Colour colour, float scale);

    SDL_Renderer* renderer_;
    const formats::Font& font_;
    TexturePtr atlas_; // null when it could not be made: text is measured but not drawn
    std::vector<GlyphRect> glyphRects_;
};

// The simple sense of UTF-8: lead bytes with as many following bytes as they ask for.
bool isUtf8(std::string_view text);

// A TrueType face drawn at whole pixel sizes, never scaled. Glyphs are rasterised once for each size, into
// one texture a size. The font's bytes are not copied and must outlive the object. Main thread only.
class TtfFont {
public:
    TtfFont(SDL_Renderer* renderer, const unsigned char* data, std::size_t size);
    ~TtfFont();
    TtfFont(const TtfFont&) = delete;
    TtfFont& operator=(const TtfFont&) = delete;

    // The bytes were recognised as a font; otherwise nothing is drawn and every width is 0.
    bool valid() const { return valid_; }

    // (x, y) is the top left of the line. With a shadow offset the text stands on a copy of itself that many
    // pixels right and down, black with that share of the colour's alpha.
    float draw(std::string_view text, float x, float y, float pixelSize, Colour colour,
               float shadowOffset = 0, float shadowStrength = 0.75f);
    // Rounded up to a whole pixel.
    float width(std::string_view text, float pixelSize);

    // Code points of UTF-8 text; text that is not valid UTF-8 is taken as bytes of the active code page.
    static std::vector<std::uint32_t> decode(std::string_view text);

private:
    struct Glyph {
        std::int32_t x = 0, y = 0, width = 0, height = 0; // in the atlas; no size: nothing to draw
        std::int32_t offsetX = 0, offsetY = 0;            // from the pen on the baseline
        float advance = 0;
        bool known = false;
    };
    struct Atlas;

    Atlas& atlas(float pixelSize);
    const Glyph& glyph(Atlas& atlas, std::uint32_t codePoint);
    void rasterise(Atlas& atlas, std::uint32_t codePoint, Glyph& glyph);
    // In font units; looked up in the font once for each pair.
    int kerning(std::uint32_t previous, std::uint32_t codePoint);
    // Calls visit(glyph, pen) for each character; returns the advance of the line.
    template<class Visit> float layout(Atlas& atlas, std::string_view text, Visit visit);

    SDL_Renderer* renderer_;
    std::unique_ptr<stbtt_fontinfo> info_;
    bool valid_ = false;
    std::unordered_map<std::int32_t, std::unique_ptr<Atlas>> atlases_;
    std::vector<std::int16_t> asciiKerning_; // 128 x 128
    std::unordered_map<std::uint64_t, std::int16_t> kerning_;
    std::vector<std::uint32_t> codePoints_; // of the text being laid out
    std::vector<SDL_Vertex> vertices_;      // of the text being drawn
    std::vector<int> indices_;
};

} // namespace vyr::render
