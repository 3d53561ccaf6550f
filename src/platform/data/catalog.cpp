/*
 * Builds the catalog of what a data folder offers to play: campaign missions by house, custom
 * missions, community campaigns and skirmish maps. Catalog::load drives a Scanner, which indexes
 * the missions and maps folders once and writes its finds straight into the catalog. The order of
 * the steps matters: the game's text comes first because briefings and titles are looked up in it,
 * and custom missions must be complete and sorted before campaigns are built, since campaigns
 * refer to them by place. The free functions at the end prepare titles and texts for display and
 * supply the natural order used in sorting.
 */
#include "platform/data/catalog.h"

#include "formats/data/content.h"
#include "formats/data/files.h"
#include "formats/data/names.h"
#include "formats/text/folders.h"
#include "formats/text/languages.h"
#include "formats/text/text_tools.h"
#include "platform/data/data_folder.h"
#include "platform/data/game_text.h"
#include "platform/data/language.h"
#include "render/text/translate.h"

#include <SDL3/SDL_log.h>

#include <algorithm>
#include <exception>
#include <filesystem>
#include <format>
#include <fstream>
#include <map>
#include <optional>
#include <system_error>

namespace vyr::platform {

namespace fs = std::filesystem;
namespace lang = formats::lang;
namespace names = formats::names;
using formats::FolderIndex;
using formats::lowerCase;
using formats::MissionIni;
using formats::StringTable;

namespace {

constexpr std::uintmax_t kExtensionOffset = 68066; // the older game's mission files end here

// Returns null for an unknown key. Otherwise the pointer leads into the table and holds only as
// long as the table is unchanged.
const std::string* textOf(const StringTable& table, const std::string& key) {
    const auto found = table.index.find(key);
    return found == table.index.end() ? nullptr : &table.entries[found->second].second;
}

// Looks for data behind the normal end of a mission file. If the file can't be measured or has
// fewer than four bytes there, the mission is left as it was.
void probeMissionExtension(const std::string& missionFile, MissionInfo& mission) {
    std::error_code error;
    const std::uintmax_t size = fs::file_size(missionFile, error);
    // The error has to be tested as well: on failure file_size returns the largest possible
    // number, which would pass the size test.
    if (error || size < kExtensionOffset + 4) return;
    mission.hasExtension = true;
    std::ifstream file(missionFile, std::ios::binary);
    file.seekg(kExtensionOffset);
    const int low = file.get(), high = file.get();
    // The low byte comes first, so the bytes 2 and 1 give 2 + 256 = 258. If either read failed,
    // the count keeps its default.
    if (file) mission.extensionCount = low | high << 8;
}

// The members that the .ini gives to every mission that has one.
MissionInfo describe(const MissionIni& ini, const std::string& stem) {
    MissionInfo mission;
    mission.name = stem;
    // Without a name in the .ini the title is the file's stem; addIniMission recognises an unnamed
    // mission by that.
    mission.title = ini.name.empty() ? stem : lang::sourceToUtf8(ini.name, ini.codepage);
    mission.label = labelFromTitle(mission.title);
    mission.author = lang::sourceToUtf8(ini.author, ini.codepage);
    // Only the low three bits count, so a sideId of 9 gives side 1; zero and negative ids give
    // side 0.
    mission.side = ini.sideId > 0 ? ini.sideId & 7 : 0;
    // A side beyond the named houses has no house, marked by -1.
    mission.house = mission.side < std::ssize(kHouseNames) ? mission.side : -1;
    mission.number = ini.missionNumber;
    // An empty briefing stays empty, which is the sign for addIniMission to look one up by key.
    if (!ini.briefing.empty())
        mission.briefing =
            cleanText(lang::sourceToUtf8(formats::missionBriefingText(ini.briefing), ini.codepage));
    return mission;
}

// Holds references to the catalog and the data folder's path, so both must outlive it. The scans
// share its indexes and caches, and some use what an earlier one left: scanBuiltinCampaigns fills
// allMissionsOpen for buildCommunityCampaigns, for instance.
class Scanner {
public:
    Scanner(Catalog& result, const std::string& dir)
        : catalog(result), dataDir(dir), missionsDir(formats::missionsDir(dir)),
          mapsDir(formats::dataSubdir(dir, names::kMaps)), missionFiles(formats::indexFolder(missionsDir)),
          mapFiles(formats::indexFolder(mapsDir)) {}

