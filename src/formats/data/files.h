// Whole files, and names matched without regard to case: the older game wrote its names as it liked.
//
// Paths are texts joined with "/" and never normalised, so that two look-ups of one file give the same text.
// An empty text means "not found".
#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace vyr::formats {

// The entry of that name. The exact name wins, then the smallest of those that differ only in case. The name
// may be a path of several elements.
std::string findFileNoCase(const std::string& folder, const std::string& name);
// A folder of the data folder; never empty, but it may not exist.
std::string dataSubdir(const std::string& dataDir, const std::string& name);

// These say no when it cannot be told.
bool exists(const std::string& path);
bool isFolder(const std::string& path);

std::vector<std::uint8_t> readFile(const std::string& path); // throws "cannot open " or "cannot read "

} // namespace vyr::formats
