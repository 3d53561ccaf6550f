/*
 * Draws the buttons and setting rows and handles their input in the same call, once for each frame
 * in which they are shown. A widget records itself, gets an Interaction for its rectangle, applies
 * clicks, arrows or drags to the caller's value, and then paints, so a change shows at once.
 * Pending input lies in shared members such as navX, which the focused row clears when it uses it,
 * so that no later row acts on the same press. Text that is too wide first becomes smaller, then
 * is wrapped or shortened.
 */
#include "platform/ui/ui.h"

#include "render/drawn_items.h"

#include <algorithm>
#include <cmath>
#include <format>
#include <ranges>
#include <utility>

namespace vyr::platform {

using render::rgba;

static constexpr Colour kHighlight = rgba(255, 200, 120, 22); // a row under the pointer or with focus
static constexpr Colour kDisabledText = 0xff586876;
static constexpr Colour kActiveText = 0xffd2f0ff;
static constexpr Colour kKnobTop = rgba(250, 236, 210), kKnobBottom = rgba(190, 170, 140);

// Blends byte by byte, alpha included, so the order of the channels does not matter. A channel of
// 58 with target 255 and share 0.18 gives 58 + 197 * 0.18 = 93. The share must stay within 0 and
// 1, or a channel could spill into its neighbour.
static Colour towards(Colour colour, Colour target, float share) {
    Colour result = 0;
    for (int shift = 0; shift < 32; shift += 8) {
        const auto from = static_cast<float>(colour >> shift & 0xff);
        const auto to = static_cast<float>(target >> shift & 0xff);
        result |= static_cast<Colour>(from + (to - from) * share) << shift;
    }
    return result;
}

// Something higher than the row sticks out equally above and below.
static float centredY(const SDL_FRect& row, float height) {
    return row.y + (row.h - height) / 2;
}

bool Ui::button(const SDL_FRect& rect, std::string_view label, ButtonStyle style, bool enabled,
                float textScale, std::string_view loses) {
    render::recordDrawn("button", label, rect);
    // With a text in `loses`, a click counts only if hasStood agrees for this rectangle and
    // wording. It is asked for a disabled button too.
    const bool counts = loses.empty() || hasStood(rect, std::format("{}: {}", label, loses));
    Interaction it{};
    if (enabled) {
        it = interact(rect);
        if (takeActivate(it)) it.clicked = true;
        // Comes after takeActivate, so that keys pass the same condition as the pointer.
        it.clicked &= counts;
    } else {
        // A disabled button does not go through interact, so it takes its id and registers for
        // focus here. It can then be neither clicked nor lit.
        it.id = nextId();
        noteFocus(it.id, rect);
    }
    const bool lit = it.over || it.focused;
    // A held button that the pointer has left looks raised again.
    const bool down = it.over && held && pressedId == it.id;

    struct Scheme {
        Colour top, bottom;
    };
    // Indexed by the value of ButtonStyle: the order must follow the enumerators, and a new style
    // needs a row here.
    static constexpr Scheme kSchemes[] = {{rgba(58, 42, 28, 225), rgba(30, 21, 14, 225)},
                                          {rgba(170, 104, 34, 240), rgba(104, 58, 18, 240)},
                                          {rgba(30, 24, 18, 170), rgba(18, 14, 10, 170)}};
    static constexpr Scheme kDisabled{rgba(34, 30, 27, 180), rgba(24, 21, 19, 180)};
    auto [top, bottom] = enabled ? kSchemes[std::to_underlying(style)] : kDisabled;
    if (lit) {
        top = towards(top, rgba(255, 200, 120), 0.18f);
        bottom = towards(bottom, rgba(255, 190, 100), 0.12f);
    }
    // The reversed gradient, with the label one pixel lower, makes the button look pressed in.
    if (down) std::swap(top, bottom);
    gradient(rect, top, bottom);
    outline(rect, 0xb4000000);
    fill({rect.x + 1, rect.y + 1, rect.w - 2, 1}, rgba(255, 230, 180, enabled ? 50 : 15));
    if (it.focused) {
        focusRing(rect);
        // This second outline lies 3 pixels outside the rectangle, so the layout needs some space
        // around such a button.
        if (style == ButtonStyle::Emphasised)
            outline({rect.x - 3, rect.y - 3, rect.w + 6, rect.h + 6}, 0xc8d2f0ff);
    }

    // The padding is at most 15 % of the width, so that small buttons keep room for their label.
    // At scale 1, a width of 200 loses 6 and a width of 30 only 4.5.
    const float room = rect.w - std::min(6 * labelScale * textScale, 0.15f * rect.w);
    const float s = scaleWithin(label, room, labelScale * textScale);
    text(ellipsize(label, room, s), rect.x + rect.w / 2, centredY(rect, textHeight(s)) + (down ? 1.0f : 0.0f),
         !enabled ? kDisabledText
         : lit    ? kActiveText
                  : theme::kText,
         s, Align::Centre);
    activations += it.clicked;
    return it.clicked;
}

bool Ui::hotspot(const SDL_FRect& rect, bool* active) {
    render::recordDrawn("hotspot", {}, rect);
    const Interaction it = interact(rect);
    // takeActivate stands first so that it is called even when the pointer has clicked.
    const bool clicked = takeActivate(it) || it.clicked;
    const bool lit = it.over || it.focused;
    // The caller may pass null if it does not need to know whether the spot is lit.
    if (active) *active = lit;
    if (lit) focusRing(rect);
    activations += clicked;
    return clicked;
}

void Ui::rowHighlight(const SDL_FRect& row, const Interaction& it) {
    if (it.over || it.focused) fill(row, kHighlight);
    if (it.focused) focusRing(row);
}

// Shrinks the text to 97 % of the room, but not below the least share. At scale 1, a width of 100
// in a room of 90 gives 0.873. In a room of 60 it stops at 0.8, still too wide, so callers must
// shorten or wrap what is left.
float Ui::scaleWithin(std::string_view text, float room, float scale) const {
    const float width = textWidth(text, scale), least = minRowHeight > 0 ? 0.7f : 0.8f; // a phone's are large
    return width <= room ? scale : scale * std::clamp(0.97f * room / width, least, 1.0f);
}

// Measures again at the reduced scale, because scaleWithin may have stopped at its least share.
bool Ui::fitsSmaller(std::string_view text, float room) const {
    return textWidth(text, scaleWithin(text, room, labelScale)) <= room;
}

// The label and its info mark, in the room between the row's left margin and `right`. A label becomes
// somewhat smaller where its mark needs the room. A high row has room for two lines.
void Ui::rowLabel(const SDL_FRect& row, std::string_view label, float right) {
    const float x = row.x + 10 * labelScale, mark = infoRect(row, {}).w + 6 * labelScale;
    // The mark is shown only if the label fits beside it. Otherwise labelAsks gets the row
    // instead.
    const bool marked = render::optionHelp(label) && fitsSmaller(label, right - x - mark);
    const float s = scaleWithin(label, right - x - (marked ? mark : 0), labelScale);
    // Lines break only at spaces, so one word wider than the room rules out wrapping and the label
    // is shortened instead.
    const bool wordsFit = std::ranges::all_of(std::views::split(label, ' '), [&](const auto& word) {
        return textWidth(std::string_view(word), s) <= right - x;
    });
    if (wordsFit && textWidth(label, s) > right - x) {
        const SDL_FRect place{x, row.y, right - x, row.h};
        // This call is for the height alone; the one below places the text. The height counts a
        // gap of 3 * s after each line, and the last gap is taken off for fitting and centring:
        // two lines of 8 measure 22 and need a row of 19.
        const float height = wrapped(label, place, theme::kText, s, 0, false).height;
        if (height - 3 * s <= row.h) {
            wrapped(label, {x, centredY(row, height - 3 * s), place.w, height}, theme::kText, s);
            labelAsks(row, label, right);
            return;
        }
    }
    // `right` may lie left of the margin in a narrow row, hence the lower limit of 0.
    text(ellipsize(label, std::max(right - x, 0.0f), s), x, centredY(row, textHeight(s)), theme::kText, s);
    if (marked)
        infoMark(row, label, right, s);
    else
        labelAsks(row, label, right);
}

bool Ui::toggle(const SDL_FRect& row, std::string_view label, bool& value) {
    render::recordDrawn("toggle", label, row);
    const Interaction it = interactRow(row);
    if (it.over) {
        autoDescribe(row, label);
        hotId = it.id;
        hotSide = 1;
    }
    // Either arrow flips the switch. navX is read only with focus, so other rows leave it for its
    // owner.
    const bool byArrow = it.focused && std::exchange(navX, 0) != 0;
    const bool flip = takeActivate(it) || it.clicked || byArrow;
    if (flip) {
        value = !value;
        ++activations;
    }
    rowHighlight(row, it);

    const float s = labelScale;
    // Keeps 4 pixels free above and below in a low row: a height of 24 at scale 1 gives a switch
    // of 16.
    const float switchW = 44 * s, switchH = std::min(20 * s, row.h - 8);
    const SDL_FRect track{row.x + row.w - switchW - 10 * s, centredY(row, switchH), switchW, switchH};

    // The bitmap font keeps the English words.
    const std::string_view on = modernText ? render::tr("On") : "On";
    const std::string_view off = modernText ? render::tr("Off") : "Off";
    // The note holds for one toggle only: it is set before the call and cleared here, so that the
    // next row does not inherit it.
    const std::string note = std::exchange(toggleNote, {});
    // Takes the wider of both words, so the label does not move when the value flips.
    const float valueW =
        note.empty() ? std::max(textWidth(on, s), textWidth(off, s)) : textWidth(note, 0.8f * s);

    // A long label becomes smaller, then takes the place of the value, and is shortened only then.
    const float beforeValue = track.x - 16 * s - valueW;
    const bool showValue = fitsSmaller(label, beforeValue - row.x - 10 * s);
    rowLabel(row, label, showValue ? beforeValue : track.x - 8 * s);

    if (value)
        gradient(track, rgba(190, 120, 40), rgba(130, 76, 22));
    else
        gradient(track, rgba(50, 42, 36), rgba(34, 28, 24));
    outline(track, 0xc8000000);
    const float knob = switchH - 4;
    gradient({value ? track.x + track.w - 2 - knob : track.x + 2, track.y + 2, knob, knob}, kKnobTop,
             kKnobBottom);

    if (showValue) {
        const float size = note.empty() ? s : 0.8f * s;
        text(note.empty() ? (value ? on : off) : note, track.x - 8 * s, centredY(row, textHeight(size)),
             note.empty() && value ? theme::kAccent : theme::kDim, size, Align::Right);
    }
    return flip;
}

// Works on a fraction that should lie within 0 and 1, since it is drawn as it comes if no input
// changes it. The value text was made before the input is applied, so during a change it is one
// call behind the knob.
bool Ui::sliderImpl(const SDL_FRect& row, std::string_view label, float& fraction, std::string_view valueText,
                    float keyStep) {
    render::recordDrawn("slider", label, row);
    const float before = fraction;
    const Interaction it = interactRow(row);
    const float s = labelScale;
    SDL_FRect track{row.x + 0.48f * row.w, row.y + row.h / 2 - 3 * s, 0, 6 * s};
    // In a row 400 wide at scale 1, the track begins at 192. A short value reserves 54 and the
    // margin 10, which leaves 208 - 64 = 144. The minimum of 8 * s keeps the division by track.w
    // valid.
    track.w = std::max(0.52f * row.w - 10 * s - std::max(textWidth(valueText, s) + 16 * s, 54 * s), 8 * s);
    if (it.over) autoDescribe(row, label);
    // Who presses the label asks for help: that must not set the lowest value.
    const bool onTrack = (touchPress ? touchStartX : mouseX) >= track.x - 12 * s;
    // Remembers the row, so the drag goes on when the pointer leaves it.
    if (it.over && pressed && onTrack) dragId = it.id;

    // A finger that goes up or down scrolls the page and leaves the value alone.
    const bool dragged = dragId == it.id && (held || released) && (!touchPress || touchMode == 2);
    const bool tapped = touchPress && onTrack && it.clicked && touchMode != 1;
    // With a track from 192 to 336, a pointer at 264 gives 0.5. Beyond either end the value stays
    // at 0 or 1.
    if (dragged || tapped) fraction = std::clamp((mouseX - track.x) / track.w, 0.0f, 1.0f);
    if (it.focused && navX != 0)
        fraction = std::clamp(fraction + keyStep * static_cast<float>(std::exchange(navX, 0)), 0.0f, 1.0f);

    rowHighlight(row, it);
    rowLabel(row, label, track.x - 12 * s);
    fill(track, rgba(30, 24, 20));
    outline(track, 0xc8000000);
    const float filled = track.w * fraction;
    gradient({track.x, track.y, filled, track.h}, rgba(230, 160, 60), rgba(160, 96, 30));
    const SDL_FRect knob{track.x + filled - 4 * s, centredY(row, 16 * s), 8 * s, 16 * s};
    gradient(knob, kKnobTop, kKnobBottom);
    outline(knob, 0xc8000000);
    text(valueText, row.x + row.w - 10 * s, centredY(row, textHeight(s)), theme::kAccent, s, Align::Right);
    return fraction != before;
}

bool Ui::slider(const SDL_FRect& row, std::string_view label, float& value) {
    return sliderImpl(row, label, value, std::format("{}%", static_cast<int>(std::round(value * 100))),
                      0.05f);
}

bool Ui::slider(const SDL_FRect& row, std::string_view label, int& value, int minimum, int maximum,
                std::string_view valueText) {
    // Returns before anything is recorded or drawn, and keeps the range from being zero in the
    // division.
    if (minimum >= maximum) return false;
    const auto range = static_cast<float>(maximum - minimum);
    // A value outside the limits is clamped for the picture only; the caller's number changes only
    // when the slider moves.
    float fraction = static_cast<float>(std::clamp(value, minimum, maximum) - minimum) / range;
    if (!sliderImpl(row, label, fraction, valueText, 1 / range)) return false;
    // A small drag can move the fraction and not the number: with 0 to 10, 0.53 still rounds to 5,
    // and the result is false.
    const int before = std::exchange(value, minimum + static_cast<int>(std::round(fraction * range)));
    return value != before;
}

// The value gets 38 % of the row, less for a long label, more for a long text.
Ui::ChoiceWidths Ui::choiceWidths(const SDL_FRect& row, std::string_view label,
                                  const std::vector<std::string>& texts) const {
    const float s = labelScale;
    const float box = row.w < 360 * s ? 17 * s : 22 * s;
    // What label and value share. The 24 * s are the label's left margin of 10, the 8 before the
    // left arrow and the 6 after the right one, as choice and rowLabel place them.
    const float gap = row.w - 2 * box - 24 * s;
    const float labelW = textWidth(label, s);
    float widest = 0;
    std::string_view longest;
    for (const std::string& item : texts)
        if (const float width = textWidth(item, s); width > widest) {
            widest = width;
            longest = item;
        }
    widest += 10 * s;
    float value = 0.38f * row.w;
    // A long label pushes the value down to what it leaves, but not below 42 % of the gap unless
    // the texts need less. Row 400, gap 332, label 240, widest text 170: the value shrinks from
    // 152 to 139.
    if (labelW + value > gap) value = std::min(std::max(0.42f * gap, gap - labelW), std::min(widest, value));
    // A long text takes what the label leaves free. With the same gap, a label of 100 and a widest
    // text of 200, the value grows from 152 to 200.
    if (widest > value) value = std::min(std::max(gap - labelW - 4 * s, value), widest);
    const bool fits = fitsSmaller(label, gap - value) && fitsSmaller(longest, value - 8 * s);
    // In a high row the label can wrap, so the value may take up to 60 % of the gap. `fits` stays
    // false, which tells choiceHeight that more lines are needed.
    if (!fits && row.h > 2 * textHeight(s)) value = std::min(std::max(value, widest), 0.6f * gap);
    return {value, box, fits};
}

// Gives the height that the row needs, to be set before choice is called with it, since choice
// works out the same widths from the row it gets.
float Ui::choiceHeight(const SDL_FRect& row, std::string_view label,
                       const std::vector<std::string>& texts) const {
    ChoiceWidths widths = choiceWidths(row, label, texts);
    if (widths.fits) return row.h;
    const float s = labelScale;
    SDL_FRect high = row;
    high.h = std::max(row.h, 2 * textHeight(s) + 3 * s);
    // Asked again because the widths depend on the height: only a row higher than two lines lets
    // the value grow.
    widths = choiceWidths(high, label, texts);
    const float room = row.w - 2 * widths.arrow - 24 * s - widths.value, size = scaleWithin(label, room, s);
    float lines = 1, x = 0;
    for (const auto& word : std::views::split(label, ' ')) {
        const float width = textWidth(std::string_view(word), size);
        // A word that is too wide by itself does not open a new line when it already stands first.
        if (x > 0 && x + width > room) {
            ++lines;
            x = 0;
        }
        x += width + textWidth(" ", size);
    }
    return std::max(high.h, lines * (textHeight(size) + 3 * size));
}

bool Ui::choice(const SDL_FRect& row, std::string_view label, int& index,
                const std::vector<std::string>& texts) {
    render::recordDrawn("choice", label, row);
    const Interaction it = interactRow(row);
    if (it.over) autoDescribe(row, label);
    // Leaves before the remainder by `count` below, which must not be zero.
    if (texts.empty()) return false;

    const float s = labelScale;
    const auto [valueW, box, fits] = choiceWidths(row, label, texts);
    const SDL_FRect next{row.x + row.w - box - 6 * s, row.y + 4, box, row.h - 8};
    const SDL_FRect previous{next.x - valueW - box, next.y, box, next.h};

    const bool overPrevious = hovered(previous);
    int step = 0;
    // A click anywhere but on the left arrow goes forward. The later cases win: an arrow key over
    // a click, an activation over both.
    if (it.clicked) step = overPrevious ? -1 : 1;
    if (it.focused && navX != 0) step = std::exchange(navX, 0);
    if (takeActivate(it)) step = 1;
    if (it.over) {
        hotId = it.id;
        hotSide = overPrevious ? -1 : 1;
    }
    const int count = static_cast<int>(texts.size());
    const int before = index;
    if (step != 0) {
        // In C++ the remainder of a negative number is negative, hence the second one: with 3
        // texts, index 0 and step -1 give -1, then 2.
        index = ((index + step) % count + count) % count;
        ++activations;
    }

    rowHighlight(row, it);
    rowLabel(row, label, previous.x - 8 * s);
    const float textY = centredY(row, textHeight(s));
    for (const auto& [rect, arrow] : {std::pair{previous, "<"}, std::pair{next, ">"}}) {
        gradient(rect, hovered(rect) ? rgba(110, 72, 34) : rgba(58, 42, 28), rgba(30, 21, 14));
        outline(rect, 0xb4000000);
        text(arrow, rect.x + rect.w / 2, textY, theme::kText, s, Align::Centre);
    }
    // An index out of range shows the nearest text and is not corrected until a step is made.
    const std::string& shown = texts[static_cast<std::size_t>(std::clamp(index, 0, count - 1))];
    const float size = scaleWithin(shown, valueW - 8 * s, s);
    text(ellipsize(shown, valueW - 8 * s, size), (previous.x + box + next.x) / 2,
         centredY(row, textHeight(size)), theme::kAccent, size, Align::Centre);
    return index != before;
}

} // namespace vyr::platform