    // Lists each .ini that has a map and a mission file with the same stem. The index is searched
    // with lower-case keys, while its values give the names used to open files.
    void scanMissionsFolder() {
        for (const auto& [key, file] : missionFiles) {
            // Shorter than five characters means there is no stem in front of ".ini".
            if (key.size() < 5 || !key.ends_with(".ini")) continue;
            const std::string lowerStem = key.substr(0, key.size() - 4);
            const auto map = missionFiles.find(lowerStem + ".map");
            const bool hasMap = map != missionFiles.end();
            if (!hasMap || !hasMissionFile(lowerStem)) {
                // A localized .ini belongs to another mission's .ini, so its lack of a map is no
                // reason for a message.
                if (!formats::isLocalizedIniName(file))
                    SDL_Log("%s is not listed: no %s", file.c_str(), hasMap ? "mission file" : "map");
                continue;
            }
            addIniMission(file, lowerStem, map->second);
        }
    }

    // Adds campaign missions that have a map and a mission file but no .ini, taking their number,
    // label and briefing key from the file name.
    void scanOriginalCampaign() {
        for (const auto& [key, file] : missionFiles) {
            // Four characters of stem and four of ".map".
            if (key.size() != 8 || !key.ends_with(".map")) continue;
            const std::string stem = key.substr(0, 4);
            const std::int32_t house = formats::originalCampaignHouse(stem);
            // A stem with an .ini is left to scanMissionsFolder; without this test such a mission
            // could be listed twice.
            if (house < 0 || missionFiles.contains(stem + ".ini") || !hasMissionFile(stem)) continue;

            MissionInfo mission;
            mission.mapFile = file;
            mission.name = file.substr(0, 4);
            mission.side = mission.house = house;
            mission.number = stem[1] - '0';
            mission.label = std::format("Mission {}", stem[1]);
            // The fourth character tells versions of one mission apart. A letter is added only if
            // the other version's map exists too: with both present, mission 3 is shown as
            // "Mission 3a" and "Mission 3b", otherwise as "Mission 3".
            const char otherVersion = stem[3] == '1' ? '2' : '1';
            if (missionFiles.contains(stem.substr(0, 3) + otherVersion + ".map"))
                mission.label += static_cast<char>(stem[3] - '1' + 'a');
            mission.title = std::format("{} {}", kHouseNames[house], mission.label);
            // The key contains house and number but no version, so both versions of a mission
            // share one briefing.
            const std::string key2 = std::format("{}M{}Text2", names::kHouseInitials[house], stem[1]);
            if (const std::string* text = textOf(catalog.gameText, key2))
                mission.briefing = cleanText(lang::sourceToUtf8(*text, codepage));
            catalog.campaignMissions[house].push_back(std::move(mission));
        }
    }

