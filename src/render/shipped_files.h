// Finds what ships with the program: beside it, above it in a build or a portable folder, and in
// share/corvane of an installed copy.
#pragma once

#include <filesystem>
#include <string_view>
#include <vector>

namespace vyr::render {

// The program's folder and up to five folders above it, nearest first.
std::vector<std::filesystem::path> programFolders();
// Every place where shipped files may lie; the working folder comes last.
std::vector<std::filesystem::path> shippedFolders();
// A shipped file or folder, such as "assets/terrain"; empty when there is none.
std::filesystem::path shippedPath(std::string_view name);

} // namespace vyr::render
