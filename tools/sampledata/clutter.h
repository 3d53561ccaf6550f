// Stones, dry plants and scrap for the ground of the 3D view.
#pragma once

#include <filesystem>

namespace sampledata {

void writeClutterPack(const std::filesystem::path& folder);

} // namespace sampledata