    // Appends the missions of the built-in folders to customMissions. A mission with the same
    // name, whatever its case, replaces the one found before it, including one from an earlier
    // built-in folder.
    void scanBuiltinCampaigns() {
        std::map<std::string, std::size_t> known; // places in customMissions, by lower-cased name
        for (std::size_t i = 0; i < catalog.customMissions.size(); i++)
            known[lowerCase(catalog.customMissions[i].name)] = i;
        // Runs parallel to customMissions, so each push_back to one needs a push_back to the
        // other. Replaced missions are only marked at first, since erasing them at once would
        // shift the places held in known.
        std::vector<bool> replaced(catalog.customMissions.size());
        for (const std::string& folder : builtinMissionDirs()) {
            const std::string campaign = fs::path(folder).filename().string();
            const std::string open =
                lowerCase(formats::iniGet(formats::readIni(formats::findFileInFolder(folder, "campaign.ini")),
                                          "Campaign", "AllMissionsOpen"));
            // Kept by folder name until buildCommunityCampaigns has campaigns to give it to. A
            // value other than these three counts as no.
            allMissionsOpen[campaign] = open == "1" || open == "yes" || open == "true";
            for (const std::string& stem : missionStems(folder)) {
                std::optional<MissionInfo> mission = builtinMission(folder, campaign, stem);
                if (!mission) continue;
                // For a name already known, emplace changes nothing and returns the old entry. Its
                // old place must be marked before the new one is written over it; the 0 is only a
                // filler until then.
                const auto [same, isNew] = known.emplace(lowerCase(stem), 0);
                if (!isNew) replaced[same->second] = true;
                same->second = catalog.customMissions.size();
                catalog.customMissions.push_back(std::move(*mission));
                replaced.push_back(false);
            }
        }
        std::size_t place = 0;
        // The predicate ignores the mission and goes by position, which is why both vectors must
        // be equally long. Capturing place by reference keeps the count going even if the
        // algorithm copies the predicate.
        std::erase_if(catalog.customMissions, [&](const MissionInfo&) { return replaced[place++]; });
    }

    // Passes the missions on in the order of customMissions, so the numbers in a campaign's steps
    // are places in that vector. Sorting or erasing there afterwards would make campaigns point at
    // the wrong missions. The untranslated title is passed, so that grouping doesn't depend on the
    // chosen language.
    void buildCommunityCampaigns() {
        std::vector<formats::CommunityMissionRef> missions;
        for (const MissionInfo& mission : catalog.customMissions)
            missions.push_back({mission.name, mission.originalTitle, mission.author, mission.side,
                                mission.campaignFolder, mission.builtinCampaign});
        std::vector<std::string> faults;
        catalog.communityCampaigns = formats::buildCommunityCampaigns(missions, dataDir, &faults);
        for (const std::string& fault : faults) SDL_Log("%s", fault.c_str());
        for (formats::CommunityCampaign& campaign : catalog.communityCampaigns)
            if (!campaign.builtinFolder.empty()) {
                campaign.allMissionsOpen = allMissionsOpen[campaign.builtinFolder];
                // The campaign's shown title comes from its first mission's title, which may be
                // translated. If that can't be split into its parts, the campaign keeps the title
                // it has.
                const std::string& first = catalog.customMissions[campaign.steps[0].missions[0]].title;
                const formats::MissionNameParts shown = formats::parseCommunityMissionName(first);
                if (shown.valid)
                    campaign.title = shown.campaign + (shown.house.empty() ? "" : " - " + shown.house);
            }
    }

    // The reference text has to be loaded first, since both ways of adding maps call
    // skirmishTitle, which compares with it. A list with a "maps" section takes precedence over
    // guessing from file names.
    void scanSkirmishMaps() {
        loadReferenceText();
        const formats::IniFile list = formats::readIni(formats::findFileInFolder(mapsDir, kMapList));
        if (const formats::IniPairs* maps = formats::iniSection(list, "maps"))
            addListedMaps(*maps);
        else
            addMapsByName();
    }

private:
    Catalog& catalog;
    const std::string& dataDir;
    // Members are initialised in the order of declaration, so the folder paths must stay above the
    // indexes made from them.
    const std::string missionsDir, mapsDir;
    const FolderIndex missionFiles, mapFiles;
    const std::int32_t codepage = lang::activeCodepage();
    std::map<std::string, StringTable> missionTexts; // text files of missions; empty when there is none
    std::map<std::string, std::pair<std::string, FolderIndex>> intelFolders; // by campaign
    std::map<std::string, bool> allMissionsOpen;                             // by built-in campaign
    StringTable referenceText; // the data folder's own text when the game's text is a translation of it

    // Expects the stem in lower case. In the missions folder the underscore in front is optional,
    // in the maps folder it is required.
    bool hasMissionFile(const std::string& lowerStem) const {
        return missionFiles.contains(lowerStem + ".mis") || missionFiles.contains("_" + lowerStem + ".mis") ||
               mapFiles.contains("_" + lowerStem + ".mis");
    }

