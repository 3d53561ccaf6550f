// The list of art packs that can be downloaded: a main pack and its optional extras.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace vyr::formats {

struct ArtPackManifest {
    std::int32_t format = 1;
    std::string name{}; // also the name of its folder: isSafePackName() holds
    std::string title{};
    std::string version{};
    std::string file{};
    std::uint64_t size = 0; // bytes
    std::string sha256{};   // 64 lower-case digits
    std::vector<std::string> urls{};
    std::string minEngine{}; // the oldest program that can use it
    std::string licence{};
    std::vector<std::string> contains{};
    std::string page{}; // a stranger's text: open it only as a checked address
    std::string description{};
    bool for3d = false;
    std::string requirements{};
    bool isExtra = false;
    std::string install{}; // empty: an art pack; "ai-voices"
    std::vector<ArtPackManifest> extras{};

    // The main pack or an extra, or null.
    const ArtPackManifest* item(std::string_view wanted) const;
};

inline constexpr std::string_view kInstallVoices = "ai-voices";

// Relative addresses are taken from where the manifest came from.
bool parseArtPackManifest(std::string_view text, std::string_view manifestUrl, ArtPackManifest& manifest,
                          std::string& error);

bool isSafePackName(std::string_view name);
bool isAbsoluteHttp(std::string_view url);
std::string resolveUrl(std::string_view base, std::string_view reference);
// -1 when a is older than b, 0 when they are the same, 1 when it is newer.
int compareVersions(std::string_view a, std::string_view b);

} // namespace vyr::formats
