/*
 * Groups loose missions into campaigns in two passes. The first follows the numbered arc files of
 * a campaign folder and marks the missions it places; the second groups the unmarked ones by what
 * their titles say, so the folder pass has to run first. Both turn missions into ordered steps,
 * where missions sharing a step are alternatives, and then fill in the author, side and folder
 * from the missions put in. Two stable sorts at the end settle the order of the finished list.
 * Missions are passed around as places in the caller's list, which must not change in the
 * meantime.
 */
#include "formats/text/community.h"

#include "formats/data/bytes.h"
#include "formats/data/names.h"
#include "formats/text/folders.h"
#include "formats/text/ini_file.h"
#include "formats/text/languages.h"
#include "formats/text/text_tools.h"

#include <algorithm>
#include <format>
#include <tuple>

namespace vyr::formats {

namespace {

constexpr std::string_view kSeparator = " - ";
constexpr std::int32_t kMostArcs = 999; // the count comes from a download

struct Entry {
    std::int32_t index;
    MissionNameParts parts;
};

// The number in "(Option 3)" for the word "option"; 0 when there is none.
std::int32_t parenNumber(std::string_view text, std::string_view word) {
    // The text is lower-cased but the word is not, so callers pass it in lower case.
    const std::string lower = lowerCase(text);
    const std::string pattern = std::format("({} ", word);
    const std::size_t at = lower.find(pattern);
    return at == lower.npos ? 0 : leadingInt(std::string_view(lower).substr(at + pattern.size()));
}

// The number and variant behind the word "Mission". False when there is no number.
bool readNumber(std::string_view tail, MissionNameParts& parts) {
    if (tail.empty() || !isDigit(tail.front())) return false;
    parts.number = leadingInt(tail);
    const std::size_t end = std::min(tail.find_first_not_of("0123456789"), tail.size());
    // A lone letter right behind the digits is the variant: "3b" gives number 3, option 2. In
    // "3rd" a second letter follows, so it counts as no variant.
    if (end < tail.size() && isLetter(tail[end]) && (end + 1 == tail.size() || !isLetter(tail[end + 1])))
        parts.option = lowerChar(tail[end]) - 'a' + 1;
    // A written "(Option n)" wins over the letter; 0 means there was none and leaves the letter's
    // value.
    if (const std::int32_t option = parenNumber(tail, "option")) parts.option = option;
    parts.part = parenNumber(tail, "part");
    return true;
}

// Behind the word "Mission" in the languages that missions are made in.
std::optional<std::string_view> afterMissionWord(std::string_view text) {
    // A title that ends with the word gives an empty view, which is not the same as no result: the
    // caller then looks for a number, finds none and rejects the title.
    for (const std::string_view word : {"Миссия", "Mision", "Mission", "Misión"})
        if (startsWithNoCase(text, word)) return trim(text.substr(word.size()));
    return {};
}

// A run of other characters becomes one underscore, with none at either end: "Iron Coast -
// Velantis" gives "iron_coast_velantis". Changing this rule changes ids, and progress stored under
// the old ones is no longer found.
std::string makeId(std::string_view text) {
    std::string id;
    for (const char c : text) {
        if (isLetter(c) || isDigit(c))
            id += lowerChar(c);
        else if (!id.empty() && id.back() != '_')
            id += '_';
    }
    if (id.ends_with('_')) id.pop_back();
    return id;
}

// Progress is kept under the id, so a title without Latin letters or digits needs one too.
std::string idOf(std::string_view title) {
    std::string id = makeId(title);
    if (!id.empty()) return id;
    // Folding the case first gives titles that differ only in case the same hash, just as makeId
    // does for the readable ids.
    const std::string folded = lowerCase(title);
    return std::format("c_{:016x}", fnv1a64(folded));
}

// The commonest text without regard to case, as it was first written; the smallest of equally common ones.
std::string mostCommon(const std::vector<std::string>& texts) {
    // The key is the lower-cased text; the pointer keeps the first spelling, since try_emplace
    // leaves an existing entry alone. It points into texts, which outlives the map.
    std::map<std::string, std::pair<int, const std::string*>> counts;
    for (const std::string& text : texts)
        if (!text.empty()) counts.try_emplace(lowerCase(text), 0, &text).first->second.first++;
    // max_element returns the first of equal counts, and the map is sorted by key, which is what
    // settles a tie.
    const auto best =
        std::ranges::max_element(counts, {}, [](const auto& entry) { return entry.second.first; });
    return best == counts.end() ? std::string() : *best->second.second;
}

// Negative sides are not counted, and -1 comes back when nothing is left. On a tie the smaller
// side wins: 2, 1, 1, 2 gives 1.
std::int32_t mostCommonSide(const std::vector<std::int32_t>& sides) {
    std::map<std::int32_t, int> counts;
    for (const std::int32_t side : sides)
        if (side >= 0) counts[side]++;
    const auto best = std::ranges::max_element(counts, {}, [](const auto& entry) { return entry.second; });
    return best == counts.end() ? -1 : best->first;
}

// Sort key: no house comes first, then the order of kHouseWords, then an unlisted house at 99.
std::int32_t houseOrder(std::string_view house) {
    if (house.empty()) return -1;
    const auto found = std::ranges::find_if(names::kHouseWords,
                                            [&](std::string_view word) { return sameNoCase(word, house); });
    return found == names::kHouseWords.end() ? 99
                                             : static_cast<std::int32_t>(found - names::kHouseWords.begin());
}

// What a campaign takes over from the missions put into it.
void describe(CommunityCampaign& campaign, const std::vector<CommunityMissionRef>& missions) {
    std::vector<std::string> authors, folders;
    std::vector<std::int32_t> sides;
    for (const CommunityStep& step : campaign.steps)
        for (const std::int32_t index : step.missions) {
            authors.push_back(missions[index].author);
            folders.push_back(missions[index].campaignFolder);
            sides.push_back(missions[index].side);
        }
    campaign.author = mostCommon(authors);
    campaign.side = mostCommonSide(sides);
    // A folder campaign already has its folder by now; this fills it for campaigns built from
    // titles.
    if (campaign.folder.empty()) campaign.folder = mostCommon(folders);
}

// Puts a space where a small Latin letter meets a capital: "IronCoast" becomes "Iron Coast". A run
// of capitals stays together, and other bytes pass through unchanged, so UTF-8 text survives.
std::string folderTitle(const std::string& folder) {
    if (sameNoCase(folder, names::kEquinoxFolder)) return names::kEquinoxTitle;
    std::string title;
    for (const char c : folder) {
        if (c >= 'A' && c <= 'Z' && !title.empty() && title.back() >= 'a' && title.back() <= 'z')
            title += ' ';
        title += c;
    }
    return title;
}

// Holds the state both passes share. It keeps references to the mission list and the data folder,
// so both must outlive it. Call folderCampaigns before nameCampaigns, which skips what the first
// has marked as used.
class Builder {
public:
    std::vector<std::string> faults;

