#include "formats/archives/ps1_disc.h"

namespace vyr::formats::ps1 {

bool Disc::open(const std::string& imagePath) {
    path = imagePath;
    error = "PS1 discs cannot be read yet";
    return false;
}

bool Disc::find(std::string_view, DirEntry&) const {
    return false;
}

std::vector<std::uint8_t> Disc::readForm1(std::uint32_t, std::uint32_t) {
    return {};
}

} // namespace vyr::formats::ps1
