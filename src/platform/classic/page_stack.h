// The pages of the original look, one over the other, with the way between them. Buttons bring commands from
// their layout files: UilPageStack carries out those that open and close pages, a derived class the others.
// The main menus and the pause pages of a running game derive from it. Main thread only.
//
// page_stack.cpp holds the stack, page_options.cpp the OPTIONS page that both have.
#pragma once

#include "platform/base/settings.h"
#include "platform/classic/page_view.h"
#include "render/text/translate.h"

#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <vector>

namespace vyr::platform {

class Movies;

class UilPageStack {
public:
    UilPageStack(SDL_Renderer* renderer, Ui& ui, Settings& settings);
    virtual ~UilPageStack(); // ends text input
    UilPageStack(const UilPageStack&) = delete;
    UilPageStack& operator=(const UilPageStack&) = delete;

    // Replaces the whole stack, the lowest page first. Every page is entered; special() is not asked and no
    // film starts.
    void setStack(const std::vector<std::string>& names);
    // Opens a page on top, unless special() takes it over. A page with a MOVIE widget plays its film and then
    // runs the widget's commands, at once when the film cannot play.
    void jump(const std::string& name);
    // Closes the top page and enters the one below it anew; calls stackEmpty() after the last.
    void back();
    void quitTo(const std::string& name); // closes all and opens this one

    std::vector<std::string> stack; // page names, the lowest first
    std::vector<MenuSound> sounds;  // asked for by pages; the owner takes them every frame
    Movies* movies = nullptr;       // not owned; null: films are passed over
    // The stack has changed: the rest of a list of commands and the input of this frame do not count any
    // more. Whoever changes `stack` itself sets it.
    bool navigated = false;

protected:
    // ------------------------------------------------------- for derived classes to override

    virtual std::string pageFile(const std::string& name) const;   // the layout file, without extension
    virtual const formats::UilPage* page(const std::string& name); // null: none. Asked several times a frame
    // Before a page is opened by jump(): true when the derived class does something else instead.
    virtual bool special(const std::string& /*name*/) { return false; }
    // Fills the fresh state of a page that comes to the top.
    virtual void enter(const std::string& /*name*/, UilState& /*state*/) {}
    // Changes texts and switches widgets off, before each drawing of a page.
    virtual void overrides(const std::string& /*name*/, UilOverrides& /*changes*/) {}
    // A command of a pressed button that the stack does not know. The page may be closed by it.
    virtual void command(const std::string& /*page*/, std::string_view /*word*/,
                         const std::string& /*argument*/) {}
    // Something on the top page was changed; a click on a button comes as command() instead.
    virtual void widgetEvent(const std::string& /*page*/, const UilEvents& /*events*/, UilState& /*state*/) {}
    virtual void drawExtra(const std::string& /*page*/, const UiStage& /*stage*/, bool /*top*/) {}
    // The button that a key presses; empty: none.
    virtual std::string escapeButton(const std::string& page);
    virtual std::string enterButton(const std::string& page);
    virtual void stackEmpty() {}

    // ------------------------------------------------------- for derived classes to call

    // One frame: draws the pages that can be seen, lets the top one react and runs what was pressed.
    void drawPages(const UiStage& stage);
    void run(const std::string& page, const std::vector<std::string>& commands);
    void press(const std::string& page, const std::string& button);
    // The lines of a text for the rows of a list; keeps empty ones.
    std::vector<std::string> wrapLines(std::string_view text, float width) const;
    // Also before a game starts, so that text input does not go on in it.
    void stopTextInput();
    // To hold while texts of this program's own are made. They are in the player's language, but English
    // where the older game is: without Cyrillic letters it falls back from Russian.
    static render::EnglishTexts addedTexts();
    // The selected row of a list on a page, when it is one of `count`; else -1.
    int selectedRow(const std::string& page, const std::string& list, std::size_t count);

    // The OPTIONS page: state from the settings, settings from its changes, its labels, and the step to the
    // next resolution.
    void enterOptions(UilState& state) const;
    void applyOptions(const UilEvents& events, UilState& state);
    void optionsOverrides(UilOverrides& changes) const;
    std::string resolutionLabel(float width) const; // the size alone where more has no room
    void cycleResolution();
    void forgetOptionsPage() { optionsBuilt_ = false; } // after another data folder

    SDL_Renderer* renderer;
    Ui& ui;
    Settings& settings;
    OriginalUi originalUi;                  // the derived class binds it to a data folder
    std::map<std::string, UilState> states; // by page name

private:
    void enterTop();
    void pop();
    const formats::UilPage* buildOptions();
    std::string firstUsable(const std::string& page, std::span<const char* const> names);
    void drawTop(const std::string& name, const formats::UilPage& layout, const UiStage& stage);

    UilView view_;                           // of the top page
    std::string moviePage_;                  // whose film plays; empty: none
    std::vector<std::string> movieCommands_; // to run after it
    bool textInput_ = false;                 // started by this stack
    int jumps_ = 0;                          // that lead to each other
    formats::UilPage optionsPage_;           // with what this program adds
    bool optionsBuilt_ = false;
};

// The word of a command and what follows it.
std::pair<std::string_view, std::string_view> splitCommand(std::string_view command);

} // namespace vyr::platform
