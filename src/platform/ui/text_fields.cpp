/*
 * Lets one field of a page at a time own the keyboard. beginPage has to run before the fields: it
 * takes Enter and Escape out of the Ui while a field has the focus. Each field then gains or loses
 * the focus by taps, passes typed text through edit into the caller's string and draws itself; the
 * focused one hands out the stored Enter once.
 */
#include "platform/ui/text_fields.h"

#include "formats/text/languages.h"
#include "platform/base/output_size.h"

#include <SDL3/SDL_keyboard.h>
#include <SDL3/SDL_timer.h>

#include <algorithm>
#include <cmath>
#include <utility>

namespace vyr::platform {

void typeInto(SDL_Window* window, const SDL_FRect& place, bool asked) {
    if (!window) return;
    const float scale = windowToPixels(window);
    const auto points = [scale](float pixels) { return static_cast<int>(std::lround(pixels / scale)); };
    const SDL_Rect area{points(place.x), points(place.y), points(place.w), points(place.h)};
    SDL_Rect before{};
    SDL_GetTextInputArea(window, &before, nullptr);
    // The area is passed on only when it differs, although this runs in every frame.
    if (!SDL_RectsEqual(&area, &before)) SDL_SetTextInputArea(window, &area, 0);
    if (asked && !SDL_TextInputActive(window)) SDL_StartTextInput(window);
}

void eraseLastCharacter(std::string& typed) {
    if (typed.empty()) return;
    const bool utf8 = formats::lang::isUtf8(typed);
    // In UTF-8 the trailing bytes of a letter go first and its lead byte below: c3 a9 loses both.
    // In a code page such bytes are letters themselves, so one goes.
    while (utf8 && typed.size() > 1 && (static_cast<unsigned char>(typed.back()) & 0xc0) == 0x80)
        typed.pop_back();
    typed.pop_back();
}

static std::size_t lettersIn(const std::string& text) {
    return static_cast<std::size_t>(std::ranges::count_if(text, [](char c) { return (c & 0xc0) != 0x80; }));
}

void TextFields::beginPage(Ui& ui, int typedInto) {
    if (typedInto >= 0 && focus_ < 0 && !SDL_HasScreenKeyboardSupport()) {
        // Input has to be on before any field has the focus, or the first letter would never
        // arrive. That letter stays in ui.textInput for the field to take.
        if (window_ && !SDL_TextInputActive(window_)) SDL_StartTextInput(window_);
        if (!ui.textInput.empty() && ui.textInput != " ") focus_ = typedInto; // a lone space presses a button
    }
    submit_ = false;
    if (focus_ < 0) return;
    // Taken out here so that no widget of the page sees the Enter as well.
    submit_ = std::exchange(ui.activate, false);
    if (std::exchange(ui.back, false)) stop();
}

void TextFields::stop() {
    if (window_ && SDL_TextInputActive(window_)) SDL_StopTextInput(window_);
    focus_ = -1;
}

void TextFields::edit(Ui& ui, std::string& value, Length longest) {
    for (int i = std::exchange(ui.backspaces, 0); i > 0; --i) eraseLastCharacter(value);
    std::size_t letters = lettersIn(value);
    const std::string typed = std::exchange(ui.textInput, {});
    for (std::size_t at = 0; at < typed.size();) {
        std::size_t end = at + 1;
        while (end < typed.size() && (typed[end] & 0xc0) == 0x80) ++end;
        const bool control = static_cast<unsigned char>(typed[at]) < 0x20;
        // A letter goes in whole or not at all. At 31 of 32 bytes a letter of two is skipped, but
        // a later one of a single byte still fits.
        if (!control && letters < longest.letters && value.size() + end - at <= longest.bytes) {
            value.append(typed, at, end - at);
            ++letters;
        }
        at = end;
    }
    if (typed.contains(' ')) submit_ = false; // the space bar activates too
}

bool TextFields::field(Ui& ui, const SDL_FRect& rect, std::string_view label, std::string& value, int id,
                       Length longest, Look look) {
    const bool over = ui.hovered(rect), tapped = ui.tapped();
    if (tapped) {
        if (over && focus_ != id) {
            stop();
            focus_ = id;
            // Whatever was typed before this tap must not land in the newly chosen field.
            ui.textInput.clear();
            ui.backspaces = 0;
        } else if (!over && focus_ == id) {
            stop();
        }
    }
    const bool focused = focus_ == id;
    if (focused) {
        typeInto(window_, rect, tapped);
        edit(ui, value, longest);
    }

    ui.fill(rect, render::rgba(12, 8, 5, 210));
    ui.outline(rect, focused ? theme::kAccent : over ? render::rgba(190, 140, 80) : theme::kEdge);
    const float s = ui.labelScale, y = rect.y + (rect.h - ui.textHeight(s)) / 2;
    float x = rect.x + 6 * s;
    if (look != Placeholder || (!focused && value.empty())) ui.text(label, x, y, theme::kDim, s);
    if (look != Placeholder && !label.empty())
        x = rect.x + std::max(14 * s + ui.textWidth(label, s), 0.34f * rect.w);

    std::string shown = look == Masked ? std::string(lettersIn(value), '*') : value;
    // Whole letters go from the front. The cursor's width counts even while it is blinked off, so
    // the text does not jump.
    while (!shown.empty() && ui.textWidth(shown + "_", s) > rect.x + rect.w - 6 * s - x) { // its end shows
        std::size_t next = 1;
        while (next < shown.size() && (shown[next] & 0xc0) == 0x80) ++next;
        shown.erase(0, next);
    }
    if (focused && SDL_GetTicks() / 500 % 2 == 0) shown += '_';
    ui.text(shown, x, y, theme::kText, s);
    return focused && std::exchange(submit_, false);
}

} // namespace vyr::platform
