/*
 * Checks how a stack of menu pages runs the commands of its buttons, draws itself, answers keys,
 * passes films by and carries options into the settings. Pages supplies layouts made by hand and
 * overrides the hooks of the stack so that they write to one log. The fixture's frame() clears
 * that log, draws once and returns it, so an expectation on its result sees the drawing first and
 * then the commands that a key set off. Direct calls such as press, run and jump add to the log of
 * the frame before them.
 */
#include "platform/classic/page_stack.h"

#include "classic_page.h"

#include <gmock/gmock.h>

using namespace vyr;
using namespace vyr::platform;
using test::widget;
using testing::ElementsAre;

namespace {

using Commands = std::vector<std::string>;

class Pages : public UilPageStack {
public:
    using UilPageStack::cycleResolution, UilPageStack::drawPages, UilPageStack::enterOptions,
        UilPageStack::applyOptions, UilPageStack::press, UilPageStack::run, UilPageStack::wrapLines;
    using UilPageStack::UilPageStack;

    // A map keeps its entries where they are when others are added, so a pointer handed out by
    // page() stays good while a test adds more pages.
    std::map<std::string, formats::UilPage> layouts;
    std::vector<std::string> log;
    // Applied to whichever page asks for its overrides, without regard to the page's name.
    std::set<std::string> disabled;

    // Buttons are 50 wide and 60 apart, so they never touch. An empty list still makes the page,
    // because looking it up in layouts creates it; that is how LAST and MAIN come to exist without
    // widgets.
    void add(const std::string& name, const std::vector<std::pair<std::string, Commands>>& buttons) {
        formats::UilPage& page = layouts[name];
        int x = 0;
        for (const auto& [button, commands] : buttons)
            page.widgets.push_back(widget("BUTTON", button, {x++ * 60, 0, 50, 20}, {}, commands));
    }

protected:
    const formats::UilPage* page(const std::string& name) override {
        // Asks with contains first, because the index operator would create an empty layout for an
        // unknown name, and NOWHERE would then be a page.
        return layouts.contains(name) ? &layouts[name] : nullptr;
    }
    bool special(const std::string& name) override { return name == "ELSEWHERE"; }
    void enter(const std::string& name, UilState&) override { log.push_back("enter " + name); }
    void overrides(const std::string&, UilOverrides& changes) override { changes.disabled = disabled; }
    // Receives the commands that the stack does not carry out itself. The first word is split off
    // and the rest stays in one piece: "Do this now" is logged as "Do:this now", and a lone word
    // ends with the colon.
    void command(const std::string&, std::string_view word, const std::string& argument) override {
        log.push_back(std::string(word) + ":" + argument);
    }
    void drawExtra(const std::string& name, const UiStage&, bool top) override {
        log.push_back((top ? "top " : "below ") + name);
    }
    void stackEmpty() override { log.emplace_back("empty"); }
};

class PageStack : public test::ClassicPage {
protected:
    std::vector<std::string> frame() {
        pages.log.clear();
        ui.beginFrame();
        pages.drawPages({});
        ui.endFrame();
        return pages.log;
    }

    Settings settings;
    // Built after settings, screen and ui, since it is constructed from them.
    Pages pages{screen.renderer, ui, settings};
};

} // namespace

TEST_F(PageStack, CommandsEndWithTheFirstThatLeadsAway) {
    // One press plays one sample, so HORN wins over BUTTON, and JumpToMenu ends the list before
    // Later is reached.
    pages.add("MAIN", {{"options", {"PlaySample HORN", "PlaySample BUTTON", "JumpToMenu MORE", "Later"}},
                       {"away", {"JumpToMenu ELSEWHERE"}}});
    pages.add("MORE", {{"done", {"BackMenu now"}}, {"swap", {"BackMenuAndJumpTo LAST"}}});
    pages.add("LAST", {});
    pages.setStack({"MAIN"});
    frame();
    pages.press("MAIN", "options");
    EXPECT_THAT(pages.stack, ElementsAre("MAIN", "MORE"));
    EXPECT_THAT(pages.log, testing::Not(testing::Contains("Later:")));
    ASSERT_EQ(pages.sounds.size(), 1u);
    EXPECT_EQ(pages.sounds[0].name, "HORN");
    frame();
    // BackMenuAndJumpTo puts LAST in the place of MORE instead of on top of it, so a single step
    // back is enough to reach MAIN.
    pages.press("MORE", "swap");
    EXPECT_THAT(pages.stack, ElementsAre("MAIN", "LAST"));
    pages.back();
    pages.press("MAIN", "away");
    // ELSEWHERE is a special name and has no layout here; jumping to it leaves the stack as it
    // was.
    EXPECT_THAT(pages.stack, ElementsAre("MAIN"));
    frame();
    // BackMenu on the last page empties the stack, which calls stackEmpty. The "top MAIN" in front
    // is left from the frame before.
    pages.run("MAIN", {"Do this now", "Alone", "BackMenu"});
    EXPECT_THAT(pages.log, ElementsAre("top MAIN", "Do:this now", "Alone:", "empty"));
}

TEST_F(PageStack, OnlyWhatCanBeSeenIsDrawn) {
    for (const char* name : {"A", "B", "C"}) pages.add(name, {});
    pages.setStack({"A", "B", "C"});
    EXPECT_THAT(frame(), ElementsAre("below A", "below B", "top C"));
    // A background hides whatever lies below its page, even with an empty rectangle: drawing
    // starts at the highest page that has one, so first A drops out and then B as well.
    pages.layouts["B"].widgets.push_back(widget("BACKGROUND", "back", {}));
    EXPECT_THAT(frame(), ElementsAre("below B", "top C"));
    pages.layouts["C"].widgets.push_back(widget("BACKGROUND", "back", {}));
    EXPECT_THAT(frame(), ElementsAre("top C"));
}

