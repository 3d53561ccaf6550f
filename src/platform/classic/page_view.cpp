/*
 * Draws a page widget by widget in the layout's order and tests each against the pointer in the
 * same pass, so one call gives both the picture and the events of a frame. draw() clears the
 * events, packs what the widgets share into a Drawing and dispatches by kind. A click may span
 * frames: a press puts the widget's name in armed_, a tap over the same widget completes it, and
 * the end of draw() forgets it once the pointer is up. Places stay in stage units until a last
 * step scales them and adds the stage's origin.
 */
#include "platform/classic/page_view.h"

#include "platform/base/numbers.h"
#include "render/drawn_items.h"

#include <SDL3/SDL_timer.h>

#include <algorithm>
#include <cmath>
#include <utility>

namespace vyr::platform {

using formats::UilWidget;

namespace {

constexpr float kStageWidth = 640, kStageHeight = 400;
constexpr int kDisabledAlpha = 120; // of captions; pictures are dimmed by kDisabledPicture
constexpr float kDisabledPicture = 0.45f;

// The text comes from the first source that applies: an override, then an EnterText command of the
// widget, then field 4.
void textBox(OriginalUi& original, Ui& ui, const UiStage& stage, const UilWidget& widget,
             const UilOverrides& overrides) {
    std::string content;
    if (const auto own = overrides.texts.find(widget.name); own != overrides.texts.end()) {
        content = own->second;
    } else {
        content = original.text(widget.field(4));
        // "EnterText " is ten characters long, which is what substr(10) cuts off. With several
        // such commands the last one wins.
        for (const std::string& command : widget.commands())
            if (command.starts_with("EnterText ")) content = original.text(command.substr(10));
    }
    const Colour colour = original.colour(widget.field(3));
    const Align align = widget.variant.starts_with("_L")   ? Align::Left
                        : widget.variant.starts_with("_R") ? Align::Right
                                                           : Align::Centre;
    const float x = static_cast<float>(widget.x), width = static_cast<float>(widget.width),
                height = static_cast<float>(widget.height);
    // The anchor that goes with the alignment: for x 100 and width 80 it is 100, 180 or 140.
    const float textX = align == Align::Left ? x : align == Align::Right ? x + width : x + width / 2;
    const float line = ui.textHeight(1);
    const std::vector<std::string> lines = wrapText(ui, content, width);
    float y = static_cast<float>(widget.y);
    // A single line is centred in the box, several begin at its top. The limit of 0 keeps a line
    // that is taller than the box from starting above it.
    if (lines.size() == 1) y += std::max((height - line) / 2, 0.0f);

    bool noUnderline = false;
    // Field 1 colours the underline; without such a colour it takes that of the text.
    Colour underline = original.colour(widget.field(1), &noUnderline);
    if (noUnderline) underline = colour;
    for (const std::string& text : lines) {
        UilView::text(ui, stage, text, textX, y, colour, align);
        if (widget.variant.contains("UL")) {
            const float length = ui.textWidth(text, 1);
            // fill() needs a left edge, not an anchor, so the edge is worked out from the measured
            // length: a line of 30 in a box at 100 with width 80 starts at 100, 150 or 125.
            const float left = align == Align::Left    ? x
                               : align == Align::Right ? x + width - length
                                                       : x + (width - length) / 2;
            ui.fill({stage.x + left * stage.scale, stage.y + (y + line) * stage.scale, length * stage.scale,
                     stage.scale},
                    underline);
        }
        // The box's height is the distance between lines unless the text itself is taller: height
        // 14 and a line of 12.6 give 14, height 10 gives 12.
        y += std::max(std::floor(line), height);
    }
}

} // namespace

// --- Drawing on the stage ----------------------------------------------------------------------------------

void UilView::Drawing::fill(const SDL_FRect& rect, const std::string& name) const {
    bool missing = false;
    const Colour colour = original.colour(name, &missing);
    if (!missing) ui.fill(onStage(rect.x, rect.y, rect.w, rect.h), colour);
}

void UilView::Drawing::outline(const SDL_FRect& rect, const std::string& name) const {
    bool missing = false;
    // The last argument of outline() is its thickness, so the frame is one stage unit wide at
    // every scale.
    const Colour colour = original.colour(name, &missing);
    if (!missing) ui.outline(onStage(rect.x, rect.y, rect.w, rect.h), colour, stage.scale);
}

void UilView::Drawing::image(const render::UiImage& picture, const SDL_FRect& rect, float alpha) const {
    ui.image(picture.texture.get(), onStage(rect.x, rect.y, rect.w, rect.h), alpha);
}

// The top left corner of a picture, no more of it than there is.
void UilView::Drawing::part(const render::UiImage& picture, float left, float top, float width,
                            float height) const {
    // Clamped to the picture, so a bar asked to show 80 of a picture 50 wide shows 50. The target
    // takes its size from this rectangle, which keeps the part unstretched.
    const SDL_FRect from{0, 0, std::min(width, static_cast<float>(picture.width)),
                         std::min(height, static_cast<float>(picture.height))};
    const SDL_FRect to = onStage(left, top, from.w, from.h);
    SDL_RenderTexture(ui.renderer, picture.texture.get(), &from, &to);
}

float UilView::Drawing::lineY(float top, float height) const {
    // Rounded to whole stage units: a line of 13 in a box of 20 starts 4 below the top. A line
    // taller than the box starts above it.
    return top + std::round((height - ui.textHeight(1)) / 2);
}

float UilView::text(Ui& ui, const UiStage& stage, std::string_view text, float x, float y, Colour colour,
                    Align align) {
    return ui.text(text, stage.x + x * stage.scale, stage.y + y * stage.scale, colour, stage.scale, align,
                   false);
}

int UilView::wrapped(Ui& ui, const UiStage& stage, std::string_view content, float x, float y, float width,
                     float step, Colour colour, Align align) {
    const float textX = align == Align::Left ? x : align == Align::Right ? x + width : x + width / 2;
    // Empty content wraps to no lines, so nothing is drawn and 0 comes back.
    const std::vector<std::string> lines = wrapText(ui, content, width);
    for (const std::string& line : lines) {
        text(ui, stage, line, textX, y, colour, align);
        y += step;
    }
    return static_cast<int>(lines.size());
}

void UilView::picture(Ui& ui, const UiStage& stage, const render::UiImage* image, float x, float y,
                      float alpha) {
    // Lets callers pass on the result of an image lookup unchecked.
    if (!image) return;
    ui.image(image->texture.get(),
             {stage.x + x * stage.scale, stage.y + y * stage.scale,
              static_cast<float>(image->width) * stage.scale,
              static_cast<float>(image->height) * stage.scale},
             alpha);
}

void UilView::backgrounds(OriginalUi& original, Ui& ui, const formats::UilPage& page, const UiStage& stage,
                          UilOverrides& overrides) {
    for (const UilWidget& widget : page.widgets) {
        if (widget.kind != "BACKGROUND") continue;
        // Hidden even when its image is not found. Call this before draw() with the same
        // overrides, or draw() paints the background again over whatever was put on the stage in
        // between.
        overrides.hidden.insert(widget.name);
        if (const render::UiImage* image = original.image(widget.name))
            ui.image(image->texture.get(),
                     {stage.x, stage.y, kStageWidth * stage.scale, kStageHeight * stage.scale});
    }
}

std::vector<std::string> wrapText(const Ui& ui, std::string_view text, float width) {
    std::vector<std::string> lines;
    // "<=" gives the empty rest after a final line break a turn of its own, and the loop at the
    // end drops it again: "a\n\nb" becomes "a", "", "b", but "a\n" just "a".
    for (std::size_t from = 0; from <= text.size();) {
        const std::size_t end = std::min(text.find('\n', from), text.size());
        std::string line;
        while (from < end) {
            // The next space may lie beyond the line break, so the word is cut at the end of this
            // line.
            const std::size_t wordEnd = std::min(text.find(' ', from), end);
            const std::string word(text.substr(from, wordEnd - from));
            from = wordEnd + 1;
            // Runs of spaces shrink to one, and leading ones vanish.
            if (word.empty()) continue;
            std::string longer = line.empty() ? word : line + " " + word;
            // Measured at scale 1, that is in stage units. The test for an empty line keeps a
            // single word that is too wide from pushing an empty line ahead of itself.
            if (!line.empty() && ui.textWidth(longer, 1) > width) {
                lines.push_back(std::move(line));
                longer = word;
            }
            line = std::move(longer);
        }
        lines.push_back(std::move(line));
        // Steps over the line break; after the last line this passes text.size() and ends the
        // loop.
        from = end + 1;
    }
    while (!lines.empty() && lines.back().empty()) lines.pop_back();
    return lines;
}

std::vector<std::string> words(std::string_view text) {
    std::vector<std::string> found;
    // Runs of spaces and tabs separate words without giving empty ones: " a \tb " yields "a" and
    // "b".
    for (std::size_t from = text.find_first_not_of(" \t"); from != text.npos;) {
        const std::size_t end = std::min(text.find_first_of(" \t", from), text.size());
        found.emplace_back(text.substr(from, end - from));
        from = text.find_first_not_of(" \t", end);
    }
    return found;
}

void drawAnimation(OriginalUi& original, Ui& ui, const UiStage& stage, const UilWidget& widget,
                   std::uint64_t now) {
    const std::string& content = widget.field(0);
    const std::size_t space = std::min(content.find(' '), content.size());
    // Field 0 is a picture name, optionally followed by frames per second. Without a space the
    // rate is 10; a number that cannot be read, or one below 1, becomes 1.
    const int rate = space == content.size() ? 10 : std::max(intFrom(content.substr(space)).value_or(0), 1);
    const render::UiImage* picture = original.image(content.substr(0, space));
    // The width is a divisor below, so zero must not get past here.
    if (!picture || widget.width <= 0) return;
    // Frames lie side by side, each as wide as the widget: a picture of 200 with a widget of 64
    // has 3, and the remaining 8 columns are unused.
    const int frames = std::max(picture->width / widget.width, 1);
    // Depends on the clock alone, so no state is kept. At rate 10 and 1250 ms, 12 frames have
    // passed, which is frame 0 of 3. Multiplying before dividing keeps the fractions of a second.
    const int frame =
        static_cast<int>(static_cast<std::uint64_t>(rate) * now / 1000 % static_cast<std::uint64_t>(frames));
    const SDL_FRect from{static_cast<float>(frame * widget.width), 0, static_cast<float>(widget.width),
                         static_cast<float>(std::min(picture->height, widget.height))};
    const SDL_FRect to{stage.x + static_cast<float>(widget.x) * stage.scale,
                       stage.y + static_cast<float>(widget.y) * stage.scale, from.w * stage.scale,
                       from.h * stage.scale};
    SDL_RenderTexture(ui.renderer, picture->texture.get(), &from, &to);
}

// --- The page ----------------------------------------------------------------------------------------------

void UilView::release() {
    armed_.clear();
    dragging_.clear();
}

std::string UilView::draw(OriginalUi& original, Ui& ui, const formats::UilPage& page, const UiStage& stage,
                          const UilOverrides& overrides, UilState* state) {
    // Cleared on every call, so an event must be read before the next draw().
    events = {};
    typingAsked = false;
    const std::uint64_t now = SDL_GetTicks();
    const bool hasList = std::ranges::any_of(
        page.widgets, [](const UilWidget& widget) { return widget.kind.starts_with("LISTBOX"); });
    // The values follow the order of Drawing's fields. The pointer is converted by the inverse of
    // onStage(): mouse 300, origin 100 and scale 2 give 100. The wheel is taken out of `ui` only
    // when the page has a list and can react; otherwise it stays there for others.
    const Drawing at{original,
                     ui,
                     stage,
                     overrides,
                     state,
                     (ui.mouseX - stage.x) / stage.scale,
                     (ui.mouseY - stage.y) / stage.scale,
                     state && !overrides.passive && hasList ? std::exchange(ui.wheel, 0.0f) : 0.0f};
    for (const UilWidget& widget : page.widgets) {
        const std::string& kind = widget.kind;
        // A hidden widget is neither drawn nor able to take input.
        if (overrides.hidden.contains(widget.name)) continue;
        const SDL_FRect rect{static_cast<float>(widget.x), static_cast<float>(widget.y),
                             static_cast<float>(widget.width), static_cast<float>(widget.height)};
        // Buttons record their own area, because a picture can change their size.
        if (kind == "BUTTON") {
            button(at, widget);
            continue;
        }
        render::recordDrawn("widget", widget.name, at.onStage(rect.x, rect.y, rect.w, rect.h));
        if (kind == "TEXTBOX") {
            at.fill(rect, widget.field(0));
            textBox(original, ui, stage, widget, overrides);
        } else if (kind == "GROUPBOX") {
            if (const render::UiImage* image = original.image(widget.field(2))) {
                // A picture replaces both fill and outline and keeps its own size, whatever the
                // widget's is.
                picture(ui, stage, image, rect.x, rect.y);
            } else {
                at.fill(rect, widget.field(0));
                at.outline(rect, widget.field(1));
            }
        } else if (kind == "BACKGROUND") {
            // Reached when backgrounds() has not hidden the widget; it fills the stage regardless
            // of its own rectangle.
            if (const render::UiImage* image = original.image(widget.name))
                at.image(*image, {0, 0, kStageWidth, kStageHeight});
        } else if (kind == "ANIMATION") {
            drawAnimation(original, ui, stage, widget, now);
        } else if (kind == "CHECKBOX") {
            checkBox(at, widget);
        } else if (kind == "MULTISTATEBOX") {
            multiState(at, widget);
        } else if (kind == "VALUEBAR") {
            valueBar(at, widget);
        } else if (kind.starts_with("LISTBOX")) {
            list(at, widget);
        } else if (kind.starts_with("EDITBOX")) {
            edit(at, widget);
        }
    }
    // Must come after the loop, since the widgets still compare armed_ in the frame of the tap.
    // The second condition covers a pointer that is up without having tapped.
    if (ui.tapped() || (!ui.held && !ui.pressed)) release();
    return events.clicked;
}

// What goes down on a widget and comes up on it is a click.
bool UilView::pressAndClick(const Drawing& at, const UilWidget& widget, const SDL_FRect& rect) {
    // Arming comes before the test, so a press and tap within one frame still make a click. Going
    // down on one widget and up on another does not, as armed_ holds the first name.
    if (at.presses(rect, widget.kind == "BUTTON")) armed_ = widget.name;
    return armed_ == widget.name && at.over(rect) && at.ui.tapped();
}

void UilView::button(const Drawing& at, const UilWidget& widget) {
    // A passive page keeps its buttons looking normal but unresponsive, while a disabled button is
    // also dimmed. Unlike Drawing::active(), this does not ask for a state, so buttons work on
    // pages drawn without one.
    const bool enabled = !at.disabled(widget), active = enabled && !at.overrides.passive;
    const render::UiImage* picture = at.original.image(widget.field(7));
    const render::UiImage* pressedPicture = at.original.image(widget.field(8));
    // The picture's size, when there is one, decides where the button can be hit as well as where
    // the caption goes.
    const SDL_FRect rect{static_cast<float>(widget.x), static_cast<float>(widget.y),
                         static_cast<float>(picture ? picture->width : widget.width),
                         static_cast<float>(picture ? picture->height : widget.height)};
    render::recordDrawn("widget", widget.name, at.onStage(rect.x, rect.y, rect.w, rect.h));
    const bool over = at.over(rect);
    if (active && pressAndClick(at, widget, rect)) {
        events.clicked = widget.name;
        ++at.ui.activations;
    }
    // Sliding off the button lets it rise and sliding back sinks it again, because armed_ lasts
    // until the release.
    const bool down = active && over && armed_ == widget.name && at.ui.held;

    if (picture) {
        // The pressed picture is fitted into the area of the normal one, which also stands in when
        // there is none for pressing.
        at.image(down && pressedPicture ? *pressedPicture : *picture, rect, enabled ? 1 : kDisabledPicture);
    } else {
        at.fill(rect, widget.field(down ? 4 : 3));
        // Swapping the two edge colours makes the pressed button look sunken. The dark edges are
        // drawn last and so own the corners they share with the light ones.
        const std::string &light = widget.field(down ? 2 : 1), &dark = widget.field(down ? 1 : 2);
        at.fill({rect.x, rect.y, rect.w, 1}, light);
        at.fill({rect.x, rect.y, 1, rect.h}, light);
        at.fill({rect.x, rect.y + rect.h - 1, rect.w, 1}, dark);
        at.fill({rect.x + rect.w - 1, rect.y, 1, rect.h}, dark);
    }

    const std::string& key = widget.field(0);
    const auto own = at.overrides.texts.find(widget.name);
    // The hasText() test below keeps a known text that is empty from being replaced by its key.
    std::string caption = own != at.overrides.texts.end() ? own->second : at.original.text(key);
    // Some layouts spell the caption out instead of naming a text.
    if (caption.empty() && !isNone(key) && key != "NoText" && !at.original.hasText(key)) caption = key;
    if (caption.empty()) return;
    Colour colour = at.original.colour(widget.field(down ? 6 : 5));
    // Changes the opacity only, so the caption keeps the colour the layout gives it.
    if (!enabled) colour = render::withAlpha(colour, kDisabledAlpha);
    text(at.ui, at.stage, caption, rect.x + rect.w / 2, at.lineY(rect.y, rect.h), colour, Align::Centre);
}

} // namespace vyr::platform
