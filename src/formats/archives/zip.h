// ZIP archives, as art packs come in them: stored and deflated entries, with the extensions for large files.
//
// Archives come from strangers. An archive that is encrypted, holds a link or names a path outside the target
// folder is refused before anything is written. Nothing here throws for a bad archive.
#pragma once

#include <cstdint>
#include <fstream>
#include <functional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace vyr::formats::zip {

struct Entry {
    std::string name; // as stored
    std::uint64_t compressedSize = 0;
    std::uint64_t uncompressedSize = 0;
    std::uint64_t localHeaderOffset = 0;
    std::uint32_t crc = 0;
    std::uint16_t method = 0; // 0 stored, 8 deflated
    bool isDir = false;
    bool isSymlink = false;
};

// Belongs to one thread at a time.
class Archive {
public:
    using Sink = std::function<bool(std::span<const std::uint8_t>)>; // false stops

    bool open(const std::string& path, std::string& error);
    // False, without reading, when the range does not lie within the file.
    bool readAt(std::uint64_t offset, std::uint8_t* to, std::size_t length);
    bool read(const Entry& entry, std::vector<std::uint8_t>& out, std::string& error);
    // The same piece by piece. What the sink got is sound only when this returns true. A sink that stops
    // leaves the error empty.
    bool unpack(const Entry& entry, const Sink& sink, std::string& error);

    std::vector<Entry> entries; // in the order of the archive's directory
    std::uint64_t size = 0;     // of the file

private:
    std::ifstream file_;
};

// The name as a path that stays below the folder it is joined to; empty when there is no such path.
std::string safeRelativePath(std::string_view name);

struct ExtractResult {
    bool ok = false;
    bool cancelled = false;
    std::string error;
    std::uint64_t files = 0;
    std::uint64_t bytes = 0;
};

// Bytes done and in all; false stops.
using Progress = std::function<bool(std::uint64_t, std::uint64_t)>;

// Unpacks everything below the archive's folder `prefix` (all when it is empty) into `target`. What was
// written before a failure stays.
ExtractResult extractAll(const std::string& path, const std::string& target, std::string_view prefix,
                         const Progress& progress);

// Continues an earlier sum; 0 starts.
std::uint32_t crc32(std::span<const std::uint8_t> bytes, std::uint32_t sum = 0);

} // namespace vyr::formats::zip
