// Which files make up a map or a mission, condensed into one number: players whose numbers are equal hold the
// same game. What is hashed, and in which order, is part of the network protocol.
#pragma once

#include "formats/data/map_file.h"

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace vyr::formats {

enum class ContentOrigin : std::uint8_t {
    Value,        // a number, no file
    Installed,    // comes with the game: never sent
    Transferable, // the host may send it
};

struct ContentFile {
    std::string name; // "rules", "map", "mission" ...
    std::uint64_t size = 0;
    std::uint64_t hash = 0; // of the file's bytes; for a value the value itself
    bool present = false;
    std::string path;
    std::string target; // where a player who receives the file stores it, below the folder of downloads
    ContentOrigin origin = ContentOrigin::Value;
};

struct ContentManifest {
    std::vector<ContentFile> files;
    bool loadable = false; // all is there that the game needs to start

    std::uint64_t fingerprint() const;
};

std::uint64_t rulesFingerprint(const std::string& dataDir);
// A map or mission of the older game itself, which every player has.
bool isOriginalGameFileName(std::string_view name);

// The overlay is the folder of downloads (lobby_files.h), or empty.
ContentManifest skirmishContent(const std::string& dataDir, const std::string& map,
                                const std::string& overlay);
ContentManifest missionContent(const std::string& dataDir, const std::vector<std::string>& builtinFolders,
                               const std::string& mission, const std::string& campaign,
                               const std::string& overlay);
std::int32_t mapStartPositions(const MapFile& map);      // 0 to 8
std::int32_t mapStartPositions(const std::string& path); // 0 for a file that is no map

} // namespace vyr::formats
