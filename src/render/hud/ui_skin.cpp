/*
 * Draws text and widgets at once through SDL, at sizes that follow from one scale. A widget turns
 * its rectangle into whole pixels, asks baked for a texture of that size and hands it to drawBaked
 * or drawFaded; plain strips go through fill. Text goes to a TrueType face if one was made,
 * otherwise to the text renderer. Scale, accent and the alpha fields are read at the moment of
 * drawing, so setScale and setHouse must come before the widgets they are meant for. Each widget
 * finishes with its baked texture before another is requested, because the reference does not last
 * longer.
 */
#include "render/hud/ui_skin.h"

#include "render/text/fonts.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace vyr::render {

namespace {

constexpr Colour kPanelWarmth = rgba(214, 150, 72); // the accent strip leans towards it
constexpr Colour kBracketWarmth = rgba(236, 180, 96);

// lround and std::round both take halves away from zero, so a size baked from 2.5 is 3, just as
// the rounded rectangle has it.
int pixels(float length) {
    return static_cast<int>(std::lround(length));
}

// The weights add up to 1, so the result stays within 0 to 255. Alpha plays no part.
float lumaOf(Colour colour) {
    return 0.299f * redOf(colour) + 0.587f * greenOf(colour) + 0.114f * blueOf(colour);
}

// A house's colours, the darkest first.
std::array<Colour, 16> byBrightness(std::array<Colour, 16> colours) {
    // The sort is stable, so shades of equal brightness keep their palette order and the picked
    // accents do not change from call to call. It works on the parameter's copy; the house's own
    // palette stays as it was.
    std::ranges::stable_sort(colours, {}, lumaOf);
    return colours;
}

// Positions in the sorted shades: 12 leaves three brighter ones above it, 5 leaves five darker
// ones below.
constexpr std::size_t kBright = 12, kDark = 5; // in that order

std::size_t validHouse(int house) {
    return house >= 0 && house < 16 ? static_cast<std::size_t>(house) : 0;
}

} // namespace

SDL_FRect rounded(const SDL_FRect& rect) {
    return {std::round(rect.x), std::round(rect.y), std::round(rect.w), std::round(rect.h)};
}

// Works on the three low bytes in turn and cuts fractions off: 100 towards 200 by 0.25 gives 125.
// The share must lie between 0 and 1, as a value beyond one byte would spill into the next
// channel.
Colour towards(Colour from, Colour target, float share) {
    Colour result = from & 0xff000000u;
    for (int shift = 0; shift < 24; shift += 8) {
        const auto start = static_cast<float>(from >> shift & 0xff);
        const auto end = static_cast<float>(target >> shift & 0xff);
        result |= static_cast<Colour>(start + (end - start) * share) << shift;
    }
    return result;
}

// The fonts are declared ahead of renderer_ and are therefore built first, so they must take the
// parameter; the member is not set yet at that point.
UiSkin::UiSkin(SDL_Renderer* renderer, TextRenderer* textRenderer, const HouseColours& houseColours)
    : regularFont(builtInFont(renderer, "play_regular")), boldFont(builtInFont(renderer, "play_bold")),
      renderer_(renderer), textRenderer_(textRenderer), houseColours_(houseColours) {
    setHouse(0);
}

UiSkin::~UiSkin() {
    // Tex holds a plain pointer, so destroying the map alone would free no texture.
    clearCache();
}

// Width rounds down and height to the nearest quarter, then the smaller wins. 1366 x 768 gives
// 10.2, so 2.5, by width and 5.7, so 1.5, by height: the scale is 1.5.
float UiSkin::scaleFor(int width, int height) {
    const float byWidth = std::floor(static_cast<float>(width) * 0.3f / 160 * 4) / 4;
    const float byHeight = std::round(static_cast<float>(height) / 540 * 4) / 4;
    return std::clamp(std::min(byWidth, byHeight), 1.0f, 4.0f);
}

void UiSkin::setScale(float newScale) {
    scale = newScale;
    // Text grows more slowly than the widgets and never falls below 1: a scale of 2 gives 6.4
    // quarters, so 1.5, while a scale of 1 would give 0.75 and is raised to 1.
    textScale = std::max(1.0f, std::round(newScale * 0.8f * 4) / 4);
}

