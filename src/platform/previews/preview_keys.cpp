/*
 * Turns settings and a shot into a text key, and the key into a file name by hashing it. Both
 * kinds of key are built alike: scene, shot and look first, then the art and its options, then
 * what only 2D or only 3D shows. local() uses stamps of files that are kept for about two seconds,
 * while shipped() relies on surroundings, which gather() must have filled before, or packs count
 * as missing. Anything new that changes a picture has to enter both keys, or an old picture is
 * shown for the new choice.
 */
#include "platform/previews/preview_keys.h"

#include "formats/data/bytes.h"
#include "formats/data/files.h"
#include "formats/data/names.h"
#include "platform/base/safefs.h"
#include "render/sprites/art_pack.h"
#include "render3d/terrain/designed_terrain.h"

#include <SDL3/SDL_timer.h>

#include <algorithm>
#include <array>
#include <filesystem>
#include <format>
#include <vector>

namespace vyr::platform {

namespace fs = std::filesystem;
namespace names = formats::names;
using render::ArtPack;

namespace {

// Every file name depends on this start value; another one would orphan all pictures already
// stored.
constexpr std::uint64_t kHashStart = 0x14650fb0739d0383;
constexpr std::string_view kPrefix = "preview-", kEnding = ".png";

// Empty when it cannot be read.
std::string contentOf(const fs::path& file) {
    safefs::Bytes bytes;
    if (!safefs::readAll(file, bytes)) return {};
    return {bytes.begin(), bytes.end()};
}

// Size and time of change, such as "1200@" and the nanoseconds, or "-" when there is nothing at
// the path. Thus a file that appears or vanishes changes the key as well.
std::string stampOf(const fs::path& path) {
    std::error_code failed;
    const fs::file_status status = fs::status(path, failed);
    if (failed || !fs::exists(status)) return "-";
    // Folders have no portable size, so they count as 0 and only their time tells them apart.
    const std::uintmax_t size = fs::is_regular_file(status) ? fs::file_size(path, failed) : 0;
    const auto time = fs::last_write_time(path, failed).time_since_epoch();
    return std::format("{}@{}", size, std::chrono::duration_cast<std::chrono::nanoseconds>(time).count());
}

// The folder of a pack; empty when it is not installed.
fs::path packDir(const std::string& name) {
    // The first search folder that has the pack wins. An empty name is refused because the path
    // would then be the search folder itself, which does exist.
    std::error_code ignored;
    for (const std::string& dir : ArtPack::searchDirs())
        if (!name.empty() && fs::is_directory(fs::path(dir) / name, ignored)) return fs::path(dir) / name;
    return {};
}

// Looks among the maps first, then among the missions; empty when neither has it.
std::string sceneMap(const std::string& dataDir) {
    for (const char* folder : {names::kMaps, names::kMissions})
        if (std::string map =
                formats::findFileNoCase(formats::dataSubdir(dataDir, folder), names::kPreviewMap);
            !map.empty())
            return map;
    return {};
}

const char* lookWord(const Settings& settings) {
    return settings.graphics == Settings::k3dLook         ? "3d"
           : settings.graphics == Settings::kEnhancedLook ? "enhanced"
                                                          : "original";
}

// What else shows. The usual choices add nothing, so that a shipped set need not name them.
std::string otherChoices(const Settings& settings) {
    const bool in3d = settings.graphics == Settings::k3dLook;
    // Values that matter only in 3D are left out for the other looks, so changing them there does
    // not ask for a new picture.
    const auto shown = [in3d](const Settings& s) {
        std::vector<int> values{s.shroudLook, s.infantryScale, s.effectsIntensity, s.dustHaze};
        if (in3d)
            values.insert(values.end(),
                          {s.reimagined, s.naturalGrade, s.aerialHaze, s.infantry3d, s.groundDetail,
                           s.photoTerrain, s.mapSurroundings, s.mapSurroundingsFull, s.ambientOcclusion});
        return values;
    };
    Settings usual;
    // The usual value of this one follows from other settings: with 3D terrain on and a profile
    // other than "lite" it is on, otherwise off. Comparing with the plain default would add a
    // suffix to ordinary settings.
    usual.reimagined = settings.terrain3d != 0 && settings.deviceProfile != "lite";
    const std::vector<int> values = shown(settings);
    return values == shown(usual) ? "" : std::format("|{}", values);
}

} // namespace

const char* previewShotName(PreviewShot shot) {
    // In the order of the enum. The names are part of shipped keys, so renaming one changes the
    // file names of its pictures.
    constexpr std::array kNames{"overview", "base", "battle", "terrain"};
    return kNames.at(static_cast<std::size_t>(shot));
}

std::string previewHash(std::string_view text) {
    return std::format("{:016x}", formats::fnv1a64(text, kHashStart));
}
std::string previewFileName(std::string_view key) {
    return std::string(kPrefix) + previewHash(key) + std::string(kEnding);
}
// Accepts exactly 28 characters: 8 of prefix, 16 digits and 4 of ending. Capital digits are
// refused, because previewHash writes small ones.
bool isPreviewFileName(std::string_view name) {
    if (!name.starts_with(kPrefix) || !name.ends_with(kEnding)) return false;
    if (name.size() != kPrefix.size() + 16 + kEnding.size()) return false;
    return name.substr(kPrefix.size(), 16).find_first_not_of("0123456789abcdef") == std::string_view::npos;
}

// Which setting decides depends on the look: in 3D either the old models or switched-off terrain
// is enough, in 2D everything counts as original unless terrain2d is at least 2 and the pack is a
// redesign.
bool showsOriginalArt(const Settings& settings) {
    if (settings.graphics == Settings::kOriginalLook) return true;
    if (settings.graphics == Settings::k3dLook) return settings.models3d == 1 || settings.terrain3d == 0;
    return settings.terrain2d < 2 || !ArtPack::isRedesign(settings.artPack);
}

// --- This machine ------------------------------------------------------------------------------------------

// Only its two lists enter with their content: a pack has thousands of pictures.
std::string packFingerprint(const std::string& packDir) {
    std::vector<std::pair<std::string, std::uintmax_t>> files;
    for (const char* part : {"DATA", "models", "variants"}) {
        std::error_code failed;
        constexpr auto kOptions =
            fs::directory_options::follow_directory_symlink | fs::directory_options::skip_permission_denied;
        // A part that does not exist sets failed at once and adds nothing. An error further on
        // ends the walk of that part only.
        for (auto at = fs::recursive_directory_iterator(fs::path(packDir) / part, kOptions, failed);
             !failed && at != fs::recursive_directory_iterator(); at.increment(failed)) {
            std::error_code unreadable;
            if (!at->is_regular_file(unreadable) || at->path().filename() == ".DS_Store") continue;
            const std::uintmax_t size = at->file_size(unreadable);
            // Paths are relative to the pack and use forward slashes, so the place of installation
            // does not enter the hash.
            files.emplace_back(at->path().lexically_relative(packDir).generic_string(),
                               unreadable ? 0 : size);
        }
    }
    // Folders are listed in no fixed order; without sorting, the same pack could get different
    // hashes on two machines.
    std::ranges::sort(files);
    std::string text;
    for (const char* list : {"pack.ini", "models.ini"})
        text += std::string(list) + "\n" + contentOf(fs::path(packDir) / list) + "\n";
    for (const auto& [path, size] : files) text += std::format("{}\t{}\n", path, size);
    return previewHash(text);
}

PreviewSurroundings PreviewSurroundings::gather(const std::string& dataDir, std::int32_t generation) {
    PreviewSurroundings found;
    found.generation = generation;
    const std::string map = sceneMap(dataDir);
    const std::string mission =
        formats::findFileNoCase(formats::dataSubdir(dataDir, names::kMaps), names::kPreviewMission);
    // The mission's content is added after a bar, and nothing follows the bar when there is no
    // mission. Without the map the mission is not looked at.
    found.mapHash = map.empty()
                        ? "none"
                        : previewHash(contentOf(map) + "|" + (mission.empty() ? "" : contentOf(mission)));

    for (const std::string& dir : ArtPack::searchDirs()) {
        std::error_code failed;
        for (auto at = fs::directory_iterator(dir, failed); !failed && at != fs::directory_iterator();
             at.increment(failed)) {
            std::error_code ignored;
            const fs::path& pack = at->path();
            const std::string name = pack.filename();
            // A name already found in an earlier search folder is skipped, so the hash belongs to
            // the same copy that packDir would choose.
            if (!at->is_directory(ignored) || found.packs.contains(name)) continue;
            if (fs::exists(pack / "pack.ini", ignored) || fs::is_directory(pack / "models", ignored))
                found.packs[name] = packFingerprint(pack);
        }
    }
    found.terrainAssets = !render3d::DesignedTerrain::assetsDir().empty();
    return found;
}

// --- Keys --------------------------------------------------------------------------------------------------

void PreviewKeys::forgetOldStamps() {
    const std::uint64_t now = SDL_GetTicks();
    if (!mapStamp_.empty() && now - stampedAt_ <= 2000) return;
    stampedAt_ = now;
    mapStamp_ = stampOf(sceneMap(dataDir));
    artStamps_.clear();
    modelStamps_.clear();
}

// The reference points into the map and holds only until forgetOldStamps() clears it, so use or
// copy it before asking for another key.
const std::string& PreviewKeys::artPackStamp(const std::string& name) {
    forgetOldStamps();
    const auto [stamp, isNew] = artStamps_.try_emplace(name);
    if (!isNew) return stamp->second;
    // These two names stand for themselves and are not looked up as folders.
    if (name == "original" || name == "upscaled") return stamp->second = name;
    const fs::path pack = packDir(name);
    // A pack that is not installed gets "name:missing", so installing it later leads to a new key.
    return stamp->second = pack.empty()
                               ? name + ":missing"
                               : name + ":" + stampOf(pack / "pack.ini") + ":" + stampOf(pack / "DATA");
}

const std::string& PreviewKeys::modelPackStamp(const std::string& name) {
    forgetOldStamps();
    const auto [stamp, isNew] = modelStamps_.try_emplace(name);
    if (!isNew) return stamp->second;
    const fs::path pack = packDir(ArtPack::threeDPack(name));
    stamp->second = pack.string() + ":" + stampOf(pack / "models.ini") + ":" + stampOf(pack / "models");
    // These packs enter whichever model pack is chosen; one that is not installed adds "-".
    for (const char* beside : {"models-reimagined", "photo-terrain", "ground-clutter"})
        stamp->second += ":" + stampOf(packDir(beside));
    return stamp->second;
}

std::string PreviewKeys::local(const Settings& s, PreviewShot shot) {
    // Needed here although the stamp methods call it too: mapStamp_ is read directly below, and
    // the original look returns before any of them runs.
    forgetOldStamps();
    std::string key = std::format("v2|{}|{}|{}|{}|{}", dataDir, mapStamp_, languageKey,
                                  static_cast<int>(shot), lookWord(s));
    // For the original look the key is complete: the options below do not enter, so changing them
    // keeps the same picture.
    if (s.graphics == Settings::kOriginalLook) return key;
    key += std::format("|{}|{}{}{}{}{}{}{}{}", artPackStamp(s.artPack.empty() ? "upscaled" : s.artPack),
                       s.effects, s.shroud, s.healthBars, s.panelTransparency, s.timeOfDay, s.lighting,
                       static_cast<int>(s.hdr), s.deviceProfile);
    key += otherChoices(s);
    if (s.graphics != Settings::k3dLook) return key + std::format("|t{}", s.terrain2d);
    return key + std::format("|{}{}m{}a{}|{}:{}", s.terrain3d, static_cast<int>(s.shadows3d), s.msaa, s.aniso,
                             s.models3d == 1 ? "ps1" : "new",
                             s.models3d == 1 ? s.ps1Image : modelPackStamp(s.modelPack));
}

// Holds neither data folder nor language nor file times. It starts with "s2" where the local key
// has "v2", so the two kinds cannot be mistaken for each other.
std::string PreviewKeys::shipped(const Settings& s, PreviewShot shot) const {
    const auto packed = [&](const std::string& name) {
        const auto pack = surroundings.packs.find(name);
        return "pack:" + name + "@" + (pack == surroundings.packs.end() ? "missing" : pack->second);
    };
    std::string key =
        std::format("s2|map:{}|{}|{}", surroundings.mapHash, previewShotName(shot), lookWord(s));
    if (s.graphics == Settings::kOriginalLook) return key;
    const std::string art = s.artPack.empty() ? "upscaled" : s.artPack;
    key += std::format("|{}|fx{}sh{}hb{}pt{}tod{}li{}hdr{}{}",
                       art == "original" || art == "upscaled" ? art : packed(art), s.effects, s.shroud,
                       s.healthBars, s.panelTransparency, s.timeOfDay, s.lighting, static_cast<int>(s.hdr),
                       s.deviceProfile == "lite" ? "lite" : "");
    key += otherChoices(s);
    // Missing ground assets are named only where the settings call for them: without assets,
    // terrain2d 1 gives "|t2d1" but 2 gives "|t2d2-noassets".
    const char* lacking = surroundings.terrainAssets ? "" : "-noassets";
    if (s.graphics != Settings::k3dLook)
        return key + std::format("|t2d{}{}", s.terrain2d, s.terrain2d >= 2 ? lacking : "");

    key += std::format("|t3d{}{}sh{}m{}a{}|", s.terrain3d, s.terrain3d != 0 ? lacking : "",
                       static_cast<int>(s.shadows3d), s.msaa, s.aniso);
    // Only whether the image exists enters, not its path, which differs from machine to machine.
    if (s.models3d == 1) {
        std::error_code ignored;
        return key + (!s.ps1Image.empty() && fs::exists(s.ps1Image, ignored) ? "ps1:disc" : "ps1:none");
    }
    const std::string models = ArtPack::threeDPack(s.modelPack);
    return key + "models:" + (models.empty() ? "none" : packed(models));
}

} // namespace vyr::platform
