// The .ini beside a mission: its names, texts and rules, and the campaign files it brings along.
#pragma once

#include "formats/text/ini_file.h"

#include <array>
#include <cstdint>
#include <map>
#include <string>
#include <string_view>

namespace vyr::formats {

struct MissionIni {
    bool loaded = false; // false only when there is no such file
    std::string name;
    std::string author;
    std::string music;
    std::int32_t sideId = -1;
    std::int32_t missionNumber = 0;
    std::string textUib;
    std::string textUibBriefingKey;
    std::string briefing;
    std::string baseMap;
    std::string campaignFolder;
    std::string modsFolder;
    std::string coloursFile;
    std::string playersFile;
    std::string intelId;
    IniPairs vars;
    std::map<std::int32_t, std::string> text;
    std::array<std::string, 8> sides;
    std::int32_t codepage = 1252; // of name, author, briefing, text and sides; see lang::detectCodepage
};

MissionIni parseMissionIni(const IniFile& ini);
MissionIni loadMissionIni(const std::string& path);
// With the translated variant ("stem.fr.ini") merged over it, when there is one.
MissionIni loadMissionIni(const std::string& path, std::string_view languageSuffix);

IniFile mergeLocalizedIni(const IniFile& base, const IniFile& localized); // all in UTF-8
std::string localizedIniPath(const std::string& path, std::string_view languageSuffix);
bool isLocalizedIniName(std::string_view fileName);

std::string missionBriefingText(std::string_view text); // as it is shown

} // namespace vyr::formats
