/*
 * Takes an import from its staging folder to its final place and saves the player's files from the
 * imports before it. timedImport holds a lock while an importer runs; that importer calls
 * reuseImport, fills the staging folder, then calls finishImport and bringAdditions. Three
 * neighbouring folders are involved: the final one, ".partial" for staging and ".old" for the
 * import being replaced. A marker file in the final folder records the source, and its beginning
 * decides whether a later run can reuse the import.
 */
#include "platform/data/import_folder.h"

#include "formats/archives/target_path.h"
#include "formats/data/files.h"
#include "formats/data/names.h"
#include "formats/text/folders.h"
#include "formats/text/ini_file.h"
#include "formats/text/text_tools.h"
#include "platform/base/folder_lock.h"
#include "platform/base/safefs.h"
#include "platform/data/catalog.h"
#include "platform/data/data_folder.h"

#include <SDL3/SDL_log.h>

#include <algorithm>
#include <array>
#include <chrono>
#include <exception>
#include <filesystem>
#include <span>
#include <string_view>
#include <system_error>
#include <thread>
#include <utility>
#include <vector>

#include <sys/stat.h>

namespace vyr::platform {

namespace fs = std::filesystem;

// Doubles as the test for completeness: the callers take an empty result to mean that the folder
// holds no usable game data.
static std::string dataDirIn(const std::string& import) {
    return normalizeDataDir(formats::findFileNoCase(import, formats::names::kGameFolder));
}

static std::string replacedFolder(const ImportFolder& folder) {
    return folder.path + ".old";
}

// The new list of skirmish maps gets the lines of those that only the older one names.
static bool keepListedMaps(const std::string& old, const std::string& import, std::string& error) {
    const auto listIn = [](const std::string& folder) {
        return formats::findFileInFolder(formats::dataSubdir(dataDirIn(folder), formats::names::kMaps),
                                         kMapList);
    };
    const std::string list = listIn(import);
    const formats::IniFile before = formats::readIni(listIn(old)), now = formats::readIni(list);
    const formats::IniPairs* maps = formats::iniSection(before, "maps");
    // With no list of maps on one of the two sides there is nothing to carry over, which counts as
    // success.
    if (!maps || !formats::iniSection(now, "maps")) return true;
    std::string lines;
    for (const auto& [map, title] : *maps)
        if (formats::iniGet(now, "maps", map).empty()) lines += map + "=" + title + "\r\n";
    if (lines.empty()) return true;
    // The missing lines are added at the end under a [maps] heading of their own, so the text that
    // is already there stays untouched.
    const std::string text = formats::readText(list).value_or("") + "\r\n[maps]\r\n" + lines;
    return writeFileAtomic(list, std::span(reinterpret_cast<const std::uint8_t*>(text.data()), text.size()),
                           error);
}

// The maps, missions, campaigns, music and films of an import: among them may be the player's own.
static std::vector<fs::path> mayBeOwn(const fs::path& import, std::error_code& failed) {
    namespace names = formats::names;
    const auto mayHoldOwn = [](const fs::path& part) {
        return std::ranges::any_of(
            std::array{names::kMaps, names::kMissions, names::kCustomCampaigns, names::kMusic,
                       names::kMovies},
            [&](const char* name) { return formats::sameNoCase(part.string(), name); });
    };
    std::vector<fs::path> files;
    std::error_code missing;
    for (fs::recursive_directory_iterator entry(import, failed), end; !failed && entry != end;
         entry.increment(failed)) {
        const fs::path file = entry->path().lexically_relative(import);
        // The folders above the file are compared one by one, so a file at any depth below "maps"
        // counts, in any case of letters. The file's own name is not looked at.
        if (entry->is_regular_file(missing) && std::ranges::any_of(file.parent_path(), mayHoldOwn))
            files.push_back(file);
    }
    // A walk that fails halfway still returns what it found; failed tells the caller that the list
    // is incomplete.
    return files;
}

// Of what an import replaces, those stay that the new one lacks.
static void removeReplaced(const ImportFolder& folder) {
    const fs::path old = replacedFolder(folder);
    std::error_code failed, missing;
    const std::vector<fs::path> files = mayBeOwn(old, failed);
    if (failed) return; // nothing there, or not to be read
    formats::TargetPaths targets(folder.path);
    std::string error;
    // A file that the new import has as well is not moved. The first failure stops the rest, and
    // the old folder is then kept, since it may still hold the sole copy of something.
    const bool kept = std::ranges::all_of(files, [&](const fs::path& file) {
        const fs::path target = targets.of(file.generic_string());
        return fs::exists(target, missing) || (safefs::ensureDir(target.parent_path(), &error) &&
                                               safefs::movePath(old / file, target, error));
    });
    if (kept && keepListedMaps(old, folder.path, error))
        safefs::removeTree(old);
    else
        SDL_Log("The older import stays in %s: %s", old.c_str(), error.c_str());
}

void bringAdditions(const std::string& usedDataDir, const ImportFolder& folder) {
    // The data folder lies two levels below the import's own folder. A folder without a marker was
    // not made by an import, so nothing is taken from it.
    const fs::path used = formats::parentFolder(formats::parentFolder(usedDataDir));
    struct stat made{}, file{};
    if (used.empty() || used == folder.path || stat((used / kExtractedMarker).c_str(), &made) != 0) return;
    // The change time is compared, not the modification time: a map copied in with an old date
    // still gets a new change time. What changed after the marker was written is taken as the
    // player's.
    const auto time = [](const struct stat& of) { return std::pair(of.st_ctim.tv_sec, of.st_ctim.tv_nsec); };
    formats::TargetPaths targets(folder.path);
    std::error_code failed;
    std::string error;
    for (const fs::path& own : mayBeOwn(used, failed)) {
        if (stat((used / own).c_str(), &file) != 0 || time(file) <= time(made)) continue;
        const fs::path target = targets.of(own.generic_string());
        // The new import's own file wins, and trouble with one file does not keep the others from
        // being brought.
        if (fs::exists(target, failed) || !safefs::ensureDir(target.parent_path(), &error)) continue;
        // A hard link takes no extra space and leaves the older import as it was. Where linking
        // fails, for example across file systems, the file is copied, and a failed copy is removed
        // again.
        fs::create_hard_link(used / own, target, failed);
        if (failed && !fs::copy_file(used / own, target, failed)) {
            SDL_Log("%s stays in the older import alone: %s", own.c_str(), failed.message().c_str());
            fs::remove(target, failed);
        }
    }
    keepListedMaps(used, folder.path, error);
}

ImportFolder importFolder(const std::string& root, const std::string& name, const std::string& identity) {
    const std::string path = (fs::path(root) / name).string();
    // Staging lies beside the final folder, so putting it into place is a move within one parent
    // folder.
    return {path, path + ".partial", identity};
}

bool reuseImport(const ImportFolder& folder, ImportResult& result) {
    clearStaging(folder);
    const std::string old = replacedFolder(folder);
    std::error_code missing;
    // Both folders exist when a run ended after the swap but before the cleaning up, so that is
    // completed now. If only ".old" exists, the run ended between the two moves, and the older
    // import goes back to its place.
    if (fs::exists(folder.path, missing))
        removeReplaced(folder);
    else if (std::string error; fs::exists(old, missing) && !safefs::movePath(old, folder.path, error))
        SDL_Log("The older import stays in %s: %s", old.c_str(), error.c_str());

    safefs::Bytes marker;
    if (!safefs::readAll(fs::path(folder.path) / kExtractedMarker, marker)) return false;
    // The marker goes on after the identity, hence the comparison of its beginning. The importers
    // end the identity with a line break, so "size=123" does not match a marker with "size=1234".
    if (!std::string_view(reinterpret_cast<const char*>(marker.data()), marker.size())
             .starts_with(folder.identity))
        return false;
    result.dataDir = dataDirIn(folder.path);
    return result.ok = result.reused = !result.dataDir.empty();
}

void clearStaging(const ImportFolder& folder) {
    safefs::removeTree(folder.staging);
}

void finishImport(const ImportFolder& folder, const std::string& markerRest, const std::string& incomplete,
                  ImportResult& result) {
    // Checked before anything is moved, so an incomplete import leaves the existing one alone.
    if (dataDirIn(folder.staging).empty()) {
        result.message = incomplete;
        clearStaging(folder);
        return;
    }
    const std::string old = replacedFolder(folder);
    std::error_code missing;
    const bool replaces = fs::exists(folder.path, missing);
    std::string error;
    if (replaces) safefs::removeTree(old);
    // The older import steps aside first, and if that fails the second move is not tried.
    if ((replaces && !safefs::movePath(folder.path, old, error)) ||
        !safefs::movePath(folder.staging, folder.path, error)) {
        result.message = "Cannot move the unpacked files into place: " + error;
        // If the final folder is missing, the first move worked and the second did not, so the
        // older import is moved back. Otherwise it never left.
        if (replaces && !fs::exists(folder.path, missing)) safefs::movePath(old, folder.path, error);
        clearStaging(folder);
        return;
    }
    const std::string marker = folder.identity + markerRest;
    // Without a marker the import can still be used, but the next run will not recognise it and
    // will unpack again.
    if (!safefs::writeRaw(fs::path(folder.path) / kExtractedMarker,
                          std::span(reinterpret_cast<const std::uint8_t*>(marker.data()), marker.size()),
                          error))
        SDL_Log("The import is not marked as complete: %s", error.c_str());
    removeReplaced(folder);
    result.dataDir = dataDirIn(folder.path);
    result.ok = !result.dataDir.empty();
    if (!result.ok) result.message = incomplete;
}

// Keeps bytes from 128 up, which make up the non-ASCII letters in UTF-8. "..My:Game. " becomes
// "My_Game". A text of dots and spaces alone comes out empty, so the caller needs a name to fall
// back on.
std::string importName(std::string text) {
    const auto stays = [](char c) {
        return (c >= '0' && c <= '9') || (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z') ||
               static_cast<unsigned char>(c) >= 128 || std::string_view(" -._()").contains(c);
    };
    std::ranges::replace_if(text, [&](char c) { return !stays(c); }, '_');
    text.erase(text.find_last_not_of(". ") + 1);
    return text.erase(0, std::min(text.find_first_not_of(". "), text.size()));
}

ImportResult timedImport(const std::string& importRoot, const ImportProgress& progress,
                         const std::function<void(ImportResult&)>& run) {
    const auto start = std::chrono::steady_clock::now();
    ImportResult result;
    try {
        FolderLock lock(gameDataRoot(importRoot));
        // Tries for the lock every 50 ms. The callback gets an empty progress meanwhile, so the
        // user can cancel while another import is still running.
        while (!result.cancelled && !lock.take()) {
            std::this_thread::sleep_for(std::chrono::milliseconds(50));
            result.cancelled = progress && !progress({});
        }
        if (result.cancelled)
            result.message = "Cancelled";
        else
            run(result);
    } catch (const std::exception& error) {
        // Importers may throw at any point; it ends here as a message in the result. Fields set
        // before the throw, such as cancelled, are kept.
        result.ok = false;
        result.message = error.what();
    }
    // The time spent waiting for the lock is included.
    result.seconds = std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
    return result;
}

} // namespace vyr::platform
