/*
 * Checks how a single page is drawn and worked by mouse and keys, and how text is split into lines
 * and words. Input goes to the ui between frames; the next view.draw acts on it, changes the
 * state, fills view.events and returns the name of the button that was clicked. View, state and
 * changes live through the whole test, so a drag, a focus or a selection depends on the frames
 * before it, and the order of the steps matters.
 */
#include "platform/classic/page_view.h"

#include "classic_page.h"

#include <gmock/gmock.h>

using namespace vyr;
using namespace vyr::platform;
using test::widget;
using testing::ElementsAre;

namespace {

class PageView : public test::ClassicPage {
protected:
    std::string frame() {
        ui.beginFrame();
        const std::string clicked = view.draw(original, ui, page, {}, changes, &state);
        ui.endFrame();
        return clicked;
    }
    // Press and release get a frame each. The result, and view.events afterwards, belong to the
    // frame of the release.
    std::string click(float x, float y) {
        button(true, x, y);
        frame();
        button(false, x, y);
        return frame();
    }

    OriginalUi original{screen.renderer};
    UilView view;
    formats::UilPage page;
    UilOverrides changes;
    UilState state;
};

} // namespace

TEST_F(PageView, AButtonIsClickedWhereItWentDown) {
    page.widgets = {widget("BUTTON", "ok", {10, 10, 50, 20}), widget("BUTTON", "no", {100, 10, 50, 20})};
    EXPECT_EQ(click(12, 12), "ok");
    button(true, 12, 12);
    frame();
    point(300, 300); // off it and back
    frame();
    button(false, 12, 12);
    EXPECT_EQ(frame(), "ok");
    // Going down on one button and up on another clicks neither, so the count below stays at the
    // two finished clicks.
    button(true, 12, 12);
    frame();
    button(false, 110, 12);
    EXPECT_EQ(frame(), "");
    EXPECT_EQ(ui.activations, 2);

    changes.disabled = {"ok"};
    EXPECT_EQ(click(12, 12), "");
    changes = {};
    changes.passive = true;
    EXPECT_EQ(click(110, 12), "");
    changes = {};
    changes.hidden = {"no"};
    EXPECT_EQ(click(110, 12), "");
    // The button begins at 10 and is 50 wide, so 59 is its last pixel.
    EXPECT_EQ(click(60, 12), ""); // the right edge lies outside
}

TEST_F(PageView, BoxesOfAGroupClearEachOther) {
    page.widgets = {widget("CHECKBOX", "easy", {0, 0, 16, 16}, {}, {"UnCheck hard"}),
                    widget("CHECKBOX", "hard", {20, 0, 16, 16}, {}, {"UnCheck easy"}),
                    widget("CHECKBOX", "crates", {40, 0, 16, 16}, {}, {"SetValueBFTo gVyr TOGGLE"}),
                    widget("MULTISTATEBOX", "worms", {60, 0, 16, 16}, {"", "3"})};
    state.checks["hard"] = true;
    // The stored 7 is first pulled back to the last of three states, and the click then wraps to
    // 0. Counting on from 7 and taking the rest by three would give 2 instead.
    state.values["worms"] = 7; // counts as the last
    click(5, 5);
    EXPECT_EQ(view.events.toggled, "easy");
    // A second click does not clear a box that unchecks others, so one of the group stays set. The
    // crates box has no such command and simply toggles.
    click(5, 5);
    EXPECT_TRUE(state.checks["easy"]);
    EXPECT_FALSE(state.checks["hard"]);
    click(45, 5);
    EXPECT_TRUE(state.checks["crates"]);
    click(45, 5);
    EXPECT_FALSE(state.checks["crates"]);
    click(65, 5);
    EXPECT_EQ(state.values["worms"], 0);
}

TEST(PageBar, ReadsItsRange) {
    struct Case {
        const char* text;
        int minimum, maximum, step, initial;
    };
    // The text holds minimum, maximum, step and initial value. What is missing becomes 0, 100, 1
    // and the minimum. A step of 0 becomes 1, a maximum that is not above the minimum is moved one
    // above it, as in "5 5", and a word that is no number reads as 0.
    for (const Case& c : {Case{"", 0, 100, 1, 0},
                          {"7", 7, 100, 1, 7},
                          {"2 9", 2, 9, 1, 2},
                          {"0 10 0 5", 0, 10, 1, 5},
                          {"5 5", 5, 6, 1, 5},
                          {"-3 x 4", -3, 0, 4, -3}}) {
        // The range is the ninth field, after eight that are left empty.
        const auto range =
            UilView::valueRange(widget("VALUEBAR", "", {}, {"", "", "", "", "", "", "", "", c.text}));
        EXPECT_EQ(range.minimum, c.minimum) << c.text;
        EXPECT_EQ(range.maximum, c.maximum) << c.text;
        EXPECT_EQ(range.step, c.step) << c.text;
        EXPECT_EQ(range.initial, c.initial) << c.text;
    }
}