void UiSkin::setHouse(int newHouse) {
    const std::size_t valid = validHouse(newHouse);
    house = static_cast<std::int32_t>(valid);
    const std::array<Colour, 16> colours = byBrightness(houseColours_[valid]);
    accent = withAlpha(colours[kBright], 255);
    accentDark = withAlpha(colours[kDark], 255);
}

Colour UiSkin::houseColour(int ofHouse) const {
    return withAlpha(byBrightness(houseColours_[validHouse(ofHouse)])[kBright], 255);
}

float UiSkin::px(float units) const {
    return std::round(units * scale);
}

// Takes an alpha of 0 to 255, not 0 to 1: 255 at half opacity is 127.5 and becomes 128. The clamp
// keeps an opacity above 1 from wrapping around in the byte.
std::uint8_t UiSkin::faded(float alpha) const {
    return static_cast<std::uint8_t>(std::clamp(std::lround(alpha * opacity), 0L, 255L));
}

// --- Text ------------------------------------------------------------------------------------------------

TtfFont* UiSkin::font(bool bold) const {
    return bold && boldFont ? boldFont.get() : regularFont.get();
}

float UiSkin::textH(float size) const {
    // Replaced here as in textW and label, so that a text measured with the default size is also
    // drawn with it.
    if (size <= 0) size = textScale;
    if (regularFont) return std::floor(size * 10 + 0.5f);
    return textRenderer_ ? static_cast<float>(textRenderer_->lineHeight()) * size : 0;
}

float UiSkin::textW(std::string_view text, float size, bool bold) const {
    if (size <= 0) size = textScale;
    if (TtfFont* face = font(bold)) return face->width(text, size * 10);
    return textRenderer_ ? textRenderer_->width(text, size) : 0;
}

void UiSkin::label(std::string_view text, float x, float y, Colour colour, float size, bool bold) {
    if (size <= 0) size = textScale;
    const Colour tint = withAlpha(colour, faded(alphaOf(colour)));
    if (TtfFont* face = font(bold)) {
        const float height = size * 10;
        face->draw(text, x, y, height, tint, std::max(1.0f, std::round(height / 12)), 0.7f);
    } else if (textRenderer_) {
        // This path places text on whole pixels itself, while the face above gets the position as
        // it is. With neither a face nor a text renderer nothing is drawn.
        textRenderer_->draw(text, std::round(x), std::round(y), tint, size, true);
    }
}

// --- Widgets ---------------------------------------------------------------------------------------------

void UiSkin::fill(const SDL_FRect& rect, Colour colour) {
    SDL_SetRenderDrawBlendMode(renderer_, SDL_BLENDMODE_BLEND);
    SDL_SetRenderDrawColor(renderer_, redOf(colour), greenOf(colour), blueOf(colour), faded(alphaOf(colour)));
    SDL_RenderFillRect(renderer_, &rect);
}

// The side strips leave out the corners, which the top and bottom strips have covered; a
// translucent colour would otherwise blend twice there and look denser.
void UiSkin::outline(const SDL_FRect& rect, Colour colour, float t) {
    fill({rect.x, rect.y, rect.w, t}, colour);
    fill({rect.x, rect.y + rect.h - t, rect.w, t}, colour);
    fill({rect.x, rect.y + t, t, rect.h - 2 * t}, colour);
    fill({rect.x + rect.w - t, rect.y + t, t, rect.h - 2 * t}, colour);
}

void UiSkin::drawBaked(const Tex& tex, const SDL_FRect& rect) {
    if (!tex.texture) return;
    const auto pad = static_cast<float>(tex.pad);
    // The texture starts `pad` pixels up and left of the widget, and its own size is used, so the
    // rectangle's width and height have no effect here.
    const SDL_FRect to{std::round(rect.x) - pad, std::round(rect.y) - pad, static_cast<float>(tex.width),
                       static_cast<float>(tex.height)};
    float alpha = 1;
    // The alpha already set on the texture is multiplied by the opacity and put back afterwards.
    // Callers can thus set their own alpha first, as drawFaded and glyph do, and the opacity comes
    // on top.
    SDL_GetTextureAlphaModFloat(tex.texture, &alpha);
    if (opacity < 1) SDL_SetTextureAlphaModFloat(tex.texture, alpha * opacity);
    SDL_RenderTexture(renderer_, tex.texture, nullptr, &to);
    if (opacity < 1) SDL_SetTextureAlphaModFloat(tex.texture, alpha);
}

