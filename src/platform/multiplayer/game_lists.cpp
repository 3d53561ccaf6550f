/*
 * Both lists are gathered the same way: sources are walked in a fixed order and a set remembers
 * the files already listed, so the first source to offer a file decides its title and group. The
 * map list joins the catalog's skirmish maps, the .map files on disk and the custom missions, then
 * moves the community entries to the end. The mission list comes from the catalog alone and keeps
 * the order in which its loops add entries.
 */
#include "platform/multiplayer/game_lists.h"

#include "formats/data/content.h"
#include "formats/data/files.h"
#include "formats/text/folders.h"
#include "formats/text/text_tools.h"
#include "render/text/translate.h"

#include <algorithm>
#include <filesystem>
#include <set>

namespace vyr::platform {

using formats::lowerCase;
using render::tr;

std::vector<MpMap> mpMapList(const Catalog& catalog, const std::string& dataDir) {
    namespace fs = std::filesystem;
    std::vector<MpMap> maps;
    // Kept in lower case, so "Dune.map" and "dune.map" count as one. The skirmish maps claim their
    // names first, and a community file with the same name is then dropped.
    std::set<std::string> taken; // files
    for (const SkirmishMap& map : catalog.skirmishMaps) {
        maps.push_back(mpMapOf(map));
        taken.insert(lowerCase(map.mapFile));
    }
    const auto add = [&](const std::string& file, const std::string& path, const std::string& title,
                         const std::string& detail) {
        // An empty path counts as no start positions. The player test stands before the insert, so
        // a file with too few places does not claim its name. One with 12 positions is listed with
        // 8 players.
        const int players = path.empty() ? 0 : formats::mapStartPositions(path);
        if (players < 2 || !taken.insert(lowerCase(file)).second) return;
        maps.push_back({.mapFile = file,
                        .name = fs::path(file).stem().string(),
                        .title = title,
                        .detail = detail,
                        .group = tr("Community maps"),
                        .players = std::min(players, 8),
                        .community = true});
    };

    const std::string folder = formats::dataSubdir(dataDir, formats::names::kMaps);
    std::vector<fs::path> files;
    // With an error code the iteration ends quietly when the folder is absent or unreadable, and
    // the other sources are still listed.
    std::error_code error;
    for (fs::directory_iterator at(folder, error), end; !error && at != end; at.increment(error))
        if (lowerCase(at->path().extension().string()) == ".map") files.push_back(at->path());
    // Directory order is unspecified, so sorting gives the same list on each run.
    std::ranges::sort(files);
    for (const fs::path& file : files) add(file.filename().string(), file.string(), file.stem().string(), "");
    // These come after the files on disk: a mission whose map was already found there keeps the
    // file's entry, without the mission's title and author.
    for (const MissionInfo& mission : catalog.customMissions) {
        if (!mission.builtinCampaign.empty() || !mission.modsFolder.empty()) continue;
        add(mission.mapFile, formats::findDataMap(dataDir, mission.mapFile),
            mission.title.empty() ? mission.name : mission.title, mission.author);
    }
    // False sorts before true, and the stable sort keeps the order built above within both halves.
    std::ranges::stable_sort(maps, {}, &MpMap::community);
    return maps;
}

std::vector<MpMission> mpMissionList(const Catalog& catalog) {
    std::vector<MpMission> missions;
    std::set<std::string> taken;
    const auto add = [&](const MissionInfo& mission, std::string label, const std::string& folder,
                         const std::string& group) {
        // A mission used by several campaigns or steps appears once, under the first that adds it.
        if (taken.insert(mission.mapFile).second)
            missions.push_back({mission.mapFile, std::move(label), folder, group});
    };
    const auto titleOf = [](const MissionInfo& mission) {
        return mission.title.empty() ? mission.name : mission.title;
    };
    for (std::size_t house = 0; house < catalog.campaignMissions.size(); ++house)
        for (const MissionInfo& mission : catalog.campaignMissions[house])
            add(mission, std::string(tr(kHouseNames[house])) + " - " + missionLabel(mission.label), "",
                tr("Original campaigns"));

    const std::string community = tr("Community");
    // The first pass takes the campaigns whose built-in folder is "emperor", the second those with
    // none. A campaign with another built-in folder matches neither.
    for (const bool own : {true, false}) {
        for (const formats::CommunityCampaign& campaign : catalog.communityCampaigns) {
            if (own ? campaign.builtinFolder != "emperor" : !campaign.builtinFolder.empty()) continue;
            for (const formats::CommunityStep& step : campaign.steps)
                for (const int index : step.missions) {
                    // A step may hold an index that is negative or past the end of the mission
                    // list; it is passed over.
                    if (index < 0 || index >= std::ssize(catalog.customMissions)) continue;
                    const MissionInfo& mission = catalog.customMissions[static_cast<std::size_t>(index)];
                    add(mission,
                        own ? std::string(tr("Rodeded")) + " - " + missionLabel(mission.label)
                            : titleOf(mission),
                        campaign.id, own ? tr("Rodeded campaign") : community + " - " + campaign.title);
                }
        }
    }
    // What no campaign above has claimed ends up here, so this loop has to come last.
    for (const MissionInfo& mission : catalog.customMissions)
        if (mission.builtinCampaign.empty())
            add(mission, titleOf(mission), "", community + " - " + tr("Other missions"));
    return missions;
}

} // namespace vyr::platform
