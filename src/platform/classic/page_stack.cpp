/*
 * Runs the older game's pages as a stack of names, with one state for each name. drawPages draws
 * from the topmost page with a background upwards, and only the top page takes input. A pressed
 * button yields a list of commands for run, which may push, pop or replace pages, or pass words it
 * does not know to command. The flag navigated, reset at the start of each frame, stops whatever
 * was still working on the old top page.
 */
#include "platform/classic/page_stack.h"

#include "formats/text/languages.h"
#include "platform/sound/movies.h"
#include "platform/ui/text_fields.h"

#include <SDL3/SDL_keyboard.h>
#include <SDL3/SDL_log.h>

#include <algorithm>
#include <array>
#include <utility>

namespace vyr::platform {

namespace {

// Both lists are in order of preference, since firstUsable takes the first match: with "cancel"
// and "ok" on a page, Escape presses "cancel".
constexpr std::array kEscapeButtons{"cancel", "no", "resume", "done", "continue", "ok"};
constexpr std::array kEnterButtons{"ok",       "yes",        "yesAbort", "yesDelete", "start", "loadGame",
                                   "saveGame", "deleteGame", "done",     "continue",  "resume"};
constexpr int kMostJumps = 32; // that lead to each other without a page to look at
constexpr Colour kMissingPage = 0xffa0c8dc;

// A page with a background hides those beneath it. A page that has no layout covers nothing.
bool covers(const formats::UilPage* page) {
    return page && std::ranges::contains(page->widgets, "BACKGROUND", &formats::UilWidget::kind);
}

const formats::UilWidget* buttonOf(const formats::UilPage* page, std::string_view name) {
    if (!page) return nullptr;
    const auto found = std::ranges::find_if(page->widgets, [&](const formats::UilWidget& widget) {
        return widget.kind == "BUTTON" && widget.name == name;
    });
    return found == page->widgets.end() ? nullptr : &*found;
}

} // namespace

std::pair<std::string_view, std::string_view> splitCommand(std::string_view command) {
    // "JumpToMenu MAIN" gives "JumpToMenu" and "MAIN"; without a blank the second part is empty.
    // Both are views into the command, which has to outlive them.
    const std::size_t space = std::min(command.find(' '), command.size());
    return {command.substr(0, space), command.substr(std::min(space + 1, command.size()))};
}

UilPageStack::UilPageStack(SDL_Renderer* target, Ui& toolkit, Settings& all)
    : renderer(target), ui(toolkit), settings(all), originalUi(target) {}

UilPageStack::~UilPageStack() {
    stopTextInput();
}

void UilPageStack::stopTextInput() {
    // The flag makes repeated calls harmless: SDL is told only if this class had turned text input
    // on.
    if (std::exchange(textInput_, false)) SDL_StopTextInput(SDL_GetRenderWindow(renderer));
}

render::EnglishTexts UilPageStack::addedTexts() {
    constexpr int kRussian = 4;
    // Asks for English only when the interface language is 4 while the active codepage is not
    // Cyrillic.
    return render::EnglishTexts(render::uiLanguage() == kRussian &&
                                formats::lang::activeCodepage() != formats::lang::kCyrillic);
}

// --- Opening and closing pages -----------------------------------------------------------------------------

void UilPageStack::enterTop() {
    // Needs a stack that is not empty. The state is wiped before enter fills it, so a page that is
    // returned to starts afresh too.
    view_.release();
    const std::string name = stack.back();
    UilState& state = states[name];
    state = {};
    enter(name, state);
}

void UilPageStack::setStack(const std::vector<std::string>& names) {
    // Drops the commands still waiting for a film, which belong to the old stack. The pages are
    // entered directly and not through jump, so no films start here.
    moviePage_.clear();
    stack.clear();
    states.clear();
    for (const std::string& name : names) {
        stack.push_back(name);
        enterTop();
    }
    view_.release();
    navigated = true;
}

void UilPageStack::jump(const std::string& wanted) {
    const std::string name = wanted; // the command it came from may go away
    navigated = true;
    // A name that special deals with pushes no page, but navigated is already set, so the calling
    // command list still ends.
    if (special(name)) return;
    stack.push_back(name);
    enterTop();

    const formats::UilPage* layout = page(name);
    if (!layout) return;
    const auto film = std::ranges::find(layout->widgets, "MOVIE", &formats::UilWidget::kind);
    if (film == layout->widgets.end()) return;
    // A film that the player asked to see again plays even when films are switched off.
    const bool force = name.starts_with("MVE_REPLAYINTRO");
    // Copied because the film is part of the layout, while the commands may have to wait until it
    // has played.
    std::vector<std::string> commands = film->commands();
    if (movies && movies->play(film->name, 0, force)) {
        // The page's commands are held back; drawPages runs them once the film is over.
        moviePage_ = name;
        movieCommands_ = std::move(commands);
        return;
    }
    // Counts nested calls, as jump and run call each other while films do not play. At the limit
    // the current page simply stays on the stack.
    if (jumps_ >= kMostJumps) {
        SDL_Log("Page %s: its films lead to each other without end", name.c_str());
        return;
    }
    // Such a page has no buttons: all that stands before the way on has to happen too.
    ++jumps_;
    // run stops as soon as navigated is set, so it must be false for more than the first command
    // to happen. It is set again afterwards to stop the outer list.
    navigated = false;
    run(name, commands);
    navigated = true;
    --jumps_;
}

// Does not enter the page below; back does that itself, and BackMenuAndJumpTo covers it with a new
// page at once.
void UilPageStack::pop() {
    if (stack.empty()) return;
    states.erase(stack.back());
    stack.pop_back();
}

void UilPageStack::back() {
    navigated = true;
    pop();
    view_.release();
    if (stack.empty())
        stackEmpty();
    else
        enterTop();
}

void UilPageStack::quitTo(const std::string& wanted) {
    // The name may refer to something that clearing the stack and states destroys, so it is copied
    // first.
    const std::string name = wanted;
    stack.clear();
    states.clear();
    jump(name);
}

// --- Commands ----------------------------------------------------------------------------------------------

void UilPageStack::run(const std::string& pageName, const std::vector<std::string>& list) {
    // A command may close the page and forget its layout.
    const std::string name = pageName;
    // word and rest point into this copy, so they stay valid when a command changes the page.
    const std::vector<std::string> commands = list;
    for (const std::string& text : commands) {
        const auto [word, rest] = splitCommand(text);
        const std::string argument(rest);
        if (word == "JumpToMenu") {
            jump(argument);
        } else if (word == "BackMenu") {
            back();
        } else if (word == "BackMenuAndJumpTo") {
            pop();
            jump(argument);
        } else if (word == "QuitAndJumpToMenu") {
            quitTo(argument);
        } else if (word == "PlaySample") {
            if (argument != "BUTTON") sounds.push_back({argument, false}); // every button has that one
        } else {
            command(name, word, argument);
        }
        // What follows a change of page is dropped: after "BackMenu", a later "PlaySample" in the
        // same list does not run.
        if (navigated) return;
    }
}

void UilPageStack::press(const std::string& name, const std::string& button) {
    if (const formats::UilWidget* found = buttonOf(page(name), button)) run(name, found->commands());
}

std::string UilPageStack::firstUsable(const std::string& name, std::span<const char* const> names) {
    const formats::UilPage* layout = page(name);
    if (!layout) return {};
    UilOverrides changes;
    // The overrides are worked out anew, so a button that is hidden or disabled at this moment is
    // passed over for the next name.
    overrides(name, changes);
    for (const char* button : names)
        if (buttonOf(layout, button) && !changes.hidden.contains(button) &&
            !changes.disabled.contains(button))
            return button;
    return {};
}

std::string UilPageStack::escapeButton(const std::string& name) {
    return firstUsable(name, kEscapeButtons);
}

std::string UilPageStack::enterButton(const std::string& name) {
    const formats::UilPage* layout = page(name);
    if (!layout) return {};
    // Buttons with the command "EnterActions" come before the usual names. The pointers refer to
    // strings in the layout, which must stay alive until firstUsable returns.
    std::vector<const char*> names;
    for (const formats::UilWidget& widget : layout->widgets)
        if (widget.kind == "BUTTON" && std::ranges::contains(widget.commands(), "EnterActions"))
            names.push_back(widget.name.c_str());
    names.insert(names.end(), kEnterButtons.begin(), kEnterButtons.end());
    return firstUsable(name, names);
}

int UilPageStack::selectedRow(const std::string& name, const std::string& list, std::size_t count) {
    const int row = states[name].lists[list].selected;
    // The selection may be older than the list: with 3 rows, a stored row 3 gives -1.
    return row >= 0 && static_cast<std::size_t>(row) < count ? row : -1;
}

// --- Layouts -----------------------------------------------------------------------------------------------

std::string UilPageStack::pageFile(const std::string& name) const {
    return originalUi.menuFile(name);
}

const formats::UilPage* UilPageStack::page(const std::string& name) {
    // Lookups have to go through here, or "OPTIONS" would lack the added switches.
    return name == "OPTIONS" ? buildOptions() : originalUi.page(pageFile(name));
}

std::vector<std::string> UilPageStack::wrapLines(std::string_view text, float width) const {
    std::vector<std::string> lines;
    // The <= gives a final line break its empty line: "a\n" becomes "a" and "".
    for (std::size_t from = 0; from <= text.size();) {
        const std::size_t end = std::min(text.find('\n', from), text.size());
        std::vector<std::string> paragraph = wrapText(ui, text.substr(from, end - from), width);
        if (paragraph.empty()) paragraph.emplace_back();
        for (std::string& line : paragraph) {
            // The path of a file has no blanks; it goes on after one of its folders.
            while (ui.textWidth(line, 1) > width) {
                // Looks for the last slash up to which the line fits. With room for 11 letters of
                // equal width, "data/maps/long.map" becomes "data/maps/" and "long.map".
                std::size_t folder = line.rfind('/');
                while (folder != line.npos && folder > 0 &&
                       ui.textWidth(line.substr(0, folder + 1), 1) > width)
                    folder = line.rfind('/', folder - 1);
                // With no usable slash, or only one at the very end, the line stays too wide;
                // going on would cut nothing or leave an empty rest.
                if (folder == line.npos || folder == 0 || folder + 1 == line.size()) break;
                lines.push_back(line.substr(0, folder + 1));
                line.erase(0, folder + 1);
            }
            lines.push_back(std::move(line));
        }
        from = end + 1;
    }
    return lines;
}

// --- The frame ---------------------------------------------------------------------------------------------

void UilPageStack::drawPages(const UiStage& stage) {
    navigated = false;
    if (!moviePage_.empty() && (!movies || !movies->playing())) {
        // Both members are emptied before running, because the commands may start another film
        // that fills them again.
        const std::string name = std::exchange(moviePage_, {});
        run(name, std::exchange(movieCommands_, {}));
    }
    if (stack.empty()) return stopTextInput();

    // If the middle one of three pages has a background and the top one has not, lowest is 1 and
    // the bottom page is not drawn.
    std::size_t lowest = stack.size() - 1;
    while (lowest > 0 && !covers(page(stack[lowest]))) --lowest;
    // A copy, since input on the top page can change the stack during the loop.
    const std::vector<std::string> names(stack.begin() + static_cast<std::ptrdiff_t>(lowest), stack.end());
    for (const std::string& name : names) {
        const bool top = &name == &names.back();
        const formats::UilPage* layout = page(name);
        if (layout && top) {
            drawTop(name, *layout, stage);
        } else if (layout) {
            UilOverrides changes;
            overrides(name, changes);
            changes.passive = true;
            // Lower pages use a temporary view, so what view_ holds for the top page is not
            // disturbed.
            UilView().draw(originalUi, ui, *layout, stage, changes, &states[name]);
            drawExtra(name, stage, false);
        } else if (top) {
            const std::string text = "Missing page " + pageFile(name) + ".uil (Esc: back)";
            UilView::text(ui, stage, text, 20, 20, kMissingPage);
            // A page without a layout has no buttons, so Escape or a tap is the way out.
            if (std::exchange(ui.back, false) || ui.tapped()) back();
        }
    }
    if (stack.empty()) stopTextInput();
}

void UilPageStack::drawTop(const std::string& name, const formats::UilPage& layout, const UiStage& stage) {
    UilOverrides changes;
    overrides(name, changes);
    std::string button = view_.draw(originalUi, ui, layout, stage, changes, &states[name]);
    const bool read = ui.hasStood({}, name);
    const UilEvents events = view_.events;
    drawExtra(name, stage, true);
    // Once drawExtra has changed the page, the button and events belong to a page that may be
    // gone.
    if (navigated) return;

    const bool typing = !states[name].focus.empty();
    if (!typing) stopTextInput();
    if (typing)
        typeInto(SDL_GetRenderWindow(renderer), view_.typingAt,
                 !std::exchange(textInput_, true) || view_.typingAsked);

    // Events are applied before the button's commands, so those already work with the new values.
    if (!events.toggled.empty() || !events.valueChanged.empty() || !events.rowSelected.empty() ||
        !events.rowActivated.empty() || !events.textChanged.empty())
        widgetEvent(name, events, states[name]);
    if (navigated) return;
    if (button.empty()) {
        // Keys count only if no button was pressed in this frame. The key is used up even when the
        // page has no button for it.
        if (std::exchange(ui.activate, false))
            button = enterButton(name);
        else if (std::exchange(ui.back, false))
            button = escapeButton(name);
        ui.activations += !button.empty();
    }
    const bool loses = button.starts_with("yes") || button == "exit"; // a game, or the program
    // Buttons such as "yesDelete" or "exit" are ignored until hasStood reports true for this page,
    // so a hasty key or click cannot set them off.
    if (!button.empty() && (read || !loses)) press(name, button);
}

} // namespace vyr::platform
