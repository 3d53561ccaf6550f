// Where the older game's data lies, and the folders of the program that go with it. An empty text means
// "none"; nothing here throws.
#pragma once

#include "platform/base/user_folders.h"

#include <string>
#include <vector>

namespace vyr::platform {

bool isDataDir(const std::string& path);
// The data folder at or below a folder that someone named.
std::string normalizeDataDir(const std::string& path);
// An explicit folder is the only one looked at. `examined` receives every place tried.
std::string discoverDataDir(const std::string& explicitDir, const std::string& settingsDir,
                            std::vector<std::string>* examined = nullptr);

// The sample game is played while there is no other data. It comes with campaigns and art packs of its own,
// which no other game may use: useFoldersOf() sees to that whenever the data folder in use changes.
bool isSampleGame(const std::string& dataDir);
void useFoldersOf(const std::string& dataDir);

// In the folder of a finished import.
inline constexpr const char* kExtractedMarker = ".vyr-extracted";

// Imports are unpacked here, films kept beside it. The override comes from the command line.
std::string gameDataRoot(const std::string& importRoot);
std::string appMoviesDir(const std::string& importRoot);
std::string portableMoviesDir();

// The campaigns that ship with the program, and their folders; each list is made once.
std::string builtinCampaignsDir();
const std::vector<std::string>& builtinMissionDirs();

// Game material in the user's Documents and usual places of an installation: other systems have these.
struct DocumentsScan {
    std::vector<std::string> gameFolders;
    std::vector<std::string> installers;
    std::vector<std::string> ps1Images;
    std::vector<std::string> others;
    std::vector<std::string> cdImages;
    int cutscenes = 0;
};
std::string documentsDir();
DocumentsScan scanDocuments();
std::vector<std::string> documentsMovieDirs();
std::vector<std::string> usualInstallDirs();

} // namespace vyr::platform
