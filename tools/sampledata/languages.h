// The sample game in other languages: the releases that lie in the data folder, and a Russian translation in
// a folder of its own.
#pragma once

#include <filesystem>

namespace sampledata {

// Needs the game's own fonts in place.
void writeLanguages(const std::filesystem::path& root);

} // namespace sampledata
