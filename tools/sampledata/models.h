// A pack of 3D models, one for each group of units and buildings: the shapes that the pictures are drawn
// from.
#pragma once

#include <filesystem>

namespace sampledata {

void writeModelPack(const std::filesystem::path& packFolder);

} // namespace sampledata
