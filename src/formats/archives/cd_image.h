// The files on an image of a data CD (ISO 9660, with or without Joliet's long names).
//
// Accepts a .cue sheet, an image of bare 2048-byte sectors and one of raw 2352-byte sectors.
#pragma once

#include "formats/archives/byte_source.h"

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace vyr::formats::iso9660 {

struct Entry {
    std::string path; // from the root, with "/"
    bool isDir = false;
    std::uint32_t extent = 0; // first sector
    std::uint64_t size = 0;
};

// Files it has opened read through the image, which must outlive them.
class Image {
public:
    bool open(const std::string& path); // false: see `error`
    bool open(std::unique_ptr<ByteSource> source);
    // In any case, with either slash.
    const Entry* find(std::string_view path) const;
    std::unique_ptr<ByteSource> openFile(const Entry& entry) const;
    bool readSector(std::uint32_t lba, std::span<std::uint8_t, 2048> to) const;

    std::string error;
    std::string volumeId;
    bool joliet = false; // the names are the long ones
    std::vector<Entry> entries;

private:
    struct Root {
        std::uint32_t extent = 0, length = 0;
    };
    bool walk(Root folder, const std::string& parent, int depth);

    std::unique_ptr<ByteSource> source_, sectors_;
    std::uint64_t directoryBytes_ = 0; // read so far
};

// The image file that a .cue sheet names; empty when it names none.
std::string cueImageFile(const std::string& cuePath);

} // namespace vyr::formats::iso9660
