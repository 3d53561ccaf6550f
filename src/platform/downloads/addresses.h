// Where the program looks for its releases and art packs. Hosts that end in ".invalid" exist nowhere: they
// stand for a release channel that is still to be chosen, and are never asked. The settings appUpdateUrl and
// artPackManifestUrl go before these.
#pragma once

#include <string>
#include <string_view>

namespace vyr::platform::addresses {

inline constexpr const char* kReleaseRecord = "https://api.corvane.invalid/releases/latest";
inline constexpr const char* kReleasePage = "https://corvane.invalid/releases/latest";
inline constexpr const char* kArtPackManifest =
    "https://corvane.invalid/releases/latest/download/artpack-manifest.json";
// The older game's community edition, which is free, and the films that it lacks.
inline constexpr const char* kEditionPage = "https://edition.corvane.invalid/";
inline constexpr const char* kCutscenePage = "https://edition.corvane.invalid/cutscenes";

inline bool isChosen(std::string_view url) {
    return !url.contains(".invalid/");
}
// For players, who know a service by it.
inline std::string hostOf(std::string_view url) {
    const std::size_t start = url.find("://");
    url.remove_prefix(start == std::string_view::npos ? 0 : start + 3);
    return std::string(url.substr(0, url.find_first_of("/?#")));
}

} // namespace vyr::platform::addresses
