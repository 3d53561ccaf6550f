// True-colour TGA pictures, plain or run-length encoded.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

namespace vyr::formats {

struct TgaImage {
    std::uint32_t width = 0, height = 0;
    std::vector<std::uint32_t> pixels; // from the top; red in the lowest byte, alpha in the highest
};

TgaImage parseTga(std::span<const std::uint8_t> bytes);
TgaImage loadTga(const std::string& path);

} // namespace vyr::formats