    Builder(const std::vector<CommunityMissionRef>& all, const std::string& dir)
        : missions(all), dataDir(dir), used(all.size()) {
        // emplace keeps the first mission of a stem, so when two differ only in case, arc files
        // reach the earlier one.
        for (std::size_t i = 0; i < missions.size(); i++)
            byStem.emplace(lowerCase(missions[i].stem), static_cast<std::int32_t>(i));
    }

    std::vector<CommunityCampaign> folderCampaigns() {
        // The set drops repeated folders and fixes their order, which matters: a mission named by
        // the arc files of two folders goes to the folder that sorts first.
        std::set<std::string> folders;
        for (const CommunityMissionRef& mission : missions)
            if (!mission.campaignFolder.empty()) folders.insert(mission.campaignFolder);
        std::vector<CommunityCampaign> campaigns;
        for (const std::string& folder : folders) {
            CommunityCampaign campaign = fromFolder(folder);
            // No steps means there was no config, no arc could be read, or the missions named were
            // unknown or already taken.
            if (!campaign.steps.empty()) campaigns.push_back(std::move(campaign));
        }
        return campaigns;
    }

    std::vector<CommunityCampaign> nameCampaigns() const {
        std::map<std::string, std::vector<Entry>> groups;
        for (std::size_t i = 0; i < missions.size(); i++) {
            if (used[i]) continue;
            const CommunityMissionRef& mission = missions[i];
            MissionNameParts parts = parseCommunityMissionName(mission.title);
            // This one mission is placed by its stem, whatever its title says: as mission 10 of a
            // fixed campaign without a house.
            if (sameNoCase(mission.stem, names::kZoneZeroStem)) {
                parts = {};
                parts.valid = true;
                parts.campaign = names::kZoneZeroCampaign;
                parts.number = 10;
            }
            if (!parts.valid) continue;
            // Missions belong together when campaign and house agree without regard to case. The
            // built-in folder joins the key so that the program's own missions don't mix with
            // loose ones of the same campaign name.
            std::string key = lowerCase(parts.campaign) + "|" + lowerCase(parts.house);
            if (!mission.builtinFolder.empty()) key += "|" + mission.builtinFolder;
            groups[key].push_back({static_cast<std::int32_t>(i), std::move(parts)});
        }
        std::vector<CommunityCampaign> campaigns;
        for (auto& [key, entries] : groups) {
            CommunityCampaign campaign = fromNames(entries);
            // A single step makes no campaign unless it is built in. Steps count here, not
            // missions: 3a and 3b alone are two alternatives of one step, so that group is
            // dropped.
            if (campaign.steps.size() >= 2 || !campaign.builtinFolder.empty())
                campaigns.push_back(std::move(campaign));
        }
        return campaigns;
    }

private:
    const std::vector<CommunityMissionRef>& missions;
    const std::string& dataDir;
    std::vector<bool> used; // taken by a folder campaign
    std::map<std::string, std::int32_t> byStem;

