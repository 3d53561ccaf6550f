/*
 * Reads a mission's settings out of its .ini and, when a language is asked for, lays a translated
 * .ini from the same folder over it. The merge happens on the raw sections, in UTF-8, before
 * parsing, so one parser serves both cases. Afterwards the localized load puts back the fields
 * that must match the base file byte for byte. The codepage is guessed last, from the texts
 * already gathered in the mission.
 */
#include "formats/text/mission_ini.h"

#include "formats/data/files.h"
#include "formats/text/languages.h"
#include "formats/text/text_tools.h"

#include <algorithm>
#include <filesystem>
#include <system_error>
#include <unordered_map>

namespace vyr::formats {

namespace {

// Looks only at what players read. File and folder names and the vars stay out, so they can't sway
// the guess.
std::int32_t codepageOfTexts(const MissionIni& mission) {
    std::string all = mission.name + ' ' + mission.author + ' ' + mission.briefing;
    for (const auto& [number, text] : mission.text) all += ' ' + text;
    for (const std::string& side : mission.sides) all += ' ' + side;
    return lang::detectCodepage(all);
}

} // namespace

// Marks the mission as loaded even when the file is empty; missing values then read as empty
// strings or zero.
MissionIni parseMissionIni(const IniFile& ini) {
    MissionIni mission;
    mission.loaded = true;
    mission.name = iniGet(ini, "Basic", "Name");
    mission.author = iniGet(ini, "Basic", "Author");
    mission.music = iniGet(ini, "Basic", "Music");
    const std::string side = iniGet(ini, "Basic", "SideId");
    // leadingInt gives 0 for an empty text, which would pass for side 0, so without the key the
    // default of -1 has to stay.
    if (!side.empty()) mission.sideId = leadingInt(side);
    mission.missionNumber = leadingInt(iniGet(ini, "Basic", "MissionNumber"));
    mission.textUib = iniGet(ini, "Basic", "TextUib");
    mission.textUibBriefingKey = iniGet(ini, "Basic", "TextUibBriefingKey");
    mission.briefing = iniGet(ini, "Basic", "Briefing");
    mission.baseMap = iniGet(ini, "Basic", "BaseMap");
    mission.campaignFolder = iniGet(ini, "Data", "CampaignFolder");
    mission.modsFolder = iniGet(ini, "Data", "ModsFolder");
    mission.coloursFile = iniGet(ini, "Data", "ColoursFile");
    mission.playersFile = iniGet(ini, "Data", "PlayersFile");
    mission.intelId = iniGet(ini, "Data", "IntelId");

    if (const IniPairs* vars = iniSection(ini, "Vars")) mission.vars = *vars;
    // Keys count by their leading number, and emplace keeps the first of equal ones: "7" and "07"
    // both mean text 7, and the later one is dropped. Keys that start with anything but a digit
    // are ignored.
    if (const IniPairs* texts = iniSection(ini, "Text"))
        for (const auto& [key, value] : *texts)
            if (!key.empty() && isDigit(key.front())) mission.text.emplace(leadingInt(key), value);
    // Only the one-character keys "0" to "7" fit the array of eight. The first value that isn't
    // empty wins.
    if (const IniPairs* sides = iniSection(ini, "Sides"))
        for (const auto& [key, value] : *sides)
            if (key.size() == 1 && key[0] >= '0' && key[0] <= '7' && mission.sides[key[0] - '0'].empty())
                mission.sides[key[0] - '0'] = value;
    mission.codepage = codepageOfTexts(mission);
    return mission;
}

MissionIni loadMissionIni(const std::string& path) {
    return exists(path) ? parseMissionIni(readIni(path)) : MissionIni{};
}

MissionIni loadMissionIni(const std::string& path, std::string_view languageSuffix) {
    const std::string localized = localizedIniPath(path, languageSuffix);
    // A translated file counts only beside an existing base file; without the base the result is
    // the unloaded default.
    if (localized.empty() || !exists(path)) return loadMissionIni(path);
    const IniFile base = readIni(path), translation = readIni(localized);
    MissionIni mission = parseMissionIni(mergeLocalizedIni(base, translation));
    // Names of files and folders keep the bytes that the base file has: in UTF-8 they may not be found, and
    // the mission would have other rules than in the next language.
    const MissionIni own = parseMissionIni(base);
    for (const auto name : {&MissionIni::campaignFolder, &MissionIni::modsFolder, &MissionIni::coloursFile,
                            &MissionIni::playersFile, &MissionIni::intelId})
        mission.*name = own.*name;
    // These two may be translated. When the translation says nothing, the base value returns in
    // its own bytes instead of the UTF-8 form that the merge made.
    if (iniGet(translation, "Basic", "TextUib").empty()) mission.textUib = own.textUib;
    if (iniGet(translation, "Basic", "Music").empty()) mission.music = own.music;
    return mission;
}

// Only the basic and text sections are taken from the translation; all others come from the base
// alone. Keys match without regard to case, and an empty translated value never erases a base
// value.
IniFile mergeLocalizedIni(const IniFile& base, const IniFile& localized) {
    IniFile result = ini8(base);
    const IniFile translation = ini8(localized);
    for (const char* section : {"basic", "text"}) {
        const IniPairs* pairs = iniSection(translation, section);
        if (!pairs) continue;
        IniPairs& merged = result[section];
        std::unordered_map<std::string, std::size_t> places; // the first of equal keys counts
        for (std::size_t i = 0; i < merged.size(); i++) places.emplace(lowerCase(merged[i].first), i);
        for (const auto& [key, value] : *pairs) {
            if (value.empty()) continue;
            // The size is the position a new key will get, so this must come before the append.
            // With three pairs present, a new key is noted at place 3 and then lands there. A key
            // repeated in the translation finds that place again and overwrites it, so its last
            // non-empty value stays.
            const auto [place, isNew] = places.emplace(lowerCase(key), merged.size());
            if (isNew)
                merged.emplace_back(key, value);
            else
                merged[place->second].second = value;
        }
    }
    return result;
}

std::string localizedIniPath(const std::string& path, std::string_view languageSuffix) {
    if (path.empty() || languageSuffix.empty()) return {};
    return findFileNoCase(std::filesystem::path(path).parent_path().string(),
                          fileStem(path) + "." + std::string(languageSuffix) + ".ini");
}

// Languages with an empty suffix are passed over; their ending would come out as "..ini".
bool isLocalizedIniName(std::string_view fileName) {
    return std::ranges::any_of(lang::kInfo, [&](const lang::Info& language) {
        return *language.campaignSuffix &&
               endsWithNoCase(fileName, "." + std::string(language.campaignSuffix) + ".ini");
    });
}

// Underscores stand for line breaks, and leading breaks and blanks are dropped: "__Go_north"
// becomes "Go", a break, "north". A text of nothing else finds no first character, and the limit
// to size makes it empty instead of letting substr throw.
std::string missionBriefingText(std::string_view text) {
    std::string shown(text);
    std::ranges::replace(shown, '_', '\n');
    return shown.substr(std::min(shown.find_first_not_of("\n "), shown.size()));
}

} // namespace vyr::formats
