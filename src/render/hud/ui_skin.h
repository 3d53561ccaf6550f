// The one kit that every modern panel of a running game is drawn with: text, panels, wells, buttons, frames
// around pictures, icons and a few instruments. Every call draws at once into the current render target.
// Rectangles are in render pixels; one skin unit is `scale` pixels. The costly looks are computed once for
// each pixel size and kept as textures. Main thread only.
//
// ui_skin.cpp draws the widgets, skin_textures.cpp computes their looks, skin_icons.cpp the icons' shapes and
// skin_instruments.cpp the lamp, the meters, the clock and the tooltip.
#pragma once

#include "render/colour.h"
#include "render/drawing.h"
#include "render/sprites/sprite_cache.h"
#include "render/text/text.h"

#include <SDL3/SDL_rect.h>
#include <SDL3/SDL_render.h>

#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

namespace vyr::render {

class UiSkin {
public:
    enum class State : std::int32_t { Normal, Hover, Pressed, Disabled, Active };

    // The look of a picture's frame. An empty one holds no picture.
    enum class Bezel : std::int32_t { Normal, Hover, Pressed, Disabled, Selected, Empty };

    enum class Icon : std::int32_t {
        None,
        Wrench,
        Coin,
        Shield,
        Back,
        Upgrade,
        Aircraft,
        Gear,
        Up,
        Down,
        Building,
        Infantry,
        Vehicle,
        Star,
        Menu,
        Eye,
        EyeOff,
        Radar,
        Left,
        Right,
        Stop,
        Drop,
        Close,
        Pin,
        Power,
        Pause,
        Play,
    };

    // A texture of the skin's own, which reaches `pad` pixels beyond the widget on each side.
    struct Tex {
        SDL_Texture* texture = nullptr; // null: could not be made, draws nothing
        std::int32_t width = 0, height = 0;
        std::int32_t pad = 0;
    };

    struct TipLine {
        std::string text; // UTF-8
        Colour colour = 0xffffffff;
    };

    // The text renderer (null: none) and the colours must outlive the skin.
    UiSkin(SDL_Renderer* renderer, TextRenderer* textRenderer, const HouseColours& houseColours);
    ~UiSkin();
    UiSkin(const UiSkin&) = delete;
    UiSkin& operator=(const UiSkin&) = delete;

    // The automatic scale for an output of that size: 1 to 4 in quarter steps.
    static float scaleFor(int width, int height);
    void setScale(float newScale);
    void setHouse(int newHouse); // not 0 to 15: house 0
    Colour houseColour(int ofHouse) const;

    SDL_Renderer* renderer() const { return renderer_; }
    // Skin units to whole pixels, halves away from zero.
    float px(float units) const;

    // --- Text: ui_skin.cpp ---------------------------------------------------------------------------------
    // A size of 1 is 10 pixels high; 0 or less means textScale.
    TtfFont* font(bool bold) const;
    float textH(float size = 0) const;
    float textW(std::string_view text, float size = 0, bool bold = false) const;
    void label(std::string_view text, float x, float y, Colour colour, float size = 0, bool bold = false);

    // --- Widgets: ui_skin.cpp ------------------------------------------------------------------------------
    void fill(const SDL_FRect& rect, Colour colour);
    void outline(const SDL_FRect& rect, Colour colour, float thickness);
    void panel(const SDL_FRect& rect);
    void well(const SDL_FRect& rect);
    void frame(const SDL_FRect& rect); // a well with lit corners
    void button(const SDL_FRect& rect, Icon icon, State state, std::string_view caption = {});
    void glyph(const SDL_FRect& rect, Icon icon, Colour colour);
    void sprite(const Sprite* picture, const SDL_FRect& rect, std::uint8_t alpha = 255);
    // A framed picture is drawn in three steps: bezelUnder, the picture within bezelInner, bezelOver.
    SDL_FRect bezelInner(const SDL_FRect& rect) const;
    void bezelUnder(const SDL_FRect& rect, Bezel bezel);
    void bezelOver(const SDL_FRect& rect, Bezel bezel);

    // --- Instruments: skin_instruments.cpp -----------------------------------------------------------------
    // Levels and progress run from 0 to 1.
    void lamp(float x, float y, float size, Colour colour);
    void meter(const SDL_FRect& rect, float level, Colour colour, float marker = -1); // below 0: no marker
    void radarOff(const SDL_FRect& rect, float fade, std::string_view caption);
    // With autoColour the level decides the colour.
    void segBar(const SDL_FRect& rect, float level, int count, bool autoColour, Colour colour);
    // Uncovers `picture` clockwise over `underlay`.
    void clock(const Sprite* picture, const Sprite* underlay, const SDL_FRect& rect, float progress);
    void endless(const SDL_FRect& rect, Colour colour); // a lying eight
    // A box beside the point, kept inside the window; the first line is bold.
    void tooltip(const std::vector<TipLine>& lines, float x, float y, float windowWidth, float windowHeight);

    // --- Textures: skin_textures.cpp -----------------------------------------------------------------------
    enum class Look : std::int32_t { BezelUnder = 1, BezelOver, Button, Panel, Well, Icon };
    // The look at that size; computed when it is asked for the first time. `parameter` is a State or Bezel,
    // `detail` an Icon, with kCaption for a button that has one. Good until the next call.
    const Tex& baked(Look look, int width, int height, int parameter = 0, int detail = 0);
    void drawBaked(const Tex& tex, const SDL_FRect& rect); // at the rectangle's corner, never stretched
    Tex upload(const std::vector<Colour>& pixels, int width, int height);
    static void drop(Tex& tex);
    static constexpr int kCaption = 256;

    // --- Set by the owner ----------------------------------------------------------------------------------
    float panelAlpha = 1;
    float wellAlpha = 1; // also of empty frames
    float opacity = 1;   // of everything

    // --- To read -------------------------------------------------------------------------------------------
    float scale = 1.5f;
    float textScale = 1;
    std::int32_t house = 0;
    Colour accent = 0;     // the house's bright colour
    Colour accentDark = 0; // and its dark one
    std::unordered_map<std::uint64_t, Tex> bakedCache;
    float cacheScale = 0;                           // for which bakedCache was filled
    std::unique_ptr<TtfFont> regularFont, boldFont; // either may be null

private:
    void drawFaded(const Tex& tex, const SDL_FRect& rect, float alpha);
    void disc(float x, float y, float radius, Colour inner, Colour outer);
    void clearCache();
    std::uint8_t faded(float alpha) const; // 0 to 255, times the opacity

    SDL_Renderer* renderer_;
    TextRenderer* textRenderer_;
    const HouseColours& houseColours_;
};

// Each channel moved by a share of the way to the target's; the alpha stays.
Colour towards(Colour from, Colour target, float share);

// To whole pixels, halves away from zero.
SDL_FRect rounded(const SDL_FRect& rect);

// Whether a rectangle holds the point: its left and top edges do, the others do not.
constexpr bool covers(const SDL_FRect& rect, float x, float y) {
    return x >= rect.x && x < rect.x + rect.w && y >= rect.y && y < rect.y + rect.h;
}

// The signed distance from (u, v) to an icon's outline in units of the icon's square, negative inside.
float iconSd(UiSkin::Icon icon, float u, float v);

} // namespace vyr::render
