// The folder that one import fills: built beside its place, and moved there when it is whole.
#pragma once

#include "platform/data/game_import.h"

#include <string>

namespace vyr::platform {

struct ImportFolder {
    std::string path;
    std::string staging;  // filled first
    std::string identity; // begins the marker file: which source it was made from
};

inline constexpr const char* kNoImportRoot = "No folder for application data (SDL_GetPrefPath failed)";

ImportFolder importFolder(const std::string& root, const std::string& name, const std::string& identity);

// Is a whole import of the same source there already? Then the result says so. What an import that was killed
// left behind is cleared away first.
bool reuseImport(const ImportFolder& folder, ImportResult& result);
void clearStaging(const ImportFolder& folder);
// Puts what was staged into its place. An older import stays when that fails, or when no data folder was
// staged; the result then has the message `incomplete`.
void finishImport(const ImportFolder& folder, const std::string& markerRest, const std::string& incomplete,
                  ImportResult& result);
// What the player added to the import that he has used so far, such as his own maps, is in the new one, too.
void bringAdditions(const std::string& usedDataDir, const ImportFolder& folder);

// The text as the name of a folder; letters of all scripts stay.
std::string importName(std::string text);

// Runs one import at a time, also of those of other programs, and notes how long it took.
ImportResult timedImport(const std::string& importRoot, const ImportProgress& progress,
                         const std::function<void(ImportResult&)>& run);

} // namespace vyr::platform
