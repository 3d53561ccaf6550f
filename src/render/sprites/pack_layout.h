// Art packs are also unpacked by hand, and a zip easily ends up a folder too deep or without its own folder.
// These recognise packs by what they hold, and say what is wrong. They only read the file system.
#pragma once

#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

namespace vyr::render::packlayout {

enum class Status {
    InPlace,
    TooDeep,   // used where it lies
    Loose,     // its files lie directly in the art-pack folder
    NoContent, // there is a folder, but no pack in it
    Missing,
};

struct Detection {
    Status status = Status::Missing;
    std::filesystem::path folder; // that the status speaks of
    std::string message;          // for the player; may be empty
};

Detection detect(const std::filesystem::path& artpacks, const std::string& name);
bool looksLikePack(const std::filesystem::path& dir, std::string_view name);
// The folders in `dir` that hold packs and are none themselves.
std::vector<std::filesystem::path> nestedContainers(const std::filesystem::path& dir);

} // namespace vyr::render::packlayout
