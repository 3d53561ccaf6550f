/*
 * Drives the Ui with made-up SDL events and checks what its widgets return, change and draw.
 * Events go to handleEvent between frames, and a page, which is a function that calls the widgets,
 * gets their effect when the next frame runs it. Focus, scrolling and timing live in the Ui, while
 * values, selections and offsets belong to the test and are passed by reference. Texts and help
 * boxes are checked through the list that gDrawnItems points to.
 */
#include "platform/ui/ui.h"

#include "platform/base/mouse_events.h"
#include "platform/ui/text_fields.h"
#include "platform/ui/widget_page.h"
#include "render/drawn_items.h"
#include "support/test_screen.h"

#include <gmock/gmock.h>

#include <cstdlib>
#include <functional>
#include <vector>

using namespace vyr;
using namespace vyr::platform;
using test::TestScreen;
using testing::ElementsAre;

namespace {

// Pages here are drawn with the renderer's own letters, 8 pixels wide and high at scale 1.
class UiTest : public testing::Test {
protected:
    // With any patience some widgets refuse a press until they have been shown for that many
    // milliseconds. The tests of that rule set it themselves.
    UiTest() { ui.patience = 0; }
    // The global may point to this fixture's own list, which is about to go away.
    ~UiTest() override { render::gDrawnItems = nullptr; }

    void key(SDL_Keycode code, SDL_Keymod mod = SDL_KMOD_NONE) {
        SDL_Event event{};
        event.type = SDL_EVENT_KEY_DOWN;
        event.key.key = code;
        event.key.mod = mod;
        ui.handleEvent(event);
    }
    // With SDL_TOUCH_MOUSEID as the source the same event counts as a finger, which scrolls pages
    // and asks for help where a mouse would not.
    void move(float x, float y, SDL_MouseID which = 0) {
        SDL_Event event = mouseMoveEvent(x, y);
        event.motion.which = which;
        event.motion.timestamp = now;
        ui.handleEvent(event);
    }
    void button(bool down, float x, float y, SDL_MouseID which = 0) {
        SDL_Event event = mouseButtonEvent(down, x, y);
        event.button.which = which;
        event.button.timestamp = now;
        ui.handleEvent(event);
    }
    // The event carries no position that matters here: the wheel turns what lies under the last
    // move.
    void wheel(float y) {
        SDL_Event event{};
        event.type = SDL_EVENT_MOUSE_WHEEL;
        event.wheel.y = y;
        ui.handleEvent(event);
    }
    // The page runs between beginFrame and endFrame, so what it reads from the Ui, such as the
    // tip, may be gone after this returns.
    void frame(const std::function<void()>& page) {
        ui.beginFrame();
        page();
        ui.endFrame();
    }
    // Press and release in frames of their own, as a user does.
    void click(float x, float y, const std::function<void()>& page) {
        button(true, x, y);
        frame(page);
        button(false, x, y);
        frame(page);
    }
    // Gives the first item of that kind or null. The pointer leads into the list, which is filled
    // anew in the next frame, so take what you need from it before then.
    const render::DrawnItem* drawn(std::string_view kind) {
        for (const render::DrawnItem& item : items) {
            if (item.kind == kind) return &item;
        }
        return nullptr;
    }

    // Has to stay above the Ui, which is made with its renderer.
    TestScreen screen{640, 400};
    Ui ui{screen.renderer};
    std::uint64_t now = 0; // of the events; 0: the real time
    std::vector<render::DrawnItem> items;
};

} // namespace

TEST_F(UiTest, TheKeyboardMovesTheFocusAndWrapsRound) {
    std::vector<int> clicked;
    const auto page = [&] {
        for (int i = 0; i < 3; ++i) {
            // The middle button is disabled. It can still have the focus but must not react.
            if (ui.button({10, 10 + 30.0f * static_cast<float>(i), 100, 20}, "button", ButtonStyle::Normal,
                          i != 1))
                clicked.push_back(i);
        }
    };
    // The Ui has to have counted the widgets once before it can wrap round from the first to the
    // last.
    frame(page);
    key(SDLK_TAB, SDL_KMOD_LSHIFT);
    frame(page);
    EXPECT_EQ(ui.focus, 2);
    key(SDLK_TAB);
    frame(page);
    EXPECT_EQ(ui.focus, 0);
    key(SDLK_DOWN);
    frame(page);
    key(SDLK_RETURN); // on the disabled button
    frame(page);
    // A button has no use for the arrow, so the focus moves on. A toggle or slider would use it
    // up.
    key(SDLK_RIGHT);
    frame(page);
    key(SDLK_SPACE);
    frame(page);
    EXPECT_THAT(clicked, ElementsAre(2));
    // Return on the disabled button must not count as an activation either.
    EXPECT_EQ(ui.activations, 1);

    // A page that opens keeps the focus it set, until its widgets have been counted.
    ui.focus = 4;
    // The empty frame has no widget 4, and the hold is what keeps the focus from being brought
    // back into range.
    ui.focusHold = 2;
    frame([] {});
    EXPECT_EQ(ui.focus, 4);
}

