/*
 * Finds the folder with the older game's data and the folders that go with it. discoverDataDir()
 * offers candidates in a fixed order, normalizeDataDir() looks for a data folder at or below each,
 * and the first hit wins. Once a folder is chosen, useFoldersOf() must be told, because it sets
 * the flag by which builtinCampaignsDir() and so builtinMissionDirs() choose between the sample
 * game's campaigns and the shipped ones. Failures show as empty texts, which joined() and walk()
 * pass on unchanged.
 */
#include "platform/data/data_folder.h"

#include "formats/data/files.h"
#include "formats/data/names.h"
#include "render/shipped_files.h"
#include "render/sprites/art_pack.h"
#include "switches/switches.h"

#include <SDL3/SDL_log.h>

#include <algorithm>
#include <atomic>
#include <cstdlib>
#include <filesystem>
#include <functional>
#include <map>
#include <mutex>
#include <ranges>
#include <string_view>
#include <system_error>
#include <utility>

namespace vyr::platform {

namespace fs = std::filesystem;
namespace names = formats::names;
using formats::findFileNoCase;

namespace {

std::string joined(const std::string& folder, const char* name) {
    // Without this test an unknown folder would turn into a relative path, and the working folder
    // would be searched.
    return folder.empty() ? std::string() : (fs::path(folder) / name).string();
}

// Follows a path of several names, each without regard to case.
std::string walk(std::string folder, std::initializer_list<const char*> path) {
    for (const char* name : path) folder = folder.empty() ? folder : findFileNoCase(folder, name);
    return folder;
}

// The imports below the folder that were unpacked completely, the newest first.
std::vector<std::string> finishedImports(const std::string& root) {
    std::vector<std::pair<fs::file_time_type, std::string>> imports;
    std::error_code error;
    for (fs::directory_iterator entry(root, error), end; !error && entry != end; entry.increment(error)) {
        std::error_code unreadable;
        // The marker's own time dates the import. Without a marker this fails and the folder is
        // left out, as its unpacking did not finish.
        const auto time = fs::last_write_time(entry->path() / kExtractedMarker, unreadable);
        if (!unreadable && formats::isFolder(entry->path()))
            imports.emplace_back(time, entry->path().string());
    }
    std::ranges::sort(imports, [](const auto& a, const auto& b) {
        // Equal times fall back to the path, so the order does not depend on how the folder is
        // read.
        return a.first != b.first ? a.first > b.first : a.second < b.second;
    });
    std::vector<std::string> paths;
    for (auto& [time, path] : imports) paths.push_back(std::move(path));
    return paths;
}

} // namespace

bool isDataDir(const std::string& path) {
    // Asks for the sprites directly in the folder and for the templates inside the rules folder.
    // Upper and lower case do not matter.
    return formats::isFolder(path) && !findFileNoCase(path, names::kSprites).empty() &&
           !walk(path, {names::kRules, names::kTemplates}).empty();
}

// The whole path: what belongs to a game also lies beside its data folder.
std::string normalizeDataDir(const std::string& given) {
    std::error_code failed;
    const std::string path = fs::absolute(given, failed).lexically_normal().string();
    if (isDataDir(path)) return path;
    const char* game = names::kGameFolder;
    // The nearest place comes first. A folder that is itself a data folder has already been
    // returned, even if it contains another one.
    for (const std::string& candidate :
         {walk(path, {"data"}), walk(path, {game, "data"}), walk(path, {"game", game, "data"}),
          walk(path, {names::kPublisherFolder, game, "data"})})
        if (isDataDir(candidate)) return candidate;
    return {};
}

// The sample game's folder: as ./play names it, or installed with the program. Empty when there is none.
static std::string sampleGame() {
    const char* sample = switchValue("VYR_SAMPLE_GAME");
    return sample ? sample : render::shippedPath("share/corvane/sample").string();
}

bool isSampleGame(const std::string& dataDir) {
    std::error_code failed;
    const std::string sample = joined(sampleGame(), "data");
    // Compares the folders themselves, not their spelling, so a link or another way to write the
    // path matches too. If either is missing, the answer is false.
    return !sample.empty() && !dataDir.empty() && fs::equivalent(dataDir, sample, failed);
}

// The order is the priority: portable folder, stored setting, folders around the program, working
// folder, finished imports from the newest, and last the sample game.
static std::string searchDataDir(const std::string& settingsDir,
                                 const std::function<std::string(const std::string&)>& tried) {
    const char* game = names::kGameFolder;
    if (std::string found = tried(walk(portableDir(), {game, "data"})); !found.empty()) return found;
    // The sample game is for when there is nothing else, also for those who once stored its folder.
    if (!isSampleGame(settingsDir))
        if (std::string found = tried(settingsDir); !found.empty()) return found;
    // The five include the bundle folders skipped below. If the list begins with MacOS, Contents
    // and an .app folder, two places are left to try.
    for (const fs::path& path : render::programFolders() | std::views::take(5)) {
        const std::string name = path.filename().string();
        // Inside an application bundle the first place that counts is the folder that holds the bundle.
        if (path.extension() == ".app" || name == "Contents" || name == "Resources" || name == "MacOS")
            continue;
        if (std::string found = tried(path.string()); !found.empty()) return found;
    }
    std::error_code error;
    if (const fs::path working = fs::current_path(error); !error)
        if (std::string found = tried((working / "game" / game / "data").string()); !found.empty())
            return found;
    for (const std::string& import : finishedImports(gameDataRoot({})))
        if (std::string found = tried(walk(import, {game})); !found.empty()) return found;
    return tried(joined(sampleGame(), "data"));
}

std::string discoverDataDir(const std::string& explicitDir, const std::string& settingsDir,
                            std::vector<std::string>* examined) {
    // Records the candidate as it was offered, while the result is the data folder found at or
    // below it. Empty candidates are not recorded.
    const auto tried = [examined](const std::string& candidate) {
        if (candidate.empty()) return std::string();
        if (examined) examined->push_back(candidate);
        return normalizeDataDir(candidate);
    };
    if (!explicitDir.empty()) return tried(explicitDir);
    return searchDataDir(settingsDir, tried);
}

// Written by useFoldersOf() and read by builtinCampaignsDir(); atomic, so that these may run on
// different threads.
static std::atomic<bool> gSampleInUse = false;

void useFoldersOf(const std::string& dataDir) {
    gSampleInUse = isSampleGame(dataDir);
    render::ArtPack::setShippedDir(gSampleInUse ? joined(sampleGame(), "artpacks")
                                                : portablePath("artpacks"));
}

std::string gameDataRoot(const std::string& importRoot) {
    return importRoot.empty() ? joined(prefPath(), "GameData") : importRoot;
}

std::string appMoviesDir(const std::string& importRoot) {
    if (importRoot.empty()) return joined(prefPath(), names::kMovies);
    fs::path root(importRoot);
    // A slash at the end would make the next parent_path() return the import folder itself.
    // "/a/GameData/" and "/a/GameData" must both put the films beside GameData, in "/a".
    if (!root.has_filename()) root = root.parent_path();
    return (root.parent_path() / names::kMovies).string();
}

std::string portableMoviesDir() {
    return walk(portableDir(), {names::kMovies});
}

std::string builtinCampaignsDir() {
    // A chosen folder is final: if it is "-" or does not exist, there are no campaigns, and
    // neither the sample game's nor the shipped ones are used instead.
    if (const char* chosen = switchValue("VYR_CAMPAIGNS_DIR"); chosen && *chosen)
        return formats::isFolder(chosen) && std::string_view(chosen) != "-" ? chosen : std::string();
    if (gSampleInUse) return joined(sampleGame(), "campaigns");
    const fs::path campaigns = render::shippedPath("campaigns");
    return formats::isFolder(campaigns) ? campaigns.string() : std::string();
}

// Keeps one list for each root, so a switch to or from the sample game adds a list and leaves
// earlier references valid: a std::map does not move its elements. A list is not read again, so
// folders added later do not appear while the program runs.
const std::vector<std::string>& builtinMissionDirs() {
    static std::mutex mutex;
    static std::map<std::string, std::vector<std::string>> lists; // what was handed out stays as it is
    const std::string root = builtinCampaignsDir();
    const std::scoped_lock lock(mutex);
    // An empty root gets an entry as well, so the message about missing campaigns is logged once
    // and not at each call.
    const auto [list, isNew] = lists.try_emplace(root);
    std::vector<std::string>& found = list->second;
    if (!isNew) return found;
    std::error_code error;
    if (!root.empty())
        for (fs::directory_iterator entry(root, error), end; !error && entry != end; entry.increment(error))
            if (formats::isFolder(entry->path()) && !entry->path().filename().string().starts_with('.'))
                found.push_back(entry->path().string());
    std::ranges::sort(found);
    if (root.empty())
        SDL_Log("Built-in campaigns: no 'campaigns' folder next to the program");
    else
        SDL_Log("Built-in campaigns: %s (%zu)", root.c_str(), found.size());
    return found;
}

// This and the three functions below report no such places, so callers get empty results and need
// no case of their own for this system.
std::string documentsDir() {
    return {};
}
DocumentsScan scanDocuments() {
    return {};
}
std::vector<std::string> documentsMovieDirs() {
    return {};
}
std::vector<std::string> usualInstallDirs() {
    return {};
}

} // namespace vyr::platform
