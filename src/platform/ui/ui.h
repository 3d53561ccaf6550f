// The immediate-mode toolkit that the program's own pages are drawn with. Every frame a page calls its
// widgets in drawing order, between beginFrame and endFrame; each draws at once and returns what the user did
// with it. A widget's identifier is its number in the frame, so a page keeps its widgets in the same order.
// Sizes and places are in pixels of the render output. Main thread only.
#pragma once

#include "render/colour.h"
#include "render/text/text.h"
#include "render/text/translate.h"

#include <SDL3/SDL_events.h>
#include <SDL3/SDL_render.h>

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace vyr::platform {

using render::Colour;

enum class Align { Left, Centre, Right }; // of the text's x

enum class ButtonStyle {
    Normal,
    Emphasised, // a page's main action, the selected tab
    Quiet,      // other tabs, small remove buttons
};

struct ListRow {
    std::string label;
    std::string detail; // right-aligned; may be empty
    bool enabled = true;
    bool heading = false; // of the rows below
};

namespace theme {
inline constexpr Colour kText = 0xffc4e0ee;
inline constexpr Colour kDim = 0xff7c9cb0;    // notes, values
inline constexpr Colour kAccent = 0xff54b4f0; // focus rings, selected values
inline constexpr Colour kTitle = 0xff8cd6ff;
inline constexpr Colour kEdge = 0xff346696;
inline constexpr Colour kPanel = 0xd60d141e; // see-through, behind a page's rows
inline constexpr Colour kBad = 0xff5a6ef0;
} // namespace theme

class Ui {
public:
    explicit Ui(SDL_Renderer* renderer);
    Ui(const Ui&) = delete;
    Ui& operator=(const Ui&) = delete;

    // Text scales for an output size, in quarter steps.
    static float labelScaleFor(int w, int h);
    static float bodyScaleFor(int w, int h);

    // --- The frame: ui.cpp ---------------------------------------------------------------------------------
    void handleEvent(const SDL_Event& event);
    void beginFrame();
    void endFrame();

    bool hovered(const SDL_FRect& rect) const;
    // For custom widgets: the next identifier, then whether it was clicked.
    std::int32_t nextId() { return widgetCount++; }
    bool pressAndRelease(std::int32_t id, bool over);
    // Whether this frame's press is for what lies here. A button takes each. But the second press of a double
    // click sets no value and chooses no row that has come up where the first one met something else: it is
    // gone then.
    bool takesPress(const SDL_FRect& rect, bool button = false);
    void noteFocus(std::int32_t id, const SDL_FRect& rect);

    // Every press counts at once, except where something is lost: there it counts when `what` had stood in
    // this place for `patience` before. To be asked in every frame.
    bool hasStood(const SDL_FRect& place, std::string_view what);
    std::uint64_t patience = 400; // ms; 0 for tests that do not wait

    // --- Drawing and text: ui_drawing.cpp ------------------------------------------------------------------
    void fill(const SDL_FRect& rect, Colour colour);
    void outline(const SDL_FRect& rect, Colour colour, float thickness = 1);
    void gradient(const SDL_FRect& rect, Colour top, Colour bottom);
    void panel(const SDL_FRect& rect, Colour colour);
    void image(SDL_Texture* texture, const SDL_FRect& rect, float alpha = 1);
    void focusRing(const SDL_FRect& rect);

    bool modernOn() const { return modernText && fontRegular; }
    render::TtfFont* ttf() const; // null: the bitmap font
    static float ttfPx(float scale);
    float textHeight(float scale) const;
    float textWidth(std::string_view text, float scale) const;
    // One line with its top at y; returns its width.
    float text(std::string_view text, float x, float y, Colour colour, float scale, Align align = Align::Left,
               bool shadow = true);

    struct Wrapped {
        int lines;
        float height;
    };
    // Word-wrapped into the rectangle's width and clipped to it, moved up by `offset`.
    Wrapped wrapped(std::string_view text, const SDL_FRect& rect, Colour colour, float scale,
                    float offset = 0, bool draw = true);
    // A folder's name in as many lines as it needs, broken behind its slashes.
    std::string foldPath(std::string_view path, float maxWidth, float scale) const;
    // Shortened with "..." where it is wider than maxWidth.
    std::string ellipsize(std::string_view text, float maxWidth, float scale) const;
    // A long text becomes somewhat smaller before it is shortened.
    float scaleWithin(std::string_view text, float room, float scale) const;
    // The first scale at which the wrapped text is no taller than the rectangle, else the last.
    float fitScale(std::string_view text, const SDL_FRect& rect, const std::vector<float>& scales);

    // --- Hover help: ui_help.cpp ---------------------------------------------------------------------------
    // The panel that endFrame draws beside the pointer; the last description of a frame shows.
    void setTip(const SDL_FRect& row, std::string_view text, const char* clip = nullptr);
    void describe(const SDL_FRect& row, std::string_view text, const char* clip = nullptr);
    bool overDescribed(const SDL_FRect& row, std::string_view label) const;
    void autoDescribe(const SDL_FRect& row, std::string_view label);
    void extendDescription(const SDL_FRect& row, std::string_view more);
    // Labels may be drawn smaller than at `labelScale`.
    SDL_FRect infoRect(const SDL_FRect& row, std::string_view label,
                       std::optional<float> textScale = {}) const;
    void infoMark(const SDL_FRect& row, std::string_view label, float rightLimit,
                  std::optional<float> textScale = {});
    void rowNote(const SDL_FRect& row, std::string_view label, std::string_view note);

    // --- Widgets: ui_widgets.cpp ---------------------------------------------------------------------------
    // All return whether the user clicked or changed them in this frame.
    // `loses`: what the button takes away, see hasStood().
    bool button(const SDL_FRect& rect, std::string_view label, ButtonStyle style = ButtonStyle::Normal,
                bool enabled = true, float textScale = 1, std::string_view loses = {});
    bool hotspot(const SDL_FRect& rect, bool* active = nullptr); // `active`: hovered or focused
    bool toggle(const SDL_FRect& row, std::string_view label, bool& value);
    bool slider(const SDL_FRect& row, std::string_view label, float& value); // 0 to 1, shown in percent
    bool slider(const SDL_FRect& row, std::string_view label, int& value, int minimum, int maximum,
                std::string_view valueText);
    bool choice(const SDL_FRect& row, std::string_view label, int& index,
                const std::vector<std::string>& texts);
    // The row's height, or more where the label needs two lines to be shown whole.
    float choiceHeight(const SDL_FRect& row, std::string_view label,
                       const std::vector<std::string>& texts) const;

    // --- Lists and scroll areas: ui_lists.cpp --------------------------------------------------------------
    // Opens a scroll area (one at a time) and returns the y of its content's top.
    float beginScroll(const SDL_FRect& view, float& offset, float contentHeight, float barWidth = 6);
    void endScroll();
    // The touch drag of this frame, when it started inside the rectangle; taken by whoever asks first.
    float touchScroll(const SDL_FRect& rect);
    // Returns the row activated by Enter or a double click, or -1.
    int list(const SDL_FRect& rect, const std::vector<ListRow>& rows, int& selected, float& offset,
             float textScale = 1);

    // --- Set and read by pages -----------------------------------------------------------------------------
    float labelScale = 1;                         // labels and widget text
    float bodyScale = 1;                          // body text and list rows
    float minRowHeight = 0;                       // of list rows
    SDL_Renderer* renderer;                       // not owned
    render::TextRenderer* textRenderer = nullptr; // the game's bitmap font; not owned, may be null
    std::unique_ptr<render::TtfFont> fontRegular; // may be null
    std::unique_ptr<render::TtfFont> fontBold;    // may be null
    bool modernText = false;                      // TrueType instead of the bitmap font
    bool bold = false;                            // the bold face, with modernText

    std::int32_t focus = 0;           // identifier of the widget with keyboard focus
    std::int32_t lastWidgetCount = 0; // of the previous frame
    std::int32_t pressedId = -1;      // under the pointer when the button went down
    std::int32_t dragId = -1;         // slider being dragged
    std::int32_t focusHold = 0;       // frames that keep `focus` as it is; a page that opens sets 2
    std::uint64_t lastClickMs = 0;    // the last press
    std::int32_t lastClickRow = -1;

    // --- Input of this frame -------------------------------------------------------------------------------
    float mouseX = 0;
    float mouseY = 0;
    float wheel = 0;
    bool moved = false;
    bool pressed = false;
    bool released = false;
    bool held = false; // kept across frames
    bool tapped() const { return released && !touchScrolled; }
    std::int32_t navY = 0; // Down minus Up
    std::int32_t navX = 0; // Right minus Left
    std::int32_t tab = 0;  // Tab minus Shift+Tab
    std::int32_t page = 0; // Page Down minus Page Up
    bool activate = false; // Enter or Space; whoever uses it clears it
    bool back = false;     // Escape, or Backspace outside text input; whoever uses it clears it
    bool keyDown = false;
    std::int32_t activations = 0; // widgets activated; never reset here
    std::int32_t hotId = -1;      // toggle or choice under the pointer
    std::int32_t hotSide = 1;     // -1 over a choice's "previous" box
    std::string textInput;        // typed text in UTF-8
    std::int32_t backspaces = 0;

    // --- Hover help of this frame --------------------------------------------------------------------------
    std::string tip; // empty: none
    std::string tipClip;
    float tipScale = 1;
    bool tipModern = false;
    float tipLeft = 0; // of the described row, like the next two
    float tipTop = 0, tipBottom = 0;
    float tipViewTop = 0, tipViewBottom = 0; // of its scroll area, or 0
    std::string toggleNote;                  // shown by the next toggle in place of On or Off

    std::int32_t widgetCount = 0; // identifiers given out in this frame

    // --- The open scroll area ------------------------------------------------------------------------------
    bool inScroll = false;
    bool focusInView = false; // the focused widget lies in it, at focusRect
    bool focusMoved = false;  // by the keyboard, in the last endFrame
    // Where a finger asks for a row's help, in this frame and the one before: by its mark, or by a label that
    // leaves no room for one.
    std::vector<SDL_FRect> helpAreas, lastHelpAreas;
    SDL_FRect helpPanel{}; // drawn by the last frame
    bool scrollBarDrag = false;
    SDL_FRect scrollView{};
    SDL_FRect focusRect{};
    float* scrollOffset = nullptr;
    float scrollContent = 0;
    float scrollBarWidth = 6;
    SDL_Rect savedClip{};
    bool savedClipOn = false;

    // --- Touch ---------------------------------------------------------------------------------------------
    bool byFinger = false; // the pointer was last moved by a touch: it does not hover
    bool touchDown = false;
    bool touchPress = false;    // the current or last press came from a touch
    bool touchOnHelp = false;   // it only closes the help, whatever lies below
    bool touchAsks = false;     // it began on a label with help, not on a page that has gone since
    bool touchScrolled = false; // the press ended in a scroll, or had done its work: its release is no tap
    std::int32_t touchMode = 0; // 0 undecided, 1 scrolls, 2 sideways
    float touchStartX = 0, touchStartY = 0;
    float touchLastY = 0;
    float touchAccum = 0;   // dragged since the last beginFrame
    float touchPending = 0; // drag of this frame, until a scroll area or list takes it
    float touchVelocity = 0;
    float inertia = 0; // fling after release, pixels per second
    std::uint64_t touchLastNs = 0;
    std::uint64_t lastFrameNs = 0;

private:
    struct Interaction {
        std::int32_t id = -1;
        bool over = false;
        bool clicked = false; // with the pointer
        bool focused = false;
    };
    Interaction interact(const SDL_FRect& rect, bool button = true);
    Interaction interactRow(const SDL_FRect& row); // a finger that asks for help changes nothing
    bool asksForHelp() const;
    void labelAsks(const SDL_FRect& row, std::string_view label, float rightLimit);
    // Enter or Space on the focused widget; clears `activate`.
    bool takeActivate(const Interaction& it);

    bool mustWait(const SDL_Event& event) const;
    void takeEvent(const SDL_Event& event);
    void keyPressed(const SDL_KeyboardEvent& event);
    void touchMoved(std::uint64_t now); // the event's time, ns
    void startFling(std::uint64_t now);
    bool inOpenView(float x, float y) const;
    bool touchStartedIn(const SDL_FRect& rect) const;

    bool describes(const SDL_FRect& row) const;
    void drawHelpPanel();

    void rowHighlight(const SDL_FRect& row, const Interaction& it);
    struct ChoiceWidths {
        float value, arrow;
        bool fits; // label and values on one line each
    };
    ChoiceWidths choiceWidths(const SDL_FRect& row, std::string_view label,
                              const std::vector<std::string>& texts) const;
    bool fitsSmaller(std::string_view text, float room) const; // as scaleWithin makes it
    void rowLabel(const SDL_FRect& row, std::string_view label, float right);
    bool sliderImpl(const SDL_FRect& row, std::string_view label, float& fraction, std::string_view valueText,
                    float keyStep);

    void closeScroll();
    void applyTouch(float& offset, float maximum);
    void listRow(const SDL_FRect& rect, const ListRow& row, float scale, bool odd, bool isSelected,
                 bool focused, bool listHovered);

    std::vector<SDL_Event> waiting_;        // mouse events for the next frames
    SDL_FRect pressedOn_{};                 // what the last press met
    SDL_FRect pressedBefore_{};             // what the one before met, if that was just now
    std::optional<SDL_FPoint> testPointer_; // stands in for the mouse

    struct Standing {
        SDL_FRect place;
        std::string what;
        std::uint64_t since; // ms
    };
    std::vector<Standing> standing_, stoodBefore_; // in this frame and the one before
};

} // namespace vyr::platform
