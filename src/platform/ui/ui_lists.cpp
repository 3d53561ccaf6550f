/*
 * Scrolls areas of widgets and runs selectable lists, with wheel, touch, keys and mouse. A scroll
 * area is a pair of calls: beginScroll() clips to the view and says where the content starts, the
 * caller places its widgets, and endScroll() applies the input and draws the bar. list() does all
 * of this in one call, with rows drawn by listRow(). Input such as wheel, touchPending and navY is
 * shared by the widgets, so whoever uses it sets it to zero.
 */
#include "platform/ui/ui.h"

#include "render/drawn_items.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace vyr::platform {

using render::rgba;

static constexpr Colour kBar = rgba(0, 0, 0, 120);

// Returns the y of the content's top, which lies above the view once scrolled. The address of
// offset is kept until endScroll(), so the variable must live that long. There is only one set of
// scroll members, so areas cannot be nested.
float Ui::beginScroll(const SDL_FRect& view, float& offset, float contentHeight, float barWidth) {
    inScroll = true;
    focusInView = false;
    scrollView = view;
    scrollOffset = &offset;
    scrollContent = contentHeight;
    scrollBarWidth = barWidth;
    // Content of 500 in a view of 200 allows offsets from 0 to 300, and content that fits allows
    // only 0.
    offset = std::clamp(offset, 0.0f, std::max(contentHeight - view.h, 0.0f));

    // The clip in force before is saved for closeScroll() to restore.
    savedClipOn = SDL_RenderClipEnabled(renderer);
    SDL_GetRenderClipRect(renderer, &savedClip);
    // Focus rings reach a little beyond their widgets.
    const SDL_Rect clip{static_cast<int>(view.x) - 3, static_cast<int>(view.y),
                        static_cast<int>(std::ceil(view.w)) + 6, static_cast<int>(std::ceil(view.h))};
    SDL_SetRenderClipRect(renderer, &clip);
    return view.y - offset;
}

void Ui::closeScroll() {
    SDL_SetRenderClipRect(renderer, savedClipOn ? &savedClip : nullptr);
    inScroll = false;
}

void Ui::endScroll() {
    if (!inScroll) return;
    closeScroll();
    const SDL_FRect view = scrollView;
    // What changes the offset from here on shows at the next beginScroll(), as the content has
    // already been placed.
    float& offset = *std::exchange(scrollOffset, nullptr);
    const float range = std::max(scrollContent - view.h, 0.0f);

    const SDL_FRect region{view.x, view.y, view.w + scrollBarWidth + 4, view.h};
    // Taking the wheel keeps a later widget from scrolling too. One unit moves an eighth of the
    // view, at least 24 px.
    if (hovered(region)) offset -= std::exchange(wheel, 0.0f) * std::max(view.h / 8, 24.0f);
    if (touchStartedIn(region)) applyTouch(offset, range);

    // Follows the focus only when it moves, or the user could not scroll away from it. A widget
    // ending 20 px below the view moves the offset by 26, which leaves a gap of 6.
    if (focusMoved && focusInView) {
        const float bottom = focusRect.y + focusRect.h;
        if (focusRect.y < view.y)
            offset -= view.y - focusRect.y + 6;
        else if (bottom > view.y + view.h)
            offset += bottom - (view.y + view.h) + 6;
    }

    if (range > 0) {
        const SDL_FRect bar{view.x + view.w + 2, view.y, scrollBarWidth, view.h};
        const bool over = hovered({bar.x - 2, bar.y, bar.w + 4, bar.h});
        if (over && pressed) scrollBarDrag = true;
        // The thumb takes the share of the view in the content: 200 of 800 gives 50 px. It stays
        // at least 20 so that it can be grabbed.
        const float thumb = std::max(view.h * view.h / scrollContent, 20.0f);
        // Centres the thumb on the pointer. With that thumb and the pointer halfway down, (100 -
        // 25) / 150 * 600 gives 300, the middle of the range. The max() prevents a division by
        // zero when the thumb fills the bar.
        if (scrollBarDrag && (held || released))
            offset = (mouseY - view.y - thumb / 2) / std::max(view.h - thumb, 1.0f) * range;
        offset = std::clamp(offset, 0.0f, range);
        fill(bar, kBar);
        fill({bar.x + 1, view.y + offset / range * (view.h - thumb), bar.w - 2, thumb},
             scrollBarDrag || over ? 0xe650b8f0 : 0xc83c8cc8);
    }
    offset = std::clamp(offset, 0.0f, range);
}

