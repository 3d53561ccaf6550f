// Unpacks the older game's data once, from an installer or a disc.
#pragma once

#include "formats/archives/nsis.h"
#include "platform/app/not_built.h"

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

inline ImportResult importNotBuilt() {
    ImportResult result;
    result.message = NotBuilt("Importing").what();
    return result;
}
inline bool isCdSource(const std::string& /*path*/) {
    return false;
}
inline ImportResult importInstaller(const std::string& /*source*/, const std::string& /*dataDir*/,
                                    const std::string& /*importRoot*/, const ImportProgress&) {
    return importNotBuilt();
}
inline ImportResult importCd(const std::string& /*source*/, const std::string& /*importRoot*/,
                             const ImportProgress&) {
    return importNotBuilt();
}

} // namespace vyr::platform