TEST_F(UiTest, AClickNeedsPressAndReleaseOnOneWidget) {
    int clicks[2] = {};
    const auto page = [&] {
        clicks[0] += ui.button({10, 10, 100, 20}, "one");
        clicks[1] += ui.button({10, 40, 100, 20}, "two");
    };
    button(true, 20, 20);
    frame(page);
    // Released on the second button after a press on the first, so neither may count it.
    button(false, 20, 50);
    frame(page);
    EXPECT_THAT(clicks, ElementsAre(0, 0));
    click(20, 50, page);
    EXPECT_THAT(clicks, ElementsAre(0, 1));
}

// All that happens during a long frame meets what was under the pointer then.
TEST_F(UiTest, ClicksOfALongFrameCountEachInItsPlace) {
    int clicks[2] = {};
    const auto page = [&] {
        for (const int i : {0, 1})
            clicks[i] += ui.button({10, 10 + 40.0f * static_cast<float>(i), 100, 20}, "");
    };
    frame(page);
    // Three whole clicks arrive with no frame between them, two on the first button and one on the
    // second.
    for (const float y : {20.0f, 20.0f, 60.0f}) {
        move(50, y);
        button(true, 50, y);
        button(false, 50, y);
    }
    // The pointer ends far from both buttons. If the last position were used for all events, no
    // click would be counted.
    move(300, 300);
    // What came in at once is worked off over several frames, so one would not be enough.
    for (int i = 0; i < 5; ++i) frame(page);
    EXPECT_THAT(clicks, ElementsAre(2, 1));
    EXPECT_EQ(ui.mouseX, 300);
}