void UiSkin::drawFaded(const Tex& tex, const SDL_FRect& rect, float alpha) {
    if (alpha < 1) SDL_SetTextureAlphaModFloat(tex.texture, alpha);
    drawBaked(tex, rect);
    // The texture is kept in the cache and drawn again later, so a lowered alpha must not stay on
    // it.
    if (alpha < 1) SDL_SetTextureAlphaModFloat(tex.texture, 1);
}

void UiSkin::panel(const SDL_FRect& rect) {
    const Tex& tex = baked(Look::Panel, pixels(rect.w), pixels(rect.h));
    // Without a texture drawBaked returns at once, so the dark backing is not left standing alone.
    if (panelAlpha >= 1 || !tex.texture) {
        drawBaked(tex, rect);
        return;
    }
    // A dark backing keeps the texts on a translucent panel readable.
    const float dark = 0.4f * (1 - panelAlpha);
    // The backing darkens to the right and as the panel gets more transparent: at a panelAlpha of
    // 0.5 `dark` is 0.2, which gives 0.32 on the left and 0.5 on the right.
    const SDL_FColor left{14 / 255.0f, 9 / 255.0f, 5 / 255.0f, std::min(1.0f, dark + 0.12f)};
    const SDL_FColor right{10 / 255.0f, 6 / 255.0f, 3 / 255.0f, std::min(1.0f, dark + 0.3f)};
    const std::array<SDL_Vertex, 4> corners{{{{rect.x, rect.y}, left, {}},
                                             {{rect.x + rect.w, rect.y}, right, {}},
                                             {{rect.x + rect.w, rect.y + rect.h}, right, {}},
                                             {{rect.x, rect.y + rect.h}, left, {}}}};
    // Two triangles that share the diagonal from the top left to the bottom right corner.
    static constexpr std::array<int, 6> kIndices{0, 1, 2, 0, 2, 3};
    SDL_SetRenderDrawBlendMode(renderer_, SDL_BLENDMODE_BLEND);
    SDL_RenderGeometry(renderer_, nullptr, corners.data(), 4, kIndices.data(), 6);
    drawFaded(tex, rect, panelAlpha);
    // The accent strip fades with the panel; here it is again at full strength.
    fill({std::round(rect.x), std::round(rect.y), std::max(1.0f, px(1.5f)), std::round(rect.h)},
         towards(accent, kPanelWarmth, 0.45f));
}

void UiSkin::well(const SDL_FRect& rect) {
    drawFaded(baked(Look::Well, pixels(rect.w), pixels(rect.h)), rect, wellAlpha);
}

void UiSkin::frame(const SDL_FRect& rect) {
    well(rect);
    const float length = px(10), thick = std::max(1.0f, px(1));
    const Colour colour = towards(accent, kBracketWarmth, 0.35f);
    // Each corner gets a level and an upright arm that grow inwards from it. At scale 1.5 an arm
    // is 15 by 2 pixels, and the faint glow around the level one is 19 by 6. The glow goes first
    // so that the arms lie on top.
    for (const bool bottom : {false, true}) {
        for (const bool right : {false, true}) {
            const SDL_FRect across{right ? rect.x + rect.w - length : rect.x,
                                   bottom ? rect.y + rect.h - thick : rect.y, length, thick};
            const SDL_FRect down{right ? rect.x + rect.w - thick : rect.x,
                                 bottom ? rect.y + rect.h - length : rect.y, thick, length};
            fill({across.x - thick, across.y - thick, length + 2 * thick, 3 * thick}, withAlpha(colour, 60));
            fill(across, colour);
            fill(down, colour);
        }
    }
}

