#include "formats/archives/target_path.h"

#include "formats/data/files.h"

namespace vyr::formats {

std::string targetPath(const std::string& root, std::string_view relative) {
    std::string path = root;
    for (std::size_t slash; (slash = relative.find('/')) != std::string_view::npos;
         relative.remove_prefix(slash + 1))
        path = dataSubdir(path, std::string(relative.substr(0, slash)));
    return path + "/" + std::string(relative);
}

} // namespace vyr::formats
