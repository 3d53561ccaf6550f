// The record of the program's latest release, and which of its files suits a computer.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace vyr::formats {

struct ReleaseAsset {
    std::string name;
    std::string url;
    std::uint64_t size = 0; // bytes; 0 when not given
};

struct ReleaseInfo {
    std::string tag{};
    std::string version{}; // the tag without its "v"
    std::string name{};
    std::string htmlUrl{};
    std::string publishedAt{};
    bool prerelease = false;
    bool draft = false;
    std::vector<ReleaseAsset> assets{};
};

struct PlatformId {
    std::string os;   // "macos", "windows", "linux", "android", "ios"
    std::string arch; // "x86_64", "x86", "arm64", "arm"
};
PlatformId currentPlatform();

// Relative addresses are taken from where the record came from.
bool parseReleaseInfo(std::string_view text, std::string_view baseUrl, ReleaseInfo& info, std::string& error);
// The index of the best file for the platform, or -1.
int selectReleaseAsset(const ReleaseInfo& release, const PlatformId& platform);
// -1 when a is older than b, 0 when they are the same, 1 when it is newer.
int compareSemver(std::string_view a, std::string_view b);

} // namespace vyr::formats
