/*
 * Draws the HUD's gauges and effects straight to the renderer on each call: gradient discs and
 * lamps, an endless loop, level bars, a blank radar screen, a picture uncovered clockwise and a
 * tooltip. Most of the work is layering: a backing goes down first, and shading, highlights and
 * text follow, so the order of the calls decides what is seen. Discs and the clock build triangle
 * fans for SDL, while the bars and panels are made of filled rectangles. Levels and progress are
 * clamped to 0 to 1 before use, and nothing computed here is kept for the next call.
 */
#include "render/hud/ui_skin.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

namespace vyr::render {

namespace {

constexpr float kTurn = 2 * std::numbers::pi_v<float>;

// The given alpha replaces the colour's own. Channels are cut to whole numbers: 255 * 0.45 =
// 114.75 becomes 114.
Colour darkened(Colour colour, float factor, int alpha) {
    return rgba(static_cast<int>(redOf(colour) * factor), static_cast<int>(greenOf(colour) * factor),
                static_cast<int>(blueOf(colour) * factor), alpha);
}

} // namespace

// A round gradient from the middle to the rim.
void UiSkin::disc(float x, float y, float radius, Colour inner, Colour outer) {
    constexpr int kSides = 32;
    // The middle, then 33 rim points; the last repeats the first, so the closing triangle needs no
    // wrap-around.
    std::array<SDL_Vertex, kSides + 2> vertices{};
    std::array<int, 3 * kSides> indices{};
    vertices[0] = {{x, y}, floatColour(inner), {}};
    for (int i = 0; i <= kSides; ++i) {
        const float angle = static_cast<float>(i) * kTurn / kSides;
        vertices[static_cast<std::size_t>(i) + 1] = {
            {x + radius * std::cos(angle), y + radius * std::sin(angle)}, floatColour(outer), {}};
    }
    // The first index of each triangle keeps its initial 0, the middle. The last triangle is 0,
    // 32, 33.
    for (int i = 0; i < kSides; ++i) {
        const auto at = static_cast<std::size_t>(3 * i);
        indices[at + 1] = i + 1;
        indices[at + 2] = i + 2;
    }
    // Without a texture, SDL blends geometry by the draw blend mode; lamp's glow needs this to
    // fade out.
    SDL_SetRenderDrawBlendMode(renderer_, SDL_BLENDMODE_BLEND);
    SDL_RenderGeometry(renderer_, nullptr, vertices.data(), static_cast<int>(vertices.size()), indices.data(),
                       static_cast<int>(indices.size()));
}

// From back to front: glow, dark socket, coloured glass, and a highlight towards the upper left.
// The glow reaches past the lamp: with size 10 the radius is 5 and the glow extends 9.5 from the
// centre.
void UiSkin::lamp(float x, float y, float size, Colour colour) {
    const float radius = size / 2;
    disc(x, y, 1.9f * radius, withAlpha(colour, 70), withAlpha(colour, 0));
    disc(x, y, radius, rgba(40, 28, 18), rgba(10, 7, 4));
    disc(x, y, 0.78f * radius, colour, darkened(colour, 0.45f, 255));
    disc(x - 0.25f * radius, y - 0.28f * radius, 0.3f * radius, rgba(255, 255, 255, 190),
         rgba(255, 255, 255, 0));
}

// Three lines thick.
void UiSkin::endless(const SDL_FRect& rect, Colour colour) {
    // 48 steps and a last point on top of the first, which closes the curve.
    constexpr int kPoints = 49;
    std::array<SDL_FPoint, kPoints> curve{};
    const float halfWidth = 0.38f * rect.w;
    SDL_SetRenderDrawColor(renderer_, redOf(colour), greenOf(colour), blueOf(colour), faded(alphaOf(colour)));
    for (const float shift : {-0.5f, 0.0f, 0.5f}) {
        for (int i = 0; i < kPoints; ++i) {
            const float t = static_cast<float>(i) * kTurn / (kPoints - 1);
            // A lemniscate: the curve passes through the middle where the cosine is 0. Its height
            // follows the width and not rect.h, so a rectangle 100 wide gets a loop 76 wide and
            // about 31 high.
            const float sine = std::sin(t), cosine = std::cos(t), shrink = 1 + sine * sine;
            const float x = rect.x + rect.w / 2 + halfWidth * cosine / shrink;
            const float y = rect.y + rect.h / 2 + shift + 1.15f * halfWidth * sine * cosine / shrink;
            curve[static_cast<std::size_t>(i)] = {x, y};
        }
        SDL_RenderLines(renderer_, curve.data(), kPoints);
    }
}

// A negative marker means none, and one above 1 is held at the top. With a height of 102 and a
// border of 1 the scale is 100 long, so level 0.25 fills the lowest 25 pixels.
void UiSkin::meter(const SDL_FRect& rect, float level, Colour colour, float marker) {
    well(rect);
    const float border = std::max(1.0f, px(1));
    const float length = rect.h - 2 * border;
    const float filled = std::round(length * std::clamp(level, 0.0f, 1.0f));
    const float bottom = rect.y + border + length;
    if (filled > 0) {
        const SDL_FRect bar{rect.x + border, bottom - filled, rect.w - 2 * border, filled};
        fill(bar, darkened(colour, 0.55f, 255));
        fill({bar.x, bar.y, std::max(1.0f, std::round(0.55f * bar.w)), bar.h}, colour);
        fill({bar.x, bar.y, bar.w, border}, rgba(255, 255, 255, 150));
        // Grooves are counted from the bottom, so they stay put while the level moves. The step is
        // at least 1, without which the loop might not end.
        const float groove = std::max(1.0f, px(0.6f)), step = std::max(1.0f, px(4));
        for (float y = bottom - step; y > bar.y; y -= step)
            fill({bar.x, std::round(y), bar.w, groove}, rgba(0, 0, 0, 110));
    }
    // Drawn last and outside the test above, so it shows on an empty meter too.
    if (marker >= 0)
        fill({rect.x - border, std::round(bottom - length * std::min(1.0f, marker)), rect.w + 2 * border,
              border},
             rgba(255, 236, 200, 200));
}

// Only the lines and the caption fade; the backing is opaque at once. At full fade the lines have
// alpha 255 * 0.08, cut to 20.
void UiSkin::radarOff(const SDL_FRect& rect, float fade, std::string_view caption) {
    fill(rect, rgba(4, 4, 4));
    const int alpha = static_cast<int>(std::clamp(fade, 0.0f, 1.0f) * 255);
    const Colour line = withAlpha(accent, static_cast<int>(static_cast<float>(alpha) * 0.08f));
    for (float y = rect.y; y < rect.y + rect.h; y += std::max(2.0f, px(2)))
        fill({rect.x, std::round(y), rect.w, 1}, line);
    const float size = 1.1f * textScale;
    label(caption, rect.x + (rect.w - textW(caption, size, true)) / 2, rect.y + (rect.h - textH(size)) / 2,
          withAlpha(accent, alpha), size, true);
}

void UiSkin::segBar(const SDL_FRect& rect, float level, int count, bool autoColour, Colour colour) {
    fill(rect, rgba(6, 4, 2, 235));
    // Leaves the bare backing and keeps the width below from being divided by zero.
    if (count < 1) return;
    level = std::clamp(level, 0.0f, 1.0f);
    // The level replaces the caller's colour: red below a third, yellow below a half, green from
    // exactly a half on.
    if (autoColour)
        colour = level < 1.0f / 3 ? rgba(220, 50, 34) : level < 0.5f ? rgba(236, 200, 50) : rgba(70, 214, 80);
    const float gap = std::max(1.0f, px(0.6f));
    const auto segments = static_cast<float>(count);
    // There is a gap at both ends and between neighbours. For a width of 100, a gap of 1 and 10
    // segments that leaves (100 - 2 - 9) / 10 = 8.9 each.
    const float width = (rect.w - 2 * gap - (segments - 1) * gap) / segments;
    const float height = rect.h - 2 * gap;
    for (int i = 0; i < count; ++i) {
        const auto number = static_cast<float>(i);
        // Each position is rounded from its exact value, so rounding errors don't add up along the
        // bar.
        const SDL_FRect segment{std::round(rect.x + gap + number * (gap + width)), rect.y + gap,
                                std::round(width), height};
        // The share of this segment that is lit. Level 0.25 of 10 segments gives 2.5: two are
        // full, the third has alpha 182 and the rest are dark.
        const float lit = std::clamp(level * segments - number, 0.0f, 1.0f);
        if (lit == 0) {
            fill(segment, rgba(40, 30, 21));
            continue;
        }
        const int alpha = lit == 1 ? 255 : static_cast<int>(110 + 145 * lit);
        fill(segment, darkened(colour, 0.55f, alpha));
        fill({segment.x, segment.y, segment.w, std::max(1.0f, std::round(0.55f * height))},
             withAlpha(colour, alpha));
        fill({segment.x, segment.y, segment.w, gap},
             rgba(255, 255, 255, static_cast<int>(static_cast<float>(alpha) * 0.35f)));
    }
}

void UiSkin::clock(const Sprite* picture, const Sprite* underlay, const SDL_FRect& rect, float progress) {
    progress = std::clamp(progress, 0.0f, 1.0f);
    if (!underlay || progress >= 1) {
        sprite(picture, rect);
        return;
    }
    sprite(underlay, rect);
    if (!picture || !picture->colour || progress <= 0) return;

    // A fan from 12 o'clock on, whose rim lies on the rectangle's edge.
    const int steps = std::max(2, static_cast<int>(180 * progress));
    const SDL_FColor tint{1, 1, 1, opacity};
    const SDL_FPoint centre{rect.x + rect.w / 2, rect.y + rect.h / 2};
    std::vector<SDL_Vertex> vertices{{centre, tint, {0.5f, 0.5f}}};
    std::vector<int> indices;
    // How far a ray can go before it meets a side. A direction near zero never meets it, so the
    // other axis decides.
    const auto toEdge = [](float half, float direction) {
        return std::abs(direction) > 1e-6f ? half / std::abs(direction) : 1e9f;
    };
    for (int i = 0; i <= steps; ++i) {
        const float angle = static_cast<float>(i) * kTurn * progress / static_cast<float>(steps);
        // Angle 0 points up and grows clockwise, as y points down. At progress 0.25 the last ray
        // ends in the middle of the right edge.
        const float dx = std::sin(angle), dy = -std::cos(angle);
        const float reach = std::min(toEdge(rect.w / 2, dx), toEdge(rect.h / 2, dy));
        const SDL_FPoint at{centre.x + dx * reach, centre.y + dy * reach};
        // Texture coordinates come from the place in the rectangle, so the picture stands still
        // while the fan opens.
        vertices.push_back({at, tint, {(at.x - rect.x) / rect.w, (at.y - rect.y) / rect.h}});
        // Rim point i is vertex i + 1, so this joins the centre, the previous rim point and the
        // new one.
        if (i > 0) indices.insert(indices.end(), {0, i, i + 1});
    }
    const TextureStateGuard keep(picture->colour);
    SDL_SetTextureScaleMode(picture->colour, SDL_SCALEMODE_LINEAR);
    SDL_RenderGeometry(renderer_, picture->colour, vertices.data(), static_cast<int>(vertices.size()),
                       indices.data(), static_cast<int>(indices.size()));
}

void UiSkin::tooltip(const std::vector<TipLine>& lines, float x, float y, float windowWidth,
                     float windowHeight) {
    if (lines.empty()) return;
    const float pad = px(5), lineHeight = px(2) + textH();
    float widest = 0;
    // The first line has its own style; the flag must match the one given to label below, or the
    // width is wrong.
    for (std::size_t i = 0; i < lines.size(); ++i) widest = std::max(widest, textW(lines[i].text, 0, i == 0));
    const float w = std::round(widest + 2 * pad);
    const float h = std::round(static_cast<float>(lines.size()) * lineHeight + 2 * pad - px(2));

    // Below the pointer or, without room there, above it; and to its left, away from the screen's edge.
    float top = y + px(12);
    if (top + h > windowHeight - 2) top = y - h - px(6);
    top = std::round(std::max(2.0f, top));
    // The minimum of 2 is applied last, so a box too large for the window keeps its upper left
    // corner in view.
    const float left = std::round(std::max(2.0f, std::min(windowWidth - w - 2, x - w - px(10))));

    const SDL_FRect box{left, top, w, h};
    const float edge = std::max(1.0f, px(0.6f));
    fill({left + px(1), top + px(2), w, h}, rgba(0, 0, 0, 120));
    fill(box, rgba(30, 20, 13, 242));
    outline(box, rgba(232, 168, 80, 200), edge);
    fill({left + edge, top + edge, w - 2 * edge, edge}, rgba(255, 240, 210, 40));
    for (std::size_t i = 0; i < lines.size(); ++i)
        label(lines[i].text, left + pad, top + pad + static_cast<float>(i) * lineHeight, lines[i].colour, 0,
              i == 0);
}

} // namespace vyr::render