    void add(CommunityStep& step, std::int32_t index) const {
        step.missions.push_back(index);
        step.stems.push_back(missions[index].stem);
    }

    CommunityCampaign fromFolder(const std::string& folder) {
        CommunityCampaign campaign;
        const std::string artFolder = findInFolder(customCampaignDir(dataDir, folder), names::kCampaignArt);
        const std::string configFile = findFileInFolder(artFolder, "config.ini");
        // The campaign returned here has no steps, which makes folderCampaigns drop it.
        if (configFile.empty()) return campaign;
        const IniFile config = readIni(configFile);
        campaign.folder = folder;
        campaign.arcs = leadingInt(iniGet(config, "Misc", "Arcs"));
        campaign.title = campaign.name =
            folderTitle(lang::sourceToUtf8(folder, lang::detectCodepage(folder)));
        campaign.id = idOf(campaign.title);

        // Shared by the arcs of this campaign, so a key met again in a later arc adds to the step
        // the earlier arc opened. It holds places rather than pointers because the steps vector
        // moves as it grows.
        std::map<std::int32_t, std::size_t> stepOfKey;
        const FolderIndex files = indexFolder(artFolder);
        // Arcs count from 1. A missing number is passed over and the next one still tried; a count
        // of 0 or less reads nothing.
        for (std::int32_t arc = 1; arc <= std::min(campaign.arcs, kMostArcs); arc++)
            if (const auto file = files.find(std::format("arc{}.txt", arc)); file != files.end())
                readArc(artFolder + "/" + file->second, arc, config, campaign, stepOfKey);
        // Has to come after the arcs, as it looks at the missions in the finished steps.
        describe(campaign, missions);
        return campaign;
    }

