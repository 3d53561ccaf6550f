/*
 * Lets the player choose files and folders in SDL's dialogs and turns them into a data folder, an
 * import or a changed setting. request() opens a dialog, and its callback leaves the path or the
 * error in Answers under a mutex, where takeFolder() or takePicks() collects it later. An
 * installer or CD goes on to start(), after which poll() has to be called until the task is done;
 * it then hands over the data folder or sets a message. cancel() only asks the task to stop, so
 * its end also arrives through poll().
 */
#include "platform/menu/imports.h"

#include "formats/data/names.h"
#include "formats/text/translations.h"
#include "platform/data/data_folder.h"
#include "platform/data/language.h"
#include "platform/downloads/art_pack_downloader.h"
#include "platform/sound/movies.h"

#include <SDL3/SDL_dialog.h>
#include <SDL3/SDL_error.h>
#include <SDL3/SDL_log.h>
#include <SDL3/SDL_timer.h>

#include <algorithm>
#include <array>
#include <filesystem>
#include <map>
#include <mutex>

namespace vyr::platform {

using render::tr;
using render::trf;

// What stands in a message in place of each "%s" of its format; nothing when it was not made with that one.
static std::vector<std::string_view> valuesOf(std::string_view format, std::string_view text) {
    // Takes the fixed text before each "%s" off both sides, then reads the value up to the next
    // fixed text. For "download incomplete (%s of %s)" and "download incomplete (3 MB of 9 MB)"
    // the first value ends at " of " and the second before ")", which gives "3 MB" and "9 MB".
    std::vector<std::string_view> values;
    for (std::size_t place = 0; (place = format.find("%s")) != format.npos;) {
        if (!text.starts_with(format.substr(0, place))) return {};
        text.remove_prefix(place);
        format.remove_prefix(place + 2);
        const std::string_view after = format.substr(0, format.find("%s"));
        // The last value is measured from the end of the text. A search would find an empty ending
        // at once and make the value empty, and would stop too early at a value that contains the
        // ending itself. A text shorter than the ending gives 0 here and fails the last
        // comparison.
        const std::size_t end = after.size() == format.size()
                                    ? text.size() - std::min(text.size(), after.size())
                                    : text.find(after);
        if (end == text.npos) return {};
        values.push_back(text.substr(0, end));
        text.remove_prefix(end);
    }
    return text == format ? values : std::vector<std::string_view>();
}

// Tries the whole text first, then the known formats, and returns the text untranslated if none
// fits. The values put back into a format stay as they were.
std::string trMessage(std::string_view text) {
    const std::string whole = uiUtf8(text);
    // A translation equal to the text counts as none, so the formats still get their turn.
    if (const std::string translated = tr(whole.c_str()); translated != whole) return translated;
    for (const char* format :
         {"Not a usable installer: %s", "Not a usable Torvana CD: %s",
          "Cannot move the unpacked files into place: %s", "Cannot unpack the CD: %s",
          "GitHub's request limit reached - try again later (HTTP %s)", "download incomplete (%s of %s)",
          "not enough free disk space (needs about %s)", "this art pack needs Corvane %s or newer",
          "cannot write %s (disk full?)", "bad manifest: %s", "bad release info: %s",
          "cannot read the pack: %s", "unpacking failed: %s"}) {
        // These are views into whole, which therefore must not change while they are in use.
        const std::vector<std::string_view> values = valuesOf(format, whole);
        if (values.empty()) continue;
        std::string translated = tr(format);
        std::size_t place = 0;
        for (const std::string_view value : values) {
            // The search goes on behind the value just put in, so a "%s" within a file name is not
            // filled. A translated format must have as many "%s" as the English one, in the same
            // order.
            place = translated.find("%s", place);
            translated.replace(place, 2, value);
            place += value.size();
        }
        return translated;
    }
    return whole;
}

// --- The system's dialogs ----------------------------------------------------------------------------------

// They answer on threads of their own. Every open dialog holds on to this, so that an answer after the menu's
// end does no harm.
struct Imports::Answers {
    // Guards all the fields below, which the dialog's thread and the menu both use.
    std::mutex mutex;
    bool open = false;
    Pick pick = Pick::Folder; // of the open dialog
    std::map<Pick, std::string> picked;
    std::string error;
    // Owns the texts that filters points to, as both must last until the dialog has answered. Two
    // places are enough for the longest list in request().
    std::array<std::string, 2> filterNames;
    std::array<SDL_DialogFileFilter, 2> filters;

