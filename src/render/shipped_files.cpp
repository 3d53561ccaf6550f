/*
 * Climbs from the executable's folder and returns the first place that holds the wanted name, so
 * the order of the folder lists decides which of several copies wins.
 */
#include "render/shipped_files.h"

#include <SDL3/SDL_filesystem.h>

#include <system_error>

namespace vyr::render {

namespace fs = std::filesystem;

std::vector<fs::path> programFolders() {
    std::vector<fs::path> folders;
    const char* base = SDL_GetBasePath();
    if (!base) return folders;
    fs::path folder = fs::path(base).lexically_normal();
    // SDL's base path ends with a separator. Left in place, the first parent_path would merely
    // strip it and list the same folder twice.
    if (!folder.has_filename()) folder = folder.parent_path();
    for (int level = 0; level <= 5 && !folder.empty(); ++level) {
        folders.push_back(folder);
        // A root is its own parent and would otherwise be repeated.
        if (folder.parent_path() == folder) break;
        folder = folder.parent_path();
    }
    return folders;
}

std::vector<fs::path> shippedFolders() {
    std::vector<fs::path> folders;
    for (const fs::path& folder : programFolders()) {
        folders.push_back(folder);
        folders.push_back(folder / "share/corvane");
    }
    // With an error code a vanished working folder is left out instead of throwing.
    std::error_code failed;
    if (fs::path working = fs::current_path(failed); !failed) folders.push_back(std::move(working));
    return folders;
}

fs::path shippedPath(std::string_view name) {
    for (const fs::path& folder : shippedFolders()) {
        std::error_code ignored;
        if (fs::path path = folder / name; fs::exists(path, ignored)) return path;
    }
    return {};
}

} // namespace vyr::render