// The knob of a bar of 100 pixels is 20 wide.
TEST_F(PageView, ABarIsDraggedOrStepped) {
    page.widgets = {widget("VALUEBAR", "speed", {100, 0, 100, 10}, {"", "", "", "", "", "", "", "", "0 10"})};
    // The knob has 80 pixels to travel for ten steps, 8 for each, so at 5 it covers 140 to 159.
    state.values["speed"] = 5;
    button(true, 195, 5); // right of the knob
    frame();
    EXPECT_EQ(state.values["speed"], 6);
    EXPECT_EQ(view.events.valueChanged, "speed");
    button(false, 195, 5);
    frame();
    state.values["speed"] = 5;
    // Taking hold of the knob five pixels from its left edge must not move it; that distance is
    // kept while dragging.
    button(true, 145, 5); // on the knob, which begins at 140
    frame();
    EXPECT_EQ(state.values["speed"], 5);
    // The drag goes on far outside the bar and stops at the maximum.
    point(600, 300);
    frame();
    EXPECT_EQ(state.values["speed"], 10);
    // 105 less the five pixels of the grip is 100, the left end, which gives 0.
    button(false, 105, 5); // what it moved since the last frame counts too
    frame();
    EXPECT_EQ(state.values["speed"], 0);
}

TEST_F(PageView, AListScrollsBySmallStepsOfTheWheel) {
    page.widgets = {widget("LISTBOX", "saves", {0, 0, 200, 90})}; // ten rows of nine pixels
    UilList& list = state.lists["saves"];
    list.rows.assign(30, "row");
    point(20, 20);
    for (int i = 0; i < 10; ++i) {
        SDL_Event event{};
        event.type = SDL_EVENT_MOUSE_WHEEL;
        // Ten quarters make 2.5 notches, and at three rows to a notch 7.5 rows. The fractions have
        // to be kept between frames, or the list would not arrive at row 7.
        event.wheel.y = -0.25f;
        ui.handleEvent(event);
        frame();
    }
    EXPECT_EQ(list.top, 7);
    // Several keys between two frames all count. The first selects row 0, the last row 17, and the
    // list scrolls just far enough to show it: rows 8 to 17.
    for (int i = 0; i < 18; ++i) key(SDLK_DOWN);
    frame();
    EXPECT_EQ(list.selected, 17);
    EXPECT_EQ(list.top, 8);
    // A top beyond the end is pulled back so that the last page stays full: 30 rows less the 10
    // that fit.
    list.top = 1000;
    frame();
    EXPECT_EQ(list.top, 20);
}

TEST_F(PageView, TwoClicksOnARowChooseIt) {
    page.widgets = {widget("LISTBOX", "saves", {0, 0, 200, 90})};
    state.lists["saves"].rows = {"a", "b", "c"};
    // Rows are nine pixels high, so 13 falls into the second, with index 1.
    click(20, 13);
    EXPECT_EQ(view.events.rowSelected, "saves");
    EXPECT_EQ(view.events.rowActivated, "");
    EXPECT_EQ(state.lists["saves"].selected, 1);
    click(20, 13);
    EXPECT_EQ(view.events.rowActivated, "saves");
    click(20, 60); // below the rows
    EXPECT_EQ(state.lists["saves"].selected, 1);
    state.lists["saves"].selectable = false;
    click(20, 4);
    EXPECT_EQ(view.events.rowSelected, "");
}

TEST_F(PageView, ALineTakesWhatIsTyped) {
    page.widgets = {widget("EDITBOX", "name", {0, 0, 90, 16})}; // ten letters
    click(5, 5);
    EXPECT_EQ(state.focus, "name");
    type("Ann Lee");
    // The blank came with the text already; the key event for it must not add another.
    key(SDLK_SPACE);
    frame();
    EXPECT_EQ(state.edits["name"], "Ann Lee");
    EXPECT_EQ(view.events.textChanged, "name");
    type("\x01 and more");
    // The control character is dropped, and the backspace works before the text of the same frame:
    // "Ann Le" is left, and " and" fills it up to ten letters. The other way round would give "Ann
    // Lee a".
    key(SDLK_BACKSPACE);
    // Written out instead of calling frame(), because back and activate must be looked at after
    // the draw and before the frame ends.
    ui.beginFrame();
    view.draw(original, ui, page, {}, changes, &state);
    EXPECT_FALSE(ui.back);     // does not leave the page
    EXPECT_FALSE(ui.activate); // nor does a blank press a button
    EXPECT_EQ(state.edits["name"], "Ann Le and");
    ui.endFrame();
    // The last letter takes two bytes in UTF-8, and one backspace must remove both.
    state.edits["name"] = "caf\xc3\xa9";
    key(SDLK_BACKSPACE);
    frame();
    EXPECT_EQ(state.edits["name"], "caf");
}

TEST_F(PageView, WrapsWordsAndDropsEmptyEnds) {
    const auto lines = [&](const char* text, float width) { return wrapText(ui, text, width); };
    EXPECT_THAT(lines("one  two", 100), ElementsAre("one two"));
    // At eight pixels a letter, "one two" takes 56 and fits into 60.
    EXPECT_THAT(lines("one two three", 60), ElementsAre("one two", "three"));
    // An empty line in the middle stays, those at the end go, and an empty text gives no line.
    EXPECT_THAT(lines("a\n\nb\n\n", 60), ElementsAre("a", "", "b"));
    EXPECT_THAT(lines("unbreakable", 10), ElementsAre("unbreakable"));
    EXPECT_TRUE(lines("", 10).empty());
    EXPECT_THAT(words(" a\tbc  d"), ElementsAre("a", "bc", "d"));
}
