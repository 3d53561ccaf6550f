/*
 * Builds paths below a root in which each part takes the spelling already on disk, whatever its
 * case. of walks the parts and asks spelling for each, which lists a folder once and remembers its
 * names.
 */
#include "formats/archives/target_path.h"

#include "formats/text/text_tools.h"

#include <algorithm>
#include <filesystem>
#include <system_error>

namespace vyr::formats {

namespace fs = std::filesystem;

std::string TargetPaths::of(std::string_view relative) {
    std::string path = root_;
    for (;;) {
        const std::size_t slash = relative.find('/');
        // The next folder is looked up under the corrected path, not the one asked for.
        path += "/" + spelling(path, relative.substr(0, slash));
        if (slash == std::string_view::npos) return path;
        relative.remove_prefix(slash + 1);
    }
}

const std::string& TargetPaths::spelling(const std::string& folder, std::string_view name) {
    const auto [known, isNew] = folders_.try_emplace(folder);
    Names& names = known->second;
    std::error_code error;
    // A folder that cannot be listed simply adds no names.
    if (isNew)
        for (fs::directory_iterator entry(folder, error), end; !error && entry != end;
             entry.increment(error)) {
            std::string found = entry->path().filename().string();
            std::string& spelt = names[lowerCase(found)];
            // Of several that differ only in case the reader of files takes the smallest.
            if (spelt.empty() || found < spelt) spelt = std::move(found);
        }
    std::string& spelt = names[lowerCase(name)];
    // A new name keeps its first spelling: after "Data", "DATA" gives "Data" too.
    if (spelt.empty()) spelt = name;
    return spelt;
}

} // namespace vyr::formats
