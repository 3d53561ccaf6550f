/*
 * Collects the explanation of one option while the rows of a page are handled, then shows it in a
 * floating panel. setTip() stores the text together with the row's place, scale, font and scroll
 * view, and describe(), autoDescribe() and extendDescription() decide when that happens.
 * infoMark() and labelAsks() record the areas where a label offers help. drawHelpPanel() must come
 * after the rows, because it uses the stored tip and then clears it.
 */
#include "platform/ui/ui.h"

#include "platform/ui/option_clips.h"
#include "render/drawn_items.h"
#include "render/hud/ui_skin.h"

#include <SDL3/SDL_timer.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <utility>

namespace vyr::platform {

void Ui::setTip(const SDL_FRect& row, std::string_view text, const char* clip) {
    // An empty text leaves a tip that is already set as it is.
    if (text.empty()) return;
    tip = text;
    tipClip = clip ? clip : "";
    // Scale and font are kept with the tip, since the panel is drawn later, when labelScale and
    // modernText may have changed.
    tipScale = labelScale;
    tipModern = modernText;
    tipLeft = row.x;
    tipTop = row.y;
    tipBottom = row.y + row.h;
    // Outside a scroll view both edges are 0, and drawHelpPanel() takes a bottom of 0 to mean that
    // there is no view.
    tipViewTop = inScroll ? scrollView.y : 0;
    tipViewBottom = inScroll ? scrollView.y + scrollView.h : 0;
}

// A row explains itself over its label, not over the value that is being changed.
static SDL_FRect labelPart(const SDL_FRect& row) {
    return {row.x, row.y, 0.55f * row.w, row.h};
}

void Ui::describe(const SDL_FRect& row, std::string_view text, const char* clip) {
    // Takes the place of what the row's label says by itself.
    const bool described = !tip.empty() && tipLeft == row.x && tipTop == row.y;
    // A finger does not hover, so for it this only replaces a tip the row already has. The exact
    // comparison of floats works because setTip() copied them from the same row.
    if (described || (!byFinger && hovered(labelPart(row)))) setTip(row, text, clip);
}

bool Ui::overDescribed(const SDL_FRect& row, std::string_view label) const {
    if (hovered(labelPart(row)) || (!label.empty() && hovered(infoRect(row, label)))) return true;
    return std::ranges::any_of(lastHelpAreas, [&](const SDL_FRect& area) {
        return render::covers(row, area.x, area.y) && hovered(area);
    });
}

void Ui::autoDescribe(const SDL_FRect& row, std::string_view label) {
    // A finger has to ask for help, while the mouse only has to rest on the label or its mark.
    if (byFinger ? !asksForHelp() : !overDescribed(row, label)) return;
    if (const render::OptionHelp* help = render::optionHelp(label)) setTip(row, help->text, help->clip);
}

bool Ui::describes(const SDL_FRect& row) const {
    return !tip.empty() && tipLeft == row.x && tipTop == row.y && tipBottom == row.y + row.h;
}

// Adds only to a tip that this row has already set, so it has to follow describe() or
// autoDescribe().
void Ui::extendDescription(const SDL_FRect& row, std::string_view more) {
    if (!more.empty() && describes(row)) tip.append(1, ' ').append(more);
}

// The square for the mark, after the label's margin of 10 and a gap of 6, both scaled. With a
// scale of 1, text 13 high and a label 50 wide, it is 8 px wide and starts 66 px into the row.
// textScale is for labels drawn at another size than labelScale.
SDL_FRect Ui::infoRect(const SDL_FRect& row, std::string_view label, std::optional<float> textScale) const {
    const float s = labelScale;
    const float size = std::round(0.62f * textHeight(s));
    return {row.x + 10 * s + textWidth(label, textScale.value_or(s)) + 6 * s,
            row.y + std::round((row.h - size) / 2), size, size};
}

void Ui::labelAsks(const SDL_FRect& row, std::string_view label, float rightLimit) {
    if (render::optionHelp(label)) helpAreas.push_back({row.x, row.y, rightLimit - row.x, row.h});
}

void Ui::infoMark(const SDL_FRect& row, std::string_view label, float rightLimit,
                  std::optional<float> textScale) {
    if (!render::optionHelp(label)) return;
    const SDL_FRect mark = infoRect(row, label, textScale);
    const float size = mark.w;
    // Without room for the mark, the label itself becomes the help area.
    if (mark.x + size > rightLimit) return labelAsks(row, label, rightLimit);
    const float reach = std::max(size / 2, 0.4f * row.h), left = mark.x - reach; // a finger is broad
    // With a mark of 8 px in a row 24 high, reach is 9.6 and the area 27.2 wide, unless rightLimit
    // cuts it short.
    helpAreas.push_back({left, row.y, std::min(mark.x + size + reach, rightLimit) - left, row.h});
    const Colour colour = hovered(mark) || describes(row) ? theme::kAccent : theme::kDim;

    constexpr int kSegments = 20;
    const float outer = size / 2;
    // The ring is at least one pixel thick, and its inner radius never drops below half a pixel.
    const float inner = std::max(outer - std::max(0.11f * size, 1.0f), 0.5f);
    const float centreX = mark.x + outer, centreY = mark.y + outer;
    std::array<SDL_Vertex, 2 * (kSegments + 1)> ring{};
    std::array<int, 6 * kSegments> indices{};
    // Runs one step past the last segment: the final pair of points repeats the first and closes
    // the ring without wrapping the indices.
    for (int i = 0; i <= kSegments; ++i) {
        const float angle = static_cast<float>(i) * 2 * std::numbers::pi_v<float> / kSegments;
        const auto at = static_cast<std::size_t>(2 * i);
        ring[at] = {{centreX + outer * std::cos(angle), centreY + outer * std::sin(angle)},
                    render::floatColour(colour),
                    {}};
        ring[at + 1] = {{centreX + inner * std::cos(angle), centreY + inner * std::sin(angle)},
                        render::floatColour(colour),
                        {}};
        if (i == kSegments) break;
        // Two triangles for each segment, between this outer and inner pair and the next: segment
        // 1 uses 2, 3, 4 and 3, 5, 4.
        std::ranges::copy(std::array{2 * i, 2 * i + 1, 2 * i + 2, 2 * i + 1, 2 * i + 3, 2 * i + 2},
                          indices.begin() + 6 * i);
    }
    SDL_RenderGeometry(renderer, nullptr, ring.data(), static_cast<int>(ring.size()), indices.data(),
                       static_cast<int>(indices.size()));

    // The letter i. Rounding must not close the gap below its dot.
    const float stroke = std::max(std::round(0.13f * size), 1.0f);
    const float x = std::round(centreX - stroke / 2);
    const float dot = std::round(mark.y + 0.22f * size);
    const float bottom = std::round(mark.y + 0.42f * size) + std::round(0.36f * size);
    // For a mark of 8 px at y 0, the dot fills row 2 and the stem would start at row 3. It is
    // pushed to 4, which leaves row 3 empty.
    const float stem = std::max(std::round(mark.y + 0.42f * size), dot + stroke + 1);
    fill({x, dot, stroke, stroke}, colour);
    fill({x, stem, stroke, bottom - stem}, colour);
}

void Ui::rowNote(const SDL_FRect& row, std::string_view label, std::string_view note) {
    if (note.empty()) return;
    const float s = labelScale, small = 0.8f * s;
    float x = row.x + 10 * s + textWidth(label, s) + 8 * s;
    if (render::optionHelp(label)) {
        const SDL_FRect mark = infoRect(row, label);
        x = mark.x + mark.w + 6 * s;
    }
    // The note is left out, not shortened, when it would pass 47 percent of the row.
    if (x + textWidth(note, small) > row.x + 0.47f * row.w) return; // no room before the value
    text(note, x, row.y + (row.h - textHeight(small)) / 2, theme::kDim, small);
}

void Ui::drawHelpPanel() {
    // Measuring and drawing use the font of the row's page. The current one returns at the end.
    const bool pageModern = std::exchange(modernText, tipModern);
    const float t = tipScale;
    int outputW = 0, outputH = 0;
    SDL_GetCurrentRenderOutputSize(renderer, &outputW, &outputH);
    const auto ow = static_cast<float>(outputW), oh = static_cast<float>(outputH);
    // What stands beside a list stays free: it may show the row's values.
    const float right = tipViewBottom > 0 ? std::min(scrollView.x + scrollView.w, ow) : ow;

    const OptionClips::Frame clip = OptionClips::frame(renderer, tipClip, SDL_GetTicksNS());
    const float clipWidth = clip.texture ? std::min(360.0f, clip.width) : 0;
    // At least 340 units wide, or the clip and its margins, up to 376, but never more than the
    // room left of right.
    const float w = std::min(std::max(16 + clipWidth, 340.0f) * t, right - 16);
    const float textW = w - 16 * t;
    // Only measures, so the height of 4000 has no effect.
    const float textH = wrapped(tip, {0, 0, textW, 4000}, theme::kText, t, 0, false).height;
    const float imageW = std::min(std::floor(clipWidth * t), textW);
    const float imageH = std::floor(imageW / clip.aspect);
    const float imageRoom = clip.texture ? 8 * t + imageH : 0;
    const float h = 16 * t + textH + imageRoom;

    // Below the row when there is room in its view, else above it, so that the row itself stays readable.
    const float under = tipBottom + 4 * t;
    const float above = tipTop - 4 * t - h;
    const float top = tipViewBottom > 0 ? std::max(tipViewTop, 8.0f) : 8;
    const float bottom = tipViewBottom > 0 ? std::min(tipViewBottom, oh - 8) : oh - 8;
    float y = under;
    // Goes above if the panel fits there within the view, or if the window has no room below but
    // has some above. Otherwise it stays under the row, even past the end of the view.
    if (under + h > bottom && (above >= top || (above >= 8 && under + h > oh - 8))) y = above;
    // Keeps a margin of 8 px. A panel larger than the output starts at 8 and runs over the far
    // edge.
    const auto keptInside = [](float at, float size, float output) {
        return at < 8 ? 8 : std::min(at, std::max(output - size - 8, 8.0f));
    };
    const float x = keptInside(mouseX + 14 * t, w, right);
    y = keptInside(y, h, oh);

    helpPanel = {x, y, w, h};
    panel(helpPanel, 0xf00a0e14);
    render::recordDrawn("help", tip, {x, y, w, h});
    if (clip.texture) {
        const SDL_FRect place{x + (w - imageW) / 2, y + 8 * t, imageW, imageH};
        SDL_RenderTexture(renderer, clip.texture, &clip.source, &place);
        outline(place, 0xdc000000);
    }
    wrapped(tip, {x + 8 * t, y + 8 * t + imageRoom, textW, textH + 2}, theme::kText, t);

    modernText = pageModern;
    // The panel appears again only if a row sets its tip anew.
    tip.clear();
    tipClip.clear();
}

} // namespace vyr::platform
