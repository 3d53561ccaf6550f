// Draws one page of the original look and turns the player's input on it into state and events.
// Everything is laid out on the stage of 640 x 400; "stage units" are its pixels.
//
// page_view.cpp draws the page, its buttons and texts, page_widgets.cpp what can be set.
#pragma once

#include "platform/classic/original_ui.h"
#include "platform/classic/page_state.h"
#include "platform/ui/stage.h"
#include "platform/ui/ui.h"
#include "render/hud/ui_skin.h"

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace vyr::platform {

class UilView {
public:
    // Draws the page and handles its input. `state` may be null: what can be set is then drawn, but does not
    // react. Returns the button that was clicked, empty for none; `events` says what else happened.
    std::string draw(OriginalUi& original, Ui& ui, const formats::UilPage& page, const UiStage& stage,
                     const UilOverrides& overrides, UilState* state);
    // Forgets what is pressed or dragged; whenever another page is shown.
    void release();

    // Text at a place of the stage, without a shadow; returns its width in pixels.
    static float text(Ui& ui, const UiStage& stage, std::string_view text, float x, float y, Colour colour,
                      Align align = Align::Left);
    // Wrapped to a width in stage units, one line every `step`; returns the number of lines.
    static int wrapped(Ui& ui, const UiStage& stage, std::string_view text, float x, float y, float width,
                       float step, Colour colour, Align align = Align::Left);
    // A picture in its own size.
    static void picture(Ui& ui, const UiStage& stage, const render::UiImage* image, float x, float y,
                        float alpha = 1);
    // Every BACKGROUND of the page over the whole stage; they are hidden from the next draw().
    static void backgrounds(OriginalUi& original, Ui& ui, const formats::UilPage& page, const UiStage& stage,
                            UilOverrides& overrides);

    struct Range {
        int minimum, maximum, step, initial;
    };
    static Range valueRange(const formats::UilWidget& bar);
    static int listRows(const formats::UilWidget& list, const Ui& ui); // visible ones

    UilEvents events;         // of the last draw
    SDL_FRect typingAt{};     // the edit box that is typed into, in pixels
    bool typingAsked = false; // it was tapped

private:
    // What the widgets of one draw() share.
    struct Drawing {
        OriginalUi& original;
        Ui& ui;
        const UiStage& stage;
        const UilOverrides& overrides;
        UilState* state;
        float x, y;  // the pointer, in stage units
        float wheel; // notches, up counts positive

        SDL_FRect onStage(float left, float top, float width, float height) const {
            return {stage.x + left * stage.scale, stage.y + top * stage.scale, width * stage.scale,
                    height * stage.scale};
        }
        bool over(const SDL_FRect& rect) const { // in stage units
            return render::covers(rect, x, y);
        }
        bool presses(const SDL_FRect& rect, bool button = false) const {
            return ui.takesPress(onStage(rect.x, rect.y, rect.w, rect.h), button);
        }
        bool disabled(const formats::UilWidget& widget) const {
            return overrides.disabled.contains(widget.name);
        }
        bool active(const formats::UilWidget& widget) const {
            return state && !overrides.passive && !disabled(widget);
        }
        bool down() const { return ui.held || ui.pressed; } // a quick click begins and ends in one frame
        // In a colour of the pages; nothing for a colour that is missing.
        void fill(const SDL_FRect& rect, const std::string& colour) const;
        void outline(const SDL_FRect& rect, const std::string& colour) const;
        void image(const render::UiImage& picture, const SDL_FRect& rect, float alpha = 1) const;
        void part(const render::UiImage& picture, float left, float top, float width, float height) const;
        float lineY(float top, float height) const; // of a line in the middle of a box
    };
    void button(const Drawing& at, const formats::UilWidget& widget);
    void checkBox(const Drawing& at, const formats::UilWidget& widget);
    void multiState(const Drawing& at, const formats::UilWidget& widget);
    void valueBar(const Drawing& at, const formats::UilWidget& widget);
    void list(const Drawing& at, const formats::UilWidget& widget);
    void edit(const Drawing& at, const formats::UilWidget& widget);
    bool pressAndClick(const Drawing& at, const formats::UilWidget& widget, const SDL_FRect& rect);

    std::string armed_;          // the button went down on it; a list's arrows add "#up" or "#dn"
    std::string dragging_;       // a list by its thumb, or a bar by its knob
    float dragOffset_ = 0;       // from the left or top edge of what is dragged
    std::uint64_t repeatAt_ = 0; // ms; when a held arrow or bar acts next, 0: at once
    std::uint64_t lastClickAt_ = 0;
    std::string lastClickList_;
    int lastClickRow_ = -1;
    float scrollRest_ = 0; // part of a row that is still to be scrolled
};

// Lines no wider than `width` stage units, except for single words; empty lines at the end are dropped.
std::vector<std::string> wrapText(const Ui& ui, std::string_view text, float width);
std::vector<std::string> words(std::string_view text);
// The picture of an ANIMATION that is due at a time in milliseconds.
void drawAnimation(OriginalUi& original, Ui& ui, const UiStage& stage, const formats::UilWidget& widget,
                   std::uint64_t now);

} // namespace vyr::platform
