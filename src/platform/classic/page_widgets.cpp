// What the player can set on a page: boxes, bars, lists and lines to type into.
#include "formats/text/languages.h"
#include "platform/base/numbers.h"
#include "platform/classic/page_view.h"
#include "platform/ui/text_fields.h"

#include <SDL3/SDL_timer.h>

#include <algorithm>
#include <cmath>
#include <utility>

namespace vyr::platform {

using formats::UilWidget;

namespace {

// The first fades the label of a disabled box, the second the list rows flagged as dimmed. A
// disabled box's picture takes the factor below instead.
constexpr int kDisabledAlpha = 120, kDimmedAlpha = 110;
constexpr float kDisabledPicture = 0.45f;
// A held arrow of a list steps at once, again after kFirstRepeat and then every kRepeat: at 0, 400
// and 520 ms. A held bar uses kBarRepeat for each step.
constexpr std::uint64_t kDoubleClick = 449, kBarRepeat = 200, kFirstRepeat = 400, kRepeat = 120; // ms
constexpr std::uint64_t kCaret = 400;
// Counted in bytes of the converted text that edit() stores.
constexpr std::size_t kLongestEdit = 40;

SDL_FRect rectOf(const UilWidget& widget) {
    return {static_cast<float>(widget.x), static_cast<float>(widget.y), static_cast<float>(widget.width),
            static_cast<float>(widget.height)};
}

// A picture's own size replaces the one the widget states, so what is drawn and what can be
// clicked cover the same area.
SDL_FRect pictureRect(const UilWidget& widget, const render::UiImage* picture) {
    SDL_FRect rect = rectOf(widget);
    if (!picture) return rect;
    rect.w = static_cast<float>(picture->width);
    rect.h = static_cast<float>(picture->height);
    return rect;
}

// The default is only for a part that is absent. One that is there but is no number counts as 0.
int numberIn(const std::vector<std::string>& parts, std::size_t index, int otherwise) {
    return index < parts.size() ? intFrom(parts[index]).value_or(0) : otherwise;
}

// A long row is shortened before its end, where a part's number or a date tells it from others.
std::string rowWithin(const Ui& ui, const std::string& row, float width) {
    if (ui.textWidth(row, 1) <= width) return row;
    // Tries each space from the left until the rest fits into half the width, which finds the
    // longest such ending. In "Northern campaign part 12", when " campaign part 12" is too wide
    // and " part 12" is not, the latter is kept, with its leading space.
    std::size_t end = row.find(' ');
    while (end != std::string::npos && ui.textWidth(std::string_view(row).substr(end), 1) > width / 2)
        end = row.find(' ', end + 1);
    // Either there is no space, or even the last word takes more than half the width; then the end
    // is cut after all.
    if (end == std::string::npos) return ui.ellipsize(row, width, 1);
    const std::string kept = row.substr(end);
    return ui.ellipsize(row.substr(0, end), width - ui.textWidth(kept, 1), 1) + kept;
}

} // namespace

// --- Boxes -------------------------------------------------------------------------------------------------

void UilView::checkBox(const Drawing& at, const UilWidget& widget) {
    const bool enabled = !at.disabled(widget);
    // The size of the ticked picture sets the rectangle in both states, so the box does not change
    // its click area when it is toggled.
    const render::UiImage* tick = at.original.image(widget.field(3));
    const SDL_FRect rect = pictureRect(widget, tick);
    const std::vector<std::string> commands = widget.commands();
    // The code under active() uses at.state without a check of its own, so active() has to be
    // false for a drawing that has no state.
    bool checked = at.state && at.state->checks[widget.name];
    if (at.active(widget) && pressAndClick(at, widget, rect)) {
        // A box without a TOGGLE command acts like a radio button: a click sets it, and another
        // click leaves it set. Its UnCheck commands, run below, clear the boxes they name.
        const bool toggles =
            std::ranges::any_of(commands, [](const std::string& text) { return text.contains("TOGGLE"); });
        checked = !toggles || !checked;
        at.state->checks[widget.name] = checked;
        for (const std::string& command : commands)
            if (command.starts_with("UnCheck ")) at.state->checks[command.substr(8)] = false;
        // Set after the new value is stored, because settingsEvent reads the value from the state
        // under this name.
        events.toggled = widget.name;
        ++at.ui.activations;
    }

    if (const render::UiImage* face = checked ? tick : at.original.image(widget.field(4))) {
        at.image(*face, rect, enabled ? 1 : kDisabledPicture);
    } else {
        // Without a picture the colour alone shows the state: field 1 when checked, field 2 when
        // not. The label takes its colour from the same two fields.
        at.fill(rect, widget.field(checked ? 1 : 2));
        if (checked) at.outline(rect, widget.field(0));
    }

    std::string label;
    // An override wins even when it is empty, and an empty one leaves the box without a label.
    // Otherwise the first EnterText command names the text.
    if (const auto own = at.overrides.texts.find(widget.name); own != at.overrides.texts.end()) {
        label = own->second;
    } else {
        const auto named = std::ranges::find_if(
            commands, [](const std::string& command) { return command.starts_with("EnterText "); });
        if (named != commands.end()) label = at.original.text(named->substr(10));
    }
    if (label.empty()) return;
    Colour colour = at.original.colour(widget.field(checked ? 1 : 2));
    if (!enabled) colour = render::withAlpha(colour, kDisabledAlpha);
    text(at.ui, at.stage, label, rect.x + rect.w / 2, at.lineY(rect.y, rect.h), colour, Align::Centre);
}

// Each click moves to the next state and wraps after the last: with three states, 2 becomes (2 +
// 1) % 3 = 0. A missing or unreadable count gives one state, which also keeps the remainder from
// dividing by zero.
void UilView::multiState(const Drawing& at, const UilWidget& widget) {
    const int count = std::max(intFrom(widget.field(1)).value_or(0), 1);
    int index = at.state ? std::clamp(at.state->values[widget.name], 0, count - 1) : 0;
    if (at.active(widget) && pressAndClick(at, widget, rectOf(widget))) {
        index = (index + 1) % count;
        at.state->values[widget.name] = index;
        events.toggled = widget.name;
        ++at.ui.activations;
    }
    // One picture name for each state; a state beyond the end of the names draws nothing.
    const std::vector<std::string> pictures = words(widget.field(3));
    if (static_cast<std::size_t>(index) < pictures.size())
        picture(at.ui, at.stage, at.original.image(pictures[static_cast<std::size_t>(index)]),
                static_cast<float>(widget.x), static_cast<float>(widget.y));
}

// --- Bars --------------------------------------------------------------------------------------------------

UilView::Range UilView::valueRange(const UilWidget& bar) {
    // The field holds minimum, maximum, step and initial value in this order. "10 50 5" has no
    // fourth part, so the initial value is the minimum, 10.
    const std::vector<std::string> parts = words(bar.field(8));
    Range range{};
    range.minimum = numberIn(parts, 0, 0);
    range.maximum = numberIn(parts, 1, 100);
    // At least 1, because valueBar divides by the step.
    range.step = std::max(numberIn(parts, 2, 1), 1);
    range.initial = numberIn(parts, 3, range.minimum);
    // Keeps the span above zero for the division in valueBar: "5 5" becomes a range from 5 to 6.
    if (range.minimum >= range.maximum) range.maximum = range.minimum + 1;
    return range;
}

void UilView::valueBar(const Drawing& at, const UilWidget& widget) {
    const auto [minimum, maximum, step, initial] = valueRange(widget);
    const render::UiImage* barPicture = at.original.image(widget.field(6));
    const SDL_FRect bar = pictureRect(widget, barPicture);
    // The knob's left edge moves along the track, which is the bar less one knob. On a bar 100
    // wide with values from 0 to 100 the knob is 20 and the track 80, so value 50 puts the knob 40
    // from the left.
    const float knob = std::floor(bar.w / 5), track = bar.w - knob;
    const float span = static_cast<float>(maximum) - static_cast<float>(minimum);
    const auto knobX = [&](int value) {
        return bar.x + std::floor((static_cast<float>(value) - static_cast<float>(minimum)) * track / span);
    };
    // The initial value counts only without a state; otherwise the stored one does, pulled into
    // the range.
    int value = std::clamp(at.state ? at.state->values[widget.name] : initial, minimum, maximum);

    if (at.active(widget)) {
        const float knobLeft = knobX(value);
        const std::uint64_t now = SDL_GetTicks();
        if (at.presses(bar)) {
            // A time of 0 lets the first step happen in this same pass, without waiting for a
            // repeat.
            armed_ = widget.name;
            repeatAt_ = 0;
            if (at.x >= knobLeft && at.x <= knobLeft + knob) {
                dragging_ = widget.name;
                // Where the knob was gripped, so that it does not jump to put its left edge under
                // the pointer.
                dragOffset_ = at.x - knobLeft;
            }
        }
        int wanted = value;
        if (dragging_ == widget.name && (at.ui.held || at.ui.released)) {
            const float share = std::clamp((at.x - dragOffset_ - bar.x) / std::max(track, 1.0f), 0.0f, 1.0f);
            // Rounds to whole steps counted from the minimum: from 10 to 110 in steps of 10, a
            // share of 0.42 gives 4.2, so 4 steps and the value 50.
            wanted = static_cast<int>(std::round(share * span / static_cast<float>(step))) * step + minimum;
        } else if (armed_ == widget.name && dragging_.empty() && at.over(bar) && at.down() &&
                   now >= repeatAt_) {
            // The knob comes a step nearer at each repeat and stops once it lies under the
            // pointer.
            if (at.x < knobLeft) wanted -= step;
            if (at.x > knobLeft + knob) wanted += step;
            repeatAt_ = now + kBarRepeat;
        }
        // Rounding can pass the end when the span is no multiple of the step: from 0 to 97 in
        // tens, a full share gives 100, which becomes 97.
        wanted = std::clamp(wanted, minimum, maximum);
        if (wanted != value) {
            value = at.state->values[widget.name] = wanted;
            events.valueChanged = widget.name;
        }
    }

    if (barPicture)
        at.image(*barPicture, bar);
    else
        at.fill(bar, widget.field(0));
    if (const render::UiImage* face = at.original.image(widget.field(7)))
        at.part(*face, knobX(value), bar.y, knob, bar.h);
    else
        at.fill({knobX(value), bar.y, knob, bar.h}, widget.field(1));
    // The number stands to the right of the bar, outside the widget's own rectangle.
    if (widget.variant == "_NOVAL") return;
    at.fill({bar.x + bar.w + 1, bar.y, 40, bar.h}, widget.field(5));
    text(at.ui, at.stage, std::to_string(value), bar.x + bar.w + 4, at.lineY(bar.y, bar.h),
         at.original.colour(widget.field(4)));
}

// --- Lists -------------------------------------------------------------------------------------------------

int UilView::listRows(const UilWidget& list, const Ui& ui) {
    // The row height, whole text height plus 1, has to agree with rowHeight in list(), or rows
    // would be drawn past the box. A list 100 high with text 12 high shows 100 / 13 = 7 rows.
    return std::max(list.height / (std::max(static_cast<int>(ui.textHeight(1)), 0) + 1), 1);
}

void UilView::list(const Drawing& at, const UilWidget& widget) {
    // Without a state an empty list is drawn, which leaves the frame, the arrows and a thumb as
    // long as the track.
    UilList none;
    UilList& list = at.state ? at.state->lists[widget.name] : none;
    Ui& ui = at.ui;
    const render::UiImage *up = at.original.image(widget.field(10)),
                          *down = at.original.image(widget.field(12));
    const float arrowW = up ? static_cast<float>(up->width) : 16;
    const float arrowH = up ? static_cast<float>(up->height) : 16;
    const SDL_FRect box = rectOf(widget);
    const float rowHeight = std::floor(ui.textHeight(1)) + 1, column = box.x + box.w - arrowW;
    const int visible = listRows(widget, ui), rows = static_cast<int>(list.rows.size());
    const int lastTop = std::max(rows - visible, 0);
    const SDL_FRect upBox{column, box.y, arrowW, arrowH};
    const SDL_FRect downBox{column, box.y + box.h - arrowH, arrowW, arrowH};
    const SDL_FRect track{column, box.y + arrowH, arrowW, std::max(box.h - 2 * arrowH, 1.0f)};
    const SDL_FRect area{box.x, box.y, box.w - arrowW, box.h};
    // The thumb's share of the track is the visible share of the rows: 10 of 40 rows on a track of
    // 200 give 50. The minimum of 8 keeps it large enough to grip in a long list.
    const float thumbHeight =
        visible < rows
            ? std::max(std::floor(static_cast<float>(visible) * track.h / static_cast<float>(rows)), 8.0f)
            : track.h;
    const float room = track.h - thumbHeight;
    // Worked out at each call, because input changes list.top between the press test and the
    // drawing. With lastTop 30 and room 150, a top of 15 puts the thumb 75 below the start of the
    // track.
    const auto thumbTop = [&] {
        if (lastTop == 0) return track.y;
        return track.y + std::floor(static_cast<float>(list.top) * room / static_cast<float>(lastTop));
    };
    // Names of their own let armed_ tell a press on an arrow from one on the rows of the same
    // list.
    const std::string upName = widget.name + "#up", downName = widget.name + "#dn";
    bool upPressed = false, downPressed = false;

    at.fill(box, widget.field(0));
    at.outline(box, widget.field(2));

    if (at.active(widget)) {
        const std::uint64_t now = SDL_GetTicks();
        if (at.presses(box)) {
            const float thumb = thumbTop();
            if (at.over(upBox) || at.over(downBox)) {
                armed_ = at.over(upBox) ? upName : downName;
                repeatAt_ = 0;
            } else if (at.over(track)) {
                if (at.y >= thumb && at.y < thumb + thumbHeight) {
                    dragging_ = widget.name;
                    dragOffset_ = at.y - thumb;
                } else {
                    // Beside the thumb a press moves by one page. This may leave the valid range,
                    // which the clamp before the drawing restores.
                    list.top += at.y < thumb ? -visible : visible;
                }
            } else if (at.over(area)) {
                armed_ = widget.name;
            }
        }
        upPressed = at.down() && armed_ == upName && at.over(upBox);
        downPressed = at.down() && armed_ == downName && at.over(downBox);
        if ((upPressed || downPressed) && now >= repeatAt_) {
            list.top += upPressed ? -1 : 1;
            // 0 marks the first step after a press, which is followed by the longer wait.
            repeatAt_ = now + (repeatAt_ == 0 ? kFirstRepeat : kRepeat);
            ++ui.activations;
        }
        if (dragging_ == widget.name && (ui.held || ui.released) && lastTop > 0) {
            // The reverse of thumbTop: the thumb's place within its room gives the share of
            // lastTop.
            const float share = (at.y - dragOffset_ - track.y) / std::max(room, 1.0f);
            list.top =
                static_cast<int>(std::round(static_cast<float>(lastTop) * std::clamp(share, 0.0f, 1.0f)));
        }
        // Touchpads send parts of a notch, and a finger parts of a row.
        float scrolled = scrollRest_;
        if (at.over(area)) scrolled -= at.wheel * 3;
        const float touched = ui.touchScroll(at.onStage(area.x, area.y, area.w, area.h));
        if (touched != 0) scrolled -= touched / std::max(at.stage.scale * rowHeight, 1.0f);
        if (scrolled != scrollRest_) {
            // Whole rows are applied and the fraction waits for the next pass: a rest of 0.4 and a
            // move of 0.8 scroll one row and leave 0.2. Cutting towards zero treats both
            // directions alike.
            list.top += static_cast<int>(scrolled);
            scrollRest_ = scrolled - std::trunc(scrolled);
        }

        // The press must also have begun on the rows, so letting go here after pressing an arrow
        // or the track selects nothing.
        if (list.selectable && ui.tapped() && armed_ == widget.name && at.over(area)) {
            // The 2 is the margin above the first row, as in the drawing below. With rows 13 high
            // and top 5, a tap 30 below the box's edge gives 28 / 13 = 2, so row 7.
            const int row = static_cast<int>((at.y - box.y - 2) / rowHeight) + list.top;
            if (row >= 0 && row < std::min(list.top + visible, rows)) { // below them is an empty strip
                list.selected = row;
                events.rowSelected = widget.name;
                if (lastClickList_ == widget.name && lastClickRow_ == row &&
                    ui.lastClickMs - lastClickAt_ <= kDoubleClick)
                    events.rowActivated = widget.name;
                lastClickList_ = widget.name;
                lastClickRow_ = row;
                lastClickAt_ = ui.lastClickMs;
            }
        }
        if (ui.navY != 0 && rows > 0) {
            if (list.selectable) {
                // The list follows the selection by as little as needed: with 10 visible rows,
                // selecting row 15 from above sets top to 6, so that it becomes the last one
                // shown.
                list.selected = std::clamp(list.selected + ui.navY, 0, rows - 1);
                if (list.selected < list.top) list.top = list.selected;
                if (list.selected >= list.top + visible) list.top = list.selected - visible + 1;
                events.rowSelected = widget.name;
            } else {
                list.top += ui.navY;
            }
        }
    }
    // Needed before the drawing, as the steps above move top freely and the rows may have become
    // fewer since the last pass.
    list.top = std::clamp(list.top, 0, lastTop);

    // The flags may be fewer than the rows; a row without one counts as not flagged.
    const auto flagged = [](const std::vector<bool>& flags, int row) {
        return static_cast<std::size_t>(row) < flags.size() && flags[static_cast<std::size_t>(row)];
    };
    for (int shown = 0; shown < visible && list.top + shown < rows; ++shown) {
        const int row = list.top + shown;
        const float y = box.y + 2 + static_cast<float>(shown) * rowHeight;
        if (list.selectable && row == list.selected)
            at.fill({box.x + 1, y - 1, area.w - 2, rowHeight}, widget.field(3));
        Colour colour = at.original.colour(flagged(list.highlighted, row) ? "White" : widget.field(1));
        // Applied after the choice of colour, so a row that is both highlighted and dimmed is a
        // faded white.
        if (flagged(list.dimmed, row)) colour = render::withAlpha(colour, kDimmedAlpha);
        text(ui, at.stage, rowWithin(ui, list.rows[static_cast<std::size_t>(row)], area.w - 6), box.x + 3, y,
             colour);
    }

    if (const render::UiImage* thumb = at.original.image(widget.field(9))) {
        const float width = std::min(static_cast<float>(thumb->width), arrowW);
        // A picture taller than the thumb is cut at the bottom, while a shorter one is stretched
        // to the thumb's height.
        const SDL_FRect from{0, 0, width, std::min(static_cast<float>(thumb->height), thumbHeight)};
        const SDL_FRect to = at.onStage(column, thumbTop(), width, thumbHeight);
        SDL_RenderTexture(ui.renderer, thumb->texture.get(), &from, &to);
    }
    const auto arrow = [&](const render::UiImage* face, std::size_t pressedField, bool pressed,
                           const SDL_FRect& rect) {
        if (const render::UiImage* other = pressed ? at.original.image(widget.field(pressedField)) : nullptr)
            face = other;
        if (face) at.image(*face, rect);
    };
    arrow(up, 11, upPressed, upBox);
    arrow(down, 13, downPressed, downBox);
}

// --- Lines to type into ------------------------------------------------------------------------------------

void UilView::edit(const Drawing& at, const UilWidget& widget) {
    Ui& ui = at.ui;
    const SDL_FRect box = rectOf(widget);
    at.fill(box, widget.field(0));
    std::string typed = at.state ? at.state->edits[widget.name] : "";
    // Taken before the press below is handled, so a box that gains the focus now accepts text from
    // the next pass on.
    const bool focused = at.state && at.state->focus == widget.name && !at.overrides.passive;
    if (focused && at.active(widget)) {
        const std::string before = typed;
        // The exchange empties the shared input, so the same letters are not typed twice.
        const std::string input =
            formats::lang::toCodepage(std::exchange(ui.textInput, {}), formats::lang::activeCodepage());
        const int backspaces = std::exchange(ui.backspaces, 0);
        if (backspaces > 0) ui.back = false;          // does not leave the page
        if (input.contains(' ')) ui.activate = false; // presses no button
        for (int i = 0; i < backspaces; ++i) eraseLastCharacter(typed);
        for (const char letter : input) {
            const auto byte = static_cast<unsigned char>(letter);
            // Bytes from 32 to 126 and from 192 up are accepted. Others are passed over, whereas
            // reaching the length or width limit drops all the rest of the input.
            if (byte < 32 || (byte > 126 && byte < 192)) continue;
            if (typed.size() >= kLongestEdit || ui.textWidth(typed + letter, 1) > box.w - 10) break;
            typed += letter;
        }
        // Compares the outcome, so deleting a letter and typing the same one in a single pass
        // raises no event.
        if (typed != before) {
            at.state->edits[widget.name] = typed;
            events.textChanged = widget.name;
        }
    }
    if (at.active(widget) && at.presses(box)) at.state->focus = widget.name;
    if (at.active(widget) && at.state->focus == widget.name) {
        typingAt = at.onStage(box.x, box.y, box.w, box.h);
        typingAsked = ui.tapped() && at.over(box);
    }

    const float y = at.lineY(box.y, box.h);
    text(ui, at.stage, typed, box.x + 3, y, at.original.colour(widget.field(2)));
    if (focused && SDL_GetTicks() / kCaret % 2 == 0)
        at.fill({box.x + 4 + ui.textWidth(typed, 1), y, 1, ui.textHeight(1)}, widget.field(1));
}

} // namespace vyr::platform
