/*
 * Moves a keyboard focus over the widgets of a page and turns keys into pointer clicks. begin runs
 * before the drawing: it chooses the focused widget and may put a made-up click into Ui, which the
 * drawing meets like a real one. end must follow, to restore the pointer and draw the ring. The
 * focus is held by widget name because the list of places is rebuilt when needed.
 */
#include "platform/classic/page_focus.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>
#include <vector>

namespace vyr::platform {

using formats::UilPage;
using formats::UilWidget;

namespace {

struct Place {
    const UilWidget* widget;
    SDL_FRect rect; // stage units

    float x() const { return rect.x + rect.w / 2; }
    float y() const { return rect.y + rect.h / 2; }
};

// The widget is as large as its picture, when it has one.
std::size_t pictureField(std::string_view kind) {
    // An index into the widget's fields. 0 means no picture, and placesOf skips such kinds except
    // MULTISTATEBOX.
    return kind == "BUTTON" ? 7 : kind == "CHECKBOX" ? 3 : kind == "VALUEBAR" ? 6 : 0;
}

// What can be used, in reading order.
std::vector<Place> placesOf(OriginalUi& original, const UilPage& page, const UilOverrides& changes) {
    std::vector<Place> places;
    for (const UilWidget& widget : page.widgets) {
        const std::size_t field = pictureField(widget.kind);
        if ((field == 0 && widget.kind != "MULTISTATEBOX") || changes.hidden.contains(widget.name) ||
            changes.disabled.contains(widget.name))
            continue;
        const render::UiImage* picture = field == 0 ? nullptr : original.image(widget.field(field));
        places.push_back({&widget,
                          {static_cast<float>(widget.x), static_cast<float>(widget.y),
                           static_cast<float>(picture ? picture->width : widget.width),
                           static_cast<float>(picture ? picture->height : widget.height)}});
    }
    // Middles are compared, so widgets of different heights centred on one line still follow each
    // other from left to right.
    std::ranges::stable_sort(places, {}, [](const Place& place) { return std::pair(place.y(), place.x()); });
    return places;
}

// The nearest place in a direction, what lies aside counting double; `from` itself when there is none.
std::size_t neighbour(const std::vector<Place>& places, std::size_t from, int stepX, int stepY) {
    std::size_t best = from;
    float least = std::numeric_limits<float>::max();
    for (std::size_t i = 0; i < places.size(); ++i) {
        const float x = places[i].x() - places[from].x(), y = places[i].y() - places[from].y();
        const float ahead = stepX != 0 ? x * static_cast<float>(stepX) : y * static_cast<float>(stepY);
        // Going right from (100, 100), a place at (150, 140) costs 50 + 2 * 40 = 130 and one at
        // (200, 110) costs 100 + 2 * 10 = 120, so the second wins.
        const float distance = ahead + 2 * std::abs(stepX != 0 ? y : x);
        // At least one unit ahead is required, which rules out the start itself. On a tie the
        // earlier place in reading order stays.
        if (ahead < 1 || distance >= least) continue;
        least = distance;
        best = i;
    }
    return best;
}

int sign(int value) {
    return (value > 0) - (value < 0);
}

} // namespace

void PageFocus::begin(OriginalUi& original, Ui& ui, const UilPage& page, const UiStage& stage,
                      const UilOverrides& changes) {
    if (ui.moved || ui.pressed) clear();
    const bool list = std::ranges::any_of(page.widgets, [&](const UilWidget& widget) {
        return widget.kind.starts_with("LISTBOX") && !changes.hidden.contains(widget.name);
    });
    const int up = list ? 0 : sign(ui.navY), across = sign(ui.navX), tab = sign(ui.tab);
    // Without a focus, left, right and Enter do nothing here; only up, down or Tab start one.
    if (name_.empty() && up == 0 && tab == 0) return;
    const std::vector<Place> places = placesOf(original, page, changes);
    auto at = std::ranges::find(places, name_, [](const Place& place) { return place.widget->name; });
    // A focused widget that got hidden or disabled loses the focus, unless up, down or Tab
    // restarts it at the first place.
    if (places.empty() || (at == places.end() && up == 0 && tab == 0)) return clear();

    const bool had = at != places.end();
    std::size_t index = had ? static_cast<std::size_t>(at - places.begin()) : 0;
    const bool bar = had && at->widget->kind == "VALUEBAR";
    // Adding the size first lets a step back wrap: from the first of 5 places, 0 + 5 - 1 = 4, the
    // last.
    if (had && tab != 0)
        index = (index + places.size() + static_cast<std::size_t>(tab)) % places.size();
    else if (had && up != 0)
        index = neighbour(places, index, 0, up);
    else if (had && across != 0 && !bar)
        index = neighbour(places, index, across, 0);

    const SDL_FRect& rect = places[index].rect;
    name_ = places[index].widget->name;
    rect_ = {stage.x + rect.x * stage.scale, stage.y + rect.y * stage.scale, rect.w * stage.scale,
             rect.h * stage.scale};
    // Left clicks the bar's first pixel column and right its last; the - 1 keeps the click inside.
    if (bar && across != 0)
        click(ui, across < 0 ? rect_.x : rect_.x + rect_.w - 1, rect_.y);
    else if (had && !bar && std::exchange(ui.activate, false))
        click(ui, rect_.x + rect_.w / 2, rect_.y + rect_.h / 2);
}

void PageFocus::click(Ui& ui, float x, float y) {
    clicking_ = true;
    // The real pointer is saved here for end, and all three button flags are set so that one
    // drawing sees a whole click.
    pointerX_ = std::exchange(ui.mouseX, x);
    pointerY_ = std::exchange(ui.mouseY, y);
    ui.pressed = ui.held = ui.released = true;
}

void PageFocus::end(Ui& ui) {
    if (std::exchange(clicking_, false)) {
        ui.mouseX = pointerX_;
        ui.mouseY = pointerY_;
        ui.pressed = ui.held = ui.released = false;
    }
    if (!name_.empty()) ui.focusRing(rect_);
}

} // namespace vyr::platform
