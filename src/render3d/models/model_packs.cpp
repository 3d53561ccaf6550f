/*
 * Finds model packs on disk: folders with a `models` folder inside, under the art pack search
 * directories, plus the shipped models under a fixed name. Listing and lookup share one folder
 * test, so a listed name resolves while the disk stays the same. Nothing found is kept; a call
 * walks the directories anew.
 */
#include "formats/data/files.h"
#include "render/shipped_files.h"
#include "render/sprites/art_pack.h"
#include "render3d/models/model_library.h"

#include <algorithm>
#include <filesystem>

namespace fs = std::filesystem;

namespace vyr::render3d {

namespace {

constexpr const char* kBuiltIn = "new";
constexpr const char* kReimagined = "models-reimagined"; // only ever laid over another pack

} // namespace

std::vector<std::string> ModelLibrary::availablePacks() {
    std::vector<std::string> names;
    for (const std::string& dir : render::ArtPack::searchDirs()) {
        std::error_code failed;
        for (fs::directory_iterator entry(dir, failed), end; !failed && entry != end; entry.increment(failed))
            if (formats::isFolder(entry->path() / "models"))
                names.push_back(entry->path().filename().string());
    }
    const bool builtIn = !builtInModelsDir().empty();
    std::erase(names, kReimagined);
    std::ranges::sort(names);
    names.erase(std::ranges::unique(names).begin(), names.end());
    // A pack folder of that name on disk stands in for the shipped models and keeps its sorted
    // place; otherwise the shipped ones lead the list, where packPath's fallback picks them up.
    if (builtIn && !std::ranges::contains(names, kBuiltIn)) names.insert(names.begin(), kBuiltIn);
    return names;
}

std::string ModelLibrary::builtInModelsDir() {
    for (const char* kind : {"assets/models/unit", "assets/models/building"})
        if (const fs::path found = render::shippedPath(kind); !found.empty())
            return found.parent_path().string();
    return {};
}

std::string ModelLibrary::packPath(const std::string& name, const std::string& artChoice) {
    if (name.empty()) {
        std::string other = render::ArtPack::threeDPack(artChoice);
        if (const auto packs = availablePacks(); other.empty() && !packs.empty()) other = packs.front();
        // The name is not empty here, so this goes one level deep.
        return other.empty() ? std::string() : packPath(other);
    }
    for (const std::string& dir : render::ArtPack::searchDirs())
        if (formats::isFolder(fs::path(dir) / name / "models")) return (fs::path(dir) / name).string();
    return name == kBuiltIn ? builtInModelsDir() : std::string();
}

} // namespace vyr::render3d
