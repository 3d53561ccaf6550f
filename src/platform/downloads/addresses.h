// Where the program looks for its releases and art packs. Hosts that end in ".invalid" exist nowhere: they
// stand for a release channel that is still to be chosen, and are never asked. The settings appUpdateUrl and
// artPackManifestUrl go before these.
#pragma once

#include <string_view>

namespace vyr::platform::addresses {

inline constexpr const char* kReleaseRecord = "https://api.corvane.invalid/releases/latest";
inline constexpr const char* kReleasePage = "https://corvane.invalid/releases/latest";
inline constexpr const char* kArtPackManifest =
    "https://corvane.invalid/releases/latest/download/artpack-manifest.json";
inline constexpr const char* kReleaseHost = "corvane.invalid"; // as pages name it

inline bool isChosen(std::string_view url) {
    return !url.contains(".invalid/");
}

} // namespace vyr::platform::addresses
