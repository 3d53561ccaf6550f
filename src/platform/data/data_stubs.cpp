// Stand-ins until the readers of the game's files exist.
#include "platform/data/data_folder.h"
#include "platform/data/game_start.h"
#include "platform/data/language.h"

namespace vyr::platform {
// Answers the questions about data folders, languages and voices with fixed, mostly empty results,
// so that callers link and run as if no game data were present. A program can link either this or
// data_folder.cpp, since both define functions such as isDataDir(). Nothing is stored:
// applyLanguage() and noteAiVoicesChanged() have no effect on later answers.
bool isDataDir(const std::string&) {
    return false;
}
std::string normalizeDataDir(const std::string&) {
    return {};
}
std::string discoverDataDir(const std::string&, const std::string&, std::vector<std::string>*) {
    return {};
}
std::string gameDataRoot(const std::string& root) {
    // The override is passed through; without one the result is empty, and no default folder is
    // made up.
    return root;
}
std::string appMoviesDir(const std::string&) {
    return {};
}
std::string portableMoviesDir() {
    return {};
}
std::string builtinCampaignsDir() {
    return {};
}
const std::vector<std::string>& builtinMissionDirs() {
    // Static, because the caller receives a reference that must stay valid after the return.
    static const std::vector<std::string> none;
    return none;
}
std::string documentsDir() {
    return {};
}
DocumentsScan scanDocuments() {
    return {};
}
std::vector<std::string> documentsMovieDirs() {
    return {};
}
std::vector<std::string> usualInstallDirs() {
    return {};
}
formats::lang::Selection languageSelection(const Settings&) {
    return {};
}
std::string languageKey(const Settings&) {
    return {};
}
void noteAiVoicesChanged() {}
// The number stays the same, so a caller that compares it with an earlier one sees no change.
std::int32_t aiVoicesGeneration() {
    return 0;
}
std::string defaultTranslationDir(const std::string&) {
    return {};
}
std::string translationDir(const Settings&, const std::string&) {
    return {};
}
std::string defaultAiVoicesDir() {
    return {};
}
std::string aiVoicesDir(const Settings&) {
    return {};
}
std::string findOwnRuText(const std::string&) {
    return {};
}
bool ps1DiscIsRussian(const std::string&) {
    return false;
}
void applyLanguage(const Settings&, const std::string&, const std::string&, const std::string&) {}
const formats::lang::Resolved& activeLanguage() {
    static const formats::lang::Resolved english;
    return english;
}
const formats::lang::Sources& languageSources() {
    static const formats::lang::Sources none;
    return none;
}
} // namespace vyr::platform
