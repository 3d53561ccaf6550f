// The installer of the game's community edition.
#pragma once

#include <cstdint>
#include <string>

namespace vyr::formats::nsis {

struct Progress {
    std::uint64_t bytesDone = 0;
    std::uint64_t bytesTotal = 0;
    std::uint64_t filesDone = 0;
    std::uint64_t filesTotal = 0;
    std::uint64_t bytesWritten = 0;
    std::string currentFile;
};

} // namespace vyr::formats::nsis