    void readArc(const std::string& path, std::int32_t arc, const IniFile& config,
                 CommunityCampaign& campaign, std::map<std::int32_t, std::size_t>& stepOfKey) {
        // A file that can't be read counts as an empty one and adds no steps.
        const std::string bytes = readText(path).value_or("");
        std::string_view text = bytes;
        // A byte order mark would otherwise stick to the first line and keep its mission from
        // being found.
        if (text.starts_with("\xEF\xBB\xBF")) text.remove_prefix(3);
        while (!text.empty()) {
            const std::size_t end = std::min(text.find('\n'), text.size());
            const std::string_view line = trim(text.substr(0, end));
            // On a last line without a newline, end is already the size of the text, and end + 1
            // would step past it.
            text.remove_prefix(std::min(end + 1, text.size()));

            if (line.empty()) continue;
            // A line can stand for several file names; the first one that belongs to a known
            // mission is taken.
            auto mission = byStem.end();
            for (const std::string& stem : diskNames(line))
                if (mission == byStem.end()) mission = byStem.find(lowerCase(stem));
            if (mission == byStem.end()) faults.push_back(std::format("{}: no mission {}", path, line));
            // A mission already placed is skipped without a fault, so a repeated line has no
            // effect.
            if (mission == byStem.end() || used[mission->second]) continue;
            const std::int32_t index = mission->second;

            // Missions with one key are alternatives of one step.
            const std::string keyText = iniGet(config, line, "Index");
            // Without an Index the mission gets a key from its place in the list: place 7 gives
            // 1007. Such keys start at 1000, clear of smaller ones set in the config.
            const std::int32_t key = keyText.empty() ? index + 1000 : leadingInt(keyText);
            // The size before the step is appended is the place the new step will have.
            const auto [place, isNew] = stepOfKey.emplace(key, campaign.steps.size());
            if (isNew) {
                CommunityStep& step = campaign.steps.emplace_back();
                // The last character but one decides: a line ending in "b1" makes the step
                // optional. The mission that opens the step settles this and the arc; alternatives
                // joining later don't change them.
                step.optional = line.size() >= 2 && lowerChar(line[line.size() - 2]) == 'b';
                step.arc = arc;
            }
            CommunityStep& step = campaign.steps[place->second];
            add(step, index);
            // The first alternative names the step, with the part of its title before a colon:
            // "Landfall: Hold the beach" gives "Landfall". If nothing stands before the colon, or
            // there is no title, the line itself is used.
            if (step.title.empty()) {
                const std::string title = iniGet(config, line, "Title");
                const std::string_view shown = std::string_view(title).substr(0, title.find(':'));
                step.title = shown.empty() ? line : trim(shown);
            }
            // Keeps the mission out of later lines, later folders and the campaigns built from
            // titles.
            used[index] = true;
        }
    }

