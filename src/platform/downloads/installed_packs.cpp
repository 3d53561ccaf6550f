// What is installed, as the files tell.
#include "formats/data/files.h"
#include "formats/text/text_tools.h"
#include "formats/text/translations.h"
#include "platform/data/language.h"
#include "platform/downloads/art_pack_downloader.h"
#include "render/sprites/art_pack.h"
#include "render/sprites/pack_layout.h"
#include "render/sprites/pack_settings.h"

#include <SDL3/SDL_log.h>

#include <set>

namespace vyr::platform {

namespace fs = std::filesystem;
using render::ArtPack;

// A missing file reads as empty text, so no file and no such key both give an empty string. The
// first match wins.
static std::string valueIn(const fs::path& file, std::string_view wanted) {
    for (const auto& [key, value] : render::packSettings(formats::readText(file.string()).value_or("")))
        if (key == wanted) return value;
    return {};
}

// Pages ask again and again.
static void logOnce(const std::string& text) {
    static std::mutex mutex;
    static std::set<std::string> logged;
    const std::scoped_lock lock(mutex);
    if (logged.insert(text).second) SDL_Log("%s", text.c_str());
}

// Takes the first search folder that holds the pack, so the order of searchDirs() decides between
// copies. If none does, the user folder is examined for a pack laid out wrongly, which is reported
// in the result while installed stays false.
InstalledArtPack ArtPackDownloader::installed(const std::string& name) {
    InstalledArtPack pack;
    pack.name = name;
    for (const std::string& dir : ArtPack::searchDirs()) {
        const fs::path folder = fs::path(dir) / name;
        std::error_code ignored;
        // The main pack is known by its settings alone; an extra may have none.
        if (!formats::exists(folder / "pack.ini") &&
            (name == kRedesign || !formats::isFolder(folder) || fs::is_empty(folder, ignored)))
            continue;
        pack.installed = true;
        pack.folder = folder.string();
        pack.version = valueIn(folder / "installed.ini", "version");
        pack.sha256 = valueIn(folder / "installed.ini", "sha256");
        // A pack with no installed.ini may still give its version here, but its sha256 stays
        // empty.
        if (pack.version.empty()) pack.version = valueIn(folder / "pack.ini", "version");
        pack.hasModels = formats::isFolder(formats::findFileNoCase(folder.string(), "models"));
        return pack;
    }
    if (ArtPack::userDir().empty() || name == "ru-ai-voices") return pack;
    using render::packlayout::Status;
    const render::packlayout::Detection found = render::packlayout::detect(ArtPack::userDir(), name);
    if (found.status == Status::Loose || found.status == Status::NoContent) {
        pack.layoutProblemFolder = found.folder.string();
        pack.layoutFilesLoose = found.status == Status::Loose;
        logOnce("Art pack " + name + ": " + found.message);
    }
    return pack;
}

// Voice sets have a folder of their own. It counts as installed with a record or with voices found
// in it; without the record, version and sha256 are empty.
InstalledArtPack ArtPackDownloader::installed(const Manifest& item) {
    if (item.install != formats::kInstallVoices) return installed(item.name);
    InstalledArtPack voices;
    voices.name = item.name;
    const std::string folder = defaultAiVoicesDir();
    const fs::path record = fs::path(folder) / "installed.ini";
    if (folder.empty() || !formats::isFolder(folder) ||
        (!formats::exists(record) && formats::lang::findAiVoices(folder).empty()))
        return voices;
    voices.installed = true;
    voices.folder = folder;
    voices.version = valueIn(record, "version");
    voices.sha256 = valueIn(record, "sha256");
    return voices;
}

std::string ArtPackDownloader::installDir(const Manifest& item) {
    if (item.install == formats::kInstallVoices) return defaultAiVoicesDir();
    const std::string user = ArtPack::userDir();
    // An empty user folder must stay empty: joined to the name it would become a relative path,
    // and the pack would land in the working directory.
    return user.empty() ? user : (fs::path(user) / item.name).string();
}

// A folder without installed.ini did not come from install(), which writes that record before it
// moves a set into place. Even an empty folder counts, and installItem() and install() refuse to
// replace it.
bool ArtPackDownloader::foreignVoiceSet(const Manifest& item, const std::string& folder) {
    return item.install == formats::kInstallVoices && !folder.empty() && formats::exists(folder) &&
           !formats::exists(fs::path(folder) / "installed.ini");
}

} // namespace vyr::platform
