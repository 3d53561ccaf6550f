// Stand-ins until the readers of the game's files exist.
#include "formats/text/community.h"
#include "formats/text/folders.h"
#include "formats/text/translations.h"

namespace vyr::formats {
// Gives a file without sections for any input, so bad or missing input can't be told from good
// here.
IniFile parseIni(std::string_view) {
    return {};
}
IniFile readIni(const std::string&) {
    return {};
}
// Null means that the section is absent, so callers must test the pointer before they loop over
// it.
const IniPairs* iniSection(const IniFile&, std::string_view) {
    return nullptr;
}
// The fallback is the answer to every question, so a caller sees the same as with a key that isn't
// set.
std::string iniGet(const IniFile&, std::string_view, std::string_view, std::string_view fallback) {
    return std::string(fallback);
}
// Returns an unchanged copy: no bytes are converted to UTF-8 here.
IniFile ini8(const IniFile& ini) {
    return ini;
}
// The mission comes back with loaded still false, while the function of the same signature in
// mission_ini.cpp sets it. One program can hold only one of the two definitions, which goes for
// the other functions shared with that file as well.
MissionIni parseMissionIni(const IniFile&) {
    return {};
}
MissionIni loadMissionIni(const std::string&) {
    return {};
}
MissionIni loadMissionIni(const std::string&, std::string_view) {
    return {};
}
bool isLocalizedIniName(std::string_view) {
    return false;
}
// Underscores stay as they are, so a briefing shows on one line.
std::string missionBriefingText(std::string_view text) {
    return std::string(text);
}
std::string findInFolder(const std::string&, const std::string&) {
    return {};
}
std::string findFileInFolder(const std::string&, const std::string&) {
    return {};
}
// Builds the path without looking whether the folder exists.
std::string missionsDir(const std::string& dataDir) {
    return dataDir + "/Missions";
}
std::string findDataMap(const std::string&, const std::string&) {
    return {};
}
std::string customCampaignDir(const std::string&, const std::string&) {
    return {};
}
std::string missionModsDataDir(const std::string&, const MissionIni&) {
    return {};
}
std::string findOverlayFile(const std::string&, const std::string&, const std::string&, const std::string&) {
    return {};
}
std::array<std::string, 8> loadPlayersFile(const std::string&) {
    return {};
}
std::int32_t originalCampaignHouse(std::string_view) {
    return -1;
}
BuiltinMission findBuiltinMission(const std::string&, const std::vector<std::string>&, const std::string&) {
    return {};
}
MissionNameParts parseCommunityMissionName(std::string_view) {
    return {};
}
std::int32_t CommunityCampaign::missionCount() const {
    return 0;
}
std::vector<CommunityCampaign> buildCommunityCampaigns(const std::vector<CommunityMissionRef>&,
                                                       const std::string&) {
    return {};
}
CommunityProgress CommunityProgress::load(const std::string&) {
    return {};
}
// Reports failure without calling the writer, so nothing reaches the disk.
bool CommunityProgress::save(const std::string&, const FileWriter&) const {
    return false;
}
bool CommunityProgress::isWon(std::string_view, std::string_view) const {
    return false;
}
// Nothing is remembered: isWon still says false for a mission that was just marked.
void CommunityProgress::markWon(std::string_view, std::string_view) {}
bool communityStepWon(const CommunityCampaign&, std::int32_t, const CommunityProgress&) {
    return false;
}
bool communityStepUnlocked(const CommunityCampaign&, std::int32_t, const CommunityProgress&) {
    return false;
}
std::int32_t communityWonSteps(const CommunityCampaign&, const CommunityProgress&) {
    return 0;
}
// Together with communityWonSteps this gives 0 of 0, so a test for "won at least as many as
// required" holds although communityStepWon denies every step.
std::int32_t communityRequiredSteps(const CommunityCampaign&) {
    return 0;
}
std::int32_t communityNextStep(const CommunityCampaign&, const CommunityProgress&) {
    return -1;
}
} // namespace vyr::formats

namespace vyr::formats::lang {
std::string ruTextCode(RuText) {
    return "fixes";
}
// Knows no code, not even the "fixes" that ruTextCode returns, so a stored choice doesn't survive
// the round trip.
std::optional<RuText> ruTextFromCode(std::string_view) {
    return {};
}
Translation scanTranslation(const std::string&) {
    return {};
}
std::string findAiVoices(const std::string&) {
    return {};
}
std::string findRuFixes(const std::vector<std::string>&) {
    return {};
}
std::string fenwrightText(const std::string&, Id) {
    return {};
}
std::string fenwrightVoices(const std::string&, Id) {
    return {};
}
Availability availability(Id, const Sources&) {
    return {};
}
// Even the voices and cutscenes of the selection are dropped; the result holds defaults only.
Resolved resolve(const Selection&, const Sources&) {
    return {};
}
// Without entries, applyOwnText returns its table unchanged.
OwnText parseOwnText(std::string_view) {
    return {};
}
} // namespace vyr::formats::lang