void UiSkin::button(const SDL_FRect& rect, Icon icon, State state, std::string_view caption) {
    const SDL_FRect box = rounded(rect);
    // kCaption is larger than any icon's number, so the sum still tells both apart.
    drawBaked(baked(Look::Button, pixels(box.w), pixels(box.h), static_cast<int>(state),
                    static_cast<int>(icon) + (caption.empty() ? 0 : kCaption)),
              box);

    const bool pressedIn = state == State::Pressed || state == State::Active;
    const float sink = pressedIn ? px(0.5f) : 0;
    const float iconSize = std::round(0.72f * box.h);
    // The coin is written as a dollar sign over the baked button. It takes the icon's square:
    // centred without a caption, at the left edge with one.
    if (icon == Icon::Coin) {
        const float left = caption.empty() ? (box.w - iconSize) / 2 : (box.h - iconSize) / 2 + scale;
        const float size = 0.62f * iconSize / 10;
        label("$", box.x + std::round(left) + (iconSize - textW("$", size, true)) / 2,
              box.y + (box.h - textH(size)) / 2 + sink,
              state == State::Disabled ? rgba(112, 104, 94) : rgba(246, 206, 120), size, true);
    }
    if (caption.empty()) return;

    // Indexed by State, so the order must follow that enum.
    static constexpr std::array<Colour, 5> kText{rgba(236, 222, 196), rgba(255, 240, 200),
                                                 rgba(236, 222, 196), rgba(120, 112, 100),
                                                 rgba(255, 226, 160)};
    // With an icon the caption starts behind it. At scale 2 and a height of 30 the icon is 22
    // pixels, so the text starts at 4 + 2 + 22 + 6 = 34, and a button 120 wide leaves 78 for it.
    const float left = icon == Icon::None ? px(4) : (box.h - iconSize) / 2 + scale + iconSize + px(3);
    const float room = box.w - px(4) - left;
    float size = textScale;
    float width = textW(caption, size, true);
    // Shrinks in eighths until the caption fits. The last step can pass the limit: from 1 it goes
    // down to 0.625 at the least, and a caption still too wide is drawn all the same.
    while (size > 0.7f && width > room) {
        size -= 0.125f;
        width = textW(caption, size, true);
    }
    const float x =
        icon == Icon::None ? box.x + (box.w - width) / 2 : box.x + left + std::max(0.0f, (room - width) / 2);
    label(caption, x, box.y + (box.h - textH(size)) / 2 + sink, kText[static_cast<std::size_t>(state)], size,
          true);
}

void UiSkin::glyph(const SDL_FRect& rect, Icon icon, Colour colour) {
    const int size = std::max(4, pixels(std::min(rect.w, rect.h)));
    // The colour is not part of the request: one baked shape is tinted for each use.
    const Tex& tex = baked(Look::Icon, size, size, 0, static_cast<int>(icon));
    if (!tex.texture) return;
    const TextureStateGuard keep(tex.texture);
    SDL_SetTextureColorMod(tex.texture, redOf(colour), greenOf(colour), blueOf(colour));
    // Must be set before drawBaked, which reads this alpha and applies the opacity to it.
    SDL_SetTextureAlphaModFloat(tex.texture, alphaOf(colour) / 255.0f);
    const auto side = static_cast<float>(size);
    drawBaked(tex, {std::round(rect.x + (rect.w - side) / 2), std::round(rect.y + (rect.h - side) / 2), side,
                    side});
}

SDL_FRect UiSkin::bezelInner(const SDL_FRect& rect) const {
    const float border = px(2);
    const SDL_FRect box = rounded(rect);
    return {box.x + border, box.y + border, box.w - 2 * border, box.h - 2 * border};
}

void UiSkin::bezelUnder(const SDL_FRect& rect, Bezel bezel) {
    drawFaded(baked(Look::BezelUnder, pixels(rect.w), pixels(rect.h), static_cast<int>(bezel)), rect,
              bezel == Bezel::Empty ? wellAlpha : 1);
}

// The rim of an empty frame stays 0.2 stronger than its ground, so at a wellAlpha of 0.5 it is
// drawn with 0.7.
void UiSkin::bezelOver(const SDL_FRect& rect, Bezel bezel) {
    drawFaded(baked(Look::BezelOver, pixels(rect.w), pixels(rect.h), static_cast<int>(bezel)), rect,
              bezel == Bezel::Empty && wellAlpha < 1 ? std::min(1.0f, wellAlpha + 0.2f) : 1);
}

void UiSkin::sprite(const Sprite* picture, const SDL_FRect& rect, std::uint8_t alpha) {
    if (!picture || !picture->colour) return;
    const TextureStateGuard keep(picture->colour);
    SDL_SetTextureScaleMode(picture->colour, SDL_SCALEMODE_LINEAR);
    SDL_SetTextureAlphaMod(picture->colour, faded(alpha));
    SDL_RenderTexture(renderer_, picture->colour, nullptr, &rect);
}

} // namespace vyr::render