// A fling that has reached an end stops there.
void Ui::applyTouch(float& offset, float maximum) {
    if (touchPending == 0) return;
    offset -= std::exchange(touchPending, 0.0f);
    if (offset <= 0 || offset >= maximum) inertia = 0;
}

// Hands the pending movement to a caller that scrolls by itself, and leaves inertia alone.
float Ui::touchScroll(const SDL_FRect& rect) {
    return touchStartedIn(rect) ? std::exchange(touchPending, 0.0f) : 0;
}

// Returns the row activated in this call, or -1. selected and offset belong to the caller and are
// updated here.
int Ui::list(const SDL_FRect& rect, const std::vector<ListRow>& rows, int& selected, float& offset,
             float textScale) {
    render::recordDrawn("list", {}, rect);
    const std::int32_t id = nextId();
    noteFocus(id, rect);
    // Read before a press can give the focus, because activate counts only for a list that already
    // had it.
    const bool hadFocus = focus == id;
    const int count = static_cast<int>(rows.size());
    const float rowH = std::max(std::round(10 * bodyScale + textHeight(textScale * bodyScale)), minRowHeight);
    const float maximum = std::max(static_cast<float>(count) * rowH - rect.h, 0.0f);
    const auto enabled = [&](int row) {
        return row >= 0 && row < count && rows[static_cast<std::size_t>(row)].enabled;
    };
    int activated = -1;

    // Moving the pointer over a list does not take the focus; its rows would jump about.
    const bool over = hovered(rect);
    if (takesPress(rect)) pressedId = focus = id;
    const bool focused = focus == id;

    bool stepped = false;
    if (focused && count > 0) {
        // A page is the number of whole rows in view: 200 px with rows of 24 gives 8.
        const int step = std::max(static_cast<int>(rect.h / rowH), 1) * page + navY;
        if (step != 0) {
            selected = std::clamp(selected + step, 0, count - 1);
            // Cleared so that the same key press does not also move the focus or another list.
            navY = page = 0;
            stepped = true;
        }
        if (hadFocus && activate && selected >= 0 && selected < count) {
            activate = false;
            if (enabled(selected)) activated = selected;
        }
    }

    const auto showSelected = [&] {
        const float top = static_cast<float>(selected) * rowH;
        // Scrolls no further than needed. With rows of 20 in a list 100 high, row 7 starts at 140
        // and moves an offset of 0 to 60.
        if (selected >= 0) offset = std::max(std::min(offset, top), top + rowH - rect.h);
        offset = std::clamp(offset, 0.0f, maximum);
    };
    if (over) offset -= std::exchange(wheel, 0.0f) * rowH * 2;
    if (touchStartedIn(rect)) applyTouch(offset, maximum);
    offset = std::clamp(offset, 0.0f, maximum);
    if (stepped || focusHold > 0) showSelected(); // also on a page that opens

    // The mouse picks on the press. A finger picks on release, if its press began on this list and
    // touchMode is not 1, so that a drag can scroll first.
    const bool picked = touchPress ? released && pressedId == id && touchMode != 1 : pressed;
    const float barW = maximum > 0 ? 6 * bodyScale : 0;
    if (over && picked && mouseX < rect.x + rect.w - barW) { // its bar only shows the place
        // With an offset of 60, a pointer 30 px down and rows of 20, this is row 4.
        const int row = static_cast<int>((offset + mouseY - rect.y) / rowH);
        if (enabled(row)) {
            // A second click on the selected row activates it, with no time limit. lastClickRow
            // keeps a row chosen by the keys from opening at its first click.
            if (row == selected && row == lastClickRow) {
                activated = row;
                touchScrolled = true; // its release is no click on the page that opens now
            }
            selected = row;
            lastClickRow = row;
        } else if (row >= 0 && row < count && !rows[static_cast<std::size_t>(row)].heading) {
            showSelected(); // which is still the choice
        }
    }

    fill(rect, rgba(0, 0, 0, 110));
    {
        const render::ClipGuard clip(renderer, {static_cast<int>(rect.x), static_cast<int>(rect.y),
                                                static_cast<int>(rect.w), static_cast<int>(rect.h)});
        // Starts at the first row in view, which may be partly hidden: an offset of 50 with rows
        // of 20 starts row 2 at 10 px above the list.
        const int first = static_cast<int>(offset / rowH);
        float y = rect.y + static_cast<float>(first) * rowH - offset;
        for (int i = first; i < count && y < rect.y + rect.h; ++i, y += rowH)
            listRow({rect.x, y, rect.w - barW, rowH}, rows[static_cast<std::size_t>(i)],
                    textScale * bodyScale, i % 2 == 1, i == selected, focused, over);
    }
    if (maximum > 0) {
        const SDL_FRect bar{rect.x + rect.w - barW, rect.y, barW, rect.h};
        const float thumb = std::max(rect.h * rect.h / (static_cast<float>(count) * rowH), 20.0f);
        fill(bar, kBar);
        fill({bar.x + 1, rect.y + offset / maximum * (rect.h - thumb), barW - 2, thumb},
             rgba(200, 140, 60, 200));
    }
    outline(rect, 0xc8000000);
    if (focused) outline({rect.x - 1, rect.y - 1, rect.w + 2, rect.h + 2}, 0x8c54b4f0);
    return activated;
}

