// The war over the 27 territories of the older game's campaign: who holds what before each mission, which
// lands are offered next, and where they lie on the map. Pure functions over the campaign's table.
#pragma once

#include "game/missions/territories.h"
#include "game/world/types.h"

#include <array>
#include <span>
#include <string>
#include <vector>

namespace vyr::game {

inline constexpr int kNobody = 3; // as the owner of one

// What belongs to one step of a house's campaign. Record m offers the battles of mission m and says how the
// changes of record m - 1 are shown.
struct CampaignRecord {
    std::array<i32, 2> choiceRegion{};
    std::array<std::string, 2> choiceMission;  // "V3V2"
    std::array<i32, 2> pointerX{}, pointerY{}; // both 0: the pointer stands at the territory's own place
    std::array<i32, 9> houseRegions{};         // three for each house
    float scoreFactor = 1;
    std::array<i32, 3> revealHouse{}; // in the order they are shown
    std::array<std::string, 3> revealSpeech;
    i32 barColour = 0; // of the enemy's bars on the score page
};

struct CampaignTable {
    std::array<std::array<CampaignRecord, 10>, 3> records; // by house
    bool loaded = false;

    static CampaignTable parse(std::span<const u8> bytes); // throws when the file is too short
    const CampaignRecord& at(int house, int step) const;   // the nearest there is
};

StagePoint regionPointerPos(int territory); // of the picture that points at it

struct GlobeState {
    std::array<int, kTerritories> owner{};    // a house or kNobody
    std::array<bool, kTerritories> changed{}; // by the battle before
};
GlobeState globeState(const CampaignTable& table, int house, int mission);

struct RevealStep {
    int region = 0;
    std::string speech; // begins with the step; empty: none
};
std::vector<RevealStep> revealOrder(const CampaignTable& table, const GlobeState& state, int house,
                                    int mission);

// Which of the two offered lands lies there: 0 or 1, or -1.
int choiceAt(const CampaignTable& table, int house, int mission, int x, int y);

// "V3V1": the third mission of a house, first variant. False for any other name.
bool parseCampaignMap(std::string_view name, int& house, int& mission);

} // namespace vyr::game
