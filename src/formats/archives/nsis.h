// The installer of the game's community edition, read without running it.
//
// An installer may be damaged or made with bad intent: names never lead outside the target folder, and no
// more memory is taken than the file can back.
#pragma once

#include <cstdint>
#include <functional>
#include <stdexcept>
#include <string>
#include <vector>

namespace vyr::formats::nsis {

enum class ErrorKind : std::int32_t { None, Corrupt, Truncated, NotInstaller, Unsupported, Io };

struct Error : std::runtime_error {
    Error(ErrorKind what, const std::string& message) : std::runtime_error("NSIS: " + message), kind(what) {}
    ErrorKind kind;
};

enum class Compression : std::int32_t { Stored, Lzma, Deflate, Bzip2 };

// How the data is arranged: all files in one stream, each file in a block of its own, or one stream that is
// cut into pieces packed one by one.
enum class Layout : std::int32_t { Solid, NonSolid, Chunked64 };

struct File {
    std::string path; // below the folder of the installation, with "/"
    std::uint64_t dataOffset = 0;
    std::uint64_t fileTime = 0; // of Windows
};

struct Archive {
    std::string path;
    std::uint64_t headerOffset = 0;
    std::uint64_t dataStart = 0; // in the installer, like the next
    std::uint64_t dataEnd = 0;
    bool hasChecksum = false;     // right behind the data
    std::uint32_t headerSize = 0; // unpacked
    Compression compression = Compression::Lzma;
    Layout layout = Layout::Solid;
    bool unicode = false;
    std::uint32_t entrySize = 28; // of the script
    std::vector<File> files;
    std::uint32_t skipped = 0;       // files that belong elsewhere
    std::uint64_t fileDataStart = 0; // of Layout::NonSolid

    std::string describe() const;
};

Archive open(const std::string& path); // throws Error

struct ExtractOptions {
    std::string prefix{}; // of the files wanted, in any case
    bool stripPrefix = false;
    std::function<bool(const File&)> filter{};
    std::int32_t threads = 0; // 0: one for each of the machine's
};

struct Progress {
    std::uint64_t bytesDone = 0; // of the installer
    std::uint64_t bytesTotal = 0;
    std::uint64_t filesDone = 0;
    std::uint64_t filesTotal = 0;
    std::uint64_t bytesWritten = 0;
    std::string currentFile;
};

struct ExtractResult {
    bool ok = false;
    bool cancelled = false;
    bool checksumDiffers = false; // though nothing else speaks of damage
    std::string error;
    ErrorKind kind = ErrorKind::None;
    std::uint64_t files = 0;
    std::uint64_t bytes = 0;
};

// Files written before a failure stay. The progress function may return false to cancel.
ExtractResult extract(const Archive& archive, const std::string& target, const ExtractOptions& options,
                      const std::function<bool(const Progress&)>& progress);
std::vector<std::uint8_t> readFile(const Archive& archive, const File& file); // throws Error

} // namespace vyr::formats::nsis
