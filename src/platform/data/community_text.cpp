/*
 * Turns community campaigns and the player's progress into what the menu shows: rows of missions,
 * summary lines and briefings. Campaign steps refer to missions by index into
 * Catalog::customMissions, and an index without a mission is passed over, so rows do not line up
 * with steps and carry both indices themselves. Wins go the other way: a finished mission's stem
 * is matched against the stems of the campaigns' steps and recorded under the campaign's id. The
 * progress file is read here too, and set aside if it is damaged.
 */
#include "platform/data/community_text.h"

#include "formats/text/text_tools.h"
#include "platform/base/safefs.h"
#include "platform/base/settings.h"
#include "render/text/translate.h"

#include <SDL3/SDL_log.h>

#include <algorithm>
#include <filesystem>
#include <system_error>

namespace vyr::platform {

namespace fs = std::filesystem;
using formats::CommunityCampaign;
using formats::CommunityProgress;
using formats::CommunityStep;
using render::tr;
using render::trf;

namespace {

// Null for a mission that the data folder no longer has.
const MissionInfo* missionAt(const Catalog& catalog, int index) {
    // std::ssize is signed, so a negative index is compared as it is and not converted to a huge
    // unsigned number.
    return index >= 0 && index < std::ssize(catalog.customMissions) ? &catalog.customMissions[index]
                                                                    : nullptr;
}

// The order of the tests is the order of importance. A win shows even on a locked row, and a
// locked bonus mission reads "Locked", not "Bonus". Missions that are alone in their step get no
// text. With two or more, those not won read "Choice" until the step is won, then "Alternative".
const char* stateOf(const CommunityRow& row, const CommunityStep& step, bool stepWon) {
    if (row.won) return row.bonus ? tr("Bonus - won") : tr("Won");
    if (row.locked) return tr("Locked");
    if (row.bonus) return tr("Bonus");
    if (step.missions.size() < 2) return "";
    return stepWon ? tr("Alternative") : tr("Choice");
}

bool usesExtendedEvents(const MissionInfo& mission) {
    // Missions of the program's own campaigns do not count, even with the section, so the notes on
    // extended events leave them out.
    return mission.hasExtension && mission.builtinCampaign.empty();
}

} // namespace

// Gives one row for each mission found, in the order of the steps. A step with two versions gives
// two rows with the same step number and the same lock, but each has its own won flag.
std::vector<CommunityRow> communityRows(const Catalog& catalog, const CommunityCampaign& campaign,
                                        const CommunityProgress& progress) {
    std::vector<CommunityRow> rows;
    for (int i = 0; i < std::ssize(campaign.steps); ++i) {
        const CommunityStep& step = campaign.steps[i];
        const bool locked = !communityStepUnlocked(campaign, i, progress);
        const bool stepWon = communityStepWon(campaign, i, progress);
        for (const int index : step.missions) {
            const MissionInfo* mission = missionAt(catalog, index);
            if (!mission) continue;
            CommunityRow row{.step = i,
                             .mission = index,
                             .label = campaign.arcs > 0 ? mission->title : mission->label,
                             .detail = {},
                             .locked = locked,
                             .won = progress.isWon(campaign.id, mission->name),
                             .bonus = step.optional};
            if (campaign.arcs > 0 && step.arc > 0) row.label = trf("Arc %d", step.arc) + "  " + row.label;
            // Must come after the other fields are set, since stateOf() reads won, locked and
            // bonus from the row.
            row.detail = stateOf(row, step, stepWon);
            rows.push_back(std::move(row));
        }
    }
    return rows;
}

int communitySuggestedRow(const std::vector<CommunityRow>& rows, const CommunityCampaign& campaign,
                          const CommunityProgress& progress) {
    if (rows.empty()) return -1;
    // Finds the first row of the next step. Where that step has no row, for example because its
    // missions are gone from the data folder, the first row is suggested.
    const auto next = std::ranges::find(rows, communityNextStep(campaign, progress), &CommunityRow::step);
    return next == rows.end() ? 0 : static_cast<int>(next - rows.begin());
}

std::string communityProgressText(const CommunityCampaign& campaign, const CommunityProgress& progress) {
    return trf("%d / %d missions won", communityWonSteps(campaign, progress),
               communityRequiredSteps(campaign));
}

std::vector<std::string> communityCampaignInfo(const Catalog& catalog, const CommunityCampaign& campaign) {
    // Two kinds of counts: choices and bonus count steps, the other three count missions that the
    // catalog has. A true condition adds 1.
    int maps = 0, choices = 0, bonus = 0, ownData = 0, extended = 0;
    for (const CommunityStep& step : campaign.steps) {
        choices += step.missions.size() > 1;
        bonus += step.optional;
        for (const int index : step.missions) {
            const MissionInfo* mission = missionAt(catalog, index);
            if (!mission) continue;
            ++maps;
            ownData += !mission->modsFolder.empty();
            extended += usesExtendedEvents(*mission);
        }
    }

    std::vector<std::string> lines;
    if (!campaign.author.empty()) lines.push_back(trf("by %s", campaign.author.c_str()));
    if (!campaign.builtinFolder.empty()) {
        lines.emplace_back(
            tr("A Corvane campaign. Its missions run on the original maps of your game data."));
        if (campaign.allMissionsOpen)
            lines.emplace_back(tr("Work in progress: every mission is open for play-testing."));
    }
    const int required = communityRequiredSteps(campaign);
    std::string size = required == 1 ? tr("1 mission") : trf("%d missions", required);
    // The maps are mentioned only when they outnumber the required missions: 8 required with 10
    // maps reads "8 missions (10 maps)", while 8 with 8 reads "8 missions".
    if (required < maps) size += " " + trf("(%d maps)", maps);
    if (campaign.arcs > 0) size += " " + trf("in %d arcs", campaign.arcs);
    lines.push_back(std::move(size));
    if (choices > 0) lines.push_back(trf("%d missions offer a choice of versions", choices));
    if (bonus > 0) lines.push_back(trf("%d bonus missions", bonus));
    if (ownData > 0)
        lines.push_back(trf("Custom game data (units, tilesets, colours) for %d missions", ownData));
    if (extended > 0)
        lines.push_back(
            trf("%d missions use the extended event system of the community patch (supported; a few rarely "
                "used event types are not - docs/extended-events.md).",
                extended));
    return lines;
}

std::string communityBriefingText(const MissionInfo& mission) {
    std::string text = mission.briefing.empty() ? tr("(No briefing text.)") : mission.briefing;
    // Pages are numbered from 1 for the reader, while the vector starts at 0.
    for (int i = 0; i < std::ssize(mission.intel); ++i)
        text += "\n\n" + trf("Intel %d:", i + 1) + "\n" + mission.intel[i];
    if (usesExtendedEvents(mission))
        text += "\n\n" + trf("(This mission uses the extended event system of the community patch (%d "
                             "events).)",
                             mission.extensionCount);
    return text;
}

std::string missionMapLabel(const MissionInfo& mission) {
    return mission.builtinCampaign.empty() ? mission.mapFile : mission.mapName + ".MAP";
}

std::string communityProgressPath() {
    const std::string settings = Settings::path();
    // An empty path must stay empty; joined to the file name it would become a file in the working
    // folder.
    return settings.empty() ? "" : (fs::path(settings).parent_path() / "community_progress.ini").string();
}

// Does not stop at the first match, because several campaigns may contain the same mission. The
// win is stored with the campaign's own spelling of the stem, not with the spelling passed in,
// which may differ in case.
void recordCommunityWin(const Catalog& catalog, CommunityProgress& progress, std::string_view stem) {
    if (stem.empty()) return;
    for (const CommunityCampaign& campaign : catalog.communityCampaigns)
        for (const CommunityStep& step : campaign.steps)
            for (const std::string& name : step.stems)
                if (formats::sameNoCase(name, stem)) progress.markWon(campaign.id, name);
}

CommunityProgress readCommunityProgress(const std::string& path) {
    std::error_code error;
    if (path.empty() || !fs::exists(path, error)) return {};
    safefs::Bytes bytes;
    std::string problem;
    // Both a failed read and a zero byte in the content lead on to the rename below; only a file
    // that passes both tests returns from here.
    if (!safefs::readAll(path, bytes, &problem))
        SDL_Log("%s: %s", path.c_str(), problem.c_str());
    else if (!std::ranges::contains(bytes, 0)) // such as a write that was cut off leaves behind
        return CommunityProgress::load(path);
    // On success this clears the error, so the message below tells whether the old file was really
    // kept.
    fs::rename(path, path + ".unreadable", error);
    SDL_Log("The progress of community campaigns cannot be read; %s",
            error ? error.message().c_str() : ("it is kept as " + path + ".unreadable").c_str());
    return {};
}

} // namespace vyr::platform