    // Reads the .ini twice, with the language's suffix for what is shown and without it for
    // originalTitle. The mission then goes to a house's campaign or to customMissions, depending
    // on its file name.
    void addIniMission(const std::string& iniFile, const std::string& lowerStem, const std::string& mapFile) {
        const std::string path = missionsDir + "/" + iniFile, stem = iniFile.substr(0, iniFile.size() - 4);
        const MissionIni ini = formats::loadMissionIni(path, campaignTextSuffix());
        MissionInfo mission = describe(ini, stem);
        mission.originalTitle = describe(formats::loadMissionIni(path), stem).title;
        // A title equal to the stem suggests that no name was read. Only then is the file read
        // once more, to tell a mission without a name from an .ini without a readable [Basic].
        if (mission.originalTitle == stem && !formats::iniSection(formats::readIni(path), "Basic"))
            SDL_Log("%s: no section [Basic] can be read in it", iniFile.c_str());
        mission.mapFile = mapFile;
        mission.campaignFolder = ini.campaignFolder;
        mission.modsFolder = ini.modsFolder;
        mission.intelId = ini.intelId;
        // A briefing written in the .ini itself goes before one named by key.
        if (mission.briefing.empty() && !ini.textUibBriefingKey.empty())
            mission.briefing = keyedBriefing(ini);
        if (!ini.intelId.empty()) mission.intel = intelPages(ini);
        for (const std::string& name : {lowerStem + ".mis", "_" + lowerStem + ".mis"})
            if (const auto file = missionFiles.find(name); file != missionFiles.end()) {
                probeMissionExtension(missionsDir + "/" + file->second, mission);
                break;
            }

        const std::int32_t house = formats::originalCampaignHouse(stem);
        if (house < 0) {
            catalog.customMissions.push_back(std::move(mission));
            return;
        }
        // For campaign missions the file name decides the house, whatever side the .ini gives.
        mission.house = house;
        // Cuts what stands before the word, so "Old Mission 3" becomes "Mission 3". missionLabel
        // translates only labels that start this way.
        if (const std::size_t word = mission.label.find("Mission"); word != std::string::npos)
            mission.label.erase(0, word);
        catalog.campaignMissions[house].push_back(std::move(mission));
    }

    // Tries the mission's own text file first, then the game's text. An entry that is found but
    // empty ends the search too. The two tables may differ in codepage, so the mission's is
    // detected from its own content.
    std::string keyedBriefing(const MissionIni& ini) {
        if (!ini.textUib.empty()) {
            const StringTable& table = missionText(ini);
            if (const std::string* text = textOf(table, ini.textUibBriefingKey))
                return cleanText(lang::sourceToUtf8(*text, lang::detectCodepage(table)));
        }
        const std::string* text = textOf(catalog.gameText, ini.textUibBriefingKey);
        return text ? cleanText(lang::sourceToUtf8(*text, codepage)) : std::string();
    }

    // Loads each text file once. The reference stays valid while others are added, because
    // std::map doesn't move its entries.
    const StringTable& missionText(const MissionIni& ini) {
        const auto [entry, isNew] = missionTexts.try_emplace(
            lowerCase(ini.campaignFolder + "/" + ini.modsFolder + "/" + ini.textUib));
        if (!isNew) return entry->second;
        const std::string path = formats::findOverlayFile(formats::missionModsDataDir(dataDir, ini), dataDir,
                                                          names::kUiData, ini.textUib);
        // If loading throws, the entry stays an empty table and remains in the cache, so the file
        // isn't tried, or its failure logged, for each mission that names it.
        try {
            if (!path.empty()) entry->second = formats::loadUib(path);
        } catch (const std::exception& error) {
            SDL_Log("%s: %s", path.c_str(), error.what());
        }
        return entry->second;
    }

    // Folder and content of a campaign's intel pages.
    const std::pair<std::string, FolderIndex>& intelFolder(const std::string& campaign) {
        // Cached even when the folder turns out to be empty, so missions of one campaign don't
        // repeat the search.
        const auto [entry, isNew] = intelFolders.try_emplace(campaign);
        if (isNew) {
            const std::string intel =
                formats::findInFolder(formats::customCampaignDir(dataDir, campaign), "Intel");
            entry->second.first = formats::findInFolder(intel, "Entries");
            entry->second.second = formats::indexFolder(entry->second.first);
        }
        return entry->second;
    }

