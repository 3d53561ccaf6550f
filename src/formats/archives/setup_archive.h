// The archive of an old installer (InstallShield 3), in which the older game's CD keeps most of its files.
#pragma once

#include "formats/archives/byte_source.h"

#include <cstdint>
#include <span>
#include <string>
#include <vector>

namespace vyr::formats::is3 {

struct File {
    std::string path; // with "/"
    std::uint16_t dirIndex = 0;
    std::uint32_t unpackedSize = 0;
    std::uint32_t packedSize = 0;
    std::uint32_t offset = 0;
};

struct Archive {
    std::uint64_t archiveSize = 0; // as its header says
    std::vector<std::string> directories;
    std::vector<File> files;
};

// These throw a std::runtime_error for damaged data.
Archive open(ByteSource& source);
std::vector<std::uint8_t> readFile(ByteSource& source, const File& file);
// Unpacks what the PKWARE Data Compression Library packed: at most `expected` bytes.
std::vector<std::uint8_t> explode(std::span<const std::uint8_t> packed, std::uint32_t expected);

} // namespace vyr::formats::is3
