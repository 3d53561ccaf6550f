// What the menu's pages share to get the older game's data and extras: the system's dialogs, the import that
// runs, and how it ended.
#pragma once

#include "platform/data/download_watch.h"
#include "platform/data/import_task.h"
#include "platform/menu/menu.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <utility>

namespace vyr::platform {

// What a dialog is opened for.
enum class Pick { Folder, Installer, Cd, Translation, Ps1Image };

// A message of the program in the player's language; some end in a text that has no translation.
std::string trMessage(std::string_view text);

class Imports {
public:
    explicit Imports(Menu& menu);
    ~Imports();

    void request(Pick pick); // with the system's dialog; one at a time
    // The folder chosen last becomes the data folder, or the page's message says what is wrong with it.
    void takeFolder(MenuResult& result);
    // Everything chosen: also an installer or disc to import, a translation and a PS1 disc.
    void takePicks(MenuResult& result);

    // An earlier import is cancelled first.
    void start(const std::string& source, bool isCd);
    void poll(MenuResult& result); // once a frame while a page shows the import
    void cancel();
    void showError(const ImportResult& result);

    struct Running {
        std::string source, currentFile; // names
        float progress = 0;              // 0 to 1
        int filesDone = 0, filesTotal = 0;
        bool cancelling = false;
    };
    bool running() const { return task_ || madeUp; }
    Running state() const;
    std::optional<Running> madeUp; // for pictures: an import that does not run

    std::string errorSize() const;       // of the installer that the page's message is about, as a text
    std::pair<int, int> cutsceneCount(); // found, of all
    std::string info;                    // what went well, translated
    FenwrightDownloadWatch downloads;
    bool watchDownloads = false; // also when there is data already
    int madeUpCutscenes = -1;    // for pictures: so many are found

private:
    struct Answers;

    Menu& menu_;
    std::shared_ptr<Answers> answers_;
    std::unique_ptr<InstallerImportTask> task_;
    bool cancelling_ = false;
    std::uint64_t errorBytes_ = 0;
    std::string sizedError_;        // what the size belongs to
    std::uint64_t countedAtMs_ = 0; // 0: never
    int cutscenes_ = 0;
};

} // namespace vyr::platform
