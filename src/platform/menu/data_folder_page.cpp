// The folder with the older game's data: where it is, where it was looked for, and the choice of another.
#include "formats/data/names.h"
#include "platform/app/user_folders.h"
#include "platform/data/data_folder.h"
#include "platform/menu/menu.h"

#include <SDL3/SDL_dialog.h>
#include <SDL3/SDL_error.h>
#include <SDL3/SDL_log.h>
#include <SDL3/SDL_misc.h>

#include <algorithm>
#include <cmath>
#include <mutex>
#include <utility>

namespace vyr::platform {

using render::tr;

// What the system's dialogs answer, on threads of their own. Every open dialog holds on to it, so that an
// answer after the menu's end does no harm.
struct DialogAnswers {
    std::mutex mutex;
    std::string folder;
    std::string error;
};

std::string fileUrl(std::string_view path) {
    static constexpr char kDigits[] = "0123456789ABCDEF";
    std::string url = "file://";
    if (!path.empty() && path.front() != '/') url += '/';
    for (const char c : path) {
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

bool openUserDataFolder() {
    const std::string folder = prefPath();
    if (folder.empty()) return false;
    const std::string url = fileUrl(folder);
    SDL_Log("Opening the data folder: %s", url.c_str());
    const bool opened = SDL_OpenURL(url.c_str());
    if (!opened) SDL_Log("Could not open %s: %s", url.c_str(), SDL_GetError());
    return opened;
}

static void SDLCALL folderAnswered(void* data, const char* const* files, int) {
    const std::unique_ptr<std::shared_ptr<DialogAnswers>> held(
        static_cast<std::shared_ptr<DialogAnswers>*>(data));
    DialogAnswers& answers = **held;
    const std::scoped_lock lock(answers.mutex);
    if (!files) {
        answers.error = SDL_GetError();
        SDL_Log("Folder dialog: %s", answers.error.c_str());
    } else if (*files) { // else the player gave up
        answers.folder = *files;
    }
}

void Menu::requestFolder() {
    if (!dialogs_) dialogs_ = std::make_shared<DialogAnswers>();
    auto held = std::make_unique<std::shared_ptr<DialogAnswers>>(dialogs_);
    SDL_ShowOpenFolderDialog(folderAnswered, held.release(), window_,
                             dataDir_.empty() ? nullptr : dataDir_.c_str(), false);
}

// Turns a chosen folder into the result, or says what is wrong with it.
void Menu::takeFolder(MenuResult& result) {
    if (!dialogs_) return;
    std::string folder, error;
    {
        const std::scoped_lock lock(dialogs_->mutex);
        folder = std::exchange(dialogs_->folder, {});
        error = std::exchange(dialogs_->error, {});
    }
    if (!error.empty())
        pageMessage = trs("The system shows no folder dialog: %s", error) + "\n" +
                      tr("The game can also be started with --data FOLDER.");
    if (folder.empty()) return;
    const std::string data = normalizeDataDir(folder);
    if (data.empty()) {
        namespace names = formats::names;
        pageMessage = trs("No Torvana data found in %s", folder) + "\n" +
                      trs("Its data folder holds %s.",
                          std::string(names::kSprites) + ", " + names::kRules + "/" + names::kTemplates);
        return;
    }
    pageMessage.clear();
    result.action = MenuResult::Action::DataFolder;
    result.dataDir = data;
}

MenuResult Menu::pageDataFolder() {
    backdrop({}, 0);
    const auto [w, h] = drawingSize();
    const bool loaded = !dataDir_.empty();
    float s = std::max(std::floor(stageScale_), 1.0f);
    float buttonWidth = 280 * s, buttonHeight = 18 * s + 8;
    if (phoneUi()) {
        s = std::max(s, std::round(2 * 13 * dp() / 12.5f) / 2);
        buttonHeight = std::max(std::round(48 * dp()), 18 * s + 8);
        buttonWidth = std::min(std::max(std::round(320 * dp()), 280 * s), 0.6f * w);
    }
    ui_.labelScale = s;
    const float titleScale = (phoneUi() ? 2.5f : 4) * s;
    float y = 0.06f * h;
    const auto line = [&](std::string_view text, Colour colour, float gap) {
        ui_.text(ui_.ellipsize(text, w - 40, s), w / 2, y, colour, s, Align::Centre);
        y += ui_.textHeight(s) + gap * s;
    };
    ui_.text("TORVANA", w / 2, y, theme::kTitle, titleScale, Align::Centre);
    y += ui_.textHeight(titleScale) + (phoneUi() ? 6 : 18) * s;

    line(tr("This native rebuild plays with the data files of your own copy of Torvana."), theme::kText, 6);
    std::string choose = tr("Choose the game's \"Torvana\" folder (or its \"data\" folder),");
    if (choose.ends_with(',')) choose.back() = '.';
    line(choose, theme::kText, 12);
    if (loaded) {
        line(std::string(tr("Current data folder:")) + " " + dataDir_, theme::kDim, 4);
    } else if (!lookedIn.empty()) {
        line(tr("Looked in:"), theme::kDim, 6);
        for (std::size_t i = 0; i < std::min<std::size_t>(lookedIn.size(), 5); ++i)
            line(lookedIn[i], theme::kDim, 4);
    }

    MenuResult result;
    takeFolder(result);
    y += 14 * s;
    for (std::size_t start = 0; start < pageMessage.size();) {
        const std::size_t end = std::min(pageMessage.find('\n', start), pageMessage.size());
        line(std::string_view(pageMessage).substr(start, end - start), theme::kBad, 4);
        start = end + 1;
    }
    y += 10 * s;

    const auto button = [&](const char* label, ButtonStyle style, bool enabled) {
        const bool clicked =
            ui_.button({(w - buttonWidth) / 2, y, buttonWidth, buttonHeight}, tr(label), style, enabled);
        y += buttonHeight + 10 * s;
        return clicked;
    };
    if (button("Choose folder...", ButtonStyle::Emphasised, true)) requestFolder();
    std::string own = prefPath();
    while (own.size() > 1 && own.ends_with('/')) own.pop_back();
    y += 8 * s;
    line(std::string(tr("Settings and saves:")) + " " + own, theme::kDim, 8);
    if (button("Open data folder", ButtonStyle::Normal, !own.empty())) openUserDataFolder();
    if (button(loaded ? "Back" : "Quit", ButtonStyle::Normal, true) || std::exchange(ui_.back, false)) {
        if (loaded)
            open(MenuPage::Options);
        else
            result.action = MenuResult::Action::Quit;
    }
    return result;
}

} // namespace vyr::platform