TEST_F(PageStack, KeysPressTheButtonThatFits) {
    pages.add("ASK", {{"ok", {"Ok"}}, {"cancel", {"Cancel"}}, {"other", {"Other", "EnterActions"}}});
    pages.setStack({"ASK"});
    const auto after = [&](SDL_Keycode code) {
        key(code);
        return frame();
    };
    EXPECT_THAT(after(SDLK_ESCAPE), ElementsAre("top ASK", "Cancel:"));
    // Return prefers the button that carries EnterActions, although ok comes first in the layout.
    EXPECT_THAT(after(SDLK_RETURN), ElementsAre("top ASK", "Other:", "EnterActions:"));
    // With both preferred buttons disabled, either key falls back to ok.
    pages.disabled = {"cancel", "other"};
    EXPECT_THAT(after(SDLK_ESCAPE), ElementsAre("top ASK", "Ok:"));
    EXPECT_THAT(after(SDLK_RETURN), ElementsAre("top ASK", "Ok:"));

    pages.setStack({"ASK", "NOWHERE"}); // has no layout: a key leads back
    after(SDLK_ESCAPE);
    EXPECT_THAT(pages.stack, ElementsAre("ASK"));
}

// Without films such a page leads on at once, with all that it does on the way.
TEST_F(PageStack, AFilmThatDoesNotPlayHoldsNobodyUp) {
    pages.add("MAIN", {});
    // The commands of the film run as if it had ended: SetValue reaches the hook, then the jump
    // replaces FILM by AFTER, and Never is not reached.
    pages.layouts["FILM"].widgets = {
        widget("MOVIE", "mve_one", {}, {}, {"SetValue one", "BackMenuAndJumpTo AFTER", "Never"})};
    pages.add("AFTER", {});
    pages.setStack({"MAIN"});
    // Drops whatever setStack logged, so that the list below begins with the jump.
    pages.log.clear();
    pages.jump("FILM");
    EXPECT_THAT(pages.stack, ElementsAre("MAIN", "AFTER"));
    EXPECT_THAT(pages.log, ElementsAre("enter FILM", "SetValue:one", "enter AFTER"));

    // The page leads to itself and its film ends at once, so without a stop the jump would go on
    // for ever. The bound of 100 is loose; what matters is that the call returns.
    pages.layouts["AGAIN"].widgets = {widget("MOVIE", "mve_two", {}, {}, {"JumpToMenu AGAIN"})};
    pages.jump("AGAIN"); // comes to an end
    EXPECT_LT(pages.stack.size(), 100u);
}

TEST_F(PageStack, OptionsAreTheSettings) {
    UilState state;
    settings.musicVolume = 0.125f;
    pages.enterOptions(state);
    // Bars count in hundredths: 0.125 is 12.5 and rounds up to 13.
    EXPECT_EQ(state.values["cdVol"], 13);
    // Stands in for a drawn page: it stores the new value and names the bar in the events, since
    // applyOptions needs both.
    const auto change = [&](const char* bar, int value) {
        state.values[bar] = value;
        UilEvents events;
        events.valueChanged = bar;
        pages.applyOptions(events, state);
    };
    // Values beyond the range are pulled back to its end: 120 gives a volume of 1 and a game speed
    // of 150 gives 100.
    change("cdVol", 120);
    change("gameSpeed", 150);
    change("scrollSpeed", 2);
    EXPECT_EQ(settings.musicVolume, 1);
    EXPECT_EQ(settings.gameSpeed, 100);
    EXPECT_EQ(settings.scrollRate, 4);
    EXPECT_EQ(ui.activations, 0);
    // Below the range it stops at 0. Changing this bar also counts as one activation, which the
    // three before it did not.
    change("fxVol", -5);
    EXPECT_EQ(settings.soundVolume, 0);
    EXPECT_EQ(ui.activations, 1);
    state.checks["hdArt"] = false;
    UilEvents events;
    events.toggled = "hdArt";
    pages.applyOptions(events, state);
    EXPECT_EQ(settings.artPack, "original");

    // A size written by hand still has a successor: 1234x567 leads to auto, and from there the
    // cycle goes on to 640x400.
    settings.resolution = "1234x567";
    for (const char* next : {"auto", "640x400"}) {
        pages.cycleResolution();
        EXPECT_EQ(settings.resolution, next);
    }
    settings.resolution = "native";
    pages.cycleResolution();
    EXPECT_EQ(settings.resolution, "auto");
}

TEST_F(PageStack, ListTextsKeepTheirEmptyLinesAndBreakPaths) {
    EXPECT_THAT(pages.wrapLines("", 100), ElementsAre(""));
    // Unlike wrapText, the line break at the end leaves an empty last line, so four lines come
    // back.
    EXPECT_THAT(pages.wrapLines("a\n\nb\n", 100), ElementsAre("a", "", "b", ""));
    const float eight = ui.textWidth("12345678", 1);
    // Eight letters fit. "at /home/" would need nine, and "/home/ann/" ten, so the path is broken
    // after its slashes; "long/name" has nine and breaks too.
    EXPECT_THAT(pages.wrapLines("at /home/ann/a long/name", eight),
                ElementsAre("at", "/home/", "ann/a", "long/", "name"));
    // The slash at the very front is no place to break, so nine letters stay whole although they
    // are too wide.
    EXPECT_THAT(pages.wrapLines("/unbroken", eight), ElementsAre("/unbroken"));
}