    // Collects pages 1 to 4, preferring a translated file for each. A gap doesn't end the search:
    // with only pages 1 and 3 present, the result holds two texts.
    std::vector<std::string> intelPages(const MissionIni& ini) {
        std::vector<std::string> pages;
        const auto& [folder, files] = intelFolder(ini.campaignFolder);
        for (int number = 1; number <= 4 && !files.empty(); number++) {
            const std::string page = std::format("{}_{}", ini.intelId, number);
            const std::string translated = std::format("{}.{}.txt", page, campaignTextSuffix());
            const std::string name = files.contains(lowerCase(translated)) ? translated : page + ".txt";
            const auto known = files.find(lowerCase(name));
            // A name containing a slash leads below this folder, so its absence from the index
            // proves nothing and findFileInFolder decides.
            if (known == files.end() && !name.contains('/')) continue;
            std::string text = formats::readText(formats::findFileInFolder(folder, name)).value_or("");
            // Leaves lines ending in a plain newline, whichever way the file was written.
            std::erase(text, '\r');
            if (!text.empty()) pages.push_back(lang::sourceToUtf8(text, lang::detectCodepage(text)));
        }
        return pages;
    }

    // Gives the stems as they are spelled on disk, sorted by their bytes. campaign.ini describes
    // the folder itself and localized .ini files are translations, so neither counts as a mission.
    static std::vector<std::string> missionStems(const std::string& folder) {
        std::vector<std::string> stems;
        for (const auto& [key, file] : formats::indexFolder(folder))
            if (key.size() > 4 && key.ends_with(".ini") && key != "campaign.ini" &&
                !formats::isLocalizedIniName(file))
                stems.push_back(file.substr(0, file.size() - 4));
        std::ranges::sort(stems);
        return stems;
    }

    std::optional<MissionInfo> builtinMission(const std::string& folder, const std::string& campaign,
                                              const std::string& stem) const {
        const formats::BuiltinMission files = formats::findBuiltinMission(dataDir, {folder}, stem);
        // No mission file means no entry and no message; only a mission whose map can't be found
        // is logged.
        if (files.misPath.empty()) return {};
        if (files.mapPath.empty()) {
            SDL_Log("Built-in mission %s/%s: the map %s.MAP it runs on is not in this game data",
                    campaign.c_str(), stem.c_str(), files.baseMap.c_str());
            return {};
        }
        MissionInfo mission = describe(formats::loadMissionIni(files.iniPath, campaignTextSuffix()), stem);
        mission.originalTitle = describe(formats::loadMissionIni(files.iniPath), stem).title;
        // Named after the mission even when it runs on a base map under another name; mapName
        // below holds the map's real name.
        mission.mapFile = stem + ".MAP";
        mission.builtinCampaign = campaign;
        mission.mapName = files.mapInFolder ? stem : files.baseMap;
        probeMissionExtension(files.misPath, mission);
        return mission;
    }

    // Needed only when the language brings its own text. Otherwise, or if loading fails, the table
    // stays empty and skirmishTitle uses the listed titles.
    void loadReferenceText() {
        if (activeLanguage().ownTextFile.empty() && activeLanguage().textFile.empty()) return;
        try {
            const std::string path =
                formats::findFileInFolder(formats::dataSubdir(dataDir, names::kUiData), names::kTextTable);
            if (!path.empty()) referenceText = formats::loadUib(path);
        } catch (const std::exception& error) {
            SDL_Log("Text.UIB: %s", error.what());
        }
    }