TEST_F(UiTest, OnlyWhatTakesSomethingAwayHasToHaveBeenSeen) {
    ui.patience = 60'000;
    int steps = 0;
    std::string players = "ABC";
    const auto page = [&] {
        // A plain button takes quick clicks even though its words change after each of them.
        steps += ui.button({0, 0, 100, 20}, "+" + std::to_string(steps)); // new words each time
        // The last argument says what the button is about. When that changes, the button counts as
        // new and the wait begins again, though its word and place stay the same.
        if (ui.button({0, 40, 100, 20}, "x", ButtonStyle::Normal, true, 1, players)) players.erase(0, 1);
    };
    frame(page);
    for (int i = 0; i < 3; ++i) click(10, 10, page);
    EXPECT_EQ(steps, 3);
    // Puts the events into the future instead of waiting: 61'000 ms is just beyond the patience of
    // 60'000, and 0 and 200 are far below it.
    const auto remove = [&](std::uint64_t later) { // ms
        now = SDL_GetTicksNS() + later * 1'000'000;
        click(10, 50, page);
    };
    remove(0);
    EXPECT_EQ(players, "ABC");
    remove(61'000);
    EXPECT_EQ(players, "BC");
    remove(200); // the next player stands there now
    // The key is held to the same wait as the pointer.
    key(SDLK_RETURN);
    frame(page);
    EXPECT_EQ(players, "BC");
    remove(61'000);
    EXPECT_EQ(players, "C");
}

TEST_F(UiTest, ADoubleClickSetsNothingThatItOpens) {
    bool open = false, on = false;
    float level = 0, scroll = 0;
    int row = 5, value = 0;
    const std::vector<std::string> values{"a", "b", "c"};
    // Each page puts a widget under the place of the second click, and each would change one of
    // the four values if it took that click.
    const std::function<void()> kPages[]{
        [&] { ui.toggle({0, 0, 300, 60}, "", on); },
        [&] { ui.slider({0, 5, 300, 60}, "", level); },
        [&] { ui.choice({0, 5, 300, 60}, "", value, values); },
        [&] { ui.list({0, 5, 300, 200}, std::vector<ListRow>(10), row, scroll); },
    };
    for (const auto& opened : kPages) {
        const auto page = [&] {
            if (open)
                opened();
            else
                open = ui.button({50, 10, 200, 40}, "");
        };
        open = false;
        frame(page);
        // No patience for the first click, which has to open the page. It is raised again before
        // the second.
        ui.patience = 0;
        click(200, 30, page);
        ASSERT_TRUE(open);
        ui.patience = 60'000;
        const auto before = std::tuple(on, level, value, row);
        // Two pixels away from the first click and right after it, so this is the second half of a
        // double click and must be dropped.
        click(202, 31, page);
        EXPECT_EQ(before, std::tuple(on, level, value, row));
        // The same click once more has to work, long before the patience is over: just the double
        // click is held back, not the page.
        click(202, 31, page);
        EXPECT_NE(before, std::tuple(on, level, value, row));
    }
}

// The map of territories would take its release for a choice.
TEST_F(UiTest, ADoubleClickEndsWithTheListThatItChoseFrom) {
    int row = 0;
    float scroll = 0;
    bool chosen = false, tapped = false;
    const auto page = [&] {
        // The list activates on the press of the second click, so the release already falls on
        // this page. It must not pass for a tap.
        if (chosen)
            tapped = ui.tapped();
        else
            chosen = ui.list({0, 0, 200, 60}, std::vector<ListRow>(3), row, scroll) >= 0;
    };
    click(20, 5, page);
    click(20, 5, page);
    EXPECT_TRUE(chosen);
    EXPECT_FALSE(tapped);
    // A tap with both its press and its release on the new page counts.
    click(20, 5, page);
    EXPECT_TRUE(tapped);
}

// "Back" lies in nearly the same place on every page.
TEST_F(UiTest, ButtonsTakeQuickPressesFromPageToPage) {
    int page = 0;
    ui.patience = 60'000;
    // The button moves 10 pixels to the right with each page, and x = 100 lies inside it on all of
    // them. Being new must not make it wait.
    for (int i = 0; i < 3; ++i)
        click(100, 30, [&] { page += ui.button({10.0f * static_cast<float>(page), 10, 200, 40}, "Back"); });
    EXPECT_EQ(page, 3);
}

// The player may put the system's keyboard away while the field stays chosen.
TEST_F(UiTest, ATapOnItsFieldBringsTheKeyboardBack) {
    // This driver needs no display, so the test can run on a machine without a screen.
    SDL_SetHint(SDL_HINT_VIDEO_DRIVER, "offscreen");
    ASSERT_TRUE(SDL_Init(SDL_INIT_VIDEO));
    SDL_Window* window = SDL_CreateWindow("keyboard", 640, 400, SDL_WINDOW_HIDDEN);
    TextFields fields(window);
    std::string name;
    const auto page = [&] {
        fields.beginPage(ui);
        fields.field(ui, {20, 300, 200, 30}, "Name", name, 0, 20);
    };
    frame(page);
    // The second round is the one that matters: the field is chosen already, and the tap must
    // still start the text input again.
    for (int i = 0; i < 2; ++i) {
        click(50, 310, page);
        EXPECT_TRUE(SDL_TextInputActive(window));
        SDL_StopTextInput(window);
    }
    // The system is told where the field lies, so that its keyboard can leave it in view.
    SDL_Rect area{};
    SDL_GetTextInputArea(window, &area, nullptr);
    EXPECT_EQ(area.y, 300);
    EXPECT_EQ(area.h, 30);
    SDL_DestroyWindow(window);
    SDL_QuitSubSystem(SDL_INIT_VIDEO);
}

TEST_F(UiTest, BackspaceGoesBackOnlyOutsideTextInput) {
    key(SDLK_BACKSPACE);
    // Set as soon as the event is handled, without a frame. Both marks then last for one frame, so
    // that a key is not used twice.
    EXPECT_TRUE(ui.back);
    EXPECT_EQ(ui.backspaces, 1);
    frame([] {});
    EXPECT_FALSE(ui.back);
    EXPECT_EQ(ui.backspaces, 0);
}

TEST_F(UiTest, ATouchOverASliderScrollsThePage) {
    float offset = 0, value = 0.5f;
    int clicks = 0;
    const auto page = [&] {
        // The content is 600 high in a view of 200, so the offset may go up to 400. The returned
        // top already includes the offset, and the widgets are placed from there.
        const float top = ui.beginScroll({0, 100, 400, 200}, offset, 600);
        ui.slider({0, top + 80, 400, 60}, "volume", value);
        clicks += ui.button({0, top + 150, 400, 40}, "button");
        ui.endScroll();
    };
    frame(page);
    // The speed of the finger comes from the times of its events, so they need real ones here, and
    // not the 0 of the fixture.
    now = SDL_GetTicksNS();
    // At y = 200 the finger lies on the slider, which spans 180 to 240.
    button(true, 300, 200, SDL_TOUCH_MOUSEID);
    frame(page);
    // The first 12 pixels upwards decide that this is scrolling, the next 20 are scrolled.
    move(300, 188, SDL_TOUCH_MOUSEID);
    move(300, 168, SDL_TOUCH_MOUSEID);
    frame(page);
    EXPECT_EQ(offset, 20); // the distance that decided it does not count
    // Twenty more pixels within 2 ms make a fast flick, so the page has to go on moving after the
    // release. Upwards is negative.
    now += 2'000'000;
    move(300, 148, SDL_TOUCH_MOUSEID);
    button(false, 300, 148, SDL_TOUCH_MOUSEID);
    // Known from the release itself, before the next frame is drawn.
    EXPECT_TRUE(ui.touchScrolled);
    EXPECT_LT(ui.inertia, -150);
    frame(page);
    EXPECT_EQ(value, 0.5f);
    EXPECT_EQ(clicks, 0);

    now = 0;
    const float released = offset;
    // The movement dies away in real time, hence the delay. The limit of 400 rounds ends the test
    // if it does not stop.
    for (int i = 0; i < 400 && ui.inertia != 0; ++i) {
        SDL_Delay(5);
        frame(page);
    }
    EXPECT_GT(offset, released);
    // The end of the content: 600 - 200.
    EXPECT_LE(offset, 400);
    EXPECT_EQ(ui.inertia, 0);

    // Sideways it belongs to the slider, and a tap is a click.
    offset = 0;
    button(true, 300, 200, SDL_TOUCH_MOUSEID);
    // 85 pixels sideways against 2 downwards, so the slider takes the finger and the page stays
    // where it is.
    move(215, 202, SDL_TOUCH_MOUSEID);
    frame(page); // of the press
    frame(page);
    EXPECT_LT(value, 0.5f);
    button(false, 215, 202, SDL_TOUCH_MOUSEID);
    frame(page);
    const float moved = value;
    button(true, 60, 202, SDL_TOUCH_MOUSEID); // the label is no zero
    frame(page);
    button(false, 60, 202, SDL_TOUCH_MOUSEID);
    frame(page);
    EXPECT_EQ(value, moved);
    button(true, 100, 270, SDL_TOUCH_MOUSEID);
    // Eight pixels are too few to make it scrolling, while the 12 above were enough, so this is
    // still a click on the button.
    move(100, 278, SDL_TOUCH_MOUSEID);
    frame(page);
    button(false, 100, 278, SDL_TOUCH_MOUSEID);
    frame(page);
    EXPECT_EQ(clicks, 1);
    EXPECT_EQ(offset, 0);
}

TEST_F(UiTest, ScalesFollowTheOutput) {
    struct Case {
        int w, h;
        float label, body;
    };
    // The scales go in quarters, which a float holds exactly, so they can be compared with
    // EXPECT_EQ. A tiny output still gets 1.
    for (const Case& c : {Case{1280, 800, 1.75f, 1},
                          {1920, 1080, 2.25f, 1.5f},
                          {3840, 2160, 4.5f, 2.75f},
                          {320, 200, 1, 1}}) {
        EXPECT_EQ(Ui::labelScaleFor(c.w, c.h), c.label) << c.w;
        EXPECT_EQ(Ui::bodyScaleFor(c.w, c.h), c.body) << c.w;
    }
}

TEST_F(UiTest, LongTextIsWrappedOrShortened) {
    struct Case {
        const char* text;
        int lines;
    };
    // A width of 80 holds ten letters. "one two three" has 13 and breaks, while a word that is too
    // long stays whole on its line. Line breaks count even where nothing follows: "a", an empty
    // line, "b" and an empty line make 4.
    for (const Case& c :
         {Case{"", 1}, {"one  two", 1}, {"one two three", 2}, {"overlongwords stand", 2}, {"a\n\nb\n", 4}})
        EXPECT_EQ(ui.wrapped(c.text, {0, 0, 80, 50}, theme::kText, 1, 0, false).lines, c.lines) << c.text;
    // Letters are 16 high at scale 2 and each line adds a gap of 6, so two lines take 44.
    EXPECT_EQ(ui.wrapped("a\nb", {0, 0, 80, 50}, theme::kText, 2, 0, false).height, 2 * (16 + 6));

    // Seven letters of 8 pixels fill the 56 exactly, which still counts as fitting.
    EXPECT_EQ(ui.ellipsize("fits...", 56, 1), "fits...");
    // Room for eight letters: five of the text, with the space, and three dots.
    EXPECT_EQ(ui.ellipsize("does not fit", 64, 1), "does ...");
    // Even the dots need 24 pixels, but they are the least that is drawn.
    EXPECT_EQ(ui.ellipsize("does not fit", 10, 1), "...");
    // The width counts bytes here. Eight bytes need 64 pixels, so four bytes, which are two
    // letters, and three dots make the 56.
    EXPECT_EQ(ui.ellipsize("\xd0\x96\xd0\x96\xd0\x96\xd0\x96", 56, 1),
              "\xd0\x96\xd0\x96..."); // whole letters
    // These bytes are not valid UTF-8, so each one stands for a letter and the cut may fall
    // between any two.
    EXPECT_EQ(ui.ellipsize("\xd6\xd6\xd6\xd6\xd6\xd6\xd6\xd6", 56, 1),
              "\xd6\xd6\xd6\xd6..."); // code-page bytes

    // The scales are tried from the first to the last. At 2 the text is 112 wide and would need
    // two lines, too high for 12, and at 1 it is 56 by 8 and fits.
    EXPECT_EQ(ui.fitScale("one two", {0, 0, 80, 12}, {3, 2, 1}), 1);
    // Nothing fits a height of 5, so the last scale in the list is used.
    EXPECT_EQ(ui.fitScale("one two", {0, 0, 80, 5}, {3, 2}), 2);
}

TEST_F(UiTest, AWrappedTextStaysInsideItsRectangleAndTheClipInForce) {
    // Ends in the middle of the first line of text, which begins at y = 10 and is 8 high.
    const SDL_Rect outer{0, 0, 640, 14};
    SDL_SetRenderClipRect(screen.renderer, &outer);
    ui.wrapped("MMM MMM MMM", {10, 10, 24, 60}, 0xffffffff, 1);
    SDL_Rect after{};
    SDL_GetRenderClipRect(screen.renderer, &after);
    // The text sets a clip of its own and has to put back the one it found.
    EXPECT_TRUE(SDL_RectsEqual(&after, &outer));
    SDL_SetRenderClipRect(screen.renderer, nullptr);
    int lit = 0;
    for (int y = 14; y < 80; ++y) {
        for (int x = 0; x < 60; ++x) lit += screen.pixel(x, y) != 0xff000000;
    }
    EXPECT_EQ(lit, 0);
    // Shows that something was drawn at all. Without it a text that is missing altogether would
    // pass the check above.
    EXPECT_EQ(screen.pixel(10, 12), 0xffffffff);
}

TEST_F(UiTest, ValuesChangeByKeyAndPointer) {
    bool on = false;
    float volume = 0.5f;
    int speed = 1, none = 0, house = 7;
    bool changed = false;
    const auto page = [&] {
        changed = ui.toggle({0, 0, 400, 30}, "toggle", on);
        ui.slider({0, 40, 400, 30}, "slider", volume);
        // A range from 0 to 0 leaves nothing to choose, so this slider is not a widget: it takes
        // no focus and is missing from the count of 4 below.
        EXPECT_FALSE(ui.slider({0, 80, 400, 30}, "no range", none, 0, 0, ""));
        ui.slider({0, 80, 400, 30}, "speed", speed, 1, 5, "speed");
        ui.choice({0, 120, 400, 30}, "choice", house, {"a", "b", "c"});
        EXPECT_EQ(ui.widgetCount, 4);
    };
    frame(page);
    key(SDLK_LEFT);
    frame(page);
    EXPECT_TRUE(on && changed);
    EXPECT_EQ(ui.focus, 0); // the arrow was used up

    ui.focus = 1;
    key(SDLK_RIGHT);
    frame(page);
    // One key press moves the slider by a twentieth of its range.
    EXPECT_FLOAT_EQ(volume, 0.55f);
    ui.focus = 2;
    // Two presses before one frame must both count: 1 becomes 3.
    key(SDLK_RIGHT);
    key(SDLK_RIGHT);
    frame(page);
    EXPECT_EQ(speed, 3);
    ui.focus = 3;
    key(SDLK_RETURN);
    frame(page);
    EXPECT_EQ(house, 2); // (7 + 1) mod 3
    key(SDLK_RIGHT);
    frame(page);
    EXPECT_EQ(house, 0);

    // Near the end of the track the value must reach 1 exactly.
    click(390, 50, page); // far right of the slider's row
    EXPECT_EQ(volume, 1);
    click(60, 50, page); // the label is no zero
    EXPECT_EQ(volume, 1);
    click(380, 135, page); // ">"
    EXPECT_EQ(house, 1);
    click(205, 135, page); // "<"
    EXPECT_EQ(house, 0);
}

TEST_F(UiTest, ALongToggleLabelGetsSmallerThenLosesTheValue) {
    render::gDrawnItems = &items;
    bool on = true;
    // Draws one frame and returns its texts in the order in which they were drawn, the label
    // before the value.
    const auto texts = [&](const char* label) {
        frame([&] { ui.toggle({0, 0, 200, 30}, label, on); });
        std::vector<std::string> result;
        for (const render::DrawnItem& item : items) {
            if (std::string_view(item.kind) == "text") result.push_back(item.text);
        }
        return result;
    };
    // The steps are tried in turn as the label grows: full size, smaller letters, no value,
    // smaller letters without the value, two lines, and at last dots for a single word that can't
    // be broken.
    EXPECT_THAT(texts("short"), ElementsAre("short", "On"));
    EXPECT_THAT(texts("a longer label"), ElementsAre("a longer label", "On")); // in smaller letters
    EXPECT_THAT(texts("the longest label"), ElementsAre("the longest label"));
    EXPECT_THAT(texts("a label without end"), ElementsAre("a label without end")); // in smaller letters
    EXPECT_THAT(texts("a label that has no end at all"), ElementsAre("a label that has no", "end at all"));
    EXPECT_THAT(texts("alabelofonewordonlyandwithoutend"), ElementsAre(testing::EndsWith("...")));
}

TEST_F(UiTest, ALabelMakesRoomForItsMark) {
    bool on = true;
    frame([&] { ui.toggle({0, 0, 212, 30}, "Smooth camera", on); });
    // One area for the one labelled row. It is either the mark or, where that finds no room, the
    // whole label, which would begin at 0.
    ASSERT_EQ(ui.lastHelpAreas.size(), 1u);
    const SDL_FRect mark = ui.lastHelpAreas[0];
    EXPECT_GT(mark.x, 0) << "not the whole label";
    // The mark has to end before the value. The room is measured with the longer "Off" although
    // "On" is shown, so it would do for both.
    EXPECT_LE(mark.x + mark.w, 212 - 54 - 16 - ui.textWidth("Off", 1));
}

TEST_F(UiTest, ADoubleClickIsAsQuickAsTheFingerNotAsThePicture) {
    const std::vector<ListRow> rows(3, {"row", "", true});
    int selected = 0, activated = 0;
    float offset = 0;
    const auto page = [&] { activated += ui.list({0, 0, 200, 60}, rows, selected, offset) == 0; };
    // The events get fixed times, while the frames themselves take almost no time. If the time of
    // the frames counted, the clicks 500 ms apart would already be a double click, and here just
    // the 300 ms after the second one make it.
    now = 5'000'000'000;
    click(20, 5, page);
    now += 500'000'000;
    click(20, 5, page);
    EXPECT_EQ(activated, 0);
    now += 300'000'000;
    click(20, 5, page);
    EXPECT_EQ(activated, 1);
}

TEST_F(UiTest, AChoiceGrowsWhereItsLabelNeedsMoreLines) {
    const SDL_FRect row{0, 0, 200, 17};
    EXPECT_EQ(ui.choiceHeight(row, "Worms", {"Off", "Low"}), 17);
    // The row keeps its height of 17 as long as the label fits, and the caller has to ask for the
    // height before it places what comes below.
    EXPECT_GT(ui.choiceHeight(row, "Orders while paused", {"Not allowed", "Allowed"}), 17);
}

TEST_F(UiTest, ListsSelectAndActivateRows) {
    std::vector<ListRow> rows(20, {"row", "detail", true});
    rows[3].enabled = false;
    int selected = 0, activated = -1;
    float offset = 0;
    // 7.5 rows of 18.
    const auto page = [&] { activated = ui.list({0, 0, 200, 135}, rows, selected, offset); };
    frame(page);
    // The view shows 7 whole rows, so the selection goes from 0 to 7.
    key(SDLK_PAGEDOWN);
    frame(page);
    EXPECT_EQ(selected, 7);
    // Row 7 ends at 8 * 18 = 144 and the view is 135 high, so it scrolls by 9 and no further.
    EXPECT_EQ(offset, 8 * 18 - 135); // the new row is wholly in view
    key(SDLK_RETURN);
    frame(page);
    EXPECT_EQ(activated, 7);

    offset = 0;
    selected = 3; // reached by keyboard, but not to be opened
    key(SDLK_RETURN);
    frame(page);
    EXPECT_EQ(activated, -1);
    // A press on the disabled row 3, which spans 54 to 72, must not select it.
    button(true, 20, 3 * 18 + 5);
    frame(page);
    button(false, 20, 3 * 18 + 5);
    selected = 0;
    frame(page);
    EXPECT_EQ(selected, 0);

    // y = 40 lies in row 2, since 40 / 18 is 2. The press selects it at once, without waiting for
    // the release.
    button(true, 20, 40);
    frame(page);
    EXPECT_EQ(selected, 2);
    EXPECT_EQ(activated, -1);
    button(false, 20, 40);
    frame(page);
    // The second press on the row that is already selected opens it, again before the release.
    button(true, 20, 40);
    frame(page);
    EXPECT_EQ(activated, 2);

    // Scrolled out of sight it is still the choice, which a press on a row that can't be chosen shows.
    button(false, 20, 40);
    frame(page);
    // Scrolls so that row 3 is at the top and row 2 just out of sight, then clicks on row 3.
    const auto pressRow3 = [&] {
        offset = 3 * 18;
        button(true, 20, 5);
        frame(page);
        button(false, 20, 5);
        frame(page);
    };
    pressRow3();
    EXPECT_EQ(selected, 2);
    // The list goes back to the selected row, whose top is at 36, to show that the choice has not
    // changed.
    EXPECT_EQ(offset, 2 * 18);
    // A press on a heading is no attempt to choose, so the list stays where it was scrolled to.
    rows[3].heading = true;
    pressRow3();
    EXPECT_EQ(offset, 3 * 18);

    // Without the bar this press would hit row (54 + 130) / 18 = 10 and select it.
    button(true, 197, 130); // on its bar
    frame(page);
    button(false, 197, 130);
    frame(page);
    EXPECT_EQ(selected, 2);

    selected = 5;
    // The list may shrink below the selection. Row 5 no longer exists, and nothing may be opened.
    frame([&] { activated = ui.list({0, 0, 200, 135}, {}, selected, offset); });
    EXPECT_EQ(activated, -1);
}

TEST_F(UiTest, ScrollAreasFollowWheelFocusAndThumb) {
    float offset = 0, listOffset = 0;
    int selected = 0;
    const std::vector<ListRow> rows(20, {"row", "", true});
    const auto page = [&] {
        const float top = ui.beginScroll({0, 100, 200, 100}, offset, 500);
        // The list lies inside the scroll area, so both could take the wheel.
        ui.list({0, top, 100, 60}, rows, selected, listOffset);
        ui.button({0, top + 300, 100, 20}, "far below");
        ui.endScroll();
    };
    move(20, 120);
    wheel(-1);
    frame(page);
    EXPECT_GT(listOffset, 0);
    EXPECT_EQ(offset, 0); // the list under the pointer took it
    // To the right of the list but still inside the area, which now scrolls by 24 for one step.
    move(150, 120);
    wheel(-1);
    frame(page);
    EXPECT_EQ(offset, 24);

    offset = 0;
    // Takes the pointer away, so that the scrolling below comes from the focus alone.
    move(300, 300);
    key(SDLK_TAB);
    frame(page);
    frame(page);
    // The button ends at 320 in a view of 100, and 6 more pixels keep it off the edge.
    EXPECT_EQ(offset, 300 + 20 - 100 + 6);

    // The bar lies just outside the area, which ends at x = 200.
    button(true, 204, 150);
    frame(page);
    move(204, 100);
    frame(page);
    EXPECT_EQ(offset, 0);
    // Far below the view, so the offset stops at its largest value, 500 - 100.
    move(204, 300);
    frame(page);
    EXPECT_EQ(offset, 400);
    button(false, 204, 100); // what it moved since the last frame counts too
    frame(page);
    EXPECT_EQ(offset, 0);
}

TEST_F(UiTest, HelpShowsForALabelAndNotForItsValue) {
    struct Case {
        const char* pointer;
        bool help;
    };
    for (const Case& c : {Case{"40,20", true}, {"280,20", false}, {"nonsense", false}}) {
        // Read when the Ui is made, so it can be taken away before the first frame. A text that is
        // no position leaves the pointer alone.
        setenv("VYR_TEST_HOVER", c.pointer, 1);
        // A screen of its own, narrow enough to limit the width of the help box.
        TestScreen small(300, 200);
        Ui hovering(small.renderer);
        unsetenv("VYR_TEST_HOVER");
        bool on = true;
        render::gDrawnItems = &items;
        hovering.beginFrame();
        hovering.toggle({0, 10, 300, 30}, "Fullscreen", on);
        hovering.endFrame();
        const render::DrawnItem* help = drawn("help");
        ASSERT_EQ(help != nullptr, c.help) << c.pointer;
        if (!help) continue;
        EXPECT_EQ(help->text, "Fills the whole screen instead of a window.");
        // A margin of 8 on both sides of a screen 300 wide leaves 284. The row ends at 40 and the
        // box begins 4 below it.
        EXPECT_EQ(help->rect.x, 8);
        EXPECT_EQ(help->rect.w, 284);
        EXPECT_EQ(help->rect.y, 44); // just below the row
    }
}

TEST_F(UiTest, ADescriptionGrowsOnlyForItsOwnRow) {
    move(10, 20);
    frame([&] {
        // The pointer is at (10, 20), inside the first rectangle. The second lies below it, and
        // the third at the same height but further right.
        const SDL_FRect row{0, 10, 200, 20}, other{0, 40, 200, 20}, beside{200, 10, 200, 20};
        ui.describe(row, "First.");
        ui.describe(other, "Elsewhere.");
        // An extension counts for the row that set the tip, so the wrong row must not add its
        // words.
        ui.extendDescription(other, "No.");
        ui.extendDescription(beside, "No.");
        ui.extendDescription(row, "More.");
        EXPECT_EQ(ui.tip, "First. More.");
    });
    // The tip lasts for one frame, so a description has to be given anew in each.
    EXPECT_EQ(ui.tip, "");
}

// Every word of the demo page lies inside its widget, at every size. To look at the page itself:
// CORVANE_SCREENSHOTS=/tmp ./platform_ui_tests --gtest_filter='*WidgetPage*'
TEST(UiWidgetPage, FitsEverySize) {
    for (const auto& [w, h] : {std::pair{1280, 800}, {1920, 1080}, {3840, 2160}}) {
        TestScreen screen(w, h, TestScreen::Gpu);
        Ui ui(screen.renderer);
        ui.modernText = true;
        test::WidgetPage page;
        std::vector<render::DrawnItem> items;
        // Points to a list of this loop, so it is taken back below, before the list goes away.
        render::gDrawnItems = &items;
        ui.beginFrame();
        page.draw(ui, w, h);
        ui.endFrame();
        render::gDrawnItems = nullptr;
        screen.save("widgets_" + std::to_string(h));

        const SDL_FRect* widget = nullptr;
        int texts = 0;
        for (const render::DrawnItem& item : items) {
            const std::string_view kind = item.kind;
            // Overlapping the current widget, it belongs to that widget's label and must not take
            // its place as the frame for the texts that follow.
            if (kind == "paragraph" && widget && SDL_HasRectIntersectionFloat(&item.rect, widget))
                continue; // a label on two lines
            if (kind != "text") {
                // Items come in drawing order, a widget before its words, so the last item that is
                // no text is the frame for the texts after it.
                widget = &item.rect;
            } else if (widget) {
                ++texts;
                EXPECT_GE(item.rect.x, widget->x) << item.text;
                EXPECT_LE(item.rect.x + item.rect.w, widget->x + widget->w) << item.text;
            }
        }
        // Makes sure that the loop has compared enough texts, as it would also pass on a page that
        // draws none.
        EXPECT_GT(texts, 60);
    }
}

// Two rows of the options have the same name and mean different things.
TEST_F(UiTest, ARowsOwnHelpTakesThePlaceOfItsLabelsAlsoForFingers) {
    for (const float width : {600.0f, 120.0f}) { // with room for the mark beside the label, and without
        int index = 0;
        std::string said;
        const SDL_FRect row{10, 10, width, 20};
        const auto page = [&] {
            ui.choice(row, "Cutscenes", index, {"Same", "EN"});
            // Comes after the choice, whose label has already set a help text of its own, and has
            // to replace it.
            ui.describe(row, "Their language.");
            // Kept here because the tip is cleared when the frame ends.
            said = ui.tip;
        };
        const SDL_FRect mark = ui.infoRect(row, "Cutscenes");
        // With the narrow row there is no mark to hit, so the finger goes to the label.
        const float x = width > 500 ? mark.x + mark.w / 2 : 20;
        frame(page);
        button(true, x, 20, SDL_TOUCH_MOUSEID);
        frame(page);
        // Asked before the release: the help must be there while the finger is still down.
        EXPECT_EQ(said, "Their language.") << width;
        button(false, x, 20, SDL_TOUCH_MOUSEID);
        frame(page);
    }
}

TEST_F(UiTest, ATapThatOpensAPageAsksForNoHelpThere) {
    const SDL_FRect row{10, 10, 600, 20};
    const SDL_FRect mark = ui.infoRect(row, "Cutscenes");
    int index = 0;
    std::string said;
    const auto page = [&] {
        ui.choice(row, "Cutscenes", index, {"Same", "EN"});
        said = ui.tip;
    };
    frame([] {});
    // The tap falls where the mark will be on the next page, but that page is not shown yet.
    button(true, mark.x + mark.w / 2, 20, SDL_TOUCH_MOUSEID);
    button(false, mark.x + mark.w / 2, 20, SDL_TOUCH_MOUSEID);
    frame([] {});
    // The first frames of the new page must not take the old tap for a question.
    for (int i = 0; i < 3; ++i) frame(page);
    EXPECT_EQ(said, "");
}

// By its mark, or by the label where that leaves no room for one.
TEST_F(UiTest, AFingerThatAsksForHelpChangesNoValue) {
    render::gDrawnItems = &items;
    for (const float width : {400.0f, 130.0f}) {
        bool on = false, below = false;
        const SDL_FRect row{10, 10, width, 30};
        const auto page = [&] {
            ui.toggle(row, "Fullscreen", on);
            // They lie where the help box will be drawn and share one value, so a tap that goes
            // through the box changes it, whichever row it hits.
            for (const float y : {40.0f, 70.0f, 100.0f}) ui.toggle({10, y, width, 30}, "", below);
        };
        frame(page);
        const auto tap = [&](float x, float y) {
            button(true, x, y, SDL_TOUCH_MOUSEID);
            frame(page);
            button(false, x, y, SDL_TOUCH_MOUSEID);
            frame(page);
            // One more frame, so that help which opens or closes with the release has been drawn
            // or is gone from the list.
            frame(page);
        };
        const SDL_FRect mark = ui.infoRect(row, "Fullscreen");
        // Four pixels beside the mark and near the top of the row still count as a hit.
        tap(width > 300 ? mark.x - 4 : 25, 14); // a finger is broad
        EXPECT_FALSE(on) << width;
        const render::DrawnItem* help = drawn("help");
        ASSERT_TRUE(help) << width;
        // A tap on the box closes it and goes no further.
        tap(help->rect.x + 20, help->rect.y + 10);
        EXPECT_FALSE(below) << "it was covered";
        EXPECT_FALSE(drawn("help"));
        // At the right end, on the value, a finger changes it as usual and asks for no help.
        tap(10 + width - 20, 25);
        EXPECT_TRUE(on) << width;
        EXPECT_FALSE(drawn("help"));
    }
}
