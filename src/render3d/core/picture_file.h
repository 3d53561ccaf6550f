// Pictures of art packs, as textures need them.
#pragma once

#include <cstdint>
#include <filesystem>
#include <vector>

namespace vyr::render3d {

// PNG or JPG, made `size` pixels wide and high, with that many channels. Empty when it cannot be read or
// is larger than 4096 x 4096. Any thread.
std::vector<std::uint8_t> readPicture(const std::filesystem::path& path, int size, int channels);

} // namespace vyr::render3d
