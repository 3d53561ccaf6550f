// The image of a PS1 disc: its directory and the files packed into its two archives.
#pragma once

#include "formats/archives/byte_source.h"

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace vyr::formats::ps1 {

inline constexpr std::size_t kRawSector = 2352;

struct FatEntry {
    std::string name;
    std::uint32_t sector = 0; // from the start of its archive
    std::uint32_t size = 0;   // bytes
    bool xa = false;          // lies in DATA.XA, else in DATA.MIX
};

// Belongs to one thread at a time.
class Disc {
public:
    struct DirEntry {
        std::string name;
        std::uint32_t lba = 0; // first sector
        std::uint32_t size = 0;
    };

    bool open(const std::string& imagePath); // or a cue sheet; false: see `error`
    bool find(std::string_view name, DirEntry& entry) const;
    const FatEntry* xaEntry(std::string_view name) const; // null: there is none
    const FatEntry* mixEntry(std::string_view name) const;

    // Data of consecutive sectors; shorter when the image ends.
    std::vector<std::uint8_t> readForm1(std::uint32_t firstSector, std::uint32_t byteCount);
    bool readRaw(std::uint32_t sector, std::span<std::uint8_t, kRawSector> to);
    std::vector<std::uint8_t> readMixFile(std::string_view name); // whole, or empty

    std::string path; // of the image read, also when a cue sheet named it
    std::string error;
    std::uint32_t sectorCount = 0;
    std::vector<DirEntry> dir;
    std::vector<FatEntry> fat;
    std::uint32_t xaStart = 0;
    std::uint32_t mixStart = 0; // 0: the disc has no DATA.MIX

private:
    void readDirectory(std::uint32_t firstSector, std::uint32_t length);
    void readFat();

    std::unique_ptr<FileSource> image_;
};

} // namespace vyr::formats::ps1
