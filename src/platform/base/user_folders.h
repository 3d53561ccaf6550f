// Where the program keeps the user's files: settings, log, saves, replays, previews. The folder is chosen
// once per run: VYR_PREF_DIR, --user-dir, a marker file beside the program, shipped portable content, and
// else the system's folder for this user. Folder texts end in "/" or are empty.
#pragma once

#include <filesystem>
#include <string>

namespace vyr::platform {

// Empty when there is no folder that can be written; nothing is kept then.
std::string prefPath();
// The --user-dir folder; before the first prefPath().
void setUserDir(const std::string& dir);

enum class UserDirSource { None, Override, CommandLine, Marker };
struct UserDirChoice {
    std::filesystem::path folder;
    UserDirSource source;
};
UserDirChoice chooseUserDir(const std::string& override, const std::string& userDir,
                            const std::filesystem::path& container);
bool portableMarkerPresent(const std::filesystem::path& folder, std::string* which = nullptr);

std::string portableDir();         // read-only content shipped with a portable installation
std::string portableWritableDir(); // what goes with it for the user's files
// The path of a file in portableDir(), empty when there is no such file.
std::string portablePath(const std::string& relative);

// Settings keep paths inside portableDir() as "@portable/...", so that the installation can be moved.
std::string expandPortablePath(const std::string& stored);
std::string contractPortablePath(const std::string& path);

namespace user_data_detail {

inline bool migrationAllowed = true; // cleared for test and one-frame runs

std::filesystem::path appContainerDir();
bool writableDir(const std::filesystem::path& folder);
std::string withSlash(std::string text);
// Moves the folder of an older release here, once. Returns the folder to use.
std::string migrateOldPrefFolder(const std::string& newDir);

} // namespace user_data_detail

} // namespace vyr::platform