    CommunityCampaign fromNames(std::vector<Entry>& entries) const {
        CommunityCampaign campaign;
        // Entries are never empty here, since a group comes into being with its first mission.
        // They are still in list order, so the first mission's spelling is the one shown.
        campaign.name = entries.front().parts.campaign;
        campaign.house = entries.front().parts.house;
        campaign.title = campaign.house.empty() ? campaign.name : campaign.name + " - " + campaign.house;

        // Missions by number, part and option, then the bonus ones, because false sorts before
        // true. The loop below depends on this: it compares with the last step alone, so
        // alternatives must be neighbours.
        std::ranges::stable_sort(entries, {}, [](const Entry& entry) {
            const MissionNameParts& parts = entry.parts;
            return std::tuple(parts.bonus, parts.number, parts.part, parts.option);
        });
        for (const Entry& entry : entries) {
            const MissionNameParts& parts = entry.parts;
            std::string label = parts.bonus ? "Bonus" : std::format("Mission {}", parts.number);
            if (!parts.bonus && parts.part != 0) label += std::format(" part {}", parts.part);
            // The label leaves out the option, so 3a and 3b are both "Mission 3" and share a step,
            // while "Mission 3 part 2" opens its own. Bonus missions share a label too but are not
            // alternatives, so each gets a step.
            const bool alternative =
                !parts.bonus && !campaign.steps.empty() && campaign.steps.back().title == label;
            if (!alternative) {
                CommunityStep& step = campaign.steps.emplace_back();
                step.optional = parts.bonus;
                step.title = std::move(label);
            }
            add(campaign.steps.back(), entry.index);
        }
        // Any entry would do after the sort, as the built-in folder is part of the group's key.
        campaign.builtinFolder = missions[entries.front().index].builtinFolder;
        // A built-in campaign takes its id from its folder, so changing its title doesn't lose
        // progress.
        campaign.id =
            campaign.builtinFolder.empty() ? idOf(campaign.title) : "corvane_" + idOf(campaign.builtinFolder);
        describe(campaign, missions);
        return campaign;
    }
};

} // namespace

// Cuts the title at its first and last separator: campaign, title, then house and mission. With a
// single separator, as in "Iron Coast - Mission 3", the title stays empty. A rejected title can
// still leave some parts filled in, so check valid before using them.
MissionNameParts parseCommunityMissionName(std::string_view title) {
    MissionNameParts parts;
    const std::size_t first = title.find(kSeparator);
    if (first == title.npos) return parts;
    const std::size_t last = title.rfind(kSeparator);
    parts.campaign = trim(title.substr(0, first));
    // In " - - " the two separators overlap, and the length computed below would wrap around; this
    // test also covers the single separator.
    if (last > first + kSeparator.size())
        parts.title = trim(title.substr(first + kSeparator.size(), last - first - kSeparator.size()));
    std::string_view rest = trim(title.substr(last + kSeparator.size()));

    // The space is part of the match, so a longer word that merely begins with a house name is not
    // taken for it. "Velantis Mission 3" leaves "Mission 3".
    for (const std::string_view house : names::kHouseWords)
        if (startsWithNoCase(rest, std::string(house) + " ")) {
            parts.house = house;
            rest = trim(rest.substr(house.size() + 1));
            break;
        }

    // Behind the mission word comes either "Bonus" or a number. Without that word, the rest must
    // be exactly "Bonus".
    if (const auto tail = afterMissionWord(rest)) {
        parts.bonus = startsWithNoCase(*tail, "Bonus");
        if (!parts.bonus && !readNumber(*tail, parts)) return parts;
    } else {
        parts.bonus = sameNoCase(rest, "Bonus");
        if (!parts.bonus) return parts;
    }
    // The older game's own missions make no community campaign.
    parts.valid = !parts.campaign.empty() && !sameNoCase(parts.campaign, "original campaign");
    return parts;
}

std::int32_t CommunityCampaign::missionCount() const {
    std::size_t count = 0;
    for (const CommunityStep& step : steps) count += step.missions.size();
    return static_cast<std::int32_t>(count);
}

std::vector<CommunityCampaign> buildCommunityCampaigns(const std::vector<CommunityMissionRef>& missions,
                                                       const std::string& dataDir,
                                                       std::vector<std::string>* faults) {
    Builder builder(missions, dataDir);
    std::vector<CommunityCampaign> campaigns = builder.folderCampaigns();
    // Title campaigns add no faults, so the list is complete here. It replaces what the caller's
    // list held.
    if (faults) *faults = std::move(builder.faults);
    std::vector<CommunityCampaign> named = builder.nameCampaigns();
    // This order survives the stable sort by name below, so campaigns of one name end up with the
    // folder campaign first, then the one without a house, then the houses in their order.
    std::ranges::stable_sort(named, {}, [](const auto& campaign) { return houseOrder(campaign.house); });
    std::ranges::move(named, std::back_inserter(campaigns));
    // The pair begins with false for built-in campaigns, which puts them ahead of the others.
    std::ranges::stable_sort(campaigns, {}, [](const CommunityCampaign& campaign) {
        return std::pair(campaign.builtinFolder.empty(), lowerCase(campaign.name));
    });
    return campaigns;
}

} // namespace vyr::formats