    // A title that is the game's own is shown in the game's language.
    std::string skirmishTitle(const std::string& name, const std::string* listed) const {
        const std::string key = "map_" + name;
        const std::string* reference = referenceText.findNoCase(key);
        // A listed title is translated only if it equals the reference text, so a title that was
        // changed in the list is shown as written. An unlisted map needs only a reference entry.
        if (reference && (!listed || *listed == *reference)) {
            const std::string* text = catalog.gameText.findNoCase(key);
            if (text && !text->empty()) return lang::sourceToUtf8(*text, codepage);
        }
        // The list doesn't state its codepage, so it is detected for each title; without a title
        // the map's name is shown.
        return listed ? lang::sourceToUtf8(*listed, lang::detectCodepage(*listed)) : name;
    }

    // Keeps the order of the list and passes over entries whose map isn't in the folder. The
    // number of players comes from the title, else from the name's first digit, else from the
    // map's start positions.
    void addListedMaps(const formats::IniPairs& maps) {
        for (const auto& [name, title] : maps) {
            const auto file = mapFiles.find(lowerCase(name) + ".map");
            if (file == mapFiles.end()) continue;
            std::int32_t players = formats::isDigit(name.empty() ? ' ' : name[0]) ? name[0] - '0' : 0;
            // "Twin Peaks (6 players)"
            const std::size_t end = std::min(title.find(" player"), title.size());
            // Steps back from " player" over the digits before it. In "Twin Peaks (6 players)" end
            // is 13 and start moves to 12, which yields 6. If " player" isn't found, end is the
            // title's length and the loop doesn't run.
            std::size_t start = end;
            while (end < title.size() && start > 0 && formats::isDigit(title[start - 1])) start--;
            if (start < end)
                players = formats::leadingInt(std::string_view(title).substr(start, end - start));
            // A count of 0 or 1 can't be right for a battle, so the map itself is asked; if that
            // gives no more than 1 either, 8 is assumed.
            if (players <= 1) players = formats::mapStartPositions(mapsDir + "/" + file->second);
            catalog.skirmishMaps.push_back(
                {name, skirmishTitle(name, &title), file->second, players <= 1 ? 8 : players});
        }
    }

