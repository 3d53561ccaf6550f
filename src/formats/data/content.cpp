/*
 * Lists what a skirmish or a mission is made of, with size, hash and origin of each file, and
 * folds such a list into one number for comparison. skirmishContent and missionContent find the
 * files and hand them to a ManifestBuilder, which hashes them through fileHash and its cache.
 * ContentManifest::fingerprint then depends on the order in which they were added. The rules
 * tables enter as a single value from rulesFingerprint. Counting the start positions of a map
 * stands apart from this.
 */
#include "formats/data/content.h"

#include "formats/data/bytes.h"
#include "formats/data/files.h"
#include "formats/data/map_file.h"
#include "formats/data/names.h"
#include "formats/text/folders.h"
#include "formats/text/lobby_files.h"
#include "formats/text/mission_ini.h"
#include "formats/text/text_tools.h"

#include <algorithm>
#include <cstdio>
#include <exception>
#include <filesystem>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <system_error>
#include <utility>

namespace vyr::formats {

namespace fs = std::filesystem;

namespace {

// Size and time tell whether the hash still holds.
struct HashedFile {
    std::uint64_t size = 0, hash = 0;
    fs::file_time_type changed;
};

// Gives nothing when the file cannot be opened or read, or when its length differs from `size`, as
// happens when it changes meanwhile. Such a hash must not reach the cache.
std::optional<std::uint64_t> hashWholeFile(const std::string& path, std::uint64_t size) {
    const std::unique_ptr<std::FILE, int (*)(std::FILE*)> file(std::fopen(path.c_str(), "rb"), std::fclose);
    if (!file) return std::nullopt;
    std::vector<std::uint8_t> piece(1 << 20);
    std::uint64_t hash = kFnvStart, read = 0;
    // fread returns 0 at the end and on an error alike, so ferror is asked after the loop.
    while (const std::size_t count = std::fread(piece.data(), 1, piece.size(), file.get())) {
        hash = fnv1a64(std::span(piece).first(count), hash);
        read += count;
    }
    if (std::ferror(file.get()) || read != size) return std::nullopt;
    return hash;
}

// Read again only when its size or time changed: lobbies ask often.
std::optional<HashedFile> fileHash(const std::string& path) {
    // Shared by all callers and threads for the life of the program. Only successful hashes are
    // stored.
    static std::mutex mutex;
    static std::map<std::string, HashedFile> cache;
    std::error_code error;
    HashedFile file;
    file.size = fs::file_size(path, error);
    if (error) return std::nullopt;
    file.changed = fs::last_write_time(path, error);
    {
        // Held for the lookup and later for the store, but not while hashing, so a large file does
        // not block other callers. Two threads may then hash the same file, and the later one
        // overwrites the entry.
        const std::lock_guard lock(mutex);
        const auto known = cache.find(path);
        if (known != cache.end() && known->second.size == file.size && known->second.changed == file.changed)
            return known->second;
    }
    const auto hash = hashWholeFile(path, file.size);
    if (!hash) return std::nullopt;
    file.hash = *hash;
    const std::lock_guard lock(mutex);
    cache[path] = file;
    return file;
}

// Feeds the low byte first whatever the machine's byte order, so that different machines agree:
// 0x0102 goes in as 02 01 and six zeros.
std::uint64_t hashNumber(std::uint64_t number, std::uint64_t state) {
    std::array<std::uint8_t, 8> bytes;
    for (std::uint8_t& byte : bytes) {
        byte = static_cast<std::uint8_t>(number);
        number >>= 8;
    }
    return fnv1a64(bytes, state);
}

std::string fileNameOf(const std::string& path) {
    return fs::path(path).filename().string();
}

// Builds a manifest entry by entry.
struct ManifestBuilder {
    // The order of its files is part of the fingerprint, so moving a call of add changes the
    // result.
    ContentManifest manifest;

    // For a value that is no file. It counts as present, and the value takes the place of the
    // hash.
    void addValue(std::string name, std::uint64_t value) {
        ContentFile& file = manifest.files.emplace_back();
        file.name = std::move(name);
        file.hash = value;
        file.present = true;
    }

    // An empty path is a file that is missing.
    void add(std::string name, const std::string& path, ContentOrigin origin,
             const std::string& target = {}) {
        ContentFile& file = manifest.files.emplace_back();
        file.name = std::move(name);
        file.origin = origin;
        // A file that cannot be hashed is entered like a missing one: the name stays in the list,
        // but size, hash and path are not set.
        if (const auto hashed = path.empty() ? std::nullopt : fileHash(path)) {
            file.size = hashed->size;
            file.hash = hashed->hash;
            file.path = path;
            file.present = true;
        }
        // Parts of it may come from a downloaded mission.
        if (origin == ContentOrigin::Transferable && isSafeName(target)) file.target = target;
    }

