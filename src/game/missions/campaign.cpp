/*
 * Reads the campaign table from its binary form and answers questions about it.
 * CampaignTable::parse fills the records in file order, and the other functions reach them through
 * at, which clamps its indices. globeState replays the records up to a mission to find the owners,
 * and revealOrder turns that result into the sequence to show, so both need the same house and
 * mission. Territories are numbered from 1 and stored from index 0.
 */
#include "game/missions/campaign.h"

#include "formats/data/bytes.h"
#include "formats/data/names.h"
#include "formats/text/text_tools.h"

#include <algorithm>
#include <bit>
#include <stdexcept>

namespace vyr::game {

namespace {

// Three houses of ten records, 260 bytes each.
constexpr std::size_t kFileSize = 3 * 10 * 260;

// The reads and skips must add up to 260 bytes, or each later record would start at the wrong
// place.
CampaignRecord readRecord(formats::ByteReader& in) {
    CampaignRecord record;
    const auto i = [&] { return static_cast<i32>(in.u32()); };
    for (i32& region : record.choiceRegion) region = in.u8();
    for (std::string& mission : record.choiceMission) mission = formats::fixedName(in, 5);
    in.skip(8);
    for (std::size_t choice = 0; choice < 2; ++choice) {
        record.pointerX[choice] = i();
        record.pointerY[choice] = i();
    }
    for (i32& region : record.houseRegions) region = in.u8();
    in.skip(3);
    // The four bytes are the float's bit pattern; a plain cast would convert the number instead.
    record.scoreFactor = std::bit_cast<float>(in.u32());
    for (i32& house : record.revealHouse) house = i();
    for (std::string& speech : record.revealSpeech) speech = formats::fixedName(in, 60);
    in.skip(12); // the mission's music
    record.barColour = i();
    return record;
}

} // namespace

CampaignTable CampaignTable::parse(std::span<const u8> bytes) {
    // A longer file is accepted and its tail ignored.
    if (bytes.size() < kFileSize) throw std::runtime_error("campaign.uib: too short");
    CampaignTable table;
    formats::ByteReader in(bytes);
    for (auto& house : table.records)
        for (CampaignRecord& record : house) record = readRecord(in);
    table.loaded = true;
    return table;
}

const CampaignRecord& CampaignTable::at(int house, int step) const {
    return records[static_cast<std::size_t>(std::clamp(house, 0, 2))]
                  [static_cast<std::size_t>(std::clamp(step, 0, 9))];
}

// The mean of the outline's points, moved 16 left and 32 up: four points whose x add up to 400
// give 100 - 16 = 84. The division drops the fraction.
StagePoint regionPointerPos(int territory) {
    if (!isTerritory(territory)) return {};
    const auto outline = kTerritoryShapes[static_cast<std::size_t>(territory - 1)].outline();
    StagePoint sum;
    for (const StagePoint& point : outline) {
        sum.x += point.x;
        sum.y += point.y;
    }
    const int count = static_cast<int>(outline.size());
    return {sum.x / count - 16, sum.y / count - 32};
}

GlobeState globeState(const CampaignTable& table, int house, int mission) {
    GlobeState state;
    state.owner.fill(kNobody);
    // Mission 3 replays records 0 to 2, and only what record 2 gives is marked as changed. Mission
    // 1 replays record 0 alone, so everything given there is marked.
    const int last = std::clamp(mission, 1, 9) - 1;
    for (int step = 0; step <= last; ++step) {
        const CampaignRecord& record = table.at(house, step);
        const auto give = [&](int territory, int owner) {
            if (!isTerritory(territory)) return;
            const auto index = static_cast<std::size_t>(territory - 1);
            state.owner[index] = owner;
            if (step == last) state.changed[index] = true;
        };
        // Entries 0 to 2 go to house 0, 3 to 5 to house 1 and 6 to 8 to house 2. The offered lands
        // come after them, so the player's house gets both, even where the list gave one to
        // another house.
        for (std::size_t i = 0; i < record.houseRegions.size(); ++i)
            give(record.houseRegions[i], static_cast<int>(i / 3));
        for (const i32 territory : record.choiceRegion) give(territory, house);
    }
    return state;
}

std::vector<RevealStep> revealOrder(const CampaignTable& table, const GlobeState& state, int house,
                                    int mission) {
    const CampaignRecord& record = table.at(house, std::clamp(mission, 1, 9));
    std::vector<RevealStep> steps;
    // Groups set the order, and within a group the territories go by rising number. A group
    // without a changed territory adds no step, and its speech is dropped.
    for (std::size_t group = 0; group < record.revealHouse.size(); ++group) {
        std::string speech = record.revealSpeech[group] == "NONE" ? "" : record.revealSpeech[group];
        for (std::size_t i = 0; i < state.owner.size(); ++i) {
            if (!state.changed[i] || state.owner[i] == kNobody || state.owner[i] != record.revealHouse[group])
                continue;
            steps.push_back({static_cast<int>(i) + 1, speech});
            // Only the group's first step carries the speech, so it is not repeated for each land.
            speech.clear();
        }
    }
    return steps;
}

int choiceAt(const CampaignTable& table, int house, int mission, int x, int y) {
    const CampaignRecord& record = table.at(house, std::clamp(mission, 1, 9));
    for (int choice = 0; choice < 2; ++choice)
        if (pointInRegion(record.choiceRegion[static_cast<std::size_t>(choice)], x, y)) return choice;
    return -1;
}

bool parseCampaignMap(std::string_view name, int& house, int& mission) {
    if (name.size() < 4 || !formats::isDigit(name[1])) return false;
    const std::size_t letter = formats::names::kHouseInitials.find(formats::upperChar(name[0]));
    // The end is at least 2, as name[1] is a digit. A second digit, as in "V12V1", gives 3, and a
    // name of digits to its end gives npos; both fail the test before name[end] is read.
    const std::size_t end = name.find_first_not_of("0123456789", 1);
    if (letter == std::string_view::npos || end > 2 || formats::upperChar(name[end]) != 'V') return false;
    if (name[1] == '0') return false;
    // The results are written only on success, so a caller's values survive a refused name.
    house = static_cast<int>(letter);
    mission = name[1] - '0';
    return true;
}

} // namespace vyr::game
