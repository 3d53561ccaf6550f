#include "render/sprites/art_pack.h"
#include "render3d/models/model_library.h"

#include <SDL3/SDL_filesystem.h>

#include <algorithm>
#include <filesystem>

namespace fs = std::filesystem;

namespace vyr::render3d {

namespace {

constexpr const char* kBuiltIn = "new";
constexpr const char* kReimagined = "models-reimagined"; // only ever laid over another pack

bool isFolder(const fs::path& path) {
    std::error_code ignored;
    return fs::is_directory(path, ignored);
}

} // namespace

std::vector<std::string> ModelLibrary::availablePacks() {
    std::vector<std::string> names;
    for (const std::string& dir : render::ArtPack::searchDirs()) {
        std::error_code failed;
        for (fs::directory_iterator entry(dir, failed), end; !failed && entry != end; entry.increment(failed))
            if (isFolder(entry->path() / "models")) names.push_back(entry->path().filename().string());
    }
    const bool builtIn = !builtInModelsDir().empty();
    std::erase(names, kReimagined);
    std::ranges::sort(names);
    names.erase(std::ranges::unique(names).begin(), names.end());
    if (builtIn && !std::ranges::contains(names, kBuiltIn)) names.insert(names.begin(), kBuiltIn);
    return names;
}

// Beside the program, or some folders above it.
std::string ModelLibrary::builtInModelsDir() {
    const auto search = [](fs::path dir) -> std::string {
        dir = dir.lexically_normal();
        if (!dir.has_filename()) dir = dir.parent_path();
        for (int i = 0; i < 6; ++i) {
            const fs::path models = dir / "assets" / "models";
            if (isFolder(models / "unit") || isFolder(models / "building")) return models.string();
            if (dir == dir.parent_path()) break;
            dir = dir.parent_path();
        }
        return {};
    };
    const char* base = SDL_GetBasePath();
    std::string found = base ? search(base) : std::string();
    std::error_code failed;
    if (const fs::path here = fs::current_path(failed); found.empty() && !failed) found = search(here);
    return found;
}

std::string ModelLibrary::packPath(const std::string& name, const std::string& artChoice) {
    if (name.empty()) {
        std::string other = render::ArtPack::threeDPack(artChoice);
        if (const auto packs = availablePacks(); other.empty() && !packs.empty()) other = packs.front();
        return other.empty() ? std::string() : packPath(other);
    }
    for (const std::string& dir : render::ArtPack::searchDirs())
        if (isFolder(fs::path(dir) / name / "models")) return (fs::path(dir) / name).string();
    return name == kBuiltIn ? builtInModelsDir() : std::string();
}

} // namespace vyr::render3d