    // For files that come with the game if they bear a name of its own, and are sent into a folder if not.
    void addSendable(std::string name, const std::string& path, const std::string& folder) {
        // A missing file gets no target, as there is nothing to send.
        if (path.empty() || isOriginalGameFileName(path)) {
            add(std::move(name), path, ContentOrigin::Installed);
        } else {
            // With the folder "campaigns/", a file "x/foo.map" gets the target
            // "campaigns/foo.map".
            add(std::move(name), path, ContentOrigin::Transferable, folder + fileNameOf(path));
        }
    }

    // Compares the folders as text, so `mapsFolder` must be spelled as in `path`. Only files
    // directly in it go to data/maps/.
    void addDataFile(std::string name, const std::string& path, const std::string& mapsFolder) {
        const bool amongMaps = !mapsFolder.empty() && fs::path(path).parent_path() == fs::path(mapsFolder);
        addSendable(std::move(name), path, amongMaps ? "data/maps/" : "data/Missions/");
    }
};

// Every file below the mission's mods folder, in an order that does not depend on the disk.
void addMods(ManifestBuilder& builder, const std::string& folder, const std::string& target) {
    std::error_code error;
    if (folder.empty() || !fs::is_directory(folder, error)) {
        // Keeps a missing folder apart from an empty one, which adds no entry at all.
        builder.addValue("mods (missing folder)", 0);
        builder.manifest.files.back().present = false;
        return;
    }
    std::vector<std::pair<std::string, std::string>> files; // key, path in the folder
    // The overloads with an error code end the walk where the others would throw.
    fs::recursive_directory_iterator entry(folder, fs::directory_options::skip_permission_denied, error);
    for (const fs::recursive_directory_iterator end; !error && entry != end; entry.increment(error)) {
        std::error_code unknown;
        if (!entry->is_regular_file(unknown)) continue;
        const std::string path = entry->path().lexically_relative(folder).string();
        // The key in lower case gives the same name and order on each system, while the path keeps
        // the spelling needed to open the file: "Units/Tank.ini" is listed as
        // "mods/units/tank.ini".
        files.emplace_back(lowerCase(path), path);
    }
    std::ranges::sort(files);
    for (const auto& [key, path] : files)
        builder.add("mods/" + key, folder + "/" + path, ContentOrigin::Transferable, target + path);
}

// What the mission brings along in its campaign's folder.
void addCampaignFiles(ManifestBuilder& builder, const std::string& root, const MissionIni& mission) {
    // For a campaign folder "Foo" with mods in "Bar", the mods go below kCustomCampaigns +
    // "/Foo/Bar/data/".
    const std::string target = std::string(names::kCustomCampaigns) + "/" + mission.campaignFolder + "/";
    if (!mission.modsFolder.empty())
        addMods(builder, missionModsDataDir(root, mission), target + mission.modsFolder + "/data/");
    const std::string campaign = customCampaignDir(root, mission.campaignFolder);
    for (const auto& [folder, file] : {std::pair{names::kCampaignColours, mission.coloursFile},
                                       std::pair{names::kCampaignPlayers, mission.playersFile}}) {
        // A file the mission does not name adds no entry; one it names but that is not found is
        // entered as missing.
        if (file.empty()) continue;
        const std::string path = findFileInFolder(findInFolder(campaign, folder), file);
        builder.add(lowerCase(std::string(folder) + "/" + file), path, ContentOrigin::Transferable,
                    target + folder + "/" + fileNameOf(path));
    }
}

} // namespace

// Only name, presence, size and hash count. Path, origin and target stay out, so installations in
// different folders can agree, and the case of a name does not matter.
std::uint64_t ContentManifest::fingerprint() const {
    std::uint64_t state = kFnvStart;
    for (const ContentFile& file : files) {
        state = fnv1a64(upperCase(file.name), state);
        // The inner call runs first, so the size goes in before the hash.
        state =
            file.present ? hashNumber(file.hash, hashNumber(file.size, state)) : fnv1a64("missing", state);
    }
    return state;
}

// Runs through the tables in their fixed order and mixes in each name, so that swapped contents
// change the result. A missing table and an unreadable one give different values.
std::uint64_t rulesFingerprint(const std::string& dataDir) {
    const std::string folder = dataSubdir(dataDir, names::kRules);
    std::uint64_t state = kFnvStart;
    for (const char* name : names::kRulesTables) {
        state = fnv1a64(upperCase(name), state);
        const std::string path = findFileNoCase(folder, name);
        const auto file = path.empty() ? std::nullopt : fileHash(path);
        state = file ? hashNumber(file->hash, hashNumber(file->size, state))
                     : fnv1a64(path.empty() ? "missing" : "unreadable", state);
    }
    return state;
}

// Accepts a bare name or a path, in any case. The stem decides: "maps/_foo.map" is looked up as
// "FOO".
bool isOriginalGameFileName(std::string_view name) {
    const std::string file = upperCase(fs::path(name).filename().string());
    // Without a dot rfind gives npos, and min turns it into the length. The extension is then
    // empty and the name is refused below.
    const std::size_t dot = std::min(file.rfind('.'), file.size());
    std::string_view stem = std::string_view(file).substr(0, dot);
    const std::string_view extension = std::string_view(file).substr(dot);
    if (extension != ".MAP" && extension != ".MIS" && extension != ".INI") return false;
    if (stem.starts_with('_')) stem.remove_prefix(1);
    return std::ranges::contains(names::kStartMissions, stem) || originalCampaignHouse(stem) >= 0 ||
           std::ranges::contains(names::kStockMaps, stem);
}

ContentManifest skirmishContent(const std::string& dataDir, const std::string& map,
                                const std::string& overlay) {
    ManifestBuilder builder;
    builder.addValue("rules", rulesFingerprint(dataDir));
    // The overlay supplies the map and its companions if it has the map. The rules and the
    // skirmish mission still come from `dataDir`.
    const std::string root = overlayHasMap(overlay, map) ? overlayDataDir(overlay) : dataDir;
    const std::string maps = dataSubdir(root, names::kMaps);
    const std::string mapFile = findDataMap(root, map);
    std::string mission;
    // The first name of the list that exists wins.
    for (const char* name : names::kSkirmishMissions)
        if (mission.empty()) mission = findFileInFolder(dataSubdir(dataDir, names::kMaps), name);

    builder.addDataFile("map", mapFile, maps);
    builder.add("mission", mission, ContentOrigin::Installed);
    // Other missing files show in the list but do not prevent loading.
    builder.manifest.loadable = !mapFile.empty() && !mission.empty();
    // A map with a mission file of its own adds two entries. The ini is then listed even when it
    // is missing.
    if (const std::string own = communityMapMis(root, map); !own.empty()) {
        builder.addDataFile("tilesource", own, maps);
        builder.addDataFile("ini", findFileInFolder(missionsDir(root), fileStem(map) + ".ini"), maps);
    }
    // Returning a member would copy it without the move.
    return std::move(builder.manifest);
}

ContentManifest missionContent(const std::string& dataDir, const std::vector<std::string>& builtinFolders,
                               const std::string& mission, const std::string& campaign,
                               const std::string& overlay) {
    ManifestBuilder builder;
    builder.addValue("rules", rulesFingerprint(dataDir));
    const std::string stem = fileStem(mission);
    const bool fromOverlay = overlayHasMission(overlay, mission);
    const std::string root = fromOverlay ? overlayDataDir(overlay) : dataDir;
    const std::string maps = dataSubdir(root, names::kMaps), missions = missionsDir(root);

    // A mission of the overlay is looked up only in the overlay's campaigns, so that a built-in
    // one of the same name cannot take its place.
    BuiltinMission files = findBuiltinMission(
        dataDir, fromOverlay ? std::vector{overlayCampaignsDir(overlay)} : builtinFolders, stem);
    if (!files.folder.empty()) {
        // A map outside the mission's folder is taken as part of the installation and is not
        // offered for sending.
        if (files.mapInFolder) {
            builder.addSendable("map", files.mapPath, "campaigns/");
        } else {
            builder.add("map", files.mapPath, ContentOrigin::Installed);
        }
        builder.addSendable("mission", files.misPath, "campaigns/");
        builder.addSendable("ini", files.iniPath, "campaigns/");
    } else {
        // Fills the same `files`, because the checks after the branches read the paths from there.
        files.mapPath = findDataMap(root, mission);
        files.misPath = findDataMission(root, mission);
        files.iniPath = findFileInFolder(missions, stem + ".ini");
        builder.addDataFile("map", files.mapPath, maps);
        builder.addDataFile("mission", files.misPath, maps);
        builder.addDataFile("ini", files.iniPath, maps);
    }
    builder.manifest.loadable = !files.mapPath.empty() && !files.misPath.empty();
    // The name alone carries the information: the same files played in another campaign give
    // another fingerprint.
    builder.addValue("campaign:" + campaign, 0);
    // Looked for beside the data folder. Without such a file there is no entry, not a missing one.
    if (const std::string rules = findFileInFolder(parentFolder(dataDir), names::kRulesOverride);
        !rules.empty())
        builder.add("rules.ini", rules, ContentOrigin::Installed);
    // Comes last because the ini names the further files. They are looked up below `root`, thus in
    // the overlay if the mission is from there.
    if (!files.iniPath.empty()) addCampaignFiles(builder, root, loadMissionIni(files.iniPath));
    return std::move(builder.manifest);
}

// Counts the cells whose `special` is 23 and caps the result: 10 such cells give 8.
std::int32_t mapStartPositions(const MapFile& map) {
    constexpr int start = 23, most = 8;
    return static_cast<std::int32_t>(
        std::min<std::ptrdiff_t>(std::ranges::count(map.cells, start, &MapCell::special), most));
}

// A map that cannot be loaded counts as having no start positions, so callers need not catch
// anything derived from std::exception.
std::int32_t mapStartPositions(const std::string& path) {
    try {
        return mapStartPositions(loadMap(path));
    } catch (const std::exception&) {
        return 0;
    }
}

} // namespace vyr::formats
