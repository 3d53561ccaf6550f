// An example picture is known by a text that holds all that changes what it shows. The local key names files
// by place, size and time; the shipped key by their content, so that it is the same on every machine.
#pragma once

#include "platform/base/settings.h"

#include <cstdint>
#include <map>
#include <string>
#include <string_view>

namespace vyr::platform {

enum class PreviewShot { Overview, Base, Battle, Terrain };
const char* previewShotName(PreviewShot shot);

// 16 hexadecimal digits.
std::string previewHash(std::string_view text);
std::string previewFileName(std::string_view key); // "preview-" and the hash
bool isPreviewFileName(std::string_view name);     // exactly such a name
bool showsOriginalArt(const Settings& settings);   // of the older game

// What shipped keys need to know of this machine. Gathering it takes a while; any thread may.
struct PreviewSurroundings {
    std::string mapHash;                      // "none" without the map
    std::map<std::string, std::string> packs; // installed packs: the hash of what is in them
    bool terrainAssets = false;               // designed ground is installed
    std::int32_t generation = -1;             // of the art packs

    static PreviewSurroundings gather(const std::string& dataDir, std::int32_t generation);
};
std::string packFingerprint(const std::string& packDir);

class PreviewKeys {
public:
    std::string local(const Settings& settings, PreviewShot shot);
    std::string shipped(const Settings& settings, PreviewShot shot) const;

    std::string dataDir, languageKey;
    PreviewSurroundings surroundings;

private:
    const std::string& artPackStamp(const std::string& name);
    const std::string& modelPackStamp(const std::string& name);
    void forgetOldStamps();

    std::map<std::string, std::string> artStamps_, modelStamps_;
    std::string mapStamp_;
    std::uint64_t stampedAt_ = 0; // ms
};

} // namespace vyr::platform
