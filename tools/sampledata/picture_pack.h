#pragma once

#include <filesystem>

namespace sampledata {

// Writes an art pack: a few of the game's pictures at twice their size, with soft edges and lamps that glow.
void writePicturePack(const std::filesystem::path& pack);

} // namespace sampledata