    static void SDLCALL answered(void* data, const char* const* files, int) {
        // Takes over the pointer that request() released and frees it at the end. It is declared
        // before the lock, so the mutex is unlocked before the last owner can destroy it.
        const std::unique_ptr<std::shared_ptr<Answers>> held(static_cast<std::shared_ptr<Answers>*>(data));
        Answers& answers = **held;
        const std::scoped_lock lock(answers.mutex);
        answers.open = false;
        // SDL passes null for a failure and an empty list for a cancelled dialog. The error has to
        // be fetched here, because SDL keeps it for each thread separately.
        if (!files) {
            answers.error = SDL_GetError();
            SDL_Log("File dialog failed: %s", answers.error.c_str());
        } else if (*files) { // else the player gave up
            // A newer answer of the same kind replaces one that was not collected yet.
            answers.picked[answers.pick] = *files;
        }
    }
};

Imports::Imports(Menu& menu) : menu_(menu), answers_(std::make_shared<Answers>()) {}
Imports::~Imports() = default;

void Imports::request(Pick pick) {
    struct Filter {
        const char *name, *pattern;
    };
    // A pick without an entry here, Folder or Translation, keeps count at 0 and gets the folder
    // dialog.
    static const std::map<Pick, std::vector<Filter>> kFilters{
        {Pick::Installer, {{"Fenwright installer (*.exe)", "exe"}}},
        {Pick::Cd,
         {{"Torvana CD image (*.iso, *.cue, *.bin)", "iso;cue;bin;img"}, {"SETUP.EXE on the CD", "exe"}}},
        {Pick::Ps1Image, {{"PS1 disc image (*.cue, *.bin)", "cue;bin"}}}};
    const auto filters = kFilters.find(pick);
    int count = 0;
    {
        const std::scoped_lock lock(answers_->mutex);
        // A request while a dialog is open is dropped. It would otherwise change the pick and the
        // filter texts that the open dialog still uses.
        if (std::exchange(answers_->open, true)) return;
        answers_->pick = pick;
        if (filters != kFilters.end())
            for (const Filter& filter : filters->second) {
                const auto i = static_cast<std::size_t>(count++);
                answers_->filterNames[i] = tr(filter.name);
                answers_->filters[i] = {answers_->filterNames[i].c_str(), filter.pattern};
            }
    }
    // The callback gets a shared pointer of its own on the heap. The mutex is already free here,
    // so an answer that comes during the call can lock it.
    auto held = std::make_unique<std::shared_ptr<Answers>>(answers_);
    if (count > 0)
        SDL_ShowOpenFileDialog(Answers::answered, held.release(), menu_.window_, answers_->filters.data(),
                               count, nullptr, false);
    else
        SDL_ShowOpenFolderDialog(Answers::answered, held.release(), menu_.window_, nullptr, false);
}

void Imports::takeFolder(MenuResult& result) {
    std::string folder, error;
    {
        const std::scoped_lock lock(answers_->mutex);
        // Emptied as it is read, so each answer is dealt with once. Picks of other kinds stay for
        // takePicks().
        folder = std::exchange(answers_->picked[Pick::Folder], {});
        error = std::exchange(answers_->error, {});
    }
    if (!error.empty())
        menu_.pageMessage = trs("The system shows no folder dialog: %s", error) + "\n" +
                            tr("The game can also be started with --data FOLDER.");
    if (folder.empty()) return;
    // A folder with usable data goes to the caller as an action. On the data folder page one that
    // holds a CD's files is imported instead, and anything else gets a message saying what was
    // expected.
    if (const std::string data = normalizeDataDir(folder); !data.empty()) {
        menu_.pageMessage.clear();
        result.action = MenuResult::Action::DataFolder;
        result.dataDir = data;
    } else if (menu_.page == MenuPage::DataDir && isCdSource(folder)) {
        start(folder, true);
    } else {
        namespace names = formats::names;
        menu_.pageMessage = trs("No Torvana data found in %s", folder) + "\n" +
                            trs("Its data folder holds %s.", std::string(names::kSprites) + ", " +
                                                                 names::kRules + "/" + names::kTemplates);
    }
}

void Imports::takePicks(MenuResult& result) {
    // Goes first, as it also collects the error, which is shared by dialogs of every kind.
    takeFolder(result);
    std::map<Pick, std::string> picked;
    {
        const std::scoped_lock lock(answers_->mutex);
        // Takes everything out in one step, so the slow checks of folders and discs below run
        // without the lock.
        picked.swap(answers_->picked);
    }
    // If both are waiting, the CD's import replaces the installer's, since start() ends an earlier
    // one.
    if (const std::string& source = picked[Pick::Installer]; !source.empty()) start(source, false);
    if (const std::string& source = picked[Pick::Cd]; !source.empty()) start(source, true);
    const auto accept = [&](std::string& setting, const std::string& value, const char* text) {
        setting = value;
        menu_.dirty = true;
        menu_.pageMessage.clear();
        info = tr(text);
    };
    if (const std::string& folder = picked[Pick::Translation]; !folder.empty()) {
        const formats::lang::Translation found = formats::lang::scanTranslation(folder);
        // One of the three kinds is enough for the folder to be accepted.
        if (found.textDir.empty() && found.voicesDir.empty() && found.moviesDir.empty())
            menu_.pageMessage = trs("No translation text, voices or movies found in %s", folder);
        else
            accept(menu_.settings_.translationDir, folder, "Translation folder set");
    }
    if (const std::string& image = picked[Pick::Ps1Image]; !image.empty()) {
        // An empty text means that the image can be used. A refused image leaves the setting
        // unchanged.
        if (const std::string error = Movies::checkPs1Image(image); !error.empty())
            menu_.pageMessage = trMessage(error);
        else
            accept(menu_.settings_.ps1Image, image,
                   ps1DiscIsRussian(image)
                       ? "Russian PS1 disc image set: voices and cutscenes for \"Russian (PS1)\""
                       : "PS1 disc image set: its movies fill in for missing PC cutscenes");
    }
}

// --- The import --------------------------------------------------------------------------------------------

void Imports::start(const std::string& source, bool isCd) {
    menu_.pageMessage.clear();
    info.clear();
    cancelling_ = false;
    task_.reset(); // it cleans up after itself, and must not do so to the new one
    task_ = std::make_unique<InstallerImportTask>(source, menu_.dataDir_, menu_.gameDataRoot, isCd);
}

void Imports::cancel() {
    if (!task_) return;
    // The task stays until poll() sees it done. Until then state() reports it as cancelling.
    task_->cancel = true;
    cancelling_ = true;
}

void Imports::poll(MenuResult& result) {
    if (!task_ || !task_->done) return;
    // Copied because the result belongs to the task, which is destroyed next.
    const ImportResult ended = task_->result;
    task_.reset();
    cancelling_ = false;
    // Makes cutsceneCount() count anew at its next call, since the import may have added films.
    countedAtMs_ = 0;
    if (!ended.ok) {
        showError(ended);
        return;
    }
    menu_.pageMessage.clear();
    if (ended.moviesOnly) {
        // Filled in two steps: with 12 files trf turns "%%s" into "%s" and gives "Added 12
        // cutscene files to %s", then trs puts in the folder. The data folder stays the same, so
        // there is no action.
        info = trs(trf("Added %d cutscene files to %%s", static_cast<int>(ended.files)).c_str(),
                   ended.moviesDir);
        return;
    }
    info.clear();
    SDL_Log("Game data %s: %s", ended.reused ? "reused" : "unpacked", ended.dataDir.c_str());
    result.action = MenuResult::Action::DataFolder;
    result.dataDir = ended.dataDir;
}

void Imports::showError(const ImportResult& result) {
    using formats::nsis::ErrorKind;
    // A cancelled import counts as no kind of error, so the player reads its own message and not
    // that the file is damaged.
    const ErrorKind kind = result.cancelled ? ErrorKind::None : static_cast<ErrorKind>(result.errorKind);
    SDL_Log("Import failed: %s", result.message.c_str());
    errorBytes_ = 0;
    if (kind == ErrorKind::Corrupt || kind == ErrorKind::Truncated)
        menu_.pageMessage = tr("The installer file looks damaged or incomplete. Please download it again.");
    else if (kind == ErrorKind::NotInstaller)
        menu_.pageMessage = tr("This file is not the Torvana Fenwright Edition installer.");
    else
        menu_.pageMessage = trMessage(result.message);
    // Only these kinds are about the source file itself, where its size helps to recognise an
    // incomplete download.
    if (kind == ErrorKind::Corrupt || kind == ErrorKind::Truncated || kind == ErrorKind::NotInstaller)
        errorBytes_ = result.sourceBytes;
    // errorSize() compares the page's message with this copy, so the size disappears by itself
    // once another message takes its place.
    sizedError_ = menu_.pageMessage;
}

std::string Imports::errorSize() const {
    return errorBytes_ > 0 && menu_.pageMessage == sizedError_ ? shownBytes(errorBytes_) : std::string();
}

Imports::Running Imports::state() const {
    // A real import goes before the made-up one.
    if (!task_) return madeUp.value_or(Running{});
    return {std::filesystem::path(task_->source).filename().string(),
            task_->currentFile(),
            std::clamp(task_->progress.load(), 0.0f, 1.0f),
            static_cast<int>(task_->filesDone),
            static_cast<int>(task_->filesTotal),
            cancelling_};
}

std::pair<int, int> Imports::cutsceneCount() {
    const auto& all = Movies::gallery();
    const int total = static_cast<int>(all.size());
    // From 0 up the made-up number is used, but never more than there are films.
    if (madeUpCutscenes >= 0) return {std::min(madeUpCutscenes, total), total};
    const std::uint64_t now = SDL_GetTicks();
    // A count is kept for two seconds, so a page that asks in each frame does not look up every
    // film each time.
    if (countedAtMs_ == 0 || now - countedAtMs_ > 2000) {
        cutscenes_ = 0;
        if (menu_.movies_ && !menu_.dataDir_.empty())
            cutscenes_ = static_cast<int>(std::ranges::count_if(all, [&](const Movies::Entry& film) {
                return menu_.movies_->available(film.name, film.house);
            }));
        countedAtMs_ = now;
    }
    return {cutscenes_, total};
}

} // namespace vyr::platform
