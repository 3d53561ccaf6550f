// A pack of simple 3D models, one for each group of units and buildings.
#pragma once

#include <filesystem>

namespace sampledata {

void writeModelPack(const std::filesystem::path& packFolder);

} // namespace sampledata
