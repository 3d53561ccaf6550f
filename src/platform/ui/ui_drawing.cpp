/*
 * Gives the widgets their shapes and their text, drawing straight to the SDL renderer. Text takes
 * one of three routes, tried in the same order for measuring and for drawing: a TrueType font from
 * ttf(), then textRenderer, then SDL's debug font. Wrapping, path folding, ellipsis and scale
 * fitting all build on textWidth(), so their line breaks agree with what text() puts on the
 * screen. wrapped() serves both for measuring and for drawing, and fitScale() uses it in the first
 * way.
 */
#include "platform/ui/ui.h"
#include "render/drawing.h"

#include "render/drawn_items.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

namespace vyr::platform {

using render::alphaOf;
using render::blueOf;
using render::greenOf;
using render::redOf;

void Ui::fill(const SDL_FRect& rect, Colour colour) {
    SDL_SetRenderDrawColor(renderer, redOf(colour), greenOf(colour), blueOf(colour), alphaOf(colour));
    SDL_RenderFillRect(renderer, &rect);
}

void Ui::outline(const SDL_FRect& rect, Colour colour, float t) {
    // The bars do not overlap, so that translucent outlines have even corners.
    const std::array<SDL_FRect, 4> bars{{{rect.x, rect.y, rect.w, t},
                                         {rect.x, rect.y + rect.h - t, rect.w, t},
                                         {rect.x, rect.y + t, t, rect.h - 2 * t},
                                         {rect.x + rect.w - t, rect.y + t, t, rect.h - 2 * t}}};
    SDL_SetRenderDrawColor(renderer, redOf(colour), greenOf(colour), blueOf(colour), alphaOf(colour));
    SDL_RenderFillRects(renderer, bars.data(), static_cast<int>(bars.size()));
}

void Ui::gradient(const SDL_FRect& rect, Colour top, Colour bottom) {
    const SDL_FColor upper = render::floatColour(top), lower = render::floatColour(bottom);
    const std::array<SDL_Vertex, 4> corners{{{{rect.x, rect.y}, upper, {}},
                                             {{rect.x + rect.w, rect.y}, upper, {}},
                                             {{rect.x + rect.w, rect.y + rect.h}, lower, {}},
                                             {{rect.x, rect.y + rect.h}, lower, {}}}};
    // Two triangles that share the diagonal from the top left to the bottom right corner. The
    // colours blend between the vertices, which makes the gradient.
    static constexpr std::array<int, 6> kIndices{0, 1, 2, 0, 2, 3};
    SDL_RenderGeometry(renderer, nullptr, corners.data(), 4, kIndices.data(), 6);
}

void Ui::panel(const SDL_FRect& rect, Colour colour) {
    // The lower colour keeps its alpha and halves red, green and blue. The mask drops the bit that
    // the shift pushes from one channel into the next: 0xf00a0e14 becomes 0xf005070a.
    gradient(rect, colour, (colour & 0xff000000u) | (colour >> 1 & 0x007f7f7fu));
    outline(rect, 0xa0000000);
    outline(render::grown(rect, -1), 0x96346696);
    fill({rect.x + 2, rect.y + 2, rect.w - 4, 1}, render::rgba(255, 220, 160, 30));
}

void Ui::image(SDL_Texture* texture, const SDL_FRect& rect, float alpha) {
    if (!texture) return;
    SDL_SetTextureAlphaModFloat(texture, alpha);
    SDL_RenderTexture(renderer, texture, nullptr, &rect);
    // The alpha stays with the texture, not with the draw call, so it goes back to 1 for the next
    // user of the same texture.
    SDL_SetTextureAlphaModFloat(texture, 1);
}

void Ui::focusRing(const SDL_FRect& rect) {
    outline(render::grown(rect, 2), 0x5a54b4f0);
    outline(rect, theme::kAccent);
}

// --- Text ------------------------------------------------------------------------------------------------

render::TtfFont* Ui::ttf() const {
    // A null result sends the callers on to textRenderer or the debug font. Bold falls back to the
    // regular face when no bold one is loaded.
    if (!modernOn()) return nullptr;
    return bold && fontBold ? fontBold.get() : fontRegular.get();
}

float Ui::ttfPx(float scale) {
    // Whole pixel sizes, and at least 8: scale 1 gives 13, scale 0.5 would give 6 and is raised to
    // 8.
    return std::max(std::round(12.5f * scale), 8.0f);
}

float Ui::textHeight(float scale) const {
    if (ttf()) return ttfPx(scale);
    return static_cast<float>(textRenderer ? textRenderer->lineHeight()
                                           : SDL_DEBUG_TEXT_FONT_CHARACTER_SIZE) *
           scale;
}

// The order of the choices must stay that of text(), or alignment and wrapping would use the
// widths of another font than the one drawn.
float Ui::textWidth(std::string_view text, float scale) const {
    if (render::TtfFont* font = ttf()) return font->width(text, ttfPx(scale));
    if (textRenderer) return textRenderer->width(text, scale);
    return static_cast<float>(text.size() * SDL_DEBUG_TEXT_FONT_CHARACTER_SIZE) * scale;
}

static void drawDebugText(SDL_Renderer* renderer, const std::string& text, float x, float y, Colour colour,
                          float scale, bool shadow) {
    float oldX = 1, oldY = 1;
    SDL_GetRenderScale(renderer, &oldX, &oldY);
    // The debug font has one fixed size, so the renderer's scale enlarges it. The positions are
    // divided by the same factor to land where the caller asked, and the old scale is put back at
    // the end.
    SDL_SetRenderScale(renderer, scale, scale);
    if (shadow) {
        // The shadow fades along with the text at three quarters of its alpha: 255 gives 191.
        SDL_SetRenderDrawColor(renderer, 0, 0, 0, static_cast<Uint8>(3 * alphaOf(colour) / 4));
        SDL_RenderDebugText(renderer, x / scale + 1, y / scale + 1, text.c_str());
    }
    SDL_SetRenderDrawColor(renderer, redOf(colour), greenOf(colour), blueOf(colour), alphaOf(colour));
    SDL_RenderDebugText(renderer, x / scale, y / scale, text.c_str());
    SDL_SetRenderScale(renderer, oldX, oldY);
}

float Ui::text(std::string_view text, float x, float y, Colour colour, float scale, Align align,
               bool shadow) {
    render::TtfFont* font = ttf();
    if (align != Align::Left) {
        const float width = textWidth(text, scale);
        // For right alignment x is the right edge, otherwise the centre.
        x -= align == Align::Right ? width : width / 2;
    }
    // Rounded after aligning, since half a width can leave a fraction and text should start on a
    // whole pixel.
    x = std::round(x);
    y = std::round(y);
    if (font) {
        const float px = ttfPx(scale);
        // One pixel of shadow at 13 px, two at 25 px.
        const float offset = shadow ? std::max(std::round(px / 14), 1.0f) : 0;
        return std::ceil(font->draw(text, x, y, px, colour, offset));
    }
    if (textRenderer) return textRenderer->draw(text, x, y, colour, scale, shadow);
    const float width = textWidth(text, scale);
    render::recordDrawn("text", text, {x, y, width, textHeight(scale)});
    drawDebugText(renderer, std::string(text), x, y, colour, scale, shadow);
    return width;
}

// Spaces between words collapse to one; a word wider than maxWidth stands on a line of its own.
static std::vector<std::string> wrapLines(const Ui& ui, std::string_view text, float maxWidth, float scale) {
    std::vector<std::string> lines;
    std::string candidate;
    // The bound includes text.size(), so an empty text still gives one empty line, and "a\n" gives
    // "a" and an empty line.
    for (std::size_t from = 0; from <= text.size();) {
        const std::size_t end = std::min(text.find('\n', from), text.size());
        std::string line;
        while (from < end) {
            // Stops at the newline as well, so that a word never runs into the next paragraph.
            const std::size_t wordEnd = std::min(text.find(' ', from), end);
            const std::string_view word = text.substr(from, wordEnd - from);
            from = wordEnd + 1;
            if (word.empty()) continue;
            if (line.empty()) {
                line = word;
                continue;
            }
            candidate.assign(line).append(1, ' ').append(word);
            // Measures the whole joined line, not a sum of words. The word that does not fit
            // starts the next line.
            if (ui.textWidth(candidate, scale) > maxWidth) {
                lines.push_back(std::move(line));
                line = word;
            } else {
                std::swap(line, candidate);
            }
        }
        lines.push_back(std::move(line));
        from = end + 1;
    }
    return lines;
}

// Returns the line count and the full height, whether or not it draws. Each line counts with its
// gap of 3 * scale, the last one too. The offset moves the text up within rect, for scrolling.
Ui::Wrapped Ui::wrapped(std::string_view text, const SDL_FRect& rect, Colour colour, float scale,
                        float offset, bool draw) {
    const std::vector<std::string> lines = wrapLines(*this, text, rect.w, scale);
    const float step = textHeight(scale) + 3 * scale;
    if (draw) {
        render::recordDrawn("paragraph", text, rect);
        const render::ClipGuard clip(renderer, {static_cast<int>(rect.x), static_cast<int>(rect.y),
                                                static_cast<int>(std::ceil(rect.w)) + 2,
                                                static_cast<int>(std::ceil(rect.h))});
        float top = rect.y - offset;
        for (const std::string& line : lines) {
            // Lines wholly outside rect are skipped but still advance top. The parameter named
            // text hides the method, hence this->.
            if (top + step >= rect.y && top < rect.y + rect.h) this->text(line, rect.x, top, colour, scale);
            top += step;
        }
    }
    return {static_cast<int>(lines.size()), static_cast<float>(lines.size()) * step};
}

std::string Ui::foldPath(std::string_view path, float maxWidth, float scale) const {
    std::string folded, line;
    while (!path.empty()) {
        // The search starts at 1 so that a leading slash stays with its name: "/home/me" splits
        // into "/home/" and "me".
        const std::size_t slash = path.find_first_of("/\\", 1);
        // npos must not be incremented: it would wrap to 0, give an empty part and keep the loop
        // running forever.
        const std::string_view part = path.substr(0, slash == std::string_view::npos ? slash : slash + 1);
        path.remove_prefix(part.size());
        // A part wider than maxWidth stays whole on its own line. The test for an empty line
        // avoids a break before the first part.
        if (!line.empty() && textWidth(line + std::string(part), scale) > maxWidth)
            folded += std::exchange(line, {}) + "\n";
        line += part;
    }
    return folded + line;
}

std::string Ui::ellipsize(std::string_view text, float maxWidth, float scale) const {
    if (textWidth(text, scale) <= maxWidth) return std::string(text);
    const bool utf8 = render::isUtf8(text);
    std::vector<std::size_t> ends; // between two letters
    // In UTF-8, bytes of the form 10xxxxxx continue a letter, and a cut before one would split it.
    for (std::size_t i = 0; i < text.size(); ++i)
        if (!utf8 || (text[i] & 0xc0) != 0x80) ends.push_back(i);
    const auto cutAt = [&](std::size_t end) { return std::string(text.substr(0, end)) + "..."; };
    // A binary search, which measures only a few candidates. It relies on longer cuts being wider.
    const auto tooLong = std::ranges::partition_point(
        ends, [&](std::size_t end) { return textWidth(cutAt(end), scale) <= maxWidth; });
    // tooLong[-1] is the longest cut that fits. When none does, the three dots are returned alone,
    // even if they exceed maxWidth.
    return cutAt(tooLong == ends.begin() ? 0 : tooLong[-1]);
}

// Takes the first scale that fits, so the list should run from the largest to the smallest. When
// none fits the last one is used, and an empty list gives 1.
float Ui::fitScale(std::string_view text, const SDL_FRect& rect, const std::vector<float>& scales) {
    for (const float scale : scales) {
        if (wrapped(text, rect, theme::kText, scale, 0, false).height <= rect.h) return scale;
    }
    return scales.empty() ? 1 : scales.back();
}

} // namespace vyr::platform
