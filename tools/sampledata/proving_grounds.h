// Maps that nobody plays on: for trying out drawing, animals, starts and transfers.
#pragma once

#include <filesystem>

namespace sampledata {

void writeProvingGrounds(const std::filesystem::path& mapsFolder);

} // namespace sampledata
