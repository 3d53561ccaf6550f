// Where art packs lie, and what the installed ones are. Pages ask every frame, so answers are remembered
// until packs change.
#include "formats/data/files.h"
#include "formats/text/text_tools.h"
#include "render/shipped_files.h"
#include "render/sprites/art_pack.h"
#include "render/sprites/pack_layout.h"
#include "render/sprites/pack_settings.h"

#include <SDL3/SDL_timer.h>

#include <algorithm>
#include <atomic>
#include <filesystem>
#include <mutex>
#include <unordered_map>

namespace vyr::render {

namespace fs = std::filesystem;

// Three folder settings lead to one ordered list of search folders, and the functions that list
// packs scan those folders for subfolders holding a pack.ini. The settings are copied out under
// their mutex, so the disk is not read while it is held. A changed setting or invalidate() raises
// the generation number, which tells holders of older answers to ask again.
static std::mutex gFoldersMutex; // of the next three
static std::string gUserDir, gShippedDir, gExclusiveDir;
static std::atomic<std::int32_t> gGeneration = 0;
static std::mutex gRedesignMutex;
static std::unordered_map<std::string, bool> gRedesigns; // by art choice

static void setFolder(std::string& folder, const std::string& dir) {
    {
        const std::scoped_lock lock(gFoldersMutex);
        // Setting the same folder again keeps the generation, so open packs stay current and
        // remembered answers survive.
        if (folder == dir) return;
        folder = dir;
    }
    // This must come after the lock is released. isRedesign() holds gRedesignMutex while
    // searchDirs() takes gFoldersMutex, so taking them here in the opposite order could deadlock.
    ArtPack::invalidate();
}
void ArtPack::setUserDir(const std::string& dir) {
    setFolder(gUserDir, dir);
}
void ArtPack::setShippedDir(const std::string& dir) {
    setFolder(gShippedDir, dir);
}
void ArtPack::setExclusiveDir(const std::string& dir) {
    setFolder(gExclusiveDir, dir);
}
std::string ArtPack::userDir() {
    const std::scoped_lock lock(gFoldersMutex);
    return gUserDir;
}

void ArtPack::invalidate() {
    {
        // Cleared before the number goes up, so that whoever sees the new generation cannot still
        // get an answer from before the clearing.
        const std::scoped_lock lock(gRedesignMutex);
        gRedesigns.clear();
    }
    ++gGeneration;
}
std::int32_t ArtPack::generation() {
    return gGeneration;
}

std::vector<std::string> ArtPack::searchDirs() {
    std::vector<std::string> dirs;
    const auto add = [&](const fs::path& candidate) { // each folder once, however it is reached
        std::error_code failed;
        if (candidate.empty() || !fs::is_directory(candidate, failed)) return;
        fs::path canonical = fs::weakly_canonical(candidate, failed);
        // If the path cannot be resolved, its tidied spelling still serves for finding duplicates.
        if (failed || canonical.empty()) canonical = candidate.lexically_normal();
        // A trailing separator would make one folder look like two: "/art/packs/" becomes
        // "/art/packs". A bare root has no relative part and stays as it is.
        if (!canonical.has_filename() && canonical.has_relative_path()) canonical = canonical.parent_path();
        if (!std::ranges::contains(dirs, canonical.string())) dirs.push_back(canonical.string());
    };
    std::string user, shipped, exclusive;
    {
        const std::scoped_lock lock(gFoldersMutex);
        user = gUserDir;
        shipped = gShippedDir;
        exclusive = gExclusiveDir;
    }
    // An exclusive folder that does not exist gives an empty list, not a return to the other
    // folders.
    if (!exclusive.empty()) {
        add(exclusive);
        return dirs;
    }
    if (!user.empty()) {
        add(user);
        for (const fs::path& folder : packlayout::nestedContainers(user)) add(folder);
    }
    add(shipped);
    for (const fs::path& folder : shippedFolders()) add(folder / "artpacks");
    return dirs;
}

// The names of packs that pass the test, in order, each once.
template<class Test> static std::vector<std::string> packsWith(const Test& test) {
    std::vector<std::string> names;
    for (const std::string& dir : ArtPack::searchDirs()) {
        // An unreadable folder ends its own scan only, and the next folder is still searched.
        std::error_code failed, ignored;
        for (fs::directory_iterator entry(dir, failed), end; !failed && entry != end;
             entry.increment(failed)) {
            std::string name = entry->path().filename().string();
            if (!name.starts_with('.') && fs::exists(entry->path() / "pack.ini", ignored) &&
                test(entry->path().string()))
                names.push_back(std::move(name));
        }
    }
    // unique() drops only neighbours that are equal, so a pack present in two folders needs the
    // sort to be listed once.
    std::ranges::sort(names);
    names.erase(std::ranges::unique(names).begin(), names.end());
    return names;
}

std::vector<std::string> ArtPack::available() {
    return packsWith([](const std::string&) { return true; });
}

std::string ArtPack::threeDPack(const std::string& choice) {
    static std::vector<std::string> packs;
    static std::int32_t madeFor = -1;
    static std::uint64_t madeAt = 0;
    const std::uint64_t now = SDL_GetTicks();
    // The scan is repeated for a new generation and also after more than two seconds, so a pack
    // copied in without a call to invalidate() still turns up. As madeFor starts at -1 and
    // generations at 0, the first call scans.
    if (madeFor != generation() || now - madeAt > 2000) {
        madeFor = generation();
        madeAt = now;
        packs = packsWith([](const std::string& pack) {
            const auto has = [&](const char* name) {
                std::error_code ignored;
                return fs::is_directory(formats::findFileNoCase(pack, name), ignored);
            };
            return has("models") && has("DATA");
        });
    }
    if (packs.empty()) return {};
    // With packs "a" and "b", the choice "b" gives "b", while "c" gives "a", the first in sorted
    // order.
    return std::ranges::contains(packs, choice) ? choice : packs.front();
}

// What pack.ini says last about the kind of art counts, also a comment of the program that rendered it.
static bool saysRedesign(std::string_view settings) {
    bool redesign = false;
    while (!settings.empty()) {
        const std::size_t end = std::min(settings.find('\n'), settings.size());
        const std::string line = formats::lowerCase(settings.substr(0, end));
        // The last line may lack a newline. Then end is the whole size, and the clamp keeps end +
        // 1 from going past the text.
        settings.remove_prefix(std::min(end + 1, settings.size()));
        // Tested on the whole line because packSettings() drops comments. A later "kind =
        // upscaled" still turns the answer back to false.
        if (line.contains("render_pack.py")) redesign = true;
        for (const auto& [key, value] : packSettings(line))
            if (key == "kind") redesign = value == "rendered" || value == "redesign";
    }
    return redesign;
}

bool ArtPack::isRedesign(const std::string& choice) {
    if (choice.empty() || choice == "original" || choice == "upscaled") return false;
    // Held while the file is read: invalidate() could otherwise clear the map and leave `known`
    // pointing at a removed entry.
    const std::scoped_lock lock(gRedesignMutex);
    // The false put in here also stands for a pack that is not found, and is remembered until the
    // next invalidate().
    const auto [known, isNew] = gRedesigns.try_emplace(choice, false);
    if (isNew)
        for (const std::string& dir : searchDirs()) {
            const fs::path file = fs::path(dir) / choice / "pack.ini";
            std::error_code ignored;
            if (!fs::exists(file, ignored)) continue;
            known->second = saysRedesign(formats::readText(file.string()).value_or(""));
            // The first search folder that has the pack decides, even if a later one holds another
            // copy.
            break;
        }
    return known->second;
}

// Keeps file order and repeated keys, so a caller can let the last one win. Keys become lower case
// and values keep theirs: " Scale = 2" gives "scale" and "2", and "a=b=c" gives "a" and "b=c".
std::vector<std::pair<std::string, std::string>> packSettings(std::string_view text) {
    constexpr std::string_view kMark = "\xEF\xBB\xBF";
    if (text.starts_with(kMark)) text.remove_prefix(kMark.size());
    std::vector<std::pair<std::string, std::string>> settings;
    while (!text.empty()) {
        const std::size_t end = std::min(text.find('\n'), text.size());
        const std::string_view line = formats::trim(text.substr(0, end));
        text.remove_prefix(std::min(end + 1, text.size()));
        const std::size_t equals = line.find('=');
        // The test for '=' has to come first: a blank line fails it, and front() must not be
        // called on an empty view.
        if (equals == std::string_view::npos || std::string_view("#;[").contains(line.front())) continue;
        settings.emplace_back(formats::lowerCase(formats::trim(line.substr(0, equals))),
                              formats::trim(line.substr(equals + 1)));
    }
    return settings;
}

} // namespace vyr::render