void Ui::listRow(const SDL_FRect& rect, const ListRow& row, float scale, bool odd, bool isSelected,
                 bool focused, bool listHovered) {
    render::recordDrawn("row", row.label, rect);
    Colour labelColour = theme::kText;
    // Selection goes before hovering, and hovering before the stripes of odd rows.
    if (isSelected) {
        const int alpha = focused ? 235 : 170;
        gradient(rect, rgba(150, 92, 30, alpha), rgba(100, 58, 18, alpha));
        labelColour = rgba(255, 244, 220);
    } else if (listHovered && hovered(rect)) {
        fill(rect, rgba(255, 200, 120, 26));
    } else if (odd) {
        fill(rect, rgba(255, 255, 255, 8));
    }
    // Comes last so that a disabled row looks disabled even when selected.
    if (!row.enabled) labelColour = 0xff586876;

    const float margin = 10 * bodyScale;
    const float y = rect.y + (rect.h - textHeight(scale)) / 2;
    // The label gets what the detail leaves: at a body scale of 1, a row of 300 with a detail of
    // 60 leaves 300 - 20 - 76 = 204.
    float room = rect.w - 2 * margin;
    if (!row.detail.empty()) {
        room -= textWidth(row.detail, scale) + 16 * bodyScale;
        text(row.detail, rect.x + rect.w - margin, y, isSelected ? 0xffaae2ff : theme::kDim, scale,
             Align::Right);
    }
    const float size = scaleWithin(row.label, room, scale);
    // The scale is adapted first and the label cut only if it is still too wide. Half the
    // difference in height keeps a smaller label centred beside its detail.
    text(ellipsize(row.label, room, size), rect.x + margin, y + (textHeight(scale) - textHeight(size)) / 2,
         labelColour, size);
}

} // namespace vyr::platform