    void addMapsByName() {
        for (const auto& [key, file] : mapFiles) {
            // "2play1.map" is the shortest name accepted, with ten characters. At least one
            // character therefore follows "play", which keeps substr(5) in the sort below within
            // the name.
            if (key.size() < 10 || !formats::isDigit(key[0]) || !key.substr(1).starts_with("play") ||
                !key.ends_with(".map"))
                continue;
            const std::string name = file.substr(0, file.size() - 4);
            catalog.skirmishMaps.push_back(
                {name, skirmishTitle(name, nullptr), file, std::max(key[0] - '0', 2)});
        }
        // By players, then by the number after "play" as a number, so that "2play2" comes before
        // "2play10".
        std::ranges::stable_sort(catalog.skirmishMaps, {}, [](const SkirmishMap& map) {
            return std::pair(map.players, formats::leadingNumber(std::string_view(map.name).substr(5)));
        });
    }
};

} // namespace

Catalog Catalog::load(const std::string& dataDir) {
    Catalog catalog;
    try {
        // A failure here isn't the end: the text stays empty, and the scans go on without the
        // briefings and titles it would have given.
        catalog.gameText = loadGameText(dataDir);
    } catch (const std::exception& error) {
        SDL_Log("Text.UIB: %s", error.what());
    }
    Scanner scanner(catalog, dataDir);
    scanner.scanMissionsFolder();
    scanner.scanOriginalCampaign();
    scanner.scanBuiltinCampaigns();
    // Missions with and without an .ini were added by separate scans; sorting by map file puts
    // them into one sequence for each house.
    for (auto& missions : catalog.campaignMissions)
        std::ranges::stable_sort(missions, {},
                                 [](const MissionInfo& mission) { return lowerCase(mission.mapFile); });
    // This is the last change to the order of customMissions and must stay ahead of
    // buildCommunityCampaigns, which stores places in it.
    std::ranges::stable_sort(catalog.customMissions, naturalLess, &MissionInfo::title);
    scanner.buildCommunityCampaigns();
    scanner.scanSkirmishMaps();
    SDL_Log("Catalog: %zu/%zu/%zu campaign missions, %zu custom missions, %zu community campaigns, %zu "
            "skirmish maps",
            catalog.campaignMissions[0].size(), catalog.campaignMissions[1].size(),
            catalog.campaignMissions[2].size(), catalog.customMissions.size(),
            catalog.communityCampaigns.size(), catalog.skirmishMaps.size());
    return catalog;
}

// Splits a title at " (": "Twin Peaks (6 players)" gives the title "Twin Peaks" and the detail "6
// players".
MpMap mpMapOf(const SkirmishMap& map) {
    MpMap result;
    result.mapFile = map.mapFile;
    result.name = map.name;
    const std::size_t detail = map.title.find(" (");
    result.title = map.title.substr(0, detail);
    // Without the test, npos + 2 would wrap round to 1 and a title without brackets would lose its
    // first letter to become the detail.
    if (detail != std::string::npos) result.detail = map.title.substr(detail + 2);
    if (result.detail.ends_with(')')) result.detail.pop_back();
    result.players = std::clamp(map.players, 2, 8);
    // The name is compared in upper case, so its spelling on disk doesn't make a stock map a
    // community map.
    result.community = !std::ranges::contains(names::kStockMaps, formats::upperCase(map.name));
    result.group = render::tr(result.community ? "Community maps" : "Original maps");
    return result;
}

// Expects UTF-8, so callers convert first. Turns the marks for breaks into newlines and drops
// newlines and spaces at the start: "__Hello" becomes "Hello".
std::string cleanText(std::string_view text) {
    std::string clean;
    for (std::size_t i = 0; i < text.size(); i++) {
        if (text.substr(i).starts_with("__")) {
            clean += "\n\n";
            // Both marks are two bytes long; this skips the second byte and the loop's own step
            // the first.
            i++;
        } else if (text.substr(i).starts_with("\u00AC")) { // the older game's line break
            clean += '\n';
            i++;
        } else {
            clean += text[i];
        }
    }
    // A text of nothing but breaks and spaces gives npos, which min turns into the length, so the
    // result is empty where substr would otherwise throw.
    return clean.substr(std::min(clean.find_first_not_of("\n "), clean.size()));
}

// Takes what follows the last " - ", so "A - B - C" gives "C"; a title without one is its own
// label.
std::string labelFromTitle(const std::string& title) {
    const std::size_t last = title.rfind(" - ");
    return last == std::string::npos ? title : title.substr(last + 3);
}

// Compares runs of digits as numbers and other characters without regard to case, so "Map 2" comes
// before "Map 10".
bool naturalLess(std::string_view a, std::string_view b) {
    while (!a.empty() && !b.empty()) {
        if (formats::isDigit(a[0]) && formats::isDigit(b[0])) {
            const std::int64_t numberA = formats::leadingNumber(a), numberB = formats::leadingNumber(b);
            if (numberA != numberB) return numberA < numberB;
            // Equal numbers are skipped as whole runs, however many digits each has, so "Map 07"
            // and "Map 7" rank as equal.
            a.remove_prefix(std::min(a.find_first_not_of("0123456789"), a.size()));
            b.remove_prefix(std::min(b.find_first_not_of("0123456789"), b.size()));
        } else {
            // Unsigned, so that the bytes of non-ASCII letters in UTF-8 sort after ASCII instead
            // of counting as negative where char is signed.
            const auto charA = static_cast<unsigned char>(formats::lowerChar(a[0]));
            const auto charB = static_cast<unsigned char>(formats::lowerChar(b[0]));
            if (charA != charB) return charA < charB;
            a.remove_prefix(1);
            b.remove_prefix(1);
        }
    }
    // At least one side is used up here, so this is true only when a ended first; two texts that
    // both ended are equal, as sorting requires.
    return a.size() < b.size();
}

// Labels are stored in English and translated when shown: "Mission 3a" passes "3a" to the
// translated pattern. Labels that don't start with "Mission " are returned unchanged.
std::string missionLabel(const std::string& label) {
    constexpr std::string_view kStart = "Mission ";
    return label.starts_with(kStart) ? render::trf("Mission %s", label.c_str() + kStart.size()) : label;
}

} // namespace vyr::platform
