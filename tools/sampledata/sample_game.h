// Writes a complete, playable sample game in the older game's file formats, from code alone.
#pragma once

#include <filesystem>

namespace sampledata {

// Writes the whole installation below `root` (the data folder is root/data). The same bytes each time.
void writeSampleGame(const std::filesystem::path& root);

} // namespace sampledata
