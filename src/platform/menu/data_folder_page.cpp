// The folder with the older game's data: where it is, where it was looked for, and the choice of another.
#include "platform/base/user_folders.h"
#include "platform/data/language.h"
#include "platform/downloads/addresses.h"
#include "platform/menu/imports.h"
#include "platform/menu/menu.h"
#include "platform/sound/movies.h"
#include "switches/switches.h"

#include <SDL3/SDL_error.h>
#include <SDL3/SDL_log.h>
#include <SDL3/SDL_misc.h>
#include <SDL3/SDL_timer.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <filesystem>
#include <initializer_list>
#include <utility>

namespace vyr::platform {

using render::tr;
using render::trf;

// Draws the page where the player picks the game's data, follows an import, and adds films or a
// translation. It also opens the folder for settings and saves through a percent-encoded file URL.
// DataFolderPage is a column whose y moves down with each part; the same code runs with drawing
// off to measure and with drawing on to show. Clicks become requests to Imports, and what comes of
// them is passed out through the MenuResult given to takePicks and poll. While an import runs, its
// progress replaces the rest of the page.
std::string fileUrl(std::string_view path) {
    static constexpr char kDigits[] = "0123456789ABCDEF";
    std::string url = "file://";
    if (!path.empty() && path.front() != '/') url += '/';
    for (const char c : path) {
        // Where char is signed, bytes above 127 are negative and the shift below would give a
        // negative index into kDigits. As unsigned, byte 0xC3 gives "%C3" and a space gives "%20".
        const auto byte = static_cast<unsigned char>(c);
        if ((c >= '0' && c <= '9') || (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z') ||
            std::string_view("-./:_~").contains(c)) {
            url += c;
        } else {
            url += '%';
            url += kDigits[byte >> 4];
            url += kDigits[byte & 15];
        }
    }
    return url;
}

// Returns false when there is no user folder or SDL can't open the URL; the second case is also
// logged with SDL's reason.
bool openUserDataFolder() {
    const std::string folder = prefPath();
    if (folder.empty()) return false;
    const std::string url = fileUrl(folder);
    SDL_Log("Opening the data folder: %s", url.c_str());
    const bool opened = SDL_OpenURL(url.c_str());
    if (!opened) SDL_Log("Could not open %s: %s", url.c_str(), SDL_GetError());
    return opened;
}

// The page from top to bottom: each part is drawn below the one before, or only measured.
class DataFolderPage {
public:
    DataFolderPage(Ui& to, float w, float scale, float phonePixels)
        : ui(to), width(w), s(scale), buttonWidth(280 * s), buttonHeight(18 * s + 8) {
        // Zero stands for a page that isn't on a phone and keeps the sizes from the initialisers:
        // at scale 1 buttons are 280 by 26 pixels. They are computed from s, so s has to stay
        // declared before them.
        if (phonePixels <= 0) return;
        buttonHeight = std::max(std::round(48 * phonePixels), buttonHeight);
        buttonWidth = std::min(std::max(std::round(320 * phonePixels), buttonWidth), 0.6f * w);
    }

    // Text that is too long is shortened rather than wrapped, so a line has the same height
    // whatever it says. y moves even with drawing off, which is what makes measuring work. The gap
    // is in units of s, the margin in pixels.
    void line(std::string_view text, Colour colour, float gap, float margin = 80) {
        if (draw) ui.text(ui.ellipsize(text, width - margin, s), width / 2, y, colour, s, Align::Centre);
        y += ui.textHeight(s) + gap * s;
    }

    struct Button {
        const char* label;
        ButtonStyle style = ButtonStyle::Normal;
        bool enabled = true;
    };
    // Side by side over the page's width. Returns the one that was clicked, or -1.
    int row(std::initializer_list<Button> buttons) {
        // A row fills the width of two standard buttons and their gap, however many buttons it
        // holds. At scale 1 on a desktop that is 576 pixels: two buttons get 280 each, three get
        // about 181.
        const float gap = 16 * s, all = 2 * buttonWidth + gap;
        const auto count = static_cast<float>(buttons.size());
        const float each = (all - gap * (count - 1)) / count;
        float x = (width - all) / 2;
        int clicked = -1, i = 0;
        for (const Button& button : buttons) {
            // An empty label draws nothing but keeps its place, so a button can be put under a
            // certain column of the row above. With drawing off no button is asked, and the result
            // stays -1.
            if (draw && *button.label &&
                ui.button({x, y, each, buttonHeight}, tr(button.label), button.style, button.enabled))
                clicked = i;
            x += each + gap;
            i++;
        }
        y += buttonHeight + 10 * s;
        return clicked;
    }

    // Unlike row, this takes a label that is already translated, because it may contain a file
    // name. It is as wide as a whole row.
    bool wideButton(const std::string& label) {
        const float all = 2 * buttonWidth + 16 * s;
        const bool clicked =
            draw && ui.button({(width - all) / 2, y, all, buttonHeight}, label, ButtonStyle::Emphasised);
        y += buttonHeight + 10 * s;
        return clicked;
    }

    Ui& ui;
    // y is the top of the next part; callers also move it directly to add or take away space.
    float width, s, buttonWidth, buttonHeight, y = 0; // pixels
    // When false, y advances as usual but nothing is drawn and no click is reported.
    bool draw = true;
};

// Tells which parts of a translation are there. With a text and a movies folder the list reads
// "text, movies"; a root with none of the three reads "nothing usable". If the folder wasn't
// chosen in the settings, "(found)" follows its path.
static std::string translationLine(bool chosen) {
    const formats::lang::Sources& sources = languageSources();
    const formats::lang::Translation& files = sources.translation;
    if (files.root.empty()) return tr("Translation folder: none");
    std::string found;
    for (const auto& [path, name] : {std::pair{&files.textDir, "text"}, std::pair{&files.voicesDir, "voices"},
                                     std::pair{&files.moviesDir, "movies"}})
        if (!path->empty()) found += (found.empty() ? "" : ", ") + std::string(tr(name));
    return std::string(tr("Translation folder:")) + " " + files.root +
           (chosen ? "" : std::string(" ") + tr("(found)")) + "  - " +
           (found.empty() ? tr("nothing usable") : found);
}

static void drawImport(DataFolderPage& column, Imports& imports) {
    const Imports::Running import = imports.state();
    Ui& ui = column.ui;
    const float s = column.s, lineHeight = ui.textHeight(s);
    column.line(trs("Unpacking %s", import.source), theme::kText, 14);
    const SDL_FRect bar{column.width / 2 - 220 * s, column.y, 440 * s, 14 * s};
    ui.fill(bar, 0xa0000000);
    ui.fill({bar.x, bar.y, bar.w * import.progress, bar.h}, theme::kAccent);
    ui.outline(bar, theme::kEdge);
    // The bar is 14 units high, so this leaves 10 below it.
    column.y += 24 * s;
    // Adding 0.5 before the cast rounds to the nearest percent: a progress of 0.426 shows as 43,
    // not 42.
    column.line(trf("%d%%   %d / %d files", static_cast<int>(import.progress * 100 + 0.5f), import.filesDone,
                    import.filesTotal),
                theme::kDim, 6);
    column.line(import.currentFile, theme::kDim, 20);
    const SDL_FRect button{(column.width - column.buttonWidth) / 2, column.y + lineHeight - 10 * s,
                           column.buttonWidth, column.buttonHeight};
    // Going back during an import cancels it instead of leaving the page. The single | clears
    // ui_.back even when the button was clicked, and the button is disabled once cancelling has
    // begun.
    if (ui.button(button, tr(import.cancelling ? "Cancelling..." : "Cancel"), ButtonStyle::Normal,
                  !import.cancelling, 1, "import") |
        std::exchange(ui.back, false))
        imports.cancel();
}

// Without data the page watches for a downloaded installer from the start. With data it does so
// only after the edition's page was opened from here, or when the switch is set.
bool Menu::watchesDownloads() const {
    return dataDir_.empty() || imports_->watchDownloads || switchValue("VYR_DOWNLOADS_DIR");
}

// Data from the community edition, a folder, an installer or the older game's disc.
void Menu::dataSources(DataFolderPage& column) {
    const bool loaded = !dataDir_.empty();
    if (!loaded) column.y += 10 * column.s;
    const auto emphasised = ButtonStyle::Emphasised;
    // The case numbers are the positions of the buttons in this list, so a change of order must be
    // made in both.
    switch (column.row({{"Get the free Fenwright Edition", loaded ? ButtonStyle::Normal : emphasised,
                         addresses::isChosen(addresses::kEditionPage)},
                        {"Choose folder...", emphasised},
                        {"Choose installer (.exe)...", emphasised}})) {
    case 0:
        SDL_OpenURL(addresses::kEditionPage);
        // Opening the edition's page turns the watching on, so an installer fetched from there can
        // be offered even if data is already loaded.
        imports_->watchDownloads = true;
        break;
    case 1: imports_->request(Pick::Folder); break;
    case 2: imports_->request(Pick::Installer); break;
    default: break;
    }
    // Takes back part of the 10 units that row leaves, so the next row stands 8 units below and
    // looks like part of the same group.
    column.y -= 2 * column.s;
    // Two empty labels hold the first two columns, which puts the CD button under the installer
    // button and makes its index 2.
    if (column.row({{""}, {""}, {"Original CD / ISO..."}}) == 2) imports_->request(Pick::Cd);

    if (!watchesDownloads()) return;
    const std::string found = imports_->downloads.poll(SDL_GetTicks());
    if (!found.empty()) {
        // The label shows just the file name to keep it short; start gets the full path.
        const std::string label = trs("Found: %s - Unpack", std::filesystem::path(found).filename().string());
        if (column.wideButton(label)) imports_->start(found, false);
    } else if (!imports_->downloads.folder.empty()) {
        column.line(trs("Watching %s for the downloaded installer...", imports_->downloads.folder),
                    theme::kDim, 8);
    }
}

// Films and a translation, which the data may lack.
void Menu::dataExtras(DataFolderPage& column) {
    const auto [found, total] = imports_->cutsceneCount();
    // The image that the movies object holds goes before the one in the settings. movies_ may be
    // null, so it is tested first.
    std::string disc = movies_ && !movies_->ps1Image.empty() ? movies_->ps1Image : settings_.ps1Image;
    if (disc.empty()) disc = tr("none");
    // Formats in two steps: trf fills in the numbers and turns %%s into %s, which trs then
    // replaces with the disc's name. The name is an argument and not part of a format string, so a
    // percent sign in a path does no harm.
    column.line(trs(trf("Cutscenes found: %d of %d   PS1 disc image: %%s", found, total).c_str(), disc),
                theme::kDim, 8);
    const DataFolderPage::Button get{"Get cutscenes (Fenwright page)", ButtonStyle::Emphasised,
                                     addresses::isChosen(addresses::kCutscenePage)};
    const DataFolderPage::Button choose{"PS1 disc image..."};
    const DataFolderPage::Button forget{"No PS1 disc image", ButtonStyle::Normal,
                                        !settings_.ps1Image.empty()};
    // Once all films are found, the first button is left out and 1 is added so that the other two
    // keep the numbers 1 and 2. No click then gives 0 instead of -1, so the test for the first
    // button must check the counts again.
    const int clicked = found < total ? column.row({get, choose, forget}) : column.row({choose, forget}) + 1;
    if (clicked == 0 && found < total) SDL_OpenURL(addresses::kCutscenePage);
    if (clicked == 1) imports_->request(Pick::Ps1Image);
    if (clicked == 2) {
        settings_.ps1Image.clear();
        dirty = true;
    }

    column.line(translationLine(!settings_.translationDir.empty()), theme::kDim, 8);
    const int translation =
        column.row({{"Translation folder..."},
                    {"No translation folder", ButtonStyle::Normal, !settings_.translationDir.empty()}});
    if (translation == 0) imports_->request(Pick::Translation);
    if (translation == 1) {
        settings_.translationDir.clear();
        dirty = true;
    }
}

MenuResult Menu::pageDataFolder() {
    backdrop({}, 0);
    const auto [w, h] = drawingSize();
    const bool loaded = !dataDir_.empty();
    // Uses a whole scale of at least 1. On a phone it may grow in steps of a half: a dp() of 2
    // gives 4.16, rounded to 4 and halved to 2; a dp() of 2.2 gives 4.576 and so 2.5.
    float s = std::max(std::floor(stageScale_), 1.0f);
    if (phoneUi()) s = std::max(s, std::round(2 * 13 * dp() / 12.5f) / 2);
    ui_.labelScale = s;
    DataFolderPage column(ui_, w, s, phoneUi() ? dp() : 0);
    const float titleScale = (phoneUi() ? 2.5f : 4) * s;
    column.y = 0.06f * h;
    const float top = column.y;
    if (phoneUi()) {
        const float bar = std::round(3 * dp()); // between the buttons and the window's edge
        column.y += ui_.beginScroll({0, 0, w - bar - 3, h}, dataScroll_, dataHeight_, bar);
    }
    // Keeps how far the scroll moved the column, so that it can be taken out again when the height
    // of the content is worked out.
    const float scrolled = column.y - top;
    ui_.text("TORVANA", w / 2, column.y, theme::kTitle, titleScale, Align::Centre);
    // With data the page is full: what is new takes the place of the introduction.
    const bool crowded = loaded && (!pageMessage.empty() || !imports_->info.empty() || watchesDownloads());
    column.y += ui_.textHeight(titleScale) + (phoneUi() || crowded ? 6 : 18) * s;

    MenuResult result;
    // Returns before any choice is drawn, so no second import can be started from this page
    // meanwhile. The scroll area opened above has to be closed on this path too.
    if (imports_->running()) {
        drawImport(column, *imports_);
        if (phoneUi()) ui_.endScroll();
        imports_->poll(result);
        return result;
    }

    if (!crowded)
        for (const char* text : {"This native rebuild plays with the data files of your own copy of Torvana.",
                                 "Choose the game's \"Torvana\" folder (or its \"data\" folder),",
                                 "or the Fenwright Edition installer (.exe): it is unpacked once."})
            column.line(tr(text), theme::kText, 6, 40);
    if (!loaded)
        column.line(
            tr("If you own the original CD: choose Original CD / ISO... (an .iso image or the CD itself)."),
            theme::kText, 6, 40);
    column.y += 6 * s;
    imports_->takePicks(result);
    // Trailing slashes are dropped for display, but a path that is just "/" keeps its one.
    std::string own = prefPath();
    while (own.size() > 1 && own.ends_with('/')) own.pop_back();
    // What follows the folders; returns the button clicked in its last row, or -1.
    const auto choices = [&](DataFolderPage& below) {
        below.y += 14 * s;
        // Shows each line of the message by itself. min turns "not found" into the end of the
        // text, and start then passes the size and ends the loop. For "a\nb" the pieces begin at 0
        // and 2.
        for (std::size_t start = 0; start < pageMessage.size();) {
            const std::size_t end = std::min(pageMessage.find('\n', start), pageMessage.size());
            below.line(std::string_view(pageMessage).substr(start, end - start), theme::kBad, 4);
            start = end + 1;
        }
        if (const std::string size = imports_->errorSize(); !size.empty())
            below.line(trs("File size: %s", size), theme::kDim, 10);
        // News from the imports gives way to an error message, so the two aren't shown together.
        if (pageMessage.empty() && !imports_->info.empty()) below.line(imports_->info, theme::kAccent, 10);
        dataSources(below);
        if (loaded) dataExtras(below);
        below.line(std::string(tr("Settings and saves:")) + " " + own, theme::kDim, 8);
        return below.row(
            {{"Open data folder", ButtonStyle::Normal, !own.empty()}, {loaded ? "Back" : "Quit"}});
    };
    if (loaded) {
        column.line(std::string(tr("Current data folder:")) + " " + dataDir_, theme::kDim, 4);
    } else if (!lookedIn.empty()) { // as many as there is room for
        // The copy has its own y but shares the Ui, so measuring doesn't move the real column.
        // Only drawing and clicks are off: the rest of choices still runs, including the poll for
        // downloads.
        DataFolderPage measured = column;
        measured.draw = false;
        choices(measured);
        // On a desktop the lines must fit into what the choices leave of the window; a phone can
        // scroll, so it counts the full height.
        const float line = ui_.textHeight(s) + 4 * s, room = phoneUi() ? h : h - measured.y - 2 * s;
        // One line is set aside for the heading: room for 5.6 lines gives 4 paths, and there are
        // never more than five. The max comes before the cast because converting a negative float
        // to an unsigned type is undefined.
        const auto lines = std::min<std::size_t>(
            {lookedIn.size(), 5, static_cast<std::size_t>(std::max(room / line - 1, 0.0f))});
        if (lines > 0) column.line(tr("Looked in:"), theme::kDim, 6);
        for (std::size_t i = 0; i < lines; ++i) column.line(lookedIn[i], theme::kDim, 4);
    }
    const int clicked = choices(column);
    if (phoneUi()) {
        ui_.endScroll();
        // Removes the scroll offset and adds the top margin once more for the bottom. With a top
        // of 60, 900 pixels of content and a scroll of -100, y ends at 860 and the height is 1020.
        // The next call hands it to beginScroll.
        dataHeight_ = column.y - scrolled + top;
    }
    if (clicked == 0) openUserDataFolder();
    // Index 1 is the last row's right button: Back with data loaded, Quit without. The back key
    // does the same.
    if ((clicked == 1) | std::exchange(ui_.back, false)) {
        if (loaded)
            open(MenuPage::Options);
        else
            result.action = MenuResult::Action::Quit;
    }
    return result;
}

} // namespace vyr::platform
