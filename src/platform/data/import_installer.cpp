// Importing from the installer of the game's community edition.
#include "formats/data/disc_names.h"
#include "formats/data/names.h"
#include "formats/text/text_tools.h"
#include "platform/data/data_folder.h"
#include "platform/data/import_folder.h"

#include <SDL3/SDL_log.h>

#include <algorithm>
#include <filesystem>
#include <format>
#include <string_view>
#include <system_error>

namespace vyr::platform {

namespace fs = std::filesystem;
namespace names = formats::names;
namespace nsis = formats::nsis;

// The path has to be longer than the folder's, so an entry for the bare folder does not count as
// content.
static bool holds(const nsis::Archive& installer, std::string_view folder) {
    return std::ranges::any_of(installer.files, [&](const nsis::File& file) {
        return file.path.size() > folder.size() && formats::startsWithNoCase(file.path, folder);
    });
}

// Copies the outcome of the extraction into the result and returns whether it succeeded. The
// caller supplies the text for a cancelled run, because what is left behind depends on where the
// files went.
static bool unpack(const nsis::Archive& installer, const std::string& target,
                   const nsis::ExtractOptions& options, const ImportProgress& progress, const char* cancelled,
                   ImportResult& result) {
    const nsis::ExtractResult unpacked = nsis::extract(installer, target, options, progress);
    result.files = unpacked.files;
    result.bytes = unpacked.bytes;
    // A differing checksum is only logged; whether the import goes on depends on unpacked.ok.
    if (unpacked.checksumDiffers) SDL_Log("Installer %s: the checksum differs", installer.path.c_str());
    if (unpacked.ok) return true;
    result.cancelled = unpacked.cancelled;
    result.message = unpacked.cancelled ? cancelled : unpacked.error;
    result.errorKind = static_cast<std::int32_t>(unpacked.kind);
    return false;
}

static void importGame(const nsis::Archive& installer, const std::string& root,
                       const std::string& currentDataDir, const ImportProgress& progress,
                       ImportResult& result) {
    const fs::path path(installer.path);
    std::string name = importName(path.stem().string());
    // A file name made of dots and spaces alone leaves nothing after importName, and an empty name
    // would make the root itself the import's folder.
    if (name.empty()) name = names::kEdition;
    // The name and size of the installer form the identity, so sourceBytes has to be set before
    // this function is called.
    const ImportFolder folder = importFolder(
        root, name, std::format("installer={}\nsize={}\n", path.filename().string(), result.sourceBytes));
    if (reuseImport(folder, result)) return;
    // The files must keep the game folder in their paths, because finishImport looks for that
    // folder below staging.
    if (!unpack(installer, folder.staging, {.prefix = std::string(names::kGameFolder) + "/"}, progress,
                "Cancelled", result)) {
        clearStaging(folder);
        return;
    }
    finishImport(folder, std::format("files={}\n{}\n", result.files, installer.describe()),
                 std::format("The installer did not contain a complete {} data folder", names::kGameFolder),
                 result);
    // Comes after finishImport, as the additions are put into the folder at its final place.
    if (result.ok) bringAdditions(currentDataDir, folder);
}

// Unlike importGame, this unpacks straight into the movies folder, with no staging and no marker.
// Films already written therefore stay when the run fails or is cancelled. moviesOnly is set in
// either case, so the caller can tell what kind of import was tried.
static void importMovies(const nsis::Archive& installer, const std::string& prefix, const std::string& movies,
                         const ImportProgress& progress, ImportResult& result) {
    result.moviesOnly = true;
    if (movies.empty())
        result.message = kNoImportRoot;
    else if (unpack(installer, movies, {.prefix = prefix, .stripPrefix = true}, progress,
                    "Cancelled (some movies may be incomplete)", result)) {
        result.ok = true;
        result.moviesDir = movies;
    }
}

ImportResult importInstaller(const std::string& source, const std::string& currentDataDir,
                             const std::string& importRoot, const ImportProgress& progress) {
    return timedImport(importRoot, progress, [&](ImportResult& result) {
        std::error_code unknown;
        const std::uintmax_t size = fs::file_size(source, unknown);
        if (!unknown) result.sourceBytes = size;
        nsis::Archive installer;
        try {
            installer = nsis::open(source);
        } catch (const std::exception& error) {
            // Opening can fail with exceptions of several types. Those of the archive reader bring
            // their own kind; others are reported as Io. They are caught here rather than in
            // timedImport because that one sets no errorKind.
            const auto* own = dynamic_cast<const nsis::Error*>(&error);
            result.message = std::string("Not a usable installer: ") + error.what();
            result.errorKind = static_cast<std::int32_t>(own ? own->kind : nsis::ErrorKind::Io);
            return;
        }
        SDL_Log("Installer %s: %s", source.c_str(), installer.describe().c_str());

        const std::string root = gameDataRoot(importRoot), game = names::kGameFolder;
        const std::string movies = game + "/" + names::kMovies + "/";
        if (root.empty()) {
            result.message = kNoImportRoot;
        } else if (holds(installer, game + "/data/")) {
            importGame(installer, root, currentDataDir, progress, result);
        } else if (holds(installer, movies)) {
            importMovies(installer, movies, appMoviesDir(importRoot), progress, result);
            // Films bring no data folder, so the one in use stays the current one.
            if (result.ok) result.dataDir = currentDataDir;
        } else {
            result.message = std::format("This installer contains no {} data", game);
        }
    });
}

} // namespace vyr::platform
