// Unpacks the older game's data once, from an installer or a disc.
#pragma once

#include "formats/archives/nsis.h"

#include <cstdint>
#include <functional>
#include <string>

namespace vyr::platform {

struct ImportResult {
    bool ok = false;
    bool reused = false; // an earlier import of the same source was complete
    bool cancelled = false;
    bool moviesOnly = false; // the source held only films
    std::string dataDir;
    std::string moviesDir;      // with moviesOnly
    std::string message;        // in English, when not ok
    std::int32_t errorKind = 0; // of the installer reader
    std::uint64_t sourceBytes = 0;
    std::uint64_t files = 0; // written, like the bytes
    std::uint64_t bytes = 0;
    double seconds = 0;
};

using ImportProgress = std::function<bool(const formats::nsis::Progress&)>; // false cancels

// These throw nothing and may run on any thread; a second import waits for the first.
// An installer that holds only films leaves the data folder in use as it is.
ImportResult importInstaller(const std::string& installer, const std::string& currentDataDir,
                             const std::string& importRoot, const ImportProgress& progress);

// Is it an image of a disc, or a folder or file on the older game's disc?
bool isCdSource(const std::string& path);
ImportResult importCd(const std::string& source, const std::string& currentDataDir,
                      const std::string& importRoot, const ImportProgress& progress);

} // namespace vyr::platform
